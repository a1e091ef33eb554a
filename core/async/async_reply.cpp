#include "core/async/async_reply.h"

#include <cstdlib>

#include "core/objects/instance.h"
#include "core/requests/operations.h"

namespace mox {

int32_t mox_objectToXml(MOX_Session* session, MOX_Instance* object, const ReplyOut& out, int32_t opcode, int32_t format)
{
    *out.text = nullptr;
    *out.length = 0;
    MOX_Instance* objects[] = {object, nullptr};
    auto request = mox_CreateRequest(opcode, objects, 1);
    request.replyMarker = 1;
    if (isRestSession(session))
        request.restFormat = format;
    const auto encode = format == MOX_REST_JSON ? MOX_EncodeJSON : MOX_EncodeXML;
    const auto result = encode(session, out.text, out.length, &request);
    if (!failed(result) && *out.text && **out.text)
        return 0;
    free(std::exchange(*out.text, nullptr));
    *out.length = 0;
    return -1;
}

MOX_Result mox_txnErrorResponse(MOX_Session* session, const MOX_AsyncRecord& record, const mox_obj_err_t& error,
                                int32_t opcode, const ReplyOut& out)
{
    MOX_Instance* object = nullptr;
    auto result = mox_createTxnResponseObject(session, &record, &object);
    const InstancePtr owner(object);
    if (failed(result))
        return result;
    addOperationError(session, *object, opcode, error);
    if (mox_objectToXml(session, object, out, opcode, MOX_REST_XML) != 0)
        return failure(MOX_FAILED, "Unable to generate XML response", record.id);
    return result;
}

} // namespace mox
