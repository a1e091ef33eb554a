// What the classes of the extension ports share: checks, error records, and the ports themselves.
#pragma once

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/ports/gige_ports.h"
#include "platform/ports/slot_port_text.h"
#include "providers/common/slot_port_keys.h"

namespace mox::inline ge {

constexpr char readOnlyGiven[] = "Invalid read-only attribute specified in request";

bool isExtensionSwitch(const MOX_Session*);

// Fails the call of a REST session on a switch without extension ports.
void requireExtensionForRest(const MOX_Session*);

// These report an error on the operation and write it to the log. The first is for errors found here, the second for
// those of the extension manager.
void mox_LogAndAddMoxError(const ObjectRequest&, int32_t code, const std::string& text);
void mox_LogAndAddVyxError(const ObjectRequest&, int32_t code, const std::string& text);
mox_obj_err_t extensionError(int32_t code, std::string_view text);

// Ends the call with success, after an error has been reported on the object.
[[noreturn]] void endRequest();
[[noreturn]] void refuseLogged(const ObjectRequest&, int32_t code, const std::string& text);
[[noreturn]] void refuseAbsentPort(const ObjectRequest&, SlotPort);

// ---- Ports

// The slot and port that the request's keys name. Refuses the request when they are not valid.
SlotPort requestedPlace(const ObjectRequest&, const SlotPortKeys&);

GigePort requestedGePort(const ObjectRequest&, const SlotPortKeys&);

// A port in the numbering of the extension manager.
struct EsmPort {
    SlotPort place;
    int32_t kind;
    int32_t number; // user port

    bool isPresent() const;
    std::string restName() const; // "3/2", or "3/LAN"
};
EsmPort esmPortAt(SlotPort);

// The GE ports and the first LAN port of each extension slot.
std::vector<EsmPort> allEsmPorts();

// Finds the user port for a name such as "lan", "lan0" or "lan1"; -1 when there is none.
int32_t mox_lanPortToUport(std::string_view name, int32_t slot);

// A list with the iSCSI port at that place. A plug-in module has to provide the class.
constexpr char iscsiPortClass[] = "Zorvant_iSCSIPort";
MOX_InstanceList iscsiPortList(MOX_Session*, const uint8_t* targetWwn, SlotPort);

} // namespace mox::inline ge

namespace mox {

// ---- Associations of GE ports

// Lists the port's IP interfaces: whole objects, not only their keys.
MOX_Result createSwitchPortIPKeys(MOX_Session*, const uint8_t* targetWwn, SlotPort, MOX_InstanceList* out);
MOX_Result getIPRoutesPerPort(MOX_Session*, const uint8_t* targetWwn, SlotPort, Detail, MOX_InstanceList* out);

} // namespace mox
