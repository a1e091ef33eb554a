/*
 * Checks the SNMP classes of settings, accounts, hosts, trap recipients and MIB capabilities
 * against a simulated agent. Requests go in through the client helpers or, for operations clients
 * are not offered, through SnmpTest::perform; the results are checked both as they read back and
 * in the agent's raw record. REST and plain sessions differ in field names, in what they accept
 * and in numbering: accounts and SNMPv3 targets count from 1 in REST and from 0 in plain sessions
 * and in the record, while hosts count from 0 in both.
 */
#include <mox/classes/mgmt_snmp.h>
#include <mox/snmp.h>

#include "platform/text/base64.h"
#include "tarix/standin/mgmt/snmp_agent.h"
#include "tarix/standin/model.h"
#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

// Returns the agent inside the current model by reference, so tests can prepare its state and see
// the effect of a request without reading through the classes.
tarix::SnmpAgent& agent()
{
    return tarix::model().part<tarix::SnmpAgent>();
}

std::string wholeRecord()
{
    // The length is given because the record contains zero bytes, which would otherwise end the
    // string early. The result is a copy and stays as a snapshot while the record changes.
    return {agent().record.bytes, sizeof agent().record.bytes};
}

class SnmpTest : public MgmtTest {
protected:
    // Expects each request to be refused with this in its errors, and not to change a byte of the agent's record.
    void expectRefused(const std::string& name, std::initializer_list<Refused> cases, int32_t opcode = MOX_OP_SET)
    {
        // Taken once for all cases, so a change that slipped through in one case also shows in
        // those after it.
        const auto before = wholeRecord();
        for (const auto& [values, text] : cases) {
            EXPECT_HOLDS(run(opcode, name, values), text);
            // Compares inside EXPECT_TRUE because EXPECT_EQ would print both records, each over
            // ten thousand bytes, when they differ.
            EXPECT_TRUE(wholeRecord() == before) << text;
        }
    }

    // Runs an operation that only other programs call, since the class does not offer it to clients.
    std::string perform(MOX_ChangeSlot* operation, const std::string& name, const Values& values)
    {
        const auto object = make(name, values);
        // The operation returns success even when it refuses the request. The refusal is attached
        // to the object, and errorsOf turns it into the text that the caller compares.
        EXPECT_RESULT(operation(&session, object.get(), wwn), MOX_SUCCESS, "");
        return errorsOf(*object);
    }
};

TEST_F(SnmpTest, AChangeTouchesOnlyItsOwnBytes)
{
    // A marker in a byte that belongs to none of the changed settings; it has to survive the
    // change.
    agent().record.bytes[10353] = 0x55;
    auto expected = wholeRecord();
    // 1440 is 0x05a0, stored as four bytes with the highest first. The explicit length keeps the
    // two leading zeros of the literal. The two security levels in the same request are not part
    // of the record, so no other byte may differ.
    expected.replace(10487, 4, std::string("\0\0\x05\xa0", 4));
    EXPECT_EQ(change("SNMP", {{"AuditInterval", "1440"}, {"GetSecLevel", "1"}, {"SetSecLevelString", "NO-ACCESS"}}),
              "");
    EXPECT_TRUE(wholeRecord() == expected);
    EXPECT_VALUES(read("SNMP"), {"GetSecLevelString", "authentication-only"}, {"SetSecLevel", "3"});
    // One setting that cannot be fetched must not keep the others out of the enumeration.
    tarix::fail("snmpNotifyTypeGet", -1);
    EXPECT_HOLDS(json("SNMP", "EnumerateInstances"), "'security-set-level':3");

    session.flags = 0;
    EXPECT_EQ(change("SNMP", {{"AuditInterval", "5"}, {"SysLocation", "Hall <2>"}}), "");
    EXPECT_EQ(columns(list("SNMP"), "SysLocation"), Texts{"Hall <2>"});
    // A plain session may send AuditInterval without an error, but the value is not stored: 1440
    // is still there, not 5.
    EXPECT_EQ(agent().record.get(agtcfg::auditInterval), 1440);
}

