// Initialises the library for the first time in a process, with class modules installed.
#include <filesystem>
#include <fstream>
#include <thread>

#include <sys/resource.h>

#include <mox/classes/mgmt_snmp.h>
#include <mox/classes/security_distribution.h>
#include <mox/snmp.h>

#include "platform/system/caller.h"
#include "tarix/geps.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;
namespace fs = std::filesystem;

namespace {

// Installs class modules in the switch's library folder, then checks what MOX_Initialize makes of
// them, of the host's names and environment, of the interface version asked for and of a platform
// that fails. SetUpTestSuite() fills the folder before a test starts a session. The tests share
// the library's global state and have only the session to themselves, so the one that expects no
// classes at first needs a process in which nothing has initialised the library.
class StartTest : public ::testing::Test {
protected:
    static void SetUpTestSuite()
    {
        tarix::reset();
        const fs::path modules = tarix::path("/tarix/lib");
        fs::create_directories(modules);
        // Of the five files, the first two add one class each, hence num_classes + 2 below. The
        // other three must not make the initialisation fail.
        fs::copy_file(TEST_PLUGIN, modules / "libmox_plugin.so.1.0");
        fs::copy_file(TEST_BATTERY, modules / "libmox_battery.so.1.0");
        fs::copy_file(TEST_PLUGIN, modules / "libmox_nameless.so.1.0"); // has no function of this name
        std::ofstream(modules / "libmox_broken.so.1.0") << "no library";
        std::ofstream(modules / "libmox_other.so.2") << "not looked at";
    }

    MOX_Session session{};
};

TEST_F(StartTest, FindsNoClassBeforeAndTheModulesClassesAfter)
{
    EXPECT_EQ(MOX_getClassByName("Zorvant_Memtest"), nullptr);
    EXPECT_EQ(new_num_classes, 0);

    std::vector<std::thread> threads;
    // Eight threads compete for the first initialisation. The classes of the modules must be added
    // once in all, not once per thread.
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([] {
            MOX_Session own{};
            EXPECT_EQ(MOX_Initialize("thread", &own, nullptr, nullptr).code, MOX_SUCCESS);
        });
    for (auto& thread : threads)
        thread.join();

    EXPECT_EQ(new_num_classes, num_classes + 2);
    const auto* entry = MOX_getClassByName("ZORVANT_BATTERY");
    ASSERT_NE(entry, nullptr);
    // A module's class has to keep the rule that the index in its id is its place in new_classes.
    EXPECT_EQ(&new_classes[entry->classId->index], entry);
    EXPECT_EQ(MOX_getClassByRestName("battery"), entry);

    uint8_t wwn[8];
    ASSERT_EQ(MOX_Initialize("test", &session, nullptr, wwn).code, MOX_SUCCESS);
    const auto battery = newObject(&session, wwn, *entry->classId);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, battery.get()), MOX_SUCCESS, "");
    MOX_Instance* copy = nullptr;
    EXPECT_RESULT(MOX_CloneObject(&session, &copy, battery.get()), MOX_SUCCESS, "");
    // The temporary InstancePtr owns the clone until the comparison is done, and then frees it.
    EXPECT_EQ(textOf(*InstancePtr(copy)->properties.at(0)), "full");
    EXPECT_EQ(MOX_getPropertyIdByName(entry->classId, "charge")->type, mox_ptype_uint8);
    // The second MOX_Initialize, made above for the session, must not have added the modules'
    // classes again.
    EXPECT_EQ(new_num_classes, num_classes + 2);

    const auto bare = newObject(&session, wwn, *MOX_getClassByName("Zorvant_Bare")->classId);
    // A missing method does not fail the call: the result is a success, and the object's
    // operationError tells of it.
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, bare.get()), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(bare->operationError), "method not supported");
}

// host_names.cpp has variables and a function with names that the library exports.
TEST_F(StartTest, UsesItsOwnNamesWhereTheHostHasTheSame)
{
    uint8_t wwn[8];
    ASSERT_EQ(MOX_Initialize("test", &session, nullptr, wwn).code, MOX_SUCCESS);
    EXPECT_NE(MOX_getClassByName("Zorvant_Memtest"), nullptr);
    auto account = newObject(&session, wwn, ZORVANT_SNMPV3ACCOUNT_ID);
    set(&session, *account, ZORVANT_SNMPV3ACCOUNT_INDEX_ID, 0);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, account.get()), MOX_SUCCESS, "");
    // The host's getAuthProtocol() would give "the host's own", so "sha" shows that the library
    // has called its own function.
    EXPECT_EQ(textOf(*find(*account, ZORVANT_SNMPV3ACCOUNT_AUTHENTICATEPROTOCOL_ID)), "sha");

    EXPECT_STREQ(getSeverityName(1), "critical");
    EXPECT_EQ(seclevelfromstring("no-access"), 3);
    MOX_Operation distribution{}; // it clears the library's status_message, which is longer than the host's
    EXPECT_RESULT(mox_DistributeSecurityPolicy(&session, wwn, &distribution), MOX_SUCCESS, "");
}

