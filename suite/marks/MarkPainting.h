// The small signs for rating, colour label and video, in the top left corner of a picture.
#pragma once

#include <QIcon>

#include <functional>

class QPainter;
class TCheckOption;
class TFileList;
class TPictureView;

QColor ColorOfLabel(QStringView comment); // invalid: it is no label

// Nothing is painted for a rating outside 1 to 5, or for a comment that is no label.
void PaintMarks(QPainter& painter, QPoint corner, int rating, const QString& comment);
QIcon MarkIcon(int rating, const QString& label); // of one of the two

// From now on, while `show` is on, as they were chosen last. A video is marked in any case; `isVideo` is asked whenever
// the view is painted.
void ShowMarksOn(TPictureView& view, const TCheckOption& show, const std::function<bool()>& isVideo = {});
void ShowMarksOn(TFileList& thumbnails, const TCheckOption& show);
