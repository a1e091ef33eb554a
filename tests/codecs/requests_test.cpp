// Sends request documents through the whole library and compares the replies.
#include <regex>
#include <thread>

#include "tests/documents.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

// JSON documents are sent as by a REST front end, which has already checked the caller's rights.
Answer answer(MOX_Session& session, const uint8_t* wwn, const std::string& document)
{
    // The flags are set anew for each document, so one session can send JSON and XML in turn, and
    // a plain document does not inherit the REST flag.
    session.flags = document.starts_with('{') ? uint32_t{MOX_SESSION_REST} : 0;
    return replyTo(session, wwn, document);
}

class RequestsTest : public SwitchTest {
protected:
    // Expects success and an empty text unless told otherwise. A mismatch does not stop the test,
    // so the reply is returned in either case.
    std::string ask(const std::string& document, int32_t code = MOX_SUCCESS, const char* text = "")
    {
        const auto [result, reply] = answer(session, wwn, document);
        EXPECT_EQ(result.code, code) << document;
        EXPECT_STREQ(result.text, text) << document;
        return reply;
    }
};

// ---- Plain documents

std::string plainRequest(const std::string& attributes, const std::string& className, const std::string& content = "")
{
    // propertyCount stays 0 even when content adds properties; the replies give their own count,
    // such as 2 in the first test.
    return "<Request " + attributes + " objectCount=\"1\"><Class name=\"" + className +
           "\" majorVersion=\"1\" minorVersion=\"3\" propertyCount=\"0\">" + content + "</Class></Request>";
}

std::string plainReply(const std::string& attributes, const std::string& content)
{
    return "<?xml version=\"1.0\"?>\n"
           "<Response xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\""
           " xsi:noNamespaceSchemaLocation=\"http://192.0.2.20:80/moxobject.xsd\" MYSWITCH=\"0\" " +
           attributes + ">\n" + content + "</Response>\n";
}

constexpr char key[] = R"(<Property name="uint16" type="uint16"><Value>7</Value></Property>)";

