/*
 * Sends requests for clock servers, their keys and the time zone through the fixture's helpers and
 * compares the text that comes back, where an empty string means success. A read or list
 * afterwards shows what was really stored, so refused requests are checked for leftovers too.
 * Steps within a test build on the state that earlier steps stored, and their order matters.
 * Failures are armed with tarix::fail just before the request that is to meet them.
 */
#include "platform/text/values.h"
#include "tests/providers/mgmt/mgmt_test.h"

namespace mox::test {
namespace {

using TimeTest = MgmtChassisTest;

TEST_F(TimeTest, TheServerListIsReplacedWholeOrNotAtAll)
{
    // The four lists break different rules: a separator inside an address, an unsupported entry
    // name, a name of 256 characters, and nine servers where eight is the limit.
    const std::pair<std::string, const char*> cases[] = {
        {"server-address=a;b", "Invalid input parameters"},
        {"ip-address=192.0.2.1", "Invalid input parameters"},
        {"server-address=" + std::string(256, 'a'), "NTP address maximum length exceeded"},
        {entries("server-address", Texts(9, "a")), "Maximum NTP Servers that can be configured is 8"}};
    for (const auto& [list, text] : cases)
        EXPECT_EQ(change("ClockServer", {{"configuredNtpServer", list}}), text);
    // Reading once after the four refusals is enough, since a partial write by one of them, such
    // as the first eight of the nine servers, would show here.
    EXPECT_VALUES(read("ClockServer"),
                  {"configuredNtpServer", "server-address=192.0.2.123|server-address=192.0.2.124|=|="});

    json("ClockServer", "SetInstance",
         "'ntp-server-address': {'server-address': ['ntp.example.com']}, 'ts-auth-spec': 'symmetric'");
    EXPECT_VALUES(read("ClockServer"), {"activeServer", "ntp.example.com"}, {"tsAuthSpec", "symmetric"});

    session.flags = 0;
    // Repeating the stored activeServer is accepted beside a tsAuthSpec, but the same server as
    // the sole field is refused below.
    EXPECT_EQ(change("ClockServer", {{"activeServer", "ntp.example.com"}, {"tsAuthSpec", "noauth"}}), "");
    EXPECT_VALUES(read("ClockServer"), {"tsAuthSpec", "noauth"});
    EXPECT_HOLDS(change("ClockServer", {{"activeServer", "ntp.example.com"}}), "Invalid or extra parameters");
}

TEST_F(TimeTest, ServersAreCreatedAndModifiedWithTheirKeys)
{
    const auto act = [&](const std::vector<Values>& objects) { return call("TimeServerOperation", objects); };
    const Values first{{"Action", "create"}, {"Server", "a"}};
    EXPECT_EQ(create("NtpClockServerKey", {{"Index", "5"}, {"Type", "SHA1"}}), "Key type and key are required");
    EXPECT_EQ(create("NtpClockServerKey", {{"Index", "5"}, {"Type", "SHA1"}, {"Key", "Five-Pass1"}}), "");
    // The comparison is with the whole object, so it also proves that a read does not give the key
    // text away.
    EXPECT_EQ(read("NtpClockServerKey", {{"Index", "5"}}), (Object{{"Index", "5"}, {"Type", "SHA1"}}));

    EXPECT_EQ(act({first, {{"Action", "create"}, {"Server", "b"}, {"Index", "5"}}}), "");
    // The refused calls below lead with a valid object or consist of valid ones, apart from
    // 'creat'. The list that follows must still show just a and b, with -1 for the server that has
    // no key.
    EXPECT_HOLDS(act({first, {{"Action", "create"}, {"Server", "b;c"}}}), "Invalid input parameters");
    EXPECT_HOLDS(act({first, {{"Action", "modify"}, {"Server", "b"}}}), "different 'action'");
    EXPECT_HOLDS(act(std::vector(9, first)), "more than 8");
    EXPECT_HOLDS(act({{{"Action", "creat"}}}), "'creat' is not supported");
    EXPECT_EQ(columns(list("NtpClockServer"), "Server Index"), (Texts{"a -1", "b 5"}));

    // Server b was created with key 5. This modify names no Index, and the removal of key 5
    // further down then succeeds.
    EXPECT_EQ(act({{{"Action", "modify"}, {"Server", "b"}}}), "");
    EXPECT_HOLDS(remove("NtpClockServerKey", {{"Index", "65536"}}), "between 1 and 65535");
    EXPECT_HOLDS(remove("NtpClockServerKey", {{"Index", "5"}, {"Type", "SHA1"}}), "extra parameters");
    EXPECT_EQ(remove("NtpClockServerKey", {{"Index", "5"}}), "");
    EXPECT_EQ(columns(list("NtpClockServerKey"), "Index"), Texts{"1"});
    session.flags = 0;
    EXPECT_EQ(read("NtpClockServer", {{"Server", "a"}})["error"], "0x10000");
}

TEST_F(TimeTest, AListAsksOnceForEachKey)
{
    constexpr char keys[] = "NtpClockServerKey";
    tarix::fail("tsAddKey", -37);
    EXPECT_EQ(create(keys, {{"Index", "65535"}, {"Type", "SHA1"}, {"Key", "Last-Pass1"}}), "Key table is full");
    EXPECT_EQ(textOf(*last->find("Key")), "Last-Pass1"); // so that the same object can be sent again
    EXPECT_EQ(create(keys, {{"Index", "65535"}, {"Type", "SHA1"}, {"Key", "Last-Pass1"}}), "");

    // Two keys exist, 1 and 65535, and two failures are armed. Both rows fail and the next list is
    // whole, so one list makes one query per key. A second query for key 1 would use up both
    // failures and leave 65535 readable.
    tarix::fail("tsGetNtpKeyEntry", -31, 2);
    EXPECT_EQ(columns(list(keys), "Index"), Texts(2, "Key index does not exist"));
    EXPECT_EQ(columns(list(keys), "Index Type Key"), (Texts{"1 HMAC-SHA256 -", "65535 SHA1 -"}));
    tarix::fail("tsGetNtpKeyEntry", -31, 2);
    EXPECT_HOLDS(json(keys, "EnumerateInstances"), "Key index does not exist");
}

TEST_F(TimeTest, ATimeZoneIsSetByNameOrOffsetNeverBoth)
{
    // Hours and minutes must agree in sign: -3 and -30 pass, 3 and -30 do not. The list below
    // still shows -30, so the refused requests changed nothing.
    EXPECT_EQ(change("TimeZone", {{"GmtOffsetHour", "-3"}, {"GmtOffsetMinutes", "-30"}}), "");
    EXPECT_HOLDS(change("TimeZone", {{"GmtOffsetHour", "3"}, {"GmtOffsetMinutes", "-30"}}), "combination");
    EXPECT_HOLDS(change("TimeZone", {{"GmtOffsetMinutes", "30"}}), "extra parameters");
    EXPECT_HOLDS(change("TimeZone", {{"timeZoneName", "Nowhere"}}), "Invalid timezone");
    EXPECT_EQ(columns(list("TimeZone"), "GmtOffsetMinutes"), Texts{"-30"});
    EXPECT_HOLDS(read("TimeZone")["error"], "Zone Name request is invalid");

    EXPECT_EQ(change("TimeZone", {{"timeZoneName", "Europe/Berlin"}}), "");
    // An offset of 9 is listed as Asia/Tokyo without an offset, so neither the former name nor the
    // number remains beside it.
    EXPECT_EQ(change("TimeZone", {{"GmtOffsetHour", "9"}}), "");
    EXPECT_EQ(columns(list("TimeZone"), "timeZoneName GmtOffsetHour"), Texts{"Asia/Tokyo -"});
}

TEST_F(TimeTest, LogsShowANewZoneAtOnce)
{
    // This instant is 12:07 UTC on 5 July 2026, a date on which Berlin is two hours ahead.
    constexpr time_t summer = 1783253220;
    const std::pair<Values, const char*> cases[] = {
        {{{"GmtOffsetHour", "5"}}, "2026-07-05T17:07:00+05:00"},
        {{{"timeZoneName", "Europe/Berlin"}}, "2026-07-05T14:07:00+02:00"},
        {{{"GmtOffsetHour", "9"}}, "2026-07-05T21:07:00+09:00"}, // now as a name
        {{{"timeZoneName", "UTC"}}, "2026-07-05T12:07:00+00:00"},
    };
    // The same instant is formatted after each change within one process, so a zone remembered
    // from the previous row would show up as the wrong offset.
    for (const auto& [zone, shown] : cases) {
        EXPECT_EQ(change("TimeZone", zone), "");
        EXPECT_EQ(mox_TimeToRFC3339(summer), shown);
    }
}

} // namespace
} // namespace mox::test
