// What the module "pdf" and the process that reads a document for it tell each other. Each message is a block of bytes
// with its length before it. While the process works on a request, it asks the program for parts of the file.
#pragma once

#include "modules/process/Sockets.h"

#include <QDataStream>
#include <QIODevice>
#include <QSizeF>

#include <optional>

enum TPdfRequest : uint8_t { OpenDocument, SizePage, DrawPage, CloseDocument }; // the last has no answer
enum TPdfReply : uint8_t { WantBytes, Answer };

constexpr int64_t LongestPdfMessage = 64 << 20; // a document's title may be long

template <typename... TValues> QByteArray PdfMessage(const TValues&... values)
{
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    (stream << ... << values);
    return message;
}

template <typename... TValues> void ReadPdfMessage(const QByteArray& message, TValues&... values)
{
    QDataStream stream(message);
    (stream >> ... >> values);
}

inline bool SendPdfMessage(int socket, const QByteArray& message)
{
    const int64_t length = message.size();
    return SendAll(socket, &length, sizeof length) && SendAll(socket, message.constData(), size_t(length));
}

inline std::optional<QByteArray> ReceivePdfMessage(int socket)
{
    int64_t length = 0;
    if (!ReceiveAll(socket, &length, sizeof length) || length < 1 || length > LongestPdfMessage)
        return {};
    QByteArray message(length, Qt::Uninitialized);
    return ReceiveAll(socket, message.data(), size_t(length)) ? std::optional(message) : std::nullopt;
}
