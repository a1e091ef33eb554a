// Zorvant_Media: finds the port that an object's key names, and reads its module.
#include <mox/ethernet.h>

#include "platform/application_error.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ports/media/media.h"
#include "providers/ports/port_keys.h"
#include "tarix/dce.h"
#include "tarix/ge_port.h"
#include "tarix/port_state.h"

namespace mox {
namespace {

// Every error built here carries the same code, so clients can tell the cases apart by the text
// alone.
mox_obj_err_t mediaError(std::string_view text)
{
    return applicationError(MOX_MEDIA_NOT_SUPPORTED, text);
}

// Both errors are built once, during static initialization, and shared by the REST lookups below.
const mox_obj_err_t noMedia = mediaError("media not present in specified port");
const mox_obj_err_t noPortRecord = portFailure(-1, "Failed to retrieve the port information");

// Reads the module. If it does not answer, the request ends with neither values nor an error.
void readOrEnd(MediaGet& get)
{
    // Fills get.module through readModule, which picks its source by get.interface and get.port.
    // Both must be set before this call.
    if (get.readModule(get.module))
        return;
    showOnlyKeys(get.instance); // else REST clients would read zeros
    // The throw also leaves the calling finder, so code after readOrEnd may rely on a module that
    // was read.
    throw Failure{success()};
}

// ---- By DeviceID: a port WWN, "3/ge7" or "te3/5"

std::optional<SlotPort> numbersAround(std::string_view text, std::string_view separator)
{
    // Splits at the first separator: "3/ge7" with "/ge" gives slot 3 and port 7. If the separator
    // is missing or either side is not a number, there is no result.
    const size_t place = text.find(separator);
    if (place == text.npos)
        return std::nullopt;
    const auto slot = parseNumber(text.substr(0, place), 0);
    const auto port = parseNumber(text.substr(place + separator.size()), 0);
    return slot && port ? std::optional(SlotPort{*slot, *port}) : std::nullopt;
}

std::optional<SlotPort> gigeportscanf(std::string_view text)
{
    return numbersAround(text, "/ge");
}

// The lead may be in any case, unlike the "/ge" above. "te3/5" loses its first two characters, and
// "3/5" gives slot 3 and port 5.
std::optional<SlotPort> teportscanf(std::string_view text)
{
    constexpr std::string_view lead = "TE";
    return matchesWord(text, lead, Match::LeadingAnyCase) ? numbersAround(text.substr(lead.size()), "/") : std::nullopt;
}

// The port is checked before its media, so an unknown WWN is reported as a missing port and not as
// missing media.
void findByWwn(MediaGet& get, const Wwn& wwn)
{
    get.port = portWithWwn(wwn);
    if (!usablePort(get.port))
        get.refuse(MOX_INVALID_PARAMETER, "Specified port not present.");
    if (!gbicPresent(get.port))
        get.refuse(MOX_INVALID_PARAMETER, "Serial media not present in specified port.");
    readOrEnd(get);
}

void findByGeName(MediaGet& get, SlotPort place)
{
    // Set before the read, because readModule asks isGe() to choose the GE reader.
    get.interface = Interface::Ge;
    get.port = fswitchGeUserPortNumber(place.slot, 0, place.port);
    if (!findGePort(get.port))
        get.refuse(MOX_INVALID_PARAMETER, "Invalid slot/gige port specified.");
    if (!geGbicPresent(get.port))
        refuseProperty(get, ZORVANT_MEDIA_DEVICEID_ID,
                       platformError(-1, "No SFP installed", MOX_WARNING, MOX_AREA_APPLICATION));
    // A failed read is an error here, whereas the lookup by WWN ends quietly through readOrEnd.
    if (!get.readModule(get.module))
        get.refuse(MOX_INVALID_PARAMETER, "Failed to retrieve Gige Media information.");
}

// The Ethernet library fills the record by interface index, and get.port stays -1. So
// hasUserPort() is false for such a module, and readModule cannot read it again.
void findByInterfaceName(MediaGet& get, const std::string& name)
{
    get.interface = Interface::Te;
    int index = 0;
    if (const int status = dce_api_get_ifndex_byname(name.c_str(), &index); status != 0)
        get.refuse(platformError(status, "Ifindex conversion failed", MOX_ERROR, MOX_AREA_IP_INTERFACE));
    if (const int status = dce_api_get_sfp_info(index, &get.module.record); status != 0)
        get.refuse(mox_get_dce_errstr(status));
}

// Tries the three forms in turn: WWN, GE name, interface name. refuse() does not come back, which
// is why the key can be used right after the test.
void findByDeviceId(MediaGet& get)
{
    const auto key = findText(get.instance, ZORVANT_MEDIA_DEVICEID_ID);
    if (!key)
        get.refuse(MOX_MISSING_KEY, "DeviceId is absent");
    const std::string name(*key);
    // A WWN of zeros is not accepted as a port name. It falls through to the other forms and is
    // refused there.
    if (Wwn wwn{}; wwnscanf(name.c_str(), wwn.data()) >= 0 && wwn != Wwn{})
        findByWwn(get, wwn);
    else if (const auto place = gigeportscanf(name))
        findByGeName(get, *place);
    else if (teportscanf(name))
        findByInterfaceName(get, name);
    else
        refuseProperty(get, ZORVANT_MEDIA_DEVICEID_ID,
                       libraryError(MOX_INVALID_PARAMETER, "invalid DeviceIDx property"));
}

// ---- By REST name: "fc/1/2", "ge/3/7" or "te/3/5"

void findUserPort(MediaGet& get, SlotPort place)
{
    get.port = fchassisUserPortNumber(place.slot, -1, place.port);
    const auto* record = usablePort(get.port);
    if (!record)
        get.refuse(MOX_INVALID_PORT, "Invalid slot/port/interface type specified");
    // Refuses both mismatches: "te" for a port that is not Ethernet, and "fc" for one that is.
    if (hasKind(get.port, PortRecord::ETHERNET) != (get.interface == Interface::Te))
        refuseObject(get, MOX_WRONG_INTERFACE_TYPE, "Invalid Interface type for given port");
    if (!hasUsableMedia(get.port))
        get.refuse(noMedia);
    // Logical ports are refused as well, except FCoE ports.
    if (!gbicDisplayable(get.port) ||
        (fportLogicalPort(switchHandle(), get.port) && !fportFcoEPort(switchHandle(), get.port)))
        get.refuse(mediaError("port does not use an SFP."));
    if (!gbicPresent(get.port))
        get.refuse(noMedia);
    readOrEnd(get);

    // The port may have been removed while the module was read.
    if (!usablePort(get.port))
        get.reportOperation(noPortRecord);
    else if (get.interface == Interface::Fc && record->peer.flags & PeerRecord::DATA_VALID)
        get.peer = record->peer;
    get.pollTime = record->mediaPollTime;
}

void findGePortAt(MediaGet& get, SlotPort place)
{
    get.port = fswitchGeUserPortNumber(place.slot, 0, place.port);
    if (!findGePort(get.port))
        get.refuse(MOX_INVALID_PORT, "Invalid slot/port/interface type specified.");
    // A copper GE port gets the same answer as an empty one.
    if (!geGbicPresent(get.port) || geGbicCopper(get.port))
        get.refuse(noMedia);
    if (!get.readModule(get.module))
        get.refuse(portFailure(-1, "Failed to retrieve the gige media information"));
    // Looked up only after the read, so a port that vanished meanwhile is refused and the poll
    // time comes from a current record.
    const auto* record = findGePort(get.port);
    if (!record)
        get.refuse(noPortRecord);
    get.pollTime = record->mediaPollTime;
}

bool isTwoLetters(std::string_view text)
{
    // Plain ASCII ranges keep the test independent of the locale.
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    return text.size() == 2 && std::ranges::all_of(text, isLetter);
}

void findByRestName(MediaGet& get)
{
    static constexpr Word<Interface> interfaces[] = {
        {"fc", Interface::Fc}, {"ge", Interface::Ge}, {"te", Interface::Te}};
    const auto key = findText(get.instance, ZORVANT_MEDIA_INTERFACESLOTPORT_ID);
    if (!key || key->empty())
        refuseObject(get, MOX_MISSING_KEY,
                     key ? "Missing key attribute in the request" : "Interface/Slot/port ID is absent");
    const auto parts = splitList(*key, "/");
    // "fc/1/2" has the parts "fc", "1" and "2", and the last two are joined again as "1/2" for the
    // parser. Parts after the third are ignored.
    const auto place =
        parts.size() >= 3 && isTwoLetters(parts[0]) ? process_slotport_str(parts[1] + '/' + parts[2]) : std::nullopt;
    if (!place)
        refuseObject(get, MOX_INVALID_PARAMETER, "Invalid input");
    // A second test with its own error: "xx/1/2" has a valid form but an unknown interface, while
    // "f/1/2" has already failed as invalid input.
    const auto interface = valueOfWord(interfaces, parts[0]);
    if (!interface)
        refuseObject(get, MOX_WRONG_INTERFACE_TYPE, "Invalid Interface type");
    // Must come before the finders, which use it to choose the reader, to check the kind of port
    // and to decide about the peer.
    get.interface = *interface;
    get.isGe() ? findGePortAt(get, *place) : findUserPort(get, *place);
}

} // namespace

// Excludes two physical states and accepts all others. It does not tell whether a module is
// plugged in, so findUserPort asks gbicPresent as well.
bool hasUsableMedia(int32_t port)
{
    constexpr int statesWithoutMedia[] = {2, 11};
    return std::ranges::count(statesWithoutMedia, fportPhysState(switchHandle(), port)) == 0;
}

// Both platform calls return 0 on failure. Outside GE a negative port fails at once. The result
// goes to the caller's module, which may be get.module or a separate copy.
bool MediaGet::readModule(Module& into) const
{
    return isGe() ? geGbicSerialId(port, &into.record) != 0 : port >= 0 && gbicSerialId(port, &into.record) != 0;
}

// Has to run before the rules, since it fills in the interface, the port and the module that they
// read. The kind of request decides which key is used.
void findModule(MediaGet& get)
{
    get.isRest() ? findByRestName(get) : findByDeviceId(get);
}

} // namespace mox
