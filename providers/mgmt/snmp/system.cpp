// The settings of the SNMP agent as a whole.
#include <array>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "core/kit/list_values.h"
#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/mgmt/snmp/agent.h"

namespace mox::snmp {
namespace {

constexpr int mostRestrictiveLevel = 3;

enum Access { FOR_GET, FOR_SET };
using Levels = std::array<int, 2>; // indexed by Access

Levels readLevels(const ObjectRequest& request)
{
    Levels levels{};
    if (const int status = snmpSecLevelGet(&levels[FOR_GET], &levels[FOR_SET]))
        refuse(request, "error in accessing seclevel object", status);
    return levels;
}

struct SystemGet : Get {
    using Get::Get;

    int level(Access access)
    {
        if (!levels)
            levels = readLevels(*this);
        return (*levels)[access];
    }

    std::optional<Levels> levels;
};

struct SystemSet : Set {
    using Set::Set;

    void readRecord()
    {
        if (record.read() != 0)
            snmp::refuse(*this, "error in accessing switch object");
    }

    // Changes the record, and remembers the change: after a reset to defaults the record is read again, and all changes
    // are repeated.
    void change(std::function<void()> edit)
    {
        edit();
        edits.push_back(std::move(edit));
    }
    void store(auto field, auto value)
    {
        change([this, field, value] { record.set(field, value); });
    }

