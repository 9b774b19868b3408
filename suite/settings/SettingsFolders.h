#pragma once

#include "platform/SettingsFolders.h"
