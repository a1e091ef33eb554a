#include <mox/agents.h>
#include <mox/keys.h>
#include <mox/classes/ports_fc_port.h>

#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tarix/md.h"
#include "tarix/port.h"
#include "tarix/port_config.h"
#include "tests/documents.h"
#include "tests/providers/ports/fc_port_test.h"
#include "tarix/standin/ports/trunks.h"
#include "tarix/standin/ports/settings.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& nameId = ZORVANT_SWITCHFCPORT_PORTNAME_ID;
const auto& typeId = ZORVANT_SWITCHFCPORT_PORTTYPESTR_ID;
const auto& deviceId = ZORVANT_SWITCHFCPORT_DEVICEID_ID;
const auto& slotPortId = ZORVANT_SWITCHFCPORT_SLOTPORT_ID;

class FixedPortTest : public FcPortTest<SwitchTest> {
protected:
    std::string errorOfGet(MOX_Instance& object)
    {
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, &object), MOX_SUCCESS, "");
        return textOfError(object.objectError);
    }

    std::vector<InstancePtr> list(MOX_InstanceList ports)
    {
        std::vector<InstancePtr> owned;
        for (auto* port = ports; port && *port; ++port)
            owned.emplace_back(*port);
        free(ports);
        return owned;
    }
};

using ChassisPortTest = FcPortTest<ChassisTest>;

TEST_F(FixedPortTest, KeysAreChecked)
{
    const struct {
        const char* deviceId;
        const char* slotPort;
        const char* error;
        const char* restError;
    } cases[] = {
        {"", "0/3", "DEVICEID property is empty", ""}, // REST accepts it, as streamed rows have both keys
        {nullptr, "", "SLOTPORT property is empty", "key resource is empty"},
        {nullptr, "3/", "SLOTPORT incorrect format", "key resource is in incorrect format"},
        {nullptr, "a/1", "SLOTPORT incorrect format", "key resource is in incorrect format"},
        {nullptr, nullptr, "missing key property", "missing key property"},
        {nullptr, "0/64", "invalid port number.", "invalid port number."},
        {"20:00:00:00:00:00:00:09", "0/3", "invalid port number.", "invalid port number."},
        {"no WWN", nullptr, "invalid port number.", "invalid port number."},
    };
    for (const uint32_t flags : {0, int{MOX_SESSION_REST}}) {
        session.flags = flags;
        for (const auto& [device, slotPort, error, restError] : cases) {
            auto object = this->object(ZORVANT_SWITCHFCPORT_ID);
            if (device)
                set(&session, *object, deviceId, device);
            if (slotPort)
                set(&session, *object, slotPortId, slotPort);
            const std::string expected = flags ? restError : error;
            EXPECT_EQ(errorOfGet(*object), expected.empty() ? "invalid port number." : expected) << (slotPort ?: "");
        }
    }
    auto request = object(ZORVANT_SWITCHFCPORT_ID);
    request->restOperation = 16;
    set(&session, *request, deviceId, "20:03:02:0a:0b:00:01:00");
    EXPECT_EQ(errorOfGet(*request), "missing key resource");
}

TEST_F(FixedPortTest, ANeighboursPortIsNotTheOneOfItsNumber)
{
    const auto farEnd = model(16).neighbourPort;
    ASSERT_EQ(getPortByPWWN(farEnd.data()), 16);
    auto request = object(ZORVANT_SWITCHFCPORT_ID);
    set(&session, *request, deviceId, wwnText(farEnd.data()));
    set(&session, *request, ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID, 6);
    EXPECT_RESULT(MOX_SetInstance(&session, request.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(request->objectError), "invalid port number.");
    EXPECT_EQ(value("0/16", ZORVANT_SWITCHFCPORT_OPERATIONALSTATUSSTR_ID), "online");
}

TEST_F(FixedPortTest, BothNamesMeanOnePort)
{
    auto object = this->object(ZORVANT_SWITCHFCPORT_ID);
    set(&session, *object, deviceId, "20:0A:02:0A:0B:00:01:00");
    property(&session, *object, slotPortId);
    property(&session, *object, ZORVANT_SWITCHFCPORT_PORTNUMBER_ID);
    EXPECT_EQ(errorOfGet(*object), "");
    EXPECT_EQ(valueIn(*object, slotPortId), "0/10");
    EXPECT_EQ(valueIn(*object, ZORVANT_SWITCHFCPORT_PORTNUMBER_ID), "10");
    EXPECT_EQ(valueIn(*object, deviceId), "20:0A:02:0A:0B:00:01:00");

    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("0/10", deviceId), "20:0a:02:0a:0b:00:01:00");
    EXPECT_EQ(value("0/10", ZORVANT_SWITCHFCPORT_SYSTEMNAME_ID), "10:00:02:0a:0b:00:01:00");
}

