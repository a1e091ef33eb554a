#include "providers/common/slot_port_keys.h"

#include "tests/fixture.h"

namespace mox::test {
namespace {

constexpr MOX_ClassId testClass = {-1, "Zorvant_Test", "test"};
constexpr MOX_PropertyDesc nameKey = {.type = mox_ptype_string, .name = "Name", .isKey = 1};
constexpr MOX_PropertyDesc slotKey = {.type = mox_ptype_uint16, .name = "SlotNumber", .isKey = 1};
constexpr MOX_PropertyDesc portKey = {.type = mox_ptype_uint16, .name = "PortNumber", .isKey = 1};

class PortKeysTest : public ChassisTest {
protected:
    // Returns "slot/port", or the error.
    std::string read(PortKind kind = PortKind::GE)
    {
        SlotPort place;
        const auto result = mox_get_slot_port_key_values(&session, *instance, {nameKey, slotKey, portKey}, place, kind);
        EXPECT_STREQ(result.text, "");
        if (!failed(result))
            return std::to_string(place.slot) + '/' + std::to_string(place.port);
        const auto& error = instance->objectError->library;
        EXPECT_EQ(error.rc, result.code);
        return error.desc;
    }
    std::string read(const char* text, PortKind kind = PortKind::GE)
    {
        set(&session, *instance, nameKey, text);
        return read(kind);
    }

    InstancePtr instance = newObject(&session, otherWwn, testClass);
};

TEST_F(PortKeysTest, TextNamesAPortThatExists)
{
    EXPECT_EQ(read("3/7"), "3/7");
    EXPECT_EQ(read("1/7"), "GE port 1/7 is not present in the system");
    tarix::model().gePorts.at(5).kind = 8;
    EXPECT_EQ(read("3/LAN"), "3/5");
    EXPECT_EQ(read("1/LAN"), "GE port 1/LAN is not present in the system");
    EXPECT_EQ(read("3"), "Invalid slot/port value (3) specified");
    EXPECT_EQ(read("3/7/1"), "Invalid slot/port value (3/7/1) specified");
    for (const std::string text : {"x/LAN", "3/LAN2"})
        EXPECT_EQ(read(text.c_str()), "Invalid slot/LAN value (" + text + ") specified");
    EXPECT_EQ(read("3/7", PortKind::FC), "3/7");
    EXPECT_EQ(read("12/7", PortKind::FC), "Port 12/7 is not present in the system");
}

TEST_F(PortKeysTest, OlderRequestsNameTwoNumbers)
{
    EXPECT_EQ(read(), "SlotNumber is absent.");
    set(&session, *instance, slotKey, 3);
    EXPECT_EQ(read(), "PortNumber is absent.");
    set(&session, *instance, portKey, 99);
    EXPECT_EQ(read(), "3/99");

    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(read(), "Missing name attribute in request.");
    EXPECT_EQ(read(""), "Invalid slot/port value (\"\") specified");
}

} // namespace
} // namespace mox::test
