/*
 * Sends requests about the parts in the chassis, from blades and their ports to power supplies,
 * fans, history entries and sensors, and checks that each part shows its own data and that a
 * refused order switches nothing it should not. change sends the wanted values of one object,
 * while call runs an operation on several and leaves its replies in answers. Results are checked
 * by reading again, or directly in inventory(), the port records and the fabric. Power and modes
 * carry over from step to step, so the order within a test counts.
 */
#include "tarix/standin/fabric/fabric.h"
#include "tests/providers/chassis/hardware_test.h"

namespace mox::test {
namespace {

constexpr char blade[] = "Blade";
constexpr char module[] = "PortModule";

TEST_F(Director, EachSlotShowsItsOwnBlade)
{
    const auto present = list(blade);
    ASSERT_EQ(present.size(), 8u);
    EXPECT_VALUES(present[2], {"ManufactureDate", " 2/ 7/2024"}, {"Manufacturer", "Zorvant"}, {"GigeMode", "10"},
                  {"AppMode", ""});
    asRest();
    // A plain client gets the 8 blades that are present, a REST client all 12 slots. Here slots[n]
    // is therefore slot n + 1, and a vacant one shows 65535, the largest 16-bit number, as its
    // SlotNumber.
    const auto slots = list(blade);
    ASSERT_EQ(slots.size(), 12u);
    for (const auto& slot : slots)
        EXPECT_VALUES(slot);
    // Slot 1 shows the data of its blade, not that of the power supply or fan with the same number.
    EXPECT_VALUES(slots[0], {"NumPorts", "32"}, {"PowerUsage", "-121"}, {"TimeAlive", "402"},
                  {"FirmwareVersion", "v9.2.0"}, {"IPAddress", "-"}, {"AppMode", "-"},
                  {"IsManufactureDate", "Day:  7  Month:  2  Year: 2024"});
    EXPECT_VALUES(slots[2], {"VendorEquipmentType", "application blade"}, {"VeMode", "10VE"}, {"GigEPortcount", "18"},
                  {"FirmwareVersion", "v9.2.0"});
    EXPECT_VALUES(slots[3], {"SlotState", "faulty"}, {"NumPorts", "0"});
    EXPECT_VALUES(slots[6], {"IPAddress", "ip-address=192.0.2.22"}, {"SubnetMask", "255.255.255.0"},
                  {"ModelName", "CP-2"}, {"NumPorts", "-"});
    EXPECT_VALUES(slots[8], {"SlotNumber", "65535"}, {"ID", "-"}, {"SerialNumber", "-"}, {"SlotState", "vacant"});
    tarix::installCommand("/usr/bin/rsh", "echo 'SWBD, SWBD166, x'");
    EXPECT_VALUES(read(blade, {{"SlotNumber", "7"}}), {"ModelName", "CP"});
    tarix::fail("get_release_info", -1);
    EXPECT_VALUES(read(blade, {{"SlotNumber", "1"}}), {"FirmwareVersion", "-"}, {"NumPorts", "32"});
    // A revision of 0 is a valid reading and is shown as 0x0. The value becomes empty when the
    // call itself fails.
    tarix::model().part<tarix::ChassisServices>().hardwareRevision = 0;
    EXPECT_VALUES(read(blade, {{"SlotNumber", "1"}}), {"HardwareVersion", "0x0"});
    tarix::fail("sysCtrlGetHWRevision", -1);
    EXPECT_VALUES(read(blade, {{"SlotNumber", "1"}}), {"HardwareVersion", ""});
}

TEST_F(Director, NoSlotIsSwitchedThatWasNotNamed)
{
    // The list covers text that is not wholly a number, numbers out of range, the vacant slot 9,
    // and slot 6, whose blade is not accepted as a port module. 4294967297 is 2^32 + 1, which
    // would turn into slot 1 if it were cut to 32 bits.
    for (const char* slot : {"abc", "1x", "", "-1", "0", "6", "9", "13", "4294967297"})
        EXPECT_EQ(change(module, {{"DeviceID", slot}, {"State", "3"}}), "object: invalid value for DEVICEID property")
            << slot;
    EXPECT_EQ(change(module, {{"DeviceID", "1"}, {"State", "2"}}), "State: invalid value for STATE property");
    // A handle is 256 times the class plus the unit. 257 is thus the blade in slot 1, and the x
    // behind it must make the whole tag invalid.
    for (const char* tag : {"257x", "262"}) // 262 is the handle of the blade in slot 6
        EXPECT_EQ(change("FRU", {{"CreationClassName", "x"}, {"Tag", tag}, {"PoweredOn", "0"}}), "Tag: TAG is invalid");
    EXPECT_EQ(change(blade, {{"SlotNumber", "6"}, {"SlotOn", "0"}}), "SlotOn: emSlotOff failure");
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"Enable", "0"}}), "Enable: Functionality not supported");
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"Enable", "1"}}), "");
    EXPECT_EQ(change(blade, {{"SlotNumber", "3"}, {"Enable", "1"}}), "Enable: Functionality not supported");
    EXPECT_EQ(change(blade, {{"PoweredOn", "0"}}), "object: Invalid  Slot");
    EXPECT_EQ(change(blade, {{"SlotNumber", "13"}, {"PoweredOn", "0"}}), "SlotNumber: Invalid  Slot");
    EXPECT_EQ(change(blade, {{"SlotNumber", "6"}, {"PoweredOn", "0"}}), "PoweredOn: Powered On was not supported");
    EXPECT_EQ(inventory().units.at({1, 1}).state, EM_ON);
    EXPECT_EQ(inventory().units.at({1, 6}).state, EM_ON);
}

