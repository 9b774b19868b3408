// The values that a PDF file is made of, each able to write itself.
// Follows the PDF Reference, third edition (version 1.4), section 3.2.
#pragma once

#include <QByteArray>

#include <functional>
#include <memory>
#include <vector>

class QIODevice;

void IEPDFWrite(QIODevice& stream, QByteArrayView bytes); // raises EIEException, as every Write here does
QByteArray IEPDFEscape(QByteArrayView text); // for standing between parentheses
QByteArray IEPDFNumber(double value, int decimals = 2);

class TIEPDFObject
{
public:
    virtual ~TIEPDFObject() = default;
    void Write(QIODevice& stream);

    int Index = 0; // its number, once it is an indirect object
    qint64 Position = 0; // where it was last written

private:
    virtual void WriteForm(QIODevice& stream) = 0;
};

using TIEPDFValue = std::unique_ptr<TIEPDFObject>;

struct TIEPDFReference
{
    int ObjectNumber;
    int GenerationNumber = 0;
};
struct TIEPDFString
{
    QByteArray Text;
};
struct TIEPDFName
{
    QByteArray Text; // without the slash
};

// An object that holds no others.
template <typename Type> class TIEPDFPlainObject : public TIEPDFObject
{
public:
    explicit TIEPDFPlainObject(Type value)
        : Value(std::move(value))
    { }
    Type Value;

private:
    void WriteForm(QIODevice& stream) override;
};

using TIEPDFRefObject = TIEPDFPlainObject<TIEPDFReference>;
using TIEPDFIntegerObject = TIEPDFPlainObject<qint64>;
using TIEPDFRealObject = TIEPDFPlainObject<double>;
using TIEPDFBooleanObject = TIEPDFPlainObject<bool>;
using TIEPDFStringObject = TIEPDFPlainObject<TIEPDFString>;
using TIEPDFNameObject = TIEPDFPlainObject<TIEPDFName>;

TIEPDFValue IEPDFRef(const TIEPDFObject& indirect);
TIEPDFValue IEPDFInteger(qint64 value);
TIEPDFValue IEPDFReal(double value);
TIEPDFValue IEPDFBoolean(bool value);
TIEPDFValue IEPDFString(QByteArray text);
TIEPDFValue IEPDFName(QByteArray name);

class TIEPDFArrayObject : public TIEPDFObject
{
public:
    std::vector<TIEPDFValue> Items;

private:
    void WriteForm(QIODevice& stream) override;
};

class TIEPDFDictionaryObject : public TIEPDFObject
{
public:
    std::vector<std::pair<QByteArray, TIEPDFValue>> items; // written in this order

    void Add(QByteArray key, TIEPDFValue value) { items.emplace_back(std::move(key), std::move(value)); }
    template <typename Container> Container& AddNew(QByteArray key)
    {
        Add(std::move(key), std::make_unique<Container>());
        return static_cast<Container&>(*items.back().second);
    }

private:
    void WriteForm(QIODevice& stream) override;
};

class TIEPDFStreamObject : public TIEPDFObject
{
public:
    TIEPDFStreamObject();
    static std::unique_ptr<TIEPDFStreamObject> CreateCopy(QByteArrayView data);

    TIEPDFDictionaryObject dict; // begins with "Length", which follows the data
    void AddContent(QByteArrayView data) { databuf.append(data); }

    // Once: moves the data to the end of a temporary file, where `writeMore` may go on with them. The streams of a
    // document share that file, since a process can have only so many open.
    void FlushToCache(std::shared_ptr<QIODevice> file, const std::function<void(QIODevice&)>& writeMore = {});

private:
    void WriteForm(QIODevice& stream) override;
    void CopyCacheTo(QIODevice& stream) const;

    QByteArray databuf;
    std::shared_ptr<QIODevice> cache;
    qint64 cacheStart = 0;
    qint64 cacheLength = 0;
};
