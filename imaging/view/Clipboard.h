// Pictures on the system's clipboard: as image/bmp and image/png for other programs, and exactly for our own. Only
// for the window thread.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Mask.h"

#include <QMimeData>

enum TIECopyPasteType : uint8_t { iecpAuto, iecpFullImage, iecpSelection, iecpLayer };

inline constexpr char IERawClipboardFormat[] = "ZIDARUD RAW FORMAT";
inline constexpr char IEProfileClipboardFormat[] = "ZIDARUD COLOR PROFILE"; // of the raw format's picture
inline constexpr char IELayerClipboardFormat[] = "ZIDARUD LAYER FORMAT";

// Offers a picture of its own, and encodes a format only when somebody pastes it. Other programs get sRGB.
class TIEPictureMimeData : public QMimeData
{
public:
    // `background` stands for transparent pixels in the format that has none.
    TIEPictureMimeData(TIEBitmap picture, bool includeRaw, bool includePNG, TColor background, QSize dpi);
    QStringList formats() const override;

protected:
    QVariant retrieveData(const QString& format, QMetaType type) const override;

private:
    QByteArray Encoded(const QString& format) const;

    TIEBitmap fPicture;
    QStringList fFormats;
    TColor fBackground;
    QSize fDpi;
    mutable QHash<QString, QByteArray> fEncoded;
};

// A rectangle of the bitmap (null: all), through the mask where there is one. False for less than 2 x 2 pixels.
bool IECopyBitmapToClipboard(const TIEBitmap& bitmap, bool includeRaw = true, bool includePNG = true,
    const QRect& rect = {}, const TIEMask& mask = {}, TColor fillValue = clWhite, QSize dpi = { 0, 0 });

std::shared_ptr<TIEICC> IEClipboardProfile(); // of the raw format's picture, and of the layers; none: sRGB
bool IEClipboardHasBitmap();
bool IEClipboardHasLayers();
// With its colour profile, or in the colours of the picture that it goes into. After false the bitmap is as it was.
[[nodiscard]] bool IEGetClipboardBitmap(TIEBitmap& bitmap, const TIEBitmap* target = nullptr);
