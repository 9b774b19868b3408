#pragma once

#include <QDialog>
#include <QDialogButtonBox>

// Buttons that accept or reject `dialog` by their roles, as do those added later. The caller lays them out.
inline QDialogButtonBox* MakeDialogButtons(
    QDialog& dialog, QDialogButtonBox::StandardButtons kinds = QDialogButtonBox::Ok | QDialogButtonBox::Cancel)
{
    auto* buttons = new QDialogButtonBox(kinds);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    return buttons;
}
