/*
 * Checks how an XML request or response becomes a request structure: the opcode and counts of the
 * root element, the classes with their typed properties, associations, errors and login data.
 * Small helpers build the document from the inside out, property in class in request, and the
 * fixture decodes it and describes the objects in one line. Changes are held to stricter rules
 * than reads, so some tests send the same content under two opcodes. Tests that look into request
 * or object() do so before the next decode, which clears both.
 */
#include <gtest/gtest.h>
#include <mox/classes/core.h>

#include "codecs/request.h"
#include "tarix/standin/model.h"
#include "tarix/standin/identity/accounts.h"
#include "tests/codecs/decode_test.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char passwordOfAda[] = "YWWnQmTsE4CteT=="; // ada:secret

// The propertyCount stays 1 whatever the content holds; the attribute must be there, but several
// properties are still read, as the test of errors in replies shows.
std::string classElement(const std::string& content, const std::string& name = "Zorvant_Memtest")
{
    return "<Class name='" + name + "' majorVersion='1' minorVersion='3' propertyCount='1'>" + content + "</Class>";
}

// The objectCount of 9 is an upper bound and not a promise, so these documents may hold fewer
// objects. The attributes must not name it again, since XML forbids an attribute twice in one
// element.
std::string requestWith(const std::string& content, const std::string& attributes = "opcode='SetInstance'")
{
    return "<Request objectCount='9' " + attributes + ">" + content + "</Request>";
}

class DecodeXmlTest : public DecodeTest {
protected:
    // Decodes one "Property" element. "memtest" requests set the property.
    std::string property(const std::string& element, const char* opcode = "SetInstance")
    {
        return outcome(decodeXml(requestWith(classElement(element), std::string("opcode='") + opcode + "'")));
    }
};

// Root names and opcodes match without regard to case. The marker tells the roots apart: 0 for
// Request, 1 for Response and -1 for another element, which is no error here.
TEST_F(DecodeXmlTest, RootSaysWhatIsAskedFor)
{
    // A count has to be digits from its first character on. The blank before the 2 is refused,
    // though values of properties may begin with one.
    const struct {
        const char* document;
        const char* outcome;
    } refused[] = {
        {"<Request opcode='PutInstance'/>", "10000 Invalid opcode received, request rejected."},
        {"<Request/>", "10000 Invalid opcode received, request rejected."},
        {"<Request opcode='GetInstance' objectCount=''/>", "10000 Invalid objectCount, request rejected"},
        {"<Request opcode='GetInstance' objectCount='-1'/>", "10000 Invalid objectCount, request rejected"},
        {"<Request opcode='GetInstance' objectCount=' 2'/>", "10000 Invalid objectCount, request rejected"},
        {"<Request opcode='GetInstance' majorVersion='2'/>", "b0000 MOX version not supported"},
        {"<Request opcode='GetInstance'>", "ff1002 Premature end of data in tag Request line 1\n"},
        {"", "ff1002 Document is empty\n"},
    };
    for (const auto& [document, expected] : refused)
        EXPECT_EQ(outcome(decodeXml(document)), expected) << document;
    // The subcode tells an unknown opcode, -1, from a missing one, 0, where code and text are
    // alike.
    EXPECT_EQ(decodeXml("<Request opcode='PutInstance'/>").subcode, -1);
    EXPECT_EQ(decodeXml("<Request/>").subcode, 0);

    EXPECT_EQ(decodeXml("<request opcode='getinstance' majorVersion='1' minorVersion='9'/>").code, 0);
    EXPECT_EQ(request.replyMarker, 0);
    EXPECT_EQ(request.op.opcode, MOX_OP_GET);
    EXPECT_EQ(request.minorVersion, 9);
    EXPECT_EQ(decodeXml("<Response opcode='SetInstance'/>").code, 0);
    EXPECT_EQ(request.replyMarker, 1);
    EXPECT_EQ(decodeXml("<Other/>").code, 0);
    EXPECT_EQ(request.replyMarker, -1);
    EXPECT_RESULT(MOX_DecodeXML(&session, "<Request/>", 10, wwn, nullptr), MOX_INVALID_PARAMETER,
                  "Input parameter is NULL.");
}

