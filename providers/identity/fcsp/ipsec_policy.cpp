// Zorvant_IPSECPolicy: no request reaches it, and its operations do nothing.
#include <mox/identity.h>

#include "platform/result.h"
#include "providers/identity/fcsp/classes.h"

MOX_Result mox::mox_GetIPSECPolicyInstance(MOX_Session*, const uint8_t*, MOX_Instance*)
{
    return success();
}

MOX_Result mox::mox_EnumerateIPSECPolicyInstanceKeys(MOX_Session*, const MOX_ClassId*, const uint8_t*,
                                                     MOX_InstanceList*)
{
    return success();
}

MOX_Result mox::mox_CreateIPSECPolicyInstance(MOX_Session*, MOX_Instance*, const uint8_t*)
{
    return success();
}

MOX_Result mox::mox_DeleteIPSECPolicyInstance(MOX_Session*, MOX_Instance*, const uint8_t*)
{
    return success();
}

MOX_Result mox_CreateIPSecPolicyKeys(MOX_Session*, const uint8_t*, MOX_Instance**)
{
    return mox::success();
}
