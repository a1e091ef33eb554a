/*
 * Checks how the data of pluggable modules is turned into properties, for FC, GE and Ethernet
 * ports. The tests change a simulated module's fields or raw bytes and read the Media class back
 * by device ID or by interface name. The two ways of reading also switch the session between plain
 * and REST mode, and the wording, padding and set of values differ between them. Lists and plain
 * reads that follow use whichever mode was set last.
 */
#include "tarix/standin/ports/media.h"
#include "tests/providers/ports/statistics/statistics_test.h"

namespace mox::test {
namespace {

// The base class depends on the preset, so its members are reached through this-> in the methods
// below.
template <tarix::Preset preset>
class Modules : public StatisticsTest<preset> {
protected:
    // Clears the session flags before reading, which also undoes an earlier useRest. Lists that
    // come after it in a test run in plain mode.
    Object byId(const std::string& deviceId)
    {
        this->session.flags = 0;
        return this->read("Media", {{"DeviceID", deviceId}});
    }
    // Turns on REST mode before reading and leaves it on, so a direct read or list afterwards gets
    // REST values.
    Object byName(const std::string& name)
    {
        this->useRest();
        return this->read("Media", {{"InterfaceSlotPort", name}});
    }
    // Returns a reference to the simulated module itself, so changes show in the next read. The
    // slot is dereferenced, so the port must hold a module.
    static tarix::Media& module(int port) { return *tarix::model().ports.at(port).part<tarix::MediaSlot>(); }
};

using MediaTest = Modules<tarix::Preset::FixedPort>;
using ChassisMediaTest = Modules<tarix::Preset::Chassis>;

TEST_F(MediaTest, EachClientReadsAModuleInItsOwnWords)
{
    module(1).temperature = -5;
    module(1).bytes[66] = 113;
    // Plain mode keeps the part number padded with spaces and abbreviates the kind to sw. The REST
    // read below trims the padding and spells out shortwave.
    EXPECT_VALUES(byId(wwnOf(1)), {"Name", "sw"}, {"VendorPN", "SFP-32SW-01     "}, {"VendorName", "ZORVANT"},
                  {"Speed", "8,16,32_Gbps"}, {"Location", "0/A/1"}, {"NumPhysicalPins", "2"}, {"SfpType", "1"},
                  {"PowerOnTime", "8760"}, {"Temperature", "-5"}, {"DigitalStatus", "0"}, {"MaxVoltageAlarm", "-"},
                  {"MediaDistance", ""}, {"RemoteIdentifier", ""});
    // The name may carry a third number after slot and port: fc/0/1/9 still reads the module of
    // port 0/1.
    EXPECT_VALUES(byName("fc/0/1/9"), {"Name", "shortwave"}, {"VendorPN", "SFP-32SW-01"}, {"VendorOUI", "02:0a:0b"},
                  {"Wavelength", "850"}, {"RxPower", "560"}, {"Current", "7.5"}, {"Nominalbaudrate", "283"},
                  {"MediaDistance", "distance=short"}, {"MediaSpeedCapability", "speed=8|speed=16|speed=32"},
                  {"OptionalSignals", "signal=loss-of-signal|signal=tx-fault|signal=tx-disable"},
                  {"Alarmflags", "high-alarm=0x0|low-alarm=0x0"});
    // Relies on the REST flag that byName left set. Plain mode gave 0/A/1 for this location, REST
    // gives an empty one.
    EXPECT_VALUES(read("Media", {{"InterfaceSlotPort", "fc/0/1/9"}, {"Location", ""}}), {"Location", ""});
    // With no poll time recorded, the measured values are left out instead of being shown from old
    // data.
    record(1).mediaPollTime = 0;
    EXPECT_VALUES(byName("fc/0/1"), {"Temperature", "-"}, {"TxPower", "-"}, {"LastPolltime", ""},
                  {"StateTransitions", "1"});
}

TEST_F(MediaTest, TheBytesAreReadByTheKindOfModule)
{
    // Each case overrides raw bytes, keyed by offset, and lists what must be read from them. The
    // same offset means different things by module kind: byte 18 holding 50 gives 100 in the first
    // case, while in the second, 3 is a copper length of 3. Values can span bytes: 0x65 and 0x90
    // make 26000, which divided by 20 is wavelength 1300, and 1, 2 and 3 make 1 * 65536 + 2 * 256
    // + 3 = 66051 hours.
    const struct {
        std::map<int, uint8_t> bytes;
        Values expected;
    } cases[] = {
        {{{0, 17}, {15, 35}, {18, 50}, {56, 0}, {57, 'B'}, {58, 0}, {60, 0x65}, {61, 0x90}, {19, 9}},
         {{"MultimodeOM3_50umfiber", "70"},
          {"MultimodeOM4_50umfiber", "100"},
          {"VendorRev", "B"},
          {"Wavelength", "1300"},
          {"Maximumbaudrate", "0"},
          {"Optionalsignalvalue", "001a7000"},
          {"PowerOnTime", "9"}}},
        {{{0, 13}, {15, 35}, {18, 3}, {58, 0xa0}}, {{"Linklengthcopper", "3"}, {"TxPower", "-"}, {"PowerOnTime", "-"}}},
        {{{0, 30}, {7, 0}, {2, 0x0d}},
         {{"MediaDistance", "distance=long"}, {"Connector", ""}, {"Optionalsignalvalue", "none"}}},
        {{{7, 0x30}, {11, 4}, {65, 0}},
         {{"MediaDistance", "distance=intermediate|distance=long"},
          {"Encoding", "manchester"},
          {"OptionalSignals", "signal=none"}}},
        {{{1, 1}, {13, 2}, {19, 3}, {36, 0x04}, {18, 7}},
         {{"PowerOnTime", "66051"},
          {"Ewrapenabled", "1"},
          {"Owrapenabled", "0"},
          {"MultimodeOM4_50umfiber", "7"},
          {"Linklengthcopper", "0"}}},
        {{{99, 0}, {36, 0x0f}}, {{"Alarmflags", ""}, {"Statuscontrol", ""}, {"Ewrapenabled", "0"}}},
    };
    for (const auto& [bytes, expected] : cases) {
        // The whole map is replaced, so no override from the case before remains in effect.
        module(1).bytes = bytes;
        EXPECT_PRED_FORMAT2(hasValues, byName("fc/0/1"), expected);
    }
}

TEST_F(MediaTest, SomeSwitchesKeepTheDataOfQualifiedOptics)
{
    constexpr int port = 50; // of the second chip
    module(port).serialNumber = "W123";
    module(port).bytes = {{0, 26}};
    // The records of further chips start at port 32, so port 50 is entry 50 - 32 = 18 of the first
    // of them.
    auto& optic = tarix::model().records.opticsOfFurtherChips[0][port - 32];
    // Entries 0 and 1 are given opposite settings on purpose. The expected electrical 1 and
    // optical 0 can only come from entry 1, which also holds the 22 hours.
    optic.wraps[0].optical = optic.wraps[1].electrical = 1;
    optic.powerOn[1].hours = 22;
    EXPECT_VALUES(byName("fc/0/50"), {"Ewrapenabled", "0"}, {"PowerOnTime", "-"});
    // The data was stored before the first read but was not shown there; the switch model decides
    // whether it is used.
    tarix::model().chassis.model = 181;
    EXPECT_VALUES(byName("fc/0/50"), {"Ewrapenabled", "1"}, {"Owrapenabled", "0"}, {"PowerOnTime", "22"});
}

TEST_F(MediaTest, APeerIsShownWhereThereIsOne)
{
    // The loss is a ratio in decibels: -3.01 means that half of the power arrives, and a received
    // power of 0 gives the logarithm of zero, -inf.
    module(1).txPower = 11'600;
    module(1).rxPower = 0;
    EXPECT_VALUES(byName("fc/0/1"), {"Peerinfoavailability", "1"}, {"RemoteIdentifier", "SFP+"},
                  {"RemoteVoltage", "3310"}, {"RemotemediaSignalloss", "up-stream=-3.01|down-stream=-inf"},
                  {"RemoteMediaSpeedCapability", "speed=4|speed=8|speed=16|speed=32"},
                  {"RemoteMediaTemperatureAlarm", "high-alarm=75|low-alarm=-5|high-warning=70|low-warning=0"},
                  {"RemoteMediaVoltageAlarm", "high-alarm=3630|low-alarm=2970|high-warning=3465|low-warning=3135"});
    EXPECT_VALUES(byName("fc/0/24"), {"Peerinfoavailability", "0"}, {"RemoteOpticalProductData", "-"});

    // Port 24 has no light and follows one that has; the module of port 58 is of copper.
    const auto reply = listedWith(MOX_SESSION_STREAM, "Media");
    // The streamed row of port 24 is cut out up to the next port, to show that no remote values
    // were carried over from an earlier row.
    const size_t start = reply.find("fc/0/24");
    EXPECT_LACKS(reply.substr(start, reply.find("fc/0/25") - start), "remote-");
    // Port 1 still receives no power here. JSON has no notation for infinity, so the value must be
    // left out of the reply.
    EXPECT_LACKS(reply, "-inf");
    // Each reply is copied because its white space is removed, which makes the check independent
    // of how the JSON is laid out.
    for (auto text : {reply, listedWith(0, "Media")}) { // the value is an object, not a list
        std::erase_if(text, isspace);
        EXPECT_HOLDS(text, R"("remote-media-signal-loss":{"up-stream":-3.0)");
    }
}

TEST_F(ChassisMediaTest, KeysThatNameNoModuleAreRefused)
{
    // Names are checked in stages, from the form of the text through the interface type and the
    // port to the presence of a module. Trailing text, as in fc/1/2x, makes the whole name
    // invalid. The messages for FC and GE ports differ by a final period.
    for (const auto& [name, error] : Values{{"", "object: Missing key attribute in the request"},
                                            {"f/1/2", "object: Invalid input"},
                                            {"fc/1", "object: Invalid input"},
                                            {"fc/1/2x", "object: Invalid input"},
                                            {"xy/1/2", "object: Invalid Interface type"},
                                            {"fc/1/20", "Invalid slot/port/interface type specified"},
                                            {"ge/3/99", "Invalid slot/port/interface type specified."},
                                            {"te/1/0", "object: Invalid Interface type for given port"},
                                            {"fc/1/5", "media not present in specified port"},
                                            {"ge/3/2", "media not present in specified port"}})
        EXPECT_EQ(byName(name)["error"], error) << name;
    // Device IDs go through plain mode and have messages of their own. The whole text must match,
    // so te1/14 followed by anything else is refused.
    for (const auto& [id, error] : Values{{"00:00:00:00:00:00:00:00", "DeviceID: invalid DeviceIDx property"},
                                          {"3/ge0x", "DeviceID: invalid DeviceIDx property"},
                                          {"te1/14; x", "DeviceID: invalid DeviceIDx property"},
                                          {"3/ge99", "Invalid slot/gige port specified."},
                                          {"3/ge5", "DeviceID: No SFP installed (warning)"},
                                          {"TE1/0", "Ifindex conversion failed"}})
        EXPECT_EQ(byId(id)["error"], error) << id;
    EXPECT_EQ(byId(wwnOf(20))["error"], "Specified port not present.");
    EXPECT_EQ(byId(wwnOf(5))["error"], "Serial media not present in specified port.");
    // A result of 0 from this call does not fail the read; the object comes back without a
    // temperature.
    tarix::fail("gbicSerialId", 0);
    EXPECT_VALUES(byId(wwnOf(0)), {"Temperature", "-"});
}

TEST_F(ChassisMediaTest, GeAndEthernetPortsShowTheirOwnModules)
{
    // This warning arrives as the object's error although the other values were read, so it is
    // expected together with them.
    const Value undiagnosed{"error", "DigitalDiag: DigitalDiag not supported in SFP (warning)"};
    EXPECT_VALUES(byId("3/ge1"), {"SerialNo", "ZB100301        "}, {"Location", "3/A/1"}, {"Wavelength", "1310"},
                  {"SfpType", "1"}, {"PowerOnTime", "-1"}, {"DigitalStatus", "-1"}, undiagnosed);
    for (const int code : {1, -1}) { // no failures
        tarix::fail("mdGetSfpHealth", code);
        EXPECT_VALUES(byId(wwnOf(0)), {"DigitalStatus", "0"});
    }

    const Values owner{{"CreationClassName", "Zorvant_Switch"}, {"Name", wwnText(wwn)}};
    const auto modules = follow("Switch", owner, "GigeModule_In_Switch");
    // Stops the test on a wrong count, because the checks below index three elements.
    ASSERT_EQ(modules.size(), 3u);
    EXPECT_VALUES(modules[0], {"DeviceID", "3/ge0"}, {"Name", "sw"}, undiagnosed);
    EXPECT_VALUES(modules[1], {"DeviceID", "3/ge1"}, {"Name", "lw"}, undiagnosed);
    EXPECT_VALUES(modules[2], {"DeviceID", "3/ge2"}, {"Name", "cu"}, undiagnosed);

    EXPECT_VALUES(byId("te1/14"), {"Speed", "10_GB/s"}, {"SfpType", "0"}, {"Location", ""}, undiagnosed);
    tarix::fail("dce_api_get_sfp_info", -2);
    EXPECT_EQ(byId("TE1/14")["error"], "No such interface");
    EXPECT_EQ(columns(list("Media"), "Location"),
              (Texts{"1/A/0", "1/A/1", "1/A/2", "1/A/8", "1/A/9", "1/A/13"})); // FC ports only
    // The list above ran in the plain mode left by byId and held FC ports. In REST mode GE and
    // Ethernet modules join it, and the copper ones drop out.
    useRest();
    EXPECT_EQ(columns(list("Media"), "InterfaceSlotPort"),
              (Texts{"fc/1/0", "fc/1/1", "fc/1/8", "fc/1/9", "fc/1/13", "ge/3/0", "ge/3/1", "te/1/10", "te/1/11",
                     "te/1/14"})); // no copper modules
    // The REST flag set above still applies, so this list uses interface names as well.
    enter(1);
    EXPECT_EQ(columns(list("Media"), "InterfaceSlotPort"),
              (Texts{"fc/1/16", "fc/1/17", "fc/1/18", "fc/1/28", "fc/1/29"})); // also a trunk's links
}

} // namespace
} // namespace mox::test
