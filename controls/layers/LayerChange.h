// A change to the properties of layers that is shown while it is made, and ends as one undo entry or not at all.
#pragma once

#include "imaging/layers/Layer.h"

class TIEView;

class TIELayerChange
{
public:
    explicit TIELayerChange(TIEView& view); // takes note of all its layers

    const TIELayer* Before(const TIELayer& layer) const; // without pixels; nullptr: it has come since
    void Revert(); // the caller shows it
    bool Commit(const QString& caption); // false: nothing has changed. Where it raises, the change is reverted

private:
    void PutBack(const TIELayerList& state);

    TIEView& fView;
    TIELayerList fBefore;
};

void IEMakeLayerCurrent(TIEView& view, int index); // where it is already, no listener hears of it

// What the user sees as a layer's outline: of a line, that is the line itself and not the border of its label.
TColor& IEOutlineColor(TIELayer& layer);
int& IEOutlineWidth(TIELayer& layer);
bool IESupportsFill(const TIELayer& layer);
bool IESupportsGradient(const TIELayer& layer);

QString IELayerKindToStr(TIELayerKind kind);
QStringList IELayerOperationNames(); // by ordinal, without the stereo ones
