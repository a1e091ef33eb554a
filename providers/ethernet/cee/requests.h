// What the providers of Ethernet ports, port channels, LLDP and FCoE share.
#pragma once

#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "core/kit/list_values.h"
#include "core/kit/refusals.h"
#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/ethernet_request.h"
#include "platform/ports/port_lists.h"
#include "platform/ports/slot_port_text.h"
#include "platform/text/words.h"
#include "providers/ethernet/cee/interface_requests.h"

namespace mox::inline cee {

// ---- Requests. Functions that refuse a request also end the call, like ObjectRequest::refuse().

// Refuses the request with the code of a service.
[[noreturn]] void mox_err_vyx_print(const ObjectRequest&, int32_t area, std::string_view text, int32_t code);

// Whether the id of an entry is the word or the beginning of it.
bool isNamed(const MOX_ValueMapEntry&, std::string_view word);

// ---- Replies

// Reads the complete records of a reply, at most as many as its count says. Gives no value when there is no reply, or
// when it announces records but ends before the first.
template <typename Record>
std::optional<std::vector<Record>> recordsIn(const EthernetReply& reply, size_t countAt, size_t firstAt, size_t size,
                                             Record (*read)(RecordReader))
{
    auto reader = reply.reader();
    const uint32_t count = reader.at(countAt).u32();
    if (!reader.ok())
        return std::nullopt;
    std::vector<Record> records;
    for (const auto& record : reader.at(firstAt).records(size, count))
        records.push_back(read(record));
    if (count > 0 && records.empty())
        return std::nullopt;
    return records;
}

// ---- Ports

bool isGePortHere(const SlotPort&); // looks in the current logical switch

// The Ethernet ports of the current logical switch; no value when the platform cannot list them.
struct EthernetPort {
    int32_t number;
    SlotPort at;
};
std::optional<std::vector<EthernetPort>> ethernetPorts();
mox_obj_err_t portsNotListed();

// Enables or disables a port and records that in the audit log. A failure is reported on the property.
void enablePortAudited(PropertySet&, int32_t port, bool enable);

} // namespace mox::inline cee
