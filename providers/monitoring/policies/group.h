// What reading, creating and changing groups, and pausing, share.
#pragma once

#include "platform/text/words.h"
#include "providers/monitoring/monitoring_library.h"
#include "tarix/md_policies.h"

namespace mox {

using Group = QMTGroupRecord;
using MemberField = char[MD_MEMBER_LIST_SIZE];

constexpr Word<> featureNames[] = {{"PORTNAME", Group::PORT_NAME}, {"NODEWWN", Group::NODE_WWN}};
constexpr Word<> restFeatureNames[] = {{"port-name", Group::PORT_NAME}, {"node-wwn", Group::NODE_WWN}};
constexpr size_t longestShownPattern = 32;
constexpr char noPredefinedGroups[] = "Default Group Not Present";
constexpr char conversionFailed[] = "MDd format conversion failed";

// The library keeps the members of these types as port indexes.
inline bool hasPortIndexes(int32_t type)
{
    return type == MD_PORTS || type == MD_SFPS;
}

// Of these, too, clients see slot and port.
inline bool isShownBySlot(int32_t type)
{
    return type == MD_GE_PORTS || type == MD_ETHERNET_PORTS;
}

// In the session's words; empty for none.
std::string_view pelkGetGroupType(const ObjectRequest&, int32_t type);

std::string mox_getQMTGroupKey(const ObjectRequest&);

// Without a list of the predefined groups the request is refused.
bool isPredefinedGroup(const ObjectRequest&, const std::string& name);

// From port indexes to "slot/port". 0, or the library's answer; the text is empty then.
int convertToSlots(std::string& members);

// The property becomes a list of the members in the library's text, with ranges spelled out.
void listMembers(PropertyGet&, std::string members, int32_t type, const std::string& mapId, bool asSlotAndPort);

} // namespace mox
