// Requests to the zoning database of the switch OS, in which zones, zone configurations and aliases are named lists of
// members.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/kit/provider.h"
#include "core/kit/version_pair.h"
#include "tarix/zoning.h"

namespace mox {

class ZoningRequest : public ObjectRequest {
public:
    ZoningRequest(MOX_Session*, MOX_Instance*, int32_t opcode);

    // Clears the status and returns it for the zoning service to fill.
    ZoneRestStatus* newStatus();
    // Turns a refusal of the zoning service into the request's error.
    void check(int32_t result) const;
    // The value of two properties with the same meaning. Refuses the request with `conflict` when they differ.
    std::optional<int64_t> agreed(const VersionPair&, const char* conflict) const;

    const int32_t handle;    // identifies the client's zoning session
    ZoneRestStatus status{}; // from the last answer of the zoning service
};

// The properties and error texts of a class of named lists.
struct ZoningClass {
    ZoningObjectType type;
    const MOX_PropertyDesc& name;
    const MOX_PropertyDesc& members;
    const char* memberKind;
    const char* nameTooLong;
    const char* membersMissing; // error text of a Create
    const char* membersEmpty;   // error text of a Set
    const char* memberInvalid;
};

// A request for one named list.
class ZoningListRequest : public ZoningRequest {
public:
    ZoningListRequest(MOX_Session*, MOX_Instance*, int32_t opcode, const ZoningClass&);

    // The members in the request. An entry without text is an empty list of one kind, such as no principal members.
    std::span<const MOX_ValueMapEntry> entries() const;
    std::vector<MOX_ValueMapEntry> members() const; // without entries that have no text, unless there are no others
    bool hasMembers() const;
    void requireMembers() const; // an empty list is accepted
    // The members as one text, separated by ";"; no value when one of them is invalid.
    std::optional<std::string> memberText() const;

    // These change the list and return the zoning service's code. `members` are separated by ";".
    int32_t create(const std::string& members); // adds the members if the list exists
    int32_t add(const std::string& members);    // the list must exist
    int32_t replace(const std::string& members);
    int32_t remove(const std::string& members);
    int32_t removeList();

    const ZoningClass& kind;
    const std::string name;

private:
    int32_t createOnce(const std::string& members);
    int32_t createInBulk(const std::string& members);
    int32_t ofExisting(const ZoneRestStatus& creation, int32_t result);
};

// Reports the results of a bulk call on the objects of the request, and frees the entries.
void zoneSetBulkStatus(MOX_Session*, ZoneBulkStatusEntry* entries, int32_t count);

// Whether the entry is of that kind and holds exactly one member, for which the zoning service has room.
bool isMember(const MOX_ValueMapEntry&, std::string_view kind);
void appendMember(std::string& members, const MOX_ValueMapEntry&);
const char* orNull(const std::string& members);

// The operations of zone configurations and aliases.
MOX_Result createZoningList(MOX_Session*, MOX_Instance*, const ZoningClass&);
MOX_Result setZoningList(MOX_Session*, MOX_Instance*, const ZoningClass&);
MOX_Result deleteZoningList(MOX_Session*, MOX_Instance*, const ZoningClass&);

// A Get of zoning objects returns no values, because clients read the zoning elsewhere. REST replies omit the
// properties instead of showing empty zoning.
MOX_Result leaveZoningOut(MOX_Instance*);

} // namespace mox
