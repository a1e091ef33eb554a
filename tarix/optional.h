// Functions that the library can do without. A switch has them, but under names that are not known here. Test for one
// before the call: if (raslogm_oid2str) ...
#pragma once

#include <cstdint>

struct QMTProfile;

extern "C" {

// The WWN that a logical switch has from the factory; 0 on success.
[[gnu::weak, nodiscard]] int em_GetFactoryWWN(int logicalSwitch, uint8_t wwn[8]);

// The name of the object that a log record is about; 0 on success.
[[gnu::weak, nodiscard]] int raslogm_oid2str(uint32_t objectId, char* text, int size);

// Stores the threshold and the description of a flow profile; 0 on success.
[[gnu::weak, nodiscard]] int md_profile_update(const QMTProfile*);

} // extern "C"
