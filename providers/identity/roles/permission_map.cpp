// The permission of each role on each RBAC class.
#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/system/caller.h"
#include "platform/text/words.h"
#include "providers/identity/roles/classes.h"
#include "tarix/roles.h"

using namespace mox;

namespace {

// A list from the RBAC library: of all classes, or of the permissions on one class.
class RbacValues {
public:
    // Reports the permission of each role on an RBAC class, for one named class or for a listing.
    // RbacValues asks the library in its constructor and owns the returned array. The listing goes
    // through one such list of classes and opens a second for each class, which fillPermissions()
    // turns into the entries of the map. The callers test `code` before they use the values, and
    // hold a CallerOfLibraries for the time of the library calls.
    RbacValues() : code(rbac_class_retrieve(&values, &count)) {}
    explicit RbacValues(const char* className) : code(rbac_perms_class_query(className, &values, &count)) {}
    ~RbacValues()
    {
        // The library first releases what the values hold, by their count, and the array itself is
        // freed after that.
        if (values)
            rbac_val_clean(values, count);
        free(values);
    }
    // A copy would hold the same array, and it would be freed twice.
    RbacValues(const RbacValues&) = delete;
    RbacValues& operator=(const RbacValues&) = delete;

    // Gives an empty range for a missing array or a count of 0 or less, so loops need no test of
    // their own.
    std::span<const RbacValue> all() const { return {values, values && count > 0 ? size_t(count) : 0}; }

private:
    RbacValue* values = nullptr;
    int count = 0;

public:
    // Has to stay declared after `values` and `count`. Members are initialized in the order of
    // declaration, so an earlier `code` would have its results overwritten by their initial
    // values, and the array would be lost.
    const int code;
};

mox_obj_err_t unknownPermissions(const RbacValues& permissions)
{
    return platformError(permissions.code, "failed to get permission for a class", MOX_ERROR, MOX_AREA_RBAC);
}

void fillPermissions(MOX_Instance& object, const RbacValues& permissions)
{
    constexpr Word<> marks[] = {
        {",N", RBAC_NONE}, {",V", RBAC_OBSERVE}, {",M", RBAC_MODIFY}, {",V,M", RBAC_OBSERVE_MODIFY}};
    constexpr size_t longestEntry = 31;
    std::vector<MapEntry> entries;
    for (const auto& each : permissions.all()) {
        // Joins the role and its mark: "admin" with RBAC_OBSERVE_MODIFY gives "admin,V,M". The
        // entry is then cut to 31 characters, which shortens the mark first if the name is long.
        const auto text = std::string(orEmpty(each.roleName)) + wordOfValue(marks, each.permission, "");
        entries.push_back({"aclmap", text.substr(0, longestEntry)});
    }
    setIfAsked(object, ZORVANT_RBAC_ACL_ID, entries);
}

MOX_Result mox_EnumerateRBACInstanceKeys_priv(MOX_Session* session, ListBuilder list, bool keysOnly)
{
    const RbacValues classes;
    if (classes.code != 0)
        return list.error(libraryError(MOX_NOT_FOUND, "Cannot retrieve metaclass list"));
    for (const auto& each : classes.all()) {
        const RbacValues permissions(each.className ? each.className : "");
        auto& object = keysOnly ? list.addBare() : list.add();
        set(session, object, ZORVANT_RBAC_CLASS_ID, each.className);
        // A class whose permissions cannot be read stays in the listing. The full form attaches an
        // error to its object, and the form with keys passes over the failure.
        if (permissions.code == 0)
            fillPermissions(object, permissions);
        else if (!keysOnly)
            addObjectError(session, object, unknownPermissions(permissions));
    }
    return list.finish(IfNone::NoEntries);
}

} // namespace

MOX_Result mox::mox_GetRBACInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const CallerOfLibraries caller(*session);
    const ObjectRequest request(session, *instance, MOX_OP_NONE);
    const std::string name(request.requiredText(ZORVANT_RBAC_CLASS_ID, "missing class property"));
    const RbacValues permissions(name.c_str());
    if (permissions.code != 0)
        request.refuse(unknownPermissions(permissions));
    fillPermissions(*instance, permissions);
    return success();
}

MOX_Result mox::mox_EnumerateRBACInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    const CallerOfLibraries caller(*session);
    return mox_EnumerateRBACInstanceKeys_priv(session, {session, id, targetWwn, out}, false);
}

MOX_Result mox::mox_EnumerateRBACInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    const CallerOfLibraries caller(*session);
    return mox_EnumerateRBACInstanceKeys_priv(session, {session, id, targetWwn, out}, true);
}
