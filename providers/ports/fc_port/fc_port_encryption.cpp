// Zorvant_SwitchFCPort: authentication, encryption and compression on the link.
#include "platform/text/words.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// ---- Authentication

std::string authenticationOf(FcPortGet& get)
{
    if (get.isA(PortRecord::EX_PORT))
        return get.exPort().config.authentication == LINK_AUTH_DHCHAP ? "DHCHAP" : "none";
    int type = 0;
    int group = 0;
    int hash = 0;
    if (authProtocolType(get.port, &type, &group, &hash) < 0)
        return "error";
    constexpr Word<> fcapHashes[] = {{"hash SHA1", FCAP_SHA1}, {"hash SHA256", LINK_SHA256}};
    constexpr Word<> dhchapHashes[] = {{"hash SHA1", DHCHAP_SHA1}, {"hash SHA256", LINK_SHA256}};
    if (type == LINK_AUTH_FCAP)
        return format("type FCAP, %s, group %d", wordOfValue(fcapHashes, hash, "invalid hash"), group);
    if (type == LINK_AUTH_DHCHAP)
        return format("type DHCHAP, %s, group %d", wordOfValue(dhchapHashes, hash, "hash MD5"), group);
    return type == LINK_AUTH_SLAP ? "SLAP" : "none";
}

// ---- States. If the platform cannot tell them, booleans have no value, and texts show the platform's code.

struct Coding : EncCompStatus {
    explicit Coding(const FcPortGet& get) : EncCompStatus{}, code(fportEncCompStatus(get.handle, get.port, this)) {}
    const int code;
};

using State = int32_t EncCompStatus::*;

template <State state>
void getState(FcPortGet& get)
{
    const auto& coding = get.shared<Coding>();
    if (get.onlyIf(coding.code == 0))
        get.value(coding.*state != 0);
}

template <State configured, State active>
void getBothStates(FcPortGet& get)
{
    const auto& coding = get.shared<Coding>();
    get.value(coding.code != 0 ? std::to_string(coding.code) : format("%d,%d", coding.*configured, coding.*active));
}

void getSpeed(FcPortGet& get)
{
    constexpr Word<> speeds[] = {{"-1", -1},  {"AUTO_SPEED_NEGO", 0},
                                 {"1G", 1},   {"2G", 2},
                                 {"3G", 3},   {"4G", 4},
                                 {"8G", 5},   {"10G", 6},
                                 {"16G", 7},  {"32G", 17},
                                 {"50G", 22}, {"64G", 23}};
    const auto& coding = get.shared<Coding>();
    get.value(coding.code != 0 ? std::to_string(coding.code) : wordOfValue(speeds, coding.speedCode, "UNKNOWN"));
}

// ---- Changes

// Whether a validation has passed, so that the change goes on. Reports a failure, but not that nothing would change.
bool passes(FcPortSet& set, int verdict)
{
    set.reportAnswer(set.property, unlessUnchanged(verdict));
    return verdict == 0;
}

void conclude(FcPortSet& set, int code)
{
    if (code != 0)
        set.reportRefusal(set.property, code);
    else if (portGetAsicID(getMySwitch(), set.port) == ASIC_WITH_FLOW_FILTERS)
        bestEffort(tqRfmEcbManageFltrs(0, 0, set.port, set.number() != 0));
}

void setEncryption(FcPortSet& set)
{
    if (set.isRest() && set.isAlready(PortConfig::encryption))
        return;
    const bool enable = set.number() != 0;
    if (passes(set, portCfgValidateEncrSupport(set.number())) &&
        passes(set, portCfgValidateEncryptPort(set.port, enable)))
        conclude(set, portCfgEncryptPort(set.port, enable));
}

int moxPortcfgEncCompValidation(const FcPortSet& set)
{
    enum { NotOnFcoePort = -224, NotOnEthernetPort = -225 };
    if (fportFcoEPort(set.handle, set.port) == 1)
        return NotOnFcoePort;
    return hasKind(set.port, PortRecord::ETHERNET) ? NotOnEthernetPort : 0;
}

void setCompression(FcPortSet& set)
{
    if (set.isRest() && set.isAlready(PortConfig::compression))
        return;
    if (passes(set, moxPortcfgEncCompValidation(set)) &&
        passes(set, portCfgValidateCompressPort(set.port, set.number())))
        conclude(set, portCfgCompressPort(set.port, set.number()));
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_PORTCFGENCRYPT, getState<&Coding::encryptionConfigured>, setEncryption},
    {SWITCHFCPORT_PORTCFGENCRYPTV2, getState<&Coding::encryptionConfigured>, setEncryption},
    {SWITCHFCPORT_PORTCFGCOMPRESS, getState<&Coding::compressionConfigured>, setCompression},
    {SWITCHFCPORT_PORTCFGCOMPRESSV2, getState<&Coding::compressionConfigured>, setCompression},
    {SWITCHFCPORT_PORTCFGCOMPRESSACTIVE, getState<&Coding::compressionActive>},
    {SWITCHFCPORT_PORTCFGCOMPRESSACTIVEV2, getState<&Coding::compressionActive>},
    {SWITCHFCPORT_PORTCOMPRESSION, getBothStates<&Coding::compressionConfigured, &Coding::compressionActive>},
    {SWITCHFCPORT_PORTENCRYPTION, getBothStates<&Coding::encryptionConfigured, &Coding::encryptionActive>},
    {SWITCHFCPORT_PORTENCRYPTIONACTIVE, getState<&Coding::encryptionActive>},
    {SWITCHFCPORT_PORTENCRYPTIONACTIVEV2, getState<&Coding::encryptionActive>},
    {SWITCHFCPORT_PORTENCCMPSPEED, getSpeed},
    {SWITCHFCPORT_AUTHENTICATION, [](FcPortGet& get) { get.value(authenticationOf(get)); }},
};

} // namespace

const FcPortRules fcPortEncryptionRules = rules;

} // namespace mox
