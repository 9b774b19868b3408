#include "imaging/io/settings/IOSettings.h"

TIEIOSettings& IEIOSettings()
{
    static TIEIOSettings settings;
    return settings;
}
