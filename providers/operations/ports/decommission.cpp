// PortDecommission: takes ports out of service without losing frames. If one of the named ports is invalid, none is
// taken out of service.
#include "tarix/decommission.h"

#include "platform/log.h"
#include "platform/ports/port_lists.h"
#include "platform/ports/ports.h"
#include "platform/text/values.h"
#include "providers/operations/ports/classes.h"
#include "providers/operations/ports/failed_ports.h"
#include "tarix/port_features.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

constexpr Word<> portDecomOps[] = {{"port", 1}, {"qsfp-port", portsOfQsfp}};

struct Entry {
    MOX_Instance* input;
    std::string_view type;
    std::string_view name;
    int32_t ports; // the number of ports in the entry; 0 if its type is unknown
    int32_t port;  // -1 if there is no port of that name
};

Entry parse(MOX_Instance& input)
{
    const auto type = findText(input, ZORVANT_PORTDECOMOPERATION_PORTDECOMMISSIONTYPE_ID).value_or("");
    const auto name = findText(input, ZORVANT_PORTDECOMOPERATION_PORTNAME_ID).value_or("");
    const auto place = process_slotport_str(name);
    const int32_t port = userPortOf(place);
    const bool exists = port >= 0 && switchRecord() && port < switchRecord()->userPorts;
    return {&input, type, name, valueOfWord(portDecomOps, type).value_or(0), exists ? port : -1};
}

std::string errorText(const Entry& entry, int32_t port, const char* reason)
{
    constexpr size_t longestType = 31, longestName = 11;
    constexpr SlotPort unknown{-2, -2};
    SlotPort place = placeOf(port);
    if (place.slot < 0) {
        MOX_LOG(Failure, "Error getting slot/port for %d", port);
        place = unknown;
    }
    const auto text =
        format("%s, %s, port %d/%d: %s", std::string(cutText(entry.type, longestType)).c_str(),
               std::string(cutText(entry.name, longestName)).c_str(), place.slot, place.port, reason ? reason : "");
    return std::string(cutText(text, longestPortError));
}

// Whether the port exists, but belongs to another logical switch.
bool isForeign(int32_t port)
{
    const auto* records = chassisRecords();
    return records && port >= 0 && port < fcPortLimit && records->ports[port].flags & PortRecord::VALID &&
           !findPort(port);
}

// Returns why the ports of the entry cannot be taken out of service, or nothing.
std::optional<std::string> faultOf(const Entry& entry)
{
    constexpr char notHere[] = "Port is not present in this LS";
    if (entry.ports == 0)
        return errorText(entry, entry.port, "Invalid decommissioning type");
    if (entry.port < 0)
        return errorText(entry, entry.port, "Invalid port provided");
    if (!usablePort(entry.port))
        return errorText(entry, entry.port, notHere);
    const SlotPort place = *process_slotport_str(entry.name);
    const int32_t first = place.port - place.port % entry.ports;
    for (int32_t i = first; i < first + entry.ports; ++i)
        if (const int32_t port = fchassisUserPortNumber(place.slot, 0, i); isForeign(port))
            return errorText(entry, port, notHere);
    return std::nullopt;
}

void decommission(MOX_Session* session, const Entry& entry, FailedPorts& failed)
{
    const auto report = [&](int32_t port, int32_t code) {
        if (code != 0)
            failed.add({session, *entry.input, MOX_OP_EXTRINSIC},
                       errorText(entry, port, portDecommissionErrorStr(code)));
    };
    if (entry.ports == 1)
        return report(entry.port, portDecommissionRequest(entry.port, 1, -1));
    QsfpDecommissionReply reply{};
    const int32_t code = portDecommissionQsfpRequest(entry.port, 1, -1, &reply);
    const auto hasFailed = [](const auto& member) { return member.code != 0; };
    if (code != QSFP_MEMBERS_FAILED || std::ranges::none_of(reply.members, hasFailed))
        return report(entry.port, code);
    for (const auto& member : reply.members)
        report(member.port, member.code);
}

} // namespace

MOX_Result mox::mox_PortDecomOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    std::vector<Entry> entries;
    if (!forEachInput(session, operation, {.className = ZORVANT_PORTDECOMOPERATION_ID.name},
                      [&](const ObjectRequest& request) { entries.push_back(parse(request.instance)); }))
        return success();

    bool allValid = true;
    for (const auto& entry : entries) {
        if (const auto fault = faultOf(entry)) {
            addOperationError(session, *entry.input, MOX_OP_EXTRINSIC, applicationError(MOX_NOT_FOUND, *fault));
            allValid = false;
        }
    }
    if (!allValid)
        return success();

    FailedPorts failed;
    int32_t ports = 0;
    for (const auto& entry : entries) {
        decommission(session, entry, failed);
        ports += entry.ports;
    }
    failed.answer(*operation, ports);
    return success();
}
