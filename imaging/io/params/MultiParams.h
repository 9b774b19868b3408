// The parameter records of the frames of one file, kept in step with a list of frames by telling each change.
#pragma once

#include "imaging/io/params/IOParams.h"

#include <span>

enum TIEUpdateParamsOp : uint8_t {
    iepuNone,
    iepuInsert,
    iepuDelete,
    iepuMove,
    iepuSwap,
    iepuMoveGroup,
    iepuClear,
    iepuAllocate
};

class TIOMultiParams
{
public:
    int Count() const { return int(fParams.size()); }
    // Made when first asked for, with the compression of the frame before it, so that a file keeps one compression.
    // nullptr for an index outside the list.
    TIOParams* Params(int idx) { return SharedParams(idx).get(); }
    std::shared_ptr<TIOParams> SharedParams(int idx);
    void Share(std::vector<std::shared_ptr<TIOParams>> params) { fParams = std::move(params); }

    void Allocate(int count); // adds frames up to that count
    void Clear() { fParams.clear(); }
    void Assign(TIOMultiParams& source); // frames beyond the source's stay as they are
    void DuplicateCompressionInfo(bool includePDFInfo = true); // of the first frame to all others

    // What happened to the list of frames: at idx, and for iepuMove, iepuSwap and iepuMoveGroup the place paramEx, for
    // iepuAllocate the count. A group moves in its own order, and paramEx is where its first frame ends up.
    void UpdateEx(TIEUpdateParamsOp operation, int idx, int paramEx, std::span<const int> indexGroup = {});

    struct TOperation
    {
        TIEUpdateParamsOp Operation = iepuNone;
        int Idx = 0;
        int ParamEx = 0;
        std::vector<int> IndexGroup;
    };
    TOperation GetLastOperation(bool reset);

    // As TIOParams reads them, for every frame. A frame that can't be read ends the list there and gives false.
    bool Read(const QString& fileName, bool useExtension = false);
    bool Read(const QString& fileName, int fileType);
    bool Read(QIODevice& stream, int fileType = ioUnknown);
    bool Read(QByteArrayView buffer, int fileType = ioUnknown);

private:
    bool ReadFrames(const std::function<bool(TIOParams&)>& read);
    void MoveGroup(int to, std::span<const int> group);

    std::vector<std::shared_ptr<TIOParams>> fParams; // nullptr until asked for
    TOperation fLast;
};
