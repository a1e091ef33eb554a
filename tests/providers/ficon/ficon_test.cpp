#include <mox/classes/ficon.h>
#include <mox/ficon.h>

#include "tarix/standin/ficon/ficon.h"
#include "tarix/switch.h"
#include "tests/shown_errors.h"

namespace mox::test {
namespace {

using Texts = std::vector<std::string>;

// A property of a request: a number, a text, or a list of either.
struct Value {
    const MOX_PropertyDesc& descriptor;
    std::variant<int64_t, std::string, Texts, std::vector<int64_t>> value;
};

class FiconTest : public ChassisTest {
protected:
    FiconTest()
    {
        setMySwitch(2);
        MOX_Initialize("test", &session, nullptr, wwn);
    }

    tarix::Ficon& ficon() { return tarix::currentSwitch()->part<tarix::Ficon>(); }

    InstancePtr with(const MOX_ClassId& id, const std::vector<Value>& values)
    {
        auto made = object(id);
        for (const auto& [descriptor, value] : values) {
            auto& target = property(&session, *made, descriptor);
            if (const auto* texts = std::get_if<Texts>(&value))
                setTexts(target, *texts);
            else if (const auto* numbers = std::get_if<std::vector<int64_t>>(&value))
                setIntegers(target, *numbers);
            else if (const auto* text = std::get_if<std::string>(&value))
                setText(target, *text);
            else
                setInteger(target, std::get<int64_t>(value));
        }
        return made;
    }

    InstancePtr read(const MOX_ClassId& id, const std::vector<Value>& keys = {})
    {
        auto made = with(id, keys);
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, made.get()), MOX_SUCCESS, "");
        return made;
    }

    // The older classes report the same error on the object too, so one of them is dropped here.
    static std::string errorOf(const InstancePtr& made)
    {
        const auto ofObject = shownError("object", made->objectError), all = shownErrors(*made);
        return all == ofObject ? all : all.substr(ofObject.size());
    }

    std::string change(const MOX_ClassId& id, const std::vector<Value>& values, MOX_ChangeSlot* how = MOX_SetInstance)
    {
        const auto made = with(id, values);
        EXPECT_RESULT(how(&session, made.get(), wwn), MOX_SUCCESS, "");
        return errorOf(made);
    }

    std::vector<InstancePtr> list(const MOX_ClassId& id)
    {
        MOX_InstanceList found = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, &id, wwn, &found), MOX_SUCCESS, "");
        std::vector<InstancePtr> objects;
        for (auto* place = found; place && *place; ++place)
            objects.emplace_back(*place);
        free(found);
        return objects;
    }

    Texts column(const MOX_ClassId& id, const MOX_PropertyDesc& descriptor)
    {
        Texts texts;
        for (const auto& row : list(id))
            texts.push_back(find(*row, descriptor) ? std::string(textOf(*find(*row, descriptor))) : errorOf(row));
        return texts;
    }
};

TEST_F(FiconTest, SettingsChangeInTheirOrderUpToTheFirstFailure)
{
    EXPECT_EQ(change(ZORVANT_FICONCUP_ID, {{ZORVANT_FICONCUP_POSC_ID, 0},
                                           {ZORVANT_FICONCUP_UALERTMODEINVATT_ID, 1},
                                           {ZORVANT_FICONCUP_FMSMODE_ID, 0},
                                           {ZORVANT_FICONCUP_DCAM_ID, 1}}),
              "FMS mode cannot be disabled (property -61)");
    const auto cup = read(ZORVANT_FICONCUP_ID);
    EXPECT_EQ(findInteger(*cup, ZORVANT_FICONCUP_POSC_ID), 0);
    EXPECT_EQ(findInteger(*cup, ZORVANT_FICONCUP_ASM_ID), 1);
    EXPECT_EQ(findInteger(*cup, ZORVANT_FICONCUP_DCAM_ID), 0);
    EXPECT_EQ(findInteger(*cup, ZORVANT_FICONCUP_UALERTMODEINVATT_ID), 1);
    const auto events = tarix::journal(tarix::Event::Raised);
    ASSERT_EQ(events.size(), 2u);
    EXPECT_NE(events[0].find("POSC"), std::string::npos);
}

