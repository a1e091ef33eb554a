// Checks the class table as a whole: which classes it has, which of them the presets show, and that the families fit
// together.
#include <jansson.h>

#include <set>

#include <mox/crypto.h>

#include "core/requests/extrinsic.h"
#include "moxd/inventory.h"
#include "platform/text/values.h"
#include "tarix/rbac.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/switch.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

using Names = std::set<std::string>;

using Catalogue = SwitchTest;

TEST_F(Catalogue, HoldsEveryClassAndMethodOnce)
{
    Names classNames;
    for (const auto& entry : std::span(classes, num_classes))
        classNames.insert(strToLowerCase(entry.classId->name));
    EXPECT_EQ(classNames.size(), static_cast<size_t>(num_classes));

    Names methodNames;
    for (const auto& method : extrinsicMethods)
        methodNames.insert(strToLowerCase(method.name));
    EXPECT_EQ(methodNames.size(), extrinsicMethods.size());
}

// Rights that name a class wrongly have no effect: the class keeps its usual rights.
TEST_F(Catalogue, RightsNameClassesAsTheTableDoes)
{
    const auto& accounts = tarix::model().part<tarix::Accounts>();
    Names named(accounts.chassisClasses.begin(), accounts.chassisClasses.end());
    for (const auto& [roleName, role] : accounts.roles) {
        for (const auto& [name, access] : role.classes) {
            if (role.systemDefined)
                named.insert(name);
        }
    }
    for (const auto& entry : std::span(classes, num_classes))
        named.erase(entry.classId->name);
    EXPECT_EQ(named, Names{"Zorvant_CEEPhysicalInterface"}); // belongs to a class module
}

TEST_F(Catalogue, LesserRolesKeepToTheirWork)
{
    const struct {
        int role;
        const char* name;
        bool mayChange;
    } cases[] = {
        {role::zoneAdmin, "Zorvant_Txn", true},
        {role::user, "Zorvant_Txn", false},
        {role::switchAdmin, "Zorvant_ConfigDownload", true},
        {role::operatorRole, "Zorvant_ConfigDownload", false},
        {role::switchAdmin, "Zorvant_FactoryReset", false},
        {role::operatorRole, "Zorvant_ConfigureFabric", false},
    };
    for (const auto& [role, name, mayChange] : cases)
        EXPECT_EQ(verifyRbac(MOX_getClassByName(name)->classId, MOX_OP_SET, role, role, 128, nullptr) == 0, mayChange)
            << role << ' ' << name;
}

template <typename Argument>
constexpr bool mayBeMissing = std::is_same_v<Argument, const uint8_t*> || std::is_same_v<Argument, const MOX_Token*> ||
                              std::is_same_v<Argument, MOX_InstanceList>;

// Calls an exported function once without each argument that it needs.
template <typename... Arguments>
void expectRefusals(const std::string& name, MOX_Result (*function)(Arguments...),
                    std::type_identity_t<Arguments>... given)
{
    constexpr bool isOptional[] = {mayBeMissing<Arguments>...};
    const int32_t code = name == "Zorvant_TimeZone EnumerateInstances" ? MOX_NO_RESOURCES : MOX_INVALID_PARAMETER;
    const auto callWithout = [&]<size_t... place>(size_t missing, std::index_sequence<place...>)
    {
        return function((place == missing ? nullptr : given)...);
    };
    for (size_t missing = 0; function && missing < sizeof...(Arguments); ++missing) {
        if (!isOptional[missing]) {
            const auto result = callWithout(missing, std::index_sequence_for<Arguments...>());
            EXPECT_EQ(result.code, code) << name << " without argument " << missing;
        }
    }
}

