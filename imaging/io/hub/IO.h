// Loads one image into a bitmap and saves it again, whatever its format.
//
//     TZidarUdIO io; // or on a bitmap or view of yours
//     if (io.LoadFromFile(path))
//         Show(*io.IEBitmap(), io.Params().DpiX);
//     else if (!cancelled)
//         Tell(io.Error());
//
// A hub works on the thread that calls it, unless it is in AsyncMode. Each thread makes its own; only Abort() may come
// from elsewhere.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/io/acquire/Acquire.h"
#include "imaging/io/hub/FormatMethods.h"
#include "imaging/io/hub/IOView.h"
#include "imaging/io/metadata/StoredImage.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/printing/PrintSettings.h"
#include "imaging/io/registry/CodecSlots.h"
#include "imaging/io/sources/EntryChoice.h"
#include "imaging/io/sources/Resources.h"
#include "imaging/io/sources/VideoModule.h"

#include <QString>

#include <optional>
#include <thread>

class QFile;
class TSafeFile;
class TIEMetafile;
class TMetafile;
struct TIEMetafileImport;
class TIEArchiveSource;
class TIEAVIWriter;
class TIEContainerReader;
class TIEFileNotes;
class TIEFrameCache;
class TIEIOThreads;
struct TIEOpenVideo;
struct TIEFileFormatInfo;
struct TIEOpenDocument;

// Whether the next frame of a GIF animation is drawn over the picture before, or over all frames again.
enum TIEGIFFrameCaching : uint8_t {
    iefcNever,
    iefcAuto, // from the second frame on
    iefcAlways,
    iefcAllFrames // for a view, all pictures of the file are kept
};

enum TIETextFormat : uint8_t { ietfPascal, ietfHex, ietfBase64, ietfASCIIArt };

enum TIEExplorerThumbOption : uint8_t {
    iextWantExactSize = 1, // small pictures are enlarged
    iextAllowIcons = 2, // a file without a picture gives the icon of its type
    iextCropToSquare = 4,
    iextWideThumbnails = 8, // cut to 10 : 7
    iextIgnoreAlpha = 16
};
using TIEExplorerThumbOptions = uint8_t; // a set of them

// The view of a hub; on the hub's workers, what stands in for it.
class TIEViewOfHub
{
public:
    TIEViewOfHub(TIEIOView* view = nullptr)
        : fView(view)
    { }

    operator TIEIOView*() const { return Get(); }
    TIEIOView* operator->() const { return Get(); }

private:
    TIEIOView* Get() const;

    TIEAttached<TIEIOView> fView;
};

class TZidarUdIO : public TIEPrintingOptions
{
public:
    TZidarUdIO(); // with a bitmap of its own
    explicit TZidarUdIO(TIEBitmap& bitmap);
    explicit TZidarUdIO(QImage& image);
    explicit TZidarUdIO(TIEIOView& view);
    virtual ~TZidarUdIO();
    TZidarUdIO(const TZidarUdIO&) = delete;
    TZidarUdIO& operator=(const TZidarUdIO&) = delete;

    // ---- What it works on. None is owned.
    void SetAttachedIEBitmap(TIEBitmap* bitmap);
    void SetAttachedBitmap(QImage* image); // gets what is loaded, on white; gives what is saved
    void SetAttachedZidarUd(TIEIOView* view); // nullptr: back to a bitmap of its own
    TIEIOView* AttachedZidarUd() const { return fView; }
    TIEBitmap* IEBitmap() const;
    TIOParams& Params() const; // the bitmap's own record where it has one
    // As IEBitmap, for work that can't do without. Raises EIEException.
    TIEBitmap& CheckAttachedBitmap(bool requireImage) const;

