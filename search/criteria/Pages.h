// The pages above the results. Their controls show the options and change them at once.
#pragma once

#include <QWidget>

class TBoundedOption;
struct TDateSizeOptions;
struct TNameOptions;
struct TRuleOptions;
struct TSearchOptions;

QWidget* MakeNamePage(TNameOptions& options);
QWidget* MakeDateSizePage(TDateSizeOptions& options);
QWidget* MakeRulePage(TRuleOptions& options);
QWidget* MakeOptionsPage(TSearchOptions& options);

QWidgetList MakeRadioButtons(TBoundedOption& option, const QStringList& items);
