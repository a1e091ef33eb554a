// PortOperation: binds and unbinds port addresses and resets statistics, port by port. If one port fails, the next ones
// are still handled.
#include "platform/log.h"
#include "platform/ports/gige_ports.h"
#include "platform/ports/port_lists.h"
#include "platform/ports/ports.h"
#include "platform/switch/hardware.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "providers/operations/ports/classes.h"
#include "providers/operations/ports/failed_ports.h"
#include "tarix/chassis.h"
#include "tarix/counter_reset.h"
#include "tarix/ge_port.h"
#include "tarix/port_address.h"
#include "tarix/port_state.h"
#include "tarix/product.h"
#include "tarix/trunk.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

// An input object while it is being handled.
struct Turn {
    void fail(std::string_view text) const { failed.add(request, text); }
    void failBefore(std::string_view text) const { fail(std::string(text) + name); } // puts the text before the name

    const ObjectRequest& request;
    FailedPorts& failed;
    std::string name;
    int32_t port = -1;
};

std::string addressError(int32_t code)
{
    const char* text = nullptr;
    fportAddressGetErrorMsg(switchHandle(), code, &text);
    return std::string(orEmpty(text));
}

void bindAddress(const Turn& turn, uint16_t address, bool isAutomatic)
{
    int holder = -1;
    const int32_t code = fportAddressBind(switchHandle(), turn.port, address, isAutomatic, &holder);
    if (code == 0)
        return MOX_LOG(Trace, "successful bind operationon port :%s", turn.name.c_str());
    if ((code != ADDRESS_IN_USE && code != ADDRESS_ALREADY_BOUND) || holder == -1)
        return turn.failBefore(addressError(code) + ", port: ");
    const SlotPort place = placeOf(holder);
    turn.fail(format("%s The area is assigned to port %d/%d", addressError(code).c_str(), place.slot, place.port));
}

void bind(const Turn& turn)
{
    constexpr const char* wrongFormat = "userportaddress should be of this format 0x5A29, port:";
    if (fportICLPort(switchHandle(), turn.port))
        return turn.failBefore("Operation is not supported on ICL ports, port:");
    const auto automatic = findInteger(turn.request.instance, ZORVANT_PORTOPERATION_AUTOBIND_ID);
    if (!automatic)
        return turn.failBefore("Auto-bind value is absent, port:");
    if (!isBoolean(*automatic))
        return turn.failBefore("Invalid value for auto-bind, port:");
    if (DAA_ENABLED() == 1 && *automatic)
        return turn.failBefore("Auto mode is not supported when DAA mode is enabled, port:");

    const auto* given = find(turn.request.instance, ZORVANT_PORTOPERATION_USERPORTADDRESS_ID);
    if (!given)
        return turn.failBefore("userportaddress value is absent, port:");
    const auto text = textOf(*given);
    if (text.empty())
        return turn.failBefore("Invalid userportaddress value, port:");
    if (text.size() != sizeof "0x5A29" - 1)
        return turn.failBefore(wrongFormat);
    if (!matchesWord(text, "0x", Match::LeadingAnyCase))
        return turn.failBefore("userportaddress should have hex value preceeded by 0x, port:");
    const auto address = parseHex<uint16_t>(text, HexPrefix::Required);
    if (!address)
        return turn.failBefore(wrongFormat);
    bindAddress(turn, *address, *automatic);
}

void unbind(const Turn& turn)
{
    if (fportICLPort(switchHandle(), turn.port))
        return turn.failBefore("Operation not supported on ICL ports,port:");
    if (trunkAreaValid(turn.port))
        return turn.failBefore("Operation not supported on a member of trunk group, port:");
    if (const int32_t code = fportAddressUnbind(switchHandle(), turn.port))
        turn.failBefore(addressError(code) + ", port:");
}

void resetStatistics(const Turn& turn)
{
    const auto fail = [&](int32_t code, const char* text) {
        addPropertyError(turn.request.session, turn.failed.add(turn.request), ZORVANT_PORTOPERATION_PORTNAME_ID,
                         portFailure(code, text));
    };
    if (const int32_t code = portClrStatsAudit(turn.port, false))
        return fail(code, "Failed to reset port statistics");
    if (const int32_t code = fport64ClearErrs(switchHandle(), turn.port); code < 0)
        return fail(code, "Failed to reset port error counters");
    console_printf(" \n port-reset-stats successful\n");
}

void resetGeStatistics(const Turn& turn)
{
    const uint32_t flags = turn.request.session->flags;
    if (!IsESMCapableFCIPSwitch(flags) && flags != 0)
        return turn.fail("This operation is only supported on Extension Platform.");
    if (const int32_t code = portClrStatsAudit(turn.port, true))
        turn.fail(format("GE Port %s reset statistics failed: %d.", turn.name.c_str(), code));
}

constexpr struct {
    const char* word;
    bool onGePort;
    void (*run)(const Turn&);
} operations[] = {
    {"port-address-bind", false, bind},
    {"port-address-unbind", false, unbind},
    {"port-reset-statistics", false, resetStatistics},
    {"extension-ge-port-reset-statistics", true, resetGeStatistics},
};

// Returns why a slot cannot have ports to work on, or NULL if it can.
const char* validate_slot(int32_t slot)
{
    constexpr int32_t lastCpSlot = 2;
    const int32_t slots = mox_getNumOfSlots();
    if (slots < 0)
        return "\nUnable to get total number of slots";
    if (isPizzaBoxType(sysconModel()))
        return nullptr;
    if (slot <= 0 || slot > slots)
        return "Invalid slot number";
    return slot <= lastCpSlot ? "Operation not permitted on CP blades" : nullptr;
}

void operate(const ObjectRequest& request, FailedPorts& failed)
{
    constexpr size_t longestName = 63;
    Turn turn{request, failed};
    const auto type = findText(request.instance, ZORVANT_PORTOPERATION_PORTOPERATIONTYPE_ID);
    if (!type)
        return turn.fail("Missing or Invalid operation type enum value used");
    const auto* operation = findWord(operations, *type);
    if (!operation)
        return turn.fail(cutText("Invalid operation type enum value used: " + std::string(*type), longestPortError));

    const auto name = findText(request.instance, ZORVANT_PORTOPERATION_PORTNAME_ID);
    if (!name)
        return turn.fail("Missing property name");
    turn.name = cutText(*name, longestName);
    const auto place = process_slotport_str(*name);
    if (!place)
        return turn.failBefore("Incorrect slot port format, port:");
    if (const char* fault = validate_slot(place->slot)) {
        addObjectError(request.session, request.instance, libraryError(MOX_INVALID_PARAMETER, fault));
        return turn.failBefore("Incorrect value for slot, port: ");
    }
    turn.port = (operation->onGePort ? fswitchGeUserPortNumber : fchassisUserPortNumber)(place->slot, 0, place->port);
    if (turn.port < 0 || !switchRecord() || turn.port >= switchRecord()->userPorts)
        return turn.failBefore("Invalid port number, port:");
    if (operation->onGePort ? !findGePort(turn.port) : !usablePort(turn.port))
        return turn.fail(format("Invalid port:%s, Port not present on this LS", turn.name.c_str()));
    operation->run(turn);
}

} // namespace

MOX_Result mox::mox_PortOpeartion(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    FailedPorts failed;
    int32_t ports = 0;
    const auto next = [&](const ObjectRequest& request) {
        ++ports;
        operate(request, failed);
    };
    if (forEachInput(session, operation, {.className = ZORVANT_PORTOPERATION_ID.name}, next))
        failed.answer(*operation, ports);
    return success();
}
