// The base of the tests of FC routing. They begin on the base switch, the only one where the router works.
#pragma once

#include "tarix/standin/fcr/router.h"
#include "tests/objects.h"

namespace mox::test {

constexpr char host[] = "10:01:02:0a:0b:01:80:32";       // in fabric 50
constexpr char drive[] = "10:02:02:0a:0b:01:80:3c";      // in fabric 60
constexpr char spareDrive[] = "10:03:02:0a:0b:01:80:3c"; // zoned in fabric 50, but not logged in
constexpr char frontIn50[] = "50:32:02:0a:0b:00:01:00";
constexpr char translateIn50[] = "51:32:02:0a:0b:00:01:3c";

class RouterTest : public ObjectTest {
protected:
    static constexpr int baseSwitch = 3;

    explicit RouterTest(tarix::Preset preset = tarix::Preset::Chassis) : ObjectTest(preset)
    {
        if (preset == tarix::Preset::Chassis)
            enter(baseSwitch);
    }

    static tarix::Router& router() { return *tarix::model().part<tarix::RouterService>(); }
    static void disableSwitch() { tarix::setSwitchEnabled(*tarix::currentSwitch(), false); }

    // These show the keys alone.
    std::vector<Object> listKeys(const std::string& name)
    {
        MOX_InstanceList found = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, &make(name)->classId, wwn, &found), MOX_SUCCESS, "");
        return shown(owned(found));
    }
    std::vector<Object> followKeys(const std::string& name, const Values& keys, const std::string& association)
    {
        const auto source = make(name, keys);
        MOX_ClassId id{-1, "", ""};
        copyText(id.name, association);
        MOX_InstanceList found = nullptr;
        EXPECT_RESULT(MOX_EnumerateAssociatedInstanceKeys(&session, wwn, &id, source.get(), &found), MOX_SUCCESS, "");
        auto objects = owned(found);
        if (!objects.empty()) // a copy of the source comes first
            objects.erase(objects.begin());
        if (const auto errors = errorsOf(*source); !errors.empty())
            return {{{"error", errors}}};
        return shown(objects);
    }

    struct Change {
        int32_t opcode;
        Values values;
        std::string errors;
    };

    // Runs the changes one after the other, and checks the errors of each.
    void expectChanges(const std::string& name, std::initializer_list<Change> changes)
    {
        for (const auto& [opcode, values, errors] : changes) {
            EXPECT_EQ(run(opcode, name, values), errors) << opcode << ::testing::PrintToString(values);
            EXPECT_RESULT(result, MOX_SUCCESS, "");
        }
    }
};

} // namespace mox::test