TEST_F(Director, PortsGoAndComeWithThePowerOfTheirSlot)
{
    const Values first = {{"DeviceID", "1"}};
    EXPECT_EQ(list(module).size(), 6u);
    EXPECT_VALUES(read(module, first), {"NumPorts", "16"}, {"State", "6"});
    // Bars separate the names, so 16 names hold 15 bars. The failure of fgetPortName below hits a
    // single lookup and drops just that port, which leaves 15.
    const auto listedPorts = [&] { return std::ranges::count(read(module, first)["PortList"], '|') + 1; };
    EXPECT_EQ(listedPorts(), 16);
    tarix::fail("fgetPortName", -1);
    EXPECT_EQ(listedPorts(), 15);
    EXPECT_VALUES(read(module, {{"DeviceID", "4"}}), {"NumPorts", "-1"}, {"State", "1"}, {"Status", "1"});
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"PoweredOn", "0"}}), "");
    EXPECT_VALUES(read(module, first), {"NumPorts", "0"}, {"State", "3"});
    // State 4 gives the slot back the power that PoweredOn 0 took away, so its 16 ports are listed
    // again. Disabling it with SlotOn afterwards keeps them.
    EXPECT_EQ(change(module, {{"DeviceID", "1"}, {"State", "4"}}), "");
    EXPECT_EQ(follow(module, first, "port_in_portmodule").size(), 16u);
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"SlotOn", "0"}}), "");
    EXPECT_VALUES(read(module, first), {"NumPorts", "16"}, {"State", "1"});
    // A disabled blade reads 0 in both.
    const auto changeTo = [&](const char* powered, const char* on, const char* shown) {
        EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"PoweredOn", powered}, {"SlotOn", on}}), "");
        EXPECT_VALUES(read(blade, {{"SlotNumber", "1"}}), {"PoweredOn", shown}, {"SlotOn", shown});
    };
    changeTo("0", "1", "1");
    changeTo("1", "0", "0");
    changeTo("1", "0", "0"); // the same order again
    changeTo("0", "1", "1");
    changeTo("0", "1", "1"); // the power stays on
    changeTo("1", "0", "0");
    changeTo("0", "0", "0");
    changeTo("0", "0", "0");

    // So does a faulty one. It can be disabled, but stays as it is when both are only sent along.
    const auto& faulty = inventory().units.at({1, 4});
    // With Beacon beside them, the two zeros match the reading and leave the blade faulty. Sent
    // with nothing else, the same zeros are the order itself and disable it.
    change(blade, {{"SlotNumber", "4"}, {"PoweredOn", "0"}, {"SlotOn", "0"}, {"Beacon", "1"}});
    EXPECT_EQ(faulty.state, EM_FAULTY);
    EXPECT_EQ(change(blade, {{"SlotNumber", "4"}, {"PoweredOn", "0"}, {"SlotOn", "0"}}), "");
    EXPECT_EQ(faulty.state, EM_DISABLED);
    EXPECT_EQ(change(blade, {{"SlotNumber", "4"}, {"PoweredOn", "0"}}), "");
    EXPECT_EQ(change(blade, {{"SlotNumber", "4"}, {"PoweredOn", "0"}, {"SlotOn", "0"}}), ""); // it has no power

    // Whatever the order, a blade that gets power stays disabled, and Enable only repeats what is so.
    for (int twice = 0; twice < 2; ++twice) {
        EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"Enable", "0"}, {"SlotOn", "0"}, {"PoweredOn", "1"}}), "");
        EXPECT_VALUES(read(blade, {{"SlotNumber", "1"}}), {"SlotOn", "0"});
        EXPECT_VALUES(read(module, first), {"NumPorts", "16"});
    }
    // A core blade keeps its power, but can be disabled.
    change(blade, {{"SlotNumber", "5"}, {"PoweredOn", "0"}, {"SlotOn", "0"}});
    EXPECT_VALUES(read(blade, {{"SlotNumber", "5"}}), {"SlotOn", "0"});
}

