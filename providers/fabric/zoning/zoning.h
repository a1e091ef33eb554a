// Requests to the zoning database, which the switch OS keeps. Zones, zone configurations and aliases are named
// lists of members in it.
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

    // Emptied, for the zoning service to fill.
    ZoneRestStatus* newStatus();
    // Refuses the request when the service has.
    void check(int32_t result) const;
    // What one or both of two properties say that mean the same.
    std::optional<int64_t> agreed(const VersionPair&, const char* conflict) const;

    const int32_t handle;    // of the client's zoning session
    ZoneRestStatus status{}; // of the service's last answer
};

// How the classes of named lists differ.
struct ZoningClass {
    ZoningObjectType type;
    const MOX_PropertyDesc& name;
    const MOX_PropertyDesc& members;
    const char* memberKind;
    const char* nameTooLong;
    const char* membersMissing; // in a Create
    const char* membersEmpty;   // in a Set
    const char* memberInvalid;
};

// A request for one named list.
class ZoningListRequest : public ZoningRequest {
public:
    ZoningListRequest(MOX_Session*, MOX_Instance*, int32_t opcode, const ZoningClass&);

    // As the request gives them. An empty list of one kind, such as no principals, is an entry without text.
    std::span<const MOX_ValueMapEntry> entries() const;
    std::vector<MOX_ValueMapEntry> members() const; // without such entries, unless there is nothing else
    bool hasMembers() const;
    void requireMembers() const; // or an empty list
    // Nothing when one is of another kind, or cannot be a member.
    std::optional<std::string> memberText() const;

    // The service's answers. It takes members as one text, separated by ";".
    int32_t create(const std::string& members); // a list that exists gets them in addition
    int32_t add(const std::string& members);    // to a list that exists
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

// Whether an entry is of the kind, and one member only.
bool isMember(const MOX_ValueMapEntry&, std::string_view kind);
void appendMember(std::string& members, const MOX_ValueMapEntry&);
const char* orNull(const std::string& members);

// The changes of configurations and aliases.
MOX_Result createZoningList(MOX_Session*, MOX_Instance*, const ZoningClass&);
MOX_Result setZoningList(MOX_Session*, MOX_Instance*, const ZoningClass&);
MOX_Result deleteZoningList(MOX_Session*, MOX_Instance*, const ZoningClass&);

// A Get gives no values: clients read the zoning elsewhere. REST replies leave the properties out, instead of
// showing zoning that is empty.
MOX_Result leaveZoningOut(MOX_Instance*);

} // namespace mox
