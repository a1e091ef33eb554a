// Errors as tables of tests expect them: "text (set -118)", which is the operation, "object" or "property", and the
// code.
#pragma once

#include <mox/operation.h>

#include "platform/text/words.h"
#include "tests/fixture.h"

namespace mox::test {

// Renders an error as its text with its origin and code, or as nothing if there is none.
// shownErrors() sends the errors of the object, the operation and the properties through the other
// functions in this order and joins them without a separator, so an instance without errors gives
// "".
inline std::string shownError(const std::string& about, int32_t code, const std::string& text)
{
    // Codes from here on are shown in hexadecimal: 131072 becomes "0x20000", while -118 stays
    // decimal.
    constexpr int32_t firstOfLibrary = 0x10000;
    return text + " (" + about + ' ' + (code >= firstOfLibrary ? format("%#x", code) : std::to_string(code)) + ')';
}

inline std::string shownError(const std::string& about, const mox_obj_err_t& error)
{
    return holdsError(error) ? shownError(about, errorIn(error).rc, textOfError(error)) : "";
}

inline std::string shownResult(const MOX_Result& result)
{
    // A success shows its bare text, so an unexpected warning still differs from "".
    return failed(result) ? shownError("result", result.code, result.text) : result.text;
}

inline std::string shownErrors(const MOX_Instance& instance)
{
    constexpr Word<> operations[] = {
        {"get", MOX_OP_GET},
        {"set", MOX_OP_SET},
        {"create", MOX_OP_CREATE},
        {"delete", MOX_OP_DELETE},
        {"list", MOX_OP_ENUMERATE_INSTANCES},
        {"keys", MOX_OP_ENUMERATE_INSTANCE_KEYS},
    };
    std::string texts = shownError("object", instance.objectError);
    texts += shownError(wordOfValue(operations, instance.operationErrorOpcode, "other"), instance.operationError);
    for (const auto& one : instance.propertyErrors)
        texts += shownError("property", one.error);
    return texts;
}

} // namespace mox::test
