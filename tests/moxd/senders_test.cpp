// Checks for which user and on which logical switch a request runs, however it reaches its provider. The daemon's parts
// run in this process.
#include <filesystem>
#include <mutex>
#include <mox/classes/core.h>
#include <mox/classes/operations_status.h>
#include <mox/classes/rest_examples.h>

#include "core/async/async_record.h"
#include "core/async/request_files.h"
#include "core/requests/execute.h"
#include "moxd/requests.h"
#include "moxd/runner.h"
#include "moxd/service.h"
#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tests/documents.h"
#include "tests/core/patched_class.h"
#include "tests/fixture.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/switch.h"

using namespace mox;
using namespace mox::test;

namespace {

// The caller and the switch that a provider sees.
struct Seen {
    int logicalSwitch;
    bool isForIt; // whether the target is this logical switch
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
    static constexpr int production = 1; // the logical switch of the front end
    static constexpr int productionFabric = 10, defaultFabric = 128, chassis = 255;
    static constexpr int32_t admin = role::admin, observer = role::user, switchAdmin = role::switchAdmin;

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
    ~SendersTest() override { moxd::setHooks(nullptr); }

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

    // Waits until the request has run, and returns what the provider saw.
    static Seen seen()
    {
        Seen last{-1, false, "nobody", "", ""};
        EXPECT_TRUE(comesTrue([&] {
            const std::lock_guard lock(seenMutex);
            if (!calls.empty())
                last = calls.back();
            return !calls.empty();
        })) << "the request does not run";
        return last;
    }
    Seen seenOf(const std::string& request)
    {
        calls.clear();
        reply = send(request);
        return seen();
    }

    // Opens a transaction as the account "user".
    std::string openTransaction()
    {
        auto record = recordOf(MOX_REQUEST_TXN, 77);
        record.command = MOX_SCHEDULE_TXN;
        record.txnAction = MOX_TXN_START;
        record.context.logicalSwitch = production;
        copyText(record.environment.userName, "user");
        copyText(record.environment.role, "user");
        EXPECT_EQ(requests.answer(record, false).replyStatus, MOX_ACCEPTED);
        return "77";
    }

    // Makes an account with the password "secret", and returns the element that logs it in.
    static std::string account(const std::string& name, std::map<int, int32_t> roles)
    {
        auto& account = tarix::model().part<tarix::Accounts>().accounts[name];
        account.setPassword("secret");
        account.homeFabric = roles.begin()->first;
        account.roles.fill(-1);
        for (const auto& [fabric, role] : roles)
            account.roles[fabric] = role;
        const std::map<std::string, std::string> ids{
            {"ada", "YWRhOnNlY3JldA=="}, {"bob", "Ym9iOnNlY3JldA=="}, {"eve", "ZXZlOnNlY3JldA=="}};
        return R"(<Authentication AuthType="BASICSESSION" AuthId=")" + ids.at(name) + "\"/>";
    }

    // Returns the id of an async request when it has run.
    int32_t finished(const std::string& request)
    {
        reply = send(request);
        const int32_t id = idIn(reply);
        settle(id);
        return id;
    }
    void settle(int32_t id)
    {
        auto question = recordOf(MOX_REQUEST_ASYNC, id);
        MOX_AsyncRecord record{};
        EXPECT_TRUE(comesTrue([&] {
            return mox_getAsyncStatus(&session, &question, &record) != 0 ||
                   (record.state != MOX_QUEUED && record.state != MOX_IN_PROGRESS);
        })) << "request "
            << id << " does not end";
    }