// A program may call these functions directly. Nothing has checked their arguments then.
TEST_F(Catalogue, ExportedFunctionsRefuseMissingArguments)
{
    MOX_InstanceList list = nullptr;
    MOX_Instance* none = nullptr;
    for (const auto& entry : std::span(classes, num_classes)) {
        const auto* id = entry.classId;
        const auto owner = object(*id);
        const auto& slots = *entry.operations;
        const auto expect = [&](const char* operation, auto* slot, auto... arguments) {
            expectRefusals(std::string(id->name) + ' ' + operation, slot, arguments...);
        };
        expect("Get", slots.get, &session, wwn, owner.get());
        expect("Set", slots.set, &session, owner.get(), wwn);
        expect("Create", slots.create, &session, owner.get(), wwn);
        expect("Delete", slots.deleteInstance, &session, owner.get(), wwn);
        expect("Rename", slots.rename, &session, wwn, owner.get());
        expect("EnumerateInstances", slots.enumerateInstances, &session, id, wwn, &list);
        expect("EnumerateInstanceKeys", slots.enumerateInstanceKeys, &session, id, wwn, &list);
        expect("EnumerateSelectedInstances", slots.enumerateSelectedInstances, &session, id, wwn, &list, owner.get());
        for (auto* slot : {slots.enumerateAssociatedInstances, slots.enumerateAssociatedInstanceKeys})
            expect("EnumerateAssociatedInstances", slot, &session, wwn, id, owner.get(), &list);
        for (auto* slot : {slots.createAssociatedInstances, slots.deleteAssociatedInstances,
                           slots.setAssociatedInstance, slots.getAssociatedInstance})
            expect("change of associated instances", slot, &session, wwn, owner.get(), id, &none);
        expect("ValidateCache", slots.validateCache, &session, nullptr);
    }
    MOX_Operation operation{};
    for (const auto& method : extrinsicMethods)
        expectRefusals(method.name, method.handler, &session, wwn, &operation);
    expectRefusals("SecurityComplianceOperation", mox_SecurityComplianceOperation, &session, wwn, &operation);
}

// Returns the classes of all objects that an enumeration has filled without an error, and frees its list.
Names classesIn(MOX_InstanceList list)
{
    Names names;
    for (auto** object = list; object && *object; ++object) {
        if (!(*object)->properties.empty() && !holdsError((*object)->operationError) &&
            !holdsError((*object)->objectError))
            names.insert((*object)->classId.name);
    }
    freeList(list);
    return names;
}

// Whether an enumeration lists anything, also if it writes to a file as large classes and the statistics daemon do.
bool listsSomething(MOX_Session& session, const uint8_t* wwn, const MOX_ClassEntry& entry)
{
    session.flags = entry.restExposed ? uint32_t{MOX_SESSION_REST} : 0;
    MOX_InstanceList list = nullptr;
    if (MOX_EnumerateInstances(&session, entry.classId, wwn, &list).code != MOX_SUCCESS)
        return false;
    const auto file = takeStreamedReply();
    return !classesIn(list).empty() || file.starts_with('{') || file.find("<Property") != file.npos;
}

TEST(Presets, ShowSomethingOfEveryClassThatLists)
{
    Names unseen;
    for (const auto& entry : std::span(classes, num_classes)) {
        if (entry.operations->enumerateInstances)
            unseen.insert(entry.classId->name);
    }
    local_moxdGetAllEmObj = moxd::copyObjects;
    local_moxdGetEmChassisObject = moxd::copyChassis;
    for (const auto preset : tarix::allPresets()) {
        tarix::reset(preset);
        for (int number = 0; number < std::ssize(tarix::model().switches); ++number) {
            setMySwitch(number);
            MOX_Session session{};
            uint8_t wwn[8];
            ASSERT_EQ(MOX_Initialize("test", &session, nullptr, wwn).code, MOX_SUCCESS);
            std::erase_if(unseen, [&](const std::string& name) {
                return listsSomething(session, wwn, *MOX_getClassByName(name.c_str()));
            });
            MOX_Cleanup();
        }
        setMySwitch(0);
    }
    const Names withNothingToList = {// Zoning is changed but not read.
                                     "Zorvant_alias", "Zorvant_cfg", "Zorvant_zone", "Zorvant_VFAllDefinedConf",
                                     "Zorvant_VFAllEffectiveConf",
                                     // Filled by the host process.
                                     "Zorvant_FabricAgentSoftwareFeature", "Zorvant_FabricAgentSupportedModelProfile",
                                     "Zorvant_FabricApplicationSystem", "Zorvant_SampleList",
                                     // Reached through their phantom switch.
                                     "Zorvant_PhantomPort", "Zorvant_PhantomPortModule",
                                     // One object without properties.
                                     "Zorvant_AdirConfig",
                                     // Not served.
                                     "Zorvant_FICONEmulationCfg", "Zorvant_IPPortStats"};
    EXPECT_EQ(unseen, withNothingToList);
}

