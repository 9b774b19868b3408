#include "suite/wallpaper/WallpaperForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/SelectedFiles.h"
#include "controls/commands/StatusPanel.h"
#include "controls/widgets/ProgressWindow.h"
#include "suite/application/OwnedWindow.h"
#include "suite/wallpaper/Wallpaper.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QPushButton>

namespace {

constexpr std::pair<const char*, TWallpaperStyle> Modes[] = { { "Tiled", wsTiled }, { "Centered", wsCentered },
    { "Stretched", wsStretched }, { "Fitted", wsFitted }, { "Filled", wsFilled } };

} // namespace

TWallpaperForm1::TWallpaperForm1(QWidget* parent)
    : QDialog(parent)
{
    setWindowTitle(tr("Set Wallpaper..."));
    auto* layout = new QFormLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    const auto addLine = [layout](const QString& caption, const char* name) {
        auto* value = new TStatusPanel;
        value->setObjectName(name);
        value->setMinimumWidth(380);
        layout->addRow(caption, value);
        return value;
    };
    fPictureValueLabel = addLine(tr("Picture:"), "PictureValueLabel");
    fInValueLabel = addLine(tr("in:"), "inValueLabel");
    fModeValueLabel = addLine(tr("Mode:"), "ModeValueLabel");

    auto* buttons = new QDialogButtonBox;
    QPushButton* set = buttons->addButton(tr("Set &Wallpaper"), QDialogButtonBox::AcceptRole);
    set->setObjectName("SetWallpaperButton");
    buttons->addButton(tr("&Cancel"), QDialogButtonBox::RejectRole)->setObjectName("CancelButton");
    layout->addRow(buttons);
    set->setDefault(true);
    set->setFocus();
    connect(buttons, &QDialogButtonBox::accepted, this, &TWallpaperForm1::SetWallpaperButtonClick);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void TWallpaperForm1::Prepare(const QString& picture, const QString& mode)
{
    fPicture = picture;
    fMode = mode;
    const qsizetype name = picture.lastIndexOf('/') + 1;
    fPictureValueLabel->SetText(picture.mid(name));
    fInValueLabel->SetText(picture.left(name));
    fModeValueLabel->SetText(mode);
}

void TWallpaperForm1::SetWallpaperButtonClick()
{
    accept();
    QWidget& window = *parentWidget();
    for (const auto& [mode, style] : Modes)
        if (fMode == mode && CopyPicture())
            WriteDesktopWallpaper(window, WallpaperCopy(), style);
    if (fMode == "Smart with Centered" && QFileInfo::exists(WallpaperCopy()))
        WriteDesktopWallpaper(window, WallpaperCopy(), wsCentered);
    if (fMode == "Clear Wallpaper")
        WriteDesktopWallpaper(window, {}, wsStretched);
}

bool TWallpaperForm1::CopyPicture()
{
    const QString title = tr("Set Wallpaper"), picture = fPicture;
    QString error;
    if (!WaitWithProgress(parentWidget(), title,
            [&](TWorker& worker) { error = SaveWallpaperBitmap(picture, [&] { return worker.Stopped(); }); }))
        return false;
    if (!error.isEmpty())
        ShowWarning(parentWidget(), title, tr("Sorry, cannot save image"), error);
    return error.isEmpty();
}

TWallpaperForm1& GetWallpaperForm(QWidget& window)
{
    return OwnedWindow<TWallpaperForm1>(window);
}

void ShowWallpaperDialog(QWidget& window, const QString& picture, const QString& mode)
{
    TWallpaperForm1& form = GetWallpaperForm(window);
    form.Prepare(picture, mode);
    WaitForAnswer(form);
}

void AddWallpaperCommands(TCommands& commands, const TSelectedFiles& files, const TCondition& enabled)
{
    TCommandNames names;
    for (const auto& row : Modes) {
        const char* const mode = row.first;
        names += QByteArray(mode) + '1';
        commands.Add({ names.last(), QObject::tr(mode), "", {},
            [&commands, &files, mode] { ShowWallpaperDialog(commands.Window(), files.SelectedPath(), mode); },
            enabled });
    }
    commands.AddMenu({ "SetWallpaper1", QObject::tr("Set Wallpaper"), "games-config-background", names, enabled, Always,
        QObject::tr("Set Wallpaper Tiled,Centered or Stretched") });
}
