// Tells about the selected image while one goes through a list.
#pragma once

#include <QDialog>

class QLabel;
class QPlainTextEdit;

class TImageInfoForm : public QDialog
{
    Q_OBJECT
public:
    explicit TImageInfoForm(QWidget* parent);

    void LoadandShowImageInfo(const QString& path, const QString& size);

private:
    QLabel* fPicture; // the small one inside the file; hidden when there is none
    QPlainTextEdit* fMemo1;
};