TEST_F(SnmpTest, EachSettingReadsBack)
{
    // The order matters for the two forms of the SNMPv1 switch: SnmpV1Enabled can only be seen
    // changing to 1 because IsV1Enabled has set it to 0 just before.
    const Value settings[] = {{"SysObjectId", "1.3.6.1.4.1.99"},
                              {"SysLocation", "Hall 2"},
                              {"IsTrapsEnabled", "0"},
                              {"IsV1Enabled", "0"},
                              {"SnmpV1Enabled", "1"},
                              {"SetSecLevel", "3"},
                              {"AuditInterval", "1440"}};
    for (const auto& setting : settings) {
        const auto shown = [&] { return read("SNMP", {{setting.first, ""}}); };
        // The new value has to differ from the present one, or reading it back would prove
        // nothing.
        EXPECT_NE(shown()[setting.first], setting.second) << setting.first;
        EXPECT_EQ(change("SNMP", {setting}), "") << setting.first;
        EXPECT_VALUES(shown(), setting);
    }
}

TEST_F(SnmpTest, RefusedSettingsChangeNothing)
{
    // Target 0 must use informs for the request to disable them globally to be refused. The
    // protocol given to user 3 prepares the refusal of PasswordEncryption, which is accepted
    // elsewhere without this setup.
    agent().record.set(agtcfg::target(0).informs, 1);
    agent().record.set(agtcfg::user(3).authProtocol, 1);
    // Several cases put a valid setting beside a wrong one, such as a good SysContact with a
    // SysDescr of three characters, one too few. The valid one must not be stored either, so
    // checking has to be finished before writing starts.
    expectRefused(
        "SNMP", {
                    {{{"SysContact", "Someone"}, {"SysDescr", "abc"}}, "system description should be between 4 to 255"},
                    {{{"SysContact", "Someone "}}, "The sysContact should not have space"},
                    {{{"GetSecLevel", "2"}, {"SetSecLevel", "1"}}, "cannot be less secure"},
                    {{{"GetSecLevel", "1"}, {"GetSecLevelString", "no-security"}}, "multiple inputs"},
                    {{{"SnmpV1Enabled", "0"}, {"InformsEnabled", "1"}, {"AuditInterval", "1441"}}, "1-1440"},
                    {{{"InformsEnabled", "0"}}, "global informs cannot be disabled"},
                    {{{"PasswordEncryption", "1"}}, "password for user snmpuser1 or"},
                    {{{"Defaultlist", "default-control=SNMPv1"}}, "Invalid Defaultlist Value"},
                });
    // These two live outside the record, so expectRefused cannot see them change.
    EXPECT_EQ(agent().getLevel + agent().informs, 0);
}

TEST_F(SnmpTest, SettingsBesideAResetAreKept)
{
    // The reset has to be carried out before the other fields are stored, wherever it stands in
    // the request: SysContact comes before it here and SysDescr after it, and both must survive.
    EXPECT_EQ(change("SNMP", {{"SysContact", "Before"},
                              {"Defaultlist", "default-control=snmpv1|default-control=system"},
                              {"SysDescr", "After"}}),
              "");
    EXPECT_VALUES(read("SNMP"), {"SysContact", "Before"}, {"SysDescr", "After"});
    MOX_InstanceList none = nullptr;
    // The reset of snmpv1 leaves no accounts. An empty enumeration is still answered with one
    // object, which carries the error.
    MOX_EnumerateInstances(&session, &ZORVANT_SNMPV1ACCOUNT_ID, wwn, &none);
    EXPECT_STREQ(owned(none).at(0)->operationError->platform.desc, "Zero objects found");
}

TEST_F(SnmpTest, SwitchingEncryptionOffForgetsThePasswords)
{
    EXPECT_EQ(change("SNMP", {{"PasswordEncryption", "1"}}), "");
    EXPECT_EQ(agent().encryptsPasswords, 1);
    EXPECT_EQ(change("SNMP", {{"PasswordEncryption", "0"}}), "");
    // Searches for the common ending of passwords such as Auth-Pass1, over the full length of the
    // record.
    EXPECT_LACKS(wholeRecord(), "-Pass1");
}

