// Compares whole response files of streamed enumerations.

#include <sys/stat.h>

#include <cmath>
#include <cstdlib>

#include <jansson.h>
#include <libxml/parser.h>
#include <mox/classes/core.h>
#include <mox/classes/ethernet_extension.h>
#include <mox/classes/rest_examples.h>

#include "platform/text/values.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

// Writes rows through a RowWriter and reads the finished file back, so that tests can compare the
// text a front end would get. The session's flags choose the format and must be set before
// stream() is called.
class StreamTest : public SwitchTest {
protected:
    // Streams objects as a provider does, and returns the response as the front end gets it.
    template <typename Fill>
    std::string stream(const MOX_ClassId& id, int rows, Fill fill)
    {
        MOX_InstanceList list = nullptr;
        RowWriter writer(&session, wwn, id, &list);
        for (int i = 0; i < rows; ++i) {
            fill(writer.next(), i);
            writer.write();
        }
        writer.finish();
        // In a streaming session the rows go to the file and the list stays null.
        // WithoutAStreamThereIsAList shows the other case.
        EXPECT_EQ(list, nullptr);
        EXPECT_EQ(session.responseFile, nullptr);
        return response();
    }

    std::string response()
    {
        // The name depends on the kind of session and ends with the thread's ID, so the file has
        // to be read in the thread that wrote it.
        const char* name = session.flags == 0 ? "/tmp/xmlresponse" : "/tmp/restresponse";
        file = format("%s_%lu", name, static_cast<unsigned long>(pthread_self()));
        int32_t length = 0;
        char* text = get_file_response(file.c_str(), &length);
        // The returned length decides how much is taken. A missing file gives the seven characters
        // of "no file", which keeps it apart from an empty one.
        const std::string result(text ? text : "no file", text ? length : 7);
        free(text);
        // Reading takes the file away, so a second call must find nothing.
        EXPECT_EQ(get_file_response(file.c_str(), &length), nullptr);
        return result;
    }

    // Kept after the call for ResponseFileIsNobodyElses, which needs the path again.
    std::string file;
};

// Fills nine of the class's thirteen properties and marks the other four as unsupported, which is
// why these are absent from the REST texts expected below.
void fillSample(MOX_Instance& row, int i)
{
    const auto value = [&](const MOX_PropertyDesc& descriptor) -> MOX_Property& { return *find(row, descriptor); };
    setInteger(value(ZORVANT_SAMPLELIST_SAMPLEUINT32_ID), i);
    setReal(value(ZORVANT_SAMPLELIST_SAMPLEREAL32_ID), 1.5);
    // Holds characters that XML and JSON escape differently. It has twelve characters before
    // escaping, the typeLength that the plain form reports.
    setText(value(ZORVANT_SAMPLELIST_SAMPLESTRING_ID), "a \"b\" \\ <c>\n");
    setInteger(value(ZORVANT_SAMPLELIST_SAMPLEBOOL_ID), 1);
    setMap(value(ZORVANT_SAMPLELIST_SAMPLEVALUEMAP_ID), {"speed", "8", mox_ptype_uint32});
    setIntegers(value(ZORVANT_SAMPLELIST_SAMPLEUINT32ARRAY_ID), std::vector<int64_t>{1, 2});
    setTexts(value(ZORVANT_SAMPLELIST_SAMPLESTRINGARRAY_ID), std::vector<std::string>{"x&y"});
    setMaps(value(ZORVANT_SAMPLELIST_SAMPLEVALUEMAPARRAY_ID),
            std::vector<MapEntry>{{"rx", "1", mox_ptype_uint32}, {"tx", "two"}});
    // The 2 passed below is the number of entries in one item, so these four make two items: a=1
    // with b=x, and a=2 with b=y.
    const std::vector<MapEntry> rows{
        {"a", "1", mox_ptype_sint32}, {"b", "x"}, {"a", "2", mox_ptype_sint32}, {"b", "y"}};
    setNestedList(value(ZORVANT_SAMPLELIST_SAMPLEVALUEMAPLIST_ID), rows, 2);
    for (const auto* skipped : {&ZORVANT_SAMPLELIST_SAMPLEUINT64_ID, &ZORVANT_SAMPLELIST_SAMPLEINT32_ID,
                                &ZORVANT_SAMPLELIST_SAMPLEENUM_ID, &ZORVANT_SAMPLELIST_SAMPLEDATETIME_ID})
        value(*skipped).unsupported = 1;
}

