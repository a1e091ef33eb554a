// Makes a new role as a copy of another.
#include "core/kit/method_objects.h"
#include "platform/system/caller.h"
#include "platform/text/values.h"
#include "providers/identity/roles/classes.h"
#include "providers/identity/roles/roles.h"

using namespace mox;

namespace {

// Copies an RBAC role under a new name, from a request that gives the source and the destination.
// The method accepts exactly one input object and hands it to the helper, which takes both names
// in any order and turns them to lower case. The library's rules are checked before the copy is
// made, so a refused request changes nothing.
void cloneRole(const ObjectRequest& request)
{
    std::string destination, source;
    for (const auto& given : request.instance.properties) {
        const int32_t index = given->id->index;
        if (index != SECURITYRBACROLECONFIGOPERATION_DESTINATIONROLENAME &&
            index != SECURITYRBACROLECONFIGOPERATION_SOURCEROLENAME)
            request.refuse(MOX_INVALID_PARAMETER, "Invalid or extra parameter in input request");
        // The length is checked on the text as given, before it is converted and stored.
        if (textOf(*given).size() > longestRoleName)
            request.refuse(MOX_INVALID_PARAMETER, roleNameTooLong);
        (index == SECURITYRBACROLECONFIGOPERATION_SOURCEROLENAME ? source : destination) =
            strToLowerCase(textOf(*given));
    }
    // A name that is absent and one that is empty look the same here, since both variables start
    // empty.
    if (destination.empty() || source.empty())
        request.refuse(MOX_INVALID_PARAMETER, "Both source and destination role name should be present");
    checkRbac(request, drbac_role_copy_rules_check(destination.c_str(), source.c_str()));
    checkRbac(request, drbac_role_copy(destination.c_str(), source.c_str()));
}

} // namespace

MOX_Result mox::mox_RbacRoleConfigOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    // Lives until the method returns, so it covers the library calls made for the input object.
    const CallerOfLibraries caller(*session);
    constexpr MethodObjects inputs{.className = "Zorvant_securityrbacRoleConfigOperation",
                                   .foreignText = "Not an instance of Zorvant_securityRbacRoleConfigOperation class",
                                   .foreignOpcode = MOX_OP_EXTRINSIC,
                                   .ifNull = IfNull::Stop,
                                   .opcode = MOX_OP_SET};
    // Tested before the input is read, so a request with two objects is refused whole instead of
    // being half done.
    if (operation->objects.count != 1)
        return failure(MOX_INVALID_PARAMETER, "Invalid number of input list");
    forEachInput(session, operation, inputs, cloneRole);
    return success();
}
