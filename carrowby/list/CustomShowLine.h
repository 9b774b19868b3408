// An entry of a custom show: a path alone, or "path|style|step|delay|pause|unit|background|frame width|frame colour|".
#pragma once

#include "suite/launch/ListFiles.h"

#include <cstdint>
#include <optional>

inline const QString CustomShowFilter = QStringLiteral("Custom Show (*.VFL)");
inline const QStringList PauseUnits = { "Seconds", "Minutes", "Hours" };

// How one image comes up, and how long it stays.
struct TShowSettings
{
    qint64 PauseInterval() const; // milliseconds

    int Style = 0;
    int Step = 8;
    int Delay = 30;
    int Pause = 5;
    QString Unit = PauseUnits.front();
    int32_t BackgroundColor = 0; // as platform/ColorText.h has colours
    int FrameWidth = 0;
    int32_t FrameColor = 0;

    bool operator==(const TShowSettings&) const = default;
};

QString CustomShowLine(const QString& path, const TShowSettings& settings);
// None for a path alone and for a malformed line, whose path still counts (ListEntryPath). Numbers are held in range.
[[nodiscard]] std::optional<TShowSettings> CustomShowSettings(const QString& line);