TEST_F(SnmpTest, AskingForReadOnlyNeverGrantsWriting)
{
    session.flags = 0;
    EXPECT_EQ(create("SNMPV1Account", {{"Index", "1"}, {"IsReadOnly", "1"}, {"Community", "guests"}}), "");
    EXPECT_EQ(create("SNMPV3Account", {{"Index", "1"}, {"IsReadOnly", "1"}, {"Name", "guest"}}), "");
    EXPECT_EQ(change("SNMPV1Account", {{"Index", "0"}, {"IsReadOnly", "1"}}), "");
    // When the two forms contradict each other, the one asking for read-only wins.
    EXPECT_EQ(change("SNMPV3Account", {{"Index", "0"}, {"IsReadOnly", "1"}, {"userGroup", "read-write"}}), "");
    // Entry 0 has no host, so the request succeeds but has no effect, and the entry is still shown
    // as rw below.
    EXPECT_EQ(change("SNMPACL", {{"Index", "0"}, {"IsReadOnly", "true"}}), "");
    EXPECT_EQ(change("SNMPACL", {{"Index", "4"}, {"HostIP", "192.0.2.9"}}), "");
    EXPECT_EQ(columns(list("SNMPV1Account"), "IsReadOnly"), (Texts{"1", "1", "1"}));

    session.flags = MOX_SESSION_REST;
    // The plain indexes 0 and 1 used above are 1 and 2 here.
    EXPECT_EQ(columns(list("SNMPV1Account"), "Index UserGroup"), (Texts{"1 read-only", "2 read-only", "4 read-only"}));
    EXPECT_EQ(columns(list("SNMPV3Account"), "userGroup"), (Texts{"read-only", "read-only", "read-only"}));
    EXPECT_EQ(columns(list("SNMPACL"), "HostIP IsReadOnly"),
              (Texts{"0.0.0.0 rw", "0.0.0.0 rw", "0.0.0.0 rw", "192.0.2.50 ro", "192.0.2.9 ro", "0.0.0.0 rw"}));
}

TEST_F(SnmpTest, AHostKeepsItsAccessUnlessItMoves)
{
    EXPECT_EQ(change("SNMPACL", {{"Index", "4"}, {"HostIP", "192.0.2.9"}, {"IsReadOnly", "rw-access"}}), "");
    session.flags = 0;
    // Index 4 may write, yet the same host with IsReadOnly 1 leaves that alone, since a client may
    // just be sending back what it read. With another host, as two requests below, the 1 is taken
    // as meant.
    EXPECT_EQ(change("SNMPACL", {{"Index", "4"}, {"HostIP", "192.0.2.9"}, {"IsReadOnly", "1"}}), ""); // as it reads
    EXPECT_EQ(agent().record.get(agtcfg::access(4).mayWrite), 1);
    EXPECT_EQ(change("SNMPACL", {{"Index", "4"}, {"HostIP", "192.0.2.8"}, {"IsReadOnly", "1"}}), "");
    EXPECT_EQ(agent().record.get(agtcfg::access(4).mayWrite), 0) << "another host";
    // A 0 without a host is accepted but does not grant writing: the entry still reads as ro at
    // the end.
    EXPECT_EQ(change("SNMPACL", {{"Index", "4"}, {"IsReadOnly", "0"}}), "");
    EXPECT_EQ(change("SNMPACL", {{"Index", "0"}, {"IsReadOnly", "1"}}), "");
    session.flags = MOX_SESSION_REST;
    EXPECT_VALUES(read("SNMPACL", {{"Index", "4"}}), {"IsReadOnly", "ro"});
}

TEST_F(SnmpTest, HostsAndCommunitiesAreChecked)
{
    // The six entries are numbered 0 to 5, so 6 is the first invalid index. The last case fails
    // because entry 1 has no host whose access could be set.
    expectRefused("SNMPACL", {{{{"Index", "6"}, {"HostIP", "192.0.2.9"}}, "invalid index"},
                              {{{"Index", "1"}, {"HostIP", "192.0.2.300"}}, "Invalid IP address entered"},
                              {{{"Index", "1"}, {"IsReadOnly", "read-write"}}, "Invalid access level"},
                              {{{"Index", "1"}, {"IsReadOnly", "ro"}}, "Access cannot be modified"}});
    expectRefused("SNMPV1Account",
                  {{{{"Index", "0"}, {"UserGroup", "ro"}}, "invalid index"},
                   {{{"Index", "2"}, {"Community", "abc"}}, "USERGROUP"},
                   {{{"Index", "2"}, {"UserGroup", "rw"}, {"Community", "monitoring"}}, "two different groups"},
                   {{{"Index", "2"}, {"UserGroup", "ro"}, {"Community", std::string(21, 'c')}}, "between 2 and 20"},
                   {{{"Index", "1"}, {"UserGroup", "ro"}, {"Community", "abc"}}, "already exists"}},
                  MOX_OP_CREATE);

    EXPECT_HOLDS(remove("SNMPV1Account", {{"Index", "4"}}), "Trap Recipient is configured");
    EXPECT_EQ(change("SNMPV1Trap", {{"Index", "4"}, {"HostIP", "0.0.0.0"}}), "");
    EXPECT_EQ(remove("SNMPV1Account", {{"Index", "4"}}), "");
    EXPECT_EQ(columns(list("SNMPV1Account"), "Community"), Texts{"operations"});
}

