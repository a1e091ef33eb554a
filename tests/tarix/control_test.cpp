// Presets, failures, the journal, and the files and commands of the switch.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <unistd.h>

#include "tarix/chassis.h"
#include "tarix/config.h"
#include "tarix/standin/commands.h"
#include "tarix/standin/control.h"
#include "tarix/standin/events.h"
#include "tarix/standin/files.h"
#include "tarix/switch.h"
#include "tarix/ls.h"
#include "tarix/ras.h"

using namespace tarix;

namespace {

using Texts = std::vector<std::string>;

// Checks the simulated switch: that its tables agree with its model, that reset() restores a known
// state, that failures end when they should, and that commands run as child processes reach the
// journal and the model. Model, journal, files and commands are shared by the whole process, so
// each test calls reset() before it relies on them. Only the comparison of the tables is repeated
// for each preset.
class Presets : public testing::TestWithParam<Preset> {};

TEST_P(Presets, TablesOfTheSwitchServicesAgreeWithTheModel)
{
    reset(GetParam());
    EXPECT_EQ(chassis_mmap_info, &model().records);

    std::map<int, int> owners;
    for (int number = 0; number < switchRecordLimit; number++) {
        const SwitchInstance* instance = tarix_fcsw_instances[number];
        ASSERT_EQ(instance != nullptr, findSwitch(number) != nullptr) << number;
        if (!instance)
            continue;
        // A switch has to be found by its handle as well as by its number, with the same result.
        EXPECT_EQ(findSwitch(instance->handle), findSwitch(number));
        EXPECT_EQ(instance->records, chassis_mmap_info);
        for (int port = 0; port < fcPortLimit; port++)
            if (instance->ports->fc[port] & PortMap::MEMBER) {
                owners[port]++;
                EXPECT_LT(port, chassis_mmap_info->switches[number].portRecords);
                EXPECT_LT(port, chassis_mmap_info->switches[number].userPorts);
            }
    }
    for (int port = 0; port < fcPortLimit; port++) {
        const bool exists = model().ports.contains(port);
        // The masked flag is compared with a bool, so this also needs VALID to be the lowest bit.
        EXPECT_EQ(chassis_mmap_info->ports[port].flags & PortRecord::VALID, exists) << port;
        // Counts the switches that have the port: 1 if it exists, 0 if not. A port that belongs to
        // two switches gives 2 and fails.
        EXPECT_EQ(owners[port], exists) << port;
    }
}

INSTANTIATE_TEST_SUITE_P(All, Presets, testing::ValuesIn(allPresets()));

TEST(Control, ResetForgetsChangesFailuresAndJournal)
{
    reset();
    model().chassis.model = 42;
    createSwitch(5, 50);
    fail("sysconModel", -7);
    note(Event::Run, "something");
    const std::string file = path("/etc/tarix/ag_platform.0");
    close(creat(file.c_str(), 0600));

    reset();
    // Neither 42 from the changed model nor -7 from the failure that was still waiting may come
    // back.
    EXPECT_EQ(sysconModel(), 170);
    EXPECT_EQ(tarix_fcsw_instances[5], nullptr);
    EXPECT_EQ(journal(Event::Run), Texts{});
    EXPECT_FALSE(std::filesystem::exists(file));
}

TEST(Control, FailuresEndAfterTheirTimes)
{
    reset();
    fail("getNumberOfSlots", -3, 2);
    EXPECT_EQ(getNumberOfSlots(), -3);
    EXPECT_EQ(getNumberOfSlots(), -3);
    EXPECT_EQ(getNumberOfSlots(), 1);

    fail("sysModInit_v1", -1);
    // Left without a value on purpose: the NULL found below must have been written by the failing
    // call.
    SystemModule* module;
    EXPECT_EQ(sysModInit_v1(&module), -1);
    EXPECT_EQ(module, nullptr);
}

TEST(Control, CommandsAppearInTheJournalAndChangeTheModel)
{
    reset(Preset::Chassis);
    const int32_t offset = 96;
    setMySwitch(1);
    ASSERT_EQ(configSet("switch.domain_id_offset", CONFIG_INT32, &offset), 0);
    EXPECT_FALSE(findSwitch(1)->committedConfig.contains("switch.domain_id_offset"));

    EXPECT_EQ(system((path("/tarix/cliexec/configcommit") + " -i 1").c_str()), 0);
    // Has to come before the look at committedConfig, because the command ran in another process
    // and its effect enters the model when the journal is read.
    EXPECT_EQ(journal(Event::Run), (Texts{"configcommit -i 1"}));
    EXPECT_EQ(journal(Event::Committed), (Texts{"switch 1"}));
    EXPECT_TRUE(findSwitch(1)->committedConfig.contains("switch.domain_id_offset"));

    installCommand("/tarix/link_bin/refuse", "exit 3");
    EXPECT_EQ(WEXITSTATUS(system(path("/tarix/link_bin/refuse").c_str())), 3);
    // Reading does not empty the journal, so the first command is still there. A command that
    // fails is noted as well.
    EXPECT_EQ(journal(Event::Run), (Texts{"configcommit -i 1", "refuse"}));
}

struct Moves {
    std::string seen;
};

TEST(Control, CommandsReadWhatAListenerHasKeptInTheModel)
{
    // Keeps its notes in a part of the model, so that reset() clears them along with the rest.
    // Moves from a negative number are left out; the move of port 3 from switch 0 to 2 gives
    // "0>2".
    const Listener<PortMoved> listener([](const PortMoved& moved) {
        if (moved.from >= 0)
            model().part<Moves>().seen += std::to_string(moved.from) + '>' + std::to_string(moved.to);
    });
    const ModelFile file("moves", [] { return model().part<Moves>().seen; });
    reset(Preset::Chassis);
    movePort(3, 2);
    installCommand("/bin/check", R"sh([ "$(cat "$TARIX_MODEL/moves")" = '0>2' ])sh");

    std::string program = path("/bin/check");
    char* const arguments[] = {program.data(), nullptr};
    pid_t child;
    int status = -1;
    // Starts the command without system(), so the file of the model has to be up to date for this
    // way of starting programs too.
    ASSERT_EQ(posix_spawnp(&child, program.c_str(), nullptr, nullptr, arguments, environ), 0);
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);

