// A maker note has offsets that count from the TIFF header, and data outside of its own length that only its maker
// knows. It stays whole only in its old place, with those bytes around it.
#pragma once

#include <QByteArray>

class TIOParams;

// For a new file that is itself TIFF structured: what has to follow its header of 8 bytes so that the record's maker
// note stands where it was read. All else that the old block's directories told of is wiped. Of even length; empty
// when the note isn't that of the block.
QByteArray IEMakersBytes(const TIOParams& params);
