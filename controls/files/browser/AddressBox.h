// The path of the folder shown. It takes any path a user types, completes it, and drops down the volumes, the folders
// above and the recent ones.
#pragma once

#include "controls/files/browser/FolderBrowser.h"

#include <QComboBox>
#include <QPointer>

class QStringListModel;

class TAddressBox : public QComboBox
{
    Q_OBJECT
public:
    explicit TAddressBox(QWidget* parent = nullptr);
    ~TAddressBox() override;

    void SetBrowser(TFolderBrowser* browser);
    QString Path() const; // of the folder shown
    void SetDefaultNodeHeight(int pixels); // of the list dropped down; 0: by the font

    void showPopup() override;

Q_SIGNALS:
    void PathEntered(const QString& path); // typed or chosen, and found

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void ShowFolder();
    void Enter();
    void Complete(const QString& typed);
    void AddPlace(const QString& path, const QString& name, const QString& iconName, int depth);

    QPointer<TFolderBrowser> fBrowser;
    QStringListModel* fCompletions;
    TFolderReader fReader;
    QString fCompleted; // the folder whose subfolders are offered
};
