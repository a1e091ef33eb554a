#include <mox/async.h>
#include <mox/classes/core.h>

#include "core/requests/daemon_forward.h"
#include "core/requests/handlers.h"
#include "platform/system/files.h"
#include "platform/system/shared_segment.h"
#include "tarix/geps.h"
#include "tarix/ipc.h"
#include "tarix/standin/model.h"
#include "tests/core/patched_class.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char get[] = R"(<Request opcode="GetInstance" objectCount="1">
    <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";
constexpr char multi[] = R"(<Request opcode="MultiCode"><Operation opcode="GetInstance" objectCount="1">
    <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0"/></Operation></Request>)";

// A daemon that gives the same answer to every document.
class Daemon {
public:
    std::string document;
    MOX_AsyncRecord caller{};
    bool segmentGoesWithSender = false;
    DocumentReply answer{};
    std::string reply = "<Response/>";
    size_t answerSize = sizeof answer;

private:
    std::optional<std::string> run(const tarix::IpcRequest& request)
    {
        EXPECT_EQ(request.message, runDocumentMessage);
        DocumentMessage message;
        EXPECT_EQ(request.data.size(), sizeof message);
        memcpy(&message, request.data.data(), sizeof message);
        message = swapOrder(message);
        auto segment = SharedSegment::adopt(message.segment);
        shmid_ds status{};
        segmentGoesWithSender = shmctl(message.segment, IPC_STAT, &status) == 0 && status.shm_perm.mode & SHM_DEST;
        document.assign(segment.data(), message.length);
        caller = callerOf({segment.data(), segment.size()}, message);
        segment.release();

        answer.document = {-1, 0};
        if (!reply.empty()) {
            SharedSegment segment(reply.size() + 1);
            memcpy(segment.data(), reply.c_str(), reply.size() + 1);
            answer.document.length = static_cast<int32_t>(reply.size() + 1);
            answer.document.segment = segment.release();
        }
        const auto packed = swapOrder(answer);
        return std::string(reinterpret_cast<const char*>(&packed), answerSize);
    }

    tarix::IpcService service{"MOXDIPC", [this](const tarix::IpcRequest& request) { return run(request); }};
};

class HandlersTest : public SwitchTest {
protected:
    MOX_Result ask(const char* document, MOX_AuthInfo* caller = nullptr, const uint8_t* target = nullptr)
    {
        char* text = reinterpret_cast<char*>(1); // must be ignored
        int32_t length = 0;
        const auto result =
            mox_xmlHandler(&session, document, 0, &text, &length, target ? target : wwn, caller, &opcode, nullptr);
        reply = text ? text : "";
        free(text);
        return result;
    }

    MOX_AuthInfo guest = senderWith(role::unknown);
    int32_t opcode = 0;
    std::string reply;
};

TEST_F(HandlersTest, RefuseCallsWithoutTheirArguments)
{
    char* text = nullptr;
    int32_t length = 0;
    MOX_RequestAttributes attributes{};
    constexpr char noSession[] = "Invalid pctx pointer";
    EXPECT_RESULT(mox_xmlHandler(nullptr, get, 0, &text, &length, wwn, nullptr, nullptr, nullptr), MOX_NOT_FOUND,
                  noSession);
    EXPECT_RESULT(mox_jsonHandler(nullptr, "{}", 2, &text, &length, wwn, nullptr, nullptr, &attributes), MOX_NOT_FOUND,
                  noSession);
    EXPECT_RESULT(mox_jsonHandler(&session, "{}", 2, &text, &length, wwn, nullptr, nullptr, nullptr),
                  MOX_INVALID_PARAMETER, "Input parameter is NULL");
    EXPECT_RESULT(xml_handler(&session, get, 0, &text, &length, wwn, nullptr, nullptr), MOX_INVALID_PARAMETER,
                  "NULL data");
    EXPECT_RESULT(mox_xmlHandler(&session, nullptr, 0, &text, &length, wwn, nullptr, nullptr, nullptr),
                  MOX_INVALID_PARAMETER, "Input parameter is NULL.");
}

TEST_F(HandlersTest, RunPlainDocumentsHere)
{
    EXPECT_RESULT(ask(get), MOX_SUCCESS, "");
    EXPECT_EQ(opcode, MOX_OP_GET);
    EXPECT_HOLDS(reply, "MinorVersion");
    EXPECT_RESULT(ask("<Response opcode=\"GetInstance\"/>"), MOX_INVALID_PARAMETER, "wrong xml request data_in");
    EXPECT_EQ(reply, "");
    EXPECT_RESULT(ask(get, &guest), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "Authorization Error");
}

