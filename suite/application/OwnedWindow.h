#pragma once

#include <QWidget>

// The one form of its class that belongs to `owner`, made on first use.
template <typename TForm> TForm& OwnedWindow(QWidget& owner)
{
    auto* form = owner.findChild<TForm*>(QString(), Qt::FindDirectChildrenOnly);
    return form ? *form : *new TForm(&owner);
}
