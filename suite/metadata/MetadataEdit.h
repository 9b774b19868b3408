// Writes edited fields into JPEG files, whose pictures and other metadata stay as they are. Works on any thread.
#pragma once

#include "platform/FileId.h"

#include <QStringList>

#include <map>

// The new texts by the labels of their fields. An empty one takes the value away, but leaves a rating. The position
// goes when all of it is empty, and a topic (Topics.h) when its name stands here, too.
using TMetadataEdit = std::map<QString, QString>;

const QStringList& WritableExifLabels(); // the texts, the rating, and at the end the position
const QStringList& PositionLabels(); // the version, and reference, degrees, minutes, seconds of both coordinates
bool IsClearedWhenEmpty(const QString& label);
bool IsLongText(const QString& label);

bool HasWholePosition(const TMetadataEdit& edit); // only the seconds may be empty. A part of one isn't written
bool RemovesPosition(const TMetadataEdit& edit); // a version alone is none
QStringList ProblemsOf(const TMetadataEdit& edit); // a sentence on each text that its field can't hold

// What becomes of the keywords and authors that a photo tells elsewhere, as in XMP, when others are filled in.
enum class TOtherItems : uint8_t { Stay, Go };
QStringList FieldsOfSameList(const QString& label); // that lose them, too

// These answer an empty text, or why the file is as it was, or throw that.
[[nodiscard]] QString WriteMetadata(
    const TFile& file, const TMetadataEdit& edit, TOtherItems others = TOtherItems::Stay);
[[nodiscard]] inline QString WriteMetadata(const QString& path, const TMetadataEdit& edit)
{
    return WriteMetadata(TFile { path, {} }, edit);
}
[[nodiscard]] QString WriteNewExifThumbnail(const TFile& file);

QStringList SplitSemicolonList(const QString& text); // the parts that aren't empty, trimmed