    // ---- Loading. The type comes from the extension; with checkUnknown the content has the last word.
    // "name::3" is frame 3, "a.zip/b.png" an entry of an archive; web addresses are downloaded.
    // After false, what could be decoded is in the bitmap.
    virtual bool LoadFromFile(const QString& fileName, bool checkUnknown = true);
    virtual bool LoadFromFile(const QString& fileName, int fileType); // ioUnknown: by content
    virtual bool LoadFromFileAuto(const QString& fileName); // by content first
    virtual bool LoadFromFileFormat(const QString& fileName, int fileType);
    virtual bool LoadFromStream(QIODevice& stream, int fileType = ioUnknown);
    virtual bool LoadFromStreamFormat(QIODevice& stream, int fileType) { return LoadFromStream(stream, fileType); }
    virtual bool LoadFromBuffer(QByteArrayView buffer, int fileType = ioUnknown);
    bool ImportFromFileSVG(const QString& fileName, int width = -1, int height = -1, bool maintainAR = true);
    bool ImportFromStreamSVG(QIODevice& stream, int width = -1, int height = -1, bool maintainAR = true);
    bool LoadJpegFromFileCRW(const QString& fileName); // the largest picture that the camera stored beside the raw data

    // Fill Params() without decoding pixels.
    virtual bool ParamsFromFile(const QString& fileName, bool useExtension = false);
    virtual bool ParamsFromFile(const QString& fileName, int fileType);
    virtual bool ParamsFromStream(QIODevice& stream, int fileType = ioUnknown);
    virtual bool ParamsFromBuffer(QByteArrayView buffer, int fileType = ioUnknown);

    // ---- Saving. ioUnknown: by extension, else the type that was loaded, else JPEG. The old file stays until the new
    // one is complete.
    [[nodiscard]] virtual bool SaveToFile(const QString& fileName, int fileType = ioUnknown);
    std::optional<TFileStamp> Replaced; // the only version of a file that SaveToFile replaces
    TIESavedFile Written; // by the last SaveToFile
    [[nodiscard]] virtual bool SaveToStream(QIODevice& stream, int fileType = ioUnknown);
    bool SaveToFile(const QString& fileName, std::same_as<bool> auto) = delete; // would pass for a file type

    // ---- By format
    IE_FORMAT_METHODS(Jpeg, ioJPEG)
    IE_FORMAT_METHODS(PNG, ioPNG)
    IE_FORMAT_METHODS(BMP, ioBMP)
    IE_FORMAT_METHODS(BMPRAW, ioBMPRAW)
    IE_FORMAT_METHODS(PCX, ioPCX)
    IE_FORMAT_METHODS(DCX, ioDCX)
    IE_FORMAT_METHODS(ICO, ioICO)
    IE_FORMAT_METHODS(TGA, ioTGA)
    IE_FORMAT_METHODS(PXM, ioPXM)
    IE_FORMAT_METHODS(JP2, ioJP2)
    IE_FORMAT_METHODS(J2K, ioJ2K)
    IE_FORMAT_METHODS(WBMP, ioWBMP)
    IE_FORMAT_METHODS(PSD, ioPSD)
    IE_FORMAT_METHODS(DICOM, ioDICOM)
    IE_FORMAT_METHODS(HDP, ioHDP)
    IE_FORMAT_METHODS(Heif, ioHEIF)
    IE_FORMAT_METHODS(WebP, ioWEBP)
    IE_LOADING_METHODS(CUR, ioCUR)
    IE_LOADING_METHODS(RAW, ioRAW)
    IE_SAVING_METHODS(TIFF, ioTIFF)
    IE_SAVING_METHODS(GIF, ioGIF)
    IE_SAVING_METHODS(PS, ioPS)
    IE_SAVING_METHODS(PDF, ioPDF)
    IE_SAVING_METHODS(SVG, ioSVG)
    // The system's codecs stand in the registry like all others.
    bool LoadFromFileWIC(const QString& fileName, int fileType = ioUnknown) { return LoadFromFile(fileName, fileType); }
    bool LoadFromStreamWIC(QIODevice& stream, int fileType = ioUnknown) { return LoadFromStream(stream, fileType); }
    [[nodiscard]] bool SaveToFileWIC(const QString& fileName, int fileType) { return SaveToFile(fileName, fileType); }
    [[nodiscard]] bool SaveToStreamWIC(QIODevice& stream, int fileType) { return SaveToStream(stream, fileType); }
    // The count of pages or frames; -1 after a failure, and when a worker loads.
    int LoadFromFileTIFF(const QString& fileName) { return CountAfter(LoadFromFile(fileName, int(ioTIFF))); }
    int LoadFromStreamTIFF(QIODevice& stream) { return CountAfter(LoadFromStream(stream, ioTIFF)); }
    int LoadFromFileGIF(const QString& fileName) { return CountAfter(LoadFromFile(fileName, int(ioGIF))); }
    int LoadFromStreamGIF(QIODevice& stream) { return CountAfter(LoadFromStream(stream, ioGIF)); }

