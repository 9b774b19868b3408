#include "imaging/codecs/png/PngEngine.h"
#include "imaging/codecs/png/PngMetadata.h"
#include "imaging/io/icc/ColorEngine.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"

namespace {

constexpr char XmpKey[] = "XML:com.adobe.xmp";

// Texts that hold metadata which the record has in fields of its own, or repeat its EXIF data one by one.
bool IsMetadataKey(const QString& key, const TIOParams& params)
{
    return key == QLatin1String(XmpKey) || IEIsPNGRawMetadata(key)
        || (params.EXIF_HasEXIFData && key.startsWith(QLatin1String("exif:")));
}

bool IsAscii(const QByteArray& text)
{
    return std::all_of(text.begin(), text.end(), [](char c) { return uchar(c) < 128; });
}

// As the format allows it: the library fails for one that has no other characters.
QByteArray KeyOf(const QString& text)
{
    constexpr int LongestKey = 79;
    QByteArray key = text.toLatin1();
    std::ranges::replace_if(
        key, [](char c) { return uchar(c) < 32 || (uchar(c) > 126 && uchar(c) < 161); }, ' ');
    return key.simplified().left(LongestKey).trimmed();
}

std::vector<TIEPNGText> Texts(const TIOParams& params)
{
    std::vector<TIEPNGText> texts;
    const qsizetype count = std::min(params.PNG_TextKeys.size(), params.PNG_TextValues.size());
    for (qsizetype i = 0; i < count; i++) {
        const QByteArray key = KeyOf(params.PNG_TextKeys[i]);
        if (key.isEmpty() || IsMetadataKey(params.PNG_TextKeys[i], params))
            continue;
        const QByteArray text = params.PNG_TextValues[i].toUtf8();
        texts.push_back({ key, text, !IsAscii(text) });
    }
    if (const QByteArray xmp = IEXMPWithTexts(params); !xmp.isEmpty())
        texts.push_back({ XmpKey, xmp, true });
    return texts;
}

} // namespace

void IEWritePNGMetadata(TIEGenericPngW& png, TIOParams& params, QByteArrayView colors)
{
    if (const std::vector<TIEPNGText> texts = Texts(params); !texts.empty())
        png.setText(texts);
    if (const QByteArray profile = IEProfileToWrite(params, colors); !profile.isEmpty())
        png.setICC(profile) || png.setICC(IECleanProfile(profile)); // the library minds what nobody else does
    if (params.EXIF_HasEXIFData) {
        if (const QByteArray block = BuildExifBlock(params, false); !block.isEmpty())
            png.setExif(block);
    }
}
