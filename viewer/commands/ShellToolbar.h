// A row of buttons for favourite folders, with the commands that add and remove them. It takes dropped folders.
#pragma once

#include <QToolBar>

#include <optional>

class TCommands;
class TFolderBrowser;

class TShellToolbar : public QToolBar
{
    Q_OBJECT
public:
    static constexpr int MaxButtons = 20;

    TShellToolbar(TCommands& commands, TFolderBrowser& browser);

    const QStringList& Folders() const { return fFolders; }
    void LoadFromFile(const QString& fileName);
    void SaveToFile(const QString& fileName); // if the buttons have changed

Q_SIGNALS:
    void ButtonsChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void AddCommands();
    void SetFolders(const QStringList& folders); // the first twenty
    void RemoveShellButtonAt(qsizetype index);

    TCommands& fCommands;
    TFolderBrowser& fBrowser;
    QStringList fFolders;
    std::optional<QStringList> fStored;
};
