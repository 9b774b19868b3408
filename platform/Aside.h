// While a file is replaced on some network drives, it has another name for a moment, as "photo.jpg~" (MovingFiles.h).
// Where the drive goes away just then, the file comes back when the drive does, if this program still runs.
#pragma once

#include <QStringList>

#include <functional>
#include <memory>

// On a thread of its own, every few seconds, as long as the program runs.
void TryUntilDone(const std::function<bool()>& work);

enum class TWhoIsThere : uint8_t { Unknown, OldFile, NewFile };

// Known as aside as long as one of its copies exists.
class TFileAside
{
public:
    TFileAside(const QByteArray& path, const QByteArray& nameAside);

    // `look` puts the names in order and answers who has the path now; it is tried until it knows. A worker waits for
    // that some minutes, unless it is stopped; any other thread doesn't.
    [[nodiscard]] TWhoIsThere Await(const std::function<TWhoIsThere()>& look) const;

private:
    std::shared_ptr<struct TNoteOfAside> fNote;
};

// Whether this thread has seen that since it asked last, and the old file is back: what has failed may succeed now.
[[nodiscard]] bool IEDriveCameBack();

// For the user, where that lasts. Empty: it has its name.
[[nodiscard]] QString WhyAside(const QString& path);
[[nodiscard]] QStringList LeftAside(); // the paths of files that are so for more than a moment
