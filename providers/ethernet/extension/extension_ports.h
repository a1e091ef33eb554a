// What the classes of the extension ports share: their gate, their error records, and the ports themselves.
#pragma once

#include <cstdlib>
#include <memory>

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/ports/gige_ports.h"
#include "platform/ports/slot_port_text.h"
#include "providers/common/slot_port_keys.h"

namespace mox::inline ge {

constexpr char readOnlyGiven[] = "Invalid read-only attribute specified in request";

bool isExtensionSwitch(const MOX_Session*);

// Fails the call of a REST session on a switch without extension ports.
void requireExtensionForRest(const MOX_Session*);

// Errors of the operation that go to the log as well: one found here, and one of the extension manager.
void mox_LogAndAddMoxError(const ObjectRequest&, int32_t code, const std::string& text);
void mox_LogAndAddVyxError(const ObjectRequest&, int32_t code, const std::string& text);
mox_obj_err_t extensionError(int32_t code, std::string_view text);

inline mox_obj_err_t portServiceError(int32_t code, std::string_view text)
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_PLATFORM_PORT);
}

// Ends the slot's call with success: the object has its error.
[[noreturn]] void endRequest();
[[noreturn]] void refuseLogged(const ObjectRequest&, int32_t code, const std::string& text);
[[noreturn]] void refuseAbsentPort(const ObjectRequest&, SlotPort);

// ---- Ports

// The place that the request's keys name, or the end of the request.
SlotPort requestedPlace(const ObjectRequest&, const SlotPortKeys&);

// Whether a user port is a GE port of the current logical switch, and there.
bool isGePort(int32_t port);
GigePort requestedGePort(const ObjectRequest&, const SlotPortKeys&);

// A port as the extension manager knows it.
struct EsmPort {
    SlotPort place;
    int32_t kind;
    int32_t number; // user port

    bool isPresent() const;
    std::string restName() const; // "3/2", or "3/LAN"
};
EsmPort esmPortAt(SlotPort);

// Of each extension slot, the GE ports and the first LAN port.
std::vector<EsmPort> allEsmPorts();

// "lan", "lan0", "lan1"...: the user port, or -1.
int32_t mox_lanPortToUport(std::string_view name, int32_t slot);

// The answer with the iSCSI port in that place, whose class comes with a plug-in module.
constexpr char iscsiPortClass[] = "Zorvant_iSCSIPort";
MOX_InstanceList iscsiPortList(MOX_Session*, const uint8_t* targetWwn, SlotPort);

} // namespace mox::inline ge

namespace mox {

// ---- What a GE port is associated with

MOX_Result createSwitchPortIPKeys(MOX_Session*, const uint8_t* targetWwn, SlotPort, MOX_InstanceList* out);
MOX_Result getIPRoutesPerPort(MOX_Session*, const uint8_t* targetWwn, SlotPort, Detail, MOX_InstanceList* out);

} // namespace mox
