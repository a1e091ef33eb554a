#include <mox/classes/ficon.h>
#include <mox/ficon.h>

#include "platform/text/comma_lists.h"
#include "tarix/standin/ficon/ficon.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

class FiconTest : public ObjectTest {
protected:
    FiconTest() : ObjectTest(tarix::Preset::Chassis) { enter(2); }

    std::string errorText(const MOX_ErrorHalf& error) const override { return textWithCode(error); }

    // The older classes report an error on the object, too.
    static std::string ofObjectToo(const std::string& error, const std::string& where = "")
    {
        return "object: " + error + "; " + where + error;
    }

    tarix::Ficon& ficon() { return tarix::currentSwitch()->part<tarix::Ficon>(); }
};

TEST_F(FiconTest, SettingsChangeInTheirOrderAndReadBackUpToTheFirstFailure)
{
    EXPECT_EQ(change("FICONCUP", {{"posc", "0"}, {"ualertModeInvAtt", "1"}, {"fmsMode", "0"}, {"dcam", "1"}}),
              "fmsMode: FMS mode cannot be disabled (-61)");
    EXPECT_VALUES(read("FICONCUP"), {"posc", "0"}, {"asm", "1"}, {"dcam", "0"}, {"ualertModeInvAtt", "1"});
    const auto events = tarix::journal(tarix::Event::Raised);
    ASSERT_EQ(events.size(), 2u);
    EXPECT_HOLDS(events[0], "POSC");
}

TEST_F(FiconTest, EachSettingChangesAloneAndReadsBack)
{
    for (const std::string name :
         {"posc", "uam", "asm", "dcam", "ualertModeFru", "ualertModeHsc", "ualertModeInvAtt"}) {
        auto expected = read("FICONCUP");
        expected[name] = expected[name] == "1" ? "0" : "1";
        EXPECT_EQ(change("FICONCUP", {{name, expected[name]}}), "") << name;
        EXPECT_EQ(read("FICONCUP"), expected);
    }
}

TEST_F(FiconTest, WithoutFmsModeLittleIsShownAndNothingChanged)
{
    ficon().managed = false;
    EXPECT_EQ(list("FICONCUP").at(0).size(), 4u);
    EXPECT_EQ(change("FICONCUP", {{"ualertModeFru", "0"}}), "FMS mode is not enabled (-1)");
    EXPECT_VALUES(read("FICONLP", {{"linkAddress", "x"}}), {"error", "FMS mode is not enabled (-1)"});
    const std::pair<const MOX_ClassId&, int32_t> lists[] = {
        {ZORVANT_LIRR_ID, MOX_OP_ENUMERATE_INSTANCES},
        {ZORVANT_REPORTINGPATH_ID, MOX_OP_ENUMERATE_INSTANCE_KEYS},
    };
    for (const auto& [id, opcode] : lists) {
        MOX_InstanceList found = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, &id, wwn, &found), MOX_SUCCESS, "");
        const auto objects = owned(found);
        EXPECT_EQ(columns(shown(objects), ""), Texts{"FMS mode is disabled (-1)"});
        EXPECT_EQ(objects.at(0)->operationErrorOpcode, opcode);
    }
    EXPECT_EQ(change("FICONCUP", {{"asm", "1"}, // as it was read
                                  {"ualertModeFru", "1"},
                                  {"fmsMode", "1"}}),
              "");
    EXPECT_EQ(list("FICONCUP").at(0).size(), 9u);
    EXPECT_EQ(edit("CUP", {}, {{"fmsMode", "0"}}), "");
    EXPECT_FALSE(ficon().managed);
}

