// Zorvant_FICONCUP: the settings of the FICON control unit port (CUP).
#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "platform/events.h"
#include "platform/text/values.h"
#include "providers/common/flag_answer.h"
#include "providers/ficon/classes.h"
#include "providers/ficon/ficon.h"

using namespace mox;

namespace {

constexpr uint32_t fmsModeChanged = 0x10230026;
constexpr uint32_t modeBitChanged = 0x10230027;
constexpr uint32_t alertModeChanged = 0x10230028;

constexpr size_t shortResponseSize = 128;

struct ModeBit {
    uint32_t mask;
    const char* name;
};
constexpr ModeBit posc{FICU_POSC, "POSC"}, uam{FICU_UAM, "UAM"}, asmBit{FICU_ASM, "ASM"}, dcam{FICU_DCAM, "DCAM"};

struct Alert {
    int32_t type;
    const char* name;
};
constexpr Alert fru{FICU_ALERT_FRU, "FRU"}, hsc{FICU_ALERT_HSC, "HSC"},
    invalidAttach{FICU_ALERT_INVALID_ATTACH, "INVATT"};

std::optional<bool> isEnabled(const FicuAlerts& alerts, const Alert& alert)
{
    for (const auto& entry : alerts.entries) {
        if (entry.type == alert.type)
            return entry.enabled != 0;
    }
    return std::nullopt;
}

// Whether a call succeeded. If not, its code becomes the property's error, and no further properties are handled.
bool passes(PropertyTurn& turn, int32_t code)
{
    if (code != 0) {
        mox_ficon_mapError(turn, code, &turn.descriptor());
        turn.stop(turn.opcode == MOX_OP_GET ? resultOfStop(code) : success());
    }
    return code == 0;
}

struct CupGet : PropertyGet {
    using PropertyGet::PropertyGet;

