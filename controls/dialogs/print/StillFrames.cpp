#include "controls/dialogs/print/StillFrames.h"

namespace {

// A picture that is decoded already.
class TLentPicture : public TIEFrameSource
{
public:
    explicit TLentPicture(const TIEBitmap& bitmap)
        : fBitmap(bitmap)
    { }

    void Read(TIEBitmap& bitmap, TProgressRec&, QSize) const override
    {
        bitmap.AssignEx(fBitmap);
        bitmap.TakeMeaningOf(fBitmap);
    }
    std::shared_ptr<TIOParams> ReadRecord() const override { return {}; }
    QSize ReadSize() const override { return { fBitmap.Width(), fBitmap.Height() }; }

private:
    const TIEBitmap& fBitmap;
};

} // namespace

TStillFrames::TStillFrames(TZidarUdMIO& io, bool withTexts)
{
    const TIEMultiBitmap& frames = *io.IEMBitmap();
    const TIEIOMView* const view = io.AttachedMView();
    for (int i = 0; i < frames.Count(); ++i) {
        const TIEMultiBitmap::TFrame& frame = frames.Peek(i);
        TIEMultiBitmap::TFrame& still = fFrames.Peek(fFrames.Add(std::make_unique<TIEBitmap>()));
        still.Source = frame.Source ? frame.Source : std::make_shared<TLentPicture>(*frame.Bitmap);
        still.Params = frame.Params;
        still.Name = frame.Name;
        fTexts.push_back(view && withTexts ? view->IOTexts(i) : TFrameTexts());
    }
    if (!view)
        return;
    fSelected = view->IOSelectedImages();
    fVisible = view->IOVisibleFrame();
    fLook = view->IOLook();
}
