// Requests to the Ethernet service about LLDP and port channels. An interface is an Ethernet port or a GE port.
#pragma once

#include <optional>

#include <mox/instance.h>

#include "platform/application_error.h"
#include "platform/ethernet_request.h"

namespace mox::inline cee {

// ---- LLDP

constexpr size_t longestLldpName = 32;

enum class LldpQuery : int32_t {
    Global = 1,
    Profile = 2,
    Profiles = 3,
    Interface = 4,
    Neighbours = 6,
    Neighbour = 8,
    AllCounters = 12,
    Counters = 13,
};
EthernetReply queryLldp(LldpQuery, std::string_view name);

// The message for queries, and for requests that clear counters or neighbours.
RecordWriter lldpRequest(int32_t subject, std::string_view name = {});

EthernetReply enableLldp(const std::string& interface, bool enable);
EthernetReply setDcbxVersion(const std::string& interface, uint16_t version);

// Replaces the interface's LLDP profile. An empty name only removes it. After a failure the interface has its old
// profile.
EthernetReply replaceLldpProfile(const std::string& interface, std::string_view profile);

// ---- Port channels

// The port channel of an interface; no value when it is in none.
std::optional<std::string> channelOfInterface(const std::string& interface);

// Changes the settings of a member. Returns 0 or the service's status. A timeout of 1 is short, 0 is long; -1 leaves
// the timeout or the priority unchanged.
int changeMembership(const std::string& channel, const std::string& interface, int32_t timeout, int32_t priority = -1);

// A message for EthernetMessages::channelMember that changes only the timeout.
RecordWriter memberRequest(std::string_view channel, std::string_view interface, int32_t timeout);

} // namespace mox::inline cee
