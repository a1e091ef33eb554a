// What the classes of IP filters, access control policies and distribution share.
#pragma once

#include "core/kit/list_values.h"
#include "core/kit/method_objects.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/text/beginnings.h"
#include "tarix/acl.h"
#include "tarix/ad.h"

namespace mox::policy {

constexpr char invalidInput[] = "Invalid input parameters";

inline const char* textOr(const char* text, const char* otherwise)
{
    return text ? text : otherwise;
}

// ---- Requests

// Refuses the request unless its Admin Domain may control the switch.
inline void requireControl(const ObjectRequest& request, const uint8_t* targetWwn)
{
    const int access = ad_get_switch_access_ng(targetWwn);
    if (access < 0 || !(access & AD_CONTROL))
        refuseObject(request, MOX_NOT_AUTHORIZED, "input parameters failed ad check.");
}

// The result of MOX_GetProperty(), which is a failure for a missing key.
inline MOX_Result lookUp(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    MOX_Property* found = nullptr;
    return MOX_GetProperty(request.session, &request.instance, &descriptor, &found);
}

struct Served {
    bool all; // no object was refused
    MOX_Result result;
};

// Like forEachInput(), for methods whose result may have the text of a refusal.
Served serveInputs(MOX_Session* session, MOX_Operation* operation, const MethodObjects& inputs, auto handler)
{
    MOX_Result result{};
    const bool all = forEachInput(session, operation, inputs, [&](const ObjectRequest& request) {
        try {
            handler(request);
        } catch (const Failure& end) {
            result = end.result;
            throw;
        }
    });
    return {all, result};
}

// ---- The security library

inline mox_obj_err_t aclError(int code, const char* otherwise)
{
    return securityError(code, textOr(aclMapError(code), otherwise));
}

inline std::string securityMessage(int code)
{
    return textFrom<1024>([&](char* text, int size) { SecErrorToString_r(code, text, size); });
}

// Keeps the security library's databases open for a reader until the scope ends.
class DatabaseAccess {
public:
    enum Reader { Policies = 9, Distribution = 13, DistributionSettings = 14 };

    explicit DatabaseAccess(Reader reader) : reader(reader) { sec_dft_init(); }
    ~DatabaseAccess()
    {
        sec_update_dft_enable(reader);
        sec_dft_uninit();
    }
    DatabaseAccess(const DatabaseAccess&) = delete;
    DatabaseAccess& operator=(const DatabaseAccess&) = delete;

private:
    Reader reader;
};

} // namespace mox::policy
