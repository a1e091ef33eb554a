// Status objects as reply documents.
#pragma once

#include <mox/async.h>

namespace mox {

// Where a handler's reply goes: a text from malloc, and its length with the NUL.
struct ReplyOut {
    char** text;
    int32_t* length;
};

// Encodes one object as a whole reply in XML or JSON (MOX_RestFormat). Returns 0, or -1 without a text.
int32_t mox_objectToXml(MOX_Session*, MOX_Instance*, const ReplyOut&, int32_t opcode, int32_t format);

// Encodes the transaction's status object with an error on it.
MOX_Result mox_txnErrorResponse(MOX_Session*, const MOX_AsyncRecord&, const mox_obj_err_t&, int32_t opcode,
                                const ReplyOut&);

} // namespace mox
