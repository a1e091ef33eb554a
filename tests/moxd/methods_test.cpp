// Has the daemon run methods as async requests, and polls for their results.

#include "core/async/async_record.h"
#include "core/async/request_files.h"
#include "moxd/requests.h"
#include "moxd/service.h"
#include "platform/switch/remote_support.h"
#include "platform/system/files.h"
#include "tests/documents.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

// Runs SupportSave as an async request, from an XML and from a JSON document, and checks the final
// state, the message and the saved reply. run() sends a document, takes the id from the first
// reply and polls into `record` until the request has ended; the test then reads `record` and the
// text that run() returns. The script that the test installs as supportsave decides by its exit
// code how the request ends.
constexpr char xmlRequest[] = R"(<Request type="async" opcode="Extrinsic" opname="SupportSave" objectCount="1">
    <Class name="Zorvant_Connection" majorVersion="1" minorVersion="3" propertyCount="5">
    <Property name="Protocol" type="string" encoding="No Encoding"><Value>scp</Value></Property>
    <Property name="HostIp" type="string" encoding="No Encoding"><Value>192.0.2.30</Value></Property>
    <Property name="User" type="string" encoding="No Encoding"><Value>collector</Value></Property>
    <Property name="Password" type="string" encoding="Base64 Encoding"><Value>YW5hbHl0aWNhbC0x</Value></Property>
    <Property name="Path" type="string" encoding="No Encoding"><Value>/incoming</Value></Property></Class></Request>)";

// Asks for the same as the XML document. The password is the same text in both, since the test
// searches the replies to either for it.
constexpr char jsonRequest[] = R"({"request": {"type": "async", "restFormat": 2, "opcode": "Extrinsic",
    "opname": "SupportSave", "restOperation": 16, "classname": "connection", "class": {"connection": {
    "protocol": "scp", "host": "192.0.2.30", "user-name": "collector", "password": "YW3gsHf1bGRlwZ9y",
    "remote-directory": "/incoming"}}}})";

class MethodsTest : public SwitchTest {
protected:
    MethodsTest()
    {
        moxd::setHooks(&requests);
        requests.start();
    }
    ~MethodsTest() override { moxd::setHooks(nullptr); }

    // Returns the status in the first reply, and the final reply that the daemon has saved.
    std::string run(const char* document)
    {
        const auto [result, status] = replyTo(session, wwn, document, &admin);
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        record.id = idIn(status);
        auto question = recordOf(MOX_REQUEST_ASYNC, record.id);
        EXPECT_TRUE(comesTrue([&] {
            // Fills the member, so that the state and message of the last poll are there for the
            // test once run() has returned.
            EXPECT_EQ(mox_getAsyncStatus(&session, &question, &record), 0);
            return record.state != MOX_QUEUED && record.state != MOX_IN_PROGRESS;
        })) << "the method does not end";
        return readFile(requestFile(record.id)).value_or("");
    }

    moxd::Requests requests;
    MOX_AsyncRecord record{};
    MOX_AuthInfo admin = senderWith(role::admin);
};

TEST_F(MethodsTest, SupportDataAreCollectedInTheBackground)
{
    for (const char* document : {xmlRequest, jsonRequest}) {
        // The first character tells the two forms apart, and the session needs the flag that goes
        // with the document.
        session.flags = *document == '{' ? uint32_t{MOX_SESSION_REST} : 0;
        tarix::installCommand("/tarix/cliexec/supportsave");
        const auto reply = run(document);
        EXPECT_EQ(record.state, MOX_DONE) << record.message;
        EXPECT_HOLDS(reply, "/incoming");
        tarix::installCommand("/tarix/cliexec/supportsave", "exit 3");
        const auto failed = run(document);
        // The same failure ends in a different state for REST than for XML.
        EXPECT_EQ(record.state, session.flags ? MOX_APPLICATION_ERROR : MOX_ASYNC_ERROR);
        EXPECT_STREQ(record.message, "The remote host cannot be reached");
        EXPECT_EQ(failed.find(record.message) != failed.npos, session.flags == 0) << "only XML polls get the reply";
        for (const auto& text : {reply, failed})
            EXPECT_LACKS(text, "YW3gsHf1bGRlwZ9y") << "the password stays in a file";
    }
}

TEST_F(MethodsTest, ThereIsNoThreadToUpdate)
{
    moxd::Service service(requests);
    // Makes the service reachable under its IPC name. Without it, -1 could simply mean that nobody
    // was listening.
    const tarix::IpcService messages("MOXDIPC", [&](const auto& request) { return service.answer(request); });
    const MOX_ThreadRecord thread{};
    EXPECT_EQ(updateMoxThread(&thread), -1);
}

} // namespace
