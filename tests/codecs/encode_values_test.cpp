// How each type of property is written in the three forms of replies.
#include <jansson.h>
#include <libxml/parser.h>
#include <mox/classes/rest_examples.h>

#include "tests/codecs/encode_test.h"

namespace mox::test {
namespace {

constexpr MOX_ClassId testClass = {-1, "Zorvant_Test", "test-object"};

// One property and the text expected for it in each form, without indentation. The plain text runs
// from behind the encoding attribute to the end of the class, rest includes the element of the
// leaf, and json is only the value behind its name.
struct ValueCase {
    const char* name;
    mox_ptype type;
    void (*fill)(MOX_Property&);
    const char* plain; // without the three attributes that all have
    const char* rest;
    const char* json;
    MOX_Encoding encoding = MOX_NO_ENCODING;
    const char* restName = "the-leaf";
};

void PrintTo(const ValueCase& value, std::ostream* out)
{
    *out << value.name;
}

// The parameter gives the braced list in the table a type and keeps the texts alive until setTexts
// returns.
void texts(MOX_Property& property, std::vector<std::string> values)
{
    setTexts(property, values);
}

void maps(MOX_Property& property, std::vector<MapEntry> entries)
{
    setMaps(property, entries);
}

void rows(MOX_Property& property, std::vector<MapEntry> entries, int32_t width)
{
    setNestedList(property, entries, width);
}

const ValueCase valueCases[] = {
    {"Boolean", mox_ptype_boolean, [](MOX_Property& p) { p.value.boolean = 1; }, R"( typeLength="1">
<Value>1</Value>
</Property>)",
     "<the-leaf>1</the-leaf>", "1"},
    {"Uint64", mox_ptype_uint64, [](MOX_Property& p) { p.value.uint64 = UINT64_MAX; }, R"( typeLength="20">
<Value>18446744073709551615</Value>
</Property>)",
     "<the-leaf>18446744073709551615</the-leaf>", "-1"},
    {"SignedByteAsUnsigned", mox_ptype_sint8, [](MOX_Property& p) { p.value.sint8 = static_cast<int8_t>(0xc8); },
     R"( typeLength="3">
<Value>200</Value>
</Property>)",
     "<the-leaf>200</the-leaf>", "200"},
    {"NegativeSint16", mox_ptype_sint16, [](MOX_Property& p) { p.value.sint16 = -3; }, R"( typeLength="2">
<Value>-3</Value>
</Property>)",
     "<the-leaf>-3</the-leaf>", "-3"},
    {"Real", mox_ptype_real32, [](MOX_Property& p) { p.value.real32 = 1.5f; }, R"( typeLength="8">
<Value>1.500000</Value>
</Property>)",
     "<the-leaf>1.50</the-leaf>", "1.5"},
    {"RealWithTwoDigits", mox_ptype_real32, [](MOX_Property& p) { p.value.real32 = 3.14159f; }, R"( typeLength="8">
<Value>3.141590</Value>
</Property>)",
     "<the-leaf>3.14</the-leaf>", "3.1"},
    {"Time", mox_ptype_datetime, [](MOX_Property& p) { p.value.datetime = 4000000000u; }, R"( typeLength="10">
<Value>4000000000</Value>
</Property>)",
     "<the-leaf>4000000000</the-leaf>", "4000000000"},
    {"TruthIsOne", mox_ptype_boolean_v2, [](MOX_Property& p) { p.value.boolean = 2; }, R"( typeLength="5">
<Value>false</Value>
</Property>)",
     "<the-leaf>false</the-leaf>", "true"},
    {"NoText", mox_ptype_string, [](MOX_Property&) {}, R"( typeLength="0">
<Value/>
</Property>)",
     "<the-leaf/>", R"("")"},
    {"EncodedText", mox_ptype_string, [](MOX_Property& p) { setText(p, "abc"); }, R"( typeLength="4">
<Value>YWJj</Value>
</Property>)",
     "<the-leaf>YWJj</the-leaf>", R"("abc")", MOX_BASE64_ENCODING},
    {"Bytes", mox_ptype_uint8_array,
     [](MOX_Property& p) {
         // Read as a signed byte, 255 would come out as -1.
         setIntegers(p, std::vector<int64_t>{1, 255});
     },
     R"( itemCount="2">
<Value>1</Value>
<Value>255</Value>
</Property>)",
     R"(<the-leaf>
