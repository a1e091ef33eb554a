#include "platform/switch/interop_mode.h"

#include <algorithm>

#include "platform/log.h"
#include "platform/result.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "tarix/ad.h"
#include "tarix/config.h"
#include "tarix/em.h"
#include "tarix/fabric.h"
#include "tarix/fspf.h"
#include "tarix/geps.h"
#include "tarix/isw.h"
#include "tarix/ls.h"
#include "tarix/ms.h"
#include "tarix/optional.h"
#include "tarix/security.h"
#include "tarix/zoning.h"

namespace mox {

namespace {

// The IEEE company identifier in the WWNs of Durvel switches. This one is locally administered, so it belongs to no
// maker. A build for fabrics with such switches must set the real one here.
constexpr uint32_t durvelCompanyId = 0x0e0d0a;

constexpr int32_t defaultOffset = 96;
constexpr int32_t keepDomain = 255;  // a domain offset that keeps the domain id, in Durvel open fabric mode
constexpr int32_t domainBits = 0x1f; // of a domain id; the other bits are the offset

enum Refusal : int32_t {
    WRONG_INPUT = -2,
    SECURE_FABRIC = -3,
    SAME_MODE = -5,
    NO_SERVICES = -6,
    SWITCH_ENABLED = -7,
    NO_DOMAIN = -8,
    ADMIN_DOMAINS = -9,
    FC_ROUTING = -10,
    PLATFORM_SERVICE = -18,
    BASE_SWITCH = -20,
    LOGICAL_FABRIC = -21,
    OTHER_ZONE_SETTINGS = -24, // with this code and the next the change goes on
    OTHER_OFFSET = -25,
};

enum ChangeFailure : int32_t {
    ZONES_NOT_CLEARED = -11,
    ZONES_NOT_SAVED = -12,
    DEFAULT_ZONE_NOT_SET = -13,
    DEFAULT_ZONE_NOT_SAVED = -14,
    ZONES_NOT_DISABLED = -15,
    MODE_NOT_STORED = -16,
    ROUTES_NOT_CLEARED = -19,
    OFFSET_NOT_IN_MODE = -22,
    OFFSET_UNKNOWN = -23,
};

struct Message {
    int32_t value;
    const char* word;
};

constexpr Message refusals[] = {
    {WRONG_INPUT, "InteropMode: wrong input;"},
    {SECURE_FABRIC,
     "Error: Cannot turn on Open or Durvel Fabric mode. Security mode is enabled and is not supported in "
     "these modes.;"},
    {SAME_MODE, "Same Mode!;"},
    {SWITCH_ENABLED, "Please disable switch before changing the interop mode.;"},
    {NO_DOMAIN, "InteropMode: Failed to get domain.;"},
    {ADMIN_DOMAINS,
     "AD feature is active;Switch interop mode not supported, if any AD is configured.;Please make sure no AD is "
     "configured;Switch interop mode is not supported in AD configured mode.;Please run ad --clear and ad --apply to "
     "clear AD configurations.;Please make sure the MS Platform service is disabled.;Please run \"msPlMgmtDeactivate\" "
     "command to disable the Platform service.;"},
    {FC_ROUTING, "FCR is enabled, please disable the FCR;Switch interopmode not supported if FCR state is enabled.;"},
    {PLATFORM_SERVICE, "MS Platform Service is enabled, please disable.\n"
                       "Switch interopmode not supported if MS Platform Service is enabled\n"},
    {BASE_SWITCH, "Switch interopmode not supported on Base Switch.;"},
    {LOGICAL_FABRIC, "Interopmode not supported when LF enabled.;"},
};

// A detail and ".;" are added to these texts.
constexpr Message failures[] = {
    {OFFSET_UNKNOWN, "InteropMode Offset: Failed to set offset Unrecognized value of offset"},
    {OFFSET_NOT_IN_MODE, "InteropMode Offset: Failed to set offset 239 does not exist for IM2"},
    {ROUTES_NOT_CLEARED, "InteropMode: Failed to clear FSPF database"},
    {MODE_NOT_STORED, "InteropMode: Failed to store the mode"},
    {ZONES_NOT_DISABLED, "InteropMode: Failed to disable zone configuration;"},
    {DEFAULT_ZONE_NOT_SAVED, "InteropMode: Failed to save defzone changes;"},
    {DEFAULT_ZONE_NOT_SET, "InteropMode: Failed to clear defzone mode;"},
    {ZONES_NOT_SAVED, "InteropMode: Failed to save zone configuration;"},
    {ZONES_NOT_CLEARED, "InteropMode: Failed to clear zone configuration;"},
};

std::string refusalText(const InteropStatus& status)
{
    if (status.code == NO_SERVICES)
        return format("InteropMode: tarixInit failed with %d.;", status.platform);
    return wordOfValue(refusals, status.code, "");
}

std::string failureText(int32_t code)
{
    constexpr int32_t lastDomain = 254;
    const char* text = wordOfValue(failures, code);
    if (!text)
        return "";
    const bool isPhysicalFabric = code == ZONES_NOT_CLEARED && geps_ad_code() > lastDomain;
    return text + (isPhysicalFabric ? format("Operation not supported in AD%d\n", geps_ad_code()) : "") + ".;";
}

int32_t setting(const char* key, int32_t otherwise = 0)
{
    int32_t value = otherwise;
    bestEffort(configGetDefault(key, CONFIG_INT32, &value, otherwise));
    return value;
}

InteropMode storedMode()
{
    return {setting("switch.interopMode"), setting("switch.drvlFabricMode"),
            setting("switch.domain_id_offset", defaultOffset), setting("switch.drvlDefaultZone"),
            setting("switch.drvlSafeZone")};
}

bool isNative(const InteropMode& mode)
{
    return !mode.openFabric && !mode.durvelFabric;
}

bool isDurvelFabric(const InteropMode& mode)
{
    return !mode.openFabric && mode.durvelFabric;
}

bool isSameMode(const InteropMode& a, const InteropMode& b)
{
    return a.openFabric == b.openFabric && a.durvelFabric == b.durvelFabric;
}

bool routesBetweenFabrics()
{
    uint16_t state = 0;
    if (VF_ENABLED() > 0)
        return false;
    const int status = isw_get_fcr_state(&state);
    return status == 0 ? state == ISW_ENABLED : status != ISW_NOT_RUNNING; // one that does not answer may be routing
}

// Finds out what differs from the stored settings. If the mode stays the same, only some settings may change, and only
// in the Durvel modes.
int32_t compareWithStored(const InteropMode& wanted, const InteropMode& stored)
{
    if (!isSameMode(wanted, stored))
        return 0;
    const bool otherOffset = wanted.domainOffset != stored.domainOffset;
    if (wanted.openFabric && wanted.durvelFabric)
        return otherOffset ? 0 : SAME_MODE;
    if (!isDurvelFabric(wanted))
        return SAME_MODE;
    if (otherOffset)
        return OTHER_OFFSET;
    const bool sameZones = wanted.defaultZone == stored.defaultZone && wanted.safeZone == stored.safeZone;
    return sameZones ? SAME_MODE : OTHER_ZONE_SETTINGS;
}

int32_t checkOffset(const InteropMode& wanted)
{
    if (!wanted.durvelFabric)
        return 0;
    if (wanted.domainOffset == keepDomain)
        return wanted.openFabric ? 0 : OFFSET_NOT_IN_MODE;
    const bool isKnown = wanted.domainOffset >= 0 && wanted.domainOffset <= 192 && wanted.domainOffset % 32 == 0;
    return isKnown ? 0 : OFFSET_UNKNOWN;
}

// Removes all zones, which have no meaning in another mode.
int32_t clearZoning(const InteropMode& from, const InteropMode& to, int32_t& status)
{
    const auto setDefaultZone = [&status](DefaultZoneMode mode) -> int32_t {
        status = zoneSetDefZoneMode(mode);
        if (status != 0)
            return DEFAULT_ZONE_NOT_SET;
        return cfgSave(&status) < 0 ? DEFAULT_ZONE_NOT_SAVED : 0;
    };
    if (cfgClear(&status) < 0)
        return ZONES_NOT_CLEARED;
    if (cfgSave(&status) < 0)
        return ZONES_NOT_SAVED;
    if (fspfClearDb() < 0)
        return ROUTES_NOT_CLEARED;
    int32_t code = 0;
    if (isNative(from) && isDefzoneNoAccessSet()) {
        code = setDefaultZone(DEFAULT_ZONE_ALL_ACCESS);
    } else if (isNative(to)) {
        MOX_LOG(Failure, "Setting Interop NO_ACCESS_MODE");
        code = setDefaultZone(DEFAULT_ZONE_NO_ACCESS);
    }
    if (code != 0)
        return code;
    return cfgDisable(&status) < 0 || status < 0 ? ZONES_NOT_DISABLED : 0;
}

uint32_t flagsFor(const InteropMode& mode, uint32_t flags)
{
    if (mode.openFabric && !mode.durvelFabric)
        return 0;
    constexpr uint32_t format1 = FabricParameters::PORT_ID_FORMAT_1;
    constexpr uint32_t format2 = FabricParameters::PORT_ID_FORMAT_2;
    if (flags & FabricParameters::DOMAIN_ZERO_ALLOWED)
        return flags & ~(format1 | format2);
    if (flags & format1)
        return flags & ~format2;
    return flags & format2 ? flags : flags | format1;
}

void setFabricParameters(const InteropMode& mode, const SwitchRecord& record)
{
    InteropParameters interop = record.interop;
    interop.mode = mode.openFabric;
    interop.domainOffset = mode.domainOffset;
    interop.fabricMode = mode.durvelFabric;
    interop.defaultZone = mode.defaultZone;
    interop.safeZone = mode.safeZone;
    ffabInterOpSet(&interop);

    FabricParameters operating = record.fabric;
    operating.flags = flagsFor(mode, operating.flags);
    ffabOpSet(&operating);
}

// Returns the switch's domain id in a mode that is not native. The domain is 0 or less when the switch has none now.
int32_t domainFor(const InteropMode& mode, int32_t domain, int32_t domainLimit)
{
    const int32_t low = std::max(domain, 0) & domainBits;
    const int32_t number = low ? low : 1;
    if (!mode.durvelFabric)
        return defaultOffset + number;
    if (mode.openFabric && mode.domainOffset == keepDomain)
        return domain > 0 && domain < domainLimit ? domain : 1;
    const bool countsFromZero = !mode.openFabric && mode.domainOffset == defaultOffset;
    return countsFromZero ? number : number | mode.domainOffset;
}

void interop_mode_set_wwn(const Wwn& wwn)
{
    constexpr char advice[] = "Use command wwn to set proper WWN\n";
    constexpr int notSaved[] = {-118, -119};
    constexpr size_t compared = 5;
    Wwn current{};
    if (em_GetSwitchWWN(getMySwitch(), current.data()) != 0) {
        MOX_LOG(Important, "Unable to get WWN information.\n%s", advice);
        return;
    }
    if (std::equal(wwn.begin(), wwn.begin() + compared, current.begin()))
        return;
    const int status = em_SetSwitchWWN(wwn.data());
    if (std::count(std::begin(notSaved), std::end(notSaved), status)) {
        MOX_LOG(Important, "Unable to save WWN permanently\n%s", advice);
        return;
    }
    if (em_CommitSwitchWWN() != 0)
        MOX_LOG(Important, "Unable to commit WWN permanently\n%s", advice);
    MOX_LOG(Important, "WWN has been set to %s", wwnText(wwn.data()).c_str());
}

// Where the switch OS does not tell the factory's WWNs, the default switch gets that of the chassis. No other may have
// that one, so it keeps its own.
bool readFactoryWwn(Wwn& wwn)
{
    constexpr int chassis = -1;
    const int current = getMySwitch();
    if (em_GetFactoryWWN)
        return em_GetFactoryWWN(current, wwn.data()) == 0;
    return current == 0 && em_GetSwitchWWN(chassis, wwn.data()) == 0;
}

void restoreFactoryWwn()
{
    Wwn factory{};
    if (readFactoryWwn(factory))
        interop_mode_set_wwn(factory);
}

// Stores settings in the configuration database. commit() is true only if all of them were stored.
class Settings {
public:
    void set(const char* key, int32_t value) { complete &= storeConfig(key, value) == 0; }
    void setDurvel(int32_t offset, int32_t defaultZone, int32_t safeZone)
    {
        set("switch.domain_id_offset", offset);
        set("switch.drvlDefaultZone", defaultZone);
        set("switch.drvlSafeZone", safeZone);
    }
    bool commit() { return configUpdate() >= 0 && complete; }

private:
    bool complete = true;
};

void interop_mode_reset_drvl_settings(Settings& settings)
{
    restoreFactoryWwn();
    settings.setDurvel(defaultOffset, 0, 0);
}

} // namespace

bool interop_wwn_has_durvel_oui(const Wwn& wwn)
{
    const uint32_t authority = wwn[0] >> 4;
    const uint32_t word = wwn[0] << 24 | wwn[1] << 16 | wwn[2] << 8 | wwn[3];
    uint32_t company = 0;
    if (authority == 1 || authority == 2)
        company = wwn[2] << 16 | wwn[3] << 8 | wwn[4];
    else if (authority == 5)
        company = word >> 4 & 0xffffff;
    else if (authority >= 12)
        company = (wwn[0] & 0x3f) << 18 | wwn[1] << 8 | wwn[2];
    return company == durvelCompanyId;
}

InteropStatus configValidateInteropMode(const InteropMode& wanted)
{
    const auto isSwitch = [](int32_t value) { return value == 0 || value == 1; };
    if (!isSwitch(wanted.openFabric) || !isSwitch(wanted.durvelFabric))
        return {WRONG_INPUT, 0};
    if (!isNative(wanted) && secIsFabricSecured() == 1)
        return {SECURE_FABRIC, 0};
    const int current = getMySwitch();
    if (VF_ENABLED() && ls_get_attribute(current, "LF", nullptr) != 0)
        return {LOGICAL_FABRIC, 0};
    if (const int status = tarix_init(current, 0); status != 0)
        return {NO_SERVICES, status};
    if (const int state = fswitchStateGet(switchHandle()); state == 1 || state < 0)
        return {SWITCH_ENABLED, 0};
    if (fgetMyDomain(switchHandle()) == -1)
        return {NO_DOMAIN, 0};
    if (ls_mgr_get_bs() == current)
        return {BASE_SWITCH, 0};
    if (adFeatureActive())
        return {ADMIN_DOMAINS, 0};
    if (routesBetweenFabrics())
        return {FC_ROUTING, 0};
    if (msGetPLStatus())
        return {PLATFORM_SERVICE, 0};
    return {compareWithStored(wanted, storedMode()), 0};
}

InteropStatus configSetInteropMode(const InteropMode& wanted)
{
    const InteropMode stored = storedMode();
    const bool sameOffset = wanted.domainOffset == stored.domainOffset;
    const bool isUnchanged = isSameMode(wanted, stored) && sameOffset;
    int32_t status = 0;
    if (const int32_t code = checkOffset(wanted))
        return {code, status};
    if (!isSameMode(wanted, stored)) {
        if (const int32_t code = clearZoning(stored, wanted, status))
            return {code, status};
    } else if (!sameOffset && fspfClearDb() < 0) {
        return {ROUTES_NOT_CLEARED, status};
    }

    const auto* record = switchRecord();
    if (record)
        setFabricParameters(wanted, *record);
    if (wanted.openFabric && !wanted.durvelFabric)
        configFabOpModeSet(0);
    if (!isNative(wanted) && !(isDurvelFabric(wanted) && isUnchanged)) {
        const int32_t domain = domainFor(wanted, fgetMyDomain(switchHandle()), record ? record->domainLimit : 0);
        fsetMyDomain(domain);
        configSetMyDomain(domain);
    }

    Settings settings;
    if (wanted.durvelFabric) {
        Wwn wwn{};
        settings.setDurvel(wanted.domainOffset, wanted.defaultZone, wanted.safeZone);
        settings.set("fabric.ops.mode.pidFormat", 1);
        if (em_GetSwitchWWN(getMySwitch(), wwn.data()) == 0 && interop_wwn_has_durvel_oui(wwn))
            restoreFactoryWwn();
    } else if (isDurvelFabric(stored)) {
        interop_mode_reset_drvl_settings(settings);
    }
    settings.set("switch.interopMode", wanted.openFabric);
    settings.set("switch.drvlFabricMode", wanted.durvelFabric);
    settings.set("zoning.standardMode", wanted.openFabric && !wanted.durvelFabric);
    settings.set("zoning.check.nodeNameDisabled", !isNative(wanted));
    if (settings.commit() && (isUnchanged || commitConfigAndApply()))
        return {0, status};
    // A repeated request would be refused if it found the new mode.
    Settings former;
    former.set("switch.interopMode", stored.openFabric);
    former.set("switch.drvlFabricMode", stored.durvelFabric);
    former.commit();
    return {MODE_NOT_STORED, status};
}

int32_t mox_interopValidateAndSet(const InteropMode& wanted, std::string& text)
{
    if (!isNative(wanted)) {
        text += "Interop Mode not supported;";
        return -1;
    }
    const auto refused = refusalText(configValidateInteropMode(wanted));
    const auto message = refused.empty() ? failureText(configSetInteropMode(wanted).code) : refused;
    text += message;
    return message.empty() ? 0 : -1;
}

int32_t mox_setInteropMode(int32_t userMode, std::string& text, int32_t domainOffset)
{
    switch (userMode) {
    case 0:
        return mox_interopValidateAndSet({0, 0, 0}, text);
    case 2:
        return mox_interopValidateAndSet({0, 1, domainOffset}, text);
    case 3:
        return mox_interopValidateAndSet({1, 1, domainOffset}, text);
    default:
        return mox_interopValidateAndSet({0, 1, 0}, text);
    }
}

} // namespace mox
