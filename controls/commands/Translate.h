#pragma once

#include <QObject>

// For tables of commands and other code outside a QObject.
inline QString tr(const char* text)
{
    return QObject::tr(text);
}
