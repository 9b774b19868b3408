#include "viewer/commands/NetworkDrives.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/files/tree/FolderTree.h"
#include "platform/Volumes.h"
#include "viewer/browsing/BrowsingPanes.h"

#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QUrl>

namespace {

// Its button runs "gio mount"; it closes when that succeeded, and else says why.
class TMountDialog : public QDialog
{
public:
    TMountDialog(QWidget& parent, const QString& title, const QString& verb)
        : QDialog(&parent)
        , Fields(new QFormLayout)
        , fState(new QLabel)
    {
        setWindowTitle(title);
        setMinimumWidth(440);
        fState->setTextFormat(Qt::PlainText);
        fState->setWordWrap(true);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
        fButton = buttons->addButton(verb, QDialogButtonBox::AcceptRole);
        auto* layout = new QVBoxLayout(this);
        layout->addLayout(Fields);
        layout->addWidget(fState, 1);
        layout->addWidget(buttons);

        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("LC_ALL", "C.UTF-8"); // its questions are recognised by their words
        environment.remove("LANGUAGE");
        fGio.setProcessEnvironment(environment);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(buttons, &QDialogButtonBox::accepted, this, &TMountDialog::Run);
        connect(&fGio, &QProcess::readyReadStandardOutput, this, &TMountDialog::AnswerQuestion);
        connect(&fGio, &QProcess::finished, this, [this](int code, QProcess::ExitStatus status) {
            if (code == 0 && status == QProcess::NormalExit)
                accept();
            else
                Fail(fRefusal.isEmpty() ? QString::fromUtf8(fGio.readAllStandardError()).trimmed() : fRefusal);
        });
        connect(&fGio, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
            if (error == QProcess::FailedToStart)
                Fail(tr("The desktop's program \"gio\" is not installed."));
        });
    }

    ~TMountDialog() override
    {
        fGio.disconnect(this);
        fGio.kill();
        fGio.waitForFinished(1000);
    }

    QFormLayout* const Fields;
    std::function<QStringList()> Arguments; // none: the fields are not filled in rightly
    QHash<QString, QLineEdit*> Answers; // by the first word of the question

private:
    void Run()
    {
        const QStringList arguments = Arguments();
        if (arguments.isEmpty()) {
            Fail(tr("Please type an address like smb://server/share."));
            return;
        }
        fButton->setEnabled(false);
        fState->setText(tr("Waiting for the server..."));
        fAsked.clear();
        fRefusal.clear();
        fGio.start("gio", QStringList("mount") + arguments);
    }

    // The password goes through the pipe only. A question that comes again was answered wrongly.
    void AnswerQuestion()
    {
        const QString said = QString::fromUtf8(fGio.readAllStandardOutput());
        if (!said.endsWith(": "))
            return;
        const QString word = said.section('\n', -1).section(' ', 0, 0).remove(':');
        if (Answers.contains(word) && !fAsked.contains(word)) {
            fAsked += word;
            fGio.write((Answers[word] ? Answers[word]->text().toUtf8() : QByteArray()) + '\n');
            return;
        }
        fRefusal = fAsked.contains(word) ? tr("The server refuses this user or password.") : said.trimmed();
        fGio.kill();
    }

    void Fail(const QString& reason)
    {
        fButton->setEnabled(true);
        fState->setText(reason);
    }

    QLabel* fState;
    QPushButton* fButton;
    QStringList fAsked;
    QString fRefusal;
    QProcess fGio;
};

// Also as other systems write it: \\server\share
QStringList ArgumentsFor(QString address)
{
    address = address.trimmed();
    if (address.startsWith("\\\\") || address.startsWith("//"))
        address = "smb:" + address.replace('\\', '/');
    const QUrl place(address);
    if (!place.isValid() || place.scheme().isEmpty() || place.host().isEmpty())
        return {};
    return { place.toString(QUrl::FullyEncoded | QUrl::RemovePassword) };
}

} // namespace

void MapNetworkDrive(TBrowsingPanes& panes)
{
    TMountDialog dialog(panes, QObject::tr("Map Network Drive"), QObject::tr("C&onnect"));
    auto *address = new QLineEdit, *user = new QLineEdit, *password = new QLineEdit;
    address->setObjectName("Address");
    address->setPlaceholderText("smb://server/share");
    password->setObjectName("Password");
    password->setEchoMode(QLineEdit::Password);
    dialog.Fields->addRow(QObject::tr("&Address:"), address);
    dialog.Fields->addRow(QObject::tr("&User:"), user);
    dialog.Fields->addRow(QObject::tr("&Password:"), password);
    address->setFocus();
    dialog.Answers = { { "User", user }, { "Domain", nullptr }, { "Password", password } };
    dialog.Arguments = [address] { return ArgumentsFor(address->text()); };

    const std::vector<TVolume> before = MountedVolumes();
    if (WaitForAnswer(dialog) != QDialog::Accepted)
        return;
    panes.Tree().Refresh();
    for (const TVolume& volume : MountedVolumes())
        if (std::find(before.begin(), before.end(), volume) == before.end())
            panes.Browser().BrowseTo(volume.Path);
}

void DisconnectNetworkDrive(TBrowsingPanes& panes)
{
    const QString title = QObject::tr("Disconnect Network Drive");
    TMountDialog dialog(panes, title, QObject::tr("&Disconnect"));
    auto* drives = new QComboBox;
    dialog.Fields->addRow(QObject::tr("D&rive:"), drives);
    for (const TVolume& volume : MountedVolumes())
        if (volume.IsNetwork)
            drives->addItem(QIcon::fromTheme(volume.IconName), volume.Name, volume.Path);
    dialog.Arguments = [drives] { return QStringList { "--unmount", drives->currentData().toString() }; };
    if (drives->count() == 0)
        ShowInformation(&panes, title, QObject::tr("No network drive is connected."));
    else if (WaitForAnswer(dialog) == QDialog::Accepted)
        panes.Tree().Refresh();
}