TEST_F(FixedPortTest, KeysCanBeUsedForRequests)
{
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out), MOX_SUCCESS, "");
    const auto ports = list(out);
    ASSERT_EQ(ports.size(), 64u);
    property(&session, *ports[17], slotPortId);
    EXPECT_EQ(errorOfGet(*ports[17]), "");
    EXPECT_EQ(valueIn(*ports[17], slotPortId), "0/17");

    PortLatencies* latencies = nullptr;
    model(5).part<tarix::PortSettings>().latency = 2;
    EXPECT_EQ(getFPIState(&latencies), 0);
    EXPECT_EQ(latencies->count, 1);
    EXPECT_EQ(latencies->ports[0].port, 5);
    EXPECT_EQ(getFPIState(&latencies), -1);
    free(latencies);
}

TEST_F(FixedPortTest, EveryRowShowsItsOwnPort)
{
    model(0).name = "first";
    record(0).attributes = PortRecord::ICL;
    model(1).name.clear();
    record(1).attributes = 0;
    tarix::fail("portGetName", 2); // for the first port; the others must not show it
    session.flags = MOX_SESSION_STREAM;
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out), MOX_SUCCESS, "");
    EXPECT_EQ(out, nullptr);
    EXPECT_NE(takeStreamedReply().find("0/63"), std::string::npos);

    session.flags = MOX_SESSION_STREAM | MOX_SESSION_COLLECT;
    tarix::fail("portGetName", 2);
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out), MOX_SUCCESS, "");
    const auto collected = list(session.collected.items);
    session.collected = {};

    session.flags = MOX_SESSION_REST;
    tarix::fail("portGetName", 2);
    EXPECT_RESULT(MOX_EnumerateInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out), MOX_SUCCESS, "");
    const auto listed = list(out);

    for (const auto* ports : {&collected, &listed}) {
        ASSERT_EQ(ports->size(), 64u);
        const auto& first = *(*ports)[0];
        const auto& second = *(*ports)[1];
        EXPECT_EQ(valueIn(first, typeId), "icl-port");
        EXPECT_NE(propertyError(first, nameId), "");
        EXPECT_EQ(valueIn(second, typeId), "f-port");
        EXPECT_EQ(valueIn(second, nameId), "");
        EXPECT_EQ(propertyError(second, nameId), "");
        EXPECT_EQ(valueIn(second, deviceId), "20:01:02:0a:0b:00:01:00");
        EXPECT_EQ(valueIn(second, ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID), "-");
    }
}

TEST_F(FixedPortTest, APortThatCannotBeReadIsListedByItsKeys)
{
    record(5).kind = PortRecord::EX_PORT;
    auto selection = object(ZORVANT_SWITCHFCPORT_ID);
    property(&session, *selection, typeId);
    session.flags = MOX_SESSION_REST;
    for (const bool isSelected : {false, true}) {
        tarix::fail("isw_get_routes", -5);
        MOX_InstanceList out = nullptr;
        const auto* id = &ZORVANT_SWITCHFCPORT_ID;
        EXPECT_RESULT(isSelected ? MOX_EnumerateSelectedInstances(&session, id, wwn, &out, selection.get())
                                 : MOX_EnumerateInstances(&session, id, wwn, &out),
                      MOX_SUCCESS, "");
        const auto ports = list(out);
        ASSERT_EQ(ports.size(), 64u);
        EXPECT_EQ(textOfError(ports[5]->operationError), "FC Router daemon is not running");
        EXPECT_EQ(valueIn(*ports[5], deviceId), "20:05:02:0a:0b:00:01:00");
        EXPECT_EQ(valueIn(*ports[5], slotPortId), isSelected ? "-" : "0/5");
    }
}

