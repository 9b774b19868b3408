// The library's own annotations: the layers of a view, kept in a TIFF tag or a JPEG marker beside the image.
#pragma once

#include <QByteArray>

#include <functional>

class QIODevice;
class TIEBitmap;
class TIEIOView;
class TIEView;
class TIOParams;

class TIEZidarUdAnnot
{
public:
    static constexpr qsizetype MaxDataSize = 65521; // with the magic text it fills a JPEG segment

    explicit TIEZidarUdAnnot(TIOParams* parent = nullptr)
        : Parent(parent)
    { }
    TIOParams* const Parent;
    std::function<TIEIOView*()> AttachedView; // given by the hub that owns the parent; serves its marks too

    bool IsEmpty() const { return fData.isEmpty(); }
    int ObjectsCount() const;
    void Clear() { fData.clear(); }
    void Assign(const TIEZidarUdAnnot& source);
    // The objects of the older vector form are kept with the image, but can't be shown: "DERedu is Unavailable".
    bool HasVectorialObjects() const { return fDEReduObjects; }

    static bool BufferContainsZidarUdAnnot(QByteArrayView buffer, bool* isDEReduObjects = nullptr);
    static bool TIFFContainsZidarUdAnnot(QIODevice& stream, int imageIndex); // keeps the position
    static bool TIFFContainsZidarUdAnnot(const QString& fileName, int imageIndex);

    bool LoadFromBuffer(QByteArrayView buffer); // false, and empty, when it holds something else
    QByteArray SaveToBuffer() const; // empty when this is
    void LoadFromStream(QIODevice& stream);
    void SaveToStream(QIODevice& stream) const;

    // ---- As layers; in imaging/view/Annotations.cpp. nullptr: the view of the parent's hub.
    void CopyToTZidarUdView(TIEView* dest = nullptr) const;
    void CopyFromTZidarUdView(TIEView* source = nullptr);
    void DrawToBitmap(TIEBitmap& dest, bool antialias) const;

private:
    void CheckHoldsLayers() const;

    QByteArray fData;
    bool fDEReduObjects = false;
};
