// FactoryReset: returns the switch to the factory's configuration, and reboots it once the reply has had time to reach
// the client.
#include "providers/operations/system/factory_reset.h"

#include "core/kit/list_values.h"
#include "core/kit/method_objects.h"
#include "platform/events.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "providers/operations/system/classes.h"
#include "tarix/config_transfer.h"
#include "tarix/ham.h"

using namespace mox;

std::chrono::milliseconds mox::timeToAnswerReset = std::chrono::seconds(5);

namespace {

// A kind of reset, with the only word that its list accepts.
struct Kind {
    const MOX_PropertyDesc& list;
    const char* verb;
    std::string_view word;
    FactoryResetFlag flag;
};
constexpr Kind clearing{ZORVANT_FACTORYRESET_CLEARFEATURES_ID, "clear", "all", RESET_CLEAR_ALL};
constexpr Kind keeping{ZORVANT_FACTORYRESET_KEEPFEATURES_ID, "keep", "ip", RESET_KEEP_IP};
constexpr Kind setting{ZORVANT_FACTORYRESET_SETFEATURES_ID, "set", "security-default", RESET_SECURITY_DEFAULTS};

constexpr Word<> refusals[] = {
    {"Failed to configure switch with secured ciphers and protocol", RESET_NO_SECURE_CIPHERS},
    {"Another factoryreset session is in progress. Exiting", RESET_ALREADY_RUNNING},
    {"Cannot create factoryreset lock file.", RESET_LOCK_NOT_WRITTEN},
    {"Cannot create factoryreset lock file.", RESET_LOCK_NOT_OPENED},
    {"HA state is not in sync. Aborting factory reset operation", RESET_NOT_IN_SYNC},
    {"init failed", RESET_NOT_INITIALISED},
    {"All logical switches must be disabled to execute this command. You must first disable individual switches using "
     "the \"switchDisable\" or use \"chassisdisable\" command to affect all switches.",
     RESET_SWITCH_ENABLED},
};

const Kind& kindOf(const MOX_Instance& object)
{
    const bool clears = find(object, clearing.list);
    const bool keeps = find(object, keeping.list);
    const bool sets = find(object, setting.list);
    if (sets && (clears || keeps))
        fail(MOX_INVALID_PARAMETER, "Operation not supported - Set is not supported with clear or keep features.");
    if (!sets && !clears && !keeps)
        fail(MOX_INVALID_PARAMETER, "No feature given");
    if (clears && keeps)
        fail(MOX_INVALID_PARAMETER, "Operation not supported - Both clear and keep features specified.");
    return clears ? clearing : keeps ? keeping : setting;
}

FactoryResetFlag flagOf(const MOX_Instance& object)
{
    const Kind& kind = kindOf(object);
    const auto entries = mapsOf(*find(object, kind.list));
    if (entries.empty() || textOfEntry(entries[0]).empty())
        fail(MOX_INVALID_PARAMETER, format("No argument in %s feature", kind.verb));
    if (std::ranges::any_of(entries, [](const auto& entry) { return idOfEntry(entry) != "feature"; }))
        fail(MOX_INVALID_PARAMETER, "invalid property name");
    if (std::ranges::any_of(entries, [&](const auto& entry) { return textOfEntry(entry) != kind.word; }))
        fail(MOX_INVALID_PARAMETER, format("Invalid argument in %s feature", kind.verb));
    if (kind.flag == RESET_CLEAR_ALL && entries.size() > 1)
        fail(MOX_INVALID_PARAMETER, "conflicting argument in clear feature");
    return kind.flag;
}

MOX_Result failureOf(int answer)
{
    const auto unknown = format("Factoryreset operation failed with code %d", answer);
    return failure(answer == RESET_NO_SECURE_CIPHERS ? answer : MOX_INVALID_PARAMETER,
                   wordOfValue(refusals, answer, unknown.c_str()));
}

bool hasStandbyInStep()
{
    constexpr int inStep = HAM_STANDBY_UP | HAM_SYNCHRONIZED;
    const int status = getHAMStat();
    return status >= 0 && (status & inStep) == inStep;
}

bool startReboot()
{
    if (slotBasedSwitch() != 0 && hasStandbyInStep())
        return startLater(timeToAnswerReset, {"/tarix/cliexec/chassisreboot", "-m", "-f"});
    return startLater(timeToAnswerReset, {"/tarix/cliexec/reboot", "-s", "-c", "-r", "ChassisConfig"});
}

} // namespace

MOX_Result mox::mox_FactoryReset(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    openEventLog();
    const auto input = firstInput(session, operation, ZORVANT_FACTORYRESET_ID.name);
    if (!input.object)
        return input.result;
    const auto flag = flagOf(*input.object);
    const CallerEnvironment caller(*session);
    const int answer = [&] {
        const ChildSection waitsForTools;
        return withCaller([&] { return factory_reset(flag); });
    }();
    if (answer == RESET_NEEDS_HTTPS_RESTART) {
        return startLater({}, {"/tarix/rbin/cipherutil", "restarthttps"})
                   ? success()
                   : failure(MOX_FAILED, "The security defaults are set, but HTTPS could not be restarted");
    }
    if (answer != RESET_NEEDS_REBOOT)
        return failureOf(answer);
    if (!startReboot())
        return failure(
            MOX_SUCCESS,
            "Factoryreset operation is completed successfully, but failed to reboot. Reboot system manually");
    addStatusResult(session, targetWwn, *operation, ZORVANT_FACTORYRESETSTATUS_ID,
                    ZORVANT_FACTORYRESETSTATUS_FACTORYRESETSTATUSMESSAGE_ID,
                    "Factoryreset operation is completed successfully.");
    return success();
}
