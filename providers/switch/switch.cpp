// Zorvant_Switch: its operations, and the properties that belong to no other source file.
#include "providers/switch/switch.h"

#include <mox/agents.h>
#include <mox/keys.h>

#include "core/kit/rule_table.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/system_name.h"
#include "providers/switch/classes.h"
#include "tarix/ad.h"
#include "tarix/geps.h"

using namespace mox;

namespace {

constexpr char className[] = "Zorvant_Switch";
const auto adminDomainRefused = libraryError(MOX_NOT_AUTHORIZED, "input parameters failed ad check.");

// ---- Properties of the class itself

// The first slot is unknown. The property is unsigned, and shows 255.
int32_t mox_getStartSlot()
{
    return -1;
}

// Switches no longer have iSCSI, so every change is refused. It belonged to the physical fabric: within an Admin
// Domain, the error is that of missing rights.
void refuseIscsi(SwitchSet& set, const mox_obj_err_t& error)
{
    const int adminDomain = geps_ad_code();
    set.report(adminDomain == 0 || adminDomain == 255 ? error : adminDomainRefused);
}

void setIscsiEnabled(SwitchSet& set)
{
    refuseIscsi(set, platformError(-1, "Failed to access ISCSI feature", MOX_ERROR, MOX_AREA_ISCSI));
}

void setIscsiNamePrefix(SwitchSet& set)
{
    refuseIscsi(set, libraryError(MOX_NOT_SUPPORTED, "ISCI feature disabled."));
}

constexpr SwitchRule classRules[] = {
    {SWITCH_CREATIONCLASSNAME, [](SwitchGet& get) { get.value(className); }},
    {SWITCH_NAME, keepAsGiven},
    {SWITCH_STARTSLOT, [](SwitchGet& get) { get.value(mox_getStartSlot()); }},
    {SWITCH_ISISCSIENABLED, [](SwitchGet& get) { get.value(false); }, setIscsiEnabled},
    {SWITCH_ISCSIGWTGTIQNPREFIX, [](SwitchGet& get) { get.value(""); }, setIscsiNamePrefix},
    {SWITCH_BOUNDAPPLICATION, [](SwitchGet& get) { getBoundApplication(get); },
     [](SwitchSet& set) { set.binding.address = set.text(); }},
    {SWITCH_FORCE, keepAsGiven, [](SwitchSet& set) { set.binding.force = set.integer() != 0; }},
};

using AllRules = RuleTable<SwitchGet, SwitchSet, SWITCH_INDEX_COUNT>;

const AllRules& allRules()
{
    static const AllRules table{classRules,
                                switchIdentityRules,
                                switchStateRules,
                                switchNameServerRules,
                                switchAddressRules,
                                switchGatewayRules,
                                switchTimeRules,
                                switchServerRules,
                                switchFabricParameterRules,
                                switchAccessGatewayRules,
                                switchLogicalRules,
                                switchServiceRules,
                                switchCapabilityRules,
                                switchRoutingRules,
                                switchModeRules,
                                switchEthernetRules};
    return table;
}

// ---- Set

void applyProperties(SwitchSet& set, bool mayChange)
{
    for (auto& property : set.instance.properties) {
        const auto& descriptor = *property->id;
        if (descriptor.isKey)
            continue;
        set.property = property.get();
        const bool isIscsi =
            descriptor.index == SWITCH_ISISCSIENABLED || descriptor.index == SWITCH_ISCSIGWTGTIQNPREFIX;
        if (!mayChange && !isIscsi) // the iSCSI properties have errors of their own
            set.report(adminDomainRefused);
        else if (const auto* rule = findRule(allRules(), descriptor.index))
            rule->set(set);
    }
}

void writeAddressesAndCommit(SwitchSet& set)
{
    const bool writes = set.addressesRead && (set.addressesChanged || set.ipfcFailure);
    const int32_t status = writes ? setIPAddresses(set.addresses) : 0;
    if (set.commitNeeded)
        applyConfiguration(set);
    if (status == 0)
        return;
    const std::string failure = set.addressesChanged ? "Address change failed:" : set.ipfcFailure;
    set.reportOperation(platformError(status, failure + ipadm_error_to_string(status), MOX_ERROR, MOX_AREA_IP_ADMIN));
}

// Applies the changes that the properties have collected, even if some properties were refused.
void finish(SwitchSet& set)
{
    applyBinding(set, ZORVANT_SWITCH_BOUNDAPPLICATION_ID, set.binding);
    applyInteropMode(set);
    writeAddressesAndCommit(set);
    applyRouting(set);
    rebootForAccessGatewayMode(set);
}

} // namespace

SwitchGet::SwitchGet(MOX_Session* session, MOX_Instance& instance) : PropertyGet(session, instance)
{
    constexpr int wholeSwitch = 153;
    readAddresses(*this, addresses);
    if (const int status = model == modelWithApplications ? fup_retrieve(wholeSwitch, &firmware, 0) : 0)
        reportOperation(platformError(status, "fup_retrieve api failed.", MOX_ERROR, MOX_AREA_CRESTMON));
    enodeInfo = readEnodeInfo(*this);
    lacpInfo = readLacpInfo(*this);
}

SwitchSet::SwitchSet(MOX_Session* session, MOX_Instance& instance)
    : PropertySet(session, instance), addressesRead(readAddresses(*this, addresses))
{
}

