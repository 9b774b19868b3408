// Rearranges the pages of a TIFF file and changes their tags, without decoding any image.
//
//     TIETIFFHandler pages(path);
//     pages.MovePage(2, 0);
//     if (!pages.WriteFile(path))
//         Tell(pages.Error());
//
// Only directories are held in memory: images stay in the files that they come from until the result is written, so a
// file can be of any size. A page goes with everything that hangs on it; what can't be moved without harm is refused.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/tiff/TiffPage.h"

#include <QVariant>

class TIEBitmap;
class TZidarUdIO;

class TIETIFFHandler
{
public:
    TIETIFFHandler() = default;
    explicit TIETIFFHandler(const QString& fileName) { ReadFile(fileName); }
    explicit TIETIFFHandler(QIODevice& stream) { ReadStream(stream); }

    TIEProgressEvent OnProgress; // while reading and writing
    std::function<void()> OnFinishWork; // after a file was read, and after all pages were written

    // ---- Files. Streams begin at their position, and must outlive the pages that come from them.
    bool ReadFile(const QString& fileName);
    bool ReadStream(QIODevice& stream);
    bool ReadBlock(const QByteArray& block);
    void Clear();
    // Before page `pageIndex`, or at the end. Raise EIEException when the byte orders differ.
    bool InsertTIFFFile(const QString& fileName, int pageIndex);
    bool InsertTIFFStream(QIODevice& stream, int pageIndex);
    bool InsertTIFFBlock(const QByteArray& block, int pageIndex);

    // All pages, or one. The old file stays until the new one is complete, also when it is the one that was read.
    bool WriteFile(const QString& fileName, int page = -1, const TProgressRec& progress = {});
    bool WriteStream(QIODevice& stream, int page = -1, const TProgressRec& progress = {}); // readable and seekable
    QString Error() const { return fError; } // why writing failed, for people

    bool LittleEndian() const { return fOrder == std::endian::little; }
    std::endian Order() const { return fOrder; }
    int Version() const { return fVersion; } // 42: TIFF, 43: BigTIFF, 444: HD Photo

    // ---- Images: hub/TiffHandlerImages.cpp. Any format becomes a page; in a file of the other byte order only with up
    // to 8 bits for each sample.
    bool InsertPageAsFile(const QString& fileName, int pageIndex);
    bool InsertPageAsStream(QIODevice& stream, int pageIndex);
    bool InsertPageAsImage(TZidarUdIO& image, int pageIndex);
    bool InsertPageAsImage(TIEBitmap& bitmap, int pageIndex);
    bool InsertWrittenPage(std::unique_ptr<QIODevice> file, int pageIndex); // as the TIFF writer has made it
    bool GetPageBitmap(TIEBitmap& dest, int page);

    // ---- Pages
    int PageCount() const { return int(fPages.size()); }
    const TTIFFDirectory* Page(int pageIndex) const; // nullptr: there is none
    bool DeletePage(int pageIndex);
    bool MovePage(int curIndex, int newIndex);
    bool ExchangePage(int index1, int index2);
    // An empty page, or a copy; at the end when the index is out of range. Answers its index, -1 when the byte orders
    // differ.
    int InsertPage(int pageIndex);
    int InsertPage(int pageIndex, const TIETIFFHandler& source, int sourcePage);

    // ---- Tags of a page
    int GetTagsCount(int pageIndex) const;
    int GetTagCode(int pageIndex, int tagIndex) const; // -1: there is none
    TIETagType GetTagType(int pageIndex, int tagIndex) const;
    int64_t GetTagLength(int pageIndex, int tagIndex) const; // count of elements
    int64_t GetTagLengthInBytes(int pageIndex, int tagIndex) const;
    int FindTag(int pageIndex, int tagCode) const; // -1: not there
    void DeleteTag(int pageIndex, int tagIndex);
    void ChangeTagCode(int pageIndex, int tagIndex, int newCode); // not of tags that point to images or directories
    static QString GetTagDescription(int tagCode);

    int64_t GetInteger(int pageIndex, int tagIndex, int arrayIndex = 0) const; // 0 for fractions
    double GetFloat(int pageIndex, int tagIndex, int arrayIndex = 0) const; // 0 for integers
    QByteArray GetString(int pageIndex, int tagIndex) const; // up to the last character that isn't NUL
    QVariant GetValue(int pageIndex, int tagIndex, int arrayIndex = 0) const;
    QByteArray GetValueRAW(int pageIndex, int tagIndex, int arrayIndex = 0) const; // in the file's byte order
    // A tag's data; for images their strips, for directories their entries.
    bool SaveTagToFile(int pageIndex, int tagIndex, const QString& fileName) const;

    // Replace the tag or add it.
    bool SetValue(int pageIndex, int tagCode, TIETagType type, const QVariant& value);
    bool SetValueRAW(int pageIndex, int tagCode, TIETagType type, int64_t dataNum, const QByteArray& data);
    // With everything that it points to. False, and nothing changed, when a page or the tag doesn't exist or the byte
    // orders differ.
    bool CopyTag(int srcPageIndex, int srcTagIndex, const TIETIFFHandler& source, int dstPageIndex);

private:
    const TTIFFTag* Tag(int pageIndex, int tagIndex) const;
    bool Read(const std::shared_ptr<const TTIFFSource>& source);
    bool Insert(const std::shared_ptr<const TTIFFSource>& source, int pageIndex, bool convert = false);
    int Place(int pageIndex) const;

    std::vector<TTIFFDirectory> fPages;
    std::endian fOrder = std::endian::little;
    int fVersion = 42;
    QString fError;
};
