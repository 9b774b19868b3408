#include "imaging/io/params/MultiParams.h"

#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/FileNotes.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QFile>

namespace {

// All frames but the first come from one stream, whose readers know where they are.
class TFramesOfFile
{
public:
    TFramesOfFile(const QString& fileName, std::function<bool(TIOParams&)> read)
        : fFile(fileName)
        , fRead(std::move(read))
    { }

    bool operator()(TIOParams& frame)
    {
        if (frame.ImageIndex > 0 && fNotes) {
            const bool isRead = fFile.seek(0) && frame.Read(fFile, fType);
            frame.Filename = fFile.fileName();
            return isRead;
        }
        const bool isRead = fRead(frame);
        fType = frame.FileType;
        if (isRead && frame.ImageCount > 1 && IEFileFormatInfoOf(fType) && IEOpenForReading(fFile))
            fNotes.emplace(fFile);
        return isRead;
    }

private:
    QFile fFile;
    const std::function<bool(TIOParams&)> fRead;
    int fType = ioUnknown;
    std::optional<TIEFileNotesScope> fNotes;
};

} // namespace

std::shared_ptr<TIOParams> TIOMultiParams::SharedParams(int idx)
{
    if (idx < 0 || idx >= Count())
        return nullptr;
    std::shared_ptr<TIOParams>& params = fParams[size_t(idx)];
    if (!params) {
        params = std::make_shared<TIOParams>();
        if (idx > 0 && fParams[size_t(idx) - 1])
            params->AssignCompressionInfo(*fParams[size_t(idx) - 1]);
    }
    return params;
}

void TIOMultiParams::Allocate(int count)
{
    if (count > Count())
        fParams.resize(size_t(count));
}

void TIOMultiParams::Assign(TIOMultiParams& source)
{
    Allocate(source.Count());
    for (int i = 0; i < source.Count(); i++)
        Params(i)->Assign(*source.Params(i));
}

void TIOMultiParams::DuplicateCompressionInfo(bool includePDFInfo)
{
    for (int i = 1; i < Count(); i++)
        Params(i)->AssignCompressionInfo(*Params(0), includePDFInfo);
}

void TIOMultiParams::UpdateEx(TIEUpdateParamsOp operation, int idx, int paramEx, std::span<const int> indexGroup)
{
    const auto at = [this](int index) { return fParams.begin() + std::min(index, Count()); };
    switch (operation) {
    case iepuNone:
        break;
    case iepuInsert:
        fParams.insert(at(idx), nullptr);
        break;
    case iepuDelete:
        if (idx < Count())
            fParams.erase(at(idx));
        break;
    case iepuMove:
        if (idx >= 0 && idx < Count() && paramEx >= 0) {
            const int to = std::min(paramEx, Count() - 1);
            if (to > idx)
                std::rotate(at(idx), at(idx + 1), at(to + 1));
            else
                std::rotate(at(to), at(idx), at(idx + 1));
        }
        break;
    case iepuSwap:
        std::swap(fParams.at(size_t(idx)), fParams.at(size_t(paramEx)));
        break;
    case iepuMoveGroup:
        MoveGroup(paramEx, indexGroup);
        break;
    case iepuClear:
        Clear();
        break;
    case iepuAllocate:
        Allocate(paramEx);
        break;
    }
    fLast = { operation, idx, paramEx, { indexGroup.begin(), indexGroup.end() } };
}

// The places that the group leaves stay empty until all have moved, so that `to` counts in the old list.
void TIOMultiParams::MoveGroup(int to, std::span<const int> group)
{
    for (int i = 0; i < Count(); i++)
        Params(i);
    std::vector<TIOParams*> records;
    for (const int index : group)
        records.push_back(fParams.at(size_t(index)).get());
    for (TIOParams* record : records) {
        const auto place = std::ranges::find(fParams, record, &std::shared_ptr<TIOParams>::get);
        std::shared_ptr<TIOParams> taken = std::move(*place);
        fParams.insert(fParams.begin() + std::clamp(to++, 0, Count()), std::move(taken));
    }
    std::erase(fParams, nullptr);
}

TIOMultiParams::TOperation TIOMultiParams::GetLastOperation(bool reset)
{
    TOperation last = fLast;
    if (reset)
        fLast.Operation = iepuNone;
    return last;
}

bool TIOMultiParams::ReadFrames(const std::function<bool(TIOParams&)>& read)
{
    Clear();
    TIOParams frame;
    int count = 1;
    for (int i = 0; i < count; i++) {
        frame.SetDefaultParams();
        frame.ImageIndex = i;
        if (!read(frame))
            return false;
        if (i == 0)
            count = frame.ImageCount;
        fParams.push_back(std::make_shared<TIOParams>());
        fParams.back()->Assign(frame);
    }
    return true;
}

bool TIOMultiParams::Read(const QString& fileName, bool useExtension)
{
    TFramesOfFile frames(fileName, [&](TIOParams& frame) { return frame.Read(fileName, useExtension); });
    return ReadFrames(std::ref(frames));
}

bool TIOMultiParams::Read(const QString& fileName, int fileType)
{
    TFramesOfFile frames(fileName, [&](TIOParams& frame) { return frame.Read(fileName, fileType); });
    return ReadFrames(std::ref(frames));
}

bool TIOMultiParams::Read(QIODevice& stream, int fileType)
{
    const qint64 start = stream.pos();
    const TIEFileNotesScope notes(stream);
    return ReadFrames([&](TIOParams& frame) { return stream.seek(start) && frame.Read(stream, fileType); });
}

bool TIOMultiParams::Read(QByteArrayView buffer, int fileType)
{
    return ReadFrames([&](TIOParams& frame) { return frame.Read(buffer, fileType); });
}
