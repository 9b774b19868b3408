// A record that fills itself from a file.
#include "imaging/io/hub/IO.h"
#include "platform/Streams.h"

namespace {

template <typename Source, typename Choice> bool ReadThroughHub(TIOParams& params, Source& source, Choice type)
{
    TZidarUdIO hub;
    hub.AssignParams(params);
    bool done;
    if constexpr (std::is_same_v<Source, QIODevice>)
        done = hub.ParamsFromStream(source, type);
    else
        done = hub.ParamsFromFile(source, type);
    params.Assign(hub.Params());
    return done;
}

} // namespace

TIOParams::TIOParams(const QString& fileName)
    : TIOParams()
{
    Read(fileName);
}

bool TIOParams::Read(const QString& fileName, bool useExtension)
{
    return ReadThroughHub(*this, fileName, useExtension);
}

bool TIOParams::Read(const QString& fileName, int fileType)
{
    return ReadThroughHub(*this, fileName, fileType);
}

bool TIOParams::Read(QIODevice& stream, int fileType)
{
    return ReadThroughHub(*this, stream, fileType);
}

bool TIOParams::Read(QByteArrayView buffer, int fileType)
{
    TIEBlockStream stream(buffer);
    return Read(stream, fileType);
}