// The request writes its opcode and class in lower case, and the reply gives them in their usual
// spelling. MQ== is 1 in Base64 and MA== is 0, so the reply does not echo the value sent. The
// version attributes of the request return in the Response; the tests that send none expect none.
TEST_F(RequestsTest, APlainReplyShowsTheObjectAsItIsAfterwards)
{
    EXPECT_EQ(
        ask(plainRequest(R"(opcode="setinstance" majorVersion="1" minorVersion="2")", "zorvant_memtest",
                         std::string(key) + R"(<Property name="boolean" type="boolean"
                                   encoding="Base64 Encoding"><Value>MQ==</Value></Property>)")),
        plainReply(R"(opcode="SetInstance" objectCount="1" hasError="0" ad="255" majorVersion="1" minorVersion="2")",
                   R"(  <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="2" hasError="0">
    <Property name="uint16" type="uint16" encoding="No Encoding" typeLength="1">
      <Value>7</Value>
    </Property>
    <Property name="boolean" type="boolean" encoding="Base64 Encoding" typeLength="4">
      <Value>MA==</Value>
    </Property>
  </Class>
)"));
}

// The first object has the 7 that was sent as the key, the second the 0 of the object reached
// through the association.
TEST_F(RequestsTest, AnAssociationIsAnsweredWithItsSourceFirst)
{
    EXPECT_EQ(
        ask(plainRequest(R"(opcode="EnumerateAssociatedInstanceKeys")", "Zorvant_Memtest",
                         std::string(key) + R"(<Association name="memtest_in_memtest"/>)")),
        plainReply(R"(opcode="EnumerateAssociatedInstanceKeys" objectCount="1" hasError="0" ad="255")",
                   R"(  <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="1" hasError="0">
    <Property name="uint16" type="uint16" encoding="No Encoding" typeLength="1">
      <Value>7</Value>
    </Property>
  </Class>
  <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="1" hasError="0">
    <Property name="uint16" type="uint16" encoding="No Encoding" typeLength="1">
      <Value>0</Value>
    </Property>
  </Class>
)"));
}

// The call itself succeeds, so ask expects MOX_SUCCESS; the failure shows only in hasError and in
// the properties inside the class. Those are not counted, and propertyCount stays 0.
TEST_F(RequestsTest, APlainReplyCarriesErrorsAsProperties)
{
    EXPECT_EQ(
        ask(plainRequest(R"(opcode="CreateInstance")", "Zorvant_MetaInfo")),
        plainReply(R"(opcode="CreateInstance" objectCount="1" hasError="1" ad="255")",
                   R"(  <Class name="Zorvant_MetaInfo" majorVersion="1" minorVersion="3" propertyCount="0" hasError="1">
    <Property name="mox_operation.mox_error_rc" type="sint32" encoding="No Encoding" typeLength="6">
      <Value>720897</Value>
    </Property>
    <Property name="mox_operation.mox_error_desc" type="string" encoding="No Encoding" typeLength="20">
      <Value>method not supported</Value>
    </Property>
    <Property name="mox_operation.mox_error_area" type="sint32" encoding="No Encoding" typeLength="1">
      <Value>1</Value>
    </Property>
    <Property name="mox_operation.mox_error_severity" type="sint32" encoding="No Encoding" typeLength="1">
      <Value>2</Value>
    </Property>
    <Property name="mox_operation.mox_error_severity_desc" type="string" encoding="No Encoding" typeLength="5">
      <Value>Error</Value>
    </Property>
  </Class>
)"));
}

TEST_F(RequestsTest, AValueThatCannotBeReadRefusesOnlyAChangeThatUsesIt)
{
    // Index and Tag go along in each document, so one form serves both classes; only the last
    // property varies and holds the unreadable value.
    const auto change = [](const char* className, const char* name, const char* type, const char* value) {
        return plainRequest(R"(opcode="SetInstance")", className,
                            R"(<Property name="Index" type="uint16"><Value>0</Value></Property>)"
                            R"(<Property name="Tag" type="string"><Value>513</Value></Property><Property name=")" +
                                std::string(name) + "\" type=\"" + type + "\"><Value>" + value + "</Value></Property>");
    };
    // The date cannot be read as a datetime, but the change succeeds without it, and the reply
    // counts the one property that remains.
    const auto reply = ask(change("Zorvant_FRU", "UpdateDate", "datetime", "3/18/2024"));
    EXPECT_LACKS(reply, "UpdateDate");
    EXPECT_HOLDS(reply, R"(propertyCount="1")");
    ask(change("Zorvant_SNMPV1Account", "IsReadOnly", "boolean", "maybe"), MOX_INVALID_PARAMETER, "Invalid input data");

    const std::string port = R"(<Property name="SlotPort" type="string"><Value>0/5</Value></Property>)";
    // PortName is valid and stands before the unreadable AutoSense, so a change applied property
    // by property would already have renamed the port.
    ask(plainRequest(R"(opcode="SetInstance")", "Zorvant_SwitchFCPort",
                     port + R"(<Property name="PortName" type="string"><Value>renamed</Value></Property>)" +
                         R"(<Property name="AutoSense" type="boolean"><Value>often</Value></Property>)"),
        MOX_INVALID_PARAMETER, "Invalid input data");
    // The empty PortName asks for the current name, which shows that nothing of the refused change
    // was stored.
    const auto shown = ask(plainRequest(R"(opcode="GetInstance")", "Zorvant_SwitchFCPort",
                                        port + R"(<Property name="PortName" type="string"><Value/></Property>)"));
    EXPECT_LACKS(shown, "renamed");
}

TEST_F(RequestsTest, RefusedRequestsHaveNoReply)
{
    constexpr char invalidOpcode[] = "Invalid opcode received, request rejected.";
    // Each document fails as a whole: the result carries the code and the text, and the reply is
    // empty. The causes are a root other than Request, an unknown opcode, an unsupported opname,
    // an association call that names no association, and a class that is no REST resource.
    const struct {
        std::string document;
        int32_t code;
        const char* text;
    } cases[] = {
        {"<Response opcode=\"GetInstance\"/>", MOX_INVALID_PARAMETER, "wrong xml request data_in"},
        {plainRequest(R"(opcode="PutInstance")", "Zorvant_Memtest"), MOX_INVALID_OPCODE, invalidOpcode},
        {plainRequest(R"(opcode="Extrinsic" opname="Support")", "Zorvant_Memtest"), MOX_NOT_SUPPORTED,
         "The Extrinsic opname not supported"},
        {plainRequest(R"(opcode="CreateAssociatedInstances")", "Zorvant_Memtest", key), MOX_INVALID_PARAMETER,
         "NULL parameters"},
        {R"({"request": {"restFormat": 2, "opcode": "GetInstance", "restOperation": 16, "classname": "memtest",
             "class": {"memtest": {}}}})",
         MOX_UNKNOWN_RESOURCE, "Requested resource is not supported"},
    };
    for (const auto& [document, code, text] : cases)
        EXPECT_EQ(ask(document, code, text), "");
}