TEST_F(FixedPortTest, ASwitchWithoutPortsHasAnEmptyList)
{
    for (int port = 0; port < 64; ++port)
        tarix::movePort(port, -1);
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    EXPECT_NE(send(R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": "EnumerateInstances",
        "classname": "fibrechannel", "class": {"fibrechannel": {}}}})")
                  .find(R"("fibrechannel": [])"),
              std::string::npos);
}

TEST_F(FixedPortTest, SelectedPropertiesOfAllPorts)
{
    auto selection = object(ZORVANT_SWITCHFCPORT_ID);
    property(&session, *selection, typeId);
    MOX_InstanceList out = nullptr;
    EXPECT_RESULT(MOX_EnumerateSelectedInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &out, selection.get()),
                  MOX_SUCCESS, "");
    const auto ports = list(out);
    ASSERT_EQ(ports.size(), 64u);
    EXPECT_EQ(valueIn(*ports[16], typeId), "e-port");
    EXPECT_EQ(valueIn(*ports[16], deviceId), "20:10:02:0a:0b:00:01:00");
    EXPECT_EQ(mox_getNumberOfProperties(ports[16].get()), 5);
}

TEST_F(FixedPortTest, TypesOfPorts)
{
    using Record = PortRecord;
    constexpr uint32_t active = Record::VALID | Record::ACTIVE;
    const struct {
        uint32_t flags;
        uint32_t kind;
        uint32_t attributes;
        PortBits setting;
        const char* type;
    } cases[] = {
        {active, Record::E_PORT, 0, {}, "e-port"},
        {active, Record::E_PORT, Record::VE_PORT, {}, "ve-port"},
        {active, Record::E_PORT, 0x1000, {}, "ve-port"},
        {active, Record::E_PORT, Record::ICL, {}, "icl-port"},
        {active, Record::E_PORT, 0, PortConfig::mirror, "mirror-port"},
        {active, Record::E_PORT, 0, PortConfig::dport, "d-port"},
        {active, Record::E_PORT, 0, PortConfig::analytics, "af-port"},
        {active, Record::F_PORT, 0, {}, "f-port"},
        {active, Record::F_PORT, 0, PortConfig::sim, "sim-port"},
        {active | Record::NOT_F_PORT, Record::F_PORT, 0, {}, "unknown-port"},
        {active | Record::NOT_F_PORT, Record::F_PORT | Record::F_TRUNK_MEMBER, 0, {}, "f-port"},
        {active, Record::EX_PORT | Record::E_PORT, 0, {}, "ex-port"},
        {active, Record::L_PORT | Record::F_PORT, 0, {}, "l-port"},
        {active, Record::G_PORT, 0, {}, "g-port"},
        {active, Record::U_PORT, 0, {}, "universal-port"},
        {active, Record::AE_PORT, 0, {}, "ae-port"},
        {active, Record::ETHERNET, 0, {}, "ethernet-port"},
        {active, 0, 0, {}, "unknown-port"},
        {Record::VALID, Record::F_PORT, 0, {}, "universal-port"},
        {Record::VALID, Record::F_PORT, 0, PortConfig::dport, "d-port"},
        {Record::VALID, Record::ENCRYPTION_RESERVED, 0, {}, "encryption-support-port"},
    };
    for (const auto& [flags, kind, attributes, setting, type] : cases) {
        record(5).flags = flags;
        record(5).kind = kind;
        record(5).attributes = attributes;
        model(5).configuration = {};
        model(5).configuration[setting.word] = setting.mask;
        EXPECT_EQ(value("0/5", typeId), type) << std::hex << kind;
    }
    model(5).configuration = {};
    record(5).flags = active;
    record(5).kind = PortRecord::E_PORT;
    model(5).loopback = true;
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_PORTTYPE_ID), "32768");

    model(5).configuration[PortConfig::nport.word] = PortConfig::nport.mask;
    EXPECT_EQ(value("0/5", typeId), "loopback-port");
    ASSERT_TRUE(writeFile("/etc/tarix/ag_platform.0", ""));
    EXPECT_EQ(value("0/5", typeId), "n-port");

    // A port channel is shown to REST clients only.
    tarix::addFcLag("channel1", {"0/5", "0/6"});
    EXPECT_EQ(value("0/5", typeId), "n-port");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("0/5", typeId), "fc-lag-port");
}

