#include "providers/mgmt/interfaces/interface_command.h"

#include <cstdio>
#include <optional>
#include <vector>

#include "platform/switch/peer_board.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "tarix/chassis_services.h"
#include "tarix/ham.h"
#include "tarix/ipadm.h"
#include "tarix/switch.h"

namespace mox {
namespace {

constexpr char tool[] = "/tarix/link_sbin/ethif";

// ---- Lines of the output. They are cut to the length of a Field before they are parsed.

using Field = char[256];

constexpr struct {
    const char* word;
    const char* speed;
    const char* duplex;
} negotiatedModes[] = {
    {"10baseT-HD", "10BASE-T", "half"},
    {"10baseT-FD", "10BASE-T", "full"},
    {"100baseTx-HD", "100BASE-TX", "half"},
    {"100baseTx-FD", "100BASE-TX", "full"},
    {"1000baseT-HD", "1000BASE-T", "half"},
    {"1000baseT-FD", "1000BASE-T", "full"},
    {"speed and duplex undetermined", "undetermined", "undetermined"},
};
constexpr Word<const char*> forcedSpeeds[] = {{"10 Mbit", "10BASE-T"},
                                              {"100 Mbit", "100BASE-TX"},
                                              {"1000 Mbit", "1000BASE-T"},
                                              {"speed undetermined", "undetermined"}};
constexpr Word<const char*> forcedDuplexes[] = {
    {"full duplex", "full"}, {"half duplex", "half"}, {"duplex undetermined", "undetermined"}};
constexpr Word<bool> linkStates[] = {{"link ok", true}, {"no link", false}};

std::string cut(std::string_view text, size_t longest)
{
    return std::string(text.substr(0, longest));
}

bool parseLinkMode(const char* line, EthernetParams& to)
{
    Field mode, duplex, link;
    if (sscanf(line, "Link mode: negotiated %255[^,], %255[^\n]", mode, link) == 2) {
        to.autoNegotiate = true;
        if (const auto* known = findWord(negotiatedModes, mode))
            to.speed = known->speed, to.duplex = known->duplex;
    } else if (sscanf(line, "Link mode: %255[^,], %255[^,], %255[^\n]", mode, duplex, link) == 3) {
        to.autoNegotiate = false;
        to.speed = valueOfWord(forcedSpeeds, mode).value_or(to.speed.c_str());
        to.duplex = valueOfWord(forcedDuplexes, duplex).value_or(to.duplex.c_str());
    } else {
        return false;
    }
    to.linkUp = valueOfWord(linkStates, link).value_or(to.linkUp);
    return true;
}

bool parseNames(const char* line, EthernetParams& to)
{
    Field a, b, c;
    if (sscanf(line, "MAC Address: %255s", a) == 1) {
        to.macAddress = cut(a, 17);
    } else if (sscanf(line, "Currently Active Interface: %255s", a) == 1) {
        to.activeInterface = cut(a, 5);
    } else if (sscanf(line, "Currently Slave Interface: %255[^\n]", a) == 1) {
        for (const auto& name : splitList(strToLowerCase(a), " "))
            if (to.standbyInterfaces.size() < 2)
                to.standbyInterfaces.push_back(cut(name, 4));
    } else if (sscanf(line, "inet addr:%255s  Bcast:%255s  Mask:%255s", a, b, c) == 3) {
        to.inetAddress = cut(a, 15), to.broadcastAddress = cut(b, 15), to.subnetMask = cut(c, 15);
    } else if (sscanf(line, "inet6 addr: %255s Scope:%255s", a, b) == 2) {
        if (strcmp(b, "Global") == 0)
            to.globalInet6.emplace_back(a);
        else if (strcmp(b, "Link") == 0)
            to.linkInet6Address = a;
    } else if (sscanf(line, "Memory:%255[0-9a-fA-F]-%255[0-9a-fA-F] ", a, b) == 2) {
        to.memoryStart = cut(format("0x%s", a), 10), to.memoryEnd = cut(format("0x%s", b), 10);
    } else {
        return false;
    }
    return true;
}

// Stores the numbers of a line in the fields, if all of them are there.
bool parseNumbers(const char* line, const char* form, std::initializer_list<uint64_t*> fields)
{
    unsigned long long n[5];
    if (sscanf(line, form, n, n + 1, n + 2, n + 3, n + 4) != std::ssize(fields))
        return false;
    for (size_t i = 0; uint64_t * field : fields)
        *field = n[i++];
    return true;
}

bool parseFlags(const char* line, EthernetParams& to)
{
    Field words;
    if (sscanf(line, "%255[A-Z ]", words) != 1 ||
        !parseNumbers(line + strlen(words), ":%llu  Metric:%llu", {&to.mtu, &to.metric}))
        return false;
    for (const auto& flag : splitList(strToLowerCase(words), " "))
        if (flag != "mtu")
            to.flags.push_back(cut(flag, 19));
    return true;
}

bool parseCounters(const char* line, EthernetParams& to)
{
    return parseNumbers(line, "RX packets:%llu errors:%llu dropped:%llu overruns:%llu frame:%llu",
                        {&to.rxPackets, &to.rxErrors, &to.rxDropped, &to.rxOverruns, &to.rxFrame}) ||
           parseNumbers(line, "TX packets:%llu errors:%llu dropped:%llu overruns:%llu carrier:%llu",
                        {&to.txPackets, &to.txErrors, &to.txDropped, &to.txOverruns, &to.txCarrier}) ||
           parseNumbers(line, "collisions:%llu txqueuelen:%llu ", {&to.collisions, &to.txQueueLength}) ||
           parseNumbers(line, "RX bytes:%llu (%*[^)])  TX bytes:%llu (%*[^)])", {&to.rxBytes, &to.txBytes});
}

// ---- Running the tool. Its errors are reported for the operation Set, even during a Get.

[[noreturn]] void refuseRun(const ObjectRequest& request, std::string_view text = ethifFailure)
{
    ObjectRequest(request.session, request.instance, MOX_OP_SET).refuse(MOX_NOT_FOUND, text);
}

bool reportErrorLine(const ObjectRequest& request, std::string_view output)
{
    const size_t start = output.find("Error:");
    if (start == output.npos)
        return false;
    const size_t end = output.find('\n', start);
    if (end == output.npos)
        refuseRun(request);
    addOperationError(request.session, request.instance, MOX_OP_SET,
                      libraryError(-1, output.substr(start, end - start)));
    return true;
}

void requireItsCp(const ObjectRequest& request, const ManagementInterface& interface, const char* operation)
{
    constexpr int standbyIsUp = HAM_HEARTBEAT | HAM_STANDBY_PRESENT | HAM_STANDBY_UP;
    if (!interface.isOnThisCp && (std::max(getHAMStat(), 0) & standbyIsUp) != standbyIsUp)
        refuseObject(request, MOX_FAILED,
                     format("Standby CP %s is not up. %s operation on %s interface cannot be run", interface.cp.c_str(),
                            operation, interface.name.c_str()));
}

} // namespace

ManagementInterface locate(const ObjectRequest& request, ManagementInterface interface)
{
    if (ipAdmIsSlotBased()) {
        const int number = getThisCPNum();
        if (number < 0)
            refuseObject(request, MOX_FAILED, "Failed to get the number of this CP");
        interface.isOnThisCp = interface.cp == format("cp%d", number);
    }
    return interface;
}

std::optional<std::string> EthifCommand::run(size_t longest) const
{
    const auto child = runChild(words, {.environment = environment, .keepErrors = false});
    return child.ranToItsEnd() ? std::optional(cut(child.output, longest)) : std::nullopt;
}

EthifCommand mox_FormEthifCommand(const MOX_Session& session, const ManagementInterface& interface,
                                  const std::vector<std::string>& arguments)
{
    const CallerEnvironment caller(session);
    const std::pair<const char*, std::string> context[] = {{"CURRENT_VF", std::to_string(scf_get_fid(getMySwitch()))},
                                                           {"CHASSIS_ROLEID", callerVariable("CHASSIS_ROLEID")}};
    const bool remote = !interface.isOnThisCp;

    EthifCommand command;
    for (const auto& [name, value] : context)
        command.environment.push_back(name + ('=' + value));
    if (remote) {
        command.words = {"/usr/bin/rsh", "-n", peerAddress()};
        for (const char* name : {"ROLE_ID", "LOGIN_ID", "CURRENT_AD"})
            command.words.push_back(name + ('=' + shellWord(callerVariable(name))));
        for (const auto& [name, value] : context)
            command.words.push_back(name + ('=' + shellWord(value)));
    }
    command.words.emplace_back(tool);
    for (const auto& argument : arguments)
        command.words.push_back(remote ? shellWord(argument) : argument);
    return command;
}

bool mox_ParseEthifShowOutput(std::string_view text, EthernetParams& to)
{
    const auto whole = cut(text, sizeof(Field) - 1);
    const char* line = whole.c_str() + strspn(whole.c_str(), " \t");
    return parseLinkMode(line, to) || parseNames(line, to) || parseFlags(line, to) || parseCounters(line, to);
}

EthernetParams mox_RunEthifShowCommandProcessResponse(const ObjectRequest& request,
                                                      const ManagementInterface& interface)
{
    requireItsCp(request, interface, "GET");
    const auto output = mox_FormEthifCommand(*request.session, interface, {"--show", interface.name}).run(2047);
    if (!output)
        refuseRun(request);
    EthernetParams state;
    if (reportErrorLine(request, *output))
        return state;
    bool understood = false;
    for (const auto& line : splitList(*output, "\n"))
        understood |= mox_ParseEthifShowOutput(line, state);
    if (!understood)
        refuseRun(request);
    return state;
}

void mox_RunEthifSetCommandProcessResponse(const ObjectRequest& request, const ManagementInterface& interface,
                                           bool autoNegotiate, int speed)
{
    requireItsCp(request, interface, "SET");
    std::vector<std::string> arguments{"--set", interface.name, "-an", autoNegotiate ? "on" : "off"};
    if (speed != 0)
        arguments.insert(arguments.end(), {"-speed", std::to_string(speed), "-duplex", "full"});
    arguments.emplace_back("-force");

    const auto command = mox_FormEthifCommand(*request.session, interface, arguments);
    const auto output = command.run(1023);
    if (!output)
        refuseRun(request,
                  cut(format("Failure of internal ethif command : %s", joinList(command.words, " ").c_str()), 255));
    if (output->find("Committing configuration...done.") == output->npos && !reportErrorLine(request, *output))
        refuseRun(request);
}

} // namespace mox
