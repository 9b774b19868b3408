#include "imaging/processing/filters/GraphFilter.h"

#include "platform/SafeFile.h"

#include <QFile>
#include <QtEndian>

namespace {

constexpr char Signature[] = "\1\3\3";
constexpr int SignatureSize = 3, Numbers = 10, FileSize = SignatureSize + sizeof(TGraphFilter);
static_assert(sizeof(TGraphFilter) == Numbers * sizeof(int32_t));

} // namespace

bool IELoadUserFilter(const QString& fileName, TGraphFilter& filter)
{
    QFile file(fileName);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.read(FileSize) : QByteArray();
    if (bytes.size() < FileSize || !bytes.startsWith(Signature))
        return false;
    qFromLittleEndian<int32_t>(bytes.data() + SignatureSize, Numbers, &filter);
    return true;
}

bool IESaveUserFilter(const QString& fileName, const TGraphFilter& filter, QString* error)
{
    QByteArray bytes = QByteArray(Signature).leftJustified(FileSize);
    qToLittleEndian<int32_t>(&filter, Numbers, bytes.data() + SignatureSize);
    return IEReplaceFile(fileName, bytes, error);
}
