/*
 * Tests how asynchronous requests and transaction steps are checked, saved, handed to the daemon
 * and polled. Documents go in through ask(), askAs() or askRest(), and a double of the daemon
 * keeps the messages it gets in daemon.asked. It answers with what the test has put into
 * daemon.answer and daemon.sendStatus. Requests and replies lie in files named by the number of
 * the request, so the tests compare message, file and reply. Session flags and daemon answers stay
 * as set until the test changes them, which makes the order of steps matter.
 */
#include <sys/stat.h>
#include <unistd.h>

#include <mox/classes/identity_passwords.h>
#include <mox/classes/operations_status.h>
#include <mox/classes/rest_examples.h>

#include "core/async/async_record.h"
#include "core/async/request_files.h"
#include "core/requests/document_user.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tarix/roles.h"
#include "tarix/standin/identity/accounts.h"
#include "tests/documents.h"
#include "tests/core/daemon_double.h"

using namespace mox;
using namespace mox::test;

namespace {

// It has no asyncId and therefore counts as a new request.
constexpr char request[] = R"(<Request type="async" opcode="GetInstance" objectCount="1">
    <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";
constexpr char poll[] = R"(<Request type="async" asyncId="5000000" opcode="GetInstance"/>)";
// Must be the asyncId in poll, so that a reply saved under this number is the one that poll
// fetches.
constexpr int32_t id = 5'000'000;

class AsyncTest : public SwitchTest {
protected:
    MOX_Result ask(const std::string& document, MOX_AuthInfo* caller = nullptr)
    {
        const auto answer = replyTo(session, wwn, document, caller);
        reply = answer.reply;
        return answer.result;
    }

    // Sends a request as a REST front end does, with attributes that it has already read.
    MOX_Result askRest(const char* className, uint32_t asyncId, MOX_AuthInfo* caller)
    {
        // The flag stays set after the call. A test that goes on with plain documents has to set
        // session.flags to 0 first.
        session.flags = MOX_SESSION_REST;
        MOX_RequestAttributes attributes{};
        attributes.type = MOX_REQUEST_ASYNC;
        attributes.asyncId = asyncId;
        attributes.className = const_cast<char*>(className);
        char* text = nullptr;
        int32_t length = 0;
        const auto result =
            mox_asyncHandler(&session, "{}", 2, &text, &length, wwn, caller, nullptr, &attributes, MOX_REST_JSON);
        // The text stays null if the handler gives no reply, and a string must not be made from
        // null.
        reply = text ? text : "";
        free(text);
        return result;
    }

    // Sends a document as a REST front end does.
    MOX_Result askAs(MOX_AuthInfo& caller, const std::string& document)
    {
        // This replaces all session flags, as askRest() does, and is not undone afterwards.
        session.flags = MOX_SESSION_REST;
        return ask(document, &caller);
    }

