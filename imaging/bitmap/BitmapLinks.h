// What a bitmap knows of the things above it.
#pragma once

#include <functional>

class TZidarUdProc;

// The view that holds the bitmap.
struct TIEBitmapOwner
{
    std::function<TZidarUdProc&()> Proc;
    std::function<void()> Update;
};

// Its chain of effects, as engine and view keep it in step with the image.
class TIEChainLink
{
public:
    virtual ~TIEChainLink() = default;

    virtual bool Enabled() const = 0;
    // Applies the effects again where the list has changed, or in any case. True: the image is another one now.
    virtual bool Update(bool fullUpdate) = 0;
    // The image was changed outside the chain: the effects in it stay for good. `discard` also switches the chain off.
    virtual void ResetChain(bool discard) = 0;
};
