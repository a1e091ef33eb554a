// Compares whole reply documents.
#include "platform/switch/configuration.h"
#include "tests/codecs/encode_test.h"
#include <mox/classes/core.h>
#include <mox/classes/rest_examples.h>

namespace mox::test {
namespace {

// Its length matters as well as its text: sizeof counts the terminating null, so sizeof xmlHead -
// 1 is the offset of the first character after the declaration line, which is where the root
// element starts.
constexpr char xmlHead[] = "<?xml version=\"1.0\"?>\n";

// Adds a builder for small objects to the session, the switch names and the encoding helpers that
// come from EncodeTest.
class EncodeReplyTest : public EncodeTest {
protected:
    // The key ends up as the value of SampleUInt32, so a test can tell from the digits in a
    // document which objects were written and in what order. Another class may be passed as id, as
    // long as it accepts the same property id.
    InstancePtr sampleObject(uint32_t key, const MOX_ClassId& id = ZORVANT_SAMPLELIST_ID)
    {
        auto object = newObject(&session, wwn, id);
        set(&session, *object, ZORVANT_SAMPLELIST_SAMPLEUINT32_ID, key);
        return object;
    }
};

// Fixes the order of the plain format: the operation error comes first, then each property in the
// order it was set, directly followed by its own error. The error entries look like properties but
// are not counted, so propertyCount is 2 although twelve Property elements are written.
TEST_F(EncodeReplyTest, PlainReplyShowsPropertiesAndErrors)
{
    const auto object = newObject(&session, wwn, ZORVANT_MEMTEST_ID);
    set(&session, *object, ZORVANT_MEMTEST_UINT16_ID, 7);
    set(&session, *object, ZORVANT_MEMTEST_SINT8_ID, 1);
    addPropertyError(&session, *object, ZORVANT_MEMTEST_UINT16_ID, libraryError(12, "too large", MOX_WARNING));
    // The angle brackets are there to force escaping. typeLength is taken before it: "no <port>"
    // counts as 9, while the escaped text in the document has 15 characters.
    addOperationError(&session, *object, MOX_OP_GET, platformError(-5, "no <port>", MOX_ERROR, MOX_AREA_ZONE));

    const auto text = reply(MOX_PLAIN_XML, {object.get()}).text;

    EXPECT_EQ(text, R"(<?xml version="1.0"?>
<Response xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xsi:noNamespaceSchemaLocation="http://192.0.2.20:80/moxobject.xsd" MYSWITCH="0" opcode="GetInstance" objectCount="1" hasError="1" ad="255">
  <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="2" hasError="1">
    <Property name="mox_operation.vyx_error_rc" type="sint32" encoding="No Encoding" typeLength="2">
      <Value>-5</Value>
    </Property>
    <Property name="mox_operation.vyx_error_desc" type="string" encoding="No Encoding" typeLength="9">
      <Value>no &lt;port&gt;</Value>
    </Property>
    <Property name="mox_operation.vyx_error_area" type="sint32" encoding="No Encoding" typeLength="2">
      <Value>28</Value>
    </Property>
    <Property name="mox_operation.vyx_error_severity" type="sint32" encoding="No Encoding" typeLength="1">
      <Value>2</Value>
    </Property>
    <Property name="mox_operation.vyx_error_severity_desc" type="string" encoding="No Encoding" typeLength="5">
      <Value>Error</Value>
    </Property>
    <Property name="uint16" type="uint16" encoding="No Encoding" typeLength="1">
      <Value>7</Value>
    </Property>
    <Property name="mox_property.mox_error_rc.uint16" type="sint32" encoding="No Encoding" typeLength="2">
      <Value>12</Value>
    </Property>
    <Property name="mox_property.mox_error_desc.uint16" type="string" encoding="No Encoding" typeLength="9">
      <Value>too large</Value>
    </Property>
    <Property name="mox_property.mox_error_area.uint16" type="sint32" encoding="No Encoding" typeLength="1">
      <Value>1</Value>
    </Property>
    <Property name="mox_property.mox_error_severity.uint16" type="sint32" encoding="No Encoding" typeLength="1">
      <Value>4</Value>
    </Property>
    <Property name="mox_property.mox_error_severity_desc.uint16" type="string" encoding="No Encoding" typeLength="7">
      <Value>Warning</Value>
    </Property>
    <Property name="sint8" type="sint8" encoding="No Encoding" typeLength="1">
      <Value>1</Value>
    </Property>
  </Class>
</Response>
)");
}

// One request is changed step by step and encoded again after each change, so every check builds
// on the fields set before it. The order of the blocks matters.
TEST_F(EncodeReplyTest, RootTellsOfTheRequest)
{
    // An empty object list still needs its closing null entry.
    MOX_Instance* none[] = {nullptr};
    auto request = mox_CreateRequest(MOX_OP_ENUMERATE_INSTANCES, none, 0);
    // A non-zero marker makes the root a Response; the check near the end sets it to 0 and gets a
    // Request.
    request.replyMarker = 1;
    // Captures the request by reference and encodes it anew on each call, so later changes show
    // up. The end mark "/>" fits only because a root without objects closes itself.
    const auto attributes = [&] { return between(encode(request).text, "MYSWITCH=\"0\" ", "/>\n"); };
    EXPECT_EQ(attributes(), "opcode=\"EnumerateInstances\" objectCount=\"0\" hasError=\"0\" ad=\"255\"");

    // The schema address follows the configured port; without this setting the document of the
    // first test shows port 80.
    storeConfig("http.port", 8080);
    EXPECT_HOLDS(encode(request).text, "http://192.0.2.20:8080/moxobject.xsd");

    // A warning alone does not count as a failure, so hasError stays 0 here although the object
    // carries an error record.
    const auto warned = sampleObject(1);
    addObjectError(&session, *warned, libraryError(1, "mind", MOX_WARNING));
    EXPECT_HOLDS(reply(MOX_PLAIN_XML, {warned.get()}).text, "propertyCount=\"1\" hasError=\"0\"");

    request.op.opcode = MOX_OP_EXTRINSIC;
    copyText(request.op.opname, "FCPing");
    request.majorVersion = 1;
    request.minorVersion = 2;
    // The status attribute depends on named data outside the request. With asyncMoxdTask alone the
    // reply says "done"; once asyncPartialResp is there too, it says "progress".
    mox_addNVData("asyncMoxdTask", this, nullptr);
    const std::string extrinsic = "opcode=\"Extrinsic\" opname=\"FCPing\" objectCount=\"0\" hasError=\"0\" ad=\"255\"";
    const std::string versions = " majorVersion=\"1\" minorVersion=\"2\"";
    EXPECT_EQ(attributes(), extrinsic + " asyncOperationStatus=\"done\"" + versions);
    mox_addNVData("asyncPartialResp", this, nullptr);
    EXPECT_EQ(attributes(), extrinsic + " asyncOperationStatus=\"progress\"" + versions);
    // Both named values are still set at this point, so the status disappears only because the
    // document is now a request. The versions stay.
    request.replyMarker = 0;
    EXPECT_EQ(attributes(), extrinsic + versions);
    EXPECT_EQ(encode(request).text.substr(sizeof xmlHead - 1, 9), "<Request ");
    mox_doOperationCleanup();

    // One past MOX_OP_PUT stands for an operation the encoder does not handle. All three formats
    // must refuse it with the same result and leave no half-written text behind.
    request.op.opcode = MOX_OP_PUT + 1;
    for (auto format : {MOX_PLAIN_XML, MOX_REST_XML, MOX_REST_JSON}) {
        request.restFormat = format;
        const auto refused = encode(request);
        EXPECT_RESULT(refused.result, MOX_NOT_SUPPORTED, "operation not supported");
        EXPECT_EQ(refused.text, "");
    }
}

// Operations linked into a request are written as elements of their own, each with its own
// objectCount and hasError, in the order they were added to the list.
TEST_F(EncodeReplyTest, MultiCodeHasAnElementForEachOperation)
{
    const auto good = sampleObject(1);
    const auto bad = sampleObject(2);
    addObjectError(&session, *bad, libraryError(3, "bad"));
    MOX_Instance* goodOnes[] = {good.get(), nullptr};
    MOX_Instance* badOnes[] = {bad.get(), nullptr};
    // The count of -1 leaves the number of objects open, so the encoder has to find it by walking
    // to the null entry. It also stores what it found, which the last check of this test relies
    // on.
    MOX_Operation second{.opcode = MOX_OP_SET, .objects = {{}, badOnes, -1}};
    MOX_Operation first{.opcode = MOX_OP_GET, .objects = {{}, goodOnes, 1}};
    MOX_Request request{.replyMarker = 1};
    for (auto* operation : {&first, &second})
        lstAdd(&request.operations, &operation->links);
    request.op.opcode = MOX_OP_MULTICODE;

    const auto text = encode(request).text;

    // The root counts only the objects held directly by the request, hence 0, but its hasError
    // also reflects failures inside the operations.
    EXPECT_HOLDS(text, "opcode=\"MultiCode\" objectCount=\"0\" hasError=\"1\"");
    const size_t get = text.find("\n  <Operation opcode=\"GetInstance\" objectCount=\"1\" hasError=\"0\">\n    <Class");
    const size_t set = text.find("\n  <Operation opcode=\"SetInstance\" objectCount=\"1\" hasError=\"1\">\n    <Class");
    // These two comparisons also prove that both elements exist. A failed find gives npos, the
    // largest size_t, so a missing first element breaks this line and a missing second one breaks
    // the next.
    EXPECT_LT(get, set);
    EXPECT_LT(set, text.size());
    EXPECT_EQ(second.objects.count, 1);
}

// The same source object is encoded under three opcodes, and the opcode alone decides whether its
// associated objects appear as siblings, as children or not at all.
TEST_F(EncodeReplyTest, AssociatedObjectsStandBesideOrWithinTheirObject)
{
    const auto source = sampleObject(1);
    InstanceList associated;
    for (uint32_t key : {1, 8, 9})
        associated.add(sampleObject(key)); // the first is a copy of the source
    auto& association = source->associations.emplace_back();
    association.classId = ZORVANT_SAMPLELIST_ID;
    association.instances = associated.release();
    // Left open on purpose: the first encoding must count up to the null entry and store 3 here.
    association.count = -1;
    // Reduces a document to its nesting: "(" and ")" for the start and end of a class, the whole
    // tag for an association, and one character for a value. An object with key 8 becomes "(8)".
    // The end of an association leaves no mark.
    const auto outline = [](const std::string& text) {
        std::string result;
        // Starting at the first class skips the declaration and the root; after that the loop
        // moves from one "<" to the next.
        for (size_t at = text.find("<Cl"); at != text.npos; at = text.find('<', at + 1)) {
            if (const auto tag = text.substr(at, 3); tag == "<Cl" || tag == "</C")
                result += tag == "<Cl" ? '(' : ')';
            else if (tag == "<As")
                result += text.substr(at, text.find('>', at) + 1 - at);
            else if (tag == "<Va")
                result += text[at + 7];
        }
        return result;
    };

    const auto enumeration = reply(MOX_PLAIN_XML, {source.get()}, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES).text;
    // The source and its copy both have key 1, yet it shows up only once in the flat list. The
    // nested form below keeps both. The objectCount of 1 covers the source alone, not its
    // associated objects.
    EXPECT_EQ(outline(enumeration), "(1)(8)(9)");
    EXPECT_HOLDS(enumeration, "opcode=\"EnumerateAssociatedInstances\" objectCount=\"1\"");
    EXPECT_EQ(association.count, 3);
    EXPECT_EQ(outline(reply(MOX_PLAIN_XML, {source.get()}, MOX_OP_GET_ASSOCIATED_INSTANCE).text),
              "(1<Association name=\"Zorvant_SampleList\" objectCount=\"3\">(1)(8)(9))");
    // The associations are still attached, but a plain get does not write them.
    EXPECT_EQ(outline(reply(MOX_PLAIN_XML, {source.get()}).text), "(1)");
}

// Another switch must read exactly what was sent.
TEST_F(EncodeReplyTest, RequestForAnotherSwitchReadsBackWhole)
{
    const auto object = newObject(&session, otherWwn, ZORVANT_MEMTEST_ID);
    set(&session, *object, ZORVANT_MEMTEST_UINT16_ID, 7);
    set(&session, *object, ZORVANT_MEMTEST_STRING_ID, "a<b>&c");
    set(&session, *object, ZORVANT_MEMTEST_SINT8_ID, -2);
    // The error gets an index besides its code, text and severity, so that the byte comparison
    // below notices if any one field is lost on the way.
    auto error = libraryError(12, "third", MOX_WARNING);
    error.library.index = 3;
    addPropertyError(&session, *object, ZORVANT_MEMTEST_SINT8_ID, error);
    // A rename carries two values for the same property: the object keeps 7 as its present key,
    // and 8 travels separately as the new one. Both must arrive without being mixed up.
    MOX_Value newKey{};
    newKey.uint16 = 8;
    addNewKey(*object, &ZORVANT_MEMTEST_UINT16_ID, newKey);
    MOX_Instance* objects[] = {object.get(), nullptr};
    auto sent = mox_CreateRequest(MOX_OP_RENAME, objects, 1);
    const auto text = encode(sent).text;

    MOX_Request read{};
    const auto result = MOX_DecodeXML(&session, text.data(), static_cast<int32_t>(text.size()), wwn, &read);

    // Must stop the test on failure, because the lines below use the first decoded object without
    // checking that it exists.
    ASSERT_EQ(result.code, MOX_SUCCESS) << result.text;
    ASSERT_EQ(read.op.objects.count, 1);
    const auto& copy = *read.op.objects.instances[0];
    EXPECT_EQ(find(copy, ZORVANT_MEMTEST_UINT16_ID)->value.uint16, 7);
    EXPECT_STREQ(find(copy, ZORVANT_MEMTEST_STRING_ID)->value.string, "a<b>&c");
    const auto* sint8 = find(copy, ZORVANT_MEMTEST_SINT8_ID);
    EXPECT_EQ(sint8->value.sint8, -2);
    ASSERT_TRUE(copy.errorOf(sint8));
    // Compares the whole structure byte by byte, so the decoder has to restore every field and
    // leave the rest of the structure as it is in the original.
    EXPECT_EQ(memcmp(copy.errorOf(sint8), &error, sizeof error), 0);
    MOX_Property* readKey = nullptr;
    MOX_GetNewKeyProperty(&session, &copy, &ZORVANT_MEMTEST_UINT16_ID, &readKey);
    ASSERT_TRUE(readKey);
    EXPECT_EQ(readKey->value.uint16, 8);
    // Comes last because copy refers to an object inside the decoded request.
    mox_FreeRequest(&session, &read);
}

// A REST reply turns into an errors document only when something really failed. The result then
// takes the code and text of that failure, while the document lists the warnings as well.
TEST_F(EncodeReplyTest, RestReplyOfAFailureListsAllErrors)
{
    const auto failed = sampleObject(5);
    set(&session, *failed, ZORVANT_SAMPLELIST_SAMPLEENUM_ID, "blue");
    addObjectError(&session, *failed, libraryError(9, "look out", MOX_WARNING, MOX_AREA_NONE));
    // With nothing but the warning attached, the reply still succeeds.
    EXPECT_EQ(reply(MOX_REST_XML, {failed.get()}).result.code, MOX_SUCCESS);

    addPropertyError(&session, *failed, ZORVANT_SAMPLELIST_SAMPLEENUM_ID,
                     platformError(-7, "no \"blue\" here", MOX_ERROR, MOX_AREA_ZONE));
    // The warning on the object comes first and its path ends at the class; the error on the
    // property adds the leaf name to the path. Quotes stay unescaped in XML text.
    const auto xml = reply(MOX_REST_XML, {failed.get()});
    EXPECT_RESULT(xml.result, -7, "no \"blue\" here");
    EXPECT_EQ(xml.text, R"(<?xml version="1.0"?>
<errors xmlns="urn:ietf:params:xml:ns:yang:ietf-restconf">
  <error>
    <error-type>application</error-type>
    <error-tag>none</error-tag>
    <error-app-tag>Warning</error-app-tag>
    <error-path>/sample-list/</error-path>
    <error-message>look out</error-message>
    <error-info>
      <error-code>9</error-code>
      <error-module>9</error-module>
    </error-info>
  </error>
  <error>
    <error-type>protocol</error-type>
    <error-tag>Operation-failed</error-tag>
    <error-app-tag>Error</error-app-tag>
    <error-path>/sample-list/sample-enumeration</error-path>
    <error-message>no "blue" here</error-message>
    <error-info>
      <error-code>-7</error-code>
      <error-module>zone</error-module>
    </error-info>
  </error>
</errors>
)");

    const auto json = reply(MOX_REST_JSON, {failed.get()});
    EXPECT_RESULT(json.result, -7, "no \"blue\" here");
    // Cuts out the first entry only, up to the comma before the second. Code and module are bare
    // numbers here, not strings.
    EXPECT_EQ(between(json.text, "{\n \"errors\": {\n  \"error\": [\n", ",\n   {"), R"(   {
    "error-type": "application",
    "error-tag": "none",
    "error-app-tag": "Warning",
    "error-path": "/sample-list/",
    "error-message": "look out",
    "error-info": {
     "error-code": 9,
     "error-module": 9
    }
   })");
}

// A key property adds its REST name and value to the path of an error, so the reader can tell
// which object failed.
TEST_F(EncodeReplyTest, ErrorPathHoldsTheKey)
{
    // The descriptor is built by hand because the key flag and the REST name together produce the
    // "name/red" part of the path.
    MOX_PropertyDesc key{.type = mox_ptype_string, .name = "Name", .isKey = 1, .isRest = 1, .restName = "name"};
    auto [result, object] = newInstance(&session, otherWwn, {-1, "Zorvant_Test", "test-object"});
    mox::set(&session, *object, key, "red");
    addObjectError(&session, *object, libraryError(1, "gone", MOX_ERROR, MOX_AREA_MOX));
    EXPECT_EQ(between(reply(MOX_REST_XML, {object.get()}).text, "<error-path>", "</error-path>"),
              "/test-object/name/red/");

    // The old content makes it visible whether a call wrote to the buffer.
    char text[256] = "before";
    EXPECT_EQ(MOX_GetRestKeyPropvalues(&session, object.get(), text), 8);
    EXPECT_STREQ(text, "name/red");
    // Too long for the buffer: "name/" and 300 characters make 305, which is returned, while only
    // 255 characters and the terminating null are stored. A result above 255 thus tells the caller
    // that the text was cut.
    setText(*object->properties[0], std::string(300, 'x'));
    EXPECT_EQ(MOX_GetRestKeyPropvalues(&session, object.get(), text), 305);
    EXPECT_EQ(strlen(text), 255u);
    const auto keyless = sampleObject(1);
    // Without a key the result is 0 and the buffer is left untouched, so a caller must not read it
    // as an empty string.
    EXPECT_EQ(MOX_GetRestKeyPropvalues(&session, keyless.get(), strcpy(text, "before")), 0);
    EXPECT_STREQ(text, "before");
}

// REST replies drop unsupported properties, whereas the plain format still names them.
TEST_F(EncodeReplyTest, RestReplyLeavesOutWhatIsNotThere)
{
    const auto object = sampleObject(1);
    set(&session, *object, ZORVANT_SAMPLELIST_SAMPLEINT32_ID, 2);
    find(*object, ZORVANT_SAMPLELIST_SAMPLEINT32_ID)->unsupported = 1;
    EXPECT_EQ(reply(MOX_REST_XML, {object.get()}).text,
              "<?xml version=\"1.0\"?>\n<Response>\n  <sample-list>\n"
              "    <sample-uint32>1</sample-uint32>\n  </sample-list>\n</Response>\n");
    EXPECT_HOLDS(reply(MOX_PLAIN_XML, {object.get()}).text, "SampleInt32");

    // A class that is not for REST has no leaves.
    const auto memtest = newObject(&session, wwn, ZORVANT_MEMTEST_ID);
    set(&session, *memtest, ZORVANT_MEMTEST_UINT16_ID, 7);
    // With no leaves the element closes itself, and the class name is used as it is.
    EXPECT_EQ(between(reply(MOX_REST_XML, {memtest.get()}).text, "<Response>\n", "\n</Response>"),
              "  <Zorvant_Memtest/>");
}

// The three formats treat an array of objects differently: REST XML repeats the class element,
// REST JSON uses the name of the property, and plain XML writes the objects after the property
// element.
TEST_F(EncodeReplyTest, ObjectsOfAPropertyStandUnderTheirClass)
{
    const MOX_PropertyDesc descriptor{
        .type = mox_ptype_object_array, .name = "ObjList", .isRest = 1, .restName = "all-samples"};
    auto [result, wrapper] = newInstance(&session, otherWwn, {-1, "Zorvant_All", "all"});
    auto& property = mox::property(&session, *wrapper, descriptor);
    // An array property that has not been filled yet leaves no trace, not even an empty list.
    EXPECT_EQ(between(reply(MOX_REST_JSON, {wrapper.get()}).text, "\"all\": ", "\n }"), "{}");
    InstanceList objects;
    objects.add(sampleObject(1));
    objects.add(sampleObject(2));
    setObjects(property, std::move(objects));

    // The name "all-samples" does not appear in XML; each object stands directly under the
    // wrapper, named after its class.
    EXPECT_EQ(between(reply(MOX_REST_XML, {wrapper.get()}).text, "<all>\n", "  </all>"), R"(    <sample-list>
      <sample-uint32>1</sample-uint32>
    </sample-list>
    <sample-list>
      <sample-uint32>2</sample-uint32>
    </sample-list>
)");
    // Here it is the other way round: the property name is the key of the list, and the class name
    // is missing.
    EXPECT_EQ(between(reply(MOX_REST_JSON, {wrapper.get()}).text, "\"all\": {\n", "\n  }\n }"), R"(   "all-samples": [
    {
     "sample-uint32": 1
    },
    {
     "sample-uint32": 2
    }
   ])");
    // The property element closes itself and only gives the item count; the objects follow it as
    // siblings.
    const auto plain = reply(MOX_PLAIN_XML, {wrapper.get()}).text;
    EXPECT_HOLDS(plain, "type=\"object_array\" encoding=\"No Encoding\" itemCount=\"2\"/>\n    <sample-list>\n"
                        "      <Property name=\"SampleUInt32\"");
}

