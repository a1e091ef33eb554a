#include <mox/classes/logging_resources.h>

#include "tests/providers/logging/logging_test.h"

namespace mox::test {
namespace {

class Resources : public LoggingTest<> {
protected:
    InstancePtr get(const MOX_ClassId& id, const MOX_PropertyDesc& key, auto value)
    {
        auto found = object(id);
        check(MOX_AddAllProperties(&session, found.get()));
        set(&session, *found, key, value);
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, found.get()), MOX_SUCCESS, "");
        return found;
    }
};

TEST_F(Resources, InterfacesAreThoseOfThisMachine)
{
    const auto named = [&](const char* name) {
        return get(ZORVANT_NETSTAT_INTERFACE_INFO_ID, ZORVANT_NETSTAT_INTERFACE_INFO_INTERFACENAME_ID, name);
    };
    const auto loopback = named("lo");
    EXPECT_EQ(findText(*loopback, ZORVANT_NETSTAT_INTERFACE_INFO_IPADDRESS_ID), "127.0.0.1");
    EXPECT_EQ(findText(*loopback, ZORVANT_NETSTAT_INTERFACE_INFO_FLAG_ID), "LRU");
    EXPECT_EQ(findInteger(*loopback, ZORVANT_NETSTAT_INTERFACE_INFO_ISMANAGEMENT_ID), 0);
    EXPECT_EQ(textOfError(named("no-such-one")->objectError), "cant find INTERFACENAME");
}

TEST_F(Resources, PlainSessionsSeeTwoAreasAndRestOneObject)
{
    const auto area = [&](int number) { return get(ZORVANT_SYSMONITOR_ID, ZORVANT_SYSMONITOR_AREA_ID, number); };
    const auto total = findInteger(*area(2), ZORVANT_SYSMONITOR_TOTALAVAILABLE_ID).value();
    EXPECT_GT(total, 0);
    EXPECT_EQ(findInteger(*area(2), ZORVANT_SYSMONITOR_LIMIT_ID), 0);
    EXPECT_EQ(findInteger(*area(1), ZORVANT_SYSMONITOR_TOTALAVAILABLE_ID), 0);
    EXPECT_EQ(textOfError(area(3)->objectError), "Area is Invalid");
    tarix::fail("get_cpu_details", -1);
    EXPECT_EQ(textOfError(area(1)->objectError), "Unable to get the monitor information");

    EXPECT_EQ(list("system-resources").at(0)["total-memory"], std::to_string(total));
    tarix::fail("hwMsGetHwHealthData", -1);
    EXPECT_HOLDS(rest("EnumerateInstances", "system-resources"), "Backend API has failed");
}

} // namespace
} // namespace mox::test
