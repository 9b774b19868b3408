// LibRaw's view of a device.
#pragma once

#include "imaging/io/streams/BufferedReadStream.h"

#include <libraw/libraw.h>

class TRawInput final : public LibRaw_abstract_datastream
{
public:
    explicit TRawInput(QIODevice& device)
        : fInput(device, BufferSize)
    {
        fInput.Seek(0);
    }

    int valid() override { return 1; }
    int read(void* to, size_t size, size_t count) override
    {
        return size ? int(size_t(fInput.Read(to, int64_t(size * count))) / size) : 0;
    }
    int seek(INT64 offset, int origin) override;
    INT64 tell() override { return fInput.Position(); }
    INT64 size() override { return fInput.Size(); }
    int get_char() override { return fInput.Byte(); }
    char* gets(char* text, int size) override;
    int scanf_one(const char* format, void* value) override;
    int eof() override { return fInput.Left() <= 0; }
#if LIBRAW_COMPILE_CHECK_VERSION(0, 20) // later versions don't ask
    void* make_jas_stream() override
    {
        return nullptr;
    }
#endif

private:
    static constexpr int BufferSize = 1 << 16;

    TIEBufferedReadStream fInput;
};
