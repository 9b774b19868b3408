#include "imaging/io/params/Dictionary.h"

#include "platform/XmlTags.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QXmlStreamReader>

#include <map>

namespace {

QJsonValue Find(const QJsonObject& root, const QString& key)
{
    QJsonValue value = root;
    for (const QString& part : key.split('/'))
        value = value.toObject().value(part);
    return value;
}

void Put(QJsonObject& object, const QStringList& path, qsizetype level, const QJsonValue& value)
{
    if (level + 1 < path.size()) {
        QJsonObject inner = object.value(path[level]).toObject();
        Put(inner, path, level + 1, value);
        object.insert(path[level], inner);
    } else if (value.isUndefined()) {
        object.remove(path[level]);
    } else {
        object.insert(path[level], value);
    }
}

constexpr int MaxXmlDepth = 200;

using TContent = std::map<QString, QJsonArray>; // a name may stand there several times

QJsonObject ObjectOf(const TContent& content)
{
    QJsonObject object;
    for (const auto& [name, values] : content)
        object.insert(name, values.size() == 1 ? values.first() : QJsonValue(values));
    return object;
}

// From behind the start of an element to its end.
QJsonValue ReadElement(QXmlStreamReader& xml, int depth)
{
    TContent content;
    for (const QXmlStreamAttribute& attribute : xml.attributes())
        content[attribute.qualifiedName().toString()].append(attribute.value().toString());
    QString text;
    while (!xml.atEnd()) {
        switch (xml.readNext()) {
        case QXmlStreamReader::StartElement: {
            if (depth == MaxXmlDepth) {
                xml.raiseError("nested too deeply");
                return {};
            }
            const QString name = xml.qualifiedName().toString();
            content[name].append(ReadElement(xml, depth + 1));
            break;
        }
        case QXmlStreamReader::Characters:
            text += xml.text();
            break;
        case QXmlStreamReader::EndElement:
            if (content.empty())
                return text;
            if (!text.trimmed().isEmpty())
                content["#text"] = { text };
            return ObjectOf(content);
        default:
            break;
        }
    }
    return {};
}

} // namespace

bool TIEDictionary::HasKey(const QString& key) const
{
    return !Find(fRoot, key).isUndefined();
}

void TIEDictionary::Insert(const QString& key, const QString& text)
{
    Put(fRoot, key.split('/'), 0, text);
}

void TIEDictionary::Insert(const QString& key, const TIEDictionary& dictionary)
{
    Put(fRoot, key.split('/'), 0, dictionary.fRoot);
}

void TIEDictionary::Remove(const QString& key)
{
    if (HasKey(key))
        Put(fRoot, key.split('/'), 0, QJsonValue::Undefined);
}

QString TIEDictionary::GetString(const QString& key, const QString& absent) const
{
    const QStringList texts = GetStrings(key);
    return texts.isEmpty() ? absent : texts.first();
}

QStringList TIEDictionary::GetStrings(const QString& key) const
{
    const QJsonValue value = Find(fRoot, key);
    QStringList texts;
    for (const QJsonValue& item : value.isArray() ? value.toArray() : QJsonArray { value })
        if (const QJsonValue text = item.isObject() ? item.toObject().value("#text") : item;
            !text.isUndefined() && !text.isNull())
            texts += text.toVariant().toString();
    return texts;
}

TIEDictionary TIEDictionary::GetDictionary(const QString& key) const
{
    TIEDictionary dictionary;
    dictionary.fRoot = Find(fRoot, key).toObject();
    return dictionary;
}

bool TIEDictionary::ParseJson(const QString& text)
{
    const QJsonDocument document = QJsonDocument::fromJson(text.toUtf8());
    if (!document.isObject())
        return false;
    fRoot = document.object();
    return true;
}

bool TIEDictionary::ParseXml(const QString& text)
{
    QXmlStreamReader xml(text);
    xml.setNamespaceProcessing(false);
    if (HasEndlessTag(text) || !xml.readNextStartElement())
        return false;
    const QString name = xml.qualifiedName().toString();
    const QJsonValue content = ReadElement(xml, 0);
    while (!xml.atEnd())
        xml.readNext();
    if (xml.hasError())
        return false;
    fRoot = { { name, content } };
    return true;
}

QString TIEDictionary::ToJson() const
{
    return QString::fromUtf8(QJsonDocument(fRoot).toJson(QJsonDocument::Compact));
}
