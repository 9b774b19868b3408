// The parts of a HEIF file, counted before libheif sees them: it compares each with all others, reads what belongs to
// any at once, and follows pictures that are made of others without end. Follows ISO/IEC 23008-12 and 14496-12.
#pragma once

class QIODevice;

// False for a file that would take it minutes, gigabytes or the whole stack. From the device's position on, which is
// kept.
[[nodiscard]] bool IEHasFewHeifParts(QIODevice& device);