TEST_F(RequestsTest, TheDaemonRunsMultiCodeRequestsUpToTheFirstFailure)
{
    // The name holds for all requests of this test, since answer resets only the flags of the
    // session.
    copyText(session.appName, "moxd");
    const auto operation = [](const std::string& opcode, const char* className) {
        return "<Operation opcode=\"" + opcode + "\" objectCount=\"1\"><Class name=\"" + className +
               "\" majorVersion=\"1\" minorVersion=\"3\" propertyCount=\"0\"/></Operation>";
    };
    const auto keys = operation("EnumerateInstanceKeys", "Zorvant_Memtest");
    // The outer objectCount is 0 although an object is listed; each Operation has a count and a
    // hasError of its own.
    EXPECT_EQ(ask("<Request opcode=\"MultiCode\">" + keys + "</Request>"),
              plainReply(R"(opcode="MultiCode" objectCount="0" hasError="0" ad="255")",
                         R"(  <Operation opcode="EnumerateInstanceKeys" objectCount="1" hasError="0">
    <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="1" hasError="0">
      <Property name="uint16" type="uint16" encoding="No Encoding" typeLength="1">
        <Value>0</Value>
      </Property>
    </Class>
  </Operation>
)"));
    // The first operation succeeds when sent alone, but a SetInstance without properties has
    // nothing to set. The reply is then empty, so the keys already found are not returned either.
    EXPECT_EQ(
        ask("<Request opcode=\"MultiCode\">" + keys + operation("SetInstance", "Zorvant_Memtest") + keys + "</Request>",
            MOX_FAILED, "No settable data"),
        "");
    EXPECT_HOLDS(ask("<Request opcode=\"MultiCode\"/>"), R"(opcode="MultiCode" objectCount="0" hasError="0")");
}

// ---- REST documents

std::string restRequest(const std::string& opcode, const std::string& name, const std::string& content)
{
    // The opening brace is what makes answer mark the session as REST. The name is needed twice,
    // as the classname and as the key of the content. restOperation is the same for reading,
    // creating and deleting, so the opcode alone tells these requests apart.
    return R"({"request": {"restFormat": 2, "opcode": ")" + opcode + R"(", "restOperation": 16, "classname": ")" +
           name + R"(", "class": {")" + name + R"(": )" + content + "}}}";
}

TEST_F(RequestsTest, ARestListIsCreatedReadAndDeleted)
{
    // The steps build on each other, and the list has to be empty at first. An empty list is a
    // success and is written as an empty array.
    EXPECT_EQ(ask(restRequest("EnumerateInstances", "sample-list", "{}")), R"({
 "Response": {
  "sample-list": []
 }
})");
    ask(restRequest("CreateInstance", "sample-list",
                    R"([{"sample-uint32": 1, "sample-string": "first"}, {"sample-uint32": 2}])"));
    // The key selects one object, so the reply holds an object and not an array. The empty
    // sample-string does not act as a filter: the object with "first" is still found.
    EXPECT_EQ(ask(restRequest("GetInstance", "sample-list", R"({"sample-uint32": 1, "sample-string": ""})")), R"({
 "Response": {
  "sample-list": {
   "sample-uint32": 1,
   "sample-string": "first"
  }
 }
})");
    const auto all = ask(restRequest("EnumerateInstances", "sample-list", "{}"));
    EXPECT_HOLDS(all, "\"sample-uint32\": 2");
    // The array must follow the opening lines directly. These take 2 and 15 characters, so it has
    // to be found at 17; if it is missing, npos fails the check too.
    EXPECT_EQ(all.find("  \"sample-list\": [\n"), std::string("{\n \"Response\": {\n").size());
    ask(restRequest("DeleteInstance", "sample-list", R"([{"sample-uint32": 1}, {"sample-uint32": 2}])"));
    // The object with key 2 has just been deleted, so this must fail. Unlike the refused requests
    // above, it has a reply, which describes the error.
    EXPECT_EQ(ask(restRequest("DeleteInstance", "sample-list", R"({"sample-uint32": 2})"), MOX_INVALID_PARAMETER,
                  "Failed to delete object"),
              R"({
 "errors": {
  "error": [
   {
    "error-type": "application",
    "error-tag": "Operation-failed",
    "error-app-tag": "Error",
    "error-path": "/sample-list/",
    "error-message": "Failed to delete object",
    "error-info": {
     "error-code": 16715778,
     "error-module": "mox"
    }
   }
  ]
 }
})");
}

