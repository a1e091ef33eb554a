// Restores the default IP filter policies.
#include "providers/security/failed_copy.h"
#include "providers/security/ipfilter/classes.h"
#include "tarix/ipfilter.h"

using namespace mox;

namespace {

// Returns the error text, or NULL on success.
const char* restoreDefaults(const MOX_Instance& input)
{
    const auto action = findText(input, ZORVANT_SECURITYIPFILTEROPERATION_ACTION_ID);
    if (!action)
        return "Missing ipfilter operation property.";
    if (*action != "default")
        return "Invalid ipfilter operation property.";
    return ipfDefault() != 0 ? "ipfilter reset default failed." : nullptr;
}

} // namespace

// Returns only the objects that have failed.
MOX_Result mox::mox_SecurityIpfilterOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    InstanceList failures;
    const auto restore = [&](const ObjectRequest& request) {
        if (const char* problem = restoreDefaults(request.instance))
            failures.add(failedCopy(request, problem));
    };
    if (forEachInput(session, operation, {.className = "Zorvant_securityIpfilterOperation"}, restore))
        addResults(*operation, failures.release());
    return success();
}