TEST_F(FiconTest, WithoutFmsModeLittleIsShownAndNothingChanged)
{
    ficon().managed = false;
    EXPECT_EQ(list(ZORVANT_FICONCUP_ID).at(0)->properties.size(), 4u);
    EXPECT_EQ(change(ZORVANT_FICONCUP_ID, {{ZORVANT_FICONCUP_UALERTMODEFRU_ID, 0}}),
              "FMS mode is not enabled (set -1)");
    EXPECT_EQ(errorOf(read(ZORVANT_FICONLP_ID, {{ZORVANT_FICONLP_LINKADDRESS_ID, "x"}})),
              "FMS mode is not enabled (get -1)");
    EXPECT_EQ(errorOf(list(ZORVANT_LIRR_ID).at(0)), "FMS mode is disabled (list -1)");
    EXPECT_EQ(errorOf(list(ZORVANT_REPORTINGPATH_ID).at(0)), "FMS mode is disabled (keys -1)");
    EXPECT_EQ(change(ZORVANT_FICONCUP_ID, {{ZORVANT_FICONCUP_ASM_ID, 1}, // as it was read
                                           {ZORVANT_FICONCUP_UALERTMODEFRU_ID, 1},
                                           {ZORVANT_FICONCUP_FMSMODE_ID, 1}}),
              "");
    EXPECT_EQ(list(ZORVANT_FICONCUP_ID).at(0)->properties.size(), 9u);
    const auto whole = list(ZORVANT_CUP_ID);
    set(&session, *whole.at(0), ZORVANT_CUP_FMSMODE_ID, 0);
    EXPECT_RESULT(MOX_SetInstance(&session, whole.at(0).get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(errorOf(whole.at(0)), "");
    EXPECT_FALSE(ficon().managed);
}

TEST_F(FiconTest, ABusyDeviceTellsForHowLong)
{
    ficon().allegiance = {1, static_cast<uint32_t>(tb_read() / tb_ticks_p_msec) - 3'725'042};
    const auto error = change(ZORVANT_FICONCUP_ID, {{ZORVANT_FICONCUP_POSC_ID, 0}});
    EXPECT_TRUE(error.starts_with("control device was in a busy state for 1 hours, 2 minutes and ")) << error;
    tarix::fail("ficu_allegiance_get", FICU_BUSY);
    EXPECT_EQ(change(ZORVANT_FICONCUP_ID, {{ZORVANT_FICONCUP_POSC_ID, 0}}), "Allegiance is not known (set -19)");
    EXPECT_TRUE(ficon().modes & FICU_POSC);
    EXPECT_EQ(
        change(ZORVANT_CUP_ID,
               {{ZORVANT_CUP_KVD_SERVER_ID, 0}, {ZORVANT_CUP_RESETALLEGIANCE_ID, 1}, {ZORVANT_CUP_MODEREGISTER_ID, 0}}),
        "");
    EXPECT_EQ(ficon().modes, 0u);
}

TEST_F(FiconTest, APathBecomesTheReportingPath)
{
    const auto link = column(ZORVANT_FICONLP_ID, ZORVANT_FICONLP_LINKADDRESS_ID).at(0);
    const struct {
        std::string link, image, state, error;
    } cases[] = {
        {"", "0x02", "Current", "Link Address value must be provided (set 0xff1500)"},
        {"5A29", "0x02", "Current",
         "Link Address value must contain four hex characters and leading 0x (i.e. 0x5A29) (set 0xff1002)"},
        {"005A29", "0x02", "Current", "Link Address value must contain a leading 0x (i.e. 0x5A29) (set 0xff1002)"},
        {"0x-A29", "0x02", "Current", "Link Address value must only contain hex characters (set 0xff1002)"},
        {link, "0x2", "Current",
         "Channel Image ID value contain two hex characters and leading 0x (i.e. 0x5A) (set 0xff1002)"},
        {link, "0002", "Current", "Channel Image ID value must contain a leading 0x (i.e. 0x5A) (set 0xff1002)"},
        {link, "0x02", "current", "Invalid reporting path state (property -62)"},
        {link, "0x03", "Current", "Logical path is in the reset state (set -9)"},
        {link, "0X02", "Current reporting path", ""},
    };
    for (const auto& one : cases)
        EXPECT_EQ(change(ZORVANT_FICONLP_ID, {{ZORVANT_FICONLP_LINKADDRESS_ID, one.link},
                                              {ZORVANT_FICONLP_CHID_ID, one.image},
                                              {ZORVANT_FICONLP_REPORTINGPATHSTATE_ID, one.state}}),
                  one.error);
    EXPECT_EQ(column(ZORVANT_FICONLP_ID, ZORVANT_FICONLP_REPORTINGPATHSTATE_ID), (Texts{"Primary", "Current", "NA"}));

    const auto key = [&](int64_t image) {
        return std::vector<Value>{{ZORVANT_REPORTINGPATH_PID_ID, ficon().paths[0].portAddress},
                                  {ZORVANT_REPORTINGPATH_CHID_ID, image}};
    };
    EXPECT_EQ(change(ZORVANT_REPORTINGPATH_ID, key(1)), "");
    EXPECT_EQ(findInteger(*read(ZORVANT_REPORTINGPATH_ID, key(1)), ZORVANT_REPORTINGPATH_REPORTINGPATH_ID), 1);
    EXPECT_EQ(findInteger(*read(ZORVANT_REPORTINGPATH_ID, key(3)), ZORVANT_REPORTINGPATH_STATE_ID), 0);
    EXPECT_EQ(errorOf(read(ZORVANT_REPORTINGPATH_ID, key(9))),
              "Could not find the requested LP entry (object 0xff1503)");
}

TEST_F(FiconTest, RecordsOfTheFabric)
{
    EXPECT_EQ(column(ZORVANT_FICONRNID_ID, ZORVANT_FICONRNID_TYPENUMBER_ID), (Texts{"007100", "007200"}));
    EXPECT_EQ(column(ZORVANT_FICONLIRR_ID, ZORVANT_FICONLIRR_LISTENERTYPE_ID), Texts{"Conditional-C"});
    EXPECT_EQ(column(ZORVANT_LIRR_ID, ZORVANT_LIRR_TYPE_ID), Texts{"N"});
    EXPECT_EQ(column(ZORVANT_FICONRLIR_ID, ZORVANT_FICONRLIR_LINKFAILURETYPE_ID),
              Texts{"Loss of signal or synchronization"});
    EXPECT_EQ(column(ZORVANT_FICONRLIR_ID, ZORVANT_FICONRLIR_SWITCHTYPENUMBER_ID), Texts{"007300"});
    const auto own = read(ZORVANT_FICONSWITCHRNID_ID, {{ZORVANT_FICONSWITCHRNID_SWITCHADDR_ID, "0x15"}});
    EXPECT_EQ(findText(*own, ZORVANT_FICONSWITCHRNID_SEQUENCENUMBER_ID), "000000000021");
    EXPECT_EQ(errorOf(read(ZORVANT_FICONLIRR_ID, {{ZORVANT_FICONLIRR_LINKADDRESS_ID, "0x0101"}})),
              "No LIRR data found for the link address provided (get 0xff1503)");

    // Data that may be out of date come last. Data that are not valid are omitted.
    ficon().nodeFlags.begin()->second = 0x20;
    EXPECT_EQ(column(ZORVANT_FICONRNID_ID, ZORVANT_FICONRNID_FLAGS_ID), (Texts{"0x00", "0x20"}));
    ficon().nodeFlags.begin()->second = 0x40;
    EXPECT_EQ(column(ZORVANT_FICONRNID_ID, ZORVANT_FICONRNID_FLAGS_ID), Texts{"0x00"});
    ficon().incidents[0].code = 1;
    EXPECT_TRUE(list(ZORVANT_FICONRLIR_ID).at(0)->properties.empty());
    tarix::fail("ffabGetSwitchID", -1);
    EXPECT_EQ(errorOf(list(ZORVANT_FICONSWITCHRNID_ID).at(0)), "Data not available (property -23)");
    tarix::fail("ms_getFabricAllRNID", 5);
    EXPECT_EQ(errorOf(list(ZORVANT_FICONRNID_ID).at(0)), "Data not available (list -23)");
}

TEST_F(FiconTest, PortTablesAreAppliedWholeOrNotAtAll)
{
    const auto now = [&](const MOX_PropertyDesc& table) { return textsOf(*find(*list(ZORVANT_CUP_ID).at(0), table)); };
    auto rows = now(ZORVANT_CUP_PDCM_ID), names = now(ZORVANT_CUP_PORTNAMELIST_ID);
    std::vector<int64_t> blocks(rows.size());
    rows.at(48).replace(0, 2, "a5");
    names.at(48) = "channel";
    blocks.at(49) = 1;
    const auto update = [&](const std::vector<int64_t>& someBlocks, const Value& last) {
        return change(ZORVANT_CUP_ID, {{ZORVANT_CUP_KVD_SERVER_ID, 1},
                                       {ZORVANT_CUP_PDCM_ID, rows},
                                       {ZORVANT_CUP_PORTNAMELIST_ID, names},
                                       {ZORVANT_CUP_PORTBLOCK_ID, someBlocks},
                                       last});
    };
    EXPECT_EQ(update({1, 1}, {ZORVANT_CUP_SWITCHNAME_ID, "zeta"}), "Invalid parameter (set -2)");
    EXPECT_EQ(update(blocks, {ZORVANT_CUP_CURRENTCODEPAGE_ID, 1}), "Invalid parameter (property -2)");
    EXPECT_EQ(update(blocks, {ZORVANT_CUP_SWITCHNAME_ID, std::string(25, 'z')}), "Invalid parameter (property -2)");
    EXPECT_EQ(change(ZORVANT_CUP_ID, {{ZORVANT_CUP_KVD_SERVER_ID, 1}, {ZORVANT_CUP_SWITCHNAME_ID, "zeta"}}),
              "Invalid parameter (property -2)");
    EXPECT_EQ(change(ZORVANT_CUP_ID, {{ZORVANT_CUP_FMSMODE_ID, 0}}), "No KVD Server Info (object 0xff1500)");
    rows.at(48).replace(0, 2, "zz"); // must not be read as "all ports allowed"
    EXPECT_EQ(update(blocks, {ZORVANT_CUP_SWITCHNAME_ID, "zeta"}), "Invalid parameter (set -2)");
    rows.at(48).replace(0, 2, "a5");
    EXPECT_NE(now(ZORVANT_CUP_PORTNAMELIST_ID), names);

    EXPECT_EQ(update(blocks, {ZORVANT_CUP_SWITCHNAME_ID, "zeta"}), "");
    EXPECT_EQ(now(ZORVANT_CUP_PORTNAMELIST_ID), names);
    EXPECT_EQ(now(ZORVANT_CUP_PDCM_ID), rows);
    EXPECT_EQ(ficon().prohibited[48].bits[31], 0xfd); // only the CUP's address is allowed among those without a port
    EXPECT_TRUE(tarix::model().records.ports[49].flags & PortRecord::DISABLED);
    EXPECT_EQ(tarix::currentSwitch()->name, "zeta");

    tarix::fail("ficu_fmsmode_get", FICU_NO_DATA);
    EXPECT_EQ(errorOf(list(ZORVANT_CUP_ID).at(0)), "Data not available (property -23)");
    tarix::fail("ficu_portGetAllNames", FICU_NO_DATA);
    EXPECT_EQ(errorOf(list(ZORVANT_CUP_ID).at(0)),
              "getting port name for Port:NA failed. - Data not available (property -23)");
}

TEST_F(FiconTest, AFileIsMadeWrittenActivatedAndDeleted)
{
    const auto& id = ZORVANT_CUP_CONFIGFILE_ID;
    const Value name{ZORVANT_CUP_CONFIGFILE_FILENAME_ID, "NIGHT"};
    const auto file = [&](int64_t ports, int64_t codePage) {
        return std::vector<Value>{name,
                                  {ZORVANT_CUP_CONFIGFILE_CONFIGTYPE_ID, 1},
                                  {ZORVANT_CUP_CONFIGFILE_CODEPAGEID_ID, codePage},
                                  {ZORVANT_CUP_CONFIGFILE_NUMOFPORTS_ID, ports},
                                  {ZORVANT_CUP_CONFIGFILE_FILEDESC_ID, "For the backups"},
                                  {ZORVANT_CUP_CONFIGFILE_SWITCHNAME_ID, "night"},
                                  {ZORVANT_CUP_CONFIGFILE_PDCMLIST_ID, Texts{"40", "80"}},
                                  {ZORVANT_CUP_CONFIGFILE_PORTBLOCKLIST_ID, std::vector<int64_t>{0, 1}},
                                  {ZORVANT_CUP_CONFIGFILE_PORTNAMELIST_ID, Texts{"a", std::string(24, 'b')}}};
    };
    EXPECT_EQ(change(id, file(2, 500)), "File not found (set -4)");
    EXPECT_RESULT(MOX_CreateInstance(&session, wwn, with(id, {name}).get()), MOX_SUCCESS, "");
    for (const char* other : {"../NIGHT", "..", "-r", "NIGHTLIFE"})
        EXPECT_EQ(change(id, {{name.descriptor, other}}, MOX_DeleteInstance), "Invalid parameter (delete -2)");
    const auto nameless = with(id, file(2, 500));
    free(std::exchange(find(*nameless, ZORVANT_CUP_CONFIGFILE_PORTNAMELIST_ID)->value.strings.items[0], nullptr));
    MOX_SetInstance(&session, nameless.get(), wwn);
    EXPECT_EQ(errorOf(nameless), "Invalid parameter (set -2)");
    EXPECT_EQ(change(id, file(3, 500)), "Invalid parameter (set -2)");
    EXPECT_EQ(change(id, file(0xffffffff, 500)), "Invalid parameter (set -2)");
    auto otherType = file(2, 500);
    otherType[1].value = 257;
    EXPECT_EQ(change(id, otherType), "Invalid parameter (set -2)");
    EXPECT_EQ(change(id, file(2, 1)), "Code page - Invalid parameter (set -2)");
    EXPECT_EQ(change(id, {name}), "Not all attribute present in set config file obj (object 0xff1002)");
    EXPECT_EQ(change(id, file(2, 500)), "");
    const auto stored = read(id, {name});
    EXPECT_EQ(textsOf(*find(*stored, ZORVANT_CUP_CONFIGFILE_PDCMLIST_ID)), (Texts{"40", "80"}));
    EXPECT_EQ(textsOf(*find(*stored, ZORVANT_CUP_CONFIGFILE_PORTNAMELIST_ID)), (Texts{"a", std::string(24, 'b')}));
    EXPECT_EQ(tarix::currentSwitch()->name, "mainframe");
    EXPECT_EQ(change(id, {name}, MOX_DeleteInstance), "");
    const auto create = [&](const std::vector<Value>& values) {
        const auto made = with(id, values);
        EXPECT_RESULT(MOX_CreateInstance(&session, wwn, made.get()), MOX_SUCCESS, "");
        return errorOf(made);
    };
    EXPECT_EQ(create(file(2, 1)), "Code page - Invalid parameter (create -2)");
    EXPECT_EQ(create(file(0, 0)), ""); // the refused one has left no file
    EXPECT_EQ(change(id, {name}, MOX_DeleteInstance), "");
    EXPECT_EQ(create(file(2, 500)), "");
    EXPECT_EQ(textsOf(*find(*read(id, {name}), ZORVANT_CUP_CONFIGFILE_PDCMLIST_ID)), (Texts{"40", "80"}));
    const Value active{ZORVANT_CUP_CONFIGFILE_ACTIVE_ID, 1};
    EXPECT_EQ(change(id, {name, active, {ZORVANT_CUP_CONFIGFILE_SWITCHNAME_ID, "day"}}),
              "Not all attribute  \t\t\t\t\tpresent in set config file obj (object 0xff1002)");
    EXPECT_EQ(tarix::currentSwitch()->name, "mainframe");
    EXPECT_EQ(change(id, {name, active}), "");
    EXPECT_EQ(tarix::currentSwitch()->name, "night");

    ficon().files["NIGHT"].portCount = 100'000;
    EXPECT_EQ(findInteger(*read(id, {name}), ZORVANT_CUP_CONFIGFILE_NUMOFPORTS_ID), 256);
    EXPECT_EQ(change(id, {name}, MOX_DeleteInstance), "");
    EXPECT_EQ(column(id, ZORVANT_CUP_CONFIGFILE_FILENAME_ID), Texts{"IPL"});
}

TEST_F(FiconTest, HelpersOfFrontEnds)
{
    Texts names(50);
    names[48] = "channel";
    const auto cup = with(ZORVANT_CUP_ID, {{ZORVANT_CUP_FMSMODE_ID, -1},
                                           {ZORVANT_CUP_CODEPAGES_ID, std::vector<int64_t>{37, 500}},
                                           {ZORVANT_CUP_CONFIGFILES_ID, Texts{"A", "B"}}});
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
