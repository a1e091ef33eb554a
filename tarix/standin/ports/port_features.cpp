/*
 * Switches single features of ports on and off, checks such changes in advance, and reports the
 * state of ports. Plain features go through turn, those that affect the link through turnForLink,
 * and wouldTurn answers the same question without changing anything. The bits live in the
 * configuration words, further values in the PortSettings, and the reason and flags for a disabled
 * port in its record. Changes take hold in the model at once, so portcfg_commit has nothing left
 * to apply. Helpers take the name of the public function, because __func__ inside them would be
 * their own.
 */
#include "tarix/port_features.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/logging/logs.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

// Turns a feature of a port on or off. Turning it on needs the capability.
int turn(const char* function, int port, PortBits setting, int on, PortBits capability = {})
{
    return configure(function, port, [&](Port& found) {
        // The value is checked before the capability. Turning off skips the capability test, so a
        // feature can be cleared on a port that does not support it.
        if (on != 0 && on != 1)
            return invalidValue;
        return on && !can(found, capability) ? notSupported : setBits(found, setting, on != 0);
    });
}

// The same for a feature that affects the port's link.
int turnForLink(const char* function, int port, PortBits setting, int on)
{
    // One lock spans both steps, so no other holder of the mutex can come between the changed bit
    // and the link update.
    const std::lock_guard lock(mutex());
    const int code = turn(function, port, setting, on);
    // Errors and unchanged settings leave the link alone, as just a real change returns 0.
    if (code == 0)
        updateLink(port);
    return code;
}

int wouldTurn(const char* function, int port, PortBits setting, int on, PortBits capability = {})
{
    return configure(function, port, [&](const Port& found) {
        // Reports a missing capability first, then a setting that is already as wanted, and 0 if
        // there is something to change. A value other than 0 counts as on here, whereas turn
        // accepts just 0 and 1.
        return on && !can(found, capability) ? notSupported : has(found, setting) == (on != 0) ? unchanged : 0;
    });
}

int limitRate(Port& port, int speedCode)
{
    constexpr int highestCode = 23;
    if (!can(port, PortCapability::rateLimit))
        return notSupported;
    if (speedCode < 0 || speedCode > highestCode)
        return invalidValue;
    // The code is split because its bits lie in two separate fields: 23 becomes 7 in the low one
    // and 1 in the high one. Code 0 clears both, which is how portCfgQosPortAudit lifts the limit.
    setNumber(port, PortConfig::rateLimitLow, speedCode % 16);
    setNumber(port, PortConfig::rateLimitHigh, speedCode / 16);
    return 0;
}

// Shared by portCfgNonDfe and portCfgNonDfeAudit. SIGNAL_READ leaves the setting alone,
// SIGNAL_ENABLE sets it and other modes clear it. The output shows the state after that.
int nonDfe(const char* function, int port, int mode, int* out)
{
    return configure(function, port, [&](const Port& found) {
        bool& isOn = settingsOf(found).withoutEqualizer;
        if (mode != SIGNAL_READ)
            isOn = mode == SIGNAL_ENABLE;
        *out = isOn;
        return 0;
    });
}

std::vector<int> octetOf(int port)
{
    std::vector<int> members;
    // Rounds down to the first number of the group. If portsOfOctet is 8, port 13 belongs to 8 to
    // 15. Numbers without a port in the model are left out, so the result can be shorter than a
    // full group.
    const int first = port - port % portsOfOctet;
    for (int member = first; member < first + portsOfOctet; member++)
        if (model().ports.contains(member))
            members.push_back(member);
    return members;
}

constexpr int servers = 6;

// Each server has two bits in word 3, counted from server 1: that one uses bits 8 and 9, server 6
// bits 18 and 19. Callers check the range first, since other numbers would reach foreign bits.
PortBits accessBits(int server)
{
    return {3, 0x3u << (6 + 2 * server)};
}

} // namespace

