// A change must arrive as its document says, or be refused. Reads accept any document.
#include <gtest/gtest.h>

#include "tests/codecs/decode_test.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char refused[] = "ff1002 Invalid input data";

enum class Form { Plain, Xml, Json };

std::string documentOf(Form form, const std::string& opcode, const std::string& content)
{
    if (form == Form::Json)
        return R"({"request": {"restFormat": 2, "restOperation": 16, "classname": "sample-container", "opcode": ")" +
               opcode + R"(", "class": {"sample-container": )" + content + "}}}";
    const auto start = "<Request objectCount='1' opcode='" + opcode + "'";
    if (form == Form::Xml)
        return start + " restFormat='1'><Class name='sample-container'><sample-container>" + content +
               "</sample-container></Class></Request>";
    return start + "><Class name='Zorvant_SampleContainer' majorVersion='1' minorVersion='3' propertyCount='1'>" +
           content + "</Class></Request>";
}

class DecodeChangesTest : public DecodeTest {
protected:
    std::string decode(Form form, const std::string& opcode, const std::string& content,
                       const uint8_t* target = nullptr)
    {
        const auto document = documentOf(form, opcode, content);
        return outcome(form == Form::Json ? decodeJson(document) : decodeXml(document, target));
    }

    // Objects of another switch accept properties of any name and type.
    std::string plainValue(const std::string& opcode, const std::string& type, const std::string& text)
    {
        const auto result =
            decode(Form::Plain, opcode, "<Property name='p' type='" + type + "'><Value>" + text + "</Value></Property>",
                   otherWwn);
        return result.starts_with("p=") ? result.substr(2) : result;
    }
};

TEST_F(DecodeChangesTest, ValuesThatDoNotFitTheirTypeAreRefused)
{
    const struct {
        const char* type;
        const char* text;
        const char* value;
    } cases[] = {
        {"boolean", "true", "1"},
        {"boolean", " False\n", "0"},
        {"boolean", "1", "1"},
        {"boolean", "7", "7"},
        {"boolean", "on", refused},
        {"boolean_v2", "TRUE", "1"},
        {"boolean_v2", "false", "0"},
        {"boolean_v2", "1", "1"},
        {"boolean_v2", "0", "0"},
        {"boolean_v2", "", "0"},
        {"boolean_v2", "2", refused},
        {"uint8", "255", "255"},
        {"uint8", "300", refused},
        {"uint8", "-2", refused},
        {"uint16", " +010\n", "10"},
        {"uint16", "65539", refused},
        {"uint16", "1.5", refused},
        {"uint16", "7 ports", refused},
        {"uint16", "-", refused},
        {"uint32", "-1", "4294967295"},
        {"uint32", "4294967307", refused},
        {"uint64", "18446744073709551615", "18446744073709551615"},
        {"uint64", "18446744073709551616", refused},
        {"sint8", "-128", "-128"},
        {"sint8", "253", "-3"},
        {"sint8", "-129", refused},
        {"sint16", "-32769", refused},
        {"sint32", "4294967295", "-1"},
        {"sint64", "-9223372036854775808", "-9223372036854775808"},
        {"sint64", "-9223372036854775809", refused},
        {"datetime", "1700000000", "1700000000"},
        {"datetime", "-1", "4294967295"},
        {"datetime", "", "0"},
        {"datetime", "2024-05-01T10:00:00", refused},
        {"float", "-1.5", "-1.5"},
        {"float", "-inf", "-inf"}, // a Get returns this when there is no light
        {"float", "", "0"},
        {"float", "fast", refused},
        {"float", "1.5 dB", refused},
        {"float", "1e39", refused},
    };
    for (const auto& [type, text, value] : cases) {
        SCOPED_TRACE(std::string(type) + " '" + text + "'");
        EXPECT_EQ(plainValue("SetInstance", type, text), value);
        EXPECT_EQ(plainValue("Extrinsic", type, text), value);
        EXPECT_NE(plainValue("GetInstance", type, text), refused);
        if (strstr(type, "int") && *text) {
            const auto list = value == refused ? refused : '[' + std::string(value) + ']';
            EXPECT_EQ(plainValue("SetInstance", type + std::string("_array"), text), list);
        }
    }
}

