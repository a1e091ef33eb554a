// The application registry as classes: environments, the applications in them, and their data models.
#include <functional>
#include <memory>

#include <mox/app_registry.h>

#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "core/kit/required.h"
#include "platform/switch/switch_records.h"
#include "platform/system/uptime.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/mgmt/applications/classes.h"
#include "tarix/switch.h"

namespace mox {
namespace {

constexpr int32_t notRegistered = -1;
constexpr int switchOnline = 1;
enum OperationalStatus : uint32_t { STATUS_OK = 2, STATUS_LOST = 13 };

// ---- Keys

void addKeys(MOX_Session* session, MOX_Instance& object, const rte_info_t& environment)
{
    set(session, object, ZORVANT_FABRICAPPLICATIONSYSTEM_SYSTEMID_ID, environment.id);
}

void addKeys(MOX_Session* session, MOX_Instance& object, const app_info_t& application)
{
    set(session, object, ZORVANT_FABRICAGENTSOFTWAREFEATURE_FEATUREID_ID,
        format("%s;%d", application.environment.id, application.feature.id));
}

void addKeys(MOX_Session* session, MOX_Instance& object, const data_model_t& model)
{
    set(session, object, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_REGISTEREDNAME_ID, model.name);
    set(session, object, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_MAJORVERSION_ID, model.major);
    set(session, object, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_MINORVERSION_ID, model.minor);
    set(session, object, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_UPDATEVERSION_ID, model.update);
}

// Adds the keys of all records that a query of the registry finds. Returns false if the query fails.
template <typename Record, typename Query>
bool addFound(MOX_Session* session, ListBuilder& list, Query query)
{
    Record* records = nullptr;
    int32_t count = 0;
    if (query(&records, &count) != 0)
        return false;
    const std::unique_ptr<void, decltype(&free_app_registry)> owner(records, free_app_registry);
    for (const auto& record : std::span(records, count))
        addKeys(session, list.addBare(), record);
    return true;
}

template <typename Record>
MOX_Result enumerateKeys(MOX_Session* session, ListBuilder list, int32_t (*query)(Record**, int32_t*),
                         const char* otherwise)
{
    return addFound<Record>(session, list, query) ? list.finish(IfNone::NoEntries)
                                                  : list.error(libraryError(MOX_NOT_FOUND, otherwise));
}

// Reads the application's id, which follows the last ";" of the key.
int32_t applicationId(const ObjectRequest& request, const char* missing)
{
    const auto key = requiredKeyText(request, ZORVANT_FABRICAGENTSOFTWAREFEATURE_FEATUREID_ID, missing);
    const size_t separator = key.rfind(';');
    const auto id = separator == key.npos ? std::nullopt : parseNumber(key.substr(separator + 1));
    if (!id)
        refuseObject(request, MOX_MISSING_KEY, "missing app ID in feature id");
    return *id;
}

void requireAssociation(const ObjectRequest& request, const MOX_ClassId& associated, const char* name)
{
    if (!matchesWord(associated.name, name, Match::LeadingAnyCase))
        request.refuse(MOX_NOT_SUPPORTED, "Unrecognized association name");
}

// ---- Properties

constexpr FillRule<rte_info_t> systemRules[] = {
    {FABRICAPPLICATIONSYSTEM_DESCRIPTION, showField<&rte_info_t::description>},
    {FABRICAPPLICATIONSYSTEM_OPERATIONALSTATUS,
     [](auto& get) { get.value(uint32_t{fswitchStateGet(switchHandle()) == switchOnline ? STATUS_OK : STATUS_LOST}); }},
    {FABRICAPPLICATIONSYSTEM_VERSION, showField<&rte_info_t::version>},
    {FABRICAPPLICATIONSYSTEM_STARTUPTIME, [](auto& get) { get.value(getsysUptime(SINCE_START)); }},
};

constexpr FillRule<feature_info_t> featureRules[] = {
    {FABRICAGENTSOFTWAREFEATURE_NAME, showField<&feature_info_t::name>},
    {FABRICAGENTSOFTWAREFEATURE_DESCRIPTION, showField<&feature_info_t::description>},
    {FABRICAGENTSOFTWAREFEATURE_VERSIONSTRING, showField<&feature_info_t::version>},
    {FABRICAGENTSOFTWAREFEATURE_PRODUCTNAME, showField<&feature_info_t::name>},
    {FABRICAGENTSOFTWAREFEATURE_VENDOR, showField<&feature_info_t::vendor>},
    {FABRICAGENTSOFTWAREFEATURE_OPERATIONALSTATUS, [](auto& get) { get.value(uint32_t{STATUS_OK}); }},
};

constexpr FillRule<data_model_t> modelRules[] = {
    {FABRICAGENTSUPPORTEDMODELPROFILE_REGISTEREDORGANIZATION, showField<&data_model_t::organization>},
    {FABRICAGENTSUPPORTEDMODELPROFILE_OTHERREGISTEREDORGANIZATION, showField<&data_model_t::otherOrganization>},
    {FABRICAGENTSUPPORTEDMODELPROFILE_MOFFILENAME, showField<&data_model_t::mofFile>},
    {FABRICAGENTSUPPORTEDMODELPROFILE_DESCRIPTION, showField<&data_model_t::description>},
    {FABRICAGENTSUPPORTEDMODELPROFILE_ELEMENTNAME, showField<&data_model_t::name>},
    {FABRICAGENTSUPPORTEDMODELPROFILE_TOPLEVELELEMENTCLASSNAME, showField<&data_model_t::topLevelClass>},
};

} // namespace
} // namespace mox

