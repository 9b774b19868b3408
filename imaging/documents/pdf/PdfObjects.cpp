#include "imaging/documents/pdf/PdfObjects.h"

#include "imaging/bitmap/Exception.h"

#include <QIODevice>

#include <cmath>

namespace {

[[noreturn]] void Fail(const char* what, const QIODevice& stream)
{
    throw EIEException(what + stream.errorString().toStdString());
}

QByteArray FormOf(const TIEPDFReference& reference)
{
    return QByteArray::number(reference.ObjectNumber) + ' ' + QByteArray::number(reference.GenerationNumber) + " R";
}

QByteArray FormOf(qint64 value)
{
    return QByteArray::number(value);
}

QByteArray FormOf(double value)
{
    return IEPDFNumber(value, value == std::trunc(value) ? 0 : 2);
}

QByteArray FormOf(bool value)
{
    return value ? "true" : "false";
}

QByteArray FormOf(const TIEPDFString& string)
{
    return '(' + IEPDFEscape(string.Text) + ')';
}

QByteArray FormOf(const TIEPDFName& name)
{
    QByteArray form = "/";
    for (const char c : name.Text)
        form += c >= '!' && c <= '~' ? QByteArray(1, c) : '#' + QByteArray(1, c).toHex().toUpper();
    return form;
}

} // namespace

void IEPDFWrite(QIODevice& stream, QByteArrayView bytes)
{
    if (!bytes.isEmpty() && stream.write(bytes.data(), bytes.size()) != bytes.size())
        Fail("The document can't be written: ", stream);
}

QByteArray IEPDFEscape(QByteArrayView text)
{
    constexpr std::string_view Special = "\b\t\n\f\r()\\", Letters = "btnfr()\\";
    QByteArray escaped;
    for (const char c : text) {
        const size_t at = Special.find(c);
        if (at == Special.npos)
            escaped += c;
        else
            escaped.append('\\').append(Letters[at]);
    }
    return escaped;
}

QByteArray IEPDFNumber(double value, int decimals)
{
    constexpr double Largest = 2147483647; // that readers take
    return QByteArray::number(std::isnan(value) ? 0 : std::clamp(value, -Largest, Largest), 'f', decimals);
}

void TIEPDFObject::Write(QIODevice& stream)
{
    Position = stream.pos();
    WriteForm(stream);
}

template <typename Type> void TIEPDFPlainObject<Type>::WriteForm(QIODevice& stream)
{
    IEPDFWrite(stream, FormOf(Value));
}

TIEPDFValue IEPDFRef(const TIEPDFObject& indirect)
{
    return std::make_unique<TIEPDFRefObject>(TIEPDFReference { indirect.Index });
}

TIEPDFValue IEPDFInteger(qint64 value)
{
    return std::make_unique<TIEPDFIntegerObject>(value);
}

TIEPDFValue IEPDFReal(double value)
{
    return std::make_unique<TIEPDFRealObject>(value);
}

TIEPDFValue IEPDFBoolean(bool value)
{
    return std::make_unique<TIEPDFBooleanObject>(value);
}

TIEPDFValue IEPDFString(QByteArray text)
{
    return std::make_unique<TIEPDFStringObject>(TIEPDFString { std::move(text) });
}

TIEPDFValue IEPDFName(QByteArray name)
{
    return std::make_unique<TIEPDFNameObject>(TIEPDFName { std::move(name) });
}

void TIEPDFArrayObject::WriteForm(QIODevice& stream)
{
    IEPDFWrite(stream, "[");
    for (const TIEPDFValue& item : Items) {
        item->Write(stream);
        IEPDFWrite(stream, " ");
    }
    IEPDFWrite(stream, "]");
}

void TIEPDFDictionaryObject::WriteForm(QIODevice& stream)
{
    IEPDFWrite(stream, "<< ");
    for (const auto& [key, value] : items) {
        IEPDFWrite(stream, QByteArray('/' + key + ' '));
        value->Write(stream);
        IEPDFWrite(stream, "\n");
    }
    IEPDFWrite(stream, ">>");
}

TIEPDFStreamObject::TIEPDFStreamObject()
{
    dict.Add("Length", IEPDFInteger(0));
}

std::unique_ptr<TIEPDFStreamObject> TIEPDFStreamObject::CreateCopy(QByteArrayView data)
{
    auto object = std::make_unique<TIEPDFStreamObject>();
    object->AddContent(data);
    return object;
}

void TIEPDFStreamObject::FlushToCache(std::shared_ptr<QIODevice> file, const std::function<void(QIODevice&)>& writeMore)
{
    cache = std::move(file);
    cacheStart = cache->size();
    if (!cache->isWritable() || !cache->seek(cacheStart))
        Fail("A temporary file can't be written: ", *cache);
    IEPDFWrite(*cache, std::exchange(databuf, {}));
    if (writeMore)
        writeMore(*cache);
    cacheLength = cache->pos() - cacheStart;
    if (!cache->seek(cacheStart)) // what waits in memory is written now
        Fail("A temporary file can't be written: ", *cache);
}

void TIEPDFStreamObject::WriteForm(QIODevice& stream)
{
    dict.items.front().second = IEPDFInteger(cache ? cacheLength : databuf.size());
    dict.Write(stream);
    IEPDFWrite(stream, "\nstream\n");
    if (cache)
        CopyCacheTo(stream);
    else
        IEPDFWrite(stream, databuf);
    IEPDFWrite(stream, "\nendstream");
}

void TIEPDFStreamObject::CopyCacheTo(QIODevice& stream) const
{
    constexpr qint64 PieceSize = 1 << 20;
    const bool isThere = cache->seek(cacheStart);
    for (qint64 left = cacheLength; left > 0;) {
        const QByteArray piece = cache->read(std::min(left, PieceSize));
        if (!isThere || piece.isEmpty())
            Fail("A temporary file can't be read: ", *cache);
        IEPDFWrite(stream, piece);
        left -= piece.size();
    }
}
