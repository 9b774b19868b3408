// What a codec can do beyond reading and writing one image. The hubs know codecs by these slots only; one that is left
// empty means that the format can't.
#pragma once

#include "imaging/bitmap/MultiBitmap.h"
#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIELayer;
using TIELayerList = std::vector<std::unique_ptr<TIELayer>>;

// Reads the frames of one file in turn, for formats where a frame builds on the one before or much is parsed once.
// Every call gives the same file, standing at its start, though maybe as another stream object.
class TIEFrameReader
{
public:
    virtual ~TIEFrameReader() = default;

    virtual void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) = 0;
    // The frame just read joins a list of all: gives it its delay and what else belongs to it there.
    virtual void CompleteFrame(TIEMultiBitmap::TFrame&) { }
};

// Writes several images as one file. Each comes in a pixel format that the format takes, with a
// record of the writer's own whose ImageIndex counts from 0; neither outlives the call.
class TIEFrameWriter
{
public:
    virtual ~TIEFrameWriter() = default;

    virtual void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) = 0;
    virtual void AddLayers(const TIELayerList&, const TIOParams&, TProgressRec&) { } // of formats with WriteLayers
    virtual void Finish(TProgressRec&) { } // not after a failure
};

struct TIEFramesToWrite
{
    int Count;
    int64_t PixelBytes; // of all together
    const TIOParams& Document; // the record of the list's first frame, saved or not; outlives the writer
    bool IsBigEndian = false; // are those that may be copied
    QSize Screen = {}; // of an animation: as large as its largest frame
};

enum TIELayerLoading : uint8_t { iellMerged, iellReplace, iellAppend };

// In which a drawing is wanted. A negative side follows from the other; one of 0 asks for the drawing's own size.
struct TIEImportSize
{
    int Width = -1, Height = -1;
    bool MaintainAR = true;
};

struct TIECodecSlots
{
    // ---- What the settings have switched off is neither offered nor recognised. None: it never is
    std::function<bool()> CanReadNow, CanWriteNow;

    // ---- Pixels that depend on the options or the image; none: what the format's row names (Formats.h)
    std::function<TIEPixelFormats(const TIOParams& params, const TIEBitmap& bitmap)> PixelsToWrite;
    std::function<TColor(const TIOParams& params)> Background; // that a file just read is meant to lie on

    // ---- Drawings, in a size of the caller's
    std::function<void(
        QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, const TIEImportSize& size)>
        Import;

    // ---- Layers, for a hub whose view has them; other hubs use the plain functions.
    std::function<TIELayerLoading(const TIOParams& params)> LayerLoading; // none: they replace the view's
    // `bitmap` takes the picture of a file without layers.
    std::function<void(
        QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, TIELayerList& layers)>
        ReadLayers;
    std::function<void(QIODevice& stream, const TIEBitmap& merged, TIOParams& params, TProgressRec& progress,
        const TIELayerList& layers)>
        WriteLayers;
    size_t FewestLayersToWrite = 1; // fewer are saved as a plain image
    std::function<bool(const TIELayerList& layers)> KeepsLayers; // whether they read back as they are; none: they can't

    // ---- Frames. Without a reader the multi-frame hub runs the plain function for each that CountFunction counts.
    std::function<std::unique_ptr<TIEFrameReader>()> MakeFrameReader;
    std::function<std::unique_ptr<TIEFrameWriter>(QIODevice& stream, const TIEFramesToWrite& frames)> MakeFrameWriter;
    // Copies a file with the bitmap as frame params.ImageIndex. The count of frames then; 0 after a failure.
    std::function<int(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
        TProgressRec& progress, bool replace)>
        PutFrame;

    // ---- Copy a file with the record's metadata in place of its own; the image stays as it is.
    using TInjector = std::function<bool(
        QIODevice& input, QIODevice& output, const TIOParams& params, int pageIndex, TProgressRec& progress)>;
    TInjector InjectEXIF;
    TInjector InjectIPTC;
    TInjector InjectTags; // those of DICOM

    // ---- The largest finished picture that is stored beside the image proper.
    std::function<void(QIODevice& stream, TIEBitmap& bitmap, TProgressRec& progress)> ReadEmbeddedPicture;
};
