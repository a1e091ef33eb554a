#include "providers/common/service_errors.h"

#include <mox/classes/core.h>

#include "platform/text/zoning_errors.h"
#include "providers/fabric/zoning/zoning.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

using ServiceErrorsTest = SwitchTest;

TEST_F(ServiceErrorsTest, ExplainsServiceCodes)
{
    const auto known = mox_get_fcr_errstr(-13);
    EXPECT_EQ(known.library.rc, 0xff1008);
    EXPECT_STREQ(known.library.desc, "The FC router service refuses the arguments");
    const auto other = mox_get_fcr_errstr(-77);
    EXPECT_EQ(other.platform.rc, -77);
    EXPECT_EQ(other.platform.area, MOX_AREA_FC_ROUTE);
    EXPECT_EQ(zn_error_wrapper(-21), "No transaction is open");
    EXPECT_EQ(zn_error_wrapper(-4711), "Operation failed with error code = -4711\n");
}

TEST_F(ServiceErrorsTest, PutsBulkOutcomesOnTheirObjects)
{
    session.flags = MOX_SESSION_REST;
    const InstancePtr objects[] = {object(ZORVANT_MEMTEST_ID), object(ZORVANT_MEMTEST_ID)};
    auto* entries = static_cast<ZoneBulkStatusEntry*>(calloc(2, sizeof(ZoneBulkStatusEntry)));
    entries[0] = {objects[0].get(), {-8, 0, "first line\nsecond"}};
    entries[1] = {objects[1].get(), {-9, 0, ""}};
    memset(entries[1].status.message, 'x', sizeof entries[1].status.message); // no NUL
    zoneSetBulkStatus(&session, entries, 2);

    int32_t opcode = -1;
    mox_obj_err_t error{};
    MOX_GetObjError(&session, objects[0].get(), &opcode, &error);
    EXPECT_EQ(opcode, MOX_OP_SET);
    EXPECT_EQ(error.platform.rc, -8);
    EXPECT_EQ(error.platform.area, MOX_AREA_ZONE);
    EXPECT_LACKS(error.platform.desc, "\n");
    EXPECT_HOLDS(error.platform.desc, "second");
    MOX_GetObjError(&session, objects[1].get(), &opcode, &error);
    EXPECT_EQ(error.platform.rc, -9);
}

} // namespace
} // namespace mox::test
