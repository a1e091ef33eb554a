// The switch class as a whole: keys, requests, associations.
#include "core/kit/provider.h"
#include "platform/guards.h"
#include "platform/switch/configuration.h"
#include "tests/providers/switch/switch_object_test.h"
#include <mox/classes/switch.h>
#include "tarix/standin/fabric/fabric.h"

using namespace mox;
using namespace mox::test;

namespace {

const auto& nameKey = ZORVANT_SWITCH_NAME_ID;
const auto& friendlyName = ZORVANT_SWITCH_ELEMENTNAME_ID;
const auto& agModeText = ZORVANT_SWITCH_ISAGMODESTRING_ID;
const auto& agMode = ZORVANT_SWITCH_ISAGMODE_ID;

class SwitchClassTest : public SwitchObjectTest<SwitchTest> {
protected:
    std::string& name() { return tarix::currentSwitch()->name; }
};
class ChassisSwitchClassTest : public SwitchObjectTest<ChassisTest> {};

TEST_F(SwitchClassTest, ARequestNamesTheSwitch)
{
    auto object = keys();
    EXPECT_EQ(findText(*object, nameKey), "10:00:02:0a:0b:00:01:00");
    EXPECT_EQ(findText(*object, ZORVANT_SWITCH_CREATIONCLASSNAME_ID), "Zorvant_Switch");

    const struct {
        uint32_t flags;
        bool withClass;
        const char* name;
        const char* objectError;
        const char* nameError;
    } cases[] = {
        {0, true, "10:00:02:0A:0B:00:01:00", "", ""},
        {0, false, "10:00:02:0a:0b:00:01:00", "Missing key property CreationClassName", ""},
        {MOX_SESSION_REST, false, "10:00:02:0a:0b:00:01:00", "", ""},
        {0, true, nullptr, "Missing key property Name", ""},
        {0, true, "10:00:02:0a:0b:00:01:01", "", "WWN is invalid"},
        {0, true, "", "", "WWN is invalid"},
    };
    for (const auto& [flags, withClass, wwnText, objectError, nameError] : cases) {
        session.flags = flags;
        auto object = this->object(ZORVANT_SWITCH_ID);
        if (withClass)
            fill(*object, ZORVANT_SWITCH_CREATIONCLASSNAME_ID, "whatever");
        if (wwnText)
            fill(*object, nameKey, wwnText);
        name() = "before";
        fill(*object, friendlyName, "after");
        EXPECT_RESULT(MOX_SetInstance(&session, object.get(), wwn), MOX_SUCCESS, "");
        EXPECT_EQ(textOfError(object->objectError), objectError);
        EXPECT_EQ(propertyError(*object, nameKey), nameError);
        EXPECT_EQ(name(), *objectError || *nameError ? "before" : "after");
    }
}

TEST_F(SwitchClassTest, AnAdminDomainSeesItsOwnNameOfTheSwitch)
{
    auto& domain = tarix::currentSwitch()->part<tarix::Fabric>().effectiveDomains[7];
    const AdminDomainGuard guard(7);
    EXPECT_EQ(findText(*keys(), nameKey), "10:07:02:0a:0b:00:01:00");
    EXPECT_EQ(text(friendlyName), "core1");

    EXPECT_EQ(errorOfChange(friendlyName, "other"), "input parameters failed ad check.");
    EXPECT_EQ(name(), "core1");
    domain.members = {"10:00:02:0a:0b:00:01:00"};
    tarix::fail("ad_get_switch_access_ng", -1);
    EXPECT_EQ(errorOfChange(friendlyName, "other"), "input parameters failed ad check.");
    EXPECT_EQ(errorOfChange(friendlyName, "other"), "");
    EXPECT_EQ(name(), "other");
    EXPECT_EQ(errorOfChange(ZORVANT_SWITCH_ISISCSIENABLED_ID, true), "input parameters failed ad check.");
}

TEST_F(SwitchClassTest, OtherProvidersNameOtherSwitches)
{
    MOX_Instance* out = nullptr;
    EXPECT_RESULT(mox_CreateSwitchObjectKeys(&session, wwn, otherWwn, &out), MOX_SUCCESS, "");
    const InstancePtr object(out);
    EXPECT_EQ(findText(*object, nameKey), "10:00:00:05:1e:ff:ff:ff");
    EXPECT_EQ(object->properties.size(), 2u);
}

TEST_F(SwitchClassTest, WhatCannotBeChangedSaysSo)
{
    EXPECT_EQ(errorOfChange(ZORVANT_SWITCH_ISISCSIENABLED_ID, true), "Failed to access ISCSI feature");
    EXPECT_EQ(errorOfChange(ZORVANT_SWITCH_ISCSIGWTGTIQNPREFIX_ID, "iqn"), "ISCI feature disabled.");
    EXPECT_EQ(errorOfChange(ZORVANT_SWITCH_DEDICATED_ID, "6"), ""); // read-only: ignored

    // If the two modes agree, they are applied. Otherwise the whole request is refused.
    const struct {
        const char* text;
        int number;
        int32_t code;
        const char* message;
    } cases[] = {
        {"enabled", 1, MOX_INVALID_PARAMETER, ""},
        {"on", 3, MOX_INVALID_PARAMETER, "invalid inputs"},
        {"enabled now", 3, MOX_SUCCESS, ""},
    };
    for (const auto& [text, number, code, message] : cases) {
        auto object = keys();
        fill(*object, friendlyName, "agreed");
        fill(*object, agModeText, text);
        fill(*object, agMode, number);
        EXPECT_RESULT(MOX_SetInstance(&session, object.get(), wwn), code, message);
        EXPECT_EQ(name(), code ? "core1" : "agreed");
    }
}

TEST_F(SwitchClassTest, Associations)
{
    const auto errorOf = [this](const char* name, auto enumerate) {
        MOX_ClassId association{-1, "", ""};
        copyText(association.name, name);
        auto object = keys();
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(enumerate(&session, wwn, &association, object.get(), &list), MOX_SUCCESS, "");
        EXPECT_EQ(list[1], nullptr) << name; // only the switch itself is listed
        freeList(list);
        return textOfError(object->operationError);
    };
    for (const auto enumerate : {MOX_EnumerateAssociatedInstanceKeys, MOX_EnumerateAssociatedInstances}) {
        EXPECT_EQ(errorOf("GetAllBNExcludedPorts", enumerate), "");
        EXPECT_EQ(errorOf("GetAllBNCustomSettingsPorts", enumerate), "Invalid association name");
        EXPECT_EQ(errorOf("Ports", enumerate), "Unrecognized association name");
    }
}

TEST_F(SwitchClassTest, DocumentsReadAndChangeTheSwitch)
{
    const std::string name = "10:00:02:0a:0b:00:01:00";
    session.flags = MOX_SESSION_REST;
    auto reply = send(R"({"request": {"restFormat": 2, "opcode": "EnumerateInstances", "restOperation": 16,
        "classname": "fibrechannel-switch", "class": {"fibrechannel-switch": {}}}})");
    for (const char* leaf : {R"("name": "10:00:02:0a:0b:00:01:00")", R"("domain-id": 1)", R"("is-enabled-state": true)",
                             R"("user-friendly-name": "core1")", R"("subnet-mask": "255.255.255.0")"})
        EXPECT_NE(reply.find(leaf), std::string::npos) << leaf << reply;

    send(R"({"request": {"restFormat": 2, "opcode": "SetInstance", "restOperation": 32,
        "classname": "fibrechannel-switch", "class": {"fibrechannel-switch": {"name": ")" +
         name + R"(",
        "is-enabled-state": false, "domain-id": 7, "user-friendly-name": "first"}}}})");

    session.flags = 0;
    EXPECT_EQ(number(ZORVANT_SWITCH_ENABLEDSTATE_ID), 3);
    EXPECT_EQ(text(ZORVANT_SWITCH_OTHERIDENTIFYINGINFO_ID), "7");

    const std::string object = R"(<Class name="Zorvant_Switch" majorVersion="1" minorVersion="3" propertyCount="3">
        <Property name="CreationClassName" type="string"><Value>Zorvant_Switch</Value></Property>
        <Property name="Name" type="string"><Value>)" +
                               name + "</Value></Property>";
    reply = send(R"(<Request opcode="SetInstance" objectCount="1">)" + object +
                 R"(<Property name="ElementName" type="string"><Value>port5</Value></Property></Class></Request>)");
    EXPECT_NE(reply.find("duplicate of a portname"), std::string::npos) << reply;
    reply = send(R"(<Request opcode="GetInstance" objectCount="1">)" + object +
                 R"(<Property name="ElementName" type="string"/></Class></Request>)");
    EXPECT_NE(reply.find("first"), std::string::npos) << reply;
}

TEST_F(ChassisSwitchClassTest, EachLogicalSwitchIsItsOwnObject)
{
    session.flags = MOX_SESSION_REST;
    const LogicalSwitchGuard guard(2);
    const auto& mainframe = *tarix::currentSwitch();
    std::copy(mainframe.wwn.begin(), mainframe.wwn.end(), wwn);
    auto object = change(friendlyName, "zos");
    EXPECT_EQ(propertyError(*object, friendlyName), "");
    EXPECT_EQ(mainframe.name, "zos");
    EXPECT_EQ(number(ZORVANT_SWITCH_OTHERIDENTIFYINGINFOINT_ID), 21);
    EXPECT_EQ(errorOfChange(friendlyName, "base"),
              "Cannot set switch name- base already exists for the Logical switch with FID:40;");
}

} // namespace
