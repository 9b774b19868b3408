#include "viewer/info/XmpPage.h"

#include "controls/commands/Messages.h"
#include "platform/TextFile.h"
#include "platform/XmlTags.h"

#include <QLabel>
#include <QPlainTextEdit>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QXmlStreamReader>

namespace {

constexpr int CaptionLength = 50;
constexpr size_t MostDepth = 200;

QTreeWidgetItem* AddNode(QTreeWidgetItem* parent, QStringView caption)
{
    return new QTreeWidgetItem(parent, { OneLine(caption.left(CaptionLength).toString()) });
}

// Of the nodes without children; empty for what is no node.
QString LeafCaption(const QXmlStreamReader& xml)
{
    switch (xml.tokenType()) {
    case QXmlStreamReader::Characters:
        return xml.isCDATA() ? "#cdata-section" : xml.isWhitespace() ? QString() : xml.text().toString();
    case QXmlStreamReader::Comment:
        return xml.text().isEmpty() ? " (empty text)" : xml.text().toString();
    case QXmlStreamReader::DTD:
        return xml.dtdName().toString();
    case QXmlStreamReader::EntityReference:
        return xml.name().toString();
    case QXmlStreamReader::ProcessingInstruction:
        return xml.processingInstructionTarget().toString();
    default:
        return {};
    }
}

void AppendLines(QStringList& lines, const QTreeWidgetItem& parent, int level)
{
    for (int i = 0; i < parent.childCount(); i++) {
        lines += QString(level, '\t') + parent.child(i)->text(0);
        AppendLines(lines, *parent.child(i), level + 1);
    }
}

} // namespace

TXmpPage::TXmpPage()
    : QSplitter(Qt::Vertical)
    , fTree(new QTreeWidget(this))
    , fXMPRichEdit(new QPlainTextEdit(this))
    , fNote(new QLabel)
{
    fTree->setObjectName("TreeView1");
    fTree->setHeaderHidden(true);
    fTree->setUniformRowHeights(true);
    fXMPRichEdit->setObjectName("XMPRichEdit");
    fXMPRichEdit->setReadOnly(true);
    fNote->setTextFormat(Qt::PlainText);
    fNote->setAlignment(Qt::AlignCenter);
    fNote->setWordWrap(true);
    fNote->setForegroundRole(QPalette::PlaceholderText);
    (new QVBoxLayout(fTree->viewport()))->addWidget(fNote);
    setSizes({ 2000, 1000 });
    ReadXMPInfo({});
}

void TXmpPage::ReadXMPInfo(const QByteArray& packet)
{
    const QString text = IEDecode8Bit(packet).remove(QChar(0));
    fTree->clear();
    fXMPRichEdit->setPlainText(text);
    fXMPRichEdit->setHidden(text.isEmpty());
    fNote->setText(text.isEmpty() ? tr("This image has no XMP data.") : XMLToTreeview(text));
    fNote->setHidden(fNote->text().isEmpty());
}

// The reader fetches nothing from outside the text, and limits what entities expand to.
QString TXmpPage::XMLToTreeview(const QString& text)
{
    QTreeWidgetItem document;
    std::vector<QTreeWidgetItem*> open = { &document };
    QXmlStreamReader xml(text);
    xml.setNamespaceProcessing(false); // so that the declarations are attributes
    if (HasEndlessTag(text))
        xml.raiseError(tr("It has too many attributes."));
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isStartElement()) {
            open.push_back(AddNode(open.back(), xml.qualifiedName()));
            for (const QXmlStreamAttribute& attribute : xml.attributes())
                AddNode(open.back(), QString("@%1=%2").arg(attribute.qualifiedName(), attribute.value()));
            if (open.size() > MostDepth)
                xml.raiseError(tr("It is nested too deeply."));
        } else if (xml.isEndElement()) {
            open.pop_back();
        } else if (const QString caption = LeafCaption(xml); !caption.isEmpty()) {
            AddNode(open.back(), caption);
        }
    }
    if (xml.hasError())
        return tr("The XMP data can't be shown as a tree.") + '\n' + xml.errorString();
    fTree->addTopLevelItems(document.takeChildren());
    fTree->expandAll();
    fTree->setCurrentItem(fTree->topLevelItem(0));
    return {};
}

QStringList TXmpPage::TreeLines() const
{
    QStringList lines;
    AppendLines(lines, *fTree->invisibleRootItem(), 0);
    return lines;
}