std::string plainHead(int rows)
{
    // The count is padded to 24 characters: objectCount="1" has 15 and gets nine blanks,
    // objectCount="12" gets eight. The head thus keeps its length for counts of up to ten digits.
    return format("<?xml version=\"1.0\"?>\n"
                  "<Response xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\" "
                  "xsi:noNamespaceSchemaLocation=\"http://192.0.2.20:80/moxobject.xsd\" MYSWITCH=\"0\" "
                  "opcode=\"EnumerateInstances\" %-24s hasError=\"0\" ad=\"-1\">\n",
                  format("objectCount=\"%d\"", rows).c_str());
}

TEST_F(StreamTest, PlainSessionsStreamXml)
{
    const auto text = stream(ZORVANT_MEMTEST_ID, 1, [](MOX_Instance& row, int) {
        // Keeps the first four properties, so that the whole text can be compared. The last two
        // are not set and appear as 0, which is MA== in Base64; the 1 of the boolean is MQ==. The
        // typeLength counts the encoded text, hence 4 for both.
        row.properties.resize(4); // uint16, boolean, uint8, uint32
        setInteger(*row.properties[0], 300);
        setInteger(*row.properties[1], 1);
    });
    EXPECT_EQ(text,
              plainHead(1) +
                  R"(    <Class name="Zorvant_Memtest" majorVersion="1" minorVersion="3" propertyCount="4" hasError="0">
        <Property name="uint16" type="uint16" encoding="No Encoding" typeLength="3">
            <Value>300</Value>
        </Property>
        <Property name="boolean" type="boolean" encoding="Base64 Encoding" typeLength="4">
            <Value>MQ==</Value>
        </Property>
        <Property name="uint8" type="uint8" encoding="Base64 Encoding" typeLength="4">
            <Value>MA==</Value>
        </Property>
        <Property name="uint32" type="uint32" encoding="Base64 Encoding" typeLength="4">
            <Value>MA==</Value>
        </Property>
    </Class>
</Response>
)");

    const auto sample = stream(ZORVANT_SAMPLELIST_ID, 12, fillSample);
    EXPECT_TRUE(sample.starts_with(plainHead(12))) << sample.substr(0, 300);
    // The writer counts rows in the session, so finishing has to set the count back to zero.
    EXPECT_EQ(session.objectCount, 0) << "the next change counts the rows as its objects";
    for (const char* part : {
             "typeLength=\"12\">\n            <Value>a &quot;b&quot; \\ &lt;c&gt;\n</Value>\n",
             "itemCount=\"2\">\n            <Value>1</Value>\n            <Value>2</Value>\n        </Property>\n",
             "itemCount=\"2\">\n            <Value mapId=\"rx\">1</Value>\n            <Value mapId=\"tx\">two<",
             "encoding=\"No Encoding\" typeLength=\"0\">\n             <Value/>\n        </Property>\n",
         })
        EXPECT_HOLDS(sample, part);
    // The parser returns null for text that is not well-formed, so this covers the parts of the
    // twelve rows that are not compared above.
    xmlDoc* document = xmlReadMemory(sample.data(), static_cast<int>(sample.size()), nullptr, nullptr, 0);
    EXPECT_TRUE(document);
    xmlFreeDoc(document);
}

TEST_F(StreamTest, RestRowsLeaveOutWhatCouldNotBeRead)
{
    session.flags = MOX_SESSION_REST | MOX_SESSION_STREAM;
    // Each row has a different kind of error. The property error in row 0 and the object error in
    // row 1 both hide the protocol but leave the slot and port. The warning in row 2 hides
    // nothing.
    const auto text = stream(ZORVANT_FLEXPORT_ID, 3, [this](MOX_Instance& row, int i) {
        set(&session, row, ZORVANT_FLEXPORT_SLOTPORT_ID, format("0/%d", i));
        set(&session, row, ZORVANT_FLEXPORT_PROTOCOL_ID, format("of port %d", i));
        if (i == 0)
            addPropertyError(&session, row, ZORVANT_FLEXPORT_PROTOCOL_ID, libraryError(1, "unreadable"));
        else if (i == 1)
            addObjectError(&session, row, libraryError(1, "unreadable"));
        else
            addPropertyError(&session, row, ZORVANT_FLEXPORT_PROTOCOL_ID, libraryError(1, "old", MOX_WARNING));
    });
    for (const char* name : {"0/0", "0/1", "0/2", "of port 2"})
        EXPECT_HOLDS(text, name);
    // The first and the last match are the same, so there is a single protocol element, the one of
    // row 2.
    EXPECT_EQ(text.find("<protocol>"), text.rfind("<protocol>")) << text;
}

