// The hosts that may ask the SNMP agent. REST sessions set the access of each entry. For plain sessions its position
// decides: the hosts of the first three entries may write.
#include <optional>
#include <utility>

#include "platform/system/child.h"
#include "platform/text/words.h"
#include "providers/mgmt/snmp/agent.h"

namespace mox::snmp {
namespace {

// The last value makes the index start at 0 for REST sessions too, as firstIndex shows.
const Table hosts{ZORVANT_SNMPACL_ID, ZORVANT_SNMPACL_INDEX_ID, agtcfg::accessCount, true};

// Entries count from 0, so entries 0 to 2 may write and entry 3 is the first read-only one.
bool isInReadOnlyHalf(int entry)
{
    return entry >= agtcfg::readWriteEntries;
}

bool isFree(const Record& record, int entry)
{
    return record.get(agtcfg::access(entry).host) == agtcfg::noHost;
}

// Searches only the half that fits the access and returns the first match. With agtcfg::noHost as
// the host it finds a free place.
std::optional<int> entryOf(const Record& record, std::string_view host, bool readOnly)
{
    for (int entry = 0; entry < agtcfg::accessCount; ++entry) {
        if (isInReadOnlyHalf(entry) == readOnly && record.get(agtcfg::access(entry).host) == host)
            return entry;
    }
    return std::nullopt;
}

// Whether a property stands for read-only access. It may be a text, as the class declares it, or a boolean, as plain
// sessions see it.
std::optional<bool> saysReadOnly(const MOX_Property& property)
{
    constexpr Word<bool> words[] = {{"true", true},   {"1", true},  {"ro", true},
                                    {"false", false}, {"0", false}, {"rw", false}};
    // Properties that are not texts are read as numbers, and any number but 0 means read-only.
    if (property.id->type != mox_ptype_string)
        return integerOf(property) != 0;
    return valueOfWord(words, textOf(property), Match::AnyCase);
}

bool asksReadOnly(const ObjectRequest& request, const MOX_Property& property)
{
    const auto readOnly = saysReadOnly(property);
    // The line below reads the optional without another check, so it relies on refuse not
    // returning.
    if (!readOnly)
        refuse(request, "Invalid access level");
    return *readOnly;
}

void storeHost(Set& set, std::string_view host)
{
    // The text is checked before the record is touched. The change stays in memory until the
    // record is written.
    if (!isPlainArgument(host) || !set.record.set(agtcfg::access(set.entry).host, host))
        refuse(set, "Invalid IP address entered");
}

struct AccessSet : Set {
    using Set::Set;
    // Set before the rules run, because setHost may replace the stored host before setAccessWord
    // needs to know.
    bool staysDefault = false; // the host was and stays a default address
};

void getAccess(Get& get)
{
    // REST sessions see the stored access, plain sessions see only what the position says. The two
    // can differ for the same entry.
    if (get.rest)
        get.valueAs(mox_ptype_string, get.record.get(agtcfg::access(get.entry).mayWrite) == 1 ? "rw" : "ro");
    else
        get.valueAs(mox_ptype_boolean, isInReadOnlyHalf(get.entry));
}

void setHost(AccessSet& set)
{
    if (set.rest && snmp_ipaddress_validate(std::string(set.text()).c_str()) == -1)
        refuse(set, "Invalid IP address entered");
    const auto access = agtcfg::access(set.entry);
    // Has to be worked out before storeHost replaces the old host, and so does the test for a free
    // entry below.
    const bool isNew = set.text() != set.record.get(access.host);
    // A new host gets the access of its position. But where REST sessions have taken write access away from the host
    // before, it stays away.
    if (!set.rest && isNew && (isInReadOnlyHalf(set.entry) || isFree(set.record, set.entry)))
        set.record.set(access.mayWrite, !isInReadOnlyHalf(set.entry));
    storeHost(set, set.text());
}

void setAccessWord(AccessSet& set)
{
    // Only the start of the text is compared, and upper case is not accepted here, unlike in
    // saysReadOnly.
    const bool mayWrite = set.text().starts_with("rw");
    if (!mayWrite && !set.text().starts_with("ro"))
        refuse(set, "Invalid access level");
    if (!mayWrite && set.staysDefault)
        refuse(set, "Access cannot be modified for default ip address");
    set.record.set(agtcfg::access(set.entry).mayWrite, mayWrite);
}

// Plain sessions change access by changing the position. If entry 1 is asked to be read-only and
// entry 3 is free, the host is copied to 3, entry 1 becomes free and entry 3 loses write access.
void moveToItsHalf(AccessSet& set)
{
    const bool readOnly = asksReadOnly(set, *set.property);
    if (readOnly != isInReadOnlyHalf(set.entry)) {
        if (isFree(set.record, set.entry) && !find(set.instance, ZORVANT_SNMPACL_HOSTIP_ID))
            return; // the host has moved before
        const auto from = agtcfg::access(set.entry).host;
        const auto host = findText(set.instance, ZORVANT_SNMPACL_HOSTIP_ID).value_or(set.record.get(from));
        // If the host is already in the other half, that entry is used again, so the host does not
        // take up a second place there.
        auto place = entryOf(set.record, host, readOnly); // an earlier request may have moved it
        if (!place)
            place = entryOf(set.record, agtcfg::noHost, readOnly);
        if (!place)
            fail(MOX_FAILED, "", SNMPACL_ISREADONLY);
        // From here on the request works on the new entry. A host that is set later goes there
        // too, and so does the access below.
        set.entry = *place;
        storeHost(set, set.record.get(from));
        // Only now, since the line above still reads the host from the old place.
        set.record.set(from, agtcfg::noHost);
    } else if (!isFree(set.record, set.entry)) {
        return; // REST sessions may have given this host other access than its position shows
    }
    set.record.set(agtcfg::access(set.entry).mayWrite, !readOnly);
}

constexpr PropertyRule<Get, AccessSet> rules[] = {
    {SNMPACL_HOSTIP, [](Get& get) { get.value(get.record.get(agtcfg::access(get.entry).host)); }, setHost},
    {SNMPACL_ISREADONLY, getAccess, [](AccessSet& set) { set.rest ? setAccessWord(set) : moveToItsHalf(set); }},
};

} // namespace
} // namespace mox::snmp

