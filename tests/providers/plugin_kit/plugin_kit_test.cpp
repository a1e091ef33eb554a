// The functions of the library for plug-in modules.
#include <mox/plugin_kit.h>

#include <unistd.h>

#include "moxd/inventory.h"
#include "platform/allocated.h"
#include "platform/guards.h"
#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "tarix/em.h"
#include "tarix/geps.h"
#include "tarix/port.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/logging/trace_dumps.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/switch.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

using tarix::Event;
using Texts = std::vector<std::string>;

class PluginKit : public SwitchTest {
protected:
    // The result of findSwitch is dereferenced without a check, so the switch that getMySwitch
    // names must exist in the model. It is looked up at each call and follows a change of the
    // current switch.
    static tarix::LogicalSwitch& current() { return *tarix::findSwitch(getMySwitch()); }
};
class ChassisPluginKit : public ChassisTest {};

// Takes over a text that the library has allocated. The returned string is a copy, made before the
// owner goes out of scope, and a null pointer gives "(none)", so a missing list can be told from
// an empty one.
std::string taken(char*& text)
{
    // Setting the caller's pointer to null leaves the text with one owner; a second call on the
    // same variable yields "(none)".
    const Allocated<char> owner(std::exchange(text, nullptr));
    return owner ? owner.get() : "(none)";
}

// ---- Extension

TEST(ExtensionCodes, HaveTexts)
{
    EXPECT_STREQ(mox_esm_dp_state_ntos(16), "faulty");
    // 17 lies just past the last known state. What a lookup gives for an unknown code differs by
    // function: "invalid", "unknown" or, as for the admin status 6 below, a null pointer that
    // callers must check.
    EXPECT_STREQ(mox_esm_dp_state_ntos(17), "invalid");
    EXPECT_STREQ(mox_esm_hclstage_ntos(5), "invalid");
    EXPECT_STREQ(mox_esm_hclstage_ntos(15), "simulator");
    EXPECT_STREQ(mox_esm_qos_str(-1), "invalid");
    EXPECT_STREQ(mox_esm_dpcom_ntos(9), "not-applicable");
    EXPECT_STREQ(mox_esm_tnlcir_op_status(40), "failed");
    EXPECT_STREQ(mox_esm_tnlcir_op_status(41), "unknown");
    EXPECT_STREQ(mox_esm_ntos_peerboardtype(213), "Fennick");
    EXPECT_STREQ(mox_esm_cir_admin_status_ntos(5), "test");
    EXPECT_EQ(mox_esm_cir_admin_status_ntos(6), nullptr);
    // For compression, -1 is a real code with the text "default", unlike the -1 passed to
    // mox_esm_qos_str above.
    EXPECT_STREQ(mox_esm_compression_ntos(-1, nullptr, nullptr), "default");
    EXPECT_STREQ(mox_esm_compression_ntos(5, nullptr, nullptr), "fast-deflate");
    // These codes lie just below -1, in a gap between the known codes, and just above 5.
    for (const int32_t code : {-2, 1, 6})
        EXPECT_EQ(mox_esm_compression_ntos(code, nullptr, nullptr), nullptr) << code;
}

TEST(ExtensionCodes, AreFoundByTextsThatMatchWhole)
{
    int32_t code = 0;
    // With MOX_CODE_OF_TEXT the same function searches in the other direction: it looks for the
    // text, writes its code through the third argument and returns the text.
    EXPECT_STREQ(mox_esm_compression_ntos(MOX_CODE_OF_TEXT, "default", &code), "default");
    EXPECT_EQ(code, -1);
    EXPECT_STREQ(mox_esm_arl_algo_ntos(MOX_CODE_OF_TEXT, "step-down", &code), "step-down");
    // "step" is only the beginning of "step-down", so nothing matches and code keeps the 2 from
    // the call before.
    EXPECT_EQ(mox_esm_arl_algo_ntos(MOX_CODE_OF_TEXT, "step", &code), nullptr);
    EXPECT_EQ(code, 2);
    EXPECT_EQ(mox_get_qos_val("FC-priority-low"), 3);
    // Upper and lower case matter, and a text that is not found gives -1.
    EXPECT_EQ(mox_get_qos_val("fc-priority-low"), -1);
    EXPECT_EQ(mox_get_hacfg_val("main"), 2);
    EXPECT_EQ(mox_get_hacfg_val("invalid"), -1);
}

