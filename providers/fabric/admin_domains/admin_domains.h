// What the classes of Admin Domains share: reading the domain and the source of its data from a request, and errors.
#pragma once

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/switch/admin_domains.h"
#include "platform/switch/switch_records.h"

namespace mox {

constexpr size_t adNameSize = 64; // including the final NUL

// These look only at how the text begins.
bool isADZero(std::string_view name);
bool isADPhysical(std::string_view name);

// The error record for a code of the zoning service. `otherwise` is the text for a code that the service cannot
// explain.
mox_obj_err_t mox_getADError(int32_t code, const char* otherwise);

// The copy of the Admin Domains that the property "source" names, or the defined one without that property.
AdSource mox_getADTxnSource(const MOX_Instance*);
std::vector<uint8_t> adminDomainsOf(AdSource);

// These find the Admin Domain in the key "id", or else in "name", and refuse a request without either. The first asks
// the platform for the number that belongs to a name.
int32_t mox_validateADInstance(const ObjectRequest&);
std::string mox_getADNameFromRequest(const ObjectRequest&);

void requirePhysicalFabric(const ObjectRequest&);                 // refuses any other Admin Domain of the caller
void requireNewName(const ObjectRequest&, std::string_view name); // refuses names that an Admin Domain cannot get

// The members of an Admin Domain, as the platform writes them.
struct MemberLists {
    std::vector<std::string> switches;
    std::vector<std::string> ports;
    std::vector<std::string> devices;

    bool empty() const { return switches.empty() && ports.empty() && devices.empty(); }
};
struct StoredMembers {
    int32_t status;
    std::optional<MemberLists> lists; // not set when the platform has none stored
};
StoredMembers readMembers(int32_t adminDomain, AdSource);

// Whether the text names a port as "domain,index".
bool mox_isDomainPortPair(std::string_view);

// The members that an association lists.
enum class MemberView { All, Direct, Indirect, Implicit };
MOX_Result enumerateMembers(MOX_Session*, MemberView, int32_t adminDomain, AdSource, MOX_InstanceList* out);

} // namespace mox
