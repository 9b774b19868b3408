// Loads every frame or page of a file into a list of images, and saves such a list as one file.
//
//     TZidarUdMIO io; // or on a list or grid of yours
//     if (!io.LoadFromFileAuto(path))
//         Tell(io.Error());
//     for (int i = 0; i < io.IEMBitmap()->Count(); ++i)
//         Show(*io.IEMBitmap()->Frame(i).Bitmap, *io.Params(i));
//
// A load adds to what the list holds already. A hub works on the thread that calls it; only Abort() may come from
// elsewhere.
#pragma once

#include "imaging/bitmap/MultiBitmap.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/bitmap/Task.h"
#include "imaging/io/acquire/Acquire.h"
#include "imaging/io/hub/Attachment.h"
#include "imaging/io/hub/FormatMethods.h"
#include "imaging/io/metadata/StoredImage.h"
#include "imaging/io/params/MultiParams.h"
#include "imaging/io/printing/PrintSettings.h"
#include "imaging/io/sources/EntryChoice.h"

#include <QStringList>

#include <optional>

class TIEContainerReader;
class TIEFrameWriter;
class TZidarUdIO;
struct TIEPrinter;

// What a grid of images does for the hub that is attached to it.
class TIEIOMView : public TIEAttachable
{
public:
    virtual ~TIEIOMView() = default;

    virtual TIEMultiBitmap& IOFrames() = 0;
    virtual int IOSelectedImage() const { return -1; } // new frames come behind it; -1: behind all
    virtual std::vector<int> IOSelectedImages() const { return {}; } // in the order in which they were chosen
    virtual bool IOLoadsOnDemand() const { return false; } // pages of a file are decoded when they are wanted
    virtual void IOSetBottomText(int /*index*/, const QString&) { }
    virtual int IOVisibleFrame() const { return -1; } // while it shows only one
    virtual TFrameTexts IOTexts(int /*index*/) const { return {}; }
    virtual TIEGridLook IOLook() const { return {}; }
    virtual void IOLockUpdate(bool /*lock*/) { } // no painting in between
    virtual void IOFrameInserted(int /*index*/) { }
    virtual void IOImageLoaded(int /*index*/) { }
    virtual void SetIOTask(TIETask) { }
    virtual void IOFramesChanged() { } // a load has ended
};

class TZidarUdMIO : public TIEPrintingOptions
{
public:
    TZidarUdMIO(); // with a list of its own
    explicit TZidarUdMIO(TIEMultiBitmap& frames);
    explicit TZidarUdMIO(TIEIOMView& view);
    TZidarUdMIO(const TZidarUdMIO&) = delete;
    TZidarUdMIO& operator=(const TZidarUdMIO&) = delete;

    // ---- What it works on. Neither is owned.
    void SetAttachedMView(TIEIOMView* view); // nullptr: back to a list of its own
    void SetAttachedIEMBitmap(TIEMultiBitmap* frames); // nullptr, without a view: nothing to work on
    TIEIOMView* AttachedMView() const { return fMView; }
    TIEMultiBitmap* IEMBitmap() const;
    void Update(); // after the list was changed

    // The frames' records. Those that a frame doesn't have yet are made, with the compression of the frame before.
    TIOParams* Params(int index);
    TIOMultiParams& ParamsList();
    int ParamsCount() { return ParamsList().Count(); }
    void DuplicateCompressionInfo(bool includePDFInfo = true) { ParamsList().DuplicateCompressionInfo(includePDFInfo); }

    // ---- Loading. After false, the frames before the one that failed are there.
    bool LoadFromFile(const QString& fileName, bool checkUnknown = true); // by extension, then by content
    bool LoadFromFile(const QString& fileName, int fileType); // ioUnknown: by content
    bool LoadFromFileAuto(const QString& fileName); // by content first
    // All that can be loaded. With loadWhenViewed and without autoDetect a grid only notes each file, as one frame.
    bool LoadFromFiles(const QStringList& fileNames, bool autoDetect = true, bool loadWhenViewed = false);
    bool LoadFromFileFormat(const QString& fileName, int fileType) { return LoadFromFile(fileName, fileType); }
    bool LoadFromURL(const QString& url);
    bool LoadFromStream(QIODevice& stream, int fileType = ioUnknown);
    bool LoadFromBuffer(QByteArrayView buffer, int fileType = ioUnknown);

