#include "imaging/documents/svg/SvgPathData.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/documents/svg/SvgParams.h"
#include "imaging/documents/svg/SvgValues.h"

namespace {

class TPathReader
{
public:
    explicit TPathReader(QStringView data)
        : fScanner(data)
    { }

    TIEDPointsList Read()
    {
        QChar letter = u'M';
        for (QChar next; !(next = fScanner.Next()).isNull();) {
            if (next.isLetter()) {
                letter = next;
                fScanner.Skip();
                if (fScanner.Next().isNull()
                    && letter.toUpper() != u'Z') // a last letter without numbers spoils nothing
                    break;
            } else if (fPrevious == u'M') {
                letter = letter.isLower() ? u'l' : u'L';
            } else if (fPrevious == u'Z') {
                Fail("Invalid params for command");
            }
            fOrigin = letter.isLower() ? fCurrent : QPointF();
            fNumbersRead = 0;
            ReadSegment(letter.toUpper().unicode());
            fPrevious = letter.toUpper().unicode();
        }
        return std::move(fPath);
    }

private:
    [[noreturn]] void Fail(const std::string& what) const
    {
        throw EIEException(what + " (Index: " + std::to_string(fScanner.Position()) + ")");
    }

    double Required(std::optional<double> number)
    {
        if (!number)
            Fail(fNumbersRead == 0 ? "No parameters found for command" : "Invalid params for command");
        ++fNumbersRead;
        return *number;
    }
    double Number() { return Required(fScanner.Number()); }
    bool Flag() { return Required(fScanner.Flag()) != 0; }
    QPointF Point() { return fOrigin + QPointF { Number(), Number() }; }
    QPointF Reflected(char16_t one, char16_t other) const // the control point of such a curve before
    {
        return fPrevious == one || fPrevious == other ? 2 * fCurrent - fControl : fCurrent;
    }

    void ReadSegment(char16_t command)
    {
        switch (command) {
        case u'M':
            return Add(fSubpathStart = Point(), { iepaMoveTo });
        case u'L':
            return Add(Point());
        case u'H':
            return Add({ fOrigin.x() + Number(), fCurrent.y() });
        case u'V':
            return Add({ fCurrent.x(), fOrigin.y() + Number() });
        case u'C':
        case u'S': {
            const QPointF first = command == u'C' ? Point() : Reflected(u'C', u'S');
            fControl = Point();
            return Add(Point(), { iepaBezierCurveTo, false, first.x(), first.y(), fControl.x(), fControl.y() });
        }
        case u'Q':
        case u'T':
            fControl = command == u'Q' ? Point() : Reflected(u'Q', u'T');
            return Add(Point(), { iepaQuadraticCurveTo, false, fControl.x(), fControl.y() });
        case u'A': {
            const TIEPointFormat arc = { iepaArcTo, false, Number(), Number(), Number(), 0, Flag(), Flag() };
            return Add(Point(), arc);
        }
        case u'Z':
            if (fPath.Points.size() > 1)
                fPath.Formats.back().ClosePath = true;
            fCurrent = fSubpathStart;
            return;
        default:
            throw EIEException("Unsupported SVG command");
        }
    }

    void Add(QPointF point, const TIEPointFormat& format = {})
    {
        if (std::ssize(fPath.Points) >= 2 * int64_t(IESVGParams().MaxPointCount))
            throw EIEException("Maximum point count exceeded");
        fPath.Points.push_back(TDPoint::Of(fCurrent = point));
        fPath.Formats.push_back(format);
    }

    TIESVGScanner fScanner;
    TIEDPointsList fPath;
    QPointF fCurrent, fSubpathStart, fControl;
    QPointF fOrigin; // of this command's coordinates
    char16_t fPrevious = 0; // command, in upper case
    int fNumbersRead = 0;
};

} // namespace

TIEDPointsList IESVGReadPathData(QStringView data)
{
    return TPathReader(data).Read();
}
