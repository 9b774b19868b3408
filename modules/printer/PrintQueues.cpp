#include "imaging/io/printing/Printer.h"
#include "platform/Module.h"

#include <QFile>
#include <QLocale>
#include <QObject>
#include <QSizeF>

#include <algorithm>
#include <cups/cups.h>
#include <span>

namespace {

// A queue, and what it can do.
class TQueue
{
public:
    explicit TQueue(const QString& name)
        : fDest(cupsGetNamedDest(CUPS_HTTP_DEFAULT, name.section('/', 0, 0).toUtf8(),
            name.contains('/') ? name.section('/', 1).toUtf8().constData() : nullptr))
        , fInfo(fDest ? cupsCopyDestInfo(CUPS_HTTP_DEFAULT, fDest) : nullptr)
    { }
    ~TQueue()
    {
        cupsFreeDestInfo(fInfo);
        cupsFreeDests(fDest ? 1 : 0, fDest);
    }
    TQueue(const TQueue&) = delete;
    TQueue& operator=(const TQueue&) = delete;

    explicit operator bool() const { return fInfo != nullptr; }

    // With the queue between the connection and the further arguments, as most functions of the library want it
    template <typename TFunction, typename... TArguments> auto Ask(TFunction function, TArguments... arguments) const
    {
        return function(CUPS_HTTP_DEFAULT, fDest, fInfo, arguments...);
    }

