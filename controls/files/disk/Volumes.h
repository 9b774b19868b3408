// The mounted volumes that people keep files on. Never asks the volumes themselves: one of them may not answer.
#pragma once

#include <QObject>
#include <QStringList>

struct TVolume
{
    QString Path;
    QString Name;
    QString IconName;
    bool IsRemovable = false;
    bool IsNetwork = false;

    bool operator==(const TVolume&) const = default;
};

std::vector<TVolume> MountedVolumes();
TVolume VolumeOf(const std::vector<TVolume>& volumes, const QString& path); // the innermost that holds it
std::vector<TVolume> ParseMounts(const QByteArray& mountinfo);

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