// Cut to 16 bits, several of these numbers would become slot 1: 65537 - 65536, 65536 - 65535 and
// 4294967297 - 4294967296 all give 1. A change or rename would then hit another object than the
// one named, so it is refused.
TEST_F(DecodeXmlTest, TheKeyOfAChangeIsNotCutIntoAnother)
{
    const auto decode = [&](const std::string& opcode, const std::string& slot) {
        return decodeXml("<Request opcode='" + opcode +
                         "' objectCount='1'><Class name='Zorvant_Blade' majorVersion='1' minorVersion='3' "
                         "propertyCount='1'><Property name='SlotNumber' type='uint16'><Value>" +
                         slot + "</Value></Property></Class></Request>");
    };
    for (const char* slot : {"65537", "-65535", "4294967297", "1abc", "1.5", "x"}) {
        EXPECT_RESULT(decode("SetInstance", slot), MOX_INVALID_PARAMETER, "Invalid input data");
        EXPECT_RESULT(decode("RenameInstance", slot), MOX_INVALID_PARAMETER, "Invalid input data");
        EXPECT_EQ(decode("GetInstance", slot).code, 0) << slot;
    }
    // Blanks around the number, a plus sign and leading zeros do not change the value; -1 and an
    // empty text are let through as well.
    for (const char* slot : {"1", " +01\n", "65535", "-1", ""})
        EXPECT_EQ(decode("SetInstance", slot).code, 0) << slot;
}

// A value that cannot be read marks the property unreadable and lets the decode succeed, whereas a
// type that does not match the class fails the document. A property that the class does not know
// is left out.
TEST_F(DecodeXmlTest, ValuesAreReadInTheTypeOfTheirProperty)
{
    // A value announced as Base64 may still be plain: both 10 and MTA= give uint32 10. The 253
    // wraps to -3 in a sint8, as 253 - 256. The itemCount does not fix the size: 2000000000 with
    // one value gives one item, and an empty item is dropped, so 1, empty, 3 becomes [1 3].
    // Without values, a count of 0 gives an empty list and no count gives no property.
    const struct {
        const char* element;
        const char* outcome;
    } cases[] = {
        {"<Property name='SINT8' type='sint8'><Value> +7\n</Value></Property>", "sint8=7"},
        {"<Property name='uint8' type='uint8' encoding='Base64 Encoding'><Value>NDQ=</Value></Property>", "uint8=44"},
        {"<Property name='boolean' type='boolean' encoding='base64 encoding'><Value>dHJ1ZQ==</Value></Property>",
         "boolean=1"},
        {"<Property name='uint32' type='uint32' encoding='Base64 Encoding'><Value>10</Value></Property>", "uint32=10"},
        {"<Property name='uint32' type='uint32' encoding='Base64 Encoding'><Value>MTA=</Value></Property>",
         "uint32=10"},
        {"<Property name='sint8' type='sint8'><Value>-3</Value></Property>", "sint8=-3"},
        {"<Property name='sint8' type='sint8'><Value>253</Value></Property>", "sint8=-3"},
        {"<Property name='sint64' type='sint64'><Value>-9223372036854775808</Value></Property>",
         "sint64=-9223372036854775808"},
        {"<Property name='real32' type='float'><Value>-1.5</Value></Property>", "real32=-1.5"},
        {"<Property name='datetime' type='datetime'><Value>4000000000</Value></Property>", "datetime=4000000000"},
        {"<Property name='string' type='string' encoding='Base64 Encoding'><Value>YWJj</Value></Property>",
         "string=abc"},
        {"<Property name='string' type='string' encoding='Base64 Encoding'><Value/></Property>", "string="},
        // This is not valid Base64, and would store an empty text.
        {"<Property name='string' type='string' encoding='Base64 Encoding'><Value>secret</Value></Property>",
         "string=unreadable"},
        // This would be cut at its NUL: "ab\0cd".
        {"<Property name='string' type='string' encoding='Base64 Encoding'><Value>YWIAY2Q=</Value></Property>",
         "string=unreadable"},
        {"<Property name='string_array' type='string_array' encoding='Base64 Encoding'><Value>x</Value></Property>",
         "string_array=unreadable"},
        // Arrays on several lines or on one, with fewer items than announced, and with empty items.
        {"<Property name='uint32_array' type='uint32_array' itemCount='3'>\n<Value>1</Value>\n<!-- -->\n"
         "<Value>2</Value>\n<Value>3</Value>\n</Property>",
         "uint32_array=[1 2 3]"},
        {"<Property name='uint32_array' type='uint32_array' itemCount='3'>"
         "<Value>1</Value><Value>2</Value><Value>3</Value></Property>",
         "uint32_array=[1 2 3]"},
        {"<Property name='uint32_array' type='uint32_array'><Value>1</Value><Value>2</Value></Property>",
         "uint32_array=[1 2]"},
        {"<Property name='uint32_array' type='uint32_array' itemCount='2000000000'><Value>1</Value></Property>",
         "uint32_array=[1]"},
        {"<Property name='uint32_array' type='uint32_array' itemCount='3'>"
         "<Value>1</Value><Value/><Value>3</Value></Property>",
         "uint32_array=[1 3]"},
        {"<Property name='string_array' type='string_array' encoding='Base64 Encoding' itemCount='3'>"
         "<Value>YQ==</Value><Value/><Value>Yw==</Value></Property>",
         "string_array=[a c]"},
        {"<Property name='sint8_array' type='sint8_array' itemCount='0'/>", "sint8_array=[]"},
        {"<Property name='sint8_array' type='sint8_array' itemCount='-1'/>", "sint8_array=unreadable"},
        {"<Property name='sint8_array' type='sint8_array'/>", ""},
        {"<Property name='string' type='string' encoding='Base64 Encoding' itemCount='0'/>", "string="},
        // The class decides about a property's type.
        {"<Property name='unknown' type='uint8'><Value>1</Value></Property>", ""},
        {"<Property name='uint16' type='uint8'><Value>1</Value></Property>",
         "ff1002 property type mismatch for uint16"},
        {"<Property name='uint16' type='number'><Value>1</Value></Property>",
         "ff1002 property type mismatch for uint16"},
        {"<Property name='uint8' type='uint'><Value>1</Value></Property>",
         "ff1002 property encoding mismatch for uint8"},
        {"<Property name='uint8'/>", "ff100c Property tag in xml has no \"type\""},
        {"<Property type='uint8'/>", "ff100c Property tag in xml has no \"name\""},
    };
    for (const auto& [element, expected] : cases)
        EXPECT_EQ(property(element), expected) << element;

    // Reads may have anything in place of a value.
    EXPECT_EQ(property("<Property name='string' type='string' encoding='Base64 Encoding'><Value>x</Value></Property>",
                       "GetInstance"),
              "string=");
}