    DaemonDouble daemon;
    std::string reply;
    MOX_AuthInfo admin = senderWith(role::admin);
    MOX_AuthInfo guest = senderWith(role::unknown);
};

TEST(AsyncRecord, TravelsInNetworkByteOrder)
{
    auto record = recordOf(MOX_REQUEST_ASYNC, 0x01020304);
    record.environment.adminDomain = 255;
    record.roleTable[255] = 7;
    record.sessionFlags = 0x80000001;
    copyText(record.message, "done");
    record.reserved76[0] = 0xab; // data of other programs, which must stay
    char bytes[sizeof record];
    mox_writeAsyncRecord(&record, bytes);
    // The number starts at byte 8 with its highest byte, so 0x01020304 gives 1, 2, 3, 4.
    EXPECT_EQ(std::string(bytes + 8, 4), "\1\2\3\4");
    // The low byte comes last in network order, so the 255 of the domain stands at the end of its
    // field.
    EXPECT_EQ(bytes[3495], '\xff');
    // The length is given because the expected text starts with zero bytes, at which a string made
    // from the literal alone would end.
    EXPECT_EQ(std::string(bytes + 3380, 4), std::string("\0\0\0\7", 4));
    EXPECT_EQ(std::string(bytes + 3500, 4), std::string("\x80\0\0\1", 4));

    MOX_AsyncRecord again;
    mox_readAsyncRecord(&again, bytes, sizeof bytes);
    // Comparing whole records also covers the reserved byte set above.
    EXPECT_EQ(memcmp(&again, &record, sizeof record), 0);
    // Twelve bytes reach just to the end of the number, which fills bytes 8 to 11. The request
    // type left by the first reading must become 0 and not stay.
    mox_readAsyncRecord(&again, bytes, 12);
    EXPECT_EQ(again.id, record.id);
    EXPECT_EQ(again.requestType, 0);
    // The message now fills its 1024 bytes without a terminator. Reading has to end it, which
    // leaves 1023 characters.
    memset(bytes + 240, 'x', 1024);
    mox_readAsyncRecord(&again, bytes, sizeof bytes);
    EXPECT_EQ(strlen(again.message), 1023u);
}

TEST_F(AsyncTest, IdsAreNeverUsedTwice)
{
    // A method without a fixed number gets a running one, and these lie above 4'194'304.
    uint32_t last = mox_getId("PortOperation");
    EXPECT_GT(last, 4'194'304u);
    for (int i = 0; i < 100; ++i) {
        const uint32_t next = mox_getId(nullptr);
        EXPECT_GT(next, last);
        last = next;
    }
    // Takes the files of last + 1, last + 1'001 and so on up to last + 19'001, as if other
    // requests owned them.
    for (uint32_t taken = last + 1; taken < last + 20'000; taken += 1'000)
        ASSERT_TRUE(claimRequestFile(static_cast<int32_t>(taken)));
    // The generator must step over the taken numbers. A distance from last that leaves 1 when
    // divided by 1'000, such as 1'001, would be one of them.
    for (int i = 0; i < 3'000; ++i)
        EXPECT_NE((mox_getId(nullptr) - last) % 1'000, 1u);

    // Room for a name of 40 characters and its terminator.
    char name[41] = "";
    EXPECT_EQ(mox_getId("FirmwareDownload"), 20000u);
    EXPECT_EQ(mox_get_static_asyncId("configdownload"), 21000);
    EXPECT_EQ(is_mox_static_asyncId(21000, name), 1);
    EXPECT_STREQ(name, "configdownload");
    EXPECT_EQ(is_mox_static_asyncId(0, name), 0);
}

TEST_F(AsyncTest, SavesANewRequestAndDescribesItsCaller)
{
    // This name must turn up in the environment of the record, from which the daemon learns who
    // asked.
    gset_eff_name("operator1");
    session.roleTable[128] = role::admin;
    EXPECT_RESULT(ask(request, &admin), MOX_SUCCESS, "");
    ASSERT_EQ(daemon.asked.size(), 1u);
    const auto& record = daemon.asked[0];
    EXPECT_EQ(record.command, MOX_SCHEDULE_ASYNC);
    EXPECT_EQ(record.opcode, MOX_OP_GET);
    EXPECT_STREQ(record.className, "Zorvant_MetaInfo");
    EXPECT_STREQ(record.environment.userName, "operator1");
    EXPECT_STREQ(record.environment.role, "admin");
    EXPECT_EQ(record.roleTable[128], role::admin);
    EXPECT_EQ(record.context.userRole, role::admin);
    EXPECT_EQ(memcmp(record.context.targetWwn, wwn, sizeof wwn), 0);
    // The file must hold the document unchanged, under the number that the message carries and the
    // reply names.
    EXPECT_EQ(readFile(requestFile(record.id)), request);
    EXPECT_HOLDS(reply, "Queued");
    EXPECT_HOLDS(reply, std::to_string(record.id));
}

TEST_F(AsyncTest, ARefusedRequestLeavesNothingBehind)
{
    // The daemon may refuse, or the message may not reach it. A refusal passes its status on as
    // subcode, and -2 and -5 have texts of their own. If sending fails, the subcode is 0, whatever
    // sendStatus was.
    const struct {
        int32_t sendStatus;
        int32_t replyStatus;
        int32_t subcode;
        const char* text;
    } cases[] = {
        {0, -2, -2, "Max request limit exceeded"},
        {0, -5, -5, "This operation is already running, please retry later"},
        {0, -9, -9, "Unable to process the request"},
        {-5, 0, 0, "Unable to process the request"},
    };
    for (const auto& [sendStatus, replyStatus, subcode, text] : cases) {
        daemon.sendStatus = sendStatus;
        daemon.answer.replyStatus = replyStatus;
        const auto result = ask(request);
        EXPECT_RESULT(result, MOX_FAILED, text);
        EXPECT_EQ(result.subcode, subcode);
        // No value means that there is no file. One left under the number of a refused request
        // would never be fetched.
        EXPECT_EQ(readFile(requestFile(daemon.asked.back().id)), std::nullopt);
    }
}

TEST_F(AsyncTest, NobodyGainsRightsByWaiting)
{
    EXPECT_RESULT(ask(request, &guest), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_RESULT(askRest("show-status", 0, &guest), MOX_NOT_AUTHORIZED, "Authorization Error");
    // With the REST flag a missing caller is refused like one without rights, though other tests
    // send plain documents without a caller and succeed.
    EXPECT_RESULT(askRest("show-status", 0, nullptr), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_RESULT(askRest("no-such-class", 0, &admin), MOX_UNKNOWN_RESOURCE, "Invalid operation");
    // The refusals must come before the daemon hears of the request.
    EXPECT_TRUE(daemon.asked.empty());
}

TEST_F(AsyncTest, NobodyTakesAMethodsIdThroughAnotherClass)
{
    constexpr char download[] = R"({"request": {"type": "async", "restFormat": 2, "opcode": "Extrinsic",
        "opname": "FirmwareDownload", "restOperation": 16, "classname": "password", "class": {"password": {}}}})";
    // This role may change passwords, and the documents put that class first. It must not open the
    // way to a method or to a second class.
    MOX_AuthInfo user = senderWith(role::user);
    EXPECT_RESULT(askAs(user, download), MOX_NOT_AUTHORIZED, "Authorization Error");
    // The first class is allowed and the second is not, so a check that stops at the first would
    // let this through.
    EXPECT_RESULT(ask(R"(<Request type="async" opcode="SetInstance" restFormat="1" restOperation="16" objectCount="2">
        <Class name="password"><password><user-name>user</user-name></password></Class>
        <Class name="fibrechannel"><fibrechannel><name>0/1</name></fibrechannel></Class></Request>)",
                      &user),
                  MOX_NOT_AUTHORIZED, "Authorization Error");
    // The calls above left the REST flag set, and the next document is in the plain form.
    session.flags = 0;
    EXPECT_RESULT(ask(R"(<Request type="async" opcode="Extrinsic" opname="ConfigDownload" objectCount="1">
        <Class name="Zorvant_passwd" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)",
                      &user),
                  MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_TRUE(daemon.asked.empty());
}

// The attributes of a REST request name a class that every user may change, and the document holds another one.
TEST_F(AsyncTest, ARestRequestNeedsTheRightToAllThatItRuns)
{
    copyText(session.appName, "moxd"); // where documents with several operations run
    // The last two braces close the document that inJson begins, so this text is only valid as its
    // end.
    const std::string policy = R"("classname": "password", "class": {"password-cfg": {"minimum-length": 10}}}})";
    const std::string inJson =
        R"({"request": {"type": "async", "restFormat": 2, "restOperation": 16, "opcode": "SetInstance", )" + policy;
    const std::string operation = R"(<Operation opcode="SetInstance" objectCount="1">
        <Class name="Zorvant_PasswdCfg" majorVersion="1" minorVersion="3" propertyCount="1"><Property name="minLength"
        type="uint32" encoding="No Encoding"><Value>11</Value></Property></Class></Operation>)";
    // The harmless class stands beside the operation, and the real change is inside it.
    const std::string inOperation =
        R"(<Request type="async" opcode="MultiCode" restFormat="1" restOperation="16"><Class name="password"/>)" +
        operation + "</Request>";
    // With a number and the wish for a partial reply this is a poll in form, but it holds a change
    // that is run at once.
    const std::string inPoll = R"(<Request type="async" asyncId="5000000" asyncPartialResp="1" opcode="SetInstance"
        restFormat="1" restOperation="16" objectCount="1"><Class name="password"><password-cfg>
        <minimum-length>12</minimum-length></password-cfg></Class></Request>)";
    std::string inStep = inPoll;
    // Replaces the text from the type up to the opcode, so that type async with its number and
    // partial wish becomes type txn with txnId 77. The change inside stays the same.
    inStep.replace(inStep.find("async"), inStep.find(" opcode") - inStep.find("async"), "txn\" txnId=\"77\"");
    // Reads the value afresh and sets the REST flag as it does so. The -1 for a missing property
    // cannot be mistaken for the 12 expected at the end.
    const auto minimumLength = [&] {
        session.flags = MOX_SESSION_REST;
        auto policy = object(ZORVANT_PASSWDCFG_ID);
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, policy.get()), MOX_SUCCESS, "");
        const auto* length = find(*policy, ZORVANT_PASSWDCFG_MINLENGTH_ID);
        return length ? integerOf(*length) : -1;
    };
    // A partial reply belongs to a request that is still running, so without this state inPoll
    // might be turned away for another reason than missing rights.
    daemon.answer.state = MOX_IN_PROGRESS;
    const auto before = minimumLength();
    MOX_AuthInfo user = senderWith(role::user);
    for (const auto& document : {inJson, inOperation, inPoll, inStep})
        EXPECT_RESULT(askAs(user, document), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_EQ(minimumLength(), before);
    // The list of messages need not be empty, since a poll may ask for a status. Only a scheduled
    // request would mean that a document got through.
    EXPECT_TRUE(
        std::ranges::none_of(daemon.asked, [](const auto& record) { return record.command == MOX_SCHEDULE_ASYNC; }));

    // The opcode is still SetInstance, but there is no object to change, so the same user may
    // poll.
    EXPECT_RESULT(askAs(user, R"(<Request type="async" asyncId="5000000" opcode="SetInstance" restFormat="1"/>)"),
                  MOX_SUCCESS, "");
    for (const auto& document : {inJson, inOperation}) {
        EXPECT_RESULT(askAs(admin, document), MOX_SUCCESS, "");
        EXPECT_EQ(daemon.asked.back().command, MOX_SCHEDULE_ASYNC);
        EXPECT_EQ(readFile(requestFile(daemon.asked.back().id)), document);
    }
    EXPECT_RESULT(askAs(admin, inPoll), MOX_SUCCESS, "");
    // Only inPoll runs on the spot. The 10 and 11 of the other two documents wait in their files,
    // and the different numbers show which one took effect.
    EXPECT_EQ(minimumLength(), 12);
}

