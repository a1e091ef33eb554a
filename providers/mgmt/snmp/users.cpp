// The SNMPv3 users. Their passwords come in Base64 from REST sessions, and are never shown.
#include <array>
#include <cstdio>

#include "core/kit/as_read.h"
#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/text/base64.h"
#include "providers/mgmt/snmp/agent.h"
#include "tarix/product.h"

namespace mox::snmp {
namespace {

constexpr char needsProtocol[] = "Auth/Priv password cannot be changed for no-auth/no-priv";

using EngineIds = std::array<SnmpEngineIdEntry, agtcfg::mostUsers>;

Table users()
{
    return {ZORVANT_SNMPV3ACCOUNT_ID, ZORVANT_SNMPV3ACCOUNT_INDEX_ID, capacity().users};
}

bool exists(const Record& record, int entry)
{
    return !record.get(agtcfg::user(entry).name).empty();
}

// ---- Get

template <auto field>
auto stored(const Get& get)
{
    return get.record.get(agtcfg::user(get.entry).*field);
}

void getEngineId(Get& get)
{
    int informs = 0;
    if (const int status = snmpNotifyTypeGet(&informs))
        refuse(get, "error in accessing informEnabled", status);
    if (!informs)
        return get.unsupported();
    EngineIds ids{};
    if (snmpManagerEngineIdsGet(ids.data()) != 0) {
        MOX_LOG(Failure, "Unable to get engine ids");
        refuse(get, "error in accessing mamanger ids");
    }
    char text[512] = "";
    convertEngineIDtoString(&ids[get.entry], text, sizeof text);
    get.value(std::string_view(text));
}

// ---- Changes

// What a request says of a user's authentication or privacy.
struct Protection {
    const char* name;
    agtcfg::Text agtcfg::User::*password;
    bool protocolNamed = false;
    bool passwordGiven = false; // in a Set, only one that came in Base64 counts
};

struct UserSet : Set {
    using Set::Set;

    agtcfg::User user() const { return agtcfg::user(entry); }
    bool authenticates() const { return record.get(user().authProtocol) != agtcfg::NO_AUTH; }
    bool encrypts() const { return record.get(user().privProtocol) != agtcfg::NO_PRIV; }