TEST_F(DecodeXmlTest, OnlyASingleMapMayLackItsId)
{
    // The class is unknown here and the document is for another switch, so the types come from the
    // document itself. For wwn the same class is refused, as the test of objects shows.
    const auto decode = [&](const std::string& element) {
        return outcome(decodeXml(requestWith(classElement(element, "Zorvant_Unknown")), otherWwn));
    };
    EXPECT_EQ(decode("<Property name='m' type='valuemap'><Value mapId='a'>1</Value></Property>"), "m={a: 1}");
    EXPECT_EQ(decode("<Property name='m' type='valuemap'><Value>1</Value></Property>"), "m={NULL: 1}");
    EXPECT_EQ(decode("<Property name='m' type='valuemap_array' itemCount='2'><Value mapId='a'>1</Value>"
                     "<Value mapId='b'>2</Value></Property>"),
              "m=[{a: 1} {b: 2}]");
    // An array entry without its id fails the whole property and with it the document; the single
    // map above merely has NULL for it.
    EXPECT_EQ(decode("<Property name='m' type='valuemap_array' itemCount='2'><Value>1</Value></Property>"),
              "ff100c cannot create property");
}

// The number of objects is the smaller of objectCount and the Class elements present: 1 and 2 give
// 1, 2000000000 and 2 give 2. A count that large must not decide how much is allocated.
TEST_F(DecodeXmlTest, ObjectsAreThoseThatAreThere)
{
    const auto key = [](int number) {
        return classElement("<Property name='uint16' type='uint16'><Value>" + std::to_string(number) +
                            "</Value></Property>");
    };
    const auto objects = key(1) + "\n" + key(2);
    EXPECT_EQ(outcome(decodeXml("<Request opcode='GetInstance' objectCount='1'>" + objects + "</Request>")),
              "uint16=1");
    EXPECT_EQ(outcome(decodeXml("<Request opcode='GetInstance' objectCount='2000000000'>" + objects + "</Request>")),
              "uint16=1; uint16=2");
    EXPECT_EQ(object(1).restOperation, MOX_OP_GET);
    decodeXml("<Request opcode='GetInstance'>" + objects + "</Request>");
    EXPECT_EQ(request.op.objects.instances, nullptr);

    EXPECT_EQ(outcome(decodeXml(requestWith("<Class name='Zorvant_Memtest' majorVersion='1' minorVersion='3'/>"))),
              "ff100c xml has no class propertyCount");
    EXPECT_EQ(outcome(decodeXml(requestWith(key(1) + "<Class/>"))), "ff100c xml has no class name");
    EXPECT_EQ(outcome(decodeXml(requestWith(classElement("", "Zorvant_Unknown")))),
              "b0000 Requested class not supported");
}

