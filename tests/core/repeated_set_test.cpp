// Requests that are sent again, since their answer was lost.
#include <mox/classes/core.h>

#include "core/kit/as_read.h"
#include "tests/core/patched_class.h"
#include "tests/objects.h"

namespace mox::test {
namespace {

constexpr uint32_t plain = 0, rest = MOX_SESSION_REST;

struct RepeatedSet : ObjectTest {
    RepeatedSet() : ObjectTest(tarix::Preset::Chassis) {}

    void expectSameEffectTwice(const char* name, const Values& keys, const Values& request, const Values& shown)
    {
        auto properties = shown;
        for (auto& [property, value] : properties)
            value.clear();
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(change(name, keys + request), "") << time;
            EXPECT_PRED_FORMAT2(hasValues, read(name, keys + properties), shown) << time;
        }
    }

    Values keysOfSwitch()
    {
        MOX_InstanceList list = nullptr;
        EXPECT_EQ(MOX_EnumerateInstanceKeys(&session, &make("Switch")->classId, wwn, &list).code, MOX_SUCCESS);
        const auto keys = shown(owned(list)).at(0);
        return {keys.begin(), keys.end()};
    }
};

TEST_F(RepeatedSet, HasTheSameEffect)
{
    tarix::model().ports.at(1).name = "east";
    tarix::model().ports.at(2).name = "west";
    session.flags = rest;
    ASSERT_EQ(
        create("QMTGroup",
               {{"GroupName", "hosts"}, {"GType", "fc-port"}, {"featureName", "port-name"}, {"pattern", "east*"}}),
        "");
    ASSERT_EQ(create("QMTRule", {{"RuleName", "crc"},
                                 {"Monitor", "CRC"},
                                 {"TimeBase", "min"},
                                 {"opsName", "g"},
                                 {"opsValue", "5"},
                                 {"GroupName", "ALL_PORTS"},
                                 {"ActionsList", "action=raslog"},
                                 {"uqttimeV2", "60"}}),
              "");
    session.flags = plain;
    auto withEmail = read("QMTRule", {{"RuleName", "crc"}}).at("ActionsList");
    withEmail.replace(withEmail.find("EMAIL=0"), 7, "EMAIL=1").replace(withEmail.find("RASLOG=1"), 8, "RASLOG=0");
    const Values night{{"IsEnabled", "1"}, {"StartTime", "22:00"}, {"EndTime", "06:00"}};
    const auto lastingly = night + Values{{"day", "day=forever"}};
    // One value is edited, and the other stands beside it as it was read.
    const struct {
        const char* name;
        uint32_t flags;
        Values keys, before, request, shown;
    } cases[] = {
        {"Switch",
         rest,
         keysOfSwitch(),
         {{"EnabledState", "3"}},
         {{"EnabledState", "2"}, {"EnabledStateRest", "0"}},
         {{"EnabledState", "2"}}},
        {"SwitchFCPort",
         rest,
         {{"SlotPort", "1/3"}},
         {},
         {{"RequestedState", "2"}, {"EnabledStateRest", "0"}},
         {{"EnabledStateRest", "0"}}},
        {"SwitchFCPort",
         plain,
         {{"SlotPort", "1/4"}},
         {},
         {{"EnabledStateRest", "1"}, {"IsPersistentlyDisabled", "0"}, {"portPELKpersistentDisableReason", "1"}},
         {{"IsPersistentlyDisabled", "1"}}},
        {"SwitchFCPort",
         rest,
         {{"SlotPort", "1/5"}},
         {},
         {{"lostovmode", "0"}, {"lostovmodestr", "enabled-all"}},
         {{"lostovmode", "2"}}},
        {"SwitchFCPort",
         rest,
         {{"SlotPort", "1/5"}},
         {},
         {{"OctetspeedcomboRest", "1"}, {"OctetspeedcomboRestStr", "10g-16g-mode"}},
         {{"OctetspeedcomboRest", "3"}}},
        {"SwitchGigEPort",
         plain,
         {{"SlotPort", "3/2"}},
         {},
         {{"Enabled", "0"}, {"EnabledV1", "1"}},
         {{"Enabled", "0"}}},
        {"SwitchGigEPort",
         rest,
         {{"SlotPort", "3/16"}},
         {},
         {{"Speed", "10000000000"}, {"ProtocolSpeed", "1-ge"}},
         {{"ProtocolSpeed", "1-ge"}}},
        {"RadiusConfig",
         plain,
         {},
         {{"radius", "ON"}, {"local", "ON"}},
         {{"radius", "OFF"}, {"local", "radiuslocalbackup"}},
         {{"local", "OFF"}}},
        {"TacacsConfig",
         plain,
         {},
         {{"local", "tacacslocal"}},
         {{"state", "OFF"}, {"local", "tacacslocal"}},
         {{"local", "OFF"}}},
        {"creditRecovery",
         rest,
         {},
         {{"mode", "link-reset-only"}},
         {{"mode", "link-reset-only"}, {"backendCreditLossEnabled", "0"}},
         {{"mode", "off"}}},
        {"Blade",
         plain,
         {{"SlotNumber", "1"}},
         {{"SlotOn", "0"}},
         {{"PoweredOn", "0"}, {"SlotOn", "1"}},
         {{"PoweredOn", "1"}, {"SlotOn", "1"}}},
        {"LogQuietControl",
         rest,
         {{"LogType", "audit"}},
         {{"IsEnabled", "1"}},
         lastingly,
         {{"StartTime", "22:00"}, {"day", "day=everyday"}}},
        {"LogQuietControl", rest, {{"LogType", "raslog"}}, night, lastingly, {{"day", "day=forever"}}},
        {"QMTRule",
         plain,
         {{"RuleName", "crc"}},
         {},
         {{"Action", "RASLOG"}, {"ActionsList", withEmail}},
         {{"Action", "EMAIL"}}},
        {"QMTRule", plain, {{"RuleName", "crc"}}, {}, {{"uqttime", "60"}, {"uqttimeV2", "70"}}, {{"uqttime", "70"}}},
        {"QMTGroup",
         rest,
         {{"GroupName", "hosts"}},
         {},
         {{"featureName", "port-name"}, {"pattern", "west*"}, {"Member", "member=1/1"}},
         {{"Member", "member=1/2"}}},
    };
    for (const auto& [name, flags, keys, before, request, shown] : cases) {
        SCOPED_TRACE(name + (' ' + request[0].first));
        session.flags = flags;
        if (!before.empty()) {
            EXPECT_EQ(change(name, keys + before), "");
        }
        expectSameEffectTwice(name, keys, request, shown);
    }

    session.flags = plain;
    enter(3); // with EX-ports
    for (const auto& [older, newer, shown] :
         {std::array{"EXPortFabricID", "EXPortEdgeFabricID", "51"}, {"EXPortDomainID", "EXPortEdgeDomainID", "161"}}) {
        const Values port{{"SlotPort", "2/20"}};
        const auto asRead = read("SwitchFCPort", port).at(older);
        expectSameEffectTwice("SwitchFCPort", port, {{older, asRead}, {newer, shown}}, {{older, shown}});
    }
}

TEST_F(RepeatedSet, OfAWholeObjectResetsItAgain)
{
    const Values port{{"SlotPort", "1/6"}};
    EXPECT_EQ(change("SwitchFCPort", port + Values{{"NPIVLoginLimit", "50"}, {"IsTrunkable", "0"}}), "");
    const auto read = this->read("SwitchFCPort", port);
    const auto whole = Values(read.begin(), read.end()) + Values{{"isPortCfgDefault", "1"}};
    for (const char* time : {"first", "again"}) {
        EXPECT_EQ(change("SwitchFCPort", whole), "") << time;
        EXPECT_VALUES(this->read("SwitchFCPort", port), {"NPIVLoginLimit", "126"}, {"IsTrunkable", "1"}) << time;
    }
}

// An object that reads 5 at first, and a class that asks whether two values are as read.
struct Asking : ObjectTest {
    Asking()
    {
        shown = 5;
        memtest.operations.get = [](MOX_Session*, const uint8_t*, MOX_Instance* object) {
            setIfAsked(*object, ZORVANT_MEMTEST_SINT32_ID, shown);
            setIfAsked(*object, ZORVANT_MEMTEST_SINT16_ID, 0);
            return fails ? failure(MOX_FAILED) : success();
        };
        memtest.operations.set = [](MOX_Session* own, MOX_Instance* object, const uint8_t*) {
            const ObjectRequest request(own, *object, MOX_OP_SET);
            taken = isAsRead(request, ZORVANT_MEMTEST_SINT32_ID);
            isAsRead(request, ZORVANT_MEMTEST_SINT16_ID);
            if (refuses)
                request.refuse(MOX_FAILED, "refused");
            return success();
        };
        memtest.operations.deleteInstance = [](MOX_Session*, MOX_Instance*, const uint8_t*) { return success(); };
    }

