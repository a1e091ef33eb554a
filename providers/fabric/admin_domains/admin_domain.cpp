// Zorvant_AD: reads and changes a single Admin Domain.
#include <mox/fabric.h>

#include "platform/application_error.h"
#include "platform/guards.h"
#include "platform/system/caller.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/fabric/admin_domains/admin_domains.h"
#include "providers/fabric/admin_domains/classes.h"
#include "providers/identity/local_account.h"
#include "tarix/ls.h"
#include "tarix/zoning.h"

namespace mox {
namespace {

constexpr Word<AdSource> sourceNames[] = {
    {"Transaction", AD_TRANSACTION}, {"Defined", AD_DEFINED}, {"Effective", AD_EFFECTIVE}};

// ---- Reading

struct ZoningOfDomain {
    int status = 0; // not 0 when the zoning cannot be read
    bool isEmpty = true;
    std::string activeConfiguration;
};

ZoningOfDomain getZoneNameAndSize(int32_t number, AdSource source)
{
    constexpr int32_t smallestWithObjects = 5;
    if (const int isActivated = adIsActivated(number, source); isActivated <= 0)
        return {isActivated};
    const AdminDomainGuard inside(number);
    const Allocated<char> name(cfgName());
    int32_t largest = 0, defined = 0;
    const int status = cfgSize(&largest, &defined);
    return {status, defined < smallestWithObjects, name ? name.get() : ""};
}

struct DomainGet : PropertyGet {
    using PropertyGet::PropertyGet;
    const int32_t number = mox_validateADInstance(*this);
    const AdSource source = mox_getADTxnSource(&instance);
    const ZoningOfDomain zoning = getZoneNameAndSize(number, source);
};

template <auto ZoningOfDomain::*part>
void getZoning(DomainGet& get)
{
    if (get.zoning.status != 0)
        get.report(mox_getADError(get.zoning.status, "Unable to retrieve the zoning of the AD"));
    else
        get.value(get.zoning.*part);
}

constexpr PropertyRule<DomainGet> rules[] = {
    {AD_CREATIONCLASSNAME, [](DomainGet& get) { get.value("Zorvant_AD"); }},
    {AD_ID, [](DomainGet& get) { get.value(get.number); }},
    {AD_ACTIVE,
     [](DomainGet& get) { showFlag(get, adIsActivated(get.number, get.source), "Unable to retrieve AD state"); }},
    {AD_ALLOWEPORTCONTROL, [](DomainGet& get) { get.value(true); }},
    {AD_HASNOZONECONFIG, getZoning<&ZoningOfDomain::isEmpty>},
    {AD_ACTIVECONFIGNAME, getZoning<&ZoningOfDomain::activeConfiguration>},
    {AD_SOURCE, [](DomainGet& get) { get.value(wordOfValue(sourceNames, get.source, "Unknown")); }},
};

MOX_Instance& mox_CreateADObjectKeys(MOX_Session* session, ListBuilder& list, int32_t number, AdSource source)
{
    auto& object = list.addBare();
    set(session, object, ZORVANT_AD_ID_ID, number);
    std::string name;
    if (const int32_t status = getADNameFromBuf(number, name, source); status != 0)
        addObjectError(session, object, mox_getADError(status, "Unable to retrieve ad info from defined db"));
    else
        set(session, object, ZORVANT_AD_NAME_ID, name);
    return object;
}

MOX_Result mox_enumADInstances(MOX_Session* session, const uint8_t* targetWwn, AdSource source, Detail detail,
                               MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_AD_ID, targetWwn, out);
    for (const int32_t number : adminDomainsOf(source)) {
        auto& object = mox_CreateADObjectKeys(session, list, number, source);
        if (detail == Detail::Keys)
            continue;
        check(addClassProperties(session, object, true));
        set(session, object, ZORVANT_AD_SOURCE_ID, wordOfValue(sourceNames, source));
        check(::mox_GetADInstance(session, targetWwn, &object));
    }
    return list.finish(IfNone::NoEntries);
}

constexpr Word<Detail> domainLists[] = {{"ADInstances", Detail::Whole}, {"ADInstanceKeys", Detail::Keys}};
constexpr Word<MemberView> memberViews[] = {
    {"Members", MemberView::All},
    {"DirectMembers", MemberView::Direct},
    {"IndirectMembers", MemberView::Indirect},
    {"ImplicitMembers", MemberView::Implicit},
};

std::vector<uint8_t> domainsOfUser(const ObjectRequest& request, const char* userName)
{
    if (!userName)
        request.refuse(platformError(-1, "user name is NULL", MOX_ERROR, MOX_AREA_MOX));
    SecAcctRecord* record = nullptr;
    int count = 0;
    const auto read = [&] { return secAcctGet(userName, &record, &count, VF_ENABLED()); };
    if (const int status = withCaller(read); status != 0)
        request.refuse(securityError(status, "Failed to get account data for user"));
    const AccountPtr account(record);
    uint8_t numbers[allAdminDomains]{};
    if (const int status = secAcctADGet(record, numbers, &count); status != 0)
        request.refuse(securityError(status, "Failed to get ad list for user"));
    return {numbers, numbers + std::clamp(count, 0, allAdminDomains)};
}

// ---- Changing

class DomainChange : public ObjectRequest {
public:
    using ObjectRequest::ObjectRequest;

