#include "imaging/io/libjpeg/JpegTransform.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"

#include <algorithm>
#include <jerror.h>
#include <utility>

namespace {

// Every transform is a mirroring of the source followed, for some, by exchanging rows and columns.
struct TMove
{
    bool MirrorX, MirrorY, Transpose;
};
constexpr TMove Moves[] = {
    { false, false, false }, // none
    { false, false, false }, // cut
    { true, false, false }, // horizontal flip
    { false, true, false }, // vertical flip
    { false, false, true }, // transpose
    { true, true, true }, // transverse
    { false, true, true }, // 90 degrees clockwise
    { true, true, false }, // 180 degrees
    { true, false, true }, // 270 degrees clockwise
};

// How a component's blocks cover the image: so many blocks for each unit of so many pixels. Units are what a scan can't
// split.
struct TGrid
{
    int UnitWidth, UnitHeight;
    int BlocksAcross, BlocksDown;

    int Columns(int pixels) const { return (pixels * BlocksAcross + UnitWidth - 1) / UnitWidth; }
    int Rows(int pixels) const { return (pixels * BlocksDown + UnitHeight - 1) / UnitHeight; }
};

TGrid GridOf(const jpeg_decompress_struct& source, const TJpegTransformOption& option, int component)
{
    if (option.Components == 1)
        return { DCTSIZE, DCTSIZE, 1, 1 };
    const jpeg_component_info& info = source.comp_info[component];
    return { source.max_h_samp_factor * DCTSIZE, source.max_v_samp_factor * DCTSIZE, info.h_samp_factor,
        info.v_samp_factor };
}

[[noreturn]] void Refuse(jpeg_decompress_struct& source, int code)
{
    source.err->msg_code = code;
    source.err->error_exit(reinterpret_cast<j_common_ptr>(&source));
    std::abort();
}

// The kept part of the source. A cut begins at the unit that holds its corner, so that nothing of the chosen part is
// lost.
TJpegRect KeptRegion(jpeg_decompress_struct& source, const TJpegTransformOption& option)
{
    const TGrid grid = GridOf(source, option, 0);
    TJpegRect region = { 0, 0, int(source.image_width), int(source.image_height) };
    if (option.Transform == iejtCut) {
        const TJpegRect& cut = option.Cut;
        if (cut.X < 0 || cut.Y < 0 || cut.X >= region.Width || cut.Y >= region.Height || cut.Width < 1
            || cut.Height < 1)
            Refuse(source, JERR_BAD_CROP_SPEC);
        region.X = cut.X / grid.UnitWidth * grid.UnitWidth;
        region.Y = cut.Y / grid.UnitHeight * grid.UnitHeight;
        region.Width = cut.X + std::min(cut.Width, region.Width - cut.X) - region.X;
        region.Height = cut.Y + std::min(cut.Height, region.Height - cut.Y) - region.Y;
    }
    if (option.Trim && Moves[option.Transform].MirrorX)
        region.Width -= region.Width % grid.UnitWidth;
    if (option.Trim && Moves[option.Transform].MirrorY)
        region.Height -= region.Height % grid.UnitHeight;
    if (region.Width == 0 || region.Height == 0)
        Refuse(source, JERR_EMPTY_IMAGE);
    return region;
}

int RoundUp(int value, int step)
{
    return (value + step - 1) / step * step;
}

// Where each coefficient of a moved block comes from, and its new sign: mirroring negates the odd frequencies.
struct TBlockMove
{
    uint8_t From[DCTSIZE2];
    int8_t Sign[DCTSIZE2];

    explicit TBlockMove(const TMove& move)
    {
        for (int i = 0; i < DCTSIZE2; ++i) {
            const int row = move.Transpose ? i % DCTSIZE : i / DCTSIZE;
            const int column = move.Transpose ? i / DCTSIZE : i % DCTSIZE;
            const bool negative = (move.MirrorX && column % 2) != (move.MirrorY && row % 2);
            From[i] = uint8_t(row * DCTSIZE + column);
            Sign[i] = negative ? -1 : 1;
        }
    }
    void operator()(const JCOEF* from, JCOEF* to) const
    {
        for (int i = 0; i < DCTSIZE2; ++i)
            to[i] = JCOEF(from[From[i]] * Sign[i]);
    }
};

// The library keeps its arrays in memory, so their rows stay where they are.
JBLOCKARRAY RowsOf(j_common_ptr common, jvirt_barray_ptr array, int first, int count, boolean writable)
{
    const auto rows =
        static_cast<JBLOCKARRAY>(common->mem->alloc_small(common, JPOOL_IMAGE, sizeof(JBLOCKROW) * size_t(count)));
    for (int row = 0; row < count; ++row)
        rows[row] = common->mem->access_virt_barray(common, array, JDIMENSION(first + row), 1, writable)[0];
    return rows;
}

} // namespace