TEST_F(ChassisPluginKit, WalksTheGePorts)
{
    // Fails at the index that last points to. The walk must stop there and return the callback's
    // own error code and message.
    const auto failAt = [](int32_t index, int32_t slot, int32_t, void* last) {
        EXPECT_EQ(slot, 3);
        return index == *static_cast<int32_t*>(last) ? failure(MOX_FAILED, "no further") : success();
    };
    int32_t visited = -1;
    int32_t last = 2;
    EXPECT_RESULT(for_each_GigE_port(failAt, &visited, &last), MOX_FAILED, "no further");
    EXPECT_EQ(visited, 2);
    // No port has the index -1, so the callback succeeds throughout and the walk runs to its end,
    // which leaves 18 in visited.
    last = -1;
    EXPECT_RESULT(for_each_GigE_port(failAt, &visited, &last), MOX_SUCCESS, "");
    EXPECT_EQ(visited, 18);

    // Only ports 4 and 9 get the capability. The search goes to the next such port above its
    // argument, so -1 finds the first one and 9 finds none.
    for (auto& [index, port] : tarix::model().gePorts)
        port.capabilities[0] = index == 4 || index == 9 ? GE_EXTENSION : 0u;
    EXPECT_EQ(getNextGigePort(-1), 4);
    EXPECT_EQ(getNextGigePort(4), 9);
    EXPECT_EQ(getNextGigePort(9), -1);
    // Adding one to INT32_MAX would overflow, so the largest argument needs its own check.
    EXPECT_EQ(getNextGigePort(INT32_MAX), -1);

    MOX_Instance* keys = nullptr;
    EXPECT_RESULT(createFCIPPortStatsObjectKeys(&session, wwn, &keys, 3, 0, 0), MOX_INVALID_PARAMETER,
                  "Cannot find class");
}

// ---- Ports

TEST_F(PluginKit, ListsPortsAndFindsTheirTrunks)
{
    uint8_t(*wwns)[8] = nullptr;
    int32_t count = 0;
    ASSERT_EQ(mox_GetPortList(&session, &wwns, &count), 0);
    ASSERT_EQ(count, 64);
    // The last entry is compared to show that the list follows the port numbers. The addresses
    // form one block, which a single free releases.
    EXPECT_EQ(std::to_array(wwns[63]), tarix::model().ports[63].wwn);
    free(wwns);

    // Ports 32 to 35 become a trunk here, whereas 17 already has the master 16 in the model. Port
    // 0 is in no trunk and gives -1.
    tarix::formTrunkArea(32, {32, 33, 34, 35}, 60);
    int32_t master = -1;
    for (const auto& [port, expected] : {std::pair{17, 16}, {35, 32}}) {
        EXPECT_EQ(getMasterPortNum(port, &master), 0);
        EXPECT_EQ(master, expected);
    }
    EXPECT_EQ(getMasterPortNum(0, &master), -1);
}

TEST_F(PluginKit, ReadsTheLinksBetweenSwitches)
{
    int32_t* links = nullptr;
    int32_t count = 0;
    char* topology = nullptr;
    ASSERT_EQ(mox_GetISLList(&links, &count, &topology), 0);
    ASSERT_EQ(count, 2);
    EXPECT_EQ(links[1], 1);
    free(links);
    // The topology text has one line for each of the two links.
    EXPECT_EQ(std::ranges::count(taken(topology), '\n'), 2);

    // Packs the six results into one text. They have no initial values, so they are read only
    // after the call has reported success.
    const auto link = [](int32_t isl) {
        int32_t cost, speed, domain, neighbour, port, neighbourPort;
        if (mox_GetISLAttribs(isl, &cost, &speed, &domain, &neighbour, &port, &neighbourPort) != 0)
            return std::string("failed");
        return format("%d/%d to %d/%d costs %d", domain, port, neighbour, neighbourPort, cost);
    };
    EXPECT_EQ(link(1), "1/20 to 3/20 costs 500");
    // Links count from 0, so 2 is one past the end. That is no error: the call succeeds with zeros
    // and with -1 for both ports.
    EXPECT_EQ(link(2), "0/-1 to 0/-1 costs 0");
    tarix::fail("fspfGetTopology", -1);
    EXPECT_EQ(link(0), "failed");

    // A disabled switch has no links. The call still succeeds and sets the count to 0 and the
    // topology to null, so nothing is left to free.
    fswitchDisable(switchHandle());
    EXPECT_EQ(mox_GetISLList(&links, &count, &topology), 0);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(topology, nullptr);
}

