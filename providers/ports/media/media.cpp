// Zorvant_Media: the keys and the enumerations. Plain sessions list the modules of the FC ports, and those of the GE
// ports as an association of the switch; REST sessions list those of FC, GE and Ethernet ports.
#include "providers/ports/media/media.h"

#include <mox/ports.h>

#include "core/kit/enumeration.h"
#include "tarix/dce.h"

using namespace mox;

namespace {

// REST sessions identify a module by this one property, plain sessions by the device ID.
constexpr const auto& restKey = ZORVANT_MEDIA_INTERFACESLOTPORT_ID;

// The keys are set before the rules run, and these rules keep them from being replaced.
constexpr MediaRule keyRules[] = {
    {MEDIA_SYSTEMCREATIONCLASSNAME, keepAsGiven}, {MEDIA_SYSTEMNAME, keepAsGiven},
    {MEDIA_CREATIONCLASSNAME, keepAsGiven},       {MEDIA_DEVICEID, keepAsGiven},
    {MEDIA_INTERFACESLOTPORT, keepAsGiven},
};

// Fills the object. A fault of the port becomes an error on the object.
MOX_Result mox_Mediaportdetails(MOX_Session* session, MOX_Instance& object, MediaHealth& health)
{
    // Built once, at the first call, from the five tables, and then shared by all calls.
    static const RuleTable<MediaGet, PropertySet, MEDIA_INDEX_COUNT> rules{
        keyRules, mediaIdentityRules, mediaOpticsRules, mediaDiagnosticsRules, mediaPeerRules};
    return guarded([&] {
        MediaGet get(session, object, health);
        // Has to come first, since the rules work on the same `get`.
        findModule(get);
        return getProperties(get, rules);
    });
}

// ---- Which ports are listed

bool isOpticalFcPort(int32_t port)
{
    MediaRecord record{};
    // The port map is tested before it is used, and the port indexes it without a check of its
    // range, so callers must pass a valid number. The record read from the module is thrown away;
    // only whether it could be read matters.
    return portMap() && portMap()->fc[port] & PortMap::MEMBER && gbicPresent(port) && gbicSerialId(port, &record) &&
           !gbicCopper(port) && !hasKind(port, PortRecord::ETHERNET);
}

bool isShown(int32_t port)
{
    return hasUsableMedia(port) && gbicDisplayable(port);
}

bool isFcRow(int32_t port)
{
    // REST lists are narrower than plain ones, which go by isOpticalFcPort alone.
    return isOpticalFcPort(port) && isShown(port) && isPlainPort(port);
}

bool isTeRow(int32_t port)
{
    return hasKind(port, PortRecord::ETHERNET) && isShown(port);
}

int32_t gePortCount()
{
    // The count is capped at the limit, and without a switch record there are no GE ports to look
    // at.
    return switchRecord() ? std::min(switchRecord()->gePorts, gePortLimit) : 0;
}

std::vector<int32_t> gePortsWithModules()
{
    std::vector<int32_t> ports;
    for (int32_t port = 0; port < gePortCount(); ++port) {
        // A module counts as present if its serial data can be read; the data itself is not kept.
        if (MediaRecord record{}; findGePort(port) && geGbicSerialId(port, &record))
            ports.push_back(port);
    }
    return ports;
}

// The GE ports that REST clients see. Copper modules have no data for them.
std::vector<int32_t> opticalGePorts()
{
    auto ports = gePortsWithModules();
    std::erase_if(ports, geGbicCopper);
    return ports;
}

// ---- Names of ports

std::string fcName(int32_t port)
{
    // The places start as -1, so a part that the call does not fill shows up as -1 in the name.
    SlotPort place{-1, -1};
    int subslot = -1;
    bestEffort(esm_get_slotPort(port, &place.slot, &subslot, &place.port, 1));
    return format("fc/%d/%d", place.slot, place.port);
}

SlotPort placeOfGePort(int32_t port)
{
    SlotPort place{-1, -1};
    bestEffort(fgePortGetSlot(switchHandle(), port, &place.slot, nullptr, &place.port));
    return place;
}

std::string geName(int32_t port)
{
    const auto place = placeOfGePort(port);
    // Slot 0 and port 3 give "ge/0/3" here, while geDeviceId writes the same place as "0/ge3".
    return format("ge/%d/%d", place.slot, place.port);
}

std::string teName(int32_t port)
{
    return "te/" + slotPortOf(port);
}

std::string fcDeviceId(int32_t port)
{
    return wwnText(portWwn(port).data());
}

std::string geDeviceId(int32_t port)
{
    const auto place = placeOfGePort(port);
    return format("%d/ge%d", place.slot, place.port);
}

using Naming = std::string (*)(int32_t port);

// Objects with the keys that this kind of client uses for a port.
std::vector<InstancePtr> keyedObjects(MOX_Session* session, const std::vector<int32_t>& ports, Naming restName,
                                      Naming deviceId)
{
    // The switch is the same for all ports, so its WWN and name are read once before the loop.
    const auto owner = switchWwn();
    const auto system = systemName(owner);
    std::vector<InstancePtr> objects;
    for (const int32_t port : ports) {
        // The vector owns the object through its pointer, so this reference stays good even when
        // the vector grows.
        auto& object = *objects.emplace_back(newObject(session, owner.data(), ZORVANT_MEDIA_ID));
        setSystemKeys(session, object, system);
        if (isRestSession(session))
            set(session, object, restKey, restName(port));
        else
            set(session, object, ZORVANT_MEDIA_DEVICEID_ID, deviceId(port));
    }
    return objects;
}

std::vector<InstancePtr> fcObjects(MOX_Session* session)
{
    return keyedObjects(session, portsWhere(isOpticalFcPort), fcName, fcDeviceId);
}

MOX_Result answerWith(std::vector<InstancePtr> objects, MOX_InstanceList* out)
{
    InstanceList list;
    for (auto& object : objects)
        list.add(std::move(object));
    *out = list.release();
    return success();
}

// ---- Whole enumerations

MOX_Result listForCim(MOX_Session* session, MOX_InstanceList* out)
{
    // One health object serves all modules of the enumeration, as it does in listForRest.
    MediaHealth health;
    auto objects = fcObjects(session);
    for (auto& object : objects) {
        // fcObjects sets only the keys, so the class's properties are added before the details are
        // filled in.
        check(addClassProperties(session, *object, true));
        check(mox_Mediaportdetails(session, *object, health));
    }
    return answerWith(std::move(objects), out);
}

MOX_Result listForRest(MOX_Session* session, const MOX_ClassId& id, const uint8_t* targetWwn, MOX_InstanceList* out)
{
    const auto fcPorts = portsWhere(isFcRow);
    const auto tePorts = portsWhere(isTeRow);
    const auto system = systemName();
    MediaHealth health;
    RowWriter rows(session, targetWwn, id, out);
    const auto write = [&](const std::vector<int32_t>& ports, Naming name) {
        for (const int32_t port : ports) {
            auto& row = rows.next();
            // The keys come before the details, whose rules leave them as they are.
            setSystemKeys(session, row, system);
            set(session, row, restKey, name(port));
            check(mox_Mediaportdetails(session, row, health));
            // Each row is written before the next one is begun, so the objects are not collected
            // as in listForCim.
            rows.write();
        }
    };
    // Clients get the FC ports first, then GE, then Ethernet.
    write(fcPorts, fcName);
    write(opticalGePorts(), geName);
    write(tePorts, teName);
    rows.finish();
    return success();
}

} // namespace

