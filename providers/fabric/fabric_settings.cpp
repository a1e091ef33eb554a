// Zorvant_ConfigureFabric: fabric-wide settings of a logical switch.
#include <cctype>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "platform/events.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "platform/text/numbers.h"
#include "providers/common/flag_answer.h"
#include "providers/fabric/classes.h"
#include "providers/fabric/fabric_service.h"
#include "tarix/ls.h"

using namespace mox;

namespace {

constexpr char insistentModeKey[] = "fabric.ididmode";
constexpr char preservedModeDisabledKey[] = "fabric.pdidModeDisable";
constexpr uint32_t domainIdModeChanged = 0x18000f;

const auto serviceFailed = platformError(-1, "Principal selection mode action failed", MOX_ERROR, MOX_AREA_FABRIC);

class FabricGet : public PropertyGet {
public:
    using PropertyGet::PropertyGet;

    // Asks the fabric service once for all properties. Without an answer, the property has no value, and for older
    // clients the Get ends.
    const FabricReply* principalSelection()
    {
        if (!wasAsked)
            reply = fabricProcessPrincipalSelection(FabricCommand::Query);
        wasAsked = true;
        if (reply)
            return &*reply;
        showUnread(*this, serviceFailed);
        if (!isRest())
            stop(failure(-1, "", descriptor().index));
        return nullptr;
    }

private:
    bool wasAsked = false;
    std::optional<FabricReply> reply;
};

class FabricSet : public PropertySet {
public:
    using PropertySet::PropertySet;

    void storeMode(const char* key, int32_t value, const char* name, bool enabled)
    {
        if (ls_get_attribute(getMySwitch(), "FICON_SW", nullptr) != 0) {
            if (storedInteger(key) != value) // else it is written back as it was read
                report(libraryError(-1, "Update not supported on FICON switch"));
            return;
        }
        if (const int status = storeConfig(key, value))
            return report(libraryError(status, format("%s set failed", descriptor().name)));
        raiseEvent(domainIdModeChanged, name, enabled ? "Enabled" : "Disabled");
        modeStored = true;
    }