// Gives "ada" a new role with the rights to one group of classes. Returns her rights.
MOX_AuthInfo giveRoleFor(const char* group)
{
    // The account and the sender carry only this number, so the new role must be the one found
    // under it.
    constexpr int32_t newRole = 20;
    RbacClassEntry entry{"", RBAC_OBSERVE_MODIFY};
    copyText(entry.className, group);
    // The count of 1 leaves out the null that ends the list.
    RbacClassEntry* classes[] = {&entry, nullptr};
    const RbacRole role{.name = "specialist", .classes = classes, .classCount = 1};
    EXPECT_EQ(drbac_role_add(&role, 0), 0);
    auto& ada = tarix::model().part<tarix::Accounts>().accounts["ada"];
    ada.setPassword("secret");
    ada.roles.fill(newRole);
    return senderWith(newRole);
}

// The documents, without and with ada's credentials.
std::vector<std::string> asAda(std::initializer_list<const char*> documents)
{
    std::vector<std::string> all(documents.begin(), documents.end());
    for (std::string document : documents) {
        // Puts the credentials behind the first '>', as first child of the root. The start tag
        // must therefore have no '>' in a value and must not close itself, which is why the poll
        // without content is written with an end tag.
        document.insert(document.find('>') + 1,
                        R"(<Authentication AuthType="BASICSESSION" AuthId="YWRhOnNlY3JldA=="/>)");
        all.push_back(document);
    }
    return all;
}

