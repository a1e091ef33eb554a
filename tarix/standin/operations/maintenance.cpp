// Maintenance of QSFPs, slots and the extension service.
#include "tarix/blades.h"
#include "tarix/decommission.h"
#include "tarix/esm_maintenance.h"
#include "tarix/port_features.h"
#include "tarix/slots.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/operations/diagnostics.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/rights.h"

using namespace tarix;

namespace {

// Both rights tables below take this map, so a change here alters what these two roles may do with
// slots as well as with ports.
const std::map<std::string, Access> notTheirTask = {{"securityadmin", Access::Observe}, {"zoneadmin", Access::Observe}};

const ClassRights slotRights({"Zorvant_slotconfig", "Zorvant_pciehealth", "Zorvant_ExtnCfgParams"}, Context::Chassis,
                             notTheirTask);
const ClassRights portRights({"Zorvant_PortDiag", "Zorvant_PortDiagOperation", "Zorvant_PortOperation",
                              "Zorvant_PortDecomOperation", "Zorvant_PortchannelOperations", "Zorvant_ExtnTnlCfgParams",
                              "Zorvant_DeviceManagement"},
                             Context::LogicalSwitch, notTheirTask);

// Common end of the extension requests that succeed. It replaces the last text, so that what an
// earlier request left there is not taken for the answer to this one.
int extensionDone(const std::string& what)
{
    note(Event::Sent, "esm " + what);
    lastEsmText() = "Operation succeeded";
    return 0;
}

int noExtensionBlade(int slot)
{
    return esmRefusal("Slot " + std::to_string(slot) + " has no extension blade");
}

} // namespace

// Any port of a QSFP will do as the argument, because the request always goes to the whole group
// it belongs to.
int portDecommissionQsfpRequest(int port, int first, int second, QsfpDecommissionReply* reply)
{
    return ports::configure(__func__, port, [&](const Port& found) {
        int code = 0;
        for (int i = 0; i < portsOfQsfp; i++) {
            // Steps back to the first port of the QSFP, then forward by i. With four ports to a
            // QSFP, port 22 at place 6 of its slot gives 22 - 2 = 20, so the members are 20 to 23.
            const int member = port - found.portInSlot % portsOfQsfp + i;
            reply->members[i] = {member, portDecommissionRequest(member, first, second)};
            // A member that fails does not end the loop. The reply keeps the code of each member,
            // and the caller gets one code for the group.
            if (reply->members[i].code != 0)
                code = QSFP_MEMBERS_FAILED;
        }
        return code;
    });
}

const char* portDecommissionErrorStr(int code)
{
    // The text belongs to the thread and is reused, so a caller has to copy it before asking for
    // another code on the same thread.
    thread_local char text[64];
    printPortDecommissionErrorStr(code, text, sizeof text);
    return text;
}

void slotManualPoweroffSet(int slot, int byHand)
{
    const Call call(__func__);
    // As this is a set, giving a slot the state it already has changes nothing.
    auto& slots = model().part<Diagnostics>().slotsPoweredOffByHand;
    if (byHand)
        slots.insert(slot);
    else
        slots.erase(slot);
}

void emUpdatePersistentBmp(int slot, int off)
{
    const Call call(__func__);
    note(Event::Logged, "slot " + std::to_string(slot) + (off ? " stays off" : " stays on"));
}

void restore_slot_to_portCfgDefault(int slot)
{
    const Call call(__func__);
    // Handed to each portCfgDefault call and then dropped. The results are ignored too, so one
    // port that refuses does not keep the rest of the slot from being reset.
    PortConfigText text{};
    for (const auto& [number, port] : model().ports)
        if (port.slot == slot)
            portCfgDefault(number, &text, false, 0, 0);
}

void hasm_update_bid(int slot, int bladeId)
{
    const Call call(__func__);
    note(Event::Sent, "hasm slot " + std::to_string(slot) + " blade " + std::to_string(bladeId));
}

// The first condition that applies decides the answer. The checks go from the slot to its blade
// and then to the chassis, so a vacant slot is reported as vacant even with a single processor.
int em_syshealth_slotpcitest(int slot, int, int, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& units = model().part<Inventory>().units;
    const auto found = units.find({EM_CLASS_BLADE, slot});
    if (found == units.end())
        return PCI_INVALID_SLOT;
    const EmInventory& blade = found->second;
    if (blade.state == EM_VACANT)
        return PCI_VACANT_SLOT;
    if (blade.type == EM_CP_BLADE || blade.type == EM_CP_BLADE_2)
        return PCI_CP_BLADE;
    if (model().part<HighAvailability>().processors.size() < 2)
        return PCI_NOT_REDUNDANT;
    // Vacant slots have been answered above. A disabled blade passes like one that is on, and a
    // blade in any other state fails.
    return blade.state == EM_ON || blade.state == EM_DISABLED ? PCI_PASSED : PCI_FAILED;
}

int esm_model_to_blade()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.model;
}

int esm_blade_get_max_dps(int)
{
    const Call call(__func__);
    return call.fails ? call.code : dataProcessorsPerSlot;
}

int esm_config_clear(int, int kind, int slot, int anyBlade, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // A nonzero anyBlade skips the check of the slot, so clearing then also works for a slot
    // without an extension blade.
    if (!anyBlade && !esm_is_extn_slot(slot))
        return noExtensionBlade(slot);
    // Routes and interfaces know only their port, so the slot has to be looked up through it. A
    // record whose port is not found stays.
    const auto isInSlot = [&](const auto& record) {
        const GePort* port = findExtensionPort(record.uport);
        return port && port->slot == slot;
    };
    std::erase_if(model().part<Extension>().routes, isInSlot);
    std::erase_if(model().part<Extension>().interfaces, isInSlot);
    for (const auto& [number, port] : model().gePorts)
        if (port.slot == slot)
            resetGePort(number);
    // The kind goes only into the note; what is cleared above does not depend on it.
    return extensionDone("clear " + std::to_string(kind) + " slot " + std::to_string(slot));
}

int esm_glbl_stats_get(int, const EsmGlobalStatsRequest* request, void** reply, int* length)
{
    // The outputs are emptied before the first return, so a caller finds a null reply of length 0
    // on each path, success included.
    const Call call(__func__);
    *reply = nullptr;
    *length = 0;
    if (call.fails)
        return call.code;
    if (!esm_is_extn_slot(int(request->slot)))
        return noExtensionBlade(int(request->slot));
    return extensionDone("reset lan " + std::to_string(request->slot) + '/' + std::to_string(request->processor));
}

int esm_intvl_reset_req(int)
{
    const Call call(__func__);
    return call.fails ? call.code : extensionDone("reset intervals");
}
