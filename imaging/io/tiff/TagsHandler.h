// The maker note of a photo: a maker's private tags, with its raw bytes.
#pragma once

#include <QByteArray>

class TIETagsHandler
{
public:
    void Clear();
    void Assign(const TIETagsHandler& source) { *this = source; }

    // The note as it stood in the file.
    const QByteArray& UnparsedData() const { return fUnparsedData; }
    void SetUnparsedData(const QByteArray& data) { fUnparsedData = data; }
    int UnparsedDataLength() const { return int(fUnparsedData.size()); }

private:
    QByteArray fUnparsedData;
};