    uint32_t modes = 0;
    FicuAlerts alerts{};
    const int fmsMode = ficu_fmsmode_get(); // negative: not known
    const int32_t modesStatus = ficu_modereg_get(&modes);
    const int32_t alertsStatus = ficu_get_ualert_mode_ipc_call(FICU_REST_CLIENT, &alerts);
};

template <const ModeBit& bit>
void getModeBit(CupGet& get)
{
    if (passes(get, get.modesStatus))
        get.value((get.modes & bit.mask) != 0);
}

void getFmsMode(CupGet& get)
{
    showFlag(get, get.fmsMode, mox_ficon_get_error_str(get.fmsMode).c_str());
}

void getMihpto(CupGet& get)
{
    uint32_t seconds = 0;
    if (passes(get, ficu_MIHPTO_get(&seconds)))
        get.value(seconds);
}

template <const Alert& alert>
void getAlert(CupGet& get)
{
    const auto enabled = isEnabled(get.alerts, alert);
    if (passes(get, get.alertsStatus) && passes(get, enabled ? 0 : FICU_NO_DATA))
        get.value(*enabled);
}

void setFmsMode(PropertySet& set)
{
    if (!passes(set, set.integer() ? 0 : FICU_FMS_STAYS_ON))
        return;
    const auto response = newResponse("Malloc error");
    const char* previous = ficu_fmsmode_get() ? "enabled" : "disabled";
    if (passes(set, ficu_fmsmode_process(FICU_SET_FMS_MODE, 1, FICU_REST_CLIENT, response.get())))
        raiseEvent(fmsModeChanged, previous, "enabled");
}

template <const ModeBit& bit>
void setModeBit(PropertySet& set)
{
    uint32_t modes = 0;
    if (!passes(set, ficu_modereg_get(&modes)))
        return;
    const bool previous = modes & bit.mask, wanted = set.integer() != 0;
    modes = wanted ? modes | bit.mask : modes & ~bit.mask;
    const Allocated<FicuResponse> response(ficu_create_generic_api_response(shortResponseSize));
    FicuHandle handle{};
    if (passes(set, response ? 0 : FICU_NO_MEMORY) && passes(set, ficu_appinit(&handle, FICU_OTHER_APPLICATION)) &&
        passes(set, ficu_modereg_set(handle.number, &modes, 0, FICU_REST_CLIENT, response.get())))
        raiseEvent(modeBitChanged, bit.name, mox_get_booleanv2(previous), mox_get_booleanv2(wanted));
}

template <const Alert& alert>
void setAlert(PropertySet& set)
{
    if (ficu_fmsmode_get() <= 0) {
        mox_ficon_mapError(set, FICU_FMS_OFF);
        return set.stop();
    }
    const bool wanted = set.integer() != 0;
    FicuAlerts alerts{};
    const auto previous =
        ficu_get_ualert_mode_ipc_call(FICU_XML_CLIENT, &alerts) == 0 ? isEnabled(alerts, alert) : std::nullopt;
    const FicuAlertRequest request{alert.type, wanted ? FicuAlertRequest::ENABLE : FicuAlertRequest::DISABLE};
    uint32_t length = sizeof request;
    if (passes(set, ficu_set_ualert_mode_ipc_call(&length, &request)))
        raiseEvent(alertModeChanged, alert.name, previous ? mox_get_booleanv2(*previous) : "unknown",
                   mox_get_booleanv2(wanted));
}

constexpr PropertyRule<CupGet> rules[] = {
    {FICONCUP_FMSMODE, getFmsMode, setFmsMode},
    {FICONCUP_POSC, getModeBit<posc>, setModeBit<posc>},
    {FICONCUP_UAM, getModeBit<uam>, setModeBit<uam>},
    {FICONCUP_ASM, getModeBit<asmBit>, setModeBit<asmBit>},
    {FICONCUP_DCAM, getModeBit<dcam>, setModeBit<dcam>},
    {FICONCUP_MIHPTO, getMihpto},
    {FICONCUP_UALERTMODEFRU, getAlert<fru>, setAlert<fru>},
    {FICONCUP_UALERTMODEHSC, getAlert<hsc>, setAlert<hsc>},
    {FICONCUP_UALERTMODEINVATT, getAlert<invalidAttach>, setAlert<invalidAttach>},
};

MOX_Result mox_fillFICONCUPInstance(MOX_Session* session, MOX_Instance& instance)
{
    CupGet get(session, instance);
    return getProperties(get, rules);
}

} // namespace

MOX_Result mox::mox_GetFICONCUPInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return mox_fillFICONCUPInstance(session, *instance);
}

MOX_Result mox::mox_EnumerateFICONCUPInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const bool fmsMode = ficu_fmsmode_get() != 0;
    auto& object = fmsMode ? list.add() : list.addBare();
    if (!fmsMode) {
        for (const auto* descriptor : {&ZORVANT_FICONCUP_FMSMODE_ID, &ZORVANT_FICONCUP_UALERTMODEFRU_ID,
                                       &ZORVANT_FICONCUP_UALERTMODEHSC_ID, &ZORVANT_FICONCUP_UALERTMODEINVATT_ID})
            property(session, object, *descriptor);
    }
    check(mox_fillFICONCUPInstance(session, object));
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_SetFICONCUPInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    const WithoutValuesAsRead edited(set, {&ZORVANT_FICONCUP_FMSMODE_ID, &ZORVANT_FICONCUP_POSC_ID,
                                           &ZORVANT_FICONCUP_UAM_ID, &ZORVANT_FICONCUP_ASM_ID,
                                           &ZORVANT_FICONCUP_DCAM_ID, &ZORVANT_FICONCUP_UALERTMODEFRU_ID,
                                           &ZORVANT_FICONCUP_UALERTMODEHSC_ID, &ZORVANT_FICONCUP_UALERTMODEINVATT_ID});
    return setProperties(set, rules);
}
