// What the two classes of telemetry profiles share.
#pragma once

#include "providers/monitoring/telemetry/telemetry.h"

namespace mox::telemetry {

using Profile = TelemetryProfileEntry;

// What a request says of a profile.
struct ProfileRequest {
    std::optional<std::string_view> name;
    std::string_view application;
    std::optional<std::string_view> schemaServer;
    std::optional<std::string_view> streamServer;
    std::optional<std::string_view> feature; // by its internal name
    std::optional<int64_t> interval;

    bool hasAttributes() const { return schemaServer || streamServer || feature || interval; }

    // Checks it and makes the entry of it. A TelemetryCode.
    int32_t writeTo(Profile&) const;
};

void mox_ValidateProfileKey(const ObjectRequest&, const MOX_PropertyDesc&);

// These two answer a TelemetryCode.
int32_t sendProfile(const Profile&, uint32_t operation);
int32_t sendState(Profile, Profile::State);

MOX_Result deleteProfile(const ObjectRequest&, std::string_view name, std::string_view application);

// For a Get; without it the object is refused.
Profile storedProfile(const ObjectRequest&, std::string_view name, std::string_view application);

// Those of one application, or all. When they cannot be read the list becomes that error, and the call ends.
std::vector<Profile> storedProfiles(ListBuilder&, std::optional<std::string_view> application);

} // namespace mox::telemetry
