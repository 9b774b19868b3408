// Answers the message boxes that come up while it lives, and keeps what they said.
#pragma once

#include "controls/commands/Attention.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QTimer>

class TMessageCatcher
{
public:
    TMessageCatcher()
    {
        QObject::connect(&fTimer, &QTimer::timeout, [this] { Catch(); });
        fTimer.start(5);
    }

    QString Answer; // the caption of the button to press, without "&"; absent: the box is closed
    QStringList Texts;

private:
    void Catch()
    {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        for (QWidget* other : QApplication::allWidgets()) // that has opened by itself
            if (!box && !QApplication::activeModalWidget() && other->isVisible())
                box = qobject_cast<QMessageBox*>(other);
        if (!box)
            return;
        Texts += (box->text() + '\n' + box->informativeText()).trimmed();
        Texts.last().remove(QChar(0x200b)); // it only breaks long names
        for (QAbstractButton* button : box->buttons())
            if (button->text().remove('&') == Answer)
                return button->click();
        box->reject();
    }

    QTimer fTimer;
    const TOccasion fAsked { TOccasion::Command }; // for what they tell
};
