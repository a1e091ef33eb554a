// Start-up and clean-up.
#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <mutex>

#include <libxml/parser.h>

#include <mox/operation.h>

#include "core/cache/partition.h"
#include "core/kit/repeated_set.h"
#include "core/objects/class_table.h"
#include "core/objects/instance.h"
#include "platform/log.h"
#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "platform/system/caller.h"
#include "platform/system/paths.h"
#include "tarix/chassis.h"
#include "tarix/config.h"
#include "tarix/flow.h"
#include "tarix/geps.h"
#include "tarix/ipc.h"
#include "tarix/ls.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

constexpr int32_t newestVersion[2] = {1, 3};

// A file with the times of the last events, which a platform service shares. It has three words for the chassis, then
// eight for each logical switch, all big-endian.
struct EventMap {
    const uint32_t* words = nullptr;
    size_t count = 0;
    ino_t inode = 0;
    off_t size = 0;
};
constexpr size_t chassisWords = 3;
constexpr size_t switchWords = 8;

// Maps the file, unless it is still the one that was mapped before. That stays mapped, since older sessions use it.
EventMap mapEventTimes(const EventMap& former)
{
    const auto file = path("/tmp/mox_shm_file");
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
    if (descriptor < 0) {
        MOX_LOG(Failure, "Failed to open shared map: %s, errno = %d, msg = %s", file.c_str(), errno, strerror(errno));
        return former;
    }
    struct stat status {};
    EventMap map = former;
    if (fstat(descriptor, &status) != 0 || status.st_size <= 0) {
        MOX_LOG(Failure, "Failed to get the size of shared map: %s", file.c_str());
    } else if (status.st_ino != former.inode || status.st_size != former.size) {
        void* bytes = mmap(nullptr, status.st_size, PROT_READ, MAP_SHARED, descriptor, 0);
        if (bytes == MAP_FAILED)
            MOX_LOG(Failure, "mmap call failed: errno = %d, msg = %s", errno, strerror(errno));
        else
            map = {static_cast<const uint32_t*>(bytes), static_cast<size_t>(status.st_size) / sizeof(uint32_t),
                   status.st_ino, status.st_size};
    }
    close(descriptor);
    return map;
}

// The map of the whole process. Each new session brings it up to date.
EventMap mox_getSharedMapHandle(bool isNewSession)
{
    static std::mutex mutex;
    static auto& map = *new EventMap; // GCC 12 puts a plain variable into constant memory here
    const std::lock_guard lock(mutex);
    if (isNewSession)
        map = mapEventTimes(map);
    return map;
}

// The word for each kind of event time, counted within the chassis's words or the switch's.
struct EventWord {
    bool ofChassis;
    size_t word;
};
constexpr EventWord eventWords[] = {
    {false, 0}, {true, 0}, {false, 1}, {false, 2}, {false, 4}, {false, 5}, {true, 1}, {false, 6}, {true, 2}, {false, 7},
};

void mox_initOnce()
{
    CallerInProcess::prepare();
    xmlInitParser(); // not when the library is loaded: the host process may first choose how libxml2 gets its memory
    buildClassTable();
    configProcessChassisInit();
    debugUCLI = 0;
    mox_registerGetNVData(mox_getNVData);
}

bool isSupported(const int32_t version[2])
{
    return version[0] < newestVersion[0] || (version[0] == newestVersion[0] && version[1] <= newestVersion[1]);
}

// Guards the data of each logical switch while sessions begin and end.
std::mutex switchMutex;

// Opens the platform's system module for the current logical switch, unless it is open.
MOX_Result openSystemModule()
{
    auto& handle = currentPartition().sysmodHandle;
    if (!handle && (sysModInit_v1(&handle) != 0 || !handle))
        return failure(MOX_FAILED);
    const int status = ls_mgr_set_sysmod_handle(handle);
    return status == 0 || status == -4 ? success() : failure(MOX_FAILED);
}

} // namespace

MOX_Result MOX_Initialize(const char* appName, MOX_Session* session, const int32_t version[2], uint8_t wwnOut[8])
{
    if (!appName || !session)
        return failure(MOX_INVALID_PARAMETER, "name or ctxt is NULL");
    copyText(session->appName, appName);
    if (!version)
        version = newestVersion;
    if (!isSupported(version))
        return failure(MOX_VERSION_NOT_SUPPORTED);
    session->majorVersion = version[0];
    session->minorVersion = version[1];
    if (wwnOut)
        fgetNodeName(switchHandle(), wwnOut); // calls for WWN 0 are refused

    return guarded([&] {
        // With std::call_once, an exception would pass through the C library and end the process.
        [[maybe_unused]] static const bool isReady = (mox_initOnce(), true);
        session->eventMap = mox_getSharedMapHandle(true).words;
        const std::lock_guard lock(switchMutex);
        if (const auto result = openSystemModule(); failed(result))
            return result;
        session->flags = 0;
        session->asyncId = 0;
        if (const auto result = mox_ipcdb_init(); failed(result))
            return result;
        partInit_vyx_utils();
        traflib_init();
        return success();
    });
}

MOX_Result MOX_Cleanup(void)
{
    return guarded([] {
        const std::lock_guard lock(switchMutex);
        mox_cleanupCache();
        forgetAllSets();
        auto& handle = currentPartition().sysmodHandle;
        if (handle)
            sysModClose(&handle);
        partUnInit_vyx_utils();
        return success();
    });
}

uint32_t mox_getEventTs(const MOX_Session* session, int32_t kind)
{
    if (!session || !session->eventMap || kind < 1 || kind > static_cast<int32_t>(std::size(eventWords)))
        return 0;
    const auto [ofChassis, word] = eventWords[kind - 1];
    const size_t place = ofChassis ? word : chassisWords + switchWords * getMySwitch() + word;
    const auto map = mox_getSharedMapHandle(false);
    if (place >= map.count)
        return 0;
    const volatile uint32_t& time = map.words[place]; // changes at any time, but always as a whole
    return ntohl(time);
}
