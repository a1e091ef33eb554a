// What the router's settings share.
#pragma once

#include "providers/fcr/router_service.h"
#include "providers/fcr/settings/classes.h"

namespace mox::fcr {

// ---- Aliases of fabrics (edge_alias.cpp)

constexpr size_t longestAlias = 30;
constexpr char aliasTooLong[] = "Max length of alias name is 30. Please enter valid alias name.";
constexpr char aliasesNotRead[] = "Failed to fetch aliases";
constexpr char invalidListData[] = "Invalid list data";

struct Aliases : Listing<IswAlias> {
    Aliases() : Listing(iswu_cli_get_alias_name_for_all_fabrics) {}
    std::optional<std::string_view> of(int32_t fabricId) const;
};

// Checks the current property's text and stores it as the fabric's alias. Refuses the request on any error.
void nameFabric(const PropertySet&, int32_t fabricId);
// Stores a fabric's alias. An empty name removes it.
std::optional<mox_obj_err_t> storeAlias(int32_t fabricId, std::string_view name);

// ---- LSAN tags (lsan_tags.cpp)

constexpr char tagsNotRead[] = "Error retrieving lsan tags";

struct Tags {
    int32_t status = 0;
    bool missing = true;
    std::vector<std::string> enforce;
    std::vector<std::string> speed; // at most one

    size_t size() const { return enforce.size() + speed.size(); }
};
// Which entries of the router's list are read: as many as its count says, or all.
enum class TagSlots { Counted, All };
Tags readTags(TagSlots = TagSlots::All);

// These replace the current tags by those of the property. On an error the current tags stay, and the request is
// refused.
void replaceEnforceTags(const PropertySet&, const Tags& current);
void replaceSpeedTag(const PropertySet&, const Tags& current);

// ---- Checks before a change; each refuses the request when it fails

void requireSwitchStatus(const ObjectRequest&, std::optional<int32_t> code = {}); // without a code: the monitor's own
void requireDisabledSwitch(const PropertySet&);
void requireBaseSwitch(const ObjectRequest&);

// ---- Proxy slots and translate domains: lists that only the base switch has

constexpr int32_t nothingConfigured = 0x900f3;
constexpr char notRetrieved[] = "Failed to retrieve configuration";
constexpr char dataNotFound[] = "Requested data not found";
constexpr char notConfigured[] = "Configuration does not exist";
constexpr char operationFailed[] = "Operation failed";
constexpr char unknownReason[] = "Operation failed due to unknown reason.";

// These read a number that the request must have.
uint16_t mox_ValidateAndGetFabricId(const ObjectRequest&, const MOX_PropertyDesc& key);
uint8_t mox_ValidateAndGetDomainId(const ObjectRequest&, const MOX_PropertyDesc&);

// Answers a Get where only the base switch has values.
MOX_Result showNoValues(MOX_Instance&);

// Lists an object for each record that `read` returns.
template <typename Record, size_t count, typename Read>
MOX_Result listConfigured(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                          Read read, const FillRule<Record> (&rules)[count])
{
    ListBuilder list(session, id, targetWwn, out);
    if (!is_base_switch_on())
        return list.finish(IfNone::AddEmptyList);
    const Listing<Record> records = read();
    if (records.status != 0)
        return list.error(libraryError(records.status, notRetrieved), MOX_OP_ENUMERATE_INSTANCES);
    for (const Record& record : records)
        list.add(record, rules);
    return list.finish(IfNone::AddEmptyList);
}

} // namespace mox::fcr