TEST(PortWords, TellSpeedsAndMonitors)
{
    const struct {
        uint32_t words[3];
        // Without a speed bit the result is -1. Bit 24 of the second word alone means 40, but with
        // 0x8 in the first word the result is 1, so the first word goes before the second.
        int32_t speed;
    } cases[] = {{{0, 0, 0}, -1}, {{0, 1u << 24, 0}, 40}, {{0x8, 1u << 24, 0}, 1}, {{0x1040, 0x8000, 0}, 16}};
    for (const auto& [words, speed] : cases)
        EXPECT_EQ(getPortSpeedFromCap(words), speed);

    const auto speeds = [](uint32_t bits, uint32_t size) {
        return textFrom<32>([&](char* text, int) { portsupspeed(bits, text, size); });
    };
    EXPECT_EQ(speeds(0b1011, 32), "1,2,4,Gb/s");
    // Five bytes hold four characters and the terminating null, so the list ends after "1,2," and
    // the 4 and the unit are dropped.
    EXPECT_EQ(speeds(0b1011, 5), "1,2,");
    EXPECT_EQ(speeds(0, 32), "");

    // Only the first row is valid; each of the others differs from it in a single number.
    constexpr int32_t monitors[][5] = {{0, 0, 0, 7, 1}, {0, 0, 0, 7, 0}, {0, 2, 0, 7, 1}, {0, 0, 0, 0, 1}};
    for (const auto& monitor : monitors)
        EXPECT_EQ(isValidEE(monitor), &monitor == monitors ? 0 : -1);
}

TEST_F(PluginKit, LimitsLogins)
{
    EXPECT_EQ(set_npivlimit(256), -1);
    // 126 is already in effect, so the call succeeds without storing anything, as the empty
    // journal shows.
    EXPECT_EQ(set_npivlimit(126), 0);
    EXPECT_TRUE(tarix::journal(Event::Committed).empty());
    EXPECT_EQ(set_npivlimit(200), 0);
    int32_t limit = 0;
    EXPECT_EQ(get_npivlimit(&limit), 0);
    EXPECT_EQ(limit, 200);
    EXPECT_EQ(tarix::journal(Event::Committed), Texts{"switch 0"});
    EXPECT_TRUE(current().enabled);

    // Whether setting or storing fails, the old limit of 200 must still be read and the switch
    // must end up enabled.
    for (const char* function : {"configSet", "configUpdate"}) {
        tarix::fail(function, -1);
        EXPECT_EQ(set_npivlimit(10), -1) << function;
        EXPECT_TRUE(current().enabled);
        get_npivlimit(&limit);
        EXPECT_EQ(limit, 200) << function;
    }

    // A disabled switch stays disabled.
    current().enabled = false;
    // The state of the switch cannot be read, so the request fails, and the switch must not be
    // enabled by mistake.
    tarix::fail("fswitchStateGet", -1);
    EXPECT_EQ(set_npivlimit(20), -1);
    EXPECT_FALSE(current().enabled);
    EXPECT_EQ(set_npivlimit(20), 0);
    EXPECT_FALSE(current().enabled);
    tarix::fail("configGet", -1, 3);
    EXPECT_EQ(set_npivlimit(126), -1); // the usual limit, but not the present one
}

TEST_F(PluginKit, ClearsTheMapOfAnNPort)
{
    char message[64];
    EXPECT_EQ(clearNFMapping(4, message, sizeof message), -1);
    EXPECT_STREQ(message, "Port[s] not configured as N Port");
    EXPECT_EQ(clearNFMapping(999, message, sizeof message), -1);
    EXPECT_STREQ(message, "Unable to get Nport configuration");
    // These two bits together make port 4 an N-port; without them the first call above was
    // refused. Port 999 gets another message because its configuration cannot be read at all.
    tarix::model().ports[4].configuration[0] = PORT_G_LOCKED | PORT_E_DISABLED;
    current().part<tarix::AccessGateway>().nPortMap[4] = {10, 11};
    EXPECT_EQ(clearNFMapping(4, message, sizeof message), 0);
    EXPECT_TRUE(current().part<tarix::AccessGateway>().nPortMap[4].empty());
}

