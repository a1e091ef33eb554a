// Initialises the installed library and reads an object through it.
#include <cstdio>

#include <mox/mox.h>

// Returns 0 only if every call succeeds and the minor version is 3.
int main()
{
    MOX_Session session{};
    uint8_t wwn[8];
    MOX_Instance* object = nullptr;
    MOX_Property* version = nullptr;
    // The calls build on each other, and || stops at the first failure, so no later one gets an
    // object or a property that was not delivered.
    if (MOX_Initialize("installed", &session, nullptr, wwn).code != MOX_SUCCESS ||
        MOX_AllocInstance(&session, wwn, &ZORVANT_METAINFO_ID, &object).code != MOX_SUCCESS ||
        MOX_GetInstance(&session, wwn, object).code != MOX_SUCCESS ||
        MOX_GetProperty(&session, object, &ZORVANT_METAINFO_MINORVERSION_ID, &version).code != MOX_SUCCESS)
        return 1;
    printf("interface version 1.%d\n", version->value.sint32);
    // Compared before the instance is freed, so version is not read afterwards.
    const bool isRight = version->value.sint32 == 3;
    MOX_FreeInstance(&session, object);
    MOX_Cleanup();
    return isRight ? 0 : 1;
}
