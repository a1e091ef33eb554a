/*
 * Tests transactions at two levels. The first tests call the library's functions directly, most of
 * them on a simulated switch whose state and failures are set through tarix. The later ones send
 * XML documents through the library's handler while a double answers in place of the daemon. Such
 * a test sets the daemon's answer and the saved steps first, then asks, and then compares the
 * result, the reply, the last question to the daemon or the files.
 */
#include "core/async/async_record.h"
#include "core/async/request_files.h"
#include "platform/system/files.h"
#include "tarix/acl.h"
#include "tarix/standin/model.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/switch.h"
#include "tests/documents.h"
#include "tests/core/daemon_double.h"

using namespace mox;
using namespace mox::test;

namespace {

class TransactionsTest : public ChassisTest {
protected:
    // Any refusal becomes -1, so that one number tells whether a transaction was opened.
    int32_t open(int32_t type)
    {
        int32_t id = 0;
        return mox_startTxn(type, &id, text, sizeof text) == 0 ? id : -1;
    }

    char text[128] = "";
};

TEST_F(TransactionsTest, EveryKindOpensOnceAndCloses)
{
    enter(1);
    // Five kinds times three endings make fifteen rounds. A round can open its kind only because
    // the ending before it has closed it.
    for (const int32_t type : {MOX_ZONE_TXN, MOX_AD_TXN, MOX_ACL_TXN, MOX_FCOE_TXN, MOX_IPF_TXN}) {
        for (const auto end : {mox_commitTxn, mox_saveTxn, mox_stopTxn}) {
            int32_t id = open(type);
            EXPECT_GT(id, 0) << type;
            // The second open() fills an id of its own, so the first one stays in id for the
            // checks below.
            EXPECT_EQ(open(type), -1) << type;
            MOX_ActiveTxn active{};
            EXPECT_EQ(mox_getActiveTxn(type, &active), 0);
            EXPECT_EQ(active.id, id) << type;
            EXPECT_EQ(active.abortable, 1);
            EXPECT_EQ(end(type, &id, text, sizeof text), 0) << type << ": " << text;
            // With nothing open the query still succeeds and gives the id 0. The result -1 is for
            // the kinds that are refused altogether.
            EXPECT_EQ(mox_getActiveTxn(type, &active), 0);
            EXPECT_EQ(active.id, 0) << type;
        }
    }
    EXPECT_EQ(getMySwitch(), 1);
    const auto events = tarix::journal(tarix::Event::Raised);
    EXPECT_EQ(events.size(), 1u) << "the stopped policy transaction";
}

TEST_F(TransactionsTest, OtherKindsAreRefused)
{
    int32_t id = 0;
    MOX_ActiveTxn active{};
    // A braced list needs elements of one type, hence the int32_t around the named kind.
    for (const int32_t type : {int32_t{MOX_ISCSI_TXN}, 5, -1}) {
        EXPECT_EQ(mox_startTxn(type, &id, text, sizeof text), -1);
        EXPECT_EQ(mox_stopTxn(type, &id, text, sizeof text), -1);
        EXPECT_EQ(mox_getActiveTxn(type, &active), -1);
    }
    EXPECT_EQ(id, 0);
}

TEST_F(TransactionsTest, FailuresComeWithTheirTexts)
{
    // The same id serves all three commits, because none of them succeeds.
    int32_t id = open(MOX_IPF_TXN);
    tarix::fail("ipfPolicySave", -7);
    EXPECT_EQ(mox_commitTxn(MOX_IPF_TXN, &id, text, sizeof text), -7);
    EXPECT_STREQ(text, "Policy Save failed during commit");
    tarix::fail("ipfPolicySave", 7); // any code but 0 is a failure
    // Here 7 may not come back as it is, unlike -7 and -8: the result has to be negative.
    EXPECT_LT(mox_commitTxn(MOX_IPF_TXN, &id, text, sizeof text), 0);
    // The commit must get past the policy save to reach this failure, so the ones set above no
    // longer apply.
    tarix::fail("ipfTransEnd", -8);
    EXPECT_EQ(mox_commitTxn(MOX_IPF_TXN, &id, text, sizeof text), -8);
    EXPECT_STREQ(text, "IPFilter transaction commit failed");
}

TEST_F(TransactionsTest, AnotherProcessesTransactionIsStoppedByForce)
{
    // The transaction is put straight into the switch's model, so the library has not started it
    // itself.
    int32_t id = 1234;
    auto& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    const auto openElsewhere = [&](bool abortable) { zoning.transaction = {id, abortable, {}, {}}; };

    openElsewhere(false);
    EXPECT_EQ(mox_stopTxn(MOX_ZONE_TXN, &id, text, sizeof text), -22);
    EXPECT_STRNE(text, "");
    openElsewhere(true);
    EXPECT_EQ(mox_stopTxn(MOX_AD_TXN, &id, text, sizeof text), -22) << "a known id is the caller's own here";
    // The refusal above has left the transaction in place. Under its own kind it can now be
    // stopped.
    EXPECT_EQ(mox_stopTxn(MOX_ZONE_TXN, &id, text, sizeof text), 0);
    EXPECT_FALSE(zoning.transaction);
}

TEST(TransactionNames, MatchByTheirBeginning)
{
    EXPECT_EQ(mox_getTxnType("zone_txn"), MOX_ZONE_TXN);
    // Case and anything after the name are ignored, but the name must be complete: ADTXN lacks the
    // underscore.
    EXPECT_EQ(mox_getTxnType("AD_TXN and more"), MOX_AD_TXN);
    EXPECT_EQ(mox_getTxnType("ADTXN"), -1);
    EXPECT_EQ(mox_getTxnType(nullptr), -1);
    EXPECT_EQ(mox_getTxnAction("Commit"), MOX_TXN_COMMIT);
    EXPECT_EQ(mox_getTxnSource("effective"), 1);
    EXPECT_EQ(mox_getTxnSource("Trans"), -1);
    EXPECT_EQ(mox_commitCompleteTxn(1), 0);
    EXPECT_EQ(mox_commitCompleteTxn(2), -1);
}

// ---- Documents

constexpr int32_t id = 77;

// Begins with a daemon that reports transaction 77 as open, with three steps, all done. A test
// changes single fields of the answer before it asks. The documents spell out the 77, so they must
// change together with the constant.
class TransactionDocumentTest : public SwitchTest {
protected:
    TransactionDocumentTest()
    {
        daemon.answer.id = id;
        daemon.answer.txnType = MOX_ACL_TXN;
        daemon.answer.txnStatus = MOX_TXN_OPEN;
        daemon.answer.state = MOX_DONE;
        daemon.answer.sequence = 3;
    }

