#include "imaging/io/icc/IccProfile.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/icc/ColorEngine.h"
#include "platform/ByteReader.h"
#include "platform/SafeFile.h"
#include "platform/TextFile.h"

#include <QFile>
#include <QStringDecoder>

#include <array>
#include <mutex>

namespace {

constexpr size_t HeaderSize = 128;
constexpr int MaxTags = 1000;
constexpr size_t MaxTextSize = 1000;

constexpr uint32_t Signature(const char (&name)[5])
{
    return uint32_t(uint8_t(name[0])) << 24 | uint32_t(uint8_t(name[1])) << 16 | uint32_t(uint8_t(name[2])) << 8
        | uint8_t(name[3]);
}

QString Text8(QByteArrayView bytes)
{
    const qsizetype end = bytes.indexOf('\0');
    return IEDecode8Bit(end < 0 ? bytes : bytes.first(end));
}

// The text of a description or copyright tag; none when it isn't where the tag says.
QString TagText(const TByteReader& tag, bool description)
{
    TByteReader reader = tag;
    if (reader.BE<uint32_t>() != Signature("mluc")) {
        const size_t start = description ? 12 : 8;
        return tag.Size() > start ? Text8(QByteArrayView(tag.Data() + start, qsizetype(tag.Size() - start)))
                                  : QString();
    }
    reader.Seek(20); // the first record's length and offset
    const size_t length = reader.BE<uint32_t>();
    const size_t offset = reader.BE<uint32_t>();
    TByteReader text = tag.Range(offset, length);
    if (reader.Failed() || text.Failed() || length % 2)
        return {};
    return QStringDecoder(QStringDecoder::Utf16BE)(text.Bytes(length));
}

} // namespace

struct TIEICC::TOpening
{
    std::once_flag Once;
    std::unique_ptr<const TIEColorProfile> Profile;
};

TIEICC::TIEICC() = default;
TIEICC::~TIEICC() = default;

TIEICC::TIEICC(const TIEICC& source)
{
    *this = source;
}

TIEICC& TIEICC::operator=(const TIEICC& source)
{
    if (this != &source) {
        const QByteArray profile = source.fRaw;
        const bool applied = source.fApplied;
        Clear();
        if (!profile.isEmpty())
            LoadFromBuffer(profile);
        fApplied = applied; // the pixels that the copy belongs to are converted already
    }
    return *this;
}

void TIEICC::Clear()
{
    fTransform.reset();
    fOpening.reset();
    fRaw.clear();
    fApplied = false;
    fDescription.clear();
    fCopyright.clear();
    fInputColorSpace.clear();
    fOutputColorSpace.clear();
}

void TIEICC::LoadFromBuffer(const QByteArray& profile)
{
    Clear();
    fRaw = profile;
    fOpening = std::make_unique<TOpening>();
    ParseTexts();
}

void TIEICC::ParseTexts()
{
    const TByteReader profile(fRaw, std::endian::big);
    if (profile.Size() <= HeaderSize)
        return;
    fInputColorSpace = fRaw.mid(16, 4);
    fOutputColorSpace = fRaw.mid(20, 4);

    TByteReader directory = profile;
    directory.Seek(HeaderSize);
    const auto count = directory.Number<int32_t>();
    if (count > MaxTags)
        return;
    for (int i = 0; i < count; ++i) {
        const auto signature = directory.Number<uint32_t>();
        const auto offset = directory.Number<uint32_t>();
        const auto size = directory.Number<uint32_t>();
        const TByteReader tag = profile.Range(offset, size);
        if (directory.Failed() || tag.Failed())
            return;
        if (size >= MaxTextSize)
            continue;
        if (signature == Signature("desc"))
            fDescription = TagText(tag, true);
        else if (signature == Signature("cprt"))
            fCopyright = TagText(tag, false);
    }
}

bool TIEICC::LoadFromStream(QIODevice& stream, bool standardICC)
{
    Clear();
    if (standardICC) {
        LoadFromBuffer(stream.readAll());
        return true;
    }
    char length[4];
    if (stream.read(length, 4) != 4)
        return false;
    const qint64 size = IELoadLE32(length);
    if (size > stream.bytesAvailable())
        return false;
    LoadFromBuffer(stream.read(size));
    return fRaw.size() == size;
}

bool TIEICC::SaveToStream(QIODevice& stream, bool standardICC) const
{
    char length[4];
    IEStoreLE32(length, uint32_t(fRaw.size()));
    return (standardICC || stream.write(length, 4) == 4) && stream.write(fRaw) == fRaw.size();
}

bool TIEICC::LoadFromFile(const QString& fileName)
{
    QFile file(fileName);
    return file.open(QIODevice::ReadOnly) && LoadFromStream(file, true);
}

bool TIEICC::SaveToFile(const QString& fileName) const
{
    return IEReplaceFile(fileName, fRaw);
}

