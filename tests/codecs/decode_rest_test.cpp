/*
 * Checks how requests with a restFormat become objects, from XML with format 1 and from JSON with
 * format 2. Helpers wrap a leaf in its resource and the resource in a request, hand the document
 * to the decoders of the fixture and turn the result into one line, which the tests compare with
 * the line they expect. The opcode decides how strict a decode is: changes refuse some values that
 * reads turn into 0 or an empty text. Checks on request, attributes or object() must follow their
 * decode directly, because the next decode clears them.
 */
#include <gtest/gtest.h>

#include <fstream>

#include <pthread.h>

#include "tests/codecs/decode_test.h"

using namespace mox;
using namespace mox::test;

namespace {

// The objects are pasted in as they are, so a caller can close the Class element and open another
// one within them.
std::string xmlRequest(const std::string& objects, const std::string& names = "sample-container",
                       const std::string& opcode = "SetInstance")
{
    return "<Request restFormat='1' objectCount='1' opcode='" + opcode + "'>\n <Class name='" + names + "'>\n  " +
           objects + "\n </Class>\n</Request>";
}

// Text in more lands between two members and has to bring its own trailing comma, as the
// parentContainer member further down does. The restOperation of 32 differs from the 16 that XML
// requests end up with, which lets a test see where the number came from.
std::string jsonRequest(const std::string& objects, const std::string& names = "sample-container",
                        const std::string& opcode = "SetInstance", const std::string& more = "")
{
    return R"({"request": {"restFormat": 2, "restOperation": 32, "opcode": ")" + opcode + R"(", "classname": ")" +
           names + R"(", )" + more + R"("class": )" + objects + "}}";
}

// Turns the conversion to camel case on for this thread.
class CamelCase {
public:
    // The thread keeps a pointer to the member, not its value, so the object has to live as long
    // as names are to be in camel case.
    CamelCase() { pthread_setspecific(ccaseKey, &on); }
    ~CamelCase() { pthread_setspecific(ccaseKey, nullptr); }

private:
    int32_t on = 1;
};

class DecodeRestTest : public DecodeTest {
protected:
    std::string xmlLeaf(const std::string& leaf, const std::string& resource = "sample-container",
                        const std::string& opcode = "SetInstance")
    {
        return outcome(decodeXml(xmlRequest("<" + resource + ">" + leaf + "</" + resource + ">", resource, opcode)));
    }
    std::string jsonLeaf(const std::string& leaf, const std::string& resource = "sample-container",
                         const std::string& opcode = "SetInstance")
    {
        return outcome(decodeJson(jsonRequest("{\"" + resource + "\": {" + leaf + "}}", resource, opcode)));
    }
};

// The code is part of the expectation: other refusals below carry the same text under ff1506.
constexpr char badInput[] = "ff1002 Invalid input data";

