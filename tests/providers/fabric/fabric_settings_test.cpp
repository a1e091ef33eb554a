#include "platform/switch/configuration.h"
#include "providers/fabric/classes.h"
#include "tests/fixture.h"
#include "tarix/standin/fabric/fabric.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& priorityId = ZORVANT_CONFIGUREFABRIC_PRINCIPALPRIORITY_ID;
const auto& selectionId = ZORVANT_CONFIGUREFABRIC_FABRICPRINCIPAL_ID;
constexpr char priorityWhileDisabling[] =
    "Principal priority cannot be set while disabling principal-selection-enabled.";

class FabricSettingsTest : public SwitchTest {
protected:
    FabricSettingsTest() { session.flags = MOX_SESSION_REST; }

    // Runs a Set with the given properties, and returns its object.
    InstancePtr change(std::optional<bool> selection, const char* priority, std::optional<bool> insistent = {},
                       std::optional<bool> preserved = {})
    {
        auto fabric = object(ZORVANT_CONFIGUREFABRIC_ID);
        if (insistent)
            set(&session, *fabric, ZORVANT_CONFIGUREFABRIC_IDIDMODE_ID, *insistent);
        if (preserved)
            set(&session, *fabric, ZORVANT_CONFIGUREFABRIC_PDIDMODE_ID, *preserved);
        if (selection)
            set(&session, *fabric, selectionId, *selection);
        if (priority)
            set(&session, *fabric, priorityId, priority);
        EXPECT_RESULT(MOX_SetInstance(&session, fabric.get(), wwn), MOX_SUCCESS, "");
        return fabric;
    }

    InstancePtr read()
    {
        auto fabric = object(ZORVANT_CONFIGUREFABRIC_ID);
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, fabric.get()), MOX_SUCCESS, "");
        return fabric;
    }

    tarix::PrincipalSelection& selection() { return tarix::currentSwitch()->part<tarix::Fabric>().principalSelection; }
    size_t commits() { return tarix::journal(tarix::Event::Run).size(); }
};

TEST_F(FabricSettingsTest, PrincipalSelectionIsReadBack)
{
    auto fabric = read();
    EXPECT_EQ(findInteger(*fabric, selectionId), 0);
    EXPECT_EQ(find(*fabric, priorityId)->unsupported, 1);

    change(true, "0x33");
    EXPECT_EQ(selection().priority, 0x33);
    fabric = read();
    EXPECT_EQ(findInteger(*fabric, selectionId), 1);
    EXPECT_EQ(findText(*fabric, priorityId), "0x33");
    change({}, "0X0a");
    change(true, nullptr); // it is on already
    EXPECT_EQ(selection().priority, 10);
    EXPECT_EQ(textOfError(change(false, "0x0b")->operationError), priorityWhileDisabling);
    EXPECT_EQ(textOfError(change(false, "0x0a")->operationError), "") << "as it was read";
    EXPECT_FALSE(selection().enabled);
    EXPECT_EQ(commits(), 0u);
}

TEST_F(FabricSettingsTest, PrioritiesAreChecked)
{
    const struct {
        std::optional<bool> selection;
        const char* priority;
        const char* error;
    } cases[] = {
        {{}, "0x33", "Principal priority cannot be set when principal-selection-enabled is disabled."},
        {true, "33", "Priority value must contain a leading 0x (i.e. 0x33)"},
        {true, "0x", "Priority value not in range"},
        {true, "0x0", "Priority value not in range"},
        {true, "0x-1", "Priority value not in range"},
        {true, "0x100", "Priority value not valid"},
        {true, "", "Priority value not valid"},
    };
    for (const auto& [selected, priority, error] : cases) {
        EXPECT_EQ(propertyError(*change(selected, priority), priorityId), error) << priority;
        EXPECT_FALSE(selection().enabled);
    }
    EXPECT_EQ(textOfError(change(false, "0x33")->operationError), priorityWhileDisabling);
}

TEST_F(FabricSettingsTest, DomainIdModesAreCommitted)
{
    auto fabric = change({}, nullptr, true, true);
    EXPECT_EQ(textOfError(fabric->objectError), "Disallowed, Switch must be disabled");
    selection().enabled = true;
    change(false, nullptr, false); // the mode stays as it is
    EXPECT_FALSE(selection().enabled);
    EXPECT_EQ(commits(), 0u);

    tarix::currentSwitch()->enabled = false;
    // The stored mode takes effect although the priority is refused.
    fabric = change({}, "0x33", true, false);
    EXPECT_NE(propertyError(*fabric, priorityId), "");
    EXPECT_EQ(configInteger("fabric.ididmode"), 1);
    EXPECT_EQ(configInteger("fabric.pdidModeDisable"), 1);
    EXPECT_EQ(tarix::journal(tarix::Event::Run).back(), "configcommit -i 0");
    EXPECT_EQ(findInteger(*read(), ZORVANT_CONFIGUREFABRIC_PDIDMODE_ID), 0);

    tarix::currentSwitch()->ficon = true;
    EXPECT_EQ(propertyError(*change({}, nullptr, {}, true), ZORVANT_CONFIGUREFABRIC_PDIDMODE_ID),
              "Update not supported on FICON switch");
    EXPECT_EQ(propertyError(*change({}, nullptr, {}, false), ZORVANT_CONFIGUREFABRIC_PDIDMODE_ID), "");
    tarix::currentSwitch()->ficon = false;
    tarix::fail("ls_get_attribute", -1); // it is not known whether this is a FICON switch
    EXPECT_EQ(propertyError(*change({}, nullptr, {}, true), ZORVANT_CONFIGUREFABRIC_PDIDMODE_ID),
              "Update not supported on FICON switch");
}

TEST_F(FabricSettingsTest, WhatCannotBeReadHasNoValue)
{
    tarix::fail("FABRIC_IPC", -1);
    auto fabric = read();
    EXPECT_TRUE(find(*fabric, selectionId)->unsupported && find(*fabric, priorityId)->unsupported);
    EXPECT_EQ(findInteger(*fabric, ZORVANT_CONFIGUREFABRIC_PDIDMODE_ID), 1);
    tarix::fail("configGet", -1, 3); // a single failure could mean that the key is missing
    EXPECT_TRUE(find(*read(), ZORVANT_CONFIGUREFABRIC_IDIDMODE_ID)->unsupported);

    session.flags = 0;
    tarix::fail("FABRIC_IPC", -1);
    fabric = object(ZORVANT_CONFIGUREFABRIC_ID);
    const auto result = MOX_GetInstance(&session, wwn, fabric.get());
    EXPECT_EQ(result.code, -1);
    EXPECT_EQ(result.subcode, CONFIGUREFABRIC_FABRICPRINCIPAL);
    EXPECT_EQ(propertyError(*fabric, selectionId), "Principal selection mode action failed");
}

} // namespace
