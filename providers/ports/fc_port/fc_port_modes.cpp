// Zorvant_SwitchFCPort: which port types the port may take, and to which one it is locked.
#include "platform/events.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/ag.h"
#include "tarix/ag_mode.h"

namespace mox {

namespace {

// Raised by applyEport with the port number as its text, once portCfgSetEport has returned zero or
// a warning.
constexpr uint32_t eportChanged = 0x3f0023;

// ---- L-port: bit 0 is a lock, bit 1 an option, and the bits above them are the mode of the loop

void getLportLock(FcPortGet& get)
{
    // The place in this array is the bit in the value, so the order must match what setLport takes
    // apart. A port with loopLocked and loopModeLow reads 1 | 4 = 5.
    constexpr PortBits bits[] = {PortConfig::loopLocked, PortConfig::loopOption, PortConfig::loopModeLow,
                                 PortConfig::loopModeHigh};
    if (!get.hasSettings())
        return;
    uint32_t lock = 0;
    for (size_t i = 0; i < std::size(bits); ++i)
        lock |= uint32_t{get.settings().has(bits[i])} << i;
    get.value(lock);
}

int setLport(const FcPortSet& set, int64_t lock)
{
    // Indexed by bits 2 and 3 of the value, so 0, 4, 8 and 12 select 0, 2, 99 and 1. For 13 the
    // lock is set, the option is not, and 13 >> 2 & 3 = 3 selects mode 1.
    constexpr int modes[] = {0, 2, 99, 1};
    return portCfgLport(set.port, lock & 1, lock & 2, modes[lock >> 2 & 3]);
}

void setLportLock(FcPortSet& set)
{
    constexpr int64_t allBits = 0xf;
    if (set.integer() > allBits)
        return set.reportInvalid("invalid parameter");
    // A lock is only noted here and waits for applyLport, which runs after the properties' rules.
    // A value without the lock bit takes effect at once, so an unlock comes before the locks that
    // the same request has noted.
    if (set.integer() & 1)
        return applyLater<&FcPortChanges::lport>(set);
    const int code = setLport(set, set.integer());
    // reportCode ignores 0, so the warning text is for positive codes.
    set.reportCode(set.property, code, code < 0 ? "portCfgLport failed" : "portCfgLport warning");
}

// ---- G-port

void setGport(FcPortSet& set, const MOX_Property* property)
{
    constexpr int notSupported = -16;
    const int code = portCfgGportAudit(set.port, numberIn(property));
    set.reportCode(property, code,
                   code == notSupported ? "This mode is not supported for the specified port."
                   : code < 0           ? "Configuration failed"
                                        : "portCfgGport warning");
}

void setGportLock(FcPortSet& set)
{
    // As for the L-port, 0 acts now and any other value waits for applyGport. Both ways end in
    // setGport.
    if (set.integer() != 0)
        return applyLater<&FcPortChanges::gport>(set);
    setGport(set, set.property);
}

// ---- E-port and logins

void getEportStatus(FcPortGet& get)
{
    // Bit 1 is the lock and bit 0 the disabled state, so a port with both reads 3.
    if (get.hasSettings())
        get.value(get.settings().has(PortConfig::eportLocked) * 2 + get.settings().has(PortConfig::eportDisabled));
}

void getDelayedLogin(FcPortGet& get)
{
    if (get.hasSettings())
        get.value(get.settings().hasAnyOf(PortConfig::delayedLogin));
}

void setDelayedLogin(FcPortSet& set)
{
    const int code = portCfgDelayFlogi(set.port, numberIn(set.property));
    set.reportCode(set.property, code, code < 0 ? "portCfgDelayFlogi failed" : "portCfgDelayFlogi warning");
}

// Three rows of the table use this and share one field of FcPortChanges, for which applyEport
// makes a single call.
constexpr auto eport = applyLater<&FcPortChanges::eport>;
constexpr auto nport = applyLater<&FcPortChanges::nport>;

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_ISLPORTLOCKED, getLportLock, setLportLock},
    {SWITCHFCPORT_ISGPORTLOCKED, nullptr, setGportLock},
    {SWITCHFCPORT_ISEPORTDISABLED, nullptr, eport},
    {SWITCHFCPORT_ISEPORTDISABLEDV2, nullptr, eport},
    {SWITCHFCPORT_ISNPORTENABLED, nullptr, nport},
    {SWITCHFCPORT_ISNPORTENABLEDV2, nullptr, nport},
    {SWITCHFCPORT_EPORTFEATURESTATUS, getEportStatus, eport},
    {SWITCHFCPORT_ISDELAYEDFLOGI, getDelayedLogin, setDelayedLogin},
};

} // namespace

void applyEport(FcPortSet& set)
{
    const auto* property = set.changes.eport;
    if (!property)
        return;
    const int code = portCfgSetEport(set.port, numberIn(property), 0);
    // Returning here keeps the event from being raised for a change that failed. A warning still
    // raises it.
    if (code < 0)
        return set.reportAnswer(property, code, "Eport configuration failed");
    raiseEvent(eportChanged, std::to_string(set.port).c_str());
    set.reportCode(property, code, "Eport configuration warning");
}

void applyLport(FcPortSet& set)
{
    const auto* property = set.changes.lport;
    if (!property)
        return;
    const int code = setLport(set, integerOf(*property));
    set.reportCode(property, code, code < 0 ? "Locking to L-port failed" : "portCfgLport warning");
}

void applyGport(FcPortSet& set)
{
    if (const auto* property = set.changes.gport)
        setGport(set, property);
}

void applyNport(FcPortSet& set)
{
    // This code counts as success and goes unreported, as 0 does.
    constexpr int nothingToChange = -34;
    const auto* property = set.changes.nport;
    if (!property)
        return;
    const int code = agd_portcfgnport(set.port, numberIn(property));
    if (code > 0)
        return set.reportCode(property, code, "portCfgNport warning");
    if (code == 0 || code == nothingToChange)
        return;
    char text[1024] = "";
    ag_errto_string(AG_ENABLING, code, text, sizeof text);
    set.reportOn(property, platformError(code, text, MOX_ERROR, MOX_AREA_ACCESS_GATEWAY));
}

const FcPortRules fcPortModeRules = rules;

} // namespace mox