    static bool holds(const std::string& text, const char* part) { return text.find(part) != text.npos; }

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
    tarix::model().part<tarix::Accounts>().accounts.at("user").roles[10] = -1; // in the production fabric
    for (const auto& request : {document("", userLogin), multiCode(userLogin), document("type=\"async\"", userLogin)})
        EXPECT_HOLDS(send(request), "Authorization Error");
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
        std::unique_lock lock(grw_lock); // no request can run meanwhile
        send(document(attributes));      // keeps the worker busy
        EXPECT_HOLDS(send(document(attributes, userLogin)), "Queued");
        size_t documents = 0;
        for (const auto& entry : std::filesystem::directory_iterator(tarix::path(asyncFolder))) {
            const auto text = readFile(asyncFolder + ("/" + entry.path().filename().string())).value_or("");
            documents += text.find("Zorvant_Memtest") != text.npos;
            EXPECT_LACKS(text, "dXNlcjp1c2VyLVBhc3Mx") << entry.path();
        }
        EXPECT_GT(documents, 0u);
        tarix::model().part<tarix::Accounts>().accounts.at("user").setPassword(
            "changed-Pass1"); // the login was checked when the request was sent
        lock.unlock();
        EXPECT_TRUE(comesTrue([] { return seen().name == "user"; }));
        tarix::model().part<tarix::Accounts>().accounts.at("user").setPassword("user-Pass1");
    }
}

TEST_F(SendersTest, AStepBelongsToTheSwitchOfItsTransaction)
{
    const std::string step = "type=\"txn\" txnId=\"" + openTransaction() + '"';
    enter(0);
    EXPECT_TRUE(send(document(step)).starts_with("Unable to retrieve txn context"));
    enter(production);
    EXPECT_EQ(seenOf(document(step)).logicalSwitch, production);
}

TEST_F(SendersTest, AStepWithTheIdOfAnAsyncRequestLeavesItsReplyAlone)
{
    const auto id = std::to_string(finished(document("type=\"async\"")));
    EXPECT_TRUE(send(document("type=\"txn\" txnId=\"" + id + '"')).starts_with("Unable to retrieve txn context"));
    EXPECT_HOLDS(send("<Request asyncId=\"" + id + "\"/>"), "Zorvant_Memtest");
}

TEST_F(SendersTest, NoEncodingHidesAnOperationFromTheCheck)
{
    const auto login = account("ada", {{productionFabric, admin}});
    enter(0);
    const std::string operation = std::string("<Operation opcode='GetInstance' objectCount='1'>") + memtestObject;
    const std::string hidden = "<?xml version='1.0' encoding='UTF-7'?><Request opcode='MultiCode'>" +
                               login.substr(0, login.size() - 2) + ">+ADw-/Authentication>+ADw-!--</Authentication>" +
                               operation +
                               "</Operation><Authentication>-->+ADw-!--</Authentication>+AC0ALQA+-</Request>";
    EXPECT_EQ(send(hidden), "Authorization Error");
    enter(production);
    EXPECT_HOLDS(send(hidden), "<Response") << "she may ask for nothing in her own fabric";
    EXPECT_TRUE(calls.empty());
}

TEST_F(SendersTest, NoRoleIsHandedOnForAFabricWithoutOne)
{
    tarix::model().part<tarix::Accounts>().chassisClasses.insert("Zorvant_Memtest");
    const auto login = account("ada", {{productionFabric, admin}, {chassis, observer}});
    enter(0);
    std::unique_lock lock(grw_lock);
    send(document("type=\"async\"")); // keeps the worker busy
    EXPECT_HOLDS(send(document("type=\"async\"", login)), "Queued") << "she may look at the chassis from here";
    tarix::model().part<tarix::Accounts>().chassisClasses.erase(
        "Zorvant_Memtest"); // the daemon's check is the only one left
    lock.unlock();
    finished(document("type=\"async\""));
    EXPECT_EQ(calls.size(), 2u);
}

TEST_F(SendersTest, ClassesOfTheChassisNeedTheRoleThere)
{
    tarix::model().part<tarix::Accounts>().chassisClasses.insert("Zorvant_Memtest");
    const auto ofFabric = account("ada", {{productionFabric, admin}});
    const auto ofChassis = account("bob", {{productionFabric, observer}, {chassis, admin}});
    for (const auto& request : {document("", ofFabric), multiCode(ofFabric), document("type=\"async\"", ofFabric)})
        EXPECT_HOLDS(send(request), "Authorization Error");
    tarix::fail("secAcctGet", -7);
    EXPECT_HOLDS(send(document("", ofFabric)), "Authorization Error") << "of an account that cannot be read";
    EXPECT_TRUE(calls.empty());
    for (const auto& request : {document("", ofChassis), multiCode(ofChassis), document("type=\"async\"", ofChassis)})
        EXPECT_EQ(seenOf(request), (Seen{0, true, "bob", "bob", "admin"}));
}