<the-item>1</the-item>
<the-item>255</the-item>
</the-leaf>)",
     R"({
"the-item": [
1,
255
]
})"},
    {"NoElements", mox_ptype_uint32_array, [](MOX_Property&) {}, R"( itemCount="0"/>)", "<the-leaf/>", "{}"},
    {"EncodedTexts", mox_ptype_string_array,
     [](MOX_Property& p) {
         // Each element is encoded by itself, and an empty text stays an empty element. JSON keeps
         // these elements encoded, while it writes the single text of EncodedText as plain abc.
         texts(p, {"abc", ""});
     },
     R"( itemCount="2">
<Value>YWJj</Value>
<Value/>
</Property>)",
     R"(<the-leaf>
<the-item>YWJj</the-item>
<the-item/>
</the-leaf>)",
     R"({
"the-item": [
"YWJj",
""
]
})",
     MOX_BASE64_ENCODING},
    {"Map", mox_ptype_valuemap,
     [](MOX_Property& p) {
         // XML repeats the text 08, but JSON writes the number 8, since a JSON number cannot begin
         // with a spare zero.
         setMap(p, {"speed", "08", mox_ptype_uint16});
     },
     R"( typeLength="2">
<Value mapId="speed">08</Value>
</Property>)",
     R"(<the-leaf>
<speed>08</speed>
</the-leaf>)",
     R"({
"speed": 8
})"},
    {"NoMap", mox_ptype_valuemap, [](MOX_Property&) {}, "/>", "<the-leaf/>", R"("")"},
    {"MapsOfOneName", mox_ptype_valuemap_array,
     [](MOX_Property& p) {
         // 3000000000 is above 2147483647, so reading it as a signed 32-bit number would spoil it.
         // JSON gathers both values in one array, because a name should occur only once in an
         // object.
         maps(p, {{"speed", "8", mox_ptype_uint32}, {"speed", "3000000000", mox_ptype_uint32}});
     },
     R"( itemCount="2">
<Value mapId="speed">8</Value>
<Value mapId="speed">3000000000</Value>
</Property>)",
     R"(<the-leaf>
<speed>8</speed>
<speed>3000000000</speed>
</the-leaf>)",
     R"({
"speed": [
8,
3000000000
]
})"},
    {"MapsOfSeveralNames", mox_ptype_valuemap_array,
     [](MOX_Property& p) {
         // REST XML keeps the order rx, tx, rx, but JSON gathers the values by name, in the order
         // of first appearance. The type turns 1 and 0 into true and false in the REST forms,
         // while plain XML repeats the stored text. The entry tx names no type and is written as
         // text.
         maps(p, {{"rx", "1", mox_ptype_boolean_v2}, {"tx", "a&b"}, {"rx", "0", mox_ptype_boolean_v2}});
     },
     R"( itemCount="3">
<Value mapId="rx">1</Value>
<Value mapId="tx">a&amp;b</Value>
<Value mapId="rx">0</Value>
</Property>)",
     R"(<the-leaf>
<rx>true</rx>
<tx>a&amp;b</tx>
<rx>false</rx>
</the-leaf>)",
     R"({
"rx": [
true,
false
],
"tx": [
"a&b"
]
})"},
    {"MapsWithoutANumber", mox_ptype_valuemap_array,
     [](MOX_Property& p) {
         // JSON has no number for infinity. Both REST forms leave out the entry down, while plain
         // XML keeps its text. Two significant digits turn -3.01 into -3.0 in JSON.
         maps(p, {{"up", "-3.01", mox_ptype_real32}, {"down", "-inf", mox_ptype_real32}});
     },
     R"( itemCount="2">
<Value mapId="up">-3.01</Value>
<Value mapId="down">-inf</Value>
</Property>)",
     R"(<the-leaf>
<up>-3.01</up>
</the-leaf>)",
     R"({
"up": -3.0
})"},
    {"OneMap", mox_ptype_valuemap_array,
     [](MOX_Property& p) {
         maps(p, {{"speed", "8", mox_ptype_uint32}});
     },
     R"( itemCount="1">
<Value mapId="speed">8</Value>
</Property>)",
     R"(<the-leaf>
