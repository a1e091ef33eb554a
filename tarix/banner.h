// The texts that users see when they log in.
#pragma once

#include <cstdint>

extern "C" {

enum BannerKind : int32_t { BANNER_OF_SWITCH = 0, BANNER_OF_THE_DAY = 1 }; // the second belongs to the whole chassis
constexpr int BANNER_BAD_CHARACTER = -96;

[[nodiscard]] int secBannerGet(char* text, int size, int logicalSwitch, int kind);
[[nodiscard]] int secBannerSet(const char* text, int logicalSwitch, int kind);

} // extern "C"
