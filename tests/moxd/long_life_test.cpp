// What a daemon meets that runs for months: jobs that remove old files, corrected clocks, restarts and signals.
#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "core/async/async_record.h"
#include "moxd/requests.h"
#include "moxd/runner.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "tarix/config.h"
#include "tarix/switch.h"
#include "tests/daemon_process.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;
namespace fs = std::filesystem;

namespace {

// Checks that the daemon's lock, records and replies withstand what months of running bring.
// RestartTest works with real daemon processes and a command that waits for a file, so the test
// decides when the queue moves on. StoreTest uses the store within the test process and makes time
// pass by altering file times or handing in made-up clock readings. The last test moves between
// logical switches. The project's own file functions take these paths as they are, whereas
// std::filesystem, system calls and shell scripts get them through path().
constexpr char folder[] = "/tmp/mox";
constexpr char lockFile[] = "/tmp/mox/moxd.lock";

// Has a daemon run commands, one after the other.
class RestartTest : public SwitchTest {
protected:
    RestartTest()
    {
        fs::create_directories(path("/tarix/lib"));
        fs::copy_file(TEST_COMMAND, path("/tarix/lib/libmox_command.so.1.0"), fs::copy_options::overwrite_existing);
        // Notes first which signals it ignores, then holds up the queue until the test writes
        // /tmp/go.
        tarix::installCommand("/tarix/link_bin/wait", "/bin/grep SigIgn /proc/self/status >'" + path("/tmp/ignored") +
                                                          "'; while [ ! -e '" + path("/tmp/go") +
                                                          "' ]; do /bin/sleep 0.02; done");
        // Adds a line with each run, so that a second run would show.
        tarix::installCommand("/tarix/link_bin/count", "echo run >>'" + path("/tmp/runs") + "'");
        daemon.start();
    }

    void schedule(int32_t id, const std::string& command)
    {
        const auto document = R"(<Request opcode="GetInstance" objectCount="1">
            <Class name="Zorvant_TestCommand" majorVersion="1" minorVersion="3" propertyCount="2">
            <Property name="line" type="string" encoding="No Encoding"><Value>)" +
                              command + R"(</Value></Property>
            <Property name="output" type="string" encoding="No Encoding"><Value/></Property></Class></Request>)";
        // The document has to be saved under the id before the request that refers to it is
        // scheduled.
        ASSERT_EQ(mox_save(id, document.data(), static_cast<int32_t>(document.size())), 0);
        auto record = recordOf(MOX_REQUEST_ASYNC, id);
        MOX_AsyncRecord reply{};
        ASSERT_EQ(mox_scheduleAsyncRequest(&session, &record, &reply), 0);
        ASSERT_EQ(reply.replyStatus, MOX_ACCEPTED);
    }

    // Polls, so a state that passes quickly can be missed. MOX_IN_PROGRESS is asked for only while
    // the command waits for /tmp/go.
    bool comesTo(int32_t id, MOX_AsyncState state)
    {
        auto question = recordOf(MOX_REQUEST_ASYNC, id);
        MOX_AsyncRecord record{};
        return comesTrue(
            [&] { return mox_getAsyncStatus(&session, &question, &record) == 0 && record.state == state; });
    }

    DaemonProcess daemon;
    DaemonProcess second;
};

TEST_F(RestartTest, ASecondDaemonTouchesNothingAlthoughTheLockIsGone)
{
    schedule(101, "wait");
    schedule(102, "count");
    EXPECT_TRUE(comesTo(101, MOX_IN_PROGRESS));
    // Without the file, a second daemon could lock a new one. It has to notice in another way that
    // the first still runs.
    ASSERT_TRUE(removeFile(lockFile));
    second.launch();
    EXPECT_EQ(WEXITSTATUS(second.wait()), 1);
    EXPECT_FALSE(readFile("/tmp/runs")) << "its turn has not come";
    // A starting daemon marks unfinished requests as interrupted, which must not happen to one
    // that another daemon is still running.
    const auto record = readFile("/tmp/mox/101.record");
    ASSERT_TRUE(record);
    EXPECT_LACKS(*record, "interrupted");
    ASSERT_TRUE(writeFile("/tmp/go", "go"));
    EXPECT_TRUE(comesTo(102, MOX_DONE));
    EXPECT_TRUE(comesTo(101, MOX_DONE));
    EXPECT_EQ(readFile("/tmp/runs"), "run\n");
}

TEST_F(RestartTest, OnlySigtermAndSigintEndIt)
{
    schedule(101, "wait");
    // The shell creates the file before grep writes to it, so the test waits for the end of the
    // line.
    ASSERT_TRUE(comesTrue([] { return readFile("/tmp/ignored").value_or("").ends_with('\n'); }));
    const auto ignored = std::stoull(readFile("/tmp/ignored")->substr(strlen("SigIgn:\t")), nullptr, 16);
    // Bit n - 1 belongs to signal n, so the mask covers signals 1 to 31; SIGPIPE, which is 13,
    // would show as 0x1000. Programs inherit ignored signals from the process that starts them, so
    // one that the daemon ignored and did not reset would be seen here.
    EXPECT_EQ(ignored & 0x7fffffff, 0u) << "by commands";
    for (const int signal : {SIGHUP, SIGUSR1, SIGUSR2})
        daemon.tell(signal);
    ASSERT_TRUE(writeFile("/tmp/go", "go"));
    EXPECT_TRUE(comesTo(101, MOX_DONE));

    second.launch();
    std::this_thread::sleep_for(std::chrono::seconds(1)); // until it waits for the first
    second.tell(SIGTERM);
    // It has to die of the signal instead of exiting with a code, although it is still waiting for
    // its turn.
    EXPECT_EQ(WTERMSIG(second.wait()), SIGTERM);
}

