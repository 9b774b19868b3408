// A hub borrows its view, and forgets it when that is destroyed.
#pragma once

#include <memory>

class TIEAttachable
{
public:
    TIEAttachable() = default;
    TIEAttachable(const TIEAttachable&) = delete;
    TIEAttachable& operator=(const TIEAttachable&) = delete;

    std::weak_ptr<const void> Life() const { return fLife; }

private:
    const std::shared_ptr<const void> fLife = std::make_shared<bool>();
};

// A pointer that becomes null with the end of what it points to.
template <typename View> class TIEAttached
{
public:
    TIEAttached(View* view = nullptr)
        : fView(view)
        , fLife(view ? view->Life() : std::weak_ptr<const void>())
    { }

    operator View*() const { return fLife.expired() ? nullptr : fView; }
    View* operator->() const { return *this; }

private:
    View* fView;
    std::weak_ptr<const void> fLife;
};
