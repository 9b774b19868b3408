#include "suite/application/Styles.h"

#include "platform/desktop/Portal.h"
#include "suite/application/ClearStyle.h"

#include <QApplication>
#include <QIcon>
#include <QPalette>
#include <QStyle>
#include <QStyleHints>

namespace {

struct TStyleColors
{
    const char* Name;
    QRgb Window, Base, Text, Button, Accent;
};

constexpr TStyleColors Styles[] = {
    { "Windows", 0, 0, 0, 0, 0 },
    { "Windows10", 0xf3f3f3, 0xffffff, 0x1b1b1b, 0xfafafa, 0x0067b8 },
    { "Windows10 Blue", 0xdfe9f5, 0xf8fbff, 0x10243a, 0xedf3fb, 0x1b5fa8 },
    { "Windows10 Dark", 0x2b2b2b, 0x1f1f1f, 0xf0f0f0, 0x383838, 0x2a75ba },
    { "Windows10 Green", 0xe0eee2, 0xf8fcf8, 0x14301a, 0xeef6ef, 0x24743a },
    { "Windows10 Purple", 0xeae4f4, 0xfcfaff, 0x2a1d42, 0xf4f0fa, 0x6b3fa0 },
    { "Windows10 SlateGray", 0x3f4a55, 0x2a323a, 0xf1f4f7, 0x48535e, 0x2e6f9e },
    { "Windows11 Modern Dark", 0x202020, 0x191919, 0xf5f5f5, 0x2d2d2d, 0x2d75b5 },
    { "Windows11 Modern Light", 0xf9f9f9, 0xffffff, 0x1a1a1a, 0xffffff, 0x005fb8 },
    { "Windows11 Polar Dark", 0x1c2733, 0x151e28, 0xe9f1f8, 0x273545, 0x24769b },
    { "Windows11 Polar Light", 0xeaf2f8, 0xfbfdff, 0x14283a, 0xf5f9fc, 0x1f6f94 },
};

int Current = 0;

QColor Mix(const QColor& a, const QColor& b, double partOfB)
{
    const auto mix = [partOfB](int x, int y) { return int(std::lround(x + (y - x) * partOfB)); };
    return { mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue()) };
}

QPalette PaletteOf(const TStyleColors& colors)
{
    const QColor window(colors.Window), base(colors.Base), text(colors.Text), button(colors.Button);
    const QColor accent(colors.Accent), white(Qt::white), black(Qt::black);
    const bool dark = window.lightness() < text.lightness();
    const QColor faded = Mix(window, text, 0.45);

    QPalette palette(text, button, Mix(button, white, dark ? 0.12 : 0.8), Mix(button, black, dark ? 0.5 : 0.4),
        Mix(button, black, dark ? 0.3 : 0.2), text, white, base, window);
    palette.setColor(QPalette::Midlight, Mix(button, white, dark ? 0.06 : 0.5));
    palette.setColor(QPalette::AlternateBase, Mix(base, text, 0.04));
    palette.setColor(QPalette::Highlight, accent);
    palette.setColor(QPalette::HighlightedText, white);
    palette.setColor(QPalette::ToolTipBase, Mix(base, text, 0.06));
    palette.setColor(QPalette::ToolTipText, text);
    palette.setColor(QPalette::PlaceholderText, Mix(base, text, 0.6));
    palette.setColor(QPalette::Link, dark ? Mix(accent, white, 0.6) : accent);
    palette.setColor(QPalette::LinkVisited, dark ? Mix(accent, white, 0.75) : Mix(accent, black, 0.3));
    for (const QPalette::ColorRole role : { QPalette::WindowText, QPalette::Text, QPalette::ButtonText })
        palette.setColor(QPalette::Disabled, role, faded);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, Mix(window, text, 0.2));
    palette.setColor(QPalette::Disabled, QPalette::HighlightedText, faded);
    palette.setColor(QPalette::Inactive, QPalette::Highlight, Mix(accent, QColor(96, 96, 96), 0.5));
    return palette;
}

bool IsDark()
{
    const QPalette palette = QGuiApplication::palette();
    return palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness();
}

void SetIcons()
{
    const QString breeze = IsDark() ? QStringLiteral("breeze-dark") : QStringLiteral("breeze");
    QIcon::setFallbackThemeName(breeze);
    // These have few of our icons, or none; mixed with the others, their pale ones look disabled. Breeze itself comes
    // in the two colours, and the desktop's colours may not be those that its icons are for.
    const QStringList replaced = { "", "hicolor", "Adwaita", "gnome", "breeze", "breeze-dark" };
    if (Current != 0 || replaced.contains(QIcon::themeName()))
        QIcon::setThemeName(breeze);
}

bool DesktopIsDark = false;

// GNOME's dark style leaves GTK's colors, which Qt takes there, light.
void SetDesktopColors()
{
    constexpr int DarkStyle = 3;
    QApplication::setPalette(QPalette());
    if (DesktopIsDark && !IsDark())
        QApplication::setPalette(PaletteOf(Styles[DarkStyle]));
}

void SetColors()
{
    if (Current == 0)
        SetDesktopColors();
    else
        QApplication::setPalette(PaletteOf(Styles[Current]));
    SetIcons();
}

void FollowDesktop()
{
#if QT_VERSION >= QT_VERSION_CHECK(6, 5, 0)
    const auto follow = [] {
        DesktopIsDark = QGuiApplication::styleHints()->colorScheme() == Qt::ColorScheme::Dark;
        SetColors();
    };
    QObject::connect(QGuiApplication::styleHints(), &QStyleHints::colorSchemeChanged, qApp, follow,
        Qt::QueuedConnection); // when the colors have changed too
    follow();
#else
    FollowPortalSetting("org.freedesktop.appearance", "color-scheme", qApp, [](const QVariant& scheme) {
        constexpr uint Dark = 1;
        DesktopIsDark = scheme.toUInt() == Dark;
        SetColors();
    });
#endif
}

} // namespace

QStringList StyleNames()
{
    QStringList names;
    for (const TStyleColors& style : Styles)
        names += QLatin1String(style.Name);
    return names;
}

void SetStyle(int index)
{
    Current = index > 0 && index < int(std::size(Styles)) ? index : 0;
    QApplication::setStyle(new TClearStyle(Current == 0 ? QApplication::style()->name() : QStringLiteral("Fusion")));
    SetColors();
    [[maybe_unused]] static const bool follows = (FollowDesktop(), true);
}

bool StyleFollowsDesktop()
{
    return Current == 0;
}
