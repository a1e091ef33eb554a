// Shared by the operations on groups and by pausing.
#pragma once

#include "platform/text/words.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_policies.h"

namespace mox {

using Group = QMTGroupRecord;
using MemberField = char[MD_MEMBER_LIST_SIZE];

constexpr Word<> featureNames[] = {{"PORTNAME", Group::PORT_NAME}, {"NODEWWN", Group::NODE_WWN}};
constexpr Word<> restFeatureNames[] = {{"port-name", Group::PORT_NAME}, {"node-wwn", Group::NODE_WWN}};
constexpr char noFeature[] = "N/A"; // what a group without a pattern shows
constexpr size_t longestShownPattern = 32;
constexpr char noPredefinedGroups[] = "Default Group Not Present";
constexpr char conversionFailed[] = "MDd format conversion failed";

// Whether the library stores members of this type as port indexes. Clients see them by slot and port.
inline bool hasPortIndexes(int32_t type)
{
    return type == MD_PORTS || type == MD_SFPS;
}

// Whether clients see members of this type by slot and port, though the library does not store them as port indexes.
inline bool isShownBySlot(int32_t type)
{
    return type == MD_GE_PORTS || type == MD_ETHERNET_PORTS;
}

// Returns the name of a group type, which differs for REST sessions. Empty for an unknown type.
std::string_view pelkGetGroupType(const ObjectRequest&, int32_t type);

std::string mox_getQMTGroupKey(const ObjectRequest&);

// Refuses the request if the list of predefined groups cannot be read.
bool isPredefinedGroup(const ObjectRequest&, const std::string& name);

// Converts port indexes to "slot/port". Returns 0, or the library's code.
int convertToSlots(std::string& members);

// Sets the property to a list of members, given as the library's text. Ranges are spelled out.
void listMembers(PropertyGet&, std::string members, int32_t type, const std::string& mapId, bool asSlotAndPort);

} // namespace mox
