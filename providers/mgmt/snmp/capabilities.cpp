// Which MIBs and traps of the SNMP agent are switched on. Changes are made in the platform's own table, so all checks
// come first, and a change that cannot be committed is undone.
#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/text/words.h"
#include "providers/mgmt/snmp/agent.h"

namespace mox::snmp {
namespace {

constexpr char unknownMib[] = "MIB name is not exist";
constexpr char noSeverity[] = "N/A";
constexpr char notCommitted[] = "error setting SNMP mibcapability";

constexpr Word<> mibTrapSeverityNames[] = {
    {"none", 0}, {"critical", 1}, {"error", 2}, {"warning", 3}, {"informational", 4}};

// The only trap whose severity can be set.
constexpr char eventTrap[] = "swEventTrap";

constexpr const char* fixedTraps[] = {"t11ZsRequestRejectNotify", "t11ZsMergeFailureNotify", "t11ZsMergeSuccessNotify",
                                      "t11ZsDefZoneChangeNotify", "t11ZsActivateNotify"};

struct Mib {
    std::string_view name() const { return textOfField(definition.name); }

    const MibCapRow& definition;
    MibCapRow& choice;
};

struct Trap {
    std::string_view name() const { return mib.definition.traps[entry].name; }
    uint32_t bit() const { return mib.definition.traps[entry].bit; }
    int32_t& severity() const { return mib.choice.traps[entry].severity; }

    Mib mib;
    size_t entry;
};

std::vector<Mib> listedMibs()
{
    int rows = 0;
    getMibCapInitCount(&rows);
    const MibCapRow* definitions = getMibCapStructure();
    MibCapRow* choices = getKeyInfo();
    if (!definitions || !choices)
        fail(MOX_FAILED, notReadable);
    const bool gateway = inAccessGatewayMode();
    std::vector<Mib> mibs;
    for (int row = 0; row < rows; ++row) {
        if (!gateway || definitions[row].inAccessGateway)
            mibs.push_back({definitions[row], choices[row]});
    }
    return mibs;
}

std::vector<Trap> listedTraps()
{
    std::vector<Trap> traps;
    for (const auto& mib : listedMibs()) {
        for (size_t entry = 0; entry < std::size(mib.definition.traps); ++entry) {
            if (mib.definition.traps[entry].name)
                traps.push_back({mib, entry});
        }
    }
    return traps;
}

template <typename Row>
Row named(const ObjectRequest& request, const std::vector<Row>& rows, std::string_view name, const char* unknown)
{
    for (const auto& row : rows) {
        if (matchesWord(name, row.name(), Match::AnyCase))
            return row;
    }
    refuseObject(request, -1, unknown);
}

Trap trapNamed(const ObjectRequest& request, std::string_view name)
{
    return named(request, listedTraps(), name, "TRAP name is not exist");
}

std::optional<bool> statusOf(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    const auto status = findInteger(instance, descriptor);
    return status == 0 || status == 1 ? std::optional(status == 1) : std::nullopt;
}

void mox_fill_mibcapability(MOX_Instance& instance, const Mib& mib)
{
    setIfAsked(instance, ZORVANT_SNMPMIBCAPABILITY_MIBNAME_ID, mib.name());
    setIfAsked(instance, ZORVANT_SNMPMIBCAPABILITY_MIBSTATUS_ID, (mib.choice.mask & MibCapRow::enabled) != 0);
}

void mox_fill_trapcapability(MOX_Instance& instance, const Trap& trap)
{
    setIfAsked(instance, ZORVANT_SNMPTRAPCAPABILITY_TRAPNAME_ID, trap.name());
    setIfAsked(instance, ZORVANT_SNMPTRAPCAPABILITY_TRAPSTATUS_ID, (trap.mib.choice.mask & trap.bit()) != 0);
    setIfAsked(instance, ZORVANT_SNMPTRAPCAPABILITY_SEVERITY_ID,
               wordOfValue(mibTrapSeverityNames, trap.severity(), noSeverity));
}

bool commitMask(const Mib& mib, uint32_t mask)
{
    const uint32_t before = std::exchange(mib.choice.mask, mask);
    const bool committed = setMibCapbyMask(&mib.choice) == 0;
    if (!committed)
        mib.choice.mask = before;
    return committed;
}

bool commitSeverity(const Trap& trap, int32_t level)
{
    const bool committed = setSevLevel(format("%s %s", "SWITCH-MIB", eventTrap).c_str(), level) != -1;
    if (committed)
        trap.severity() = level;
    return committed;
}

std::optional<int32_t> requestedSeverity(const ObjectRequest& request, std::string_view trapName)
{
    const auto* given = find(request.instance, ZORVANT_SNMPTRAPCAPABILITY_SEVERITY_ID);
    if (!given)
        return std::nullopt;
    if (!matchesWord(trapName, eventTrap, Match::AnyCase)) {
        if (textOf(*given) == noSeverity) // as a Get shows it
            return std::nullopt;
        refuse(request, "Invalid Trap name to set severity level");
    }
    const auto level = valueOfWord(mibTrapSeverityNames, textOf(*given), Match::AnyCase);
    if (!level)
        refuse(request, "Invalid severity level");
    return level;
}

void changeTrap(const ObjectRequest& request, const Trap& trap, std::optional<bool> status,
                std::optional<int32_t> severity)
{
    if (status && !(trap.mib.definition.mask & MibCapRow::enabled))
        refuseObject(request, -1, "Enable the corresponding MIB capability first");
    if (severity && status == false)
        refuse(request, "Severity is not applicable, while disabling swEventTrap");
    const uint32_t mask = trap.mib.choice.mask;
    if (severity && !status && !(mask & trap.bit()))
        refuse(request, "Enable the swEventTrap First");

    const int32_t severityBefore = trap.severity();
    if (severity && !commitSeverity(trap, *severity))
        refuse(request, notCommitted);
    if (status && !commitMask(trap.mib, *status ? mask | trap.bit() : mask & ~trap.bit())) {
        if (severity)
            commitSeverity(trap, severityBefore);
        refuse(request, notCommitted);
    }
}

} // namespace
} // namespace mox::snmp

