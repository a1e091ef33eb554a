// Port channels and FC LAGs.
#include <mox/ethernet.h>

#include "platform/big_endian.h"
#include "platform/guards.h"
#include "tarix/fclag.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ports/trunks.h"
#include "tests/providers/ethernet/converged/converged_test.h"

namespace mox::test {
namespace {

class PortChannels : public Converged {
protected:
    PortChannels() : Converged("LAG")
    {
        for (const int port : {0, 4, 5, 6, 7})
            gePort(port).protocol = ESM_LAN_MODE;
        gePort(7).autoNegotiation = 1;
    }
    static EsmPortConfig& gePort(int port) { return tarix::model().part<tarix::Extension>().ports.at(port); }

    std::string all() { return list("poname pokey LagType LagAdminState GigeLagMemberPorts"); }
    const std::string preset = "lan-uplink 1 dynamic 1 3/16;3/17\n"; // the channel of Ethernet ports is not shown
};

TEST_F(PortChannels, AreCreatedChangedListedAndDeleted)
{
    EXPECT_EQ(read("poname=lan-uplink", "SystemMAC poSpeed poProtocolSpeed LagOperState GigePrimaryMember"),
              "02:0a:0b:00:01:80 10000000000 10-ge 1 3/16");
    EXPECT_EQ(read("poname=servers", "poname LagAdminState pokey"), "servers - -");
    EXPECT_EQ(create("poname=dr LagType=static pokey=1000 GigeLagMemberPorts=03/4;prt>3/9"), "");
    EXPECT_EQ(read("poname=dr", "SystemMAC GigePrimaryMember LagOperState AutoNeg"), "- - 0 -");
    EXPECT_EQ(change("poname=dr LagType=static LagAdminState=0 GigeLagMemberPorts=3/5"), "");
    EXPECT_EQ(all(), "dr 1000 static 0 3/4;3/5\n" + preset);
    EXPECT_EQ(change("poname=dr LagAdminState=1 GigeLagMemberPorts=3/4;3/5"), ""); // the members as they were read
    EXPECT_EQ(change("poname=dr GigeLagMemberPorts=3/4;3/5;3/6"), "");
    EXPECT_EQ(remove("poname=dr GigeLagMemberPorts=3/4"), "");
    tarix::model().part<tarix::EthernetSwitch>().listsAllChannels = true;
    EXPECT_EQ(all(), "dr 1000 static 1 3/5;3/6\n" + preset);

    gePort(5).speed = gePort(6).speed = ESM_SPEED_1G;
    EXPECT_EQ(change("poname=dr AutoNeg=1"), "");
    EXPECT_EQ(read("poname=dr", "AutoNeg"), "1");
    EXPECT_EQ(remove("poname=dr"), "");
    EXPECT_EQ(read("poname=dr", ""), "Error :Portchannel [dr] does not exists (get -1)");
    service().channels.clear();
    EXPECT_EQ(list("poname"), "-\n");
}

TEST_F(PortChannels, StayAsTheyWereAfterARefusal)
{
    const std::string members = " GigeLagMemberPorts=", fresh = "poname=a LagType=dynamic", old = "poname=lan-uplink";
    const std::string invalidPort = "Invalid Port specified in the input";
    const std::string isMember = "Port is already member of a portchannel";
    expectEach(
        MOX_OP_CREATE,
        {
            {"LagType=static", "Missing key property: name (object 0xff1500)"},
            {"poname=" + std::string(32, 'a'), "Portchannel name should be max 31 character (create -109)"},
            {"poname=-a", "Portchannel name should not start with - character (create -110)"},
            {"poname=vlan1", "Invalid LAG name. lag name cannot start with string vlan (create -111)"},
            {"poname=a", "Portchannel Type is not specified in the request (create -154)"},
            {"poname=a LagType=Static", "Invalid Type of a Portchannel. Type must dynamic or static (create -132)"},
            {fresh + " pokey=0", "Portchannel key is Invalid. Key must be in range of 1 to 1000 (create -129)"},
            {fresh + " pokey=2", "Portchannel key is already in use (create -128)"},
            {fresh + " AutoNeg=1", "The specified operation is not supported (create -136)"},
            {fresh + members + portRange(3, 0, 17), "Exceeding maximum supported ports per portchannel (create -117)"},
            {fresh + members + "4", invalidPort + " (create -118)"},
            {fresh + members + "1/10", invalidPort + " (create -118)"},
            {fresh + members + "3/40", invalidPort + " (create -118)"},
            {fresh + members + "3/4;3/0", "Speed mismatch between portchannel member ports (create -114)"},
            {fresh + members + "3/2", "Cannot add ports other than LAN mode (create -149)"},
            {fresh + members + "3/4;3/7", "Cannot add member ports with different auto-negotiation (create -148)"},
            {fresh + members + "3/16", isMember + " (create -119)"},
            {old, "Portchannel is already present (create -102)"},
            {old + members + "3/0", "Speed mismatch between portchannel and member ports (create -112)"},
            {old + members + "3/7", "LAG & LAG member auto-negotiation mismatch (create -150)"},
        });
    expectEach(
        MOX_OP_SET,
        {
            {"poname=a", "Portchannel does not exist to perform operation (set -1)"},
            {old + " pokey=5", "Cannot modify key once LAG is created (set -102)"},
            {old + " LagType=static", "LAG already present cannot modify portchannel-type (set -102)"},
            {old + " AutoNeg=1", "Autonegotiation not valid for this type of port-channel (set -141)"},
            {old + " LagAdminState=0" + members + "3/0", "The port has another speed than the portchannel (set -1)"},
            {old + members + "prt>3/4", invalidPort + " (set -118)"},
            {old + members + "3/16;3/17", isMember + " (set -119)"},
            {old + members + "3/16;3/4", isMember + " (set -119)"}, // 3/17 would stay
        });
    expectEach(MOX_OP_DELETE, {
                                  {old + members, invalidPort + " (delete -118)"},
                                  {old + members + "member>3/16", invalidPort + " (delete -118)"},
                                  {old + members + "3/16;3/4", "Port is not member of a portchannel (delete -124)"},
                                  {old + " pokey=1", "The specified operation is not supported (delete -136)"},
                              });
    // A Delete with an empty list is refused before it reaches the class.
    EXPECT_EQ(json("DeleteInstance", R"("name": "lan-uplink", "gigabit-ethernet-member-ports": {"port": []})"), "");
    tarix::fail("ucid_make_vyx_ipc_call", -9);
    for (const char* some : {" DeletePort=3/16", " Members=3/16"})
        EXPECT_EQ(remove(old + some), "The specified operation is not supported (delete 0xff1002)");
    EXPECT_EQ(remove(old), "ucid_make_vyx_ipc_call is failed (delete -9)");
    EXPECT_EQ(all(), preset);

    for (int i = 0; i < 32; ++i)
        service().channels[format("s%d", i)].isStatic = true;
    EXPECT_EQ(create(fresh), "Maximum static portchannel count reached (create -137)");
    const LogicalSwitchGuard other(1);
    EXPECT_EQ(create("poname=a"), "Static LAG is not supported in non-def-vf (create -138)");
    EXPECT_EQ(remove(old), "Portchannel does not exist to perform operation (delete -1)");
    asPlain();
    EXPECT_EQ(remove("LAGNAME=lan-uplink"), "Error :Portchannel [lan-uplink] does not exists (delete -1)");
}

TEST_F(PortChannels, BelongToEverySwitchThatHasAMember)
{
    const std::string uplink = "poname=lan-uplink";
    const auto moveMember = [this](int port, int to) {
        const auto members = service().channels["lan-uplink"].members;
        tarix::moveGePort(port, to);
        service().channels["lan-uplink"].members = members;
    };
    moveMember(17, 1);
    EXPECT_EQ(change(uplink + " LagAdminState=0"), "");
    moveMember(16, 1);
    EXPECT_EQ(remove(uplink), "Error :Portchannel [lan-uplink] does not exists (delete -1)");
    moveMember(16, 0);
    asPlain();
    tarix::moveGePort(4, 1);
    EXPECT_EQ(change("LAGNAME=lan-uplink AddPort=3/3-5"), "Invalid Port specified in the input (set -1)");
    asRest();
    EXPECT_EQ(remove(uplink + " GigeLagMemberPorts=3/17"), "");
    service().channels["lan-uplink"].members = {{"9/1", {}}}; // the blade is gone
    asPlain();
    EXPECT_EQ(remove("LAGNAME=lan-uplink"), "");
}

TEST_F(PortChannels, InPlainRequests)
{
    asPlain();
    EXPECT_EQ(create("LAGNAME=dr LagId=7 Mode=1"), "");
    EXPECT_EQ(change("LAGNAME=dr AddPort=3/4-6 DeletePort=3/6 State=0 SystemPriority=100"), "");
    EXPECT_EQ(change("LAGNAME=dr Members=Link~timeout>3/4,L;Link~timeout>3/5,S"), "");
    expectEach(MOX_OP_SET,
               {
                   {"LAGNAME=dr SystemPriority=65536",
                    "Error :: system Priority Value is out of range [0 - 65535] (property -1)"},
                   {"LAGNAME=dr Members=Link~timeout>3/16,S", "Port is not member of this portchannel (object -106)"},
                   {"LAGNAME=dr Members=Link~timeout>3/9,S", "Port  is not member of any portchannel (object -106)"},
                   {"LAGNAME=dr Members=3/4,S", " invalid  request (property -1)"},
                   {"LAGNAME=dr Members=Link~timeout>3/5", " invalid  request (property -1)"},
                   {"LAGNAME=dr Members=Link~timeout>3/5,x", " invalid  request (property -1)"},
                   {"LAGNAME=dr AddPort=4-", "Invalid port range (set -1)"},
                   {"LAGNAME=dr AddPort=0 DeletePort=0 SystemPriority=100", ""}, // the values that a Get returns
               });
    expectEach(MOX_OP_CREATE, {{"LAGNAME=dr", "Portchannel [dr] already exists (create -1)"},
                               {"LAGNAME=b LagId=7", "Please choose other key than 7 (create -1)"},
                               {"LAGNAME=b LagId=1001", "Invalid -key value, valid key range(1-1000) (create -1)"}});
    EXPECT_EQ(read("LAGNAME=dr", "LagId State SystemPriority Members"), "7 0 100 3/4, 0, 0;3/5, 0, 1");
    EXPECT_EQ(change("LAGNAME=dr Members=Link~Sync~timeout>3/4,~0,~0;Link~Sync~timeout>3/5,~0,~1"), "");
    EXPECT_EQ(read("LAGNAME=dr", "Members"), "3/4, 0, 0;3/5, 0, 1");
    EXPECT_EQ(change("LAGNAME=dr AddPort=3/6"), "");
    EXPECT_EQ(change("LAGNAME=dr DeletePort=3/6 Members="
                     "Link~Sync~timeout>3/4,~0,~0;Link~Sync~timeout>3/5,~0,~1;Link~Sync~timeout>3/6,~0,~0"),
              "");
    const std::string shownInLists =
        "LagId Members LagType poSpeed poProtocolSpeed LagAdminState GigeLagMemberPorts pokey";
    EXPECT_EQ(read("LAGNAME=dr", shownInLists) + '\n' + read("LAGNAME=lan-uplink", shownInLists) + '\n',
              list(shownInLists));
    expectEach(MOX_OP_DELETE,
               {{"LAGNAME=dr DeletePort=3/4", "The specified operation is not supported (delete 0xff1002)"},
                {"LAGNAME=dr GigeLagMemberPorts=3/4", "The specified operation is not supported (delete 0xff1002)"},
                {"LAGNAME=dr Members=3/4-5", "The specified operation is not supported (delete 0xff1002)"},
                {"LAGNAME=dr Members=3/4;3/5;3/99", "The specified operation is not supported (delete 0xff1002)"}});
    EXPECT_EQ(list("LAGNAME SystemPriority"), "dr 100\nlan-uplink 100\n");
    EXPECT_EQ(remove("LAGNAME=dr DeletePort=0 Members=Link~Sync~timeout>3/5,~0,~1;Link~Sync~timeout>3/4,~0,~0"), "");

    const std::string created = "LAGNAME=new Mode=1 AddPort=3/6 GigeLagMemberPorts=3/6";
    EXPECT_EQ(create(created), "");
    EXPECT_EQ(remove(created), "");
    EXPECT_EQ(create("LAGNAME=st Mode=0"), "");
    EXPECT_EQ(change("LAGNAME=st AddPort=3/4"), "");
    EXPECT_EQ(change("LAGNAME=st Members=Link~timeout>3/4~,1"), ""); // as a Get writes it
    EXPECT_EQ(read("LAGNAME=st", "Members"), "3/4 ,1");

    const std::string longest(31, 'n');
    EXPECT_EQ(create("LAGNAME=" + longest), "");
    EXPECT_EQ(remove("LAGNAME=" + longest + "x"), "Error :Portchannel [" + longest + "x] does not exists (delete -1)");
    EXPECT_EQ(read("LAGNAME=" + longest, "SystemMAC SystemPriority"), "0 0");
}

TEST_F(PortChannels, CountersAndRepliesThatFail)
{
    about("LAGSTATS");
    EXPECT_EQ(list("poname FramesReceived BytesTransmitted PauseFramesTransmitted ErrorCrc"),
              "lan-uplink 16500060 46200000000 5 33\n");
    EXPECT_EQ(read("poname=servers", "poname FramesReceived"), "servers -");
    asPlain();
    EXPECT_EQ(read("poname=lan-uplink", "FramesReceived ErrorCrc"), "16500060 33");
    asRest();
    tarix::fail("get_fcip_lag_stats", -4);
    EXPECT_EQ(read("poname=lan-uplink", "ErrorCrc"), "failed to get portchannel statistics (get -4)");

    service().channels["zoo"];
    cutRepliesAt(16 + 1264 + 100);
    EXPECT_EQ(list("poname"), "lan-uplink\n");
    cutRepliesAt(1000);
    EXPECT_EQ(list("poname"), "Total number of dynamic portchannels is = 0 (keys 0xff1003)\n");
    EXPECT_EQ(read("poname=lan-uplink", ""), "Total number of static/dynamic portchannels is = 0 (get -1)");
    tarix::model().part<tarix::EthernetSwitch>().lacpCapable = false;
    EXPECT_EQ(list(""), "portchannel/lacp not supported on this platform (keys 0xff1003)\n");
}

TEST_F(PortChannels, AreProvisionedForFcoe)
{
    char text[128] = "";
    const auto provision = [&](const char* name, int operation, int mode) {
        return mox_SetFcoePropertiesOnLAG(nullptr, nullptr, nullptr, name, operation, mode, 0, text, sizeof text);
    };
    EXPECT_EQ(provision("lan-uplink", 1, 1), -16);
    EXPECT_STREQ(text, "GE ports do not carry FCoE");
    EXPECT_EQ(provision("servers", 1, 3), -1);
    EXPECT_EQ(provision("servers", 0, -1), 0);
    EXPECT_EQ(provision("servers", 1, 3), 0);
    EXPECT_EQ(provision("servers", 2, 1), 0);
    EXPECT_EQ(service().channels["servers"].fcoeProvision, 3);
    tarix::fail("validate_fcoe_provision", -7);
    EXPECT_EQ(provision("servers", 0, -1), 0);
    EXPECT_EQ(service().channels["servers"].fcoeProvision, 0);
}

TEST_F(PortChannels, ARecordNamesTheBladeOfItsFirstMember)
{
    RecordWriter records(2 * 1264);
    records.at(1264 + 96).u16(1).text("3/16", 48);
    int32_t noMember = 0;
    EXPECT_EQ(mox_get_fclag_bl_id(records.str().data(), 0, &noMember), -1);
    EXPECT_TRUE(noMember);
    EXPECT_TRUE(is_ge_blade(mox_get_fclag_bl_id(records.str().data(), 1, &noMember)));
    EXPECT_FALSE(noMember);
}

class FcLags : public Converged {
protected:
    FcLags() : Converged("FCLAG") {}
    std::string all() { return list("poname status linkstatus FclagMemberPorts"); }
};

TEST_F(FcLags, AreCreatedChangedListedAndDeleted)
{
    EXPECT_EQ(list("poname"), "-\n");
    EXPECT_EQ(create("poname=empty status=0"), "");
    EXPECT_EQ(create("poname=lag_1-A FclagMemberPorts=1/3;ports>01/4;member>1/6;1/3"), "");
    EXPECT_EQ(create("poname=lag_1-A status=0 FclagMemberPorts=1/5"), "");
    EXPECT_EQ(all(), "empty 0 down \nlag_1-A 1 down 1/3;1/4;1/5\n"); // it was not new, so its status stays
    EXPECT_EQ(change("poname=lag_1-A FclagMemberPorts=1/4;1/1"), "");
    EXPECT_EQ(read("poname=lag_1-A", "poid vfport linkstatus FclagMemberPorts"), "2 1601 up 1/1;1/4");
    EXPECT_EQ(change("poname=lag_1-A status=0"), "");
    EXPECT_EQ(remove("poname=lag_1-A FclagMemberPorts=1/4"), "");
    EXPECT_EQ(remove("poname=empty"), "");
    EXPECT_EQ(all(), "lag_1-A 0 down 1/1\n");
    asPlain();
    EXPECT_EQ(read("poname=lag_1-A", "status linkstatus FclagMemberPorts"), "0 down 1/1");
}

TEST_F(FcLags, ADeleteWithAnEmptyListInADocumentRemovesNothing)
{
    tarix::addFcLag("one", {"1/3"});
    const struct {
        const char* className;
        std::string name, leaf;
    } cases[] = {{"FCLAG", "one", "member-ports"},
                 {"LAG", "lan-uplink", "gigabit-ethernet-member-ports"},
                 {"LLDPProfile", "storage", "enabled-tlvs"}};
    for (const auto& [className, name, leaf] : cases) {
        about(className);
        asRest();
        const auto before = json("EnumerateInstances", "");
        for (const Form form : {Form::Json, Form::RestXml}) {
            const auto content = form == Form::Json ? R"("name": ")" + name + R"(", ")" + leaf + R"(": {})"
                                                    : "<name>" + name + "</name><" + leaf + "/>";
            const auto request = requestFor(entry(), form, "DeleteInstance", content);
            EXPECT_RESULT(answerTo(session, wwn, request).result, MOX_INVALID_PARAMETER, "Invalid input data");
        }
        asRest();
        EXPECT_EQ(json("EnumerateInstances", ""), before);
    }
}

TEST_F(FcLags, MembersAreReplacedWhenTheirKeysCannotBeRead)
{
    tarix::addFcLag("two", {"1/3", "1/4"});
    tarix::fail("fclag_configGet_bm", -1);
    EXPECT_EQ(change("poname=two FclagMemberPorts=1/4;1/5"), "");
    EXPECT_EQ(read("poname=two", "FclagMemberPorts"), "1/5;1/4");
}

TEST_F(FcLags, StayAsTheyWereAfterARefusal)
{
    tarix::addFcLag("big", splitList(portRange(3, 0, 15), ";"));
    tarix::addFcLag("one", {"1/3"});
    const auto before = all();
    const std::string members = " FclagMemberPorts=", taken = "Entered port is already member of a FCLAG";
    expectEach(
        MOX_OP_CREATE,
        {
            {"poname=", "FCLAG name cannot be NULL (create -108)"},
            {"poname=a~b", "Invalid Character in FCLAG name (create -109)"},
            {"poname=" + std::string(32, 'a'), "FCLAG name exceeds the maximum length of 31 character (create -107)"},
            {"poname=one", "Entered FCLAG is already present (create -112)"},
            {"poname=a status=2", "Invalid Input value (create -101) invalid state supplied (property -1)"},
            {"poname=a" + members, "Invalid number ports given (create -105)"},
            {"poname=a" + members + portRange(1, 0, 17),
             "more than max number of member ports given in input (create -102)"},
            {"poname=a" + members + "12", "Invalid slot / port value (create -103)"},
            {"poname=a" + members + "1/10", "Input port is not FC port (create -104)"},
            {"poname=a" + members + "1/15", "ICL port cannot be configured as FCLAG member port (create -118)"},
            {"poname=a" + members + "1/4;1/3", taken + " (create -111)"},
            {"poname=big" + members + "1/4;1/5",
             "Maximum FCLAG member port count reached. Cannot add new member (create -110)"},
        });
    expectEach(MOX_OP_SET, {{"poname=a", "Entered FCLAG is not present (set -106)"},
                            {"poname=one" + members + "prt>1/4", "Invalid Input value (set -101)"},
                            {"poname=big" + members + "1/3", taken + " (set -111)"}});
    expectEach(MOX_OP_DELETE,
               {{"poname=one" + members + "member>1/3", "Invalid Input value (delete -101)"},
                {"poname=one" + members, "Invalid Input value (delete -101)"},
                {"poname=one" + members + "1/3;1/4", "Entered port is not present in the given FCLAG (delete -113)"}});
    tarix::fail("fclagd_make_vyx_ipc_call", FCLAG_NO_VIRTUAL_PORT);
    EXPECT_EQ(create("poname=a"), "FCLAG create failed due to VF port not available (create -116)");
    tarix::fail("fclagd_make_vyx_ipc_call", -7);
    EXPECT_EQ(change("poname=one status=0"), "fclagd_make_vyx_ipc_call is failed (set -7)");
    EXPECT_EQ(all(), before);

    auto& longestReply = tarix::currentSwitch()->part<tarix::FcLags>().longestReply;
    longestReply = 12 + 76 + 15 * 56 + 100;
    EXPECT_EQ(list("poname"), "big\n");
    longestReply = 100;
    EXPECT_EQ(list("poname"), "TOTAL FClag entries are 0 (keys 0xff1003)\n");
    EXPECT_EQ(change("poname=one" + members + "1/4"), "Total number of fclag is = 0 (set -1)");
}

} // namespace
} // namespace mox::test