// Runs as SetInstance, where a value that does not fit refuses the whole document. A leaf list
// without items and a nested list give neither a property nor an error.
TEST_F(DecodeRestTest, XmlValuesMustFitTheirLeaf)
{
    // The 32-bit limits differ by type. SampleUInt32 takes 4294967294 but not 4294967295, while
    // SampleInt32 takes 4294967295 as the bits of -1 and refuses 4294967296, which needs a 33rd
    // bit. For SampleReal32, 1e39 lies beyond the largest float of about 3.4e38.
    const struct {
        const char* leaf;
        const char* outcome;
    } cases[] = {
        {"<sample-uint32>4294967294</sample-uint32>", "SampleUInt32=4294967294"},
        {"<sample-uint32>4294967295</sample-uint32>", badInput},
        {"<sample-uint32>-5</sample-uint32>", badInput},
        {"<sample-uint32>-0</sample-uint32>", badInput},
        {"<sample-uint32>5 ports</sample-uint32>", badInput},
        {"<sample-uint32/>", badInput},
        {"<sample-uint64>18446744073709551615</sample-uint64>", "SampleUInt64=18446744073709551615"},
        {"<sample-uint64>18446744073709551616</sample-uint64>", badInput},
        {"<sample-int32>-5</sample-int32>", "SampleInt32=-5"},
        {"<sample-int32>4294967295</sample-int32>", "SampleInt32=-1"},
        {"<sample-int32>4294967296</sample-int32>", badInput},
        {"<sample-int32>-2147483649</sample-int32>", badInput},
        {"<sample-boolean>true</sample-boolean>", "SampleBool=1"},
        {"<sample-boolean>1</sample-boolean>", badInput},
        {"<sample-real32>2.5</sample-real32>", "SampleReal32=2.5"},
        {"<sample-real32>fast</sample-real32>", badInput},
        {"<sample-real32>2.5 dB</sample-real32>", badInput},
        {"<sample-real32>1e39</sample-real32>", badInput},
        {"<sample-real32>nan</sample-real32>", badInput},
        {"<sample-datetime>4294967295</sample-datetime>", "SampleDateTime=4294967295"},
        {"<sample-datetime>4294967296</sample-datetime>", badInput},
        {"<sample-datetime>2024-05-01</sample-datetime>", badInput},
        {"<sample-container-integer-leaflist><sample-container-integer-leaf>4294967297</sample-container-integer-leaf>"
         "</sample-container-integer-leaflist>",
         badInput},
        {"<sample-container-integer-leaflist><sample-container-integer-leaf>one</sample-container-integer-leaf>"
         "</sample-container-integer-leaflist>",
         badInput},
        {"<sample-string>a&lt;b<![CDATA[&]]></sample-string>", "SampleString=a<b&"},
        {"<sample-string/>", "SampleString="},
        {"<sample-string>  </sample-string>", "SampleString=  "},
        {"<sample-container-leaf><name>x</name></sample-container-leaf>", "SampleValueMap={name: x}"},
        {"<sample-container-leaf><a>x</a><b>y</b></sample-container-leaf>", badInput},
        {"<sample-container-multiple-leaves>\n<a>1</a>\n<b/>\n</sample-container-multiple-leaves>",
         "SampleValueMapArray=[{a: 1} {b: }]"},
        {"<sample-container-integer-leaflist><sample-container-integer-leaf>1</sample-container-integer-leaf>"
         "<sample-container-integer-leaf>2</sample-container-integer-leaf></sample-container-integer-leaflist>",
         "SampleUInt32Array=[1 2]"},
        {"<sample-container-integer-leaflist><leaf>1</leaf></sample-container-integer-leaflist>", badInput},
        {"<sample-container-integer-leaflist>1</sample-container-integer-leaflist>", badInput},
        {"<sample-container-integer-leaflist/>", ""},
        {"<sample-nested-list><a>1</a></sample-nested-list>", ""},
    };
    for (const auto& [leaf, expected] : cases)
        EXPECT_EQ(xmlLeaf(leaf), expected) << leaf;

    // A text so long that the parser reports it in many pieces.
    std::string text, escaped;
    // The text comes to 18000 characters and its escaped form to 30000, so a piece that is lost,
    // doubled or out of order shows in the comparison.
    for (int i = 0; i < 3000; ++i) {
        text += "a & b\n";
        escaped += "a &amp; b\n";
    }
    EXPECT_EQ(xmlLeaf("<sample-string>" + escaped + "</sample-string>"), "SampleString=" + text);
}

