#pragma once

#include <QWidget>

// The one form of its class that belongs to `owner`, made on first use.
template <typename TForm> TForm& OwnedWindow(QWidget& owner)
{
    for (QObject* child : owner.children())
        if (auto* form = dynamic_cast<TForm*>(child))
            return *form;
    return *new TForm(&owner);
}
