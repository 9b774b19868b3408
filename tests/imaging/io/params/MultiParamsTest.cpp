#include "imaging/io/params/MultiParams.h"

namespace {

// A list whose frames are told apart by their names.
std::unique_ptr<TIOMultiParams> ListOf(const QString& names)
{
    auto list = std::make_unique<TIOMultiParams>();
    list->Allocate(int(names.size()));
    for (int i = 0; i < names.size(); i++)
        list->Params(i)->Filename = names[i];
    return list;
}

QString NamesOf(TIOMultiParams& list)
{
    QString names;
    for (int i = 0; i < list.Count(); i++)
        names += list.Params(i)->Filename.isEmpty() ? QString("-") : list.Params(i)->Filename;
    return names;
}

} // namespace

TEST(MultiParams, FollowsTheListOfFrames)
{
    struct
    {
        TIEUpdateParamsOp Operation;
        int Idx, ParamEx;
        std::vector<int> Group;
        const char* Expected;
    } const cases[] = {
        { iepuInsert, 1, 0, {}, "A-BCD" },
        { iepuInsert, 9, 0, {}, "ABCD-" },
        { iepuDelete, 1, 0, {}, "ACD" },
        { iepuDelete, 4, 0, {}, "ABCD" },
        { iepuMove, 0, 10, {}, "BCDA" },
        { iepuMove, 0, 2, {}, "BCAD" },
        { iepuMove, 3, 1, {}, "ADBC" },
        { iepuMove, -1, 1, {}, "ABCD" },
        { iepuSwap, 0, 3, {}, "DBCA" },
        { iepuMoveGroup, 0, 1, { 3, 0 }, "DABC" },
        { iepuMoveGroup, 0, 4, { 0, 2 }, "BDAC" },
        { iepuMoveGroup, 0, 0, { 1, 3 }, "BDAC" },
        { iepuAllocate, 0, 6, {}, "ABCD--" },
        { iepuClear, 0, 0, {}, "" },
    };
    for (const auto& c : cases) {
        const auto list = ListOf("ABCD");
        list->UpdateEx(c.Operation, c.Idx, c.ParamEx, c.Group);
        EXPECT_EQ(NamesOf(*list), c.Expected) << int(c.Operation) << ' ' << c.Idx << ' ' << c.ParamEx;
        EXPECT_EQ(list->GetLastOperation(true).Operation, c.Operation);
        EXPECT_EQ(list->GetLastOperation(false).Operation, iepuNone);
    }
}

TEST(MultiParams, NewFramesKeepTheCompressionOfTheFrameBefore)
{
    TIOMultiParams list;
    list.Allocate(5);
    list.Params(0)->TIFF_Compression = ioTIFF_LZW;
    EXPECT_EQ(list.Params(1)->TIFF_Compression, ioTIFF_LZW);
    EXPECT_EQ(list.Params(3)->TIFF_Compression, ioTIFF_UNCOMPRESSED); // frame 2 has no record yet
    EXPECT_EQ(list.Params(5), nullptr);
    list.DuplicateCompressionInfo();
    EXPECT_EQ(list.Params(4)->TIFF_Compression, ioTIFF_LZW);
}

TEST(MultiParams, AssignKeepsWhatTheSourceLacks)
{
    const auto list = ListOf("ABCD");
    list->Assign(*ListOf("XY"));
    EXPECT_EQ(NamesOf(*list), "XYCD");
}
