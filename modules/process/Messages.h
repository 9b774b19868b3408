// Messages between a program and a process of its own: values, written one after the other into a block of bytes with
// its length before it.
#pragma once

#include "modules/process/Sockets.h"

#include <QDataStream>
#include <QIODevice>

#include <optional>

template <typename... TValues> QByteArray MessageOf(const TValues&... values)
{
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    (stream << ... << values);
    return message;
}

template <typename... TValues> void ReadMessage(const QByteArray& message, TValues&... values)
{
    QDataStream stream(message);
    (stream >> ... >> values);
}

inline bool SendMessage(int socket, const QByteArray& message)
{
    const int64_t length = message.size();
    return SendAll(socket, &length, sizeof length) && SendAll(socket, message.constData(), size_t(length));
}

inline std::optional<QByteArray> ReceiveMessage(int socket)
{
    constexpr int64_t Longest = 64 << 20; // a document's title may be long
    int64_t length = 0;
    if (!ReceiveAll(socket, &length, sizeof length) || length < 1 || length > Longest)
        return {};
    QByteArray message(length, Qt::Uninitialized);
    return ReceiveAll(socket, message.data(), size_t(length)) ? std::optional(message) : std::nullopt;
}
