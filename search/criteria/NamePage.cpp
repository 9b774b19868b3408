#include "search/criteria/Pages.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Translate.h"
#include "controls/widgets/TextBox.h"
#include "platform/Volumes.h"
#include "search/options/Options.h"
#include "suite/finder/Criteria.h"
#include "suite/options/OptionsWindow.h"

#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>

namespace {

constexpr int LongestHistory = 51;

QComboBox* MakeHistoryBox(TTextOption& text, TLinesOption& history)
{
    auto* box = new QComboBox;
    box->setObjectName(text.Name);
    box->setToolTip(text.Hint);
    box->setEditable(true);
    box->setInsertPolicy(QComboBox::NoInsert);
    box->setCompleter(nullptr);
    box->lineEdit()->setPlaceholderText(text.Hint);
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    history.Watch(box, [box, &text, &history] {
        const QSignalBlocker silent(box);
        box->clear();
        box->addItems(history);
        box->setCurrentIndex(int(history.Value().indexOf(text.Value())));
        box->setEditText(text);
    });
    text.Watch(box, [box, &text] {
        if (box->currentText() != text.Value())
            box->setEditText(text);
    });
    QObject::connect(box, &QComboBox::editTextChanged, box, [&text](const QString& typed) { text = typed; });
    return box;
}

void AddHistoryLine(QGridLayout& grid, int line, const QByteArray& buttons, TTextOption& text, TLinesOption& history)
{
    const auto add = [&] {
        if (!text.Value().isEmpty())
            history = QStringList(text.Value()) + history.Value().mid(0, LongestHistory - 1);
    };
    const auto remove = [&] {
        QStringList items = history;
        items.removeOne(text.Value());
        history = items;
    };
    QComboBox* box = MakeHistoryBox(text, history);
    auto* label = new QLabel(text.Caption);
    label->setBuddy(box);
    grid.addWidget(label, line, 0);
    grid.addWidget(box, line, 1);
    int column = 2;
    for (const auto& [button, hint] : { std::pair(MakeButton(buttons + "_Add", "+", add), "Add to the List"),
             std::pair(MakeButton(buttons + "_Remove", "-", remove), "Remove from the List") }) {
        button->setFixedWidth(button->sizeHint().height() + 4);
        button->setToolTip(tr(hint));
        grid.addWidget(button, line, column++);
    }
}

void Button_BrowseClick(QWidget& page, TTextOption& location)
{
    TFileCriteria files;
    files.Location = location;
    const TTargetPaths targets = files.TargetPaths();
    const QString folder = WaitForAnswer([&] {
        return QFileDialog::getExistingDirectory(&page, tr("Location"),
            FolderToBegin(targets.Items.empty() ? QDir::homePath() : targets.Items.back().Folder),
            QFileDialog::ShowDirsOnly | QFileDialog::ReadOnly);
    });
    if (!folder.isEmpty())
        location = (location.Value().endsWith(u';') ? location.Value() : QString()) + LocationOfFolder(folder);
}

QWidget* MakeFilterBox(TNameOptions& options)
{
    auto* memo = new TTextBox<QPlainTextEdit>;
    memo->setObjectName(options.Filters.Name);
    memo->setTabChangesFocus(true);
    memo->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    memo->setToolTip(tr("Enter each mask on a separate line.\r\n"
                        "As default, all masks will be considered as an exclusion filter.\r\n"
                        "Insert a greater than sign (>) in front of a mask to mark it as inclusion filter."));
    memo->setPlaceholderText(tr("One mask on each line, such as *.tmp or >*keep*"));
    options.Filters.Watch(memo, [memo, &options] {
        if (const QString text = options.Filters.Value().join(u'\n'); text != memo->toPlainText())
            memo->setPlainText(text);
    });
    QObject::connect(memo, &QPlainTextEdit::textChanged, memo,
        [memo, &options] { options.Filters = memo->toPlainText().split(u'\n'); });
    return memo;
}

} // namespace

QWidget* MakeNamePage(TNameOptions& options)
{
    auto* page = new QWidget;
    auto* grid = new QGridLayout(page);
    AddHistoryLine(*grid, 0, "Button_Filename", options.Filename, options.Filenames);
    AddHistoryLine(*grid, 1, "Button_Location", options.Location, options.Locations);
    grid->addWidget(MakeButton("Button_Browse", tr("&Browse..."),
                        [page, &options] { Button_BrowseClick(*page, options.Location); }),
        1, 4);

    auto* checks = new QVBoxLayout;
    auto* below = new QHBoxLayout;
    grid->addLayout(below, 2, 1);
    below->addLayout(checks);
    for (TCheckOption* option : { &options.IncludeSubfolders, &options.IncludeImagesOnly, &options.EnableFilters })
        checks->addWidget(MakeControl(*option));
    checks->addStretch();
    QWidget* filters = MakeFilterBox(options);
    below->addWidget(filters, 1);
    options.EnableFilters.Watch(filters, [filters, &options] { filters->setVisible(options.EnableFilters); });
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(2, 1);
    return page;
}