TEST_F(Director, ARepeatedRequestSwitchesABladeAgain)
{
    const struct {
        bool before;
        const char *powered, *on;
        bool since; // somebody may have switched it when the request comes again
        int state;
    } cases[] = {
        {true, "0", "1", false, EM_INSERTED}, {true, "1", "1", false, EM_ON},      {false, "1", "1", false, EM_ON},
        {true, "0", "0", true, EM_INSERTED},  {true, "1", "0", true, EM_DISABLED},
    };
    const auto& slot = inventory().units.at({1, 1});
    for (const auto& [before, powered, on, since, state] : cases) {
        SCOPED_TRACE(format("%d %s %s", before, powered, on));
        // A different request between the rows keeps the first sending of a row from being a
        // repetition, since the second and third rows send the same pair.
        EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"Enable", "1"}}), "");
        // The state must be the same after both sendings. In the second row the first sending
        // finds the blade with power and has nothing to change; the second finds it without power,
        // and the same request must bring it back to EM_ON.
        for (const bool found : {before, since}) {
            EXPECT_EQ(em_obj_power_control(em_obj_oid_from_type_unit(EM_CLASS_BLADE, 1), found), 0);
            EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"PoweredOn", powered}, {"SlotOn", on}}), "");
            EXPECT_EQ(slot.state, state);
        }
    }
}

TEST_F(Director, DevicesLeaveTheNameServerWithTheirSlot)
{
    const auto devicesIn = [](int slot) {
        return std::ranges::count_if(tarix::currentFabric().devices, [&](const tarix::Device& device) {
            // A device at a port belongs to the slot of that port, while one inside a blade has a
            // negative port and names its slot itself. It counts only if the name server finds its
            // port id, so the result measures registration and not presence.
            const int own = device.port >= 0 ? tarix::model().ports.at(device.port).slot : device.slot;
            NsEntry entry{};
            return own == slot && nsGetEntryByPid(device.portId, NS_EXACT, &entry) == 0;
        });
    };
    for (const int slot : {1, 3}) { // slot 1 has devices at its ports, slot 3 inside its blade
        const auto before = devicesIn(slot);
        EXPECT_GT(before, 0);
        EXPECT_EQ(change(blade, {{"SlotNumber", std::to_string(slot)}, {"PoweredOn", "0"}}), "");
        EXPECT_EQ(devicesIn(slot), 0);
        EXPECT_EQ(change(blade, {{"SlotNumber", std::to_string(slot)}, {"PoweredOn", "1"}}), "");
        EXPECT_EQ(devicesIn(slot), before);
    }

    // If the logical switch has been disabled in the meantime, the ports stay offline.
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"PoweredOn", "0"}}), "");
    tarix::setSwitchEnabled(*tarix::currentSwitch(), false);
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"PoweredOn", "1"}}), "");
    EXPECT_EQ(tarix::model().records.ports[0].state, PortRecord::OFFLINE);
}