    // Sends a 5 beside other values. Returns whether it was taken as read.
    bool takes(const Values& others, const char* key = "1")
    {
        change("Memtest", Values{{"uint16", key}, {"sint32", "5"}} + others);
        return taken;
    }

    static inline int shown;
    static inline bool taken, fails, refuses;
    PatchedClass memtest{ZORVANT_MEMTEST_ID};
};

TEST_F(Asking, IsAnsweredAsBeforeUntilTheObjectIsChangedOtherwise)
{
    const Values edited{{"sint16", "1"}, {"string", "a"}};
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"another Set",
         [&] {
             takes(edited + Values{{"string", "b"}});
         }},
        {"a Delete",
         [&] {
             remove("Memtest", {{"uint16", "1"}});
         }},
        {"a Set that names the object by another key",
         [&] {
             change("Memtest", {{"sint32", "6"}});
         }},
    };
    for (const auto& [name, happens] : changes) {
        shown = 5;
        EXPECT_TRUE(takes(edited)) << name;
        shown = 6;
        takes(edited, "2");
        remove("Memtest", {{"uint16", "3"}});
        EXPECT_TRUE(takes(edited)) << name;
        refuses = true; // perhaps after a part is done
        EXPECT_TRUE(takes(edited)) << name;
        refuses = false;
        EXPECT_TRUE(takes(edited)) << name;
        happens();
        EXPECT_FALSE(takes(edited)) << name;
        takes(edited + Values{{"string", "b"}});
    }
}

TEST_F(Asking, IsAnsweredAnewIfTheObjectCouldNotBeRead)
{
    const Values edited{{"sint16", "1"}};
    fails = true;
    EXPECT_FALSE(takes(edited));
    fails = false;
    EXPECT_TRUE(takes(edited));
}

TEST_F(Asking, IsAnsweredAnewIfTheRequestOrderedNothingElse)
{
    const Values asRead{{"sint16", "0"}, {"string", "a"}};
    EXPECT_TRUE(takes(asRead));
    shown = 6;
    EXPECT_FALSE(takes(asRead)) << "somebody else has changed it";
}

} // namespace
} // namespace mox::test
