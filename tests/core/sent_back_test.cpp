// Programs read an object by a direct call, edit it and send the same object back. What REST replies leave out is in
// it, too, marked as unsupported.
#include <mox/classes/core.h>

#include "platform/switch/wwn.h"
#include "tests/core/patched_class.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

struct SentBack : ObjectTest {
    SentBack() { session.flags = MOX_SESSION_JSON; }
};

TEST_F(SentBack, AnObjectCanBeEdited)
{
    const struct {
        const char* name;
        Values keys;
        Value edited;
    } edits[] = {
        {"SwitchFCPort", {{"SlotPort", "0/5"}}, {"PortName", "tape1"}},
        {"Switch", {{"Name", wwnText(wwn)}}, {"Banner", "hello"}},
        {"UserConfig", {{"Name", "user"}}, {"Description", "x"}},
        {"SNMPV3Account", {{"Index", "1"}}, {"Name", "ops"}},
        {"PasswdCfg", {}, {"minLength", "9"}},
        {"LogQuietControl", {{"LogType", "audit"}}, {"IsEnabled", "1"}},
        {"ManagementPortTrackCfg", {}, {"ScanEnabled", "1"}},
        {"velquistprofile", {}, {"grouptag", "lab"}},
    };
    for (const auto& [name, keys, edited] : edits) {
        // An empty text means that the edit went through. Reading the object again shows that the
        // value has really arrived.
        EXPECT_EQ(edit(name, keys, {edited}), "") << name;
        EXPECT_EQ(read(name, keys)[edited.first], edited.second) << name;
    }
}

TEST_F(SentBack, WhatIsUnsupportedIsNoOrderUnlessItHasAValue)
{
    // Static, because the provider's lambda captures nothing.
    static Texts seen;
    PatchedClass memtest(ZORVANT_MEMTEST_ID);
    memtest.operations.set = [](MOX_Session*, MOX_Instance* object, const uint8_t*) {
        seen.clear();
        // Looks each property up by its ID as well, since taking some out of the object must not
        // leave the lookup pointing at the wrong ones.
        for (const auto& property : object->properties)
            seen.push_back(find(*object, *property->id) == property.get() ? property->id->name : "misplaced");
        return success();
    };
    const auto sent = make("Memtest", {{"string", ""},
                                       {"uint32", "0"},
                                       {"uint16", "0"},
                                       {"sint32", "5"},
                                       {"boolean", "0"},
                                       {"string_array", "0"},
                                       {"uint8_array", ""},
                                       {"real32", "0"},
                                       {"uint64", "0"}});
    Texts all;
    for (const auto& property : sent->properties) {
        property->unsupported = strcmp(property->id->name, "uint64") != 0;
        all.push_back(property->id->name);
    }
    EXPECT_RESULT(MOX_SetInstance(&session, sent.get(), wwn), MOX_SUCCESS, "");
    // Of the properties marked as unsupported, sint32 stays for its 5 and string_array for its one
    // element. The uint64 is zero but not marked, so it is an order. The uint16 stays although it
    // is zero and marked, while string, uint32, boolean, uint8_array and real32 drop out.
    EXPECT_EQ(seen, (Texts{"uint16", "sint32", "string_array", "uint64"}));
    seen.clear();
    // Here uint16 would be the sole property left, and that is not enough: the provider must not
    // see it.
    const auto nothing = make("Memtest", {{"uint16", "1"}, {"uint32", "0"}});
    nothing->find("uint32")->unsupported = 1;
    EXPECT_RESULT(MOX_SetInstance(&session, nothing.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(seen, Texts());
    // Sends the first object once more. Finding all names in their old order proves that the
    // earlier call put back what it had withheld from the provider.
    session.flags = 0;
    EXPECT_RESULT(MOX_SetInstance(&session, sent.get(), wwn), MOX_SUCCESS, "");
    EXPECT_EQ(seen, all) << "the object is whole again, and plain replies show everything";
}

} // namespace
} // namespace mox::test
