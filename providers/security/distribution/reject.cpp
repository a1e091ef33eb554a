// The distribution settings for clients that do not use REST. "Yes" means that the switch rejects a database.
#include "core/kit/enumeration.h"
#include "platform/events.h"
#include "platform/switch/configuration.h"
#include "platform/switch/wwn.h"
#include "providers/security/distribution/classes.h"
#include "providers/security/distribution/distribution.h"
#include "tarix/config.h"
#include "tarix/security.h"

using namespace mox;
using namespace mox::policy;

namespace {

constexpr Word<> databases[] = {{"SCC", DIST_SCC}, {"DCC", DIST_DCC}, {"PWD", DIST_PASSWORDS}};
constexpr Word<> answers[] = {{"Yes", 1}, {"No", 0}}; // 1: the switch rejects the database
constexpr uint32_t settingChanged = 0x5600f1;

void reportInvalid(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, int32_t index,
                   std::string_view text)
{
    auto error = libraryError(MOX_INVALID_PARAMETER, text);
    error.library.index = index;
    addPropertyError(request.session, request.instance, descriptor, error);
}

void requireThisSwitch(const ObjectRequest& request, const uint8_t* targetWwn)
{
    const auto name = findText(request.instance, ZORVANT_ACLREJECT_NAME_ID);
    if (!name) {
        addObjectError(request.session, request.instance, libraryError(MOX_MISSING_KEY, "Missing key property Name"));
        throw Failure{lookUp(request, ZORVANT_ACLREJECT_NAME_ID)};
    }
    if (*name != wwnText(targetWwn)) {
        reportInvalid(request, ZORVANT_ACLREJECT_NAME_ID, -1, "WWN is invalid");
        fail(MOX_SUCCESS);
    }
}

// Returns whether the setting was stored. If not, the request gets an error.
bool storeSetting(const ObjectRequest& request, int database, bool rejects)
{
    if (const int code = storeConfig(aclDBTypeToAccCfgName[database], !rejects)) {
        request.reportOperation(securityError(code, "Set Config Failed."));
        return false;
    }
    raiseEvent(settingChanged, rejects ? "fddcfg --localreject" : "fddcfg --localaccept", rejects ? "reject" : "accept",
               aclDBTypeToString[database]);
    return true;
}

} // namespace

MOX_Result mox::mox_EnumerateACLRejectInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    set(session, list.addBare(), ZORVANT_ACLREJECT_NAME_ID, wwnText(targetWwn));
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_GetACLRejectInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requireThisSwitch(request, targetWwn);
    if (auto* asked = find(*instance, ZORVANT_ACLREJECT_DISTRIBUTION_ID)) {
        std::vector<MapEntry> entries;
        for (const auto& [name, database] : databases) {
            const int accepts = acceptDist(database);
            if (accepts < 0)
                request.refuse(aclError(accepts, "acceptDist call failed"));
            entries.push_back({name, wordOfValue(answers, !accepts)});
        }
        setMaps(*asked, entries);
    }
    return success();
}

MOX_Result mox::mox_SetACLRejectInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    if (secAmISecure())
        refuseObject(request, MOX_NOT_IN_SECURE_MODE,
                     "Cannot modify distribution parameters when security is enabled..");
    requireThisSwitch(request, targetWwn);
    const auto fabricWide = storedText(fabricWidePolicyKey);
    const auto* given = find(*instance, ZORVANT_ACLREJECT_DISTRIBUTION_ID);
    if (!given)
        return success();

    bool stored = false;
    const auto entries = listedEntries(*given);
    for (size_t i = 0; i < entries.size(); ++i) {
        const auto* database = findWord(databases, idOfEntry(entries[i]), Match::Leading);
        const auto rejects = valueOfWord(answers, textOfEntry(entries[i]), Match::AnyCase);
        if (!database || !rejects)
            reportInvalid(request, ZORVANT_ACLREJECT_DISTRIBUTION_ID, i, invalidInput);
        else if (*rejects && database->value != DIST_PASSWORDS && !fabricWide)
            reportInvalid(request, ZORVANT_ACLREJECT_DISTRIBUTION_ID, i, "Config Get Failed");
        else if (*rejects && database->value != DIST_PASSWORDS && contains(*fabricWide, database->word))
            reportInvalid(
                request, ZORVANT_ACLREJECT_DISTRIBUTION_ID, i,
                format("Cannot reject %s when consistency policy is set to tolerant or strict", entries[i].mapId));
        else
            stored |= storeSetting(request, database->value, *rejects);
    }
    if (const int code = stored ? configUpdate() : 0; code < 0)
        request.refuse(securityError(code, "Set Config Failed."));
    return success();
}