TEST_F(SendersTest, TheAdministratorOfOneFabricDoesNotRestartTheChassis)
{
    const auto restart = [&](const std::string& login) {
        return send("<Request opcode='Extrinsic' opname='restartoperation'>" + login + "</Request>");
    };
    EXPECT_EQ(restart(account("ada", {{productionFabric, admin}})), "Authorization Error");
    EXPECT_EQ(restart(account("bob", {{productionFabric, observer}, {chassis, admin}})), "Null object passed");
}

TEST_F(SendersTest, TheAdministratorOfOneFabricCallsNoMethodsOfTheChassis)
{
    const auto login = account("ada", {{productionFabric, admin}});
    for (const std::string method : {"ConfigUpload", "ConfigDownload", "VelQuist", "VelQuistInventory", "SwapBlade"})
        EXPECT_EQ(send("<Request opcode='Extrinsic' opname='" + method + "'>" + login + "</Request>"),
                  "Authorization Error")
            << method;
}

// Collected rows cannot be returned from the daemon's session, or from one of several operations. The reply must hold
// them instead.
TEST_F(SendersTest, CollectModeAnswersWithTheRowsWhereItCannotKeepThem)
{
    const std::string ports =
        "<Class name='Zorvant_SwitchFCPort' majorVersion='1' minorVersion='3' propertyCount='0'/>";
    const std::string operation = "<Operation opcode='EnumerateInstances' objectCount='1'>" + ports + "</Operation>";
    const std::string twice = "<Request opcode='MultiCode'>" + operation + operation + "</Request>";
    const auto rowsIn = [](const std::string& text) {
        size_t rows = 0;
        for (size_t at = 0; (at = text.find("<Class name=\"Zorvant_SwitchFCPort\"", at)) != text.npos; ++at)
            ++rows;
        return rows;
    };
    constexpr uint32_t collecting = MOX_SESSION_REST | MOX_SESSION_STREAM | MOX_SESSION_COLLECT;
    session.flags = collecting;
    const std::string once = "<Request opcode='EnumerateInstances' objectCount='1'>" + ports + "</Request>";
    send(once);
    const size_t count = takeCollected(session).size();
    ASSERT_GT(count, 0u);

    EXPECT_EQ(rowsIn(send(twice)), 2 * count) << "in the daemon";
    char* text = nullptr;
    int32_t length = 0;
    EXPECT_RESULT(xml_handler(&session, twice.c_str(), twice.size(), &text, &length, wwn, nullptr, nullptr), 0, "");
    EXPECT_EQ(rowsIn(text ? text : ""), 2 * count) << "in this process";
    free(text);
    MOX_AsyncRecord sender{};
    describeCaller(sender, session, wwn, nullptr);
    EXPECT_EQ(rowsIn(moxd::runSaved(sender, once).reply), count) << "as an async request";
    EXPECT_TRUE(takeCollected(session).empty());
}

