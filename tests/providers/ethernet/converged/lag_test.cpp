// Port channels and FC LAGs.
#include <mox/ethernet.h>

#include "platform/big_endian.h"
#include "tarix/fclag.h"
#include "tarix/standin/ports/trunks.h"
#include "tests/documents.h"
#include "tests/providers/ethernet/ethernet_test.h"

namespace mox::test {
namespace {

// Names `count` consecutive ports of one slot, beginning with `first`: portRange(3, 0, 17) gives
// 3/0 up to 3/16. A count of 0 gives an empty list.
Texts portRange(int slot, int first, int count)
{
    Texts ports;
    for (int port = first; port < first + count; ++port)
        ports.push_back(format("%d/%d", slot, port));
    return ports;
}

// The requests go through the provider in the REST form unless a test calls asPlain(), which also
// changes the property names (`LAGNAME` for `poname`) and many error texts. Several tests then
// look into service() or tarix::model() to change state that no request can reach.
class PortChannels : public EthernetTest {
protected:
    PortChannels()
    {
        asRest();
        // These ports of slot 3 may join a channel. 3/2 is left out on purpose of the refusals,
        // where it stands for a port that is not in LAN mode.
        for (const int port : {0, 4, 5, 6, 7})
            gePort(port).protocol = ESM_LAN_MODE;
        // 3/7 thus differs from 3/4 in its auto-negotiation, which the two mismatch refusals need.
        gePort(7).autoNegotiation = 1;
    }
    static EsmPortConfig& gePort(int port) { return extension().ports.at(port); }

    // Builds the property in the same text that a read returns, so {"3/4", "3/5"} becomes
    // port=3/4|port=3/5 and serves for requests and expectations alike.
    static Value members(const Texts& ports) { return {"GigeLagMemberPorts", entries("port", ports)}; }
    // Gives one text per channel with the values in the order of the names here. Comparing the
    // whole list also shows that no other channel appeared or vanished.
    Texts all() { return columns(list("LAG"), "poname pokey LagType LagAdminState GigeLagMemberPorts"); }