MOX_Result mox::mox_EnumerateFabricApplicationSystemInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                                 const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateKeys(session, {session, id, targetWwn, out}, getAllRteInfo, "cannot get fabric app list");
}

MOX_Result mox::mox_EnumerateFabricAgentSoftwareFeatureInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateKeys(session, {session, id, targetWwn, out}, getAllAppInfo, "cannot get fabric app list");
}

MOX_Result mox::mox_EnumerateFabricAgentSupportedModelProfileInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                                          const uint8_t* targetWwn,
                                                                          MOX_InstanceList* out)
{
    return enumerateKeys(session, {session, id, targetWwn, out}, getAllModelInfo, "cannot get data model list");
}

MOX_Result mox::mox_GetFabricApplicationSystemInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const auto id = requiredKeyText({session, *instance, MOX_OP_GET}, ZORVANT_FABRICAPPLICATIONSYSTEM_SYSTEMID_ID,
                                    "missing System ID property");
    rte_info_t system{};
    return getRteInfoByID(id.data(), &system) == 0 ? fillFrom(session, *instance, system, systemRules)
                                                   : failure(notRegistered);
}

MOX_Result mox::mox_GetFabricAgentSoftwareFeatureInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const int32_t id = applicationId({session, *instance, MOX_OP_GET}, "missing Feature ID property");
    feature_info_t feature{};
    return getFeatureInfoByID(id, &feature) == 0 ? fillFrom(session, *instance, feature, featureRules)
                                                 : failure(notRegistered);
}

MOX_Result mox::mox_GetFabricAgentSupportedModelProfileInstance(MOX_Session* session, const uint8_t*,
                                                                MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = requiredKeyText(request, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_REGISTEREDNAME_ID,
                                      "missing Registered Name property");
    const uint32_t major = requiredKeyInteger(request, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_MAJORVERSION_ID,
                                              "missing Major Version property");
    const uint32_t minor = requiredKeyInteger(request, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_MINORVERSION_ID,
                                              "missing minor Version property");
    const uint32_t update = requiredKeyInteger(request, ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_UPDATEVERSION_ID,
                                               "missing Update Version property");
    data_model_t model{};
    if (getModelInfoByID(&model, name.data(), major, minor, update) != 0)
        return failure(notRegistered);
    return fillFrom(session, *instance, model, modelRules);
}

MOX_Result mox::mox_EnumerateFabricApplicationSystemAssociatedInstanceKeys(MOX_Session* session,
                                                                           const uint8_t* targetWwn,
                                                                           const MOX_ClassId* associated,
                                                                           MOX_Instance* instance,
                                                                           MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_FABRICAGENTSOFTWAREFEATURE_ID, targetWwn, out);
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    requireAssociation(request, *associated, "SoftwareFeaturesInSystem");
    const auto id = requiredKeyText(request, ZORVANT_FABRICAPPLICATIONSYSTEM_SYSTEMID_ID, "Missing SystemId property");
    addFound<app_info_t>(session, list, std::bind_front(getAllAppInfoByRteId, id.data()));
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_EnumerateFabricAgentSoftwareFeatureAssociatedInstanceKeys(MOX_Session* session,
                                                                              const uint8_t* targetWwn,
                                                                              const MOX_ClassId* associated,
                                                                              MOX_Instance* instance,
                                                                              MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_FABRICAGENTSUPPORTEDMODELPROFILE_ID, targetWwn, out);
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    requireAssociation(request, *associated, "ModelProfilesInSoftwareFeature");
    const int32_t id = applicationId(request, "Missing FeatureId property");
    if (!addFound<data_model_t>(session, list, std::bind_front(getAllModelInfoByAppID, id)))
        request.refuse(MOX_MISSING_KEY, "No matching instances available");
    return list.finish(IfNone::NoEntries);
}
