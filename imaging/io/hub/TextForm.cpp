// An image as text: its file for source code or mail, or the picture itself in characters.
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

namespace {

using TLineSink = std::function<void(const QByteArray& line)>;

void WriteBytes(const QByteArray& data, const char* indent, const char* prefix, const char* end, const TLineSink& line)
{
    constexpr qsizetype FullLine = 70;
    const QByteArray digits = data.toHex().toUpper();
    QByteArray text;
    for (qsizetype i = 0; i + 2 < digits.size(); i += 2) {
        text += prefix + digits.mid(i, 2) + ',';
        if (text.size() > FullLine)
            line(indent + std::exchange(text, {}));
    }
    line(indent + text + prefix + digits.right(2) + end);
}

void WritePascal(const QByteArray& data, const QString& fileName, const TLineSink& line)
{
    QByteArray name = QFileInfo(fileName).fileName().toUtf8();
    if (const qsizetype dot = name.indexOf('.'); dot >= 0)
        name[dot] = '_';
    line("const");
    line("  " + name + "_Size = " + QByteArray::number(data.size()) + ";");
    line("  " + name + " : array [0.." + name + "_Size - 1] of byte = (");
    WriteBytes(data, "    ", "$", ");", line);
}

void WriteHex(const QByteArray& data, const TLineSink& line)
{
    line("\\\\ Size=" + QByteArray::number(data.size()));
    WriteBytes(data, "", "0x", "", line);
}

void WriteBase64(const QByteArray& data, const TLineSink& line)
{
    constexpr qsizetype BytesOfLine = 19 * 3;
    for (qsizetype i = 0; i < data.size(); i += BytesOfLine)
        line(data.mid(i, BytesOfLine).toBase64());
}

void WriteArt(const TIEBitmap& bitmap, const TLineSink& line)
{
    constexpr char DarkToLight[] = "W@#*+:.,  ";
    std::vector<TRGB> row(size_t(bitmap.Width()));
    QByteArray text(bitmap.Width(), ' ');
    for (int y = 0; y < bitmap.Height(); ++y) {
        bitmap.CopyColorRow(y, row.data());
        std::ranges::transform(row, text.begin(),
            [&](TRGB color) { return DarkToLight[IELimit255(IEGlobalSettings().RGBToGray(color)) * 9 / 255]; });
        line(text);
    }
}

} // namespace

bool TZidarUdIO::SaveToText(const QString& fileName, int fileType, TIETextFormat textFormat)
{
    const TIEIOOperation operation(*this);
    CheckAttachedBitmap(true);
    TSafeFile file(fileName);
    if (!file.Open())
        return Refuse(file.Error());
    Params().Filename = fileName;
    return Commit(file, SaveToText(file.Device(), fileType, textFormat));
}

bool TZidarUdIO::SaveToText(QIODevice& stream, int fileType, TIETextFormat textFormat)
{
    const TIEIOOperation operation(*this);
    const TIEBitmap& bitmap = CheckAttachedBitmap(true);
    const TLineSink line = [&](const QByteArray& text) {
        if (!fAborting && !IEStreamWriteLine(stream, text))
            IEAbortWriting(stream, Progress());
    };
    TIEMemoryStream image;
    if (textFormat > ietfASCIIArt)
        Progress().Abort(QStringLiteral("Unsupported text format"), iefkUnsupported);
    else if (textFormat == ietfASCIIArt && bitmap.PixelFormat() != ie24RGB && !AutoConvertFormat)
        Progress().Abort(QStringLiteral("This format can't hold the image's kind of pixels."), iefkUnsupported);
    else if (textFormat == ietfASCIIArt)
        WriteArt(bitmap, line);
    else if (!SaveToStream(image, fileType))
        return false;
    else if (textFormat == ietfPascal)
        WritePascal(image.data(), Params().Filename, line);
    else if (textFormat == ietfHex)
        WriteHex(image.data(), line);
    else
        WriteBase64(image.data(), line);
    return !fAborting;
}

bool TZidarUdIO::LoadFromText(const QString& fileName, TIETextFormat textFormat)
{
    const TIEIOOperation operation(*this);
    CheckAttachedBitmap(false);
    QFile file(fileName);
    return IEOpenForReading(file, Progress()) ? LoadFromText(file, textFormat) : Refuse();
}

bool TZidarUdIO::LoadFromText(QIODevice& stream, TIETextFormat textFormat)
{
    const TIEIOOperation operation(*this);
    if (textFormat == ietfBase64)
        return LoadFromBuffer(QByteArray::fromBase64(stream.readAll()));
    if (textFormat <= ietfASCIIArt)
        throw EIEException("Unsupported text format");
    return Progress().Abort(QStringLiteral("Unsupported text format"), iefkUnsupported);
}
