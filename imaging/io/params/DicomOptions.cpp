// The options of the record that live in its DICOM tags.
#include "imaging/bitmap/Rounding.h"
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/params/DicomSyntaxes.h"
#include "imaging/io/params/IOParams.h"

namespace {

// In the order of TIEDicomCompression.
constexpr const char* SyntaxUIDs[] = { "1.2.840.10008.1.2", "1.2.840.10008.1.2.1", "1.2.840.10008.1.2.2",
    "1.2.840.10008.1.2.5", "1.2.840.10008.1.2.4.57", "1.2.840.10008.1.2.4.70", "1.2.840.10008.1.2.4.50",
    "1.2.840.10008.1.2.4.51", "1.2.840.10008.1.2.4.91", "1.2.840.10008.1.2.4.90", "1.2.840.10008.1.2.4.100" };

// Cine Rate and Recommended Display Frame Rate, in frames a second.
constexpr std::pair<uint16_t, uint16_t> FrameRates[] = { { 0x0018, 0x0040 }, { 0x0008, 0x2144 } };

} // namespace

const char* IEDicomSyntaxUID(TIEDicomCompression compression)
{
    return SyntaxUIDs[compression];
}

std::optional<TIEDicomCompression> IEDicomCompressionOf(const QByteArray& uid)
{
    for (size_t i = 0; i < std::size(SyntaxUIDs); ++i)
        if (uid == SyntaxUIDs[i])
            return TIEDicomCompression(i);
    return {};
}

TIEDicomTags& TIOParams::DICOM_Tags()
{
    if (!fDicomTags) {
        fDicomTags = std::make_unique<TIEDicomTags>();
        SetDICOM_Compression(DICOM_FallbackCompression);
    }
    return *fDicomTags;
}

TIEDicomCompression TIOParams::DICOM_Compression() const
{
    const QString uid = fDicomTags ? fDicomTags->GetTagString(0x0002, 0x0010) : QString();
    return IEDicomCompressionOf(uid.trimmed().toLatin1()).value_or(DICOM_FallbackCompression);
}

void TIOParams::SetDICOM_Compression(TIEDicomCompression compression)
{
    DICOM_FallbackCompression = compression;
    if (fDicomTags)
        fDicomTags->SetTagString(0x0002, 0x0010, QLatin1String(IEDicomSyntaxUID(compression)));
}

double TIOParams::DICOM_FrameTime() const
{
    if (!fDicomTags)
        return 0;
    for (const auto& [group, element] : FrameRates)
        if (const int rate = fDicomTags->GetTagString(group, element).toInt(); rate > 0)
            return 1000.0 / rate;
    return fDicomTags->GetTagDecimal(fDicomTags->IndexOf(0x0018, 0x1063), 0);
}

void TIOParams::SetDICOM_FrameTime(double milliseconds)
{
    TIEDicomTags& tags = DICOM_Tags();
    for (const auto& [group, element] : FrameRates)
        if (tags.GetTagString(group, element).toInt() > 0)
            tags.SetTagString(group, element, QString::number(milliseconds > 0 ? IERound(1000 / milliseconds) : 0));
    tags.SetTagString(0x0018, 0x1063, QString::number(milliseconds, 'g', 10));
}