TEST_F(SnmpTest, AnEditedSettingOfAWholeObjectReadsBackInBothForms)
{
    session.flags = 0;
    // Each pair is an entry and the kind of recipient, 3 for SNMPv3 and 1 for SNMPv1. The pair
    // "3,1;" is therefore what makes SNMPv1 recipient 3 read with a trapFilter of 1.
    agent().record.set(agtcfg::trapFilter, "0,3;3,1;");
    const struct {
        const char* name;
        const char* index;
        const char* changed;
        const char* value;
        // Usually the other form of the same setting, so a SeverityLevel of 4 must also show as
        // informational. Rows for InformEnabled have no such form and merely repeat the Index.
        const char* alsoShownBy;
        const char* shown;
    } cases[] = {
        {"SNMP", nullptr, "IsInformsEnabled", "1", "InformsEnabled", "1"},
        {"SNMPV3Trap", "0", "InformEnabled", "1", "Index", "0"},
        {"SNMPV3Trap", "0", "InformEnabled", "0", "Index", "0"},
        {"SNMP", nullptr, "SnmpV1Enabled", "0", "IsV1Enabled", "0"},
        {"SNMP", nullptr, "InformsEnabled", "0", "IsInformsEnabled", "0"},
        {"SNMPV3Account", "0", "IsReadOnly", "1", "userGroup", "read-only"},
        {"SNMPV3Account", "0", "AuthProtocol", "1", "AuthenticateProtocol", "md5"},
        {"SNMPV3Account", "0", "PrivProtocol", "6", "PrivacyProtocol", "aes256"},
        {"SNMPV3Account", "0", "PrivacyProtocol", "nopriv", "PrivProtocol", "2"},
        {"SNMPV3Trap", "0", "SeverityLevel", "4", "TrapSeverityLevel", "informational"},
        {"SNMPV3Trap", "0", "TrapSeverityLevel", "warning", "SeverityLevel", "3"},
        {"SNMPV1Trap", "3", "Port", "163", "trapFilter", "1"},
    };
    // The rows build on one another. Informs are switched on globally before target 0 uses them,
    // and off at the target before they are switched off globally, because either order reversed
    // would be refused. edit sends the unedited form with its old value, which must not override
    // the edited one.
    for (const auto& [name, index, changed, value, alsoShownBy, shown] : cases) {
        const Values keys = index ? Values{{"Index", index}} : Values();
        EXPECT_EQ(edit(name, keys, {{changed, value}}), "") << changed;
        EXPECT_VALUES(read(name, keys), {changed, value}, {alsoShownBy, shown});
    }
    // Writing whole objects back must neither drop a pair nor add one twice.
    EXPECT_EQ(agent().record.get(agtcfg::trapFilter), "0,3;3,1;");
    EXPECT_EQ(change("SNMPV1Trap", {{"Index", "3"}, {"trapFilter", "0"}}), "");
    EXPECT_VALUES(read("SNMPV1Trap", {{"Index", "3"}}), {"trapFilter", "0"});

    expectRefused("SNMPV1Trap", {{{{"Index", "3"}, {"SeverityLevel", "6"}}, "Invalid severity level"}});
    expectRefused("SNMPV3Trap", {{{{"Index", "0"}, {"SeverityLevel", "6"}}, "Invalid severity level"}});
}

