// Puts pages of TIFF files together to a new one.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/tiff/TiffPage.h"

#include <QString>

#include <map>

class TTIFFPageWriter
{
public:
    // From the output's position on; readable and seekable. The pages must have that byte order.
    TTIFFPageWriter(QIODevice& output, std::endian order, int version, const TProgressRec& progress);

    // ---- A new file of pages, one after the other, with everything that hangs on them. False, with the reason in
    // Error(), when something can't be moved without harm: the output is of no use then.
    bool AddPage(const TTIFFDirectory& page); // the data stays where it is until the last page was added
    bool AddFile(QIODevice& file); // all pages of a file that begins at its position
    bool AddPageIfMovable(const TTIFFDirectory& page); // else the output is as it was

    // What a tag stands for, by itself: its values, the image data or the directories that it points to.
    bool WriteTagData(const TTIFFTag& tag, const TTIFFDirectory& directory);

    const QString& Error() const { return fError; }

private:
    struct TPlace
    {
        uint64_t Length;
        uint64_t NewPosition;
    };

    bool IsBig() const { return fVersion == 43; }
    int OffsetSize() const { return IsBig() ? 8 : 4; }
    int CountSize() const { return IsBig() ? 8 : 2; }
    int EntrySize() const { return IsBig() ? 20 : 12; }

    bool Fail(const char* reason);
    void WriteHeader();
    uint64_t Align(); // to the next even position
    void Write(QByteArrayView bytes);
    void Patch(uint64_t position, uint64_t offset); // a link between directories
    void StoreOffset(char* to, uint64_t offset) const;

    uint64_t WriteDirectory(const TTIFFDirectory& directory, uint64_t& linkPosition);
    QByteArray Entry(const TTIFFTag& tag, const TTIFFDirectory& directory);
    QByteArray DataEntry(int code, int type, uint64_t count, const QByteArray& data);
    QByteArray LinkEntry(int code, int type, uint64_t count, uint64_t position) const;
    QByteArray OffsetsEntry(const TTIFFTag& tag, const std::vector<uint64_t>& offsets);
    QByteArray ImageDataEntry(const TTIFFTag& tag, const TTIFFImageData& parts, const TTIFFDirectory& directory);
    QByteArray JPEGTablesEntry(const TTIFFTag& tag);
    QByteArray MakerNoteEntry(const TTIFFTag& tag);
    QByteArray SubIFDsEntry(const TTIFFTag& tag);
    using TSource = std::shared_ptr<const TTIFFSource>; // kept, so that none takes the address of another
    uint64_t Copy(const TSource& source, uint64_t position, uint64_t length); // shared data once
    void CopyBytes(const TTIFFSource& source, uint64_t position, uint64_t length);

    QIODevice& fOutput;
    const int64_t fBase;
    const std::endian fOrder;
    const int fVersion;
    TProgressRec fProgress;
    std::map<std::pair<TSource, uint64_t>, TPlace> fCopied;
    std::map<TSource, uint64_t> fTaken; // bytes
    uint64_t fLink = 0; // where the place of the next page goes
    QString fError;
};