int portcfg_commit()
{
    const Call call(__func__);
    // Leaves a note of the commit and nothing more, because the setters have already written to
    // the model.
    if (!call.fails)
        note(Event::Committed, "ports");
    return call.code;
}

int portCfgDefault(int port, PortConfigText*, int isGePort, int, int, int)
{
    // GE ports take a separate path and skip everything below.
    if (isGePort)
        return resetGePort(port);
    return configure(__func__, port, [&](Port& found) {
        PortSettings& settings = settingsOf(found);
        found.configuration = usualConfiguration;
        found.speed = model().chassis.speed;
        // Latency and octet combination survive the reset, and the other fields return to their
        // defaults. The combination is shared by the whole octet, so resetting it on one port
        // would set that port apart from its neighbours. Both old values are read before the
        // assignment overwrites them.
        settings = {.latency = settings.latency, .octetCombination = settings.octetCombination};
        setDport(port, false);
        // Comes after the bits, settings and D_Port state are reset, so that the link follows from
        // the defaults.
        updateLink(port);
        return 0;
    });
}

void port_audit_log(int entry, int port)
{
    const Call call(__func__);
    // The note is made for every entry, whether or not the call fails. An NPIV entry also leads to
    // a message in the log.
    note(Event::Raised, "audit port " + std::to_string(port) + " entry " + std::to_string(entry));
    if (entry == PORT_AUDIT_NPIV)
        logOwnMessage(PORT_NPIV_CHANGED, port);
}

int portCfgEportAudit(int port, int disable, int)
{
    // Positive codes become 0 and negative ones are kept, so the caller sees either success or an
    // error.
    return std::min(turnForLink(__func__, port, PortConfig::eportDisabled, disable), 0);
}

int portCfgIslInteropAudit(int port, int enable)
{
    return turn(__func__, port, PortConfig::islReady, enable);
}

int portCfgTrunkPortAudit(int port, int enable, PortConfigText*)
{
    return turnForLink(__func__, port, PortConfig::trunking, enable);
}

int portCfgCreditRecoveryPort(int port, int disable)
{
    return configure(__func__, port, [&](Port& found) {
        // The stored bit is inverted, so disabling sets it. Unlike with turn, the capability is
        // needed in both directions.
        return can(found, PortCapability::creditRecovery) ? setBits(found, PortConfig::noCreditRecovery, disable != 0)
                                                          : notSupported;
    });
}

int fportCreditRecovery(SwitchHandle, int port)
{
    return configure(__func__, port, [&](const Port& found) {
        // The setting alone is not enough: a port that is offline reports 0 even if recovery is
        // allowed.
        return int(isOnline(port) && !has(found, PortConfig::noCreditRecovery));
    });
}

int portCfgSetNPIVPort(int port, int enable, int)
{
    return configure(__func__, port, [&](Port& found) {
        if (!can(found, PortCapability::npiv))
            return notSupported;
        // Records that NPIV was chosen explicitly, even when it is being switched off. The first
        // such choice therefore changes a bit although npiv itself may stay the same.
        return anyChange(setBits(found, PortConfig::npivChosen, true), setBits(found, PortConfig::npiv, enable != 0));
    });
}

int portCfgSetNpivLimit(int port, int logins, PortConfigText* message)
{
    return configure(__func__, port, [&](const Port& found) {
        // Both ends of the range are allowed. The message is written just for a refused number, so
        // on success the caller's text stays as it was.
        if (logins >= 1 && logins <= 255)
            return store(settingsOf(found).loginLimit, logins);
        snprintf(message->text, sizeof message->text, "A port takes 1 to 255 logins");
        return invalidValue;
    });
}

int fportGetNpivLimit(SwitchHandle, int port)
{
    return configure(__func__, port, [](const Port& found) { return settingsOf(found).loginLimit; });
}

