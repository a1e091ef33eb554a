// Zorvant_VirtualSwitchFCPort: the ports through which the switch has logged in its own virtual devices.
#include <set>

#include <mox/fabric.h>

#include "platform/application_error.h"
#include "platform/text/words.h"
#include "providers/fabric/devices/classes.h"
#include "providers/fabric/devices/devices.h"

namespace mox {
namespace {

bool isInternal(const NsEntry& entry)
{
    const std::string_view name(entry.portName.text, entry.portName.length);
    return name.starts_with("Zorvant DPC Entity") || name.starts_with("Zorvant Virtual Initiator") ||
           name.starts_with("Zorvant Virtual Target");
}

mox_obj_err_t entriesError(int count, const char* text = "nsGetLocEntries call failed")
{
    return applicationError(count != 0 ? count : -1, text); // clients never see an error with code 0
}

} // namespace

MOX_Result mox_EnumerateVirtualSwitchFCPortInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                     MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const HandedArray<NsEntry> entries(nsGetLocEntries);
    if (entries.count < 0 || !entries.block)
        return list.error(entriesError(entries.count));
    std::set<Wwn> listed;
    for (const auto& entry : entries.entries()) {
        if (!isInternal(entry) || !listed.insert(std::to_array(entry.fabricPortWwn)).second)
            continue;
        auto& port = list.addBare();
        set(session, port, ZORVANT_VIRTUALSWITCHFCPORT_PORTWWN_ID, wwnText(entry.fabricPortWwn));
        set(session, port, ZORVANT_VIRTUALSWITCHFCPORT_SLOTNUMBER_ID, nsGetSlotForPID(entry.portId) & 0xff);
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_EnumerateVirtualSwitchFCPortAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                                  const MOX_ClassId* associated, MOX_Instance* instance,
                                                                  MOX_InstanceList* out)
{
    if (!matchesWord(associated->name, "ConnectedNode", Match::LeadingAnyCase))
        ObjectRequest(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS)
            .refuse(MOX_NOT_SUPPORTED, "Operation not supported");
    ListBuilder list(session, &ZORVANT_NODE_ID, targetWwn, out);
    const auto key = findText(*instance, ZORVANT_VIRTUALSWITCHFCPORT_PORTWWN_ID);
    if (!key)
        return list.error(libraryError(MOX_MISSING_KEY, "Missing key property port wwn"),
                          MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES);
    const auto port = parsePortWwn(*key);
    if (!port)
        return list.error(badPortWwn(MOX_AREA_APPLICATION), MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES);
    const HandedArray<NsEntry> entries(nsGetLocEntries);
    if (entries.count < 0)
        return list.error(entriesError(entries.count));
    for (const auto& entry : entries.entries())
        if (isInternal(entry) && std::ranges::equal(entry.fabricPortWwn, *port))
            set(session, list.addBare(), ZORVANT_NODE_PORTWWN_ID, wwnText(entry.portWwn));
    if (list.size() == 0)
        return list.error(entriesError(entries.count, "No such virtual port present"));
    return list.finish(IfNone::NoEntries);
}

} // namespace mox

MOX_Result mox_GetVirtualSwitchFCPortInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    using namespace mox;
    return guarded([&] {
        ObjectRequest(session, requiredObject(session, instance), MOX_OP_GET)
            .requiredText(ZORVANT_VIRTUALSWITCHFCPORT_PORTWWN_ID, "Missing key property: portWwn");
        setIfAsked(*instance, ZORVANT_VIRTUALSWITCHFCPORT_SLOTNUMBER_ID, 0);
        return success();
    });
}
