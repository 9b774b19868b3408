#include "suite/application/Styles.h"

#include <QApplication>
#include <QPalette>

namespace {

double Luminance(const QColor& color)
{
    const auto linear = [](double part) {
        return part <= 0.03928 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

// As the Web Content Accessibility Guidelines define it: 4.5 is enough for texts.
double Contrast(QPalette::ColorRole text, QPalette::ColorRole background)
{
    const QPalette palette = QApplication::palette();
    const double a = Luminance(palette.color(text)), b = Luminance(palette.color(background));
    return (std::max(a, b) + 0.05) / (std::min(a, b) + 0.05);
}

} // namespace

TEST(Styles, EveryTextCanBeRead)
{
    ASSERT_EQ(StyleNames().size(), 11);
    for (int style = 10; style >= 1; --style) {
        SetStyle(style);
        SCOPED_TRACE(StyleNames()[style].toStdString());
        EXPECT_GE(Contrast(QPalette::WindowText, QPalette::Window), 7);
        EXPECT_GE(Contrast(QPalette::Text, QPalette::Base), 7);
        EXPECT_GE(Contrast(QPalette::ButtonText, QPalette::Button), 7);
        EXPECT_GE(Contrast(QPalette::HighlightedText, QPalette::Highlight), 4.5);
        EXPECT_GE(Contrast(QPalette::Link, QPalette::Window), 4.5);
        EXPECT_GE(Contrast(QPalette::ToolTipText, QPalette::ToolTipBase), 7);
        EXPECT_GE(Contrast(QPalette::PlaceholderText, QPalette::Base), 3);
    }
}
