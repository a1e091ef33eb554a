// Where the SNMP agent sends its traps: a recipient for each SNMPv1 community, and the SNMPv3 targets.
#include <algorithm>
#include <cctype>
#include <optional>

#include <mox/platform.h>

#include "platform/allocated.h"
#include "platform/switch/trap_filter.h"
#include "platform/system/child.h"
#include "platform/text/comma_lists.h"
#include "providers/mgmt/snmp/agent.h"

namespace mox::snmp {
namespace {

constexpr char protectedRecipient[] = "Severity/Trap port cannot be modified for default ip address";
constexpr char noV1Index[] = "cannot find key parameters";

enum Version : int32_t { V1 = 1, V3 = 3 };

Table tableOf(Version version)
{
    if (version == V1)
        return {ZORVANT_SNMPV1TRAP_ID, ZORVANT_SNMPV1TRAP_INDEX_ID, agtcfg::communityCount};
    return {ZORVANT_SNMPV3TRAP_ID, ZORVANT_SNMPV3TRAP_INDEX_ID, capacity().targets};
}

agtcfg::Recipient recipientOf(Version version, int entry)
{
    return version == V1 ? agtcfg::community(entry).recipient : agtcfg::target(entry).recipient;
}

bool hasHost(const Record& record, Version version, int entry)
{
    return record.get(recipientOf(version, entry).host) != agtcfg::noHost;
}

template <typename Turn>
struct OnRecipient : Turn {
    OnRecipient(Version version, MOX_Session* session, MOX_Instance& instance, int32_t opcode)
        : Turn(session, instance, opcode), version(version)
    {
    }

    void openEntry() { this->open(tableOf(version), version == V1 ? noV1Index : noIndex); }
    agtcfg::Recipient recipient() const { return recipientOf(version, this->entry); }
    agtcfg::Target target() const { return agtcfg::target(this->entry); }

    const Version version;
};

using TrapGet = OnRecipient<Get>;

struct TrapSet : OnRecipient<Set> {
    using OnRecipient::OnRecipient;

    void compareHosts()
    {
        staysDefault = isDefaultHost(record.get(recipient().host)) && isDefaultHost(newHost.value_or(agtcfg::noHost));
    }

    // Whether a setting may not be changed to this value, since the host was and stays a default address.
    bool isProtected(agtcfg::Number setting, int64_t value, int64_t usual) const
    {
        return staysDefault && value != usual && value != record.stored.get(setting);
    }