TEST_F(SendersTest, AReplyBelongsToItsSenderAndTheirAdministrators)
{
    const auto sender = account("ada", {{productionFabric, switchAdmin}, {defaultFabric, switchAdmin}});
    const auto peer = account("bob", {{productionFabric, switchAdmin}});
    const auto stranger = account("eve", {{defaultFabric, admin}});
    const auto id = std::to_string(finished(document("type=\"async\"", sender)));
    const auto status = "<Class name='Zorvant_AsyncResponse' majorVersion='1' minorVersion='3' propertyCount='1'>"
                        "<Property name='id' type='uint32'><Value>" +
                        id + "</Value></Property></Class>";
    const struct {
        std::string login;
        int logicalSwitch;
        bool reaches;
    } cases[] = {
        {sender, production, true},     {"", production, true},        {sender, 0, false},
        {peer, production, false},      {stranger, production, false}, {stranger, 0, false},
        {userLogin, production, false},
    };
    for (const auto& [login, logicalSwitch, reaches] : cases) {
        enter(logicalSwitch);
        for (const std::string opcode : {"GetInstance", "MultiCode"}) {
            reply = send("<Request opcode='" + opcode + "' asyncId='" + id + "'>" + login + "</Request>");
            EXPECT_EQ(holds(reply, "Zorvant_Memtest"), reaches) << login << opcode << reply;
        }
        reply = send("<Request opcode='GetInstance' objectCount='1'>" + login + status + "</Request>");
        EXPECT_EQ(holds(reply, ">Delivered<"), reaches) << login << reply;
    }
}

TEST_F(SendersTest, ATransactionBelongsToItsSenderAndTheirAdministrators)
{
    const std::string ofIt = "type='txn' txnId='" + openTransaction() + "'";
    seenOf(document(ofIt, userLogin));
    settle(77);
    const auto replies = [&](const std::string& login) {
        return send(
            "<Request opcode='EnumerateAssociatedInstances' objectCount='1' " + ofIt + ">" + login +
            "<Class name='Zorvant_TxnResponse' majorVersion='1' minorVersion='3' propertyCount='0'/></Request>");
    };
    const auto other = account("eve", {{productionFabric, switchAdmin}});
    EXPECT_LACKS(replies(other), "Zorvant_Memtest");
    EXPECT_HOLDS(replies(userLogin), "Zorvant_Memtest");
    EXPECT_HOLDS(replies(""), "Zorvant_Memtest");
    EXPECT_TRUE(send(document(ofIt, other)).starts_with("Unable to retrieve txn context"));

    // She must reach the transaction neither by the daemon's id nor by the platform's.
    gset_name("eve");
    gset_eff_name("eve");
    gset_role("switchadmin");
    for (const int32_t id : {77, getpid()}) {
        auto transaction = object(ZORVANT_TXN_ID);
        set(&session, *transaction, ZORVANT_TXN_ID_ID, id);
        set(&session, *transaction, ZORVANT_TXN_TYPE_ID, "ZONE_TXN");
        set(&session, *transaction, ZORVANT_TXN_ACTION_ID, "STOP");
        MOX_SetInstance(&session, transaction.get(), wwn);
        EXPECT_TRUE(holdsError(transaction->operationError)) << id;
    }
    EXPECT_TRUE(tarix::currentSwitch()->part<tarix::Zoning>().transaction);
}

TEST_F(SendersTest, TheAdministratorOfOneFabricGetsNoReplyToOneOfTheChassis)
{
    const auto ofChassis = account("bob", {{productionFabric, admin}, {chassis, admin}});
    const auto ofFabric = account("ada", {{productionFabric, admin}});
    const auto ask = [&](const std::string& attributes, const std::string& login, const std::string& object = "") {
        return send("<Request objectCount='1' " + attributes + ">" + login + object + "</Request>");
    };
    std::string several = multiCode(ofChassis);
    several.insert(several.find('>'), " type='async'");
    for (const auto& request : {document("type='async'", ofChassis), several}) {
        const auto poll = "opcode='GetInstance' asyncId='" + std::to_string(finished(request)) + '\'';
        EXPECT_EQ(ask(poll, ofFabric), "Authorization Error");
        EXPECT_HOLDS(ask(poll, ofChassis), "Zorvant_Memtest");
    }

    const std::string ofIt = "type='txn' txnId='" + openTransaction() + "'";
    for (const auto& login : {userLogin, ofChassis.c_str()})
        seenOf(document(ofIt, login));
    settle(77);
    const auto replies = [&](const std::string& login, const char* step) {
        const auto number =
            *step ? "<Property name='sequenceNum' type='sint32'><Value>" + std::string(step) + "</Value></Property>"
                  : "";
        return ask("opcode='EnumerateAssociatedInstances' " + ofIt, login,
                   "<Class name='Zorvant_TxnResponse' majorVersion='1' minorVersion='3' propertyCount='1'>" + number +
                       "</Class>");
    };
    for (const auto& [login, step, reaches] : {std::tuple{ofFabric.c_str(), "1", true},
                                               {ofFabric.c_str(), "2", false},
                                               {ofFabric.c_str(), "", false},
                                               {userLogin, "1", true},
                                               {userLogin, "2", false},
                                               {ofChassis.c_str(), "", true}})
        EXPECT_EQ(holds(replies(login, step), "Zorvant_Memtest"), reaches) << login << ' ' << step;
}

