// Pictures on the system's clipboard: as image/bmp and image/png for other programs, and exactly for our own. Only
// for the window thread.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Mask.h"

#include <QMimeData>

enum TIECopyPasteType : uint8_t { iecpAuto, iecpFullImage, iecpSelection, iecpLayer };

inline constexpr char IERawClipboardFormat[] = "ZIDARUD RAW FORMAT";
inline constexpr char IEProfileClipboardFormat[] = "ZIDARUD COLOR PROFILE"; // of the raw format's picture
inline constexpr char IEResolutionClipboardFormat[] = "ZIDARUD RESOLUTION"; // "204 98", of the same
inline constexpr char IELayerClipboardFormat[] = "ZIDARUD LAYER FORMAT";

// Encodes a format only when somebody pastes it.
class TIELazyMimeData : public QMimeData
{
public:
    using TEncode = std::function<QByteArray()>; // of what it owns itself: the picture may change meanwhile

    void Offer(const QString& format, TEncode encode) { fOffers.emplace_back(format, std::move(encode)); }
    // The best format first. Other programs get sRGB, and `background` for transparent pixels where a format has none.
    void OfferPicture(std::shared_ptr<const TIEBitmap> picture, bool includeRaw, bool includePNG, TColor background,
        QSize dpi = { 0, 0 });
    QStringList formats() const override;
    // For a clipboard manager, when the program ends. Of a large picture it gets the smallest file alone: some managers
    // have time for no more.
    QStringList FormatsToKeep() const;

protected:
    QVariant retrieveData(const QString& format, QMetaType type) const override;

private:
    std::vector<std::pair<QString, TEncode>> fOffers;
    bool fIsLarge = false;
    mutable QHash<QString, QByteArray> fEncoded;
};

// A rectangle of the bitmap (null: all), through the mask where there is one. False for less than 2 x 2 pixels.
bool IECopyBitmapToClipboard(const TIEBitmap& bitmap, bool includeRaw = true, bool includePNG = true,
    const QRect& rect = {}, const TIEMask& mask = {}, TColor fillValue = clWhite, QSize dpi = { 0, 0 });

std::shared_ptr<TIEICC> IEClipboardProfile(); // of the raw format's picture, and of the layers; none: sRGB
QSize IEClipboardResolution(); // of the picture, which may be none
bool IEClipboardHasBitmap();
bool IEClipboardHasLayers();
// With its colour profile, or in the colours of the picture that it goes into. After false the bitmap is as it was.
[[nodiscard]] bool IEGetClipboardBitmap(TIEBitmap& bitmap, const TIEBitmap* target = nullptr);