// JSON carries types of its own, so a number in quotes is refused, as is a 1 for sample-boolean,
// though an integer passes for a real number. Unlike in XML, 4294967295 fits a uint32 here.
TEST_F(DecodeRestTest, JsonValuesMustFitTheirLeaf)
{
    // A map entry takes its type from the JSON value, and an array gives one entry for each item:
    // a with x and y becomes two entries. An empty array adds nothing beside other members, but
    // alone it leaves one entry with empty text. The two blanks in the expected string array show
    // an empty string that was kept.
    const struct {
        const char* leaf;
        const char* outcome;
    } cases[] = {
        {R"("sample-uint32": 4294967295)", "SampleUInt32=4294967295"},
        {R"("sample-uint32": 4294967296)", badInput},
        {R"("sample-uint32": -1)", badInput},
        {R"("sample-uint32": "5")", badInput},
        {R"("sample-int32": -2147483648)", "SampleInt32=-2147483648"},
        {R"("sample-int32": 4294967296)", badInput},
        {R"("sample-boolean": true)", "SampleBool=1"},
        {R"("sample-boolean": 1)", badInput},
        {R"("sample-real32": 5.5)", "SampleReal32=5.5"},
        {R"("sample-real32": 5)", "SampleReal32=5"},
        {R"("sample-real32": "5.5")", badInput},
        {R"("sample-real32": 1e39)", badInput},
        {R"("sample-datetime": 4294967296)", badInput},
        {R"("sample-datetime": "today")", badInput},
        {R"("sample-container-integer-leaflist": {"sample-container-integer-leaf": [1, 4294967297]})", badInput},
        {R"("sample-container-integer-leaflist": {"sample-container-integer-leaf": ["1"]})", badInput},
        {R"("sample-container-string-leaflist": {"sample-container-string-leaf": [1]})", badInput},
        {R"("sample-string": 5)", badInput},
        {R"("sample-string": "x", "sample-string": "y")", badInput},
        {R"("sample-datetime": 4000000000)", "SampleDateTime=4000000000"},
        {R"("sample-container-leaf": {"name": 5})", "SampleValueMap={name: 5/uint32}"},
        {R"("sample-container-leaf": {"name": ["x"]})", "SampleValueMap={name: x/string}"},
        {R"("sample-container-leaf": {"a": 1, "b": 2})", badInput},
        {R"("sample-container-multiple-leaves": {"a": ["x", "y"], "b": true, "c": 1.5, "d": []})",
         "SampleValueMapArray=[{a: x/string} {a: y/string} {b: 1/boolean_v2} {c: 1.500000/float}]"},
        {R"("sample-container-multiple-leaves": {"a": []})", "SampleValueMapArray=[{a: /string}]"},
        {R"("sample-container-multiple-leaves": {})", ""},
        {R"("sample-container-string-leaflist": {"sample-container-string-leaf": ["x", "", "y"]})",
         "SampleStringArray=[x  y]"},
        {R"("sample-container-string-leaflist": {"sample-container-string-leaf": []})", "SampleStringArray=[]"},
        {R"("sample-container-integer-leaflist": {"sample-container-integer-leaf": 7})", "SampleUInt32Array=[7]"},
        {R"("sample-container-integer-leaflist": {"leaf": [1]})", badInput},
        {R"("sample-container-integer-leaflist": [1])", badInput},
        {R"("sample-container-leaf": "x")", badInput},
        {R"("sample-nested-list": {"a": 1})", ""},
    };
    for (const auto& [leaf, expected] : cases)
        EXPECT_EQ(jsonLeaf(leaf), expected) << leaf;

    // Truth values of the older type are numbers.
    for (const auto& [value, expected] :
         {std::pair{"0", "IsTrunkable=0"}, {"1", "IsTrunkable=1"}, {"2", badInput}, {"true", badInput}})
        EXPECT_EQ(jsonLeaf(std::string(R"("trunk-port-enabled": )") + value, "fibrechannel"), expected) << value;
}

