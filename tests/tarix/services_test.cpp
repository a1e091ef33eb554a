// Changes that one function of the switch OS makes are visible to the others.
#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <thread>

#include <mox/instance.h>

#include "tarix/ad.h"
#include "tarix/config.h"
#include "tarix/standin/control.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fabric/hba_agents.h"
#include "tarix/ct.h"
#include "tarix/fabric.h"
#include "tarix/geps.h"
#include "tarix/list.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"
#include "tarix/security.h"
#include "tarix/switch.h"

using namespace tarix;

namespace {

TEST(List, KeepsItsOrderThroughEveryChange)
{
    const auto newNode = [] { return static_cast<ListNode*>(calloc(1, sizeof(ListNode))); };
    List list;
    lstInit(&list);
    EXPECT_EQ(lstGet(&list), nullptr);
    ListNode* const nodes[] = {newNode(), newNode(), newNode()};
    for (ListNode* node : nodes)
        lstAdd(&list, node);
    EXPECT_EQ(lstNext(nodes[0]), nodes[1]);

    lstDelete(&list, nodes[1]);
    EXPECT_EQ(lstNext(nodes[0]), nodes[2]);
    free(nodes[1]);
    EXPECT_EQ(lstGet(&list), nodes[0]);
    free(nodes[0]);
    EXPECT_EQ(lstFirst(&list), nodes[2]);
    lstFree(&list);
    EXPECT_EQ(lstFirst(&list), nullptr);
}

TEST(Config, BelongsToTheCurrentSwitchAndLastsOnceCommitted)
{
    reset(Preset::Chassis);
    char address[] = "192.0.2.77";
    const ConfigString text{int32_t(strlen(address)), address};
    EXPECT_EQ(configSet("http.testOnly", CONFIG_STRING, &text), 0);
    EXPECT_FALSE(findSwitch(0)->committedConfig.contains("http.testOnly"));
    EXPECT_GE(configUpdate(), 0);
    EXPECT_TRUE(findSwitch(0)->committedConfig.contains("http.testOnly"));

    ConfigString read{};
    ASSERT_EQ(configGet("http.testOnly", CONFIG_STRING, &read), 0);
    EXPECT_STREQ(read.text, address);
    EXPECT_EQ(read.length, text.length);
    free(read.text);

    int32_t number = 7;
    EXPECT_LT(configGet("http.testOnly", CONFIG_INT32, &number), 0);
    EXPECT_EQ(number, 7);
    configGetDefault("no.such.key", CONFIG_INT32, &number, 96);
    EXPECT_EQ(number, 96);
    setMySwitch(1);
    EXPECT_LT(configGet("http.testOnly", CONFIG_STRING, &read), 0);
}

TEST(LogicalSwitch, AppearsAndDisappearsEverywhere)
{
    reset(Preset::Chassis);
    EXPECT_EQ(ls_mgr_get_ls_id(50), -2);
    createSwitch(7, 50).name = "a name of more than thirty-one characters";
    movePort(0, 7);
    EXPECT_EQ(ls_mgr_get_ls_id(50), 7);
    EXPECT_EQ(ls_get_attribute(7, "FID", nullptr), 50);
    EXPECT_EQ(ls_get_attribute(ls_mgr_get_bs(), "BSW", nullptr), 1);
    char first[32], second[32];
    EXPECT_EQ(ls_get_attribute(7, "SWNAME", first), 0);
    EXPECT_EQ(ls_get_attribute(7, "SWNAME2", second), 0);
    EXPECT_EQ(std::string(first) + second, findSwitch(7)->name);
    EXPECT_TRUE(tarix_fcsw_instances[7]->ports->fc[0] & PortMap::MEMBER);
    EXPECT_FALSE(tarix_fcsw_instances[0]->ports->fc[0] & PortMap::MEMBER);

    deleteSwitch(7);
    EXPECT_EQ(ls_mgr_get_ls_id(50), -2);
    EXPECT_LT(ls_get_attribute(7, "FID", nullptr), 0);
    setMySwitch(7);
    EXPECT_EQ(getMySwitch(), 0);
}

TEST(Fabric, ListsItsSwitchesWithTheirNames)
{
    reset();
    const SwitchHandle handle = tarix_fcsw_instances[0]->handle;
    uint8_t domains[256];
    fgetDomainLst(handle, domains);
    EXPECT_EQ(std::vector(domains, domains + 4), (std::vector<uint8_t>{3, 1, 2, 3}));

    uint8_t own[8], found[8];
    char text[24];
    fgetNodeName(handle, own);
    EXPECT_EQ(ffabGetWwn(handle, fgetMyDomain(handle), found), 0);
    wwnfmt_r(found, text, sizeof text);
    EXPECT_STREQ(text, "10:00:02:0a:0b:00:01:00");
    EXPECT_GE(wwnscanf(text, found), 0);
    EXPECT_EQ(memcmp(own, found, 8), 0);
    EXPECT_LT(ffabGetWwn(handle, 9, found), 0);
    for (const char* bad : {"", "10:00:02:0a:0b:00:01", "10:00:02:0a:0b:00:01:0", "10:00:02:0a:0b:00:01-00",
                            "10:00:02:0a:0b:00:01: 1", "10:00:02:0a:0b:00:01:000"})
        EXPECT_LT(wwnscanf(bad, found), 0) << bad;

    const Device& device = findSwitch(0)->part<Fabric>().devices[3];
    EXPECT_EQ(nsWwnToId(device.portWwn.data()), int(device.portId));
    EXPECT_EQ(nsWwnToId(own), -1);

    uint32_t capability = 0;
    int length = sizeof capability;
    EXPECT_EQ(essQueryVendUniqCap(2, 0xe0, 40, 10, &capability, &length, 0), 0);
    EXPECT_EQ(capability, 0xffffffff);
    EXPECT_EQ(essQueryVendUniqCap(2, 0xe0, 40, 99, &capability, &length, 0), -1002);
    EXPECT_EQ(essQueryVendUniqCap(9, 0xe0, 40, 10, &capability, &length, 0), -1000);
}

TEST(Ct, AnotherSwitchAnswersRequestDocuments)
{
    reset();
    RemoteSwitch& other = findSwitch(0)->part<Fabric>().switches.at(2);
    char* reply;
    int32_t length;
    EXPECT_EQ(MOX_CtRequest(other.wwn.data(), 4, "<Request/>", 10, &reply, &length).code, MOX_NOT_FOUND);
    EXPECT_EQ(reply, nullptr);

    other.answer = [](uint16_t opcode, const Wwn& target, const std::string& document) {
        const bool reached = target == findSwitch(0)->part<Fabric>().switches.at(2).wwn;
        return std::to_string(opcode) + (reached ? " to 2 " : " ") + document;
    };
    EXPECT_EQ(MOX_CtRequest(other.wwn.data(), 4, "<Request/>", 10, &reply, &length).code, 0);
    EXPECT_STREQ(reply, "4 to 2 <Request/>");
    EXPECT_EQ(length, 17);
    free(reply);
}

TEST(Ct, AnHbaAnswersWithHeaderAndPayload)
{
    reset();
    CtUnit* request = ct_malloc(88 + 4);
    request->headerLength = 88;
    request->payload += 88;
    request->payloadLength = 4;
    memcpy(request->payload, "ping", 4);
    CtUnit* reply;
    EXPECT_LT(ctCommand(request, &reply, 2000), 0);
    EXPECT_EQ(reply, nullptr);

    model().part<HbaAgents>().answer = [](const CtUnit& unit) {
        return std::string(16, '\x80') + std::string(reinterpret_cast<char*>(unit.payload), unit.payloadLength);
    };
    ASSERT_EQ(ctCommand(request, &reply, 2000), 0);
    EXPECT_EQ(reply->header[8], 0x80);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(reply->payload), reply->payloadLength), "ping");
    iu_free(reply);
    iu_free(request);
}

