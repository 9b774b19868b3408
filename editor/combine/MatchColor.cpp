#include "editor/combine/MatchColor.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "editor/dialogs/EditorDialog.h"
#include "editor/document/Frame.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/view/SelectedPixels.h"
#include "suite/application/OwnedWindow.h"

#include <QComboBox>
#include <QLineEdit>
#include <QMainWindow>

namespace {

struct TSpread
{
    int64_t Mean = 0, Deviation = 0;
};
using TSpreads = std::array<TSpread, 3>;

TSpreads SpreadsOf(const TIEBitmap& bitmap)
{
    std::array<int64_t, 3> sums = {}, squares = {};
    for (int y = 0; y < bitmap.Height(); ++y)
        for (const uint8_t *level = bitmap.Scanline(y), *end = level + 3 * bitmap.Width(); level != end; level += 3)
            for (size_t c = 0; c < 3; ++c) {
                sums[c] += level[c];
                squares[c] += level[c] * level[c];
            }
    const int64_t count = std::max<int64_t>(int64_t(bitmap.Width()) * bitmap.Height(), 1);
    TSpreads spreads;
    for (size_t c = 0; c < 3; ++c) {
        const int64_t mean = sums[c] / count, deviations = squares[c] - 2 * mean * sums[c] + count * mean * mean;
        spreads[c] = { mean, int64_t(std::sqrt(double(deviations) / double(count))) };
    }
    return spreads;
}

void MapSpreads(TIEBitmap& bitmap, const TSpreads& from, const TSpreads& to)
{
    uint8_t tables[3][256];
    for (size_t c = 0; c < 3; ++c)
        for (int level = 0; level < 256; ++level) {
            const double scaled =
                double((level - from[c].Mean) * to[c].Deviation) / double(std::max<int64_t>(from[c].Deviation, 1));
            tables[c][level] = uint8_t(std::clamp(scaled + double(to[c].Mean), 0.0, 255.0));
        }
    IEMapColors(bitmap, TIEArea::Of(bitmap), {}, [&tables](TRGB c) {
        return TRGB { tables[0][c.b], tables[1][c.g], tables[2][c.r] };
    });
}

TIEBitmap InColors(TIEBitmap bitmap)
{
    IECheckMemory(bitmap.SetPixelFormat(ie24RGB));
    return bitmap;
}

class TMatchColorForm : public TEditorDialog
{
public:
    explicit TMatchColorForm(QWidget* window)
        : TEditorDialog(window, tr("Match Color"))
    {
        fTarget->setReadOnly(true);
        fSources->setObjectName("SourceComboBox");
        fSources->setPlaceholderText(tr("Choose the image whose colors are wanted"));
        fSources->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        fSources->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        fColumn.addWidget(fPreview, 1);
        TOptionBox& names = AddGroup({});
        names.AddLine(tr("Target:"), { fTarget });
        names.AddLine(tr("Source:"), { fSources });
        AddButtons();
        connect(fSources, &QComboBox::activated, this, &TMatchColorForm::SourceComboBoxSelect);
    }

    // The source that was chosen.
    TMDIChild* Execute(const QList<TMDIChild*>& documents, const TIEBitmap& target)
    {
        fDocuments = documents;
        fSpreads = SpreadsOf(target);
        fUnchanged = ReducedTo(target, { 1600, 1200 });
        fPreview->ShowPicture(fUnchanged);
        fTarget->setText(documents[0]->ShortName());
        fTarget->setToolTip(PlainToolTip(fTarget->text()));
        fSources->clear();
        for (const TMDIChild* document : documents)
            fSources->addItem(document->ShortName());
        fSources->setCurrentIndex(-1);
        fSources->setFocus();
        return WaitForAnswer(*this) ? documents.value(fSources->currentIndex()) : nullptr;
    }

private:
    void SourceComboBoxSelect(int index)
    {
        fPreview->ShowLater(
            [picture = fUnchanged, own = fSpreads, source = fDocuments[index]->Flattened()](TWorker&) mutable {
                MapSpreads(picture, own, SpreadsOf(InColors(std::move(source))));
                return std::move(picture);
            });
        fSources->setToolTip(PlainToolTip(fSources->currentText()));
    }

    TPreview* const fPreview = new TPreview({ 480, 320 });
    QLineEdit* const fTarget = new QLineEdit;
    QComboBox* const fSources = new QComboBox;
    QList<TMDIChild*> fDocuments;
    TIEBitmap fUnchanged;
    TSpreads fSpreads;
};

void MatchColor1Click(TEditorFrame& frame)
{
    const QString title = QObject::tr("Match Color");
    if (frame.MDIChildren().size() < 2)
        return ShowInformation(&frame.Window(), title, QObject::tr("Match Color needs two or more images."));
    frame.Document().ChooseBackground();
    const TIEView& view = frame.View();
    const QRect box = IESelectedBox(view.CurrentBitmap(), view.SelectionMask());
    const TIEArea area = { box.left(), box.top(), box.right() + 1, box.bottom() + 1 };
    const TMDIChild* source =
        OwnedWindow<TMatchColorForm>(frame.Window())
            .Execute(DocumentsInOrder(frame), InColors(IECopyOfArea(view.CurrentBitmap(), area, true)));
    if (!source)
        return;
    const TIEBitmap colors = InColors(source->Flattened());
    frame.Edit(title, [&](TZidarUdProc& proc) {
        proc.ProcessSelection(title, { ieopUnknown, iehpInStep }, ie24RGB,
            [&](TIEBitmap& bitmap, const TIEProcArea&) { CorrectColor(bitmap, colors); });
    });
}

} // namespace

void CorrectColor(TIEBitmap& target, const TIEBitmap& source)
{
    MapSpreads(target, SpreadsOf(target), SpreadsOf(source));
}

void AddMatchColorCommand(TEditorFrame& frame)
{
    frame.Commands().Add({ "MatchColor1", QObject::tr("Match Color"), "", {}, [&frame] { MatchColor1Click(frame); },
        frame.HasDocument });
}