TEST_F(StartTest, OtherThreadsCanReadTheEnvironmentMeanwhile)
{
    // putenv() keeps the pointer and copies nothing, so the text has to outlive the call and is
    // static.
    static char own[] = "MOX_TEST=a";
    putenv(own);
    const auto startBesideReader = [this] {
        // The detached thread refers to this local variable. That works because the function never
        // returns: it ends the process with _exit().
        std::atomic<int> rounds = 0;
        std::thread([&] {
            for (const time_t now = 0;; ++rounds)
                for (char** variable = environ; *variable && getenv("MOX_TEST") && localtime(&now); ++variable)
                    continue;
        }).detach();
        // Waits for one full round, so that the reader is surely at work when the initialisation
        // begins.
        while (rounds == 0)
            std::this_thread::yield();
        _exit(MOX_Initialize("test", &session, nullptr, nullptr).code);
    };
    // A clash between the threads would not show in every run, hence the repetition. Each round
    // has a child process of its own, in which the library starts anew and a crash counts as a
    // wrong exit.
    for (int i = 0; i < 20; ++i)
        EXPECT_EXIT(startBesideReader(), ::testing::ExitedWithCode(0), "");

    ASSERT_EQ(MOX_Initialize("test", &session, nullptr, nullptr).code, MOX_SUCCESS);
    // The array has 11 bytes with its final zero, so this is index 9, the "a". getenv() sees the
    // change only if environ still holds this very text and not a copy.
    own[sizeof own - 2] = 'b';
    EXPECT_STREQ(getenv("MOX_TEST"), "b");
}

// As where a host is too large to be copied.
TEST_F(StartTest, ForgetsItsCallersAlsoIfTheProcessCannotBeCopied)
{
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    // Lowers only the soft limit. The hard one stays, so the old limit can be restored below
    // without special rights.
    const rlimit none{0, files.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    // Set before prepare(), to show at the end that a variable of the host's own comes back, while
    // the caller's name is blank again.
    setenv("GEPS_ROLE", "host", 1);
    CallerInProcess::prepare();
    setrlimit(RLIMIT_NOFILE, &files);
    gset_name("ada");
    EXPECT_EQ(withCaller([] { return std::string(getenv("GEPS_EFF_NAME")); }), tarix::environment().effectiveName);
    EXPECT_STREQ(getenv("GEPS_EFF_NAME"), "");
    EXPECT_STREQ(getenv("GEPS_ROLE"), "host");
}

TEST_F(StartTest, AcceptsInterfacesUpToItsOwn)
{
    // The pairs are major and minor version. {0, 9} passes because its major version is lower,
    // whatever the minor one; {1, 4} is refused for its minor version alone.
    const struct {
        int32_t version[2];
        int32_t code;
    } cases[] = {{{1, 3}, 0}, {{1, 0}, 0}, {{0, 9}, 0}, {{1, 4}, 0x20000}, {{2, 0}, 0x20000}};
    for (const auto& [version, code] : cases)
        EXPECT_EQ(MOX_Initialize("test", &session, version, nullptr).code, code) << version[0] << "." << version[1];
    // The last case was refused, so the session must not keep the version of an earlier success.
    EXPECT_EQ(session.majorVersion, 0);
    EXPECT_EQ(MOX_Initialize("test", &session, nullptr, nullptr).code, MOX_SUCCESS);
    EXPECT_EQ(session.minorVersion, 3);
    EXPECT_RESULT(MOX_Initialize(nullptr, &session, nullptr, nullptr), MOX_INVALID_PARAMETER, "name or ctxt is NULL");
}

TEST_F(StartTest, ReportsAPlatformThatDoesNotAnswer)
{
    MOX_Cleanup();
    tarix::fail("sysModInit_v1", -1);
    EXPECT_EQ(MOX_Initialize("test", &session, nullptr, nullptr).code, MOX_FAILED);
    // Of the failures of this function, -4 is tolerated and -1 is not.
    tarix::fail("ls_mgr_set_sysmod_handle", -4);
    EXPECT_EQ(MOX_Initialize("test", &session, nullptr, nullptr).code, MOX_SUCCESS);
    tarix::fail("ls_mgr_set_sysmod_handle", -1);
    EXPECT_EQ(MOX_Initialize("test", &session, nullptr, nullptr).code, MOX_FAILED);
}

TEST_F(StartTest, ReadsEventTimes)
{
    ASSERT_EQ(MOX_Initialize("test", &session, nullptr, nullptr).code, MOX_SUCCESS);
    // Event numbers differ from places in the file: event 10 is read from place 7 of switch 0, and
    // event 7 from place 1 of the part that -1 selects. 0 and 11 have no time and give 0.
    tarix::setEventTime(0, 7, 1234567);
    tarix::setEventTime(-1, 1, 89);
    EXPECT_EQ(mox_getEventTs(&session, 10), 1234567u);
    EXPECT_EQ(mox_getEventTs(&session, 7), 89u);
    EXPECT_EQ(mox_getEventTs(&session, 0), 0u);
    EXPECT_EQ(mox_getEventTs(&session, 11), 0u);

    const auto file = tarix::path("/tmp/mox_shm_file"), replaced = file + ".new";
    fs::copy_file(file, replaced);
    // Renaming puts another file at the path, while an existing mapping stays with the old one.
    // Only a session that opens the path again can read the 90.
    fs::rename(replaced, file);
    tarix::setEventTime(-1, 1, 90);
    ASSERT_EQ(MOX_Initialize("test", &session, nullptr, nullptr).code, MOX_SUCCESS);
    EXPECT_EQ(mox_getEventTs(&session, 7), 90u) << "a new session reads the file that replaced the first one";
}

} // namespace
