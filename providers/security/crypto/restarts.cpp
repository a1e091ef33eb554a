// Restarts the services whose crypto settings have changed.
#include "platform/log.h"
#include "platform/result.h"
#include "providers/security/crypto/options.h"
#include "providers/security/crypto/store.h"
#include "providers/security/crypto_commands.h"
#include "tarix/crypto.h"

namespace mox {
namespace {

// Acts on the restart and request flags gathered while a template was applied. cryptoFinal passes
// both flag sets to restartServices, whose steps mostly go through tell, which runs one subcommand
// of the cipher utility, logs its exit code and hands it back. restartServices ignores those
// codes, so one failed step does not hold up the next. notifyHttpsOfChange belongs earlier in the
// sequence, before settings are changed, and its code decides whether the apply goes on.
int tell(const char* subcommand, const char* purpose)
{
    const int code = runChild({cipherTool, subcommand}).exitCode();
    MOX_LOG(Trace, "%s, status - %d", purpose, code);
    return code;
}

void restartServices(uint32_t restarts, uint32_t requestFlags)
{
    if (restarts & RESTART_SYSLOG)
        tell("restartsyslog", "Restarting syslog-ng");
    if (restarts & RESTART_SSH) {
        tell("reloadssh", "Reloading SSH daemon, terminating sessions");
        secTerminateSSHSess();
    }
    // At most one of these three HTTPS steps runs: the certificate clean-up wins over a plain
    // restart, and the failure notice goes out only if neither was asked for.
    if (restarts & RESTART_HTTPS_CERT_CLEANUP) {
        MOX_LOG(Trace, "Clean up HTTPS certificates, restarting the service");
        startLater({}, {certificateTool, "delete", "-all", "https", "-f"});
    } else if (restarts & RESTART_HTTPS) {
        MOX_LOG(Trace, "Restarting HTTPS service and tessilor");
        restartHttps();
    } else if (requestFlags & TMPL_FLAG_HTTPS_APPLY_FAILED) {
        tell("httpnotifyfail", "Sending cert change fail notification");
    }
    if (restarts & RESTART_TERMINATE_SESSIONS)
        tell("terminateallsessions", "Zeroized, terminate all sessions");
}

} // namespace

// Returns 0 without running anything if the request does not ask for the notice; any other result
// makes applyTemplate refuse.
int notifyHttpsOfChange()
{
    if (!(cryptoTemplateState.requestFlags & TMPL_FLAG_HTTPS_NOTIFY))
        return 0;
    constexpr char purpose[] = "Sending cert change status notification";
    const int code = tell("httpnotifystart", purpose);
    trace(format("%s, status - %d", purpose, code));
    return code;
}

} // namespace mox

void cryptoFinal(uint32_t restartFlags, uint32_t requestFlags)
{
    mox::guarded([&] {
        mox::restartServices(restartFlags, requestFlags);
        return mox::success();
    });
}