// What a change would refuse gives 0, an empty text or the first of several map entries here.
TEST_F(DecodeRestTest, ReadsTakeValuesAsTheyCome)
{
    // The empty leaf list gives a property with no items here, while SetInstance drops it.
    EXPECT_EQ(xmlLeaf("<sample-uint32>x</sample-uint32><sample-container-integer-leaflist/>", "sample-container",
                      "GetInstance"),
              "SampleUInt32=0 SampleUInt32Array=[]");
    EXPECT_EQ(jsonLeaf(R"("sample-uint32": 4294967296, "sample-string": 5, "sample-container-leaf": {"a": 1, "b": 2})",
                       "sample-container", "GetInstance"),
              "SampleUInt32=0 SampleString= SampleValueMap={a: 1/uint32}");
    // The message-id leaf is the exception: GetInstance holds it to its type, while
    // EnumerateInstances reads x as 0.
    for (const char* opcode : {"GetInstance", "EnumerateInstances"}) {
        const bool isGet = opcode == std::string("GetInstance");
        EXPECT_EQ(xmlLeaf("<message-id>x</message-id>", "show-status", opcode), isGet ? badInput : "id=0");
        EXPECT_EQ(jsonLeaf(R"("message-id": "x")", "show-status", opcode), isGet ? badInput : "id=0");
    }
}

// Each case runs through XML and JSON, so both must name the same fault for the same leaf.
// Read-only leaves are refused for DeleteInstance as well as SetInstance, and an unknown name is
// refused even for a read.
TEST_F(DecodeRestTest, ReadOnlyAndUnknownLeavesAreRefused)
{
    const struct {
        const char* opcode;
        const char* resource;
        const char* leaf;
        const char* outcome;
    } cases[] = {
        {"SetInstance", "show-status", "message-id", "id=1"},
        {"SetInstance", "show-status", "status", "ff1507 Invalid read-only attribute specified in request"},
        {"DeleteInstance", "show-status", "status", "ff1507 Invalid read-only attribute specified in request"},
        {"GetInstance", "show-status", "percentage-complete", "PercentageComplete=1"},
        {"GetInstance", "show-status", "elapsedTime", "ff1504 Invalid resource attribute in the request"},
        {"EnumerateInstances", "fabric", "principal-selection-enabled",
         "ff1508 Resource not supported on this platform"},
    };
    // This file makes the fabric leaf in the last case unsupported. The stream is a temporary and
    // closes at the end of the statement, so the text is in the file before the first decode.
    std::ofstream(tarix::path("/etc/tarix/ag_platform.0")) << "1";
    for (const auto& [opcode, resource, leaf, expected] : cases) {
        EXPECT_EQ(xmlLeaf(format("<%s>1</%s>", leaf, leaf), resource, opcode), expected) << leaf;
        EXPECT_EQ(jsonLeaf(format("\"%s\": 1", leaf), resource, opcode), expected) << leaf;
    }
    // Without the file the same leaf decodes, which shows that the refusal came from the platform
    // and not from the name.
    remove(tarix::path("/etc/tarix/ag_platform.0").c_str());
    EXPECT_EQ(jsonLeaf(R"("principal-selection-enabled": true)", "fabric"), "FabricPrincipal=1");
}

