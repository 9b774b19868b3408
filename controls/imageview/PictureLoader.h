// Loads pictures for views, and decodes the ones that will probably be wanted next on threads of its own.
//
//     TPictureWish wish { .Path = path, .Size = view->ClientSize(), .Upright = true };
//     if (!PictureLoader().Load(*view, wish))
//         Tell(PictureLoader().Error());
//     PictureLoader().DecodeAhead({ next, previous });
#pragma once

#include "controls/imageview/PhotoFile.h"
#include "imaging/bitmap/Pixels.h"
#include "imaging/io/registry/ParamTypes.h"

#include <QSize>
#include <QString>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

class TIEView;
class TIOParams;
class TZidarUdView;

struct TPictureWish
{
    QString Path;
    QSize Size = {}; // where it will be shown, in pixels of the screen: what it is decoded for; empty: all of it
    TIOJPEGScale JpegScale = ioJPEG_AUTOCALC;
    bool Upright = false; // turn it as its EXIF orientation says
    int Quarters = 0; // and then by so many, counter-clockwise
    bool RawInHalf = true; // a camera's raw file, which takes a third of the time
    TColor Background = clBlack; // of a picture whose file names none
    int Frame = 0; // or page; of the others than the first, all is decoded
    bool InShape = false; // faxes are stretched, whose pixels aren't square; else all pixels are as the file has them

    bool operator==(const TPictureWish&) const = default;
};

class TPictureLoader
{
public:
    TPictureLoader();
    ~TPictureLoader();

    // On the window thread. The view's hub has the picture's record afterwards, and tells of the load as for its own.
    // After false the view holds what could be decoded, or nothing.
    bool Load(TIEView& view, const TPictureWish& wish);
    // For a window's view, the user sees the progress and can stop it. The view knows when the picture was decoded
    // reduced, and reads the rest once it is needed.
    bool Load(TZidarUdView& view, const TPictureWish& wish);

    // The same in two steps, for a window that doesn't wait: any thread decodes, until it is stopped. What is looked at
    // closely is sharp as soon as it is shown.
    struct TPicture;
    std::shared_ptr<TPicture> Decode(
        const TPictureWish& wish, const std::atomic<bool>& stopped, const TPhotoLook& look = {});
    bool Show(TIEView& view, const std::shared_ptr<TPicture>& picture);
    bool Show(TZidarUdView& view, const std::shared_ptr<TPicture>& picture);
    // It tells which file was read: another one may have got the name in the moment before.
    static const TIOParams& RecordOf(const TPicture& picture);
    static bool IsEmpty(const TPicture& picture); // nothing could be decoded

    QString Error() const { return fError; } // why the last load failed, for people

    // What comes next, the likeliest first. Replaces what was asked for before; at any time, from any thread.
    void DecodeAhead(const std::vector<TPictureWish>& wishes);
    void LookAhead(const TPhotoLook& look); // what will be seen of them
    void Forget(); // gives the memory back

private:
    std::shared_ptr<TPicture> Take(const TPictureWish& wish);
    std::shared_ptr<TPicture> DecodedAhead(const TPictureWish& wish, const std::atomic<bool>& stopped);
    std::shared_ptr<TPicture> NextToWorkOn();
    void Work();

    std::mutex fMutex;
    std::condition_variable fChanged;
    std::vector<std::shared_ptr<TPicture>> fPictures; // in the order of the wishes
    std::vector<std::thread> fThreads;
    TPhotoLook fLook;
    int64_t fUsualBytes = 1; // of the picture decoded last
    bool fEnding = false;
    QString fError;
};

TPictureLoader& PictureLoader(); // of the program

// Whether the file with this path is still as it was read. Where it is new in a cloud, its time doesn't tell: then not.
[[nodiscard]] bool IsAsRead(const QString& path, const TFileStamp& read, const TFileStamp& now);
