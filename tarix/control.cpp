/*
 * Holds the process-wide state behind one mutex: the model, a journal of events and the failures
 * ordered through fail. A static initialiser builds the model for the preset in TARIX_PRESET, and
 * reset clears the state and builds it anew. Constructing a Call notices finished commands, then
 * uses up one ordered failure if the function has any.
 */
#include "tarix/control.h"

#include <cstdlib>
#include <deque>
#include <memory>

#include "tarix/call.h"
#include "tarix/commands.h"
#include "tarix/root.h"

namespace tarix {

void buildFixedPort();
void buildChassis();

namespace {

constexpr size_t journalLimit = 100'000; // a daemon runs for long

struct Failure {
    int code;
    int times;
};

struct State {
    // Recursive because journal and Call hold it while noticeCommands reaches note, which locks it
    // again.
    std::recursive_mutex mutex;
    std::map<std::string, Failure, std::less<>> failures;
    std::deque<std::pair<Event, std::string>> events;
    Model model;
};

State& state()
{
    static State* const only = new State; // never destroyed: threads may outlive static objects
    return *only;
}

void build(Preset preset)
{
    std::fill(std::begin(tarix_fcsw_instances), std::end(tarix_fcsw_instances), nullptr);
    // Rebuilding in place keeps the address that model() hands out, but pointers into the former
    // contents become invalid.
    std::destroy_at(&model());
    std::construct_at(&model());
    chassis_mmap_info = &model().records;
    // The environment is thread-local, so only the calling thread gets a fresh one.
    environment() = {};
    preset == Preset::Chassis ? buildChassis() : buildFixedPort();
}

// Every process is a switch from its start; a child process is the same one as its parent.
const bool started = [] {
    const char* preset = getenv("TARIX_PRESET");
    adoptRoot();
    build(preset && preset == std::string_view("chassis") ? Preset::Chassis : Preset::FixedPort);
    return true;
}();

} // namespace

Model& model()
{
    return state().model;
}

RequestEnvironment& environment()
{
    thread_local RequestEnvironment ofThread;
    return ofThread;
}

std::recursive_mutex& mutex()
{
    return state().mutex;
}

void reset(Preset preset)
{
    const std::lock_guard lock(mutex());
    state().failures.clear();
    state().events.clear();
    renewRoot();
    // Programs started later inherit this variable and build the same preset.
    setenv("TARIX_PRESET", preset == Preset::Chassis ? "chassis" : "fixed-port", 1);
    build(preset);
}

void fail(const std::string& function, int code, int times)
{
    const std::lock_guard lock(mutex());
    state().failures[function] = {code, times};
}

std::vector<std::string> journal(Event event)
{
    const std::lock_guard lock(mutex());
    // Brings in commands that have run since the last look, before the events are copied.
    noticeCommands();
    std::vector<std::string> texts;
    for (const auto& [kind, text] : state().events)
        if (kind == event)
            texts.push_back(text);
    return texts;
}

void note(Event event, std::string text)
{
    const std::lock_guard lock(mutex());
    auto& events = state().events;
    events.emplace_back(event, std::move(text));
    if (events.size() > journalLimit)
        events.pop_front();
}

Call::Call(const char* function) : lock(mutex())
{
    noticeCommands();
    auto& failures = state().failures;
    const auto failure = failures.find(std::string_view(function));
    if (failure == failures.end())
        return;
    fails = true;
    code = failure->second.code;
    // With times at 2, two calls fail and the second removes the entry; 0 or less still fails one
    // call.
    if (--failure->second.times <= 0)
        failures.erase(failure);
}

} // namespace tarix
