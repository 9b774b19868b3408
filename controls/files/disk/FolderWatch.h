// Tells when anything in one folder changes: files that come, go, are renamed, or were written to.
#pragma once

#include <QByteArrayList>
#include <QObject>
#include <QSet>
#include <QTimer>

class QSocketNotifier;

class TFolderWatch : public QObject
{
    Q_OBJECT
public:
    explicit TFolderWatch(QObject* parent = nullptr);
    ~TFolderWatch() override;

    bool Watch(const QString& folder); // in place of the one before; empty: none
    void WatchAlso(const QString& folder); // for changes, until the next Watch
    void TellNow(); // of what has happened up to now

Q_SIGNALS:
    void Changed(const QByteArrayList& names); // once for a burst of changes; no names: anything may have changed
    void Gone(); // the folder itself was deleted, moved or unmounted

private:
    using TId = std::pair<quint64, quint64>; // volume and number
    static TId IdOf(const QByteArray& folder);
    void ReadEvents();
    void Tell();

    int fQueue = -1;
    int fWatched = -1;
    QByteArray fPath;
    TId fId;
    QSet<int> fAlso;
    QSet<QByteArray> fNames;
    bool fAnything = false;
    QSocketNotifier* fNotifier = nullptr;
    QTimer fBurst;
};
