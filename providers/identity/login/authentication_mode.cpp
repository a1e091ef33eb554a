// Zorvant_ServerOrder: who checks logins, the switch or servers.
#include "core/kit/enumeration.h"
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/identity/login/classes.h"
#include "providers/identity/login/servers.h"

using namespace mox;

namespace {

// A Get shows the first of these modes that is in force.
constexpr struct {
    const char* word;
    int32_t value;
    int (*isInForce)();
} modes[] = {
    {"radius;localbackup", SEC_AUTH_RADIUS_BACKUP, secIsRadiusLocalBkupEnabled},
    {"radius;local", SEC_AUTH_RADIUS_LOCAL, secIsRadiusLocalEnabled},
    {"radius", SEC_AUTH_RADIUS, secIsRadiusEnabled},
    {"tacacs+;localbackup", SEC_AUTH_TACACS_BACKUP, secIsTacacsLocalBkupEnabled},
    {"tacacs+;local", SEC_AUTH_TACACS_LOCAL, secIsTacacsLocalEnabled},
    {"tacacs+", SEC_AUTH_TACACS, secIsTacacsEnabled},
    {"ldap;localbackup", SEC_AUTH_LDAP_BACKUP, secIsLdapLocalBkupEnabled},
    {"ldap;local", SEC_AUTH_LDAP_LOCAL, secIsLdapLocalEnabled},
    {"ldap", SEC_AUTH_LDAP, secIsLdapEnabled},
    {"rsa;localbackup", SEC_AUTH_RSA_BACKUP, secIsRSALocalBkupEnabled},
    {"rsa;local", SEC_AUTH_RSA_LOCAL, secIsRSALocalEnabled},
    {"rsa", SEC_AUTH_RSA, secIsRSAEnabled},
    {"local", SEC_AUTH_LOCAL, [] { return 1; }},
};

constexpr Word<bool> logStates[] = {{"Yes", true}, {"No", false}};

void getMode(PropertyGet& get)
{
    for (const auto& mode : modes) {
        const int answer = mode.isInForce();
        if (answer < 0)
            return showUnread(get, securityError(answer, "The authentication mode could not be read"));
        if (answer > 0)
            return get.value(mode.word);
    }
}

// Belongs to a change of the mode. Only a Get of the whole object may ask for it.
void getNoLogOut(PropertyGet& get)
{
    if (get.instance.properties.size() < SERVERORDER_INDEX_COUNT)
        refuseObject(get, invalidValue("Invalid resource attribute in the request"));
    get.unsupported();
}

void getLogState(PropertyGet& get)
{
    auto* text = static_cast<char*>(calloc(SEC_LOG_TEXT_SIZE, 1));
    if (!text)
        throw std::bad_alloc();
    secLogMsgGet(&text);
    const auto isOn = valueOfWord(logStates, orEmpty(text), Match::AnyCase);
    free(text);
    if (isOn)
        get.value(*isOn);
    else
        showUnread(get, securityError(-1, "The log state could not be read"));
}

constexpr PropertyRule<> rules[] = {
    {SERVERORDER_AUTHMODE, getMode},
    {SERVERORDER_NOLOGOUT, getNoLogOut},
    {SERVERORDER_PRIMARYAUTHLOG, getLogState},
};

} // namespace

MOX_Result mox::mox_GetAuthSpecInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateAuthSpecInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                               MOX_InstanceList* out)
{
    return enumerateOne(session, id, switchWwn().data(), out, [&](MOX_Instance& object) {
        PropertyGet get(session, object, MOX_OP_ENUMERATE_INSTANCES);
        return getProperties(get, rules);
    });
}

MOX_Result mox::mox_SetAuthSpecInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const int current = secAuthGetSpec();
    const auto* text = find(*instance, ZORVANT_SERVERORDER_AUTHMODE_ID);
    const auto keepsSessions = findInteger(*instance, ZORVANT_SERVERORDER_NOLOGOUT_ID);
    const auto logs = findInteger(*instance, ZORVANT_SERVERORDER_PRIMARYAUTHLOG_ID);
    if (!text && (keepsSessions || logs))
        refuseObject(request,
                     libraryError(MOX_MISSING_KEY, "Missing authentication mode property: authentication-mode"));
    if (!text)
        return success();
    const auto mode = valueOfWord(modes, textOf(*text));
    if (!mode)
        refuseObject(request, securityError(-1, "Invalid authentication mode"));

    if (const int code = logs ? secLogMsgSet(wordOfValue(logStates, *logs != 0)) : 0; code < 0)
        refuseObject(request, securityError(code, "Configuring log for primary authentication status failed."));
    if (*mode == current)
        return success();
    if (const int code = secEnableAuthType(*mode, keepsSessions.value_or(0) != 0); code != 0)
        request.refuse(securityError(code, loginMessage(secAuthErrMsg, code)));
    return success();
}
