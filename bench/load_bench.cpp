// What one client's documents cost everybody else on a switch with 1,800 ports: the longest time that another request
// had to wait meanwhile, and the memory that they took. A request that asks for too much may be refused.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <string>
#include <thread>

#include <mox/classes/switch.h>

#include "bench/large_switch.h"
#include "bench/memory.h"
#include "platform/session.h"

namespace {

// Runs one costly request on a LargeSwitch while OtherReader, on a thread and session of its own,
// times small reads that compete with it. Both benchmarks keep the same order: PeakMemory notes
// the starting point, OtherReader starts, the handlers run, take() frees the replies, and only
// then are the counters read, with longestWait() ending the thread. The request texts are built at
// registration, before a switch exists, so readDocument fills in the switch's name later.
constexpr int ports = 1800;

// Reads the chassis class again and again. Such a read waits until no other request runs.
class OtherReader {
public:
    // Starts reading at once. The thread keeps the wwn pointer, so the array must outlive this
    // object.
    explicit OtherReader(const uint8_t* wwn)
        : thread([this, wwn] {
              MOX_Session session{};
              MOX_Initialize("other", &session, nullptr, nullptr);
              // The flag is tested only between reads, so a read that has begun is always
              // completed and counted.
              while (!stopping) {
                  const auto start = std::chrono::steady_clock::now();
                  char* reply = nullptr;
                  int32_t length = 0;
                  constexpr char request[] =
                      "<Request opcode='GetInstance' objectCount='1'><Class name='Zorvant_DynamicFeature' "
                      "majorVersion='1' minorVersion='3' propertyCount='0'/></Request>";
                  mox_xmlHandler(&session, request, 0, &reply, &length, wwn, nullptr, nullptr, nullptr);
                  free(reply);
                  // Covers the whole call, so the time of the read itself is included in the wait.
                  const std::chrono::duration<double> waited = std::chrono::steady_clock::now() - start;
                  longest = std::max(longest, waited.count());
                  // Leaves a gap of at least 1 ms in which the measured request can get its turn.
                  std::this_thread::sleep_for(std::chrono::milliseconds(1));
              }
          })
    {
    }