    // The channel of Ethernet ports is not shown.
    const std::string preset = "lan-uplink 1 dynamic 1 port=3/16|port=3/17";
};

TEST_F(PortChannels, EachShowsItsOwnValues)
{
    // Channels of Ethernet ports report speed, protocol and primary member; the primary here is
    // 3/16, the first of the two members.
    EXPECT_VALUES(read("LAG", {{"poname", "lan-uplink"}}), {"SystemMAC", "02:0a:0b:00:01:80"},
                  {"poSpeed", "10000000000"}, {"poProtocolSpeed", "10-ge"}, {"LagOperState", "1"},
                  {"GigePrimaryMember", "3/16"});
    // A read by name finds `servers` although the list leaves it out, but the reply then has
    // little more than the name, with a dash for the other values.
    EXPECT_VALUES(read("LAG", {{"poname", "servers"}}), {"poname", "servers"}, {"LagAdminState", "-"}, {"pokey", "-"});
}

TEST_F(PortChannels, AreCreatedChangedListedAndDeleted)
{
    const Value dr = {"poname", "dr"};
    // The slot 03 is read as 3, and the entry with the unknown key `prt` is skipped because a
    // usable entry stands beside it. The list further down therefore has 3/4 and no 3/9.
    EXPECT_EQ(
        create("LAG", {dr, {"LagType", "static"}, {"pokey", "1000"}, {"GigeLagMemberPorts", "port=03/4|prt=3/9"}}), "");
    EXPECT_VALUES(read("LAG", {dr}), {"SystemMAC", "-"}, {"GigePrimaryMember", "-"}, {"LagOperState", "0"},
                  {"AutoNeg", "-"});
    // On a change, the member list adds ports and does not replace those present: 3/4 stays and
    // 3/5 joins it. Naming the type again is accepted as long as it is the type the channel has.
    EXPECT_EQ(change("LAG", {dr, {"LagType", "static"}, {"LagAdminState", "0"}, members({"3/5"})}), "");
    EXPECT_EQ(all(), (Texts{"dr 1000 static 0 port=3/4|port=3/5", preset}));
    // A client may read a channel, alter one value and send everything back. The unchanged member
    // list passes here because the admin state comes with it; sent alone, such a list is refused
    // as already member, as the refusals for lan-uplink show.
    EXPECT_EQ(change("LAG", {dr, {"LagAdminState", "1"}, members({"3/4", "3/5"})}), "")
        << "the members as they were read";
    // The list may repeat the present members beside new ones, so 3/6 is the one port added.
    EXPECT_EQ(change("LAG", {dr, members({"3/4", "3/5", "3/6"})}), "");
    // With a member list, a delete takes out those ports and keeps the channel with 3/5 and 3/6.
    EXPECT_EQ(remove("LAG", {dr, members({"3/4"})}), "");
    // The list must come out the same when the switch itself reports its channels differently.
    tarix::model().part<tarix::EthernetSwitch>().listsAllChannels = true;
    EXPECT_EQ(all(), (Texts{"dr 1000 static 1 port=3/5|port=3/6", preset}));

    // The two remaining members get 1G before auto-negotiation is switched on. The 10G channel
    // lan-uplink refuses the same setting in the next test.
    gePort(5).speed = gePort(6).speed = ESM_SPEED_1G;
    EXPECT_EQ(change("LAG", {dr, {"AutoNeg", "1"}}), "");
    EXPECT_VALUES(read("LAG", {dr}), {"AutoNeg", "1"});
    // Without a member list the delete takes the whole channel, and a read of it then fails.
    EXPECT_EQ(remove("LAG", {dr}), "");
    EXPECT_EQ(read("LAG", {dr})["error"], "Error :Portchannel [dr] does not exists (-1)");
    // Having no channels is a valid state: the list is empty and not an error.
    service().channels.clear();
    EXPECT_EQ(list("LAG"), std::vector<Object>{});
}

TEST_F(PortChannels, StayAsTheyWereAfterARefusal)
{
    const Value old = {"poname", "lan-uplink"}, fresh = {"poname", "a"}, dynamic = {"LagType", "dynamic"};
    constexpr char invalidPort[] = "Invalid Port specified in the input (-118)";
    constexpr char isMember[] = "Port is already member of a portchannel (-119)";
    constexpr char unsupported[] = "The specified operation is not supported (-136)";
    // Each pair has the values of one request and the error it must give. The 17 ports include
    // 3/2, which is not in LAN mode, and 3/0 and 3/4, which differ in speed, yet the error is
    // about the number, so the count is checked before the ports. A create that names an existing
    // channel is refused when it has the name alone, but with members it is checked as an addition
    // to that channel, hence the mismatch errors for lan-uplink.
    EXPECT_REFUSALS(
        create, "LAG", {{{"LagType", "static"}}, "object: Missing key property: name (0xff1500)"},
        {{{"poname", std::string(32, 'a')}}, "Portchannel name should be max 31 character (-109)"},
        {{{"poname", "-a"}}, "Portchannel name should not start with - character (-110)"},
        {{{"poname", "vlan1"}}, "Invalid LAG name. lag name cannot start with string vlan (-111)"},
        {{fresh}, "Portchannel Type is not specified in the request (-154)"},
        {{fresh, {"LagType", "Static"}}, "Invalid Type of a Portchannel. Type must dynamic or static (-132)"},
        {{fresh, dynamic, {"pokey", "0"}}, "Portchannel key is Invalid. Key must be in range of 1 to 1000 (-129)"},
        {{fresh, dynamic, {"pokey", "2"}}, "Portchannel key is already in use (-128)"},
        {{fresh, dynamic, {"AutoNeg", "1"}}, unsupported},
        {{fresh, dynamic, members(portRange(3, 0, 17))}, "Exceeding maximum supported ports per portchannel (-117)"},
        {{fresh, dynamic, members({"4"})}, invalidPort}, {{fresh, dynamic, members({"1/10"})}, invalidPort},
        {{fresh, dynamic, members({"3/40"})}, invalidPort},
        {{fresh, dynamic, members({"3/4", "3/0"})}, "Speed mismatch between portchannel member ports (-114)"},
        {{fresh, dynamic, members({"3/2"})}, "Cannot add ports other than LAN mode (-149)"},
        {{fresh, dynamic, members({"3/4", "3/7"})}, "Cannot add member ports with different auto-negotiation (-148)"},
        {{fresh, dynamic, members({"3/16"})}, isMember}, {{old}, "Portchannel is already present (-102)"},
        {{old, members({"3/0"})}, "Speed mismatch between portchannel and member ports (-112)"},
        {{old, members({"3/7"})}, "LAG & LAG member auto-negotiation mismatch (-150)"});
    // A request is refused as a whole. The one that sets the admin state to 0 together with the
    // unfit port 3/0 must leave the state at 1, which the comparison with `preset` below confirms.
    // A list that names a present member must name the others too: 3/16 with 3/4 could be meant as
    // a replacement, which a change does not do.
    EXPECT_REFUSALS(
        change, "LAG", {{fresh, {"LagAdminState", "1"}}, "Portchannel does not exist to perform operation (-1)"},
        {{old, {"pokey", "5"}}, "Cannot modify key once LAG is created (-102)"},
        {{old, {"LagType", "static"}}, "LAG already present cannot modify portchannel-type (-102)"},
        {{old, {"AutoNeg", "1"}}, "Autonegotiation not valid for this type of port-channel (-141)"},
        {{old, {"LagAdminState", "0"}, members({"3/0"})}, "The port has another speed than the portchannel (-1)"},
        {{old, {"GigeLagMemberPorts", "prt=3/4"}}, invalidPort}, {{old, members({"3/16", "3/17"})}, isMember},
        {{old, members({"3/16", "3/4"})}, isMember}); // 3/17 would stay
    // An empty or unusable member list must be an error here. Taken as no list at all, it would
    // delete the whole channel. One port that is not a member also refuses the request, so 3/16
    // stays.
    EXPECT_REFUSALS(remove, "LAG", {{old, members({})}, invalidPort},
                    {{old, {"GigeLagMemberPorts", "member=3/16"}}, invalidPort},
                    {{old, members({"3/16", "3/4"})}, "Port is not member of a portchannel (-124)"},
                    {{old, {"pokey", "1"}}, unsupported});
    // The two deletes in the loop must answer with their own error and not with -9, which shows
    // that they are turned down before the call to the backend. The delete of the whole channel
    // does reach it.
    tarix::fail("ucid_make_vyx_ipc_call", -9);
    for (const Value& some : {Value{"DeletePort", "3/16"}, {"Members", "port=3/16"}})
        EXPECT_EQ(remove("LAG", {old, some}), "The specified operation is not supported (0xff1002)");
    EXPECT_EQ(remove("LAG", {old}), "ucid_make_vyx_ipc_call is failed (-9)");
    // After the refusals and the failed delete, the channel has the members, key and state it
    // began with.
    EXPECT_EQ(all(), Texts{preset});

    // Naming an absent channel in the map creates it, so this fills the service with 32 static
    // channels. Even a request for a dynamic one is refused then.
    for (int i = 0; i < 32; ++i)
        service().channels[format("s%d", i)].isStatic = true;
    EXPECT_EQ(create("LAG", {fresh, dynamic}), "Maximum static portchannel count reached (-137)");
    // In another virtual switch a create without a type is refused as a static one, and
    // lan-uplink, whose members belong elsewhere, does not exist.
    enter(1);
    EXPECT_EQ(create("LAG", {fresh}), "Static LAG is not supported in non-def-vf (-138)");
    EXPECT_EQ(remove("LAG", {old}), "Portchannel does not exist to perform operation (-1)");
    asPlain();
    EXPECT_EQ(remove("LAG", {{"LAGNAME", "lan-uplink"}}), "Error :Portchannel [lan-uplink] does not exists (-1)");
}

TEST_F(PortChannels, BelongToEverySwitchThatHasAMember)
{
    const Value uplink = {"poname", "lan-uplink"};
    // The members are copied before the move and written back after it, so the channel keeps
    // naming the port whatever the move does to the list. The copy must be taken first.
    const auto moveMember = [this](int port, int to) {
        const auto members = service().channels["lan-uplink"].members;
        tarix::moveGePort(port, to);
        service().channels["lan-uplink"].members = members;
    };
    // With 3/17 in switch 1 and 3/16 still here, the channel has a member in both, and this switch
    // may change it.
    moveMember(17, 1);
    EXPECT_EQ(change("LAG", {uplink, {"LagAdminState", "0"}}), "");
    // Now no member is left in this switch, so the channel is not found from here.
    moveMember(16, 1);
    EXPECT_EQ(remove("LAG", {uplink}), "Error :Portchannel [lan-uplink] does not exists (-1)");
    moveMember(16, 0);
    asPlain();
    tarix::moveGePort(4, 1);
    // The range stands for 3/3, 3/4 and 3/5, and 3/4 has just moved to the other switch.
    EXPECT_EQ(change("LAG", {{"LAGNAME", "lan-uplink"}, {"AddPort", "3/3-5"}}),
              "Invalid Port specified in the input (-1)");
    asRest();
    // A member can be taken out from this switch although the port itself is in switch 1.
    EXPECT_EQ(remove("LAG", {uplink, members({"3/17"})}), "");
    service().channels["lan-uplink"].members = {{"9/1", {}}}; // the blade is gone
    asPlain();
    // A channel whose one member has no port any more belongs to no switch by its members, yet it
    // must remain possible to delete it.
    EXPECT_EQ(remove("LAG", {{"LAGNAME", "lan-uplink"}}), "");
}

TEST_F(PortChannels, TakeTheirPlainValuesBack)
{
    asPlain();
    const Value dr = {"LAGNAME", "dr"};
    // In the plain form `LagId` is the key and `Mode` the type, 1 for dynamic and 0 for static.
    EXPECT_EQ(create("LAG", {dr, {"LagId", "7"}, {"Mode", "1"}}), "");
    // The additions are done before the deletions: 3/4, 3/5 and 3/6 join and 3/6 leaves again, so
    // 3/4 and 3/5 remain. In the other order 3/6 would not yet be a member to delete.
    EXPECT_EQ(
        change("LAG", {dr, {"AddPort", "3/4-6"}, {"DeletePort", "3/6"}, {"State", "0"}, {"SystemPriority", "100"}}),
        "");
    // The letter sets the timeout of a member. L for 3/4 and S for 3/5 read back below as a last
    // number of 0 and 1.
    EXPECT_EQ(change("LAG", {dr, {"Members", "Link timeout=3/4,L|Link timeout=3/5,S"}}), "");
    constexpr char badMember[] = "Members:  invalid  request (-1)";
    // 65536 is one above the highest priority. 3/16 is in another channel and 3/9 in none, which
    // gives two different errors. A port list of 0 is refused while it is the whole request, in
    // contrast to the change that follows.
    EXPECT_REFUSALS(
        change, "LAG",
        {{dr, {"SystemPriority", "65536"}},
         "SystemPriority: Error :: system Priority Value is out of range [0 - 65535] (-1)"},
        {{dr, {"Members", "Link timeout=3/16,S"}}, "object: Port is not member of this portchannel (-106)"},
        {{dr, {"Members", "Link timeout=3/9,S"}}, "object: Port  is not member of any portchannel (-106)"},
        {{dr, {"Members", "port=3/4,S"}}, badMember}, {{dr, {"Members", "Link timeout=3/5"}}, badMember},
        {{dr, {"Members", "Link timeout=3/5,x"}}, badMember}, {{dr, {"AddPort", "4-"}}, "Invalid port range (-1)"},
        {{dr, {"AddPort", "0"}}, "Invalid port range (-1)"}, {{dr, {"DeletePort", "0"}}, "Invalid port range (-1)"});
    EXPECT_EQ(change("LAG", {dr, {"AddPort", "0"}, {"DeletePort", "0"}, {"SystemPriority", "100"}}), "")
        << "the values that a Get returns";
    // Key 7 belongs to `dr` already, and 1001 is one above the range.
    EXPECT_REFUSALS(create, "LAG", {{dr}, "Portchannel [dr] already exists (-1)"},
                    {{{"LAGNAME", "b"}, {"LagId", "7"}}, "Please choose other key than 7 (-1)"},
                    {{{"LAGNAME", "b"}, {"LagId", "1001"}}, "Invalid -key value, valid key range(1-1000) (-1)"});
    // This is the form a reply uses, which differs from the one with letters sent above. It must
    // be accepted as input and change nothing.
    const Value asShown = {"Members", "Link Sync timeout=3/4, 0, 0|Link Sync timeout=3/5, 0, 1"};
    EXPECT_VALUES(read("LAG", {dr}), {"LagId", "7"}, {"State", "0"}, {"SystemPriority", "100"}, asShown);
    EXPECT_EQ(change("LAG", {dr, asShown}), "");
    EXPECT_VALUES(read("LAG", {dr}), asShown);
    EXPECT_EQ(change("LAG", {dr, {"AddPort", "3/6"}}), "");
    // The member text was read before the deletion and still names 3/6, the port that the same
    // request takes out. That is no contradiction to refuse.
    EXPECT_EQ(change("LAG", {dr, {"DeletePort", "3/6"}, {"Members", asShown.second + "|Link Sync timeout=3/6, 0, 0"}}),
              "");
    // A list and a single read must agree on these properties, so that a client may use either.
    constexpr char inLists[] = "LagId Members LagType poSpeed poProtocolSpeed LagAdminState GigeLagMemberPorts pokey";
    EXPECT_EQ(columns(list("LAG"), inLists),
              columns({read("LAG", {dr}), read("LAG", {{"LAGNAME", "lan-uplink"}})}, inLists));
}

TEST_F(PortChannels, APlainDeleteTakesOnlyTheWholeChannel)
{
    asPlain();
    const Value dr = {"LAGNAME", "dr"};
    EXPECT_EQ(create("LAG", {dr, {"Mode", "1"}}), "");
    EXPECT_EQ(change("LAG", {dr, {"AddPort", "3/4-5"}, {"SystemPriority", "100"}}), "");
    constexpr char unsupported[] = "The specified operation is not supported (0xff1002)";
    // None of these may delete the channel, nor take ports from it: a port to delete, one of the
    // two members, a range that covers both, and a list with the additional port 3/99.
    EXPECT_REFUSALS(remove, "LAG", {{dr, {"DeletePort", "3/4"}}, unsupported}, {{dr, members({"3/4"})}, unsupported},
                    {{dr, {"Members", "port=3/4-5"}}, unsupported},
                    {{dr, {"Members", "port=3/4|port=3/5|port=3/99"}}, unsupported});
    // Both channels show 100 though only `dr` was given it, because the priority is one value of
    // the switch, lacpPriority.
    EXPECT_EQ(columns(list("LAG"), "LAGNAME SystemPriority"), (Texts{"dr 100", "lan-uplink 100"}));
    // The values that a read returns are accepted as a description of the whole channel, even with
    // the members in another order.
    EXPECT_EQ(remove("LAG",
                     {dr, {"DeletePort", "0"}, {"Members", "Link Sync timeout=3/5, 0, 1|Link Sync timeout=3/4, 0, 0"}}),
              "");

    // The values that created a channel must also delete it, though they name its port twice, in
    // `AddPort` and in the member list.
    const Values created = {{"LAGNAME", "new"}, {"Mode", "1"}, {"AddPort", "3/6"}, members({"3/6"})};
    EXPECT_EQ(create("LAG", created), "");
    EXPECT_EQ(remove("LAG", created), "");
}

TEST_F(PortChannels, OfStaticTypeAndWithLongNamesReadBack)
{
    asPlain();
    EXPECT_EQ(create("LAG", {{"LAGNAME", "st"}, {"Mode", "0"}}), "");
    EXPECT_EQ(change("LAG", {{"LAGNAME", "st"}, {"AddPort", "3/4"}}), "");
    // For a static channel the member text has another shape, with the space before the comma, and
    // it too must be accepted when sent back.
    EXPECT_EQ(change("LAG", {{"LAGNAME", "st"}, {"Members", "Link timeout=3/4 ,1"}}), "") << "as a Get writes it";
    EXPECT_VALUES(read("LAG", {{"LAGNAME", "st"}}), {"Members", "Link timeout=3/4 ,1"});
    // A reference, so the checks below see the value as it is after each request.
    const auto& priority = tarix::model().part<tarix::EthernetSwitch>().lacpPriority;
    // The 0 comes with another setting, as when a client sends back what it read. Applying it
    // would change the priority for the other channels of the switch as well.
    EXPECT_EQ(change("LAG", {{"LAGNAME", "st"}, {"SystemPriority", "0"}, {"State", "0"}}), "");
    EXPECT_NE(priority, 0) << "a static port channel shows 0";
    // Sent as the one setting, the same 0 is a real wish and is applied.
    EXPECT_EQ(change("LAG", {{"LAGNAME", "st"}, {"SystemPriority", "0"}}), "");
    EXPECT_EQ(priority, 0);

    // 31 characters are the longest name. The delete with 32 must not cut its name to 31 and so
    // hit this channel; the read at the end finds it still there.
    const std::string longest(31, 'n');
    EXPECT_EQ(create("LAG", {{"LAGNAME", longest}}), "");
    EXPECT_EQ(remove("LAG", {{"LAGNAME", longest + 'x'}}),
              "Error :Portchannel [" + longest + "x] does not exists (-1)");
    EXPECT_VALUES(read("LAG", {{"LAGNAME", longest}}), {"SystemMAC", "0"}, {"SystemPriority", "0"});
}

TEST_F(PortChannels, CountersAreTheSumsOfTheirMembers)
{
    // The list has a row for lan-uplink alone, with totals over 3/16 and 3/17. `servers` can be
    // read by name, but has no counters to show.
    EXPECT_EQ(columns(list("LAGSTATS"), "poname FramesReceived BytesTransmitted PauseFramesTransmitted ErrorCrc"),
              Texts{"lan-uplink 16500060 46200000000 5 33"});
    EXPECT_VALUES(read("LAGSTATS", {{"poname", "servers"}}), {"poname", "servers"}, {"FramesReceived", "-"});
    asPlain();
    EXPECT_VALUES(read("LAGSTATS", {{"poname", "lan-uplink"}}), {"FramesReceived", "16500060"}, {"ErrorCrc", "33"});
    asRest();
    // A failed call for the counters must become an error of the read, not a row of zeros.
    tarix::fail("get_fcip_lag_stats", -4);
    EXPECT_EQ(read("LAGSTATS", {{"poname", "lan-uplink"}})["error"], "failed to get portchannel statistics (-4)");
}

TEST_F(PortChannels, ThatACutReplyLacksAreLeftOut)
{
    // Adds a second, empty channel, so that there is a record to lose.
    service().channels["zoo"];
    // The reply ends after 1380 bytes: 16 before the records, one whole record of 1264 and 100
    // bytes of the next. The incomplete record must not be read.
    cutRepliesAt(16 + 1264 + 100);
    EXPECT_EQ(columns(list("LAGSTATS"), "poname"), Texts{"lan-uplink"});
    // 1000 bytes do not hold even the first record, which counts as having no channels and is an
    // error here.
    cutRepliesAt(1000);
    EXPECT_EQ(failedList("LAGSTATS"), "Total number of dynamic portchannels is = 0 (0xff1003) (opcode 5)");
    EXPECT_EQ(read("LAGSTATS", {{"poname", "lan-uplink"}})["error"],
              "Total number of static/dynamic portchannels is = 0 (-1)");
    tarix::model().part<tarix::EthernetSwitch>().lacpCapable = false;
    EXPECT_EQ(failedList("LAGSTATS"), "portchannel/lacp not supported on this platform (0xff1003) (opcode 5)");
}

TEST_F(PortChannels, AreProvisionedForFcoe)
{
    char text[128] = "";
    // Fixes the arguments that do not vary, and collects the message in `text`, which a call can
    // fill up to its size.
    const auto provision = [&](const char* name, int operation, int mode) {
        return mox_SetFcoePropertiesOnLAG(nullptr, nullptr, nullptr, name, operation, mode, 0, text, sizeof text);
    };
    EXPECT_EQ(provision("lan-uplink", 1, 1), -16);
    EXPECT_STREQ(text, "GE ports do not carry FCoE");
    // Mode 3 is refused at first and accepted once operation 0 has run, so the order of these
    // calls matters.
    EXPECT_EQ(provision("servers", 1, 3), -1);
    EXPECT_EQ(provision("servers", 0, -1), 0);
    EXPECT_EQ(provision("servers", 1, 3), 0);
    // Operation 2 succeeds with mode 1 but stores nothing: the channel still has 3 afterwards.
    EXPECT_EQ(provision("servers", 2, 1), 0);
    EXPECT_EQ(service().channels["servers"].fcoeProvision, 3);
    // Taking the provisioning away must work even when validation fails, or a channel could not be
    // released.
    tarix::fail("validate_fcoe_provision", -7);
    EXPECT_EQ(provision("servers", 0, -1), 0);
    EXPECT_EQ(service().channels["servers"].fcoeProvision, 0);
}

TEST_F(PortChannels, ARecordNamesTheBladeOfItsFirstMember)
{
    // Two records, of which the first is not written. The second gets its 1 and the port name from
    // byte 96 of the record on, which is byte 1360 of the buffer.
    RecordWriter records(2 * 1264);
    records.at(1264 + 96).u16(1).text("3/16", 48);
    // It starts as 0, so the first check proves that the call sets it; the last one proves that
    // the next call resets it.
    int32_t noMember = 0;
    EXPECT_EQ(mox_get_fclag_bl_id(records.str().data(), 0, &noMember), -1);
    EXPECT_TRUE(noMember);
    EXPECT_TRUE(is_ge_blade(mox_get_fclag_bl_id(records.str().data(), 1, &noMember)));
    EXPECT_FALSE(noMember);
}

// In contrast to the port channels above, a change here replaces the members, while a create that
// names an existing LAG adds to them.
class FcLags : public EthernetTest {
protected:
    FcLags() { asRest(); }

