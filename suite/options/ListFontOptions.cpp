#include "suite/options/ListFontOptions.h"

#include "controls/commands/InnerLoop.h"
#include "suite/options/OptionsWindow.h"

#include <QFontDialog>
#include <QLabel>
#include <QPushButton>

QFont TListFontOptions::Font() const
{
    const int defaultSize = FontSize.Default.toInt();
    const int size = FontSize.Value().toInt() > 0 ? FontSize.Value().toInt() : defaultSize;
    QFont font;
    if (FontName.Value() == FontName.Default && size == defaultSize)
        return font;
    if (!FontName.Value().isEmpty())
        font.setFamily(FontName);
    font.setPointSize(std::min(size, 100));
    return font;
}

void TListFontOptions::AddLinesTo(TOptionBox& group)
{
    auto* name = new QLabel;
    name->setObjectName("FontName");
    name->setTextFormat(Qt::PlainText);
    Watch(name, [this, name] {
        const QFontInfo shown(Font());
        name->setText(QStringLiteral("%1, %2").arg(shown.family()).arg(shown.pointSize()));
    });
    const auto select = [this, &group] {
        bool chosen = false;
        const QFont font = WaitForAnswer([&] { return QFontDialog::getFont(&chosen, Font(), group.window()); });
        if (!chosen)
            return;
        FontName = font.family();
        FontSize = QString::number(font.pointSize());
    };
    const auto reset = [this] {
        FontName.Reset();
        FontSize.Reset();
    };
    group.AddLine({}, { name });
    group.AddLine({},
        { MakeButton("SelectFontButton", tr("Select Font"), select),
            MakeButton("DefaultFontButton", tr("Default Font"), reset) });
}