TEST_F(RequestsTest, RestDocumentsComeInXmlToo)
{
    // This document does not start with a brace, so the session is not marked as REST and
    // restFormat has to ask for the form. The 0 and the empty list only name the leaves; the reply
    // fills in 1.30 and the five texts.
    constexpr char get[] =
        R"(<Request opcode="GetInstance" restFormat="1" objectCount="1"><Class name="sample-container">
        <sample-container><sample-real32>0</sample-real32><sample-container-string-leaflist/></sample-container>
        </Class></Request>)";
    EXPECT_EQ(ask(get), R"(<?xml version="1.0"?>
<Response>
  <sample-container>
    <sample-real32>1.30</sample-real32>
    <sample-container-string-leaflist>
      <sample-container-string-leaf>SampleString</sample-container-string-leaf>
      <sample-container-string-leaf>SampleString</sample-container-string-leaf>
      <sample-container-string-leaf>SampleString</sample-container-string-leaf>
      <sample-container-string-leaf>SampleString</sample-container-string-leaf>
      <sample-container-string-leaf>SampleString</sample-container-string-leaf>
    </sample-container-string-leaflist>
  </sample-container>
</Response>
)");
    // No object has the key 9. The error has the same fields as in JSON, here as elements in the
    // RESTCONF namespace.
    EXPECT_EQ(ask(R"(<Request opcode="GetInstance" restFormat="1" objectCount="1"><Class name="sample-list">
        <sample-list><sample-uint32>9</sample-uint32></sample-list></Class></Request>)",
                  MOX_OBJECT_NOT_FOUND, "Object not found"),
              R"(<?xml version="1.0"?>
<errors xmlns="urn:ietf:params:xml:ns:yang:ietf-restconf">
  <error>
    <error-type>application</error-type>
    <error-tag>Operation-failed</error-tag>
    <error-app-tag>Error</error-app-tag>
    <error-path>/sample-list/</error-path>
    <error-message>Object not found</error-message>
    <error-info>
      <error-code>16717059</error-code>
      <error-module>mox</error-module>
    </error-info>
  </error>
</errors>
)");
}

// ---- Many callers at once

TEST_F(RequestsTest, RequestsOfManyThreadsDoNotMix)
{
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([i] {
            MOX_Session own{};
            uint8_t wwn[8];
            // A failed ASSERT returns only from the lambda, so this thread ends while the others
            // go on.
            ASSERT_EQ(MOX_Initialize("thread", &own, nullptr, wwn).code, MOX_SUCCESS);
            // Each thread writes its own letter, from a to h, a hundred times into the same
            // container.
            const std::string text(100, static_cast<char>('a' + i));
            // The back-reference demands the first letter up to the closing quote: aaaa matches,
            // aaba does not. A text mixed from two writers therefore fails.
            const std::regex uniform(R"re("sample-string": "((.)\2*)")re");
            for (int turn = 0; turn < 20; ++turn) {
                const auto set = answer(
                    own, wwn, restRequest("SetInstance", "sample-container", R"({"sample-string": ")" + text + "\"}"));
                // The reply must show this thread's own text, even if another thread writes the
                // same leaf meanwhile.
                EXPECT_HOLDS(set.reply, text);
                // Another thread may have written since, so any letter is accepted as long as it
                // fills the whole text.
                const auto get = answer(own, wwn, restRequest("GetInstance", "sample-container", "{}"));
                EXPECT_TRUE(std::regex_search(get.reply, uniform)) << get.reply;
                const auto plain = answer(own, wwn, plainRequest(R"(opcode="EnumerateInstances")", "Zorvant_Memtest"));
                EXPECT_EQ(plain.result.code, MOX_SUCCESS);
                EXPECT_HOLDS(plain.reply, "propertyCount=\"21\"");
            }
        });
    // A std::thread that is destroyed before it is joined ends the program.
    for (auto& thread : threads)
        thread.join();
}

} // namespace