    bool modeStored = false;
    std::optional<bool> selection; // the requested state of principal selection
    const char* priority = nullptr;
};

// Shows a mode that is stored as an integer. `ifSet` is its value for any integer except 0.
template <const char* key, bool ifSet>
void getMode(FabricGet& get)
{
    if (const auto stored = storedInteger(key))
        get.value((*stored != 0) == ifSet);
    else
        showUnread(get, libraryError(MOX_NOT_FOUND, format("%s cannot be read", get.descriptor().name)));
}

void getPrincipalPriority(FabricGet& get)
{
    const auto* reply = get.principalSelection();
    if (!reply)
        return;
    if (reply->status)
        get.value(format("0x%02x", reply->value & 0xff));
    else
        get.unsupported();
}

void getPrincipalSelection(FabricGet& get)
{
    if (const auto* reply = get.principalSelection())
        get.value(reply->status != 0);
}

void setInsistentMode(FabricSet& set)
{
    if (!switchIsDisabled()) {
        if (storedInteger(insistentModeKey) == set.integer()) // written back as it was read
            return;
        addObjectError(set.session, set.instance,
                       platformError(-1, "Disallowed, Switch must be disabled", MOX_ERROR, MOX_AREA_FABRIC));
        return set.stop();
    }
    const bool enabled = set.integer() != 0;
    set.storeMode(insistentModeKey, static_cast<int32_t>(set.integer()), "Insistent Domain ID Mode", enabled);
}

void setPreservedMode(FabricSet& set)
{
    const bool enabled = set.integer() != 0;
    set.storeMode(preservedModeDisabledKey, !enabled, "Preserved Domain ID Mode", enabled);
}

void setPrincipalSelection(FabricSet& set)
{
    if (set.integer() == 0 || set.integer() == 1)
        set.selection = set.integer() == 1;
}

constexpr PropertyRule<FabricGet, FabricSet> rules[] = {
    {CONFIGUREFABRIC_IDIDMODE, getMode<insistentModeKey, true>, setInsistentMode},
    {CONFIGUREFABRIC_FABRICPRINCIPAL, getPrincipalSelection, setPrincipalSelection},
    {CONFIGUREFABRIC_PRINCIPALPRIORITY, getPrincipalPriority,
     [](FabricSet& set) { set.priority = set.property->value.string; }},
    {CONFIGUREFABRIC_PDIDMODE, getMode<preservedModeDisabledKey, false>, setPreservedMode},
};

// Reads a priority from "0x1" to "0xff". Returns the error for any other text.
std::optional<mox_obj_err_t> parsePriority(std::string_view text, int32_t& value)
{
    if (text.empty() || text.size() > 4)
        return libraryError(-1, "Priority value not valid");
    if (text.size() < 2 || text[0] != '0' || tolower(static_cast<unsigned char>(text[1])) != 'x')
        return libraryError(MOX_INVALID_PARAMETER, "Priority value must contain a leading 0x (i.e. 0x33)");
    value = parseHex<uint8_t>(text, HexPrefix::Required).value_or(0);
    if (value == 0)
        return libraryError(-1, "Priority value not in range");
    return {};
}

void reportPriority(FabricSet& set, const mox_obj_err_t& error)
{
    addPropertyError(set.session, set.instance, ZORVANT_CONFIGUREFABRIC_PRINCIPALPRIORITY_ID, error);
}

void changePriority(FabricSet& set)
{
    if (set.selection == false)
        return set.reportOperation(
            libraryError(-1, "Principal priority cannot be set while disabling principal-selection-enabled."));
    const auto now = fabricProcessPrincipalSelection(FabricCommand::Query);
    if (!set.selection && (!now || now->status == 0))
        return reportPriority(
            set, libraryError(-1, "Principal priority cannot be set when principal-selection-enabled is disabled."));
    int32_t value = 0;
    if (const auto error = parsePriority(set.priority, value)) {
        reportPriority(set, *error);
        if (set.selection)
            set.reportOperation(libraryError(-1, "Principal selection and priority set failed"));
        return;
    }
    if (fabricProcessPrincipalSelection(FabricCommand::EnablePrincipalSelection, value))
        return;
    if (set.selection)
        set.reportOperation(serviceFailed);
    else
        reportPriority(set, libraryError(-1, "Principal priority set failed."));
}

// Turns principal selection on or off. If it is already on, it keeps its priority.
void changeSelection(FabricSet& set)
{
    auto reply = fabricProcessPrincipalSelection(FabricCommand::Query);
    if (reply && (reply->status != 0) != *set.selection)
        reply = *set.selection ? fabricProcessPrincipalSelection(FabricCommand::EnablePrincipalSelection, 1)
                               : fabricProcessPrincipalSelection(FabricCommand::DisablePrincipalSelection);
    if (!reply)
        set.reportOperation(serviceFailed);
}

} // namespace

MOX_Result mox::mox_GetConfigureFabricParam(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    FabricGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetConfigureFabricParam(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    FabricSet set(session, *instance);
    // The priority as it was read is no reason to refuse when principal selection is turned off, which ends it.
    const WithoutValuesAsRead edited(set, {{{&ZORVANT_CONFIGUREFABRIC_PRINCIPALPRIORITY_ID},
                                            {&ZORVANT_CONFIGUREFABRIC_FABRICPRINCIPAL_ID},
                                            Setting::ThisSetting}});
    setProperties(set, rules);
    if (!set.stopped && set.priority)
        changePriority(set);
    else if (!set.stopped && set.selection)
        changeSelection(set);
    // A stored mode takes effect even if a later property was refused.
    if (set.modeStored)
        applyConfiguration(set);
    return success();
}

MOX_Result mox::mox_EnumerateConfigureFabricKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    if (!isRestSession(session))
        return failure(MOX_NO_RESOURCES);
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        set(session, object, ZORVANT_CONFIGUREFABRIC_IDIDMODE_ID, configInteger(insistentModeKey));
    });
}
