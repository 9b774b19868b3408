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
std::vector<TVolume> ParseMounts(const QByteArray& mountinfo);
TVolume VolumeOf(const std::vector<TVolume>& volumes, const QString& path); // the innermost that holds it
TVolume VolumeOf(const QString& path);

// These are asked on the window thread.
std::vector<TVolume> MountedVolumes();
// Before touching a path there. A network volume gets two seconds to answer; while that question is still open, further
// ones are answered with false at once.
bool VolumeAnswers(const QString& path);
// Those that are gone, without what is on a volume that doesn't answer. Each volume is asked once, since that takes a
// moment.
QStringList MissingFiles(QStringList paths);
QString NoAnswerText(const QString& path);
// For a file dialog, which hangs where it begins on a volume that doesn't answer: else the folder of pictures.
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