// Objects that are not where a change looks for them must not be dropped in silence, or the change
// would be reported as done without them. They are out of place in an Operation without MultiCode,
// in a wrapper element, beside an Operation or inside another Class.
TEST_F(DecodeXmlTest, AChangeWhoseObjectsAreInTheWrongPlaceIsRefused)
{
    const auto operation = "<Operation opcode='SetInstance' objectCount='1'>" + classElement("") + "</Operation>";
    const struct {
        std::string content;
        const char* attributes;
    } cases[] = {
        {classElement("<Property name='uint16' type='uint16'><Value>7</Value></Property>"),
         "opcode='SetInstance' restFormat='2'"},
        {operation, "opcode='SetInstance'"},
        {"<Objects>" + classElement("") + "</Objects>", "opcode='SetInstance'"},
        {classElement("") + operation, "opcode='SetInstance'"},
        {classElement(classElement("")), "opcode='SetInstance'"},
        {"<Operation opcode='SetInstance'><Objects>" + classElement("") + "</Objects></Operation>",
         "opcode='MultiCode'"},
    };
    for (const auto& [content, attributes] : cases)
        EXPECT_EQ(outcome(decodeXml(requestWith(content, attributes))), "ff1002 Invalid input data") << content;
    EXPECT_EQ(decodeXml(requestWith(operation, "opcode='MultiCode'")).code, 0);
    EXPECT_EQ(decodeXml("<Request opcode='SetInstance'/>").code, 0);
}

TEST_F(DecodeXmlTest, MultiCodeHoldsSeveralOperations)
{
    const auto operation = [](const char* opcode) {
        return "<Operation objectCount='1' opcode='" + std::string(opcode) + "'>" + classElement("") + "</Operation>";
    };
    ASSERT_EQ(decodeXml(requestWith(operation("GetInstance") + operation("DeleteInstance"), "opcode='MultiCode'")).code,
              0);
    const auto operations = nodesOf<MOX_Operation>(request.operations);
    ASSERT_EQ(operations.size(), 2u);
    EXPECT_EQ(operations[0]->opcode, MOX_OP_GET);
    EXPECT_EQ(operations[1]->opcode, MOX_OP_DELETE);
    EXPECT_EQ(operations[1]->objects.count, 1);

    // One bad opcode refuses the whole document and takes the operation before it off the list as
    // well.
    EXPECT_EQ(decodeXml(requestWith(operation("GetInstance") + operation("x"), "opcode='MultiCode'")).code,
              MOX_INVALID_OPCODE);
    EXPECT_EQ(lstFirst(&request.operations), nullptr);
}

