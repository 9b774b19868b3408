// The IPTC data sets of an image, and their standard form in JPEG, TIFF and PSD files.
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <vector>

class QIODevice;

class TIEIPTCInfoList
{
public:
    int Count() const { return int(fItems.size()); }
    int RecordNumber(int idx) const { return fItems[size_t(idx)].RecordNumber; }
    int DataSet(int idx) const { return fItems[size_t(idx)].DataSet; }
    void SetRecordNumber(int idx, int recordNumber);
    void SetDataSet(int idx, int dataSet);
    int IndexOf(int recordNumber, int dataSet) const; // the first, or -1

    // An index out of range has no text and no data.
    QString StringItem(int idx) const;
    void SetStringItem(int idx, const QString& value);
    QByteArray GetItemData(int idx) const;
    int GetItemLength(int idx) const { return int(GetItemData(idx).size()); }

    int AddStringItem(int recordNumber, int dataSet, const QString& value);
    int AddBufferItem(int recordNumber, int dataSet, const QByteArray& value);
    void InsertStringItem(int idx, int recordNumber, int dataSet, const QString& value);
    void DeleteItem(int idx);
    void DeleteItems(const std::function<bool(int idx)>& isGone); // asked once about each, in their order
    void Clear();
    void Assign(const TIEIPTCInfoList& source);

    // The standard form, alone or as the image resource that JPEG and PSD files hold. Empty for an empty list.
    QByteArray SaveToStandardBuffer(bool writeHeader) const;
    QByteArray DataSets() const; // as they stand, with the record version and the empty ones that were read
    bool LoadFromStandardBuffer(QByteArrayView buffer); // true when there was at least one data set

    bool SaveToStream(QIODevice& stream) const;
    bool LoadFromStream(QIODevice& stream);

    // Changed since it was filled from a file: the file's block has to be rebuilt.
    bool UserChanged = false;

private:
    struct TItem
    {
        int RecordNumber;
        int DataSet;
        QByteArray Value;
        bool IsAsRead = false;
        bool IsText() const { return RecordNumber == 2 && DataSet > 0 && DataSet < 200 && DataSet != 125; }
    };
    // The version of record 2 comes behind the sets of record 1.
    QByteArray DataSets(bool asTheyStand, QByteArrayView version) const;

    std::vector<TItem> fItems;
};
