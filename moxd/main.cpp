// moxd, the library's daemon. It runs the requests that go on without their caller or that must run in one place, and
// keeps the cache engine going. SIGTERM ends it when the running requests are done; a second SIGTERM ends it at once.
#include <malloc.h>
#include <pthread.h>
#include <signal.h>
#include <sys/stat.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <optional>

#include <mox/cache.h>
#include <mox/api.h>

#include "moxd/requests.h"
#include "moxd/service.h"
#include "platform/services.h"
#include "tarix/ipc.h"
#include "tarix/setup.h"

namespace {

constexpr int threads = 40;
constexpr timespec housekeeping{30, 0};

sigset_t endingSignals()
{
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    sigaddset(&signals, SIGINT);
    return signals;
}

int run(const sigset_t& signals)
{
    std::optional<moxd::Requests> requests;
    std::optional<moxd::Service> service;
    std::atomic<bool> isReady = false;
    const tarix::IpcService messages(
        mox::daemonService,
        [&](const tarix::IpcRequest& request) { return isReady ? service->answer(request) : std::nullopt; }, threads);
    if (!messages.running()) { // the requests are those of another daemon
        fprintf(stderr, "moxd: the service %s is taken\n", mox::daemonService);
        return 1;
    }
    requests.emplace();
    moxd::setHooks(&*requests);
    requests->start();
    service.emplace(*requests);
    isReady = true;
    // Clients must use the same root folder. On a switch there is none.
    const char* root = getenv("MOX_ROOT");
    printf("moxd: ready%s%s\n", root ? " below " : "", root ? root : "");
    fflush(stdout);
    while (sigtimedwait(&signals, nullptr, &housekeeping) < 0) {
        moxd::Store::stayOpen();
        requests->followClock();
        requests->forgetOld();
        service->cleanUp();
    }
    moxd::Store::stayOpen(); // so that the next daemon waits for the running requests
    requests->followClock(); // the next daemon cannot measure a correction from before its start
    pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
    return 0;
}

} // namespace

int main(int count, char** arguments)
{
    if (count > 1 &&
        !(count == 3 && arguments[1] == std::string_view("--preset") && tarix::choosePreset(arguments[2]))) {
        fprintf(stderr, "usage: moxd [--preset %s]\n", tarix::presetNames().c_str());
        return 2;
    }
    umask(0007);             // its files are for its user and group only
    mallopt(M_ARENA_MAX, 2); // else each thread keeps the memory of its largest reply
    for (const int ignored : {SIGPIPE, SIGHUP, SIGUSR1, SIGUSR2})
        signal(ignored, SIG_IGN);
    if (const auto reason = moxd::Store::open(); !reason.empty()) {
        fprintf(stderr, "moxd: cannot start: %s\n", reason.c_str());
        return 1;
    }
    const sigset_t signals = endingSignals(); // not before: they also end a daemon that waits for another one
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);

    MOX_Session session{};
    const MOX_Result result = MOX_Initialize("moxd", &session, nullptr, nullptr);
    if (result.code != MOX_SUCCESS) {
        fprintf(stderr, "moxd: cannot start: %#x %s\n", result.code, result.text);
        return 1;
    }
    const MOX_CacheSettings cache{30, 0, "/tmp/moxd_cache", "moxd", nullptr};
    if (initCacheEngine(&cache) != 0 || startCacheEngine() != 0)
        fprintf(stderr, "moxd: the cache engine does not run\n");
    const int status = run(signals);
    moxd::setHooks(nullptr);
    stopCacheEngine();
    MOX_Cleanup();
    return status;
}
