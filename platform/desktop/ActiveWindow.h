// Who has the keys, as the desktop tells on X. Qt tells a tenth of a second later that somebody has left.
#pragma once

#include <cstdint>
#include <string_view>

enum class TKeys : uint8_t { Here, OnTheirWay, Elsewhere }; // the second also on an empty workspace
[[nodiscard]] TKeys WhereKeysAre(); // "here" where nobody tells
[[nodiscard]] bool NewestWindowHasKeys(); // of all programs. True also where nobody tells
[[nodiscard]] uint32_t NumberOnX(std::string_view name); // by which its programs speak of that
