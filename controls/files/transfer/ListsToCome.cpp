#include "controls/files/transfer/ListsToCome.h"

#include "platform/OpenFolder.h"
#include "platform/TemporaryFile.h"

#include <QStandardPaths>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <utility>
#include <vector>

#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

const TOpenFolder& Folder()
{
    static const auto* const folder = new TOpenFolder( // never deleted, since a worker may outlive the program's end
        QFile::encodeName(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation)));
    return *folder;
}

constexpr char Prefix[] = "files-to-come-";

QByteArray PrefixOfOwn()
{
    return Prefix + QByteArray::number(getpid()) + '-';
}

} // namespace

// ---- Its own

void TListToCome::Add(const QByteArray& path, TState state)
{
    if (state == ToCome || fFile >= 0)
        fAdded.append(state).append(path).append('\0');
}

void TListToCome::Write()
{
    if (fAdded.isEmpty())
        return;
    if (fFile < 0)
        fFile = Create();
    else if (!WriteAdded(fFile))
        Remove(); // others would read half a path
    fAdded.clear();
}

bool TListToCome::WriteAdded(int file)
{
    return write(file, fAdded.constData(), size_t(fAdded.size())) == fAdded.size();
}

int TListToCome::Create()
{
    static std::atomic<int> last = 0;
    fName = PrefixOfOwn() + QByteArray::number(++last);
    TTemporaryFile list;
    const int file = list.Create(Folder(), 0600);
    unlinkat(Folder().Handle(), fName.constData(), 0); // of a killed program that had this one's number
    if (file < 0 || (flock(file, LOCK_EX | LOCK_NB) == 0 && WriteAdded(file) && list.TakeName(file, fName) == 0))
        return file;
    close(file);
    return -1;
}

void TListToCome::Remove()
{
    if (fFile < 0)
        return;
    unlinkat(Folder().Handle(), fName.constData(), 0);
    flock(fFile, LOCK_UN); // a child of this program may have it open, too
    close(std::exchange(fFile, -1));
}

// ---- Those of others

TListsOfOthers::TList::TList(const QByteArray& name)
    : File(QFile::decodeName(PathOf(Folder().Handle()) + '/' + name))
{
    std::ignore = File.open(QIODevice::ReadOnly | QIODevice::Unbuffered);
}

void TListsOfOthers::TList::ReadOn()
{
    const QByteArray read = File.readAll();
    if (read.isEmpty())
        return;
    Rest += read;
    qsizetype start = 0;
    for (qsizetype end; (end = Rest.indexOf('\0', start)) >= 0; start = end + 1)
        Needed[Rest.sliced(start + 1, end - start - 1)] = Rest[start] == TListToCome::ToCome;
    Rest.remove(0, start);
}

bool TListsOfOthers::TList::Needs(const QByteArray& path) const
{
    for (QByteArray at = path; !at.isEmpty(); at.truncate(at.lastIndexOf('/')))
        if (const auto known = Needed.find(at); known != Needed.end())
            return known->second;
    const QByteArray inside = path + '/';
    for (auto at = Needed.lower_bound(inside); at != Needed.end() && at->first.startsWith(inside); ++at)
        if (at->second)
            return true;
    return false;
}

void TListsOfOthers::Find()
{
    std::vector<TOpenFolder::TItem> items;
    std::ignore = Folder().Read(items);
    for (const TOpenFolder::TItem& item : items)
        if (item.Name.startsWith(Prefix) && !item.Name.startsWith(PrefixOfOwn()))
            fLists.try_emplace(item.Name, item.Name);
    std::erase_if(fLists, [](const auto& list) {
        if (flock(list.second.File.handle(), LOCK_SH | LOCK_NB) != 0)
            return errno != EWOULDBLOCK; // it is gone
        unlinkat(Folder().Handle(), list.first.constData(), 0);
        return true;
    });
}

bool TListsOfOthers::Need(const QByteArray& path)
{
    struct stat folder;
    if (fstat(Folder().Handle(), &folder) != 0)
        return false;
    constexpr std::chrono::milliseconds Tick(10); // the system tells no finer when a folder has changed
    const auto change = std::chrono::seconds(folder.st_mtim.tv_sec) + std::chrono::nanoseconds(folder.st_mtim.tv_nsec);
    if (change + Tick > fLooked) {
        fLooked = std::chrono::system_clock::now().time_since_epoch();
        Find();
    }
    const auto needs = [&path](auto& list) {
        list.second.ReadOn();
        return list.second.Needs(path);
    };
    if (std::ranges::none_of(fLists, needs))
        return false;
    Find(); // a program that was killed needs nothing any more
    return std::ranges::any_of(fLists, needs);
}
