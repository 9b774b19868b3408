#include "editor/workspace/Workspace.h"

#include "controls/imageview/ImageView.h"

#include <QInputDialog>

TCondition TWorkspace::HasDocument() const
{
    return [this] { return ActiveView() != nullptr; };
}

TCondition TWorkspace::HasImage() const
{
    return [this] { return ActiveView() && !View().IEBitmap().IsEmpty(); };
}

std::optional<QString> TWorkspace::Ask(const QString& title, const QString& prompt)
{
    QInputDialog box(&Frame());
    box.setObjectName("InputBox");
    box.setWindowTitle(title);
    box.setLabelText(prompt);
    return box.exec() == QDialog::Accepted ? std::optional(box.textValue().trimmed()) : std::nullopt;
}

std::optional<int> TWorkspace::AskNumber(const QString& title, const QString& prompt, int ifEmpty)
{
    const std::optional<QString> answer = Ask(title, prompt);
    if (!answer)
        return {};
    return answer->isEmpty() ? ifEmpty : answer->toInt();
}