    // ---- Page Params().ImageIndex of a PDF file, fitted into the size, if there is one.
    bool LoadFromFilePDF(const QString& fileName, int width = -1, int height = -1, const QString& password = {});
    bool LoadFromStreamPDF(QIODevice& stream, int width = -1, int height = -1, const QString& password = {});

    // ---- Archives. An entry in the name comes before the index, and that before Params().ImageIndex.
    bool LoadFromFileZIP(const QString& fileName, int fileIndex = -1, const QString& password = {});
    bool LoadFromStreamZIP(QIODevice& stream, int fileIndex = -1, const QString& password = {});
    bool ExtractFromFileZIP(const QString& fileName, const TIEEntryChoice& entries, const QString& destFolder,
        bool useFullPath = true, const QString& password = {});
    bool ExtractFromStreamZIP(QIODevice& stream, const TIEEntryChoice& entries, const QString& destFolder,
        bool useFullPath = true, const QString& password = {});

    // ---- WMF and EMF. A negative side follows from the other; with both 0 nothing is imported. With alpha, what isn't
    // painted is transparent. clNone is the setting EMFBackgroundColor, else Background().
    bool ImportMetafile(const QString& fileName, int width = -1, int height = -1, bool maintainAR = true);
    bool ImportMetafile(
        const QString& fileName, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR);
    bool ImportMetafile(
        QIODevice& stream, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR);
    bool ImportMetafile(
        const TIEMetafile& meta, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR);
    bool ImportMetafile(
        const TMetafile& meta, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR);
    void MergeMetafile(const QString& fileName, int x, int y, int width, int height); // over the picture

    // ---- Other sources
    bool LoadFromURL(const QString& url);
    bool LoadFromResource(
        const QString& modulePath, const QString& resourceType, const QString& resourceName, int fileType = ioUnknown);
    bool LoadFromResource(const QString& modulePath, TIEResourceType resourceType, int index, int fileType = ioUnknown);
    bool LoadThumbnailFromExplorer(
        const QString& fileName, int loadWidth, int loadHeight, TIEExplorerThumbOptions options = 0);

    // ---- To another frame or page, without a name of the file loaded last. Its index; -1 after a failure.
    int Seek(TIEIOSeekDestination destination, const QString& fileName = {});
    int Seek(TIEIOSeekDestination destination, QIODevice& stream, int fileType = ioUnknown);

    // ---- Videos that stay open. Opening answers the count of frames, 0 after a failure.
    int OpenAVIFile(const QString& fileName);
    bool LoadFromAVI(int frameIndex);
    bool IsOpenAVI() const { return fAVI != nullptr; }
    int OpenMediaFile(const QString& fileName);
    bool LoadFromMediaFile(int frameIndex);
    bool IsOpenMediaFile() const { return fMediaFile != nullptr; }
    void CloseMediaFile();
    // In the size of Params(), with frames a second and a codec's four characters; without, IEChooseAVICodec is asked.
    TIECreateAVIFileResult CreateAVIFile(
        const QString& fileName, double rate = 15, const QByteArray& codec = {}, const QString& wavFilename = {});
    bool SaveToAVI(); // appends the bitmap
    void CloseAVIFile(); // of either direction. Raises EIEException when the file can't be finished

    // ---- As text. Only Base64 can be read again; the other forms raise EIEException.
    [[nodiscard]] virtual bool SaveToText(const QString& fileName, int fileType, TIETextFormat textFormat = ietfBase64);
    [[nodiscard]] virtual bool SaveToText(QIODevice& stream, int fileType, TIETextFormat textFormat = ietfBase64);
    bool LoadFromText(const QString& fileName, TIETextFormat textFormat = ietfBase64);
    bool LoadFromText(QIODevice& stream, TIETextFormat textFormat = ietfBase64);

    // ---- Workers. In AsyncMode, on a view or a bitmap that isn't the hub's own, loads and saves only start one and
    // answer true; a view's layers are still read and written at once. Streams, the record and an attached bitmap
    // belong to the workers until they have ended. A derived hub waits for them in its destructor.
    bool AsyncMode = false;
    int AsyncRunning() const;
    int ThreadsCount() const { return AsyncRunning(); }
    bool IsInsideAsyncThread() const;
    void WaitThreads(bool abortAll = false); // suspended ones go on
    void SuspendThreads(); // at their next step of progress
    void ResumeThreads();

