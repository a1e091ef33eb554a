#include "core/requests/execute.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include <mox/operation.h>

#include "core/kit/provider.h"
#include "core/objects/answer_budget.h"
#include "core/objects/chassis_access.h"
#include "core/objects/instance.h"
#include "core/objects/secrets.h"
#include "core/requests/extrinsic.h"
#include "core/requests/opcodes.h"
#include "core/requests/roles.h"
#include "core/streams/streams.h"
#include "platform/guards.h"
#include "platform/lists.h"
#include "platform/switch/wwn.h"
#include "platform/system/caller.h"
#include "platform/system/lost_user.h"
#include "tarix/geps.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"
#include "tarix/switch.h"

namespace mox {

FairLock& grw_lock = *new FairLock; // never destroyed: threads may outlive static objects

// Holds the global lock during the current call.
class CallLock {
public:
    explicit CallLock(bool alone) : alone(alone)
    {
        lock();
        held = this;
    }
    ~CallLock()
    {
        held = nullptr;
        unlock();
    }
    CallLock(const CallLock&) = delete;
    CallLock& operator=(const CallLock&) = delete;

    void lock() const { alone ? grw_lock.lock() : grw_lock.lock_shared(); }
    void unlock() const { alone ? grw_lock.unlock() : grw_lock.unlock_shared(); }

