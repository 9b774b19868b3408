// Copies data from one stream to another.
#pragma once

#include <cstdint>

class QIODevice;

// From `position` of one to the position of the other. Between files the system copies by itself, and where the file
// system can do it they share the data, which takes no time. False when not everything could be copied.
bool IECopyRange(QIODevice& from, int64_t position, QIODevice& to, int64_t size);
