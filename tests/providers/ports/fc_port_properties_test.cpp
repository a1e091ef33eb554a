// The many properties of an FC port, in tables.
#include <set>

#include <mox/port_texts.h>

#include "platform/system/files.h"
#include "tarix/port_address.h"
#include "tarix/port_link.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/ports/trunks.h"
#include "tests/providers/ports/fc_port_test.h"

using namespace mox;
using namespace mox::test;

#define P(name) ZORVANT_SWITCHFCPORT_##name##_ID

namespace {

using Value = std::variant<int64_t, const char*>;

struct Reading {
    const char* port;
    const MOX_PropertyDesc& property;
    const char* value;
};

template <typename Fixture>
class PropertiesTest : public FcPortTest<Fixture> {
protected:
    void expectValues(std::initializer_list<Reading> readings)
    {
        for (const auto& [port, property, value] : readings)
            EXPECT_EQ(this->value(port, property), value) << port << ' ' << property.name;
    }

    void expectChange(const char* port, std::initializer_list<Wanted> wanted)
    {
        const auto object = this->change(port, wanted);
        EXPECT_EQ(textOfError(object->objectError), "") << wanted.begin()->descriptor.name;
        for (const auto& one : wanted)
            EXPECT_EQ(propertyError(*object, one.descriptor), "") << one.descriptor.name;
    }

    // All ports with all properties, for any kind of session.
    std::vector<InstancePtr> allPorts()
    {
        const auto selection = this->object(ZORVANT_SWITCHFCPORT_ID);
        MOX_Session plain = this->session;
        plain.flags = 0;
        EXPECT_RESULT(MOX_AddAllProperties(&plain, selection.get()), MOX_SUCCESS, "");
        MOX_InstanceList out = nullptr;
        EXPECT_RESULT(
            MOX_EnumerateSelectedInstances(&this->session, &ZORVANT_SWITCHFCPORT_ID, this->wwn, &out, selection.get()),
            MOX_SUCCESS, "");
        std::vector<InstancePtr> ports;
        for (auto* port = out; port && *port; ++port)
            ports.emplace_back(*port);
        free(out);
        return ports;
    }

    void useRest() { this->session.flags = MOX_SESSION_REST; }
};

using PortPropertiesTest = PropertiesTest<SwitchTest>;

class BaseSwitchPortTest : public PropertiesTest<ChassisTest> {
protected:
    BaseSwitchPortTest() { enter(3); }
    ~BaseSwitchPortTest() override { setMySwitch(0); }

