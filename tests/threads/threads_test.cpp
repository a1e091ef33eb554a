// Sixteen threads read every class and send the example changes, across the logical switches of a chassis. Races are
// for the thread sanitizer to find (the preset "threads"). MOX_THREAD_SECONDS says for how long; 3 by default.
#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <random>
#include <thread>

#include <mox/records.h>

#include "moxd/inventory.h"
#include "platform/system/settle.h"
#include "tarix/switch.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

using Clock = std::chrono::steady_clock;

constexpr size_t threadCount = 16;
constexpr size_t threadsPerDocument = 4; // at about the same time, so that each provider also meets itself

struct Document {
    std::string name;
    std::string text;
    uint32_t flags;
};

void addReads(std::vector<Document>& documents)
{
    constexpr std::pair<Form, uint32_t> ways[] = {
        {Form::PlainXml, 0},
        {Form::RestXml, MOX_SESSION_REST},
        {Form::Json, MOX_SESSION_REST | MOX_SESSION_JSON},
        {Form::Json, MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_STREAM},
    };
    for (const auto& entry : std::span(classes, num_classes)) {
        for (const auto& [form, flags] : ways) {
            if (form != Form::PlainXml && !entry.restExposed)
                continue;
            if (entry.operations->enumerateInstances)
                documents.push_back({entry.classId->name, requestFor(entry, form, "EnumerateInstances"), flags});
            if (entry.operations->get)
                documents.push_back({entry.classId->name, requestFor(entry, form, "GetInstance"), flags});
        }
    }
}

void addExamples(std::vector<Document>& documents)
{
    const std::set<std::string> disruptive = {"blade-change", "chassis-slot-power-off", "configuration-download",
                                              "firmware-download"};
    for (const auto& file : std::filesystem::recursive_directory_iterator(EXAMPLE_REQUESTS)) {
        if (!file.is_regular_file() || disruptive.contains(file.path().stem()))
            continue;
        std::ifstream stream(file.path());
        const uint32_t flags = file.path().extension() == ".json" ? uint32_t{MOX_SESSION_REST} : 0;
        documents.push_back({file.path(), {std::istreambuf_iterator<char>(stream), {}}, flags});
    }
}

// A front end's thread, with its own session on one logical switch.
class Client {
public:
    explicit Client(int logicalSwitch) : logicalSwitch(logicalSwitch)
    {
        EXPECT_EQ(setMySwitch(logicalSwitch), 0);
        // Under this name nothing is handed on to the daemon.
        EXPECT_EQ(MOX_Initialize("moxd", &session, nullptr, wwn).code, MOX_SUCCESS);
    }

    bool send(const Document& document)
    {
        session.flags = document.flags;
        const auto [result, reply] = answerTo(session, wwn, document.text, document.text.starts_with('{'));
        EXPECT_EQ(getMySwitch(), logicalSwitch) << "after " << document.name;
        return result.code == MOX_SUCCESS;
    }

    // Whatever the others do, the switch that answers is this thread's.
    void expectOwnSwitch()
    {
        constexpr char request[] = R"(<Request opcode="EnumerateInstanceKeys" objectCount="1">
            <Class name="Zorvant_Switch" majorVersion="1" minorVersion="3" propertyCount="0"/></Request>)";
        const auto name = format("%02x:%02x:%02x:%02x:%02x:%02x:%02x:%02x", wwn[0], wwn[1], wwn[2], wwn[3], wwn[4],
                                 wwn[5], wwn[6], wwn[7]);
        session.flags = 0;
        const auto reply = answerTo(session, wwn, request, false).reply;
        EXPECT_TRUE(strcasestr(reply.c_str(), name.c_str())) << name << " is not in " << reply;
    }

private:
    const int logicalSwitch;
    MOX_Session session{};
    uint8_t wwn[8]{};
};

using Threads = ChassisTest;

TEST_F(Threads, ReadAndChangeSideBySideEachOnItsOwnLogicalSwitch)
{
    // Without a zone the C library reads it again and again, under a lock that the sanitizer cannot see.
    setenv("TZ", "UTC", 1);
    tzset();
    settleAtOnce();
    local_moxdGetAllEmObj = moxd::copyObjects;
    local_moxdGetEmChassisObject = moxd::copyChassis;

    std::vector<Document> documents;
    addReads(documents);
    addExamples(documents);
    std::ranges::shuffle(documents, std::mt19937(::testing::UnitTest::GetInstance()->random_seed()));

    std::vector<int> switches;
    for (const auto& [number, logicalSwitch] : tarix::model().switches) {
        switches.push_back(number);
        setMySwitch(number);
        ASSERT_EQ(mox_initCache(), 0);
    }
    ASSERT_GT(switches.size(), 1u);
    setMySwitch(switches.front());

    const char* seconds = getenv("MOX_THREAD_SECONDS");
    const auto end = Clock::now() + std::chrono::seconds(seconds ? atoi(seconds) : 3);
    // Counted without order, which the sanitizer would take for a lock between the threads.
    std::atomic<size_t> sent = 0, succeeded = 0;
    const auto work = [&](int logicalSwitch) {
        Client client(logicalSwitch);
        do {
            const size_t turn = sent.fetch_add(1, std::memory_order_relaxed) / threadsPerDocument;
            succeeded.fetch_add(client.send(documents[turn % documents.size()]), std::memory_order_relaxed);
            client.expectOwnSwitch();
        } while (Clock::now() < end);
    };
    {
        std::vector<std::jthread> threads;
        for (size_t i = 0; i < threadCount; ++i)
            threads.emplace_back(work, switches[i % switches.size()]);
    }
    std::cout << sent << " requests from " << documents.size() << " documents, " << succeeded << " succeeded\n";
}

} // namespace
} // namespace mox::test
