#include "imaging/codecs/heif/HeifFile.h"

#include "imaging/codecs/heif/HeifParts.h"

#include <algorithm>

void THeifFile::Open(QIODevice& device)
{
    static const heif_reader reader = [] {
        heif_reader calls = {}; // newer versions of the library have more, and don't need them
        calls.reader_api_version = 1;
        calls.get_position = Position;
        calls.read = Read;
        calls.seek = Seek;
        calls.wait_for_file_size = WaitForSize;
        return calls;
    }();
    fDevice = &device;
    fStart = device.pos();
    if (fContext)
        return;
    fContext.reset(heif_context_alloc());
    if (!IEHasFewHeifParts(device)
        || heif_context_read_from_reader(fContext.get(), &reader, this, nullptr).code != heif_error_Ok)
        return;
    const int count = heif_context_get_number_of_top_level_images(fContext.get());
    std::vector<heif_item_id> pictures(size_t(std::max(count, 0)));
    heif_context_get_list_of_top_level_image_IDs(fContext.get(), pictures.data(), count);
    heif_item_id main = 0;
    if (heif_context_get_primary_image_ID(fContext.get(), &main).code == heif_error_Ok)
        std::stable_partition(pictures.begin(), pictures.end(), [main](heif_item_id id) { return id == main; });
    fPictures = std::move(pictures);
}

THeifPicture THeifFile::Picture(int index) const
{
    heif_image_handle* handle = nullptr;
    heif_context_get_image_handle(fContext.get(), fPictures[size_t(index)], &handle);
    return THeifPicture(handle);
}

int64_t THeifFile::Position(void* self)
{
    const THeifFile& file = *static_cast<THeifFile*>(self);
    return file.fDevice->pos() - file.fStart;
}

int THeifFile::Read(void* data, size_t size, void* self)
{
    const bool complete =
        static_cast<THeifFile*>(self)->fDevice->read(static_cast<char*>(data), qint64(size)) == qint64(size);
    return complete ? 0 : -1;
}

int THeifFile::Seek(int64_t position, void* self)
{
    const THeifFile& file = *static_cast<THeifFile*>(self);
    return file.fDevice->seek(file.fStart + position) ? 0 : -1;
}

heif_reader_grow_status THeifFile::WaitForSize(int64_t size, void* self)
{
    const THeifFile& file = *static_cast<THeifFile*>(self);
    return size <= file.fDevice->size() - file.fStart ? heif_reader_grow_status_size_reached
                                                      : heif_reader_grow_status_size_beyond_eof;
}
