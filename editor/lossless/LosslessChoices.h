// The controls that say how a JPEG file is transformed, in its own dialog and in a batch.
#pragma once

#include "editor/lossless/LosslessTransform.h"
#include "suite/options/Options.h"

class QBoxLayout;

class TLosslessChoices : public TOptionGroup
{
public:
    TLosslessChoices(TOptionGroup* parent, bool withCut, TIEJpegTransform initial);

    // The transformations go into the first layout, all else into the second.
    void MakeControls(QBoxLayout& first, QBoxLayout& second, QWidget* further = nullptr);
    TLosslessOptions Chosen() const;

private:
    const bool fWithCut;
    TListOption fTransformation;
    TListOption fCopyMarkers { this, "CopyMarkersRadioGroup", tr("Copy Markers"), jcCopyAll,
        { tr("Copy no extra markers from source file."), tr("Copy only comment markers."),
            tr("Copy all extra markers.") } };
    TCheckOption fGrayscale { this, "GrayscaleCheckBox", tr("Grayscale output"), false };
    TCheckOption fUpdateEXIF { this, "UpdateEXIFCheckBox", tr("Update EXIF"), false };
    TCheckOption fKeepOriginal { this, "KeepOriginalCheckBox", tr("Keep original"), true };
    TCheckOption fKeepModified { this, "KeepModifiedCheckBox", tr("Keep modified date && time"), false };
};