// ---- The switch

TEST_F(ChassisPluginKit, OnlyTheBaseSwitchRoutes)
{
    EXPECT_TRUE(isFCREnabled());
    EXPECT_FALSE(isFCRSupported());
    EXPECT_EQ(mox_Fid2Swno(21), -1);
    // Makes the switch with fabric ID 40 the current one until the end of the test. The ID 21
    // above belongs to no switch and gives -1.
    const LogicalSwitchGuard base(mox_Fid2Swno(40));
    // Drops the kept answer; otherwise the false found on the first switch would be returned for
    // the base switch too.
    partInit_vyx_utils();
    EXPECT_TRUE(isFCRSupported());
    tarix::fail("isw_get_fabric_tag", -5);
    EXPECT_TRUE(isFCRSupported()); // the answer is kept, so the router is not asked again
    // Now the router is asked again and meets the failure that was set up above, which counts as
    // not supported.
    partInit_vyx_utils();
    EXPECT_FALSE(isFCRSupported());
}

TEST_F(ChassisPluginKit, KnowsItsHardware)
{
    auto& units = tarix::model().part<tarix::Inventory>().units;
    tarix::model().chassis.ethernetService = true;
    EXPECT_FALSE(isFCoEEnabled());
    // The type is stored shifted left by 8 bits. The chassis service alone is not enough: a blade
    // of this type must be present and not faulty.
    units.at({1, 2}).bladeType = 74 << 8;
    EXPECT_TRUE(isFCoEEnabled());
    units.at({1, 2}).state = EM_FAULTY;
    EXPECT_FALSE(isFCoEEnabled());
    EXPECT_FALSE(isFiconDisabledBlade(1));
    units.at({1, 1}).bladeType = 0x01002400;
    EXPECT_TRUE(isFiconDisabledBlade(1));

    const int slot = tarix::model().part<tarix::HighAvailability>().processors[0].status.slot;
    tarix::model().part<tarix::TraceDumps>().bySlot[slot] = {1234567890, 0};
    EXPECT_EQ(getTraceDumpTime(), 1234567890);
    tarix::fail("trace_dump_get_status", -1);
    EXPECT_EQ(getTraceDumpTime(), -1);

    // Starts at 0, so the -1 at the end proves that the failing calls wrote to it.
    int32_t value = 0;
    for (const int interface : {-1, 2, 4}) {
        EXPECT_EQ(mox_getEthernetPortLinkState(&value, interface), -1);
        EXPECT_EQ(mox_getEthernetPortLinkSpeed(&value, interface), -1);
    }
    EXPECT_EQ(value, -1);
}

TEST(MonitorObjects, AreWalkedAndTheirSensorsNumbered)
{
    // Sensors are counted from 1 across the objects that are present. Object 2 is absent, so its 8
    // do not count: the third sensor is the first of object 3, giving 301, and after 2 + 4 sensors
    // the seventh does not exist.
    EmObject objects[] = {
        {.number = 1, .sensors = 2}, {.number = 2, .absent = 1, .sensors = 8}, {.number = 3, .sensors = 4}};
    for (const auto& [n, id] : {std::pair{0, -1}, {2, 102}, {3, 301}, {6, 304}, {7, -1}})
        EXPECT_EQ(getSensorByIndex(objects, 3, n), id) << n;

    // Static, so that the lambda can reach it without a capture.
    static std::vector<int32_t> visited;
    const auto absent = [](EmObject* object, int32_t) {
        visited.push_back(object->number);
        return object->absent;
    };
    // The walk goes from the last object to the first and does not stop when the callback returns
    // 1 for object 2. The result, 2, matches the two objects for which it returned 0.
    EXPECT_EQ(for_each_object(objects, 3, absent), 2);
    EXPECT_EQ(std::exchange(visited, {}), (std::vector<int32_t>{3, 2, 1}));
}

