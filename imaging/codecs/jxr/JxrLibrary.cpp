#include "imaging/codecs/jxr/JxrLibrary.h"

TJxrStream::TJxrStream(QIODevice& device)
    : WMPStream {}
    , fDevice(device)
    , fStart(device.pos())
{
    Close = [](WMPStream**) -> ERR { return WMP_errSuccess; };
    EOS = [](WMPStream* stream) -> Bool { return Self(stream).fDevice.atEnd(); };
    Read = [](WMPStream* stream, void* data, size_t size) -> ERR {
        const bool complete = Self(stream).fDevice.read(static_cast<char*>(data), qint64(size)) == qint64(size);
        return complete ? WMP_errSuccess : WMP_errFileIO;
    };
    Write = [](WMPStream* stream, const void* data, size_t size) -> ERR {
        const bool complete = Self(stream).fDevice.write(static_cast<const char*>(data), qint64(size)) == qint64(size);
        return complete ? WMP_errSuccess : WMP_errFileIO;
    };
    SetPos = [](WMPStream* stream, size_t position) -> ERR {
        const TJxrStream& self = Self(stream);
        const qint64 target = self.fStart + qint64(std::min<size_t>(position, INT32_MAX));
        return target <= self.fDevice.size() && self.fDevice.seek(target) ? WMP_errSuccess : WMP_errFileIO;
    };
    GetPos = [](WMPStream* stream, size_t* position) -> ERR {
        *position = size_t(Self(stream).fDevice.pos() - Self(stream).fStart);
        return WMP_errSuccess;
    };
}