TEST_F(AsyncTest, WhoMayRunARequestMayPollIt)
{
    auto loader = giveRoleFor("maintenance");
    // The order matters: the download is scheduled first, and the polls after it depend on the
    // context it leaves in the double. Its own number, 20000, is then polled through another
    // class.
    for (const auto& document : asAda({
             R"(<Request type="async" opcode="Extrinsic" opname="FirmwareDownload" restFormat="1" restOperation="16"
                objectCount="1"><Class name="firmwaredownload-parameters"><firmwaredownload-parameters/></Class></Request>)",
             R"(<Request type="async" asyncId="5000000" opcode="GetInstance"></Request>)",
             R"(<Request type="async" asyncId="20000" opcode="GetInstance" restFormat="1" restOperation="16"
                objectCount="1"><Class name="show-status"><show-status/></Class></Request>)",
         })) {
        SCOPED_TRACE(document);
        EXPECT_RESULT(askAs(loader, document), MOX_SUCCESS, "");
        const auto& asked = daemon.asked.back();
        EXPECT_STREQ(asked.environment.role, "specialist") << "by this the daemon knows whose request it is";
        // A daemon gives back the context saved with a request. The double is made to do the same,
        // so the polls are judged by the rights of the real sender.
        if (asked.command == MOX_SCHEDULE_ASYNC)
            daemon.answer.context = asked.context;
    }
    EXPECT_RESULT(askAs(loader, R"({"request": {"type": "async", "asyncId": 20000, "restFormat": 2, "restOperation": 16,
        "opcode": "GetInstance", "classname": "show-status", "class": {"show-status": {}}}})"),
                  MOX_SUCCESS, "");
    session.flags = 0;
    EXPECT_RESULT(ask(poll, &loader), MOX_SUCCESS, "");
    // The daemon still answers with the sender's context, so only the rights of the caller differ
    // from the poll before.
    EXPECT_RESULT(ask(poll, &guest), MOX_NOT_AUTHORIZED, "Authorization Error");
}

