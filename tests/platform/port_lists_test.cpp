#include "platform/ports/port_lists.h"

#include "tests/fixture.h"

namespace mox::test {
namespace {

using Items = std::vector<std::string>;

TEST(PortLists, OnlyWholeNumbersNameAPort)
{
    for (const char* text : {"1/5", "/1/5", "1//5", "1/5/9"}) {
        const auto place = process_slotport_str(text);
        ASSERT_TRUE(place) << text;
        EXPECT_EQ(place->slot, 1) << text;
        EXPECT_EQ(place->port, 5) << text;
    }
    for (const char* text : {"", "1", "1/", "a/5", "1/5x", "+1/5", "1/ 5", "1/12345678901", "1/2147483648"})
        EXPECT_FALSE(process_slotport_str(text)) << text;
    EXPECT_EQ(process_slot_str("3/LAN"), 3);
    EXPECT_EQ(process_slot_str("LAN"), std::nullopt);
}

TEST(PortLists, RangesBecomeTheirItems)
{
    constexpr int32_t ports = 4, ethernet = 19, portIds = 23, others = 9;
    const struct {
        int32_t type;
        const char* text;
        Items items;
    } cases[] = {
        {ports, "1/3-6", {"1/3", "1/4", "1/5", "1/6"}},
        {ports, "3-5", {"3", "4", "5"}},
        {ports, "1/3-1/5", {"1/3", "1/4", "1/5"}},
        {ports, "1/3-2/5", {}},
        {ports, "1/3-4,9-10,7,,x", {"1/3", "1/4", "9", "10", "7", "x"}},
        {ports, "5-3,5-,-5,x-2,1/3 -5", {}},
        {ports, "", {}},
        {ports, "2147483646-2147483647", {"2147483646", "2147483647"}},
        {others, "1/3-5", {"3", "4", "5"}},
        {others, "1/3-1/4", {"1/3", "1/4"}},
        {ethernet, "ge2-ge4,ge5", {"ge2", "ge3", "ge4", "ge5"}},
        {ethernet, "xge0-xge1", {"xge0", "xge1"}},
        {ethernet, "1/ge2-3", {"1/ge2", "1/ge3"}},
        {portIds, "0x10-0x12,0x20", {"16", "17", "18", "0x20"}},
    };
    for (const auto& [type, text, items] : cases)
        EXPECT_EQ(portListItems(text, type, false), items) << type << ' ' << text;
    EXPECT_EQ(portListItems("0x10-0x12", portIds, true), Items{"All Pids monitored"});
}

TEST(PortLists, ExportedListGrowsUpToABound)
{
    MOX_Session session{};
    auto* list = MOXQMTPortListParser("1-2147483647", 9, &session);
    ASSERT_TRUE(list);
    EXPECT_EQ(list->count, 262'144u);
    EXPECT_GE(list->capacity, list->count);
    EXPECT_STREQ(list->items[list->count - 1], "262144");
    MOXFreeQMTPortList(&list);
    EXPECT_EQ(list, nullptr);
    EXPECT_EQ(MOXaddToPortlist("1", &list), -1);
}

class FlowPortsTest : public SwitchTest {};

TEST_F(FlowPortsTest, APortThatDoesNotExistSelectsNoOther)
{
    MOX_TQPortSelection selection{};
    const auto expectRange = [&](int i, int slotStart, int slotStop, int portStart, int portStop) {
        const auto& range = selection.slotRanges[i];
        EXPECT_EQ(range.slotStart, slotStart);
        EXPECT_EQ(range.slotStop, slotStop);
        EXPECT_EQ(range.portStart, portStart);
        EXPECT_EQ(range.portStop, portStop);
    };
    EXPECT_EQ(MOX_TQSlotPortListParser("1-2/3-7,4/*", &selection), 2);
    expectRange(0, 1, 2, 3, 7);
    expectRange(1, 4, 4, 255, 255);
    EXPECT_EQ(selection.allPorts, 0);
    EXPECT_EQ(MOX_TQSlotPortListParser("*", &selection), 1);
    expectRange(0, 255, 255, 255, 255);
    EXPECT_EQ(selection.allPorts, 1);

    // A port that does not exist must not select another one.
    for (const char* text : {"1/3,5", "1/3,257/3", "1/3,1/300", "1/3,-/3", "1/3,x/3"})
        EXPECT_EQ(MOX_TQSlotPortListParser(text, &selection), 1) << text;
    EXPECT_EQ(MOX_TQSlotPortListParser("1/1,1/2,1/3,1/4,1/5,1/6,1/7,1/8,1/9,1/10", &selection), 9);
}

TEST_F(FlowPortsTest, IndexesBelongToTheOwnDomainUnlessTheyNameOne)
{
    constexpr int ownDomain = 1;
    const struct {
        const char* text;
        int count, domain, start, stop;
    } cases[] = {
        {"12-20", 1, ownDomain, 12, 20},     {"7", 1, ownDomain, 7, 7}, {"3,12-20", 1, 3, 12, 20},
        {"*", 1, ownDomain, 0xffff, 0xffff}, {"70000", 0, 0, 0, 0},     {"", 0, 0, 0, 0},
    };
    for (const auto& [text, count, domain, start, stop] : cases) {
        MOX_TQPortSelection selection{};
        EXPECT_EQ(MOX_TQIndexPortListParser(text, &selection), count) << text;
        const auto& range = selection.indexRanges[0];
        EXPECT_EQ(range.domain, domain) << text;
        EXPECT_EQ(range.indexStart, start) << text;
        EXPECT_EQ(range.indexStop, stop) << text;
        EXPECT_EQ(selection.allPorts, *text == '*') << text;
    }
}

} // namespace
} // namespace mox::test