TEST_F(FiconTest, ABusyDeviceTellsForHowLong)
{
    ficon().allegiance = {1, timeBaseInMilliseconds() - 3'725'042};
    const auto error = change("FICONCUP", {{"posc", "0"}});
    EXPECT_TRUE(error.starts_with("posc: control device was in a busy state for 1 hours, 2 minutes and ")) << error;
    tarix::fail("ficu_allegiance_get", FICU_BUSY);
    EXPECT_EQ(change("FICONCUP", {{"posc", "0"}}), "Allegiance is not known (-19)");
    EXPECT_TRUE(ficon().modes & FICU_POSC);
    EXPECT_EQ(change("CUP", {{"KVD_Server", "0"}, {"resetAllegiance", "1"}, {"modeRegister", "0"}}), "");
    EXPECT_EQ(ficon().modes, 0u);
}

TEST_F(FiconTest, APathBecomesTheReportingPath)
{
    const auto link = columns(list("FICONLP"), "linkAddress").at(0);
    const struct {
        std::string link, image, state, error;
    } cases[] = {
        {"", "0x02", "Current", "Link Address value must be provided (0xff1500)"},
        {"5A29", "0x02", "Current",
         "Link Address value must contain four hex characters and leading 0x (i.e. 0x5A29) (0xff1002)"},
        {"005A29", "0x02", "Current", "Link Address value must contain a leading 0x (i.e. 0x5A29) (0xff1002)"},
        {"0x-A29", "0x02", "Current", "Link Address value must only contain hex characters (0xff1002)"},
        {link, "0x2", "Current",
         "Channel Image ID value contain two hex characters and leading 0x (i.e. 0x5A) (0xff1002)"},
        {link, "0002", "Current", "Channel Image ID value must contain a leading 0x (i.e. 0x5A) (0xff1002)"},
        {link, "0x02", "current", "reportingPathState: Invalid reporting path state (-62)"},
        {link, "0x03", "Current", "Logical path is in the reset state (-9)"},
        {link, "0X02", "Current reporting path", ""},
    };
    for (const auto& one : cases)
        EXPECT_EQ(
            change("FICONLP", {{"linkAddress", one.link}, {"chid", one.image}, {"reportingPathState", one.state}}),
            one.error);
    EXPECT_EQ(columns(list("FICONLP"), "reportingPathState"), (Texts{"Primary", "Current", "NA"}));

    const auto key = [&](const char* image) {
        return Values{{"PID", std::to_string(ficon().paths[0].portAddress)}, {"CHID", image}};
    };
    EXPECT_EQ(change("ReportingPath", key("1")), "");
    EXPECT_VALUES(read("ReportingPath", key("1")), {"Reportingpath", "1"});
    EXPECT_VALUES(read("ReportingPath", key("3")), {"State", "0"});
    EXPECT_VALUES(read("ReportingPath", key("9")),
                  {"error", "object: Could not find the requested LP entry (0xff1503)"});
}

TEST_F(FiconTest, RecordsOfTheFabricAreListedUnlessTheyAreNotValid)
{
    EXPECT_EQ(columns(list("FICONRNID"), "typeNumber"), (Texts{"007100", "007200"}));
    EXPECT_EQ(columns(list("FICONLIRR"), "listenerType"), Texts{"Conditional-C"});
    EXPECT_EQ(columns(list("LIRR"), "Type"), Texts{"N"});
    EXPECT_EQ(columns(list("FICONRLIR"), "linkFailureType"), Texts{"Loss of signal or synchronization"});
    EXPECT_EQ(columns(list("FICONRLIR"), "switchTypeNumber"), Texts{"007300"});
    EXPECT_VALUES(read("FICONSWITCHRNID", {{"switchAddr", "0x15"}}), {"sequenceNumber", "000000000021"});
    EXPECT_VALUES(read("FICONLIRR", {{"linkAddress", "0x0101"}}),
                  {"error", "No LIRR data found for the link address provided (0xff1503)"});

    // Data that may be out of date come last. Data that are not valid are omitted.
    ficon().nodeFlags.begin()->second = 0x20;
    EXPECT_EQ(columns(list("FICONRNID"), "flags"), (Texts{"0x00", "0x20"}));
    ficon().nodeFlags.begin()->second = 0x40;
    EXPECT_EQ(columns(list("FICONRNID"), "flags"), Texts{"0x00"});
    ficon().incidents[0].code = 1;
    EXPECT_TRUE(list("FICONRLIR").empty());
    tarix::fail("ffabGetSwitchID", -1);
    EXPECT_VALUES(list("FICONSWITCHRNID").at(0), {"error", "switchAddr: Data not available (-23)"});
    tarix::fail("ms_getFabricAllRNID", 5);
    EXPECT_EQ(columns(list("FICONRNID"), "flags"), Texts{"Data not available (-23)"});
}