TEST_F(AsyncTest, WhoMaySendAStepMayAskForItsReply)
{
    daemon.answer.state = MOX_DONE;
    auto zoner = giveRoleFor("zoning");
    for (const auto& document : asAda({
             R"(<Request type="txn" txnId="77" opcode="SetInstance" objectCount="1">
                <Class name="Zorvant_zone" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)",
             R"(<Request type="txn" txnId="77" opcode="EnumerateAssociatedInstances" objectCount="1">
                <Class name="Zorvant_TxnResponse" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)",
         })) {
        SCOPED_TRACE(document);
        EXPECT_RESULT(askAs(zoner, document), MOX_SUCCESS, "");
        // The same document must pass on both roads, first with the REST flag and then without it.
        session.flags = 0;
        EXPECT_RESULT(ask(document.c_str(), &zoner), MOX_SUCCESS, "");
    }
}

TEST_F(AsyncTest, ARequestWithoutObjectsNeedsRightsToo)
{
    // None of these counts an object: the count is 0 or missing, even where a class is named, and
    // the operation inside the last one is empty. A check that only walks the objects would find
    // nothing to refuse and let the guest in.
    for (
        const char* document : {
            R"(<Request type="async" opcode="GetInstance" objectCount="0"/>)",
            R"(<Request type="txn" txnId="77" opcode="SetInstance" objectCount="0"><Class name="Zorvant_zone"/></Request>)",
            R"(<Request type="txn" txnId="77" opcode="EnumerateAssociatedInstances" objectCount="0">
                <Class name="Zorvant_TxnResponse"/></Request>)",
            R"(<Request type="txn" txnId="77" opcode="MultiCode"/>)",
            R"(<Request type="async" opcode="MultiCode"><Operation opcode="SetInstance"/></Request>)",
        })
        EXPECT_RESULT(ask(document, &guest), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_TRUE(daemon.asked.empty());
}

TEST_F(AsyncTest, OnlyMethodsHaveIdsOfTheirOwn)
{
    std::string read = request;
    // A method name counts only with the opcode Extrinsic. On a read it must be dropped, or the
    // request would take the fixed number 20000 from the real download.
    read.insert(read.find(" opcode"), R"( opname="FirmwareDownload")");
    EXPECT_RESULT(ask(read.c_str()), MOX_SUCCESS, "");
    EXPECT_GT(daemon.asked.at(0).id, 21000);
    EXPECT_STREQ(daemon.asked.at(0).methodName, "");
    // The same name with the right opcode gets the fixed number, even without objects.
    EXPECT_RESULT(ask(R"(<Request type="async" opcode="Extrinsic" opname="FirmwareDownload"/>)"), MOX_SUCCESS, "");
    EXPECT_EQ(daemon.asked.at(1).id, 20000);
}

TEST_F(AsyncTest, NoRoadSavesCredentials)
{
    constexpr char login[] = R"(<Authentication AuthType="BASICSESSION" AuthId="dXNlcjp1c2VyLVBhc3Mx"/>)";
    const std::string rest = std::string(R"(<Request type="async" opcode="GetInstance" restFormat="1" objectCount="1"
        restOperation="16">)") +
                             login + R"(<Class name="sample-container"><sample-container/></Class></Request>)";
    session.flags = MOX_SESSION_REST;
    EXPECT_RESULT(ask(rest.c_str(), &admin), MOX_SUCCESS, "");

    session.flags = 0;
    std::string step = request;
    // The credentials go directly behind the start tag of the root, where the REST document above
    // has them too.
    step.insert(step.find('>') + 1, login);
    MOX_RequestAttributes attributes{.type = MOX_REQUEST_TXN, .txnId = 77};
    char* text = nullptr;
    int32_t length = 0;
    // The length is given as 0, yet the whole text must be read, as the check for the class in the
    // saved file shows.
    EXPECT_RESULT(mox_txnHandler(&session, step.c_str(), 0, &text, &length, &attributes), MOX_SUCCESS, "");
    free(text);

    // The first message comes from the REST request and the last one from the step.
    for (const auto& record : {daemon.asked.at(0), daemon.asked.back()}) {
        // A missing file becomes empty text and fails at the next check. Otherwise it would pass
        // as a file without credentials.
        const auto saved = readFile(requestFile(record.id)).value_or("");
        EXPECT_HOLDS(saved, "<Class");
        EXPECT_LACKS(saved, "dXNlcjp1");
        // The name of the sender must still reach the daemon, though the credentials are not
        // saved.
        EXPECT_STREQ(record.environment.userName, "user");
    }
}

