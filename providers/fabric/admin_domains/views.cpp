// Zorvant_ADSwitches and Zorvant_ADFilter: the fabric's switches and the RBAC classes, seen from Admin Domains.
#include "platform/application_error.h"
#include "platform/text/words.h"
#include "providers/fabric/admin_domains/admin_domains.h"
#include "providers/fabric/admin_domains/classes.h"

namespace mox {
namespace {

// Refuses a request without the key. If the property is missing altogether, the call fails too.
std::string_view requiredKey(const ObjectRequest& request, const MOX_PropertyDesc& key, const char* missing)
{
    MOX_Property* property = nullptr;
    if (const auto lookup = MOX_GetProperty(request.session, &request.instance, &key, &property); failed(lookup)) {
        request.reportOperation(libraryError(MOX_MISSING_KEY, missing));
        check(lookup);
    }
    return request.requiredText(key, missing);
}

// ---- Switches

Wwn namedSwitch(const ObjectRequest& request)
{
    const auto wwn = parseWwn(requiredKey(request, ZORVANT_ADSWITCHES_WWN_ID, "Missing switch WWN property"));
    if (!wwn || mox_isWWNZero(wwn->data()))
        request.refuse(applicationError(-1, "Failed to parse switch wwn"));
    return *wwn;
}

struct SwitchGet : PropertyGet {
    using PropertyGet::PropertyGet;
    const int32_t adminDomain = mox_validateADInstance(*this);
    const Wwn wwn = namedSwitch(*this);
};

void getName(SwitchGet& get)
{
    std::string name;
    get.value(getADName(get.adminDomain, name) == 0 ? name : "Unknown");
}

void getMorphedWwn(SwitchGet& get)
{
    Wwn seen{};
    ad_morph_sw_wwn(get.wwn.data(), seen.data(), 0, get.adminDomain);
    get.value(wwnText(seen.data()));
}

constexpr PropertyRule<SwitchGet> switchRules[] = {
    {ADSWITCHES_CREATIONCLASSNAME, [](SwitchGet& get) { get.value("Zorvant_ADSwitches"); }},
    {ADSWITCHES_NAME, getName},
    {ADSWITCHES_MORPHEDWWN, getMorphedWwn},
};

// ---- RBAC classes

// The permissions of an RBAC class in each kind of Admin Domain: "V" to view, "M" to modify, "N" for none.
struct Filter {
    const char* word; // the RBAC class
    bool needsSwitchMembership;
    const char* inAd0;
    const char* inPhysicalFabric;
    const char* inOthers;
};
constexpr Filter filters[] = {
    {"RBAC_UserManagement", false, "V,M", "V,M", "V,M"},
    {"RBAC_NameServer", false, "V,M", "V,M", "V,M"},
    {"RBAC_IPSec", false, "V,M", "V,M", "V,M"},
    {"RBAC_Blade", true, "V,M", "V,M", "V,M"},
    {"RBAC_SNMP", true, "V,M", "V,M", "V,M"},
    {"RBAC_SwitchManagement", true, "V,M", "V,M", "V,M"},
    {"RBAC_SwitchPortConfiguration", false, "V,M", "V,M", "V,M"},
    {"RBAC_SwitchPortManagement", false, "V,M", "V,M", "V,M"},
    {"RBAC_ConfigManagement", true, "V,M", "V,M", "V,M"},
    {"RBAC_Zoning", false, "V,M", "N", "V,M"},
    {"RBAC_RoutingBasic", true, "V,M", "V,M", "V,M"},
    {"RBAC_Crestmon", true, "V,M", "V,M", "V,M"},
    {"RBAC_HA", true, "V,M", "V,M", "V,M"},
    {"RBAC_SwitchManagementIPConfiguration", true, "V,M", "V,M", "V,M"},
    {"RBAC_SwitchConfiguration", true, "V,M", "V,M", "V,M"},
    {"RBAC_FirmwareManagement", true, "V,M", "V,M", "V,M"},
    {"RBAC_ISCSI", false, "V,M", "V,M", "N"},
    {"RBAC_AdminDomains", false, "V", "V,M", "V"},
    {"RBAC_FICON", true, "V,M", "V,M", "V,M"},
    {"RBAC_RADIUS", true, "V,M", "V,M", "V,M"},
    {"RBAC_FRUManagement", true, "V,M", "V,M", "V,M"},
    {"RBAC_Statistics", false, "V,M", "V,M", "V,M"},
    {"RBAC_StatisticsPort", true, "V,M", "V,M", "V,M"},
    {"RBAC_Security", true, "V,M", "V,M", "V,M"},
    {"RBAC_Orvex", true, "V,M", "V,M", "N"},
    {"RBAC_Logging", true, "V,M", "V,M", "V,M"},
    {"RBAC_RoutingAdvanced", true, "V,M", "V,M", "V,M"},
    {"RBAC_FabricRouting", true, "V,M", "V,M", "V,M"},
    {"RBAC_LocalUserEnvironment", false, "V,M", "V,M", "V,M"},
    {"RBAC_Topology", false, "V", "V", "V"},
    {"RBAC_ADSelect", false, "V,M", "V,M", "V,M"},
    {"RBAC_EthernetConfig", true, "V,M", "V,M", "V,M"},
    {"RBAC_Fabric", false, "V,M", "V,M", "V"},
    {"RBAC_FabricDistribution", false, "V,M", "V,M", "N"},
    {"RBAC_Authentication", true, "V,M", "V,M", "V,M"},
    {"RBAC_AG", true, "V,M", "V,M", "N"},
    {"RBAC_Reboot", true, "V,M", "V,M", "V,M"},
    {"RBAC_DefaultADPerm", true, "V,M", "V,M", "V,M"},
    {"RBAC_IPfilter", true, "V,M", "V,M", "V,M"},
    {"RBAC_PKI", true, "V,M", "V,M", "V,M"},
    {"RBAC_FIPSCfg", true, "V,M", "V,M", "V,M"},
};

const Filter& namedFilter(const ObjectRequest& request)
{
    const auto name = requiredKey(request, ZORVANT_ADFILTER_CLASS_ID, "Missing RBAC Class Name property");
    const auto* filter = findWord(filters, name, Match::AnyCase);
    if (!filter)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid RBAC Class Name");
    return *filter;
}

struct FilterGet : PropertyGet {
    using PropertyGet::PropertyGet;
    const Filter& filter = namedFilter(*this);
};

void getCapability(FilterGet& get)
{
    const MapEntry entries[] = {
        {"AD0", get.filter.inAd0}, {"AD255", get.filter.inPhysicalFabric}, {"AD1-254", get.filter.inOthers}};
    get.maps(entries);
}

constexpr PropertyRule<FilterGet> filterRules[] = {
    {ADFILTER_CREATIONCLASSNAME, [](FilterGet& get) { get.value("Zorvant_ADFilter"); }},
    {ADFILTER_SWITCHMEMBERSHIPREQUIRED, [](FilterGet& get) { get.value(get.filter.needsSwitchMembership); }},
    {ADFILTER_ADCAPABILITY, getCapability},
};

} // namespace

MOX_Result mox_GetADSwitchesInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    SwitchGet get(session, *instance);
    return getProperties(get, switchRules);
}

MOX_Result mox_EnumerateADSwitchesInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_ADSWITCHES_ID, targetWwn, out);
    std::vector<std::string> switches;
    for (const int domain : fabricDomains())
        if (Wwn wwn{}; ffabGetWwn(switchHandle(), domain, wwn.data()) >= 0)
            switches.push_back(wwnText(wwn.data()));
    for (const int32_t number : adminDomainsOf(AD_DEFINED))
        for (const auto& wwn : switches) {
            auto& object = list.addBare();
            set(session, object, ZORVANT_ADSWITCHES_WWN_ID, wwn);
            set(session, object, ZORVANT_ADSWITCHES_ID_ID, number);
        }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_GetADFilterInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    FilterGet get(session, *instance);
    return getProperties(get, filterRules);
}

MOX_Result mox_EnumerateADFilterInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_ADFILTER_ID, targetWwn, out);
    for (const auto& filter : filters)
        set(session, list.addBare(), ZORVANT_ADFILTER_CLASS_ID, filter.word);
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