    MOX_Result ask(const std::string& document)
    {
        const auto answer = replyTo(session, wwn, document);
        reply = answer.reply;
        return answer.result;
    }

    // Asks about the steps of the transaction.
    MOX_Result askForSteps(const std::string& properties, const char* opcode = "EnumerateAssociatedInstances")
    {
        // Without a property the request names no step. An enumeration then means all steps, while
        // GetInstance is refused for its missing key.
        return ask(std::string(R"(<Request type="txn" txnId="77" objectCount="1" opcode=")") + opcode +
                   R"("><Class name="Zorvant_TxnResponse" majorVersion="1" minorVersion="3" propertyCount="1">)" +
                   properties + "</Class></Request>");
    }

    static std::string sequence(int number)
    {
        return R"(<Property name="sequenceNum" type="sint32" encoding="No Encoding"><Value>)" + std::to_string(number) +
               "</Value></Property>";
    }

    // A step consists of two files: the record of its sender and the text of its reply. A failed
    // ASSERT leaves only this function, and the test goes on.
    void saveStep(int32_t number, const char* text, const MOX_AsyncRecord& sender)
    {
        char bytes[sizeof sender];
        mox_writeAsyncRecord(&sender, bytes);
        ASSERT_TRUE(saveIn(asyncFolder, stepRecordName(id, number), {bytes, sizeof bytes}));
        ASSERT_EQ(mox_saveSequence(id, number, text, strlen(text)), 0);
    }
    void saveSteps(std::initializer_list<const char*> replies)
    {
        // Steps count from 1, so {"A", "B"} saves A as step 1 and B as step 2.
        int number = 0;
        for (const char* text : replies)
            saveStep(++number, text, {});
    }