int login(const std::string& user, const std::string& password, int* role = nullptr)
{
    return secPasswdAuth(user.c_str(), user.size() + 1, password.c_str(), password.size() + 1, role, nullptr, nullptr,
                         nullptr);
}

TEST(Security, PasswordsOpenOnlyUsableAccounts)
{
    reset();
    signal(SIGCHLD, SIG_DFL);
    int role = -1;
    EXPECT_EQ(login("user", "user-Pass1", &role), 0);
    EXPECT_EQ(role, 3);
    EXPECT_LT(login("user", "admin-Pass1"), 0);
    EXPECT_LT(login("user", ""), 0);
    EXPECT_LT(login("nobody", "user-Pass1"), 0);

    signal(SIGCHLD, SIG_IGN); // the exit status of the child process is lost
    EXPECT_EQ(login("user", "user-Pass1"), -1);
    signal(SIGCHLD, SIG_DFL);

    Account& account = model().part<Accounts>().accounts["user"];
    account.setPassword("another");
    EXPECT_LT(login("user", "user-Pass1"), 0);
    account.changeEnforced = true;
    EXPECT_EQ(login("user", "another"), -42);
    account.locked = true;
    EXPECT_EQ(login("user", "another"), -1);
}

TEST(Security, AccountsListTheirRolesAndDomains)
{
    reset();
    SecAcctRecord* record;
    EXPECT_LT(secAcctGet("nobody", &record, nullptr, 1), 0);
    ASSERT_EQ(secAcctGet("user", &record, nullptr, 1), 0);
    uint8_t list[257];
    int count;
    EXPECT_EQ(secAcctADGet(record, list, &count), 0);
    EXPECT_EQ(count, 256);
    record->vfRoles[0] = -1;
    EXPECT_EQ(secAcctVFGet(record, list, &count), 0);
    EXPECT_EQ(count, 128);
    EXPECT_EQ(list[0], 1);
    EXPECT_EQ(list[128], 255);

    secAcctConvertRoleIDToGID(record->vfRoles);
    char* role = secAcctGetRoleFromGID(record->vfRoles[1]);
    EXPECT_STREQ(role, "user");
    free(role);
    EXPECT_EQ(secAcctGetRoleFromGID(record->vfRoles[255]), nullptr);
    secAcctClean(record, 1);
}

