// Calls named methods.
#pragma once

#include "tests/fixture.h"

namespace mox::test {

class MethodTest : public SwitchTest {
protected:
    ~MethodTest() override { mox_FreeRequest(&session, &request); }

    MOX_Result call(const char* name, InstancePtr object, MOX_AuthInfo* caller = nullptr)
    {
        mox_FreeRequest(&session, &request);
        request = {};
        request.op.opcode = MOX_OP_EXTRINSIC;
        copyText(request.op.opname, name);
        request.op.objects = {nullptr, listOf(std::move(object)), 1};
        request.auth_p = caller;
        return mox_ExecuteOpCode(&session, wwn, &request, &request.op);
    }

    // The input object of the last call.
    const MOX_Instance& input() const { return *request.op.objects.instances[0]; }
    // The first object of the method's results, or NULL if there are none.
    const MOX_Instance* answer() const { return request.op.results ? request.op.results->instances[0] : nullptr; }

private:
    MOX_Request request{};
};

} // namespace mox::test
