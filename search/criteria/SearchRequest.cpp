#include "search/criteria/SearchRequest.h"

#include "imaging/io/registry/FileFormats.h"
#include "search/options/Options.h"
#include "search/rules/TypedDate.h"
#include "suite/finder/Masks.h"
#include "suite/metadata/Fields.h"

namespace {

// What is no mask is a part of a name: "st. m" finds "St. Moritz 2.jpg".
QString MasksOf(const QString& typed)
{
    QStringList masks = SplitDelimitedList(typed, u';');
    for (QString& mask : masks)
        if (!mask.contains(u'*') && !mask.contains(u'?'))
            mask = u'*' + mask + u'*';
    return masks.join(u';');
}

TFileAttributeStatus CheckBoxToAttributeStatus(Qt::CheckState state)
{
    return state == Qt::PartiallyChecked ? fsIgnore : state == Qt::Checked ? fsSet : fsUnset;
}

TDateTime BoundOf(bool useDate, const QDateTime& date, bool useTime, const QDateTime& time)
{
    return EncodeDateTime(useDate ? date.date() : QDate(), useTime ? time.time() : QTime());
}

TDateTimeCriteria TimesOf(const TDateSizeOptions& page)
{
    const TDateTime before = BoundOf(page.UseToDate, page.ToDate, page.UseToTime, page.ToTime);
    const TDateTime after = BoundOf(page.UseFromDate, page.FromDate, page.UseFromTime, page.FromTime);
    if (page.DateSelection == TDateSizeOptions::Created)
        return { .CreatedBefore = before, .CreatedAfter = after };
    if (page.DateSelection == TDateSizeOptions::Modified)
        return { .ModifiedBefore = before, .ModifiedAfter = after };
    return {};
}

// Those that are complete.
TRules RulesOf(const TRuleOptions& page)
{
    TRules rules;
    for (size_t number = 0; number < size_t(page.PresentRows()); ++number) {
        const TRuleOptions::TRow& row = page.Rows[number];
        if (row.Field < 0 || row.Value.Value().isEmpty())
            continue;
        rules.Rows.push_back({ row.Field, TRuleOperator(row.Operator.Value()), RuleValueOf(row) });
    }
    if (rules.Rows.size() == 1 || page.Match == TRuleOptions::Any)
        rules.Needed = 1;
    else
        rules.Needed = page.Match == TRuleOptions::All ? rules.Rows.size() : SIZE_MAX;
    return rules;
}

} // namespace

QString RuleValueOf(const TRuleOptions::TRow& row)
{
    const int test = row.Operator;
    const bool anyPart = test == roContains || test == roNotContaining || test == roEndsWith;
    return RuleFields()[size_t(row.Field)]->IsDate ? TypedDateDigits(row.Value, anyPart) : row.Value.Value();
}

TSearchRequest SearchRequestOf(const TSearchOptions& options)
{
    TSearchRequest request { {}, options.Names.IncludeImagesOnly, RulesOf(options.Rules) };
    TSearchCriteria& criteria = request.Criteria;
    criteria.Files.FileName = MasksOf(options.Names.Filename);
    criteria.Files.Location = options.Names.Location;
    criteria.Files.Subfolders = options.Names.IncludeSubfolders;
    if (options.Names.EnableFilters)
        criteria.Files.Filters = options.Names.Filters;
    for (const TDateSizeOptions::TAttributeBox& box : options.DateSize.Attributes)
        criteria.Attributes.SetAttributeStatus(box.Attribute, CheckBoxToAttributeStatus(box.State));
    criteria.Size = { options.DateSize.SizeMin * 1024LL, options.DateSize.SizeMax * 1024LL };
    criteria.TimeStamp = TimesOf(options.DateSize);
    return request;
}

QList<int> TSearchRequest::RestrictingPages() const
{
    QList<int> pages;
    if (!Criteria.Files.FileName.isEmpty() || !Criteria.Files.Filters.join(QString()).isEmpty())
        pages += 0;
    if (Criteria.Attributes != TAttributesCriteria() || Criteria.Size != TSizeCriteria()
        || Criteria.TimeStamp != TDateTimeCriteria())
        pages += 1;
    if (!Rules.Rows.empty())
        pages += 2;
    return pages;
}

void TSearchRequest::ApplyTo(TFindFile& finder) const
{
    finder.Criteria = Criteria;
    finder.AcceptName = [imagesOnly = ImagesOnly](const QString& name) {
        return !imagesOnly || IsKnownImageFormat(name) || IEMayBeUnnamedDICOM(name);
    };
    finder.AcceptFile = nullptr;
    if (ImagesOnly || !Rules.Rows.empty())
        finder.AcceptFile = [imagesOnly = ImagesOnly, rules = Rules](const TFileDetails& file) {
            return IsKnownImageFormat(file.Location + file.Name) ? rules.Rows.empty() || rules.HoldFor(file.NativePath)
                                                                 : !imagesOnly;
        };
}