TEST_F(SnmpTest, ATrapRecipientNeedsAHostAndAUser)
{
    // Recipient 2 has no community and recipient 1 no host, so each lacks something that the
    // requested change depends on.
    expectRefused("SNMPV1Trap", {{{{"Index", "2"}, {"HostIP", "192.0.2.9"}}, "Community doesn't exist"},
                                 {{{"Index", "1"}, {"Port", "163"}}, "cannot be modified for default"},
                                 {{{"Index", "4"}, {"SeverityName", "warn"}}, "Invalid severity level"},
                                 {{{"Index", "4"}, {"HostIP", "a b c"}}, "Invalid DNS name"}});
    expectRefused("SNMPV3Trap",
                  {{{{"Index", "8"}, {"Port", "163"}}, "invalid index"},
                   {{{"Index", "1"}, {"UsmIndex", "0"}}, "Invalid usm index"},
                   {{{"Index", "1"}, {"UsmIndex", "2"}}, "User doesn't exist"},
                   {{{"Index", "2"}, {"UsmIndex", "1"}}, "Usm index cannot be modified"},
                   {{{"Index", "1"}, {"trapFilter", "1"}, {"InformEnable", "1"}}, "global Informs is in disabled"}});

    // The severity is accepted in capitals and in the plural, and reads back as warning. Index 7
    // is entry 6 of the record, hence the "6,3;" in the filter below.
    EXPECT_EQ(change("SNMPV3Trap", {{"Index", "7"},
                                    {"HostIP", "traps.example.com"},
                                    {"UsmIndex", "4"},
                                    {"TrapSeverityLevel", "WARNINGS"},
                                    {"trapFilter", "1"}}),
              "");
    EXPECT_EQ(agent().record.get(agtcfg::trapFilter), "6,3;");
    EXPECT_EQ(change("SNMPV3Trap", {{"Index", "1"}, {"HostIP", "0.0.0.0"}}), "");
    // Clearing the host of the first target also takes its severity back to none. REST lists the
    // targets without a host too, so there are seven rows.
    EXPECT_EQ(columns(list("SNMPV3Trap"), "TrapSeverityLevel"),
              (Texts{"none", "none", "none", "none", "none", "none", "warning"}));
    EXPECT_VALUES(read("SNMP"), {"SnmpV1Enabled", "1"});

    session.flags = 0;
    // A host name may neither begin with a dash nor contain a line break, and plain sessions are
    // held to this as well.
    expectRefused("SNMPV3Trap", {{{{"Index", "1"}, {"HostIP", "-oOption"}}, "Invalid IP address"},
                                 {{{"Index", "1"}, {"HostIP", "host\nname"}}, "Invalid DNS name"}});
    expectRefused("SNMPACL", {{{{"Index", "1"}, {"HostIP", "-oOption"}}, "Invalid IP address"}});
    EXPECT_EQ(perform(mox_CreateSNMPV3TrapInstance, "SNMPV3Trap", {{"HostIP", "192.0.2.9"}, {"UsmIndex", "4"}}), "");
    // This is the target that REST addressed as 7. Plain sessions list only targets with a host,
    // so just the one created in the freed entry 0 remains.
    EXPECT_EQ(perform(mox_DeleteSNMPV3TrapInstance, "SNMPV3Trap", {{"Index", "6"}}), "");
    EXPECT_EQ(columns(list("SNMPV3Trap"), "Index UsmIndex"), Texts{"0 4"});
}

TEST_F(SnmpTest, ARecipientWithoutAHostIsSentBackAsItReads)
{
    const Values target{{"TrapSeverityLevel", "error"}, {"Port", "163"}, {"HostIP", "0.0.0.0"}, {"Index", "1"}};
    // The same fields in reverse. The result must not depend on whether the host is handled before
    // or after the port and severity, and each order is sent twice because the first request
    // removes the host and later ones find none.
    const Values inOrder(target.rbegin(), target.rend());
    for (const auto& fields : {target, target, inOrder, inOrder}) {
        EXPECT_EQ(change("SNMPV3Trap", fields), "");
        EXPECT_VALUES(read("SNMPV3Trap", {{"Index", "1"}}), {"TrapSeverityLevel", "error"}, {"Port", "163"});
    }
    // Without HostIP the request is not a whole object being sent back, so an entry with no host
    // refuses the new port.
    EXPECT_HOLDS(change("SNMPV3Trap", {{"Index", "1"}, {"Port", "164"}}), "cannot be modified for default");

    EXPECT_EQ(change("SNMPV1Trap", {{"Index", "4"}, {"HostIP", "0.0.0.0"}, {"Port", "163"}}), "");
    const Values recipient{{"Index", "4"}, {"HostIP", "0.0.0.0"}, {"SeverityName", "warning"}, {"Port", "163"}};
    EXPECT_EQ(change("SNMPV1Trap", recipient), "");
    EXPECT_HOLDS(change("SNMPV1Trap", {{"Index", "4"}, {"SeverityName", "error"}}), "cannot be modified for default");
}

