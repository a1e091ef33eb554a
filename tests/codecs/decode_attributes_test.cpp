#include <gtest/gtest.h>

#include "tests/codecs/decode_test.h"

using namespace mox;
using namespace mox::test;

namespace {

class AttributesTest : public DecodeTest {
protected:
    MOX_Result read(const char* document)
    {
        clear();
        return mox_getRequestAttributes(&session, document, &attributes);
    }
    int32_t readJson(const std::string& members)
    {
        clear();
        return mox_getRequestAttributes_js(&session, ("{\"request\": {" + members + "}}").c_str(), &attributes);
    }
};

TEST_F(AttributesTest, TheRootOfAnXmlRequestSaysWhereItGoes)
{
    ASSERT_EQ(read("<Request type='ASYNC' asyncId='12345' txnId='99999999999' asyncPartialResp='1' opcode='Extrinsic' "
                   "opname='Reboot' responseUrl='http://a'><Audit/><Class name='A'/><Class name='B'/></Request>")
                  .code,
              0);
    EXPECT_EQ(attributes.type, MOX_REQUEST_ASYNC);
    EXPECT_EQ(attributes.asyncId, 12345u);
    EXPECT_EQ(attributes.txnId, 4294967295u);
    EXPECT_EQ(attributes.asyncPartialResp, 1);
    EXPECT_EQ(attributes.opcode, MOX_OP_EXTRINSIC);
    EXPECT_STREQ(attributes.opname, "Reboot");
    EXPECT_STREQ(attributes.responseUrl, "http://a");
    EXPECT_STREQ(attributes.className, "A");

    read("<Request><Operation><Class name='A'/></Operation></Request>");
    EXPECT_EQ(attributes.type, MOX_REQUEST_SYNC);
    EXPECT_EQ(attributes.className, nullptr);
    read("<Request type='sync'/>");
    EXPECT_EQ(attributes.type, 0);
    read("<Response type='async'/>");
    EXPECT_EQ(attributes.type, 0);

    EXPECT_EQ(read("<Request").code, MOX_INVALID_PARAMETER);
    EXPECT_RESULT(read(nullptr), MOX_INVALID_PARAMETER, "Input parameter is NULL.");
}

// Faults after the first object are found later, when the request is decoded.
TEST_F(AttributesTest, LongRequestIsReadUpToItsObjects)
{
    std::string document = "<Request opcode='GetInstance'><Class name='A'>";
    for (int i = 0; i < 100000; ++i)
        document += "<Property/>";
    EXPECT_EQ(read(document.c_str()).code, 0);
    EXPECT_STREQ(attributes.className, "A");
    EXPECT_EQ(read(("<Request opcode=GetInstance'>" + document).c_str()).code, MOX_INVALID_PARAMETER);
}

TEST_F(AttributesTest, TheMembersOfAJsonRequestSayWhereItGoes)
{
    // Of two members with the same name the last counts here. The decoder refuses such a document.
    EXPECT_EQ(readJson(R"("type": "Asynchronous", "asyncId": 7, "opcode": "x", "opcode": "GetInstance",
                          "classname": "show-status", "opname": "Reboot")"),
              0);
    EXPECT_EQ(attributes.type, MOX_REQUEST_ASYNC);
    EXPECT_EQ(attributes.asyncId, 7u);
    EXPECT_EQ(attributes.opcode, MOX_OP_GET);
    EXPECT_STREQ(attributes.className, "show-status");
    EXPECT_STREQ(attributes.opname, "Reboot");

    EXPECT_EQ(readJson(R"("type": "sync")"), MOX_INVALID_OPCODE);
    EXPECT_EQ(attributes.opcode, MOX_OP_NONE);
    EXPECT_EQ(mox_getRequestAttributes_js(&session, "{}", &attributes), MOX_INVALID_PARAMETER);
    EXPECT_EQ(mox_getRequestAttributes_js(&session, "{", &attributes), MOX_INVALID_PARAMETER);
}

TEST_F(AttributesTest, OnlyRepliesHaveASummary)
{
    MOX_ResponseAttributes summary{};
    constexpr char reply[] = "<Response hasError='1' opcode='SetInstance' ad='255' objectCount='3'/>";
    ASSERT_EQ(mox_getResponseAttributes(&session, reply, &summary).code, 0);
    EXPECT_EQ(summary.hasError, 1);
    EXPECT_EQ(summary.opcode, MOX_OP_SET);
    EXPECT_EQ(summary.ad, 255);
    EXPECT_EQ(summary.objectCount, 3);
    ASSERT_EQ(mox_getResponseAttributes(&session, "<Request ad='1'/>", &summary).code, 0);
    EXPECT_EQ(summary.ad, 0);
}

TEST_F(AttributesTest, TheLastAuditElementCounts)
{
    const auto parse = [&](const std::string& document) {
        clear();
        return MOX_ParseAuditFromReq(&session, document.c_str(), document.size(), wwn, &request).code;
    };
    const std::string longName(100, 'x');
    ASSERT_EQ(parse("<Request><Audit SwitchUser='ada'/><Audit appName='" + longName + "'/></Request>"), 0);
    ASSERT_TRUE(request.audit);
    EXPECT_STREQ(request.audit->SwitchUser, "") << "the last element counts";
    EXPECT_EQ(request.audit->appName, longName.substr(0, 63));
    ASSERT_EQ(parse("<Response/>"), 0);
    EXPECT_EQ(request.replyMarker, 1);
    EXPECT_EQ(request.audit, nullptr);
}

} // namespace
