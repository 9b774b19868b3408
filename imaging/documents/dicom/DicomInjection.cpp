#include "imaging/bitmap/Exception.h"
#include "imaging/documents/dicom/DicomElementWriter.h"
#include "imaging/documents/dicom/DicomPreparation.h"
#include "imaging/documents/dicom/DicomReader.h"
#include "imaging/documents/dicom/DicomWriter.h"
#include "imaging/io/dicom/DicomCharacterSets.h"
#include "imaging/io/params/DicomSyntaxes.h"
#include "imaging/io/params/IOParams.h"
#include "platform/CopyRange.h"

namespace {

// Of group 0028: what belongs to the pixels.
constexpr uint16_t PixelElements[] = { 0x0002, 0x0004, 0x0006, 0x0008, 0x0010, 0x0011, 0x0100, 0x0101, 0x0102, 0x0103,
    0x1050, 0x1051, 0x1052, 0x1053, 0x1101, 0x1102, 0x1103, 0x1201, 0x1202, 0x1203, 0x1221, 0x1222, 0x1223, 0x2110 };

void KeepOwnTags(TIEDicomTags own, TIEDicomTags& tags)
{
    if (tags.CharacterSet() == QLatin1String(IEDicomUTF8))
        own.RecodeToUTF8();
    const auto keep = [&](uint16_t group, uint16_t element) {
        if (const TIEDicomTag* tag = own.GetTag(group, element))
            tags.Insert(*tag, true);
    };
    for (const uint16_t element : PixelElements)
        keep(0x0028, element);
    keep(0x0008, 0x0016); // SOP Class UID
    keep(0x5200, 0x9229); // the shared functional groups
    tags.DeleteGroup(0x7FE0);
    for (const TIEDicomTag& tag : own)
        if (tag.Group == 0x7FE0)
            tags.Insert(tag, true);
}

// The form that the pixel data really has, which an uncompressed file's own tag doesn't always name.
QString SyntaxOf(const TDicomLayout& layout)
{
    const auto named = IEDicomCompressionOf(layout.TransferSyntax);
    if (!layout.TransferSyntax.isEmpty() && named != iedcUncompressed_Implicit && named != iedcUncompressed)
        return QString::fromLatin1(layout.TransferSyntax);
    return IEDicomSyntaxUID(layout.ImplicitElements ? iedcUncompressed_Implicit : iedcUncompressed);
}

} // namespace

bool IEDicomInjectTags(QIODevice& source, const TIEDicomTags* tags, QIODevice& dest, const TProgressRec& caller)
{
    std::atomic<bool> aborting = false;
    const TProgressRec progress = caller.Aborting ? caller : TProgressRec(aborting);
    const qint64 start = source.pos();
    if (source.atEnd())
        throw EIEException("Read Error");
    TIOParams own;
    TDicomReadContext file(source, progress);
    file.ReadHeader();
    file.ReadTags(own);
    if (file.IsDeflated())
        return progress.AbortUnsupported("deflated DICOM");
    if (file.IsDamaged)
        return progress.AbortDamaged("its DICOM tags are faulty or cut off");
    const bool hasImage = file.ImagePos >= 0;
    if (hasImage && file.ImageLength == 0)
        throw EIEException("Image content could not be read");

    TIEDicomTags written = tags ? *tags : own.DICOM_Tags();
    IESetDicomMetaTags(written);
    KeepOwnTags(own.DICOM_Tags(), written);
    written.SetTagString(0x0002, 0x0010, SyntaxOf(file));
    if (!hasImage && file.ThumbPos < 0 && !written.GetTag(0x0040, 0xA730))
        throw EIEException("Tag-only Dicom files require \"Content Sequence\" attribute");
    while (hasImage && written.GetTag(written.Count() - 1)->Key() >= file.ImageKey) // these come with the pixels
        written.DeleteTag(written.Count() - 1);

    const TDicomCoding coding { !file.LittleEndian, SyntaxOf(file) == IEDicomSyntaxUID(iedcUncompressed_Implicit) };
    const QByteArray head = QByteArray(DicomPreambleSize, 0) + "DICM" + coding.Elements(written);
    const int64_t pixels = start + file.LastTagPos;
    return IECheckedWrite(dest, head.constData(), head.size(), progress)
        && (!hasImage || IECopyRange(source, pixels, dest, source.size() - pixels) || IEAbortWriting(dest, progress));
}