// A resource has to match a name in the request. The single name sample lets in both sample-list
// and sample-container, whereas sample-list does not let in sample-container.
TEST_F(DecodeRestTest, ADocumentHoldsOnlyTheResourcesThatItNames)
{
    const std::string unsupported = "ff1505 Requested resource is not supported";
    const std::string first = "<sample-list><sample-uint32>1</sample-uint32></sample-list>";
    const std::string second = "<sample-container><sample-int32>2</sample-int32></sample-container>";
    const auto xml = [&](const std::string& objects, const std::string& names) {
        return outcome(decodeXml(xmlRequest(objects, names)));
    };
    EXPECT_EQ(xml(first + second, "sample"), "SampleUInt32=1; SampleInt32=2");
    // The XML request gives no restOperation, so 16 is what the decoder fills in for this change.
    EXPECT_EQ(object().restOperation, 16);
    EXPECT_EQ(xml(first + "</Class><Class name='sample-container'>" + second, "sample-list"),
              "SampleUInt32=1; SampleInt32=2");
    EXPECT_EQ(xml(first + second, "sample-list"), unsupported);
    EXPECT_EQ(xml("<Zorvant_Memtest/>", "Zorvant_Memtest"), unsupported);
    // The unnamed resource outranks the unknown leaf that stands before it.
    EXPECT_EQ(xml("<sample-list><no-leaf/></sample-list>" + second, "sample-list"), unsupported);
    EXPECT_EQ(xml("", "sample-list"), "ff1506 Invalid input data");
    EXPECT_EQ(xml("</Class><Class>" + first, "sample-list"), "ff1506 Invalid input data");
    EXPECT_EQ(xml(first, "a,b,c,d,e,f,g,h,i,j,sample-list"), badInput);
    EXPECT_EQ(outcome(decodeXml("<Request restFormat='1' opcode='GetInstance'><Class/></Request>")), "");

    const auto json = [&](const std::string& objects, const std::string& names, const std::string& more = "",
                          const std::string& opcode = "SetInstance") {
        return outcome(decodeJson(jsonRequest(objects, names, opcode, more)));
    };
    // The list has three items and the container is a fourth object. Null counts as an object
    // without leaves, so three empty ones follow the first.
    const std::string both = R"({"sample-list": [{"sample-uint32": 1}, {}, null], "sample-container": {}})";
    EXPECT_EQ(json(both, "sample-list,sample-container"), "SampleUInt32=1; ; ; ");
    EXPECT_EQ(object().restOperation, 32);
    EXPECT_STREQ(attributes.className, "sample-list,sample-container");
    EXPECT_EQ(json(both, "sample-list"), unsupported);
    EXPECT_EQ(json(R"({"sample-list": {"no-leaf": 1}, "other": {}})", "sample-list"), unsupported);
    EXPECT_EQ(json("{}", "sample-list"), "ff1506 Invalid input data");
    EXPECT_EQ(json(R"({"other": []})", "other"), "ff1506 Invalid input data");
    EXPECT_EQ(json(both, "a,b,c,d,e,f,g,h,i,sample"), "ff1002 Invalid json request");

    // With a parentContainer the resources may sit one level deeper, below a member whose own name
    // need not be among the names of the request.
    const std::string container = R"("parentContainer": "samples", )";
    EXPECT_EQ(json(R"({"any": {"sample-list": {"sample-uint32": 1}}})", "sample-list", container), "SampleUInt32=1");
    EXPECT_STREQ(request.parentContainer, "samples");
    EXPECT_STREQ(attributes.responseUrl, "samples");
    // A second member beside the wrapper makes a change fail, while a read looks past it.
    const std::string two = R"({"any": {"sample-list": {}}, "other": 1})";
    EXPECT_EQ(json(two, "sample-list", container), badInput);
    EXPECT_EQ(json(two, "sample-list", container, "GetInstance"), "");
    EXPECT_EQ(json(R"({"sample-list": {"sample-uint32": 1}})", "sample-list", container, "EnumerateInstances"),
              "SampleUInt32=1");

    // The flag stays set for the rest of the test, so the refusals above must come first. It skips
    // unknown resources and leaves, but a document with nothing else still fails for want of
    // objects.
    session.flags = MOX_SESSION_SKIP_UNKNOWN;
    EXPECT_EQ(json(R"({"other": {}, "sample-list": {"sample-uint32": 1, "other": 2}})", "sample-list"),
              "SampleUInt32=1");
    EXPECT_EQ(json(R"({"other": {}})", "sample-list"), "ff1506 Invalid input data");
}