TEST_F(FixedPortTest, NamesAreCutAndEscapedOnce)
{
    const struct {
        std::string name;
        std::string read;
    } cases[] = {
        {std::string(200, 'x'), std::string(128, 'x')},
        {std::string(127, 'x') + "\u00e9t\u00e9", std::string(127, 'x')},
        {"a<b & c", "a<b & c"},
    };
    for (const auto& [name, read] : cases) {
        model(5).name = name;
        EXPECT_EQ(value("0/5", nameId), read);
    }
    const std::string xml = R"(<Request opcode="GetInstance" objectCount="1">
        <Class name="Zorvant_SwitchFCPort" majorVersion="1" minorVersion="3" propertyCount="2">
        <Property name="SlotPort" type="string"><Value>0/5</Value></Property>
        <Property name="PortName" type="string"><Value/></Property></Class></Request>)";
    EXPECT_NE(send(xml).find("<Value>a&lt;b &amp; c</Value>"), std::string::npos);
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    EXPECT_NE(send(R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": "GetInstance",
        "classname": "fibrechannel", "class": {"fibrechannel": {"name": "0/5", "user-friendly-name": ""}}}})")
                  .find(R"("user-friendly-name": "a<b & c")"),
              std::string::npos);

    tarix::fail("portGetName", -1);
    const auto port = read("0/5", {&nameId});
    EXPECT_EQ(propertyError(*port, nameId), "The port does not exist");
    EXPECT_EQ(valueIn(*port, nameId), "");
}

TEST_F(FixedPortTest, StatesOfPorts)
{
    const auto& status = ZORVANT_SWITCHFCPORT_OPERATIONALSTATUS_ID;
    const auto& enabled = ZORVANT_SWITCHFCPORT_ENABLEDSTATE_ID;
    const auto& physical = ZORVANT_SWITCHFCPORT_PHYSICALSTATE_ID;
    const struct {
        uint8_t state;
        const char* status;
        const char* enabledState;
        const char* physicalState;
    } cases[] = {{1, "2", "2", "7"}, {2, "3", "6", "5"}, {4, "6", "7", "5"}, {8, "5", "20", "8"}, {3, "0", "0", "5"}};
    for (const auto& [state, expectedStatus, expectedEnabled, expectedPhysical] : cases) {
        record(5).state = state;
        const auto port = read("0/5", {&status, &enabled, &physical});
        EXPECT_EQ(valueIn(*port, status), expectedStatus);
        EXPECT_EQ(valueIn(*port, enabled), expectedEnabled);
        EXPECT_EQ(valueIn(*port, physical), expectedPhysical);
    }
    record(5).state = PortRecord::ONLINE;

    const auto& request = ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID;
    const auto& text = ZORVANT_SWITCHFCPORT_PHYSICALSTATESTRING_ID;
    const auto& master = ZORVANT_SWITCHFCPORT_TRUNKMASTER_ID;
    EXPECT_EQ(value("0/28", request), "5");
    EXPECT_EQ(value("0/5", text), "Online");
    EXPECT_EQ(value("0/24", text), "No_Light");
    EXPECT_EQ(value("0/17", master), "16");
    EXPECT_EQ(value("0/5", master), "65535");
    tarix::fail("fportGetTMaster", -3);
    EXPECT_EQ(propertyError(*read("0/17", {&master}), master), "portGetTMaster failed");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("0/28", request), "6");
    EXPECT_EQ(value("0/5", request), "2");
    EXPECT_EQ(value("0/24", text), "no_light");
}

