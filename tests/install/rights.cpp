// A front end that checks the rights itself: may this role change a port?
#include <cstdio>
#include <cstdlib>

#include <mox/mox.h>
#include <tarix/geps.h>
#include <tarix/rbac.h>

int main(int, char** arguments)
{
    MOX_Session session{};
    if (MOX_Initialize("rights", &session, nullptr, nullptr).code != MOX_SUCCESS)
        return 1;
    gset_name("ada");
    const int role = atoi(arguments[1]);
    const auto* ports = MOX_getClassByRestName("fibrechannel");
    const int refusal = verifyRbac_mox(ports->classId, MOX_OP_SET, role, role, 128, nullptr);
    printf("%s %s\n", geps_name(), refusal == 0 ? "may" : "may not");
}