<speed>8</speed>
</the-leaf>)",
     R"({
"speed": [
8
]
})"},
    {"OneMapOfPowerLoss", mox_ptype_valuemap_array,
     [](MOX_Property& p) {
         // The map is the same as in OneMap; only the name of the leaf differs, and with it JSON
         // writes a bare 8 instead of an array of one.
         maps(p, {{"speed", "8", mox_ptype_uint32}});
     },
     R"( itemCount="1">
<Value mapId="speed">8</Value>
</Property>)",
     R"(<egress-power-loss>
<speed>8</speed>
</egress-power-loss>)",
     R"({
"speed": 8
})",
     MOX_NO_ENCODING, "egress-power-loss"},
    {"Rows", mox_ptype_nested_list,
     [](MOX_Property& p) {
         // A width of 2 splits the four entries into two rows, yet itemCount gives the number of
         // entries, 4. In plain XML the rows follow the empty Property as elements that bear the
         // REST name of the leaf.
         rows(p, {{"a", "1", mox_ptype_sint32}, {"b", "x"}, {"a", "2", mox_ptype_sint32}, {"b", "y"}}, 2);
     },
     R"( itemCount="4"/>
<the-leaf>
<a>1</a>
<b>x</b>
</the-leaf>
<the-leaf>
<a>2</a>
<b>y</b>
</the-leaf>)",
     R"(<the-leaf>
<a>1</a>
<b>x</b>
</the-leaf>
<the-leaf>
<a>2</a>
<b>y</b>
</the-leaf>)",
     R"([
{
"a": 1,
"b": "x"
},
{
"a": 2,
"b": "y"
}
])"},
    {"NoRows", mox_ptype_nested_list, [](MOX_Property&) {}, R"( itemCount="0"/>
<the-leaf/>)",
     "<the-leaf/>", "[\n{}\n]"},
};

std::string withoutIndentation(const std::string& text)
{
    std::string result;
    bool atStart = true;
    for (char c : text) {
        // The flag falls at the first character that is no space and stays down for the rest of
        // the line, so "  x y" becomes "x y".
        atStart = atStart && c == ' ';
        if (!atStart)
            result += c;
        // The flag rises only after the line break has been copied, so the lines stay apart.
        atStart = atStart || c == '\n';
    }
    return result;
}

class EncodeValueTest : public EncodeTest, public ::testing::WithParamInterface<ValueCase> {
protected:
    // Makes an object of another switch, which accepts any property.
    InstancePtr objectWith(const MOX_PropertyDesc& descriptor, void (*fill)(MOX_Property&))
    {
        auto [result, object] = newInstance(&session, otherWwn, testClass);
        const MOX_Property empty{&descriptor};
        MOX_AddProperty(&session, object.get(), &empty);
        // The value is written into the property that the object holds, which is there only after
        // MOX_AddProperty.
        fill(*object->properties[0]);
        // A structured binding is not moved implicitly on return, so the move has to be spelled
        // out.
        return std::move(object);
    }
};

TEST_P(EncodeValueTest, IsWrittenInEveryForm)
{
    const auto& value = GetParam();
    MOX_PropertyDesc descriptor{
        .type = value.type, .name = "TheProperty", .encoding = value.encoding, .isRest = 1, .restItemName = "the-item"};
    copyText(descriptor.restName, value.restName);
    const auto object = objectWith(descriptor, value.fill);

    const auto plain = withoutIndentation(reply(MOX_PLAIN_XML, {object.get()}).text);
    const std::string encoding = value.encoding == MOX_BASE64_ENCODING ? "Base64 Encoding" : "No Encoding";
    EXPECT_EQ(between(plain, "encoding=\"" + encoding + "\"", "\n</Class>"), value.plain);

    const auto rest = withoutIndentation(reply(MOX_REST_XML, {object.get()}).text);
    EXPECT_EQ(between(rest, "<test-object>\n", "\n</test-object>"), value.rest);

    const auto json = withoutIndentation(reply(MOX_REST_JSON, {object.get()}).text);
    // The three braces close the object, Response and the document. As between takes the last
    // match, a brace of the value itself is kept: the Map case ends in four closing braces, and
    // the first of them stays with the value.
    EXPECT_EQ(between(json, "\"" + std::string(value.restName) + "\": ", "\n}\n}\n}"), value.json);
}

