// The base of most tests: a simulated switch with an initialised session.
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <string>

#include <mox/api.h>

#include "core/kit/provider.h"
#include "core/objects/instance.h"
#include "tarix/standin/control.h"

namespace mox::test {

class SwitchTest : public ::testing::Test {
protected:
    explicit SwitchTest(tarix::Preset preset = tarix::Preset::FixedPort)
    {
        tarix::reset(preset);
        const auto result = MOX_Initialize("test", &session, nullptr, wwn);
        EXPECT_EQ(result.code, MOX_SUCCESS) << result.text;
    }
    ~SwitchTest() override { MOX_Cleanup(); }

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

#define EXPECT_RESULT(result, expectedCode, expectedText)                                                              \
    do {                                                                                                               \
        const MOX_Result actual = (result);                                                                            \
        EXPECT_EQ(actual.code, expectedCode) << actual.text;                                                           \
        EXPECT_STREQ(actual.text, expectedText);                                                                       \
    } while (false)

} // namespace mox::test
