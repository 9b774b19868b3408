#include "controls/dialogs/acquire/SourceDialog.h"

#include "controls/widgets/DialogButtons.h"
#include "controls/widgets/KeepChosen.h"
#include "platform/Module.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

TSourceDialog::TSourceDialog(QWidget* window, const TIEAcquireSource& present)
    : QDialog(window)
    , fList(new QListWidget)
    , fState(new QLabel)
{
    setObjectName("SourceDialog");
    setWindowTitle(tr("Select Scanner or Camera"));
    fList->setIconSize({ 32, 32 });
    fList->setTextElideMode(Qt::ElideMiddle);
    fList->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    KeepChosen(*fList);
    fState->setTextFormat(Qt::PlainText);
    fState->setAlignment(Qt::AlignCenter);
    fState->setWordWrap(true);
    fState->setForegroundRole(QPalette::PlaceholderText);
    (new QVBoxLayout(fList->viewport()))->addWidget(fState);

    auto* buttons = MakeDialogButtons(*this);
    fAgain = buttons->addButton(tr("Search &Again"), QDialogButtonBox::ResetRole);
    QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
    ok->setEnabled(false);
    connect(fList, &QListWidget::currentRowChanged, ok, [ok](int row) { ok->setEnabled(row >= 0); });
    connect(fList, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    connect(fAgain, &QPushButton::clicked, this, [this] { Search(Source()); });
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fList);
    layout->addWidget(buttons);
    resize(440, 280);

    fWork.Patience = 0; // the search of the network can't be stopped
    Search(present);
}

TIEAcquireSource TSourceDialog::Source() const
{
    return fSources.value(fList->currentRow());
}

void TSourceDialog::Search(const TIEAcquireSource& present)
{
    fList->clear();
    fState->setText(tr("Searching for scanners and cameras..."));
    fState->show();
    fAgain->setEnabled(false);
    fWork.Start([](TWorker&) { return IEAcquireSources(); },
        [this, present](const QList<TIEAcquireSource>& sources) {
            fSources = sources;
            ShowSources(present);
        });
}

void TSourceDialog::ShowSources(const TIEAcquireSource& present)
{
    for (const TIEAcquireSource& source : fSources)
        new QListWidgetItem(QIcon::fromTheme(source.Api == ieaDCIM ? "camera-photo" : "scanner"),
            source.Name + '\n' + source.Location, fList);
    fList->setCurrentRow(std::max(int(fSources.indexOf(present)), 0));
    const auto& module = LoadModule<TIEScannerModule>();
    fState->setText(module ? tr("No scanner or camera was found. Is it connected and switched on?") : module.Problem);
    fState->setVisible(fSources.isEmpty());
    fAgain->setEnabled(true);
}
