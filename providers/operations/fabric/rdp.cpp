// Zorvant_RDP: what the other end of each link reports about itself (Read Diagnostic Parameters, FC-LS-3).
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/ports/ports.h"
#include "platform/switch/switch_records.h"
#include "platform/text/comma_lists.h"
#include "platform/text/words.h"
#include "providers/operations/fabric/classes.h"
#include "providers/ports/port_keys.h"
#include "tarix/fabric_probes.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

using PeerGet = GetFrom<PeerRecord>;

constexpr uint32_t laserBits = 0xf, opticalBit = 0x10, connectorBits = 0xc0, phyBits = 0x3;

constexpr Word<uint32_t> lasers[] = {
    {"Short Wave Laser", 0},
    {"Long Wave Laser LC 1310nm", 1},
    {"Long Wave Laser LC 1550nm", 2},
    {"Not Optical Or Other Type SFP", 3},
};
constexpr Word<uint32_t> connectors[] = {{"SFP+", 0x00}, {"QSFP", 0x40}};
constexpr const char* phyTypes[] = {"Unknown", "FC-FS-3 PN_Port or PF_Port", "Loss Less Ethernet MAC",
                                    "Undefined/Reserved"};
constexpr Word<uint32_t> speeds[] = {
    {"1Gbps", 0x8000},  {"2Gbps", 0x4000},  {"4Gbps", 0x2000},  {"8Gbps", 0x0800},  {"16Gbps", 0x0400},
    {"10Gbps", 0x1000}, {"32Gbps", 0x0200}, {"64Gbps", 0x0100}, {"50Gbps", 0x0020},
};

template <auto field>
void getNumber(PeerGet& get)
{
    get.value(std::to_string(get.from.*field));
}

template <auto field>
void getTenths(PeerGet& get)
{
    get.value(format("%f", get.from.*field * 0.1));
}

// Lists the speeds, separated by blanks. The place of an unsupported speed stays empty.
void getSpeeds(PeerGet& get)
{
    std::vector<std::string> words;
    for (const auto& speed : speeds)
        words.emplace_back(get.from.speeds & speed.value ? speed.word : "");
    get.value(joinList(words, " "));
}

void getCorrections(PeerGet& get)
{
    const MapEntry entries[] = {
        {"CorrectedBlocks", std::to_string(get.from.fecCorrected)},
        {"UncorrectedBlocks", std::to_string(get.from.fecUncorrected)},
    };
    get.maps(entries);
}

void getCredits(PeerGet& get)
{
    const MapEntry entries[] = {
        {"bbCredit", std::to_string(get.from.bbCredit)},
        {"peerBBCredit", std::to_string(get.from.peerBbCredit)},
        {"rtt", std::to_string(get.from.roundTripTime)},
    };
    get.maps(entries);
}

void getProductData(PeerGet& get)
{
    const auto& peer = get.from;
    const MapEntry entries[] = {
        {"vname", format("%.16s", peer.vendor)},           {"partNum", format("%.16s", peer.partNumber)},
        {"serialNum", format("%.16s", peer.serialNumber)}, {"revision", format("%.1s", &peer.revision[1])},
        {"mdate", format("%.8s", peer.dateCode)},
    };
    get.maps(entries);
}

std::string limitsText(const MediaLimits& limits, int (*scaled)(uint16_t))
{
    return format("%d,%d,%d,%d,%u", scaled(limits.highAlarm), scaled(limits.lowAlarm), scaled(limits.highWarning),
                  scaled(limits.lowWarning), limits.flags & 0xf);
}

void getLimits(PeerGet& get)
{
    const auto tenth = [](uint16_t limit) { return limit / 10; };
    const auto twice = [](uint16_t limit) { return limit * 2; };
    const auto withSign = [](uint16_t limit) -> int { return static_cast<int16_t>(limit); };
    const MapEntry entries[] = {
        {"voltage", limitsText(get.from.voltageLimits, tenth)},
        {"temp", limitsText(get.from.temperatureLimits, withSign)},
        {"txBias", limitsText(get.from.currentLimits, twice)},
        {"txPower", limitsText(get.from.txPowerLimits, tenth)},
        {"rxPower", limitsText(get.from.rxPowerLimits, tenth)},
    };
    get.maps(entries);
}

