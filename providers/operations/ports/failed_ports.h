// The answer of a method on a list of ports: copies of the input objects that failed, each with its error.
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

    // The set counts as many objects as could have failed; NULLs follow those that did.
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

// Of the texts that the library words alone.
constexpr size_t longestPortError = 199;

} // namespace mox::diagnostics
