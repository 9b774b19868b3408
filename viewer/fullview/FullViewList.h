// The list that the full view was opened from, as far as it needs to know it: it walks the list's selection.
#pragma once

#include "platform/FileId.h"

#include <QString>

#include <functional>

class TFullViewList
{
public:
    virtual ~TFullViewList() = default;

    // The items in the order shown.
    virtual int Count() const = 0;
    virtual QString PathAt(int index) const = 0;
    virtual bool IsFolder(int index) const = 0;
    virtual bool IsUpToDate(int /*index*/) { return true; } // false: OnChange follows, and then it can be shown
    virtual bool IsFavorites() const { return false; } // they lie in any folders, and are only looked at

    virtual int Selected() const = 0; // the first selected item; -1: none
    // Where a step leads: to the item after or before the selected one, or after or before the place of one that has
    // left the list. -1: nowhere.
    virtual int Next(int direction) const
    {
        const int next = Selected() + direction;
        return Selected() >= 0 && next < Count() ? next : -1;
    }
    virtual void Select(int index) = 0; // alone

    virtual void Opened() { } // the walk begins
    std::function<void()> OnChange; // the selected item may have another path
    // After each step, when the new picture stands.
    virtual void Stepped() { }
    virtual void HasShown(const TFile& /*file*/) { } // last, whatever has its name by now
    // The full view is closing. `index` is the item to select, to focus and to scroll to the middle; -1: the selection
    // stays.
    virtual void Returned(int index) = 0;
};
