// Zorvant_flexport: ports that run either Fibre Channel or Ethernet.
#include "platform/events.h"
#include "platform/ports/ports.h"
#include "platform/text/words.h"
#include "providers/ethernet/extension/classes.h"
#include "providers/ethernet/extension/extension_ports.h"
#include "tarix/port_config.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// These numbers go unchanged to fportFlexPort as the wanted mode, so they have to stay the ones
// the port service takes.
enum FlexMode : int32_t { ETHERNET = 0, FIBRE_CHANNEL = 1 };
// Used both ways: protocolOf() looks up the word for a mode, and mox_SetPortTypeInstance() the
// mode for a word.
constexpr Word<FlexMode> protocols[] = {{"ethernet", ETHERNET}, {"fibrechannel", FIBRE_CHANNEL}};
constexpr char notRead[] = "Failed to get port config";

struct FlexPort {
    SlotPort place;
    int32_t number;
};

// There is no result for a failure: any number that is not a user port of the Ethernet kind gives
// "fibrechannel".
const char* protocolOf(int32_t port)
{
    return wordOfValue(protocols, isUserPort(port) && hasKind(port, PortRecord::ETHERNET) ? ETHERNET : FIBRE_CHANNEL);
}

// Whether a port can run both protocols; no value when the port service fails.
std::optional<bool> isFlexPort(int32_t port)
{
    uint32_t capabilities[3]{};
    if (fportGetCapBm(switchHandle(), port, capabilities) != 0)
        return std::nullopt;
    // Together with the return above this gives three answers: true, false, and no value. The Get
    // needs the third to choose its error text, while the list treats it like false.
    return PortCapability::flexPort.numberIn(capabilities) != 0;
}

// Puts the error on the object first and then ends the call. With the default result the call
// itself counts as a success, and the client finds the reason only in the object.
[[noreturn]] void refusePort(MOX_Session* session, MOX_Instance& object, const char* text, int32_t result = MOX_SUCCESS)
{
    addObjectError(session, object, libraryError(MOX_INVALID_PORT, text));
    fail(result);
}

FlexPort requestedPort(MOX_Session* session, MOX_Instance& object)
{
    // A missing property is read as empty text, so it goes through the same port check as a
    // malformed one.
    const auto place = process_slotport_str(findText(object, ZORVANT_FLEXPORT_SLOTPORT_ID).value_or(""));
    const int32_t port = userPortOf(place);
    // This check has to come before the dereference of the place below, which is made only for a
    // port number that was accepted.
    if (!isUserPort(port))
        refusePort(session, object, "invalid port number.");
    return {*place, port};
}

void fill(MOX_Session* session, MOX_Instance& object, const FlexPort& port)
{
    set(session, object, ZORVANT_FLEXPORT_SLOTPORT_ID, slotPortText(port.place));
    // The protocol is filled in only when the object already has that property, whereas the slot
    // and port are written every time.
    if (auto* protocol = find(object, ZORVANT_FLEXPORT_PROTOCOL_ID))
        setText(*protocol, protocolOf(port.number));
}

MOX_Result mox_getFlexport(MOX_Session* session, MOX_Instance& object)
{
    const FlexPort port = requestedPort(session, object);
    // Only the return code matters here. The call shows whether the port's configuration can be
    // read, and the words it fills are not looked at.
    uint32_t configuration[4]{};
    if (fportGetCfgBm(switchHandle(), port.number, configuration) != 0)
        refusePort(session, object, notRead, MOX_NO_RESOURCES);
    fill(session, object, port);
    return success();
}

// Returns NULL when the port service fails.
InstancePtr mox_CreateFlexportObjectKeys(MOX_Session* session, int32_t port)
{
    auto object = newObject(session, switchWwn().data(), ZORVANT_FLEXPORT_ID);
    const SlotPort place = placeOf(port);
    // A negative slot means that no place was found for the port number. The list then leaves the
    // port out.
    if (place.slot < 0)
        return nullptr;
    set(session, *object, ZORVANT_FLEXPORT_SLOTPORT_ID, slotPortText(place));
    set(session, *object, ZORVANT_FLEXPORT_PROTOCOL_ID, protocolOf(port));
    return object;
}

