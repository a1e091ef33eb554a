// Decoded requests: which operation they ask for, and what they own.
#pragma once

#include <cstdlib>
#include <new>
#include <string_view>

#include "core/objects/instance.h"
#include "core/requests/opcodes.h"
#include "platform/allocated.h"

namespace mox {

// By the name that documents use, in any case. MOX_OP_NONE for any other name, and for PutInstance,
// which no request may ask for.
int32_t mox_opcodeFromName(const char* name);

// A zeroed record from malloc, for a request to hold.
template <typename Record>
Record* newRecord()
{
    auto* record = static_cast<Record*>(calloc(1, sizeof(Record)));
    if (!record)
        throw std::bad_alloc();
    return record;
}

// The objects of a request while they are read.
class RequestObjects {
public:
    // Refuses more than any request needs: an object takes far more room than its text in a document.
    void add(InstancePtr);
    int32_t size() const { return static_cast<int32_t>(list.size()); }
    MOX_ObjArray release();

private:
    InstanceList list;
};

// Frees the objects and their array, and empties the record.
void MOX_FreeObjArry(MOX_ObjArray&);

// Frees what the request's Authentication element left behind.
void freeAuthInfo(MOX_Request&);

} // namespace mox
