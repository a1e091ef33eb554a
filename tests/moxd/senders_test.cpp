// In whose name and on which logical switch a request runs, whatever road it takes. The daemon's parts are
// in this process.
#include <chrono>
#include <filesystem>
#include <mutex>
#include <thread>
#include <mox/classes/core.h>

#include "core/async/async_record.h"
#include "core/async/request_files.h"
#include "core/requests/execute.h"
#include "moxd/requests.h"
#include "moxd/service.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tests/core/patched_class.h"
#include "tests/fixture.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/switch.h"

using namespace mox;
using namespace mox::test;

namespace {

// What a provider finds around it.
struct Seen {
    int logicalSwitch;
    bool isForIt; // the target
    std::string name;
    std::string effectiveName;
    std::string role;

    bool operator==(const Seen&) const = default;
};

void PrintTo(const Seen& seen, std::ostream* out)
{
    *out << seen.logicalSwitch << (seen.isForIt ? " " : " (another target) ") << seen.name << ' ' << seen.effectiveName
         << ' ' << seen.role;
}

std::mutex seenMutex;
std::vector<Seen> calls;

MOX_Result see(MOX_Session*, const uint8_t* target, MOX_Instance*)
{
    const std::lock_guard lock(seenMutex);
    calls.push_back({getMySwitch(), mox_isWWNLocal(target), geps_name(), geps_eff_name(), geps_role()});
    return success();
}

constexpr char memtestObject[] =
    R"(<Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="0"/>)";
constexpr char userLogin[] = R"(<Authentication AuthType="BASICSESSION" AuthId="dXNlcjp1c2VyLVBhc3Mx"/>)";

class SendersTest : public ChassisTest {
protected:
    static constexpr int production = 1; // the logical switch that the front end works on

    SendersTest()
    {
        calls.clear();
        memtest.operations.get = see;
        moxd::setHooks(&requests);
        requests.start();
        enter(production);
        gset_name("webd");
        gset_eff_name("webd");
        gset_role("admin");
    }
    ~SendersTest() override
    {
        moxd::setHooks(nullptr);
        setMySwitch(0);
    }

    void enter(int logicalSwitch)
    {
        setMySwitch(logicalSwitch);
        const Wwn own = switchWwn();
        std::copy(own.begin(), own.end(), wwn);
    }

    static std::string document(const std::string& attributes, const std::string& login = "")
    {
        return "<Request opcode=\"GetInstance\" objectCount=\"1\" " + attributes + ">" + login + memtestObject +
               "</Request>";
    }
    static std::string multiCode(const std::string& login = "")
    {
        return "<Request opcode=\"MultiCode\">" + login + "<Operation opcode=\"GetInstance\" objectCount=\"1\">" +
               memtestObject + "</Operation></Request>";
    }

    // What the provider saw of the request, when it has run.
    static Seen seen()
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        while (std::chrono::steady_clock::now() < end) {
            if (const std::lock_guard lock(seenMutex); !calls.empty())
                return calls.back();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return {-1, false, "nobody", "", ""};
    }
    Seen seenOf(const std::string& request)
    {
        calls.clear();
        reply = send(request);
        return seen();
    }

    std::string openTransaction()
    {
        auto record = recordOf(MOX_REQUEST_TXN, 77);
        record.command = MOX_SCHEDULE_TXN;
        record.txnAction = MOX_TXN_START;
        record.context.logicalSwitch = production;
        EXPECT_EQ(requests.answer(record, false).replyStatus, MOX_ACCEPTED);
        return "77";
    }

    std::string reply;
    PatchedClass memtest{ZORVANT_MEMTEST_ID};
    moxd::Requests requests;
    moxd::Service service{requests};
    tarix::IpcService messages{"MOXDIPC", [this](const auto& request) { return service.answer(request); }};
};

TEST_F(SendersTest, EveryRoadKeepsTheSenderAndTheSwitch)
{
    const std::string step = "type=\"txn\" txnId=\"" + openTransaction() + '"';
    const Seen frontEnd{production, true, "webd", "webd", "admin"};
    const Seen user{production, true, "user", "user", "user"};
    for (const auto& [login, expected] : {std::pair{"", frontEnd}, {userLogin, user}}) {
        EXPECT_EQ(seenOf(document("", login)), expected);
        EXPECT_EQ(seenOf(multiCode(login)), expected);
        EXPECT_EQ(seenOf(document("type=\"async\"", login)), expected);
        EXPECT_EQ(seenOf(document(step, login)), expected);
        EXPECT_STREQ(geps_name(), "webd") << "of the front end again";
        EXPECT_STREQ(geps_eff_name(), "webd");
        EXPECT_STREQ(geps_role(), "admin");
    }
}

TEST_F(SendersTest, AUserHasTheRightsOfTheFabric)
{
    tarix::model().part<tarix::Accounts>().accounts.at("user").roles[10] =
        -1; // the production fabric; not the home one
    for (const auto& request : {document("", userLogin), multiCode(userLogin), document("type=\"async\"", userLogin)})
        EXPECT_NE(send(request).find("Authorization Error"), std::string::npos);
    EXPECT_TRUE(calls.empty());
    enter(0);
    send(document("", userLogin));
    EXPECT_EQ(calls.size(), 1u);
}

TEST_F(SendersTest, PasswordsDoNotWaitWithTheirDocuments)
{
    const std::string step = "type=\"txn\" txnId=\"" + openTransaction() + '"';
    for (const auto& attributes : {std::string("type=\"async\""), step}) {
        calls.clear();
        std::unique_lock lock(grw_lock); // nothing gets done
        EXPECT_NE(send(document(attributes, userLogin)).find("Queued"), std::string::npos);
        size_t documents = 0;
        for (const auto& entry : std::filesystem::directory_iterator(tarix::path(asyncFolder))) {
            const auto text = readFile(asyncFolder + ("/" + entry.path().filename().string())).value_or("");
            documents += text.find("Zorvant_Memtest") != text.npos;
            EXPECT_EQ(text.find("dXNlcjp1c2VyLVBhc3Mx"), text.npos) << entry.path();
        }
        EXPECT_GT(documents, 0u);
        tarix::model().part<tarix::Accounts>().accounts.at("user").setPassword(
            "changed-Pass1"); // he was let in when he asked
        lock.unlock();
        EXPECT_EQ(seen().name, "user");
        tarix::model().part<tarix::Accounts>().accounts.at("user").setPassword("user-Pass1");
    }
}

TEST_F(SendersTest, AStepBelongsToTheSwitchOfItsTransaction)
{
    const std::string step = "type=\"txn\" txnId=\"" + openTransaction() + '"';
    enter(0);
    EXPECT_EQ(send(document(step)), "Unable to process async request");
    enter(production);
    EXPECT_EQ(seenOf(document(step)).logicalSwitch, production);
}

TEST_F(SendersTest, AFileThatSomebodyHasLeftIsNoReply)
{
    memtest.operations.get = [](MOX_Session* session, const uint8_t* target, MOX_Instance* instance) {
        writeFile("/tmp/xmlresponse_" + std::to_string(pthread_self()), "<Response>of somebody else</Response>");
        return see(session, target, instance);
    };
    seenOf(multiCode());
    EXPECT_NE(reply.find("Zorvant_Memtest"), reply.npos) << reply;
}

} // namespace