    reset();
    EXPECT_EQ(model().part<Moves>().seen, "");
}

TEST(Control, SecretArgumentsReachTheCommandButNotTheLog)
{
    // Names what to hide in calls of enrol: the word after "-p", the rest of a word that begins
    // with "--key=", and the first argument.
    const SecretArguments secrets("enrol", {"-p", "--key=", "1"});
    reset();
    // Succeeds only if it gets the real "pin", which shows that the secret is hidden in the
    // journal alone.
    installCommand("/bin/enrol", "[ \"$1\" = pin ]");
    installCommand("/bin/remote");
    // In the second line the word after the first "-p" is hidden, and as it is itself "-p", so is
    // the word after it. In the fifth, positions count from enrol, not from remote. Line breaks
    // are written as "\n", as the journal would otherwise seem to hold a command reboot of its
    // own.
    const std::pair<const char*, Texts> cases[] = {
        {"/bin/enrol pin -u me -p 'a b' --key=k -v", {"enrol *** -u me -p *** --key=*** -v"}},
        {"/bin/enrol pin -u -p -p word", {"enrol *** -u -p *** ***"}},
        {"/tarix/cliexec/supportsave -p word -s", {"supportsave -p *** -s"}},
        {"/tarix/cliexec/reboot -p 1", {"reboot -p 1"}},
        {"/bin/remote /bin/enrol pin -v", {"remote /bin/enrol *** -v"}},
        {"/bin/remote 'a\nreboot\n' b", {"remote a\\nreboot\\n b"}},
    };
    Texts expected;
    for (const auto& [line, shown] : cases) {
        EXPECT_EQ(system(("MOX_ROOT=" + path("/") + ' ' + path("/") + line).c_str()), 0) << line;
        expected.insert(expected.end(), shown.begin(), shown.end());
    }
    EXPECT_EQ(journal(Event::Run), expected); // the journal is read from a file
}

TEST(Control, ResetRestoresTheCommands)
{
    reset();
    // One command is replaced, one added and one removed, as reset() has to undo each kind of
    // change.
    installCommand("/tarix/cliexec/reboot", "exit 3");
    installCommand("/tarix/cliexec/added");
    std::filesystem::remove(path("/tarix/cliexec/sysshutdown"));
    reset();
    for (const char* command : {"reboot", "sysshutdown", "supportsave"})
        EXPECT_EQ(system((path("/tarix/cliexec/") + command).c_str()), 0) << command;
    EXPECT_EQ(journal(Event::Run), (Texts{"reboot", "sysshutdown", "supportsave"}));
    EXPECT_FALSE(std::filesystem::exists(path("/tarix/cliexec/added")));
}

TEST(Control, EventsCarryTheArgumentsOfTheirMessage)
{
    reset();
    const RasHandle handle = rasevt_gethndl_internal();
    rasevt_log2("file", "function", 1, "VYX", &handle, 0, 0, 0x18000e, "DomainID updated", 5);
    // This event is logged without arguments, so its entry has to end after the number.
    rasevt_log2("file", "function", 1, "VYX", &handle, 0, 0, 0x50004);
    EXPECT_EQ(journal(Event::Raised), (Texts{"0x18000e DomainID updated 5", "0x50004"}));
}

TEST(Control, AMappingOfTheEventTimesOutlivesReset)
{
    reset();
    const int file = open(path("/tmp/mox_shm_file").c_str(), O_RDONLY);
    // Three times of 4 bytes for the chassis, then eight for each logical switch.
    constexpr size_t size = 12 + 32 * logicalSwitchLimit;
    EXPECT_EQ(lseek(file, 0, SEEK_END), off_t(size));
    const auto* times = static_cast<const uint8_t*>(mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0));
    close(file);
    ASSERT_NE(times, MAP_FAILED);

    setEventTime(-1, 2, 0x01020304);
    // Place 2 begins at byte 8, and the highest byte comes first.
    EXPECT_EQ(times[8], 0x01);
    reset();
    // The file must be cleared in place: if reset() made a new one, this mapping would keep
    // showing the old time.
    EXPECT_EQ(times[8], 0);
    setEventTime(1, 7, 0x01020304);
    // Skips the 12 bytes of the chassis and the 32 of switch 0, then 28 to place 7 of switch 1; 3
    // more lead to its lowest byte.
    EXPECT_EQ(times[12 + 32 + 28 + 3], 0x04);
    munmap(const_cast<uint8_t*>(times), size);
}

TEST(Control, AChildProcessIsTheSameSwitchAndLeavesItsFiles)
{
    reset(Preset::Chassis);
    const std::string root = path("/");
    // The child leaves through exit(), which runs its cleanup. That must not remove the files, as
    // the parent still uses them.
    EXPECT_EXIT(exit(path("/") == root && isSlotBased() ? 0 : 1), testing::ExitedWithCode(0), "");
    EXPECT_TRUE(std::filesystem::exists(path("/tarix/cliexec/configcommit")));
}

} // namespace
