// What the classes of the Access Gateway share: the service's records and errors, and its lists of ports. A list is
// bytes for the service, a text such as "1,2,17" for older clients, and entries "0/17" for REST clients.
#pragma once

#include <strings.h>

#include "platform/allocated.h"
#include "platform/switch/wwn.h"
#include "providers/ag_vf/gateway/classes.h"
#include "providers/ag_vf/slot_port_input.h"
#include "tarix/ag.h"

namespace mox {

// ---- Records and errors

enum class AgTexts { General = 1, OfChanges = 3 };

std::string agText(int32_t code, AgTexts = AgTexts::OfChanges);
std::string wwnCodeText(int32_t code); // of the calls about WWN mappings
MOX_Result agFailure(int32_t code, AgTexts = AgTexts::OfChanges);
mox_obj_err_t agError(int32_t code, AgTexts = AgTexts::OfChanges);
mox_obj_err_t serviceError(const MOX_Result&);
mox_obj_err_t libraryErrorOf(const MOX_Result&);

// Of a step that gives -1 with a text of its own, or a code of the service.
mox_obj_err_t ownOrAgError(const MOX_Result&);

// Whether the service has answered a question. A negative answer is none, and becomes the property's error.
bool answered(PropertyTurn&, int32_t answer);

// The group of an N-port; none for the default group. A group that cannot be read refuses the request.
Allocated<AgPortGroup> groupOfNPort(const ObjectRequest&, int32_t nPort);

// The rules of a Get that holds such a group.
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

// The WWN in the key of a device; else the request is refused.
Wwn mox_ValidateAGWWNEntitykeyproperty(const ObjectRequest&, const MOX_PropertyDesc& key);

// The body of an exported function that reads or changes a port for the FC port class. Rules go by the indexes of
// properties, so an object of another class must not reach them.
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
    const auto ports = filledPart(list.ports, list.count);
    return {ports.begin(), ports.end()};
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

int32_t allPortsLimit(); // physical and internal ones
bool exceedsPhysicalPorts(size_t count);

// Nothing unless all are ports of the current logical switch that the service can name.
std::optional<AgPorts> mox_agParsePortList(std::string_view);

// The ports that fit whole into a text of that size.
std::string mox_agFormatPortList(const AgPorts&, size_t size = portTextSize);

void mox_ag_set_vmap_arr_from_ports(MOX_Property&, const char* mapId, const AgPorts&);
MOX_Result mox_ag_get_portstr_from_vmap_arr(const MOX_Property&, const char* mapId, std::string& text);
MOX_Result mox_ag_get_ports_from_vmap_arr(const MOX_Property&, const char* mapId, AgPorts&);
MOX_Result portsFromNumbers(const MOX_Property& uint32Array, AgPorts&);

// The same two; a list that cannot be converted refuses the request.
std::string portTextIn(const ObjectRequest&, const MOX_Property&, const char* mapId);
AgPorts portsIn(const ObjectRequest&, const MOX_Property&, const char* mapId);

} // namespace mox