TEST_F(FixedPortTest, ExPortsAreReadWithTheirRouter)
{
    record(5).kind = PortRecord::EX_PORT;
    EXPECT_EQ(value("0/5", typeId), "ex-port");
    const struct {
        const char* call;
        int code;
        const char* error;
    } cases[] = {
        {"isw_get_routes", -5, "FC Router daemon is not running"},
        {"isw_get_routes", -7, "Error retrieving routers information"},
    };
    for (const auto& [call, code, error] : cases) {
        tarix::fail(call, code);
        const auto port = read("0/5", {&typeId});
        EXPECT_EQ(textOfError(port->operationError), error);
        EXPECT_EQ(valueIn(*port, typeId), "");
    }
    tarix::fail("isw_get_ex_cfg", -7);
    const auto port = read("0/5", {&typeId});
    EXPECT_EQ(textOfError(port->objectError), "FC router error -7");
    EXPECT_EQ(valueIn(*port, typeId), "ex-port");

    tarix::fail("isw_get_routes", -5);
    EXPECT_EQ(value("0/6", typeId), "f-port"); // needs no router
}

TEST_F(FixedPortTest, PlansForBuffersHaveToBePossible)
{
    const auto& buffers = ZORVANT_SWITCHFCPORT_PORTBUFFERS_ID;
    const auto plan = [&](const std::vector<MapEntry>& entries) {
        auto object = port("0/5");
        setMaps(property(&session, *object, buffers), entries);
        property(&session, *object, typeId);
        EXPECT_EQ(errorOfGet(*object), "");
        return object;
    };
    auto object = plan({{"portBufDistance", "100000"}});
    EXPECT_EQ(propertyError(*object, buffers), "These settings cannot be given together");
    EXPECT_EQ(valueIn(*object, typeId), "");
    object = plan({{"portBufDistance", "100"}, {"portBufSpeed", "4294967304"}});
    EXPECT_EQ(propertyError(*object, buffers), "These settings cannot be given together");
    object = plan({{"portBufDistance", "100"}, {"portBufSpeed", "8"}});
    EXPECT_EQ(valueIn(*object, typeId), "f-port");
    EXPECT_EQ(mapsOf(*find(*object, buffers)).size(), 2u);
    EXPECT_EQ(valueIn(*plan({}), typeId), "f-port");
}

TEST_F(FixedPortTest, EncryptionKeepsItsPortsFromRestClients)
{
    tarix::model().chassis.model = 162;
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(value("0/44", typeId), "universal-port");
    record(40).kind |= PortRecord::ENCRYPTION_RESERVED;
    EXPECT_EQ(textOfError(read("0/44", {&typeId})->objectError),
              "This request is not allowed on ports 44-47 reserved for Encryption Support");
    EXPECT_EQ(value("0/43", typeId), "universal-port");
    EXPECT_EQ(value("0/48", typeId), "universal-port");
    session.flags = 0;
    EXPECT_EQ(value("0/44", typeId), "universal-port");
}

TEST_F(ChassisPortTest, OnlyPortsOfTheLogicalSwitch)
{
    EXPECT_EQ(value("1/3", slotPortId), "1/3");
    EXPECT_EQ(textOfError(read("2/3", {&typeId})->objectError), "invalid port number.");
    record(3).attributes = PortRecord::HIDDEN;
    EXPECT_EQ(textOfError(read("1/3", {&typeId})->objectError), "invalid port number.");
}

} // namespace