TEST_F(SnmpTest, UsersNeedPasswordsForTheirProtocols)
{
    const auto password = base64Encode("Eight-Pass1");
    // REST passwords have to be base64, and their length is checked after decoding: "1234567" is
    // valid base64 but too short. An empty AuthSecret is refused when it is the only field.
    expectRefused("SNMPV3Account",
                  {{{{"Index", "1"}, {"AuthSecret", "not*base64*at*all*!!"}}, "should be base64 Encoded"},
                   {{{"Index", "1"}, {"AuthSecret", ""}}, "should be base64 Encoded"},
                   {{{"Index", "1"}, {"PrivSecret", base64Encode("1234567")}}, "privacy password length"},
                   {{{"Index", "1"}, {"AuthenticateProtocol", "sha"}}, "Invalid Auth password length"},
                   {{{"Index", "4"}, {"PrivacyProtocol", "aes128"}}, "cannot be set with no-auth"},
                   {{{"Index", "4"}, {"Name", "snmpadmin1"}}, "User already exist"},
                   {{{"Index", "4"}, {"managerEngineId", "80:00:00:00:01"}}, "Inform is not enabled"},
                   {{{"Index", "8"}, {"Name", "ada"}}, "invalid index"}});
    Values user{{"Index", "2"},
                {"userGroup", "ro"},
                {"Name", "ada"},
                {"AuthenticateProtocol", "md5"},
                {"PrivacyProtocol", "des"},
                {"AuthSecret", password}};
    expectRefused("SNMPV3Account", {{user, "Invalid password length"}}, MOX_OP_CREATE);
    // The privacy protocol needs its own password, whose absence was the cause of the refusal
    // above. The engine id in turn is only accepted once informs are enabled, so that change has
    // to come before the create.
    user.insert(user.end(), {{"PrivSecret", password}, {"managerEngineId", "80:00:00:00:01"}});
    EXPECT_EQ(change("SNMP", {{"InformsEnabled", "1"}}), "");
    // The prepared result 1 reports FIPS mode, in which MD5 is not allowed. It applies to one
    // call, so the same user can be created right after.
    tarix::fail("secFipsModeGet", 1);
    expectRefused("SNMPV3Account", {{user, "MD5 configuration is not allowed"}}, MOX_OP_CREATE);

    EXPECT_EQ(create("SNMPV3Account", user), "");
    // Beside a name, empty secrets mean that the stored passwords stay. Passwords are shown empty,
    // so this is what a client sends when it writes back what it read.
    EXPECT_EQ(change("SNMPV3Account", {{"Index", "2"}, {"Name", "ada"}, {"AuthSecret", ""}, {"PrivSecret", ""}}), "");
    EXPECT_EQ(agent().record.get(agtcfg::user(1).privPassword), "Eight-Pass1");
    EXPECT_EQ(columns(list("SNMPV3Account"), "AuthSecret"), (Texts{"", "", ""}));
    EXPECT_VALUES(read("SNMPV3Account", {{"Index", "2"}}), {"managerEngineId", "80:00:00:00:01"});
    EXPECT_HOLDS(remove("SNMPV3Account", {{"Index", "1"}}), "Trap Recipient is configured");
    // Removal must also wipe the engine id and the password, or whoever gets this entry next would
    // inherit them.
    EXPECT_EQ(remove("SNMPV3Account", {{"Index", "2"}}), "");
    EXPECT_EQ(agent().engineIds[1].id[0], 0);
    EXPECT_LACKS(wholeRecord(), "Eight-Pass1");
}

TEST_F(SnmpTest, WritingBackAUserKeepsTheirPasswords)
{
    session.flags = 0;
    const auto before = wholeRecord();
    // Nothing is edited, so the object goes back with its passwords empty as read, and not a byte
    // may change.
    EXPECT_EQ(edit("SNMPV3Account", {{"Index", "0"}}, {}), "");
    EXPECT_TRUE(wholeRecord() == before);
    EXPECT_EQ(change("SNMPV3Account", {{"Index", "0"}, {"Name", "other"}, {"AuthSecret", ""}, {"managerEngineId", ""}}),
              "");
    EXPECT_EQ(agent().record.get(agtcfg::user(0).name), "other");
    // With no other field beside it, the empty secret is taken as a new password and is too short.
    EXPECT_HOLDS(change("SNMPV3Account", {{"Index", "0"}, {"AuthSecret", ""}}), "authentication password length");
    EXPECT_EQ(agent().record.get(agtcfg::user(0).authPassword), "Auth-Pass1");

    session.flags = MOX_SESSION_REST;
    // Without authentication there can be no privacy, so noauth overrides aes128 although it
    // stands later in the request, and the stored privacy password is erased.
    EXPECT_EQ(
        change("SNMPV3Account", {{"Index", "1"}, {"PrivacyProtocol", "aes128"}, {"AuthenticateProtocol", "noauth"}}),
        "");
    EXPECT_VALUES(read("SNMPV3Account", {{"Index", "1"}}), {"PrivacyProtocol", "nopriv"});
    EXPECT_EQ(agent().record.get(agtcfg::user(0).privPassword), "");
}

