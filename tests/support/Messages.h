// What the programs tell and ask.
#pragma once

#include "controls/commands/Occasion.h"
#include "controls/commands/WorkBar.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QTimer>

// What work asks or tells now, if it can be seen.
inline QMessageBox* BoxInBar(const QString& text = {})
{
    for (const QWidget* widget : QApplication::allWidgets())
        if (const auto* line = dynamic_cast<const TWorkLine*>(widget);
            line && line->isVisible() && line->Box() && line->Box()->text().contains(text))
            return line->Box();
    return nullptr;
}

// Whether all is answered that it has told and asked.
inline bool IsBarRead()
{
    return std::ranges::none_of(QApplication::allWidgets(), [](const QWidget* widget) {
        const auto* line = dynamic_cast<const TWorkLine*>(widget);
        return line && line->Box();
    });
}

// Answers the message boxes that come up while it lives, and keeps what they said.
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
        for (const QWidget* other : QApplication::allWidgets())
            if (const auto* line = dynamic_cast<const TWorkLine*>(other); !box && line)
                box = line->Box();
        if (!box || (box->isHidden() && QApplication::activeModalWidget())) // which is answered first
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