TEST_F(FiconTest, PortTablesAreAppliedWholeOrNotAtAll)
{
    const auto now = [&](const char* table) { return splitList(list("CUP").at(0).at(table), "|", EmptyItems::Keep); };
    auto rows = now("pdcm"), names = now("portNameList");
    Texts blocks(rows.size(), "0");
    rows.at(48).replace(0, 2, "a5");
    names.at(48) = "channel";
    blocks.at(49) = "1";
    const auto update = [&](const Texts& someBlocks, const Value& last) {
        return change("CUP", {{"KVD_Server", "1"},
                              {"pdcm", joinList(rows, "|")},
                              {"portNameList", joinList(names, "|")},
                              {"portBlock", joinList(someBlocks, "|")},
                              last});
    };
    const std::string invalid = "Invalid parameter (-2)";
    EXPECT_EQ(update({"1", "1"}, {"switchName", "zeta"}), ofObjectToo(invalid));
    EXPECT_EQ(update(blocks, {"currentCodePage", "1"}), ofObjectToo(invalid, "currentCodePage: "));
    EXPECT_EQ(update(blocks, {"switchName", std::string(25, 'z')}), ofObjectToo(invalid, "switchName: "));
    EXPECT_EQ(change("CUP", {{"KVD_Server", "1"}, {"switchName", "zeta"}}), ofObjectToo(invalid, "switchName: "));
    EXPECT_EQ(change("CUP", {{"fmsMode", "0"}}), "object: No KVD Server Info (0xff1500)");
    rows.at(48).replace(0, 2, "zz"); // must not be read as "all ports allowed"
    EXPECT_EQ(update(blocks, {"switchName", "zeta"}), ofObjectToo(invalid));
    rows.at(48).replace(0, 2, "a5");
    EXPECT_NE(now("portNameList"), names);

    EXPECT_EQ(update(blocks, {"switchName", "zeta"}), "");
    EXPECT_EQ(now("portNameList"), names);
    EXPECT_EQ(now("pdcm"), rows);
    EXPECT_EQ(ficon().prohibited[48].bits[31], 0xfd); // only the CUP's address is allowed among those without a port
    EXPECT_TRUE(tarix::model().records.ports[49].flags & PortRecord::DISABLED);
    EXPECT_EQ(tarix::currentSwitch()->name, "zeta");

    tarix::fail("ficu_fmsmode_get", FICU_NO_DATA);
    EXPECT_VALUES(list("CUP").at(0), {"error", "fmsMode: Data not available (-23)"});
    tarix::fail("ficu_portGetAllNames", FICU_NO_DATA);
    EXPECT_VALUES(
        list("CUP").at(0),
        {"error", ofObjectToo("getting port name for Port:NA failed. - Data not available (-23)", "portNameList: ")});
}

