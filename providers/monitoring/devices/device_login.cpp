// Devices that log in through several ports, and the method that balances their logins again.
#include <malloc.h>

#include "core/requests/extrinsic.h"
#include "platform/big_endian.h"
#include "platform/log.h"
#include "providers/monitoring/devices/classes.h"
#include "providers/monitoring/entries.h"
#include "tarix/md_devices.h"

namespace mox {
namespace {

using namespace monitoring;

struct DeviceLogin {
    struct Port {
        int16_t logins;
        int16_t number;
    };

    std::string nodeWwn;
    int32_t state;
    std::vector<Port> ports; // the master port comes first
};

struct DeviceLogins {
    int32_t code = 0;
    std::vector<DeviceLogin> devices;
};

DeviceLogins readLogins()
{
    constexpr size_t portSize = 4;
    int32_t count = 0, unused = 0;
    void* records = nullptr;
    DeviceLogins all{devLoginShow(&count, &unused, &records), {}};
    const Allocated<void> owner(records);
    RecordReader reader(records, malloc_usable_size(records)); // the daemon does not say how long they are
    while (all.code == 0 && std::ssize(all.devices) < count) {
        auto& device = all.devices.emplace_back();
        device.nodeWwn = wwnText(reader.wwn().data());
        const uint32_t ports = reader.u32();
        device.state = reader.i32();
        for (auto port : reader.skip(2).records(portSize, ports))
            device.ports.push_back({port.i16(), port.i16()});
        if (!reader.ok())
            return {MD_NO_SUCH_DEVICE, {}};
    }
    return all;
}

std::string nameOf(const DeviceLogin::Port& port)
{
    char name[32] = {};
    getSlotPortName_r(port.number, name, sizeof name);
    return std::string(textOfField(name));
}

void getState(GetFrom<DeviceLogin>& get)
{
    const char* state = getString(get.from.state, mdRestDevLogin);
    get.textUnlessEmpty(state ? state : "");
}

void getPorts(GetFrom<DeviceLogin>& get)
{
    std::vector<MapEntry> entries;
    for (const auto& port : get.from.ports)
        entries.push_back({"port", format("%s(%d)", nameOf(port).c_str(), port.logins)});
    get.maps(entries);
}

constexpr FillRule<DeviceLogin> rules[] = {
    {PELKDEVICELOGIN_NODEWWN, [](auto& get) { get.textUnlessEmpty(get.from.nodeWwn); }},
    {PELKDEVICELOGIN_STATE, getState},
    {PELKDEVICELOGIN_MASTERPORT,
     [](auto& get) { get.textUnlessEmpty(get.from.ports.empty() ? "" : nameOf(get.from.ports[0])); }},
    {PELKDEVICELOGIN_PORTS, getPorts},
};

std::optional<DeviceLogin> mox_validateDeviceLoginInstance(const ObjectRequest& request)
{
    const auto [code, devices] = readLogins();
    if (code != 0)
        request.refuse(monitoringError(code));
    if (devices.empty())
        return std::nullopt;
    const auto key = findText(request.instance, ZORVANT_PELKDEVICELOGIN_NODEWWN_ID).value_or("");
    if (key.empty()) {
        addObjectError(request.session, request.instance,
                       libraryError(MOX_MISSING_KEY, "Missing key property: node-wwn"));
        return std::nullopt;
    }
    const auto found = std::ranges::find_if(devices, [&](const auto& one) { return key.starts_with(one.nodeWwn); });
    return found == devices.end() ? std::nullopt : std::optional(*found);
}

} // namespace

MOX_Result mox_GetPelkDeviceLoginInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto device = mox_validateDeviceLoginInstance(request);
    if (!device) {
        MOX_LOG(Info, "mox_validateDeviceLoginInstance failed");
        request.refuse(monitoringError(MD_NO_SUCH_DEVICE));
    }
    return fillFrom(session, *instance, *device, rules);
}

MOX_Result mox_EnumeratePelkDeviceLoginInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto [code, devices] = readLogins();
    if (code != 0)
        return list.error(monitoringError(code), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& device : devices)
        list.add(device, rules);
    return list.finish(IfNone::AddEmptyList);
}

static void rebalance(const ObjectRequest& request)
{
    const auto* given = find(request.instance, ZORVANT_DEVICELOGINREBALANCE_NODEWWN_ID);
    if (!given)
        request.refuse(MOX_MISSING_KEY, "Node wwn is missing from the input");
    const std::string node(textOf(*given));
    if (node.empty())
        request.refuse(MOX_INVALID_PARAMETER, "Value for node wwn is missing");
    if (Wwn wwn; wwnscanf(node.c_str(), wwn.data()) < 0)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid WWN specified");
    if (devLoginRebalance(node.c_str()) != 0)
        request.refuse(MOX_INVALID_PARAMETER, "Rebalance action for the port group has failed");
}

MOX_Result mox_DeviceLoginRebalance(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    if (operation->objects.count > 1)
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    const auto input = firstInput(session, operation, ZORVANT_DEVICELOGINREBALANCE_ID.name, MOX_OP_EXTRINSIC);
    if (input.object)
        rebalance({session, *input.object, MOX_OP_EXTRINSIC});
    return input.result;
}

} // namespace mox
