// Masks: texts in which tags such as "<Make>" stand for the values of a file. All of it works on any thread.
//
//     ExpandTags("<File Name> - <Size>", OverlayTags(), { .Path = path, .Position = "3 / 12" });
#pragma once

#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class TImageRecord;
class TIOParams;

struct TTagSource
{
    QString Path;
    QString Position = {}; // for "<Position>"
    std::shared_ptr<const TImageRecord> Record = {}; // read when the first tag needs it

    const TIOParams& Params();
};

enum TTagGroup : uint8_t { tgFile, tgCurrentDate, tgImage, tgEXIF, tgIPTC };

struct TTag
{
    QString Tag; // "<Date & Time>"
    QString Caption; // for a menu, "&" not doubled
    TTagGroup Group;
    std::function<std::optional<QString>(TTagSource&)> Value; // nothing: the tag stays in the text
};
using TTags = std::vector<TTag>;

// In the order of their expansion, which is that of their menus.
const TTags& OverlayTags(); // for the line drawn on a picture
const TTags& RenameTags(); // for file names: metadata give "_" for what a name can't hold

QString ExpandTags(QString mask, const TTags& tags, TTagSource source);
QString ExpandRuleTag(QString text, const QString& tag, const QString& value); // the value isn't searched again

QString FileExtension(const QString& path); // with its dot
QString FileNameWithoutExt(const QString& path);
