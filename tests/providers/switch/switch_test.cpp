// The switch class as a whole: keys, requests, associations.
#include "core/kit/provider.h"
#include "platform/guards.h"
#include "platform/switch/configuration.h"
#include "tests/providers/switch/switch_object_test.h"
#include "tarix/standin/fabric/fabric.h"

using namespace mox;
using namespace mox::test;

namespace {

class SwitchClassTest : public SwitchObjectTest {
protected:
    // The reference leads straight into the model. Tests use it to set a name without the provider
    // and to see what a request has really stored.
    std::string& name() { return tarix::currentSwitch()->name; }
};
using ChassisSwitchClassTest = ChassisObjectTest;

TEST_F(SwitchClassTest, ARequestNamesTheSwitch)
{
    EXPECT_EQ(withKeys({}), (Values{{"CreationClassName", "Zorvant_Switch"}, {"Name", "10:00:02:0a:0b:00:01:00"}}));

    // The class name has to be present in a plain session, but its value is not compared, as the
    // first row shows. A REST session can do without it.
    const Value anyClass{"CreationClassName", "whatever"};
    const struct {
        uint32_t flags;
        Values keys;
        std::string errors;
    } cases[] = {
        {0, {anyClass, {"Name", "10:00:02:0A:0B:00:01:00"}}, ""},
        {0, {{"Name", "10:00:02:0a:0b:00:01:00"}}, "object: Missing key property CreationClassName"},
        {MOX_SESSION_REST, {{"Name", "10:00:02:0a:0b:00:01:00"}}, ""},
        {0, {anyClass}, "object: Missing key property Name"},
        {0, {anyClass, {"Name", "10:00:02:0a:0b:00:01:01"}}, "Name: WWN is invalid"},
        {0, {anyClass, {"Name", ""}}, "Name: WWN is invalid"},
    };
    for (const auto& [flags, keys, errors] : cases) {
        session.flags = flags;
        // The name is set back before each row, so a refused request cannot pass by finding the
        // result of an earlier one.
        name() = "before";
        // The keys come from the table here, including the rows that lack one. Uppercase digits in
        // the WWN are accepted; a WWN that differs in its last byte is not.
        EXPECT_EQ(ObjectTest::change("Switch", keys + Values{{"ElementName", "after"}}), errors);
        EXPECT_EQ(name(), errors.empty() ? "after" : "before");
    }
}

TEST_F(SwitchClassTest, AnAdminDomainSeesItsOwnNameOfTheSwitch)
{
    auto& domain = tarix::currentSwitch()->part<tarix::Fabric>().effectiveDomains[7];
    // The guard puts the rest of the test into admin domain 7, so every request below is made from
    // there.
    const AdminDomainGuard guard(7);
    // The second byte of the name carries the domain: 10:00 turns into 10:07 for domain 7. The
    // friendly name is not affected.
    EXPECT_VALUES(read({{"ElementName", ""}}), {"Name", "10:07:02:0a:0b:00:01:00"}, {"ElementName", "core1"});

    EXPECT_EQ(change({{"ElementName", "other"}}), "ElementName: input parameters failed ad check.");
    EXPECT_EQ(name(), "core1");
    // Membership of the switch opens ElementName to the domain. IsISCSIEnabled stays closed even
    // then, as the last check shows.
    domain.members = {"10:00:02:0a:0b:00:01:00"};
    // A failed query about access counts as a refusal. It fails once, so the identical request
    // after it goes through.
    tarix::fail("ad_get_switch_access_ng", -1);
    EXPECT_EQ(change({{"ElementName", "other"}}), "ElementName: input parameters failed ad check.");
    EXPECT_EQ(change({{"ElementName", "other"}}), "");
    EXPECT_EQ(name(), "other");
    EXPECT_EQ(change({{"IsISCSIEnabled", "1"}}), "IsISCSIEnabled: input parameters failed ad check.");
}

TEST_F(SwitchClassTest, OtherProvidersNameOtherSwitches)
{
    MOX_Instance* out = nullptr;
    EXPECT_RESULT(mox_CreateSwitchObjectKeys(&session, wwn, otherWwn, &out), MOX_SUCCESS, "");
    // The smart pointer takes over the instance, which the call hands out through a plain pointer.
    const InstancePtr object(out);
    EXPECT_EQ(shown(*object), (Object{{"CreationClassName", "Zorvant_Switch"}, {"Name", "10:00:00:05:1e:ff:ff:ff"}}));
}

TEST_F(SwitchClassTest, WhatCannotBeChangedSaysSo)
{
    EXPECT_EQ(change({{"IsISCSIEnabled", "1"}}), "IsISCSIEnabled: Failed to access ISCSI feature");
    EXPECT_EQ(change({{"ISCSIGwTgtIQNPrefix", "iqn"}}), "ISCSIGwTgtIQNPrefix: ISCI feature disabled.");
    EXPECT_EQ(change({{"Dedicated", "6"}}), ""); // read-only: ignored

    // If the two modes agree, they are applied. Otherwise the whole request is refused.
    const struct {
        const char* text;
        const char* number;
        std::string errors;
    } cases[] = {
        {"enabled", "1", "0xff1002"},
        {"on", "3", "0xff1002 invalid inputs"},
        {"enabled now", "3", ""},
    };
    for (const auto& [text, number, errors] : cases) {
        // ElementName goes first in the request and would be valid by itself. Its value afterwards
        // tells whether a contradiction such as "enabled" with 1 has stopped the whole request,
        // and not just the two modes.
        EXPECT_EQ(change({{"ElementName", "agreed"}, {"IsAgModeString", text}, {"IsAgMode", number}}), errors);
        EXPECT_EQ(name(), errors.empty() ? "agreed" : "core1");
    }
}

TEST_F(SwitchClassTest, AnAssociationListsTheSwitchItselfOrIsRefused)
{
    // The helper returns the errors found on the object, because the call itself reports success
    // even for an unknown association. The list is taken over by owned and must hold a single
    // entry.
    const auto errorsWith = [this](const char* name, auto enumerate) {
        MOX_ClassId association{-1, "", ""};
        copyText(association.name, name);
        auto object = make("Switch", withKeys({}));
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(enumerate(&session, wwn, &association, object.get(), &list), MOX_SUCCESS, "");
        EXPECT_EQ(owned(list).size(), 1u) << name; // only the switch itself is listed
        return errorsOf(*object);
    };
    // Both functions take the same arguments, so one loop covers them, and they have to agree on
    // each name.
    for (const auto enumerate : {MOX_EnumerateAssociatedInstanceKeys, MOX_EnumerateAssociatedInstances}) {
        EXPECT_EQ(errorsWith("GetAllBNExcludedPorts", enumerate), "");
        EXPECT_EQ(errorsWith("GetAllBNCustomSettingsPorts", enumerate), "Invalid association name");
        EXPECT_EQ(errorsWith("Ports", enumerate), "Unrecognized association name");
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
        EXPECT_HOLDS(reply, leaf);

    // One document disables the switch and sets its domain. Domain 7 and state 3 are then read in
    // a plain session, which shows that both kinds of session work on the same switch.
    send(R"({"request": {"restFormat": 2, "opcode": "SetInstance", "restOperation": 32,
        "classname": "fibrechannel-switch", "class": {"fibrechannel-switch": {"name": ")" +
         name + R"(",
        "is-enabled-state": false, "domain-id": 7, "user-friendly-name": "first"}}}})");

