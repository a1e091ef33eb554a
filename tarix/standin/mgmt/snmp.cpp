// The SNMP agent.
#include <arpa/inet.h>
#include <strings.h>

#include <algorithm>
#include <optional>
#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/mgmt/snmp_agent.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

int MAX_USM_ENTRIES = 7;
int MAX_TRAPTARGET_ENTRIES = 7;

namespace {

SnmpAgent& agent()
{
    return model().part<SnmpAgent>();
}

// Depends on twelveUsers, so that must be set before the targets are reset. Entries past this
// count are neither reset nor searched for informs.
int targetCount()
{
    return agent().twelveUsers ? 6 : 7;
}

// Builds one row of the capability table. The list of traps must not be longer than the row's
// array, as the loop does not check it.
MibCapRow mib(const char* name, bool enabled, bool inAccessGateway, std::initializer_list<const char*> traps)
{
    auto row = usedMemory<MibCapRow>();
    snprintf(row.name, sizeof row.name, "%s", name);
    // Bit 0 of the mask stands for the MIB itself, and the traps follow from bit 1.
    row.mask = enabled;
    row.inAccessGateway = inAccessGateway;
    // Clears every name first, so that entries past the last trap have a null name whatever
    // usedMemory put there.
    for (auto& trap : row.traps)
        trap.name = nullptr;
    for (int entry = 0; const char* trap : traps) {
        row.traps[entry].name = trap;
        row.traps[entry].bit = 2u << entry;
        // An enabled MIB starts with all its traps on: three traps have the bits 2, 4 and 8, and
        // the mask becomes 15. A disabled one keeps the mask 0, though its traps still get their
        // bits.
        row.mask |= enabled ? row.traps[entry].bit : 0;
        ++entry;
    }
    return row;
}

void resetMibs()
{
    agent().mibs = {
        mib("FE-MIB", true, false, {}),
        mib("SWITCH-MIB", true, true, {"swFCPortScn", "swEventTrap", "swStateChangeTrap"}),
        mib("FA-MIB", true, true, {"connUnitStatusChange", "connUnitEventTrap", "connUnitPortStatusChange"}),
        mib("FICON-MIB", false, false, {"linkRNIDDeviceRegistration", "linkRLIRFailureIncident"}),
        mib("IF-MIB", true, true, {"linkDown", "linkUp"}),
        mib("T11-FC-ZONE-SERVER-MIB", true, false,
            {"t11ZsRequestRejectNotify", "t11ZsMergeFailureNotify", "t11ZsMergeSuccessNotify",
             "t11ZsDefZoneChangeNotify", "t11ZsActivateNotify"}),
    };
    // Row by row the choices match the MIBs, and setMibCapbyMask relies on the equal index. They
    // start with the same masks, and with severity -1 for each trap.
    agent().choices.assign(agent().mibs.size(), usedMemory<MibCapRow>());
    for (size_t row = 0; row < agent().mibs.size(); ++row) {
        agent().choices[row].mask = agent().mibs[row].mask;
        for (auto& trap : agent().choices[row].traps)
            trap.severity = -1;
    }
    // Row 1 is SWITCH-MIB and its trap 1 is swEventTrap, the one trap that setSevLevel accepts.
    // Reordering the table above would move this to another trap.
    agent().choices[1].traps[1].severity = 0;
}

// Also puts the port back to the usual one, whatever it was before.
void setRecipient(const agtcfg::Recipient& recipient, const char* host, int severity)
{
    agent().record.set(recipient.host, host);
    agent().record.set(recipient.port, agtcfg::usualTrapPort);
    agent().record.set(recipient.severity, severity);
}

void resetUsers()
{
    auto& record = agent().record;
    for (int entry = 0; entry < agtcfg::mostUsers; ++entry) {
        const auto user = agtcfg::user(entry);
        // Indexes in the record count from 1, entries from 0.
        record.set(user.usmIndex, entry + 1);
        record.set(user.group, agtcfg::usualGroup(entry));
        for (const auto& text : {user.name, user.authPassword, user.privPassword})
            record.set(text, "");
        record.set(user.authProtocol, agtcfg::NO_AUTH);
        record.set(user.privProtocol, agtcfg::NO_PRIV);
    }
    for (int entry = 0; entry < targetCount(); ++entry) {
        // Each target starts out with the user at its own position: target 0 refers to index 1,
        // which is user 0.
        record.set(agtcfg::target(entry).usmIndex, entry + 1);
        record.set(agtcfg::target(entry).informs, 0);
        setRecipient(agtcfg::target(entry).recipient, agtcfg::noHost, 0);
    }
}

// Resets the sections whose bits are set, and ~0u resets them all. The switches for traps and for
// version 1 and the trap filter belong to no section, so agtcfgDefault leaves them alone.
void resetSections(uint32_t sections)
{
    auto& record = agent().record;
    // The section bit is part of the loop condition, so without it the loop does not run at all.
    for (int entry = 0; sections & agtcfg::V1 && entry < agtcfg::communityCount; ++entry) {
        record.set(agtcfg::community(entry).name, "");
        record.set(agtcfg::community(entry).group, agtcfg::usualGroup(entry));
        setRecipient(agtcfg::community(entry).recipient, agtcfg::noHost, 0);
    }
    if (sections & agtcfg::V3)
        resetUsers();
    for (int entry = 0; sections & agtcfg::ACCESS_CONTROL && entry < agtcfg::accessCount; ++entry) {
        record.set(agtcfg::access(entry).host, agtcfg::noHost);
        record.set(agtcfg::access(entry).mayWrite, 1);
    }
    if (sections & agtcfg::SYSTEM) {
        record.set(agtcfg::description, "Fibre Channel Switch.");
        record.set(agtcfg::location, "End User Premise.");
        record.set(agtcfg::contact, "Field Support.");
        record.set(agtcfg::objectId, "1.3.6.1.4.1.32473.2.1");
    }
    if (sections & agtcfg::MIB_CAPABILITY)
        resetMibs();
    if (sections & agtcfg::AUDIT_INTERVAL)
        record.set(agtcfg::auditInterval, 60);
}

const PresetShare share(Stage::Settings, [](Preset preset) {
    // Must come before the reset, which asks targetCount() how many targets to fill.
    agent().twelveUsers = preset == Preset::Chassis;
    // Gives every section its defaults first; the lines below then change only what the preset
    // needs.
    resetSections(~0u);
    auto& record = agent().record;
    record.set(agtcfg::trapsEnabled, 1);
    record.set(agtcfg::v1Enabled, 1);
    record.set(agtcfg::trapFilter, "0,0;");
    record.set(agtcfg::community(0).name, "operations");
    record.set(agtcfg::community(3).name, "monitoring");
    setRecipient(agtcfg::community(3).recipient, "192.0.2.50", 3);
    record.set(agtcfg::access(0).host, "192.0.2.50");

    const auto admin = agtcfg::user(0);
    record.set(admin.name, "snmpadmin1");
    record.set(admin.authProtocol, 2);
    record.set(admin.authPassword, "Auth-Pass1");
    record.set(admin.privProtocol, 4);
    record.set(admin.privPassword, "Priv-Pass1");
    // This user keeps the reset's values for the rest: no authentication, no privacy and empty
    // passwords.
    record.set(agtcfg::user(3).name, "snmpuser1");
    setRecipient(agtcfg::target(0).recipient, "192.0.2.51", 2);
});

const ClassRights rights({"Zorvant_SNMP", "Zorvant_SNMPACL", "Zorvant_SNMPV1Account", "Zorvant_SNMPV1Trap",
                          "Zorvant_SNMPV3Account", "Zorvant_SNMPV3Trap", "Zorvant_SNMPMIBcapability",
                          "Zorvant_SNMPTRAPcapability"},
                         Context::Chassis,
                         {{"securityadmin", Access::Modify},
                          {"operator", Access::Observe},
                          {"basicswitchadmin", Access::Observe},
                          {"zoneadmin", Access::None}});

// Allows printable ASCII, from space to tilde. An empty name passes, as it has no character to
// object to.
bool isUsableName(std::string_view name)
{
    return std::ranges::none_of(name, [](unsigned char c) { return c < ' ' || c > '~'; });
}

std::optional<SnmpEngineIdEntry> parseEngineId(std::string_view text)
{
    SnmpEngineIdEntry entry{{}, 0};
    // An id of n bytes takes 3n - 1 characters, two digits each and colons between: "80:00:01" has
    // 8, and 8 % 3 is 2. Empty text leaves 0 and is refused. The second test keeps the loop from
    // writing past the id.
    if (text.size() % 3 != 2 || text.size() > 3 * sizeof entry.id)
        return {};
    for (size_t at = 0; at < text.size(); at += 3) {
        const std::string digits(text.substr(at, 2));
        // The digits are checked before std::stoi, which would throw on other letters and take a
        // sign or a leading space as part of a number.
        if (digits.find_first_not_of("0123456789abcdefABCDEF") != digits.npos || (at > 0 && text[at - 1] != ':'))
            return {};
        entry.id[entry.length++] = uint8_t(std::stoi(digits, nullptr, 16));
    }
    return entry;
}

// Does the work of a function that only copies a value.
template <typename Value>
int copyValue(const char* function, Value& to, const Value& from)
{
    // The caller passes its own __func__, so the call counts under the public function's name and
    // not under copyValue. If it fails, the target keeps its value.
    const Call call(function);
    if (!call.fails)
        to = from;
    return call.code;
}

} // namespace

