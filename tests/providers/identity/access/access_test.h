// Requests of the classes of identity and access.
#pragma once

#include "platform/text/comma_lists.h"
#include "tests/objects.h"

namespace mox::test {

class AccessTest : public ObjectTest {
protected:
    explicit AccessTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset)
    {
        session.flags = MOX_SESSION_REST;
    }
    ~AccessTest() override { tarix::environment() = {}; }

    struct Refusal {
        Values values;
        std::string text;
    };
};

class ChassisAccessTest : public AccessTest {
protected:
    ChassisAccessTest() : AccessTest(tarix::Preset::Chassis) {}
};

// Expects each request of the table to be refused with its text, and the class to list the same as before.
#define EXPECT_REFUSALS(operation, name, ...)                                                                          \
    do {                                                                                                               \
        const auto before = list(name);                                                                                \
        for (const auto& [values, text] : std::vector<Refusal>{__VA_ARGS__})                                           \
            EXPECT_EQ(operation(name, values), text) << ::testing::PrintToString(values);                              \
        EXPECT_EQ(list(name), before);                                                                                 \
    } while (false)

constexpr char extra[] = "Invalid or extra parameters in input request";

} // namespace mox::test