TEST_F(SnmpTest, AFailedRequestCanBeSentAgainWithItsPassword)
{
    session.flags = 0;
    // The same object is sent twice. The failed attempt must leave the password in it untouched,
    // or the second would have nothing to store.
    const auto user = make("SNMPV3Account", {{"Index", "0"}, {"Name", "ada"}, {"AuthSecret", "Other-Pass1"}});
    tarix::fail("agtcfgXMSet", -3);
    MOX_SetInstance(&session, user.get(), wwn);
    EXPECT_NE(agent().record.get(agtcfg::user(0).authPassword), "Other-Pass1");
    MOX_SetInstance(&session, user.get(), wwn);
    EXPECT_EQ(agent().record.get(agtcfg::user(0).authPassword), "Other-Pass1");
}

TEST_F(SnmpTest, ARefusedRequestLeavesTheLiveTrapTable)
{
    const std::string trap = "SNMPTRAPcapability";
    const auto before = list(trap);
    EXPECT_HOLDS(change(trap, {{"TrapName", "swEventTrap"}, {"TrapStatus", "0"}, {"Severity", "error"}}),
                 "not applicable");
    EXPECT_HOLDS(change(trap, {{"TrapName", "linkRLIRFailureIncident"}, {"TrapStatus", "1"}}), "MIB capability first");
    EXPECT_HOLDS(change(trap, {{"TrapName", "T11ZsActivateNotify"}, {"TrapStatus", "0"}}), "not supported");
    // Storing takes two calls, for the severity and for the mask. Whichever fails, the table has
    // to be as before, so a severity that was already set must not stay behind.
    for (const char* failing : {"setSevLevel", "setMibCapbyMask"}) {
        tarix::fail(failing, -1);
        EXPECT_EQ(change(trap, {{"TrapName", "swEventTrap"}, {"TrapStatus", "1"}, {"Severity", "error"}}),
                  "error setting SNMP mibcapability");
    }
    EXPECT_EQ(change(trap, {{"TrapName", "linkUp"}, {"TrapStatus", "1"}, {"Severity", "N/A"}}), ""); // as shown
    tarix::fail("setMibCapbyMask", -1);
    EXPECT_EQ(change("SNMPMIBcapability", {{"MIBName", "IF-MIB"}, {"MIBStatus", "0"}}),
              "error setting SNMP mibcapability");
    // One comparison covers all the requests above, including the accepted one for linkUp, which
    // sent only values already in force.
    EXPECT_EQ(list(trap), before);

    EXPECT_EQ(change("SNMPMIBcapability", {{"MIBName", "switch-mib"}, {"MIBStatus", "1"}}), "");
    // The severity of a trap that is off cannot be set alone. The next request is accepted because
    // it also switches the trap on.
    EXPECT_EQ(change(trap, {{"TrapName", "swEventTrap"}, {"Severity", "error"}}), "Enable the swEventTrap First");
    EXPECT_EQ(change(trap, {{"TrapName", "swEventTrap"}, {"TrapStatus", "1"}, {"Severity", "error"}}), "");
    EXPECT_VALUES(read(trap, {{"TrapName", "sweventtrap"}}), {"Severity", "error"});
    EXPECT_EQ(agent().mibs[1].mask, 5u);
}

TEST_F(SnmpTest, HostsAreCreatedInTheFirstFreeEntryOfTheirHalf)
{
    const auto& record = agent().record;
    // Empties the table first, so that the create calls below fill entries in a known order.
    for (int entry = 0; entry < agtcfg::accessCount; ++entry)
        EXPECT_EQ(perform(mox_DeleteSNMPACLInstance, "SNMPACL", {{"Index", std::to_string(entry)}}), "");
    const Values reader{{"HostIP", "192.0.2.9"}, {"IsReadOnly", "true"}};
    // Read-only hosts go into the entries from readWriteEntries on, even if the same host is there
    // already. A fourth is refused as full while the first three entries are still free, and a
    // host that may write then lands in entry 0.
    for (int entry = agtcfg::readWriteEntries; entry < agtcfg::accessCount; ++entry) {
        EXPECT_EQ(perform(mox_CreateSNMPACLInstance, "SNMPACL", reader), "");
        EXPECT_EQ(record.get(agtcfg::access(entry).mayWrite), 0);
    }
    EXPECT_EQ(perform(mox_CreateSNMPACLInstance, "SNMPACL", reader), "SNMPACL list is full");
    EXPECT_EQ(perform(mox_CreateSNMPACLInstance, "SNMPACL", {{"HostIP", "192.0.2.8"}, {"IsReadOnly", "false"}}), "");
    EXPECT_EQ(columns(list("SNMPACL"), "HostIP"),
              (Texts{"192.0.2.8", "0.0.0.0", "0.0.0.0", "192.0.2.9", "192.0.2.9", "192.0.2.9"}));
    EXPECT_EQ(record.get(agtcfg::access(0).mayWrite), 1);
    EXPECT_EQ(perform(mox_DeleteSNMPACLInstance, "SNMPACL", {{"Index", "6"}}), "Index: invalid index");
    // With no object to attach an error to, the result code itself reports the problem.
    EXPECT_EQ(mox_CreateSNMPACLInstance(&session, nullptr, wwn).code, MOX_INVALID_PARAMETER);
}

