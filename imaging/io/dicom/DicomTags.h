// The data set of a DICOM image: its elements, with sequences as lists of their own. Copies share their memory until
// one is changed.
#pragma once

#include "imaging/io/dicom/DicomTypes.h"

#include <QByteArray>
#include <QList>
#include <QString>

#include <vector>

class QIODevice;
class TIEDicomTags;
class TIEFormReader;

using TIEDicomItems = std::vector<TIEDicomTags>;

constexpr int IEDicomMaxDepth = 64; // of sequences within sequences

struct TIEDicomTag
{
    uint16_t Group;
    uint16_t Element;
    TIEDicomTagType DataType;
    QByteArray Data;
    TIEDicomItems Children; // of a sequence: a list for each item
    bool BigEndian; // Data is as a big-endian file had it. Never so for integers

    uint32_t Key() const { return uint32_t(Group) << 16 | Element; }
    int DataLen() const { return int(Data.size()); }
    QByteArray DataIn(bool bigEndian) const;
};

class TIEDicomTags
{
public:
    bool Sorted = true; // new tags go to their place instead of the end

    int Count() const { return int(fTags.size()); }
    auto begin() const { return fTags.begin(); }
    auto end() const { return fTags.end(); }
    void Clear();
    void Assign(const TIEDicomTags& source) { *this = source; }
    void Sort(); // equal tags keep their order; also sets Sorted

    // ---- Finding. Pointers hold until the list changes.
    int IndexOf(uint16_t group, uint16_t element) const;
    const TIEDicomTag* GetTag(int index) const;
    const TIEDicomTag* GetTag(uint16_t group, uint16_t element) const { return GetTag(IndexOf(group, element)); }
    TIEDicomItems* GetTagChildren(int index);
    TIEDicomItems* GetTagChildren(uint16_t group, uint16_t element) { return GetTagChildren(IndexOf(group, element)); }
    // The list that holds the tag, at any depth.
    const TIEDicomTags* FindNestedTag(
        uint16_t group, uint16_t element, int& index, const TIEDicomTags* startFrom = nullptr) const;
    const TIEDicomTags* FindNestedTag(
        uint16_t group, uint16_t element, int& index, const TIEDicomItems& startFrom) const;

    // ---- Values: the first number, or the text with its padding
    QString GetTagString(int index) const;
    QString GetTagString(uint16_t group, uint16_t element) const { return GetTagString(IndexOf(group, element)); }
    double GetTagNumeric(int index, double absent) const;
    double GetTagNumeric(uint16_t group, uint16_t element, double absent) const;
    // The first number of a decimal or integer string, with "." or ",".
    double GetTagDecimal(int index, double absent) const;

    // ---- Changing. The setters raise EIEException when the tag can't hold such a value.
    int AddTag(uint16_t group, uint16_t element, TIEDicomTagType type, QByteArray data, TIEDicomItems children = {});
    int Insert(TIEDicomTag tag, bool replaceIfExist);
    void SetTagNumeric(uint16_t group, uint16_t element, double value, bool replaceIfExist = true);
    // In the list's character set; where that lacks a letter, the whole list goes over to UTF-8.
    void SetTagString(uint16_t group, uint16_t element, const QString& value, bool replaceIfExist = true);
    void SetTagByteBuffer(uint16_t group, uint16_t element, QByteArrayView buffer, bool replaceIfExist = true);
    void CopyTag(const TIEDicomTags& source, int index); // an empty one deletes its like here
    void CopyTag(const TIEDicomTags& source, uint16_t group, uint16_t element);
    void AnonymizeTag(uint16_t group, uint16_t element, const QString& anonymizeStr);
    void DeleteTag(int index);
    void DeleteTag(uint16_t group, uint16_t element, bool deleteAllInstances = false);
    void DeleteGroup(uint16_t group);

    QString CharacterSet() const; // (0008,0005); of an item without one, that of the list around it
    void SetCharacterSet(const QString& name); // declares it: the texts keep their bytes
    void RecodeToUTF8(); // the texts, and the declaration

    void SaveToStream(QIODevice& stream) const;
    void LoadFromStream(QIODevice& stream); // appends

private:
    void Load(TIEFormReader& form, int depth);
    void PassOnCharacterSet();
    void RecodeTexts();

    QList<TIEDicomTag> fTags;
    QString fOuterCharSet;
};