    void run(int (*change)(const AdRequest*), const char* failureText, const char* newName = nullptr) const
    {
        const auto name = std::to_string(number);
        const AdRequest request{name.c_str(), newName};
        if (const int status = change(&request); status < 0)
            refuse(mox_getADError(status, failureText));
    }

    const int32_t number = mox_validateADInstance(*this);
};

void setActive(const DomainChange& change, bool active)
{
    if (change.number == 0 || change.number == physicalFabric) {
        if (!active)
            change.refuse(MOX_FAILED,
                          change.number == 0 ? "Cannot deactivate AD0" : "Cannot deactivate physical fabric");
    } else if (active) {
        change.run(adActivate, "Unable to activate AD");
    } else {
        change.run(adDeactivate, "Unable to deactivate AD");
    }
}

} // namespace

MOX_Result mox_GetADInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    DomainGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateADInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                       MOX_InstanceList* out)
{
    return mox_enumADInstances(session, targetWwn, AD_DEFINED, Detail::Keys, out);
}

MOX_Result mox_EnumerateADAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                              const MOX_ClassId* associated, MOX_Instance* instance,
                                              MOX_InstanceList* out)
{
    if (!session || !associated || !out)
        return failure(MOX_INVALID_PARAMETER);
    const AdSource source = mox_getADTxnSource(instance);
    if (const auto content = valueOfWord(domainLists, associated->name, Match::LeadingAnyCase))
        return mox_enumADInstances(session, targetWwn, source, *content, out);
    if (!instance) // only the lists of domains need none
        return failure(MOX_INVALID_PARAMETER);
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    const int32_t number = mox_validateADInstance(request);
    const auto view = valueOfWord(memberViews, associated->name, Match::LeadingAnyCase);
    if (!view)
        request.refuse(MOX_NOT_SUPPORTED, "Operation not supported");
    return enumerateMembers(session, *view, number, source, out);
}

MOX_Result mox_SetADInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const DomainChange change(session, *instance, MOX_OP_SET);
    requirePhysicalFabric(change);
    if (const auto active = findInteger(*instance, ZORVANT_AD_ACTIVE_ID))
        setActive(change, *active);
    if (const auto* action = find(*instance, ZORVANT_AD_ACTION_ID); action && change.number == 0) {
        if (!matchesWord(textOf(*action), "deleteExplicitMembers", Match::LeadingAnyCase))
            change.refuse(MOX_FAILED, "Invalid action for AD0");
        change.run(adDelete, "Error deleting explicit members of AD0");
    }
    return success();
}

MOX_Result mox_RenameADInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const DomainChange change(session, *instance, MOX_OP_SET);
    requirePhysicalFabric(change);
    MOX_Property* key = nullptr;
    if (failed(MOX_GetNewKeyProperty(session, instance, &ZORVANT_AD_NAME_ID, &key)) || !key || !key->value.string)
        return success();
    const std::string name(textOf(*key));
    requireNewName(change, name);
    change.run(adRename, "Unable to rename AD", name.c_str());
    return success();
}

MOX_Result mox_DeleteADInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const DomainChange change(session, *instance, MOX_OP_DELETE);
    if (change.number == 0)
        change.refuse(MOX_FAILED, "Cannot delete AD0");
    if (change.number == physicalFabric)
        change.refuse(MOX_FAILED, "Cannot delete physical fabric");
    change.run(adDelete, "Unable to delete AD");
    return success();
}

} // namespace mox

MOX_Result mox_VisibleADList(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance,
                             const char* userName, MOX_InstanceList* out)
{
    using namespace mox;
    return guarded([&] {
        ListBuilder list(session, &ZORVANT_AD_ID, targetWwn, out);
        if (!instance)
            return failure(MOX_INVALID_PARAMETER);
        for (const int32_t number : domainsOfUser({session, *instance, MOX_OP_ENUMERATE_INSTANCE_KEYS}, userName))
            if (adIsActivated(number, AD_DEFINED) > 0)
                mox_CreateADObjectKeys(session, list, number, AD_EFFECTIVE);
        return list.finish(IfNone::NoEntries);
    });
}
