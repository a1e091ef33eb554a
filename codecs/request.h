// Decoded requests: which operation they ask for, and what they own.
#pragma once

#include <cstdlib>
#include <new>

#include "core/objects/instance.h"
#include "core/requests/opcodes.h"
#include "platform/allocated.h"
#include "tarix/list.h"

namespace mox {

// Finds an opcode by its name in documents, in any case. Returns MOX_OP_NONE for an unknown name and for PutInstance,
// which requests may not ask for.
int32_t mox_opcodeFromName(const char* name);

// Returns a zeroed record from malloc, as a request holds it.
template <typename Record>
Record* newRecord()
{
    auto* record = static_cast<Record*>(calloc(1, sizeof(Record)));
    if (!record)
        throw std::bad_alloc();
    return record;
}

// Empties the lists of a request that is about to be read. Call this before anything can fail: mox_FreeRequest walks
// through them.
inline void clearLists(MOX_Request& request)
{
    lstInit(&request.operations);
    lstInit(&request.op.results);
}

// Collects the objects of a request while it is read.
class RequestObjects {
public:
    // Refuses objects beyond a limit that no sound request reaches, since an object takes far more memory than its
    // text.
    void add(InstancePtr);
    int32_t size() const { return static_cast<int32_t>(list.size()); }
    MOX_ObjArray release();

private:
    InstanceList list;
};

} // namespace mox