int agtcfgXMGet(AgtCfgRecord* record)
{
    return copyValue(__func__, *record, agent().record);
}

int agtcfgXMSet(const AgtCfgRecord* record)
{
    return copyValue(__func__, agent().record, *record);
}

int agtcfgXMCheckSet(const AgtCfgRecord* record, int, char warning[256])
{
    const Call call(__func__);
    // A positive code is a warning and not a failure: the record is stored and the caller gets a
    // text as well. Only a negative code keeps the old record.
    if (call.code >= 0)
        agent().record = *record;
    if (call.code > 0)
        snprintf(warning, 256, "The manager's engine id is not set");
    return call.code;
}

int agtcfgDefault(uint32_t sections)
{
    const Call call(__func__);
    if (!call.fails)
        resetSections(sections);
    return call.code;
}

int snmp_ehcm_supported()
{
    const Call call(__func__);
    return call.fails ? call.code : agent().twelveUsers;
}

// Looks at both ends only: " ab" gives 1, while "a b" and an empty text give 0.
int findSpace(const char* text)
{
    const std::string_view whole = text;
    return whole.starts_with(' ') || whole.ends_with(' ');
}

int snmp_ipaddress_validate(const char* text)
{
    in6_addr address;
    return inet_pton(AF_INET, text, &address) == 1 || inet_pton(AF_INET6, text, &address) == 1 ? 0 : -1;
}

