// The document's structure (PDF Reference 1.4, sections 3.4 and 3.6).
#include "imaging/documents/pdf/PdfBuilder.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/documents/pdf/PdfFonts.h"
#include "imaging/io/params/PaperSizes.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"
#include "platform/TextFile.h"

#include <QUuid>

namespace {

QByteArray InfoText(const QString& text)
{
    const bool isASCII = std::ranges::all_of(text, [](QChar c) { return c.unicode() < 128; });
    return isASCII ? text.toLatin1() : IEEncodeText(text, teUTF16BE);
}

} // namespace

TIEPDFInfo TIEPDFInfo::Of(const TIOPDFFields& params)
{
    return { params.PDF_Title, params.PDF_Author, params.PDF_Subject, params.PDF_Keywords, params.PDF_Creator,
        params.PDF_Producer };
}

template <typename Object> Object& TIEPDFBuilder::Register(std::unique_ptr<Object> object)
{
    Object& registered = *object;
    fIndirectObjects.push_back(std::move(object));
    registered.Index = int(fIndirectObjects.size());
    return registered;
}

TIEPDFBuilder::TIEPDFBuilder()
    : fCatalog(Register<TIEPDFDictionaryObject>())
    , fResources(Register<TIEPDFDictionaryObject>())
    , fInfo(Register<TIEPDFDictionaryObject>())
{
    fCatalog.Add("Type", IEPDFName("Catalog"));
    auto& procedures = fResources.AddNew<TIEPDFArrayObject>("ProcSet");
    procedures.Items.push_back(IEPDFName("PDF"));
    procedures.Items.push_back(IEPDFName("ImageB"));
    fXObjects = &fResources.AddNew<TIEPDFDictionaryObject>("XObject");
    fFontObjects = &fResources.AddNew<TIEPDFDictionaryObject>("Font");
    fStates = &fResources.AddNew<TIEPDFDictionaryObject>("ExtGState");
}

// ---- Pages

int TIEPDFBuilder::AddPage(int paperWidth, int paperHeight, int insertIndex)
{
    if (insertIndex > PageCount())
        throw EIEException("Invalid Page");
    auto& content = Register<TIEPDFStreamObject>();
    auto& page = Register<TIEPDFDictionaryObject>();
    page.Add("Type", IEPDFName("Page"));
    page.Add("Resources", IEPDFRef(fResources));
    auto& mediaBox = page.AddNew<TIEPDFArrayObject>("MediaBox");
    for (const int edge : { 0, 0, paperWidth, paperHeight })
        mediaBox.Items.push_back(IEPDFInteger(edge));
    page.Add("Contents", IEPDFRef(content));
    fPageIndex = insertIndex < 0 ? PageCount() : insertIndex;
    fPages.insert(fPages.begin() + fPageIndex, { &page, &content, { paperWidth, paperHeight } });
    return fPageIndex;
}

int TIEPDFBuilder::AddPage(TIOPDFPaperSize size, TIEPageLayout layout, int insertIndex)
{
    const QSize paper = IEGetPaperDims(size, layout);
    return AddPage(paper.width(), paper.height(), insertIndex);
}

void TIEPDFBuilder::SetCurrentPageIndex(int index)
{
    if (index < 0 || index >= PageCount())
        throw EIEException("Invalid Page");
    fPageIndex = index;
}

const TIEPDFBuilder::TPage& TIEPDFBuilder::CurrentPage() const
{
    if (fPageIndex < 0)
        throw EIEException("Invalid Page");
    return fPages[size_t(fPageIndex)];
}

// ---- Resources

TIEPDFImage TIEPDFBuilder::Encode(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (!fCache)
        fCache = std::make_shared<TIETemporaryFileStream>(IEGlobalSettings().TemporaryFolder);
    return IEEncodePDFImage(bitmap, params, fCache, progress);
}

QByteArray TIEPDFBuilder::ImageName(TIEPDFImage image)
{
    if (image.SoftMask) {
        image.Pixels->dict.Add("SMask", IEPDFRef(Register(std::move(image.SoftMask))));
        ++fImageCount;
    }
    const QByteArray name = "lm" + QByteArray::number(fImageCount++);
    fXObjects->Add(name, IEPDFRef(Register(std::move(image.Pixels))));
    return name;
}

