/*
 * Gives the SNMP classes their common ground: words for the agent's codes, access to its stored
 * record, and the keys of table entries. A request's index is turned into an entry of the record,
 * and enumerations turn entries back into indexes, both through firstIndex, so the two directions
 * agree for REST and plain sessions. Changes are made to a Record in memory, which has to be read
 * first and is then written as a whole. Most failures of the agent's calls end as a refused
 * request that carries the agent's status.
 */
#include "providers/mgmt/snmp/agent.h"

#include <functional>
#include <mutex>
#include <optional>

#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/switch/wwn.h"
#include "platform/text/words.h"
#include "settings.h"

using namespace mox;
using mox::settings::snmpPasswords;

// The position is the level, so seclevelfromstring returns 2 for "authentication-and-privacy".
// Reordering the texts would change the numbers.
const char* const secLevelstring[] = {"no-security", "authentication-only", "authentication-and-privacy", "no-access"};
const char* const snmp_userPasswdStrDef[] = {snmpPasswords[0], snmpPasswords[1], snmpPasswords[2], snmpPasswords[3],
                                             snmpPasswords[4], snmpPasswords[5], snmpPasswords[6]};
const MOX_SnmpName snmpSeverity[] = {{0, "none"},    {1, "critical"},      {2, "error"},
                                     {3, "warning"}, {4, "informational"}, {5, "debug"}};
const MOX_SnmpName authProtocol[] = {{1, "md5"}, {2, "sha"}, {3, "noauth"}, {4, "sha512"}};
// The codes have gaps, so they are looked up by value and cannot serve as positions.
const MOX_SnmpName privProtocol[] = {{1, "des"}, {2, "nopriv"}, {4, "aes128"}, {6, "aes256"}};

// A null name skips the loop and gives -1, the same as an unknown word.
int32_t seclevelfromstring(const char* name)
{
    for (int32_t level = 0; name && level < std::ssize(secLevelstring); ++level) {
        if (matchesWord(name, secLevelstring[level], Match::AnyCase))
            return level;
    }
    return -1;
}

int32_t getSeverityValue(const char* text)
{
    return text ? valueOfWord(snmpSeverity, text, Match::LeadingAnyCase).value_or(-1) : -1;
}

int32_t getAuthProtocolValue(const char* name)
{
    return name ? valueOfWord(authProtocol, name, Match::AnyCase).value_or(-1) : -1;
}

int32_t getPrivProtocolValue(const char* name)
{
    return name ? valueOfWord(privProtocol, name, Match::AnyCase).value_or(-1) : -1;
}

const char* getSeverityName(int32_t code)
{
    return wordOfValue(snmpSeverity, code);
}

const char* getAuthProtocol(int32_t code)
{
    // An unknown code gives "none", which differs from "noauth", the word for code 3.
    return wordOfValue(authProtocol, code, "none");
}

const char* getPrivProtocol(int32_t code)
{
    return wordOfValue(privProtocol, code, "none");
}