TEST_F(DecodeChangesTest, ValuesOfAnotherShapeAreRefused)
{
    const struct {
        Form form;
        const char* content;
    } cases[] = {
        // An element, an object or a list where a text should be.
        {Form::Plain, "<Property name='SampleString' type='string'><Value><b>x</b></Value></Property>"},
        {Form::Xml, "<sample-string><b>x</b></sample-string>"},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array'><Value><b>x</b></Value></Property>"},
        {Form::Xml, "<sample-container-string-leaflist><sample-container-string-leaf><b>x</b>"
                    "</sample-container-string-leaf></sample-container-string-leaflist>"},
        {Form::Xml, "<sample-container-leaf><a><b>x</b></a></sample-container-leaf>"},
        {Form::Xml, "<sample-container-multiple-leaves><a><b>x</b></a></sample-container-multiple-leaves>"},
        {Form::Json, R"({"sample-container-string-leaflist": {"sample-container-string-leaf": [["x"]]}})"},
        {Form::Json, R"({"sample-container-leaf": {"a": {"b": "x"}}})"},
        {Form::Json, R"({"sample-container-multiple-leaves": {"a": [["x"]]}})"},
        {Form::Json, R"({"sample-container-multiple-leaves": {"a": [{"b": "x"}]}})"},
        {Form::Json, R"({"sample-container-multiple-leaves": {"a": [null]}})"},
        // A text, or something else, where items should be.
        {Form::Plain, "<Property name='SampleString' type='string'>x</Property>"},
        {Form::Plain, "<Property name='SampleString' type='string'><value>x</value></Property>"},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array'>x<Value>y</Value></Property>"},
        {Form::Xml, "<sample-container-string-leaflist>x<sample-container-string-leaf>y"
                    "</sample-container-string-leaf></sample-container-string-leaflist>"},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array' itemCount=''/>"},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array' itemCount='1 or 2'><Value>x</Value>"
                      "</Property>"},
        {Form::Plain, "x"},
        {Form::Plain, "<Value>x</Value>"},
        {Form::Plain,
         "<Properties><Property name='SampleString' type='string'><Value>x</Value></Property></Properties>"},
        {Form::Xml, "x"},
        {Form::Json, R"({"sample-container-string-leaflist": ["x"]})"},
        {Form::Json, R"("x")"},
        {Form::Json, "[{}, 5]"},
        // More values than are read.
        {Form::Plain, "<Property name='SampleString' type='string'><Value>x</Value><Value>y</Value></Property>"},
        {Form::Plain, "<Property name='SampleUInt32' type='uint32'><Value/><Value>5</Value></Property>"},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array' itemCount='0'><Value>x</Value>"
                      "<Value>y</Value></Property>"},
        {Form::Plain, "</Class><Class name='Zorvant_SampleContainer' majorVersion='1' minorVersion='3' "
                      "propertyCount='1'><Property name='SampleString' type='string'><Value>x</Value></Property>"},
        {Form::Plain, "<Association name='Memtest_In_Memtest'><Class/></Association>"},
        {Form::Json,
         R"({"sample-container-string-leaflist": {"sample-container-string-leaf": ["x"], "other": ["y"]}})"},
        {Form::Json, R"({"sample-string": "x", "": 1})"},
    };
    for (const auto& [form, content] : cases) {
        EXPECT_EQ(decode(form, "SetInstance", content), refused) << content;
        EXPECT_EQ(decode(form, "Extrinsic", content), refused) << content;
        EXPECT_NE(decode(form, "GetInstance", content), refused) << content;
    }
}

