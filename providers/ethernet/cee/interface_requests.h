// What is asked of the Ethernet service about one interface, be it an Ethernet port or a GE port.
#pragma once

#include <optional>

#include <mox/instance.h>

#include "platform/ethernet_request.h"

namespace mox::inline cee {

// An error in the name of a service: the library's half is all zero.
mox_obj_err_t serviceError(int32_t code, std::string_view text, int32_t area);

// ---- LLDP

enum class LldpSubject : int32_t { Global = 1, Interface = 4 };
EthernetReply askAboutInterface(const std::string& interface, LldpSubject);

EthernetReply enableLldp(const std::string& interface, bool enable);
EthernetReply setDcbxVersion(const std::string& interface, uint16_t version);

// An empty name is no profile. After a failure the interface has the one that it had.
EthernetReply replaceLldpProfile(const std::string& interface, std::string_view profile);

// ---- Port channels

// The port channel that an interface belongs to: empty for none, and nothing when the switch OS does not say.
std::optional<std::string> channelOfInterface(const std::string& interface);

// 0, or the service's status. The timeout is 1 short, 0 long; -1 leaves either value as it is.
int changeMembership(const std::string& channel, const std::string& interface, int32_t timeout, int32_t priority = -1);

// For EthernetMessages::channelMember, with the timeout alone.
RecordWriter memberRequest(std::string_view channel, std::string_view interface, int32_t timeout);

} // namespace mox::inline cee
