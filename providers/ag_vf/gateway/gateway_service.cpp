/*
 * Converts port lists between the bytes that the Access Gateway service takes, comma-separated
 * text and map entries, and turns service codes into the results and error records that requests
 * report. Readers of map entries go through forEachPort, which checks an entry and hands its port
 * to a callback that appends a byte or a piece of text. Helpers given an ObjectRequest refuse it
 * on failure and do not return, while list readers without one give back a result or an empty
 * optional and leave the error to the caller.
 */
#include "providers/ag_vf/gateway/gateway_service.h"

#include "platform/log.h"
#include "platform/ports/ports.h"
#include "platform/text/comma_lists.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"

namespace mox {
namespace {

// Ports are stored as single bytes. Without this limit, 256 would be cast to port 0.
constexpr int32_t highestPort = UINT8_MAX;

MOX_Result invalidPort(std::string_view text)
{
    return failure(MOX_INVALID_PARAMETER, "Invalid slot/port value: " + std::string(text));
}

// Expects a port that is not negative: forEachPort refuses negative ones and portsFromNumbers
// reads unsigned values. The 64-bit parameter keeps large numbers positive, so 4294967295 fails
// the range check instead of turning into -1.
MOX_Result appendPort(AgPorts& ports, int64_t port, std::string_view asGiven)
{
    if (port > highestPort)
        return invalidPort(asGiven);
    // The list stays below AG_PORT_LIMIT entries, so at most AG_PORT_LIMIT - 1 are collected.
    if (ports.size() + 1 >= AG_PORT_LIMIT)
        return failure(MOX_NO_RESOURCES, "Insufficient buffer for port array");
    ports.push_back(static_cast<uint8_t>(port));
    return success();
}

// Calls `take` with the port and the text of each entry.
MOX_Result forEachPort(const MOX_Property& list, const char* mapId, Match match, auto take)
{
    for (const auto& entry : mapsOf(list)) {
        if (!matchesWord(idOfEntry(entry), mapId, match))
            return failure(MOX_INVALID_PARAMETER, "Invalid mapid: " + std::string(idOfEntry(entry)));
        if (listedEntries(list).empty())
            break;
        const auto place = mox_ag_get_slotport(textOfEntry(entry));
        // The resulting lists hold no slot, so 0/17 passes on port 17 while 1/17 is refused.
        if (!place || place->slot != 0 || place->port < 0)
            return invalidPort(textOfEntry(entry));
        if (const auto result = take(place->port, textOfEntry(entry)); failed(result))
            return result;
    }
    return success();
}

bool appendWithin(std::string& text, int32_t port, size_t size)
{
    const auto piece = format("%s%d", text.empty() ? "" : ",", port);
    // The strict comparison leaves one character of the size unused. With size 8 and the text
    // "1,2,17", adding ",3" would make 8 characters, so the text stays as it is and the answer is
    // false.
    const bool fits = text.size() + piece.size() < size;
    if (fits)
        text += piece;
    return fits;
}

} // namespace

std::string agText(int32_t code, AgOperation operation)
{
    char text[1024] = "";
    ag_errto_string(operation, code, text, sizeof text);
    return std::string(textOfField(text));
}

std::string wwnCodeText(int32_t code)
{
    const char* text = aglib_wwn_err_str(code);
    return text ? text : "";
}

MOX_Result agFailure(int32_t code, AgOperation operation)
{
    return failure(code, agText(code, operation));
}

mox_obj_err_t agError(int32_t code, AgOperation operation)
{
    return agErrorOf(agFailure(code, operation));
}

mox_obj_err_t agErrorOf(const MOX_Result& result)
{
    return platformError(result.code, result.text, MOX_ERROR, MOX_AREA_ACCESS_GATEWAY);
}

mox_obj_err_t libraryErrorOf(const MOX_Result& result)
{
    return libraryError(result.code, result.text);
}

mox_obj_err_t ownOrAgError(const MOX_Result& result)
{
    // With AG_FAILED, the step's own text is kept. For another code, the text is looked up afresh
    // and result.text is dropped.
    return result.code == AG_FAILED ? libraryErrorOf(result) : agError(result.code);
}

bool answered(PropertyGet& get, int32_t answer)
{
    if (answer < 0)
        showUnread(get, agError(answer));
    return answer >= 0;
}

Allocated<AgPortGroup> groupOfNPort(const ObjectRequest& request, int32_t nPort)
{
    const int id = aglib_is_port_grouped(nPort);
    AgPortGroup* record = nullptr;
    const int code = id > 0 ? aglib_getpginfo(id, &record) : 0;
    // Takes ownership before the code is checked, because refuseObject leaves the function and a
    // record already handed out would leak. An id of 0 or below skips the lookup and gives an
    // empty group.
    Allocated<AgPortGroup> group(record);
    if (code != 0)
        refuseObject(request, MOX_FAILED, "could not get pg information");
    return group;
}

Wwn mox_ValidateAGWWNEntitykeyproperty(const ObjectRequest& request, const MOX_PropertyDesc& key)
{
    const auto* given = find(request.instance, key);
    if (!given)
        request.refuse(MOX_MISSING_KEY, "Missing key property: Device WWN");
    const std::string text(textOf(*given));
    if (text.empty())
        request.refuse(MOX_MISSING_KEY, "Device WWN property is empty");
    Wwn wwn{};
    if (wwnscanf(text.c_str(), wwn.data()) < 0)
        request.refuse(MOX_INVALID_PARAMETER, "Failed to parse device wwn");
    return wwn;
}

bool PortConfiguration::isNPort() const
{
    constexpr uint32_t both = PORT_G_LOCKED | PORT_E_DISABLED;
    // Both bits must be set; one of them alone does not make an N-port.
    return (words[0] & both) == both;
}

std::optional<PortConfiguration> configurationOf(int32_t port)
{
    PortConfiguration read;
    return fportGetCfgBm(switchHandle(), port, read.words) < 0 ? std::nullopt : std::optional(read);
}

int32_t allPortsLimit()
{
    return std::clamp(get_max_phy_port() + get_max_fi_port(), 0, fcPortLimit);
}

bool exceedsPhysicalPorts(size_t count)
{
    return static_cast<int64_t>(count) > get_max_phy_port();
}

std::optional<AgPorts> mox_agParsePortList(std::string_view text)
{
    AgPorts ports;
    for (std::string_view piece : splitList(text)) {
        const auto port = takeDecimal(piece);
        const bool isWhole = piece.find_first_not_of(' ') == piece.npos; // so that "20-21" is not read as port 20
        // Tests the optional before reading it and the limit before adding, so the list never
        // exceeds AG_PORT_LIMIT. One bad piece discards the ports read so far.
        if (!port || !isWhole || *port > highestPort || !usablePort(*port) || ports.size() == AG_PORT_LIMIT)
            return std::nullopt;
        ports.push_back(static_cast<uint8_t>(*port));
    }
    return ports;
}

std::string mox_agFormatPortList(const AgPorts& ports, size_t size)
{
    std::string text;
    // Stops at the first port that does not fit, so the text is an unbroken start of the list.
    // Going on could add a shorter number after a gap.
    for (const int32_t port : ports)
        if (!appendWithin(text, port, size))
            break;
    return text;
}

void mox_ag_set_vmap_arr_from_ports(MOX_Property& list, const char* mapId, const AgPorts& ports)
{
    std::vector<MapEntry> entries;
    for (const int32_t port : ports)
        entries.push_back({mapId, agPortText(port)});
    setMaps(list, entries);
}

MOX_Result mox_ag_get_portstr_from_vmap_arr(const MOX_Property& list, const char* mapId, std::string& text)
{
    bool fits = true;
    auto result = forEachPort(list, mapId, Match::AnyCase, [&](int32_t port, std::string_view) {
        // Reports success even when the port does not fit, so later entries are still checked. An
        // invalid entry therefore wins over the buffer error below.
        fits &= appendWithin(text, port, portTextSize);
        return success();
    });
    if (!failed(result) && !fits)
        result = failure(MOX_NO_RESOURCES, "Insufficient buffer for port string");
    MOX_LOG(Trace, "portstr:%s str_sz:%zu len:%zu ret:%d", text.c_str(), portTextSize, text.size(), result.code);
    return result;
}

MOX_Result mox_ag_get_ports_from_vmap_arr(const MOX_Property& list, const char* mapId, AgPorts& ports)
{
    return forEachPort(list, mapId, Match::LeadingAnyCase,
                       [&](int32_t port, std::string_view asGiven) { return appendPort(ports, port, asGiven); });
}

MOX_Result portsFromNumbers(const MOX_Property& list, AgPorts& ports)
{
    const auto& numbers = list.value.numbers;
    // A null array or a count of 0 gives no ports and counts as success.
    for (int32_t i = 0; numbers.items && i < numbers.count; ++i) {
        const uint32_t port = static_cast<const uint32_t*>(numbers.items)[i];
        if (const auto result = appendPort(ports, port, std::to_string(port)); failed(result))
            return result;
    }
    return success();
}

std::string portTextIn(const ObjectRequest& request, const MOX_Property& list, const char* mapId)
{
    std::string text;
    if (const auto result = mox_ag_get_portstr_from_vmap_arr(list, mapId, text); failed(result))
        request.refuse(libraryErrorOf(result));
    return text;
}

AgPorts portsIn(const ObjectRequest& request, const MOX_Property& list, const char* mapId)
{
    AgPorts ports;
    if (const auto result = mox_ag_get_ports_from_vmap_arr(list, mapId, ports); failed(result))
        request.refuse(libraryErrorOf(result));
    return ports;
}

} // namespace mox
