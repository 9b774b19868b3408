#include "suite/finder/CaseTables.h"

#include "platform/TextFile.h"

#include <memory>

namespace {

char16_t UnitOf(int byte)
{
    return IEDecode8Bit(QByteArray(1, char(byte))).front().unicode();
}

std::unique_ptr<TCaseTables> BuildCaseTables()
{
    auto tables = std::make_unique<TCaseTables>();
    for (char32_t unit = 0; unit < tables->WideLower.size(); unit++) {
        tables->WideLower[unit] = char16_t(QChar::toLower(unit));
        tables->WideDelimiter[unit] = !QChar::isLetterOrNumber(unit);
    }
    for (const char16_t turkish : { u'İ', u'ı' }) // whose other case depends on the language
        tables->WideLower[turkish] = u'i';
    for (int byte = 0; byte < 256; byte++) {
        int lower = AnsiByteOf(tables->WideLower[UnitOf(byte)]);
        tables->ByteLower[size_t(byte)] = char(lower < 0 ? byte : lower);
        tables->ByteDelimiter[size_t(byte)] = tables->WideDelimiter[UnitOf(byte)];
    }
    return tables;
}

} // namespace

const TCaseTables& FileContentsCaseTables()
{
    static const std::unique_ptr<TCaseTables> tables = BuildCaseTables();
    return *tables;
}

int AnsiByteOf(char16_t unit)
{
    if (unit < 0x80 || (unit >= 0xA0 && unit <= 0xFF))
        return unit;
    for (int byte = 0x80; byte < 0xA0; byte++)
        if (UnitOf(byte) == unit)
            return byte;
    return -1;
}