    session.flags = 0;
    EXPECT_EQ(value("EnabledState"), "3");
    EXPECT_EQ(value("OtherIdentifyingInfo"), "7");

    // This fragment is left open on purpose: it announces three properties and holds two. Each
    // request below adds the third and the closing tags.
    const std::string object = R"(<Class name="Zorvant_Switch" majorVersion="1" minorVersion="3" propertyCount="3">
        <Property name="CreationClassName" type="string"><Value>Zorvant_Switch</Value></Property>
        <Property name="Name" type="string"><Value>)" +
                               name + "</Value></Property>";
    reply = send(R"(<Request opcode="SetInstance" objectCount="1">)" + object +
                 R"(<Property name="ElementName" type="string"><Value>port5</Value></Property></Class></Request>)");
    // The name is refused because a port already bears it. The read that follows must still find
    // "first" from the REST document.
    EXPECT_HOLDS(reply, "duplicate of a portname");
    reply = send(R"(<Request opcode="GetInstance" objectCount="1">)" + object +
                 R"(<Property name="ElementName" type="string"/></Class></Request>)");
    EXPECT_HOLDS(reply, "first");
}

TEST_F(ChassisSwitchClassTest, EachLogicalSwitchIsItsOwnObject)
{
    session.flags = MOX_SESSION_REST;
    // The session moves to logical switch 2, and the requests below are answered for that switch,
    // with its own name and domain 21.
    enter(2);
    const auto& mainframe = *tarix::currentSwitch();
    EXPECT_EQ(change({{"ElementName", "zos"}}), "");
    EXPECT_EQ(mainframe.name, "zos");
    EXPECT_EQ(value("OtherIdentifyingInfoInt"), "21");
    // Names must differ between the logical switches of a chassis. The error names the holder by
    // its fabric ID, here 40.
    EXPECT_EQ(change({{"ElementName", "base"}}),
              "ElementName: Cannot set switch name- base already exists for the Logical switch with FID:40;");
}

} // namespace
