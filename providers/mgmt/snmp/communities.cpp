// The SNMPv1 communities.
#include <optional>

#include "core/kit/required.h"
#include "providers/mgmt/snmp/agent.h"

namespace mox::snmp {
namespace {

const Table communities{ZORVANT_SNMPV1ACCOUNT_ID, ZORVANT_SNMPV1ACCOUNT_INDEX_ID, agtcfg::communityCount};

bool exists(const Record& record, int entry)
{
    return !record.get(agtcfg::community(entry).name).empty();
}

bool hasValidLength(std::string_view name)
{
    return name.size() >= 2 && name.size() <= 20;
}

void storeName(Set& set, std::string_view name)
{
    if (hasOuterSpace(name))
        refuse(set, "The community should not have space at the beginning and end");
    set.record.set(agtcfg::community(set.entry).name, name);
}

void storeGroup(Set& set, std::optional<agtcfg::Group> group)
{
    if (!group)
        refuse(set, "Invalid user group");
    set.record.set(agtcfg::community(set.entry).group, *group);
}

void requireUsableName(const Set& set, const char* otherwiseFormat)
{
    const std::string name(set.record.get(agtcfg::community(set.entry).name));
    int other = 0;
    const int status = checkDuplicateCommunity(&set.record, set.entry, &other);
    if (status == -1)
        refuseObject(
            set, MOX_INVALID_PARAMETER,
            format("%s community already exist. Can not have same community with two different groups", name.c_str()));
    if (status != 0)
        refuseObject(set, MOX_INVALID_PARAMETER, format(otherwiseFormat, name.c_str()));
}

void getReadOnly(Get& get)
{
    if (!get.rest)
        get.value(isReadOnly(get.record.get(agtcfg::community(get.entry).group)));
}

void getGroup(Get& get)
{
    if (get.rest)
        get.value(groupName(get.record.get(agtcfg::community(get.entry).group)));
}

void setGroup(Set& set)
{
    if (set.rest)
        storeGroup(set, groupNamed(set.text()));
}

void setName(Set& set)
{
    storeName(set, set.text());
    if (!hasValidLength(set.text()))
        refuse(set, "The length of the community name should be between 2 and 20");
}

constexpr PropertyRule<Get, Set> rules[] = {
    {SNMPV1ACCOUNT_ISREADONLY, getReadOnly, [](Set& set) { storeGroup(set, groupFor(set.integer())); }},
    {SNMPV1ACCOUNT_USERGROUP, getGroup, setGroup},
    {SNMPV1ACCOUNT_COMMUNITY, [](Get& get) { get.value(get.record.get(agtcfg::community(get.entry).name)); }, setName},
};

std::optional<agtcfg::Group> requiredGroup(const Set& set)
{
    if (set.rest) {
        const auto name =
            requiredKeyText(set, ZORVANT_SNMPV1ACCOUNT_USERGROUP_ID, "cannot find required parameters USERGROUP");
        return groupNamed(name);
    }
    const auto readOnly =
        requiredKeyInteger(set, ZORVANT_SNMPV1ACCOUNT_ISREADONLY_ID, "cannot find required parameter ISREADONLY");
    return groupFor(readOnly);
}

} // namespace
} // namespace mox::snmp

using namespace mox::snmp;

MOX_Result mox::mox_EnumerateSNMPV1AccountInstanceKeys(MOX_Session* session, const MOX_ClassId*,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateKeys(session, targetWwn, out, communities, exists);
}

MOX_Result mox::mox_GetSNMPV1AccountInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    Get get(session, *instance);
    get.open(communities, "cannot find key parameters");
    if (!exists(get.record, get.entry))
        refuse(get, "Community doesn't exist");
    fillKeys(*instance, targetWwn);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetSNMPV1AccountInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    set.open(communities, "cannot find key parameters:index");
    if (!exists(set.record, set.entry))
        refuse(set, "Community doesn't exist for this index");
    check(setProperties(set, rules));
    requireUsableName(set, "Can not set community as %s");
    set.record.write(set);
    return success();
}

MOX_Result mox::mox_CreateSNMPV1AccountInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance, MOX_OP_CREATE);
    set.open(communities);
    storeGroup(set, requiredGroup(set));
    const auto name =
        requiredKeyText(set, ZORVANT_SNMPV1ACCOUNT_COMMUNITY_ID, "cannot find required parameters COMMUNITY");
    if (exists(set.record, set.entry))
        refuse(set, "Community already exists for this indexPlease use setInstance to edit this index entry");
    storeName(set, name);
    requireUsableName(set, "Can not add community as %s");
    if (!hasValidLength(name))
        refuse(set, "String length must be between 2 and 20");
    if (agtcfgXMSet(&set.record) != 0)
        refuse(set, notWritten);
    return success();
}

MOX_Result mox::mox_DeleteSNMPV1AccountInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance, MOX_OP_DELETE);
    set.open(communities);
    if (!exists(set.record, set.entry))
        refuse(set, "The SNMPv1 account is already deleted");
    if (!std::string_view(agtcfg::noHost).starts_with(set.record.get(agtcfg::community(set.entry).recipient.host)))
        refuse(set, "Trap Recipient is configured for this SNMPv1 account,so cannot remove the SNMPv1 account");
    storeName(set, "");
    storeGroup(set, agtcfg::usualGroup(set.entry));
    set.record.set(agtcfg::accountDeleted, 1);
    set.record.write(set, notDeleted);
    return success();
}
