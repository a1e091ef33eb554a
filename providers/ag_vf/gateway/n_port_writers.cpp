// Adds and removes the configured and the preferred F-ports of an N-port.
#include "providers/ag_vf/gateway/n_port.h"
#include "tarix/records.h"

namespace mox {
namespace {

// Changes the configured and preferred F-ports of an N-port from lists given as text. Each of the
// four writers passes a function to withFPorts, which checks the N-port, parses the text and then
// calls that function with the ports. The adding writers check all ports first, join them with the
// ports already there and hand the service the complete list in one call; the deleting ones hand
// over just the ports to remove. Failures with a text of their own mostly go through this function
// and carry AG_FAILED.
MOX_Result refused(std::string_view text)
{
    return failure(AG_FAILED, text);
}

MOX_Result alreadyMapped()
{
    // Has a code of its own instead of AG_FAILED, so callers can tell this case from the other
    // refusals.
    return failure(AG_ALREADY_MAPPED, "F-port is already mapped to an N-Port");
}

MOX_Result tooMany()
{
    return refused("Exceeds maximum F_Ports supported");
}

// Checks the N-port and reads the list of F-ports, then calls `write` with both. An empty list changes nothing, unless
// it replaces another.
MOX_Result withFPorts(int32_t nPort, std::string_view text, auto write, bool replaces = false)
{
    const auto configuration = configurationOf(nPort);
    if (!configuration)
        return refused("Unable to get Nport configuration");
    if (!configuration->isNPort())
        return refused("Invalid NPort");
    const auto fPorts = mox_agParsePortList(text);
    if (!fPorts)
        return refused(invalidFPortList);
    // An empty list ends in success before `write` runs. When replacing, it has to get through,
    // since writing no ports is how the old ones are cleared.
    return fPorts->empty() && !replaces ? success() : write(*fPorts);
}

MOX_Result checkFPort(int32_t nPort, int32_t fPort)
{
    const auto configuration = configurationOf(fPort);
    if (!configuration)
        return refused("Unable to get Fport configuration");
    return configuration->isNPort() || fPort == nPort ? refused("Cannot map NPorts to Nport") : success();
}

MOX_Result checkMappable(int32_t nPort, int32_t fPort, Mapping mapping)
{
    if (const auto result = checkFPort(nPort, fPort); failed(result))
        return result;
    // The answer has three cases: negative is a failure, 1 leads to a look at the record of the
    // F-port, and with anything else there is no record to fetch.
    const int isMapped = agd_is_port_mapped(fPort);
    if (isMapped < 0)
        return refused("Unable to validate FPort");
    const Allocated<AgFPortInfo> info(isMapped == 1 ? agd_get_fport_info(fPort) : nullptr);
    const int32_t present = nPortsOf(info).configured;
    if (present == AG_NO_PORT)
        return success();
    if (present != nPort)
        return alreadyMapped();
    // The F-port already belongs to this N-port. Replace may list it again, but Add fails if the
    // mapping is static. If it is not static, Add passes here and is stopped later, when the port
    // turns up among the configured ones.
    return mapping == Mapping::Add && info->isStatic == 1 ? agFailure(AG_STATICALLY_MAPPED) : success();
}

void append(AgPorts& ports, const AgPorts& further)
{
    // `further` must be another list than `ports`, because inserting a vector's own range into it
    // is undefined.
    ports.insert(ports.end(), further.begin(), further.end());
}

MOX_Result outcomeOfPreferring(const ObjectRequest& request, int code)
{
    if (code == AG_PREFERRED_IN_OTHER_GROUP && !request.isRest())
        return refused("Primary and Preferred N-port should be in same port group. Port mapping will be created only "
                       "for primary port");
    // Zero and positive codes count as success. For REST, the code for another port group has no
    // special text and is judged here by its sign as well.
    return code >= 0 ? success() : refused(agText(code, AG_ANY_OPERATION));
}

} // namespace

std::optional<AgPorts> preferredFPortsOf(int32_t nPort)
{
    // The list points into this buffer, which ends with the call, so the ports are returned as a
    // list of their own. No value means that the service failed; an N-port without preferred
    // F-ports gives an empty list, and callers rely on the difference.
    uint8_t room[fcPortLimit];
    AgPortList list{0, room};
    return aglib_getprefnport(nPort, &list) == 0 ? std::optional(portsOf(list)) : std::nullopt;
}

MOX_Result checkFPorts(int32_t nPort, const AgPorts& fPorts)
{
    for (const int32_t fPort : fPorts)
        if (const auto result = checkFPort(nPort, fPort); failed(result))
            return result;
    return success();
}

bool checkForSameMapping(const AgPorts& some, const AgPorts& others)
{
    // {1, 2} and {2, 3} share port 2 and give true. If either list is empty, the result is false.
    return std::ranges::find_first_of(some, others) != some.end();
}

MOX_Result addFPortsToMapping(int32_t nPort, std::string_view text, Mapping mapping)
{
    const auto write = [&](AgPorts fPorts) {
        // All ports are checked before the one write below, so a bad port at the end of the list
        // leaves the mapping as it was.
        for (const int32_t fPort : fPorts)
            if (const auto result = checkMappable(nPort, fPort, mapping); failed(result))
                return result;
        const Allocated<AgNPortInfo> info(agd_get_nport_info(nPort));
        if (!info)
            return refused("Unable to get current configuration");
        const auto kept = mapping == Mapping::Add ? configuredFPortsOf(*info) : AgPorts();
        if (checkForSameMapping(kept, fPorts))
            return alreadyMapped();
        // The service gets the complete new list, so leaving out the kept ports would unmap them.
        // Adding 3 to {1, 2} writes {3, 1, 2}, and the limit below applies to all three. With
        // Replace, `kept` is empty and just the new ports are written.
        append(fPorts, kept);
        if (exceedsPhysicalPorts(fPorts.size()))
            return tooMany();
        const int code = agd_portcfgnporttopo(nPort, bytesOf(fPorts), fPorts.size());
        if (code == AG_FAILED)
            return refused("Failed to configure N-F Map");
        return code == 0 ? success() : refused("One or more F-Ports are already configured to N_Port");
    };
    return withFPorts(nPort, text, write, mapping == Mapping::Replace);
}

MOX_Result delMappedFPorts(int32_t nPort, std::string_view text)
{
    return withFPorts(nPort, text, [&](const AgPorts& fPorts) {
        int refusedPort = 0;
        const int code = agd_mapdel(nPort, fPorts.data(), fPorts.size(), &refusedPort);
        const bool isRefusal = code == AG_NOT_MAPPED || code == AG_MAPPED_ELSEWHERE || code == AG_UNMAPPING_STATIC;
        return isRefusal ? agFailure(code) : success();
    });
}

MOX_Result addPreferredFPorts(const ObjectRequest& request, int32_t nPort, std::string_view text)
{
    return withFPorts(nPort, text, [&](AgPorts fPorts) {
        if (const auto result = checkFPorts(nPort, fPorts); failed(result))
            return result;
        const auto current = preferredFPortsOf(nPort);
        if (!current)
            return refused("Unable to get prefnport information");
        // One port that is already preferred refuses the whole list. This is why replacePreferred
        // passes only the ports that are new.
        if (checkForSameMapping(*current, fPorts))
            return refused(invalidFPortList);
        append(fPorts, *current);
        if (exceedsPhysicalPorts(fPorts.size()))
            return tooMany();
        return outcomeOfPreferring(request, aglib_setprefnport(nPort, fPorts.data(), fPorts.size()));
    });
}

MOX_Result delPreferredFPorts(int32_t nPort, std::string_view text)
{
    // Unlike adding, this passes just the ports to remove, without the current list and without
    // checking each port.
    return withFPorts(nPort, text, [&](const AgPorts& fPorts) {
        return aglib_delprefnport(nPort, fPorts.data(), fPorts.size()) == 0
                   ? success()
                   : refused("Unable to delete the preferred N_Port for F_Port[s]");
    });
}

} // namespace mox