    bool LoadFromStreamFormat(QIODevice& stream, int fileType) { return LoadFromStream(stream, fileType); }
    IE_LOADING_METHODS(GIF, ioGIF)
    IE_LOADING_METHODS(TIFF, ioTIFF)
    IE_LOADING_METHODS(ICO, ioICO)
    IE_LOADING_METHODS(CUR, ioCUR)
    IE_LOADING_METHODS(DCX, ioDCX)
    IE_LOADING_METHODS(DICOM, ioDICOM)
    bool LoadFromFileAVI(const QString& fileName) { return LoadFromFile(fileName, int(ioAVI)); }
    bool LoadFromMediaFile(const QString& fileName); // its frames have no file type
    // Pages are fitted into the size; without one, a point is a pixel.
    bool LoadFromFilePDF(const QString& fileName, int width = -1, int height = -1, const QString& password = {});
    bool LoadFromStreamPDF(QIODevice& stream, int width = -1, int height = -1, const QString& password = {});
    bool LoadFromFileZIP(const QString& fileName, const QString& password = {});
    bool LoadFromStreamZIP(QIODevice& stream, const QString& password = {});

    // ---- Entries of an archive into a folder
    bool ExtractFromFileZIP(const QString& fileName, const TIEEntryChoice& entries, const QString& destFolder,
        bool useFullPath = true, const QString& password = {});
    bool ExtractFromStreamZIP(QIODevice& stream, const TIEEntryChoice& entries, const QString& destFolder,
        bool useFullPath = true, const QString& password = {});
    TIEEntryChoice SelectedEntries() const; // of the archive that the grid was loaded from; without a grid, all

    // The records alone, without images.
    bool ParamsFromFile(const QString& fileName, int fileType = ioUnknown);
    bool ParamsFromFile(const QString& fileName, bool useExtension);
    bool ParamsFromStream(QIODevice& stream, int fileType = ioUnknown);
    bool ParamsFromBuffer(QByteArrayView buffer, int fileType = ioUnknown);

    // ---- Saving. ioUnknown: by extension; where that says nothing the type that was loaded, else TIFF. The old file
    // stays until the new one is complete.
    [[nodiscard]] bool SaveToFile(const QString& fileName, int fileType = ioUnknown, bool selectedOnly = false);
    [[nodiscard]] bool SaveToFile(const QString& fileName, bool selectedOnly);
    std::optional<TFileStamp> Replaced; // the only version of a file that SaveToFile replaces
    TIESavedFile Written; // by the last SaveToFile
    // At the rate of the first frame. The codec is four characters; without, IEChooseAVICodec is asked.
    [[nodiscard]] bool SaveToFileAVI(const QString& fileName, const QByteArray& codec = {}, bool selectedOnly = false,
        const QString& wavFilename = {});
    [[nodiscard]] bool SaveToStream(QIODevice& stream, int fileType = ioUnknown, bool selectedOnly = false);
    bool SaveToStream(QIODevice& stream, bool selectedOnly) = delete; // would pass for a file type
    IE_FRAME_SAVING_METHODS(GIF, ioGIF)
    IE_FRAME_SAVING_METHODS(TIFF, ioTIFF)
    IE_FRAME_SAVING_METHODS(ICO, ioICO)
    IE_FRAME_SAVING_METHODS(DCX, ioDCX)
    IE_FRAME_SAVING_METHODS(DICOM, ioDICOM)
    IE_FRAME_SAVING_METHODS(PDF, ioPDF)
    IE_FRAME_SAVING_METHODS(PS, ioPS)

    // ---- All that a scanner's feeder or a camera holds, before the selected frame or at the end. After false, the
    // pages that had arrived are there.
    bool Acquire(bool appendAtEnd = false, const TIEAcquirer& acquirer = IEAcquire);
    // A series of acquisitions whose pages follow one another. While one is open, Acquire does nothing.
    bool TwainAcquireOpen(bool appendAtEnd = false);
    bool TwainAcquirePages(const TIEAcquirer& acquirer = IEAcquire);
    void TwainAcquireClose();
    void SetAcquireSource(const TIEAcquireSource& source) { AcquireParams = { source }; }
    const TIEAcquireSource& SelectedAcquireSource() const { return AcquireParams.SelectedSource; }
    TIEAcquireParams AcquireParams;
    TIEAcquireBitmapEvent OnAcquireBitmap;
    std::function<void(int index)> OnAfterAcquireBitmap;
    std::function<void()> OnAcquireClose;

    // ---- Printing; without a canvas on the program's printer. Failures raise EIEException.
    static constexpr int AllFrames = -7, SelectedFrames = -9; // in place of an index: one on each page
    std::vector<int> FramesToPrint(int imageIndex) const;
    void PrintImage(int imageIndex, const TIEPrintCanvas* canvas, const TIEPageSettings& page = {},
        const TIEImagePage& image = {}, int pageNo = 0);
    void PrintImagePos(int imageIndex, const TIEPrintCanvas* canvas, const QRectF& place, double gamma = 1,
        bool printAnnotations = false);

