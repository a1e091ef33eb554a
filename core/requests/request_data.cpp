// The data that a request keeps in its thread: named values, and functions to be called at its end.
#include <cstring>
#include <new>
#include <string>
#include <utility>
#include <vector>

#include <mox/operation.h>

namespace {

struct NamedValue {
    std::string name;
    void* value;
    void (*cleanUp)(void*);
};

struct RequestData {
    std::vector<NamedValue> namedValues;
    std::vector<MOX_OperationCleanup> cleanUps;
};

// Gone with the request: the C library ends the process when it has no memory to note down a thread's destructor.
thread_local RequestData* data = nullptr;

RequestData& ownData()
{
    if (!data)
        data = new RequestData;
    return *data;
}

} // namespace

int32_t mox_addNVData(const char* name, void* value, void (*cleanUp)(void*))
try {
    if (!name)
        return -1;
    ownData().namedValues.push_back({name, value, cleanUp});
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}

// Returns the first value whose name is the given one or a beginning of it.
void* mox_getNVData(const char* name)
{
    if (!name || !data)
        return nullptr;
    for (const auto& entry : data->namedValues) {
        if (strncmp(entry.name.c_str(), name, entry.name.size()) == 0)
            return entry.value;
    }
    return nullptr;
}

int32_t mox_addOperationCleanup(const MOX_OperationCleanup* cleanUp)
try {
    if (!cleanUp || !cleanUp->function)
        return -1;
    ownData().cleanUps.push_back(*cleanUp);
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t mox_doOperationCleanup(void)
{
    if (!data)
        return 0;
    for (const auto& cleanUp : std::exchange(data->cleanUps, {}))
        cleanUp.function(cleanUp.argument);
    for (const auto& entry : std::exchange(data->namedValues, {})) {
        if (entry.cleanUp)
            entry.cleanUp(entry.value);
    }
    if (data->cleanUps.empty() && data->namedValues.empty()) // they may have asked for more
        delete std::exchange(data, nullptr);
    return 0;
}
