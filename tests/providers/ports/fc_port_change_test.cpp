#include "platform/system/settle.h"
#include "tarix/port.h"
#include "tarix/port_config.h"
#include "tests/providers/ports/fc_port_test.h"
#include <mox/classes/ports_fc_port.h>
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/fcr/router.h"
#include "tarix/standin/ports/settings.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& nameId = ZORVANT_SWITCHFCPORT_PORTNAME_ID;
const auto& requestedStateId = ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID;
const auto& isEnabledId = ZORVANT_SWITCHFCPORT_ENABLEDSTATEREST_ID;
const auto& persistentId = ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLED_ID;

// Port 5 is an enabled F-port, 28 a disabled one.
template <typename Fixture = SwitchTest>
class ChangeTest : public FcPortTest<Fixture> {
protected:
    ChangeTest() { settleAtOnce(); }

    bool isDisabled(int port) { return this->record(port).flags & PortRecord::DISABLED; }

    bool isSet(int port, PortBits bits)
    {
        return (this->model(port).configuration[bits.word] & bits.mask) == bits.mask;
    }

    std::vector<std::string> events() { return tarix::journal(tarix::Event::Raised); }
};
using FcPortChangeTest = ChangeTest<>;
using FcPortChassisTest = ChangeTest<ChassisTest>;

TEST_F(FcPortChangeTest, PortsAreNamed)
{
    change("0/5", {{nameId, "backup server"}});
    EXPECT_EQ(value("0/5", nameId), "backup server");
    EXPECT_EQ(tarix::journal(tarix::Event::Committed).size(), 1u);
    tarix::fail("configUpdate", -1); // the name would be gone after a restart
    EXPECT_EQ(textOfError(change("0/5", {{nameId, "backup server"}})->operationError), "configcommit failed");
    EXPECT_EQ(errorOfChange("0/5", nameId, std::string(200, 'x').c_str()), "The port configuration was not changed");
    EXPECT_EQ(value("0/5", nameId), "backup server");
}

TEST_F(FcPortChangeTest, PortsAreDisabledAndEnabled)
{
    change("0/5", {{requestedStateId, 6}});
    EXPECT_TRUE(isDisabled(5));
    change("0/5", {{requestedStateId, 2}});
    EXPECT_FALSE(isDisabled(5));
    EXPECT_EQ(errorOfChange("0/5", requestedStateId, 3), "invalid parameter");

    change("0/5", {{isEnabledId, 0}});
    EXPECT_EQ(value("0/5", isEnabledId), "0");
    change("0/5", {{isEnabledId, 1}});
    EXPECT_EQ(value("0/5", isEnabledId), "1");

    // The code for "nothing to change" counts as success for only one of the two properties.
    tarix::fail("portEnableAudit", 1, 2);
    EXPECT_EQ(errorOfChange("0/5", isEnabledId, 1), "");
    EXPECT_EQ(errorOfChange("0/5", requestedStateId, 2), "Port Enable Failed");
    tarix::fail("portDisableAudit", -1);
    EXPECT_EQ(errorOfChange("0/5", isEnabledId, 0), "The port does not exist or is persistently disabled");
}

TEST_F(FcPortChangeTest, EnablingForgetsTheUsersReason)
{
    model(28).part<tarix::PortSettings>().disableReason = "cable";
    change("0/28", {{isEnabledId, 1}});
    EXPECT_EQ(model(28).part<tarix::PortSettings>().disableReason, "cable"); // the port was disabled for another reason
    change("0/28", {{isEnabledId, 0}});
    record(28).disableReason = 228;
    tarix::fail("portEnableAudit", -1);
    change("0/28", {{isEnabledId, 1}});
    EXPECT_EQ(model(28).part<tarix::PortSettings>().disableReason, "cable");
    change("0/28", {{isEnabledId, 1}});
    EXPECT_EQ(model(28).part<tarix::PortSettings>().disableReason, "");
}

TEST_F(FcPortChangeTest, APortThatStaysDisabledKeepsTheReasonThatIsSentWithIt)
{
    const auto& reason = ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID;
    change("0/28", {{reason, "broken HBA"}});
    const std::initializer_list<Wanted> requests[] = {
        {{persistentId, 1}, {reason, "broken HBA"}}, {{persistentId, 0}, {isEnabledId, 0}, {reason, "broken HBA"}},
        {{reason, "broken HBA"}, {persistentId, 1}}, {{reason, "moved"}, {persistentId, 0}, {isEnabledId, 0}},
        {{persistentId, 1}, {reason, "spare"}},
    };
    for (const auto& request : requests) {
        const auto sent = change("0/28", request);
        EXPECT_TRUE(sent->propertyErrors.empty());
        EXPECT_EQ(value("0/28", reason), valueIn(*sent, reason));
        EXPECT_EQ(value("0/28", persistentId), valueIn(*sent, persistentId));
    }
    change("0/28", {{persistentId, 0}, {reason, "spare"}});
    EXPECT_FALSE(isDisabled(28));
    change("0/28", {{isEnabledId, 0}});
    EXPECT_EQ(value("0/28", reason), "None");
}