    // The property has the same name in both classes.
    const std::optional<std::string_view> newHost = findText(instance, ZORVANT_SNMPV1TRAP_HOSTIP_ID);
    bool staysDefault = false;
};

// ---- Properties of both versions

void getHost(TrapGet& get)
{
    get.value(get.record.get(get.recipient().host));
}

void getPort(TrapGet& get)
{
    get.value(static_cast<uint16_t>(get.record.get(get.recipient().port)));
}

void getSeverity(TrapGet& get)
{
    if (get.version == V3 || !get.rest)
        get.value(get.record.get(get.recipient().severity));
}

void getSeverityByName(TrapGet& get)
{
    if (get.version == V1 && !get.rest)
        return;
    const char* name = getSeverityName(get.record.get(get.recipient().severity));
    if (!name)
        refuse(get, get.version == V1 ? "Invalid Severity Value" : "Invalid Trap Severity Value");
    get.value(name);
}

// Resets the settings that the request does not give.
void resetTarget(TrapSet& set)
{
    const auto gives = [&](const auto&... properties) { return (find(set.instance, properties) || ...); };
    if (!gives(ZORVANT_SNMPV3TRAP_SEVERITYLEVEL_ID, ZORVANT_SNMPV3TRAP_TRAPSEVERITYLEVEL_ID))
        set.record.set(set.recipient().severity, 0);
    if (!gives(ZORVANT_SNMPV3TRAP_PORT_ID))
        set.record.set(set.recipient().port, agtcfg::usualTrapPort);
    if (!gives(ZORVANT_SNMPV3TRAP_INFORMENABLED_ID, ZORVANT_SNMPV3TRAP_INFORMENABLE_ID))
        set.record.set(set.target().informs, 0);
}

void setHost(TrapSet& set)
{
    const std::string host(set.text());
    const bool isName = isalpha(static_cast<unsigned char>(host[0])) || host.find(".com") != host.npos;
    const bool fits = isPlainArgument(host) && set.record.set(set.recipient().host, host);
    if (!fits || (set.rest && (isName ? validateDNSName(host.c_str()) : snmp_ipaddress_validate(host.c_str())) == -1))
        refuse(set, isName ? "Invalid DNS name entered" : "Invalid IP address entered");
    if (set.version == V3 && host == agtcfg::noHost)
        resetTarget(set);
}

void setPort(TrapSet& set)
{
    if (set.rest && set.isProtected(set.recipient().port, set.integer(), agtcfg::usualTrapPort))
        refuse(set, protectedRecipient);
    set.record.set(set.recipient().port, set.integer());
}

void setSeverity(TrapSet& set)
{
    if (set.version == V1 && set.rest && set.opcode != MOX_OP_CREATE)
        return;
    if (set.integer() != set.record.stored.get(set.recipient().severity) &&
        !getSeverityName(static_cast<int32_t>(set.integer())))
        refuse(set, "Invalid severity level");
    set.record.set(set.recipient().severity, set.integer());
}

void setSeverityByName(TrapSet& set)
{
    if (set.version == V1 && !set.rest)
        return;
    const int32_t level = getSeverityValue(set.property->value.string);
    if (level == -1)
        refuse(set, "Invalid severity level");
    if (set.isProtected(set.recipient().severity, level, 0))
        refuse(set, protectedRecipient);
    set.record.set(set.recipient().severity, level);
}

void getFilter(TrapGet& get)
{
    const auto pairs = splitList(get.record.get(agtcfg::trapFilter), ";");
    get.value(std::ranges::count(pairs, format("%d,%d", get.entry, get.version)) > 0);
}

void changeFilter(TrapSet& set, bool add)
{
    MOXsnmpTrapFilterFlag(set.entry, set.record.bytes + agtcfg::trapFilter.offset, agtcfg::trapFilter.width,
                          add ? TRAP_FILTER_ADD : TRAP_FILTER_REMOVE, set.version);
}

void setFilter(TrapSet& set)
{
    if (set.version == V3 || !set.rest || set.opcode != MOX_OP_CREATE)
        changeFilter(set, set.integer() == 1);
}

// ---- Properties of SNMPv3 targets

void setUser(TrapSet& set)
{
    const int64_t usmIndex = set.integer();
    if (usmIndex < 1 || usmIndex > capacity().users)
        refuse(set, "Invalid usm index");
    const bool isFixed = set.rest && set.staysDefault;
    const bool isUsual = usmIndex == set.entry + 1;
    if (set.record.get(agtcfg::user(usmIndex - 1).name).empty() && !(isFixed && isUsual))
        refuse(set, "User doesn't exist for this index, so cannot configure trapaddress");
    if (isFixed && !isUsual)
        refuse(set, "Usm index cannot be modified for default ip address");
    set.record.set(set.target().usmIndex, usmIndex);
}

void setInforms(TrapSet& set)
{
    if (set.integer() != 0 && !informsAreOn())
        refuse(set, set.opcode == MOX_OP_CREATE ? "Global Informs is in disabled state and  cannot createsnmpv3 host "
                                                  "recipients as  local informs enabled."
                                                : "Since the global Informs is in disabled state, local informs cannot "
                                                  "enabled for a snmpv3 host recipient. \n");
    set.record.set(set.target().informs, set.integer());
}

void getRestInforms(TrapGet& get)
{
    if (get.rest)
        get.value(get.record.get(get.target().informs) == 1);
}

void setRestInforms(TrapSet& set)
{
    if (!set.rest)
        return;
    if (set.isProtected(set.target().informs, set.integer(), 0))
        refuse(set, "Inform/Trap cannot be modified for default ip address");
    setInforms(set);
}

void writeTarget(const TrapSet& set)
{
    constexpr int checks = 130;
    char message[256] = "";
    const int status = agtcfgXMCheckSet(&set.record, checks, message);
    if (status < 0)
        refuse(set, notWritten, status);
    if (status == 0)
        return;
    const auto warning = platformError(status, textOfField(message), MOX_WARNING, MOX_AREA_APPLICATION);
    if (find(set.instance, ZORVANT_SNMPV3TRAP_INFORMENABLED_ID))
        addPropertyError(set.session, set.instance, ZORVANT_SNMPV3TRAP_INFORMENABLED_ID, warning);
    else
        set.reportOperation(warning);
}

using Rule = PropertyRule<TrapGet, TrapSet>;

constexpr Rule v1Rules[] = {
    {SNMPV1TRAP_HOSTIP, getHost, setHost},
    {SNMPV1TRAP_SEVERITYLEVEL, getSeverity, setSeverity},
    {SNMPV1TRAP_SEVERITYNAME, getSeverityByName, setSeverityByName},
    {SNMPV1TRAP_PORT, getPort, setPort},
    {SNMPV1TRAP_TRAPFILTER, getFilter, setFilter},
};

constexpr Rule v3Rules[] = {
    {SNMPV3TRAP_USMINDEX, [](TrapGet& get) { get.valueAs(mox_ptype_uint32, get.record.get(get.target().usmIndex)); },
     setUser},
    {SNMPV3TRAP_HOSTIP, getHost, setHost},
    {SNMPV3TRAP_SEVERITYLEVEL, getSeverity, setSeverity},
    {SNMPV3TRAP_PORT, getPort, setPort},
    {SNMPV3TRAP_INFORMENABLED, [](TrapGet& get) { get.value(get.record.get(get.target().informs)); }, setInforms},
    {SNMPV3TRAP_TRAPFILTER, getFilter, setFilter},
    {SNMPV3TRAP_TRAPSEVERITYLEVEL, getSeverityByName, setSeverityByName},
    {SNMPV3TRAP_INFORMENABLE, getRestInforms, setRestInforms},
};

MOX_Result getRecipient(Version version, MOX_Session* session, const uint8_t* targetWwn, MOX_Instance& instance)
{
    TrapGet get(version, session, instance, MOX_OP_GET);
    get.openEntry();
    fillKeys(instance, targetWwn);
    return version == V1 ? getProperties(get, v1Rules) : getProperties(get, v3Rules);
}

MOX_Result applyAndWrite(TrapSet& set)
{
    check(set.version == V1 ? setProperties(set, v1Rules) : setProperties(set, v3Rules));
    if (set.version == V3 && set.newHost && isDefaultHost(*set.newHost))
        set.record.set(set.target().usmIndex, set.entry + 1);
    set.version == V1 ? set.record.write(set) : writeTarget(set);
    return success();
}

MOX_Result createRecipient(Version version, MOX_Session* session, MOX_Instance& instance)
{
    TrapSet set(version, session, instance, MOX_OP_CREATE);
    if (!set.newHost)
        refuseObject(set, MOX_MISSING_KEY, "cannot find required parameter HOSTIP");
    set.record.read(set);
    for (const int size = tableOf(version).size; set.entry < size; ++set.entry) {
        if (!hasHost(set.record, version, set.entry))
            return applyAndWrite(set);
    }
    refuse(set, version == V1 ? "SNMPV1TRAP list is full" : "SNMPV3TRAP list is full");
}

MOX_Result deleteRecipient(Version version, MOX_Session* session, MOX_Instance& instance)
{
    TrapSet set(version, session, instance, MOX_OP_DELETE);
    auto table = tableOf(version);
    table.alwaysFrom0 = version == V1;
    set.open(table);
    set.record.set(set.recipient().host, agtcfg::noHost);
    if (version == V3)
        set.record.set(set.recipient().severity, 0);
    changeFilter(set, false);
    set.record.write(set, notDeleted);
    return success();
}

} // namespace
} // namespace mox::snmp