TEST(Security, OnlyWholeBase64IsDecoded)
{
    reset();
    int length;
    char* bytes = sec_mem_base64decode("dXNlcjpwdw==", &length);
    ASSERT_NE(bytes, nullptr);
    EXPECT_EQ(std::string(bytes, length), "user:pw");
    sec_mem_free(bytes);
    for (const char* bad : {"", "abc", "a*cd"})
        EXPECT_EQ(sec_mem_base64decode(bad, &length), nullptr) << bad;
}

TEST(Rbac, RolesReadOrChange)
{
    reset();
    const MOX_ClassId switchClass{-1, "Zorvant_Switch", ""};
    constexpr int get = 0, set = 1, admin = 2, user = 3, none = -1, chassis = 255;
    const struct {
        int opcode, userRole, chassisRole, fabric;
        bool allowed;
    } cases[] = {
        {get, user, none, 128, true},   {set, user, none, 128, false},      {set, admin, none, 128, true},
        {get, none, admin, 128, false}, {set, admin, none, chassis, false}, {set, admin, admin, chassis, true},
        {set, user, 0, chassis, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(verifyRbac_mox(&switchClass, c.opcode, c.userRole, c.chassisRole, c.fabric, nullptr) == 0, c.allowed)
            << c.opcode << ' ' << c.userRole << ' ' << c.chassisRole << ' ' << c.fabric;

    model().part<Accounts>().roles["admin"].classes["zorvant_switch"] = Access::Observe;
    EXPECT_NE(verifyRbac(&switchClass, set, admin, admin, 128, nullptr), 0);
}

TEST(Rbac, ChassisClassesRunInTheChassisContext)
{
    reset();
    for (const bool ofChassis : {true, false}) {
        const MOX_ClassId chassisClass{-1, "zorvant_chassis", ""};
        const MOX_ClassId switchClass{-1, "Zorvant_Switch", ""};
        const MOX_ClassEntry entry{ofChassis ? &chassisClass : &switchClass};
        const RbacObject object{.classEntry = &entry};
        EXPECT_EQ(isChassisAcess_mox(&object, 0) != 0, ofChassis);
    }
}

TEST(AdminDomains, ShowOnlyTheDomainsOfTheirSource)
{
    reset();
    EXPECT_EQ(adFeatureActive(), 0);
    Fabric& fabric = findSwitch(0)->part<Fabric>();
    fabric.definedDomains = {{1, {"red"}}, {3, {"blue"}}};
    fabric.effectiveDomains = {{3, {"blue"}}};
    EXPECT_NE(adFeatureActive(), 0);
    uint8_t list[257];
    EXPECT_EQ(adGetAdList(list, AD_DEFINED), 0);
    EXPECT_EQ(std::vector(list, list + 3), (std::vector<uint8_t>{2, 1, 3}));
    char name[64];
    EXPECT_EQ(adGetNameFromNum(1, AD_DEFINED, name), 0);
    EXPECT_STREQ(name, "red");
    EXPECT_LT(adGetNameFromNum(1, AD_EFFECTIVE, name), 0);
}

TEST(Threads, EachHasItsOwnSwitchAndRequest)
{
    reset(Preset::Chassis);
    std::atomic<int> mixedUp = 0;
    std::vector<std::jthread> threads;
    for (int number = 0; number < 4; number++) {
        threads.emplace_back([number, &mixedUp] {
            const std::string role = "role" + std::to_string(number);
            setMySwitch(number);
            gset_role(role.c_str());
            for (int32_t i = 0; i < 500; i++) {
                int32_t read = -1;
                configSet("test.value", CONFIG_INT32, &i);
                configUpdate();
                configGet("test.value", CONFIG_INT32, &read);
                mixedUp += read != i || getMySwitch() != number || geps_role() != role;
            }
        });
    }
    threads.clear();
    EXPECT_EQ(mixedUp, 0);
    EXPECT_EQ(getMySwitch(), 0);
    EXPECT_EQ(journal(Event::Committed).size(), 2000u);
}

} // namespace