TEST_F(AsyncTest, AFinishedRequestIsFetchedAndMarked)
{
    daemon.answer.state = MOX_IN_PROGRESS;
    EXPECT_RESULT(ask(poll), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "Progress");
    // While the request runs, asking for its status is the only message; nothing is marked yet.
    EXPECT_EQ(daemon.asked.size(), 1u);

    daemon.answer.state = MOX_DONE;
    // The daemon says done, but there is no file under the number yet, and that must be an error
    // and not an empty reply.
    EXPECT_RESULT(ask(poll), MOX_FAILED, "Unable to retrieve response");
    ASSERT_EQ(mox_save(id, "<Response/>", 11), 0);
    EXPECT_RESULT(ask(poll), MOX_SUCCESS, "");
    EXPECT_EQ(reply, "<Response/>");
    // The mark is a second message after the question for the status, so it is the last in the
    // list.
    EXPECT_EQ(daemon.asked.back().command, MOX_SET_STATUS);
    EXPECT_EQ(daemon.asked.back().state, MOX_DELIVERED);

    // REST front ends get the status object instead of the reply.
    EXPECT_RESULT(askRest("show-status", id, &admin), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "\"done\"");
    EXPECT_EQ(daemon.asked.back().state, MOX_DELIVERED);
    // Counted just before the next call, because the list still holds the messages of all earlier
    // ones.
    const size_t messages = daemon.asked.size();
    EXPECT_RESULT(askRest("show-status", 21000, &admin), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "21000");
    EXPECT_EQ(daemon.asked.size(), messages) << "the status of a configuration download needs no daemon";
}

TEST_F(AsyncTest, RepliesAreForRightsLikeThoseOfTheSender)
{
    ASSERT_EQ(mox_save(id, "<Response/>", 11), 0);
    daemon.answer.state = MOX_DONE;
    MOX_AuthInfo observer = senderWith(role::user);
    MOX_AuthInfo root = senderWith(role::root);
    // The asker needs at least the rights of the sender: an admin gets the reply of an observer,
    // but not that of root. A sender whose role is unknown can be matched by nobody, so here even
    // the admin is refused.
    const struct {
        MOX_AuthInfo sender;
        MOX_AuthInfo asker;
        bool reaches;
    } cases[] = {
        {observer, observer, true}, {observer, admin, true}, {observer, guest, false}, {admin, observer, false},
        {admin, admin, true},       {admin, root, true},     {root, admin, false},     {guest, admin, false},
    };
    for (auto [sender, asker, reaches] : cases) {
        // Marks the two roles below as those of the caller who sent the request.
        daemon.answer.context.hasRights = MOX_CALLERS_RIGHTS;
        daemon.answer.context.userRole = sender.userRole;
        daemon.answer.context.chassisRole = sender.chassisRole;
        const auto result = ask(poll, &asker);
        EXPECT_EQ(result.code, reaches ? MOX_SUCCESS : MOX_NOT_AUTHORIZED) << sender.userRole << ' ' << asker.userRole;
        // The code alone would not show that the text was held back, so the reply must be empty as
        // well.
        EXPECT_EQ(reply, reaches ? "<Response/>" : "");
    }
    // Without the mark nothing tells whose reply this is, and the observer who got it above is
    // refused.
    daemon.answer.context = {};
    EXPECT_RESULT(ask(poll, &observer), MOX_NOT_AUTHORIZED, "Authorization Error");

    constexpr char withLogin[] = R"(<Request type="async" asyncId="5000000">
        <Authentication AuthType="BASICSESSION" AuthId="dXNlcjp3cm9uZw=="/></Request>)";
    // No caller is given, so a wrong login in the document must fail the poll. Ignoring it would
    // hand out the reply as to a local caller.
    EXPECT_RESULT(ask(withLogin), MOX_INVALID_PARAMETER, "Invalid credentials passed.");

    // For REST front ends the status object holds the output of a command.
    daemon.answer.opcode = MOX_OP_EXTRINSIC;
    copyText(daemon.answer.methodName, "CLICommand");
    EXPECT_RESULT(askRest("show-status", id, &observer), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_RESULT(askRest("show-status", id, &admin), MOX_SUCCESS, "");
    // The missing caller is refused before the class is looked up. An admin who names the same
    // class for a new request is told that it is unknown.
    EXPECT_RESULT(askRest("no-such-class", id, nullptr), MOX_NOT_AUTHORIZED, "Authorization Error");
}