using namespace mox;
using namespace mox::snmp;

MOX_Result mox::mox_EnumerateSNMPV1TrapInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                                    MOX_InstanceList* out)
{
    return enumerateKeys(session, targetWwn, out, tableOf(V1));
}

MOX_Result mox::mox_EnumerateSNMPV3TrapInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                                    MOX_InstanceList* out)
{
    return enumerateKeys(session, targetWwn, out, tableOf(V3), [&](const Record& record, int entry) {
        return isRestSession(session) || hasHost(record, V3, entry);
    });
}

MOX_Result mox::mox_GetSNMPV1TrapInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    return getRecipient(V1, session, targetWwn, *instance);
}

MOX_Result mox::mox_GetSNMPV3TrapInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    return getRecipient(V3, session, targetWwn, *instance);
}

MOX_Result mox::mox_SetSNMPV1TrapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    TrapSet set(V1, session, *instance, MOX_OP_SET);
    set.openEntry();
    set.compareHosts();
    if (!(set.rest && set.staysDefault) && set.record.get(agtcfg::community(set.entry).name).empty())
        refuse(set, "Community doesn't exist for this index, so cannot configure Trapaddress");
    return applyAndWrite(set);
}

MOX_Result mox::mox_SetSNMPV3TrapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    TrapSet set(V3, session, *instance, MOX_OP_SET);
    set.openEntry();
    set.compareHosts();
    // Without a host, a target has its own user.
    const bool losesHost = set.newHost && isDefaultHost(*set.newHost);
    const WithoutValuesAsRead edited(
        set, {inTwoForms(&ZORVANT_SNMPV3TRAP_SEVERITYLEVEL_ID, &ZORVANT_SNMPV3TRAP_TRAPSEVERITYLEVEL_ID),
              {{&ZORVANT_SNMPV3TRAP_USMINDEX_ID},
               {losesHost ? &ZORVANT_SNMPV3TRAP_HOSTIP_ID : nullptr},
               Setting::WhatDecides,
               true}});
    return applyAndWrite(set);
}

MOX_Result mox_CreateSNMPV1TrapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return exportedChange(session, instance, [&] { return createRecipient(V1, session, *instance); });
}

MOX_Result mox_CreateSNMPV3TrapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return exportedChange(session, instance, [&] { return createRecipient(V3, session, *instance); });
}

MOX_Result mox_DeleteSNMPV1TrapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return exportedChange(session, instance, [&] { return deleteRecipient(V1, session, *instance); });
}

MOX_Result mox_DeleteSNMPV3TrapInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return exportedChange(session, instance, [&] { return deleteRecipient(V3, session, *instance); });
}
