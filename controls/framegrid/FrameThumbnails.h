// The small pictures of a list of frames. Those of decoded frames are made on the window thread, in short turns;
// frames that still lie in a file are read beside it.
#pragma once

#include "imaging/bitmap/MultiBitmap.h"
#include "platform/BackgroundWork.h"

#include <QCache>

// Fits the box, and owns its pixels. The time that it takes depends on the box, hardly on the bitmap.
QImage ReducedImage(const TIEBitmap& bitmap, QSize box, bool stretchSmall = false);

class TFrameThumbnails
{
public:
    struct TPicture
    {
        QImage Image; // null: the frame is empty, or can't be read
        QString Error;
        QSize Box;
        QSize SourceSize = {}; // of a frame that lies in a file
    };

    explicit TFrameThumbnails(const TIEMultiBitmap& frames);

    // The frames in view, the most urgent first; work on others is dropped.
    void Want(const std::vector<int>& indexes, QSize box);
    const TPicture* Find(uint64_t id) const { return fMade.object(id); } // maybe still of another box
    bool Busy() const;
    void Forget(uint64_t id);
    void Clear();

    bool StretchSmall = false;
    std::function<void()> OnMore; // there is more to show or to do: call Want again

private:
    struct TLane
    {
        TBackgroundWork Work;
        uint64_t Id = 0;
    };

    void Keep(uint64_t id, TPicture picture);
    void StartReading(const TIEMultiBitmap::TFrame& frame, QSize box);

    const TIEMultiBitmap& fFrames;
    QCache<uint64_t, TPicture> fMade;
    std::array<TLane, 3> fLanes;
    bool fHasMore = false;
};