    // What this person or the system has set for all jobs
    const char* Preset(const char* name) const { return cupsGetOption(name, fDest->num_options, fDest->options); }
    cups_dest_t* Dest() const { return fDest; }

private:
    cups_dest_t* const fDest;
    cups_dinfo_t* const fInfo;
};

// ---- Paper

QSizeF MillimetresOf(const cups_size_t& size)
{
    return QSizeF(size.width, size.length) / 100;
}

// The usual name, or its size. Photo paper that is cut by inches is called after whole centimetres where those are
// used.
QString NameOf(const cups_size_t& size, const QPageSize& page)
{
    constexpr int LeastPhoto = 8000; // labels are smaller
    const auto product = [](QSizeF sides, const char* unit) {
        return QStringLiteral("%1 × %2 %3").arg(sides.width()).arg(sides.height()).arg(unit);
    };
    const QSizeF millimetres = MillimetresOf(size);
    if (page.id() != QPageSize::Custom)
        return page.name();
    if (!QByteArrayView(size.media).contains("in"))
        return product(millimetres, "mm");
    const bool isMetric = QLocale().measurementSystem() == QLocale::MetricSystem;
    return isMetric && std::min(size.width, size.length) >= LeastPhoto ? product((millimetres / 10).toSize(), "cm")
                                                                       : product(millimetres / 25.4, "in");
}

// As the printer is told of it. It knows a borderless one by its margins.
QString MediaOf(const cups_size_t& size)
{
    return QString::asprintf("media-size={x-dimension=%d y-dimension=%d} media-left-margin=%d media-right-margin=%d "
                             "media-top-margin=%d media-bottom-margin=%d",
        size.width, size.length, size.left, size.right, size.top, size.bottom);
}

int Number(ipp_t* collection, const char* name)
{
    return ippGetInteger(ippFindAttribute(collection, name, IPP_TAG_ZERO), 0);
}

cups_size_t UsualPaper(const TQueue& queue)
{
    cups_size_t size = {};
    for (const char* const option : { "media", "PageSize" }) {
        const char* const preset = queue.Preset(option);
        const pwg_media_t* const old = preset ? pwgMediaForPPD(preset) : nullptr; // "A4"
        const char* const name = old ? old->pwg : preset;
        if (name && queue.Ask(cupsGetDestMediaByName, name, unsigned(CUPS_MEDIA_FLAGS_DEFAULT), &size))
            return size;
    }
    ipp_t* const usual = ippGetCollection(queue.Ask(cupsFindDestDefault, "media-col"), 0);
    ipp_t* const sides = ippGetCollection(ippFindAttribute(usual, "media-size", IPP_TAG_BEGIN_COLLECTION), 0);
    size.width = Number(sides, "x-dimension");
    size.length = Number(sides, "y-dimension");
    size.left = Number(usual, "media-left-margin");
    size.right = Number(usual, "media-right-margin");
    size.top = Number(usual, "media-top-margin");
    size.bottom = Number(usual, "media-bottom-margin");
    return size;
}

std::vector<TIEPaper> PapersOf(const TQueue& queue)
{
    const int count = queue.Ask(cupsGetDestMediaCount, unsigned(CUPS_MEDIA_FLAGS_DEFAULT));
    const bool canBeBorderless = queue.Ask(cupsGetDestMediaCount, unsigned(CUPS_MEDIA_FLAGS_BORDERLESS)) < count;
    std::vector<TIEPaper> papers;
    for (int i = 0; i < count; ++i) {
        cups_size_t size;
        if (!queue.Ask(cupsGetDestMediaByIndex, i, unsigned(CUPS_MEDIA_FLAGS_DEFAULT), &size))
            continue;
        const QPageSize page(MillimetresOf(size), QPageSize::Millimeter, {}, QPageSize::FuzzyMatch);
        const QMarginsF margins = QMarginsF(size.left, size.top, size.right, size.bottom) / 100;
        const QString name = margins.isNull() && canBeBorderless ? QObject::tr("%1, borderless") : "%1";
        papers.push_back({ name.arg(NameOf(size, page)),
            { page, QPageLayout::Portrait, margins, QPageLayout::Millimeter, margins }, MediaOf(size) });
    }
    if (const auto usual = std::ranges::find(papers, MediaOf(UsualPaper(queue)), &TIEPaper::Media);
        usual != papers.end())
        std::rotate(papers.begin(), usual, usual + 1);
    return papers;
}

// ---- Further settings

struct TSetting
{
    const char* Name;
    const char* DriverName; // under which it may be preset, too, and which the system obeys first
    const char* Text;
    std::vector<std::pair<const char*, const char*>> Values; // others are called as the queue calls them
};

const std::vector<TSetting>& Settings()
{
    static const std::vector<TSetting> settings = {
        { "print-color-mode", "ColorModel", QT_TR_NOOP("Ink:"), { { "monochrome", QT_TR_NOOP("Gray") } } },
        { "print-quality", "cupsPrintQuality", QT_TR_NOOP("Quality:"),
            { { "3", QT_TR_NOOP("Draft") }, { "4", QT_TR_NOOP("Normal") }, { "5", QT_TR_NOOP("High") } } },
        { "media-type", "MediaType", QT_TR_NOOP("Paper type:"), { { "stationery", QT_TR_NOOP("Plain paper") } } },
        { "media-source", "InputSlot", QT_TR_NOOP("Tray:"), { { "auto", QT_TR_NOOP("Automatic") } } },
        { "sides", "Duplex", QT_TR_NOOP("Sides:"),
            { { "one-sided", QT_TR_NOOP("One") }, { "two-sided-long-edge", QT_TR_NOOP("Both, as in a book") },
                { "two-sided-short-edge", QT_TR_NOOP("Both, as in a calendar") } } },
    };
    return settings;
}

QStringList ValuesOf(ipp_attribute_t* attribute)
{
    QStringList values;
    for (int i = 0; i < ippGetCount(attribute); ++i)
        values += ippGetValueTag(attribute) == IPP_TAG_ENUM ? QString::number(ippGetInteger(attribute, i))
                                                            : QString::fromUtf8(ippGetString(attribute, i, nullptr));
    return values;
}

// "photographic-glossy" without another name is "Photographic glossy".
QString TextOf(const TQueue& queue, const TSetting& setting, const QByteArray& value)
{
    for (const auto& [known, text] : setting.Values)
        if (value == known)
            return QObject::tr(text);
    const char* const own = queue.Ask(cupsLocalizeDestValue, setting.Name, value.constData());
    if (own && value != own)
        return QString::fromUtf8(own);
    QString text = QString::fromUtf8(value).replace('-', ' ');
    return text.replace(0, 1, text.left(1).toUpper());
}

// Empty where it is preset under the driver's name.
QString DefaultOf(const TQueue& queue, const char* name, const char* driverName)
{
    const char* const preset = queue.Preset(name);
    return queue.Preset(driverName) ? QString()
        : preset                    ? QString(preset)
                                    : ValuesOf(queue.Ask(cupsFindDestDefault, name)).value(0);
}

TIEPrinterSetting SettingOf(const TQueue& queue, const TSetting& setting)
{
    TIEPrinterSetting result = { setting.Name, QObject::tr(setting.Text),
        ValuesOf(queue.Ask(cupsFindDestSupported, setting.Name)), {},
        DefaultOf(queue, setting.Name, setting.DriverName) };
    for (const QString& value : result.Values)
        result.Texts += TextOf(queue, setting, value.toUtf8());
    return result;
}

// ---- Jobs

// What was chosen goes before what is preset.
struct TOptions
{
    TOptions(const TIEPrinter& printer, const TQueue& queue)
    {
        QMap<QString, QString> values;
        for (const cups_option_t& preset : std::span(queue.Dest()->options, size_t(queue.Dest()->num_options)))
            values[preset.name] = preset.value;
        values.insert(printer.Settings);
        for (const TSetting& setting : Settings())
            if (!printer.Settings.value(setting.Name).isEmpty())
                values.remove(setting.DriverName);
        QString media = printer.Paper.Media;
        for (const char* const part : { "media-source", "media-type" })
            if (const QString value = values.take(part); !value.isEmpty())
                media += QStringLiteral(" %1=%2").arg(part, value);
        if (!media.isEmpty()) {
            values["media-col"] = '{' + media + '}';
            values.remove("media");
            values.remove("PageSize");
        }
        // A landscape page that is to be turned over as in a book is bound at the paper's short edge, also where the
        // printer does that with all that it gets.
        constexpr const char *LongEdge = "two-sided-long-edge", *ShortEdge = "two-sided-short-edge";
        if (const QString sides = values.value("sides", DefaultOf(queue, "sides", "Duplex"));
            printer.Layout.orientation() == QPageLayout::Landscape && sides.startsWith("two-sided"))
            values["sides"] = sides == LongEdge ? ShortEdge : LongEdge;
        values["copies"] = QString::number(printer.Copies);
        // The page has the paper's size, but for a hair, which would stay white at an edge.
        values["print-scaling"] = printer.Layout.minimumMargins().isNull() ? "fill" : "none";
        for (const auto& [name, value] : values.asKeyValueRange())
            if (!value.isEmpty())
                Count = cupsAddOption(name.toUtf8(), value.toUtf8(), Count, &All);
    }
    ~TOptions() { cupsFreeOptions(Count, All); }
    TOptions(const TOptions&) = delete;
    TOptions& operator=(const TOptions&) = delete;

