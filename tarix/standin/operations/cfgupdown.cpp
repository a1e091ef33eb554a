#include "tarix/cfgupdown.h"

#include <cstdio>

#include "tarix/standin/call.h"

using namespace tarix;

int p2a_files_send_receive(const P2aHost*, char* list, int, int32_t* status, int, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *status = 0;
    snprintf(list, 2048, "%s", "configuration.txt,zoning.txt");
    return 0;
}
