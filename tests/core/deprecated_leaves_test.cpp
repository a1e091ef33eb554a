/*
 * Checks how an outdated numeric leaf and its replacement, a boolean or a name, are brought to one
 * value. Validation compares the properties of a request and records its findings in the table of
 * leaves. The later queries for value, element and skipping read that table, so they describe the
 * latest validation.
 */
#include <gtest/gtest.h>
#include <mox/classes/rest_examples.h>

#include "core/kit/deprecated_leaves.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

const MOX_PropertyDesc state = {0, mox_ptype_uint16, "Enabled", 0, MOX_NO_ENCODING, 0, ""};
const MOX_PropertyDesc oldState = {1, mox_ptype_uint8, "EnabledV1", 0, MOX_NO_ENCODING, 1, "enabled-state"};
const MOX_PropertyDesc newState = {2, mox_ptype_boolean_v2, "EnabledV2", 0, MOX_NO_ENCODING, 1, "enabled-state-v2"};
const MOX_PropertyDesc newName = {3, mox_ptype_string, "Speed", 0, MOX_NO_ENCODING, 1, "speed"};

// Translates both ways. Without a text it returns the name of the number, or null if there is
// none; with a text it writes the number to `out` and returns null even on success. An unknown
// text leaves `out` untouched, so the caller must be able to recognise its initial value.
const char* speedName(int32_t value, const char* text, int32_t* out)
{
    if (!text)
        return value == 1 ? "fast" : nullptr;
    if (strcmp(text, "fast") == 0)
        *out = 1;
    return nullptr;
}

// Uses an object of another switch, which accepts any property.
class DeprecatedLeavesTest : public SwitchTest {
protected:
    DeprecatedLeavesTest() { session.flags = MOX_SESSION_REST; }

    // Returns "" when the leaves are accepted. -1 leaves a property out of the request.
    std::string validate(int old, int boolean, int base = -1)
    {
        request = newObject(&session, otherWwn, ZORVANT_SAMPLELIST_ID);
        for (const auto& [descriptor, value] : {std::pair(&oldState, old), {&newState, boolean}, {&state, base}}) {
            if (value >= 0)
                set(&session, *request, *descriptor, value);
        }
        return mox_property_validate_v2(session, *request, booleans).text;
    }

    // Keeps the object alive after `validate` returns, while the tests query the table. Each
    // validation starts with a new one, so no property is left from the last.
    InstancePtr request;
    MOX_DeprecatedLeaf booleans[1] = {{&state, &oldState, &newState, mox_cmp_uint_booleanv2}};
};

TEST_F(DeprecatedLeavesTest, ANumberMustAgreeWithTheBooleanThatReplacesIt)
{
    EXPECT_EQ(validate(1, 0), "Invalid inputs used for deprecated leaf 'enabled-state' and new leaf "
                              "'enabled-state-v2' with conflicting value.");
    // 2 is refused even without the new leaf, because no boolean corresponds to it.
    EXPECT_EQ(validate(2, -1), "Invalid inputs used for leaf 'enabled-state' value:[2].");
    EXPECT_EQ(validate(-1, 1), "");
    EXPECT_EQ(mox_get_deprecated_valueint(booleans, state), 1);
    EXPECT_FALSE(mox_get_deprecated_skip_once(booleans, state, newState.index));

    EXPECT_EQ(validate(0, 0), "");
    EXPECT_EQ(mox_get_deprecated_valueint(booleans, state), 0);
    // Both leaves were given and agree, so the new one is skipped and the old one is not; the
    // setting is applied once. With the new leaf alone, as above, nothing is skipped.
    EXPECT_TRUE(mox_get_deprecated_skip_once(booleans, state, newState.index));
    EXPECT_FALSE(mox_get_deprecated_skip_once(booleans, state, oldState.index));

    // Neither leaf is given here, so the value comes from the base property and there is no
    // element for the new leaf.
    EXPECT_EQ(validate(-1, -1, 1), "");
    EXPECT_EQ(mox_get_deprecated_valueint(booleans, state), 1);
    EXPECT_EQ(mox_get_deprecated_elem(booleans, newState), nullptr);
    session.flags = 0;
    // Without the REST flag the message names neither leaf nor value.
    EXPECT_EQ(validate(-1, -1, 2), "Invalid inputs used for leaf");
}

TEST_F(DeprecatedLeavesTest, ANumberStandsForTheNameThatReplacesIt)
{
    MOX_DeprecatedLeaf names[] = {{&state, &oldState, &newName, mox_cmp_int_2_enum, speedName}};
    // Hides the fixture's function of the same name, which can set numbers only.
    const auto validate = [&](int old, const char* name) {
        request = newObject(&session, otherWwn, ZORVANT_SAMPLELIST_ID);
        if (old >= 0)
            set(&session, *request, oldState, old);
        if (name)
            set(&session, *request, newName, name);
        return std::string(mox_property_validate_v2(session, *request, names).text);
    };
    EXPECT_EQ(validate(1, "fast"), "");
    EXPECT_TRUE(names[0].match);
    EXPECT_EQ(validate(-1, "fast"), "");
    // Either leaf is enough to learn both forms: "fast" gives 1 here, and 1 gives "fast" below.
    EXPECT_EQ(mox_get_deprecated_valueint(names, state), 1);
    EXPECT_EQ(validate(1, nullptr), "");
    EXPECT_STREQ(mox_get_deprecated_valuestring(names, state), "fast");
    EXPECT_EQ(validate(-1, "slow"), "Invalid inputs for leaf 'speed'.");
    EXPECT_EQ(validate(2, nullptr), "Invalid inputs used for leaf 'enabled-state' value:[2].");
}

} // namespace
