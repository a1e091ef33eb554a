// Requests that are sent again, since their answer was lost.
#include <malloc.h>

#include <mox/classes/core.h>
#include <mox/classes/ports_fc_port.h>

#include "core/kit/as_read.h"
#include "core/kit/repeated_set.h"
#include "tests/core/patched_class.h"
#include "tests/objects.h"

// Only there with a sanitizer, whose heap mallinfo2() does not show.
extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace mox::test {
namespace {

constexpr uint32_t plain = 0, rest = MOX_SESSION_REST;

struct RepeatedSet : ObjectTest {
    RepeatedSet() : ObjectTest(tarix::Preset::Chassis) {}

    // Sends one request twice and reads the object after each time. A value that was merely as
    // read at first can look like an edit once the other one has taken effect, so the expected
    // values must hold after both passes.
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

// The cases run on one model without a reset in between, so a later one starts from what earlier
// ones left: those on port 1/5 share their object, as do those on the rule crc.
TEST_F(RepeatedSet, HasTheSameEffect)
{
    // The pattern east* matches port 1, so the group has member=1/1. The QMTGroup case sends that
    // old member beside the new pattern west*, and the edit must win: member=1/2 is read.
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
    // Each replacement is as long as what it replaces, so the two do not shift each other. If
    // either text were missing, find() would give npos and replace() would throw.
    withEmail.replace(withEmail.find("EMAIL=0"), 7, "EMAIL=1").replace(withEmail.find("RASLOG=1"), 8, "RASLOG=0");
    const Values night{{"IsEnabled", "1"}, {"StartTime", "22:00"}, {"EndTime", "06:00"}};
    // For audit only IsEnabled is set beforehand, so the times are the edit and day=forever gives
    // way: day=everyday is read. For raslog the times are already in place, which leaves
    // day=forever as the edit, and it is kept.
    const auto lastingly = night + Values{{"day", "day=forever"}};
    // One value is edited, and the other stands beside it as it was read.
    const struct {
        const char* name;
        uint32_t flags;
        // A filled before is sent first, to set up what is read. For Switch it sets EnabledState
        // 3, so EnabledStateRest 1 is the edit and 2 is read. On the second send EnabledStateRest
        // matches and EnabledState 3 looks edited, yet the result must stay 2.
        Values keys, before, request, shown;
    } cases[] = {
        {"Switch",
         rest,
         keysOfSwitch(),
         {{"EnabledState", "3"}},
         {{"EnabledState", "3"}, {"EnabledStateRest", "1"}},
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
        // Without the inner parentheses ' ' would be added to the pointer name instead of to a
        // string. The first property tells cases of one class apart, so no request may be empty.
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
        // Read before anything is sent, so the older property goes along unchanged and only the
        // newer one is an edit; the older one must then show the new value as well.
        const auto asRead = read("SwitchFCPort", port).at(older);
        expectSameEffectTwice("SwitchFCPort", port, {{older, asRead}, {newer, shown}}, {{older, shown}});
    }
}

// A repeat must change nothing while the effect still stands, but once something else has undone
// it, the same request has to be carried out in full again.
TEST_F(RepeatedSet, UndoesWhatSomethingElseHasChanged)
{
    const struct {
        const char* name;
        uint32_t flags;
        Values keys, request;
    } cases[] = {
        {"creditRecovery", rest, {}, {{"mode", "link-reset-threshold"}, {"backendCreditLossEnabled", "0"}}},
        {"SNMPACL", plain, {{"Index", "0"}}, {{"HostIP", "192.0.2.9"}, {"IsReadOnly", "1"}}},
        {"SNMPACL", plain, {{"Index", "0"}}, {{"IsReadOnly", "1"}, {"HostIP", "192.0.2.9"}}},
    };
    for (const auto& [name, flags, keys, request] : cases) {
        SCOPED_TRACE(name + (' ' + request[0].first));
        session.flags = flags;
        tarix::reset(tarix::Preset::Chassis);
        // Resetting the model leaves the memory of earlier Sets in place, so a fresh start needs
        // both calls. The later reset stands alone and thus undoes the effect behind that memory.
        forgetAllSets();
        const auto before = list(name);
        EXPECT_EQ(change(name, keys + request), "");
        const auto once = list(name);
        // Without a visible effect the comparisons below would hold even for a request that is
        // ignored.
        EXPECT_NE(once, before);
        EXPECT_EQ(change(name, keys + request), "");
        EXPECT_EQ(list(name), once);
        tarix::reset(tarix::Preset::Chassis);
        EXPECT_EQ(change(name, keys + request), "");
        EXPECT_EQ(list(name), once) << "after a change by something else";
    }
}

// A client that keeps such a document and sends it each night would turn the setting to and fro.
TEST_F(RepeatedSet, OfRestRefusesAnOlderPropertyThatContradictsTheNewerOne)
{
    const Values port{{"SlotPort", "1/3"}};
    const struct {
        const char* name;
        Values keys;
        Value older;
        const char* newer;
        const char* leaf;
    } cases[] = {
        {"Switch", keysOfSwitch(), {"EnabledState", "3"}, "EnabledStateRest", "is-enabled-state"},
        {"SwitchFCPort", port, {"RequestedState", "6"}, "EnabledStateRest", "is-enabled-state"},
        {"SwitchFCPort", port, {"Speed", "8000000000"}, "ProtocolSpeed", "protocol-speed"},
        {"SwitchFCPort", port, {"OctetspeedcomboRest", "3"}, "OctetspeedcomboRestStr", "octet-speed-combo-string"},
        {"SwitchFCPort", port, {"lostovmode", "2"}, "lostovmodestr", "los-tov-mode-enabled-string"},
        {"SwitchGigEPort", {{"SlotPort", "3/16"}}, {"Speed", "1000000000"}, "ProtocolSpeed", "protocol-speed"},
    };
    for (const auto& [name, keys, older, newer, leaf] : cases) {
        SCOPED_TRACE(name + (' ' + older.first));
        session.flags = rest;
        const auto both = keys + Values{{older.first, ""}, {newer, ""}};
        const auto before = read(name, both);
        const Values asRead{{newer, before.at(newer)}};
        const auto refusal =
            older.first + ": Conflicting with " + leaf + ", which is unchanged. Leave out one of the two.";
        for (const auto& request : {asRead + Values{older}, Values{older} + asRead})
            for (const char* time : {"first", "again"}) {
                EXPECT_EQ(change(name, keys + request), refusal) << time;
                EXPECT_EQ(read(name, both), before) << time;
            }
        // Alone, the older property is accepted. From then on it is the one that matches what is
        // read, so the pair refused above now passes and brings the newer value back.
        EXPECT_EQ(change(name, keys + Values{older}), "");
        EXPECT_VALUES(read(name, both), older);
        for (const char* time : {"first", "again"}) { // now it is the newer one that was edited
            EXPECT_EQ(change(name, keys + Values{older} + asRead), "") << time;
            EXPECT_EQ(read(name, both), before) << time;
        }
        // With the Sets forgotten, only what is read counts: the newer value is in place again, so
        // the older one contradicts it and the pair is refused.
        forgetAllSets();
        EXPECT_EQ(change(name, keys + Values{older} + asRead), refusal) << "a day later";
        EXPECT_EQ(read(name, both), before);
        session.flags = plain;
        EXPECT_EQ(change(name, keys + Values{older} + asRead), "");
    }
}

// A refused request can still take effect in part: EnabledStateRest 1 is carried out although
// Speed is refused. The repeat meets a changed port and must be refused all the same, whichever of
// the two speed properties stands first.
TEST_F(RepeatedSet, OfRestIsRefusedAgainThoughItHasChangedWhatIsRead)
{
    session.flags = rest;
    const Values keys{{"SlotPort", "1/3"}};
    const Value older{"Speed", "16000000000"}, newer{"ProtocolSpeed", "auto-negotiated"},
        enable{"EnabledStateRest", "1"};
    for (const Values& request : {Values{enable, newer, older}, {enable, older, newer}}) {
        EXPECT_EQ(change("SwitchFCPort", keys + Values{{"EnabledStateRest", "0"}}), "");
        for (const char* time : {"first", "again"}) {
            EXPECT_HOLDS(change("SwitchFCPort", keys + request), "Speed: Conflicting with protocol-speed") << time;
            EXPECT_VALUES(read("SwitchFCPort", keys + Values{{"AutoSense", ""}, {"EnabledStateRest", ""}}), enable,
                          {"AutoSense", "1"});
        }
    }
    // A disabled port no longer shows its speed.
    const Value asRead{"ProtocolSpeed", read("SwitchFCPort", keys + Values{{"ProtocolSpeed", ""}}).at("ProtocolSpeed")};
    // The value asRead was taken while the port was enabled. The first send disables the port and
    // so hides its speed, which means that the second refusal cannot come from comparing asRead
    // with what is read then.
    for (const char* time : {"first", "again"}) {
        EXPECT_HOLDS(change("SwitchFCPort", keys + Values{{"EnabledStateRest", "0"}, older, asRead}),
                     "Speed: Conflicting with protocol-speed")
            << time;
        EXPECT_VALUES(read("SwitchFCPort", keys + Values{{"AutoSense", ""}}), {"AutoSense", "1"});
    }
    EXPECT_EQ(change("SwitchFCPort", keys + Values{enable}), "");
    const Values forGood{{"RequestedState", "6"}, {"EnabledStateRest", "1"}, {"IsPersistentlyDisabled", "1"}};
    for (const char* time : {"first", "again"})
        EXPECT_HOLDS(change("SwitchFCPort", keys + forGood), "Conflicting with is-enabled-state") << time;
}

TEST_F(RepeatedSet, OfRestTakesPropertiesThatAgree)
{
    session.flags = rest;
    tarix::fail("fswitchStateGet", 4, 9); // the switch is being tested, so it is not enabled
    EXPECT_EQ(change("Switch", keysOfSwitch() + Values{{"EnabledState", "3"}, {"EnabledStateRest", "0"}}), "");
    EXPECT_FALSE(tarix::currentSwitch()->enabled);
}

TEST_F(RepeatedSet, OfRestIsNotRefusedForAValueThatAFailureHides)
{
    session.flags = rest;
    // While the state cannot be read, nothing shows that EnabledStateRest 1 is unchanged, so
    // EnabledState 3 is not refused and the switch ends up disabled.
    tarix::fail("fswitchStateGet", -1, 4);
    EXPECT_EQ(change("Switch", keysOfSwitch() + Values{{"EnabledStateRest", "1"}, {"EnabledState", "3"}}), "");
    EXPECT_FALSE(tarix::currentSwitch()->enabled);
}

// The object is sent back with the limit 50 and trunking 0 as read, and both must give way to the
// reset, which gives 126 and 1. On the repeat they differ from what is read and look like edits,
// yet the reset has to win again.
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

// Bytes of the heap in use. The weak symbol has a null address unless a sanitizer's runtime
// defines it. Without one the sum needs hblkhd too, since malloc() can serve large blocks by
// mmap() and uordblks leaves those out.
size_t usedMemory()
{
    const auto heap = mallinfo2();
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes()
                                                   : heap.uordblks + heap.hblkhd;
}

TEST_F(RepeatedSet, IsRememberedInLittleMemory)
{
    const auto disable = [&](const std::string& system) {
        return change(
            "SwitchFCPort",
            {{"SystemName", system}, {"SlotPort", "1/3"}, {"RequestedState", "2"}, {"EnabledStateRest", "0"}});
    };
    constexpr size_t longName = 1 << 20;
    EXPECT_EQ(disable(std::string(longName, 'a')), "");
    const size_t before = usedMemory();
    // From b to k ten more systems follow, each with a name of 1 MiB. Remembering the names would
    // add some 10 MiB, while the limit lets the heap grow by less than one name.
    for (char letter = 'b'; letter <= 'k'; ++letter)
        EXPECT_EQ(disable(std::string(longName, letter)), "");
    EXPECT_LT(usedMemory(), before + longName);
}

// The port is set from within a Set of Memtest, whose keys and values are not those of the port,
// and the port's own EnabledStateRest 0 must still take effect.
TEST_F(RepeatedSet, IsNotThatOfAPortWhichAnotherClassChanges)
{
    static InstancePtr port;
    PatchedClass memtest(ZORVANT_MEMTEST_ID);
    memtest.operations.set = [](MOX_Session* own, MOX_Instance*, const uint8_t* target) {
        return mox_SetSwitchFCPortInstance(own, port.get(), target);
    };
    port = make("SwitchFCPort", {{"SlotPort", "1/7"}, {"RequestedState", "6"}, {"EnabledStateRest", "0"}});
    EXPECT_EQ(change("Memtest", {{"uint16", "1"}, {"uint32", "1"}, {"uint8", "1"}}), "");
    port.reset();
    EXPECT_VALUES(read("SwitchFCPort", {{"SlotPort", "1/7"}}), {"EnabledStateRest", "0"});
}

// A class whose objects have a state with two forms, a lasting state that decides about it, a limit, and a reset that
// decides about the limit. A Set tells which of its values it applies.
struct JudgedSet : ObjectTest {
    JudgedSet()
    {
        // Here sint32 and sint64 are the two forms of the state, sint16 is the lasting state,
        // uint32 the limit and boolean the reset. The map is static, so each test has to fill it
        // anew.
        shown = {{"sint32", 1}, {"sint64", 1}, {"sint16", 1}, {"uint32", 5}, {"boolean", 0}};
        memtest.operations.get = [](MOX_Session*, const uint8_t*, MOX_Instance* object) {
            // The flag is cleared as it is read, so one read fails and the next succeeds.
            if (std::exchange(failsOnce, false))
                return failure(MOX_FAILED);
            for (const auto& property : object->properties)
                if (!property->id->isKey)
                    setValue(*property, shown.at(property->id->name));
            return success();
        };
        memtest.operations.set = [](MOX_Session* own, MOX_Instance* object, const uint8_t*) {
            const ObjectRequest request(own, *object, MOX_OP_SET);
            // Takes the values that give way out of the object before the loop runs, so applied
            // lists what is left. The rules make sint32 and sint64 forms of one order that sint16
            // decides about, and let boolean decide about uint32.
            const WithoutValuesAsRead edited(
                request, {{{&ZORVANT_MEMTEST_SINT32_ID, &ZORVANT_MEMTEST_SINT64_ID}, {&ZORVANT_MEMTEST_SINT16_ID}},
                          &ZORVANT_MEMTEST_SINT16_ID,
                          {{&ZORVANT_MEMTEST_UINT32_ID}, {&ZORVANT_MEMTEST_BOOLEAN_ID}, Setting::ThisSetting}});
            // The reset comes before the loop, so a uint32 that is still in the request overwrites
            // the 9: with uint32 6 and boolean 1 the limit ends at 6.
            if (findInteger(*object, ZORVANT_MEMTEST_BOOLEAN_ID) == 1 && !refuses)
                shown["uint32"] = 9;
            for (const auto& property : object->properties) {
                const std::string name = property->id->name;
                if (property->id->isKey)
                    continue;
                applied += (applied.empty() ? "" : " ") + name;
                if (refuses || name == "boolean")
                    continue;
                shown[name] = static_cast<int>(integerOf(*property));
                if (name == "sint32" || name == "sint64" || (name == "sint16" && shown[name] == 0))
                    shown["sint32"] = shown["sint64"] = shown[name];
            }
            if (refuses)
                request.refuse(MOX_FAILED, "refused");
            return success();
        };
    }

    // Returns the names that the Set applied, in order and parted by spaces, or an empty text if
    // nothing was left to apply. The result of change() is dropped, so a refusal does not show
    // here.
    std::string applies(const Values& values, const char* key = "1")
    {
        applied.clear();
        change("Memtest", Values{{"uint16", key}} + values);
        return applied;
    }

    static inline std::map<std::string, int> shown;
    static inline std::string applied;
    // The fixture does not reset these, so a test that sets refuses has to clear it again, while
    // failsOnce clears itself at the next read.
    static inline bool refuses = false, failsOnce = false;
    PatchedClass memtest{ZORVANT_MEMTEST_ID};
};

TEST_F(JudgedSet, LetsTheSameValuesGiveWay)
{
    // In the first case sint32 0 is the edit and sint64 1 is as read, so sint32 alone is applied
    // and both become 0. On the repeat sint32 matches and sint64 differs, but sint64 has given way
    // before, so nothing is applied.
    const struct {
        const char* name;
        Values request;
        const char* first;
        std::map<std::string, int> change; // by somebody else
        const char* again;
    } cases[] = {
        {"the other form of an order", {{"sint32", "0"}, {"sint64", "1"}}, "sint32", {}, ""},
        {"... which is undone", {{"sint32", "0"}, {"sint64", "1"}}, "sint32", {{"sint32", 1}, {"sint64", 1}}, "sint32"},
        {"what an order decides about", {{"sint16", "0"}, {"sint32", "1"}, {"sint64", "1"}}, "sint16", {}, ""},
        {"but not what decides about it", {{"sint16", "1"}, {"sint32", "0"}}, "sint32", {{"sint16", 0}}, "sint16"},
        {"nor what nothing decides about", {{"sint32", "1"}, {"uint32", "6"}}, "uint32", {{"sint32", 0}}, "sint32"},
        {"the earlier of two orders", {{"sint32", "2"}, {"sint64", "3"}}, "sint32 sint64", {}, ""},
        {"but not if they agree", {{"sint32", "0"}, {"sint16", "0"}}, "sint32 sint16", {{"sint32", 1}}, "sint32"},
        {"what is as read beside a reset", {{"uint32", "5"}, {"boolean", "1"}}, "boolean", {}, "boolean"},
        {"but not what was edited", {{"uint32", "6"}, {"boolean", "1"}}, "uint32 boolean", {}, "uint32 boolean"},
    };
    const auto before = shown;
    for (const auto& [name, request, first, change, again] : cases) {
        SCOPED_TRACE(name);
        shown = before;
        EXPECT_EQ(applies(request), first);
        for (const auto& [property, value] : change)
            shown[property] = value;
        // A request for key 2 must not disturb what is remembered for key 1. The state of key 1 is
        // put aside meanwhile, or the 7 would overwrite it, as both keys share one map.
        const auto others = std::exchange(shown, before);
        applies({{"sint32", "7"}}, "2"); // another object
        shown = others;
        // With uint32 6 and boolean 1 the limit already reads 6 here, yet uint32 is applied again,
        // since it was an edit the first time; dropped as unchanged, it would leave the limit at
        // 9.
        EXPECT_EQ(applies(request), again);
        forgetAllSets();
    }
}

TEST_F(JudgedSet, JudgesAnewAfterAnotherRequest)
{
    const Values request{{"sint32", "0"}, {"sint64", "1"}};
    for (const std::function<void()>& happens : {std::function<void()>([&] {
                                                     applies({{"uint32", "6"}});
                                                 }),
                                                 {forgetAllSets}}) {
        shown["sint32"] = shown["sint64"] = 1;
        EXPECT_EQ(applies(request), "sint32");
        shown["sint32"] = shown["sint64"] = 0;
        EXPECT_EQ(applies(request), "");
        happens();
        // Judged anew, sint32 0 is as read and sint64 1 counts as the edit, so the outcome is
        // reversed.
        EXPECT_EQ(applies(request), "sint64");
        forgetAllSets();
    }
}

TEST_F(JudgedSet, AsksAgainWhatAFailureHides)
{
    failsOnce = true;
    // The first read fails, so the object has to be read once more to find that sint64 1 is
    // unchanged and gives way.
    EXPECT_EQ(applies({{"sint32", "0"}, {"sint64", "1"}}), "sint32");
}

// The refused Set stores nothing, so both values still differ from the 1 that is read and both
// come up again. After a Set that was carried out, the repeat of these values applies nothing.
TEST_F(JudgedSet, IsRefusedAgainForTheSameContradiction)
{
    refuses = true;
    for (int times = 0; times < 2; ++times)
        EXPECT_EQ(applies({{"sint32", "2"}, {"sint64", "3"}}), "sint32 sint64");
    refuses = false;
}

} // namespace
} // namespace mox::test
