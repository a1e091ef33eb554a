// Tests the provider kit's lists, loops and request readers.
#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/method_objects.h"
#include "core/kit/query.h"
#include "core/kit/required.h"
#include "tests/fixture.h"
#include "core/classes/classes.h"
#include "providers/switch/classes.h"
#include "providers/switch/settings/classes.h"
#include "providers/fabric/zoning/classes.h"
#include "rest_examples/classes.h"

namespace mox::test {
namespace {

class KitTest : public SwitchTest {
protected:
    ~KitTest() override { freeList(out); }

    const MOX_ClassId& id = ZORVANT_MEMTEST_ID;
    MOX_InstanceList out = nullptr;
};

TEST_F(KitTest, NothingHasThreeForms)
{
    const auto answer = [&](IfNone form) {
        freeList(out);
        EXPECT_RESULT(ListBuilder(&session, &id, wwn, &out).finish(form), MOX_SUCCESS, "");
        return out;
    };
    EXPECT_EQ(answer(IfNone::NullList), nullptr);
    EXPECT_EQ(answer(IfNone::NoEntries)[0], nullptr);
    EXPECT_TRUE(answer(IfNone::AddEmptyList)[0]->properties.empty());
    EXPECT_EQ(out[1], nullptr);
}

TEST_F(KitTest, AnErrorTakesThePlaceOfWhatWasBuilt)
{
    ListBuilder list(&session, &id, wwn, &out);
    list.add();
    EXPECT_RESULT(list.error(libraryError(-1, "no service")), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(out[0]->operationError), "no service");
    EXPECT_EQ(out[1], nullptr);
}

TEST_F(KitTest, ARefusedObjectIsAnsweredAndAFailedOneIsNot)
{
    const auto failing = [](MOX_Instance&) { return failure(MOX_FAILED, "broken"); };
    EXPECT_RESULT(guarded([&] { return enumerateOne(&session, &id, wwn, &out, failing); }), MOX_FAILED, "broken");
    EXPECT_EQ(out, nullptr);

    const auto refusing = [&](MOX_Instance& object) { PropertyGet(&session, object).refuse(-1, "not now"); };
    EXPECT_RESULT(enumerateOne(&session, &id, wwn, &out, refusing), MOX_SUCCESS, "");
    EXPECT_EQ(textOfError(out[0]->operationError), "not now");
}

TEST_F(KitTest, AMethodStopsOrGoesOnAsItsRulesSay)
{
    const auto first = object(id), foreign = object(ZORVANT_SAMPLELIST_ID), last = object(id);
    MOX_Instance* objects[] = {first.get(), foreign.get(), nullptr, last.get(), nullptr};
    constexpr auto goOn = Then::GoOn;
    const struct {
        MethodObjects inputs;
        int32_t count;
        int handled;
        const char* end;
    } cases[] = {
        {{.className = id.name}, 4, 1, "stopped"},
        {{.className = id.name, .afterRefusal = goOn}, 4, 1, "stopped"},
        {{.className = id.name, .afterForeign = goOn, .afterRefusal = goOn}, 4, 1, "Null object passed"},
        {{.className = id.name, .afterForeign = goOn, .afterRefusal = goOn}, -1, 1, "whole"},
        {{.className = id.name, .afterForeign = goOn, .afterRefusal = goOn, .ifNull = IfNull::Stop}, 4, 1, "stopped"},
        {{.className = id.name, .afterForeign = goOn, .afterRefusal = goOn, .ifNull = IfNull::Skip}, 4, 2, "whole"},
    };
    for (const auto& [inputs, count, expected, end] : cases) {
        MOX_Operation operation{.objects = {{}, objects, count}};
        int handled = 0;
        const auto result = guarded([&, &inputs = inputs] {
            const bool whole = forEachInput(&session, &operation, inputs, [&](const ObjectRequest& request) {
                ++handled;
                request.refuse(-1, "refused");
            });
            return failure(MOX_SUCCESS, whole ? "whole" : "stopped");
        });
        EXPECT_STREQ(result.text, end);
        EXPECT_EQ(handled, expected) << end;
    }
    EXPECT_EQ(textOfError(foreign->objectError), "Invalid class name");
    EXPECT_EQ(last->operationErrorOpcode, MOX_OP_EXTRINSIC);
}

TEST_F(KitTest, AQueryIsNoneOneOrSomethingElse)
{
    char name[] = "domain-idX", value[] = "3";
    MOX_QueryParameter parameters[] = {{name, value}, {nullptr, nullptr}};
    session.queries = parameters;
    for (const auto& [count, kind] : {std::pair{0, SingleQuery::None},
                                      {-1, SingleQuery::Unsupported},
                                      {2, SingleQuery::Several},
                                      {1, SingleQuery::Given}}) {
        session.queryCount = count;
        EXPECT_EQ(singleQuery(session, "domain-id").kind, kind);
    }
    EXPECT_EQ(singleQuery(session, "domain-id").value, "3");
    EXPECT_EQ(singleQuery(session, "domain-id", Match::Exact).kind, SingleQuery::OtherName);
}

TEST_F(KitTest, OnlyASingleItemWithoutTextIsAnEmptyList)
{
    using Texts = std::vector<std::string>;
    const auto zone = object(ZORVANT_ALIAS_ID), ofSwitch = object(ZORVANT_SWITCH_ID);
    auto& maps = property(&session, *zone, ZORVANT_ALIAS_ALIASMEMBER_ID);
    auto& texts = property(&session, *ofSwitch, ZORVANT_SWITCH_DNSSERVERADDRESSLIST_ID);
    for (const Texts& given : {Texts{}, Texts{""}, Texts{"a"}, Texts{"", "b"}}) {
        setMaps(maps, entriesNamed("name", given));
        setTexts(texts, given);
        const auto meant = given == Texts{""} ? Texts{} : given;
        for (const auto* list : {&maps, &texts}) {
            EXPECT_EQ(listedTexts(*list), meant);
            EXPECT_EQ(isEmptyList(*list), meant.empty());
        }
    }
}

TEST_F(KitTest, AMissingTextIsReportedWhereTheClientLooks)
{
    const auto& name = ZORVANT_ALIAS_ALIASNAME_ID;
    const auto absent = object(ZORVANT_ALIAS_ID), empty = object(ZORVANT_ALIAS_ID);
    set(&session, *empty, name, "");
    const auto noName = libraryError(MOX_MISSING_KEY, "no name");
    for (auto* alias : {absent.get(), empty.get()})
        EXPECT_THROW(refuseProperty({&session, *alias, MOX_OP_SET}, name, noName), Failure);
    EXPECT_EQ(textOfError(absent->operationError), "no name");
    EXPECT_EQ(propertyError(*empty, name), "no name");
    EXPECT_FALSE(holdsError(empty->operationError));
}

TEST_F(KitTest, AValueAsItWasReadIsNoOrderBesideOthers)
{
    const auto& interval = ZORVANT_CONFIGURELOGIN_STAGEINTERVAL_ID;
    const auto& logins = ZORVANT_CONFIGURELOGIN_MAXLOGINS_ID;
    const auto settings = object(ZORVANT_CONFIGURELOGIN_ID);
    property(&session, *settings, logins);
    property(&session, *settings, interval);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, settings.get()), MOX_SUCCESS, "");
    const auto read = findInteger(*settings, interval);
    const PropertySet change(&session, *settings);

    EXPECT_TRUE(isAsRead(change, interval));
    set(&session, *settings, logins, *findInteger(*settings, logins) + 1);
    EXPECT_FALSE(isAsRead(change, logins));
    {
        const WithoutValuesAsRead edited(change, {&interval, &logins});
        EXPECT_FALSE(find(*settings, interval));
        EXPECT_FALSE(isAsRead(change, logins)) << "it is alone now";
    }
    EXPECT_EQ(findInteger(*settings, interval), read);
    EXPECT_EQ(settings->properties[1]->id, &interval);

    const auto alone = object(ZORVANT_CONFIGURELOGIN_ID);
    set(&session, *alone, interval, *read);
    EXPECT_FALSE(isAsRead({&session, *alone, MOX_OP_SET}, interval));
}

} // namespace
} // namespace mox::test