    // Contact sheets, whose pages count from 0.
    int SheetCount(const TIESheet& sheet) const;
    void PrintImages(const TIEPrintCanvas* canvas, const TIEPageSettings& page, const TIESheet& sheet);
    QImage PreviewPrintImages(
        QSize largest, const TIEPrinter* printer, const TIEPageSettings& page, const TIESheet& sheet, int pageNo = 0);
    // Answers the count of pages; without a bitmap that is all.
    int PrintImagesToBitmap(
        TIEBitmap* dest, QSize size, const TIEPageSettings& page, const TIESheet& sheet, int pageNo = 0);
    // Page -1: all, as sheet.png, sheet_2.png and so on.
    void PrintImagesToFile(const QString& fileName, int jpegQuality, QSize size, const TIEPageSettings& page,
        const TIESheet& sheet, int pageNo = -1);

    // ---- State of the present or last operation
    bool Aborting() const { return fAborting; } // it failed or was stopped
    void Abort() { fAborting = true; } // stops it; from any thread
    TIETask ProgressTask() const { return fProgressTask; }
    QString Error() const { return fFailure.Reason; } // why it failed, for people; empty when it was stopped
    const TIEFailure& Failure() const { return fFailure; }
    QString LastFilename() const { return fLastFilename; } // that was loaded

    std::function<void(int percent)> OnProgress;
    std::function<void()> OnFinishWork;

    // ---- Options
    bool AutoAdjustDPI = false; // make pixels square
    bool FilteredAdjustDPI = true;
    bool AutoConvertFormat = true; // save formats that the writer doesn't take as the nearest one
    bool NativePixelFormat = false;
    bool EnableAdjustOrientation = false; // turn each upright as its record says
    bool AllowMalformedPages = false; // of TIFF files: they come as far as they can be decoded
    // Pages of a file are decoded when they are wanted, as for a grid that does so, and always those of PDF files.
    bool LoadsOnDemand = false;
    bool KeepsFiles = false; // pages that are decoded when they are wanted stay readable whatever becomes of their file
    TIEDitherMethod DefaultDitherMethod = ieThreshold;

    static QString ZidarUdVersion();

private:
    class TWork;
    struct TFrameLoader;

    bool Refuse(const QString& error, TIEFailureKind kind = iefkOther) { return SilentProgress().Abort(error, kind); }
    void Report(int frame, int count, int percent);
    TProgressRec SilentProgress();
    TProgressRec ProgressOfFrame(int frame, int count);
    void SetProgressTask(TIETask task);
    // Without a container, that of the file type.
    bool LoadFrames(QIODevice& stream, const QString& fileName, int fileType, TIEContainerReader* container = nullptr);
    bool LoadFile(const QString& fileName, int fileType, TIEContainerReader* container);
    int InsertIndex() const;
    bool LoadOneOfFiles(const QString& fileName, bool autoDetect, bool loadWhenViewed);
    void AddFrame(int index, TIEMultiBitmap::TFrame&& frame);
    bool ReadParams(const std::function<bool(TIOMultiParams&)>& read);

    void BeginAcquiring(bool appendAtEnd);
    bool AcquirePages(const TIEAcquirer& acquirer);
    void AddAcquired(TIEBitmap&& page);

    TIEBitmap& FrameToPrint(int index, TIEBitmap& decoded, QSize enough = {});
    void WithHubOfFrame(int index, const std::function<void(TZidarUdIO&)>& print);
    void LayOutSheet(
        const TIEPrintCanvas& canvas, const TIEPageSettings& page, const TIESheet& sheet, int pageNo, bool reports);
    void DrawSheet(
        TIEBitmap& dest, QSize size, const TIEPageSettings& page, const TIESheet& sheet, int pageNo, bool reports);

    int TypeToSave(const QString& fileName);
    std::vector<int> FramesToSave(bool selectedOnly) const;
    bool SaveFrames(QIODevice& stream, int fileType, const std::vector<int>& frames);
    bool CopyStoredPage(TIEFrameWriter& writer, int index, TProgressRec& progress);
    void SaveFrame(
        TIEFrameWriter& writer, int fileType, const std::vector<int>& frames, int number, TProgressRec& progress);

    std::unique_ptr<TIEMultiBitmap> fOwnFrames;
    TIEMultiBitmap* fIEMBitmap = nullptr;
    TIEAttached<TIEIOMView> fMView;
    TIOMultiParams fParamsList;
    TIETask fProgressTask = ietUnknown;
    std::atomic<bool> fAborting = false;
    TIEFailure fFailure;
    QString fLastFilename;
    int fTwainNextToInsert = 0;
    bool fAcquireOpen = false;
};