TEST_F(FiconTest, AFileIsMadeWrittenActivatedAndDeleted)
{
    constexpr char id[] = "CUP_ConfigFile";
    const Value name{"fileName", "NIGHT"};
    const std::string invalid = ofObjectToo("Invalid parameter (-2)"), portNames = "a|" + std::string(24, 'b');
    const auto file = [&](const char* ports, const char* codePage, const char* type = "1") {
        return Values{name,
                      {"configType", type},
                      {"codePageId", codePage},
                      {"numOfPorts", ports},
                      {"fileDesc", "For the backups"},
                      {"switchName", "night"},
                      {"pdcmList", "40|80"},
                      {"portBlockList", "0|1"},
                      {"portnameList", portNames}};
    };
    EXPECT_EQ(change(id, file("2", "500")), ofObjectToo("File not found (-4)"));
    EXPECT_EQ(create(id, {name}), "");
    for (const char* other : {"../NIGHT", "..", "-r", "NIGHTLIFE"})
        EXPECT_EQ(remove(id, {{"fileName", other}}), invalid);
    const auto nameless = make(id, file("2", "500"));
    free(std::exchange(nameless->find("portnameList")->value.strings.items[0], nullptr));
    MOX_SetInstance(&session, nameless.get(), wwn);
    EXPECT_VALUES(shown(*nameless), {"error", invalid});
    for (const auto& wrong : {file("3", "500"), file("4294967295", "500"), file("2", "500", "257")})
        EXPECT_EQ(change(id, wrong), invalid);
    EXPECT_EQ(change(id, file("2", "1")), ofObjectToo("Code page - Invalid parameter (-2)"));
    EXPECT_EQ(change(id, {name}), "object: Not all attribute present in set config file obj (0xff1002)");
    EXPECT_EQ(change(id, file("2", "500")), "");
    EXPECT_VALUES(read(id, {name}), {"pdcmList", "40|80"}, {"portnameList", portNames});
    EXPECT_EQ(tarix::currentSwitch()->name, "mainframe");
    EXPECT_EQ(remove(id, {name}), "");
    EXPECT_EQ(create(id, file("2", "1")), ofObjectToo("Code page - Invalid parameter (-2)"));
    EXPECT_EQ(create(id, file("0", "0")), ""); // the refused one has left no file
    EXPECT_EQ(remove(id, {name}), "");
    const Value active{"active", "1"};
    auto whole = file("2", "500");
    whole.push_back(active);
    EXPECT_EQ(create(id, whole), "");
    EXPECT_VALUES(read(id, {name}), {"pdcmList", "40|80"});
    EXPECT_EQ(change(id, {name, active, {"switchName", "day"}}),
              "object: Not all attribute  \t\t\t\t\tpresent in set config file obj (0xff1002)");
    EXPECT_EQ(tarix::currentSwitch()->name, "mainframe");
    EXPECT_EQ(change(id, {name, active}), "");
    EXPECT_EQ(tarix::currentSwitch()->name, "night");

    ficon().files["NIGHT"].portCount = 100'000;
    EXPECT_VALUES(read(id, {name}), {"numOfPorts", "256"});
    EXPECT_EQ(remove(id, {name}), "");
    EXPECT_EQ(columns(list(id), "fileName"), Texts{"IPL"});
}

TEST_F(FiconTest, FrontEndsGetTheDeviceAsLinesAndThePortWhoseNameIsRefused)
{
    Texts names(50);
    names[48] = "channel";
    const auto cup = make("CUP", {{"fmsMode", "-1"}, {"codePages", "37|500"}, {"configFiles", "A|B"}});
    char* text = nullptr;
    uint32_t length = 0;
    EXPECT_RESULT(mox_NVEncodeCUPInstance(&session, cup.get(), "head", "tail", &text, &length), MOX_SUCCESS, "");
    EXPECT_EQ(std::string(text, length), "head\nfmsMode=-1\ncodePages=2, 37, 500\nconfigFiles=2, A, B\ntail\n");
    free(text);

    auto& list = property(&session, *cup, ZORVANT_CUP_PORTNAMELIST_ID);
    setTexts(list, names);
    int32_t failedPort = -1;
    EXPECT_EQ(setPortNameList(&list, &failedPort), 0);
    EXPECT_EQ(tarix::model().ports.at(48).name, "channel");
    ficon().allegiance.state = 1;
    EXPECT_EQ(setPortNameList(&list, &failedPort), FICU_BUSY);
    EXPECT_EQ(failedPort, 48);
}

} // namespace
} // namespace mox::test
