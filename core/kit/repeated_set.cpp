/*
 * Recognises a Set that a client repeats, and tells which values gave way the first time. The
 * constructor of RunningSet digests the request and the object's name, looks up the object's last
 * Set and copies its notes into before. While the class runs, the free functions find this
 * RunningSet through the thread's running pointer, read before and add notes to the shared
 * TakenSet. end() must come before the destructor, which starts the two minutes or drops a Set
 * without notes.
 */
#include "core/kit/repeated_set.h"

#include <openssl/evp.h>

#include <algorithm>
#include <chrono>
#include <mutex>
#include <new>
#include <string>

#include "core/kit/as_read.h"
#include "core/objects/secrets.h"
#include "core/objects/unreadable.h"
#include "tarix/switch.h"

namespace mox {

using Clock = std::chrono::steady_clock;

// The map and the RunningSets of the same request share one of these, so it stays valid for a
// running Set even after another request has replaced it.
struct TakenSet {
    std::string request; // a digest
    GaveWay gaveWay;
    std::optional<Clock::time_point> end; // none while it runs
};

namespace {

constexpr std::chrono::minutes validity{2};

// The last Set of each object in which a value gave way. Never destroyed: threads may outlive static objects.
struct TakenSets {
    // Also guards gaveWay and end of each TakenSet, since two threads may run the same request.
    std::mutex mutex;
    std::map<std::string, std::shared_ptr<TakenSet>> lastOfObject; // by a digest of its keys
};
TakenSets& sets = *new TakenSets;

thread_local RunningSet* running = nullptr;

void add(std::string& text, std::string_view part)
{
    // The length keeps neighbours apart: "ab", "c" gives 2:ab1:c, but "a", "bc" gives 1:a2:bc.
    text.append(std::to_string(part.size())).append(":").append(part);
}

void add(std::string& text, const MOX_Property& property)
{
    add(text, property.id->name);
    // Only the name counts here, so requests that differ just in such a value have the same
    // digest.
    if (property.unsupported == unreadableValue || isSecret(*property.id))
        return;
    const auto values = shownTexts(property);
    text.append(std::to_string(values.size()));
    for (const auto& value : values)
        add(text, value);
}

// Without memory for it, the change runs all the same.
void rememberIfPossible(const auto& remember)
{
    try {
        remember();
    } catch (const std::bad_alloc&) {
    }
}

std::string digestOf(std::string_view text)
{
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    // Failure counts as lack of memory, so that rememberIfPossible lets the change run without
    // notes.
    if (!EVP_Digest(text.data(), text.size(), digest, &length, EVP_sha256(), nullptr))
        throw std::bad_alloc();
    return {reinterpret_cast<char*>(digest), length};
}

std::string nameOf(const MOX_Instance& object)
{
    std::string name = std::to_string(getMySwitch());
    add(name, object.classId.name);
    for (const auto& property : object.properties)
        if (property->id->isKey)
            add(name, *property);
    return digestOf(name);
}

std::string requestOf(const MOX_Session& session, const MOX_Instance& object)
{
    auto text = std::to_string(isRestObject(session, object)) + ' ' + std::to_string(object.restOperation);
    for (const auto& property : object.properties)
        add(text, *property);
    return digestOf(text);
}

} // namespace

RunningSet::RunningSet(MOX_Session* session, MOX_Instance& instance)
    : session(session), instance(instance), outer(std::exchange(running, this))
{
    rememberIfPossible([&] {
        auto set = std::make_shared<TakenSet>(TakenSet{requestOf(*session, instance), {}, {}});
        const auto name = nameOf(instance);
        const std::lock_guard lock(sets.mutex);
        std::erase_if(sets.lastOfObject, [now = Clock::now()](const auto& last) {
            const auto& end = last.second->end;
            return end && now - *end > validity;
        });
        // A new object gets this set, and the same request keeps the old one with its notes.
        // Another request replaces it, so before is empty then.
        const auto [last, isFirst] = sets.lastOfObject.try_emplace(name, set);
        if (last->second->request != set->request)
            last->second = set;
        before = last->second->gaveWay;
        // A repeat must not expire while it runs. The two minutes start afresh when it ends.
        last->second->end.reset();
        taken = last->second;
    });
}

RunningSet::~RunningSet()
{
    running = outer;
    const std::lock_guard lock(sets.mutex);
    // The entry is found by its pointer, as another request or forgetAllSets() may have removed it
    // meanwhile.
    if (taken && taken->gaveWay.empty())
        std::erase_if(sets.lastOfObject, [&](const auto& last) { return last.second == taken; });
    else if (taken)
        taken->end = Clock::now();
}

void RunningSet::end(const MOX_Result& result)
{
    if (failed(result) || holdsError(instance.objectError) || holdsError(instance.operationError) ||
        !instance.propertyErrors.empty())
        return;
    std::vector<const MOX_PropertyDesc*> shown;
    guarded([&] { return shown = propertiesAsRead({session, instance, MOX_OP_SET}, undone), success(); });
    for (const auto* property : undone)
        if (std::ranges::count(shown, property) == 0)
            noteWhetherGivesWay(instance, *property, true);
}

RunningSet* RunningSet::of(const MOX_Instance& object)
{
    // Compares addresses, so a copy of the object has no Set, nor has an outer Set's object while
    // an inner one runs.
    return running && &running->instance == &object ? running : nullptr;
}

std::optional<bool> gaveWayBefore(const MOX_Instance& object, const MOX_PropertyDesc& property, int32_t element)
{
    const auto* set = RunningSet::of(object);
    if (!set)
        return std::nullopt;
    const auto known = set->before.find({property.index, element});
    return known == set->before.end() ? std::nullopt : std::optional(known->second);
}

void noteWhetherGivesWay(const MOX_Instance& object, const MOX_PropertyDesc& property, bool does, int32_t element)
{
    const auto* set = RunningSet::of(object);
    if (!set || !set->taken)
        return;
    const std::lock_guard lock(sets.mutex);
    // Once true, a note stays true. A false for a new key still makes an entry, which tells a
    // repeat that the value did not give way.
    rememberIfPossible([&] { set->taken->gaveWay[{property.index, element}] |= does; });
}

void giveWayNextTime(const MOX_Instance& object, const MOX_PropertyDesc& property)
{
    if (auto* set = RunningSet::of(object))
        rememberIfPossible([&] { set->undone.push_back(&property); });
}

bool givesWay(const MOX_Instance& object, const MOX_PropertyDesc& property, bool doesNow, int32_t element)
{
    // Only true is noted. A value that does not give way adds no entry here, and a repeat judges
    // it anew by doesNow.
    const bool does = doesNow || gaveWayBefore(object, property, element) == true;
    if (does)
        noteWhetherGivesWay(object, property, true, element);
    return does;
}

void forgetAllSets()
{
    const std::lock_guard lock(sets.mutex);
    sets.lastOfObject.clear();
}

} // namespace mox