int portCfgQosPortAudit(int port, int action, int speedCode)
{
    return configure(__func__, port, [&](Port& found) {
        // One entry point serves three features, picked by the action. Switching the rate limit
        // off ignores the given speed code and passes 0.
        if (action == RATE_LIMIT_ON || action == RATE_LIMIT_OFF)
            return limitRate(found, action == RATE_LIMIT_ON ? speedCode : 0);
        if (action == CSCTL_ON || action == CSCTL_OFF)
            return can(found, PortCapability::csctl) ? setBits(found, PortConfig::csctl, action == CSCTL_ON)
                                                     : notSupported;
        if (!can(found, PortCapability::qos))
            return notSupported;
        // What is left after the two groups above counts as QoS, and every such action but QOS_OFF
        // turns it on.
        settingsOf(found).qos = action != QOS_OFF;
        return 0;
    });
}

int portQos_state(int port)
{
    return configure(__func__, port, [](const Port& found) { return int(settingsOf(found).qos); });
}

int portCfgAutoDisable(int port, int action, int events, int* isOn, int* eventsOut)
{
    constexpr int allEvents = 0x1f;
    return configure(__func__, port, [&](Port& found) {
        // Five event bits exist, so 0x20 or higher is refused, even for an action that does not
        // use the events.
        if (events & ~allEvents)
            return invalidValue;
        // AUTO_DISABLE_EVENTS replaces the set of events and leaves the feature as it is. Of the
        // other actions AUTO_DISABLE_ON enables it and the rest disable it. The outputs are read
        // afterwards and so show the new state.
        const int code = action == AUTO_DISABLE_EVENTS
                             ? setNumber(found, PortConfig::autoDisableEvents, events)
                             : setBits(found, PortConfig::autoDisable, action == AUTO_DISABLE_ON);
        *isOn = has(found, PortConfig::autoDisable);
        *eventsOut = int(PortConfig::autoDisableEvents.numberIn(found.configuration.data()));
        return code;
    });
}

int fportGetDisableReasonStr(SwitchHandle, int port, char text[256])
{
    return configure(__func__, port, [&](const Port&) {
        const uint32_t reason = recordOf(port).disableReason;
        // A reason given in the user's own words also reads as "None" here. Those words come from
        // portGetDisableReasonUsrStr.
        snprintf(text, 256, "%s",
                 reason == 0 || reason == DISABLED_BY_USERS_WORDS ? "None" : "Fenced by the monitoring suite");
        return 0;
    });
}

void portGetDisableReasonUsrStr(int port, char* text, int length)
{
    configure(__func__, port, [&](const Port& found) {
        // The length does not count the end mark, so the buffer needs length + 1 bytes.
        snprintf(text, length + 1, "%s", settingsOf(found).disableReason.c_str());
        return 0;
    });
}

int portSetDisableReason(int port, const char* text)
{
    return configure(__func__, port, [&](const Port& found) {
        settingsOf(found).disableReason = text;
        // Keeps the code in step with the words: an empty text takes the reason away. The text is
        // dereferenced, so it must not be null.
        recordOf(port).disableReason = *text ? DISABLED_BY_USERS_WORDS : 0;
        return 0;
    });
}

int fportCfgPersistent(SwitchHandle, int port, int disable)
{
    // Stores the flag alone. The port's record and link are left as they are, unlike in
    // portDecommissionRequest.
    return configure(__func__, port,
                     [&](const Port& found) { return store(settingsOf(found).persistentlyDisabled, disable != 0); });
}

int fportCfgDoPersistentDisableReasonSet(SwitchHandle, int port, int reason)
{
    return configure(__func__, port, [&](const Port&) {
        // Replaces the code but keeps the words that a user may have stored earlier.
        recordOf(port).disableReason = reason;
        return 0;
    });
}

int portDecommissionRequest(int port, int, int)
{
    return configure(__func__, port, [&](const Port& found) {
        // An offline port is refused before anything is changed. printPortDecommissionErrorStr
        // relies on this code for its text.
        if (!isOnline(port))
            return notSupported;
        settingsOf(found).persistentlyDisabled = true;
        // The record has to say DISABLED before updateLink runs, so that the link is worked out
        // from the new state. The owner's dashboard is told last, if that switch is found.
        recordOf(port).flags |= PortRecord::DISABLED;
        updateLink(port);
        if (auto* owner = findSwitch(ownerOf(port)))
            owner->part<Dashboard>().decommissionedPorts.insert(port);
        return 0;
    });
}

