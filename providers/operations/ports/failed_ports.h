// The results of a method that handles a list of ports: copies of the input objects that failed, each with its error.
#pragma once

#include "providers/operations/diagnostics.h"

namespace mox::diagnostics {

class FailedPorts {
public:
    MOX_Instance& add(const ObjectRequest& input) { return *copies.emplace_back(cloneOf(input)); }

    void add(const ObjectRequest& input, std::string_view text)
    {
        addOperationError(input.session, add(input), MOX_OP_EXTRINSIC, applicationError(MOX_NOT_FOUND, text));
    }

    // Adds the copies to the results. The count of the results is that of all objects that could have failed; the rest
    // of the array is NULL.
    void answer(MOX_Operation& operation, int32_t room)
    {
        assert(std::ssize(copies) <= room);
        MOX_ObjArray* results = nullptr;
        if (mox_CreateObjArryInstance(&results, room) != 0)
            throw std::bad_alloc();
        results->count = room;
        std::ranges::transform(copies, results->instances, [](InstancePtr& copy) { return copy.release(); });
        addResults(operation, results);
    }

private:
    std::vector<InstancePtr> copies;
};

// The length to which a method cuts its own error texts, but not those of the platform.
constexpr size_t longestPortError = 199;

} // namespace mox::diagnostics