// GoogleTest demands that these names be unique and made of letters, digits or underscores.
INSTANTIATE_TEST_SUITE_P(Types, EncodeValueTest, ::testing::ValuesIn(valueCases),
                         [](const auto& info) { return info.param.name; });

// Parses and rewrites a text with the libraries that clients use.
std::string rewrittenXml(const std::string& text)
{
    // Without the blank nodes libxml2 is free to indent the document anew when it is written.
    xmlDoc* document = xmlReadMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, XML_PARSE_NOBLANKS);
    if (!document)
        return "not XML: " + text;
    xmlChar* rewritten = nullptr;
    int length = 0;
    xmlDocDumpFormatMemory(document, &rewritten, &length, 1);
    std::string result(reinterpret_cast<char*>(rewritten), length);
    // Only the first carriage return is changed, which is enough because no case has more than
    // one.
    if (const size_t place = result.find("&#13;"); place != result.npos)
        result.replace(place, 5, "&#xD;"); // versions of libxml2 write a carriage return in either way
    xmlFree(rewritten);
    xmlFreeDoc(document);
    return result;
}

std::string rewrittenJson(const std::string& text)
{
    json_error_t error;
    json_t* document = json_loads(text.c_str(), 0, &error);
    if (!document)
        return std::string(error.text) + ": " + text;
    // Indentation and precision must match those of the encoder, or the comparison with its text
    // fails. The caller owns the text that json_dumps returns.
    char* rewritten = json_dumps(document, JSON_INDENT(1) | JSON_REAL_PRECISION(2));
    std::string result(rewritten);
    free(rewritten);
    json_decref(document);
    return result;
}

using EncodeTextTest = EncodeTest;

TEST_F(EncodeTextTest, EveryTextMakesAReadableDocument)
{
    // The columns xml and json hold the text as it stands in the document. What already looks
    // escaped is escaped once more in XML, so that a reader gets it back unchanged. XML 1.0 cannot
    // hold the bell character, and a dot takes its place. Bytes that are not valid UTF-8 become
    // one dot each in both forms: an encoded surrogate of three bytes gives three dots.
    struct {
        const char* text;
        const char* xml;
        const char* json;
    } const cases[] = {
        {"a&b", "a&amp;b", "a&b"},
        {"&foo; &", "&amp;foo; &amp;", "&foo; &"},
        {"R&amp;D &#65; &lt;", "R&amp;amp;D &amp;#65; &amp;lt;", "R&amp;D &#65; &lt;"},
        {"<b> \"x\\y\"", "&lt;b&gt; \"x\\y\"", "<b> \\\"x\\\\y\\\""},
        {"tab\tline\nreturn\r", "tab\tline\nreturn&#xD;", "tab\\tline\\nreturn\\r"},
        {"bell\a", "bell.", "bell\\u0007"},
        {"\xc3\xa9 \xf0\x9f\x98\x80", "&#xE9; &#x1F600;", "\xc3\xa9 \xf0\x9f\x98\x80"},
        {"latin \xe9t\xe9", "latin .t.", "latin .t."},
        {"\xc0\xaf \xed\xa0\x80 \xef\xbf", ".. ... ..", ".. ... .."},
    };
    const auto object = newObject(&session, wwn, ZORVANT_SAMPLECONTAINER_ID);
    for (const auto& [text, xml, json] : cases) {
        set(&session, *object, ZORVANT_SAMPLECONTAINER_SAMPLESTRING_ID, text);
        const auto rest = reply(MOX_REST_XML, {object.get()}).text;
        EXPECT_EQ(between(rest, "<sample-string>", "</sample-string>"), xml);
        // Getting the same text back shows that the document can be parsed and that its layout is
        // that of the library's own writer.
        EXPECT_EQ(rewrittenXml(rest), rest);
        const auto restJson = reply(MOX_REST_JSON, {object.get()}).text;
        // The closing quote is searched from the end, so escaped quotes inside the value do not
        // cut it short.
        EXPECT_EQ(between(restJson, "\"sample-string\": \"", "\"\n"), json);
        EXPECT_EQ(rewrittenJson(restJson), restJson);
    }
}

} // namespace
} // namespace mox::test
