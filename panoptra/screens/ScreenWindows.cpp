#include "panoptra/screens/ScreenWindows.h"

#include "panoptra/options/Options.h"
#include "platform/IniStore.h"
#include "suite/launch/Help.h"
#include "suite/settings/FormStorage.h"

#include <QComboBox>
#include <QGuiApplication>
#include <QScreen>

namespace {

constexpr char FullScreenName[] = "ImageWindowstoFullScreen1";
constexpr double ZoomStep = 1.25;

QString KeyOf(int number, const char* part)
{
    return QStringLiteral("Form%1%2").arg(number).arg(part);
}

} // namespace

TScreenWindows::TScreenWindows(TCommands& commands)
    : fCommands(commands)
{
    for (int number = 1; number <= Count; ++number) {
        TScreenForm& window = fWindows.emplace_back();
        window.SetNumber(number);
        fNumbered.push_back(&window);
        window.Commands().Add({
            FullScreenCommand(),
            LeaveFullScreenCommand(),
            { "PreviousImage1", tr("Previous Image"), "", { Qt::Key_Up }, [this] { Q_EMIT Step(-1); } },
            { "NextImage1", tr("Next Image"), "", { Qt::Key_Down }, [this] { Q_EMIT Step(1); } },
        });
        window.Commands().RepeatWhileHeld({ "PreviousImage1", "NextImage1" });
        AddHelpCommand(window.Commands());
        window.Commands().AddMenu({ "PopupMenu1", {}, "", { FullScreenName } });
        window.Commands().SetPopupMenu(window.Picture(), "PopupMenu1");
        connect(&window, &TScreenForm::Closed, this, [this] {
            if (fFullScreen && std::ranges::none_of(Showing(), &QWidget::isFullScreen))
                ToggleScreenWindowsFullScreen();
            fEnabled = false;
            fCommands.Update();
        });
    }
    AddCommands();
    connect(qApp, &QGuiApplication::screenRemoved, this, &TScreenWindows::LoseMonitor);
}

TCommand TScreenWindows::FullScreenCommand()
{
    return { FullScreenName, tr("Full Screen"), "view-fullscreen", { Qt::CTRL | Qt::Key_F },
        [this] { ToggleScreenWindowsFullScreen(); }, [this] { return !Showing().empty(); },
        [this] { return fFullScreen; } };
}

// On a single monitor the window covers everything, and shows no way out.
TCommand TScreenWindows::LeaveFullScreenCommand()
{
    return { "LeaveFullScreen1", tr("Normal View"), "", { Qt::Key_Escape }, [this] { ToggleScreenWindowsFullScreen(); },
        [this] { return fFullScreen; } };
}

void TScreenWindows::AddCommands()
{
    const TCondition enabled = [this] { return fEnabled; };
    const auto inAll = [this](std::function<void(TPictureView&)> work) {
        return [this, work] {
            Window(1).Picture().WhenLoaded([this, work] { ForViews(work); });
        }; // the others have it then
    };
    fCommands.Add({
        { "RotateCW1", tr("Rotate CW"), "object-rotate-right", { Qt::CTRL | Qt::Key_Period },
            inAll(&TPictureView::RotateCW), enabled, {}, {}, tr("Rotate Clockwise") },
        { "RotateCCW1", tr("Rotate CCW"), "object-rotate-left", { Qt::CTRL | Qt::Key_Comma },
            inAll(&TPictureView::RotateCCW), enabled, {}, {}, tr("Rotate Counter Clockwise") },
        { "ZoomIn1", tr("Zoom In"), "zoom-in", {}, inAll([](auto& view) { view.ZoomBy(ZoomStep); }), enabled },
        { "ZoomOut1", tr("Zoom Out"), "zoom-out", {}, inAll([](auto& view) { view.ZoomBy(1 / ZoomStep); }), enabled },
        FullScreenCommand(),
        LeaveFullScreenCommand(),
        { "RestoreSavedPositions1", tr("Saved Positions"), "", {}, [this] { RestoreSavedPositions(); }, enabled },
        { "RestoreDefaultPositions1", tr("1st Monitor"), "", {}, [this] { RestoreDefaultPositions(); }, enabled },
    });
    fCommands.AddMenu({ "GoTo1", tr("Go To"), "video-display",
        { FullScreenName, "", "RestoreSavedPositions1", "RestoreDefaultPositions1" }, enabled, {},
        tr("Image Windows to Full Screen / Normal View") });

    auto* zooms = new QComboBox;
    zooms->setToolTip(tr("Zoom"));
    zooms->setFocusPolicy(Qt::TabFocus);
    zooms->addItem(tr("Fit"));
    zooms->addItems(TPictureOptions().QuickZoomLevel.Items);
    zooms->setMaxVisibleItems(zooms->count());
    connect(zooms, &QComboBox::activated, this, [this, zooms](int index) {
        const int percent = zooms->itemText(index).toInt();
        ForViews([&](TPictureView& view) { index == 0 ? view.Fit() : view.SetZoom(percent); });
    });
    for (TScreenForm& window : fWindows)
        connect(&window.Picture(), &TZidarUdView::ViewChange, zooms, [zooms, &view = window.Picture()] {
            if (view.IsEmpty())
                return;
            const QString percent = QString::number(std::lround(view.Zoom()));
            zooms->setPlaceholderText(percent); // where the list doesn't have it
            zooms->setCurrentIndex(view.IsFitted() ? 0 : zooms->findText(percent));
        });
    fCommands.AddWidget("ZoomComboBox", *zooms, enabled);
}

