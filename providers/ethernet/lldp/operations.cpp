// LLDPOperations, and the names of ports, control processors and management interfaces that it takes.
#include "core/requests/extrinsic.h"
#include "platform/ports/ports.h"
#include "platform/switch/switch_records.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/ethernet/lldp/classes.h"
#include "providers/ethernet/lldp/lldp.h"

#include "tarix/ham.h"
#include "tarix/lacp.h"
#include "tarix/port_link.h"

namespace mox {

namespace {

constexpr size_t standbyReplyRoom = 4;

bool hasTwoCps()
{
    const int state = ham_get_state();
    return state > 0 && state & HAM_STANDBY_PRESENT;
}

void refuseIf(const ObjectRequest& request, bool condition, std::string_view text, int32_t code = MOX_INVALID_PARAMETER)
{
    if (condition)
        refuseObject(request, code, text);
}

void validate_portname(const ObjectRequest& request, std::string_view name)
{
    const auto parts = splitList(name, "/");
    const auto slot = parts.size() > 1 ? parseNumber(parts[0]) : std::nullopt;
    const auto port = parts.size() > 1 ? parseNumber(parts[1]) : std::nullopt;
    refuseIf(request, !slot || !port, "Invalid port name. Port name should be of slot/port format.");
    refuseIf(request, *slot < 0 || *port < 0, "Invalid port name. Slot and port should be non-negavtive integers.");
    const SlotPort at{*slot, *port};
    refuseIf(request, !isUserPort(userPortOf(at)) && !isGePortHere(at),
             "Port not found. Please provide a valid port name.");
    int blade = -1;
    refuseIf(request, fGetBladeID(switchHandle(), *slot, &blade) < 0,
             "Invalid Blade. Please provide a vaid port name.");
    refuseIf(request, validate_fc_port(format(is_ge_blade(blade) ? "%d/ge%d" : "%d/%d", *slot, *port).c_str()) < 0,
             "Invalid port name. Operation not allowed on FC port.");
}

void checkTarget(const ObjectRequest& request, const std::string& port, const CpInterface& management)
{
    const auto& [cp, interface] = management;
    if (!port.empty()) {
        refuseIf(request, !cp.empty(), "Invalid input. CP name cannot be used with slot/port");
        refuseIf(request, !interface.empty(), "Invalid input. Physical interface cannot be used with slot/port");
        return validate_portname(request, port);
    }
    refuseIf(request, cp.empty() && interface.empty(), "Port name is missing from the input", MOX_MISSING_KEY);
    refuseIf(request, interface.empty(), interfaceMissing, MOX_MISSING_KEY);
    refuseIf(request, cp.empty(), cpMissing, MOX_MISSING_KEY);
    validate_cpname(request, cp);
    validate_phyintfname(request, interface);
}

int32_t actionOf(const ObjectRequest& request)
{
    constexpr Word<> actions[] = {{"clear-neighbor", 16}, {"reset-statistics", 19}};
    const auto* given = find(request.instance, ZORVANT_LLDPOPERATIONS_ACTION_ID);
    refuseIf(request, !given, "Action is missing from the input", MOX_MISSING_KEY);
    const auto action = valueOfWord(actions, textOf(*given));
    refuseIf(request, !action, "Invalid action. Please use 'clear-neighbor' or 'reset-statistics'");
    return *action;
}

int clear(const ObjectRequest& request, const CpInterface& interface, int32_t action)
{
    const auto record = lldpRequest(action, interface.name);
    if (interface.isOnThisCp())
        return askEthernetService(EthernetMessages::managementClear, record).status;
    interface.requireItsCp(request);
    return askStandbyEthernetService(EthernetMessages::managementClear, record, standbyReplyRoom).status;
}

} // namespace

void validate_cpname(const ObjectRequest& request, std::string_view name)
{
    if (hasTwoCps())
        refuseIf(request, name != "cp0" && name != "cp1",
                 "Invalid CP name. Valid names are cp0 and cp1 for chassis switch");
    else
        refuseIf(request, name != "cp0", "Invalid CP name. Valid name is cp0 for fixed-port switch");
}

void validate_phyintfname(const ObjectRequest& request, std::string_view name)
{
    if (hasTwoCps())
        refuseIf(request, name != "eth0" && name != "eth3",
                 "Invalid management interface name. Valid names are eth0 and eth3 for chassis switch");
    else
        refuseIf(request, name != "eth0",
                 "Invalid management interface name. Valid name is eth0 for fixed-port switch");
}

bool is_standbycp_up()
{
    constexpr int up = HAM_STANDBY_UP | HAM_STANDBY_PRESENT | HAM_SYNCHRONIZED | HAM_HEARTBEAT;
    const int state = ham_get_state();
    return state > 0 && (state & up) == up;
}

std::string thisCpName()
{
    const int number = getThisCPNum();
    if (number < 0) // the request might be carried out on the other control processor
        fail(MOX_FAILED, "Failed to get the number of this CP");
    return format("cp%d", number);
}

bool CpInterface::isOnThisCp() const
{
    return cp == thisCpName();
}

void CpInterface::requireItsCp(const ObjectRequest& request) const
{
    if (!isOnThisCp() && !is_standbycp_up())
        request.refuse(MOX_NOT_FOUND, "Error: Input CP is not up");
}

MOX_Result mox_LLDPOperations(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    constexpr int noSuchInterface = -2;
    if (operation->objects.count > 1)
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    const auto input = methodInput(session, operation, "Zorvant_LLDPOperations");
    if (!input.object)
        return input.result;

    const ObjectRequest request(session, *input.object, MOX_OP_GET); // clients expect failures with this opcode
    const auto text = [&](const MOX_PropertyDesc& of) { return std::string(findText(*input.object, of).value_or("")); };
    const auto port = text(ZORVANT_LLDPOPERATIONS_PORTNAME_ID);
    const CpInterface management{text(ZORVANT_LLDPOPERATIONS_CPNAME_ID),
                                 text(ZORVANT_LLDPOPERATIONS_PHYSICALINTERFACE_ID)};
    checkTarget(request, port, management);
    const int32_t action = actionOf(request);
    const int status = port.empty() ? clear(request, management, action)
                                    : askEthernetService(EthernetMessages::lldpClear, lldpRequest(action, port)).status;
    if (status != 0)
        request.refuse(status, status == noSuchInterface ? "Interface not found" : "Request to backend failed");
    return success();
}

} // namespace mox