TEST_F(FcPortChangeTest, WhatIsSetBesideAResetIsSetEachTime)
{
    const auto& reset = ZORVANT_SWITCHFCPORT_ISPORTCFGDEFAULT_ID;
    const std::initializer_list<Wanted> requests[] = {
        {{reset, 1}, {ZORVANT_SWITCHFCPORT_RATELIMIT_ID, 400}},
        {{reset, 1}, {ZORVANT_SWITCHFCPORT_RSCNDISABLED_ID, 1}},
        {{reset, 1}, {ZORVANT_SWITCHFCPORT_OCTETSPEEDCOMBO_ID, 1}},
        {{ZORVANT_SWITCHFCPORT_FPORTBUFFERS_ID, 16}, {reset, 1}}, // whatever the order
        {{ZORVANT_SWITCHFCPORT_NPIVLOGINLIMIT_ID, 50}, {reset, 1}, {ZORVANT_SWITCHFCPORT_AUTOSENSE_ID, 1}},
    };
    for (const auto& request : requests) {
        const auto& other = *std::ranges::find_if(request, [&](auto& one) { return &one.descriptor != &reset; });
        for (int i = 0; i < 2; i++) {
            const auto sent = change("0/5", request);
            EXPECT_TRUE(sent->propertyErrors.empty()) << other.descriptor.name;
            EXPECT_EQ(value("0/5", other.descriptor), valueIn(*sent, other.descriptor)) << other.descriptor.name;
        }
    }
    change("0/5", {{persistentId, 1}});
    change("0/5", {{reset, 1}, {persistentId, 0}}); // an order, though the reset alone makes it read 0
    EXPECT_FALSE(isDisabled(5));

    // In a whole object, only the reset and what was edited beside it are orders.
    change("0/5", {{ZORVANT_SWITCHFCPORT_LOSTOVMODE_ID, 1},
                   {ZORVANT_SWITCHFCPORT_ISTRUNKABLE_ID, 0},
                   {ZORVANT_SWITCHFCPORT_SPEED_ID, 8'000'000'000}});
    const auto whole = port("0/5");
    EXPECT_RESULT(MOX_AddAllProperties(&session, whole.get()), MOX_SUCCESS, "");
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, whole.get()), MOX_SUCCESS, "");
    set(&session, *whole, reset, 1);
    set(&session, *whole, ZORVANT_SWITCHFCPORT_NPIVLOGINLIMIT_ID, 50);
    EXPECT_RESULT(MOX_SetInstance(&session, whole.get(), wwn), MOX_SUCCESS, "");
    EXPECT_TRUE(whole->propertyErrors.empty());
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_LOSTOVMODE_ID), "0");
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISTRUNKABLE_ID), "1");
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_AUTOSENSE_ID), "1");
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_NPIVLOGINLIMIT_ID), "50");
}

TEST_F(FcPortChassisTest, WhatAPortLacksIsTakenBackAsItReads)
{
    const auto& npiv = ZORVANT_SWITCHFCPORT_ISNPIVENABLED_ID;
    const auto& compression = ZORVANT_SWITCHFCPORT_PORTCFGCOMPRESS_ID;
    EXPECT_EQ(propertyError(*change("1/15", {{npiv, 0}, {nameId, "link"}}), npiv), "");
    EXPECT_EQ(propertyError(*change("1/2", {{compression, 0}, {nameId, "server"}}), compression), "");
    EXPECT_NE(errorOfChange("1/15", npiv, 0), "");
    EXPECT_NE(errorOfChange("1/2", compression, 1), "");
}

TEST_F(FcPortChangeTest, PersistentDisablingLasts)
{
    change("0/5", {{persistentId, 1}});
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2_ID), "1");
    EXPECT_NE(errorOfChange("0/5", requestedStateId, 2), "");
    tarix::currentSwitch()->part<tarix::Ficon>().managed = true;
    EXPECT_EQ(errorOfChange("0/5", persistentId, 1), "");
    EXPECT_EQ(errorOfChange("0/5", persistentId, 0),
              "Persistent enable option is not allowed in FMS Mode.Please use Port enable option instead.");
    change("0/5", {{isEnabledId, 1}});
    EXPECT_FALSE(isDisabled(5));
    EXPECT_EQ(errorOfChange("0/5", persistentId, 0), "");
    EXPECT_EQ(errorOfChange("0/5", persistentId, 1),
              "Persistent disable option is not allowed in FMS Mode.Please use Port Disable option instead.");
}

TEST_F(FcPortChangeTest, WholeRequestsAreRefused)
{
    const auto refusal = [&](const char* slotPort, std::initializer_list<Wanted> wanted) {
        const auto object = change(slotPort, wanted);
        EXPECT_EQ(value("0/5", nameId), "port5");
        return textOfError(object->objectError);
    };
    const auto& tdz = ZORVANT_SWITCHFCPORT_PORTTDZ_ID;
    const auto& tdzV2 = ZORVANT_SWITCHFCPORT_PORTTDZV2_ID;
    const auto& recovery = ZORVANT_SWITCHFCPORT_CREDITRECOVERY_ID;
    const auto& recoveryV2 = ZORVANT_SWITCHFCPORT_CREDITRECOVERYV2_ID;
    EXPECT_EQ(refusal("0/5", {{nameId, "x"}, {recovery, 0}, {recoveryV2, 1}, {tdz, 1}, {tdzV2, 0}}),
              "Conflicting Target Driven Zoning configuration."); // comes first in the provider's table
    EXPECT_EQ(refusal("0/5", {{recovery, 2}, {recoveryV2, 1}}), "");
    tarix::fail("fportGetCfgBm", -1);
    EXPECT_EQ(refusal("0/5", {{nameId, "x"}}), "portGetCfgBm failed.");
    tarix::environment().adminDomain = 7;
    EXPECT_EQ(refusal("0/5", {{nameId, "x"}}), "input parameters failed ad check.");
    tarix::environment().adminDomain = 0;

    record(5).flags = 0;
    EXPECT_EQ(textOfError(change("0/5", {{nameId, "x"}})->objectError), "invalid port number.");
    const auto& force = ZORVANT_SWITCHFCPORT_FORCE_ID;
    EXPECT_EQ(textOfError(change("0/5", {{nameId, "x"}, {force, 1}})->objectError), "");
    EXPECT_EQ(model(5).name, "x");
    EXPECT_EQ(textOfError(change("9/9", {{nameId, "x"}, {force, 1}})->objectError), "invalid port number.");
}

TEST_F(FcPortChassisTest, ForceStaysWithinTheLogicalSwitch)
{
    const auto& force = ZORVANT_SWITCHFCPORT_FORCE_ID;
    const int foreign = fchassisUserPortNumber(2, 0, 0);
    const std::string name = model(foreign).name;
    const auto object = change("2/0", {{force, 1}, {nameId, "x"}, {isEnabledId, 0}});
    EXPECT_EQ(textOfError(object->objectError), "invalid port number.");
    EXPECT_EQ(model(foreign).name, name);
    EXPECT_FALSE(isDisabled(foreign));
}