// Returns -1 if another community has the same name but a different group, with its entry in
// other; 1 if the name has unusable characters; otherwise 0. Sharing both name and group is
// allowed, which also keeps the entry from clashing with itself. Empty names never clash.
int checkDuplicateCommunity(const AgtCfgRecord* record, int entry, int* other)
{
    const auto own = agtcfg::community(entry);
    for (*other = 0; *other < agtcfg::communityCount; ++*other) {
        const auto one = agtcfg::community(*other);
        if (record->get(one.name) == record->get(own.name) && record->get(one.group) != record->get(own.group) &&
            !record->get(one.name).empty())
            return -1;
    }
    return !isUsableName(record->get(own.name));
}

int checkDuplicateUser(const AgtCfgRecord* record, int entry, int* other)
{
    const auto name = record->get(agtcfg::user(entry).name);
    // The entry itself must be skipped here, since names alone are compared and it would match
    // itself. Unlike with communities, empty names are compared too.
    for (*other = 0; *other < agtcfg::mostUsers; ++*other)
        if (*other != entry && record->get(agtcfg::user(*other).name) == name)
            return -1;
    return !isUsableName(name);
}

// Combines the informs of the targets in use with a bitwise or, so the result is nonzero as soon
// as one target has them.
void checkInforms_snmpv3(const AgtCfgRecord* record, int* someTargetHasInforms)
{
    const Call call(__func__);
    *someTargetHasInforms = 0;
    for (int entry = 0; entry < targetCount(); ++entry)
        *someTargetHasInforms |= record->get(agtcfg::target(entry).informs);
}