TEST_F(AsyncTest, KeysAreReadWhateverLengthIsGiven)
{
    const std::string document = R"(<Request opcode="GetInstance" objectCount="1">
        <Class name="Zorvant_AsyncResponse" majorVersion="1" minorVersion="3" propertyCount="1">
        <Property name="id" type="uint32" encoding="No Encoding"><Value>77</Value></Property></Class></Request>)";
    // The last value, 1'048'576, lies far behind the end of the text. The number must be found by
    // the terminator alone.
    for (const int32_t ignored : {-1, 0, 1 << 20}) {
        int32_t read = 0;
        EXPECT_RESULT(getAsyncId(&session, document.c_str(), ignored, &read), MOX_SUCCESS, "");
        EXPECT_EQ(read, 77);
    }
}

TEST_F(AsyncTest, SaysWhyThereIsNoReply)
{
    daemon.answer.state = MOX_APPLICATION_ERROR;
    copyText(daemon.answer.message, "Switch must be disabled");
    const auto result = ask(poll);
    EXPECT_RESULT(result, MOX_FAILED, "Switch must be disabled");
    // Here the subcode is the number of the request, not a status as when a new request is
    // refused.
    EXPECT_EQ(result.subcode, id);
    daemon.answer = {};
    daemon.answer.replyStatus = MOX_UNKNOWN_REQUEST;
    // What lies under the number is then a request and no reply. The daemon does not know it, so
    // its text must not be shown.
    ASSERT_EQ(mox_save(id, "somebody's request", 18), 0);
    EXPECT_RESULT(ask(poll), MOX_FAILED, "Unable to retrieve response");
    EXPECT_EQ(reply, "");
    // The reply status from above is still set, but a failed message must be reported first and
    // with a text of its own.
    daemon.sendStatus = -5;
    EXPECT_RESULT(ask(poll), MOX_FAILED, "Unable to retrieve request status");
}

TEST_F(AsyncTest, APartialReplyComesFromTheRequestItself)
{
    daemon.answer.state = MOX_IN_PROGRESS;
    std::string partial = request;
    // Gives the document a known number and the wish for a partial reply, while it keeps the class
    // that is to be read.
    partial.insert(partial.find(" opcode"), R"( asyncId="5000000" asyncPartialResp="1")");
    EXPECT_RESULT(ask(partial.c_str()), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "asyncOperationStatus=\"progress\"");
    // The wish must not stay behind in the NV data, where a later request would find it.
    EXPECT_EQ(mox_getNVData("asyncPartialResp"), nullptr);
}

TEST_F(AsyncTest, TheCommandLineHandsOverObjects)
{
    session.flags = MOX_SESSION_REST;
    // The value set next holds a '<', which would break the saved XML if it were not escaped.
    // After decoding it must be the same again.
    auto parameters = object(ZORVANT_SAMPLELIST_ID);
    set(&session, *parameters, ZORVANT_SAMPLELIST_SAMPLESTRING_ID, "a < b");
    // The attribute takes a char pointer, to which a string literal does not convert, so the name
    // lies in an array.
    char method[] = "CLICommand";
    MOX_RequestAttributes attributes{};
    attributes.type = MOX_REQUEST_ASYNC;
    attributes.opcode = MOX_OP_EXTRINSIC;
    attributes.opname = method;
    MOX_Instance* status = nullptr;
    EXPECT_RESULT(mox_cliAsyncHandler(&session, parameters.get(), &status, &attributes), MOX_SUCCESS, "");
    // Takes the object over before the assertion, so that it is freed even if the test ends there.
    const InstancePtr owner(status);
    ASSERT_TRUE(status);
    const auto& record = daemon.asked.at(0);
    EXPECT_STREQ(record.methodName, "CLICommand");

    // The saved document must be one that the daemon can decode.
    const auto document = readFile(requestFile(record.id)).value_or("");
    MOX_Request decoded{};
    EXPECT_RESULT(MOX_DecodeXML(&session, document.c_str(), document.size(), wwn, &decoded), MOX_SUCCESS, "");
    EXPECT_STREQ(decoded.op.opname, "CLICommand");
    ASSERT_EQ(decoded.op.objects.count, 1) << document;
    EXPECT_EQ(findText(*decoded.op.objects.instances[0], ZORVANT_SAMPLELIST_SAMPLESTRING_ID), "a < b") << document;
    mox_FreeRequest(&session, &decoded);

    // The same attributes now carry a number, which turns the call into a poll. It needs no
    // parameters.
    attributes.asyncId = id;
    daemon.answer.state = MOX_DONE;
    InstancePtr polled;
    EXPECT_RESULT(mox_cliAsyncHandler(&session, nullptr, &status, &attributes), MOX_SUCCESS, "");
    polled.reset(status);
    EXPECT_EQ(findText(*polled, ZORVANT_ASYNCRESPONSE_STATUS_ID), "done");
    EXPECT_EQ(daemon.asked.back().state, MOX_DELIVERED);

    // Without a number this is a new request again, and for that the missing parameters are an
    // error.
    attributes.asyncId = 0;
    EXPECT_RESULT(mox_cliAsyncHandler(&session, nullptr, &status, &attributes), MOX_FAILED,
                  "Input parameters are not valid");
}

