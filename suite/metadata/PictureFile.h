// The file of a picture that a window has read, known by more than its name: by the stored image data, which writing
// metadata leaves alone. Whoever writes to it calls Find first. It takes a moment for any size, on any thread.
#pragma once

#include "controls/commands/KeptNames.h"
#include "controls/commands/MovedFiles.h"
#include "imaging/io/metadata/StoredImage.h"

#include <functional>

class TPictureFile
{
public:
    TPictureFile() = default; // none
    // Make it before the picture is read. What this program has saved there itself is known.
    explicit TPictureFile(const QString& path, const TIESavedFile& saved = {});
    // Has `read` read the picture, which answers what it has opened. Where another file had got the name just then, the
    // picture counts as one whose file is gone.
    static TPictureFile With(const QString& path, const std::function<TFileStamp()>& read);

    const QString& Path() const { return fPath; }

    bool Follow(const TFileMoves& moves); // true: it has another name now
    // False: the file is gone, or it holds another picture now, or the window would wait for its volume. Path changes
    // when another program has renamed it.
    [[nodiscard]] bool Find() { return Find(false); }
    // The same for whoever writes only metadata: also where the picture was read while it was still being copied.
    [[nodiscard]] bool FindForMetadata() { return Find(true); }
    bool IsUntouched() const; // not even its metadata have changed
    // False also when its drive has gone, and the folder where that was mounted is left: what is saved there is hidden
    // when the drive comes back.
    bool IsFolderThere() const;

private:
    bool IsIn(const QString& path, bool mayHaveGrown = false) const;
    bool Find(bool mayHaveGrown);
    void SetPath(const QString& path);

    QString fPath, fMountPoint;
    std::shared_ptr<TWatchedFolders> fWatch;
    qint64 fMoves = 0; // that were done before
    TFileStamp fStamp;
    QByteArray fImageData; // its length and a digest of parts of it
};
