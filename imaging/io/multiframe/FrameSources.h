// Frames that are decoded only when somebody wants them.
#pragma once

#include "imaging/bitmap/MultiBitmap.h"
#include "imaging/io/multiframe/HeldAnimation.h"
#include "imaging/io/multiframe/PrivateCopy.h"
#include "imaging/io/sources/VideoSource.h"
#include "imaging/io/streams/FileNotes.h"
#include "imaging/io/tiff/TiffStoredPage.h"

#include <QFile>

class TZidarUdMIO;

// The first picture of whatever has this name then.
TIEMultiBitmap::TFrame IEFrameOfFile(
    const QString& fileName, bool autoAdjustDPI = false, bool enableAdjustOrientation = false);

// Of a frame that isn't decoded: where it lies, if that is a TIFF file that nobody has written into.
std::optional<TIETIFFStoredPage> IEStoredPage(const TIEFrameSource* source);

// A film, a long animation, or a file whose pages don't build on each other. It is held open, so they stay readable
// when it is renamed, deleted or saved over; with a private copy also when another program writes into it.
class TIEPagedFile : public std::enable_shared_from_this<TIEPagedFile>
{
public:
    // With the hub's options of this moment. nullptr for other formats, and for streams that are no file.
    // Of a film it takes the reader too, which has opened it.
    static std::shared_ptr<TIEPagedFile> Hold(
        QIODevice& stream, int fileType, const TZidarUdMIO& hub, const std::shared_ptr<TIEFrameReader>& reader);

    TIEMultiBitmap::TFrame Frame(int page) const;
    bool IsUntouched() const { return IEStateOfOpenFile(fFile) == fState; } // by programs that write into it

private:
    class TPage;
    friend std::optional<TIETIFFStoredPage> IEStoredPage(const TIEFrameSource* source);

    std::unique_ptr<TIEHeldAnimation> fAnimation;
    std::shared_ptr<TIEVideoSource> fFilm;
    mutable std::mutex fFilmMutex;
    QFile fFile;
    QString fName;
    QString fPath; // reaches the open file, whatever has become of its name
    TIEFileState fState;
    const std::shared_ptr<TIEFileNotes> fNotes = std::make_shared<TIEFileNotes>();
    int fFileType = 0;
    bool fAutoAdjustDPI = false;
    bool fFilteredAdjustDPI = false;
    bool fNativePixelFormat = false;
    bool fAllowMalformedPages = false;
    bool fEnableCMS = false;
    bool fEnableAdjustOrientation = false;
    std::unique_ptr<TIEPrivateCopy> fCopy;
};
