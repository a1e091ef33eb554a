// Zorvant_SampleList: up to five objects, found by sample-uint32.
#include <array>
#include <mutex>
#include <optional>

#include "platform/log.h"
#include "rest_examples/classes.h"
#include "rest_examples/sample_record.h"
#include "core/kit/enumeration.h"

using namespace mox;

namespace {

// A Create begins with a blank record, so there is no older value to keep: a leaf sent without a
// text gets "SampleString", and a time of 0 becomes the current time. keepsKey stops the rules
// from writing sample-uint32, which the Create has already taken from the key.
constexpr SampleOperation createOperation = {
    .opcode = MOX_OP_CREATE,
    .fewestElements = 0,
    .mostLeaves = 4,
    .invalidInput = "Failed to create object",
    .tooManyLeaves = "Too many sample-container-multiple-leaves.",
    .keepsKey = true,
    .missingText = "SampleString",
    .replacesNoTime = true,
    .ignoresNoTime = false,
};

// A Set begins with the stored record, so a null text or a time of 0 leaves the old value in
// place. The key must not change, because slotWith finds the object by it.
constexpr SampleOperation setOperation = {
    .opcode = MOX_OP_SET,
    .fewestElements = 0,
    .mostLeaves = 4,
    .invalidInput = "SampleList configuration failed. Invalid %s input.",
    .tooManyLeaves = "Too manysample-container-multiple-leaves.",
    .keepsKey = true,
    .missingText = nullptr,
    .replacesNoTime = false,
    .ignoresNoTime = true,
};

// Direct calls of the operations can run at the same time.
std::mutex mutex;
auto& slots = *new std::array<std::optional<SampleRecord>, 5>; // never destroyed: threads may outlive static objects

// The result points into slots, so use it only while holding the mutex. Otherwise another call
// could reset or overwrite the record behind it.
std::optional<SampleRecord>* slotWith(uint32_t key)
{
    for (auto& slot : slots) {
        if (slot && slot->sampleUInt32 == key)
            return &slot;
    }
    return nullptr;
}

std::optional<SampleRecord>* emptySlot()
{
    for (auto& slot : slots) {
        if (!slot)
            return &slot;
    }
    return nullptr;
}

uint32_t keyOf(const ObjectRequest& request)
{
    const auto key =
        static_cast<uint32_t>(request.requiredInteger(ZORVANT_SAMPLELIST_SAMPLEUINT32_ID, "Missing key property"));
    MOX_LOG(Trace, "Key property value:%u", key);
    return key;
}

} // namespace

MOX_Result mox::mox_GetSampleListInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const std::lock_guard lock(mutex);
    const auto* slot = slotWith(keyOf(request));
    if (!slot)
        request.refuse(MOX_OBJECT_NOT_FOUND, "Object not found");
    return mox_fillSampleInstance(session, *instance, **slot);
}

MOX_Result mox::mox_EnumerateSampleListInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const std::lock_guard lock(mutex);
    // Each record is filled in directly and not through mox_GetSampleListInstance, which would
    // lock the same mutex again; std::mutex is not recursive.
    for (const auto& slot : slots) {
        if (slot)
            list.add([&](MOX_Instance& object) { return mox_fillSampleInstance(session, object, *slot); });
    }
    check(list.finish(IfNone::AddEmptyList));
    MOX_LOG(Trace, "Operation successful");
    return success();
}

MOX_Result mox::mox_CreateSampleListInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const std::lock_guard lock(mutex);
    SampleRecord record;
    record.sampleUInt32 = keyOf(request);
    // The values go into a local record first, so a refused request takes up no slot.
    takeSample(session, *instance, createOperation, record);
    auto* slot = emptySlot();
    if (!slot)
        request.refuse(MOX_INVALID_PARAMETER, "Failed to create object");
    *slot = record;
    return success();
}

MOX_Result mox::mox_SetSampleListInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const std::lock_guard lock(mutex);
    auto* slot = slotWith(keyOf(request));
    if (!slot)
        request.refuse(MOX_INVALID_PARAMETER, "SampleList configuration failed.");
    // Changes a copy, so that a refusal halfway through the request leaves the stored object as it
    // was.
    auto record = **slot;
    takeSample(session, *instance, setOperation, record);
    *slot = record;
    return success();
}

MOX_Result mox::mox_DeleteSampleListInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const std::lock_guard lock(mutex);
    auto* slot = slotWith(keyOf(request));
    if (!slot)
        request.refuse(MOX_INVALID_PARAMETER, "Failed to delete object");
    // The other objects stay in their places, and the next Create takes the first free one. With
    // keys 1, 2 and 3 stored, deleting 2 and creating 9 makes the enumeration give 1, 9, 3.
    slot->reset();
    return success();
}