TEST_F(AsyncTest, RequestFilesAreForTheirOwnersAlone)
{
    char* text = nullptr;
    int32_t length = 0;
    // A length of 0 is refused and leaves no file, so the reading that follows fails too.
    EXPECT_EQ(mox_save(42, "text", 0), -1);
    EXPECT_EQ(mox_retrieve(42, &text, &length), -1);
    ASSERT_EQ(mox_saveSequence(42, 1, "text", 4), 0);
    struct stat status;
    ASSERT_EQ(stat(tarix::path("/tmp/mox/42.1.xml").c_str(), &status), 0);
    // The mask drops the file type and keeps the special bits, so a file with one of those would
    // fail as well.
    EXPECT_EQ(status.st_mode & 07777, 0660u);

    // Links that others have made must not be followed, neither to read nor to write.
    ASSERT_EQ(symlink("/etc/passwd", tarix::path("/tmp/mox/43.xml").c_str()), 0);
    EXPECT_EQ(mox_retrieve(43, &text, &length), -1);
    // Saving must put a real file in place of the link. The reading that follows, refused a moment
    // ago, now gives the saved text.
    EXPECT_EQ(mox_save(43, "text", 4), 0);
    EXPECT_EQ(mox_retrieve(43, &text, &length), 0);
    EXPECT_EQ(std::string(text, length), "text");
    free(text);
    // A number whose file exists cannot be claimed, even by the program that made it.
    EXPECT_FALSE(claimRequestFile(43));
    EXPECT_EQ(mox_remove(43), 0);
    EXPECT_EQ(mox_remove(0), -1);
    EXPECT_EQ(mox_removeSequence(5, -1), -1);
    // From here on the directory itself is a link. The file 42.1.xml still lies behind it, but
    // must be neither found nor joined by new ones. This part comes last because the directory is
    // not put back.
    ASSERT_EQ(rename(tarix::path("/tmp/mox").c_str(), tarix::path("/tmp/elsewhere").c_str()), 0);
    ASSERT_EQ(symlink("elsewhere", tarix::path("/tmp/mox").c_str()), 0);
    EXPECT_EQ(mox_retrieveSequence(42, 1, &text, &length), -1);
    EXPECT_EQ(mox_save(44, "text", 4), -1);
    EXPECT_RESULT(ask(request), MOX_FAILED, "Unable to save file, internal error");
}

TEST(RequestFiles, CredentialsAreTakenOutOfDocuments)
{
    // The content is written anew, without prefixes and with end tags for empty elements, so it
    // differs from the document even if nothing is taken out. Only a child of the root counts as
    // credentials, in upper or lower case. The second row has one in a comment and one a level
    // deeper, and neither is taken.
    const struct {
        const char* document;
        const char* content;
        const char* credentials;
    } cases[] = {
        {"<R><x:authentication a='>'/><C/></R>", "<R><C></C></R>", "<authentication a=\"&gt;\"></authentication>"},
        {"<R><!-- <Authentication/> --><A><Authentication/></A></R>", "<R><A><Authentication></Authentication></A></R>",
         ""},
        // Values must not change.
        {"<?xml version='1.0' encoding='ISO-8859-1'?><R a='\"&#10;'>\xe4 &amp;lt;&#13;<![CDATA[<b>]]]]>&gt;</R>",
         "<R a=\"&quot;&#10;\">&#xE4; &amp;lt;&#13;&lt;b&gt;]]&gt;</R>", ""},
        // No name may turn into another one.
        {"<R xmlns:a='a' xmlns:b='b' a:n='1' b:n='2' a:b:opcode='3'><a:b:Operation/></R>", "<R n=\"1\"></R>", ""},
    };
    // In the last row a:n and b:n would both become n, and only the first is kept. Names with two
    // colons are dropped whole, since cutting them down would make an opcode or an operation out
    // of them.
    for (const auto& [document, content, credentials] : cases) {
        const auto parts = splitCredentials(document);
        EXPECT_EQ(parts.content, content);
        EXPECT_EQ(parts.credentials, credentials);
    }
}

} // namespace
