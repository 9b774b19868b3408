#pragma once

#include "editor/capture/Desktop.h"

// Under Wayland only the desktop's portal may look at the screens.
std::unique_ptr<TDesktop> MakePortalDesktop();
