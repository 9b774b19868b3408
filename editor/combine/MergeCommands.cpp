#include "editor/combine/MergeCommands.h"

#include "controls/commands/InnerLoop.h"
#include "controls/widgets/EntryList.h"
#include "controls/widgets/KeepChosen.h"
#include "editor/dialogs/EditorDialog.h"
#include "editor/document/Frame.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/processing/analysis/Compare.h"
#include "suite/application/OwnedWindow.h"

#include <QInputDialog>
#include <QMainWindow>
#include <QPushButton>
#include <QSlider>

namespace {

struct TfMergeDialog : TEditorDialog
{
    explicit TfMergeDialog(QWidget* window)
        : TEditorDialog(window, tr("Merge..."))
    {
        Sources->setObjectName("SourceImageListBox");
        Sources->setSelectionMode(QAbstractItemView::SingleSelection);
        KeepChosen(*Sources);
        AddGroup(tr(" Source image ")).AddLine({}, { Sources });
        TOptionBox& weight = AddGroup({});
        weight.AddLine({}, { Slider });
        Slider->setObjectName("MergeTrackBar");
        Slider->setRange(0, 100);
        Slider->setTickPosition(QSlider::TicksBothSides);
        Slider->setTickInterval(5);
        Slider->setToolTip(tr("To the right, more of the source image"));
        connect(Slider, &QSlider::valueChanged, this, [&] { weight.setTitle(tr(" Merge %1% ").arg(PercentKept())); });
        Slider->setValue(50);
        QPushButton& merge = AddButtons(tr("&Merge"));
        merge.setEnabled(false);
        connect(Sources, &TEntryList::Changed, this, [&] { merge.setEnabled(Sources->ChosenRow() >= 0); });
        resize(420, 340);
    }
    int PercentKept() const { return 100 - Slider->value(); }

    TEntryList* const Sources = new TEntryList({});
    QSlider* const Slider = new QSlider(Qt::Horizontal);
};

// Of the active document, as part of its work, which shows its progress.
TIEBitmap InItsColors(TEditorFrame& frame, const TMDIChild& other)
{
    TIEBitmap picture;
    frame.Edit({}, [&](const TZidarUdProc&) {
        picture = other.Flattened();
        IEMatchColors(picture, frame.View().BackgroundBitmap());
    });
    return picture;
}

void Merge1Click(TEditorFrame& frame)
{
    auto& form = OwnedWindow<TfMergeDialog>(frame.Window());
    const QList<TMDIChild*> documents = DocumentsInOrder(frame);
    QStringList names;
    for (const TMDIChild* document : documents)
        names += document->DocumentCaption().section(u'/', -1);
    form.Sources->SetEntries(names);
    const int chosen = WaitForAnswer(form) ? form.Sources->ChosenRow() : -1;
    if (chosen < 0)
        return;
    const TIEBitmap source = InItsColors(frame, *documents[chosen]);
    frame.Edit({}, [&](TZidarUdProc& proc) { proc.Merge(source, form.PercentKept()); });
}

void VisualCompare1Click(TEditorFrame& frame)
{
    bool isChosen = false;
    const int percent = WaitForAnswer([&] {
        return QInputDialog::getInt(&frame.Window(), QObject::tr("Percent of Merge"),
            QObject::tr("Insert Percentage of Merge (default 55):"), 55, 0, 100, 1, &isChosen);
    });
    if (!isChosen)
        return;
    const QList<TMDIChild*> documents = DocumentsInOrder(frame);
    TIEBitmap second = InItsColors(frame, *documents[1]);
    second.RemoveAlphaChannel(true, clWhite); // so that a hole is a difference
    frame.EditAtOnce(QObject::tr("Visual Compare"), [&](TZidarUdProc& proc) {
        proc.Negative();
        proc.IEBitmap().RemoveAlphaChannel(true, clBlack); // the negative of white
        proc.Merge(second, 100 - percent);
    });
    documents[0]->BecomeNew("New"); // no command on a file may reach that of the first image
    documents[1]->close();
    frame.Activate(*documents[0]);
}

void VisualCompare2Click(TEditorFrame& frame)
{
    const QList<TMDIChild*> documents = DocumentsInOrder(frame);
    const TIEBitmap second = InItsColors(frame, *documents[1]);
    TIEBitmap difference;
    frame.Edit({}, [&](const TZidarUdProc&) {
        TIEBitmap first = documents[0]->Flattened();
        TZidarUdProc(first).CompareWith(second, &difference, true, 1, iecwGrayScale);
    });
    frame.NewDocument(std::move(difference), "New").View().Fit();
}

} // namespace

void AddMergeCommands(TEditorFrame& frame)
{
    const TCondition hasTwo = [&frame] { return frame.MDIChildren().size() == 2; };
    const QString hint = QObject::tr("Compares exactly two open images");
    frame.Commands().Add({
        { "Merge1", QObject::tr("&Merge..."), "merge", {}, [&frame] { Merge1Click(frame); }, frame.HasDocument },
        { "VisualCompare1", QObject::tr("Visual Compare"), "", {}, [&frame] { VisualCompare1Click(frame); }, hasTwo, {},
            {}, hint },
        { "VisualCompare2", QObject::tr("Visual Compare (Black Background)"), "", {},
            [&frame] { VisualCompare2Click(frame); }, hasTwo, {}, {}, hint },
    });
}