    const bool fips = secFipsModeGet() != 0;
    Protection auth{"authentication", &agtcfg::User::authPassword};
    Protection priv{"privacy", &agtcfg::User::privPassword};
    std::string engineIdFailure;
};

const char* faultOfName(std::string_view name)
{
    if (hasOuterSpace(name))
        return "The username should not have space at the beginning and end";
    return name.size() < 2 || name.size() > 32 ? "The length of the user name should be between 2 to 32" : nullptr;
}

void storeName(UserSet& set, std::string_view name, const char* unusableFormat)
{
    set.record.set(set.user().name, name);
    set.record.set(set.user().passwordState, 0);
    int other = 0;
    const int status = checkDuplicateUser(&set.record, set.entry, &other);
    if (status == -1)
        refuseObject(set, -1, "User already exist");
    if (status != 0)
        refuseObject(set, MOX_INVALID_PARAMETER, format(unusableFormat, std::string(name).c_str()));
}

void storeGroup(UserSet& set, std::string_view name, const char* unknown)
{
    const auto group = groupNamed(name);
    if (!group)
        refuseObject(set, MOX_MISSING_KEY, unknown);
    set.record.set(set.user().group, *group);
}

void storeAuthProtocol(UserSet& set, int64_t code)
{
    if (set.fips && code == agtcfg::AUTH_MD5)
        refuseObject(set, MOX_INVALID_PARAMETER, "MD5 configuration is not allowed in FIPS mode");
    set.record.set(set.user().authProtocol, code);
}

int32_t knownProtocol(const UserSet& set, int32_t code, const char* unknown)
{
    if (code == -1)
        refuseObject(set, MOX_INVALID_PARAMETER, unknown);
    return code;
}

struct WipedText : std::string {
    ~WipedText() { explicit_bzero(data(), size()); }
};

constexpr char wrongLengthFormat[] = "The %s password length should be between 8 to 32 characters.";

void storePassword(UserSet& set, const Protection& protection, std::string_view received)
{
    const auto require = [&](bool holds, const char* otherwiseFormat) {
        if (!holds)
            refuseObject(set, MOX_INVALID_PARAMETER, format(otherwiseFormat, protection.name));
    };
    if (set.fips && received.size() < 8)
        refuseObject(set, MOX_INVALID_PARAMETER, "Password should have atleast 8 characters in FIPS mode");

    const WipedText password{set.rest ? base64Decode(received).value_or("") : std::string(received)};
    // The decoder skips other characters, so the text is encoded again and compared.
    require(!set.rest || (!password.empty() && WipedText{base64Encode(password)} == received &&
                          password.find('\0') == password.npos),
            "The %s password should be base64 Encoded");
    require(!hasOuterSpace(password), "The %s password should not have space at the beginning and end");
    const bool fits = set.record.set(set.user().*protection.password, password);
    require(set.rest ? password.size() >= 8 && password.size() <= 32 : fits, wrongLengthFormat);
    set.record.set(set.user().passwordState, 0);
}

void withoutProtection(UserSet& set)
{
    set.record.set(set.user().authProtocol, agtcfg::NO_AUTH);
    set.record.set(set.user().privProtocol, agtcfg::NO_PRIV);
    set.record.set(set.user().authPassword, "");
    set.record.set(set.user().privPassword, "");
}

// Stores the engine id of an entry. Returns the error message, empty on success.
std::string storeEngineId(const char* text, int entry)
{
    char message[256] = "";
    if (moxSetSnmpEngineId(text, entry, message) != 0)
        MOX_LOG(Failure, "Unable to set engine id %s", message);
    return message;
}

bool readInforms(const UserSet& set)
{
    int informs = 0;
    if (const int status = snmpNotifyTypeGet(&informs))
        refuse(set, "Unable to get inform flag", status);
    return informs;
}

// ---- Set

void setName(UserSet& set)
{
    if (const char* fault = faultOfName(set.text()))
        refuse(set, fault);
    if (set.text() != set.record.get(set.user().name))
        storeName(set, set.text(), "Can not set user as %s");
}

void setReadOnly(UserSet& set)
{
    if (!set.rest)
        set.record.set(set.user().group, groupFor(set.integer()));
}

void setGroup(UserSet& set)
{
    if (set.rest)
        storeGroup(set, set.text(), "Invaild user group name");
}

void setAuthProtocolName(UserSet& set)
{
    storeAuthProtocol(
        set, knownProtocol(set, getAuthProtocolValue(set.property->value.string), "Invalid Authentication Protocol"));
    set.auth.protocolNamed = true;
}

void setPrivProtocolName(UserSet& set)
{
    const int32_t code =
        knownProtocol(set, getPrivProtocolValue(set.property->value.string), "Invalid Privacy Protocol");
    if (!set.authenticates() && code != agtcfg::NO_PRIV)
        refuseObject(set, -1, "Privacy protocol cannot be set with no-auth protocol");
    set.record.set(set.user().privProtocol, code);
    set.priv.protocolNamed = true;
}

void setPassword(UserSet& set, Protection& protection, bool isUsed)
{
    if (set.text().empty() && isAsRead(set, set.descriptor()))
        return;
    if (set.rest && !isUsed)
        refuseObject(set, -1, needsProtocol);
    if (!set.rest && set.text().empty())
        refuseObject(set, MOX_INVALID_PARAMETER, format(wrongLengthFormat, protection.name));
    storePassword(set, protection, set.text());
    protection.passwordGiven = set.rest;
}

void setEngineId(UserSet& set)
{
    const auto message = storeEngineId(set.property->value.string, set.entry);
    set.engineIdFailure = message.substr(0, message.find('.'));
    if (!message.empty())
        set.stop();
}

void requirePasswordsOfNamedProtocols(UserSet& set)
{
    if (set.auth.protocolNamed && !set.authenticates())
        withoutProtection(set);
    else if (set.auth.protocolNamed && !set.auth.passwordGiven)
        refuse(set, "Invalid Auth password length. Allowed length is between 8 to 32 characters");
    if (set.encrypts() && set.priv.protocolNamed && !set.priv.passwordGiven)
        refuse(set, "Invalid Priv password length. Allowed length is between 8 to 32 characters");
}

using U = agtcfg::User;

constexpr PropertyRule<Get, UserSet> rules[] = {
    {SNMPV3ACCOUNT_NAME, [](Get& get) { get.value(stored<&U::name>(get)); }, setName},
    {SNMPV3ACCOUNT_ISREADONLY, [](Get& get) { get.value(isReadOnly(stored<&U::group>(get))); }, setReadOnly},
    {SNMPV3ACCOUNT_USERGROUP, [](Get& get) { get.value(groupName(stored<&U::group>(get))); }, setGroup},
    {SNMPV3ACCOUNT_AUTHPROTOCOL, [](Get& get) { get.value(stored<&U::authProtocol>(get)); },
     [](UserSet& set) { storeAuthProtocol(set, set.integer()); }},
    {SNMPV3ACCOUNT_PRIVPROTOCOL, [](Get& get) { get.value(stored<&U::privProtocol>(get)); },
     [](UserSet& set) { set.record.set(set.user().privProtocol, set.integer()); }},
    {SNMPV3ACCOUNT_AUTHENTICATEPROTOCOL, [](Get& get) { get.value(getAuthProtocol(stored<&U::authProtocol>(get))); },
     setAuthProtocolName},
    {SNMPV3ACCOUNT_PRIVACYPROTOCOL, [](Get& get) { get.value(getPrivProtocol(stored<&U::privProtocol>(get))); },
     setPrivProtocolName},
    {SNMPV3ACCOUNT_AUTHSECRET, [](Get& get) { get.value(""); },
     [](UserSet& set) { setPassword(set, set.auth, set.authenticates()); }},
    {SNMPV3ACCOUNT_PRIVSECRET, [](Get& get) { get.value(""); },
     [](UserSet& set) { setPassword(set, set.priv, set.authenticates() && set.encrypts()); }},
    {SNMPV3ACCOUNT_MANAGERENGINEID, getEngineId, setEngineId},
};

// ---- Create

void createGroup(UserSet& set)
{
    if (set.rest) {
        const auto name =
            requiredKeyText(set, ZORVANT_SNMPV3ACCOUNT_USERGROUP_ID, "cannot find required parameter User group");
        return storeGroup(set, name, "Invaild user group");
    }
    const auto readOnly =
        requiredKeyInteger(set, ZORVANT_SNMPV3ACCOUNT_ISREADONLY_ID, "cannot find required parameter ISREADONLY");
    set.record.set(set.user().group, groupFor(readOnly));
}

void createName(UserSet& set)
{
    const auto name = requiredKeyText(set, ZORVANT_SNMPV3ACCOUNT_NAME_ID, "cannot find required parameters NAME");
    if (const char* fault = faultOfName(name))
        refuseObject(set, applicationError(-1, fault));
    if (exists(set.record, set.entry))
        refuse(set, "User already exists for this index, Please use setInstance to edit this index entry");
    storeName(set, name, "Can not add user as %s");
}

void createProtocols(UserSet& set)
{
    if (set.rest) {
        const std::string auth(
            findText(set.instance, ZORVANT_SNMPV3ACCOUNT_AUTHENTICATEPROTOCOL_ID).value_or("noauth"));
        const std::string priv(findText(set.instance, ZORVANT_SNMPV3ACCOUNT_PRIVACYPROTOCOL_ID).value_or("nopriv"));
        storeAuthProtocol(set,
                          knownProtocol(set, getAuthProtocolValue(auth.c_str()), "Invalid Authentication  Protocol"));
        set.record.set(set.user().privProtocol,
                       knownProtocol(set, getPrivProtocolValue(priv.c_str()), "Invalid privacy protocol"));
        return;
    }
    if (const auto code = findInteger(set.instance, ZORVANT_SNMPV3ACCOUNT_AUTHPROTOCOL_ID))
        storeAuthProtocol(set, *code);
    if (const auto code = findInteger(set.instance, ZORVANT_SNMPV3ACCOUNT_PRIVPROTOCOL_ID))
        set.record.set(set.user().privProtocol, *code);
}

void createPasswords(UserSet& set)
{
    const auto take = [&](const Protection& protection, const MOX_PropertyDesc& descriptor) {
        const auto received = findText(set.instance, descriptor);
        if (received)
            storePassword(set, protection, *received);
        return received && !received->empty();
    };
    const bool hasAuth = take(set.auth, ZORVANT_SNMPV3ACCOUNT_AUTHSECRET_ID);
    const bool hasPriv = take(set.priv, ZORVANT_SNMPV3ACCOUNT_PRIVSECRET_ID);
    if ((!set.authenticates() && (hasAuth || hasPriv)) || (!set.encrypts() && hasPriv))
        refuse(set, needsProtocol);
    if (set.authenticates() != hasAuth || set.encrypts() != hasPriv)
        refuse(set, "Invalid password length. Allowed length is between 8 to 32 characters");
}

// ---- Delete

void requireNoTarget(const UserSet& set)
{
    for (int entry = 0, count = capacity().targets; entry < count; ++entry) {
        const auto target = agtcfg::target(entry);
        if (set.record.get(target.recipient.host) != agtcfg::noHost && set.record.get(target.usmIndex) == set.entry + 1)
            refuse(set, "Trap Recipient is configured for this SNMPv3 account, so cannot remove the SNMPv3 account");
    }
}

void resetEngineId(const UserSet& set)
{
    EngineIds ids{};
    if (const int status = snmpManagerEngineIdsGet(ids.data()))
        refuse(set, "Unable to get engine ids", status);
    if (!storeEngineId("00:00:00:00:00:00:00:00:00", set.entry).empty())
        refuse(set, "Unable to set engine ids");
}

} // namespace
} // namespace mox::snmp

