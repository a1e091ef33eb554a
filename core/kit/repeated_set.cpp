#include "core/kit/repeated_set.h"

#include <openssl/evp.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <deque>
#include <map>
#include <mutex>
#include <new>
#include <utility>

#include "core/kit/provider.h"
#include "core/objects/types.h"
#include "core/objects/unreadable.h"
#include "tarix/switch.h"

namespace mox {

using Digest = std::array<unsigned char, 32>;
using Clock = std::chrono::steady_clock;
using ObjectKeys = std::map<int32_t, Digest>; // by the index of each, and as number -1 the class and logical switch

struct TakenRequest {
    ObjectKeys object;
    Digest whole;
    Clock::time_point since = Clock::now();
    std::vector<std::pair<std::vector<int32_t>, std::vector<int32_t>>> answers; // after what they are about
    bool hasOrder = false;
};

namespace {

constexpr size_t mostObjects = 1024;
constexpr std::chrono::minutes validity{10};

// What requests have been taken, the oldest first. Never destroyed: threads may outlive static objects.
struct TakenRequests {
    std::mutex mutex;
    std::deque<std::shared_ptr<TakenRequest>> all;
};
TakenRequests& taken = *new TakenRequests;

thread_local RunningSet* running = nullptr;

// A digest of a request's values. It begins with a key of this process, so that nobody can guess a secret from it.
class DigestWriter {
public:
    DigestWriter()
    {
        static const auto key = [] {
            Digest random;
            if (getentropy(random.data(), random.size()) != 0)
                fail(MOX_NO_RESOURCES, "no random numbers");
            return random;
        }();
        require(context && EVP_DigestInit_ex(context.get(), EVP_sha256(), nullptr));
        addBytes(key.data(), key.size());
    }

    void add(int64_t number) { addBytes(&number, sizeof number); }

    void add(const char* text)
    {
        const size_t length = text ? strlen(text) : 0;
        add(text ? static_cast<int64_t>(length) : -1);
        addBytes(text, length);
    }

    void add(const MOX_Property& property)
    {
        add(property.id->index);
        add(property.id->type);
        add(property.unsupported);
        if (property.unsupported == unreadableValue)
            return;
        const auto& type = propertyType(property.id->type);
        const auto& value = property.value;
        if (type.kind == ValueKind::ValueMap || type.kind == ValueKind::NestedList) {
            const auto entries = mapsOf(property);
            add(std::ssize(entries));
            for (const auto& [mapId, text, typeOfText] : entries) {
                add(mapId);
                add(text);
                add(typeOfText);
            }
        } else if (type.type == mox_ptype_string) {
            add(value.string);
        } else if (type.type == mox_ptype_string_array) {
            add(value.strings.count);
            for (int32_t i = 0; value.strings.items && i < value.strings.count; ++i)
                add(value.strings.items[i]);
        } else if (type.isArray) {
            add(value.numbers.count);
            if (value.numbers.items && value.numbers.count > 0)
                addBytes(value.numbers.items, size_t(value.numbers.count) * type.size);
        } else if (type.kind == ValueKind::Real) {
            addBytes(&value.real32, sizeof value.real32);
        } else {
            add(integerOf(property));
        }
    }

    Digest finish()
    {
        Digest digest;
        require(EVP_DigestFinal_ex(context.get(), digest.data(), nullptr));
        return digest;
    }

private:
    static void require(bool isDone)
    {
        if (!isDone)
            throw std::bad_alloc();
    }

    void addBytes(const void* bytes, size_t count) { require(EVP_DigestUpdate(context.get(), bytes, count)); }

    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

ObjectKeys keysOf(const MOX_Instance& object)
{
    ObjectKeys keys;
    DigestWriter kind;
    kind.add(getMySwitch());
    kind.add(object.classId.name);
    keys[-1] = kind.finish();
    for (const auto& property : object.properties) {
        if (!property->id->isKey)
            continue;
        DigestWriter digest;
        digest.add(*property);
        keys[property->id->index] = digest.finish();
    }
    return keys;
}

// Some objects have several keys, of which a request needs one. So they may be the same unless a key differs.
bool mayBeSame(const ObjectKeys& one, const ObjectKeys& other)
{
    return std::ranges::all_of(one, [&](const auto& key) {
        const auto same = other.find(key.first);
        return same == other.end() || same->second == key.second;
    });
}

Digest digestOfRequest(const MOX_Session& session, const MOX_Instance& object)
{
    DigestWriter digest;
    digest.add(isRestObject(session, object));
    digest.add(object.restOperation);
    for (const auto& property : object.properties)
        digest.add(*property);
    return digest.finish();
}

// The same request that was taken before, or a new one. It is found again once something is noted about it.
std::shared_ptr<TakenRequest> requestOf(const MOX_Session& session, const MOX_Instance& instance)
{
    auto request = std::make_shared<TakenRequest>();
    request->object = keysOf(instance);
    request->whole = digestOfRequest(session, instance);
    const std::lock_guard lock(taken.mutex);
    std::erase_if(taken.all, [&](const auto& one) {
        return request->since - one->since > validity ||
               (one->whole != request->whole && mayBeSame(one->object, request->object));
    });
    const auto same = std::ranges::find_if(
        taken.all, [&](const auto& one) { return one->whole == request->whole && one->object == request->object; });
    return same == taken.all.end() ? request : *same;
}

} // namespace

RunningSet::RunningSet(const MOX_Session& session, const MOX_Instance& instance)
    : request(requestOf(session, instance)), outer(std::exchange(running, this))
{
}

RunningSet::~RunningSet()
{
    running = outer;
    const std::lock_guard lock(taken.mutex);
    if (!request->hasOrder)
        std::erase(taken.all, request);
}

std::vector<int32_t> asBefore(const std::vector<int32_t>& properties, const std::vector<int32_t>& answer,
                              bool areAllAsRead)
{
    if (!running)
        return answer;
    // A Set may find out the same twice, with another answer, so the answers about the same properties have an order.
    auto place = std::ranges::count(running->asked, properties);
    running->asked.push_back(properties);
    const std::lock_guard lock(taken.mutex);
    auto& answers = running->request->answers;
    for (const auto& [about, known] : answers)
        if (about == properties && place-- == 0)
            return known;
    if (answers.empty())
        taken.all.push_back(running->request);
    if (taken.all.size() > mostObjects)
        taken.all.pop_front();
    answers.emplace_back(properties, answer);
    running->request->hasOrder |= !areAllAsRead;
    return answer;
}

bool asBefore(const MOX_PropertyDesc& descriptor, bool answer)
{
    return !asBefore({descriptor.index}, std::vector<int32_t>(answer ? 1 : 0)).empty();
}

void forgetSetsOf(const MOX_Instance& instance)
{
    const auto object = keysOf(instance);
    const std::lock_guard lock(taken.mutex);
    std::erase_if(taken.all, [&](const auto& one) { return mayBeSame(one->object, object); });
}

void forgetAllSets()
{
    const std::lock_guard lock(taken.mutex);
    taken.all.clear();
}

} // namespace mox
