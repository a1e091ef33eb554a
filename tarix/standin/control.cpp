/*
 * Holds the simulated switch of the process: the model, the failures to impose and the journal,
 * all in one state with a recursive mutex. reset and choosePreset rebuild the model and put the
 * preset's name into an environment variable, from which start takes it in a child process. A
 * simulated call constructs a Call, which takes the lock, applies the commands that have run
 * meanwhile and then looks for an imposed failure.
 */
#include "tarix/standin/control.h"

#include <cstdlib>
#include <deque>

#include "tarix/standin/call.h"
#include "tarix/standin/commands.h"
#include "tarix/standin/files.h"
#include "tarix/standin/of_thread.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/root.h"

namespace tarix {

namespace {

constexpr char presetVariable[] = "TARIX_PRESET";
constexpr size_t journalLimit = 100'000; // events; keeps a long-running daemon from filling the memory

struct Failure {
    int code;
    int times;
};

struct State {
    // Recursive, because the effects of commands run under this lock and may call the switch OS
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
    // The model is replaced in place, so its own address stays the same, but references to its
    // parts do not survive.
    std::destroy_at(&model());
    std::construct_at(&model());
    chassis_mmap_info = &model().records;
    environment() = {};
    buildPreset(preset);
}

} // namespace

Model& model()
{
    return state().model;
}

RequestEnvironment& environment()
{
    return ofThread<RequestEnvironment>();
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
    setenv(presetVariable, presetName(preset), 1);
    build(preset);
    installFiles(preset);
}

void start()
{
    const char* name = getenv(presetVariable);
    const Preset preset = findPreset(name ? name : "").value_or(Preset::FixedPort);
    adoptRoot();
    build(preset);
    if (ownsRoot())
        installFiles(preset);
}

bool choosePreset(std::string_view name)
{
    const auto preset = findPreset(name);
    if (!preset)
        return false;
    if (ownsRoot()) {
        reset(*preset);
    } else { // the files belong to the process that made the folder
        setenv(presetVariable, presetName(*preset), 1);
        build(*preset);
    }
    return true;
}

void fail(const std::string& function, int code, int times)
{
    const std::lock_guard lock(mutex());
    state().failures[function] = {code, times};
}

std::vector<std::string> journal(Event event)
{
    const std::lock_guard lock(mutex());
    // Commands that ran since the last call are so far only in their log, so they are fetched
    // before the events are read.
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
    // With times = 2 the first call leaves 1, and the second reaches 0 and removes the entry. A
    // count of 0 or less still makes one call fail, since the test comes after the failure.
    if (--failure->second.times <= 0)
        failures.erase(failure);
}

} // namespace tarix
