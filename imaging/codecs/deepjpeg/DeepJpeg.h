// The Huffman-coded processes of ITU-T T.81 that the JPEG library is built without: lossless (annex H), and
// sequential DCT with 12 bits a sample (annex F).
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/codecs/deepjpeg/JpegEntropy.h"

#include <optional>
#include <vector>

// What the segments before the first scan say, of any JPEG stream.
struct TJpegFrame
{
    uint8_t Process = 0; // the marker of the frame header
    int Precision = 0;
    int Width = 0;
    int Height = 0;
    int DpiX = 0; // 0: not told
    int DpiY = 0;
    std::optional<bool> IsYCbCr; // where a marker tells

    bool IsLossless() const { return Process == 0xC3; }
    bool IsDeep() const { return IsLossless() || Precision > 8; }
};

class TDeepJpegDecoder
{
public:
    // `data` outlives the decoder. Whatever answers false has aborted the progress record.
    TDeepJpegDecoder(QByteArrayView data, TProgressRec& progress);

    [[nodiscard]] bool ReadHeader();
    const TJpegFrame& Frame() const { return fFrame; }
    int ComponentCount() const { return int(fComponents.size()); }
    bool ComponentsAreNamedRGB() const;

    [[nodiscard]] bool Decode();
    bool HasSamples() const { return fHasSamples; } // also of a damaged image, as far as it went
    const uint16_t* Row(int component, int y); // a sample for each pixel; valid until the component's next row

private:
    struct TComponent
    {
        int Id = 0;
        int Across = 1, Down = 1; // sampling factors
        int Quantization = 0;
        int DCTable = 0, ACTable = 0;
        int PointTransform = 0;
        int LastDC = 0;
        bool IsDecoded = false;
        size_t Stride = 0;
        std::vector<uint16_t> Samples;
        std::vector<uint16_t> FullRow;
    };
    struct TScan
    {
        std::vector<TComponent*> Components;
        int Predictor = 0;
        int Columns = 0, Rows = 0; // of minimum coded units
        bool IsInterleaved() const { return Components.size() > 1; }
    };

    bool ReadSegmentsUpToScan();
    bool ReadSegment(uint8_t marker, TByteReader segment);
    bool ReadFrameHeader(uint8_t marker, TByteReader& segment);
    bool ReadHuffmanTables(TByteReader& segment);
    bool ReadQuantizationTables(TByteReader& segment);
    void ReadApplicationSegment(uint8_t marker, TByteReader& segment);
    bool ReadScanHeader(TScan& scan);
    bool AllocateSamples();
    int UnitSize() const { return fFrame.IsLossless() ? 1 : 8; }

    bool DecodeScan(const TScan& scan);
    template <typename DecodeUnit> bool ForEachUnit(const TScan& scan, const DecodeUnit& decode);
    template <int Predictor> bool DecodeLossless(const TScan& scan);
    bool DecodeBlocks(const TScan& scan);

    TByteReader fData;
    TProgressRec& fProgress;
    TJpegFrame fFrame;
    std::vector<TComponent> fComponents;
    int fMostAcross = 1, fMostDown = 1;
    int fRestartInterval = 0;
    bool fHasSamples = false;
    std::array<std::array<TJpegHuffmanTable, 4>, 2> fHuffman; // DC or lossless, AC
    std::array<std::array<float, 64>, 4> fQuantization = {}; // in zigzag order
};
