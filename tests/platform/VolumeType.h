// The kind of volume on which all files seem to lie.
#pragma once

#include <linux/magic.h>

extern unsigned VolumeType; // as linux/magic.h names it; 0: what the system tells