TEST_F(Director, BladesTakeValidAddressesWhereTheyHaveAnInterface)
{
    asRest();
    // The address in StaticIPAddress stays although EthIP0 in the same request is refused, as the
    // read below shows. A refusal does not undo what was already accepted.
    EXPECT_EQ(
        change(blade, {{"SlotNumber", "7"}, {"StaticIPAddress", "ip-address=192.0.2.77"}, {"EthIP0", "10.1.2.3"}}),
        "EthIP0: Could not locate ethernet interface eth0");
    EXPECT_VALUES(read(blade, {{"SlotNumber", "7"}}), {"IPAddress", "ip-address=192.0.2.77"});
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"StaticIPAddress", "ip-address=192.0.2.78"}}), ""); // ignored
    EXPECT_EQ(change(blade, {{"SlotNumber", "3"}, {"EthIP1", "10.1.2.300"}}),
              "EthIP1: ipAdmAddrValid verification failed for eth1");

    // Addresses that were accepted stay when a later mode is refused.
    EXPECT_EQ(change(blade, {{"SlotNumber", "3"},
                             {"EthIP0", "10.1.2.3"},
                             {"Mask0", "255.255.0.0"},
                             {"GwIP", "10.1.0.1"},
                             {"AppMode", "fcip"}}),
              "Incorrect App Mode \"fcip\" Provided.");
    asPlain();
    EXPECT_VALUES(read(blade, {{"SlotNumber", "3"}}), {"EthIP0", "10.1.2.3"}, {"Mask0", "255.255.0.0"},
                  {"GwIP", "10.1.0.1"});
}

TEST_F(Director, OnlyANewExtensionModeRestartsTheBlade)
{
    const auto powerCycles = [] {
        return std::ranges::count(tarix::journal(tarix::Event::Logged), "em_obj_power_control 3 off");
    };
    // The bad GigeMode stops the request before GeMode is stored, so the blade still reads copper.
    EXPECT_EQ(change(blade, {{"SlotNumber", "3"}, {"GeMode", "optical"}, {"GigeMode", "12"}}),
              "GigeMode: Invalid value for VE mode");
    EXPECT_VALUES(read(blade, {{"SlotNumber", "3"}}), {"GeMode", "copper"});
    asRest();
    EXPECT_EQ(change(blade, {{"SlotNumber", "1"}, {"VeMode", "20VE"}}),
              "VeMode: Extension modes are not supported for this platform");
    // 10VE is already in force and a new GeMode needs no restart, so the count stays at 0 until
    // 20VE is set.
    EXPECT_EQ(change(blade, {{"SlotNumber", "3"}, {"GeMode", "optical"}, {"VeMode", "10VE"}}), "");
    EXPECT_EQ(powerCycles(), 0);
    EXPECT_EQ(change(blade, {{"SlotNumber", "3"}, {"VeMode", "20VE"}}), "");
    EXPECT_EQ(powerCycles(), 1);
    tarix::fail("em_obj_power_control", -5);
    // The failed restart is reported, but the new mode is kept: AppMode reads hybrid afterwards
    // and the slot is enabled.
    EXPECT_HOLDS(change(blade, {{"SlotNumber", "3"}, {"AppMode", "hybrid"}}), "power off/on for slot 3 failed");
    EXPECT_VALUES(read(blade, {{"SlotNumber", "3"}}), {"GeMode", "optical"}, {"VeMode", "20VE"}, {"AppMode", "hybrid"},
                  {"SlotState", "enabled"});
    tarix::fail("esm_bladecfg_get_mode", -1);
    EXPECT_VALUES(read(blade, {{"SlotNumber", "3"}}), {"VeMode", "unavailable"});
}

