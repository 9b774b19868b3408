// Ratings and colour labels. They live in the EXIF block of a JPEG file: the label is its whole user comment.
#pragma once

#include "platform/FileId.h"

#include <QStringList>

#include <functional>

class QWidget;

constexpr int Unrated = -1;

// Return at once: the work shows its progress, can be stopped, and ends with a list of the files that failed. Other
// files than JPEG are left alone, which is told when there was nothing else. Where a later call overtakes an earlier
// one, the later mark stays.
using TMarksDone = std::function<void(const QStringList& succeeded)>;
void SetRating(QWidget* window, const QList<TFile>& files, int value, const TMarksDone& done);
void SetColorLabel(QWidget* window, const QList<TFile>& files, const QString& text, const TMarksDone& done);