void printPortDecommissionErrorStr(int code, char* text, int size)
{
    const Call call(__func__);
    snprintf(text, size, "%s", code == notSupported ? "The port is not online" : "The port was not decommissioned");
}

int portCfgGetOctetSpeedCombo(int port, int)
{
    return configure(__func__, port, [](const Port& found) { return settingsOf(found).octetCombination; });
}

int portCfgOctetSpeedCombo(int port, int combination, PortConfigText*, int)
{
    return configure(__func__, port, [&](const Port& found) {
        if (combination < 0 || combination > 2)
            return invalidValue;
        // Compared before the loop, which also writes to this port and would make the answer true
        // every time. The result speaks for this port alone, even if other members changed.
        const bool isSame = settingsOf(found).octetCombination == combination;
        // The combination belongs to the whole octet, so all its members are kept equal. The
        // lookup by at() cannot fail, as octetOf returns just ports that exist.
        for (const int member : octetOf(port))
            settingsOf(model().ports.at(member)).octetCombination = combination;
        return isSame ? unchanged : 0;
    });
}

int fportGetQPorts(SwitchHandle, int port, int members[portsOfOctet], int* count)
{
    return configure(__func__, port, [&](const Port& found) {
        // Ports without octets give -1 and leave the outputs alone. Otherwise members needs room
        // for portsOfOctet entries, and the count is how far the copy advanced.
        if (can(found, PortCapability::noOctets))
            return -1;
        *count = int(std::ranges::copy(octetOf(port), members).out - members);
        return 0;
    });
}

int fportEncCompStatus(SwitchHandle, int port, EncCompStatus* status)
{
    return configure(__func__, port, [&](const Port& found) {
        // Configured and active are reported apart. A feature is active just on an online E_Port,
        // so encryption set on an offline port reads as configured but not active. The speed code
        // is -1 if neither feature is configured.
        const bool joinsSwitches = isOnline(port) && recordOf(port).kind & PortRecord::E_PORT;
        const bool encrypts = has(found, PortConfig::encryption);
        const bool compresses = has(found, PortConfig::compression);
        *status = {encrypts, encrypts && joinsSwitches, compresses, compresses && joinsSwitches,
                   encrypts || compresses ? settingsOf(found).speedCode : -1};
        return 0;
    });
}

int portCfgValidateEncrSupport(int)
{
    // The answer depends on the call alone and not on what a port can do.
    const Call call(__func__);
    return call.code;
}

int portCfgValidateEncryptPort(int port, int enable)
{
    return wouldTurn(__func__, port, PortConfig::encryption, enable);
}

int portCfgEncryptPort(int port, int enable)
{
    return turn(__func__, port, PortConfig::encryption, enable);
}

int portCfgValidateCompressPort(int port, int enable)
{
    return wouldTurn(__func__, port, PortConfig::compression, enable);
}

int portCfgCompressPort(int port, int enable)
{
    return turn(__func__, port, PortConfig::compression, enable);
}

int tqRfmEcbManageFltrs(int, int, int port, int enable)
{
    const Call call(__func__);
    if (!call.fails)
        note(Event::Sent, "flow filters " + std::to_string(port) + (enable ? " on" : " off"));
    return call.code;
}

int portCfgFwdErrCorrection(int port, int, int* correction, int, int* negotiation, int)
{
    // Reports the settings as configured, whereas fportFECState also asks whether the port is
    // online and capable.
    return configure(__func__, port, [&](const Port& found) {
        *correction = !has(found, PortConfig::noErrorCorrection);
        *negotiation = has(found, PortConfig::trainingSignal);
        return 0;
    });
}

