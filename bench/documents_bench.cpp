// What the library needs to read and write documents of 1, 100 and 2,000 objects, beside what jansson and libxml2 alone
// need for the same bytes.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <string>
#include <string_view>

#include <jansson.h>
#include <libxml/parser.h>

#include <mox/api.h>

#include "tarix/standin/control.h"

namespace {

// Each benchmark first prepares a document whose object count is state.range(0), then repeats one
// step on it: writing, reading, or the same step by libxml2 or jansson alone. Request joins the
// two halves: it decodes the JSON text once, and its encode() turns the decoded objects into
// whatever document a benchmark needs as input or as its timed work. All calls go through the one
// session of theSwitch(). Preparation stays outside the timed loops, while releasing the results
// is mostly inside them, for the library and the parsers alike.
constexpr size_t jsonStyle = JSON_INDENT(1) | JSON_REAL_PRECISION(2);

struct Switch {
    Switch()
    {
        tarix::reset();
        MOX_Initialize("bench", &session, nullptr, wwn);
    }

    MOX_Session session{};
    uint8_t wwn[8]{};
};

Switch& theSwitch()
{
    // Built at the first call, so the reset and MOX_Initialize run once and every benchmark shares
    // the session.
    static Switch instance;
    return instance;
}

std::string jsonRequest(int64_t objects)
{
    std::string text = R"({"request": {"restFormat": 2, "restOperation": 128, "opcode": "SetInstance",
        "classname": "sample-list", "class": {"sample-list": [)";
    for (int64_t i = 0; i < objects; ++i) {
        // No comma goes before object 0, so zero objects still give a valid empty list.
        text += i ? "," : "";
        // The & must be escaped in XML but not in JSON, so the string also exercises the escaping.
        text += R"({"sample-uint32": )" + std::to_string(i) + R"(, "sample-uint64": 123456789012, "sample-int32": -17,
            "sample-real32": 1.5, "sample-string": "A name of usual length & kind", "sample-enumeration": "red",
            "sample-boolean": true, "sample-datetime": 1700000000, "sample-container-leaf": {"speed": "fast"},
            "sample-container-integer-leaflist": {"sample-container-integer-leaf": [1, 2, 3, 4]},
            "sample-container-string-leaflist": {"sample-container-string-leaf": ["first text", "second text"]}})";
    }
    // Closes the list, "class", "request" and the outermost object.
    return text + "]}}}";
}

// A decoded request with this many objects.
struct Request {
    explicit Request(int64_t objects) : text(jsonRequest(objects)) { decode(); }
    ~Request()
    {
        mox_FreeRequest(&theSwitch().session, &request);
        // MOX_DecodeJSON allocates these two texts but leaves opname alone, so opname needs no
        // free here.
        free(attributes.responseUrl);
        free(attributes.className);
        free(encoded);
    }

    void decode()
    {
        // Binds the members of Switch by position: adding or reordering members there breaks this
        // line.
        auto& [session, wwn] = theSwitch();
        const auto length = static_cast<int32_t>(text.size());
        // Overwrites the objects of an earlier decode, so a caller that decodes again must call
        // mox_FreeRequest first. The attribute texts are replaced by the decoder itself.
        const auto result = MOX_DecodeJSON(&session, text.c_str(), length, wwn, &request, &attributes);
        if (result.code != MOX_SUCCESS)
            std::abort();
    }

    // Writes the objects, as the reply to an enumeration or as a request.
    std::string_view encode(int32_t restFormat, bool asReply = true)
    {
        request.restFormat = restFormat;
        request.replyMarker = asReply;
        // The JSON encoder lists all objects only for an enumeration or an extrinsic call; under
        // MOX_OP_SET the reply would hold just the last one.
        request.op.opcode = asReply ? MOX_OP_ENUMERATE_INSTANCES : MOX_OP_SET;
        // Ends the life of the view that the previous call returned.
        free(encoded);
        int32_t length = 0;
        const auto encoder = restFormat == MOX_REST_JSON ? MOX_EncodeJSON : MOX_EncodeXML;
        encoder(&theSwitch().session, &encoded, &length, &request);
        // Leaves out the last of the reported characters: a length of 101 gives a view of 100. The
        // view points into encoded, so it must not outlive this Request.
        return {encoded, static_cast<size_t>(length) - 1};
    }

    std::string text;
    char* encoded = nullptr;
    MOX_Request request{};
    MOX_RequestAttributes attributes{};
};