    // ---- The layered file, with what only a view can do: adding its layers to the present ones, saving some.
    bool LoadFromFileIEN(const QString& fileName, bool append = false);
    bool LoadFromStreamIEN(QIODevice& stream, bool append = false);
    bool SaveToFileIEN(const QString& fileName, bool selectedOnly = false);
    bool SaveToStreamIEN(QIODevice& stream, bool selectedOnly = false);

    // ---- A document of many pages, each the image of that moment; a PDF page shows a view's layers. The file is there
    // once it is closed, which the hub's end does too. A page that fails leaves the document open.
    bool CreatePSFile(const QString& fileName) { return CreateDocument(fPS_handle, fileName, ioPS); }
    bool SaveToPS() { return AddToDocument(fPS_handle.get(), ioPS); }
    bool ClosePSFile() { return CloseDocument(std::move(fPS_handle)); }
    bool CreatePDFFile(const QString& fileName) { return CreateDocument(fPDF_handle, fileName, ioPDF); }
    bool SaveToPDF() { return AddToDocument(fPDF_handle.get(), ioPDF); }
    bool ClosePDFFile() { return CloseDocument(std::move(fPDF_handle)); }

    // ---- Printing; without a canvas on the program's printer. Places are in inches. Failures raise EIEException.
    void PrintImage(const TIEPrintCanvas* canvas, const TIEPageSettings& page = {}, const TIEImagePage& image = {},
        int pageNo = 0, int frameIndex = 0);
    void PrintImagePos(
        const TIEPrintCanvas* canvas, const QRectF& place, double gamma = 1, bool printAnnotations = false);
    void PrintImagePosEx(const TIEBitmap& bitmap, const TIEPrintCanvas& canvas, const QRectF& place, double gamma,
        bool maintainAR) const;
    const TIEBitmap& BitmapToPrint(TIEBitmap& copy, bool withLayers, bool withAnnotations) const; // `copy` if it must

    // ---- Params()' metadata into an existing file, whose image stays as it is byte for byte. What the record doesn't
    // have is taken out. After false the output file is as it was.
    [[nodiscard]] bool InjectJpegEXIF(const QString& fileName) { return InjectJpegEXIF(fileName, fileName); }
    [[nodiscard]] bool InjectJpegEXIF(const QString& inputFileName, const QString& outputFileName);
    [[nodiscard]] bool InjectJpegEXIF(QIODevice& input, QIODevice& output);
    [[nodiscard]] bool InjectJpegIPTC(const QString& fileName) { return InjectJpegIPTC(fileName, fileName); }
    [[nodiscard]] bool InjectJpegIPTC(const QString& inputFileName, const QString& outputFileName);
    [[nodiscard]] bool InjectJpegIPTC(QIODevice& input, QIODevice& output);
    // Only the EXIF group, into one page; what the record doesn't have stays there.
    [[nodiscard]] bool InjectTIFFEXIF(const QString& fileName, int pageIndex = 0)
    {
        return InjectTIFFEXIF(fileName, fileName, pageIndex);
    }
    [[nodiscard]] bool InjectTIFFEXIF(const QString& inputFileName, const QString& outputFileName, int pageIndex = 0);
    [[nodiscard]] bool InjectTIFFEXIF(QIODevice& input, QIODevice& output, int pageIndex = 0);
    // The tags that tell how to read the pixels stay the file's own, as all do when the record has none.
    [[nodiscard]] bool InjectDICOMTags(const QString& fileName) { return InjectDICOMTags(fileName, fileName); }
    [[nodiscard]] bool InjectDICOMTags(const QString& inputFileName, const QString& outputFileName);
    [[nodiscard]] bool InjectDICOMTags(QIODevice& input, QIODevice& output);