class StoreTest : public SwitchTest {
protected:
    // What a job does that removes old files, and then empty folders.
    static void cleanFolder()
    {
        const auto isOld = [](const fs::path& file) {
            return fs::last_write_time(file) < fs::file_time_type::clock::now() - std::chrono::hours(24);
        };
        for (const auto& entry : fs::directory_iterator(path(folder)))
            isOld(entry) && fs::remove(entry);
        if (fs::is_empty(path(folder)))
            fs::remove(path(folder));
    }

    static bool isLocked()
    {
        // A flock() lock belongs to the open file and not to the process, so a second opening is
        // refused even in the process that holds the lock. If nobody holds it, the lock taken here
        // goes with the descriptor. A file that cannot be opened counts as not locked.
        const Descriptor file(openFile(lockFile, O_RDWR));
        return file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0;
    }
};

TEST_F(StoreTest, TheLockOutlivesJobsThatRemoveOldFiles)
{
    const auto growOld = [] {
        for (const auto& entry : fs::directory_iterator(path(folder)))
            fs::last_write_time(entry, fs::file_time_type::clock::now() - std::chrono::hours(48));
    };
    ASSERT_EQ(moxd::Store::open(), "");
    growOld();
    // Has to renew the files, which are now 48 hours old, while the job removes what is older than
    // 24.
    moxd::Store::stayOpen();
    cleanFolder();
    EXPECT_TRUE(isLocked());
    EXPECT_EQ(readFile("/tmp/mox/moxd.pid"), std::to_string(getpid()));

    // This time nothing renews the files in between, so the job removes them and then the empty
    // folder, and stayOpen() has to make both anew.
    growOld();
    cleanFolder();
    ASSERT_FALSE(fs::exists(path(folder)));
    moxd::Store::stayOpen();
    EXPECT_TRUE(isLocked());
}

TEST_F(StoreTest, TheFolderOfAnotherUserMakesWay)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can take its place";
    constexpr uid_t other = 65534;
    ASSERT_TRUE(makeFolder(folder, 0700) && writeFile("/tmp/mox/101.xml", "of a client"));
    ASSERT_EQ(chown(path(folder).c_str(), other, other), 0);
    // An empty text means success. The folder is replaced and not just given a new owner: the
    // client's file is gone afterwards.
    EXPECT_EQ(moxd::Store::open(), "");
    struct stat status {};
    ASSERT_EQ(lstat(path(folder).c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, 0u);
    EXPECT_EQ(status.st_mode & 0777, 0770u);
    EXPECT_FALSE(readFile("/tmp/mox/101.xml"));
}

TEST_F(StoreTest, ADamagedRecordDelaysNobody)
{
    const moxd::Store store;
    for (const int32_t sequence : {0, 3, 2'000'000'000}) {
        // The ids become 1, 4 and 2'000'000'001, so three files are written, of which only two
        // come back as records.
        auto record = recordOf(MOX_REQUEST_TXN, sequence + 1);
        record.sequence = sequence;
        ASSERT_TRUE(store.keep(record));
    }
    EXPECT_EQ(store.records().size(), 2u);
}

TEST_F(StoreTest, RepliesKeepTheirAgeWhenTheClockIsCorrected)
{
    constexpr time_t days = 10 * 24 * 60 * 60;
    const time_t start = time(nullptr);
    const auto steadyStart = std::chrono::steady_clock::now();
    const auto stateOf = [](moxd::Requests& requests) {
        auto question = recordOf(MOX_REQUEST_ASYNC, 101);
        question.command = MOX_GET_STATUS;
        return requests.answer(question, false).state;
    };
    for (const time_t correction : {days, -days}) {
        auto record = recordOf(MOX_REQUEST_ASYNC, 101);
        record.state = MOX_DONE;
        record.startedAt = record.changedAt = static_cast<uint32_t>(start - 100);
        ASSERT_TRUE(moxd::Store().keep(record));
        moxd::Requests requests;
        // The wall clock is off by ten days while the steady clock runs on evenly, and the two
        // together reveal the correction. followClock() has to come before forgetOld(), which
        // could otherwise take the reply for ten days older than it is.
        const auto look = [&](int seconds) {
            const time_t now = start + correction + seconds;
            requests.followClock(now, steadyStart + std::chrono::seconds(seconds));
            requests.forgetOld(now);
            return stateOf(requests);
        };
        EXPECT_EQ(look(30), MOX_DONE);
        EXPECT_EQ(look(23 * 60 * 60), MOX_DONE);
        // The kept time moves with the clock, but not past the real present: a correction of +10
        // days gives min(start, start + 863'900) = start, one of -10 days gives start - 864'100.
        EXPECT_NEAR(moxd::Store().records().at(0).changedAt, std::min(start, start + correction - 100), 1)
            << "for the next daemon";
        EXPECT_EQ(look(25 * 60 * 60), MOX_PURGED);
    }
}

TEST_F(ChassisTest, TheConfigurationIsOpenedAgainForEachLogicalSwitch)
{
    MOX_AsyncRecord there{};
    there.context.logicalSwitch = 1;
    const auto home = moxd::currentSender();
    // The other switch comes first, so that both rounds are a real change. In each, configInit
    // fails once and must leave the former switch in force, then the second attempt succeeds.
    for (const auto& record : {there, home}) {
        const int32_t former = getMySwitch();
        tarix::fail("configInit", -5);
        EXPECT_FALSE(moxd::actFor(record));
        EXPECT_EQ(getMySwitch(), former) << "the configuration is still that of this one";
        EXPECT_TRUE(moxd::actFor(record));
        EXPECT_EQ(getMySwitch(), record.context.logicalSwitch);
    }
}

} // namespace