    void enter(int logicalSwitch)
    {
        setMySwitch(logicalSwitch);
        fgetNodeName(SwitchHandle(logicalSwitch), wwn);
    }
};

TEST_F(PortPropertiesTest, WhatPlainClientsRead)
{
    expectValues({
        {"0/0", P(SPEED), "32000000000"},
        {"0/0", P(PROTOCOLSPEED), "32-gfc"},
        {"0/0", P(AUTOSENSE), "1"},
        {"0/24", P(SPEED), "0"},
        {"0/24", P(PROTOCOLSPEED), "auto-negotiated"},
        {"0/0", P(MAXPROTOCOLSPEED), "32-gfc"},
        {"0/53", P(MAXSPEED), "-"},
        {"0/0", P(LOCATION), "0/A/0"},
        {"0/0", P(SUPPORTEDPORTSTATES), "Online;Offline;Testing;Faulty;"},
        {"0/0", P(BBCREDITS), "8"},
        {"0/0", P(DESIREDBBCREDITS), "0"},
        {"0/20", P(DESIREDBBCREDITS), "20"},
        {"0/20", P(TXLINKROUTECOST), "500"},
        {"0/20", P(RESTACTUALDISTANCE), "12"},
        {"0/16", P(RESTACTUALDISTANCE), "lt 2"},
        {"0/0", P(RESTACTUALDISTANCE), "-"},
        {"0/24", P(ACTUALDISTANCE), "65535"},
        {"0/3", P(PIDHEX), "0x010300"},
        {"0/3", P(CLASSOFSERVICE), "12"},
        {"0/20", P(CLASSOFSERVICE), "13"},
        {"0/0", P(RATELIMITCAPABILITY), "3"},
        {"0/0", P(HEALTHSTATE), "online"},
        {"0/0", P(HEALTH), "healthy"},
        {"0/0", P(PORTFPISTATE), "FPIState=0;"},
        {"0/0", P(QSFPUNITNUMBER), "-1"},
        {"0/9", P(OCTETRANGE), "8,9,10,11,12,13,14,15"},
        {"0/0", P(ISPORTFECSTATE), "Active"},
        {"0/0", P(PORTENCCMPSPEED), "-1"},
        {"0/20", P(AUTHENTICATION), "type DHCHAP, hash SHA256, group 4"},
        {"0/50", P(SEGMENTATION_REASON), "zone conflict"},
        {"0/20", P(SEGMENTATION_REASON), ""},
        {"0/0", P(SEGMENTATION_REASON), "-"},
        {"0/51", P(DPORTCFG), "1"},
        {"0/28", P(PORTDISABLEREASON), "None"},
        {"0/3", P(ISSWAPPED), "0"},
        {"0/0", P(LIGHTSTATE), "STEADY_GREEN"},
        {"0/26", P(BOUNDADDRESSLIST), "bound-address=0x1a00;"},
        {"0/0", P(AREALIST), "-"},
        {"0/0", P(EXPORTEDGEFABRICID), "-"},
        {"0/0", P(EXPORTPIDFORMAT), "3"},
        // Only for REST clients:
        {"0/0", P(NEIGHBOR), ""},
        {"0/0", P(BUFFERUSAGE), "-"},
        {"0/54", P(LAGNAME), "-"},
        {"0/0", P(PORTSCN), ""},
    });
    const auto port = read("0/0", {&P(ISTRUNKABLE), &P(FAULTDELAY), &P(FPORTBUFFERS)});
    EXPECT_EQ(find(*port, P(ISTRUNKABLE))->id->type, mox_ptype_uint8);
    EXPECT_EQ(find(*port, P(FAULTDELAY))->id->type, mox_ptype_boolean);
    EXPECT_EQ(find(*port, P(FPORTBUFFERS))->id->type, mox_ptype_boolean);
}

TEST_F(PortPropertiesTest, WhatRestClientsRead)
{
    useRest();
    tarix::currentSwitch()->part<tarix::Fabric>().devices.push_back({0x010001, {0xc0, 1}, {0xc1, 1}, "guest", 0});
    tarix::addFcLag("fast", {"0/24", "0/6"});
    expectValues({
        {"0/0", P(NEIGHBOR), "wwn=10:00:02:0a:0b:01:00:00;wwn=c0:01:00:00:00:00:00:00;"},
        {"0/0", P(NEIGHBORNODEWWN), "20:00:02:0a:0b:01:00:00"},
        {"0/0", P(NEIGHBORSLOTPORT), "-"},
        {"0/20", P(NEIGHBOR), "wwn=20:14:02:0a:0b:00:02:03;"},
        {"0/20", P(NEIGHBORSLOTPORT), "0/20"},
        {"0/20", P(NEIGHBORPORTINDEX), "20"},
        {"0/20", P(NEIGHBORSWITCHNAME), "edge3"},
        {"0/50", P(NEIGHBORSWITCHNAME), ""},
        {"0/51", P(NEIGHBORSWITCHNAME), "-"},
        {"0/24", P(NEIGHBOR), ""},
        {"0/24", P(NEIGHBORNODEWWN), "-"},
        {"0/0", P(BUFFERUSAGE), "8"},
        {"0/24", P(AVGBUFFERTXUSAGE), "-"},
        {"0/20", P(BUFFERSNEEDED), "20"},
        {"0/54", P(LAGNAME), "backup"},
        {"0/6", P(LAGMEMBERLINKSTATUS), "up"},
        {"0/24", P(LAGMEMBERLINKSTATUS), "down"},
        {"0/0", P(PORTSCN), "f-port"},
        {"0/50", P(PORTSCN), "segmented"},
        {"0/0", P(LEDOMAIN), "65535"},
        {"0/0", P(ISAPPHDRREST), "-"},
    });
    tarix::fail("fportBufferAlloc", -1);
    const auto port = read("0/0", {&P(BUFFERUSAGE), &P(SPEED)});
    EXPECT_EQ(propertyError(*port, P(SLOTPORT)), "Buffer allocated for given port not available.");
    EXPECT_EQ(valueIn(*port, P(BUFFERUSAGE)), "-");
    EXPECT_EQ(valueIn(*port, P(SPEED)), "32000000000");
}

TEST_F(PortPropertiesTest, PortsOfOtherKindsLackValues)
{
    useRest();
    record(1).attributes = PortRecord::ICL;
    record(20).attributes = PortRecord::VE_PORT;
    record(2).kind = PortRecord::E_PORT | PortRecord::LOGICAL;
    model(3).capabilities = {0, PortCapability::speed50.mask};
    tarix::currentSwitch()->ports.fc[4] |= PortMap::FCOE;
    expectValues({
        {"0/1", P(ISNPIVENABLED), "-"},
        {"0/1", P(PID), "0"},
        {"0/1", P(ADDRESSBINDINGMODE), "-"},
        {"0/1", P(NPIVFLOGILOGOUT), "-"},
        {"0/20", P(MAXSPEED), "-"},
        {"0/20", P(CONGESTIONSIGNAL), "-"},
        {"0/20", P(BUFFERUSAGE), "-"},
        {"0/20", P(LEDOMAIN), "-"},
        {"0/2", P(PROTOCOLSPEED), "not-established"},
        {"0/2", P(BBCREDITS), "65535"},
        {"0/2", P(SUPPORTEDPORTTYPES), "E Port;"},
        {"0/2", P(HEALTH), "not monitored"},
        {"0/3", P(MAXSPEED), "-"},
        {"0/3", P(ISPORTFECENABLED), "65535"},
        {"0/3", P(ISPORTFEC10G16G), "-"},
        {"0/3", P(CREDITRECOVERY), "-"},
        {"0/3", P(OCTETSPEEDCOMBOREST), "-"},
        {"0/4", P(MAXPROTOCOLSPEED), "10-gfc"},
        {"0/4", P(AREALIST), "area=0x0400;"},
    });
    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    model(5).configuration[PortConfig::nport.word] |= PortConfig::nport.mask;
    expectValues({
        {"0/5", P(NPIVLOGINLIMITREST), "-"},
        {"0/5", P(PIDHEX), "0x010500"},
        {"0/24", P(PID), "0"},
        {"0/5", P(NEIGHBOR), "wwn=10:00:02:0a:0b:01:00:05;"},
        {"0/6", P(NEIGHBOR), "wwn=10:00:02:0a:0b:01:00:06;"},
    });
    EXPECT_EQ(errorOfChange("0/5", P(ISNPIVENABLED), 0), "Not Applicable for N-ports");
    EXPECT_EQ(errorOfChange("0/1", P(NPIVLOGINLIMIT), 9), "Not Applicable for ICL ports");
    EXPECT_EQ(errorOfChange("0/2", P(RATELIMIT), 200), "Port Operation Invalid forlogical Eport");
}

TEST_F(PortPropertiesTest, FailedQuestions)
{
    const struct {
        const char* call;
        const MOX_PropertyDesc& property;
        const char* value;
        const char* error;
    } cases[] = {
        {"fportGetCapBm", P(MAXSPEED), "0", "portGetCapBm failed"},
        {"fportGetCfgBm", P(ISLMODEENABLE), "0", "portGetCfgBm failed"},
        {"fportLxDistance", P(ESTIMATEDDISTANCE), "65535", ""},
        {"fportBufferAlloc", P(FRAMESIZE), "4294967295", ""},
        {"fportEncCompStatus", P(PORTCOMPRESSION), "-7", ""},
        {"fportEncCompStatus", P(PORTCFGENCRYPT), "-", ""}, // "false", sent back, would turn it off
        {"fportGetCfgBm", P(ISTRUNKABLEV2), "-", ""},
        {"fportGetCfgBm", P(PORTTYPESTR), "-", ""},
        {"fportPersistentlyDisabled", P(ISPERSISTENTLYDISABLED), "-", ""},
        {"portQos_state", P(ISQOSENABLED), "-", ""},
        {"fportGetNpivLimit", P(NPIVLOGINLIMIT), "-", ""},
        {"fportGetBaudrate", P(PROTOCOLSPEED), "-", ""},
        {"getSamData", P(HEALTHSTATE), "Unmonitored", ""},
        {"getString", P(HEALTH), "unknown", ""},
        {"authProtocolType", P(AUTHENTICATION), "error", ""},
        {"fportAddressShow", P(BOUNDADDRESSLIST), "", "The address of the port is not available."},
    };
    for (const auto& [call, property, value, error] : cases) {
        tarix::fail(call, -7);
        const auto port = read("0/0", {&property});
        EXPECT_EQ(valueIn(*port, property), value) << call;
        EXPECT_EQ(propertyError(*port, property), error) << call;
    }
}

// Each change is made on a new switch. Properties that are not read back under their own name have other tests.
TEST_F(PortPropertiesTest, ChangesAreReadBack)
{
    const struct {
        const MOX_PropertyDesc& property;
        Value wanted;
        const MOX_PropertyDesc& alike = property; // another property that shows the same value
        const char* port = "0/5";
    } cases[] = {
        {P(SPEED), 8'000'000'000},
        {P(PROTOCOLSPEED), "16-gfc"},
        {P(EPORTDISABLE), 1, P(ISEPORTDISABLED)},
        {P(ISLMODEENABLE), 1, P(ISLMODEENABLEV2)},
        {P(ISLMODEENABLEV2), 1},
        {P(TRUNK_ENABLED), 0, P(ISTRUNKABLE)},
        {P(ISTRUNKABLE), 0, P(ISTRUNKABLEV2)},
        {P(ISTRUNKABLEV2), 0},
        {P(ISCREDITSHARINGENABLED), 1},
        {P(BBCREDITSENABLED), 1},
        {P(LINKDISTANCE), 3},
        {P(PORTADDRESS), 0x1018000},
        {P(ISNPIVENABLED), 0, P(ISNPIVENABLEDV2)},
        {P(ISNPIVENABLEDV2), 0},
        {P(NPIVLOGINLIMIT), 20, P(NPIVLOGINLIMITREST)},
        {P(NPIVLOGINLIMITREST), 255},
        {P(RATELIMIT), 3000, P(RATELIMITREST)},
        {P(RATELIMITREST), 16000},
        {P(ISQOSENABLED), 0, P(ISQOSENABLEDV2)},
        {P(ISQOSENABLEDV2), 0},
        {P(CSCTLENABLEDREST), 1, P(CSCTLENABLED)},
        {P(CSCTLENABLEDRESTV2), 1},
        {P(CSCTLENABLED), 1},
        {P(PORTAUTODISABLE), 1, P(PORTAUTODISABLEV2)},
        {P(PORTAUTODISABLEV2), 1},
        {P(PADEVENT), 21},
        {P(PORTPELKDISABLEREASON), 40},
        {P(PORTPELKPERSISTENTDISABLEREASON), 41},
        {P(PORTDISABLEREASON), "sixteen letters.", P(PORTDISABLEREASON), "0/28"},
        {P(EPORTCREDITS), 12},
        {P(PORTBEACON), 1},
        {P(DPORTCFG), 1, P(DPORTCFGV2)},
        {P(DPORTCFGV2), 1},
        {P(OCTETSPEEDCOMBO), 2},
        {P(OCTETSPEEDCOMBOREST), 3},
        {P(OCTETSPEEDCOMBORESTSTR), "2g-4g-8g-10g-mode"},
        {P(PORTCFGENCRYPT), 1, P(PORTENCRYPTIONACTIVE), "0/20"},
        {P(PORTCFGENCRYPTV2), 1, P(PORTENCRYPTIONACTIVEV2), "0/20"},
        {P(PORTCFGCOMPRESS), 1, P(PORTCFGCOMPRESSACTIVEV2), "0/20"},
        {P(PORTCFGCOMPRESSV2), 1},
        {P(ISMIRRORPORTREST), 1, P(ISMIRRORPORT)},
        {P(ISMIRRORPORTRESTV2), 1},
        {P(ISMIRRORPORT), 1},
        {P(ISAPPHDRREST), 1, P(ISAPPHDRREST), "0/53"},
        {P(ISPORTTTSENABLED), 1, P(ISPORTFECVIATTS)},
        {P(ISPORTNONDFEENABLED), 1},
        {P(ISPORTFEC10G16G), 0, P(ISPORTFECENABLED)},
        {P(ISPORTFEC10G16GV2), 0, P(FECENFORCED)},
        {P(FILLWORD), 3},
        {P(PORTPEERBEACON), 1, P(PORTPEERBEACONREST)},
        {P(PORTPEERBEACONREST), 1},
        {P(PORTTDZ), 1, P(PORTTDZV2)},
        {P(PORTTDZV2), 1},
        {P(ISSIMPORT), 1, P(ISSIMPORTV2)},
        {P(ISSIMPORTV2), 1},
        {P(FPORTBUFFERS), 16, P(RESVBBCREDITS)},
        {P(CLEANADDRESS), 1},
        {P(CONGESTIONSIGNAL), 0},
        {P(FAULTDELAY), 1, P(FAULTDELAYV2)},
        {P(FAULTDELAYV2), 1},
        {P(CREDITRECOVERY), 0, P(CREDITRECOVERYENFORCED)},
        {P(CREDITRECOVERYV2), 0},
        {P(RSCNDISABLED), 1, P(RSCNDISABLEDV2)},
        {P(RSCNDISABLEDV2), 1},
        {P(LOSTOVMODE), 1},
        {P(LOSTOVMODESTR), "enabled-all"},
        {P(APPLICATIONSERVERACCESS), "no-access"},
        {P(ENHANCEDFABRICCONFIGURATIONSERVERACCESS), "read-only"},
        {P(FABRICCONFIGURATIONSERVERACCESS), "write-only"},
        {P(FABRICDEVICEMANAGEMENTINTERFACEACCESS), "read-only"},
        {P(FABRICZONESERVERACCESS), "read-only"},
        {P(UNZONEDNAMESERVERACCESS), "no-access"},
    };
    for (const auto& [property, wanted, alike, port] : cases) {
        tarix::reset();
        const auto* number = std::get_if<int64_t>(&wanted);
        const std::string expected = number ? std::to_string(*number) : std::get<const char*>(wanted);
        EXPECT_NE(value(port, property), expected) << property.name;
        expectChange(port, {{property, wanted}});
        EXPECT_EQ(value(port, property), expected) << property.name;
        EXPECT_EQ(value(port, alike), expected) << alike.name;
    }
}

TEST_F(PortPropertiesTest, EveryWritablePropertyHasARule)
{
    const auto all = object(ZORVANT_SWITCHFCPORT_ID);
    EXPECT_RESULT(MOX_AddAllProperties(&session, all.get()), MOX_SUCCESS, "");
    for (const auto& known : all->properties) {
        const auto& descriptor = *known->id;
        if (descriptor.isKey || descriptor.access == MOX_READ)
            continue;
        const auto request = port("0/30");
        property(&session, *request, descriptor);
        MOX_SetInstance(&session, request.get(), wwn);
        EXPECT_NE(propertyError(*request, descriptor), "Operation not supported") << descriptor.name;
    }
}

TEST_F(PortPropertiesTest, ChangesThatGoTogether)
{
    expectChange("0/20",
                 {{P(LINKDISTANCE), 6}, {P(ESTIMATEDDISTANCE), 50}, {P(VCXLTLINKINIT), 1}, {P(FRAMESIZE), 1024}});
    expectChange("0/16", {{P(LINKDISTANCE), 6}, {P(CONFIGUREDDESIREDBBCREDITS), 400}});
    expectChange("0/5",
                 {{P(BBCREDITSENABLED), 1}, {P(RESVBBCREDITS), 24}, {P(OCTETSPEEDCOMBOREST), 2}, {P(ISQOSENABLED), 0}});
    expectValues({
        {"0/20", P(ISLONGDISTANCECAPABLE), "7"},
        {"0/20", P(ISLONGDISTANCECAPABLESTRING), "ls"},
        {"0/20", P(ESTIMATEDDISTANCE), "50"},
        {"0/20", P(VCXLTLINKINITV2), "1"},
        {"0/20", P(FRAMESIZE), "1024"},
        {"0/20", P(RECOMMENDEDBUFFERS), "806"},
        {"0/16", P(CONFIGUREDDESIREDBBCREDITS), "400"},
        {"0/16", P(RESTACTUALDISTANCE), "-"},
        {"0/5", P(RESVBBCREDITS), "24"},
        {"0/2", P(MAXSPEED), "10000000000"},
    });
    expectChange("0/5", {{P(QOSCONFIG), 1}});
    expectChange("0/20", {{P(ISPORTCFGDEFAULT), 1}});
    expectValues({{"0/5", P(ISQOSENABLED), "1"}, {"0/20", P(ISLONGDISTANCECAPABLESTRING), "disabled"}});
}

TEST_F(PortPropertiesTest, RefusalsLeaveTheRestOfTheRequestAlone)
{
    constexpr const char* range = "Invalid range as input";
    constexpr const char* byPlatform = "The value is not valid";
    const struct {
        const MOX_PropertyDesc& property;
        Value wanted;
        const char* error;
    } cases[] = {
        {P(ISTRUNKABLE), 2, "invalid parameter"},
        {P(PORTADDRESS), 0x2000020, "Invalid range."},
        {P(PORTADDRESS), 0x1000300, "The address is taken. The area 0x0300 is assigned to port 3"},
        {P(NPIVLOGINLIMIT), 256, "A port takes 1 to 255 logins"},
        {P(RATELIMITREST), 1234, "Invalid speed as input"},
        {P(RATELIMIT), 1234, byPlatform},
        {P(CSCTLENABLEDREST), 2, range},
        {P(ISMIRRORPORTREST), 2, range},
        {P(ISPORTNONDFEENABLED), 2, range},
        {P(ISPORTFEC10G16G), -1, range},
        {P(CREDITRECOVERY), 2, range},
        {P(PADEVENT), 32, byPlatform},
        {P(OCTETSPEEDCOMBOREST), 0, byPlatform},
        {P(LOSTOVMODESTR), "Enabled-All", byPlatform},
        {P(FABRICZONESERVERACCESS), "all", byPlatform},
        {P(ISAPPHDRREST), 1, "This port cannot add application headers"},
    };
    for (const auto& [property, wanted, error] : cases) {
        tarix::reset();
        EXPECT_EQ(propertyError(*change("0/5", {{property, wanted}, {P(CLEANADDRESS), 1}}), property), error)
            << property.name;
        EXPECT_EQ(value("0/5", P(CLEANADDRESS)), "1") << property.name;
    }
    tarix::fail("portCfgSetNPIVPort", -16);
    EXPECT_NE(propertyError(*change("0/5", {{P(ISNPIVENABLED), 0}, {P(CREDITRECOVERY), 0}}), P(ISNPIVENABLED)), "");
    EXPECT_EQ(value("0/5", P(CREDITRECOVERY)), "0");

    expectChange("0/16", {{P(PORTPEERBEACON), 1}});
    EXPECT_EQ(errorOfChange("0/17", P(PORTBEACON), 1), "The peer beacon of port 16 is on");
}

TEST_F(PortPropertiesTest, OnlyARefusedReasonEndsTheSet)
{
    expectChange("0/6", {{P(PORTPELKDISABLEREASON), 40}});
    const struct {
        const char* port;
        const char* reason;
        std::string error;
    } cases[] = {
        {"0/5", "spare", "port not disabled."},
        {"0/6", "spare", "system defined disable reason cannot be changed."},
        {"0/28", "seventeen letters", "invalid length for disable reason."},
        {"0/28", "spare", ""},
    };
    for (const auto& [port, reason, error] : cases) {
        const auto object = change(port, {{P(FILLWORD), 2}, {P(PORTDISABLEREASON), reason}});
        EXPECT_EQ(propertyError(*object, P(PORTDISABLEREASON)), error);
        EXPECT_EQ(value(port, P(FILLWORD)), error.empty() ? "2" : "0");
    }
    expectChange("0/8", {{P(REQUESTEDSTATE), 6}, {P(PORTDISABLEREASON), "Nonessential"}}); // begins like "None"
    EXPECT_EQ(value("0/8", P(PORTDISABLEREASON)), "Nonessential");
}

TEST_F(PortPropertiesTest, ChangesHaveConsequences)
{
    const auto& state = P(OPERATIONALSTATUSSTR);
    expectChange("0/20", {{P(ISEPORTDISABLED), 1}});
    expectChange("0/16", {{P(REQUESTEDSTATE), 6}});
    expectValues({{"0/20", state, "offline"}, {"0/16", P(TRUNKED), "0"}, {"0/17", P(TRUNKMASTER), "17"}});
    expectChange("0/20", {{P(EPORTDISABLE), 0}});
    expectChange("0/16", {{P(REQUESTEDSTATE), 2}});
    expectValues({{"0/20", state, "online"}, {"0/16", P(TRUNKMASTER), "17"}});
    expectChange("0/17", {{P(ISTRUNKABLE), 0}});
    expectValues({{"0/17", state, "online"}, {"0/17", P(TRUNKED), "0"}, {"0/16", P(TRUNKMASTER), "16"}});

    expectChange("0/1", {{P(ISNPIVENABLED), 1}});
    EXPECT_EQ(record(1).transitions, 0u);
    expectChange("0/1", {{P(ISNPIVENABLED), 0}});
    EXPECT_EQ(record(1).transitions, 2u);

    tarix::currentSwitch()->part<tarix::Ficon>().managed = true;
    expectChange("0/2", {{P(PORTPELKDISABLEREASON), 40}});
    expectChange("0/20", {{P(PORTCFGCOMPRESS), 1}, {P(PORTDECOM), 1}});
    EXPECT_EQ(tarix::journal(tarix::Event::Sent),
              (std::vector<std::string>{"ficu notice 1 2 40 2", "flow filters 20 on", "ficu notice 2 1 -1 20"}));
    EXPECT_EQ(value("0/20", P(ISPERSISTENTLYDISABLED)), "1");
}

TEST_F(PortPropertiesTest, PortsWithSeveralAreas)
{
    auto& addressing = tarix::model().part<tarix::AreaAddressing>();
    addressing.isDynamic = true;
    expectChange("0/5", {{P(PORTADDRESS), 0x1018000}});
    expectValues({
        {"0/5", P(BOUNDADDRESSLIST),
         "bound-address=0x8000;bound-address=0x8040;bound-address=0x8080;bound-address=0x80c0;"},
        {"0/5", P(USERBOUNDENABLED), "1"},
        {"0/6", P(USERBOUNDENABLED), "0"},
    });
    addressing.has8Bits = true;
    expectValues({{"0/5", P(BOUNDADDRESSLIST), "bound-address=0x8000;"}, {"0/5", P(ADDRESSBINDINGMODE), "8-bit"}});

    tarix::fail("fportGetBaseAreaPidCount", -22);
    const auto port = read("0/5", {&P(BOUNDADDRESSLIST), &P(LOCATION)});
    EXPECT_EQ(propertyError(*port, P(BOUNDADDRESSLIST)), "Internal error, please try after sometime");
    EXPECT_EQ(valueIn(*port, P(LOCATION)), "");
}

// The first call for each table fails. A second one would succeed, and show in the last row.
TEST_F(PortPropertiesTest, TablesOfTheSwitchAreFetchedOnce)
{
    model(63).part<tarix::PortSettings>().latency = 2;
    EXPECT_EQ(value("0/63", P(PORTFPISTATE)), "FPIState=2;");
    for (const char* call : {"getSamData", "hwMsGetHwHealthData", "md_get_ports_latency"})
        tarix::fail(call, -7);
    const auto ports = allPorts();
    EXPECT_EQ(valueIn(*ports.at(63), P(HEALTHSTATE)), "Unmonitored");
    EXPECT_EQ(valueIn(*ports.at(63), P(HEALTH)), "Monitoring error -7");
    EXPECT_EQ(valueIn(*ports.at(63), P(PORTFPISTATE)), "FPIState=0;");
}

TEST_F(BaseSwitchPortTest, MembersOfAnFPortTrunk)
{
    enter(1);
    expectValues({{"1/29", P(TRUNKMASTER), "65535"}, {"1/29", P(TRUNKED), "0"}});
    EXPECT_EQ(propertyError(*read("1/29", {&P(TRUNKMASTER)}), P(TRUNKMASTER)), "");
}

TEST_F(BaseSwitchPortTest, ExPortsTellOfTheirFabrics)
{
    useRest();
    expectValues({
        {"2/20", P(PORTTYPESTR), "ex-port"},
        {"2/20", P(EXPORTEDGEFABRICID), "50"},
        {"2/24", P(NEIGHBORFABRICNAME), "fabric60"},
        {"2/20", P(DESTFABPRINCIPALWWN), "10:00:02:0a:0b:00:03:32"},
        {"2/20", P(NBRSWITCHIPV4), "198.51.100.50"},
        {"2/20", P(NBRSWITCHIPV6), "2001:db8::32"},
        {"2/20", P(NEIGHBORSWITCHNAME), "edge50"},
        {"2/20", P(NEIGHBORPORTINDEX), "68"},
        {"2/20", P(NEIGHBOR), "wwn=20:44:02:0a:0b:00:03:32;"},
        {"2/20", P(EXPORTPIDFORMAT), "1"},
        {"2/20", P(SEGMENTATION_REASON), "-"},
    });
    expectChange("2/20", {{P(EXPORTEDGEDOMAINID), 161},
                          {P(EXPORTRATOV), 9000},
                          {P(EXPORTEDTOV), 1500},
                          {P(EXPORTPIDFORMAT), 0x800},
                          {P(EXPORTINTEROPMODE), 2},
                          {P(EXPORTNEGOTIATEFABRICPARAM), 0},
                          {P(FCROUTERPORTCOST), 10'000}});
    expectValues({
        {"2/20", P(EXPORTEDGEDOMAINID), "161"},
        {"2/20", P(EXPORTRATOV), "9000"},
        {"2/20", P(EXPORTEDTOV), "1500"},
        {"2/20", P(EXPORTPIDFORMAT), "2"},
        {"2/20", P(EXPORTINTEROPMODE), "2"},
        {"2/20", P(EXPORTNEGOTIATEFABRICPARAM), "0"},
        {"2/20", P(FCRROUTERPORTCOST), "10000"},
        {"2/20", P(EXPORTFABRICID), "50"},
    });
    expectChange("2/20", {{P(EXPORTPIDFORMAT), 1}}); // as a Get shows it
    expectValues({{"2/20", P(EXPORTPIDFORMAT), "1"}});

    tarix::fail("isw_get_ex_cfg", -7); // not called by an enumeration, which reads the whole table
    EXPECT_EQ(valueIn(*allPorts().at(8), P(EXPORTEDGEFABRICID)), "60");
    EXPECT_EQ(propertyError(*read("2/20", {&P(EXPORTRATOV)}), P(EXPORTRATOV)), "FC router error -7");
}

TEST_F(BaseSwitchPortTest, EveryPropertyHasAValueOnSomePort)
{
    useRest();
    std::set<std::string> all;
    std::set<std::string> withValue;
    const auto look = [&] {
        for (const auto& port : allPorts()) {
            for (const auto& property : port->properties) {
                all.insert(property->id->name);
                EXPECT_EQ(port->errorOf(property.get()), nullptr) << property->id->name;
                if (!property->unsupported)
                    withValue.insert(property->id->name);
            }
        }
    };
    look();
    tarix::reset();
    enter(0);
    look();
    EXPECT_EQ(all.size(), 235u);
    std::erase_if(all, [&](const std::string& name) { return withValue.contains(name); });
    EXPECT_EQ(all, std::set<std::string>{});
}

TEST(SegmentationTexts, ReasonsAndTheirDetails)
{
    const struct {
        uint32_t reason;
        uint32_t detail;
        std::string text;
    } cases[] = {
        {2, 0, "(incompatible)"},           {2, 35, R"(("Tachyon compatibility mode" incompatible))"},
        {2, 63, "(Unknown incompat)"},      {20, 0, "(ESC mismatch, Unknown)"},
        {20, 6, "(ESC mismatch, Unknown)"}, {10, 2, "(ESA - SCC policy mismatch)"},
        {3, 9, "(domain overlap)"},         {5, 0, ""},
    };
    for (const auto& [reason, detail, text] : cases) {
        char buffer[64] = "> ";
        EXPECT_EQ(segReasonPrt(detail << 16 | reason, buffer, 2, sizeof buffer), 2 + std::ssize(text));
        EXPECT_EQ(buffer, "> " + text);
    }
    char small[6] = "";
    EXPECT_EQ(segReasonPrt(1, small, 0, sizeof small), 10);
    EXPECT_STREQ(small, "(loop");
}

} // namespace
