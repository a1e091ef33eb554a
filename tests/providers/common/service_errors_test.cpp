#include "providers/common/service_errors.h"

#include "platform/text/zoning_errors.h"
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

} // namespace
} // namespace mox::test
