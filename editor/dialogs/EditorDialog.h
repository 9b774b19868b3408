// What the Editor's dialogs share. Their controls show options that no file keeps: a dialog is made on first use, and
// keeps the user's values until the program ends.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/imageview/ImageView.h"
#include "controls/widgets/PreviewWork.h"
#include "suite/options/OptionsWindow.h"

#include <QBoxLayout>

class TEditorFrame;
class TMDIChild;

class TEditorDialog : public QDialog
{
public:
    TEditorDialog(QWidget* window, const QString& title); // F1 opens the help

protected:
    void showEvent(QShowEvent* event) override; // a number that comes first is ready to be typed over
    TOptionBox& AddGroup(const QString& title, QBoxLayout* layout = nullptr); // to the column, if not said otherwise
    QPushButton& AddButtons(const QString& ok = tr("&Ok"), const QString& cancel = tr("Cancel")); // the last line

    QVBoxLayout& fColumn;
    TOptionGroup fValues;

private:
    TCommands fCommands { *this };
};

// Fits its picture.
class TPreview : public TZidarUdView
{
public:
    explicit TPreview(QSize least);

    void ShowPicture(TIEBitmap picture);
    // Beside the window. What is shown stays until then.
    void ShowEdited(TIEBitmap picture, std::function<void(TZidarUdProc& proc)> edit);
    template <typename TMake> void ShowLater(TMake make)
    {
        fWork.Start(std::move(make), [this](TIEBitmap picture) { TakePicture(std::move(picture)); });
    }

protected:
    void hideEvent(QHideEvent* event) override; // ends the work on it

private:
    void TakePicture(TIEBitmap picture);

    TPreviewWork fWork;
    int fProgress = -1;
};

QGroupBox* MakeRadioGroup(TListOption& option, int columns = 1); // titled with its caption
const QStringList& ResampleFilterNames(); // by TResampleFilter

TIEBitmap ReducedTo(const TIEBitmap& picture, QSize largest); // of 24 bits, never enlarged
QList<TMDIChild*> DocumentsInOrder(const TEditorFrame& frame); // the active one first
