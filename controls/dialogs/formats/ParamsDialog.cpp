#include "controls/dialogs/formats/ParamsDialog.h"

#include "controls/commands/InnerLoop.h"
#include "controls/dialogs/formats/FormatPanel.h"
#include "controls/framegrid/FrameGrid.h"
#include "controls/imageview/ImageView.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/DialogFilter.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/ColorText.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QPainter>
#include <QPushButton>
#include <QScrollBar>

namespace {

constexpr QSize DialogSize { 940, 520 };
constexpr int OptionsWidth = 270;

QGroupBox* Titled(const QString& title, QWidget* content)
{
    auto* group = new QGroupBox(title);
    (new QVBoxLayout(group))->addWidget(content);
    return group;
}

using TApply = std::function<void(int fileType, const TSaveSample& chosen)>;

class TParamsDialog : public QDialog
{
public:
    TParamsDialog(QWidget* window, const TSaveSample& sample, const TParamsDialogOptions& options, const TApply& apply)
        : QDialog(window)
        , fPanel(new TFormatPanel(sample, options.SimplifiedParamsDialogs))
    {
        setObjectName("ParamsDialog");
        setWindowTitle(tr("Parameters Preview"));
        if (options.PreviewFont)
            setFont(*options.PreviewFont);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        const auto hand = [=, this] { apply(fPanel->FileType(), sample); };
        connect(this, &QDialog::accepted, hand);
        if (options.ShowApplyButton)
            connect(buttons->addButton(QDialogButtonBox::Apply), &QPushButton::clicked, this, hand);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto* layout = new QGridLayout(this);
        layout->addWidget(Titled(tr("Image"), fSource), 0, 0);
        layout->addWidget(Titled(tr("As Saved"), fResult), 0, 1);
        layout->addWidget(MakeOptions(sample, options.FileType), 0, 2);
        layout->addLayout(MakeZoomButtons(), 1, 0);
        layout->addLayout(MakePreviewButtons(options.LockPreview), 1, 1);
        layout->addWidget(buttons, 1, 2);
        layout->setColumnStretch(0, 1);
        layout->setColumnStretch(1, 1);
        resize(DialogSize);

        fSource->CurrentBitmap() = *sample.Bitmap;
        fSource->Update();
        Link(*fSource, *fResult);
        Link(*fResult, *fSource);
        connect(fPanel, &TFormatPanel::TrialDone, this, [this](const TTrialSave& trial) { ShowResult(trial); });
        connect(fResult, &TZidarUdView::DrawBackBuffer, this, [this](QPainter& painter) {
            painter.setPen(palette().color(QPalette::PlaceholderText));
            if (fResult->IsEmpty())
                painter.drawText(fResult->viewport()->rect(), Qt::AlignCenter, fInsteadOfResult);
        });
    }

private:
    QWidget* MakeOptions(const TSaveSample& sample, int onlyType)
    {
        auto* formats = new QComboBox;
        formats->setObjectName("Format");
        for (const auto& format : IEFileFormats().All()) {
            const bool isOffered = format->WriteFunction && !FormatOptionsOf(format->FileType).empty()
                && (!sample.IsOfList || IEMIOCanSave(format->FileType));
            if (onlyType ? format->FileType == onlyType : isOffered)
                formats->addItem(format->FullName, format->FileType);
        }
        formats->setEnabled(formats->count() > 1);
        formats->setCurrentIndex(std::max(formats->findData(sample.Params->FileType), 0));
        const auto choose = [=, this] { fPanel->SetFileType(formats->currentData().toInt()); };
        connect(formats, &QComboBox::activated, this, choose);
        choose();

        QGroupBox* group = Titled(tr("Format"), formats);
        group->layout()->addWidget(fPanel);
        static_cast<QVBoxLayout*>(group->layout())->addStretch();
        group->setMinimumWidth(OptionsWidth);
        return group;
    }

    QLayout* MakeZoomButtons()
    {
        auto* row = new QHBoxLayout;
        const auto add = [&](const char* icon, const QString& text, const std::function<void()>& zoom) {
            auto* button = new QPushButton(QIcon::fromTheme(icon), text);
            button->setAutoDefault(false);
            connect(button, &QPushButton::clicked, this, zoom);
            row->addWidget(button);
        };
        add("zoom-original", tr("&Actual Size"), [this] { fSource->SetZoom(100); });
        add("zoom-fit-best", tr("&Fit"), [this] { fSource->Fit(); });
        row->addStretch();
        return row;
    }

