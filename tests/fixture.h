// The base of most tests: a simulated switch with an initialised session.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <string>
#include <thread>

#include <mox/api.h>

#include "core/kit/provider.h"
#include "core/objects/instance.h"
#include "tarix/standin/control.h"
#include "tarix/switch.h"

namespace mox::test {

class SwitchTest : public ::testing::Test {
protected:
    explicit SwitchTest(tarix::Preset preset = tarix::Preset::FixedPort)
    {
        tarix::reset(preset);
        const auto result = MOX_Initialize("test", &session, nullptr, wwn);
        EXPECT_EQ(result.code, MOX_SUCCESS) << result.text;
    }
    ~SwitchTest() override
    {
        setMySwitch(0);
        MOX_Cleanup();
    }

    // Goes to another logical switch, and sends the next requests there.
    void enter(int logicalSwitch)
    {
        setMySwitch(logicalSwitch);
        ASSERT_EQ(getMySwitch(), logicalSwitch);
        fgetNodeName(SwitchHandle(logicalSwitch), wwn);
    }

    InstancePtr object(const MOX_ClassId& id) { return newObject(&session, wwn, id); }

    // Sends a request document in XML or JSON. Returns the reply, or the text of the result if there is none.
    std::string send(const std::string& document);

    MOX_Session session{};
    uint8_t wwn[8]{};
    const uint8_t otherWwn[8] = {0x10, 0, 0, 0x05, 0x1e, 0xff, 0xff, 0xff};
};

class ChassisTest : public SwitchTest {
protected:
    ChassisTest() : SwitchTest(tarix::Preset::Chassis) {}
};

// Reads the id of a new async request or transaction from a reply in XML or JSON.
int32_t idIn(const std::string& reply);

// Returns the half of an error record that holds the error.
inline const MOX_ErrorHalf& errorIn(const mox_obj_err_t& error)
{
    return error.platform.rc != 0 ? error.platform : error.library;
}

inline std::string textOfError(const mox_obj_err_t& error)
{
    return errorIn(error).desc;
}

// Returns the text of a property's error, or an empty text.
inline std::string propertyError(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    const auto* property = find(instance, descriptor);
    const auto* error = property ? instance.errorOf(property) : nullptr;
    return error ? textOfError(*error) : "";
}

// The text of an error, "(no text)" without one. A warning says that it is one.
std::string textOfHalf(const MOX_ErrorHalf&);
// The same with the code. Small ones are the platform's, large ones the library's.
std::string textWithCode(const MOX_ErrorHalf&);

// All errors of an object: "text" is one of its operation, "object: text" one of the object itself, and "Name: text"
// one of that property. Empty only when there is none at all.
std::string errorsOf(const MOX_Instance&, const std::function<std::string(const MOX_ErrorHalf&)>& textOf = textOfHalf);

#define EXPECT_HOLDS(text, part) EXPECT_PRED_FORMAT2(::testing::IsSubstring, part, text)
#define EXPECT_LACKS(text, part) EXPECT_PRED_FORMAT2(::testing::IsNotSubstring, part, text)

// Waits until a condition is true, some 20 seconds at most. Say what is awaited:
// EXPECT_TRUE(comesTrue([&] { return ...; })) << "the request does not end";
template <typename Condition>
[[nodiscard]] bool comesTrue(const Condition& condition)
{
    for (int tries = 0; tries < 20000; ++tries) {
        if (condition())
            return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
}

// Roles by their number in the simulated switch.
namespace role {
constexpr int32_t none = MOX_NO_ROLE, root = 0, admin = MOX_ADMIN_ROLE, user = 3, switchAdmin = 4, operatorRole = 5,
                  zoneAdmin = 6, unknown = 99;
}

// The rights of a request's sender who has this role in the fabric, and this one or the same on the chassis.
inline MOX_AuthInfo senderWith(int32_t role, int32_t chassisRole)
{
    return {nullptr, nullptr, role, chassisRole, 0};
}
inline MOX_AuthInfo senderWith(int32_t role)
{
    return senderWith(role, role);
}

#define EXPECT_RESULT(result, expectedCode, expectedText)                                                              \
    do {                                                                                                               \
        const MOX_Result actual = (result);                                                                            \
        EXPECT_EQ(actual.code, expectedCode) << actual.text;                                                           \
        EXPECT_STREQ(actual.text, expectedText);                                                                       \
    } while (false)

} // namespace mox::test