TEST_F(HandlersTest, AnIncompleteAuthenticationGivesNoRights)
{
    std::string document = get;
    document.insert(document.find('>') + 1, R"(<Authentication AuthType="BASICSESSION"/>)");
    EXPECT_RESULT(ask(document.c_str()), MOX_NOT_AUTHORIZED, "Authorization Error");
    MOX_AuthInfo admin = senderWith(role::admin);
    EXPECT_RESULT(ask(document.c_str(), &admin), MOX_SUCCESS, "");
    EXPECT_LACKS(reply, "Authorization Error");
}

TEST_F(HandlersTest, AFirmwareDownloadAnswersWithItsResultAlone)
{
    constexpr char download[] = R"(<Request opcode="Extrinsic" opname="firmwaredownload" objectCount="1">
        <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";
    EXPECT_RESULT(ask(download, &guest), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_EQ(reply, "");
    const auto result = ask(download);
    EXPECT_EQ(result.code, MOX_INVALID_CLASS) << result.text;
    EXPECT_EQ(reply, "");
}

TEST_F(HandlersTest, SendSomeDocumentsToTheDaemon)
{
    Daemon daemon;
    MOX_AuthInfo admin = senderWith(role::admin);
    EXPECT_RESULT(ask(multi, &admin), MOX_SUCCESS, "");
    EXPECT_TRUE(daemon.segmentGoesWithSender) << "or a killed sender leaves its passwords behind";
    EXPECT_EQ(daemon.document, multi);
    EXPECT_EQ(daemon.caller.context.logicalSwitch, 0);
    EXPECT_EQ(daemon.caller.context.userRole, role::admin);
    EXPECT_EQ(reply, daemon.reply);

    // A caller who may not run all of the document is refused all of it.
    daemon.document.clear();
    EXPECT_RESULT(ask(multi, &guest), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "Authorization Error");
    EXPECT_EQ(daemon.document, "");

    daemon.answer.result = failure(MOX_NOT_FOUND, "no such port", 7);
    daemon.reply = "<errors/>";
    const auto result = ask(multi);
    EXPECT_RESULT(result, MOX_NOT_FOUND, "no such port");
    EXPECT_EQ(result.subcode, 7);
    EXPECT_EQ(reply, "<errors/>");

    daemon.answerSize = 1032;
    daemon.reply.clear();
    EXPECT_RESULT(ask(multi), MOX_NOT_FOUND, "return struct size mismatch");

    // The daemon's own sessions run such a document directly. A request for another switch is sent to that switch.
    daemon.document.clear();
    copyText(session.appName, "MOXD-1");
    EXPECT_RESULT(ask(multi), MOX_SUCCESS, "");
    EXPECT_HOLDS(reply, "MinorVersion");
    copyText(session.appName, "webd");
    ask(multi, nullptr, otherWwn);
    EXPECT_EQ(daemon.document, "");
}

TEST_F(HandlersTest, SayWhenThereIsNoDaemon)
{
    EXPECT_RESULT(ask(multi), MOX_NOT_FOUND, "ipcSendRcv failed");
    for (const char* name : {"zorvant_lldpNbr", "Zorvant_Media"})
        EXPECT_EQ(isMOXDContextRequired(name), 1) << name;
    for (const char* name : {"Zorvant_LLD", "", static_cast<const char*>(nullptr)})
        EXPECT_EQ(isMOXDContextRequired(name), 0);
}

TEST_F(HandlersTest, TheThreadsDataEndWithTheRequest)
{
    mox_addNVData("asyncPartialResp", &opcode, nullptr);
    ask(get);
    EXPECT_EQ(mox_getNVData("asyncPartialResp"), nullptr);
}

TEST_F(HandlersTest, TheThreadGetsItsRoleBackWhenTheDocumentHasEnded)
{
    static std::string seen;
    PatchedClass metaInfo(ZORVANT_METAINFO_ID);
    metaInfo.operations.get = [](MOX_Session*, const uint8_t*, MOX_Instance*) {
        seen = geps_role();
        return success();
    };
    gset_role("user");
    EXPECT_RESULT(ask(get), MOX_SUCCESS, "");
    EXPECT_EQ(seen, "admin");
    EXPECT_STREQ(geps_role(), "user");
    session.flags = MOX_SESSION_REST;
    EXPECT_RESULT(ask(get), MOX_SUCCESS, "");
    EXPECT_EQ(seen, "user") << "REST front ends set the role themselves";
}

TEST_F(HandlersTest, NobodySavesWhatTheyMayNotRun)
{
    for (const char* type : {"async", "txn"}) {
        std::string document = get;
        document.insert(document.find(' '), std::string(" txnId=\"77\" type=\"") + type + '"');
        EXPECT_RESULT(ask(document.c_str(), &guest), MOX_NOT_AUTHORIZED, "Authorization Error");
    }
}

} // namespace