TEST_F(PluginKit, HandsOutTheMonitorsObjects)
{
    EmObject* objects = nullptr;
    EXPECT_EQ(::mox_getAllEmObjects(&objects), -1); // the daemon is not running

    local_moxdGetAllEmObj = moxd::copyObjects;
    const int32_t count = ::mox_getAllEmObjects(&objects);
    // The pointer is global, so it is cleared at once to keep later tests from finding it set.
    local_moxdGetAllEmObj = nullptr;
    EXPECT_GT(getSensorByIndex(objects, count, 1), 0);
    free(objects);
}

TEST_F(PluginKit, AsksOtherSwitchesForFeatures)
{
    EXPECT_EQ(MOX_essGetIsFeatureSupported(2, 0x10, 0), 4);
    current().part<tarix::Fabric>().switches.at(2).capabilities.clear();
    EXPECT_EQ(MOX_essGetIsFeatureSupported(2, 0x10, 0), 0);
}

TEST_F(ChassisPluginKit, SetsTheCsctlMode)
{
    char refusal[80];
    const LogicalSwitchGuard other(1);
    EXPECT_EQ(mox_get_csctl(), -1);
    tarix::fail("configUpdate", -1);
    // Here 1 means done and 0 refused, with the reason in the buffer.
    EXPECT_EQ(mox_vyx_validation_csctl(MOX_CSCTL_AUTO, refusal, sizeof refusal), 0);
    EXPECT_STREQ(refusal, "Csctl mode can't be stored.\n");
    EXPECT_EQ(mox_get_csctl(), MOX_CSCTL_DEFAULT);
    EXPECT_EQ(mox_vyx_validation_csctl(MOX_CSCTL_AUTO, refusal, sizeof refusal), 1);
    // The mode was stored in switch 0 although switch 1 is current, and the current switch is the
    // same as before.
    EXPECT_EQ(getMySwitch(), 1);
    EXPECT_TRUE(tarix::findSwitch(0)->config.contains("vyx.csctlMode"));

    // The 0 stands for a plain "not capable" and not for an error code, and it is enough to refuse
    // the automatic mode.
    tarix::fail("fisSwitch71FeatureCapable", 0);
    EXPECT_EQ(mox_vyx_validation_csctl(MOX_CSCTL_AUTO, refusal, sizeof refusal), 0);
    EXPECT_STREQ(refusal, "Auto Csctl mode can't be set. Standby CP has lower version.\n");
    for (const char* function : {"configSet", "configUpdate"}) {
        tarix::fail(function, -1);
        EXPECT_EQ(mox_vyx_validation_csctl(MOX_CSCTL_DEFAULT, refusal, sizeof refusal), 0);
        EXPECT_EQ(mox_get_csctl(), MOX_CSCTL_AUTO) << function;
    }
    // One event for the one change to the automatic mode that succeeded; the refused attempts have
    // raised none.
    ASSERT_EQ(tarix::journal(Event::Raised).size(), 1u);
    EXPECT_HOLDS(tarix::journal(Event::Raised)[0], "Auto Mode");

    EXPECT_EQ(mox_vyx_validation_csctl(-1, refusal, sizeof refusal), 1);
    EXPECT_EQ(mox_get_csctl(), MOX_CSCTL_DEFAULT);
}

TEST_F(ChassisPluginKit, RestartsTheStandbyFirst)
{
    // Each replacement exits with 3 unless it reads y from its standard input, so the restart must
    // answer the commands it starts.
    for (const char* command : {"/usr/bin/rsh", "/sbin/hainfo", "/tarix/cliexec/fastboot"})
        tarix::installCommand(command, "read answer; test \"$answer\" = y || exit 3");
    EXPECT_EQ(configSystemReboot(), 0);
    // The standby is synchronized, given its reason and restarted before the same is done here.
    // The texts are compared exactly, including InteropMode for the standby and interopMode for
    // this processor.
    EXPECT_EQ(tarix::journal(Event::Run),
              (Texts{"rsh 127.1.1.8 sync", "rsh 127.1.1.8 /sbin/hainfo RebootReason InteropMode",
                     "rsh 127.1.1.8 /tarix/cliexec/fastboot", "hainfo RebootReason interopMode", "fastboot"}));
    EXPECT_EQ(tarix::journal(Event::Committed), Texts{"switch 0"});
}