// The secret sits in four places where a reply could reveal it: the property itself, a new key, a
// nested object and the path of an error. Each must hide the value, while a request has to carry
// it.
TEST_F(EncodeReplyTest, OnlyRequestsCarrySecrets)
{
    const MOX_PropertyDesc phrase{
        .type = mox_ptype_string, .name = "Phrase", .isKey = 1, .isRest = 1, .restName = "phrase", .secret = 1};
    const MOX_PropertyDesc inner{.type = mox_ptype_object_array, .name = "Inner", .isRest = 1, .restName = "inner"};
    const auto withSecret = [&] {
        auto object = newObject(&session, otherWwn, {-1, "Zorvant_Test", "test-object"});
        mox::set(&session, *object, phrase, "hidden");
        return object;
    };
    const auto object = withSecret();
    MOX_Instance* objects[] = {object.get(), nullptr};
    auto request = mox_CreateRequest(MOX_OP_SET, objects, 1);
    EXPECT_HOLDS(encode(request).text, "hidden");

    // Has the same name but no secret flag, so hiding the new key cannot depend on the descriptor
    // it was added with.
    const MOX_PropertyDesc asInDocuments{.type = mox_ptype_string, .name = "Phrase"};
    const MOX_Value newValue{.string = strdup("hidden")};
    EXPECT_RESULT(mox_AddNewKeyProperty(&session, object.get(), &asInDocuments, &newValue), MOX_SUCCESS, "");
    InstanceList nested;
    nested.add(withSecret());
    setObjects(property(&session, *object, inner), std::move(nested));
    for (auto format : {MOX_PLAIN_XML, MOX_REST_XML, MOX_REST_JSON}) {
        for (auto opcode : {MOX_OP_GET, MOX_OP_SET, MOX_OP_RENAME, MOX_OP_ENUMERATE_INSTANCES, MOX_OP_EXTRINSIC}) {
            const auto text = reply(format, {object.get()}, opcode).text;
            EXPECT_LACKS(text, "hidden");
            // Leaves off the first letter to match both "Phrase" and "phrase". It ensures that the
            // property is still named, so the check above does not pass merely because nothing was
            // written.
            EXPECT_HOLDS(text, "hrase");
        }
    }
    // The phrase is also a key, and keys become part of error-path, so a failed REST reply is one
    // more way out for the value.
    addObjectError(&session, *object, libraryError(MOX_FAILED, "its path names the key"));
    EXPECT_LACKS(reply(MOX_REST_XML, {object.get()}).text, "hidden");
}

