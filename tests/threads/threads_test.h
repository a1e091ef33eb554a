// Runs threads at the same time, for the thread sanitizer (the preset "threads") to find races. MOX_THREAD_SECONDS says
// for how long each test runs; 2 by default.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <iostream>
#include <thread>
#include <vector>

#include "platform/switch/wwn.h"
#include "platform/system/settle.h"
#include "tarix/switch.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {

using Clock = std::chrono::steady_clock;

// A counter without memory ordering, since the sanitizer would take an ordered one for a lock between the threads.
class Counter {
public:
    size_t next() { return count.fetch_add(1, std::memory_order_relaxed); }
    size_t value() const { return count.load(std::memory_order_relaxed); }

private:
    std::atomic<size_t> count = 0;
};

inline Counter requestsSent;

struct Document {
    std::string name;
    std::string text;
    uint32_t flags;
};

// Makes a request for every class in every form.
inline std::vector<Document> allReads()
{
    constexpr std::pair<Form, uint32_t> ways[] = {
        {Form::PlainXml, 0},
        {Form::RestXml, MOX_SESSION_REST},
        {Form::Json, MOX_SESSION_REST | MOX_SESSION_JSON},
        {Form::Json, MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_STREAM},
    };
    std::vector<Document> documents;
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
    return documents;
}

// A front end's session on one logical switch.
class Client {
public:
    Client(int logicalSwitch, const char* appName)
    {
        setMySwitch(logicalSwitch);
        EXPECT_EQ(getMySwitch(), logicalSwitch);
        EXPECT_EQ(MOX_Initialize(appName, &session, nullptr, wwn).code, MOX_SUCCESS);
    }

    Answer send(const std::string& document, uint32_t flags = 0)
    {
        const int logicalSwitch = getMySwitch();
        requestsSent.next();
        session.flags = flags;
        auto answer = answerTo(session, wwn, document);
        EXPECT_EQ(getMySwitch(), logicalSwitch) << "after " << document;
        return answer;
    }

    // The reply must come from this client's switch, whatever the other threads do.
    void expectOwnSwitch(const Answer& answer) const
    {
        const auto name = wwnText(wwn);
        EXPECT_TRUE(strcasestr(answer.reply.c_str(), name.c_str()))
            << name << " is not in " << answer.result.text << answer.reply;
    }

    MOX_Session session{};
    uint8_t wwn[8]{};
};

// The rest of a Request or Operation element that asks which switch this is.
inline const std::string whichSwitch = R"( opcode="EnumerateInstanceKeys" objectCount="1">
    <Class name="Zorvant_Switch" majorVersion="1" minorVersion="3" propertyCount="0"/>)";

class Threads : public ChassisTest {
protected:
    Threads()
    {
        // Without a time zone the C library reads its file again and again, under a lock that the sanitizer does not
        // see.
        setenv("TZ", "UTC", 1);
        tzset();
        settleAtOnce();
        for (const auto& [number, logicalSwitch] : tarix::model().switches) {
            switches.push_back(number);
            setMySwitch(number);
            EXPECT_EQ(mox_initCache(), 0);
        }
        EXPECT_GT(switches.size(), 1u);
        setMySwitch(switches.front());
    }

    using Turn = std::function<void(Client&)>;

    // Adds threads, spread over the logical switches.
    void add(size_t count, const Turn& turn)
    {
        for (size_t i = 0; i < count; ++i)
            jobs.emplace_back(switches[i % switches.size()], turn);
    }

    // Has each thread repeat its turn, at least once, until the time is over.
    void runSideBySide(const char* appName)
    {
        const char* seconds = getenv("MOX_THREAD_SECONDS");
        const auto end = Clock::now() + std::chrono::seconds(seconds ? atoi(seconds) : 2);
        const size_t before = requestsSent.value();
        std::vector<std::jthread> threads;
        for (const auto& job : jobs) {
            threads.emplace_back([&] {
                Client client(job.first, appName);
                do
                    job.second(client);
                while (Clock::now() < end && !HasFailure());
            });
        }
        threads.clear();
        std::cout << requestsSent.value() - before << " requests from " << jobs.size() << " threads\n";
    }

    std::vector<int> switches;

private:
    std::vector<std::pair<int, Turn>> jobs;
};

} // namespace mox::test