TEST_F(Director, OnlyTwoPortBladesAreSwapped)
{
    const auto swap = [&](const char* one, const char* other) {
        return call("SwapBlade", {{{"SlotNumber", one}}, {{"SlotNumber", other}}});
    };
    EXPECT_EQ(swap("1", "2"), "");
    EXPECT_EQ(columns(answers, "msg"), Texts{"Success"});
    EXPECT_EQ(tarix::model().records.ports[0].area, 48u);
    // Slots that cannot be swapped are no error of the call, which returns an empty text and
    // leaves a message for each slot in answers. A wrong number of objects does fail the call
    // itself.
    EXPECT_EQ(swap("9", "10"), "");
    EXPECT_EQ(columns(answers, "msg"), (Texts{"Slot 9 has no port blade", "Slot 10 has no port blade"}));
    EXPECT_EQ(call("SwapBlade", {{{"SlotNumber", "1"}}}), "0xff1002 Invalid no. of objects");
    tarix::fail("fswitchPerformBladeSwap", 77);
    EXPECT_EQ(swap("1", "2"), "");
    EXPECT_VALUES(answers.at(0), {"reasonCode", "77"});
}

TEST_F(FixedPort, IsOneBladeInSlotZero)
{
    EXPECT_VALUES(list(module).at(0), {"DeviceID", "0"}, {"NumPorts", "64"});
    call("SwapBlade", {{{"SlotNumber", "1"}}, {{"SlotNumber", "2"}}});
    EXPECT_EQ(columns(answers, "msg"), Texts{"Operation is not support on this platform"});
    asRest();
    EXPECT_VALUES(list(blade).at(0), {"SlotNumber", "0"}, {"ModelName", "-"}, {"NumPorts", "64"});
    EXPECT_EQ(read(blade, {{"SlotNumber", "1"}})["error"], "SlotNumber: Invalid  Slot");
}

TEST_F(Director, EachSupplyFanAndCardShowsItsOwnState)
{
    asRest();
    inventory().details.at({EM_CLASS_POWER_SUPPLY, 2}).supply = EmSupplyStatus::PREDICTS_FAILURE;
    inventory().details.at({EM_CLASS_POWER_SUPPLY, 3}).volts = 1.11f;
    const auto supplies = list("Powersupply");
    ASSERT_EQ(supplies.size(), 4u);
    EXPECT_VALUES(supplies[0], {"Operationalstate", "ok"}, {"Powersource", "AC"}, {"PowerUsage", "410"},
                  {"temperature", "31.5"}, {"Psdirection", "non-portside intake"}, {"TimeAlive", "402"});
    EXPECT_VALUES(supplies[1], {"Operationalstate", "predicting failure"}, {"TimeAlive", "-"},
                  {"Psdirection", "not applicable"});
    EXPECT_VALUES(supplies[2], {"Powervoltageinput", "-1"});
    EXPECT_EQ(read("Powersupply", {{"Unitnumber", "5"}})["error"], "Unitnumber: invalid powersupply unit number");
    tarix::model().chassis.model = 133;
    EXPECT_VALUES(read("Powersupply", {{"Unitnumber", "1"}}), {"Psdirection", "portside exhaust"});

    EXPECT_VALUES(list("WWNCARD").at(1), {"Generationnumber", "7"}, {"TimeAliveInHours", "9650"});
    EXPECT_VALUES(list("Fan").at(0), {"FanSpeed", "5420"}, {"Operationalstate", "ok"});
    asPlain();
    // 769 is 3 * 256 + 1, the first fan. Once its power is off, its speed reads as a dash.
    const Values fan = {{"CreationClassName", "Zorvant_FRU"}, {"Tag", "769"}};
    EXPECT_EQ(change("FRU", {fan[0], fan[1], {"PoweredOn", "0"}}), "");
    EXPECT_VALUES(read("FRU", fan), {"PoweredOn", "0"}, {"ManufactureDate", "2/7/2024"},
                  {"VendorEquipmentType", "FAN"});
    EXPECT_VALUES(list("Fan").at(0), {"FanSpeed", "-"});
    EXPECT_EQ(list("FRU").size(), 9u);
    tarix::fail("em_GetChassisFanCount", -3);
    EXPECT_EQ(columns(list("Fan"), "")[0], "cannot get total fan count");
}

