// Shared by the two classes of telemetry profiles.
#pragma once

#include "providers/monitoring/telemetry/telemetry.h"

namespace mox::telemetry {

using Profile = TelemetryProfileEntry;

// The data of a profile in a request.
struct ProfileRequest {
    std::optional<std::string_view> name;
    std::string_view application;
    std::optional<std::string_view> schemaServer;
    std::optional<std::string_view> streamServer;
    std::optional<std::string_view> feature; // by the name that the service uses
    std::optional<int64_t> interval;

    bool hasAttributes() const { return schemaServer || streamServer || feature || interval; }

    // Checks the data and writes it into an entry. Returns a TelemetryCode.
    int32_t writeTo(Profile&) const;
};

// Returns a server or the feature of a request. A profile without one reads as "", which is no name.
std::optional<std::string_view> givenText(const ObjectRequest&, const MOX_PropertyDesc&);

void mox_ValidateProfileKey(const ObjectRequest&, const MOX_PropertyDesc&);

// Both functions return a TelemetryCode.
int32_t sendProfile(const Profile&, uint32_t operation);
int32_t sendState(Profile, Profile::State);

MOX_Result deleteProfile(const ObjectRequest&, std::string_view name, std::string_view application);

// Reads a profile for a Get. Refuses the object if there is no such profile.
Profile storedProfile(const ObjectRequest&, std::string_view name, std::string_view application);

// Reads the profiles of one application, or all. If they cannot be read, the call ends with an error in the list.
std::vector<Profile> storedProfiles(ListBuilder&, std::optional<std::string_view> application);

} // namespace mox::telemetry
