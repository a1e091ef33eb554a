// Zorvant_FICONEmulationCfg: FICON emulation on extension ports. No operation is supported.
#include "platform/result.h"
#include "providers/ficon/classes.h"

using namespace mox;

static MOX_Result unsupported()
{
    return failure(MOX_INVALID_PARAMETER, "Unsupported operation");
}

MOX_Result mox::mox_GetFICONEmulationCfgInstance(MOX_Session*, const uint8_t*, MOX_Instance*)
{
    return unsupported();
}

MOX_Result mox::mox_EnumerateFICONEmulationCfgInstances(MOX_Session*, const MOX_ClassId*, const uint8_t*,
                                                        MOX_InstanceList*)
{
    return unsupported();
}

MOX_Result mox::mox_EnumerateFICONEmulationCfgInstanceKeys(MOX_Session*, const MOX_ClassId*, const uint8_t*,
                                                           MOX_InstanceList*)
{
    return unsupported();
}

MOX_Result mox::mox_SetFICONEmulationCfgInstance(MOX_Session*, MOX_Instance*, const uint8_t*)
{
    return unsupported();
}
