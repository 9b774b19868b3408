// What a user can choose when an image is saved in a format: one row for each option of the record.
#pragma once

#include <QList>
#include <QString>

#include <functional>

class TIEBitmap;
class TIOParams;
class TZidarUdMIO;
struct TSaveSample;

struct TFormatOption
{
    enum TKind : uint8_t { Switch, Number, Choice };
    struct TValue
    {
        std::function<int(TIOParams&)> Get;
        std::function<void(TIOParams&, int)> Set;
    };

    QString Name;
    QString Label;
    TKind Kind;
    TValue Value;
    int Least = 0, Most = 0;
    QList<std::pair<int, QString>> Choices = {};
    std::function<bool(TIOParams&)> Applies = {}; // none: always
    bool IsAdvanced = false;
};

// With the picture that is to be saved, they also tell what becomes of it where nobody has chosen.
std::vector<TFormatOption> FormatOptionsOf(int fileType, const TIEBitmap* picture = nullptr);
std::vector<int> FormatOptionValues(int fileType, TIOParams& params); // of those that apply, else 0
// What applies to the chosen picture.
void CopyFormatOptions(int fileType, const TSaveSample& chosen, TIOParams& destination);
// Pages may differ on purpose: only what was chosen otherwise than the first frame has it goes to all.
void CopyFormatOptions(int fileType, const TSaveSample& chosen, TZidarUdMIO& allFrames);
