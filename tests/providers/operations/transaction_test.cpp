#include "tarix/ipc.h"
#include "tarix/standin/model.h"
#include "tarix/standin/fabric/zoning.h"
#include "tests/core/daemon_double.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

class TransactionTest : public ObjectTest {
protected:
    // Opens a transaction, and shows it or the one that is open already.
    Object open(const std::string& type)
    {
        const auto errors = create("Txn", {{"type", type}, {"action", "START"}});
        auto transaction = shown(*last);
        if (!errors.empty())
            transaction["error"] = errors;
        return transaction;
    }

    void openElsewhere(bool abortable) { zoning.transaction = {1234, abortable, {}, {}}; }

    DaemonDouble daemon;
    tarix::Zoning& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
};

TEST_F(TransactionTest, OpensWithTheDaemon)
{
    EXPECT_EQ(create("Txn", {{"type", "zone_txn"}, {"action", "start"}}), "");
    const auto& record = daemon.asked.at(0);
    EXPECT_EQ(record.command, MOX_SCHEDULE_TXN);
    EXPECT_EQ(record.txnType, MOX_ZONE_TXN);
    EXPECT_EQ(record.txnAction, MOX_TXN_START);
    EXPECT_STREQ(record.appUser, "test");
    EXPECT_VALUES(shown(*last), {"Id", std::to_string(record.id)}, {"owned", "1"});

    daemon.answer.replyStatus = -1;
    EXPECT_VALUES(open("FCOE_TXN"), {"error", "Unable to schedule transaction request"}, {"Id", "-"});
}

TEST_F(TransactionTest, GoesOnWithTheDaemonsOwn)
{
    daemon.answer.txnType = MOX_ACL_TXN;
    EXPECT_EQ(change("Txn", {{"Id", "77"}, {"action", "COMMIT"}}), "");
    const auto& record = daemon.asked.at(1);
    EXPECT_EQ(record.id, 77);
    EXPECT_EQ(record.txnType, MOX_ACL_TXN);
    EXPECT_EQ(record.txnAction, MOX_TXN_COMMIT);
    EXPECT_VALUES(shown(*last), {"owned", "1"});
    EXPECT_EQ(change("Txn", {{"Id", "77"}}), "Missing Action Property");
    EXPECT_EQ(change("Txn", {{"Id", "77"}, {"action", "PAUSE"}}), "Invalid Action for Transaction");
}

TEST_F(TransactionTest, SaysWhatIsMissingOrWrong)
{
    EXPECT_VALUES(open("NO_TXN"), {"error", "Invalid Transaction Type"});
    EXPECT_VALUES(open("ISCSI_TXN"), {"error", "Invalid Action for Transaction (not owned by caller) (opcode 1)"});
    EXPECT_EQ(create("Txn", {{"type", "ZONE_TXN"}}), "Missing Action Property");
    EXPECT_EQ(create("Txn", {{"action", "START"}}), "0xff1002 Parameter not found; Missing Transaction Type");
    EXPECT_TRUE(daemon.asked.empty());
}

TEST_F(TransactionTest, ShowsATransactionThatIsOpenAlready)
{
    openElsewhere(false);
    EXPECT_VALUES(open("ZONE_TXN"), {"error", "Another transaction in progress. It is not abortable."}, {"Id", "1234"},
                  {"owned", "0"}, {"abortable", "0"});

    const tarix::IpcService service("MOXDIPC", [](const tarix::IpcRequest& request) {
        EXPECT_EQ(request.data.size(), sizeof(MOX_AsyncRecord));
        return std::string("\0\0\0\x4d", 4);
    });
    openElsewhere(true);
    EXPECT_VALUES(open("ZONE_TXN"), {"error", "Another transaction in progress. It is abortable."}, {"Id", "77"},
                  {"owned", "1"});
}

TEST_F(TransactionTest, OtherToolsTransactionsCanOnlyBeStopped)
{
    daemon.answer.replyStatus = MOX_UNKNOWN_REQUEST;
    daemon.answer.txnType = MOX_ZONE_TXN;
    const std::pair<Values, const char*> cases[] = {
        {{{"Id", "1234"}, {"action", "STOP"}}, "Missing Transaction Type (Required for txn not owned by caller)"},
        {{{"Id", "1234"}, {"type", "ISCSI_TXN"}, {"action", "STOP"}}, "Could not obtain active txn status (not owner)"},
        {{{"Id", "1234"}, {"type", "ZONE_TXN"}, {"action", "SAVE"}},
         "Invalid Action for Transaction (not owned by caller)"},
        {{{"Id", "99"}, {"type", "ZONE_TXN"}, {"action", "STOP"}}, "Invalid transaction id"},
        {{{"Id", "1234"}, {"type", "FCOE_TXN"}, {"action", "STOP"}}, "Invalid transaction id"},
    };
    openElsewhere(true);
    for (const auto& [values, error] : cases) {
        EXPECT_EQ(change("Txn", values), error);
        EXPECT_TRUE(zoning.transaction);
    }
    const Values stop = {{"Id", "1234"}, {"type", "ZONE_TXN"}, {"action", "STOP"}};
    openElsewhere(false);
    EXPECT_EQ(change("Txn", stop), "Transaction not abortable");
    EXPECT_TRUE(zoning.transaction);
    openElsewhere(true);
    EXPECT_EQ(change("Txn", stop), "");
    EXPECT_FALSE(zoning.transaction);
}

TEST_F(TransactionTest, TheLastStepTellsItsStatus)
{
    daemon.answer.txnStatus = MOX_TXN_CLOSED;
    daemon.answer.state = MOX_DONE;
    daemon.answer.sequence = 3;
    copyText(daemon.answer.message, "all well");
    EXPECT_VALUES(read("TxnResponse", {{"Id", "77"}}), {"txnStatus", "Closed"}, {"status", "Done"},
                  {"statusMessage", "all well"}, {"sequenceNum", "3"});
    EXPECT_EQ(read("TxnResponse", {{"Id", "0"}})["error"], "Invalid ID Property");
}

} // namespace
} // namespace mox::test
