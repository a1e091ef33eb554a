// Zorvant_SwitchFCPort: the health of the port, and its beacon lights.
#include <unordered_map>

#include <mox/agents.h>
#include <mox/port_texts.h>

#include "platform/log.h"
#include "platform/switch/hardware.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/md.h"
#include "tarix/port_health.h"
#include "tarix/trunk.h"

namespace mox {

namespace {

// ---- Tables with the states of all ports, fetched once for an operation

struct StatesOfPorts {
    std::optional<int32_t> of(int32_t port) const
    {
        const auto found = byPort.find(port);
        return found == byPort.end() ? std::nullopt : std::optional(found->second);
    }

    int code = 0; // the monitoring suite's code

protected:
    void take(const auto& table)
    {
        for (const auto& entry : filledPart(table.ports, table.count))
            byPort.try_emplace(entry.port, entry.state);
    }

private:
    std::unordered_map<int32_t, int32_t> byPort;
};

struct Latencies : StatesOfPorts {
    explicit Latencies(const FcPortReading&)
    {
        PortLatencies* table = nullptr;
        code = getFPIState(&table);
        const Allocated<PortLatencies> owner(table);
        if (code == 0)
            take(*table);
    }
};

struct HardwareHealth : StatesOfPorts {
    explicit HardwareHealth(const FcPortReading&)
    {
        void* answer = nullptr;
        code = hwMsGetHwHealthData(&answer, HARDWARE_HEALTH_OF_PORTS);
        auto* table = static_cast<PortHardwareHealth*>(answer);
        const Allocated<PortHardwareHealth> owner(table);
        if (code == 0 && table && (code = table->error) == 0)
            take(*table);
    }
};

struct Samples {
    explicit Samples(const FcPortReading&)
    {
        PortSamples* found = nullptr;
        const int code = getSamData(&found);
        table.reset(found);
        if (code != 0)
            table.reset();
    }
    Allocated<PortSamples> table;
};

std::string monitoringWords(int code)
{
    char text[128] = "";
    mapCliErrToStr(code, text, sizeof text);
    return text;
}

void getPortFPIState(FcPortGet& get)
{
    const auto& latencies = get.sharedByAll<Latencies>();
    if (latencies.code != 0)
        MOX_LOG(Notice, "Md_err(%d) returned: %d, reason: %s", get.port, latencies.code,
                monitoringWords(latencies.code).c_str());
    const MapEntry entry[] = {{"FPIState", std::to_string(latencies.of(get.port).value_or(0))}};
    get.maps(entry);
}

void populatePortMonState(FcPortGet& get)
{
    constexpr Word<> states[] = {{"faulty", PortSample::FAULTY},
                                 {"error", PortSample::ERROR},
                                 {"online", PortSample::ONLINE},
                                 {"offline", PortSample::OFFLINE},
                                 {"marginal", PortSample::MARGINAL}};
    const auto& samples = get.sharedByAll<Samples>().table;
    get.value(wordOfValue(states, samples ? samples->ports[get.port].state : 0, "Unmonitored"));
}

std::string hardwareHealthOf(FcPortGet& get)
{
    if (get.isLogical() || get.isA(PortRecord::LOGICAL) || get.isInternal())
        return "not monitored";
    const auto& health = get.sharedByAll<HardwareHealth>();
    if (health.code != 0)
        return monitoringWords(health.code);
    const auto state = health.of(get.port);
    if (!state)
        return "not found";
    const char* name = getString(*state, portStateMap);
    return name ? strToLowerCase(name) : "unknown";
}

// ---- Changes of state, which only REST clients see

void getGeneration(FcPortGet& get)
{
    if (get.isRest())
        get.value(get.record.generation);
}

void getLastChange(FcPortGet& get)
{
    if (get.isRest())
        get.value(getStrTypeFromPortScn(get.record.stateChange));
}

// ---- Lights

int32_t trunkMasterOf(const FcPortSet& set)
{
    if (hasKind(set.port, PortRecord::TRUNKED))
        return fportGetTMaster(set.handle, set.port);
    return hasKind(set.port, PortRecord::F_TRUNK_MEMBER) ? fportGetTFMaster(set.handle, set.port) : -1;
}

// Switches the beacon, but not while the port or its trunk shows a peer beacon.
void setBeacon(FcPortSet& set)
{
    char text[128] = "";
    const int flashing = port_peer_beacon_check(sizeof text, text);
    if (flashing >= 0 && (flashing == set.port || flashing == trunkMasterOf(set)))
        return set.decline(text);
    const auto place = placeOf(set.port);
    if (const int code = portBeaconSet(set.port, set.number(), place.slot, text))
        set.report(portFailure(code, text));
}

void getPeerBeacon(FcPortGet& get)
{
    const int isOn = isPeerBeaconEnabled(get.port);
    if (get.isKnown(isOn))
        get.value(isOn == 1);
}

void getPeerBeaconIfAny(FcPortGet& get)
{
    int isOn = 0;
    if (get.onlyIf(!get.isVePort()) && get.isKnown(fportLCBeaconGet(get.handle, get.port, &isOn)))
        get.value(isOn != 0);
}

void setPeerBeacon(FcPortSet& set)
{
    int now = -1; // stays -1 when the state cannot be read
    bestEffort(fportLCBeaconGet(set.handle, set.port, &now));
    if (set.number() == now)
        return;
    const PeerBeaconRequest request{set.number(), set.port};
    char text[128] = "";
    if (const int code = porte2eBeaconSet(&request, text, sizeof text); code < 0)
        set.report(portFailure(code, text));
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_ISDEGRADED, [](FcPortGet& get) { get.value(get.is(PortRecord::DEGRADED)); }},
    {SWITCHFCPORT_HEALTHSTATE, populatePortMonState},
    {SWITCHFCPORT_PORTBEACON, [](FcPortGet& get) { get.value(get.is(PortRecord::BEACON)); }, setBeacon},
    {SWITCHFCPORT_ISPORTBN, [](FcPortGet& get) { get.value(false); }}, // latency states have replaced bottlenecks
    {SWITCHFCPORT_PORTFPISTATE, getPortFPIState},
    {SWITCHFCPORT_HEALTH, [](FcPortGet& get) { get.value(hardwareHealthOf(get)); }},
    {SWITCHFCPORT_PORTPEERBEACON, getPeerBeacon, setPeerBeacon},
    {SWITCHFCPORT_PORTPEERBEACONREST, getPeerBeaconIfAny, setPeerBeacon},
    {SWITCHFCPORT_LIGHTSTATE, [](FcPortGet& get) { get.value(getPortLedStateInString(getPortLedState(get.port))); }},
    {SWITCHFCPORT_PORTGENERATIONNUMBER, getGeneration},
    {SWITCHFCPORT_PORTSCN, getLastChange},
};

} // namespace

const FcPortRules fcPortHealthRules = rules;

} // namespace mox

const char* getStrTypeFromPortScn(uint32_t code)
{
    constexpr mox::Word<uint32_t> changes[] = {{"online", 1},     {"offline", 2},  {"testing", 4},
                                               {"faulty", 8},     {"e-port", 16},  {"f-port", 32},
                                               {"segmented", 64}, {"t-port", 128}, {"vf-port", 0x80000}};
    return mox::wordOfValue(changes, code, "unknown");
}