void IEJpegRequestWorkspace(jpeg_decompress_struct& source, TJpegTransformOption& option)
{
    option.Components = source.num_components;
    if (option.ForceGrayscale && source.num_components != 1) {
        const jpeg_component_info& gray = source.comp_info[0];
        if (source.jpeg_color_space != JCS_YCbCr || gray.h_samp_factor != source.max_h_samp_factor
            || gray.v_samp_factor != source.max_v_samp_factor)
            Refuse(source, JERR_CONVERSION_NOTIMPL);
        option.Components = 1;
    }
    option.Region = KeptRegion(source, option);

    const j_common_ptr common = reinterpret_cast<j_common_ptr>(&source);
    option.Workspace = static_cast<jvirt_barray_ptr*>(
        source.mem->alloc_small(common, JPOOL_IMAGE, sizeof(jvirt_barray_ptr) * size_t(option.Components)));
    for (int i = 0; i < option.Components; ++i) {
        const TGrid grid = GridOf(source, option, i);
        int columns = grid.Columns(option.Region.Width);
        int rows = grid.Rows(option.Region.Height);
        int across = source.comp_info[i].h_samp_factor;
        int down = source.comp_info[i].v_samp_factor;
        if (Moves[option.Transform].Transpose) {
            std::swap(columns, rows);
            std::swap(across, down);
        }
        option.Workspace[i] = source.mem->request_virt_barray(common, JPOOL_IMAGE, TRUE,
            JDIMENSION(RoundUp(columns, across)), JDIMENSION(RoundUp(rows, down)), JDIMENSION(down));
    }
}

void IEJpegAdjustParameters(
    jpeg_decompress_struct& source, jpeg_compress_struct& target, const TJpegTransformOption& option)
{
    target.image_width = JDIMENSION(option.Region.Width);
    target.image_height = JDIMENSION(option.Region.Height);
    if (option.Components < source.num_components) {
        const int table = target.comp_info[0].quant_tbl_no;
        jpeg_set_colorspace(&target, JCS_GRAYSCALE);
        target.comp_info[0].quant_tbl_no = table;
    }
    if (Moves[option.Transform].Transpose) {
        std::swap(target.image_width, target.image_height);
        for (int i = 0; i < target.num_components; ++i)
            std::swap(target.comp_info[i].h_samp_factor, target.comp_info[i].v_samp_factor);
        for (JQUANT_TBL* table : target.quant_tbl_ptrs)
            for (int row = 0; table && row < DCTSIZE; ++row)
                for (int column = 0; column < row; ++column)
                    std::swap(table->quantval[row * DCTSIZE + column], table->quantval[column * DCTSIZE + row]);
    }
    target.optimize_coding = source.progressive_mode || source.arith_code;
    if (source.progressive_mode)
        jpeg_simple_progression(&target);
}

void IEJpegExecuteTransform(
    jpeg_decompress_struct& source, jvirt_barray_ptr* coefficients, const TJpegTransformOption& option)
{
    const j_common_ptr common = reinterpret_cast<j_common_ptr>(&source);
    const TMove& move = Moves[option.Transform];
    const auto blockMove = [&](bool x, bool y) { return TBlockMove({ x, y, move.Transpose }); };
    const TBlockMove moves[2][2] = { { blockMove(false, false), blockMove(false, true) },
        { blockMove(true, false), blockMove(true, true) } };
    for (int i = 0; i < option.Components; ++i) {
        const TGrid grid = GridOf(source, option, i);
        const int left = grid.Columns(option.Region.X), top = grid.Rows(option.Region.Y);
        const int width = grid.Columns(option.Region.Width), height = grid.Rows(option.Region.Height);
        const int mirroredWidth = move.MirrorX ? option.Region.Width / grid.UnitWidth * grid.BlocksAcross : 0;
        const int mirroredHeight = move.MirrorY ? option.Region.Height / grid.UnitHeight * grid.BlocksDown : 0;
        const JBLOCKARRAY from = RowsOf(common, coefficients[i], top, height, FALSE);
        const JBLOCKARRAY to = RowsOf(common, option.Workspace[i], 0, move.Transpose ? width : height, TRUE);
        const int threads = IEGlobalSettings().ImageProcThreads(int64_t(width) * height * DCTSIZE2);
        TIEThreadPool::RunStripes(height, threads, [&](int first, int end, int) {
            for (int y = first; y < end; ++y)
                for (int x = 0; x < width; ++x) {
                    const bool mirrorsX = x < mirroredWidth, mirrorsY = y < mirroredHeight;
                    const int newX = mirrorsX ? mirroredWidth - 1 - x : x, newY = mirrorsY ? mirroredHeight - 1 - y : y;
                    moves[mirrorsX][mirrorsY](from[y][left + x], move.Transpose ? to[newX][newY] : to[newY][newX]);
                }
        });
    }
}
