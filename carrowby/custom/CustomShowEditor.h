// The window in which a custom show is put together, and its entries get settings of their own.
#pragma once

#include "controls/commands/Commands.h"

#include <QDialog>

class TImageList;
class TShowSettingsBox;

class TCustomShowEditor : public QDialog
{
    Q_OBJECT
public:
    explicit TCustomShowEditor(QWidget* parent);

    // True: the list is to be applied. Without entries it goes on with the list that it had.
    [[nodiscard]] bool Edit(const QStringList& entries, const QString& addFromFolder);
    QStringList Entries() const;
    bool IsEdited() const { return Entries() != fKept; }
    void reject() override; // asks before changes are lost

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void AddCommands();
    void MakeLayout();
    QString ChosenEntry() const;
    void ReplaceChosen(const QString& entry);
    void ListChanged();
    void ChangeButtonClick();
    void RemoveDuplicates1Click();
    void RemoveNonExistentImages1Click();

    TCommands fCommands;
    TImageList* fList;
    TShowSettingsBox* fSettings;
    QStringList fKept; // the entries that the show or a file has, or that need neither
};

TCustomShowEditor& GetCustomShowEditor(QWidget& window); // made on first use
