// Ratings and colour labels. They live in the EXIF block of a JPEG file: the label is its whole user comment.
#pragma once

#include <QStringList>

#include <functional>
#include <optional>

class QWidget;

constexpr int Unrated = -1;

struct TMark
{
    std::optional<int> Rating = {}; // 1 to 5 or Unrated; absent: the mark is the label
    QString Label = {}; // empty for none
};

// Changes nothing else in the file, and leaves other files than JPEG alone. Answers why it failed; from any thread.
[[nodiscard]] QString WriteMark(const QString& path, const TMark& mark);

// Return at once: the work shows its progress, can be stopped, and ends with a list of the files that failed. Where a
// later call overtakes an earlier one, the later mark stays.
using TMarksDone = std::function<void(const QStringList& succeeded)>;
void SetRating(QWidget* window, const QStringList& paths, int value, const TMarksDone& done);
void SetColorLabel(QWidget* window, const QStringList& paths, const QString& text, const TMarksDone& done);
