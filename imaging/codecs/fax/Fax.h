// Fax coding of 1-bit images (ITU-T T.4 and T.6), as TIFF pages, PostScript and PDF have it.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArray>
#include <QByteArrayView>

#include <cstdint>
#include <vector>

enum TIECCITTCoding : uint8_t {
    ieccRLE, // each row alone, beginning with a byte of its own
    ieccG31D, // Group 3: each row alone, behind an end-of-line code
    ieccG32D, // Group 3: most rows by their difference from the row above
    ieccG4 // Group 4: all rows by their difference from the row above
};

// Decodes one strip or image, row by row. Damaged places are passed over, and rows that are missing are white.
class TIECCITTDecoder
{
public:
    // The codes begin with the highest bit of each byte. They must outlive the decoder.
    TIECCITTDecoder(QByteArrayView codes, int width, TIECCITTCoding coding);

    void DecodeRow(uint8_t* row); // (width + 7) / 8 bytes; 1 is white

private:
    // A window on the codes; zeros follow behind their end.
    class TBits
    {
    public:
        explicit TBits(QByteArrayView codes)
            : fNext(reinterpret_cast<const uint8_t*>(codes.data()))
            , fEnd(fNext + codes.size())
        { }
        unsigned Peek(int count); // up to 32
        void Skip(int count) { fWindow <<= count, fCount -= count; }
        void SkipToByte() { Skip(fCount & 7); }
        bool SkipZeros(); // false: nothing but zeros is left
        bool AtEnd();

    private:
        void Fill();

        const uint8_t* fNext;
        const uint8_t* fEnd;
        uint64_t fWindow = 0;
        int fCount = 0; // bits in the window
        int fBehindEnd = 0; // those that aren't there
    };

    class TRow;

    static int ReadRun(TBits& bits, bool black); // negative where there is none
    static void DecodeAlone(TBits& bits, TRow& row, bool passEOL);
    static void DecodeByDifference(TBits& bits, TRow& row, const int* above);
    static void DecodeUncompressed(TBits& bits, TRow& row);
    bool BeginsWithTag(TBits& bits);
    void DrawRow(uint8_t* row) const;

    const int fWidth;
    const TIECCITTCoding fCoding;
    TBits fBits;
    bool fEnded = false;
    // Where the colour changes, beginning with white; several times the width at the end.
    std::vector<int> fAbove;
    std::vector<int> fChanges;
};

// Encodes one strip or image: its rows, then Finish().
class TIECCITTEncoder
{
public:
    // Fill order 2: the first code begins with the lowest bit of a byte.
    TIECCITTEncoder(
        QIODevice& stream, const TProgressRec& progress, int width, TIECCITTCoding coding, int fillOrder = 1);

    void EncodeRow(const uint8_t* row); // 1 is black
    void Finish();

private:
    void PutBits(unsigned bits, int count);
    void PutRun(int length, bool black);
    void PutEOL() { PutBits(1, 12); }
    void EncodeAlone();
    void EncodeByDifference();
    void PadToByte();
    void Flush();

    QIODevice& fStream;
    const TProgressRec& fProgress;
    const int fWidth;
    const TIECCITTCoding fCoding;
    const int fFillOrder;
    bool fIsFirst = true;
    std::vector<int> fAbove; // as in the decoder
    std::vector<int> fChanges;
    uint64_t fPending = 0;
    int fPendingBits = 0;
    QByteArray fOutput;
};

// Turns round the bits of each byte.
void IEReverseBits(void* bytes, size_t count);