TEST_F(FcPortChangeTest, WhatIsWrittenBackChangesNothing)
{
    session.flags = MOX_SESSION_REST;
    const auto& persistentV2 = ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2_ID;
    change("0/28", {{isEnabledId, 0}, {persistentV2, 0}});
    EXPECT_TRUE(isDisabled(28));
    change("0/28", {{persistentId, 1}});
    change("0/28", {{isEnabledId, 0}, {persistentV2, 0}}); // no longer persistently disabled, but still disabled
    EXPECT_EQ(value("0/28", persistentV2), "0");
    EXPECT_TRUE(isDisabled(28));

    change("0/5", {{ZORVANT_SWITCHFCPORT_ISPORTFEC10G16GV2_ID, 1}});
    change("0/5", {{ZORVANT_SWITCHFCPORT_ISPORTNONDFEENABLED_ID, 0}});
    EXPECT_EQ(record(5).transitions, 0u); // the link stays up
}

// Clients read the whole port, edit some values and send it back.
TEST_F(FcPortChangeTest, OnlyEditedStatesCount)
{
    session.flags = MOX_SESSION_REST;
    const auto& persistentV2 = ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2_ID;
    change("0/5", {{requestedStateId, 6}, {isEnabledId, 1}});
    EXPECT_TRUE(isDisabled(5));
    change("0/5", {{persistentV2, 0}, {nameId, "x"}});
    EXPECT_TRUE(isDisabled(5));
    const auto enabled = change("0/5", {{isEnabledId, 1}, {ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID, "None"}});
    EXPECT_EQ(propertyError(*enabled, ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID), "");
    EXPECT_FALSE(isDisabled(5));
    change("0/5", {{persistentV2, 1}, {isEnabledId, 1}, {requestedStateId, 2}});
    EXPECT_EQ(value("0/5", persistentV2), "1");
    change("0/5", {{persistentV2, 0}, {isEnabledId, 1}, {requestedStateId, 6}});
    EXPECT_FALSE(isDisabled(5));
    session.flags = 0;
    change("0/5", {{isEnabledId, 0}});
    change("0/5", {{ZORVANT_SWITCHFCPORT_FORCE_ID, 1}, {persistentId, 0}}); // `force` is no value of the port
    EXPECT_FALSE(isDisabled(5));
}

