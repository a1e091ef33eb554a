// What the classes of Admin Domains share: how a request names a domain and a copy of the data, and their errors.
#pragma once

#include "core/kit/enumeration.h"
#include "platform/switch/admin_domains.h"
#include "providers/fabric/answers.h"

namespace mox {

constexpr size_t adNameSize = 64; // with the NUL

// By how a text begins.
bool isADZero(std::string_view name);
bool isADPhysical(std::string_view name);

// The zoning service's text for the code, else the given one.
mox_obj_err_t mox_getADError(int32_t code, const char* otherwise);

// The copy that the property "source" names; else the defined one.
AdSource mox_getADTxnSource(const MOX_Instance*);
std::vector<uint8_t> adminDomainsOf(AdSource);

// These refuse the request when it names no Admin Domain, by "id" or else by "name". The first asks the platform
// for the number of a name.
int32_t mox_validateADInstance(const ObjectRequest&);
std::string mox_getADNameFromRequest(const ObjectRequest&);

void requirePhysicalFabric(const ObjectRequest&); // as the request's own Admin Domain

// Members as the platform spells them.
struct MemberLists {
    std::vector<std::string> switches;
    std::vector<std::string> ports;
    std::vector<std::string> devices;

    bool empty() const { return switches.empty() && ports.empty() && devices.empty(); }
};
struct StoredMembers {
    int32_t status;
    std::optional<MemberLists> lists; // none when the platform keeps none
};
StoredMembers readMembers(int32_t adminDomain, AdSource);

// "domain,index"
bool mox_isDomainPortPair(std::string_view);

// The associations that list members.
enum class MemberView { All, Direct, Indirect, Implicit };
MOX_Result enumerateMembers(MOX_Session*, MemberView, int32_t adminDomain, AdSource, MOX_InstanceList* out);

} // namespace mox
