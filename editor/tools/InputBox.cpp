#include "editor/tools/InputBox.h"

#include "controls/commands/InnerLoop.h"

#include <QInputDialog>

std::optional<QString> AskText(QWidget& window, const QString& title, const QString& prompt)
{
    QInputDialog box(&window);
    box.setObjectName("InputBox");
    box.setWindowTitle(title);
    box.setLabelText(prompt);
    return WaitForAnswer(box) == QDialog::Accepted ? std::optional(box.textValue().trimmed()) : std::nullopt;
}

std::optional<int> AskNumber(QWidget& window, const QString& title, const QString& prompt, int ifEmpty)
{
    const std::optional<QString> answer = AskText(window, title, prompt);
    if (!answer)
        return {};
    return answer->isEmpty() ? ifEmpty : answer->toInt();
}
