// The objects of libheif, owned.
#pragma once

#include <libheif/heif.h>

#include <QIODevice>

#include <memory>
#include <vector>

struct THeifDeleter
{
    void operator()(heif_context* context) const { heif_context_free(context); }
    void operator()(const heif_image_handle* handle) const { heif_image_handle_release(handle); }
    void operator()(const heif_image* image) const { heif_image_release(image); }
    void operator()(heif_encoder* encoder) const { heif_encoder_release(encoder); }
    void operator()(heif_decoding_options* options) const { heif_decoding_options_free(options); }
    void operator()(heif_encoding_options* options) const { heif_encoding_options_free(options); }
    void operator()(heif_color_profile_nclx* profile) const { heif_nclx_color_profile_free(profile); }
};
template <typename T> using THeif = std::unique_ptr<T, THeifDeleter>;
using THeifPicture = THeif<heif_image_handle>;

// A file that is read piece by piece as the library asks for it.
class THeifFile
{
public:
    THeifFile() = default;
    explicit THeifFile(QIODevice& device) { Open(device); }

    // From the device's position on. It must outlive what is asked below, until the next call: that may give the same
    // file as another device, and costs nothing then.
    void Open(QIODevice& device);
    bool IsOpen() const { return !fPictures.empty(); }
    int PictureCount() const { return int(fPictures.size()); }
    THeifPicture Picture(int index) const; // 0 is the main one

private:
    static int64_t Position(void* self);
    static int Read(void* data, size_t size, void* self);
    static int Seek(int64_t position, void* self);
    static heif_reader_grow_status WaitForSize(int64_t size, void* self);

    QIODevice* fDevice = nullptr;
    qint64 fStart = 0;
    THeif<heif_context> fContext;
    std::vector<heif_item_id> fPictures;
};
