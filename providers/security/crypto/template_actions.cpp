// Applying, verifying and deleting a security template.
#include "providers/security/crypto/classes.h"

#include "core/kit/refusals.h"
#include "platform/application_error.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/words.h"
#include "providers/security/crypto/options.h"
#include "providers/security/crypto/store.h"
#include "providers/security/crypto/template_file.h"
#include "providers/security/crypto_commands.h"
#include "tarix/crypto.h"

namespace mox {
namespace {

// Carries out the actions on a security template: a set request names one of four actions, and a
// delete request removes the template. Applying and verifying both read the file, parse it into a
// Template and validate its groups before they touch or compare any setting. Applying also works
// on the shared cryptoTemplateState, which has to stay locked from clearing the flags to the final
// restarts. Success is announced with an event; import and export are only dispatched from here.
constexpr uint32_t templateEvent = 0x56010a;

enum ActionCode : int32_t {
    NO_TEMPLATE = -1,
    PARSE_ERRORS = -2,
    APPLY_FAILED = -3,
    NOT_COMPLIANT = -4,
    INVALID_OPTIONS = -5,
    NOT_DELETED = -6,
    SSH_NOT_RESTARTABLE = -16,
    STANDBY_SSH_NOT_RESTARTABLE = -17,
    STANDBY_TOO_OLD = 6,
};

using Messages = std::vector<std::string>;

// Each message is followed by a space, so the messages "a" and "b" after "Failed: " give "Failed:
// a b ".
mox_obj_err_t actionError(ActionCode code, std::string text, const Messages& messages = {})
{
    for (const auto& message : messages)
        text += message + ' ';
    return securityError(code, text);
}

// The template's name. Refuses requests that have more than the name and the action.
std::string onlyTemplateName(const ObjectRequest& request)
{
    refuseOtherProperties(request, {SECCRYPTOTEMPLATE_SECCRYPTOCFGACTION, SECCRYPTOTEMPLATE_TEMPLATENAME});
    return requiredTemplateName(request);
}

// ---- Apply

void checkStandbyTakesFipsInside(const ObjectRequest& request, const Template& wanted)
{
    // Both names must be in the built-in table, since a lookup that fails gives -1, which would be
    // used as an index here.
    const char* value = wanted.group("Compliance").options[IS_OPT_VALID("Compliance", "FIPSInside")].value;
    // Compares only as many characters as the value has, regardless of case, so "Y" and "ye" count
    // as "yes" too.
    if (value && strncasecmp(value, "yes", strlen(value)) == 0 && !getStandbyCPFIPSInsideSupport())
        request.refuse(
            actionError(STANDBY_TOO_OLD,
                        "Fipsinside cannot be configured since standby firmware version does not support fipsinside"));
}

// Refuses templates that restart the SSH service if it would not start again, since nobody could log in then.
void checkSshRestartable(const ObjectRequest& request, const Template& wanted)
{
    // Templates that name neither of these groups skip the check, so they can be applied while SSH
    // could not be restarted.
    if (!wanted.group("SSH").present && !wanted.group("X509v3").present)
        return;
    const std::string advice = " Please check if at least 1 pair of ssh host keys are present.";
    // With -T, sshd tests its configuration and keys and exits without serving connections, so
    // running sessions are not disturbed.
    if (!runChild({"/usr/sbin/sshd", "-T"}).succeeded())
        request.refuse(actionError(SSH_NOT_RESTARTABLE, "Sshd service restartability check failed." + advice));
    if (!passesOnStandby("/usr/sbin/sshd -T"))
        request.refuse(actionError(STANDBY_SSH_NOT_RESTARTABLE,
                                   "Sshd service restartability check failed on Standby CP." + advice));
}

// A refusal ends the request before any service is restarted. After an error that is only reported, the services are
// restarted for the changes that were made.
void applyTemplate(const ObjectRequest& request, const std::string& name)
{
    const auto text = readTemplate(name);
    if (!text) {
        MOX_LOG(Trace, "Template file not available");
        request.refuse(actionError(NO_TEMPLATE, "Apply failed: Template is empty or does not exist"));
    }
    // Must outlive the calls below, because the groups that they receive point to texts owned by
    // this object.
    Template wanted(*text);
    if (!wanted.errors.empty()) {
        trace("  Parse error(s) at ...");
        return request.reportOperation(actionError(PARSE_ERRORS, "Apply failed: Parse error(s) at.. ", wanted.errors));
    }

    writeFixedFile(traceFile, " Validating ....\n");
    // The checks of the standby and of SSH come before anything is changed, so a refusal leaves
    // the settings as they were.
    checkStandbyTakesFipsInside(request, wanted);
    checkSshRestartable(request, wanted);
    if (Messages messages; !cryptoCfgValidateData(wanted.groups.data(), messages)) {
        trace("  Invalid data for option(s)... ");
        return request.reportOperation(
            actionError(INVALID_OPTIONS, "Apply failed: Invalid data for option(s).. ", messages));
    }
    // The HTTPS service is told only after the template has proved valid, but before the first
    // setting changes. If it cannot be told, nothing is applied.
    if (notifyHttpsOfChange() != 0)
        request.refuse(actionError(APPLY_FAILED, "Apply failed"));

    trace(" Applying...");
    if (cryptoCfgApplyData(wanted.groups.data()) != 0) {
        trace("  Template configurations apply failed");
        return request.reportOperation(actionError(APPLY_FAILED, "Apply failed"));
    }
    trace("  Template configurations applied successfully");
    raiseTemplateEvent("Applied", name);
    trace("Applied");
}

void cryptoCfgApply(const ObjectRequest& request)
{
    const auto name = onlyTemplateName(request);
    auto& state = cryptoTemplateState;
    // The flags are shared by all requests. The lock is held through cryptoFinal, so that another
    // apply cannot clear them before they are acted on.
    const std::lock_guard lock(state.lock);
    // Applying an option only adds flags, so those of the last request have to be cleared first.
    state.restartFlags = 0;
    state.requestFlags = 0;
    applyTemplate(request, name);
    // Also runs after errors that applyTemplate reports and returns from; with a template that has
    // parse errors both flags are still 0, so no service is restarted.
    cryptoFinal(state.restartFlags, state.requestFlags);
}

// ---- Verify

void cryptoCfgVerify(const ObjectRequest& request)
{
    const auto refuse = [&](ActionCode code, const std::string& why, const Messages& messages) {
        refuseAs(request, MOX_OP_DELETE, actionError(code, "Verify failed: " + why, messages));
    };
    const auto name = onlyTemplateName(request);
    const auto text = readTemplate(name);
    if (!text)
        return refuse(NO_TEMPLATE, "Template is empty or does not exist.", {});
    Template wanted(*text);
    if (!wanted.errors.empty())
        refuse(PARSE_ERRORS, "Parse error(s) at.. ", wanted.errors);
    Messages messages;
    if (!cryptoCfgValidateData(wanted.groups.data(), messages))
        refuse(INVALID_OPTIONS, "Invalid data for option(s).. ", messages);
    // Changes no flags and restarts nothing: differences are collected as messages and returned in
    // one error.
    if (!verifyGroups(wanted.groups.data(), messages))
        refuse(NOT_COMPLIANT, "Following system configuration(s) are not compliant with input template.. ", messages);
    raiseTemplateEvent("Verified", name);
}

constexpr Word<void (*)(const ObjectRequest&)> actions[] = {
    {"import", cryptoCfgImport}, {"export", cryptoCfgExport}, {"apply", cryptoCfgApply}, {"verify", cryptoCfgVerify}};

} // namespace

// Tells a missing name from an empty one by different error codes, and returns a copy that does
// not depend on the request.
std::string requiredTemplateName(const ObjectRequest& request)
{
    const auto* name = find(request.instance, ZORVANT_SECCRYPTOTEMPLATE_TEMPLATENAME_ID);
    if (!name)
        request.refuse(MOX_INVALID_PARAMETER, "Missing template name property");
    if (textOf(*name).empty())
        request.refuse(MOX_MISSING_KEY, "Empty Template Name property");
    return std::string(textOf(*name));
}

void raiseTemplateEvent(const char* action, const std::string& name)
{
    raiseEvent(templateEvent, action, name.c_str());
}

// Looks up the handler by the action's word. A missing action and an unknown one are refused
// before the caller's environment is set up.
MOX_Result mox_SetSecCryptoTempInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto* asked = find(*instance, ZORVANT_SECCRYPTOTEMPLATE_SECCRYPTOCFGACTION_ID);
    if (!asked)
        request.refuse(MOX_INVALID_PARAMETER, "Missing Action property");
    const auto action = valueOfWord(actions, textOf(*asked));
    if (!action)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid input parameters");
    // Both objects have to stay in scope until the handler has returned, since the handlers start
    // commands.
    const CallerEnvironment caller(*session);
    const ChildSection section; // functions of the platform run commands, too
    (*action)(request);
    return success();
}

// Deletes by moving the file aside first, so the template can still come back until the deletion
// is accepted. Default templates are refused by name before the file system is touched.
MOX_Result mox_DeleteSecCryptoTempInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    refuseOtherProperties(request, {SECCRYPTOTEMPLATE_TEMPLATENAME});
    // A request without properties names no template and succeeds without deleting anything.
    if (instance->properties.empty())
        return success();
    const auto name = requiredTemplateName(request);
    if (!isUserTempName(name.c_str()))
        request.refuse(MOX_INVALID_PARAMETER, "Delete failed: Permission denied, Can't delete default templates");
    constexpr char noTemplate[] = "Delete failed: Invalid input, Template doesn't exist";
    if (!isValidTemplateName(name.c_str()))
        request.refuse(actionError(NOT_DELETED, noTemplate));
    // The constructor already moves the file, and hadOld tells whether there was one to move.
    Replacement removed(name);
    if (!removed.hadOld)
        request.refuse(actionError(NOT_DELETED, noTemplate));
    // From here the destructor removes the copy set aside; before, leaving the function would have
    // moved it back.
    removed.accepted = true;
    saveTemplates(templatePath(name));
    raiseTemplateEvent("Deleted", name);
    return success();
}

} // namespace mox