using namespace mox::snmp;

int32_t moxSetSnmpEngineId(const char* text, int32_t entry, char message[256])
{
    const auto refused = [&](const char* reason, auto... arguments) {
        if constexpr (sizeof...(arguments) > 0)
            snprintf(message, 256, reason, arguments...);
        else
            mox::copyText(message, 256, reason);
        return -1;
    };
    if (!text || strlen(text) < 14 || strlen(text) > 95)
        return refused("The engine id length should be between 14 to 95...\n");
    int informs = 0;
    if (snmpNotifyTypeGet(&informs) != 0)
        return refused("Unable to get inform Flag ...\n");
    if (!informs)
        return refused("Inform is not enabled...%d\n", informs);
    if (validateEngineID(text) != 0)
        return refused("Invalid engine id...%s\n", text);
    EngineIds ids{};
    if (snmpManagerEngineIdsGet(ids.data()) != 0)
        return refused("Unable to get engine ids...\n");
    if (entry < 0 || entry >= agtcfg::mostUsers || convertStringtoEngineID(text, &ids[entry]) != 0)
        return refused("Unable to convert engine id...\n");
    return snmpManagerEngineIdsSet(ids.data()) != 0 ? refused("Unable to set engine ids...\n") : 0;
}

MOX_Result mox::mox_EnumerateSNMPV3AccountInstanceKeys(MOX_Session* session, const MOX_ClassId*,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateKeys(session, targetWwn, out, users(), exists);
}

