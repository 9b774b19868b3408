// The facts about an image file in a few lines.
#pragma once

#include <QStringList>

class TIOParams;

// `size` is a text. The values are empty where the record tells nothing.
QStringList ImageSummary(const QString& name, const QString& size, TIOParams& params);