TEST_F(Director, TheHistoryNamesEachUnit)
{
    strcpy(inventory().history.at(11).serialNumber, "none");
    const auto entries = list("History");
    ASSERT_EQ(entries.size(), 17u);
    EXPECT_VALUES(entries[2], {"FruType", "application blade"}, {"Unitnumber", "3"}, {"FruState", "inserted"});
    EXPECT_VALUES(entries[11], {"FruType", "power supply"}, {"SerialNumber", "-"});
    tarix::fail("em_GetHistoryInfo", -2);
    EXPECT_EQ(columns(list("History"), "")[0], "unable to get history information");
}

TEST_F(Director, EachSensorShowsItsOwnValue)
{
    const auto byId = [&](const char* id) { return read("Sensor", {{"CreationClassName", "x"}, {"DeviceID", id}}); };
    // A lambda without captures can use this local variable only because it is static. It is reset
    // in a separate statement because the initialization of a static happens once, even if the
    // test runs again.
    static int timesAsked;
    timesAsked = 0;
    local_moxdGetAllEmObj = [](EmObject** out) { return ++timesAsked, moxd::copyObjects(out); };
    const auto all = list("Sensor");
    // Listing must fetch the inventory once for all 27 sensors and not once for each of them.
    EXPECT_EQ(timesAsked, 1);
    ASSERT_EQ(all.size(), 8u * 3 + 3);
    for (auto sensor : all) {
        sensor["CreationClassName"] = "x";
        EXPECT_EQ(sensor, byId(sensor["DeviceID"].c_str()));
    }
    // An id is the class times 10000 plus the unit times 100 plus the sensor. 10203 is the third
    // sensor of the blade in slot 2, and 30201 the first of fan 2. Each blade has three sensors,
    // so 10200 and 10204 name none.
    EXPECT_VALUES(byId("10203"), {"Description", "SLOT #2: VOLT #1"}, {"Value", "12"});
    EXPECT_VALUES(byId("30201"), {"Description", "FAN FRU #2: FAN #1"});
    for (const char* id : {"10200", "10204", "99901"})
        EXPECT_EQ(byId(id)["error"], "object: EM Inventory API error");

    asRest();
    auto& sensors = inventory().details.at({EM_CLASS_BLADE, 1}).sensors;
    // In Fahrenheit this is -10 * 9 / 5 + 32 = 14, while the negative Celsius value itself is
    // shown as a dash.
    sensors[0].value = -10;
    sensors[1].number = 181;
    // The marker for no value appears as 0 on both scales. It is not converted, since 0 degrees
    // Celsius would give 32.
    sensors[1].value = static_cast<int32_t>(EmTemperature::noValue);
    const auto temperatures = list("Sensor");
    ASSERT_EQ(temperatures.size(), 16u);
    EXPECT_VALUES(temperatures[0], {"Temperature", "-"}, {"TemperatureInFahrenheit", "14"});
    EXPECT_VALUES(temperatures[1], {"SensorIndex", "4"}, {"Temperature", "0"}, {"TemperatureInFahrenheit", "0"});
    // 36 degrees Celsius are 96.8 Fahrenheit, and the fraction is cut off.
    EXPECT_VALUES(temperatures[2], {"SlotNumber", "2"}, {"Temperature", "36"}, {"TemperatureInFahrenheit", "96"});
    EXPECT_EQ(read("Sensor", {{"SensorId", "17"}})["error"], "SensorId: invalid sensor id");
}

} // namespace
} // namespace mox::test