constexpr FillRule<PeerRecord> rules[] = {
    {RDP_TEMPERATURE, getNumber<&PeerRecord::temperature>},
    {RDP_SFPTYPE, [](auto& get) { get.value(get.from.mediaFlags & opticalBit ? "Optical Port Type" : "Not Optical"); }},
    {RDP_LASERTYPE,
     [](auto& get) { get.value(wordOfValue(lasers, get.from.mediaFlags & laserBits, "Unknown SFP Type")); }},
    {RDP_CONNECTERTYPE,
     [](auto& get) { get.value(wordOfValue(connectors, get.from.mediaFlags & connectorBits, "Not Optical")); }},
    {RDP_VOLTAGE, getTenths<&PeerRecord::voltage>},
    {RDP_CURRENT, [](auto& get) { get.value(format("%f", get.from.current * 0.002)); }},
    {RDP_TX_POWER, getTenths<&PeerRecord::txPower>},
    {RDP_RX_POWER, getTenths<&PeerRecord::rxPower>},
    {RDP_PORTSPEEDCAPABILITY, getSpeeds},
    {RDP_LINK_FAILURE, getNumber<&PeerRecord::linkFailures>},
    {RDP_LOSS_OF_SYNC, getNumber<&PeerRecord::lossOfSync>},
    {RDP_LOSS_OF_SIG, getNumber<&PeerRecord::lossOfSignal>},
    {RDP_PROTOCOL_ERR, getNumber<&PeerRecord::protocolErrors>},
    {RDP_INVALID_WORD, getNumber<&PeerRecord::invalidTransmissionWords>},
    {RDP_INVALID_CRC, getNumber<&PeerRecord::crcErrors>},
    {RDP_PN_PORT_PHY_TYPE, [](auto& get) { get.value(phyTypes[get.from.phyType & phyBits]); }},
    {RDP_NODEWWN, [](auto& get) { get.value(wwnText(get.from.nodeWwn)); }},
    {RDP_PEERPORTWWN, [](auto& get) { get.value(wwnText(get.from.portWwn)); }},
    {RDP_FEC, getCorrections},
    {RDP_BUFFERCREDIT, getCredits},
    {RDP_OPD, getProductData},
    {RDP_OED, getLimits},
};

// Fills all properties except the keys.
void mox_printRDPInfo(MOX_Session* session, MOX_Instance& object, int32_t port)
{
    constexpr int32_t noData = 4;
    const auto* record = usablePort(port);
    if (!record)
        return addObjectError(session, object, libraryError(noData, "No data received for the specified port"));
    if (!(record->peer.flags & PeerRecord::DATA_VALID))
        return addOperationError(session, object, MOX_OP_ENUMERATE_INSTANCES,
                                 libraryError(-1, "PEER PORT / SFP is Not Available"));
    check(fillFrom(session, object, record->peer, rules));
}

} // namespace

MOX_Result mox::mox_GetRDPInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    constexpr Word<bool> asksPeer[] = {{"link", false}, {"linkforce", true}};
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto* device = find(*instance, ZORVANT_RDP_DEVICEID_ID);
    if (!device)
        refuseObject(request, MOX_MISSING_KEY, "Key property devicveid is not provided");
    const auto* option = find(*instance, ZORVANT_RDP_RDPOPTION_ID);
    if (!option || mapsOf(*option).empty())
        refuseObject(request, MOX_MISSING_KEY, "Key property rdpOption is not provided");
    Wwn wwn{};
    if (wwnscanf(std::string(textOf(*device)).c_str(), wwn.data()) < 0)
        refuseObject(request, MOX_MISSING_KEY, "Unable to parse port wwn");
    const int32_t port = portWithWwn(wwn);
    if (!usablePort(port))
        refuseObject(request, -1, "Invalid port");

    const auto isFresh = valueOfWord(asksPeer, idOfEntry(mapsOf(*option)[0]), Match::Abbreviated);
    if (!isFresh)
        refuseObject(request, MOX_MISSING_KEY, "Invalid mapId");
    const auto* here = switchInstance(getMySwitch());
    if (const int32_t code = *isFresh ? fportGetPeerInfoDirect(here ? here->peerHandle : 0, port) : 0)
        refuseProperty(request, ZORVANT_RDP_RDPOPTION_ID, portFailure(code, "PEER information is unavailable"));
    mox_printRDPInfo(session, *instance, port);
    return success();
}

MOX_Result mox::mox_EnumerateRDPInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                          MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const Wwn& wwn : mox_GetFilteredPortList(session, PORTS_USER)) {
        auto& object = list.add();
        set(session, object, ZORVANT_RDP_DEVICEID_ID, wwnText(wwn.data()));
        mox_printRDPInfo(session, object, getPortByPWWN(wwn.data()));
    }
    return list.finish(IfNone::NoEntries);
}
