#pragma once

#include "controls/commands/MovedFiles.h"