    int Count = 0;
    cups_option_t* All = nullptr;
};

// False when the connection fails.
bool Upload(
    const TQueue& queue, int job, const QByteArray& title, QFile& document, const std::function<bool()>& isStopped)
{
    constexpr int Part = 1 << 16;
    bool isTaken = queue.Ask(cupsStartDestDocument, job, title.constData(), CUPS_FORMAT_PDF, 0, nullptr, 1)
        == HTTP_STATUS_CONTINUE;
    while (isTaken && !document.atEnd() && !isStopped()) {
        const QByteArray part = document.read(Part);
        isTaken = !part.isEmpty()
            && cupsWriteRequestData(CUPS_HTTP_DEFAULT, part, size_t(part.size())) == HTTP_STATUS_CONTINUE;
    }
    return queue.Ask(cupsFinishDestDocument) < IPP_STATUS_REDIRECTION_OTHER_SITE && isTaken;
}

class TPrintQueues : public TIEPrintQueues
{
public:
    QStringList Names() override
    {
        QStringList names;
        cups_dest_t* all = nullptr;
        const int count = cupsGetDests2(CUPS_HTTP_DEFAULT, &all);
        for (const cups_dest_t& dest : std::span(all, size_t(count))) {
            const QString name = dest.instance ? QStringLiteral("%1/%2").arg(dest.name, dest.instance) : dest.name;
            names.insert(dest.is_default ? 0 : names.size(), name);
        }
        cupsFreeDests(count, all);
        return names;
    }

    TIEPrinterAbilities AbilitiesOf(const QString& name) override
    {
        const TQueue queue(name);
        if (!queue)
            return {};
        TIEPrinterAbilities abilities = { PapersOf(queue) };
        for (const TSetting& setting : Settings())
            if (const TIEPrinterSetting found = SettingOf(queue, setting); found.Values.size() > 1)
                abilities.Settings.push_back(found);
        return abilities;
    }

    bool Print(const TIEPrinter& printer, const QString& path, const std::function<bool()>& isStopped,
        QString& problem) override
    {
        // Nobody can type a password while a document is on its way.
        cupsSetPasswordCB2([](auto...) -> const char* { return nullptr; }, nullptr);
        const TQueue queue(printer.Queue);
        QFile document(path);
        const QByteArray title = printer.Title.toUtf8();
        int job = 0;
        const auto create = [&] {
            const TOptions options(printer, queue);
            return queue.Ask(cupsCreateDestJob, &job, title.constData(), options.Count, options.All)
                < IPP_STATUS_REDIRECTION_OTHER_SITE;
        };
        const bool isTaken = queue && !isStopped() && document.open(QFile::ReadOnly) && create()
            && Upload(queue, job, title, document, isStopped);
        const bool hasStopped = isStopped();
        if (!isTaken && !hasStopped)
            problem = QObject::tr("%1 doesn't take the document. %2").arg(printer.Queue, cupsLastErrorString());
        if (job && (!isTaken || hasStopped))
            cupsCancelDestJob(CUPS_HTTP_DEFAULT, queue.Dest(), job);
        return isTaken && !hasStopped;
    }
};

} // namespace

SUITE_MODULE(TIEPrintQueues, TPrintQueues)
