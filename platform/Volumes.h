// The mounted volumes that people keep files on. One may not answer, so nothing here waits long for them.
#pragma once

#include <QFile>
#include <QObject>
#include <QStringList>

struct TVolume
{
    QString Path;
    QString Name;
    QString IconName;
    bool IsRemovable = false;
    bool IsNetwork = false;
    bool IsOfDesktop = false; // a network place that the desktop has connected, and the system doesn't know

    bool operator==(const TVolume&) const = default;
};

// As the system lists them. The mount of the desktop's network places stands for all of these.
std::vector<TVolume> ParseMounts(const QByteArray& mountinfo, bool alsoOfSystem = false);
std::vector<TVolume> ListedVolumes();
TVolume VolumeOf(const std::vector<TVolume>& volumes, const QString& path); // the innermost that holds it
TVolume VolumeOf(const QString& path); // also through links
// Where the innermost mount of any kind is that holds it, also through links. When a drive has gone, its empty folder
// may be left, and belongs to another one.
QString MountPointOf(const QString& path);
QString FollowLinks(const std::vector<TVolume>& volumes, QString path); // as far as no network volume must be asked

std::vector<TVolume> MountedVolumes(); // on the window thread
// Before the window thread touches a path there; others may wait, and always hear yes. A network volume gets two
// seconds to answer; while that question is still open, further ones are answered with false at once.
bool VolumeAnswers(const QString& path);
QStringList ReachablePaths(QStringList paths); // without those on a volume that doesn't answer
QString NoAnswerText(const QString& path);
void RequireVolume(const QString& path); // ends a command with that text
bool IsFolderThere(const QString& path); // false also where its volume doesn't answer
// For a file dialog, which hangs where it begins on a volume that doesn't answer: else the folder of pictures, or home.
QString FolderToBegin(const QString& wanted);

class TVolumeWatch : public QObject
{
    Q_OBJECT
public:
    explicit TVolumeWatch(QObject* parent = nullptr);

Q_SIGNALS:
    void Changed();

private:
    QFile fMounts;
};
