// What the class of the management interface needs beyond the exported functions.
#pragma once

#include <cstdint>
#include <optional>

#include <mox/web_front_end.h>

namespace mox {

enum MgmtAppField : uint32_t {
    MAX_REST_SESSIONS = 0x1,
    REST_DISABLED = 0x2,
    REST_OVER_HTTP = 0x4,
    KEEP_ALIVE_DISABLED = 0x8,
    NON_ADMIN_ACCESS = 0x10,
    EFFECTIVE_PROTOCOL = 0x20, // read-only
};

struct MgmtAppReading {
    MgmtAppConfig settings{};
    uint32_t unread = 0; // the fields that could not be read, and have their usual values
};
MgmtAppReading readMgmtAppConfig();

// Stores these fields alone, whatever the others hold. Negative on failure; a repetition then does all that is left.
int32_t changeMgmtAppConfig(const MgmtAppConfig&, uint32_t fields);

// As isHttpsEnabled; nothing when the configuration does not say which files they are.
std::optional<bool> hasHttpsFiles();

} // namespace mox