int fportFECState(SwitchHandle, int port)
{
    return configure(__func__, port, [&](const Port& found) {
        return int(isOnline(port) && can(found, PortCapability::errorCorrection) &&
                   !has(found, PortConfig::noErrorCorrection));
    });
}

int fportGetFecState(SwitchHandle handle, int port)
{
    const Call call(__func__);
    return call.fails ? call.code : fportFECState(handle, port);
}

int portCfgNonDfe(int port, int mode, int* out)
{
    return nonDfe(__func__, port, mode, out);
}

int portCfgNonDfeAudit(int port, int mode, int* out)
{
    return nonDfe(__func__, port, mode, out);
}

int portCfgGetFillword(int port, FillWordSetting* out, PortConfigText*)
{
    *out = usedMemory<FillWordSetting>();
    // The whole output was filled beforehand, so fields other than fillWord hold that filling, and
    // so does fillWord if the read fails.
    return readBack(__func__, port, &PortSettings::fillWord, &out->fillWord);
}

int portCfgFaultDelay(int port, int enable, PortConfigText*)
{
    return turn(__func__, port, PortConfig::faultDelay, enable);
}

int portCfgLossSig(int port, int mode)
{
    return configure(__func__, port, [&](Port& found) {
        if (mode < 0 || mode > 2)
            return invalidValue;
        // The two bits exclude each other: 1 sets the fixed one, 2 the one for all, and 0 clears
        // both.
        return anyChange(setBits(found, PortConfig::signalTimeoutFixed, mode == 1),
                         setBits(found, PortConfig::signalTimeoutAll, mode == 2));
    });
}

int portCfgValidateMirrorPort(int port, int mirror, int)
{
    return wouldTurn(__func__, port, PortConfig::mirror, mirror, PortCapability::mirror);
}

int fportAppHeader(SwitchHandle, int port, int enable, char* text, int size)
{
    // Written before the outcome is known, so the text is there even on success and the result has
    // to decide whether it applies.
    snprintf(text, size, "This port cannot add application headers");
    // Errors below -1 are raised to -1, while 0 and positive codes pass unchanged.
    return std::max(turn(__func__, port, PortConfig::applicationHeader, enable, PortCapability::applicationHeader), -1);
}

int portCfgTdzPort(int port, int enable)
{
    return turn(__func__, port, PortConfig::targetZoning, enable);
}

int portCfgFShooterPort(int port, int enable)
{
    return turn(__func__, port, PortConfig::sim, enable);
}

int portCfgCleanAddress(int port, int enable)
{
    return turn(__func__, port, PortConfig::cleanAddress, enable);
}

int portCfgCongestionSignal(int port, int enable)
{
    return turn(__func__, port, PortConfig::congestionSignal, enable, PortCapability::congestionSignal);
}

int portCfgRSCN(int port, int suppress)
{
    return turn(__func__, port, PortConfig::noStateChanges, suppress);
}

int portCfgMsAclGetAccessFromBm(const uint32_t configuration[4], int server)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Reads from the words the caller brings, not from the model. All four are needed, because the
    // access bits lie in the last one.
    return server >= 1 && server <= servers ? int(accessBits(server).numberIn(configuration)) : ACCESS_INVALID;
}

int msacl_parseAccess(const char* text, int)
{
    // The position in this list is the access number, so the order must not change: "read-only"
    // gives 2. An unknown word gives 4, one past the last, and the comparison is exact, including
    // case.
    constexpr std::string_view names[] = {"read-write", "write-only", "read-only", "no-access"};
    return int(std::ranges::find(names, text) - names);
}

int portCfgMsAcl(int port, int server, int access)
{
    return configure(__func__, port, [&](Port& found) {
        // Checks the server before accessBits shifts by it. Server 2 with access 3 sets bits 10
        // and 11 of word 3, where portCfgMsAclGetAccessFromBm finds them again.
        const bool isValid = server >= 1 && server <= servers && access >= 0 && access < ACCESS_INVALID;
        return isValid ? setNumber(found, accessBits(server), access) : invalidValue;
    });
}
