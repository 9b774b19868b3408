// Plays the EMF+ records of a drawing that has no EMF records to stand in for them. Follows [MS-EMFPLUS] 2.3.
#pragma once

#include "imaging/io/metafile/PlusObjects.h"

class TIEPlusPlayer
{
public:
    // The records in a comment; none in any other record.
    static TByteReader RecordsOf(TIEEMFReader record);
    static bool AnnouncesPlusOnly(TIEEMFReader record);

    explicit TIEPlusPlayer(const TIEMetaDevice& device);
    void Play(TByteReader records);

private:
    struct TState
    {
        QTransform World, Container; // the second leads to the units of the device
        uint32_t PageUnit = ieunPixel;
        double PageScale = 1;
        QRegion Clip, ContainerClip; // in pixels
    };

    template <typename Kind> const Kind* Find(uint32_t id) const
    {
        return id < fObjects.size() ? std::get_if<Kind>(&fObjects[id]) : nullptr;
    }
    double LengthOf(uint32_t unit) const; // in units of the device
    double InWorld(double length, uint32_t unit) const;
    QTransform ToDevice() const;
    QTransform ToPixels() const { return ToDevice() * fDevice.DeviceToPixels; }

    // Each answers whether the record was its own.
    bool SetState(TIEPlusReader& record);
    bool SetTransform(TIEPlusReader& record);
    bool SetClip(TIEPlusReader& record);
    bool Draw(TIEPlusReader& record);

    void AddObject(TIEPlusReader& record);
    void Save(TIEPlusReader& record);
    void Restore(uint32_t id);

    TIEMetaSurface& Clipped() const;
    QBrush InPixels(const TIEPlusBrush& brush) const;
    QBrush ReadBrush(TIEPlusReader& record) const;
    QPainterPath ReadOutline(TIEPlusReader& record) const;
    void Stroke(const QPainterPath& outline, const TIEPlusPen& pen) const;
    void DrawImage(TIEPlusReader& record) const;
    void DrawMetafile(QByteArrayView file, const QRectF& from, const QTransform& squareToPixels) const;
    void DrawString(TIEPlusReader& record);
    void DrawGlyphs(TIEPlusReader& record);

    const TIEMetaDevice& fDevice;
    TIEMetaSurface& fSurface;
    double fDpi = 96;
    bool fIsForScreen = true;
    TState fState;
    std::vector<std::pair<uint32_t, TState>> fSaved;
    std::array<TIEPlusObject, 64> fObjects;
    QByteArray fUnfinishedObject;
    TIEMetaFonts fFonts;
};