    std::vector<std::function<void()>> edits;
    std::vector<std::function<void()>> lastSteps; // calls of the agent that run after all checks
    bool wasReset = false;
    std::optional<int> numberedLevel[2];
    std::optional<int> namedLevel[2];
};

template <auto rule>
void forRest(SystemGet& get)
{
    if (get.rest)
        rule(get);
}

template <auto rule>
void forRest(SystemSet& set)
{
    if (set.rest)
        rule(set);
}

// ---- Get

template <agtcfg::Text field>
void getText(SystemGet& get)
{
    get.value(get.record.get(field));
}

void getInforms(SystemGet& get)
{
    if (int informs = 0; snmpNotifyTypeGet(&informs) == 0)
        get.value(informs != 0);
    else
        showUnread(get, libraryError(MOX_FAILED, "Inform Get operation failed"));
}

template <Access access>
void getLevel(SystemGet& get)
{
    get.valueAs(mox_ptype_uint32, get.level(access));
}

template <Access access>
void getLevelName(SystemGet& get)
{
    const int level = get.level(access);
    level >= 0 && level <= mostRestrictiveLevel ? get.value(secLevelstring[level]) : get.unsupported();
}

void getAuditInterval(SystemGet& get)
{
    get.valueAs(mox_ptype_uint32, get.record.get(agtcfg::auditInterval));
}

void getEncryption(SystemGet& get)
{
    get.value(get.record.get(agtcfg::passwordEncryption) != 0);
}

// ---- Set

void setSystemText(SystemSet& set, agtcfg::Text field, const char* mibName, const char* name)
{
    if (hasOuterSpace(set.text()))
        refuse(set, format("The %s should not have space at the beginning and end", mibName));
    if (set.text().size() < 4 || set.text().size() > 255)
        refuse(set, format("The length of the system %s should be between 4 to 255", name));
    set.store(field, set.text());
}

void setObjectId(SystemSet& set)
{
    if (std::cmp_greater_equal(set.text().size(), agtcfg::objectId.width))
        refuse(set, notWritten);
    set.store(agtcfg::objectId, set.text());
}

void setInforms(SystemSet& set)
{
    int inUse = 0;
    if (set.integer() != 1)
        checkInforms_snmpv3(&set.record, &inUse);
    if (inUse)
        refuseProperty(set, set.descriptor(),
                       applicationError(-1, "ERROR: since the local informs for a snmpv3 host recipient is enabled, "
                                            "global informs cannot be disabled."));
    set.lastSteps.push_back([&set, property = set.property, on = set.integer() == 1] {
        set.property = property;
        if (snmpNotifyTypeSet(on) != 0)
            set.report(libraryError(MOX_FAILED, "Inform set operation failed"));
    });
}

template <Access access>
void setLevel(SystemSet& set)
{
    if (set.integer() > mostRestrictiveLevel)
        refuse(set, access == FOR_GET ? "Invalid Value for seclevel, Allowed range is 0-3"
                                      : "Invalid Value for Setseclevel, Allowed range is 0-3");
    set.numberedLevel[access] = static_cast<int>(set.integer());
}

template <Access access>
void setLevelName(SystemSet& set)
{
    set.namedLevel[access] = seclevelfromstring(set.property->value.string);
    if (set.namedLevel[access] == -1)
        refuse(set, "Invalid String for seclevel, Allowed "
                    "no-security/authentication-only/authentication-and-privacy/no-access");
}

void applyLevels(const SystemSet& set, Levels levels)
{
    bool given = false;
    for (const Access access : {FOR_GET, FOR_SET}) {
        const auto &numbered = set.numberedLevel[access], &named = set.namedLevel[access];
        if (numbered && named && numbered != named)
            refuse(set, "Received multiple inputs with different values");
        levels[access] = numbered.value_or(named.value_or(levels[access]));
        given |= numbered || named;
    }
    if (levels[FOR_SET] < levels[FOR_GET])
        refuse(set, "SNMP SET operations cannot be less secure than GET operations");
    if (const int status = given ? snmpSecLevelSet(levels[FOR_GET], levels[FOR_SET]) : 0)
        refuse(set, "error setting SNMP SetSecLevel Attributes", status);
}

void setAuditInterval(SystemSet& set)
{
    if (set.integer() < 1 || set.integer() > 1440)
        refuse(set, "Invalid Value for auditInterval. Allowed range is 1-1440");
    set.store(agtcfg::auditInterval, set.integer());
}

std::vector<agtcfg::User> usersOf(const Record& record)
{
    std::vector<agtcfg::User> users;
    for (int entry = 0, count = capacity().users; entry < count; ++entry) {
        if (!record.get(agtcfg::user(entry).name).empty())
            users.push_back(agtcfg::user(entry));
    }
    return users;
}

void requirePasswords(const SystemSet& set)
{
    const auto& record = set.record;
    for (const auto& user : usersOf(record)) {
        if ((record.get(user.authProtocol) != agtcfg::NO_AUTH && record.get(user.authPassword).empty()) ||
            (record.get(user.privProtocol) != agtcfg::NO_PRIV && record.get(user.privPassword).empty()))
            refuseObject(set, MOX_INVALID_PARAMETER,
                         format("ERROR: Allowed password size is 8 to 32 characters. Please reconfigure the Auth and "
                                "Priv password for user %s or delete the user before enabling password encryption",
                                std::string(record.get(user.name)).c_str()));
    }
}

// Removes all passwords when encryption is turned off, since encrypted ones cannot be read back.
void forgetPasswords(Record& record)
{
    for (const auto& user : usersOf(record)) {
        record.set(user.authPassword, "");
        record.set(user.privPassword, "");
        record.set(user.passwordState, 0);
    }
}

void setEncryption(SystemSet& set)
{
    const int32_t on = set.integer() != 0;
    if (on == set.record.get(agtcfg::passwordEncryption))
        return;
    if (on)
        requirePasswords(set);
    else
        set.change([&set] { forgetPasswords(set.record); });
    set.store(agtcfg::passwordEncryption, on);
    set.lastSteps.push_back([&set, on] {
        if (const int status = snmpV3UserPaswdtypeSet(on))
            refuse(set, "Setting password encryption Failed", status);
    });
}

void setV1Enabled(SystemSet& set)
{
    set.store(agtcfg::v1Enabled, set.integer() != 0);
}

void resetInforms(const SystemSet& set)
{
    const SnmpEngineIdEntry defaults[agtcfg::mostUsers];
    int status = snmpNotifyTypeSet(0);
    if (status == 0)
        status = snmpManagerEngineIdsSet(defaults);
    if (status != 0)
        refuse(set, "Defaulting SNMPv3 configurations Failed", status);
}

void setDefaults(SystemSet& set)
{
    constexpr Word<agtcfg::Section> names[] = {{"snmpv1", agtcfg::V1},
                                               {"snmpv3", agtcfg::V3},
                                               {"accesscontrol", agtcfg::ACCESS_CONTROL},
                                               {"system", agtcfg::SYSTEM},
                                               {"mibcapability", agtcfg::MIB_CAPABILITY},
                                               {"auditinterval", agtcfg::AUDIT_INTERVAL}};
    uint32_t sections = 0;
    for (const auto& entry : listedEntries(*set.property)) {
        if (!matchesWord(idOfEntry(entry), "default-control", Match::AnyCase))
            continue;
        const auto section = valueOfWord(names, textOfEntry(entry));
        if (!section)
            refuseObject(set, applicationError(-1, "Invalid Defaultlist Value"));
        sections |= *section;
    }
    if (sections & agtcfg::V3)
        resetInforms(set);
    if (const int status = agtcfgDefault(sections))
        refuse(set, "Defaulting SNMP configurations Failed", status);

    set.wasReset = true;
    set.readRecord();
    for (const auto& edit : set.edits)
        edit();
}

constexpr PropertyRule<SystemGet, SystemSet> rules[] = {
    {SNMP_SYSDESCR, getText<agtcfg::description>,
     [](SystemSet& set) { setSystemText(set, agtcfg::description, "sysDescr", "description"); }},
    {SNMP_SYSLOCATION, getText<agtcfg::location>,
     [](SystemSet& set) { setSystemText(set, agtcfg::location, "sysLocation", "location"); }},
    {SNMP_SYSCONTACT, getText<agtcfg::contact>,
     [](SystemSet& set) { setSystemText(set, agtcfg::contact, "sysContact", "contact"); }},
    {SNMP_SYSOBJECTID, getText<agtcfg::objectId>, setObjectId},
    {SNMP_ISTRAPSENABLED, [](SystemGet& get) { get.value(get.record.get(agtcfg::trapsEnabled) == 1); },
     [](SystemSet& set) { set.store(agtcfg::trapsEnabled, set.integer() != 0); }},
    {SNMP_ISINFORMSENABLED, getInforms, setInforms},
    {SNMP_INFORMSENABLED, getInforms, setInforms},
    {SNMP_GETSECLEVEL, forRest<getLevel<FOR_GET>>, forRest<setLevel<FOR_GET>>},
    {SNMP_SETSECLEVEL, forRest<getLevel<FOR_SET>>, forRest<setLevel<FOR_SET>>},
    {SNMP_GETSECLEVELSTRING, forRest<getLevelName<FOR_GET>>, forRest<setLevelName<FOR_GET>>},
    {SNMP_SETSECLEVELSTRING, forRest<getLevelName<FOR_SET>>, forRest<setLevelName<FOR_SET>>},
    {SNMP_AUDITINTERVAL, forRest<getAuditInterval>, forRest<setAuditInterval>},
    {SNMP_PASSWORDENCRYPTION, forRest<getEncryption>, forRest<setEncryption>},
    {SNMP_ISV1ENABLED, [](SystemGet& get) { get.value(get.record.get(agtcfg::v1Enabled) == 1); },
     forRest<setV1Enabled>},
    {SNMP_SNMPV1ENABLED, [](SystemGet& get) { get.value(get.record.get(agtcfg::v1Enabled) != 0); }, setV1Enabled},
    {SNMP_DEFAULTLIST, [](SystemGet& get) { get.unsupported(); }, forRest<setDefaults>},
};

} // namespace
} // namespace mox::snmp

using namespace mox::snmp;

MOX_Result mox::mox_EnumerateSNMPInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    *out = listOf(keysOf(session, targetWwn, ZORVANT_SNMP_ID));
    return success();
}

MOX_Result mox::mox_GetSNMPInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    SystemGet get(session, *instance);
    get.record.read(get);
    fillKeys(*instance, targetWwn);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetSNMPInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    SystemSet set(session, *instance);
    set.readRecord();
    const auto levels = readLevels(set);
    capacity(); // stores the sizes in the platform's variables
    const WithoutValuesAsRead edited(
        set, {inTwoForms(&ZORVANT_SNMP_ISINFORMSENABLED_ID, &ZORVANT_SNMP_INFORMSENABLED_ID),
              inTwoForms(set.rest ? &ZORVANT_SNMP_ISV1ENABLED_ID : nullptr, &ZORVANT_SNMP_SNMPV1ENABLED_ID)});
    check(setProperties(set, rules));
    applyLevels(set, levels);
    for (const auto& step : set.lastSteps)
        step();
    if (!set.wasReset || !set.edits.empty())
        set.record.write(set);
    return success();
}