    // ---- The bitmap into an existing file, as frame or page Params().ImageIndex (in a GIF animation where GIF_XPos
    // and GIF_YPos say). The count of frames then; 0, and the file as it was, after a failure; -1 from a
    // worker.
    int InsertToFileGIF(const QString& fileName);
    int ReplaceFileGIF(const QString& fileName);
    int InsertToFileDCX(const QString& fileName);
    int InsertToFileTIFF(const QString& fileName);
    int ReplaceFileTIFF(const QString& fileName);
    int InsertToStreamTIFF(QIODevice& stream); // the whole stream is the file
    int ReplaceStreamTIFF(QIODevice& stream);

    // ---- One picture from a scanner or camera. After false the image and its record are as they were. In AsyncMode
    // a worker waits for the device and calls OnAcquireBitmap; an acquirer of the caller's runs on the caller's thread.
    bool Acquire(bool resetParams = true, const TIEAcquirer& acquirer = {});
    TIEAcquireParams AcquireParams;
    TIEAcquireBitmapEvent OnAcquireBitmap;

    // ---- State of the present or last operation
    bool Aborting() const { return fAborting; } // it failed or was stopped
    void Abort(); // stops it; from any thread
    TIETask ProgressTask() const { return fProgressTask; }
    QString Error() const { return fFailure.Reason; } // why it failed, for people; empty when it was stopped
    const TIEFailure& Failure() const { return fFailure; }
    TProgressRec Progress(); // for codecs that are called directly
    bool RunWork(TIEIOWorkType work, const std::function<void(TProgressRec&)>& codec); // the same, with all notices

    std::function<void(int percent)> OnProgress;
    std::function<void()> OnFinishWork;

    // ---- Options
    bool AutoAdjustDPI = false; // make pixels square after each load
    bool FilteredAdjustDPI = true;
    bool AutoConvertFormat = true; // save formats that the writer doesn't take as the nearest one
    TIEGIFFrameCaching GIFFrameCaching = iefcAuto;
    bool WicFastLoading = false; // what is called JPEG or PNG is loaded as what it holds
    bool StreamHeaders = false; // 12 bytes before JPEG, PCX and TIFF data in streams
    bool ChangeBackground = false; // a file's background colour goes to the attached view
    TIEDecodingBudget* SharedBudget = nullptr; // of a larger load that these are part of; not owned
    bool NativePixelFormat() const { return Params().NativePixelFormat; }
    void SetNativePixelFormat(bool native) { Params().NativePixelFormat = native; }
    TColor Background() const;
    void SetBackground(TColor color);
    TIEDitherMethod DefaultDitherMethod() const { return fDefaultDitherMethod; }
    void SetDefaultDitherMethod(TIEDitherMethod method);

    static QString ZidarUdVersion() { return QStringLiteral("15.0.0"); }
    void AssignParams(const TIOParams& source) { Params().Assign(source); }
    void AssignParams(const TZidarUdIO& source) { Params().Assign(source.Params()); }
    void AdjustDPI(); // makes the pixels square
    void Update(); // after the bitmap was changed

protected:
    virtual void DoStartWork(TIEIOWorkType work);
    virtual void DoFinishWork(TIEIOWorkType work);
    virtual void DoIntProgress(int percent);

private:
    friend class TIEIOOperation;
    friend class TIEIOWork;
    friend class TIEViewOfHub;

    bool WantsWorker(bool isFileLoad = false);
    // False: the work needs the view's layers, and is the caller's to do.
    bool StartWorker(const std::function<void()>& work, int fileType = ioUnknown, TIEIOWorkType kind = ieftBeforeLoad);
    void Tell(const std::function<void()>& notice);
    int CountAfter(bool isLoaded) const;

    // All that frames a load. With ioUnknown, `read` sets the record's type.
    bool LoadPicture(const QString& fileName, int fileType, qint64 fileSize,
        const std::function<void(TIEBitmap&, TProgressRec&)>& read, bool isMerged = true);
    bool Import(const TIEMetafile& meta, const QString& fileName, TIEMetafileImport import);
    bool LoadFrame(TIEContainerReader& source, QIODevice& stream, const QString& fileName, int fileType);
    bool LoadEntry(
        TIEArchiveSource& archive, QIODevice& stream, const QString& fileName, const QString& entry, int fileIndex);
    bool Extract(const std::function<void(TProgressRec&)>& extract);
    template <typename Finder> bool LoadResource(const QString& modulePath, int fileType, const Finder& find);
    int OpenVideo(std::unique_ptr<TIEOpenVideo>& video, const QString& fileName);
    bool LoadFromVideo(TIEOpenVideo* video, int frameIndex);
    int SeekIndex(TIEIOSeekDestination destination, const QString& fileName);

