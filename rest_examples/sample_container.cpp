// Zorvant_SampleContainer: one object for the life of the process.
#include <ctime>
#include <mutex>

#include "platform/log.h"
#include "rest_examples/classes.h"
#include "rest_examples/sample_record.h"
#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"

using namespace mox;

namespace {

constexpr SampleOperation setOperation = {
    .opcode = MOX_OP_SET,
    .fewestElements = 1,
    .mostLeaves = SIZE_MAX,
    .invalidInput = "SampleContainer configuration failed. Invalid %s input.",
    .tooManyLeaves = "Too many sample-container-multiple-leaves.",
    .keepsKey = false,
    .missingText = nullptr,
    .replacesNoTime = false,
    .ignoresNoTime = false,
};

SampleRecord defaults()
{
    SampleRecord record;
    record.sampleBool = true;
    record.sampleUInt32 = 5;
    record.sampleUInt64 = 100000;
    record.sampleInt32 = -5;
    record.sampleReal32 = 1.3f;
    record.sampleUInt32Array = {1, 2, 3, 4, 5};
    record.sampleDateTime = time(nullptr);
    record.sampleString = "SampleString";
    record.sampleEnum = "SampleType1";
    record.sampleStringArray.fill("SampleString");
    record.sampleValueMap = "SampleString";
    record.uint8Leaf = "1";
    record.uint32Leaf = "10000";
    record.stringLeaf = "SampleString";
    return record;
}

// Direct calls of the operations can run at the same time.
std::mutex mutex;

SampleRecord& stored()
{
    static auto& record = *new SampleRecord(defaults()); // never destroyed: threads may outlive static objects
    return record;
}

} // namespace

MOX_Result mox::mox_GetSampleContainerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const std::lock_guard lock(mutex);
    return mox_fillSampleInstance(session, *instance, stored());
}

MOX_Result mox::mox_EnumerateSampleContainerInstances(MOX_Session* session, const MOX_ClassId*,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    check(enumerateOne(session, &ZORVANT_SAMPLECONTAINER_ID, targetWwn, out, mox::mox_GetSampleContainerInstance));
    MOX_LOG(Trace, "Operation successful");
    return success();
}

MOX_Result mox::mox_SetSampleContainerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    // Clients change one value and send the whole object back. Lists that are still as a Get shows them are then no
    // order, and this Set would refuse them. This calls the Get, which takes the lock itself.
    const WithoutValuesAsRead edited(
        {session, *instance, MOX_OP_SET},
        {&ZORVANT_SAMPLECONTAINER_SAMPLESTRINGARRAY_ID, &ZORVANT_SAMPLECONTAINER_SAMPLEVALUEMAPARRAY_ID});
    const std::lock_guard lock(mutex);
    auto record = stored();
    takeSample(session, *instance, setOperation, record);
    stored() = record;
    return success();
}
