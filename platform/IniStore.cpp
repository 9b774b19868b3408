#include "platform/IniStore.h"

#include "platform/ColorText.h"
#include "platform/Drives.h"
#include "platform/OpenFolder.h"
#include "platform/SafeFile.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTimer>

#include <chrono>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr int Moment = 50; // milliseconds in which writes are collected
constexpr int LockedMoment = 500; // until another try
constexpr std::chrono::milliseconds NoPatience(0), OfWindow(300), AtEnd(10'000); // with who has the lock

// The folder itself. Where other computers see no lock on it, they do on a file that is open to write.
int OpenToLock(const QByteArray& path)
{
    const int folder = open(path.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const int file = !DriveOf(folder).LocksFolders ? openat(folder, ".lock", O_RDWR | O_CREAT | O_CLOEXEC, 0600) : -1;
    if (file < 0)
        return folder;
    close(folder);
    return file;
}

// Two programs that change one settings file at the same time do it one after the other. But nobody waits for ever for
// a program that keeps the lock.
class TFolderLock
{
public:
    TFolderLock(const QString& path, std::chrono::milliseconds patience)
        : fLocked(OpenToLock(QFile::encodeName(QFileInfo(path).path())))
    {
        using TClock = std::chrono::steady_clock;
        constexpr std::chrono::milliseconds LookAgain(5);
        static std::chrono::milliseconds inVain(0); // it isn't waited for anew for each file
        const TClock::time_point end = TClock::now() + patience - inVain;
        while (!(fIsFree = Lock()) && TClock::now() < end)
            std::this_thread::sleep_for(LookAgain);
        inVain = fIsFree ? inVain.zero() : std::max(inVain, patience);
    }
    ~TFolderLock()
    {
        if (fLocked >= 0)
            close(fLocked);
    }
    bool IsFree() const { return fIsFree; } // of others; a folder that can't be locked counts as such

private:
    bool Lock() const { return fLocked < 0 || flock(fLocked, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }

    int fLocked;
    bool fIsFree = false;
};

QString ListSection(QStringView section, QStringView key)
{
    return section.toString() + u'\\' + key.toString();
}

// A list's items, as values of its own section.
QString ItemKey(int index)
{
    return QStringLiteral("Item%1").arg(index);
}

} // namespace

std::map<QString, std::unique_ptr<TIniStore>>& TIniStore::Stores()
{
    static std::map<QString, std::unique_ptr<TIniStore>> stores;
    return stores;
}

TIniStore& TIniStore::ForFile(const QString& path)
{
    const QString absolute = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    std::unique_ptr<TIniStore>& store = Stores()[absolute];
    if (!store)
        store.reset(new TIniStore(absolute));
    return *store;
}

bool TIniStore::FlushAll(QString* error)
{
    bool done = true;
    for (const auto& [path, store] : Stores())
        if (!store->Write(AtEnd)) {
            done = false;
            if (error)
                *error = store->Error();
        }
    return done;
}

TIniStore::TIniStore(const QString& path)
    : fPath(path)
{ }

void TIniStore::Load()
{
    fVersion = IEStampOfFile(fPath);
    QStringList lines;
    fReadable = IEReadTextFile(fPath, lines, &fEncoding) || fVersion == TFileStamp();
    fText = TIniText(lines);
    for (const TChange& change : fChanges)
        change(fText);
}

const TIniText& TIniStore::Current()
{
    if (fVersion == TFileStamp()) // network drives tell for long that there is none
        close(OpenToAsk(AT_FDCWD, QFile::encodeName(fPath)));
    if (IEStampOfFile(fPath) != fVersion)
        Load();
    return fText;
}

void TIniStore::Change(TChange change)
{
    Current();
    change(fText);
    fChanges.push_back(std::move(change));
    WriteLater(Moment);
}

void TIniStore::WriteLater(int milliseconds)
{
    if (QCoreApplication::instance() && !std::exchange(fIsWritePlanned, true))
        QTimer::singleShot(milliseconds, QCoreApplication::instance(), [this] {
            fIsWritePlanned = false;
            Write(NoPatience);
        });
}

bool TIniStore::Flush()
{
    return Write(OfWindow);
}

bool TIniStore::Write(std::chrono::milliseconds patience)
{
    if (fChanges.empty())
        return true;
    QDir().mkpath(QFileInfo(fPath).path());
    const TFolderLock lock(fPath, patience);
    if (!lock.IsFree() && patience == NoPatience) {
        WriteLater(LockedMoment);
        return true;
    }
    do {
        if (!fReadable)
            Load();
        const QStringList lines = Current().Lines();
        if (!fReadable) { // writing now would leave only the new values
            fError = QStringLiteral("Can't read %1").arg(fPath);
            return false;
        }
        if (Replace(IEEncodeText(IEJoinLines(lines), fFixedEncoding.value_or(fEncoding)))) {
            fChanges.clear();
            return true;
        }
    } while (IEStampOfFile(fPath) != fVersion); // by who has the lock, or doesn't heed it
    return false;
}

// Only the version that was read.
bool TIniStore::Replace(const QByteArray& content)
{
    TSafeFile file(fPath, fVersion, TSafeFile::NoPicture);
    const bool isDone = file.Open() && file.Device().write(content) == content.size() && file.Commit();
    fError = file.Error();
    if (isDone)
        fVersion = file.Written();
    return isDone;
}

QString TIniStore::ReadString(QStringView section, QStringView key, const QString& defaultValue)
{
    return Current().Value(section, key).value_or(defaultValue);
}

int TIniStore::ReadInteger(QStringView section, QStringView key, int defaultValue)
{
    bool valid = false;
    const int value = ReadString(section, key).trimmed().toInt(&valid);
    return valid ? value : defaultValue;
}

bool TIniStore::ReadBoolean(QStringView section, QStringView key, bool defaultValue)
{
    const QString text = ReadString(section, key).trimmed().toUpper();
    if (text == u"TRUE" || text == u"YES" || text == u"Y")
        return true;
    if (text == u"FALSE" || text == u"NO" || text == u"N")
        return false;
    return ReadInteger(section, key, defaultValue) != 0;
}

int32_t TIniStore::ReadColor(QStringView section, QStringView key, int32_t defaultValue)
{
    return IETextToColor(ReadString(section, key)).value_or(defaultValue);
}

QStringList TIniStore::ReadList(QStringView section, QStringView key)
{
    const QString own = ListSection(section, key);
    const int count = ReadInteger(own, u"Count", 0);
    QStringList items;
    for (int i = 0; i < count; ++i) {
        const std::optional<QString> item = fText.Value(own, ItemKey(i));
        if (!item)
            break;
        items += *item;
    }
    return items;
}

bool TIniStore::HasKey(QStringView section, QStringView key)
{
    return Current().Value(section, key).has_value();
}

bool TIniStore::HasSection(QStringView section)
{
    return Current().HasSection(section);
}

void TIniStore::WriteString(QStringView section, QStringView key, const QString& value)
{
    QString line = value;
    line.replace(QStringLiteral("\r\n"), QStringLiteral(" ")).replace(u'\n', u' ').replace(u'\r', u' ');
    if (Current().Value(section, key) == line)
        return;
    Change([section = section.toString(), key = key.toString(), line](
               TIniText& text) { text.SetValue(section, key, line); });
}

void TIniStore::WriteInteger(QStringView section, QStringView key, int value)
{
    WriteString(section, key, QString::number(value));
}

void TIniStore::WriteBoolean(QStringView section, QStringView key, bool value)
{
    WriteString(section, key, value ? QStringLiteral("TRUE") : QStringLiteral("FALSE"));
}

void TIniStore::WriteColor(QStringView section, QStringView key, int32_t value)
{
    WriteString(section, key, IEColorToText(value));
}

void TIniStore::WriteList(QStringView section, QStringView key, const QStringList& items)
{
    const QString own = ListSection(section, key);
    if (HasSection(own) && ReadList(section, key) == items)
        return;
    EraseSection(own);
    WriteInteger(own, u"Count", int(items.size()));
    for (int i = 0; i < items.size(); ++i)
        WriteString(own, ItemKey(i), items[i]);
}

void TIniStore::DeleteKey(QStringView section, QStringView key)
{
    if (HasKey(section, key))
        Change([section = section.toString(), key = key.toString()](TIniText& text) { text.DeleteKey(section, key); });
}

void TIniStore::EraseSection(QStringView section)
{
    if (HasSection(section))
        Change([section = section.toString()](TIniText& text) { text.EraseSection(section); });
}
