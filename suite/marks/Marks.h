// Ratings and colour labels. They live in the EXIF block of a JPEG file: the label is its whole user comment. Where
// that is a text of its own, it stays unless the person agrees to have it replaced.
#pragma once

#include "platform/FileId.h"

#include <QHash>
#include <QObject>
#include <QStringList>

#include <functional>

class QWidget;

constexpr int Unrated = -1;

struct TMarks
{
    int Rating = Unrated; // 0 to 5
    QString Label = {}; // the user comment
};

// Return at once: the mark is shown from now on, and written beside the window, in the order of the commands. Work over
// several files shows its progress, and can be stopped. It ends with a list of the files that failed. Other files than
// JPEG are left alone, which is noted when there was nothing else.
using TMarksDone = std::function<void(const QStringList& succeeded)>;
void SetRating(QWidget* window, const QList<TFile>& files, int value, const TMarksDone& done);
void SetColorLabel(QWidget* window, const QList<TFile>& files, const QString& text, const TMarksDone& done);

// What was chosen, until whoever shows a file has read it from there. On the window thread.
class TChosenMarks : public QObject
{
    Q_OBJECT
public:
    enum TKind : uint8_t { Rating, Label };

    // What to show of a file that said `read` when it was last written to at `time`, in milliseconds since 1970.
    TMarks Of(const TFile& file, qint64 time, TMarks read) const;

    void Choose(const TFile& file, TKind kind, const TMarks& marks);
    void Written(const TFile& file, TKind kind, qint64 time); // once for each choice; 0: it wasn't

Q_SIGNALS:
    void Changed();

private:
    struct TChosen
    {
        TFileId File; // another one may get its name
        TMarks Marks;
        int Awaited = 0; // to be written so often
        qint64 Time = 0; // when it was
    };

    QHash<std::pair<QString, int>, TChosen> fChosen;
};

TChosenMarks& ChosenMarks();
