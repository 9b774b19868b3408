#include "platform/IniStore.h"

#include "platform/ColorText.h"
#include "platform/SafeFile.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QScopedValueRollback>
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

// Two programs that change one settings file at the same time do it one after the other. But a window waits for no
// program that keeps the lock.
class TFolderLock
{
public:
    TFolderLock(const QString& path, bool waits)
        : fFolder(open(QFile::encodeName(QFileInfo(path).path()).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    {
        using TClock = std::chrono::steady_clock;
        constexpr std::chrono::milliseconds Patience(300), LookAgain(5);
        static bool inVain = false; // it isn't waited for anew for each file
        const TClock::time_point end = TClock::now() + (waits && !inVain ? Patience : Patience.zero());
        while (!(fIsFree = Lock()) && TClock::now() < end)
            std::this_thread::sleep_for(LookAgain);
        inVain = !fIsFree && (inVain || waits);
    }
    ~TFolderLock()
    {
        if (fFolder >= 0)
            close(fFolder);
    }
    bool IsFree() const { return fIsFree; } // of others; a folder that can't be locked counts as such

private:
    bool Lock() const { return fFolder < 0 || flock(fFolder, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }

    int fFolder;
    bool fIsFree = false;
};

bool IsEarly = false; // the present flush, which can also be later

void FlushLater(TIniStore& store, int milliseconds)
{
    QTimer::singleShot(milliseconds, QCoreApplication::instance(), [&store] {
        const QScopedValueRollback early(IsEarly, true);
        store.Flush();
    });
}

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
        if (!store->Flush()) {
            done = false;
            if (error)
                *error = store->Error();
        }
    return done;
}

TIniStore::TIniStore(const QString& path)
    : fPath(path)
{ }

TIniStore::~TIniStore()
{
    Flush();
}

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
    if (IEStampOfFile(fPath) != fVersion)
        Load();
    return fText;
}

void TIniStore::Change(TChange change)
{
    Current();
    change(fText);
    fChanges.push_back(std::move(change));
    if (fFlushPlanned || !QCoreApplication::instance())
        return;
    fFlushPlanned = true;
    FlushLater(*this, Moment);
}

bool TIniStore::Flush()
{
    fFlushPlanned = false;
    if (fChanges.empty())
        return true;
    QDir().mkpath(QFileInfo(fPath).path());
    const TFolderLock lock(fPath, !IsEarly);
    if (!lock.IsFree() && QCoreApplication::instance()) {
        fFlushPlanned = true;
        FlushLater(*this, LockedMoment);
        if (IsEarly)
            return true;
    }
    if (!fReadable)
        Load();
    const QStringList lines = Current().Lines();
    if (!fReadable) { // writing now would leave only the new values
        fError = QStringLiteral("Can't read %1").arg(fPath);
        return false;
    }
    if (!IEWriteTextFile(fPath, lines, fFixedEncoding.value_or(fEncoding), &fError))
        return false;
    fVersion = IEStampOfFile(fPath);
    if (lock.IsFree()) // else whoever has the lock may still write what it read before
        fChanges.clear();
    return true;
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