// Serves both enumerations. Ports that cannot be read are passed over one by one, and the counts
// at the end decide whether an empty list is an error.
MOX_Result listFlexPorts(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                         Detail detail)
{
    ListBuilder list(session, id, targetWwn, out);
    bool anyFlexPort = false;
    for (const Wwn& wwn : mox_GetFilteredPortList(session, PORTS_USER)) {
        const int32_t port = getPortByPWWN(wwn.data());
        // A port whose capabilities cannot be read is skipped just like one that is no flex port,
        // so it does not count for anyFlexPort either.
        if (!isFlexPort(port).value_or(false))
            continue;
        // Set before the object is made, so that the end of the function can tell "no flex ports"
        // from "flex ports, but none could be read".
        anyFlexPort = true;
        auto object = mox_CreateFlexportObjectKeys(session, port);
        if (!object)
            continue;
        if (detail == Detail::Whole) {
            // A refusal in mox_getFlexport() would end the whole list, so it is caught here. The
            // object's error has to be looked at before the result: an unreadable port gives both,
            // and check() would end the call.
            const auto result = guarded([&] { return mox_getFlexport(session, *object); });
            if (holdsError(object->objectError))
                continue; // a port that cannot be read is not listed
            check(result);
        }
        list.add(std::move(object));
    }
    // Only a REST request for whole objects gets this error, and not when it is for several
    // fabrics. In the other cases a switch without flex ports gives a list without entries.
    if (detail == Detail::Whole && isRestSession(session) && !anyFlexPort && !isForSeveralFabrics(session))
        return list.error(libraryError(MOX_OBJECT_NOT_FOUND, "No ports found in the switch"),
                          MOX_OP_ENUMERATE_INSTANCES);
    // Example: with two flex ports that both fail to be read, the list is empty but anyFlexPort is
    // true, so the client gets this error and not an empty list.
    if (list.size() == 0 && anyFlexPort)
        return list.error(libraryError(MOX_NOT_FOUND, notRead), opcodeOf(detail));
    return list.finish(IfNone::NoEntries);
}

} // namespace

} // namespace mox

MOX_Result mox::mox_EnumerateFlexportInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return listFlexPorts(session, id, targetWwn, out, Detail::Keys);
}

MOX_Result mox::mox_EnumerateFlexportInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    return listFlexPorts(session, id, targetWwn, out, Detail::Whole);
}

MOX_Result mox::mox_GetPortTypeInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    openEventLog();
    const FlexPort port = requestedPort(session, *instance);
    const auto isFlex = isFlexPort(port.number);
    // Covers both "not a flex port" and "capability not read"; the message then depends on whether
    // there was an answer at all.
    if (!isFlex.value_or(false))
        refusePort(session, *instance, isFlex ? "Port is not a flexport." : "Failed to get port capability",
                   MOX_NO_RESOURCES);
    fill(session, *instance, port);
    return success();
}

MOX_Result mox::mox_SetPortTypeInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    // Tested before requestedPort(), which would report a missing property as an invalid port
    // number.
    if (!find(*instance, ZORVANT_FLEXPORT_SLOTPORT_ID))
        refusePort(session, *instance, "invalid property.");
    const FlexPort port = requestedPort(session, *instance);
    set(session, *instance, ZORVANT_FLEXPORT_SLOTPORT_ID, slotPortText(port.place));
    const auto* protocol = find(*instance, ZORVANT_FLEXPORT_PROTOCOL_ID);
    // Without a protocol there is nothing to change, and the request still succeeds.
    if (!protocol)
        return success();
    const auto mode = valueOfWord(protocols, textOf(*protocol), Match::LeadingAnyCase);
    if (!mode)
        return failure(MOX_INVALID_PARAMETER, "Invalid protocol");
    char message[640]{};
    // Any code but 0 is a failure. It becomes an error of the protocol property, with the text
    // that the service left in the buffer, and the call itself still returns success.
    if (const int code = fportFlexPort(switchHandle(), port.number, *mode, message, sizeof message))
        addPropertyError(session, *instance, ZORVANT_FLEXPORT_PROTOCOL_ID, portFailure(code, textOfField(message)));
    return success();
}