TEST_F(ChassisPluginKit, RestartsAloneWhenTheStandbyIsNotInStep)
{
    for (const char* command : {"/sbin/hainfo", "/tarix/cliexec/fastboot", "/tarix/link_sbin/hadisable"})
        tarix::installCommand(command, "exit 1");
    tarix::model().part<tarix::HighAvailability>().status &= ~HAM_SYNCHRONIZED;
    EXPECT_NE(configSystemReboot(), 0);
    // Nothing is sent to the standby; hadisable runs instead. Each command fails, yet the next one
    // is still started.
    EXPECT_EQ(tarix::journal(Event::Run), (Texts{"hadisable", "hainfo RebootReason interopMode", "fastboot"}));
}

// ---- Admin Domains and users

TEST_F(PluginKit, ListsAdminDomains)
{
    auto& fabric = current().part<tarix::Fabric>();
    fabric.effectiveDomains = {{1, {"red"}}, {3, {"blue"}}};
    fabric.definedDomains = fabric.effectiveDomains;
    fabric.definedDomains[4] = {"green"};

    const AdminDomainGuard guard(3);
    char* list = nullptr;
    EXPECT_EQ(getEffectiveADList(&list, 1), 0);
    EXPECT_EQ(taken(list), "red,blue,Physical Fabric");
    EXPECT_EQ(getDefinedADIDList(&list, 1), 0);
    // Lists of IDs end with a comma and lists of names do not. The physical fabric appears as 255.
    EXPECT_EQ(taken(list), "1,3,4,255,");
    // Admin Domain 9 is not defined, so a name is made from its number.
    const uint8_t granted[] = {3, 4, 9};
    EXPECT_EQ(getADNameList(3, granted, &list), 0);
    EXPECT_EQ(taken(list), "blue,green,AD9");
    tarix::fail("adGetAdList", -4);
    EXPECT_EQ(getDefinedADList(&list, 0), -4);
    EXPECT_EQ(list, nullptr);

    char name[64];
    // 62 bytes would be plenty for "blue"; the buffer is measured against a fixed minimum and not
    // against the name.
    EXPECT_EQ(getMyADName(name, 62), -1);
    EXPECT_EQ(getMyADName(name, sizeof name), 0);
    EXPECT_STREQ(name, "blue"); // the calls above have restored the request's Admin Domain
}

TEST_F(ChassisPluginKit, KnowsWhatAUserMayWorkOn)
{
    MOX_UserADInfo info;
    ASSERT_EQ(getUserADInfo("admin", &info), 0);
    EXPECT_TRUE(info.allADAccess);
    EXPECT_EQ(taken(info.adNameList), "ALL");
    EXPECT_TRUE(taken(info.vfRoleList).starts_with("admin,admin,"));

    auto& account = tarix::model().part<tarix::Accounts>().accounts.at("user");
    account.adminDomains = {0, 5};
    // -1 means no role on that logical switch. Such switches are left out of the list, so only the
    // roles at 10 and 20 appear.
    account.roles.fill(-1);
    account.roles[10] = role::user;
    account.roles[20] = role::admin;
    ASSERT_EQ(getUserADInfo("user", &info), 0);
    EXPECT_FALSE(info.allADAccess);
    EXPECT_EQ(getADIdList(&info), 0);
    EXPECT_EQ(taken(info.adIdList), "0,5,");
    EXPECT_TRUE(taken(info.adNameList).ends_with(",AD5"));
    EXPECT_EQ(taken(info.vfRoleList), "user,admin");

    // A missing name, an unknown user and a failing lookup have different codes.
    EXPECT_EQ(getUserADInfo(nullptr, &info), -1);
    EXPECT_EQ(getUserADInfo("nobody", &info), -2);
    tarix::fail("secAcctADGet", -1);
    EXPECT_EQ(getUserADInfo("user", &info), -3);

    char role[64];
    for (const auto& [id, name] : {std::pair{99, "non-FCS Admin"}, {12345, "unknown"}}) {
        getRoleStr(id, role);
        EXPECT_STREQ(role, name);
    }
}

TEST_F(PluginKit, TellsRootByTheLoginName)
{
    // Without SWLOGNAME the effective user decides, so the variable must not be set when the test
    // starts.
    EXPECT_EQ(mox_is_root_user(), geteuid() == 0);
    for (const auto& [login, isRoot] : {std::pair{"root", 1}, {"rootless", 0}}) {
        setenv("SWLOGNAME", login, 1);
        EXPECT_EQ(mox_is_root_user(), isRoot) << login;
    }
    unsetenv("SWLOGNAME");
}