TEST_F(FcPortChangeTest, OneValueOfAWholePortIsEdited)
{
    const auto& distance = ZORVANT_SWITCHFCPORT_ESTIMATEDDISTANCE_ID;
    const auto& distanceMode = ZORVANT_SWITCHFCPORT_LINKDISTANCE_ID;
    const auto& distanceCredits = ZORVANT_SWITCHFCPORT_CONFIGUREDDESIREDBBCREDITS_ID;
    const auto& frameSize = ZORVANT_SWITCHFCPORT_FRAMESIZE_ID;
    const struct {
        const MOX_PropertyDesc& property;
        int64_t wanted;
        std::initializer_list<Wanted> before = {};
    } edits[] = {
        {ZORVANT_SWITCHFCPORT_RATELIMIT_ID, 400},
        {ZORVANT_SWITCHFCPORT_RATELIMITREST_ID, 400},
        {ZORVANT_SWITCHFCPORT_NPIVLOGINLIMIT_ID, 100},
        {ZORVANT_SWITCHFCPORT_NPIVLOGINLIMITREST_ID, 100},
        {ZORVANT_SWITCHFCPORT_CSCTLENABLED_ID, 1},
        {ZORVANT_SWITCHFCPORT_EPORTDISABLE_ID, 1},
        {ZORVANT_SWITCHFCPORT_EPORTCREDITS_ID, 12},
        {ZORVANT_SWITCHFCPORT_ISPORTFECENABLED_ID, 1, {{ZORVANT_SWITCHFCPORT_ISPORTFEC10G16G_ID, 0}}},
        {isEnabledId, 0},
        {ZORVANT_SWITCHFCPORT_AUTOSENSE_ID, 1, {{ZORVANT_SWITCHFCPORT_SPEED_ID, 16'000'000'000}}},
        {distanceMode, 3},
        {distanceMode, 3, {{distanceMode, 6}, {distance, 50}}},
        {distance, 60, {{distanceMode, 6}, {distance, 50}, {frameSize, 1024}}},
        {distanceMode, 5, {{distanceMode, 6}, {distanceCredits, 100}}},
        {frameSize, 512, {{distanceMode, 6}, {distance, 50}, {frameSize, 1024}}},
        {ZORVANT_SWITCHFCPORT_FAULTDELAY_ID, 0, {{distanceMode, 6}, {distanceCredits, 100}}},
    };
    for (const auto& [property, wanted, before] : edits) {
        SCOPED_TRACE(property.name);
        tarix::reset();
        if (before.size() != 0)
            change("0/5", before);
        const auto distanceBefore = value("0/5", distanceCredits);
        const auto whole = port("0/5");
        EXPECT_RESULT(MOX_AddAllProperties(&session, whole.get()), MOX_SUCCESS, "");
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, whole.get()), MOX_SUCCESS, "");
        set(&session, *whole, property, wanted);
        EXPECT_RESULT(MOX_SetInstance(&session, whole.get(), wwn), MOX_SUCCESS, "");
        EXPECT_EQ(textOfError(whole->objectError), "");
        for (const auto& [refused, error] : whole->propertyErrors)
            ADD_FAILURE() << refused->id->name << ": " << textOfError(error);
        EXPECT_EQ(value("0/5", property), std::to_string(wanted));
        EXPECT_EQ(value("0/5", distanceCredits), distanceBefore);
        EXPECT_EQ(value("0/5", persistentId), "0");
        EXPECT_EQ(isDisabled(5), &property == &isEnabledId);
    }
}

// A change that fails is reported, and the same request completes it later.
TEST_F(FcPortChangeTest, AFailureIsReportedAndItsRepeatDoesTheRest)
{
    const auto& correction = ZORVANT_SWITCHFCPORT_ISPORTFEC10G16G_ID;
    const auto& fencedForGood = ZORVANT_SWITCHFCPORT_PORTPELKPERSISTENTDISABLEREASON_ID;
    const struct {
        const char* call;
        const MOX_PropertyDesc& property;
        std::variant<int64_t, const char*> wanted;
        const char* port = "0/5";
        uint32_t transitions = 0;
    } cases[] = {
        {"fportPersistentlyDisabled", persistentId, 1, "0/5", 1},
        {"fportPersistentlyDisabled", persistentId, 0, "0/28", 1},
        {"fportDisabled", ZORVANT_SWITCHFCPORT_PORTPELKDISABLEREASON_ID, 40, "0/5", 1},
        {"fportDisabled", ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID, "moved", "0/28"},
        {"fportGetDisableReasonStr", ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID, "moved", "0/28"},
        {"fportDoDisable", fencedForGood, 41, "0/5", 1},
        {"fportCfgDoPersistentDisableReasonSet", fencedForGood, 41, "0/5", 1},
        {"portcfg_commit", fencedForGood, 41, "0/5", 1},
        {"fportDisabled", correction, 0, "0/5", 2},
        {"fportDoDisable", correction, 0, "0/5", 2},
        {"fportDoDisable", ZORVANT_SWITCHFCPORT_ISPORTNONDFEENABLED_ID, 1, "0/5", 2},
        {"fportDoDisable", ZORVANT_SWITCHFCPORT_ISNPIVENABLED_ID, 0, "0/5", 2},
        {"dport_enable_disable", ZORVANT_SWITCHFCPORT_DPORTCFG_ID, 1},
        {"fportGetDistance", ZORVANT_SWITCHFCPORT_LINKDISTANCE_ID, 2},
    };
    const auto isRefused = [](const MOX_Instance& object) {
        return holdsError(object.operationError) || !object.propertyErrors.empty();
    };
    for (const auto& [call, property, wanted, port, transitions] : cases) {
        SCOPED_TRACE(format("%s, %s", property.name, call));
        tarix::reset();
        tarix::fail(call, -7);
        EXPECT_TRUE(isRefused(*change(port, {{property, wanted}})));
        const auto done = change(port, {{property, wanted}});
        EXPECT_FALSE(isRefused(*done));
        EXPECT_EQ(value(port, property), valueIn(*done, property));
        EXPECT_EQ(record(std::atoi(port + 2)).transitions, transitions);
        EXPECT_TRUE(&property != &fencedForGood || value(port, persistentId) == "1");
    }
}

TEST_F(FcPortChangeTest, OnePropertyDoesNotStopTheOthers)
{
    const auto& trunkId = ZORVANT_SWITCHFCPORT_TRUNK_ENABLED_ID;
    const auto object = change("0/5", {{ZORVANT_SWITCHFCPORT_PORTTYPE_ID, 5},
                                       {trunkId, 2},
                                       {ZORVANT_SWITCHFCPORT_OPERATIONALSTATUS_ID, 3},
                                       {nameId, "renamed"}});
    EXPECT_EQ(propertyError(*object, ZORVANT_SWITCHFCPORT_PORTTYPE_ID), "Invalid value for port type");
    EXPECT_EQ(propertyError(*object, trunkId), "invalid parameter");
    EXPECT_EQ(propertyError(*object, ZORVANT_SWITCHFCPORT_OPERATIONALSTATUS_ID), "");
    EXPECT_EQ(value("0/5", nameId), "renamed");
}

TEST_F(FcPortChangeTest, PortTypes)
{
    const auto& typeId = ZORVANT_SWITCHFCPORT_PORTTYPE_ID;
    EXPECT_EQ(errorOfChange("0/5", typeId, 1), "Analytics port is not supported on this platform");
    tarix::model().chassis.boardModel = 157;
    EXPECT_EQ(errorOfChange("0/5", typeId, 1), "");
    EXPECT_EQ(value("0/5", typeId), "22");
    EXPECT_EQ(errorOfChange("0/6", typeId, 1), "Only one analytics port is supported");
    EXPECT_EQ(errorOfChange("0/6", typeId, 26), "The protocol of this port cannot be changed");
    model(6).capabilities[PortCapability::flexPort.word] = PortCapability::flexPort.mask;
    EXPECT_EQ(errorOfChange("0/6", typeId, 26), "");
    EXPECT_EQ(value("0/6", typeId), "26");
    session.flags = MOX_SESSION_REST;
    change("0/6", {{typeId, 27}});
    EXPECT_EQ(value("0/6", typeId), "26");
}

// ---- Settings that are applied after all properties

TEST_F(FcPortChangeTest, Speeds)
{
    const auto& speedId = ZORVANT_SWITCHFCPORT_SPEED_ID;
    const auto& protocolId = ZORVANT_SWITCHFCPORT_PROTOCOLSPEED_ID;
    const auto& highestId = ZORVANT_SWITCHFCPORT_MAXAUTONEGSPEED_ID;
    const auto isNow = [&](int code, int level) {
        EXPECT_EQ(model(5).part<tarix::PortSettings>().speedCode, code);
        EXPECT_EQ(model(5).part<tarix::PortSettings>().speedLevel, level);
    };
    change("0/5", {{speedId, 8'000'000'000}});
    isNow(5, 0);
    EXPECT_EQ(events(), std::vector<std::string>{"0x3f0004 5"});
    change("0/5", {{speedId, 8'000'000'000}, {protocolId, "32-gfc"}});
    isNow(17, 0);
    change("0/5", {{speedId, 98}, {highestId, 7}});
    isNow(7, 1);
    change("0/5", {{protocolId, "auto-negotiated"}, {highestId, 0}});
    isNow(0, 0);
    change("0/28", {{speedId, 8'000'000'000}}); // offline: no event
    EXPECT_EQ(events().size(), 4u);

    EXPECT_EQ(errorOfChange("0/5", speedId, 3'000'000'000), "invalid parameter");
    constexpr const char* notSupported = "Invalid speed or auto max level or Not supported";
    for (const char* speed : {"32-GFC", "3-gfc", "64-gfc"}) // invalid speeds, and one that the port does not have
        EXPECT_EQ(errorOfChange("0/5", protocolId, speed), notSupported);
    EXPECT_EQ(propertyError(*change("0/5", {{speedId, 16'000'000'000}, {highestId, 7}}), speedId), notSupported);
    EXPECT_EQ(errorOfChange("0/5", highestId, 8), "Invalid Request for Speed configuration");
    isNow(0, 0);
}

TEST_F(FcPortChangeTest, TypesThatAPortMayTake)
{
    change("0/5", {{ZORVANT_SWITCHFCPORT_ISEPORTDISABLED_ID, 1}, {ZORVANT_SWITCHFCPORT_EPORTFEATURESTATUS_ID, 2}});
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_EPORTFEATURESTATUS_ID), "2"); // the last one counts
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISEPORTLOCKED_ID), "1");
    EXPECT_EQ(events(), std::vector<std::string>{"0x3f0023 5"});
    for (const int lock : {13, 3, 5, 9, 4, 0}) {
        EXPECT_EQ(errorOfChange("0/5", ZORVANT_SWITCHFCPORT_ISLPORTLOCKED_ID, lock), "");
        EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISLPORTLOCKED_ID), std::to_string(lock));
    }
    for (const int lock : {1, 0}) {
        change("0/5", {{ZORVANT_SWITCHFCPORT_ISGPORTLOCKED_ID, lock}, {ZORVANT_SWITCHFCPORT_ISDELAYEDFLOGI_ID, lock}});
        EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISGPORTLOCKED_ID), std::to_string(lock));
        EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISDELAYEDFLOGI_ID), std::to_string(lock));
        EXPECT_EQ(errorOfChange("0/5", ZORVANT_SWITCHFCPORT_ISNPORTENABLEDV2_ID, lock), "");
        EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISNPORTENABLED_ID), std::to_string(lock));
    }

    const struct {
        const MOX_PropertyDesc& descriptor;
        int value;
        const char* call;
        int code;
        const char* error;
    } failures[] = {
        {ZORVANT_SWITCHFCPORT_ISEPORTDISABLED_ID, 1, "portCfgSetEport", -1, "The port does not exist"},
        {ZORVANT_SWITCHFCPORT_ISEPORTDISABLED_ID, 1, "portCfgSetEport", 2, "Eport configuration warning"},
        {ZORVANT_SWITCHFCPORT_ISLPORTLOCKED_ID, 1, "portCfgLport", -1, "Locking to L-port failed"},
        {ZORVANT_SWITCHFCPORT_ISLPORTLOCKED_ID, 0, "portCfgLport", -1, "portCfgLport failed"},
        {ZORVANT_SWITCHFCPORT_ISGPORTLOCKED_ID, 1, "portCfgGportAudit", -1, "Configuration failed"},
        {ZORVANT_SWITCHFCPORT_ISGPORTLOCKED_ID, 0, "portCfgGportAudit", -16,
         "This mode is not supported for the specified port."},
        {ZORVANT_SWITCHFCPORT_ISNPORTENABLED_ID, 1, "agd_portcfgnport", -1,
         "The Access Gateway service refused the change (-1)"},
        {ZORVANT_SWITCHFCPORT_ISNPORTENABLED_ID, 1, "agd_portcfgnport", -34, ""},
    };
    for (const auto& [descriptor, value, call, code, error] : failures) {
        tarix::fail(call, code);
        EXPECT_EQ(errorOfChange("0/5", descriptor, value), error) << call;
    }
    tarix::fail("fportGetCfgBm", -1);
    EXPECT_EQ(
        propertyError(*read("0/5", {&ZORVANT_SWITCHFCPORT_ISEPORTLOCKED_ID}), ZORVANT_SWITCHFCPORT_ISEPORTLOCKED_ID),
        "portGetCfgBm failed");
}

TEST_F(FcPortChangeTest, ErrorCorrectionBouncesThePort)
{
    const auto& correction = ZORVANT_SWITCHFCPORT_ISPORTFECENABLED_ID;
    const auto& negotiation = ZORVANT_SWITCHFCPORT_ISPORTTTSENABLED_ID;
    model(5).capabilities = {};
    EXPECT_EQ(errorOfChange("0/5", correction, 2), "FEC feature is not supported on this port");
    for (const int port : {5, 28})
        model(port).capabilities[PortCapability::errorCorrection.word] = PortCapability::errorCorrection.mask;

    EXPECT_EQ(errorOfChange("0/5", correction, 0), "");
    EXPECT_EQ(record(5).transitions, 0u);
    change("0/5", {{correction, 2}, {negotiation, 2}});
    EXPECT_TRUE(isSet(5, PortConfig::noErrorCorrection));
    EXPECT_EQ(record(5).transitions, 2u);
    EXPECT_FALSE(isDisabled(5));
    change("0/28", {{correction, 2}});
    EXPECT_EQ(record(28).transitions, 0u);

    // Each of the two gets its own mode. What a Get shows, 0 for off, changes nothing.
    change("0/5", {{correction, 1}, {negotiation, 0}});
    EXPECT_FALSE(isSet(5, PortConfig::noErrorCorrection) || isSet(5, PortConfig::trainingSignal));
    change("0/5", {{correction, 2}, {negotiation, 1}});
    EXPECT_TRUE(isSet(5, PortConfig::noErrorCorrection) && isSet(5, PortConfig::trainingSignal));
    EXPECT_EQ(errorOfChange("0/5", correction, 3), "Invalid range as input");

    // A port that does not come up again is no success.
    tarix::fail("fportDoEnable", -1);
    EXPECT_EQ(errorOfChange("0/5", correction, 1), "Port Enable Failed");
}

TEST_F(FcPortChangeTest, EachErrorHasItsOwnWords)
{
    const auto& fillWord = ZORVANT_SWITCHFCPORT_FILLWORD_ID;
    const auto& eport = ZORVANT_SWITCHFCPORT_ISEPORTDISABLED_ID;
    tarix::fail("portCfgFillWord", 7);
    tarix::fail("portCfgSetEport", -99);
    const auto object = change("0/5", {{fillWord, 1}, {eport, 1}});
    EXPECT_EQ(propertyError(*object, fillWord), "The setting is not in effect yet");
    EXPECT_EQ(propertyError(*object, eport), "The port configuration was not changed");
}

TEST_F(FcPortChangeTest, DiagnosticPorts)
{
    const auto& dport = ZORVANT_SWITCHFCPORT_DPORTCFG_ID;
    const auto& parameters = ZORVANT_SWITCHFCPORT_DPORTCFGPARAMS_ID;
    const auto changeWith = [&](const char* slotPort, const std::vector<MapEntry>& entries) {
        auto object = port(slotPort);
        setMaps(property(&session, *object, parameters), entries);
        set(&session, *object, dport, 1);
        set(&session, *object, nameId, "renamed");
        EXPECT_RESULT(MOX_SetInstance(&session, object.get(), wwn), MOX_SUCCESS, "");
        return object;
    };
    EXPECT_EQ(textOfError(changeWith("0/5", {{"dwdm", "1"}})->objectError), "invalid D port Parameter.");
    EXPECT_EQ(model(5).name, "port5");                  // the Set ended there
    changeWith("0/5", {{"DWDM", "1"}, {"Speed", "8"}}); // only the first entry counts
    EXPECT_EQ(model(5).name, "renamed");
    EXPECT_TRUE(isSet(5, PortConfig::dportDwdm));
    EXPECT_NE(record(5).dportState, 0u);
    change("0/5", {{dport, 1}});
    EXPECT_TRUE(isSet(5, PortConfig::dportDwdm)); // stays without the parameter
    change("0/5", {{dport, 0}});
    change("0/5", {{dport, 1}});
    EXPECT_FALSE(isSet(5, PortConfig::dportDwdm)); // until the port is no D_Port
    for (const auto& entries : std::vector<std::vector<MapEntry>>{{}, {{"DWDM", "yes"}}}) {
        changeWith("0/6", entries);
        EXPECT_FALSE(isSet(6, PortConfig::dportDwdm));
    }
    EXPECT_EQ(errorOfChange("0/5", dport, 2), "Invalid input parameter");
    tarix::fail("dport_enable_disable", -1);
    EXPECT_EQ(textOfError(change("0/7", {{dport, 1}})->operationError), "dport_enable_disable failed");

    tarix::model().chassis.boardModel = 175;
    EXPECT_EQ(textOfError(change("0/31", {{dport, 1}})->operationError),
              "D-Port not supported on QSFP port on this platform");
    EXPECT_FALSE(isSet(31, PortConfig::dport));
    EXPECT_EQ(textOfError(change("0/31", {{dport, 0}, {nameId, "renamed"}})->operationError), "");
    change("0/32", {{dport, 1}});
    EXPECT_TRUE(isSet(32, PortConfig::dport));
}

TEST_F(FcPortChangeTest, ASettingThatNeedsAnotherIsIgnoredAlone)
{
    change("0/16", {{ZORVANT_SWITCHFCPORT_EPORTCREDITS_ID, 12}});
    const auto& settings = model(16).part<tarix::PortSettings>();
    for (const auto& [descriptor, wanted] : {std::pair(&ZORVANT_SWITCHFCPORT_RESVBBCREDITS_ID, 20),
                                             {&ZORVANT_SWITCHFCPORT_EPORTCREDITSTATE_ID, 0},
                                             {&ZORVANT_SWITCHFCPORT_FRAMESIZE_ID, 1024},
                                             {&ZORVANT_SWITCHFCPORT_CONFIGUREDDESIREDBBCREDITS_ID, 20}})
        EXPECT_EQ(errorOfChange("0/16", *descriptor, wanted), "") << descriptor->name;
    EXPECT_EQ(settings.eportCredits, 12);
    EXPECT_EQ(settings.buffers + settings.frameSize + settings.distanceCredits, 0);
}

// A client that sends back a whole object changes only one of them.
TEST_F(FcPortChangeTest, OfTwoPropertiesForOneSettingTheChangedOneCounts)
{
    const struct {
        const MOX_PropertyDesc& number;
        const MOX_PropertyDesc& name;
        int64_t newNumber;
        const char* newName;
    } settings[] = {
        {ZORVANT_SWITCHFCPORT_OCTETSPEEDCOMBOREST_ID, ZORVANT_SWITCHFCPORT_OCTETSPEEDCOMBORESTSTR_ID, 3,
         "10g-16g-mode"},
        {ZORVANT_SWITCHFCPORT_LOSTOVMODE_ID, ZORVANT_SWITCHFCPORT_LOSTOVMODESTR_ID, 2, "enabled-all"},
        {ZORVANT_SWITCHFCPORT_SPEED_ID, ZORVANT_SWITCHFCPORT_PROTOCOLSPEED_ID, 8'000'000'000, "8-gfc"},
    };
    for (const auto& [number, name, newNumber, newName] : settings) {
        SCOPED_TRACE(name.name);
        const int64_t oldNumber = std::stoll(value("0/5", number));
        const std::string oldName = value("0/5", name);
        for (const bool numberFirst : {true, false}) {
            const Wanted asItWas{name, oldName.c_str()}, changed{number, newNumber};
            change("0/5", {numberFirst ? changed : asItWas, numberFirst ? asItWas : changed});
            EXPECT_EQ(value("0/5", name), newName);
            change("0/5", {{number, newNumber}, {name, oldName.c_str()}});
            EXPECT_EQ(value("0/5", number), std::to_string(oldNumber));
        }
    }
    const auto conflict = change(
        "0/5", {{ZORVANT_SWITCHFCPORT_LOSTOVMODE_ID, 1}, {ZORVANT_SWITCHFCPORT_LOSTOVMODESTR_ID, "enabled-all"}});
    EXPECT_EQ(textOfError(conflict->objectError), "Conflicting LOS_TOV mode configuration.");
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_LOSTOVMODE_ID), "0");
}

TEST_F(FcPortChangeTest, NoNumberIsCutOrTakenForOff)
{
    session.flags = 0;
    for (const auto& [descriptor, wanted] : {std::pair(&ZORVANT_SWITCHFCPORT_ISLPORTLOCKED_ID, 16),
                                             {&ZORVANT_SWITCHFCPORT_PORTDECOM_ID, 0},
                                             {&ZORVANT_SWITCHFCPORT_EXPORTNEGOTIATEFABRICPARAM_ID, 257}})
        EXPECT_EQ(errorOfChange("0/5", *descriptor, wanted), "invalid parameter") << descriptor->name;
}

TEST_F(FcPortChangeTest, CreditsAndBuffers)
{
    const auto& credits = ZORVANT_SWITCHFCPORT_BBCREDITSENABLED_ID;
    const auto& reserved = ZORVANT_SWITCHFCPORT_RESVBBCREDITS_ID;
    EXPECT_EQ(model(5).part<tarix::PortSettings>().buffers, 0);
    change("0/5", {{credits, 1}, {reserved, 20}});
    EXPECT_EQ(model(5).part<tarix::PortSettings>().buffers, 20);
    EXPECT_EQ(textOfError(change("0/5", {{credits, 1}})->objectError), "Warning:Same configuration");
    EXPECT_EQ(textOfError(change("0/5", {{credits, 1}, {isEnabledId, 1}})->objectError), "");

    change("0/7", {{credits, 1}});
    EXPECT_EQ(value("0/7", reserved), "8");
    change("0/7", {{credits, 1}, {reserved, 8}});
    EXPECT_EQ(model(7).part<tarix::PortSettings>().buffers, 0);
    change("0/8", {{credits, 1}, {reserved, 8}}); // what it reads, but the port had no credits
    EXPECT_EQ(model(8).part<tarix::PortSettings>().buffers, 8);
    tarix::fail("fportBufferAlloc", -1);
    change("0/9", {{credits, 1}, {reserved, 0xffff}}); // what an unknown number reads
    EXPECT_EQ(model(9).part<tarix::PortSettings>().buffers, 0);

    change("0/5", {{ZORVANT_SWITCHFCPORT_ISCREDITSHARINGENABLED_ID, 1}});
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_ISCREDITSHARINGENABLED_ID), "1");

    const auto& eport = ZORVANT_SWITCHFCPORT_EPORTCREDITS_ID;
    change("0/16", {{eport, 12}});
    EXPECT_EQ(model(16).part<tarix::PortSettings>().eportCredits, 12);
    change("0/16", {{eport, 14}, {ZORVANT_SWITCHFCPORT_EPORTCREDITSTATE_ID, 0}});
    EXPECT_EQ(model(16).part<tarix::PortSettings>().eportCredits, 0);
    EXPECT_EQ(errorOfChange("0/16", eport, int64_t{1} << 31), "Invalid Input Parameter");
    tarix::fail("portCfgCreditsUpdate", -161);
    EXPECT_EQ(errorOfChange("0/16", eport, 9), "The port configuration was not changed");

    const auto& fport = ZORVANT_SWITCHFCPORT_FPORTBUFFERS_ID;
    change("0/6", {{fport, 16}, {ZORVANT_SWITCHFCPORT_FILLWORD_ID, 3}});
    EXPECT_EQ(model(6).part<tarix::PortSettings>().buffers, 16);
    EXPECT_EQ(model(6).part<tarix::PortSettings>().fillWord, 3);
    EXPECT_EQ(errorOfChange("0/6", fport, -1), "Invalid Input Parameter");
}

TEST_F(FcPortChangeTest, SomeSettingsAreNotForRestClients)
{
    const auto& sharing = ZORVANT_SWITCHFCPORT_ISCREDITSHARINGENABLED_ID;
    const auto& linkInit = ZORVANT_SWITCHFCPORT_VCXLTLINKINIT_ID;
    change("0/16", {{ZORVANT_SWITCHFCPORT_LINKDISTANCE_ID, 2}});
    for (const uint32_t flags : {int{MOX_SESSION_JSON}, 0}) {
        session.flags = flags;
        change("0/16", {{sharing, 1}, {linkInit, 1}});
        EXPECT_EQ(value("0/16", sharing) + value("0/16", linkInit), flags ? "00" : "11");
    }
}

TEST_F(FcPortChangeTest, ARemarkOnNpivIsNoError)
{
    const auto& npiv = ZORVANT_SWITCHFCPORT_ISNPIVENABLED_ID;
    for (const auto& [code, severity] : {std::pair(2, MOX_WARNING), {-3, MOX_ERROR}}) {
        tarix::fail("portCfgSetNPIVPort", code);
        const auto object = change("0/5", {{npiv, 0}});
        ASSERT_EQ(object->propertyErrors.size(), 1u);
        EXPECT_EQ(object->propertyErrors.front().error.platform.severity, severity);
    }
}

TEST_F(FcPortChangeTest, LongDistances)
{
    const auto& mode = ZORVANT_SWITCHFCPORT_LINKDISTANCE_ID;
    const auto& distance = ZORVANT_SWITCHFCPORT_ESTIMATEDDISTANCE_ID;
    const auto& frameSize = ZORVANT_SWITCHFCPORT_FRAMESIZE_ID;
    const auto& credits = ZORVANT_SWITCHFCPORT_CONFIGUREDDESIREDBBCREDITS_ID;
    const char tooShort[] = "Failed: desired distance should be 10 Km or more";
    const char fixed[] = "Failed: cannot set estimated long distance if extended fabric distance is not set to auto";
    const char together[] = "These settings cannot be given together";

    EXPECT_EQ(errorOfChange("0/16", distance, 25), fixed);
    EXPECT_EQ(propertyError(*change("0/16", {{mode, 5}, {distance, 5}}), mode), tooShort);
    EXPECT_EQ(propertyError(*change("0/16", {{mode, 2}, {distance, 25}}), mode), fixed);
    change("0/16", {{mode, 5}, {distance, 25}, {frameSize, 1024}});
    EXPECT_EQ(model(16).configuration[0] & PortConfig::distanceMode.mask, 5u << 11);
    EXPECT_EQ(model(16).part<tarix::PortSettings>().distance, 25);
    EXPECT_EQ(model(16).part<tarix::PortSettings>().frameSize, 1024);
    EXPECT_EQ(errorOfChange("0/16", distance, 5), tooShort);
    change("0/16", {{distance, 30}});
    EXPECT_EQ(model(16).part<tarix::PortSettings>().frameSize, 1024);
    change("0/16", {{ZORVANT_SWITCHFCPORT_VCXLTLINKINIT_ID, 1}});
    EXPECT_EQ(model(16).part<tarix::PortSettings>().distance, 30);

    change("0/16", {{frameSize, 512}, {credits, 40}}); // change nothing without one of the others
    change("0/16", {{mode, 6}, {credits, 40}});
    EXPECT_EQ(model(16).part<tarix::PortSettings>().distanceCredits, 40);
    EXPECT_EQ(model(16).part<tarix::PortSettings>().frameSize, 1024);

    constexpr int32_t refused = MOX_INVALID_PARAMETER;
    EXPECT_EQ(propertyError(*change("0/16", {{mode, 5}, {frameSize, 512}}, refused), frameSize), together);
    EXPECT_EQ(propertyError(*change("0/16", {{mode, 5}, {frameSize, 512}, {credits, 4}}, refused), credits), together);
    EXPECT_EQ(propertyError(*change("0/16", {{distance, 50}, {credits, 4}}, refused), distance), together);
    EXPECT_EQ(errorOfChange("0/16", mode, 9), "This port does not support the setting");
    EXPECT_EQ(model(16).configuration[0] & PortConfig::distanceMode.mask, 6u << 11);
}

TEST_F(FcPortChangeTest, ExPorts)
{
    const auto& isExPort = ZORVANT_SWITCHFCPORT_ISEXPORTLOCKED_ID;
    const auto& fabric = ZORVANT_SWITCHFCPORT_EXPORTEDGEFABRICID_ID;
    const auto& domain = ZORVANT_SWITCHFCPORT_EXPORTDOMAINID_ID;
    const auto& timeout = ZORVANT_SWITCHFCPORT_EXPORTRATOV_ID;
    auto& exPorts = tarix::model().part<tarix::RouterService>()->exPorts;

    change("0/5", {{isExPort, 1}, {fabric, 30}, {timeout, 9000}});
    EXPECT_EQ(value("0/5", isExPort), "1");
    change("0/5", {{domain, 239}});
    EXPECT_EQ(exPorts[5].edgeFabricId, 30); // stays
    EXPECT_EQ(exPorts[5].resourceTimeout, 9000);
    EXPECT_EQ(exPorts[5].domain, 239);

    const auto& cost = ZORVANT_SWITCHFCPORT_FCROUTERPORTCOST_ID;
    EXPECT_EQ(errorOfChange("0/5", cost, 2000), "Only 1000 and 10,000 are the valid router port costs.");
    change("0/5", {{cost, 1000}});
    EXPECT_EQ(value("0/5", ZORVANT_SWITCHFCPORT_FCRROUTERPORTCOST_ID), "1000");
    EXPECT_EQ(value("0/6", cost), "-");

    for (const auto* bad : {&fabric, &domain}) {
        const auto object = change("0/5", {{*bad, 240}, {nameId, "renamed"}});
        EXPECT_NE(propertyError(*object, *bad), "");
        EXPECT_EQ(model(5).name, "port5"); // the Set ended there
    }
    tarix::fail("isw_set_ex_cfg", -7);
    EXPECT_EQ(textOfError(change("0/5", {{fabric, 31}})->objectError), "FC router error -7");
    tarix::fail("isw_set_ex_cfg", -7);
    EXPECT_EQ(textOfError(change("0/5", {{fabric, 30}})->objectError), ""); // has this id already: not written
}

TEST_F(FcPortChassisTest, ExPortsBelongToTheBaseSwitch)
{
    const auto& timeout = ZORVANT_SWITCHFCPORT_EXPORTRATOV_ID;
    const auto& eport = ZORVANT_SWITCHFCPORT_ISEPORTDISABLED_ID;
    EXPECT_EQ(textOfError(change("1/3", {{timeout, 9000}})->objectError), "");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(textOfError(change("1/3", {{timeout, 8000}, {eport, 1}})->objectError),
              "EX-Port related operations are allowed on base switch only, not on any other logical switch.");
    EXPECT_FALSE(isSet(3, PortConfig::eportDisabled)); // comes after the refused setting
    EXPECT_EQ(tarix::model().part<tarix::RouterService>()->exPorts[3].resourceTimeout, 9000);
}

TEST_F(FcPortChassisTest, PortsAreChangedByDocuments)
{
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    const std::string start = R"({"request": {"restFormat": 2, "restOperation": 32, "opcode": "SetInstance",
        "classname": "fibrechannel", "class": {"fibrechannel": {"name": "1/3", )";
    send(start + R"("user-friendly-name": "tape", "is-enabled-state": false, "speed": 16000000000}}}})");
    EXPECT_EQ(model(3).name, "tape");
    EXPECT_TRUE(isDisabled(3));
    EXPECT_EQ(model(3).part<tarix::PortSettings>().speedCode, 7);
    EXPECT_NE(send(start + R"("npiv-pp-limit": 0}}}})").find("1 to 255 logins"), std::string::npos);

    session.flags = 0;
    send(R"(<Request opcode="SetInstance" objectCount="1">
        <Class name="Zorvant_SwitchFCPort" majorVersion="1" minorVersion="3" propertyCount="2">
        <Property name="DeviceID" type="string"><Value>20:03:02:0a:0b:00:01:00</Value></Property>
        <Property name="RequestedState" type="uint16"><Value>2</Value></Property></Class></Request>)");
    EXPECT_FALSE(isDisabled(3));
}

} // namespace
