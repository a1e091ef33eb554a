// Reads and writes records, messages and texts from outside, never past their end.
#include <filesystem>

#include "platform/big_endian.h"
#include "platform/text/comma_lists.h"
#include "platform/daemon_request.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/numbers.h"
#include "platform/system/paths.h"
#include "platform/text/words.h"
#include "platform/switch/wwn.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

using namespace std::string_literals;
using Texts = std::vector<std::string>;

TEST(BigEndianTest, FieldsHaveTheirPlacesAndByteOrder)
{
    const Wwn name{0x20, 0, 0, 0, 0, 0, 0, 0xff};
    RecordWriter out(24);
    out.u16(0x0180).i32(-2).text("ab", 4).wwn(name).at(20).u24(0x810203);
    EXPECT_TRUE(out.ok());
    EXPECT_EQ(out.str(), "\x01\x80\xff\xff\xff\xfe"
                         "ab\0\0\x20\0\0\0\0\0\0\xff\0\0\x81\x02\x03\0"s);

    RecordReader in(out.str());
    EXPECT_EQ(in.u16(), 0x0180);
    EXPECT_EQ(in.i32(), -2);
    EXPECT_EQ(in.text(4), "ab");
    EXPECT_EQ(in.wwn(), name);
    EXPECT_EQ(in.at(20).u24(), 0x810203u);
    EXPECT_EQ(in.at(6).text(1), "a");
    EXPECT_TRUE(in.ok());
}

TEST(BigEndianTest, NoCountOrLengthLeadsOutOfARecord)
{
    const auto bytes = "abcde"s;
    for (const size_t offset : {size_t{2}, size_t{5}, size_t{6}, SIZE_MAX}) {
        RecordReader in(bytes);
        EXPECT_EQ(in.at(offset).u32(), 0u);
        EXPECT_FALSE(in.ok());
        RecordWriter out(5);
        EXPECT_FALSE(out.at(offset).u32(~0u).ok());
        EXPECT_EQ(out.str(), std::string(5, '\0'));
    }
    RecordReader in(bytes);
    EXPECT_EQ(in.records(2).size(), 2u);
    EXPECT_TRUE(in.ok());
    EXPECT_EQ(in.at(0).records(2, SIZE_MAX).size(), 2u);
    EXPECT_FALSE(in.ok());

    RecordWriter out;
    EXPECT_FALSE(out.text("four", 4).u8(1).ok());
    EXPECT_EQ(out.str(), "\0\0\0\0\1"s);
}

TEST(TextsTest, WordsMatchAsTheTableIsAsked)
{
    constexpr Word<> modes[] = {{"on", 1}, {"off", 0}, {"once", 2}};
    EXPECT_EQ(valueOfWord(modes, "once"), 2);
    EXPECT_EQ(valueOfWord(modes, "once", Match::Leading), 1);
    EXPECT_EQ(valueOfWord(modes, "of", Match::Leading), std::nullopt);
    EXPECT_EQ(valueOfWord(modes, "of", Match::Abbreviated), 0);
    EXPECT_EQ(valueOfWord(modes, "OFF"), std::nullopt);
    EXPECT_EQ(valueOfWord(modes, "OFFx", Match::AnyCase), std::nullopt);
    EXPECT_EQ(valueOfWord(modes, "OFFx", Match::LeadingAnyCase), 0);
    EXPECT_STREQ(wordOfValue(modes, 2), "once");
    EXPECT_STREQ(wordOfValue(modes, 3, "?"), "?");
}

TEST(TextsTest, NumbersAndWwnsAreWholeOrNothing)
{
    for (const char* text : {"", " 1", "+1", "1x", "0", "240", "-1", "4294967297"})
        EXPECT_FALSE(parseNumber(text, 1, 239)) << text;
    EXPECT_EQ(parseNumber("239", 1, 239), 239);
    for (const char* text : {"ff", "0x", "0x-1", "0x100", "0x0x1"})
        EXPECT_FALSE(parseHex(text, HexPrefix::Required, 0xff)) << text;
    EXPECT_EQ(parseHex("Ff", HexPrefix::Optional), 255u);
    for (const char* text : {"", "20:00:00:11:22:33:44", "20:00:00:11:22:33:44:5g", "20:00:00:11:22:33:44:556"})
        EXPECT_FALSE(parseWwn(text)) << text;
    EXPECT_EQ(parseWwn("20:00:00:11:22:33:44:Ff"), (Wwn{0x20, 0, 0, 0x11, 0x22, 0x33, 0x44, 0xff}));
}

TEST(TextsTest, ListsReadBackAsTheyWereJoined)
{
    EXPECT_EQ(splitList(",a,,b,"), (Texts{"a", "b"}));
    EXPECT_EQ(splitList(",a;", ",;", EmptyItems::Keep), (Texts{"", "a", ""}));
    EXPECT_EQ(splitList("", ",", EmptyItems::Keep), Texts{});
    EXPECT_EQ(joinListWithin(Texts{"", "b", "c"}, 4), ",b,c");
    EXPECT_FALSE(joinListWithin(Texts{"a", "b", "c"}, 4));
    EXPECT_FALSE(joinListWithin(Texts{"a,b"}, 4));
}

using OutsideTest = SwitchTest;

TEST_F(OutsideTest, AReplyIsAsLongAsWhatCame)
{
    constexpr DaemonMessage query{.service = "FABRIC_IPC", .number = 30, .replyRoom = 100, .seconds = 1};
    EXPECT_EQ(askDaemon(query, RecordWriter(8).u32(3)).data.size(), 12u);
    EXPECT_EQ(askDaemon(query, RecordWriter(8).u32(3).u64(0)).status, daemonRequestUnfit);
    tarix::fail("FABRIC_IPC", -1);
    const auto reply = askDaemon(query, RecordWriter(8).u32(3));
    EXPECT_NE(reply.status, 0);
    EXPECT_EQ(reply.data, "");
}

TEST_F(OutsideTest, APlantedLinkRedirectsNoWrite)
{
    namespace fs = std::filesystem;
    ASSERT_TRUE(writeFile("/tmp/victim", "kept"));
    fs::create_symlink(path("/tmp/victim"), path("/tmp/soft"));
    fs::create_hard_link(path("/tmp/victim"), path("/tmp/hard"));
    for (const char* name : {"/tmp/soft", "/tmp/hard"}) {
        EXPECT_FALSE(appendLine(name, "x"));
        EXPECT_TRUE(writeFixedFile(name, "a\n"));
        EXPECT_TRUE(appendLine(name, "b"));
        EXPECT_EQ(readFile(name), "a\nb\n");
        EXPECT_EQ(fs::status(path(name)).permissions(), fs::perms(0600));
    }
    EXPECT_EQ(readFile("/tmp/victim"), "kept");

    EXPECT_TRUE(ScratchFile("/tmp/scratch", "key").written);
    EXPECT_FALSE(readFile("/tmp/scratch"));
}

} // namespace
} // namespace mox::test