TEST_F(StreamTest, RestSessionsStreamTheirLeaves)
{
    session.flags = MOX_SESSION_STREAM | MOX_SESSION_JSON;
    const auto json = stream(ZORVANT_SAMPLELIST_ID, 2, fillSample);
    // Compares the text up to the comma before the second row. The nested list does not end the
    // search early, because its items start without indentation.
    EXPECT_EQ(json.substr(0, json.find(",\n           {")), R"({
  "Response": {
    "sample-list": [
           {
             "sample-uint32": 0,
             "sample-real32": 1.50,
             "sample-string": "a \"b\" \\ <c>\n",
             "sample-boolean": true,
             "sample-container-leaf": {
                    "speed": [ 
                        "8"
                    ]
                },
             "sample-container-integer-leaflist": {
                    "sample-container-integer-leaf": [ 
                        1,
                        2
                    ]
                },
             "sample-container-string-leaflist": {
                    "sample-container-string-leaf": [ 
                        "x&y"
                    ]
                },
             "sample-container-multiple-leaves": {"rx": 1,"tx": "two"},
             "sample-nested-list": [ 
{"a": 1,
"b": "x"
},
{"a": 2,
"b": "y"
}
] 
           })");
    json_error_t error;
    json_t* document = json_loads(json.c_str(), 0, &error);
    ASSERT_TRUE(document) << error.text << "\n" << json;
    // Parsing the whole text checks the second row and the closing brackets. The inner values are
    // borrowed from the document, so releasing the document is enough.
    EXPECT_EQ(json_array_size(json_object_get(json_object_get(document, "Response"), "sample-list")), 2u);
    json_decref(document);

    session.flags = MOX_SESSION_STREAM;
    const auto xml = stream(ZORVANT_SAMPLELIST_ID, 1, fillSample);
    // The same object as in the JSON above. Map entries become elements named by their keys, and a
    // nested list has no element around it: each item repeats sample-nested-list.
    EXPECT_EQ(xml, R"(<?xml version="1.0"?>
<Response>
    <sample-list>
        <sample-uint32>0</sample-uint32>
        <sample-real32>1.50</sample-real32>
        <sample-string>a &quot;b&quot; \ &lt;c&gt;
</sample-string>
        <sample-boolean>true</sample-boolean>
        <sample-container-leaf>
            <speed>8</speed></sample-container-leaf>
        <sample-container-integer-leaflist>
            <sample-container-integer-leaf>1</sample-container-integer-leaf>
            <sample-container-integer-leaf>2</sample-container-integer-leaf></sample-container-integer-leaflist>
        <sample-container-string-leaflist>
            <sample-container-string-leaf>x&amp;y</sample-container-string-leaf></sample-container-string-leaflist>
        <sample-container-multiple-leaves>
            <rx>1</rx>
            <tx>two</tx></sample-container-multiple-leaves>
        <sample-nested-list>
            <a>1</a>
            <b>x</b></sample-nested-list>
        <sample-nested-list>
            <a>2</a>
            <b>y</b></sample-nested-list>
    </sample-list>
</Response>
)");
}

TEST_F(StreamTest, RestXmlLeavesOutWhatIsNoNumber)
{
    session.flags = MOX_SESSION_STREAM;
    const auto text = stream(ZORVANT_SAMPLELIST_ID, 1, [](MOX_Instance& row, int) {
        // XML would have to show a word here instead of a number, so the whole element is left
        // out. The same goes for the -inf in the map below.
        setReal(*find(row, ZORVANT_SAMPLELIST_SAMPLEREAL32_ID), NAN);
        setMaps(*find(row, ZORVANT_SAMPLELIST_SAMPLEVALUEMAPARRAY_ID),
                std::vector<MapEntry>{{"up", "-3.01", mox_ptype_real32}, {"down", "-inf", mox_ptype_real32}});
    });
    EXPECT_LACKS(text, "sample-real32");
    // The closing tag directly after the first entry shows that the second one is gone and that
    // the element is still complete.
    EXPECT_HOLDS(text, "<up>-3.01</up></sample-container-multiple-leaves>");
}

TEST_F(StreamTest, ResponseWithoutRowsIsStillWhole)
{
    const auto nothing = [](MOX_Instance&, int) {};
    // Without rows the plain form still announces one object and writes a class without
    // properties, although propertyCount stays at 13. The REST forms give an empty element or an
    // empty array.
    EXPECT_EQ(stream(ZORVANT_SAMPLELIST_ID, 0, nothing),
              plainHead(1) + "    <Class name=\"Zorvant_SampleList\" majorVersion=\"1\" minorVersion=\"3\" "
                             "propertyCount=\"13\" hasError=\"0\">\n    </Class>\n</Response>\n");
    session.flags = MOX_SESSION_STREAM;
    EXPECT_EQ(stream(ZORVANT_SAMPLELIST_ID, 0, nothing),
              "<?xml version=\"1.0\"?>\n<Response>\n    <sample-list/>\n</Response>\n");
    session.flags |= MOX_SESSION_JSON;
    EXPECT_EQ(stream(ZORVANT_SAMPLELIST_ID, 0, nothing),
              "{\n  \"Response\": {\n    \"sample-list\": [\n     ]\n   }\n}");
}

TEST_F(StreamTest, OnlySomeSessionsStream)
{
    // REST and JSON sessions stream only if MOX_SESSION_STREAM is set as well, while a session
    // without flags streams anyway. Here a row can still be allocated, but there is no file to
    // write it to, and the caller has to free the row.
    for (uint32_t flags : {uint32_t{MOX_SESSION_REST}, uint32_t{MOX_SESSION_JSON}}) {
        session.flags = flags;
        MOX_Instance* row = nullptr;
        ASSERT_EQ(MOX_AllocFileWriteInstance(&session, wwn, &ZORVANT_SAMPLELIST_ID, &row).code, MOX_SUCCESS);
        EXPECT_EQ(session.responseFile, nullptr);
        EXPECT_EQ(MOX_FileWriteInstance(&session, &row), uint32_t{MOX_NO_RESPONSE_FILE});
        EXPECT_EQ(MOX_FreeFileWriteInstance(&session, row).code, MOX_SUCCESS);
    }
    MOX_Instance* row = nullptr;
    // A class that is not known gives no row but an error.
    const MOX_ClassId unknown{-1, "Zorvant_None"};
    EXPECT_RESULT(MOX_AllocFileWriteInstance(&session, wwn, &unknown, &row), MOX_NO_RESOURCES,
                  "Could not allocate resource");
}

TEST_F(StreamTest, WithoutAStreamThereIsAList)
{
    session.flags = MOX_SESSION_REST;
    for (int rows : {0, 2}) {
        MOX_InstanceList list = nullptr;
        RowWriter writer(&session, wwn, ZORVANT_SAMPLELIST_ID, &list);
        for (int i = 0; i < rows; ++i) {
            fillSample(writer.next(), i);
            writer.write();
        }
        writer.finish();
        ASSERT_NE(list, nullptr);
        ASSERT_NE(list[0], nullptr); // an empty answer has one too, but without properties
        EXPECT_EQ(list[0]->properties.empty(), rows == 0);
        // The list ends with a null pointer. With two rows the second entry is an object; without
        // rows the placeholder is followed by the end.
        EXPECT_EQ(list[1] != nullptr, rows == 2);
        freeList(list);
    }
}

TEST_F(StreamTest, AChangedTypeHoldsForOneRow)
{
    session.flags = MOX_SESSION_STREAM;
    const auto text = stream(ZORVANT_SAMPLELIST_ID, 2, [](MOX_Instance& row, int i) {
        auto& number = *find(row, ZORVANT_SAMPLELIST_SAMPLEUINT32_ID);
        // Applies to the first row, where 1 then reads as true. If the type stayed for the next
        // row, 70000 would not appear as a number.
        if (i == 0)
            held(number).setType(mox_ptype_boolean_v2);
        setInteger(number, i == 0 ? 1 : 70000);
    });
    EXPECT_HOLDS(text, "<sample-uint32>true<");
    EXPECT_HOLDS(text, "<sample-uint32>70000<");
}

TEST_F(StreamTest, OnlyNumbersOfJsonStandBare)
{
    session.flags = MOX_SESSION_STREAM | MOX_SESSION_JSON;
    // A text stands without quotes only if JSON accepts it as a number. Hexadecimal digits,
    // leading zeros, a plus sign, blanks and a missing digit beside the point break its grammar.
    // 1e999 fits the grammar but exceeds the range of a double.
    const std::pair<std::string, bool> cases[] = {{"0", true},    {"-12", true},    {"1.5e-3", true}, {"0x1f", false},
                                                  {"007", false}, {"+1", false},    {" 1", false},    {".5", false},
                                                  {"1.", false},  {"1e999", false}, {"", false}};
    for (const auto& one : cases) {
        const auto text = stream(ZORVANT_SAMPLELIST_ID, 1, [&](MOX_Instance& row, int) {
            // The second entry provides the comma after the first one, so the search below sees
            // where the value ends: 007 must appear as "007" and not as a bare number.
            const MapEntry entries[] = {{"a", one.first, mox_ptype_uint32}, {"b", ""}};
            setMaps(*find(row, ZORVANT_SAMPLELIST_SAMPLEVALUEMAPARRAY_ID), entries);
        });
        EXPECT_HOLDS(text, "{\"a\": " + (one.second ? one.first : '"' + one.first + '"') + ",");
    }
}

TEST_F(StreamTest, RowsShowNoSecrets)
{
    const auto& id = *MOX_getClassByName("Zorvant_Connection")->classId;
    for (uint32_t flags : {0u, uint32_t{MOX_SESSION_STREAM}, uint32_t{MOX_SESSION_STREAM | MOX_SESSION_JSON}}) {
        session.flags = flags;
        const auto text = stream(id, 1, [](MOX_Instance& row, int) { setText(*row.find("Password"), "hidden"); });
        // Finds the name with a capital or a small p. The property must be there, or the next
        // check would prove nothing.
        EXPECT_HOLDS(text, "assword");
        // aGlkZGVu is "hidden" in Base64, the form looked for in a plain session.
        EXPECT_LACKS(text, flags == 0 ? "aGlkZGVu" : "hidden");
    }
}

TEST_F(StreamTest, CollectedRowsStayInTheSession)
{
    session.flags = MOX_SESSION_STREAM | MOX_SESSION_COLLECT;
    // An empty text, not "no file": the response file exists but none of the rows went into it.
    EXPECT_EQ(stream(ZORVANT_SAMPLELIST_ID, 3, fillSample), "");
    const auto rows = takeCollected(session);
    ASSERT_EQ(rows.size(), 3u);
    const auto& last = rows[2];
    // The rows were filled with 0, 1 and 2, so the last one must still have its own number and its
    // array after the writer is gone.
    EXPECT_EQ(find(*last, ZORVANT_SAMPLELIST_SAMPLEUINT32_ID)->value.uint32, 2u);
    EXPECT_EQ(find(*last, ZORVANT_SAMPLELIST_SAMPLESTRINGARRAY_ID)->value.strings.count, 1);
}

// Anybody may put a file into the folder of the response files.
TEST_F(StreamTest, ResponseFileIsNobodyElses)
{
    // Run for its side effect: it leaves the path in the member file and takes the file itself
    // away, which makes room for the link.
    stream(ZORVANT_SAMPLELIST_ID, 0, [](MOX_Instance&, int) {});
    const auto place = tarix::path(file), target = place + ".target";
    fclose(fopen(target.c_str(), "w"));
    ASSERT_EQ(symlink(target.c_str(), place.c_str()), 0);

    MOX_InstanceList list = nullptr;
    // The constructor already opens the response file, so the link must have been replaced by now.
    RowWriter writer(&session, wwn, ZORVANT_SAMPLELIST_ID, &list);
    struct stat status {};
    // lstat looks at the entry itself. With stat, a link to the target would pass as a regular
    // file.
    ASSERT_EQ(lstat(place.c_str(), &status), 0);
    EXPECT_TRUE(S_ISREG(status.st_mode));
    EXPECT_EQ(status.st_mode & 0007, 0u);
    writer.finish();
    stat(target.c_str(), &status);
    // Nothing may have been written through the link, not even the end of the document.
    EXPECT_EQ(status.st_size, 0);
}

TEST(StreamTimeTest, HasTheOffsetOfItsZone)
{
    const char* zone = getenv("TZ");
    // Copied, because setenv may invalidate the pointer that getenv returned.
    const std::string before = zone ? zone : "";
    // The sign in TZ is reversed: EAST-1 lies one hour east of UTC. The 86400 seconds are one day
    // after the epoch, so that zone shows one o'clock with the offset +01:00.
    for (const auto& [name, expected] :
         {std::pair{"UTC0", "1970-01-02T00:00:00+00:00"}, {"EAST-1", "1970-01-02T01:00:00+01:00"}}) {
        setenv("TZ", name, 1);
        tzset();
        EXPECT_EQ(mox_TimeToRFC3339(86400), expected);
    }
    // Unsets a variable that was not there before, since an empty TZ is not the same as none.
    // Later tests in this process depend on the old zone.
    zone ? setenv("TZ", before.c_str(), 1) : unsetenv("TZ");
    tzset();
}

} // namespace
} // namespace mox::test
