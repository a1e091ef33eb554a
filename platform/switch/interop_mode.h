// The interoperability mode of the fabric: native, or one of those shared with Durvel switches.
//
// The mode is a pair of switches. Requests can only go back to native mode; the other changes are
// there for the switches that still run in one of the modes.
#pragma once

#include <cstdint>
#include <string>

#include "platform/switch/wwn.h"

namespace mox {

struct InteropMode {
    int32_t openFabric = 0; // both 0: native mode
    int32_t durvelFabric = 0;
    int32_t domainOffset = 96; // of the Durvel modes, like the two below
    int32_t defaultZone = 0;
    int32_t safeZone = 0;
};

struct InteropStatus {
    int32_t code;     // 0, or why not
    int32_t platform; // what the platform's call returned
};
[[nodiscard]] InteropStatus configValidateInteropMode(const InteropMode&);
[[nodiscard]] InteropStatus configSetInteropMode(const InteropMode&);

// 0 when the mode was changed; else -1, and the reason is appended to the text.
int32_t mox_interopValidateAndSet(const InteropMode&, std::string& text);

// The modes as users number them: 0 native, 2 Durvel fabric, 3 Durvel open fabric.
int32_t mox_setInteropMode(int32_t userMode, std::string& text, int32_t domainOffset);

bool interop_wwn_has_durvel_oui(const Wwn&);

} // namespace mox
