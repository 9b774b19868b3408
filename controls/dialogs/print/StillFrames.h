// What a hub on another thread prints of a grid, which goes on decoding and painting its pages meanwhile.
#pragma once

#include "imaging/io/multiframe/MultiFrameIO.h"

class TStillFrames : public TIEIOMView
{
public:
    TStillFrames(TZidarUdMIO& io, bool withTexts);

    TIEMultiBitmap& IOFrames() override { return fFrames; }
    std::vector<int> IOSelectedImages() const override { return fSelected; }
    int IOVisibleFrame() const override { return fVisible; }
    TFrameTexts IOTexts(int index) const override { return fTexts.at(size_t(index)); }
    TIEGridLook IOLook() const override { return fLook; }

private:
    TIEMultiBitmap fFrames;
    std::vector<TFrameTexts> fTexts;
    std::vector<int> fSelected;
    int fVisible = -1;
    TIEGridLook fLook;
};