void countBytes(benchmark::State& state, size_t size)
{
    // Call this after the loop, when iterations() is final: 1,000 iterations of 2,000 bytes count
    // as 2,000,000.
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(size));
}

void encode(benchmark::State& state, MOX_RestFormat format)
{
    // Decoded before the loop, so only the writing is timed, together with freeing the previous
    // text.
    Request request(state.range(0));
    size_t size = 0;
    for (auto _ : state)
        size = request.encode(format).size();
    countBytes(state, size);
}

void printXmlAlone(benchmark::State& state, MOX_RestFormat format)
{
    // The copy is needed because the temporary Request frees the viewed buffer at the end of this
    // statement.
    const std::string text(Request(state.range(0)).encode(format));
    // Drops the blank nodes between elements. If they stayed, libxml2 would not indent those
    // elements afresh when it prints.
    xmlDoc* document = xmlReadMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, XML_PARSE_NOBLANKS);
    for (auto _ : state) {
        xmlChar* printed = nullptr;
        int length = 0;
        xmlDocDumpFormatMemory(document, &printed, &length, 1);
        xmlFree(printed);
    }
    xmlFreeDoc(document);
    countBytes(state, text.size());
}

void printJsonAlone(benchmark::State& state)
{
    // Besides outliving the Request, the copy supplies the terminating null that json_loads relies
    // on.
    const std::string text(Request(state.range(0)).encode(MOX_REST_JSON));
    json_t* document = json_loads(text.c_str(), 0, nullptr);
    for (auto _ : state)
        free(json_dumps(document, jsonStyle));
    json_decref(document);
    countBytes(state, text.size());
}

void decodeXml(benchmark::State& state)
{
    auto& [session, wwn] = theSwitch();
    // Written as a request, not as a reply, because it is input for MOX_DecodeXML.
    const std::string text(Request(state.range(0)).encode(MOX_PLAIN_XML, false));
    for (auto _ : state) {
        MOX_Request request{};
        MOX_DecodeXML(&session, text.data(), static_cast<int32_t>(text.size()), wwn, &request);
        // Catches a decoder that fails or stops early, which would otherwise look fast.
        if (request.op.objects.count != state.range(0))
            state.SkipWithError("not read whole");
        mox_FreeRequest(&session, &request);
    }
    countBytes(state, text.size());
}

void parseXmlAlone(benchmark::State& state)
{
    const std::string text(Request(state.range(0)).encode(MOX_PLAIN_XML, false));
    for (auto _ : state)
        xmlFreeDoc(xmlReadMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, 0));
    countBytes(state, text.size());
}

void decodeJson(benchmark::State& state)
{
    auto& session = theSwitch().session;
    Request request(state.range(0));
    for (auto _ : state) {
        // Must come before decode(), which overwrites the objects. The last ones are left to the
        // destructor of Request.
        mox_FreeRequest(&session, &request.request);
        request.decode();
    }
    countBytes(state, request.text.size());
}

void parseJsonAlone(benchmark::State& state)
{
    // The same text that Request builds for decodeJson, so the two rates compare directly.
    const auto text = jsonRequest(state.range(0));
    for (auto _ : state)
        json_decref(json_loads(text.c_str(), 0, nullptr));
    countBytes(state, text.size());
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1)->Arg(100)->Arg(2000)->Unit(benchmark::kMicrosecond);
}

// The second argument becomes part of the reported name, as in encode/plain_xml/100.
BENCHMARK_CAPTURE(encode, plain_xml, MOX_PLAIN_XML)->Apply(sizes);
BENCHMARK_CAPTURE(printXmlAlone, plain_xml, MOX_PLAIN_XML)->Apply(sizes);
BENCHMARK_CAPTURE(encode, rest_xml, MOX_REST_XML)->Apply(sizes);
BENCHMARK_CAPTURE(printXmlAlone, rest_xml, MOX_REST_XML)->Apply(sizes);
BENCHMARK_CAPTURE(encode, json, MOX_REST_JSON)->Apply(sizes);
BENCHMARK(printJsonAlone)->Apply(sizes);
BENCHMARK(decodeXml)->Apply(sizes);
BENCHMARK(parseXmlAlone)->Apply(sizes);
// Adds a fourth size to the three from sizes, for JSON reading only.
BENCHMARK(decodeJson)->Apply(sizes)->Arg(30000);
BENCHMARK(parseJsonAlone)->Apply(sizes)->Arg(30000);

} // namespace