void TIEICC::Assign_sRGBProfile()
{
    LoadFromBuffer(IEsRGBProfileData());
}

void TIEICC::Assign_AdobeRGB1998()
{
    LoadFromBuffer(IEAdobeRGBProfileData());
}

void TIEICC::Assign_CMYKProfile()
{
    LoadFromBuffer(IECMYKProfileData());
}

const TIEColorProfile& TIEICC::Opened() const
{
    std::call_once(fOpening->Once, [this] { fOpening->Profile = std::make_unique<TIEColorProfile>(fRaw); });
    return *fOpening->Profile;
}

bool TIEICC::IsValid() const
{
    return !fRaw.isEmpty() && Opened().IsOpen();
}

bool TIEICC::CheckTransform(TIECMSColorSpace inputFormat) const
{
    constexpr std::array<const char*, 10> Spaces = { "RGB ", "RGB ", "CMYK", "CMYK", "Lab ", "GRAY", "GRAY", "RGB ",
        "RGB ", "YCbr" };
    return fInputColorSpace.isEmpty() || (inputFormat < Spaces.size() && fInputColorSpace == Spaces[inputFormat]);
}

bool TIEICC::InitTransform(const TIEICC& destination, TIECMSColorSpace inputFormat, TIECMSColorSpace outputFormat)
{
    if (fTransform && fTransform->Input() == inputFormat && fTransform->Output() == outputFormat)
        return true;
    FreeTransform();
    if (!IsValid() || !destination.IsValid())
        return false;
    auto transform = std::make_unique<TIEColorTransform>(TransformTo(destination, inputFormat, outputFormat));
    if (transform->IsReady())
        fTransform = std::move(transform);
    return IsTransforming();
}

TIEColorTransform TIEICC::TransformTo(
    const TIEICC& destination, TIECMSColorSpace inputFormat, TIECMSColorSpace outputFormat) const
{
    return { Opened(), inputFormat, destination.Opened(), outputFormat };
}

void TIEICC::FreeTransform()
{
    if (fTransform)
        fApplied = true;
    fTransform.reset();
}

bool TIEICC::Transform(const TIEICC& destination, TIECMSColorSpace inputFormat, TIECMSColorSpace outputFormat,
    const void* input, void* output, int width)
{
    if (!InitTransform(destination, inputFormat, outputFormat))
        return false;
    fTransform->Convert(input, output, width);
    return true;
}

bool TIEICC::Apply(const TIEBitmap& source, TIECMSColorSpace sourceFormat, TIEBitmap& destination,
    TIECMSColorSpace destinationFormat, const TIEICC& destinationProfile)
{
    if (!destination.SetWidth(source.Width()) || !destination.SetHeight(source.Height()))
        return false;
    const auto fits = [](const TIEBitmap& bitmap, TIECMSColorSpace format) {
        return bitmap.BitCount() == 8 * IERowPixelSize(format);
    };
    if (!fits(source, sourceFormat) || !fits(destination, destinationFormat))
        return false;
    for (int y = 0; y < source.Height(); ++y)
        if (!Transform(destinationProfile, sourceFormat, destinationFormat, source.Scanline(y), destination.Scanline(y),
                source.Width()))
            return false;
    return true;
}

bool TIEICC::Apply2(TIEBitmap& bitmap, TIECMSColorSpace sourceFormat, TIECMSColorSpace destinationFormat,
    const TIEICC& destinationProfile)
{
    return Apply(bitmap, sourceFormat, bitmap, destinationFormat, destinationProfile);
}

bool TIEICC::ConvertBitmap(TIEBitmap& bitmap, TIEPixelFormat destPixelFormat, const TIEICC& destProfile)
{
    const auto rowFormat = [](TIEPixelFormat format) {
        switch (format) {
        case ie8g:
            return int(iecmsGray8);
        case ie16g:
            return int(iecmsGray16);
        case ie24RGB:
            return int(iecmsBGR);
        case ieCMYK:
            return int(iecmsCMYK);
        case ie48RGB:
            return int(iecmsRGB48);
        case ieCIELab:
            return int(iecmsCIELab);
        default:
            return -1;
        }
    };
    const int from = rowFormat(bitmap.PixelFormat());
    const int to = rowFormat(destPixelFormat);
    if (from < 0 || to < 0)
        return false;
    TIEBitmap converted;
    const bool done = converted.Allocate(bitmap.Width(), bitmap.Height(), destPixelFormat)
        && Apply(bitmap, TIECMSColorSpace(from), converted, TIECMSColorSpace(to), destProfile);
    FreeTransform();
    if (!done)
        return false;
    if (const TIEBitmap* alpha = bitmap.AlphaChannelOpt())
        converted.AlphaChannel().AssignEx(*alpha);
    bitmap.AssignEx(converted);
    return true;
}
