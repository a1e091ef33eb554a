// The interoperability mode of the fabric: native, or one of those shared with Durvel switches.
//
// Two settings together give the mode. Requests can only return to native mode; only tests make the other changes.
#pragma once

#include <cstdint>
#include <string>

#include "platform/switch/wwn.h"

namespace mox {

struct InteropMode {
    int32_t openFabric = 0; // both 0: native mode
    int32_t durvelFabric = 0;
    int32_t domainOffset = 96; // this and the next two belong to the Durvel modes
    int32_t defaultZone = 0;
    int32_t safeZone = 0;
};

struct InteropStatus {
    int32_t code;     // 0, or why the mode was refused
    int32_t platform; // what the platform's call returned
};
[[nodiscard]] InteropStatus configValidateInteropMode(const InteropMode&);
[[nodiscard]] InteropStatus configSetInteropMode(const InteropMode&);

// Returns 0 when the mode has been changed. Else returns -1 and appends the reason to the text.
int32_t mox_interopValidateAndSet(const InteropMode&, std::string& text);

// Takes a mode as users number it: 0 native, 2 Durvel fabric, 3 Durvel open fabric.
int32_t mox_setInteropMode(int32_t userMode, std::string& text, int32_t domainOffset);

bool interop_wwn_has_durvel_oui(const Wwn&);

} // namespace mox
