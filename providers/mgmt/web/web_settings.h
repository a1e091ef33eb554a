// What the class of the management interface needs beside the exported functions.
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
    uint32_t unread = 0; // the fields that could not be read and hold defaults
};
MgmtAppReading readMgmtAppConfig();

// Stores only the given fields of the record. Returns a negative status on failure; the caller may then repeat the
// whole call.
int32_t changeMgmtAppConfig(const MgmtAppConfig&, uint32_t fields);

// Whether the certificate and key for HTTPS are there, as isHttpsEnabled tells. Returns nothing if the configuration
// cannot be read.
std::optional<bool> hasHttpsFiles();

} // namespace mox
