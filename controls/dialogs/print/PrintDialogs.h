// Printing as the user sees it: a form with a preview of the page, then the system's choice of the printer.
//
//     DoPrintPreviewDialog(this, view.IO(), { .Caption = tr("Print") });
//     DoPrintPreviewDialog(this, grid.MIO(), { .Caption = tr("Print") });
//
// The answer is whether it was printed; the hub's PrintPreviewParams then keep the settings. The image isn't changed.
#pragma once

#include <QFont>

#include <optional>

class QWidget;
class TZidarUdIO;
class TZidarUdMIO;

enum TIEDialogsMeasureUnit : uint8_t { ieduInches, ieduCm, ieduSelectableDefInches, ieduSelectableDefCm };
TIEDialogsMeasureUnit& IEDialogsMeasureUnit(); // of the whole program

struct TIEPrintDialogOptions
{
    QString Caption = {}; // of the form
    QString TaskName = {}; // in the printer's queue; none: the program's name
    bool PrintAnnotations = false;
    bool PrintLayers = true; // of a view
    bool ThumbnailPrinting = false; // frames begin as contact sheets
    std::optional<QFont> PreviewFont = {}; // none: that of all dialogs
};

bool DoPrintPreviewDialog(QWidget* window, TZidarUdIO& io, const TIEPrintDialogOptions& options = {});
bool DoPrintPreviewDialog(QWidget* window, TZidarUdMIO& io, const TIEPrintDialogOptions& options = {});
bool DoPrinterSetupDialog(QWidget* window); // paper, orientation and printable area
// Contact sheets as image files. True when they were saved.
bool DoSavePreviewDialog(QWidget* window, TZidarUdMIO& io, const QString& caption = {}, const QString& heading = {});
