#include <optional>
#include <mox/classes/operations_status.h>

#include "tarix/ipc.h"
#include "tarix/standin/model.h"
#include "tarix/standin/fabric/zoning.h"
#include "tests/core/daemon_double.h"

using namespace mox;
using namespace mox::test;

namespace {

class TransactionTest : public SwitchTest {
protected:
    using Change = decltype(MOX_SetInstance);

    // Creates or sets the transaction object with these texts; nullptr leaves a property out.
    std::string act(const char* type, const char* action, std::optional<int32_t> id = {})
    {
        transaction = object(ZORVANT_TXN_ID);
        if (id)
            set(&session, *transaction, ZORVANT_TXN_ID_ID, *id);
        if (type)
            set(&session, *transaction, ZORVANT_TXN_TYPE_ID, type);
        if (action)
            set(&session, *transaction, ZORVANT_TXN_ACTION_ID, action);
        const auto result = id ? MOX_SetInstance(&session, transaction.get(), wwn)
                               : MOX_CreateInstance(&session, wwn, transaction.get());
        return holdsError(transaction->operationError) ? textOfError(transaction->operationError) : result.text;
    }

    std::optional<int64_t> value(const MOX_PropertyDesc& descriptor) { return findInteger(*transaction, descriptor); }

    void openElsewhere(bool abortable) { zoning.transaction = {1234, abortable, {}, {}}; }

    DaemonDouble daemon;
    tarix::Zoning& zoning = tarix::currentSwitch()->part<tarix::Zoning>();
    InstancePtr transaction;
};

TEST_F(TransactionTest, OpensWithTheDaemon)
{
    EXPECT_EQ(act("zone_txn", "start"), "");
    const auto& record = daemon.asked.at(0);
    EXPECT_EQ(record.command, MOX_SCHEDULE_TXN);
    EXPECT_EQ(record.txnType, MOX_ZONE_TXN);
    EXPECT_EQ(record.txnAction, MOX_TXN_START);
    EXPECT_STREQ(record.appUser, "test");
    EXPECT_EQ(value(ZORVANT_TXN_ID_ID), record.id);
    EXPECT_EQ(value(ZORVANT_TXN_OWNED_ID), 1);

    daemon.answer.replyStatus = -1;
    EXPECT_EQ(act("FCOE_TXN", "START"), "Unable to schedule transaction request");
    EXPECT_EQ(value(ZORVANT_TXN_ID_ID), std::nullopt);
}

TEST_F(TransactionTest, GoesOnWithTheDaemonsOwn)
{
    daemon.answer.txnType = MOX_ACL_TXN;
    EXPECT_EQ(act(nullptr, "COMMIT", 77), "");
    const auto& record = daemon.asked.at(1);
    EXPECT_EQ(record.id, 77);
    EXPECT_EQ(record.txnType, MOX_ACL_TXN);
    EXPECT_EQ(record.txnAction, MOX_TXN_COMMIT);
    EXPECT_EQ(value(ZORVANT_TXN_OWNED_ID), 1);
    EXPECT_EQ(act(nullptr, nullptr, 77), "Missing Action Property");
    EXPECT_EQ(act(nullptr, "PAUSE", 77), "Invalid Action for Transaction");
}

TEST_F(TransactionTest, SaysWhatIsMissingOrWrong)
{
    EXPECT_EQ(act("NO_TXN", "START"), "Invalid Transaction Type");
    EXPECT_EQ(act("ZONE_TXN", nullptr), "Missing Action Property");
    EXPECT_EQ(act("ISCSI_TXN", "START"), "Invalid Action for Transaction (not owned by caller)");
    act(nullptr, "START");
    EXPECT_EQ(textOfError(transaction->operationError), "Missing Transaction Type");
    EXPECT_TRUE(daemon.asked.empty());
}

TEST_F(TransactionTest, ShowsATransactionThatIsOpenAlready)
{
    openElsewhere(false);
    EXPECT_EQ(act("ZONE_TXN", "START"), "Another transaction in progress. It is not abortable.");
    EXPECT_EQ(value(ZORVANT_TXN_ID_ID), 1234);
    EXPECT_EQ(value(ZORVANT_TXN_OWNED_ID), 0);
    EXPECT_EQ(value(ZORVANT_TXN_ABORTABLE_ID), 0);

    const tarix::IpcService service("MOXDIPC", [](const tarix::IpcRequest& request) {
        EXPECT_EQ(request.data.size(), sizeof(MOX_AsyncRecord));
        return std::string("\0\0\0\x4d", 4);
    });
    openElsewhere(true);
    EXPECT_EQ(act("ZONE_TXN", "START"), "Another transaction in progress. It is abortable.");
    EXPECT_EQ(value(ZORVANT_TXN_ID_ID), 77);
    EXPECT_EQ(value(ZORVANT_TXN_OWNED_ID), 1);
}

TEST_F(TransactionTest, OtherToolsTransactionsCanOnlyBeStopped)
{
    daemon.answer.replyStatus = MOX_UNKNOWN_REQUEST;
    daemon.answer.txnType = MOX_ZONE_TXN;
    const struct {
        const char* type;
        const char* action;
        int32_t id;
        const char* error;
    } cases[] = {
        {nullptr, "STOP", 1234, "Missing Transaction Type (Required for txn not owned by caller)"},
        {"ISCSI_TXN", "STOP", 1234, "Could not obtain active txn status (not owner)"},
        {"ZONE_TXN", "SAVE", 1234, "Invalid Action for Transaction (not owned by caller)"},
        {"ZONE_TXN", "STOP", 99, "Invalid transaction id"},
        {"FCOE_TXN", "STOP", 1234, "Invalid transaction id"},
    };
    openElsewhere(true);
    for (const auto& [type, action, id, error] : cases) {
        EXPECT_EQ(act(type, action, id), error);
        EXPECT_TRUE(zoning.transaction);
    }
    openElsewhere(false);
    EXPECT_EQ(act("ZONE_TXN", "STOP", 1234), "Transaction not abortable");
    EXPECT_TRUE(zoning.transaction);
    openElsewhere(true);
    EXPECT_EQ(act("ZONE_TXN", "STOP", 1234), "");
    EXPECT_FALSE(zoning.transaction);
}

TEST_F(TransactionTest, TheStatusOfItsSteps)
{
    daemon.answer.txnStatus = MOX_TXN_CLOSED;
    daemon.answer.state = MOX_DONE;
    daemon.answer.sequence = 3;
    copyText(daemon.answer.message, "all well");
    auto status = object(ZORVANT_TXNRESPONSE_ID);
    set(&session, *status, ZORVANT_TXNRESPONSE_ID_ID, 77);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, status.get()), MOX_SUCCESS, "");
    EXPECT_EQ(findText(*status, ZORVANT_TXNRESPONSE_TXNSTATUS_ID), "Closed");
    EXPECT_EQ(findText(*status, ZORVANT_TXNRESPONSE_STATUS_ID), "Done");
    EXPECT_EQ(findText(*status, ZORVANT_TXNRESPONSE_STATUSMESSAGE_ID), "all well");
    EXPECT_EQ(findInteger(*status, ZORVANT_TXNRESPONSE_SEQUENCENUM_ID), 3);

    set(&session, *status, ZORVANT_TXNRESPONSE_ID_ID, 0);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, status.get()), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(status->operationError), "Invalid ID Property");
}

} // namespace