TEST_F(SendersTest, AnAbortBelongsToTheSenderAndTheirAdministrators)
{
    const struct {
        const char* name;
        const char* role;
        int logicalSwitch;
        int32_t status;
    } cases[] = {
        {"eve", "user", production, MOX_UNKNOWN_REQUEST}, {"user", "operator", production, MOX_UNKNOWN_REQUEST},
        {"eve", "admin", 0, MOX_UNKNOWN_REQUEST},         {"user", "user", 0, MOX_UNKNOWN_REQUEST},
        {"user", "user", production, MOX_ACCEPTED},       {"eve", "admin", production, MOX_ACCEPTED},
    };
    const std::unique_lock lock(grw_lock);
    send(document("type=\"async\"")); // keeps the worker busy
    for (const auto& [name, role, logicalSwitch, status] : cases) {
        enter(production);
        reply = send(document("type=\"async\"", userLogin));
        auto question = recordOf(MOX_REQUEST_ASYNC, idIn(reply));
        enter(logicalSwitch);
        gset_eff_name(name);
        gset_role(role);
        MOX_AsyncRecord answer{};
        EXPECT_EQ(mox_abortAsyncOperation(&session, &question, &answer), 0);
        EXPECT_EQ(answer.replyStatus, status) << name << ' ' << role << ' ' << logicalSwitch;
        EXPECT_EQ(answer.state, status == MOX_ACCEPTED ? MOX_APPLICATION_ERROR : 0);
    }
}

TEST_F(SendersTest, AnAbortNeedsTheRightsThatTheReplyNeeds)
{
    tarix::installCommand("/tarix/link_bin/endless", "exec /bin/sleep 60");
    const auto ofChassis = account("bob", {{productionFabric, admin}, {chassis, admin}});
    const auto ofFabric = account("ada", {{productionFabric, admin}});
    const auto call = [&](const std::string& method, const std::string& login, const std::string& property) {
        return "opcode='Extrinsic' opname='" + method + "' objectCount='1'>" + login + "<Class name='Zorvant_" +
               method + "' majorVersion='1' minorVersion='3' propertyCount='1'><Property " + property +
               "</Value></Property></Class></Request>";
    };
    const auto start = [&](const std::string& login) {
        reply =
            send("<Request type='async' " + call("CLICommand", login, "name='cmdBuffer' type='string'><Value>endless"));
        auto question = recordOf(MOX_REQUEST_ASYNC, idIn(reply));
        MOX_AsyncRecord record{};
        EXPECT_TRUE(comesTrue([&] {
            return mox_getAsyncStatus(&session, &question, &record) != 0 || record.state > MOX_IN_PROGRESS ||
                   record.pid != 0;
        })) << "the command does not start";
        return question.id;
    };
    const auto abort = [&](int32_t id, const std::string& login) {
        return send("<Request " +
                    call("AbortOperation", login, "name='messageId' type='uint32'><Value>" + std::to_string(id)));
    };
    const auto command = start(ofChassis);
    EXPECT_HOLDS(abort(command, ofFabric), "Invalid message id received");
    for (const auto& [id, login] :
         {std::pair{command, ofChassis}, {start(ofFabric), ofFabric}, {start(ofFabric), ofChassis}})
        EXPECT_HOLDS(abort(id, login), "hasError=\"0\"");

    // Some requests come without rights. Then the session's roles count, but never against the sender.
    const auto other = start(ofChassis);
    std::ranges::fill(session.roleTable, MOX_NO_ROLE);
    session.roleTable[productionFabric] = admin;
    EXPECT_HOLDS(abort(other, ""), "Invalid message id received");
    std::ranges::fill(session.roleTable, 0);
    auto own = recordOf(MOX_REQUEST_ASYNC, start(account("eve", {{productionFabric, 0}, {chassis, 0}})));
    gset_eff_name("eve");
    MOX_AsyncRecord answer{};
    EXPECT_EQ(mox_abortAsyncOperation(&session, &own, &answer), 0);
    EXPECT_EQ(answer.replyStatus, MOX_ACCEPTED);
    EXPECT_HOLDS(abort(other, ofChassis), "hasError=\"0\"");
}