TEST_F(SnmpTest, RecipientsAreCreatedAndDeleted)
{
    const auto& record = agent().record;
    const Values recipient{{"HostIP", "192.0.2.9"}, {"SeverityLevel", "3"}};
    // These indexes count from 0 although the session is REST, unlike those of the SNMPv3 targets
    // further down. Each create then takes the first free entry.
    for (int entry = 0; entry < agtcfg::communityCount; ++entry)
        EXPECT_EQ(perform(mox_DeleteSNMPV1TrapInstance, "SNMPV1Trap", {{"Index", std::to_string(entry)}}), "");
    for (int entry = 0; entry < agtcfg::communityCount; ++entry) {
        EXPECT_EQ(perform(mox_CreateSNMPV1TrapInstance, "SNMPV1Trap", recipient), "");
        EXPECT_EQ(record.get(agtcfg::community(entry).recipient.severity), 3);
    }
    EXPECT_EQ(perform(mox_CreateSNMPV1TrapInstance, "SNMPV1Trap", recipient), "SNMPV1TRAP list is full");

    // The Index that a read shows names the target.
    EXPECT_EQ(perform(mox_DeleteSNMPV3TrapInstance, "SNMPV3Trap", {{"Index", "1"}}), "");
    EXPECT_EQ(record.get(agtcfg::target(0).recipient.host), agtcfg::noHost);
    // Switches informs off globally, which makes a new target that asks for them unacceptable. The
    // refusal leaves entry 0 free for the create after it, so that one reads back as Index 1.
    snmpNotifyTypeSet(0);
    EXPECT_HOLDS(perform(mox_CreateSNMPV3TrapInstance, "SNMPV3Trap", {{"HostIP", "192.0.2.7"}, {"InformEnabled", "1"}}),
                 "cannot createsnmpv3");
    EXPECT_EQ(perform(mox_CreateSNMPV3TrapInstance, "SNMPV3Trap", {{"HostIP", "192.0.2.7"}, {"UsmIndex", "4"}}), "");
    EXPECT_VALUES(read("SNMPV3Trap", {{"Index", "1"}}), {"HostIP", "192.0.2.7"}, {"UsmIndex", "4"});
    tarix::fail("agtcfgXMSet", -3);
    EXPECT_EQ(perform(mox_DeleteSNMPV3TrapInstance, "SNMPV3Trap", {{"Index", "1"}}), "error deleting SNMP account");
}

struct GatewaySnmpTest : MgmtTest {
    GatewaySnmpTest() : MgmtTest(tarix::Preset::Gateway) {}
};

TEST_F(GatewaySnmpTest, OffersFewerMibs)
{
    EXPECT_EQ(columns(list("SNMPMIBcapability"), "MIBName"), (Texts{"SWITCH-MIB", "FA-MIB", "IF-MIB"}));
}

// Uses the highest account index of a chassis, both to create a user and to refer to it from a
// target. The fixed-port preset differs: it refuses account 8 and lists seven targets.
TEST_F(MgmtChassisTest, SnmpHasTwelveUsersAndSixTargets)
{
    EXPECT_EQ(create("SNMPV3Account", {{"Index", "12"}, {"userGroup", "rw"}, {"Name", "last"}}), "");
    EXPECT_EQ(columns(list("SNMPV3Trap"), "Index"), (Texts{"1", "2", "3", "4", "5", "6"}));
    EXPECT_EQ(change("SNMPV3Trap", {{"Index", "2"}, {"UsmIndex", "12"}, {"HostIP", "192.0.2.77"}}), "");
    EXPECT_VALUES(read("SNMPV3Trap", {{"Index", "2"}}), {"UsmIndex", "12"}, {"HostIP", "192.0.2.77"});
}

} // namespace
} // namespace mox::test
