// The favorites: pictures collected from any folders. The list lasts as long as the program.
#pragma once

#include "controls/commands/Commands.h"
#include "viewer/fullview/FullViewList.h"

#include <QDialog>

class TImageList;
class TThumbnailPane;

class TFavoritesForm1 : public QDialog, public TFullViewList
{
    Q_OBJECT
public:
    explicit TFavoritesForm1(QWidget* mainWindow);

    void Open(); // blocks the main window
    void done(int result) override;

    TImageList& List() const { return *fList; }
    TCommands& Commands() { return fCommands; }

    int Count() const override;
    QString PathAt(int index) const override;
    bool IsFolder(int) const override { return false; }
    bool IsFavorites() const override { return true; }
    int Selected() const override;
    void Select(int index) override;
    void Returned(int index) override;

Q_SIGNALS:
    // What it asks of the main window.
    void Preview(const QString& path); // empty: nothing
    void OpenInFullView();
    void GoToFolder(const QString& folder);
    void ModeSwitch();

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void MakeCommands();
    void MakeHandOvers();
    void MakeLayout();
    void ListChanged();

    void CompareButton1Click();
    void RemoveDuplicates1Click();
    void RemoveNonExistentImages1Click();
    void RemoveEntriesOf(const QStringList& paths);

    TCommands fCommands;
    TImageList* fList;
    TThumbnailPane* fPane;
};

TFavoritesForm1& GetFavoritesForm(QWidget& mainWindow);
