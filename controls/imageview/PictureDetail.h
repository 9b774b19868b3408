// The full-size version of a picture that was decoded reduced: read on a thread when somebody looks closely.
#pragma once

#include "platform/BackgroundWork.h"

class TIEBitmap;

class TIEPictureDetail
{
public:
    // Runs on another thread; stops when `dropped` becomes true. nullptr: there is nothing better.
    using TSource = std::function<std::unique_ptr<TIEBitmap>(const std::atomic<bool>& dropped)>;

    using TReceiver = std::function<void(std::unique_ptr<TIEBitmap> detail)>;

    void SetSource(TSource source); // for another picture; an empty one for none
    void Ask(const TReceiver& receiver); // starts reading, once; nothing comes when there is nothing better

private:
    TSource fSource;
    TBackgroundWork fWork;
};
