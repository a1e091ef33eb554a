// Zorvant_ADConfig: the state of all Admin Domains, and applying, saving and clearing them.
#include "platform/text/words.h"
#include "providers/fabric/admin_domains/admin_domains.h"
#include "providers/fabric/admin_domains/classes.h"

namespace mox {
namespace {

template <int (*ask)(), bool ifSet>
void getState(PropertyGet& get)
{
    if (const int answer = ask(); answer < 0)
        get.report(mox_getADError(answer, "Unable to retrieve AD state"));
    else
        get.valueAs(mox_ptype_boolean, (answer != 0) == ifSet);
}

constexpr PropertyRule<> rules[] = {
    {ADCONFIG_CREATIONCLASSNAME, [](PropertyGet& get) { get.value("Zorvant_ADConfig"); }},
    {ADCONFIG_EFFECTIVESAMEASDEFINED, getState<adIsDefBufNewer, false>},
    {ADCONFIG_ISTRUEADENVIRONMENT, getState<adFeatureActive, true>},
};

int expunge()
{
    const int status = adClear(1);
    return status != 0 ? status : adApply();
}

constexpr Word<int (*)()> actions[] = {
    {"apply", adApply},
    {"clear", [] { return adClear(0); }},
    {"expunge", expunge},
    {"save", adSave},
};

} // namespace

MOX_Result mox_GetADConfigInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_SetADConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto word = request.requiredText(ZORVANT_ADCONFIG_ACTION_ID, "Missing action property");
    const auto action = valueOfWord(actions, word, Match::LeadingAnyCase);
    if (!action)
        request.refuse(MOX_FAILED, "Invalid value for action property");
    if (const int status = (*action)(); status != 0)
        request.refuse(mox_getADError(status, "Could not perform requested action"));
    return success();
}

} // namespace mox