// The descriptor used here has no secret flag. The value must be hidden because of what the class
// definition says, whichever switch the object belongs to.
TEST_F(EncodeReplyTest, TheClassSaysWhatIsSecretAlsoOnOtherSwitches)
{
    const MOX_PropertyDesc asInDocuments{.type = mox_ptype_string, .name = "password", .encoding = MOX_BASE64_ENCODING};
    // The cast gives both entries of the braced list the same type, which the loop needs to deduce
    // it.
    for (const uint8_t* target : {static_cast<const uint8_t*>(wwn), otherWwn}) {
        for (const char* name : {"Zorvant_UserConfig", "Zorvant_Connection"}) {
            const auto object = newObject(&session, target, *MOX_getClassByName(name)->classId);
            mox::set(&session, *object, asInDocuments, "hidden");
            // This is "hidden" in Base64. The property is encoded that way, so looking for the
            // plain word would succeed even if the value were written.
            EXPECT_LACKS(reply(MOX_PLAIN_XML, {object.get()}).text, "aGlkZGVu") << name;
        }
    }
}

// The naming style is a setting of the calling thread, not of the request or the session.
TEST_F(EncodeReplyTest, NamesAreInCamelCaseForThreadsThatWantIt)
{
    const int32_t on = 1;
    // Stores only the address of the local variable, so the setting has to be cleared before the
    // test returns. Doing that ahead of the checks also keeps the camel case away from later tests
    // on this thread.
    pthread_setspecific(ccaseKey, &on);
    const auto object = sampleObject(1);
    const auto xml = reply(MOX_REST_XML, {object.get()}).text;
    const auto json = reply(MOX_REST_JSON, {object.get()}).text;
    pthread_setspecific(ccaseKey, nullptr);
    EXPECT_EQ(between(xml, "<Response>\n", "</Response>"),
              "  <sampleList>\n    <sampleUint32>1</sampleUint32>\n  </sampleList>\n");
    EXPECT_HOLDS(json, "\"sampleList\": {\n   \"sampleUint32\": 1");
}

