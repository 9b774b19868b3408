// Whether a picture that wasn't edited is saved by copying its file, with all in it that this program doesn't know
// (measured values, paths, gain maps, a film behind the photo), or encoded anew. It is decided here for all who save.
#pragma once

#include <QString>

#include <functional>
#include <optional>

class QWidget;
class TIOParams;
class TZidarUdIO;
struct TIESavedFile;

// Where nobody has chosen options: whether the name stands for the file's own format, and for its variant where names
// tell that.
[[nodiscard]] bool IsSavedByCopying(const QString& file, const QString& target);
// Where `choose` puts chosen options into `record`, which is the file's: they must also be those it is known to be
// written with. Some formats don't tell.
[[nodiscard]] bool IsSavedByCopying(
    const QString& file, const QString& target, TIOParams& record, const std::function<void(TIOParams&)>& choose);

// Where it is encoded anew: loads it with its 16 bits or inks, where the file to come has room for them. False: load it
// as usual.
[[nodiscard]] bool LoadAsStored(TZidarUdIO& io, const QString& path, int typeToSave);
// The same in place of `shown`, which was read from there and has its own record by now. False: that one has it all.
[[nodiscard]] bool LoadAsStored(TZidarUdIO& io, const QString& path, int typeToSave, const TZidarUdIO& shown);

// Beside the window. Answers what it has written; nothing without an error: it was stopped.
[[nodiscard]] std::optional<TIESavedFile> CopyBeside(
    QWidget* window, const QString& file, const QString& target, QString& error);
