#include "platform/TemporaryFolder.h"

#include <QDir>

#include <linux/magic.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace {

bool IsInMemory(const QString& folder)
{
    struct statfs system = {};
    return statfs(QFile::encodeName(folder).constData(), &system) == 0 && system.f_type == TMPFS_MAGIC;
}

} // namespace

const QString& TemporaryFolder()
{
    static const QString folder = [] {
        const QString usual = QDir::tempPath(), onDisk = QStringLiteral("/var/tmp");
        const bool isChosen = qEnvironmentVariableIsSet("TMPDIR");
        const bool serves = access("/var/tmp", W_OK) == 0 && !IsInMemory(onDisk);
        return !isChosen && IsInMemory(usual) && serves ? onDisk : usual;
    }();
    return folder;
}
