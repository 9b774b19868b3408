// Photo managers name a person twice: beside a region of the picture and among the keywords. Whoever has no region left
// was cut away or made unrecognisable, and isn't named anywhere.
#pragma once

#include <QByteArray>
#include <QSet>
#include <QStringList>

#include <span>

class TIEIPTCInfoList;
class TIOParams;
struct TXmpName;
struct TXmpNode;

QString IELeafOf(const QString& keyword); // the last member of a tree: "People|Anna", "People/Anna"
QStringList IERepeatedKeywords(const QByteArray& packet); // all that stand in the lists that repeat the keywords

class TIEPeople
{
public:
    void Note(const QString& name, bool isThere); // once for each region
    void Forget(TIOParams& record) const; // those who are gone. Other keywords stay as they are

    // What only is no keyword any more goes from the lists that repeat the keywords, and stays a person.
    QByteArray WithoutAsKeywords(const QByteArray& packet) const;

private:
    bool IsGone(const QString& keyword) const; // also as a leaf
    bool NamesGone(const TXmpNode& node) const; // also deep within
    QString Without(const QString& keywords) const;
    QByteArray WithoutInLists(const QByteArray& packet, std::span<const TXmpName> lists) const;
    void ForgetIn(TIEIPTCInfoList& info) const;
    QByteArray WithoutInResources(const QByteArray& resources) const;

    QSet<QString> fGone, fStillThere;
};
