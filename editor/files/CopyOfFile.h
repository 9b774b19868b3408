// A document that wasn't edited is saved by copying its file, with all in it that this program doesn't know: measured
// values, paths, gain maps, a film behind the photo.
#pragma once

#include <QString>

class TIOParams;
class TMDIChild;

// Whether the name stands for the other file's format, `fileType`, and for its variant where names tell that.
bool IsOfSameKind(const QString& path, const QString& other, int fileType);
void NoteOptionsOfFile(TMDIChild& document, TIOParams& record); // before the user can choose others
// Whether a file of this name would hold what the document's own does. `record` has the options that were chosen.
[[nodiscard]] bool IsCopyOfFile(TMDIChild& document, TIOParams& record, const QString& path);
[[nodiscard]] bool CopyFileOf(const TMDIChild& document, const QString& path, QString& error); // beside the window
