#include "search/criteria/Pages.h"

#include "controls/commands/Translate.h"
#include "search/criteria/SearchRequest.h"
#include "search/criteria/TypedBox.h"
#include "search/options/Options.h"
#include "search/rules/Rules.h"
#include "search/rules/TypedDate.h"
#include "suite/metadata/Fields.h"
#include "suite/options/OptionsWindow.h"

#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

namespace {

// Takes no letters while its row compares numbers: "2,8", "1/100" and "-1" are some.
class TValueBox : public TTypedBox
{
public:
    explicit TValueBox(TRuleOptions::TRow& row)
        : fRow(row)
    {
        setObjectName(row.Value.Name);
        row.Value.Watch(this, [this, &row] {
            if (text() != row.Value.Value())
                setText(row.Value);
        });
        connect(this, &QLineEdit::textChanged, this, [&row](const QString& typed) { row.Value = typed; });
        connect(this, &QLineEdit::editingFinished, this, [this] { // it is kept, and the language may change
            if (IsDate())
                setText(SameInEveryLanguage(text()));
        });
        row.Field.Watch(this, [this] {
            setPlaceholderText(IsDate() ? tr("Such as 2026:07:15 or 2026") : QString());
            Color();
        });
        row.Operator.Watch(this, [this] { Color(); });
        connect(this, &QLineEdit::textChanged, this, &TValueBox::Color);
    }

    QString Problem() const override
    {
        if (fRow.Field < 0 && fRow.ValueVisible && !text().isEmpty()) // else all pictures would be found
            return tr("Choose the property that should have this.");
        const bool isUnderstood = !IsDate() || text().isEmpty() || !RuleValueOf(fRow).isEmpty();
        return isUnderstood ? QString() : tr("This is no date.");
    }

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isLetter = !event->text().isEmpty() && event->text().front().isLetter();
        if (!isLetter || IsDate() || fRow.Operator < roAtLeast || event->modifiers().testFlag(Qt::ControlModifier))
            QLineEdit::keyPressEvent(event);
    }

private:
    bool IsDate() const { return fRow.Field >= 0 && RuleFields()[size_t(fRow.Field)]->IsDate; }

    const TRuleOptions::TRow& fRow;
};

QComboBox* MakeList(TNumberOption& option, const QStringList& items)
{
    auto* list = new QComboBox;
    list->setObjectName(option.Name);
    list->setPlaceholderText(tr("Choose..."));
    list->addItems(items);
    option.Watch(list, [list, &option] { list->setCurrentIndex(option); });
    QObject::connect(list, &QComboBox::activated, list, [&option](int index) { option = index; });
    return list;
}

// For a widget that has its parent. Its place stays its own, so that nothing moves when rules come and go.
void ShowWhile(QWidget* widget, const TCheckOption& visible)
{
    QSizePolicy policy = widget->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    widget->setSizePolicy(policy);
    visible.Watch(widget, [widget, &visible] { widget->setVisible(visible); });
}

void AddRows(QGridLayout& grid, TRuleOptions& options)
{
    grid.setVerticalSpacing(3);
    for (int line = 0; TRuleOptions::TRow & row : options.Rows) {
        const std::pair<QWidget*, const TCheckOption*> boxes[] = {
            { MakeList(row.Field, RuleFieldLabels()), &row.FieldVisible },
            { MakeList(row.Operator, RuleOperatorTexts()), &row.OperatorVisible },
            { new TValueBox(row), &row.ValueVisible },
        };
        for (int column = 0; const auto& [box, visible] : boxes) {
            grid.addWidget(box, line, column++);
            ShowWhile(box, *visible);
        }
        ++line;
    }
    grid.setColumnStretch(2, 1);
    grid.setRowStretch(TRuleOptions::MostRows, 1);

    auto* none = new QLabel(tr("Add a rule to find pictures by what their camera or author wrote into them."));
    none->setForegroundRole(QPalette::PlaceholderText);
    none->setAlignment(Qt::AlignCenter);
    none->setWordWrap(true);
    grid.addWidget(none, 0, 0, TRuleOptions::MostRows, 3);
    options.Watch(none, [none, &options] { none->setHidden(options.PresentRows() > 0); });
}

void AddSide(QVBoxLayout& side, TRuleOptions& options)
{
    auto* buttons = new QHBoxLayout;
    side.addLayout(buttons);
    buttons->addWidget(MakeButton("AddRuleButton", tr("Add Rule"), [&options] { options.AddRule(); }));
    buttons->addWidget(MakeButton("RemoveRuleButton", tr("Remove Rule"), [&options] { options.RemoveRule(); }));

    auto* match = new TOptionBox(options.Match.Caption);
    match->setObjectName(options.Match.Name);
    for (QWidget* choice : MakeRadioButtons(options.Match, { tr("If all rules are met"), tr("If any rules are met") }))
        match->layout()->addWidget(choice);
    side.addWidget(match);
    ShowWhile(match, options.MatchVisible);

    auto* help = new QLabel(tr("Note! When leaving empty rules, rules are not applied when searching"));
    help->setObjectName(options.HelpVisible.Name);
    help->setWordWrap(true);
    side.addWidget(help);
    ShowWhile(help, options.HelpVisible);
    side.addStretch();
}

} // namespace

QWidget* MakeRulePage(TRuleOptions& options)
{
    auto* page = new QWidget;
    auto* layout = new QHBoxLayout(page);
    auto* rows = new QGridLayout;
    auto* side = new QVBoxLayout;
    layout->addLayout(rows, 1);
    layout->addSpacing(6);
    layout->addLayout(side);
    AddRows(*rows, options);
    AddSide(*side, options);
    return page;
}