// The switch OS may not have mapped its records, or have none for a logical switch.
TEST_F(Catalogue, ClassesAreReadWithoutTheSharedRecords)
{
    auto& instance = *tarix_fcsw_instances[0];
    instance.records = nullptr;
    instance.ports = nullptr;
    const std::pair<ChassisRecords*, SwitchInstance*> cases[] = {
        {chassis_mmap_info, &instance}, {nullptr, &instance}, {nullptr, nullptr}};
    for (const auto& [records, first] : cases) {
        chassis_mmap_info = records;
        tarix_fcsw_instances[0] = first;
        for (const auto& entry : std::span(classes, num_classes))
            if (entry.operations->enumerateInstances)
                listsSomething(session, wwn, entry);
    }
}

using Joins = ChassisTest;

TEST_F(Joins, WrappersListTheObjectsOfEachLogicalSwitch)
{
    const struct {
        const char* wrapper;
        size_t switchesWithObjects; // at least this many
    } cases[] = {
        {"Zorvant_VFAllSwitch", 4},    {"Zorvant_VFAllSwitchFCPortStats", 4}, {"Zorvant_VFAllFabricView", 4},
        {"Zorvant_VFAllNsInfo", 2},    {"Zorvant_VFAllRestTrunk", 2},         {"Zorvant_VFAllSwitchGigEPort", 1},
        {"Zorvant_VFAllGigEStats", 1},
    };
    const std::vector<json_int_t> fabrics = {128, 10, 20, 40};
    std::ranges::copy(fabrics, session.fabricIds);
    session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_ALL_FABRICS;
    for (const auto& [wrapper, switchesWithObjects] : cases) {
        const auto& entry = *MOX_getClassByName(wrapper);
        const auto reply = answerTo(session, wwn, requestFor(entry, Form::Json, "EnumerateInstances")).reply;
        SCOPED_TRACE(wrapper + reply.substr(0, 1000));
        json_t* document = json_loads(reply.c_str(), 0, nullptr);
        const json_t* rows = json_object_get(json_object_get(document, "Response"), entry.classId->restName);
        const char* wrapped = MOX_getPropertyIdByName(entry.classId, "ObjList")->restName;
        std::vector<json_int_t> listed;
        Names contents;
        for (size_t i = 0; i < json_array_size(rows); ++i) {
            const json_t* row = json_array_get(rows, i);
            listed.push_back(json_integer_value(json_object_get(row, "vf-id")));
            if (char* first = json_dumps(json_array_get(json_object_get(row, wrapped), 0), 0)) {
                contents.insert(first);
                free(first);
            }
        }
        json_decref(document);
        EXPECT_EQ(listed, fabrics);
        EXPECT_GE(contents.size(), switchesWithObjects);
    }
}

TEST_F(Joins, AssociationsLeadIntoOtherFamilies)
{
    const struct {
        const char *source, *association, *found;
    } cases[] = {
        {"Zorvant_Switch", "Port_In_Switch", "Zorvant_SwitchFCPort"},
        {"Zorvant_Switch", "PortModule_In_Switch", "Zorvant_PortModule"},
        {"Zorvant_Switch", "FCModule_In_Switch", "Zorvant_Media"},
        {"Zorvant_Switch", "GigeModule_In_Switch", "Zorvant_Media"},
        {"Zorvant_Chassis", "Summary", "Zorvant_FrameViewerSummary"},
        {"Zorvant_PortModule", "Port_In_PortModule", "Zorvant_SwitchFCPort"},
        {"Zorvant_SwitchFCPort", "Connected_Node", "Zorvant_Node"},
    };
    for (const auto& [source, association, found] : cases) {
        MOX_ClassId name{-1, "", ""};
        copyText(name.name, association);
        MOX_InstanceList sources = nullptr;
        MOX_EnumerateInstanceKeys(&session, MOX_getClassByName(source)->classId, wwn, &sources);
        bool reached = false;
        for (auto** from = sources; from && *from; ++from) {
            MOX_InstanceList objects = nullptr;
            MOX_EnumerateAssociatedInstances(&session, wwn, &name, *from, &objects);
            reached |= classesIn(objects).contains(found);
            reached |= takeStreamedReply().find(format("<Class name=\"%s\"", found)) != std::string::npos;
        }
        freeList(sources);
        EXPECT_TRUE(reached) << association;
    }
}

} // namespace
} // namespace mox::test
