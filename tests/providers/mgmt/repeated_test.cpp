// Requests that are sent again, since their answer was lost.
#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

constexpr uint32_t plain = 0, rest = MOX_SESSION_REST;

// Sends each request twice and expects the second to succeed without altering anything. The pairs
// in a request are often two forms of one setting, the edited one and the other with its old
// value. With InformsEnabled 1 and IsInformsEnabled 0, the first differs from the stored 0 and
// wins. After that the stored value is 1 and the second form is the one that differs, so simply
// taking the differing form would switch informs off again.
TEST_F(MgmtChassisTest, ARepeatedRequestHasTheSameEffect)
{
    // What was not edited stands beside it as it was read.
    const struct {
        const char* name;
        uint32_t flags;
        // before brings the object into a starting state other than that of the preset, and
        // request is what gets repeated. shown holds the values to check after the first sending;
        // where it is empty, only the errors and the two lists count.
        Values keys, before, request, shown;
    } cases[] = {
        {"SNMP", plain, {}, {}, {{"InformsEnabled", "1"}, {"IsInformsEnabled", "0"}}, {{"InformsEnabled", "1"}}},
        {"SNMP", rest, {}, {}, {{"SnmpV1Enabled", "0"}, {"IsV1Enabled", "1"}}, {{"SnmpV1Enabled", "0"}}},
        {"SNMPV3Trap",
         plain,
         {{"Index", "0"}},
         {},
         {{"SeverityLevel", "4"}, {"TrapSeverityLevel", "error"}},
         {{"SeverityLevel", "4"}}},
        {"SNMPV3Trap",
         rest,
         {{"Index", "2"}},
         {{"HostIP", "192.0.2.9"}, {"UsmIndex", "1"}},
         {{"UsmIndex", "1"}, {"HostIP", "0.0.0.0"}},
         {{"UsmIndex", "2"}, {"HostIP", "0.0.0.0"}}},
        {"SNMPV3Account",
         plain,
         {{"Index", "0"}},
         {},
         {{"AuthProtocol", "1"}, {"AuthenticateProtocol", "sha"}},
         {{"AuthProtocol", "1"}}},
        {"SNMPV3Account",
         plain,
         {{"Index", "0"}},
         {},
         {{"PrivProtocol", "4"}, {"PrivacyProtocol", "nopriv"}},
         {{"PrivProtocol", "2"}}},
        {"SNMPV3Account",
         rest,
         {{"Index", "1"}},
         {{"PrivProtocol", "4"}},
         {{"AuthenticateProtocol", "noauth"}, {"PrivacyProtocol", "aes128"}},
         {{"AuthenticateProtocol", "noauth"}, {"PrivacyProtocol", "nopriv"}}},
        {"SNMPACL",
         plain,
         {{"Index", "0"}},
         {},
         {{"HostIP", "192.0.2.50"}, {"IsReadOnly", "1"}},
         {{"HostIP", "0.0.0.0"}, {"IsReadOnly", "0"}}},
        {"SNMPACL",
         rest,
         {{"Index", "3"}},
         {},
         {{"HostIP", "0.0.0.0"}, {"IsReadOnly", "ro"}},
         {{"HostIP", "0.0.0.0"}, {"IsReadOnly", "rw"}}},
        {"MgmtAppCfg",
         rest,
         {},
         {{"restenabled", "0"}},
         {{"restenabled", "1"}, {"httpprotocolenabled", "0"}},
         {{"restenabled", "1"}, {"httpprotocolenabled", "1"}}},
        {"ManagementPortTrackCfg",
         plain,
         {},
         {{"ScanEnabled", "0"}},
         {{"ScanEnabled", "1"}, {"Interval", "0"}},
         {{"ScanEnabled", "1"}}},
        {"ManagementIPInterface",
         rest,
         {},
         {},
         {{"StaticSubnetMask", "255.255.255.0"}, {"DHCPEnabled", "1"}},
         {{"DHCPEnabled", "1"}}},
        {"ManagementIPInterface",
         rest,
         {},
         {{"DHCPEnabled", "1"}},
         {{"DHCPEnabled", "0"}, {"StaticIPAddress", ""}, {"StaticSubnetMask", ""}},
         {{"DHCPEnabled", "0"}, {"StaticSubnetMask", "255.255.255.0"}}},
        {"MgmtEthernetInterface",
         rest,
         {{"CPName", "cp0"}, {"InterfaceName", "eth0"}},
         {},
         {{"AutoNegotiate", "1"}, {"Speed", "100BASE-TX"}, {"lldpEnabled", "1"}},
         {{"AutoNegotiate", "1"}, {"Speed", "100BASE-TX"}}},
        {"ClockServer",
         rest,
         {},
         {},
         {{"configuredNtpServer", "server-address=192.0.2.9"}, {"activeServer", "192.0.2.123"}},
         {}},
    };
    for (const auto& [name, flags, keys, before, request, shown] : cases) {
        // The inner parentheses are needed: name is a plain character pointer, so name + ' ' would
        // move the pointer by 32 instead of joining text. The request must have at least one
        // field.
        SCOPED_TRACE(name + (' ' + request[0].first));
        session.flags = flags;
        if (!before.empty()) {
            EXPECT_EQ(change(name, keys + before), "");
        }
        EXPECT_EQ(change(name, keys + request), "");
        EXPECT_PRED_FORMAT2(hasValues, read(name, keys), shown);
        // Takes the whole list rather than the one object, so that an effect of the repetition on
        // another instance is noticed too.
        const auto once = list(name);
        EXPECT_EQ(change(name, keys + request), "") << "again";
        EXPECT_EQ(list(name), once);
    }
}

} // namespace
} // namespace mox::test
