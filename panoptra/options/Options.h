// What PanoptraViewer.ini keeps.
#pragma once

#include "suite/options/CommonOptions.h"

struct TPanoptraOptions : TOptionGroup
{
    TColorManagementOption UseColorManagementSystem { this };
    TListOption MouseInteractForPreview { this, "MouseInteractForPreview", tr("Mouse Interact for Preview"), 0,
        { tr("Scroll"), tr("Selection Zoom") }, { .Hint = tr("Mouse Interact for Preview") } };
    TStyleOption Style { this };
    TOpenWithOptions OpenWith { this };

    void WriteToAppStorage() const;
};

constexpr char16_t OptionsSection[] = u"Panoptra Viewer Options";

TIniStore& PanoptraIni();
TPanoptraOptions& Options(); // read when first asked for
void ShowOptions(QWidget& window); // and write them