using namespace mox;
using namespace mox::snmp;

MOX_Result mox::mox_EnumerateSNMPACLInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    return enumerateKeys(session, targetWwn, out, hosts);
}

MOX_Result mox::mox_GetSNMPACLInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    Get get(session, *instance);
    get.open(hosts);
    fillKeys(*instance, targetWwn);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetSNMPACLInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    AccessSet set(session, *instance);
    set.open(hosts);
    const auto &host = ZORVANT_SNMPACL_HOSTIP_ID, &access = ZORVANT_SNMPACL_ISREADONLY_ID;
    // A request without a host counts like one with a default host, so staysDefault then depends
    // on the stored host alone.
    const bool getsDefault = isDefaultHost(findText(*instance, host).value_or(agtcfg::noHost));
    set.staysDefault = getsDefault && isDefaultHost(set.record.get(agtcfg::access(set.entry).host));
    // For plain sessions, other access moves the host. For REST, a default host has usual access.
    const auto* given = find(*instance, access);
    // An access text that cannot be understood equals neither half, so it does not count as a
    // move. moveToItsHalf refuses it later.
    const bool moves = !set.rest && given && saysReadOnly(*given) == !isInReadOnlyHalf(set.entry);
    const WithoutValuesAsRead edited(
        set, {{{&host}, {moves ? &access : nullptr}, Setting::ThisSetting, true},
              {{&access}, {set.rest && getsDefault ? &host : nullptr}, Setting::WhatDecides, true}});
    // The rules change only the record in memory. It is written once at the end, so a refused
    // property leaves the stored configuration as it was.
    check(setProperties(set, rules));
    // Comes after the rules because it overrides the access that they may have set: an entry
    // without a host always ends up with write access for REST.
    if (set.rest && isFree(set.record, set.entry))
        set.record.set(agtcfg::access(set.entry).mayWrite, 1);
    set.record.write(set);
    return success();
}

MOX_Result mox_CreateSNMPACLInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return exportedChange(session, instance, [&] {
        Set set(session, *instance, MOX_OP_CREATE);
        const auto host = set.requiredText(ZORVANT_SNMPACL_HOSTIP_ID, "cannot find required parameter HOSTIP");
        const auto* access = find(*instance, ZORVANT_SNMPACL_ISREADONLY_ID);
        if (!access)
            set.refuse(MOX_MISSING_KEY, "cannot find required parameter ISREADONLY");
        const bool readOnly = asksReadOnly(set, *access);
        // A new host has no index yet, so the record is read on its own and the place is searched
        // for afterwards.
        set.record.read(set);
        // The access decides the half, so the list counts as full when that half is, even if the
        // other one has free places.
        const auto place = entryOf(set.record, agtcfg::noHost, readOnly);
        if (!place)
            refuse(set, "SNMPACL list is full");
        set.entry = *place;
        storeHost(set, host);
        set.record.set(agtcfg::access(set.entry).mayWrite, !readOnly);
        set.record.write(set);
        return success();
    });
}

MOX_Result mox_DeleteSNMPACLInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return exportedChange(session, instance, [&] {
        Set set(session, *instance, MOX_OP_DELETE);
        set.open(hosts);
        // The entry is emptied in place and the others do not move up, because an index is also
        // what gives a host its access in plain sessions.
        storeHost(set, agtcfg::noHost);
        set.record.set(agtcfg::access(set.entry).mayWrite, 0);
        set.record.write(set, notDeleted);
        return success();
    });
}