    bool Open(QFile& file); // to read it; false: refused
    bool Refuse(const QString& error = {}, TIEFailureKind kind = iefkOther); // ends work that hasn't begun
    void TellIfUnread(const QIODevice& stream); // where the codec failed since its drive did
    bool Commit(TSafeFile& file, bool isWritten);
    const TIEFileFormatInfo* FormatToRead(int fileType); // nullptr: refused
    void SetProgressTask(TIETask task);
    bool Load(QIODevice& stream, const QString& fileName, int fileType);
    void ReadImage(const TIEFileFormatInfo& format, QIODevice& stream, const QString& fileName, TIEBitmap& bitmap,
        TProgressRec& progress);
    void FinishImage(int fileType);
    bool ReadParams(QIODevice& stream, const QString& fileName, int fileType);
    bool Save(QIODevice& stream, int fileType, bool withHeader);
    bool RunCodec(const std::function<void(TProgressRec&)>& codec);
    using TInjector = std::function<bool(QIODevice& input, QIODevice& output, TProgressRec& progress)>;
    bool Inject(const QString& inputFileName, const QString& outputFileName, const TInjector& injector);
    bool Inject(QIODevice& input, QIODevice& output, const TInjector& injector);
    TIELayerLoading LayerLoading(int fileType) const;
    void ReadLayers(int fileType, QIODevice& stream, bool replace, TProgressRec& progress);
    bool IsViewsOwnFormat(int fileType) const;
    bool LoadViewsLayers(QIODevice& stream, const QString& fileName);
    bool SaveViewsLayers(QIODevice& stream);
    bool CreateDocument(std::shared_ptr<TIEOpenDocument>& document, const QString& fileName, int fileType);
    bool AddToDocument(TIEOpenDocument* document, int fileType);
    bool CloseDocument(std::shared_ptr<TIEOpenDocument> document);
    void Print(const TIEPrintCanvas* canvas, const std::function<void(const TIEPrintCanvas&)>& print);
    const TIELayerList* LayersToSave(int fileType) const; // nullptr: the bitmap alone
    std::shared_ptr<TIEFileNotes> NotesOfFile();
    void ReadCachedFrame(QIODevice& stream, const QString& fileName, TIEBitmap& bitmap, TProgressRec& progress);
    template <typename Target> int PutFrame(Target& target, int fileType, bool replace);
    void ResetModified(bool allLayers);

    const std::unique_ptr<TIOParams> fParams;
    std::unique_ptr<TIEBitmap> fOwnBitmap;
    std::unique_ptr<TIEFrameCache> fFrameCache; // of the animation that was loaded last
    std::shared_ptr<TIEFileNotes> fNotes; // of the file of which a further frame was loaded last
    TFileStamp fNotesStamp;
    std::shared_ptr<TIEOpenDocument> fPS_handle, fPDF_handle;
    TIEBitmap* fIEBitmap = nullptr;
    TIEViewOfHub fView;
    std::unique_ptr<TIEFrameCache> fArchiveCache; // with the entry that was loaded last
    std::unique_ptr<TIEOpenVideo> fAVI, fMediaFile;
    std::unique_ptr<TIEAVIWriter> fAVIWriter;
    std::unique_ptr<TIEIOThreads> fThreads; // from the first worker on
    std::atomic<std::thread::id> fBusyThread; // of the present operation
    bool fHasStartedWorker = false; // by the caller's last call
    bool fSeeking = false;
    QImage* fImage = nullptr;
    mutable qint64 fImageKey = 0; // of the content that the bitmap has too
    TColor fBackground = clBlack;
    TIEDitherMethod fDefaultDitherMethod = ieThreshold;
    TIETask fProgressTask = ietUnknown;
    const TIEImportSize* fImportSize = nullptr; // during an import
    TIEFailure fFailure;
    std::atomic<bool> fAborting = false;
    std::atomic<bool> fStopped = false; // by Abort(): no second attempt either
    bool fAppendLayers = false, fSelectedLayersOnly = false; // for the present operation
    int fOperations = 0; // how deep the public methods are in each other
};
