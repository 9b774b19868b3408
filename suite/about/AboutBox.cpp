#include "suite/about/AboutBox.h"

#include "controls/commands/InnerLoop.h"
#include "suite/application/OwnedWindow.h"
#include "suite/launch/Help.h"
#include "suite/launch/Launchers.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QEvent>
#include <QGridLayout>
#include <QLabel>

namespace {

// Underlined while the mouse is over it; a double click opens its target.
class TLinkLabel : public QLabel
{
public:
    TLinkLabel(const char* name, const QString& text, const QString& target)
        : QLabel(text)
        , fTarget(target)
    {
        setObjectName(name);
        setTextFormat(Qt::PlainText);
        setCursor(Qt::PointingHandCursor);
    }

protected:
    bool event(QEvent* event) override
    {
        if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) {
            QFont shown = font();
            shown.setUnderline(event->type() == QEvent::Enter);
            setFont(shown);
        } else if (event->type() == QEvent::MouseButtonDblClick) {
            OpenDocument(*window(), fTarget);
        }
        return QLabel::event(event);
    }

private:
    QString fTarget;
};

QString ReadmeFile()
{
    const QString program = QApplication::applicationName();
    return ProgramsFolder() + "/Readme_" + (program == "PanoptraViewer" ? "Viewer" : program) + ".txt";
}

QLayout* MakeTexts()
{
    auto* product = new TLinkLabel(
        "ProductNameVersion", QApplication::applicationDisplayName() + ' ' + WholeVersionNumber, ReadmeFile());
    product->setToolTip(QObject::tr("Change Log"));
    QFont font = product->font();
    font.setPointSizeF(QFontInfo(font).pointSizeF() * 1.5);
    font.setBold(true);
    product->setFont(font);

    auto* texts = new QVBoxLayout;
    texts->addStretch();
    texts->addWidget(product, 0, Qt::AlignLeft);
    texts->addWidget(new QLabel(QObject::tr("Copyright © the authors of Torvane")));
    const auto addLink = [texts](const QString& caption, const char* name, const QString& address, const char* scheme) {
        if (address.isEmpty())
            return;
        auto* link = new TLinkLabel(name, address, scheme + address);
        link->setForegroundRole(QPalette::Link);
        texts->addSpacing(6);
        texts->addWidget(new QLabel(caption));
        texts->addWidget(link, 0, Qt::AlignLeft);
    };
    addLink(QObject::tr("Check for new versions:"), "WebsiteLink", WebAddress(), "");
    addLink(QObject::tr("Support:"), "EmailLink", SupportAddress(), "mailto:");
    texts->addStretch();
    return texts;
}

} // namespace

TAboutBox::TAboutBox(QWidget* parent)
    : QDialog(parent)
{
    constexpr int PictureEdge = 64, Gap = 16;
    setWindowTitle(tr("About"));
    auto* picture = new QLabel;
    picture->setObjectName("Image1");
    picture->setPixmap(QApplication::windowIcon().pixmap(QSize(PictureEdge, PictureEdge), devicePixelRatioF()));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);

    auto* layout = new QGridLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setContentsMargins(Gap, Gap, Gap, Gap);
    layout->setHorizontalSpacing(Gap);
    layout->addWidget(picture, 0, 0, Qt::AlignCenter);
    layout->addLayout(MakeTexts(), 0, 1);
    layout->addWidget(buttons, 1, 0, 1, 2);
}

TAboutBox& GetAboutBox(QWidget& window)
{
    return OwnedWindow<TAboutBox>(window);
}

void AddHelpMenu(TCommands& commands)
{
    QWidget& window = commands.Window();
    AddHelpCommand(commands);
    commands.Add({
        { "CheckforUpdates1", QObject::tr("Check for Updates.."), "update-none", {},
            [&window] { OpenDocument(window, WebAddress() + "update.html?v=" + WholeVersionNumber); }, Always, {},
            [] { return !WebAddress().isEmpty(); } },
        { "About1", QObject::tr("&About"), "help-about", {}, [&window] { WaitForAnswer(GetAboutBox(window)); } },
    });
    commands.AddMenu({ "Help1", QObject::tr("&Help"), "", { "CheckforUpdates1", "ViewerHelp1", "", "About1" } });
}