// Whether JSON shows a list depends on both the class and the opcode: a list class gives an array
// when enumerated but a single object for a get, and a container class gives an object in either
// case.
TEST_F(EncodeReplyTest, JsonReplyIsAListOrAnObject)
{
    const auto one = sampleObject(1), two = sampleObject(2), empty = newObject(&session, wwn, ZORVANT_SAMPLELIST_ID);
    const auto first = sampleObject(3, ZORVANT_SAMPLECONTAINER_ID), last = sampleObject(4, ZORVANT_SAMPLECONTAINER_ID);
    const auto json = [&](const std::vector<MOX_Instance*>& objects, int32_t opcode) {
        std::string text = reply(MOX_REST_JSON, objects, opcode).text;
        // Removes the layout so that the expected values fit on one line. This would also strip
        // blanks inside values, which does no harm to the numbers used here.
        std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
        // Cuts at the last closing brace, the one that belongs to the document, so the expected
        // values keep their own.
        return between(text, "{\"Response\":", "}");
    };
    constexpr auto enumerate = MOX_OP_ENUMERATE_INSTANCES;
    EXPECT_EQ(json({one.get(), two.get()}, enumerate), R"({"sample-list":[{"sample-uint32":1},{"sample-uint32":2}]})");
    EXPECT_EQ(json({one.get()}, MOX_OP_GET), R"({"sample-list":{"sample-uint32":1}})");
    // A container can appear only once, so of two such objects the last one wins: 4 remains and 3
    // is gone.
    EXPECT_EQ(json({first.get(), last.get()}, enumerate), R"({"sample-container":{"sample-uint32":4}})");
    // An object without properties adds no entry, but its class still shows as an empty list. With
    // no objects at all even the class name is missing.
    EXPECT_EQ(json({empty.get()}, enumerate), R"({"sample-list":[]})");
    EXPECT_EQ(json({}, enumerate), "{}");
}