int snmpNotifyTypeGet(int* informs)
{
    return copyValue(__func__, *informs, agent().informs);
}

int snmpNotifyTypeSet(int informs)
{
    return copyValue(__func__, agent().informs, informs);
}

int snmpSecLevelGet(int* getLevel, int* setLevel)
{
    const Call call(__func__);
    if (!call.fails)
        *getLevel = agent().getLevel, *setLevel = agent().setLevel;
    return call.code;
}

int snmpSecLevelSet(int getLevel, int setLevel)
{
    const Call call(__func__);
    if (!call.fails)
        agent().getLevel = getLevel, agent().setLevel = setLevel;
    return call.code;
}

int snmpV3UserPaswdtypeSet(int encrypted)
{
    return copyValue(__func__, agent().encryptsPasswords, encrypted);
}

int snmpManagerEngineIdsGet(SnmpEngineIdEntry ids[agtcfg::mostUsers])
{
    const Call call(__func__);
    if (!call.fails)
        std::ranges::copy(agent().engineIds, ids);
    return call.code;
}

int snmpManagerEngineIdsSet(const SnmpEngineIdEntry ids[agtcfg::mostUsers])
{
    const Call call(__func__);
    // Reads a full mostUsers entries, so the caller's array must not be shorter.
    if (!call.fails)
        std::copy_n(ids, agtcfg::mostUsers, agent().engineIds.begin());
    return call.code;
}

int validateEngineID(const char* text)
{
    return parseEngineId(text) ? 0 : -1;
}

int convertStringtoEngineID(const char* text, SnmpEngineIdEntry* out)
{
    // Parsed before the call is counted, so a malformed text returns -1 without reaching copyValue
    // and leaves the output alone.
    const auto entry = parseEngineId(text);
    return entry ? copyValue(__func__, *out, *entry) : -1;
}

void convertEngineIDtoString(const SnmpEngineIdEntry* entry, char* text, int size)
{
    *text = '\0';
    // The bytes 0x80 and 0x00 become "80:00". snprintf returns the length it wanted to write, so
    // used can go past size when the text is cut; the loop then ends, before size - used could
    // turn negative.
    for (int i = 0, used = 0; i < entry->length && i < int(sizeof entry->id) && used < size; ++i)
        used += snprintf(text + used, size - used, i ? ":%02x" : "%02x", entry->id[i]);
}

void getMibCapInitCount(int* rows)
{
    const Call call(__func__);
    *rows = int(agent().mibs.size());
}

// Hands out the model's own rows and not a copy, so later changes show through the pointer.
// getMibCapInitCount tells how many there are.
const MibCapRow* getMibCapStructure()
{
    const Call call(__func__);
    return call.fails ? nullptr : agent().mibs.data();
}

// These rows may be changed by the caller, but a new mask has no effect on the MIBs until the row
// goes to setMibCapbyMask.
MibCapRow* getKeyInfo()
{
    const Call call(__func__);
    return call.fails ? nullptr : agent().choices.data();
}

// Finds the MIB from the row's position, so the pointer must point into the array from getKeyInfo;
// a copy of a row will not do. Only the mask is taken over.
int setMibCapbyMask(const MibCapRow* row)
{
    const Call call(__func__);
    if (!call.fails)
        agent().mibs.at(row - agent().choices.data()).mask = row->mask;
    return call.code;
}

// Ignores case and returns the spelling of the table. The pointer leads into the model's row, or
// to the fixed text when no MIB matches.
const char* getMibName(const char* name)
{
    const Call call(__func__);
    for (const auto& one : agent().mibs)
        if (strcasecmp(one.name, name) == 0)
            return one.name;
    return "NO-MIB";
}

// Accepts a single pair of MIB and trap, in either case of letters. The level is not looked at or
// stored.
int setSevLevel(const char* mibAndTrap, int)
{
    const Call call(__func__);
    return call.fails || strcasecmp(mibAndTrap, "SWITCH-MIB swEventTrap") != 0 ? -1 : 0;
}
