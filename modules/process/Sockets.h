// What goes between a program and a process of its own that works for it.
#pragma once

#include <cstddef>
#include <sys/socket.h>

constexpr int EndWithoutMemory = 3; // what the process answers to the system

inline bool SendAll(int socket, const void* data, size_t size)
{
    for (auto* from = static_cast<const char*>(data); size > 0;) {
        const ssize_t count = send(socket, from, size, MSG_NOSIGNAL);
        if (count <= 0)
            return false;
        from += count;
        size -= size_t(count);
    }
    return true;
}

inline bool ReceiveAll(int socket, void* data, size_t size)
{
    return size == 0 || recv(socket, data, size, MSG_WAITALL) == ssize_t(size);
}