TEST_F(DecodeXmlTest, OnlyOperationsOnAssociationsReadThem)
{
    // The association claims two objects and holds one, and the second Association has no name.
    // One association with a count of 1 is what remains.
    const auto document = [](const char* opcode) {
        return requestWith(classElement("<Association name='Memtest_In_Memtest' objectCount='2'>" + classElement("") +
                                        "</Association><Association/>"),
                           std::string("opcode='") + opcode + "'");
    };
    ASSERT_EQ(decodeXml(document("EnumerateAssociatedInstances")).code, 0);
    ASSERT_EQ(object().associations.size(), 1u);
    EXPECT_STREQ(object().associations[0].classId.name, "Memtest_In_Memtest");
    EXPECT_EQ(object().associations[0].count, 1);
    ASSERT_EQ(decodeXml(document("GetInstance")).code, 0);
    EXPECT_TRUE(object().associations.empty());

    // Three objects stand under a count of 1. Of the two replies, the one with associated objects
    // is read past that count, and the other stops at it.
    const auto objects = classElement("") + classElement("") + classElement("");
    decodeXml("<Response opcode='EnumerateAssociatedInstances' objectCount='1'>" + objects + "</Response>");
    EXPECT_EQ(request.op.objects.count, 3) << "an older switch does not count the associated objects";
    decodeXml("<Response opcode='EnumerateInstances' objectCount='1'>" + objects + "</Response>");
    EXPECT_EQ(request.op.objects.count, 1);
}

// Errors travel as properties with reserved names. The first part of the name says whom the error
// concerns, and mox_ or vyx_ in the second says whether it goes into the library or the platform
// part.
TEST_F(DecodeXmlTest, RepliesCarryErrors)
{
    const auto field = [](const char* name, const char* type, const char* value) {
        return format("<Property name='%s' type='%s'><Value>%s</Value></Property>", name, type, value);
    };
    const auto key = field("uint16", "uint16", "7");
    // The error of a property is named once by the property's name and once by the number 3; both
    // end in the same error, which keeps the 3 as its index.
    const auto errors = field("mox_object.mox_error_rc", "sint32", "5") +
                        field("mox_operation.vyx_error_desc", "string", "no port") +
                        field("mox_property.mox_error_rc.uint16", "sint32", "6") +
                        field("mox_property.mox_error_desc.3", "string", "bad");
    ASSERT_EQ(decodeXml(requestWith(classElement(key + errors))).code, 0);
    const auto& decoded = object();
    EXPECT_EQ(propertiesOf(decoded), "uint16=7");
    EXPECT_EQ(decoded.objectError->library.rc, 5);
    EXPECT_STREQ(decoded.operationError->platform.desc, "no port");
    EXPECT_EQ(decoded.operationErrorOpcode, MOX_OP_SET);
    const auto* error = decoded.errorOf(decoded.find("uint16"));
    ASSERT_TRUE(error);
    EXPECT_EQ(error->library.rc, 6);
    EXPECT_STREQ(error->library.desc, "bad");
    EXPECT_EQ(error->library.index, 3);
}

// A key's new value arrives under the key's name with mox_new. before it, and is fetched with the
// id of the key itself.
TEST_F(DecodeXmlTest, RenameGivesKeysNewValues)
{
    const std::string key = "<Property name='uint16' type='uint16'><Value>7</Value></Property>";
    const std::string newKey = "<Property name='mox_new.uint16' type='uint16'><Value>8</Value></Property>";
    ASSERT_EQ(decodeXml(requestWith(classElement(key + newKey), "opcode='RenameInstance'")).code, 0);
    MOX_Property* value = nullptr;
    ASSERT_EQ(MOX_GetNewKeyProperty(&session, &object(), &ZORVANT_MEMTEST_UINT16_ID, &value).code, 0);
    EXPECT_EQ(value->value.uint16, 8);
    // Outside a rename the prefix is refused; with a wrong type, as in the next check, the
    // mismatch is reported instead.
    EXPECT_EQ(outcome(decodeXml(requestWith(classElement(newKey)))), "ff1003 Incorrect property name");
    const std::string text = "<Property name='mox_new.uint16' type='string'><Value>8</Value></Property>";
    EXPECT_EQ(outcome(decodeXml(requestWith(classElement(key + text)))),
              "ff1002 property type mismatch for mox_new.uint16");
}

