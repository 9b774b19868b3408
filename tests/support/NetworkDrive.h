#pragma once

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

// Where another computer works in `There`. Not mounted where the system allows none.
struct TNetworkDrive
{
    TNetworkDrive()
    {
        QFile server(Folder.filePath("serve"));
        (void)server.open(QIODevice::WriteOnly);
        server.write("#!/bin/sh\nexec /usr/lib/openssh/sftp-server\n");
        server.close();
        server.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        QDir(Folder.path()).mkdir("here");
        QDir(Folder.path()).mkdir("there");
        IsMounted = QProcess::execute("sshfs",
                        { "-o", "ssh_command=" + server.fileName(), "other:" + Folder.filePath("there"),
                            Folder.filePath("here") })
            == 0;
    }
    ~TNetworkDrive()
    {
        if (IsMounted)
            QProcess::execute("fusermount3", { "-uz", Folder.filePath("here") });
    }

    QString Here(const char* name) const { return Folder.filePath("here/") + name; }
    QByteArray There(const char* name) const { return QFile::encodeName(Folder.filePath("there/")) + name; }

    const QTemporaryDir Folder;
    bool IsMounted = false;
};