TEST_F(DecodeChangesTest, ADeleteNeverLosesItsList)
{
    const struct {
        Form form;
        const char* content;
        const char* set;
        const char* deleted; // result of a Delete, which would remove the whole object if its list were lost
    } cases[] = {
        {Form::Plain, "<Property name='SampleStringArray' type='string_array' itemCount='0'/>", "SampleStringArray=[]",
         "SampleStringArray=[]"},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array' itemCount='2'/>", "", refused},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array'/>", "", refused},
        {Form::Plain, "<Property name='SampleString' type='string'/>", "", ""},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array' itemCount='0'><Value/></Property>",
         "SampleStringArray=[]", "SampleStringArray=[]"},
        {Form::Plain,
         "<Property name='SampleStringArray' type='string_array' itemCount='5'><Value>x</Value></Property>",
         "SampleStringArray=[x]", "SampleStringArray=[x]"},
        {Form::Plain, "<Property name='SampleStringArray' type='string_array'><Value/></Property>",
         "SampleStringArray=[]", refused},
        {Form::Plain, "<Property name='SampleUInt32Array' type='uint32_array'><Value/></Property>",
         "SampleUInt32Array=[]", refused},
        {Form::Plain,
         "<Property name='SampleValueMapArray' type='valuemap_array'><Value mapId='a'/>"
         "<Value mapId='b'>x</Value></Property>",
         "SampleValueMapArray=[{a: } {b: x}]", "SampleValueMapArray=[{a: } {b: x}]"},
        {Form::Plain,
         "<Property name='SampleUInt32Array' type='uint32_array' itemCount='2'><Value>1</Value><Value/><Value>3</Value>"
         "</Property>",
         "SampleUInt32Array=[1 3]", "SampleUInt32Array=[1 3]"},
        {Form::Plain, "<Property name='SampleString' type='string'><Value>x</Value></Property><Note/>",
         "SampleString=x", "SampleString=x"},
        {Form::Plain, "<Property name='Unknown' type='uint8'>x<Value>x</Value></Property>", "", ""},
        {Form::Plain, "<Association name='Memtest_In_Memtest'/>", "", ""},
        // A nested list as a Get writes it.
        {Form::Plain,
         "<Property name='SampleValueMapList' type='' itemCount='1'/>"
         "<sample-nested-list><a>x</a></sample-nested-list>",
         "", ""},
        {Form::Xml,
         "<sample-container-string-leaflist><sample-container-string-leaf/>"
         "</sample-container-string-leaflist>",
         "SampleStringArray=[]", refused},
        {Form::Xml, "<sample-container-string-leaflist/>", "", refused},
        {Form::Json, R"({"sample-container-string-leaflist": {"sample-container-string-leaf": []}})",
         "SampleStringArray=[]", refused},
        {Form::Json, R"({"sample-container-integer-leaflist": {"sample-container-integer-leaf": []}})",
         "SampleUInt32Array=[]", refused},
        {Form::Json, R"({"sample-container-multiple-leaves": {"a": []}})", "SampleValueMapArray=[{a: /string}]",
         refused},
        {Form::Json, R"({"sample-container-string-leaflist": {}})", "", refused},
        {Form::Json, R"({"sample-container-string-leaflist": []})", "", refused},
        {Form::Json, R"({"sample-container-string-leaflist": null})", "", refused},
        {Form::Json, R"({"sample-container-integer-leaflist": {}})", "", refused},
        {Form::Json, R"({"sample-container-integer-leaflist": []})", "", refused},
        {Form::Json, R"({"sample-container-integer-leaflist": null})", "", refused},
        {Form::Xml, "<sample-container-integer-leaflist/>", "", refused},
        {Form::Json, R"({"sample-container-integer-leaflist": [1]})", refused, refused},
        {Form::Json, R"({"sample-container-integer-leaflist": 1})", refused, refused},
        {Form::Json, "null", "", ""},
    };
    for (const auto& [form, content, set, deleted] : cases) {
        EXPECT_EQ(decode(form, "SetInstance", content), set) << content;
        EXPECT_EQ(decode(form, "DeleteInstance", content), deleted) << content;
    }
}

// Another switch may reply with values that requests may not have.
TEST_F(DecodeChangesTest, RepliesAreTakenAsTheyCome)
{
    const auto property = "<Property name='uint16' type='uint16'>x<Value>65537</Value><Value/></Property>";
    EXPECT_EQ(outcome(decodeXml("<Response objectCount='1' opcode='SetInstance'><Class name='Zorvant_Memtest' "
                                "majorVersion='1' minorVersion='3' propertyCount='1'>" +
                                std::string(property) + "</Class></Response>")),
              "uint16=1");
}

} // namespace