    static inline thread_local const CallLock* held = nullptr;

private:
    const bool alone;
};

OthersMayRun::OthersMayRun() : released(std::exchange(CallLock::held, nullptr))
{
    if (released)
        released->unlock();
}

OthersMayRun::~OthersMayRun()
{
    if (released)
        released->lock();
    CallLock::held = released;
}

std::unique_lock<std::mutex> takeTurn(std::mutex& mutex)
{
    const OthersMayRun whileWaiting;
    return std::unique_lock(mutex);
}

const mox_obj_err_t authorizationError = libraryError(MOX_NOT_AUTHORIZED, "Authorization Error");

namespace {

constexpr int32_t chassisFabric = MOX_CHASSIS_ENTRY;
constexpr uint32_t highestOpcode = 17;
constexpr int32_t classBasedRights = 2; // MOX_AuthInfo::mode

// Reading these classes changes something, so that it must happen alone.
constexpr std::string_view exclusiveClasses[] = {
    "/switch.html",
    "/SwitchInfo.html",
    "/UserAdmin.html",
    "/session.html",
    "/Authenticate.html",
    "Zorvant_Chassis",
    "Zorvant_DynamicFeature",
    "Zorvant_DynfeatureWyr",
    "Zorvant_MgmtEthernetInterface",
    "Zorvant_PELKConfig",
    "Zorvant_seccert_show",
    "Zorvant_seccert_show_extension",
    "Zorvant_SecCryptoTemplate",
    "Zorvant_sshutil",
    "Zorvant_sshutilKey",
    "Zorvant_sshutil_knownhost",
    "Zorvant_sshutil_public_key",
    "Zorvant_NtpClockServerKey",
    "Zorvant_UserConfig",
    "Zorvant_RoleConfig",
    "Zorvant_UserPasswdCfg",
};

// Accounts are the same in all fabrics, so they are changed only once.
constexpr std::string_view accountClasses[] = {"Zorvant_passwd", "Zorvant_UserConfig"};

constexpr std::string_view ruleClass = "Zorvant_IPFilterRuleCfg";

bool isOneOf(std::span<const std::string_view> classes, const MOX_Instance& object)
{
    return std::ranges::any_of(classes, [&](auto name) { return sameText(name, object.classId.name); });
}

bool runsAlone(int32_t opcode, const MOX_Instance& object)
{
    return !isRead(opcode) || isOneOf(exclusiveClasses, object);
}

std::optional<Wwn> wwnOf(int logicalSwitch)
{
    const auto* instance = switchInstance(logicalSwitch);
    Wwn wwn{};
    if (instance)
        fgetNodeName(instance->handle, wwn.data());
    return wwn != Wwn{} ? std::optional(wwn) : std::nullopt;
}

// One of the logical switches on which an operation runs.
struct Run {
    int logicalSwitch;
    int32_t fabricId;
    std::optional<Wwn> target;
    bool isMistaken = false; // the fabric id is not that of the logical switch, so a right to it says nothing
};

std::vector<Run> runsOf(const MOX_Session& session, const MOX_Instance& object, int32_t opcode,
                        const uint8_t* targetWwn)
{
    std::optional<Wwn> target;
    if (targetWwn)
        std::copy_n(targetWwn, sizeof(Wwn), target.emplace().begin());
    const int current = getMySwitch();
    if (VF_ENABLED() && isServedByChassis(object, opcode))
        return {{0, chassisFabric, target == wwnOf(current) ? wwnOf(0) : target}};
    const int32_t fabricId = ls_get_attribute(current, "FID", nullptr);
    if (fabricId == chassisFabric || !(session.flags & MOX_SESSION_ALL_FABRICS))
        return {{current, fabricId, target}};
    std::vector<Run> runs;
    for (int i = 0; i < static_cast<int>(std::size(session.fabricIds)); ++i) {
        if (isFabricId(session.fabricIds[i]))
            runs.push_back({i, session.fabricIds[i], wwnOf(i),
                            VF_ENABLED() && ls_get_attribute(i, "FID", nullptr) != session.fabricIds[i]});
    }
    return runs;
}

// Asks the platform whether the caller may do this to objects of a class. 0 means yes.
int32_t verify(const MOX_Session& session, const MOX_AuthInfo& caller, int32_t opcode, const MOX_ClassId& id,
               int32_t fabricId, int32_t restFormat, const char* method)
{
    const int32_t userRole = roleIn(session.roleTable, caller, currentFabric(), fabricId);
    if (userRole >= 0) {
        char role[64] = "";
        if (vyxRoleToRoleName(userRole, role) < 0)
            return -1;
        gset_role(role);
    } else if (caller.authId) {
        return -1;
    }
    if (restFormat != MOX_PLAIN_XML || caller.mode == classBasedRights)
        return verifyRbac_mox(&id, opcode, userRole, caller.chassisRole, fabricId, method);
    return LQAuthMode ? 0 : verifyRbac(&id, opcode, userRole, caller.chassisRole, fabricId, method);
}

// Returns 0 when the caller may run the operation on the object in the fabric. The method is the name of an Extrinsic
// method, or else NULL.
int32_t authorize_object_op(const MOX_Session& session, const MOX_AuthInfo* caller, int32_t opcode,
                            const MOX_Instance* object, int32_t fabricId, int32_t restFormat, const char* method)
{
    if (session.flags & MOX_SESSION_REST)
        return 0; // the front end has authorised the request
    if (!object || static_cast<uint32_t>(opcode) > highestOpcode || !caller)
        return -1;
    const auto* known = classByName(object->classId.name);
    return known ? verify(session, *caller, opcode, *known->entry.classId, fabricId, restFormat, method) : -1;
}

const MOX_ClassId noClass{.index = -1};

// ---- Calls of the operations

MOX_Result enumerateAssociated(MOX_Session* session, MOX_Instance& object, const uint8_t* target,
                               decltype(MOX_EnumerateAssociatedInstances)* call)
{
    if (object.associations.size() > RequestBudget::enumerationsOfClass)
        fail(MOX_NO_RESOURCES, "The request enumerates a class too often");
    MOX_Result outcome{};
    size_t bytes = 0;
    for (auto& association : object.associations) {
        if (bytes > answerBytes) // each list also holds a copy of the object; chargeAnswer will end the request
            break;
        if (&association != &object.associations.front()) {
            const OthersMayRun betweenEnumerations;
        }
        RequestBudget::afterCall(true);
        RequestBudget::beforeCall(MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES, object.classId.name);
        freeList(std::exchange(association.instances, nullptr));
        const auto result = call(session, target, &association.classId, &object, &association.instances);
        association.count = -1;
        bytes += largeValueBytes(association.instances);
        // Replies leave out the first object of each list, a copy of the source object. An error on it is moved to the
        // source.
        const auto* first = association.instances ? association.instances[0] : nullptr;
        if (first && holdsError(first->operationError))
            addOperationError(session, object, first->operationErrorOpcode, first->operationError);
        if (!failed(outcome))
            outcome = result;
    }
    return outcome;
}

MOX_Result changeAssociated(MOX_Session* session, MOX_Instance& object, const uint8_t* target,
                            decltype(MOX_SetAssociatedInstance)* call)
{
    if (object.associations.empty())
        return failure(MOX_INVALID_PARAMETER, "NULL parameters");
    if (object.associations.size() > 1 && call != MOX_GetAssociatedInstance) // only the first would be changed
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of associations");
    auto& association = object.associations.front();
    return call(session, target, &object, &association.classId, association.instances);
}

MOX_Result callOperation(MOX_Session* session, int32_t opcode, MOX_Instance& object, const uint8_t* target,
                         MOX_InstanceList* results)
{
    const auto* id = &object.classId;
    switch (opcode) {
    case MOX_OP_GET:
        return MOX_GetInstance(session, target, &object);
    case MOX_OP_SET:
        return MOX_SetInstance(session, &object, target);
    case MOX_OP_CREATE:
        return MOX_CreateInstance(session, target, &object);
    case MOX_OP_DELETE:
        return MOX_DeleteInstance(session, &object, target);
    case MOX_OP_ENUMERATE_INSTANCES:
        return MOX_EnumerateInstances(session, id, target, results);
    case MOX_OP_ENUMERATE_INSTANCE_KEYS:
        return MOX_EnumerateInstanceKeys(session, id, target, results);
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES:
        return enumerateAssociated(session, object, target, MOX_EnumerateAssociatedInstances);
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS:
        return enumerateAssociated(session, object, target, MOX_EnumerateAssociatedInstanceKeys);
    case MOX_OP_ENUMERATE_SELECTED_INSTANCES:
        return MOX_EnumerateSelectedInstances(session, id, target, results, &object);
    case MOX_OP_CREATE_ASSOCIATED_INSTANCES:
        return changeAssociated(session, object, target, MOX_CreateAssociatedInstances);
    case MOX_OP_DELETE_ASSOCIATED_INSTANCES:
        return changeAssociated(session, object, target, MOX_DeleteAssociatedInstances);
    case MOX_OP_RENAME:
        return MOX_RenameInstance(session, target, &object);
    case MOX_OP_SET_ASSOCIATED_INSTANCE:
        return changeAssociated(session, object, target, MOX_SetAssociatedInstance);
    case MOX_OP_GET_ASSOCIATED_INSTANCE:
        return changeAssociated(session, object, target, MOX_GetAssociatedInstance);
    default:
        return failure(MOX_INVALID_OPCODE, "Invalid opcode received, request rejected.");
    }
}

// A REST reply shows either objects or errors. So a value that cannot be read is left out of a list, and so is an
// object of which a key or every value cannot be read. If that leaves no object, the list is an error.
void leaveOutUnread(MOX_InstanceList list)
{
    const auto isFailure = [](const mox_obj_err_t& error) { return halfWith(error, MOX_ERROR) != nullptr; };
    const auto isRead = [&](const MOX_Instance* object) {
        const auto& errors = object->propertyErrors;
        const auto isShown = [&](const auto& property) {
            const auto* error = object->errorOf(property.get());
            return property->unsupported != 1 && !(error && isFailure(*error));
        };
        return MOX_CheckErrors(nullptr, object, 0, nullptr, nullptr, 0) == 0 &&
               std::ranges::none_of(errors,
                                    [&](const auto& one) { return one.property->id->isKey && isFailure(one.error); }) &&
               (errors.empty() || std::ranges::any_of(object->properties, isShown));
    };
    auto** end = list;
    while (*end)
        ++end;
    auto** const firstUnread = std::stable_partition(list, end, isRead);
    if (firstUnread == list)
        return;
    for (auto** unread = firstUnread; unread != end; ++unread)
        delete std::exchange(*unread, nullptr);
    for (auto** read = list; *read; ++read) {
        auto& errors = (*read)->propertyErrors;
        for (size_t i = errors.size(); i-- > 0;) {
            if (!isFailure(errors[i].error))
                continue;
            errors[i].property->unsupported = 1;
            (*read)->removePropertyError(static_cast<int32_t>(i));
        }
    }
}

// Whether the request's sender may do this to an object on one of the logical switches.
bool mayRun(const MOX_Session& session, const MOX_Request& request, int32_t opcode, const MOX_Instance& object,
            const Run& run)
{
    return !run.isMistaken && (!request.auth_p || authorize_object_op(session, request.auth_p, opcode, &object,
                                                                      run.fabricId, request.restFormat, nullptr) == 0);
}

MOX_Result runOnce(MOX_Session& session, MOX_Operation& operation, MOX_Instance& object, const Run& run)
{
    const LogicalSwitchGuard guard(run.logicalSwitch);
    const uint8_t* target = run.target ? run.target->data() : nullptr;
    MOX_InstanceList results = nullptr;
    MOX_Result result;
    RequestBudget::beforeCall(operation.opcode, object.classId.name);
    {
        std::optional<CallLock> lock;
        if (mox_isWWNLocal(target))
            lock.emplace(runsAlone(operation.opcode, object));
        result = callOperation(&session, operation.opcode, object, target, &results);
    }
    try {
        RequestBudget::afterCall(isRead(operation.opcode));
        if (isRead(operation.opcode) && !failed(result))
            chargeAnswer(object, results);
        if (results && isRestSession(session))
            leaveOutUnread(results);
    } catch (...) {
        result = caughtFailure();
    }
    if (failed(result)) {
        freeList(results);
        dropResponse(session);
    } else if (results) {
        addResults(operation, results);
    }
    return result;
}

// Runs the operation on every logical switch that it concerns. Of several failures the first is returned.
MOX_Result runObject(MOX_Session& session, MOX_Request& request, MOX_Operation& operation, MOX_Instance& object,
                     const uint8_t* targetWwn)
{
    const auto runs = runsOf(session, object, operation.opcode, targetWwn);
    const bool isAlone = runs.size() == 1 && operation.objects.count <= 1;
    const bool collects = session.flags & MOX_SESSION_COLLECT;
    const NotStreamed lists(request.op.opcode == MOX_OP_MULTICODE || !(isAlone || collects));
    const auto isRefused = [&](const Run& run) { return !mayRun(session, request, operation.opcode, object, run); };
    // A read shows the fabrics that the caller may see, but a change needs the right to all of them, and at least one.
    const bool hasOneRun = runs.size() == 1; // its right is checked below
    if (!isRead(operation.opcode) && !hasOneRun && (runs.empty() || std::ranges::any_of(runs, isRefused))) {
        addOperationError(&session, object, operation.opcode, authorizationError);
        return success();
    }
    MOX_Result outcome{};
    JoinedDumps dumps;
    const bool mayLeaveDumps = isRestSession(session) && !hasOneRun && !collects;
    size_t refused = 0;
    for (const auto& run : runs) {
        if (run.fabricId != chassisFabric)
            session.currentFabricId = run.fabricId;
        if (isRefused(run)) {
            ++refused;
            continue;
        }
        mox_setGepsFromAudit(request.audit);
        const auto result = runOnce(session, operation, object, run);
        if (!failed(outcome))
            outcome = result;
        if (mayLeaveDumps)
            dumps.take();
        if (!isRead(operation.opcode) && isOneOf(accountClasses, object))
            break;
    }
    if (refused > 0 && refused == runs.size())
        addOperationError(&session, object, operation.opcode, authorizationError);
    if (!failed(outcome))
        dumps.handOver(operation.results);
    return outcome;
}

// ---- Extrinsic methods

MOX_Instance* firstObject(const MOX_Operation& operation)
{
    const auto& objects = operation.objects;
    return objects.instances && objects.count != 0 ? objects.instances[0] : nullptr;
}

// A method acts on what its parameters say. So the caller needs the right to the parameters' class, even if the objects
// that they send belong to another one.
bool mayCallMethod(const MOX_Session& session, const MOX_Request& request, const MOX_Operation& operation)
{
    if (!request.auth_p || session.flags & (MOX_SESSION_TRUST_EXTRINSIC | MOX_SESSION_REST))
        return true;
    const int32_t fabricId = currentFabric();
    const auto* method = findMethod(operation.opname);
    if (verify(session, *request.auth_p, MOX_OP_EXTRINSIC, method ? *method->parameters : noClass, fabricId,
               request.restFormat, operation.opname) != 0)
        return false;
    const auto& [links, objects, count] = operation.objects;
    for (int32_t i = 0; objects && (count < 0 ? objects[i] != nullptr : i < count); ++i) {
        if (objects[i] && authorize_object_op(session, request.auth_p, MOX_OP_EXTRINSIC, objects[i], fabricId,
                                              request.restFormat, operation.opname) != 0)
            return false; // objects after a NULL are checked too, since some methods use them
    }
    return true;
}

// Overwrites the passwords in a method's input when the method has ended.
struct InputSecrets {
    const MOX_ObjArray& objects;
    ~InputSecrets()
    {
        for (auto* object : objectsOf(objects))
            const SecretsGuard wiped(*object);
    }
};

MOX_Result runMethod(MOX_Session& session, MOX_Request& request, MOX_Operation& operation, const uint8_t* targetWwn)
{
    const InputSecrets secrets{operation.objects};
    if (!mayCallMethod(session, request, operation)) {
        auto* object = firstObject(operation);
        if (!object)
            return notAuthorized();
        addOperationError(&session, *object, MOX_OP_EXTRINSIC, authorizationError);
        return success();
    }
    mox_setGepsFromAudit(request.audit);
    const CallLock lock(true);
    return mox_ExecuteExtrinsicOp(&session, targetWwn, operation);
}

// Without objects an operation does nothing here. Elsewhere it could use up a place for requests or be answered from a
// file, so the caller needs a right to it.
bool mayAskForNothing(const MOX_Session& session, const MOX_Request& request, int32_t opcode)
{
    return session.flags & MOX_SESSION_REST ||
           verify(session, *request.auth_p, opcode, noClass, currentFabric(), request.restFormat, nullptr) == 0;
}

bool mayRun(const MOX_Session& session, const MOX_Request& request, const MOX_Operation& operation,
            const uint8_t* targetWwn)
{
    if (operation.opcode == MOX_OP_EXTRINSIC)
        return mayCallMethod(session, request, operation);
    if (!firstObject(operation))
        return mayAskForNothing(session, request, operation.opcode);
    for (const auto* object : objectsOf(operation.objects)) {
        for (const auto& run : runsOf(session, *object, operation.opcode, targetWwn)) {
            if (!mayRun(session, request, operation.opcode, *object, run))
                return false;
        }
    }
    return true;
}

// The objects of an operation in the order in which it runs on them. IP filter rules behind a deleted one move up, so
// the highest number is deleted first. A request that names a rule twice relies on that move, and keeps its order.
std::vector<MOX_Instance*> objectsInTurn(const MOX_Operation& operation)
{
    const auto all = objectsOf(operation.objects);
    std::vector<MOX_Instance*> objects(all.begin(), all.end());
    const auto isRule = [](const MOX_Instance* object) { return sameText(ruleClass, object->classId.name); };
    if (operation.opcode != MOX_OP_DELETE || objects.size() < 2 || !std::ranges::all_of(objects, isRule))
        return objects;

    const auto ruleOf = [](const MOX_Instance* object) {
        const auto *policy = object->find("Name"), *number = object->find("RuleNumber");
        return std::pair(policy ? textOf(*policy) : "", number ? integerOf(*number) : 0);
    };
    auto downwards = objects;
    std::ranges::sort(downwards, std::greater{}, ruleOf);
    return std::ranges::adjacent_find(downwards, {}, ruleOf) == downwards.end() ? downwards : objects;
}

// Once an operation has results, a reply in plain XML shows them in place of the objects. So that it does not leave out
// the classes whose enumeration was refused, their objects follow the results.
void addRefusedObjects(MOX_Session& session, const MOX_Request& request, MOX_Operation& operation)
{
    if (!lstFirst(&operation.results) || request.restFormat != MOX_PLAIN_XML)
        return;
    for (const auto* object : objectsOf(operation.objects)) {
        if (!holdsError(object->operationError))
            continue;
        MOX_Instance* refused = nullptr;
        check(MOX_CloneObject(&session, &refused, object));
        addOperationError(&session, *refused, operation.opcode, object->operationError);
        addResult(operation, InstancePtr(refused));
    }
}

} // namespace

MOX_Result notAuthorized()
{
    return failure(MOX_NOT_AUTHORIZED, "Authorization Error");
}

MOX_AuthInfo rightsHere(const MOX_Session& session, const MOX_AuthInfo& caller)
{
    const int32_t own = currentFabric();
    return {nullptr, caller.authId ? checkedCredentials : nullptr, roleIn(session.roleTable, caller, own, own),
            caller.chassisRole, caller.mode};
}

bool mayRun(const MOX_Session& session, const MOX_Request& request, const uint8_t* targetWwn)
{
    if (!request.auth_p)
        return true;
    if (request.op.opcode != MOX_OP_MULTICODE)
        return mayRun(session, request, request.op, targetWwn);
    if (!lstFirst(&request.operations))
        return mayAskForNothing(session, request, MOX_OP_GET);
    for (const auto& operation : NodesOf<MOX_Operation>{request.operations}) {
        if (!mayRun(session, request, operation, targetWwn))
            return false;
    }
    return true;
}

int32_t mox_setGepsFromAudit(const MOX_AuditData* audit)
{
    if (audit && audit->appName[0])
        gset_app_name(audit->appName);
    return 0;
}

} // namespace mox

using namespace mox;

MOX_Result mox_ExecuteOpCode(MOX_Session* session, const uint8_t* targetWwn, MOX_Request* request,
                             MOX_Operation* operation)
{
    if (!operation || !session || !request)
        return failure(MOX_INVALID_PARAMETER, "NULL input paramters");
    if (threadHasLostItsUser())
        return failure(MOX_FAILED, userNotRestored);
    return guarded([&] {
        const RequestBudget budget;
        const RequestRights rights(request->auth_p == &defaultRights ? nullptr : request->auth_p);
        session->objectCount = operation->objects.count;
        if (operation->opcode == MOX_OP_EXTRINSIC)
            return runMethod(*session, *request, *operation, targetWwn);
        if (static_cast<uint32_t>(operation->opcode) > highestOpcode)
            return failure(MOX_INVALID_OPCODE, "Invalid opcode received, request rejected.", operation->opcode);
        const CollectedTogether rows(*session);
        MOX_Result result{};
        for (auto* object : objectsInTurn(*operation)) {
            object->audit = request->audit;
            result = runObject(*session, *request, *operation, *object, targetWwn);
            if (failed(result))
                break;
        }
        addRefusedObjects(*session, *request, *operation);
        return result;
    });
}