TEST_F(DecodeXmlTest, AuthenticationIsChecked)
{
    // The role is given for fabric 128, the account's home, and is the one expected in the decoded
    // login.
    auto& account = tarix::model().part<tarix::Accounts>().accounts["ada"];
    account.setPassword("secret");
    account.homeFabric = 128;
    account.roles[128] = role::operatorRole;
    const auto decode = [&](const std::string& attributes) {
        return outcome(decodeXml(requestWith("<Authentication " + attributes + "/>")));
    };
    const auto id = std::string(" AuthId='") + passwordOfAda + "'";

    EXPECT_EQ(decode("AuthType='basicsession2'" + id), "");
    ASSERT_TRUE(request.auth_p);
    EXPECT_EQ(request.auth_p->userRole, role::operatorRole);
    EXPECT_STREQ(request.auth_p->authId, passwordOfAda);

    // Makes the password check return -42, and the decode still has to leave a login behind.
    tarix::fail("secPasswdAuth", -42);
    EXPECT_EQ(decode("AuthType='BASICSESSION'" + id), "") << "a password that has to be changed";
    EXPECT_TRUE(request.auth_p);

    // A missing AuthId is no error at this stage: the document decodes, there is no login, and
    // authIncomplete records that one was begun.
    EXPECT_EQ(decode("AuthType='BASICSESSION'"), "");
    EXPECT_EQ(request.auth_p, nullptr);
    EXPECT_TRUE(request.authIncomplete);

    EXPECT_EQ(decode("AuthType='basic'" + id), "ff1002 Cannot recognize AuthType value. It should beBASICSESSION");
    EXPECT_EQ(decode("AuthType='BASICSESSION' AuthId='YWRh'"), "ff1002 AuthId attribute not provided.");
    EXPECT_EQ(decode("AuthType='BASICSESSION' AuthId='YWRhOm5v'"), "ff1002 Invalid credentials passed.");
    EXPECT_EQ(request.auth_p, nullptr);
}

// The second element is refused even though it repeats a login that was just accepted, so one
// document cannot try one password after another.
TEST_F(DecodeXmlTest, ADocumentTriesOnePassword)
{
    const std::string login = "<Authentication AuthType='BASICSESSION' AuthId='dXNlcjp1c2VyLVBhc3Mx'/>";
    EXPECT_EQ(outcome(decodeXml(requestWith(login))), "");
    EXPECT_EQ(outcome(decodeXml(requestWith(login + login))), "ff1002 Only one Authentication element is allowed");
}

// By default libxml2 writes its parser errors to stderr. The bytes in opname do not suit the
// declared encoding and cause such an error, which may only appear in the result.
TEST_F(DecodeXmlTest, TheParserPrintsNothing)
{
    testing::internal::CaptureStderr();
    const auto result = decodeXml("<?xml version='1.0' encoding='EUC-JP'?><Request opname='\xff\xfe\xfd-word'/>");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_EQ(result.code, MOX_INVALID_PARAMETER);
}

TEST_F(DecodeXmlTest, RefusesWhatIsMeantToHurt)
{
    // The refusal comes for the DOCTYPE itself, whether it declares the entity inside or names a
    // DTD outside. Without a DOCTYPE nothing declares x, and the reference alone makes the
    // document malformed.
    const std::string request = "<Request opcode='GetInstance'>&x;</Request>";
    EXPECT_EQ(outcome(decodeXml("<!DOCTYPE r [<!ENTITY x SYSTEM 'file:///etc/passwd'>]>" + request)),
              "ff1002 document types are not accepted");
    EXPECT_EQ(outcome(decodeXml("<!DOCTYPE r SYSTEM 'http://localhost/r.dtd'>" + request)),
              "ff1002 document types are not accepted");
    EXPECT_EQ(decodeXml(request).code, MOX_INVALID_PARAMETER);

    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "<Class>";
    EXPECT_EQ(decodeXml(requestWith(deep)).code, MOX_INVALID_PARAMETER);

    // The answer to each association holds a copy of the object with all its associations.
    std::string associations;
    // With 101 associations, 101 copies of 101 each would make 10201, so the decoder refuses them
    // before there is an answer to build.
    for (int i = 0; i < 101; ++i)
        associations += "<Association name='Memtest_In_Memtest'/>";
    EXPECT_EQ(outcome(decodeXml(requestWith(classElement(associations), "opcode='EnumerateAssociatedInstances'"))),
              "ff100c cannot allocate enough mem for objects");

    std::string attributes = "opcode='GetInstance'";
    // The names are numbered because repeated ones would already be malformed XML and give another
    // text.
    for (int i = 0; i < 100000; ++i)
        attributes += " a" + std::to_string(i) + "=''";
    EXPECT_EQ(outcome(decodeXml(requestWith("", attributes))), "ff1002 too many attributes");
}

} // namespace