    QLayout* MakePreviewButtons(bool isLocked)
    {
        auto* lock = new QCheckBox(tr("&Lock preview"));
        lock->setObjectName("LockPreview");
        lock->setToolTip(tr("The result follows every change."));
        auto* preview = new QPushButton(tr("&Preview"));
        preview->setObjectName("PreviewButton");
        preview->setAutoDefault(false);
        connect(lock, &QCheckBox::toggled, preview, &QWidget::setDisabled);
        connect(lock, &QCheckBox::toggled, fPanel, &TFormatPanel::SetLockPreview);
        connect(preview, &QPushButton::clicked, fPanel, &TFormatPanel::Preview);
        connect(fPanel, &TFormatPanel::OutOfDate, this, [this] {
            ShowResult({});
            fInsteadOfResult = tr("Press Preview to see the result.");
        });
        fPanel->SetLockPreview(isLocked);
        lock->setChecked(isLocked);
        auto* row = new QHBoxLayout;
        row->addWidget(lock);
        row->addWidget(preview);
        row->addStretch();
        return row;
    }

    // Whatever has moved a view, it is painted afterwards.
    void Link(TZidarUdView& leader, TZidarUdView& follower)
    {
        leader.SetBackground(clBtnFace);
        leader.setFrameShape(QFrame::StyledPanel);
        connect(&leader, &TZidarUdView::DrawBackBuffer, this, [&, last = QRectF()]() mutable {
            if (std::exchange(last, ShownPart(leader)) != ShownPart(leader)
                && (&leader == fSource || leader.underMouse()))
                QMetaObject::invokeMethod(
                    this, [&] { Follow(leader, follower); }, Qt::QueuedConnection);
        });
    }

    static QRectF ShownPart(const TZidarUdView& view)
    {
        return { view.ToImage({ 0, 0 }), view.ToImage(view.viewport()->rect().bottomRight()) };
    }

    static void Follow(const TZidarUdView& leader, TZidarUdView& follower)
    {
        if (leader.IsEmpty() || follower.IsEmpty())
            return;
        if (follower.Zoom() != leader.Zoom())
            follower.SetZoom(leader.Zoom());
        const QPoint off = follower.FromImage(leader.ToImage({ 0, 0 })).toPoint();
        if (off.manhattanLength() > 0)
            follower.ScrollBy(off.x(), off.y());
    }

    void ShowResult(const TTrialSave& trial)
    {
        fInsteadOfResult = tr("No preview of this format.");
        fResult->CurrentBitmap() = trial.Result ? std::move(*trial.Result) : TIEBitmap();
        fResult->Update();
        Follow(*fSource, *fResult);
    }

    TFormatPanel* const fPanel;
    TZidarUdView* const fSource = new TZidarUdView;
    TZidarUdView* const fResult = new TZidarUdView;
    QString fInsteadOfResult = tr("Saving on trial...");
};

bool IsHandled(const TParamsDialogOptions& options)
{
    return options.OnDoPreviews && options.OnDoPreviews();
}

bool RunDialog(QWidget* window, TSaveSample sample, const TParamsDialogOptions& options, const TApply& apply)
{
    const std::shared_ptr<TIOParams> given = std::exchange(sample.Params, std::make_shared<TIOParams>());
    sample.Params->Assign(*given);
    return !sample.Bitmap->IsEmpty()
        && WaitForAnswer(TParamsDialog(window, sample, options, apply)) == QDialog::Accepted;
}

TApply ApplyTo(TIOParams& params)
{
    return [&params](int fileType, const TSaveSample& chosen) { CopyFormatOptions(fileType, chosen, params); };
}

// -1: there is none.
int CurrentFrame(TZidarUdMView* grid)
{
    return !grid ? -1 : grid->DisplayMode() == mdSingle ? grid->VisibleFrame() : grid->SelectedImage();
}

} // namespace

bool DoPreviews(QWidget* window, const TSaveSample& sample, const TParamsDialogOptions& options)
{
    return !IsHandled(options) && RunDialog(window, sample, options, ApplyTo(*sample.Params));
}

bool DoPreviews(QWidget* window, TZidarUdIO& io, const TParamsDialogOptions& options)
{
    return !IsHandled(options) && RunDialog(window, TSaveSample::Of(io), options, ApplyTo(io.Params()));
}

bool DoPreviews(QWidget* window, TZidarUdMIO& io, int idx, const TParamsDialogOptions& options)
{
    if (IsHandled(options) || !io.IEMBitmap() || io.IEMBitmap()->IsEmpty())
        return false;
    auto* grid = dynamic_cast<TZidarUdMView*>(io.AttachedMView());
    if (idx == IEM_SELECTED_IMAGES && (idx = CurrentFrame(grid)) < 0)
        return false;
    if (idx != IEM_ALL_IMAGES && grid && grid->SelectedImage() < 0)
        grid->SetSelectedImage(0);
    if (idx >= io.IEMBitmap()->Count())
        return false;
    const TApply toAll = [&io](int fileType, const TSaveSample& chosen) {
        CopyFormatOptions(fileType, chosen, io);
        io.DuplicateCompressionInfo(false);
    };
    const bool isConfirmed =
        RunDialog(window, TSaveSample::Of(io, std::max(idx, 0)), options, idx < 0 ? toAll : ApplyTo(*io.Params(idx)));
    io.Update();
    return isConfirmed;
}