    // Requests use the key `ports`, but replies have `port`, so expected texts are built without
    // this helper.
    static Value members(const Texts& ports) { return {"FclagMemberPorts", entries("ports", ports)}; }
    Texts all() { return columns(list("FCLAG"), "poname status linkstatus FclagMemberPorts"); }
};

TEST_F(FcLags, AreCreatedChangedListedAndDeleted)
{
    const Value lag = {"poname", "lag_1-A"};
    EXPECT_EQ(list("FCLAG"), std::vector<Object>{});
    EXPECT_EQ(create("FCLAG", {{"poname", "empty"}, {"status", "0"}}), "");
    // Both keys are accepted, 01/4 is read as 1/4, the entry with `member` is skipped and the
    // second 1/3 counts once. What remains is 1/3 and 1/4.
    EXPECT_EQ(create("FCLAG", {lag, {"FclagMemberPorts", "port=1/3|ports=01/4|member=1/6|port=1/3"}}), "");
    EXPECT_EQ(create("FCLAG", {lag, {"status", "0"}, members({"1/5"})}), "");
    EXPECT_EQ(all(), (Texts{"empty 0 down ", "lag_1-A 1 down " + entries("port", {"1/3", "1/4", "1/5"})}))
        << "it was not new, so its status stays";
    // The new list replaces the old one: 1/3 and 1/5 leave, 1/4 stays and 1/1 joins.
    EXPECT_EQ(change("FCLAG", {lag, members({"1/4", "1/1"})}), "");
    EXPECT_VALUES(read("FCLAG", {lag}), {"poid", "2"}, {"vfport", "1601"}, {"linkstatus", "up"},
                  {"FclagMemberPorts", "port=1/1|port=1/4"});
    EXPECT_EQ(change("FCLAG", {lag, {"status", "0"}}), "");
    // The delete with a list takes out 1/4 alone, whereas the next one, without a list, deletes
    // the LAG.
    EXPECT_EQ(remove("FCLAG", {lag, members({"1/4"})}), "");
    EXPECT_EQ(remove("FCLAG", {{"poname", "empty"}}), "");
    EXPECT_EQ(all(), Texts{"lag_1-A 0 down port=1/1"});
    asPlain();
    EXPECT_VALUES(read("FCLAG", {lag}), {"status", "0"}, {"linkstatus", "down"}, {"FclagMemberPorts", "port=1/1"});
}

// A delete by name alone takes the whole object. An empty list must therefore not be treated as an
// absent one, or a client that meant to remove no entry would lose everything.
TEST_F(FcLags, ADeleteWithAnEmptyListInADocumentRemovesNothing)
{
    tarix::addFcLag("one", {"1/3"});
    const struct {
        const char* className;
        std::string name, leaf, item;
    } cases[] = {{"FCLAG", "one", "member-ports", "port"},
                 {"LAG", "lan-uplink", "gigabit-ethernet-member-ports", "port"},
                 {"LLDPProfile", "storage", "enabled-tlvs", "tlv"}};
    // Tries three classes with three spellings of an empty list: an empty object, an object with
    // an empty array and an empty XML element.
    for (const auto& [className, name, leaf, item] : cases) {
        const auto& entry = *MOX_getClassByName((std::string("Zorvant_") + className).c_str());
        const auto before = list(className);
        const auto inJson = R"("name": ")" + name + R"(", ")" + leaf + R"(": )";
        for (const auto& [form, content] : {std::pair(Form::Json, inJson + "{}"),
                                            {Form::Json, inJson + R"({")" + item + R"(": []})"},
                                            {Form::RestXml, "<name>" + name + "</name><" + leaf + "/>"}}) {
            const auto request = requestFor(entry, form, "DeleteInstance", content);
            EXPECT_RESULT(answerTo(session, wwn, request).result, MOX_INVALID_PARAMETER, "Invalid input data");
        }
        // The list before was read in the REST form, so the form is set again to make the two
        // comparable.
        asRest();
        EXPECT_EQ(list(className), before);
    }
}

TEST_F(FcLags, MembersAreReplacedWhenTheirKeysCannotBeRead)
{
    tarix::addFcLag("two", {"1/3", "1/4"});
    // Without the present keys the provider cannot work out which ports to add or drop, yet the
    // result must still be the new list, without 1/3.
    tarix::fail("fclag_configGet_bm", -1);
    EXPECT_EQ(change("FCLAG", {{"poname", "two"}, members({"1/4", "1/5"})}), "");
    EXPECT_VALUES(read("FCLAG", {{"poname", "two"}}), {"FclagMemberPorts", "port=1/5|port=1/4"});
}

TEST_F(FcLags, StayAsTheyWereAfterARefusal)
{
    // 15 members, 3/0 to 3/14. The two ports added in the last create would make 17.
    tarix::addFcLag("big", portRange(3, 0, 15));
    tarix::addFcLag("one", {"1/3"});
    const Value fresh = {"poname", "a"}, one = {"poname", "one"}, big = {"poname", "big"};
    constexpr char taken[] = "Entered port is already member of a FCLAG (-111)",
                   invalid[] = "Invalid Input value (-101)";
    // One unfit port refuses the whole list: 1/4 is free, but 1/3 belongs to `one`, so neither is
    // added.
    EXPECT_REFUSALS(
        create, "FCLAG", {{{"poname", ""}}, "FCLAG name cannot be NULL (-108)"},
        {{{"poname", "a b"}}, "Invalid Character in FCLAG name (-109)"},
        {{{"poname", std::string(32, 'a')}}, "FCLAG name exceeds the maximum length of 31 character (-107)"},
        {{one}, "Entered FCLAG is already present (-112)"},
        {{fresh, {"status", "2"}}, "Invalid Input value (-101); status:  invalid state supplied (-1)"},
        {{fresh, members({})}, "Invalid number ports given (-105)"},
        {{fresh, members(portRange(1, 0, 17))}, "more than max number of member ports given in input (-102)"},
        {{fresh, members({"12"})}, "Invalid slot / port value (-103)"},
        {{fresh, members({"1/10"})}, "Input port is not FC port (-104)"},
        {{fresh, members({"1/15"})}, "ICL port cannot be configured as FCLAG member port (-118)"},
        {{fresh, members({"1/4", "1/3"})}, taken},
        {{big, members({"1/4", "1/5"})}, "Maximum FCLAG member port count reached. Cannot add new member (-110)"});
    EXPECT_REFUSALS(change, "FCLAG", {{fresh, {"status", "1"}}, "Entered FCLAG is not present (-106)"},
                    {{one, {"FclagMemberPorts", "prt=1/4"}}, invalid}, {{big, members({"1/3"})}, taken});
    EXPECT_REFUSALS(remove, "FCLAG", {{one, {"FclagMemberPorts", "member=1/3"}}, invalid},
                    {{one, members({})}, invalid},
                    {{one, members({"1/3", "1/4"})}, "Entered port is not present in the given FCLAG (-113)"});
    const auto before = all();
    // This code has an error text of its own; another failure, like the -7 below, is reported with
    // the name of the call.
    tarix::fail("fclagd_make_vyx_ipc_call", FCLAG_NO_VIRTUAL_PORT);
    EXPECT_EQ(create("FCLAG", {fresh}), "FCLAG create failed due to VF port not available (-116)");
    tarix::fail("fclagd_make_vyx_ipc_call", -7);
    EXPECT_EQ(change("FCLAG", {one, {"status", "0"}}), "fclagd_make_vyx_ipc_call is failed (-7)");
    EXPECT_EQ(all(), before);

    auto& longestReply = tarix::currentSwitch()->part<tarix::FcLags>().longestReply;
    // 12 + 76 + 15 * 56 is 928 bytes, which hold `big` with its 15 members. The 100 bytes left are
    // too few for `one`, which needs 76 + 56 = 132, so it is dropped from the list.
    longestReply = 12 + 76 + 15 * 56 + 100;
    EXPECT_EQ(columns(list("FCLAG"), "poname"), Texts{"big"});
    // 100 bytes hold no LAG with its members, so the list fails, and so does a change, which needs
    // the present LAGs first.
    longestReply = 100;
    EXPECT_EQ(failedList("FCLAG"), "TOTAL FClag entries are 0 (0xff1003) (opcode 5)");
    EXPECT_EQ(change("FCLAG", {one, members({"1/4"})}), "Total number of fclag is = 0 (-1)");
}

} // namespace
} // namespace mox::test
