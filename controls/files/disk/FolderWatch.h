// Tells when anything in one folder changes: files that come, go, are renamed, or were written to.
#pragma once

#include "controls/files/disk/WatchedFolders.h"
#include "platform/FileId.h"

#include <QByteArrayList>
#include <QObject>
#include <QTimer>

class TFolderWatch : public QObject
{
    Q_OBJECT
public:
    explicit TFolderWatch(QObject* parent = nullptr);

    bool Watch(const QString& folder); // in place of the one before; empty: none
    bool Follow(const QString& path); // the same one, which has this name now
    bool IsThere() const; // false also when another one has its name now
    const TFileId& Id() const { return fId; } // none on a network, where it may change by itself
    // False on a network: of other computers nobody tells. Also where others use up all watches that the system allows.
    bool HearsOthers() const { return fHearsOthers; }
    void WatchAlso(const QString& folder); // for changes, until the next Watch
    void Hear(); // up to now, but of changes only Replaced and Gone are told at once
    void TellNow(); // all that has happened up to now
    const QSet<QByteArray>& Untold() const { return fNames; } // what Changed will tell

Q_SIGNALS:
    void Changed(const QByteArrayList& names); // once for a burst of changes; no names: anything may have changed
    void Replaced(const QStringList& paths); // something came from elsewhere to these paths
    void Gone(); // the folder itself was deleted, moved or unmounted

private:
    void Tell();

    TWatchedFolders fFolders;
    QString fPath;
    TFileId fId;
    bool fHearsOthers = true;
    QSet<QByteArray> fNames;
    QTimer fBurst;
};