bool mox::mox_ValidateSwitchInstance(MOX_Session* session, MOX_Instance& instance)
{
    const auto missing = [&](const char* text) {
        addObjectError(session, instance, libraryError(MOX_MISSING_KEY, text));
        return false;
    };
    if (!isRestObject(*session, instance) && !find(instance, ZORVANT_SWITCH_CREATIONCLASSNAME_ID))
        return missing("Missing key property CreationClassName");
    const auto name = findText(instance, ZORVANT_SWITCH_NAME_ID);
    if (!name)
        return missing("Missing key property Name");
    if (sameText(*name, systemName()))
        return true;
    addPropertyError(session, instance, ZORVANT_SWITCH_NAME_ID, libraryError(MOX_INVALID_PARAMETER, "WWN is invalid"));
    return false;
}

MOX_Result mox::mox_GetSwitchInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!mox_ValidateSwitchInstance(session, *instance))
        return success();
    SwitchGet get(session, *instance);
    return getProperties(get, allRules());
}

MOX_Result mox::mox_SetSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    if (!mox_ValidateSwitchInstance(session, *instance))
        return success();
    const int access = ad_get_switch_access_ng(targetWwn); // negative if unknown
    SwitchSet set(session, *instance);
    checkAccessGatewayMode(*instance);
    const auto [state, enabling] = switchState(set);
    const auto ipfc = findText(*instance, ZORVANT_SWITCH_IPFCADDRESS_ID);
    const bool losesIpfc = ipfc == "" || ipfc == "0.0.0.0"; // and the mask with the address
    // Each server in the list of syslog servers also shows the facility of all, which is SyslogErrorLevel. Some
    // properties say more than the other one of their setting: a time zone's name more than its offset. They are orders
    // again when the request is repeated, even if the other one stands after them.
    const WithoutValuesAsRead edited(
        set, {state,
              enabling,
              {&ZORVANT_SWITCH_OTHERIDENTIFYINGINFO_ID, &ZORVANT_SWITCH_OTHERIDENTIFYINGINFOINT_ID},
              {&ZORVANT_SWITCH_INBANDIPADDRESS_LIST_ID, &ZORVANT_SWITCH_IPFCADDRESS_ID},
              {&ZORVANT_SWITCH_INBANDMASK_LIST_ID, &ZORVANT_SWITCH_IPFCSUBNETMASK_ID},
              {{&ZORVANT_SWITCH_IPFCSUBNETMASK_ID}, {losesIpfc ? &ZORVANT_SWITCH_IPFCADDRESS_ID : nullptr}},
              &ZORVANT_SWITCH_OUTBANDIPADDRESS_LIST_ID,
              {&ZORVANT_SWITCH_OUTBANDMASK_LIST_ID, &ZORVANT_SWITCH_RESTOUTBANDMASK_ID},
              {{&ZORVANT_SWITCH_GATEWAY_ID}, {&ZORVANT_SWITCH_STATICGATEWAYLIST_ID}, Setting::ThisSetting},
              {{&ZORVANT_SWITCH_STATICGATEWAYLIST_ID}, {&ZORVANT_SWITCH_GATEWAY_ID}, Setting::ThisSetting},
              {{&ZORVANT_SWITCH_TIMEZONE_ID}, {&ZORVANT_SWITCH_TIMEZONEOFFSET_ID}, Setting::ThisSetting},
              {{&ZORVANT_SWITCH_TIMEZONEOFFSET_ID}, {&ZORVANT_SWITCH_TIMEZONE_ID}},
              &ZORVANT_SWITCH_SNTPADDRESSLIST_ID,
              {{&ZORVANT_SWITCH_SYSLOGADDRESSLIST_ID}, {&ZORVANT_SWITCH_SYSLOGSERVERINFO_ID}},
              {{&ZORVANT_SWITCH_SYSLOGERRORLEVEL_ID}, {&ZORVANT_SWITCH_SYSLOGSERVERINFO_ID}},
              {{&ZORVANT_SWITCH_SYSLOGSERVERINFO_ID},
               {&ZORVANT_SWITCH_SYSLOGADDRESSLIST_ID, &ZORVANT_SWITCH_SYSLOGERRORLEVEL_ID},
               Setting::ThisSetting}});
    applyProperties(set, access > 0 && access & AD_CONTROL);
    finish(set);
    return set.result;
}

MOX_Result mox_CreateSwitchObjectKeys(MOX_Session* session, const uint8_t* targetWwn, const uint8_t switchWwn[8],
                                      MOX_Instance** out)
{
    if (!switchWwn)
        return failure(MOX_INVALID_PARAMETER);
    return guarded([&] {
        check(MOX_AllocInstance(session, targetWwn, &ZORVANT_SWITCH_ID, out));
        Wwn wwn;
        std::copy_n(switchWwn, wwn.size(), wwn.begin());
        set(session, **out, ZORVANT_SWITCH_CREATIONCLASSNAME_ID, className);
        set(session, **out, ZORVANT_SWITCH_NAME_ID, systemName(wwn));
        return success();
    });
}

MOX_Result mox::mox_EnumerateSwitchInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    MOX_Instance* made = nullptr;
    const auto result = mox_CreateSwitchObjectKeys(session, targetWwn, switchWwn().data(), &made);
    InstancePtr keys(made);
    check(result);
    *out = listOf(std::move(keys));
    return success();
}

int32_t isSwitchEncryptionCapable()
{
    return 0;
}