MOX_Result mox::mox_GetSNMPV3AccountInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    Get get(session, *instance);
    get.open(users());
    if (!exists(get.record, get.entry))
        refuse(get, "User doesn't exist");
    fillKeys(*instance, targetWwn);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetSNMPV3AccountInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    UserSet set(session, *instance);
    set.open(users());
    if (!exists(set.record, set.entry))
        refuse(set, "User doesn't exist for this index");
    // Without authentication there is no privacy either.
    const auto& protocol = ZORVANT_SNMPV3ACCOUNT_AUTHENTICATEPROTOCOL_ID;
    const auto* given = find(*instance, protocol);
    const bool endsPrivacy = given && getAuthProtocolValue(given->value.string) == agtcfg::NO_AUTH;
    const WithoutValuesAsRead edited(
        set, {{&ZORVANT_SNMPV3ACCOUNT_AUTHPROTOCOL_ID, &protocol},
              {{&ZORVANT_SNMPV3ACCOUNT_PRIVPROTOCOL_ID, &ZORVANT_SNMPV3ACCOUNT_PRIVACYPROTOCOL_ID},
               {endsPrivacy ? &protocol : nullptr},
               Setting::WhatDecides},
              &ZORVANT_SNMPV3ACCOUNT_MANAGERENGINEID_ID});
    check(setProperties(set, rules));
    requirePasswordsOfNamedProtocols(set);
    if (!set.engineIdFailure.empty())
        refuse(set, set.engineIdFailure);
    set.record.write(set);
    return success();
}

MOX_Result mox::mox_CreateSNMPV3AccountInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    UserSet set(session, *instance, MOX_OP_CREATE);
    const auto table = users();
    set.record.read(set);
    set.entry = entryOf(set, table);
    createGroup(set);
    createName(set);
    createProtocols(set);
    createPasswords(set);
    set.record.set(set.user().usmIndex, set.entry + 1);

    readInforms(set); // refuses the request if the flag cannot be read
    if (const auto* engineId = find(*instance, ZORVANT_SNMPV3ACCOUNT_MANAGERENGINEID_ID)) {
        if (const auto message = storeEngineId(engineId->value.string, set.entry); !message.empty())
            refuseProperty(set, *engineId->id, libraryError(MOX_INVALID_PARAMETER, message));
    }
    set.record.write(set);
    return success();
}

MOX_Result mox::mox_DeleteSNMPV3AccountInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    UserSet set(session, *instance, MOX_OP_DELETE);
    set.open(users());
    if (!exists(set.record, set.entry))
        refuse(set, "The SNMPv3 user is already deleted");
    requireNoTarget(set);
    withoutProtection(set);
    set.record.set(set.user().name, "");
    set.record.set(set.user().group, agtcfg::usualGroup(set.entry));
    set.record.set(agtcfg::accountDeleted, 1);
    if (readInforms(set))
        resetEngineId(set);
    set.record.write(set, notDeleted);
    return success();
}
