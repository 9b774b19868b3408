// The list of scanners and cameras.
#pragma once

#include "imaging/io/acquire/Acquire.h"
#include "platform/BackgroundWork.h"

#include <QDialog>

class QLabel;
class QListWidget;

class TSourceDialog : public QDialog
{
public:
    TSourceDialog(QWidget* window, const TIEAcquireSource& present);

    TIEAcquireSource Source() const;

private:
    void Search(const TIEAcquireSource& present);
    void ShowSources(const TIEAcquireSource& present);

    QList<TIEAcquireSource> fSources;
    QListWidget* const fList;
    QLabel* const fState; // in the middle of the empty list
    QPushButton* fAgain;
    TBackgroundWork fWork;
};
