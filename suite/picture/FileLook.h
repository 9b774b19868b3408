#pragma once

#include <QByteArray>

// The image data of a file and how they lie, which writing other metadata leaves alone. A picture that was turned in a
// window isn't turned there any more once this has changed: somebody has turned it for good, say. Empty: nobody knows.
QByteArray LookOfFile(const QString& path);

inline bool IsOtherLook(const QByteArray& before, const QByteArray& now)
{
    return before != now && !before.isEmpty() && !now.isEmpty();
}
