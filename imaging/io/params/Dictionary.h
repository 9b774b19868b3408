// Keys and texts, nested like a document: general data that travels with an image.
#pragma once

#include <QJsonObject>
#include <QString>
#include <QStringList>

class TIEDictionary
{
public:
    bool IsEmpty() const { return fRoot.isEmpty(); }
    void Clear() { fRoot = {}; }
    QStringList Keys() const { return fRoot.keys(); }

    // "/" leads into a nested dictionary: "XMP/x:xmpmeta/rdf:RDF". Insert makes the dictionaries on the way.
    bool HasKey(const QString& key) const;
    void Insert(const QString& key, const QString& text);
    void Insert(const QString& key, const TIEDictionary& dictionary);
    void Remove(const QString& key);
    QString GetString(const QString& key, const QString& absent = {}) const;
    QStringList GetStrings(const QString& key) const; // every text of a key that stands there several times
    TIEDictionary GetDictionary(const QString& key) const; // a copy; empty when there is none

    // Takes the place of the content; damaged text gives false and leaves it alone.
    bool ParseJson(const QString& text);
    // Elements and attributes become keys under their names with prefix, the text of an element that has either of them
    // comes under "#text". Nothing outside the text is looked up.
    bool ParseXml(const QString& text);
    QString ToJson() const;

private:
    QJsonObject fRoot;
};
