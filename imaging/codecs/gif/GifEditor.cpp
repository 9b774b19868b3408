// Changes the frames of a file without decoding them.
#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/codecs/gif/GifImage.h"
#include "imaging/codecs/gif/GifStructure.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/Rewrite.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/SafeFile.h"

#include <QBuffer>
#include <QFile>

namespace {

class TEditor
{
public:
    // False: this is no GIF file, or a damaged one.
    bool Open(const QByteArray& content);
    bool Open(const QString& fileName);

    const TIEGIFStructure& File() const { return fFile; }
    int FrameCount() const { return int(fFile.Frames.size()); }

    void Enlarge(int width, int height);
    void SetLoopCount(int count);
    void Insert(int index, const QByteArray& frame);
    void Delete(int index);
    QByteArray Result();

private:
    struct TEdit
    {
        int64_t Begin, End; // these bytes
        QByteArray Replacement;
    };
    int64_t EndOfTable() const { return TIEGIFStructure::HeaderSize + fFile.Table.Size(); }

    QByteArray fContent;
    TIEGIFStructure fFile;
    std::vector<TEdit> fEdits;
};

bool TEditor::Open(const QByteArray& content)
{
    fContent = content;
    QBuffer buffer(&fContent);
    buffer.open(QIODevice::ReadOnly);
    TIEBufferedReadStream input(buffer);
    return fFile.Read(input) && fFile.Complete;
}

bool TEditor::Open(const QString& fileName)
{
    QFile file(fileName);
    return IEOpenForReading(file) && Open(file.readAll());
}

void TEditor::Enlarge(int width, int height)
{
    const auto side = [](int wanted, int present) { return uint16_t(std::clamp(wanted, present, 0xFFFF)); };
    IEStoreLE16(fContent.data() + 6, side(width, fFile.Width));
    IEStoreLE16(fContent.data() + 8, side(height, fFile.Height));
}

void TEditor::SetLoopCount(int count)
{
    for (const auto& [begin, end] : fFile.Loops)
        fEdits.push_back({ begin, end, {} });
    QByteArray loop = QByteArray("\x21\xFF\x0BNETSCAPE2.0\x03\x01").append(3, '\0');
    IEStoreLE16(loop.data() + 16, uint16_t(count));
    fEdits.push_back({ EndOfTable(), EndOfTable(), loop });
}

// The frame comes right after the one before it, or before everything that belongs to the first.
void TEditor::Insert(int index, const QByteArray& frame)
{
    int64_t position = fFile.End;
    if (index > 0 && FrameCount() > 0)
        position = fFile.Frames[size_t(std::min(index, FrameCount()) - 1)].End;
    else if (FrameCount() > 0)
        position = fFile.Frames[0].ControlEnd ? fFile.Frames[0].ControlBegin : fFile.Frames[0].Begin;
    fEdits.push_back({ position, position, frame });
}

void TEditor::Delete(int index)
{
    const TIEGIFFrame& frame = fFile.Frames[size_t(index)];
    fEdits.push_back({ frame.ControlBegin, frame.ControlEnd, {} });
    fEdits.push_back({ frame.Begin, frame.End, {} });
}

QByteArray TEditor::Result()
{
    constexpr char Trailer = 0x3B;
    fContent.replace(0, 6, "GIF89a");
    // What is put in somewhere comes before what is taken out from there on.
    std::ranges::stable_sort(fEdits, {}, [](const TEdit& edit) { return std::pair(edit.Begin, edit.End); });
    QByteArray result;
    int64_t position = 0;
    for (const TEdit& edit : fEdits) {
        result += QByteArrayView(fContent).sliced(position, edit.Begin - position);
        result += edit.Replacement;
        position = edit.End;
    }
    return result.append(QByteArrayView(fContent).sliced(position, fFile.End - position)).append(Trailer);
}

// Makes room for the frame on the screen. An image that becomes an animation runs for ever; an animation keeps its
// count of loops.
int InsertFrame(TEditor& editor, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool replace)
{
    params.GIF_WinWidth = std::max(params.GIF_WinWidth, bitmap.Width() + params.GIF_XPos);
    params.GIF_WinHeight = std::max(params.GIF_WinHeight, bitmap.Height() + params.GIF_YPos);
    if (params.GIF_WinWidth > 0xFFFF || params.GIF_WinHeight > 0xFFFF)
        return progress.AbortUnsupported("GIF of more than 65,535 pixels a side");
    QBuffer frame;
    frame.open(QIODevice::WriteOnly);
    TIEGIFImage(bitmap, params, false).PutFrame(frame, params, true, progress);
    if (progress.Aborted())
        return 0;
    replace = replace && params.ImageIndex < editor.FrameCount();
    if (replace)
        editor.Delete(std::max(params.ImageIndex, 0));
    if (editor.FrameCount() == 1 && editor.File().Loops.empty() && !replace)
        editor.SetLoopCount(0);
    editor.Insert(params.ImageIndex, frame.data());
    editor.Enlarge(params.GIF_WinWidth, params.GIF_WinHeight);
    return editor.FrameCount() + !replace;
}

TIERewriter Inserter(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, int& frames)
{
    return [&](QIODevice& input, QIODevice& output) {
        return (frames = IEPutGIFFrame(input, output, bitmap, params, progress, false)) > 0;
    };
}

// Leaves at least one frame.
TIERewriter Deleter(int index, int& framesLeft)
{
    return [index, &framesLeft](QIODevice& input, QIODevice& output) {
        TEditor editor;
        if (!editor.Open(input.readAll()) || index < 0 || index >= editor.FrameCount() || editor.FrameCount() == 1)
            return false;
        editor.Delete(index);
        framesLeft = editor.FrameCount() - 1;
        const QByteArray file = editor.Result();
        return output.write(file) == file.size();
    };
}

} // namespace

int IEPutGIFFrame(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool replace)
{
    TEditor editor;
    if (!editor.Open(input.readAll()))
        return progress.Abort(QStringLiteral("This is no GIF file, or a damaged one."), iefkDamaged);
    const int count = InsertFrame(editor, bitmap, params, progress, replace);
    const QByteArray file = count > 0 ? editor.Result() : QByteArray();
    return IECheckedWrite(output, file.constData(), file.size(), progress) ? count : 0;
}

int IEInsertToStreamGIF(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    int count = 0;
    return IERewriteStream(stream, progress, Inserter(bitmap, params, progress, count)) ? count : 0;
}

int IEInsertToFileGIF(const QString& fileName, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    int count = 0;
    return IERewriteFile(fileName, progress, Inserter(bitmap, params, progress, count)) ? count : 0;
}

int IEDeleteGIFFrameFile(const QString& fileName, int index)
{
    int left = 0;
    return IERewriteFile(fileName, {}, Deleter(index, left)) ? left : 0;
}

int IEDeleteGIFFrameStream(QIODevice& stream, int index)
{
    int left = 0;
    return IERewriteStream(stream, {}, Deleter(index, left)) ? left : 0;
}

bool IEUpdateGIFFileHeader(const QString& fileName, int loopCount, int width, int height)
{
    TEditor editor;
    if (!editor.Open(fileName))
        return false;
    editor.Enlarge(width, height);
    editor.SetLoopCount(loopCount);
    return IEReplaceFile(fileName, editor.Result());
}
