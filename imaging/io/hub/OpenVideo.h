#pragma once

#include "imaging/io/sources/VideoSource.h"

#include <QFile>

struct TIEOpenVideo
{
    QFile File;
    TIEVideoSource Frames;
};