    DaemonDouble daemon;
    std::string reply;
    const std::string change = R"(<Request type="txn" txnId="77" opcode="SetInstance" objectCount="1">
        <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";
};

TEST_F(TransactionDocumentTest, AChangeBecomesTheNextStep)
{
    EXPECT_RESULT(ask(change), MOX_SUCCESS, "");
    const auto& step = daemon.asked.back();
    EXPECT_EQ(step.command, MOX_SCHEDULE_TXN);
    // The document names no kind. It comes from the daemon's answer about transaction 77.
    EXPECT_EQ(step.txnType, MOX_ACL_TXN);
    EXPECT_EQ(step.txnAction, MOX_TXN_STEP);
    EXPECT_EQ(readFile(requestFile(id)), change);
    EXPECT_HOLDS(reply, "Open");
}

TEST_F(TransactionDocumentTest, WithoutATransactionNothingIsSaved)
{
    daemon.answer.replyStatus = MOX_UNKNOWN_REQUEST;
    const auto result = ask(change);
    EXPECT_RESULT(result, MOX_FAILED,
                  "Unable to retrieve txn context for this request Check if a valid transaction was created.");
    EXPECT_EQ(result.subcode, id);
    EXPECT_EQ(readFile(requestFile(id)), std::nullopt);
    // For a change the missing transaction is a failed result, but here the result is a success
    // and the reply holds the error.
    EXPECT_RESULT(askForSteps(sequence(1)), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "Unable to retrive txn request status");
    auto unknown = recordOf(MOX_REQUEST_TXN, id);
    char* text = nullptr;
    EXPECT_EQ(mox_enumerateTxnResponseObject(&session, &unknown, &text).code, MOX_NOT_FOUND);
}

TEST_F(TransactionDocumentTest, StepsAreFetchedOneByOneOrTogether)
{
    saveSteps({"A", "B", "C"});
    EXPECT_RESULT(askForSteps(sequence(2)), MOX_SUCCESS, "");
    EXPECT_EQ(reply, "B");
    EXPECT_EQ(daemon.asked.back().state, MOX_DELIVERED);
    EXPECT_RESULT(askForSteps(""), MOX_SUCCESS, "");
    EXPECT_EQ(reply, "ABC");
    EXPECT_RESULT(askForSteps(sequence(4)), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "Unable to retrieve response");

    // The daemon still reports three steps. With a gap among them the whole enumeration fails, and
    // not even step A is returned.
    ASSERT_EQ(mox_removeSequence(id, 2), 0);
    EXPECT_RESULT(askForSteps(""), MOX_NOT_FOUND, "Unable to retrieve data file");
    EXPECT_EQ(reply, "");
    // The daemon's count decides, not the files: with 0 steps the answer is empty and a success.
    daemon.answer.sequence = 0;
    EXPECT_RESULT(askForSteps(""), MOX_SUCCESS, "");
    EXPECT_EQ(reply, "");
}

TEST_F(TransactionDocumentTest, QuestionsComeTooEarlyWhileStepsAreRunning)
{
    daemon.answer.state = MOX_IN_PROGRESS;
    EXPECT_RESULT(askForSteps(sequence(1)), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "Txn is queued or in progress");
    EXPECT_RESULT(askForSteps(sequence(1), "GetInstance"), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "Progress");
    // The missing key is reported even while the steps are running.
    EXPECT_RESULT(askForSteps("", "GetInstance"), MOX_MISSING_KEY, "Missing Key Property (sequenceNum)");
}

} // namespace