// Any other name stands for the first font.
QByteArray TIEPDFBuilder::FontName(const QString& standardName)
{
    if (!IEIsPDFStandardFont(standardName))
        return FontName(fFonts.value(0, QStringLiteral("Helvetica")));
    const qsizetype known = fFonts.indexOf(standardName);
    const QByteArray name = 'F' + QByteArray::number(known < 0 ? fFonts.size() : known);
    if (known < 0) {
        fFonts += standardName;
        auto& font = fFontObjects->AddNew<TIEPDFDictionaryObject>(name);
        font.Add("Type", IEPDFName("Font"));
        font.Add("Subtype", IEPDFName("Type1"));
        font.Add("BaseFont", IEPDFName(standardName.toLatin1()));
        font.Add("Encoding", IEPDFName("WinAnsiEncoding"));
    }
    return name;
}

QByteArray TIEPDFBuilder::OpacityName(bool ofStroke, double opacity)
{
    opacity = opacity > 0 ? std::min(opacity, 1.0) : 0;
    const int level = int(opacity * 255);
    const QByteArray name = (ofStroke ? "GSS" : "GSF") + QByteArray::number(level);
    if (auto isUsed = (ofStroke ? fUsedStrokeTransps : fUsedFillTransps)[size_t(level)]; !isUsed) {
        isUsed = true;
        fStates->AddNew<TIEPDFDictionaryObject>(name).Add(ofStroke ? "CA" : "ca", IEPDFReal(opacity));
    }
    return name;
}

// ---- Saving

void TIEPDFBuilder::AddInfo(const TIEPDFInfo& info)
{
    const std::pair<const char*, QString> texts[] = { { "Title", info.Title }, { "Author", info.Author },
        { "Subject", info.Subject }, { "Keywords", info.Keywords }, { "Creator", info.Creator },
        { "Producer", info.Producer } };
    for (const auto& [key, text] : texts)
        if (!text.isEmpty())
            fInfo.Add(key, IEPDFString(InfoText(text)));
    const QDateTime date = info.CreationDateTime.isValid() ? info.CreationDateTime : QDateTime::currentDateTime();
    for (const char* key : { "CreationDate", "ModDate" })
        fInfo.Add(key, IEPDFString(IEDateTimeToPDFDate(date).toLatin1()));
}

void TIEPDFBuilder::AddPageTree()
{
    auto& tree = Register<TIEPDFDictionaryObject>();
    tree.Add("Type", IEPDFName("Pages"));
    auto& kids = tree.AddNew<TIEPDFArrayObject>("Kids");
    tree.Add("Count", IEPDFInteger(PageCount()));
    for (const TPage& page : fPages) {
        kids.Items.push_back(IEPDFRef(*page.Dictionary));
        page.Dictionary->Add("Parent", IEPDFRef(tree));
    }
    fCatalog.Add("Pages", IEPDFRef(tree));
}

void TIEPDFBuilder::SaveToStream(QIODevice& stream, const TIEPDFInfo& info)
{
    AddInfo(info);
    AddPageTree();
    const qint64 start = stream.pos(); // offsets count from the header
    const QByteArray size = QByteArray::number(fIndirectObjects.size() + 1);
    QByteArray end = "xref\n0 " + size + "\n0000000000 65535 f \n";
    IEPDFWrite(stream, "%PDF-1.4\n%\xC8\xD2\xF0\xFE\n");
    for (const TIEPDFValue& object : fIndirectObjects) {
        const qint64 offset = stream.pos() - start;
        IEPDFWrite(stream, QByteArray::number(object->Index).append(" 0 obj\n"));
        object->Write(stream);
        IEPDFWrite(stream, "\nendobj\n");
        object->Position = offset;
        end += QByteArray::number(offset).rightJustified(10, '0') + " 00000 n \n";
    }
    const QByteArray id = '<' + QUuid::createUuid().toByteArray(QUuid::Id128) + '>';
    end += "trailer\n<< /Size " + size + "\n/Root 1 0 R\n/Info " + QByteArray::number(fInfo.Index) + " 0 R\n/ID [" + id
        + ' ' + id + "]>>\nstartxref\n" + QByteArray::number(stream.pos() - start) + "\n%%EOF\n";
    IEPDFWrite(stream, end);
}

void TIEPDFBuilder::SaveToFile(const QString& fileName, const TIEPDFInfo& info)
{
    TSafeFile file(fileName);
    const bool isOpen = file.Open();
    if (isOpen)
        SaveToStream(file.Device(), info);
    if (!isOpen || !file.Commit())
        throw EIEException(file.Error().toStdString());
}
