#include "suite/metadata/ImageRecord.h"

#include "imaging/io/hub/IO.h"
#include "platform/BackgroundWork.h"

#include <QObject>

TImageRecord::TImageRecord(const QString& path)
    : fPath(path)
{
    Read([&] { return fIO->ParamsFromFile(path); });
}

TImageRecord::TImageRecord(QIODevice& file)
{
    Read([&] { return fIO->ParamsFromStream(file); });
}

void TImageRecord::Read(const std::function<bool()>& read)
{
    fIO = std::make_unique<TZidarUdIO>();
    try {
        fIsRead = read();
        fError = fIO->Error();
    } catch (const std::exception&) {
        fError = ReasonOf(std::current_exception());
    }
    if (fIsRead)
        return;
    fIO = std::make_unique<TZidarUdIO>(); // a reader that gave up may have left half of its values
    if (fError.isEmpty())
        fError = QObject::tr("The file is damaged, or no image.");
}

TImageRecord::~TImageRecord() = default;

TIOParams& TImageRecord::Params() const
{
    return fIO->Params();
}
