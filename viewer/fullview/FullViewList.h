// The list that the full view was opened from, as far as it needs to know it: it walks the list's selection.
#pragma once

#include <QString>

class TFullViewList
{
public:
    virtual ~TFullViewList() = default;

    // The items in the order shown.
    virtual int Count() const = 0;
    virtual QString PathAt(int index) const = 0;
    virtual bool IsFolder(int index) const = 0;
    virtual bool IsFavorites() const { return false; } // they lie in any folders, and are only looked at

    virtual int Selected() const = 0; // the first selected item; -1: none
    virtual void Select(int index) = 0; // alone

    // After each step, when the new picture stands.
    virtual void Stepped() { }
    // The full view is closing. `index` is the item to select, to focus and to scroll to the middle; -1: the selection
    // stays.
    virtual void Returned(int index) = 0;
};