// The objects differ in the number and order of their leaves, so a leaf looked up for one object
// must not be reused by place in the next. The second object has sample-int32 where the first has
// sample-string.
TEST_F(DecodeRestTest, EachObjectHasItsOwnLeaves)
{
    const std::string list = R"("sample-list": [{"sample-uint32": 1, "sample-string": "a"},
        {"sample-uint32": 2, "sample-int32": 3, "sample-string": "b"}, {"sample-string": "c", "sample-uint32": 4}])";
    EXPECT_EQ(outcome(decodeJson(jsonRequest("{" + list + "}", "sample-list"))),
              "SampleUInt32=1 SampleString=a; SampleUInt32=2 SampleInt32=3 SampleString=b; "
              "SampleString=c SampleUInt32=4");
    EXPECT_EQ(outcome(decodeJson(
                  jsonRequest("{" + list + R"(, "time-zone": {"sample-string": "c"}})", "sample-list,time-zone"))),
              format("%x Invalid resource attribute in the request", MOX_UNKNOWN_LEAF));
}

// The loop adds 50000 objects to the first, and the 50001 are refused as a whole rather than cut
// to a limit.
TEST_F(DecodeRestTest, TooManyObjectsAreRefused)
{
    std::string list = "{}";
    for (int i = 0; i < 50000; ++i)
        list += ",{}";
    EXPECT_EQ(outcome(decodeJson(jsonRequest("{\"sample-list\": [" + list + "]}", "sample-list"))),
              "ff100c cannot allocate enough mem for objects");
}

// A leaf without a name ends a read: its object and all later ones do not run. A change with such a leaf is refused.
TEST_F(DecodeRestTest, NothingRunsBehindALeafWithoutAName)
{
    const auto read = [&](const char* objects) {
        return outcome(decodeJson(jsonRequest(objects, "sample-list", "GetInstance")));
    };
    EXPECT_EQ(read(R"({"sample-list": [{"sample-uint32": 1}, {"": 1}, {}]})"), "SampleUInt32=1");
    EXPECT_EQ(read(R"({"sample-list": {"": 1}})"), "");
}

// The later rows get further into the request: GETINSTANCE passes the opcode check, since case
// does not count, and is refused only for what comes after. The last row lacks only class and
// fails with ff1506 for want of objects.
TEST_F(DecodeRestTest, JsonRequestsWithoutTheirMembersAreRefused)
{
    const struct {
        const char* document;
        const char* outcome;
    } cases[] = {
        {"{", badInput},
        {"[]", "ff1002 Invalid json request"},
        {R"({"request": {"restFormat": "2", "opcode": "GetInstance"}})", "ff1002 Invalid json request"},
        {R"({"request": {"restFormat": 2}})", "ff1002 Invalid json request"},
        {R"({"request": {"restFormat": 2, "opcode": "PutInstance"}})",
         "10000 Invalid opcode received, request rejected."},
        {R"({"request": {"restFormat": 2, "opcode": "GETINSTANCE", "classname": 5}})", "ff1002 Invalid json request"},
        {R"({"request": {"restFormat": 2, "opcode": "GetInstance", "classname": "x"}})", "ff1002 Invalid json request"},
        {R"({"request": {"restFormat": 2, "opcode": "GetInstance", "classname": "x", "restOperation": 16}})",
         "ff1506 Invalid input data"},
    };
    for (const auto& [document, expected] : cases)
        EXPECT_EQ(outcome(decodeJson(document)), expected) << document;
}

TEST_F(DecodeRestTest, NamesAreInCamelCaseWhereTheThreadAsksForIt)
{
    // A named object keeps the setting until the test ends; a temporary would undo it at once.
    const CamelCase camelCase;
    EXPECT_EQ(jsonLeaf(R"("sampleUint32": 1, "sampleContainerIntegerLeaflist": {"sampleContainerIntegerLeaf": [1]})",
                       "sampleContainer"),
              "SampleUInt32=1 SampleUInt32Array=[1]");
    EXPECT_EQ(jsonLeaf(R"("sample-uint32": 1)", "sampleContainer"), badInput);
    EXPECT_EQ(xmlLeaf("<sampleUint32>1</sampleUint32>", "sampleContainer"), "SampleUInt32=1");
    EXPECT_EQ(xmlLeaf("<sample-uint32>1</sample-uint32>", "sampleContainer"), badInput);
}

} // namespace