// ---- Values

TEST_F(PluginKit, ChecksNumbersWhole)
{
    static constexpr MOX_ClassId testClass = {-1, "Zorvant_Test", "test"};
    static constexpr MOX_PropertyDesc limit = {.type = mox_ptype_string, .name = "Limit"};
    // Returns -1 when the text is refused, because value is then left alone, and checks that
    // exactly the refused texts leave an error on the object.
    const auto read = [&](const char* text, int32_t lower, int32_t upper) {
        const auto instance = newObject(&session, otherWwn, testClass);
        property(&session, *instance, limit);
        int32_t value = -1;
        const int32_t status =
            mox_validate_strtol(&session, instance.get(), &limit, text, &value, lower, upper, "limit");
        EXPECT_EQ(errorsOf(*instance), status == 0 ? "" : "Limit: Invalid value for limit specified in request.");
        return value;
    };
    for (const char* text : {"5", "+5", " 5"})
        EXPECT_EQ(read(text, 1, 10), 5) << text;
    // 4294967301 is 2^32 + 5; cut to 32 bits it would pass as 5. Blanks are taken before the
    // number but not after it.
    for (const char* text : {"0", "11", "5x", "", "x", "5 ", "4294967301"})
        EXPECT_EQ(read(text, 1, 10), -1) << text;
    EXPECT_EQ(read(nullptr, 0, 10), -1);
    // A number too large for the type ends up at INT32_MAX, so it passes only where the upper
    // limit is INT32_MAX as well.
    EXPECT_EQ(read("99999999999", 0, INT32_MAX), INT32_MAX);
}

TEST(ParserMessages, StayInTheirBuffer)
{
    char message[1024];
    mox_xml_error2(message, "line %d: %s", 7, std::string(2000, 'x').c_str());
    EXPECT_EQ(message, "line 7: " + std::string(1015, 'x'));
}

TEST(TransferUrls, AreTakenApart)
{
    const auto partsOf = [](const std::string& url, int32_t withPort = 1) {
        // The path gets only 6 bytes, so "/a:bc" just fits and "/a:bcd" is refused. The other
        // buffers can hold the whole URL.
        std::vector<char> path(6), buffers[5];
        for (auto& buffer : buffers)
            buffer.resize(url.size() + 1);
        auto& [scheme, user, password, host, port] = buffers;
        // A mark that shows whether a port was written. It stays when no port is asked for, and
        // also for scp and ftp.
        port[0] = '-';
        const int32_t status = parse_url(url.c_str(), scheme.data(), user.data(), password.data(), host.data(),
                                         port.data(), path.data(), withPort, path.size());
        return format("%d %s|%s|%s|%s|%s|%s", status, scheme.data(), user.data(), password.data(), host.data(),
                      port.data(), path.data());
    };
    EXPECT_EQ(partsOf("sftp://joe:pw@[fe80::1]:22/a/b"), "0 sftp|joe|pw|fe80::1|22|/a/b");
    EXPECT_EQ(partsOf("sftp://joe:pw@host:22/a"), "0 sftp|joe|pw|host|22|/a");
    EXPECT_EQ(partsOf("sftp://joe:pw@host/a", 0), "0 sftp|joe|pw|host|-|/a");
    EXPECT_EQ(partsOf("scp://joe:pw@[fe80::1]/a"), "0 scp|joe|pw|fe80::1|-|/a");
    EXPECT_EQ(partsOf("ftp://joe:pw@host/a:bc"), "0 ftp|joe|pw|host|-|/a:bc");
    // A refused URL leaves all buffers as they were, even when its first parts could be read.
    for (const auto& url :
         Texts{"ftp", "ftp://joe:pw", "ftp://joe:pw@host", "ftp://joe@host/a", "sftp://joe:pw@host/a:22/b",
               "sftp://joe:pw@[fe80::1/a", "sftp://joe:pw@[fe80::1]22/a", "ftp://joe:pw@host/a:bcd"})
        EXPECT_EQ(partsOf(url), "-2 ||||-|") << url;
}

} // namespace
} // namespace mox::test
