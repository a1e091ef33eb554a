// World-wide names of this switch, its chassis and its fabric.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace mox {

using Wwn = std::array<uint8_t, 8>;

// Whether a request for this switch runs here, because it is the current logical switch.
bool mox_isWWNLocal(const uint8_t* wwn);

bool mox_isWWNZero(const uint8_t* wwn); // true for NULL too

// Reads a text such as "20:00:00:11:22:33:44:55". Any other text gives the zero WWN and a result other than 0. NULL
// gives the zero WWN and 0.
int32_t mox_string_to_wwn(const char* text, uint8_t wwn[8]);
std::optional<Wwn> parseWwn(std::string_view); // accepts only that form
std::string wwnText(const uint8_t wwn[8]);

// Returns a switch's WWN as the request's Admin Domain sees it. Keys and replies name the switch by this.
Wwn seenByAdminDomain(const Wwn&);

// The domain ids of the switches of the fabric.
std::vector<uint8_t> fabricDomains();

// The WWNs of these switches, as the request's Admin Domain sees them.
std::vector<Wwn> mox_GetSwitchList();

// Returns 0 or the platform's code. With the code -10 the WWN is valid too.
int32_t mox_GetChassisWWN(uint8_t wwn[8]);

} // namespace mox
