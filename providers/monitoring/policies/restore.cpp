// Restores predefined rules and policies to their factory settings.
#include "core/requests/extrinsic.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "providers/monitoring/policies/classes.h"
#include "tarix/md_policies.h"

namespace mox {
namespace {

MOX_Result restore(MOX_Session* session, MOX_Operation* operation, const MOX_PropertyDesc& key, const char* missing,
                   int (*call)(const MdRestoreRequest*, int, int*))
{
    const auto input = firstInput(session, operation, ""); // of any class
    if (!input.object)
        return input.result;
    const ObjectRequest request(session, *input.object, MOX_OP_EXTRINSIC);
    // Clients expect the library's errors under this opcode
    const ObjectRequest failures(session, request.instance, MOX_OP_GET);
    const auto name = request.requiredText(key, missing);
    const auto record = newRecord<MdRestoreRequest>();
    putField(failures, record->name, name.empty() ? MD_RESTORE_ALL : name);

    int status = 0;
    const int code = call(record.get(), sizeof *record, &status);
    if (code > MD_HIGHEST_ERROR)
        request.reportOperation(wordyError(code, nullptr, MOX_WARNING));
    else if (code != 0)
        failures.reportOperation(monitoringError(code));
    return success();
}

} // namespace

MOX_Result mox_PelkRuleRestore(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    return restore(session, operation, ZORVANT_PELKRULERESTORE_RULE_ID, "Rule name is missing", md_dflt_rule_restore);
}

MOX_Result mox_PelkPolicyRestore(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    return restore(session, operation, ZORVANT_PELKPOLICYRESTORE_POLICY_ID, "Policy name is missing",
                   md_dflt_policy_restore);
}

} // namespace mox