TEST_F(SendersTest, ARequestForSeveralFabricsNeedsARoleInEach)
{
    constexpr int other = 2, otherFabric = 20;
    PatchedClass sample(ZORVANT_SAMPLECONTAINER_ID);
    sample.operations.set = [](MOX_Session* session, MOX_Instance* instance, const uint8_t* target) {
        return see(session, target, instance);
    };
    session.fabricIds[production] = productionFabric;
    session.fabricIds[other] = otherFabric;
    MOX_AuthInfo rights = senderWith(admin, role::none);
    const auto ask = [&](const std::string& attributes, const std::string& object) {
        const auto document = "<Request restFormat='1' restOperation='16' " + attributes + '>' + object + "</Request>";
        return reply = replyTo(session, wwn, document, &rights).text();
    };
    const auto change = [&](const std::string& attributes) {
        return ask("opcode='SetInstance' objectCount='1' " + attributes,
                   "<Class name='sample-container'><sample-container><sample-uint32>7</sample-uint32>"
                   "</sample-container></Class>");
    };
    std::ranges::fill(session.roleTable, MOX_NO_ROLE);
    for (const bool mayChangeBoth : {false, true}) {
        session.roleTable[otherFabric] = mayChangeBoth ? admin : MOX_NO_ROLE; // the own fabric is in the rights
        session.flags = MOX_SESSION_ALL_FABRICS;
        EXPECT_EQ(holds(change(""), "Authorization Error"), !mayChangeBoth) << reply;
        EXPECT_EQ(calls.size(), mayChangeBoth ? 2 : 0);
        session.flags |= MOX_SESSION_REST;
        EXPECT_EQ(holds(change("type='async'"), "Authorization Error"), !mayChangeBoth) << reply;
    }
    const int32_t id = idIn(reply);
    settle(id);
    EXPECT_EQ(calls.size(), 4u);

    // A role in the fabrics that the request names is enough, also when it is not the host's.
    rights.userRole = MOX_NO_ROLE;
    session.fabricIds[production] = 0;
    EXPECT_LACKS(change("type='async'"), "Authorization Error");
    settle(idIn(reply));
    EXPECT_EQ(calls.size(), 5u);
    session.fabricIds[other] = 0;
    EXPECT_HOLDS(change("type='async'"), "Authorization Error");
    rights.userRole = admin;

    session.flags = 0;
    for (const bool mayRead : {false, true}) {
        session.roleTable[otherFabric] = mayRead ? admin : MOX_NO_ROLE;
        ask("asyncId='" + std::to_string(id) + "' opcode='GetInstance'", "");
        EXPECT_EQ(holds(reply, "Authorization Error"), !mayRead) << reply;
    }
}

TEST_F(SendersTest, AFileThatSomebodyHasLeftIsNoReply)
{
    memtest.operations.get = [](MOX_Session* session, const uint8_t* target, MOX_Instance* instance) {
        writeFile(ResponseFile(false).name, "<Response>of somebody else</Response>");
        return see(session, target, instance);
    };
    seenOf(multiCode());
    EXPECT_HOLDS(reply, "Zorvant_Memtest");
}

} // namespace
