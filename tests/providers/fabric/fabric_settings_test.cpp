// How the principal switch and the domain ids of a fabric are chosen.
#include "platform/switch/configuration.h"
#include "providers/fabric/classes.h"
#include "tarix/standin/fabric/fabric.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

constexpr char priorityWhileDisabling[] =
    "Principal priority cannot be set while disabling principal-selection-enabled.";
constexpr char whileDisabled[] =
    "PrincipalPriority: Principal priority cannot be set when principal-selection-enabled is disabled.";

class FabricSettingsTest : public ObjectTest {
protected:
    FabricSettingsTest() { session.flags = MOX_SESSION_REST; }

    std::string change(const Values& values)
    {
        const auto errors = ObjectTest::change("ConfigureFabric", values);
        EXPECT_RESULT(result, MOX_SUCCESS, "");
        return errors;
    }
    Object read() { return ObjectTest::read("ConfigureFabric"); }

    tarix::PrincipalSelection& selection() { return tarix::currentSwitch()->part<tarix::Fabric>().principalSelection; }
    size_t commits() { return tarix::journal(tarix::Event::Run).size(); }
};

TEST_F(FabricSettingsTest, PrincipalSelectionIsReadBack)
{
    EXPECT_VALUES(read(), {"FabricPrincipal", "0"}, {"PrincipalPriority", "-"});
    EXPECT_EQ(change({{"FabricPrincipal", "1"}, {"PrincipalPriority", "0x33"}}), "");
    EXPECT_EQ(selection().priority, 0x33);
    EXPECT_VALUES(read(), {"FabricPrincipal", "1"}, {"PrincipalPriority", "0x33"});

    EXPECT_EQ(change({{"PrincipalPriority", "0X0a"}}), "");
    EXPECT_EQ(change({{"FabricPrincipal", "1"}}), "") << "it is on already";
    EXPECT_EQ(selection().priority, 10);
    EXPECT_EQ(change({{"FabricPrincipal", "0"}, {"PrincipalPriority", "0x0b"}}), priorityWhileDisabling);
    for (const char* time : {"first", "again"})
        EXPECT_EQ(change({{"FabricPrincipal", "0"}, {"PrincipalPriority", "0x0a"}}), "") << "as it was read, " << time;
    EXPECT_FALSE(selection().enabled);
    EXPECT_EQ(commits(), 0u);
}

TEST_F(FabricSettingsTest, BadPrioritiesDoNotTurnTheSelectionOn)
{
    const std::string refused = "Principal selection and priority set failed; PrincipalPriority: Priority value ";
    const Value on{"FabricPrincipal", "1"}, off{"FabricPrincipal", "0"};
    const Refused cases[] = {
        {{{"PrincipalPriority", "0x33"}}, whileDisabled},
        {{on, {"PrincipalPriority", "33"}}, refused + "must contain a leading 0x (i.e. 0x33)"},
        {{on, {"PrincipalPriority", "0x"}}, refused + "not in range"},
        {{on, {"PrincipalPriority", "0x0"}}, refused + "not in range"},
        {{on, {"PrincipalPriority", "0x-1"}}, refused + "not in range"},
        {{on, {"PrincipalPriority", "0x100"}}, refused + "not valid"},
        {{on, {"PrincipalPriority", ""}}, refused + "not valid"},
        {{off, {"PrincipalPriority", "0x33"}}, priorityWhileDisabling},
    };
    for (const auto& [values, errors] : cases) {
        EXPECT_EQ(change(values), errors);
        EXPECT_FALSE(selection().enabled) << errors;
    }
}

TEST_F(FabricSettingsTest, DomainIdModesAreCommittedOnADisabledSwitchOnly)
{
    EXPECT_EQ(change({{"IDIDMode", "1"}, {"PDIDMode", "1"}}), "object: Disallowed, Switch must be disabled");
    selection().enabled = true;
    EXPECT_EQ(change({{"IDIDMode", "0"}, {"FabricPrincipal", "0"}}), "") << "the mode stays as it is";
    EXPECT_FALSE(selection().enabled);
    EXPECT_EQ(commits(), 0u);

    tarix::currentSwitch()->enabled = false;
    EXPECT_EQ(change({{"IDIDMode", "1"}, {"PDIDMode", "0"}, {"PrincipalPriority", "0x33"}}), whileDisabled)
        << "the stored modes take effect all the same";
    EXPECT_EQ(configInteger("fabric.ididmode"), 1);
    EXPECT_EQ(configInteger("fabric.pdidModeDisable"), 1);
    EXPECT_EQ(tarix::journal(tarix::Event::Run).back(), "configcommit -i 0");
    EXPECT_VALUES(read(), {"IDIDMode", "1"}, {"PDIDMode", "0"});

    constexpr char notWithFicon[] = "PDIDMode: Update not supported on FICON switch";
    tarix::currentSwitch()->ficon = true;
    EXPECT_EQ(change({{"PDIDMode", "1"}}), notWithFicon);
    EXPECT_EQ(change({{"PDIDMode", "0"}}), "");
    tarix::currentSwitch()->ficon = false;
    tarix::fail("ls_get_attribute", -1); // it is not known whether this is a FICON switch
    EXPECT_EQ(change({{"PDIDMode", "1"}}), notWithFicon);
}

TEST_F(FabricSettingsTest, WhatCannotBeReadHasNoValue)
{
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_VALUES(read(), {"FabricPrincipal", "-"}, {"PrincipalPriority", "-"}, {"PDIDMode", "1"});
    EXPECT_RESULT(result, MOX_SUCCESS, "");
    tarix::fail("configGet", -1, 3); // a single failure could mean that the key is missing
    EXPECT_VALUES(read(), {"IDIDMode", "-"});

    session.flags = 0;
    tarix::fail("FABRIC_IPC", -1);
    EXPECT_EQ(read()["error"], "0xffffffff; FabricPrincipal: Principal selection mode action failed");
    EXPECT_EQ(result.subcode, CONFIGUREFABRIC_FABRICPRINCIPAL);
}

} // namespace
} // namespace mox::test