// Once a request has result sets, they are written and the input object with key 9 is not.
TEST_F(EncodeReplyTest, ResultSetsAreAnsweredInPlaceOfTheObjects)
{
    const auto input = sampleObject(9);
    const auto one = sampleObject(1), two = sampleObject(2), container = sampleObject(3, ZORVANT_SAMPLECONTAINER_ID);
    MOX_Instance* inputs[] = {input.get(), nullptr};
    // Each row has room for two pointers but names one; the other becomes null and ends the row,
    // which the open count of -1 relies on.
    MOX_Instance* sets[3][2] = {{one.get()}, {two.get()}, {container.get()}};
    MOX_ObjArray results[] = {{{}, sets[0], -1}, {{}, sets[1], -1}, {{}, sets[2], -1}};
    auto request = mox_CreateRequest(MOX_OP_ENUMERATE_INSTANCES, inputs, 1);
    for (auto& set : results)
        lstAdd(&request.op.results, &set.links);
    request.replyMarker = 1;
    // Adds up the objects of all three sets; the input is not counted.
    EXPECT_HOLDS(encode(request).text, "objectCount=\"3\"");

    // The flag and the container name work together to put one more level, "samples", around the
    // objects.
    session.flags = MOX_SESSION_WRAP_IN_PARENT;
    copyText(request.parentContainer, "samples");
    request.restFormat = MOX_REST_JSON;
    // The two list objects come from different sets and still share one array, so the encoder must
    // not close the list at the end of a set. The container follows as a plain object.
    EXPECT_EQ(encode(request).text, R"({
 "Response": {
  "samples": {
   "sample-list": [
    {
     "sample-uint32": 1
    },
    {
     "sample-uint32": 2
    }
   ],
   "sample-container": {
    "sample-uint32": 3
   }
  }
 }
})");
    request.restFormat = MOX_REST_XML;
    EXPECT_EQ(between(encode(request).text, "<Response>\n", "</Response>"), R"(  <samples>
    <sample-list>
      <sample-uint32>1</sample-uint32>
    </sample-list>
    <sample-list>
      <sample-uint32>2</sample-uint32>
    </sample-list>
    <sample-container>
      <sample-uint32>3</sample-uint32>
    </sample-container>
  </samples>
)");
}

} // namespace
} // namespace mox::test
