#include "codecs/request.h"

#include <cstring>

#include "codecs/opcodes.h"
#include "platform/lists.h"

namespace mox {
namespace {

// Frees the objects and their array, and clears the record.
void MOX_FreeObjArry(MOX_ObjArray& objects)
{
    freeList(objects.instances);
    objects.instances = nullptr;
    objects.count = 0;
}

// Frees what an operation holds: its objects and its result sets.
void mox_FreeOperation(MOX_Operation& operation)
{
    MOX_FreeObjArry(operation.objects);
    for (auto& results : NodesOf<MOX_ObjArray>{operation.results})
        MOX_FreeObjArry(results);
    lstFree(&operation.results);
}

void freeSecret(char* text)
{
    if (text)
        explicit_bzero(text, strlen(text));
    free(text);
}

// Frees what was read from the request's Authentication element.
void freeAuthInfo(MOX_Request& request)
{
    if (request.auth_p && request.ownsAuth) {
        free(request.auth_p->authType);
        freeSecret(request.auth_p->authId);
        free(request.auth_p);
    }
    request.auth_p = nullptr;
    request.ownsAuth = 0;
}

} // namespace

int32_t mox_opcodeFromName(const char* name)
{
    for (int32_t opcode = 0; name && opcode < MOX_OP_PUT; ++opcode) {
        if (sameText(opcodeNames[opcode], name))
            return opcode;
    }
    return MOX_OP_NONE;
}

void RequestObjects::add(InstancePtr instance)
{
    constexpr size_t limit = 50000;
    if (list.size() == limit)
        fail(MOX_NO_RESOURCES, "cannot allocate enough mem for objects");
    list.add(std::move(instance));
}

MOX_ObjArray RequestObjects::release()
{
    const int32_t count = size();
    return {{}, count ? list.release() : nullptr, count};
}

} // namespace mox

using namespace mox;

void mox_FreeRequest(MOX_Session*, MOX_Request* request)
{
    if (!request)
        return;
    for (auto& operation : NodesOf<MOX_Operation>{request->operations})
        mox_FreeOperation(operation);
    lstFree(&request->operations);
    mox_FreeOperation(request->op);
    free(request->audit);
    request->audit = nullptr;
    freeAuthInfo(*request);
}
