// What the classes of the Access Gateway share: the service's records and errors, and lists of ports. The service takes
// such a list as bytes, older clients as a text like "1,2,17", and REST clients as entries like "0/17".
#pragma once

#include <strings.h>

#include "platform/allocated.h"
#include "platform/switch/wwn.h"
#include "providers/ag_vf/gateway/classes.h"
#include "providers/ag_vf/slot_port_input.h"
#include "tarix/ag.h"

namespace mox {

// ---- Records and errors

// The switch OS explains a code by the operation that failed. For most changes of ports and groups, that is
// AG_ENABLING.
std::string agText(int32_t code, AgOperation = AG_ENABLING);
std::string wwnCodeText(int32_t code); // for codes of the calls about WWN mappings
MOX_Result agFailure(int32_t code, AgOperation = AG_ENABLING);
mox_obj_err_t agError(int32_t code, AgOperation = AG_ENABLING);
mox_obj_err_t agErrorOf(const MOX_Result&);
mox_obj_err_t libraryErrorOf(const MOX_Result&);

// The error record of a step that failed with a code of the service, or with -1 and its own text.
mox_obj_err_t ownOrAgError(const MOX_Result&);

// Whether the service could answer. Otherwise the property shows no value.
bool answered(PropertyGet&, int32_t answer);

// The group of an N-port; NULL for the default group. Refuses the request when the group cannot be read.
Allocated<AgPortGroup> groupOfNPort(const ObjectRequest&, int32_t nPort);

// Property getters for any Get with a member `group`.
void getGroupId(auto& get)
{
    if (get.group)
        get.value(get.group->id);
}

void getGroupName(auto& get)
{
    if (get.group)
        get.value(textOfField(get.group->name));
}

// The WWN in a device's key. Refuses the request when there is none.
Wwn mox_ValidateAGWWNEntitykeyproperty(const ObjectRequest&, const MOX_PropertyDesc& key);

// Runs the body of an exported function that reads or changes a port for the FC port class. Objects of other classes
// are refused, because the rules find properties only by their index.
MOX_Result withPortObject(const MOX_Session* session, MOX_Instance** object, const MOX_ClassId& id, auto body)
{
    if (!session || !object || !*object)
        return failure(MOX_INVALID_PARAMETER, "Input NULL");
    if (strcasecmp((*object)->classId.name, id.name) != 0)
        return failure(MOX_INVALID_CLASS, "Invalid class name");
    return guarded([&] { return body(**object); });
}

// ---- Ports

using AgPorts = std::vector<uint8_t>;

constexpr char fPortEntry[] = "f-port";
constexpr char nPortEntry[] = "n-port";
constexpr char preferredEntry[] = "preferred-f-port";
constexpr size_t portTextSize = 256;

inline AgPorts portsOf(const AgPortList& list)
{
    return {list.ports, list.ports + (list.ports ? std::clamp<int32_t>(list.count, 0, AG_PORT_LIMIT) : 0)};
}

// The service never gets NULL for a list, also when it is empty.
inline const uint8_t* bytesOf(const AgPorts& ports)
{
    static constexpr uint8_t none = 0;
    return ports.empty() ? &none : ports.data();
}

// The N-ports that an F-port uses, also without a record of it.
inline AgFPortInfo::NPorts nPortsOf(const Allocated<AgFPortInfo>& info)
{
    return info && info->nPorts ? *info->nPorts : AgFPortInfo::NPorts{AG_NO_PORT, AG_NO_PORT, AG_NO_PORT};
}

inline std::string agPortText(int32_t port)
{
    return slotPortText({0, port});
}

struct PortConfiguration {
    uint32_t words[4]{};

    bool isNPort() const;
    bool isUnconfigurable() const { return static_cast<int32_t>(words[2]) < 0; }
};
std::optional<PortConfiguration> configurationOf(int32_t port);

int32_t allPortsLimit(); // counts physical and internal ports
bool exceedsPhysicalPorts(size_t count);

// Reads a list of ports. Gives no value unless all are ports of the current logical switch with numbers that the
// service can take.
std::optional<AgPorts> mox_agParsePortList(std::string_view);

// Writes as many ports as fit into a text of that size, without cutting off a number.
std::string mox_agFormatPortList(const AgPorts&, size_t size = portTextSize);

void mox_ag_set_vmap_arr_from_ports(MOX_Property&, const char* mapId, const AgPorts&);
MOX_Result mox_ag_get_portstr_from_vmap_arr(const MOX_Property&, const char* mapId, std::string& text);
MOX_Result mox_ag_get_ports_from_vmap_arr(const MOX_Property&, const char* mapId, AgPorts&);
MOX_Result portsFromNumbers(const MOX_Property& uint32Array, AgPorts&);

// These read the ports from a list of entries, and refuse the request when an entry is not valid.
std::string portTextIn(const ObjectRequest&, const MOX_Property&, const char* mapId);
AgPorts portsIn(const ObjectRequest&, const MOX_Property&, const char* mapId);

} // namespace mox
