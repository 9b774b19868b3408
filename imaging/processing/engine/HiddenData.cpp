// Bytes hidden in the pixels of the whole image.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/analysis/HiddenData.h"

int TZidarUdProc::WriteHiddenData(const void* data, int count)
{
    constexpr int Spoil = -1;
    if (!PrepareBitmap({}, true) || !IECanHide(IEBitmap(), count == Spoil ? 0 : count))
        return 0;
    const auto write = [&](TIEBitmap& bitmap) {
        if (count == Spoil)
            IESpoilHiddenHeader(bitmap);
        else
            IEWriteHiddenData(bitmap, { static_cast<const char*>(data), count });
    };
    return ProcessWholeImage("Write Hidden Data", ieopWriteHiddenData, ietUnknown, { ie24RGB }, write) ? count : 0;
}

int TZidarUdProc::WriteHiddenText(const QByteArray& text)
{
    return text.size() <= INT32_MAX ? WriteHiddenData(text.data(), int(text.size())) : 0;
}

int TZidarUdProc::ReadHiddenData(void* data, int maxLength)
{
    int length = 0;
    AnalyseImage({ ie24RGB }, [&](const TIEBitmap& image, const TIEArea&) {
        length = IEHiddenDataLength(image);
        std::ranges::copy(IEReadHiddenData(image, maxLength), static_cast<char*>(data));
    });
    return length;
}

QByteArray TZidarUdProc::ReadHiddenText()
{
    QByteArray text;
    AnalyseImage(
        { ie24RGB }, [&](const TIEBitmap& image, const TIEArea&) { text = IEReadHiddenData(image, INT32_MAX); });
    return text;
}

int TZidarUdProc::GetHiddenDataSpace()
{
    PrepareBitmap({}, true);
    return AutoConvertFormat || IEBitmap().PixelFormat() == ie24RGB ? IEHiddenDataSpace(IEBitmap()) : 0;
}

void TZidarUdProc::ClearHiddenText()
{
    if (const int space = GetHiddenDataSpace(); space > 0) {
        WriteHiddenText(QByteArray(space, 0));
        WriteHiddenText({});
    }
    FinishWork();
}
