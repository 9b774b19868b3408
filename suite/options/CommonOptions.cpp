#include "suite/options/CommonOptions.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "suite/application/Styles.h"

TStyleOption::TStyleOption(TOptionGroup* group)
    : TListOption(group, "StyleComboBox", QObject::tr("Style"), 0, StyleNames())
{ }

TColorManagementOption::TColorManagementOption(TOptionGroup* group)
    : TCheckOption(group, "UseColorManagementSystem", QObject::tr("Use Color Management System (CMS)"), false)
{
    Watch(group, [this] { IEGlobalSettings().EnableCMS = Value(); });
}

TOpenWithOptions::TOpenWithOptions(TOptionGroup* parent)
    : TOptionGroup(parent)
{
    for (int number = 1; number <= Count; ++number) {
        const QString name = QStringLiteral("OpenWithProgram%1").arg(number);
        Captions.emplace_back(this, name, QString(), QStringLiteral("%1.").arg(number),
            TOptionExtras<QString> { .Kept = true }, "Caption");
        Enabled.emplace_back(
            this, name, QString(), false, TOptionExtras<bool> { .Kept = true, .Key = name + "_Enabled" });
    }
}