using namespace mox::snmp;

MOX_Result mox::mox_GetSNMPMIBcapabilityInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = requiredKeyText(request, ZORVANT_SNMPMIBCAPABILITY_MIBNAME_ID, "cannot find parameter:MIBName");
    mox_fill_mibcapability(*instance, named(request, listedMibs(), name, unknownMib));
    return success();
}

MOX_Result mox::mox_EnumerateSNMPMIBcapabilityInstance(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    for (const auto& mib : listedMibs())
        mox_fill_mibcapability(list.add(), mib);
    return list.finish(IfNone::NoEntries);
}

// Switches a MIB on or off. In both cases all its traps are off afterwards.
MOX_Result mox::mox_SetSNMPMIBcapabilityInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const std::string name(
        requiredKeyText(request, ZORVANT_SNMPMIBCAPABILITY_MIBNAME_ID, "cannot find parameter: MIB Name")
            .substr(0, 50));
    const auto status = statusOf(*instance, ZORVANT_SNMPMIBCAPABILITY_MIBSTATUS_ID);
    if (orEmpty(getMibName(name.c_str())) == "NO-MIB" || !status)
        refuseObject(request, -1, unknownMib);
    if (!commitMask(named(request, listedMibs(), name, unknownMib), *status ? MibCapRow::enabled : 0))
        refuse(request, notCommitted);
    return success();
}

MOX_Result mox::mox_GetSNMPTRAPcapabilityInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name =
        requiredKeyText(request, ZORVANT_SNMPTRAPCAPABILITY_TRAPNAME_ID, "cannot find parameter:TRAPName");
    mox_fill_trapcapability(*instance, trapNamed(request, name));
    return success();
}

MOX_Result mox::mox_EnumerateSNMPTRAPcapabilityInstance(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    for (const auto& trap : listedTraps())
        mox_fill_trapcapability(list.add(), trap);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_SetSNMPTRAPcapabilityInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto name =
        requiredKeyText(request, ZORVANT_SNMPTRAPCAPABILITY_TRAPNAME_ID, "cannot find parameter: TRAP Name");
    if (std::ranges::any_of(fixedTraps, [&](const char* fixed) { return matchesWord(name, fixed, Match::AnyCase); }))
        refuse(request, "PATCH operation is not supported for this trap");
    const auto status = statusOf(*instance, ZORVANT_SNMPTRAPCAPABILITY_TRAPSTATUS_ID);
    const auto severity = requestedSeverity(request, name);
    if (status || severity)
        changeTrap(request, trapNamed(request, name), status, severity);
    return success();
}
