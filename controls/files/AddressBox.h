// The path of the folder shown. It takes any path a user types, completes it, and drops down the folders above and
// the recent ones.
#pragma once

#include <QComboBox>

class TFolderBrowser;

class TAddressBox : public QComboBox
{
    Q_OBJECT
public:
    explicit TAddressBox(QWidget* parent = nullptr);

    void SetBrowser(TFolderBrowser* browser);
    QString Path() const; // of the folder shown

Q_SIGNALS:
    void PathEntered(const QString& path); // typed and found
};