MOX_Result mox::mox_GetMediaInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    MediaHealth health;
    return mox_Mediaportdetails(session, *instance, health);
}

MOX_Result mox::mox_EnumerateMediaInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                               MOX_InstanceList* out)
{
    *out = nullptr;
    // Only the keys are set. No details are read from the modules, which keeps this cheaper than
    // the full enumeration.
    return answerWith(fcObjects(session), out);
}

MOX_Result mox_EnumerateGigeMediaInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                              MOX_InstanceList* out)
{
    *out = nullptr;
    // Copper modules are included here; only the REST list leaves them out.
    return guarded([&] { return answerWith(keyedObjects(session, gePortsWithModules(), geName, geDeviceId), out); });
}

MOX_Result mox::mox_MediaEnumerateInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    *out = nullptr;
    // The class and the target are of use only to the REST rows; the plain list goes without them.
    return isRestSession(session) ? listForRest(session, *id, targetWwn, out) : listForCim(session, out);
}

MOX_Result mox_CreateTEMediaObjectWithKeys(MOX_Session* session, const uint8_t switchWwn[8], int32_t port,
                                           MOX_Instance** out)
{
    if (!session || !out)
        return failure(MOX_INVALID_PARAMETER);
    return guarded([&] {
        // The object is held by its pointer until all keys are set and is released to the caller
        // only then, so a failure in between frees it and leaves `out` unchanged.
        auto object = newObject(session, switchWwn, ZORVANT_MEDIA_ID);
        set(session, *object, ZORVANT_MEDIA_SYSTEMCREATIONCLASSNAME_ID, switchClassName);
        set(session, *object, ZORVANT_MEDIA_CREATIONCLASSNAME_ID, "Zorvant_Media");
        set(session, *object, restKey, teName(port));
        *out = object.release();
        return success();
    });
}