namespace mox::snmp {
namespace {

// Each group has a long and a short word, and groupNamed accepts both in any letter case.
constexpr Word<agtcfg::Group> groups[] = {{"read-write", agtcfg::READ_WRITE},
                                          {"read-only", agtcfg::READ_ONLY},
                                          {"rw", agtcfg::READ_WRITE},
                                          {"ro", agtcfg::READ_ONLY}};

// The result is 1 for REST sessions, unless the table always starts at 0, and 0 otherwise.
int firstIndex(const MOX_Session& session, const Table& table)
{
    return isRestSession(session) && !table.alwaysFrom0;
}

} // namespace

// Returns the sizes and also stores them in two global variables. The lock keeps parallel requests
// from writing those at the same time.
Capacity capacity()
{
    static std::mutex globals; // Gets run in parallel
    const auto sizes = snmp_ehcm_supported() ? Capacity{12, 6} : Capacity{7, 7};
    const std::lock_guard lock(globals);
    MAX_USM_ENTRIES = sizes.users;
    MAX_TRAPTARGET_ENTRIES = sizes.targets;
    return sizes;
}

void refuse(const ObjectRequest& request, std::string_view text, int32_t code)
{
    request.refuse(applicationError(code, text));
}

int entryOf(const ObjectRequest& request, const Table& table, const char* missing)
{
    const auto index = requiredKeyInteger(request, table.index, missing);
    // With a first index of 1, index 1 is entry 0, and index 0 becomes -1 and is refused. The
    // 64-bit type keeps large indexes intact until the range check is done.
    const int64_t entry = index - firstIndex(*request.session, table);
    if (entry < 0 || entry >= table.size)
        refuseProperty(request, table.index, libraryError(MOX_INVALID_PARAMETER, "invalid index"));
    return static_cast<int>(entry);
}

int Record::read()
{
    const int status = agtcfgXMGet(this);
    // Keeps the state as it was read, before any changes are made to the record. The copy is made
    // even if reading has failed, so callers have to look at the status.
    stored = *this;
    return status;
}

void Record::read(const ObjectRequest& request)
{
    if (const int status = read())
        refuse(request, notReadable, status);
}

void Record::write(const ObjectRequest& request, const char* otherwise) const
{
    if (const int status = agtcfgXMSet(this))
        refuse(request, otherwise, status);
}

// The keys have the same names in all SNMP classes, so the descriptors of one class find them in every object.
void fillKeys(MOX_Instance& instance, const uint8_t* targetWwn)
{
    setIfAsked(instance, ZORVANT_SNMP_SYSTEMCREATIONCLASSNAME_ID, "Zorvant_Switch");
    // Without a target from the caller, the one in the object itself is used.
    setIfAsked(instance, ZORVANT_SNMP_SYSTEMNAME_ID, wwnText(targetWwn ? targetWwn : instance.targetWwn));
    setIfAsked(instance, ZORVANT_SNMP_CREATIONCLASSNAME_ID, instance.classId.name);
}

InstancePtr keysOf(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId& id)
{
    auto keys = newObject(session, targetWwn, id);
    // fillKeys fills only properties that the object already has, so the keys are added empty
    // first. The class must have all three names, because the lookup result is used unchecked.
    for (const char* name : {"SystemCreationClassName", "SystemName", "CreationClassName"})
        property(session, *keys, *MOX_getPropertyIdByName(&id, name));
    fillKeys(*keys, targetWwn);
    return keys;
}

// Lists the keys of all entries, or of those that isListed accepts if one is given. The record is
// read once, so all entries come from the same state.
MOX_Result enumerateKeys(MOX_Session* session, const uint8_t* targetWwn, MOX_InstanceList* out, const Table& table,
                         const std::function<bool(const Record&, int)>& isListed)
{
    ListBuilder list(session, &table.id, targetWwn, out);
    Record record;
    if (const int status = agtcfgXMGet(&record))
        return list.error(applicationError(status, "Could not get snmp config"));
    for (int entry = 0; entry < table.size; ++entry) {
        if (isListed && !isListed(record, entry))
            continue;
        auto keys = keysOf(session, targetWwn, table.id);
        set(session, *keys, table.index, entry + firstIndex(*session, table));
        list.add(std::move(keys));
    }
    // A table in which no entry is listed is answered with an error, not with an empty list.
    return list.size() ? list.finish(IfNone::NoEntries) : list.error(applicationError(0, "Zero objects found"));
}

bool isDefaultHost(std::string_view host)
{
    return host == agtcfg::noHost || host == "127.0.0.1";
}

// The search needs a text that ends in a null character, which a string_view does not promise,
// hence the copy.
bool hasOuterSpace(std::string_view text)
{
    std::string copy(text);
    const bool found = findSpace(copy.c_str());
    // A plain memset could be dropped by the compiler, as the copy is not read again.
    explicit_bzero(copy.data(), copy.size()); // it may be a password
    return found;
}

bool informsAreOn()
{
    int informs = 0;
    // If the type cannot be read, informs count as off.
    return snmpNotifyTypeGet(&informs) == 0 && informs;
}

agtcfg::Group groupFor(bool readOnly)
{
    return readOnly ? agtcfg::READ_ONLY : agtcfg::READ_WRITE;
}

// Any code other than READ_WRITE counts as read-only, so an unknown group is never shown as one
// that may write.
bool isReadOnly(int32_t group)
{
    return group != agtcfg::READ_WRITE;
}

const char* groupName(int32_t group)
{
    // The code is first reduced to one of the two known groups, so even an unknown number gets a
    // word.
    return wordOfValue(groups, groupFor(isReadOnly(group)));
}

std::optional<agtcfg::Group> groupNamed(std::string_view name)
{
    return valueOfWord(groups, name, Match::AnyCase);
}

} // namespace mox::snmp