    // Must be called exactly once before destruction: destroying a thread that was not joined
    // terminates the program, and a second join throws. Joining first also makes it correct to
    // read longest, which is not atomic.
    double longestWait()
    {
        stopping = true;
        thread.join();
        return longest;
    }

private:
    std::atomic<bool> stopping = false;
    double longest = 0; // in seconds
    // Declared last because members are initialised in this order: the thread uses stopping and
    // longest as soon as it starts.
    std::thread thread;
};

// Frees a reply and returns its size. Streamed replies are in a file.
size_t take(char* reply, int32_t length)
{
    free(reply);
    size_t size = length;
    // The caller does not say which form was streamed, so both files are tried. A file that yields
    // no text adds nothing.
    for (const bool isRest : {false, true}) {
        int32_t streamed = 0;
        if (char* text = get_file_response(mox::ResponseFile(isRest).name, &streamed)) {
            size += streamed;
            free(text);
        }
    }
    return size;
}

// Puts the separator between the copies only: three times "{}" with "," gives "{},{},{}", and a
// count of 0 gives an empty text.
std::string repeated(int count, const std::string& text, const char* separator = "")
{
    std::string all;
    for (int i = 0; i < count; ++i)
        all.append(i > 0 ? separator : "").append(text);
    return all;
}

// Keeps objectCount equal to the number of Class elements that follow.
std::string xmlObjects(const std::string& opcode, const std::string& name, int count, const std::string& content = "")
{
    return "<Request opcode='" + opcode + "' objectCount='" + std::to_string(count) + "'>" +
           repeated(count, "<Class name='" + name + "' majorVersion='1' minorVersion='3' propertyCount='0'>" + content +
                               "</Class>") +
           "</Request>";
}

// The name appears twice because the reader looks up each member of "class" among the names
// announced in "classname". The objects are empty, which the JSON reader accepts for read
// operations only.
std::string jsonObjects(const std::string& opcode, const std::string& name, int count)
{
    return R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": ")" + opcode + R"(", "classname": ")" +
           name + R"(", "class": {")" + name + "\": [" + repeated(count, "{}", ",") + "]}}}";
}

// Fetches the keys of the switches and takes the name from the first. Without a name no request
// could be completed, so a failure ends the process.
std::string nameOf(LargeSwitch& theSwitch)
{
    MOX_InstanceList switches = nullptr;
    MOX_EnumerateInstanceKeys(&theSwitch.session, &ZORVANT_SWITCH_ID, theSwitch.wwn, &switches);
    MOX_Property* name = nullptr;
    if (!switches || !*switches ||
        MOX_GetProperty(&theSwitch.session, *switches, &ZORVANT_SWITCH_NAME_ID, &name).code != MOX_SUCCESS)
        std::abort();
    // Copied while the instance still exists, since the property may point into it.
    const std::string text = name->value.string;
    MOX_FreeInstances(&theSwitch.session, switches, 1);
    return text;
}

// A request with this many switch objects, each of which asks this many times for its ports.
std::string associatedPorts(const std::string& opcode, int switches, int associations)
{
    // $NAME is a placeholder that readDocument replaces.
    return xmlObjects(opcode, "Zorvant_Switch", switches,
                      "<Property name='CreationClassName' type='string'><Value>Zorvant_Switch</Value></Property>"
                      "<Property name='Name' type='string'><Value>$NAME</Value></Property>" +
                          repeated(associations, "<Association name='Port_In_Switch' objectCount='0'/>"));
}

void readDocument(benchmark::State& state, std::string document)
{
    LargeSwitch theSwitch(ports);
    // Replaces every placeholder; 5 is the length of $NAME. Each search starts at the front again,
    // so a name that itself contained $NAME would never let the loop end. Documents without a
    // placeholder pass unchanged.
    for (size_t place; (place = document.find("$NAME")) != document.npos;)
        document.replace(place, 5, nameOf(theSwitch));
    auto& session = theSwitch.session;
    // The first character is enough to tell the forms apart: jsonObjects starts with a brace,
    // xmlObjects with an angle bracket.
    const bool isJson = document.starts_with('{');
    // Replaces the REST and JSON flags that LargeSwitch has set, which would not suit an XML
    // document.
    session.flags = isJson ? uint32_t{MOX_SESSION_REST} : 0;
    for (auto _ : state) {
        // Comes before OtherReader, so the memory of the reading thread counts towards the growth
        // too.
        const PeakMemory memory;
        OtherReader other(theSwitch.wwn);
        char* reply = nullptr;
        int32_t length = 0;
        MOX_RequestAttributes attributes{};
        const auto handler = isJson ? mox_jsonHandler : mox_xmlHandler;
        const auto result = handler(&session, document.data(), static_cast<int32_t>(document.size()), &reply, &length,
                                    theSwitch.wwn, nullptr, nullptr, isJson ? &attributes : nullptr);
        // For XML the handler gets no attributes, so these are still null and free does nothing.
        for (char* text : {attributes.responseUrl, attributes.className, attributes.opname})
            free(text);
        state.counters["reply_MB"] = static_cast<double>(take(reply, length)) / (1 << 20);
        // Read after take(), so the peak also includes the copy of a streamed reply that take()
        // loads from its file.
        state.counters["peak_MB"] = memory.grownKilobytes() / 1024;
        state.counters["wait_s"] = other.longestWait();
        // A refusal is a valid outcome here, so its text becomes the label instead of an error.
        state.SetLabel(result.code == MOX_SUCCESS ? "answered" : result.text);
    }
}

// Reads all objects of every class, as plain XML and, where there is one, as a REST resource.
void readEveryClass(benchmark::State& state)
{
    LargeSwitch theSwitch(ports);
    auto& session = theSwitch.session;
    for (auto _ : state) {
        const PeakMemory memory;
        OtherReader other(theSwitch.wwn);
        for (int32_t i = 0; i < num_classes; ++i) {
            const auto& entry = classes[i];
            for (const bool isJson : {false, true}) {
                if (isJson && !entry.restExposed)
                    continue;
                // REST documents use the class's restName, XML documents its plain name.
                const auto document = isJson ? jsonObjects("EnumerateInstances", entry.classId->restName, 1)
                                             : xmlObjects("EnumerateInstances", entry.classId->name, 1);
                session.flags = isJson ? uint32_t{MOX_SESSION_REST} : 0;
                char* reply = nullptr;
                int32_t length = 0;
                MOX_RequestAttributes attributes{};
                // Null selects the XML call below, which needs its own branch because xml_handler
                // takes no attributes.
                const auto handler = isJson ? json_handler : nullptr;
                const auto size = static_cast<int32_t>(document.size());
                const auto result = handler ? handler(&session, document.data(), size, &reply, &length, theSwitch.wwn,
                                                      nullptr, nullptr, &attributes)
                                            : xml_handler(&session, document.data(), size, &reply, &length,
                                                          theSwitch.wwn, nullptr, nullptr);
                for (char* text : {attributes.responseUrl, attributes.className, attributes.opname})
                    free(text);
                // The size is not needed, but the reply must be freed, and loading a streamed one
                // adds to the peak.
                take(reply, length);
                if (result.code == MOX_NO_RESOURCES && *result.text) // without a text: only REST clients list the class
                    state.SkipWithError((std::string(entry.classId->name) + ": " + result.text).c_str());
            }
        }
        // One peak for the whole round: it shows the most demanding moment, not which class caused
        // it.
        state.counters["peak_MB"] = memory.grownKilobytes() / 1024;
        state.counters["wait_s"] = other.longestWait();
    }
}

void once(benchmark::internal::Benchmark* benchmark)
{
    // Fixes the count at one, since the library would otherwise repeat a run until its time is
    // long enough. The counters are assigned, not summed, so they describe a single run.
    benchmark->Iterations(1)->Unit(benchmark::kMillisecond);
}

BENCHMARK(readEveryClass)->Apply(once);
BENCHMARK_CAPTURE(readDocument, associated_100, associatedPorts("EnumerateAssociatedInstances", 1, 100))->Apply(once);
BENCHMARK_CAPTURE(readDocument, associated_1, associatedPorts("EnumerateAssociatedInstances", 1, 1))->Apply(once);
BENCHMARK_CAPTURE(readDocument, associated_4, associatedPorts("EnumerateAssociatedInstances", 1, 4))->Apply(once);
// Makes the same 100 associations as associated_100, but spread over 100 switch objects instead of
// one.
BENCHMARK_CAPTURE(readDocument, switches_associated_100, associatedPorts("EnumerateAssociatedInstances", 100, 1))
    ->Apply(once);
BENCHMARK_CAPTURE(readDocument, associated_keys_100, associatedPorts("EnumerateAssociatedInstanceKeys", 1, 100))
    ->Apply(once);
BENCHMARK_CAPTURE(readDocument, selected_100, xmlObjects("EnumerateSelectedInstances", "Zorvant_SwitchFCPort", 100))
    ->Apply(once);
BENCHMARK_CAPTURE(readDocument, enumerated_xml_4, xmlObjects("EnumerateInstances", "Zorvant_SwitchFCPort", 4))
    ->Apply(once);
BENCHMARK_CAPTURE(readDocument, enumerated_json_1, jsonObjects("EnumerateInstances", "fibrechannel", 1))->Apply(once);
BENCHMARK_CAPTURE(readDocument, enumerated_json_4, jsonObjects("EnumerateInstances", "fibrechannel", 4))->Apply(once);
BENCHMARK_CAPTURE(readDocument, counters_json_32, jsonObjects("EnumerateInstances", "fibrechannel-statistics", 32))
    ->Apply(once);
// Here the load comes from the number of objects in the request itself, 9,000 of them, each
// without leaves.
BENCHMARK_CAPTURE(readDocument, objects_json_9000, jsonObjects("GetInstance", "fibrechannel", 9000))->Apply(once);
BENCHMARK_CAPTURE(readDocument, objects_xml_9000, xmlObjects("GetInstance", "Zorvant_SwitchFCPort", 9000))->Apply(once);

} // namespace
