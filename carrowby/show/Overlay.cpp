#include "carrowby/show/Overlay.h"

#include "carrowby/options/Options.h"
#include "controls/commands/Messages.h"
#include "suite/metadata/Tags.h"
#include "suite/options/OptionsWindow.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPushButton>

namespace {

QMenu* MakeTagMenu(QLineEdit* mask)
{
    auto* menu = new QMenu(mask);
    menu->setObjectName("ImageInfoPopupMenu");
    const auto add = [mask](QMenu* to, const QString& caption, const QString& text) {
        to->addAction(MenuText(caption), mask, [mask, text] {
            if (mask->hasSelectedText())
                mask->setCursorPosition(mask->selectionStart());
            mask->insert(text);
            mask->setFocus(); // what is typed next belongs to it
        });
    };
    QMenu* formatting = menu->addMenu(QObject::tr("Formatting"));
    for (const char* separator : { " -", " _", " :", " ::", " -:-", " x" })
        add(formatting, separator, QString(separator) + ' ');
    add(formatting, QObject::tr("Space"), " ");

    constexpr std::pair<TTagGroup, const char*> Groups[] = { { tgFile, nullptr }, { tgImage, "Image" },
        { tgEXIF, "EXIF" }, { tgIPTC, "IPTC" } };
    for (const auto& [group, caption] : Groups) {
        if (group == tgFile || group == tgImage)
            menu->addSeparator();
        QMenu* to = caption ? menu->addMenu(QObject::tr(caption)) : menu;
        for (const TTag& tag : OverlayTags())
            if (tag.Group == group)
                add(to, tag.Caption, tag.Tag);
    }
    return menu;
}

} // namespace

void DrawImageInfo(
    QImage& picture, const QRect& area, const QString& text, const TCarrowbyOptions& options, const QColor& background)
{
    constexpr int Margin = 5;
    if (text.isEmpty())
        return;
    QPainter painter(&picture);
    QFont font("Segoe UI");
    font.setStyleHint(QFont::SansSerif);
    font.setPixelSize(qRound(options.FontSize * 96 / 72.0)); // whatever resolution the file names
    painter.setFont(font);
    const QString line = OneLine(text);
    const QFontMetrics metrics = painter.fontMetrics();
    QRect cell(area.left() + Margin, area.top() + Margin, metrics.horizontalAdvance(line), metrics.height());
    if (options.ImageInfoPosition == 1)
        cell.moveBottom(area.bottom() - Margin);
    if (!options.FontTransparent)
        painter.fillRect(cell, background);
    painter.setPen(options.FontColor.Color());
    painter.drawText(cell.left(), cell.top() + metrics.ascent(), line);
}

QWidget* MakeMaskEditor(TCarrowbyOptions& options)
{
    QLineEdit* mask = MakeControl(options.ImageInfoMask);
    mask->setToolTip(PlainToolTip(options.ImageInfoMask.Hint));
    mask->setMinimumWidth(300);
    QObject::connect(mask, &QLineEdit::textEdited, &options, [mask, &options](const QString& text) {
        const int caret = mask->cursorPosition();
        options.ImageInfoMask = text;
        mask->setCursorPosition(caret);
    });
    auto* insert = new QPushButton(QObject::tr("Insert"));
    insert->setObjectName("InsertButton");
    insert->setToolTip(QObject::tr("Insert Image Info Tags in to Mask"));
    insert->setFocusPolicy(Qt::TabFocus); // the mask keeps its selection
    insert->setMenu(MakeTagMenu(mask));

    auto* editor = new QWidget;
    auto* layout = new QHBoxLayout(editor);
    layout->setContentsMargins({});
    layout->addWidget(mask);
    layout->addWidget(insert);
    return editor;
}
