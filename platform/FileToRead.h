// A photo of which all is needed, as by who writes a new one from it. After a read has failed, all others do so at
// once: on a card that dies slowly each takes seconds, and readers try one format after the other. What is only shown
// is read from a QFile, also behind a gap.
#pragma once

#include <QFile>

class TIEFileToRead : public QFile
{
public:
    using QFile::QFile;

    QString WhyUnread() const; // for the user; empty: no read has failed

protected:
    qint64 readData(char* data, qint64 size) override;

private:
    int fError = 0; // the system's
};
