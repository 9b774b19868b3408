// A plug-in through which a test works in the windows of a real process, as its user would. Qt loads it when the
// environment says so, also into the programs that this process starts. See TProcess for what it is asked.
#include <QtWidgets>

#include <QGenericPlugin>
#include <QLocalServer>
#include <QLocalSocket>

namespace {

// Those that a user can reach.
QWidgetList Windows()
{
    if (QWidget* modal = QApplication::activeModalWidget())
        return { modal };
    QWidgetList windows = QApplication::topLevelWidgets();
    windows.removeIf([](const QWidget* window) { return !window->isVisible(); });
    return windows;
}

template <typename T> QList<T*> All(const QString& name = {})
{
    QList<T*> all;
    for (const QWidget* window : Windows())
        all += window->findChildren<T*>(name);
    return all;
}

// What it starts may open a dialog, so the answer goes first.
template <typename T> bool Later(T* target, void (T::*act)())
{
    QTimer::singleShot(0, target, act);
    return true;
}

bool Choose(const QString& name)
{
    for (const QWidget* widget : Windows() + All<QWidget>())
        for (QAction* action : widget->actions())
            if (action->objectName() == name && action->isEnabled())
                return Later(action, &QAction::trigger);
    for (QAbstractButton* button : All<QAbstractButton>())
        if (button->isVisible() && button->isEnabled()
            && (button->objectName() == name || button->text().remove('&') == name))
            return Later(button, &QAbstractButton::click);
    return false;
}

bool Enter(const QString& name, const QString& text)
{
    for (QLineEdit* edit : All<QLineEdit>(name)) {
        edit->setText(text);
        return true;
    }
    for (QComboBox* list : All<QComboBox>(name))
        if (const int index = list->findText(text); index >= 0 || list->isEditable()) {
            list->setCurrentIndex(index);
            list->setCurrentText(text);
            Q_EMIT list->activated(index);
            return true;
        }
    return false;
}

bool Says(const QString& text)
{
    QStringList texts;
    for (const QWidget* window : Windows())
        texts += window->windowTitle();
    for (const QLabel* label : All<QLabel>())
        texts += label->text();
    for (const QAbstractItemView* view : All<QAbstractItemView>())
        for (int row = 0; view->isVisible() && view->model() && row < view->model()->rowCount(); ++row)
            texts += view->model()->index(row, 0).data().toString();
    return !texts.filter(text).isEmpty();
}

bool Shows(const QColor& wanted, int leastPixels)
{
    constexpr int Tolerance = 8; // of a JPEG file
    for (QWidget* window : Windows()) {
        const QImage picture = window->grab().toImage().convertToFormat(QImage::Format_RGB32);
        const auto* pixels = reinterpret_cast<const QRgb*>(picture.constBits());
        leastPixels -=
            int(std::count_if(pixels, pixels + picture.width() * picture.height(), [c = wanted.rgb()](QRgb p) {
                return std::abs(qRed(p) - qRed(c)) + std::abs(qGreen(p) - qGreen(c)) + std::abs(qBlue(p) - qBlue(c))
                    < Tolerance;
            }));
    }
    return leastPixels <= 0;
}

bool Answer(const QStringList& words)
{
    const QString verb = words.value(0), first = words.value(1), second = words.value(2);
    if (verb == "choose")
        return Choose(first);
    if (verb == "enter")
        return Enter(first, second);
    if (verb == "says")
        return Says(first);
    if (verb == "shows")
        return Shows(QColor(first), second.toInt());
    return !Windows().isEmpty();
}

} // namespace

class TProbe : public QGenericPlugin
{
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "Probe.json")
public:
    QObject* create(const QString&, const QString&) override
    {
        auto* server = new QLocalServer;
        server->listen(
            QStringLiteral("%1/probe-%2-%3")
                .arg(qEnvironmentVariable("XDG_RUNTIME_DIR"), QFileInfo(QApplication::applicationFilePath()).fileName())
                .arg(QApplication::applicationPid()));
        connect(server, &QLocalServer::newConnection, server, [server] {
            QLocalSocket* socket = server->nextPendingConnection();
            connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
            connect(socket, &QLocalSocket::readyRead, socket, [socket] {
                if (!socket->canReadLine())
                    return;
                socket->write(Answer(QString::fromUtf8(socket->readLine().chopped(1)).split('\t')) ? "y" : "n");
                socket->flush();
            });
        });
        return server;
    }
};

#include "Probe.moc"