std::vector<TScreenForm*> TScreenWindows::Showing()
{
    std::vector<TScreenForm*> showing;
    for (TScreenForm& window : fWindows)
        if (!window.isHidden())
            showing.push_back(&window);
    return showing;
}

void TScreenWindows::ForViews(const std::function<void(TPictureView&)>& work)
{
    for (TScreenForm* window : Showing())
        work(window->Picture());
}

// One monitor is left to the list.
int TScreenWindows::Taken()
{
    return std::clamp(int(QGuiApplication::screens().size()) - 1, 1, Count);
}

// The windows on the other monitors stay as they are and are taken first from now on. Its own would be put on one of
// these, with a picture that nobody changes any more.
void TScreenWindows::LoseMonitor(const QScreen* gone)
{
    const TPictureView& first = Window(1).Picture();
    const QString onItsWay = first.IsLoading() ? first.Path() : QString();
    std::ranges::stable_partition(
        fNumbered, [gone](const TScreenForm* window) { return !window->isHidden() && window->screen() != gone; });
    for (int number = 1; number <= Count; ++number)
        Window(number).SetNumber(number);
    for (int number = Taken() + 1; number <= Count; ++number) {
        Window(number).LoseMonitor();
        Window(number).Picture().ShowNothing();
    }
    if (!onItsWay.isEmpty())
        ShowOnScreenWindows(onItsWay);
    EnableCommands();
}

// The picture is decoded once, for the largest window.
void TScreenWindows::ShowOnScreenWindows(const QString& path)
{
    const int taken = Taken();
    QSize largest;
    for (int number = 1; number <= taken; ++number)
        largest = largest.expandedTo(Window(number).size() * Window(number).devicePixelRatioF());
    for (int number = 1; number <= taken; ++number) {
        TPictureView& view = Window(number).Picture();
        const TIEPaintLock lock(view);
        view.ShowNothing();
        if (number == 1)
            view.Load(Window(1).WishFor(path, largest));
    }
    const auto showSame = [this, taken] {
        for (int number = 2; number <= taken; ++number)
            Window(number).Picture().ShowSameAs(Window(1).Picture());
    };
    if (Window(1).Picture().IsLoading())
        showSame();
    Window(1).Picture().WhenLoaded(showSame);
    for (int number = 1; number <= taken; ++number)
        Window(number).Show(fFullScreen);
    EnableCommands();
}

void TScreenWindows::EnableCommands()
{
    fEnabled |= !Showing().empty();
    fCommands.Update();
    for (TScreenForm& window : fWindows)
        window.Commands().Update();
}

void TScreenWindows::Hide()
{
    for (TScreenForm& window : fWindows)
        window.hide();
}

// ---- Places

void TScreenWindows::ToggleScreenWindowsFullScreen()
{
    fFullScreen = !fFullScreen;
    const QString caption = fFullScreen ? tr("Normal View") : tr("Full Screen");
    fCommands[FullScreenName].setText(caption);
    for (TScreenForm& window : fWindows) {
        window.SetFullScreen(fFullScreen && !window.isHidden());
        window.Commands()[FullScreenName].setText(caption);
    }
    if (fFullScreen && !PlacesWindows())
        SpreadOverMonitors();
    EnableCommands();
}

// Where nobody else can. The list keeps its own.
void TScreenWindows::SpreadOverMonitors()
{
    QList<QScreen*> monitors = QGuiApplication::screens();
    monitors.removeOne(fCommands.Window().screen());
    for (TScreenForm* window : Showing())
        if (!monitors.isEmpty())
            ShowFullScreenOn(*monitors.takeFirst(), *window);
}

void TScreenWindows::RestoreSavedPositions()
{
    for (int number = 1; number <= Count; ++number) {
        const auto read = [&](const char* part, int missing) {
            return PanoptraIni().ReadInteger(OptionsSection, KeyOf(number, part), missing) % 0x10000;
        };
        TScreenForm& window = Window(number);
        if (const QRect last = window.Recorded(); !window.isHidden() && window.isFullScreen() == fFullScreen)
            window.SetPlacement({ read("Left", last.left()), read("Top", last.top()), read("Width", last.width()),
                read("Height", last.height()) });
    }
}

void TScreenWindows::RestoreDefaultPositions()
{
    if (!fFullScreen)
        for (TScreenForm* window : Showing())
            window->SetPlacement({ QGuiApplication::primaryScreen()->geometry().topLeft(), QSize(800, 600) });
}

// A window that hasn't been used keeps the place that was saved for it.
void TScreenWindows::ImageWindowsWriteToAppStorage()
{
    for (int number = 1; number <= Count; ++number) {
        const QRect bounds = Window(number).frameGeometry();
        for (const auto& [part, value] : { std::pair("Width", bounds.width()), { "Height", bounds.height() },
                 { "Left", bounds.left() }, { "Top", bounds.top() } })
            if (Window(number).WasShown() || !PanoptraIni().HasKey(OptionsSection, KeyOf(number, part)))
                PanoptraIni().WriteInteger(OptionsSection, KeyOf(number, part), value);
    }
}
