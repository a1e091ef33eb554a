// Reads the response cache and the cache engine while their data change.
#include <mox/cache.h>

#include "core/cache/cache_engine.h"
#include "core/cache/partition.h"
#include "tarix/scn.h"
#include "tarix/standin/fabric/fabric.h"
#include "tests/core/patched_class.h"
#include "tests/threads/threads_test.h"

namespace mox::test {
namespace {

using namespace std::chrono_literals;

// Stores a version in the serial numbers of the adapters.
void setVersion(int logicalSwitch, size_t version)
{
    constexpr uint16_t serialNumber = 3;
    // The lock is held over both loops, so another holder of this mutex finds all adapters of the
    // switch with the same version. Two switches are changed under two separate locks.
    const std::lock_guard lock(tarix::mutex());
    for (auto& hba : tarix::findSwitch(logicalSwitch)->part<tarix::Fabric>().hbas) {
        for (auto& [type, bytes] : hba.attributes) {
            // The version is padded with zeros to eight digits, and versionIn relies on a leading
            // zero: 12 is stored as "version 00000012".
            if (type == serialNumber)
                bytes = format("version %08zu", version);
        }
    }
}

// Returns -1 when there is none.
long versionIn(const std::string& text)
{
    // Only the first match counts. atol starts right behind "version " and skips the leading
    // zeros, so "version 00000012" gives 12.
    const size_t place = text.find("version 0");
    return place == text.npos ? -1 : atol(text.c_str() + place + strlen("version "));
}

const MOX_ClassEntry& adapters()
{
    return *MOX_getClassByName("Zorvant_FdmiHBAInfo");
}

Answer readAdapters(Client& client, Form form)
{
    return client.send(requestFor(adapters(), form, "EnumerateInstances"), MOX_SESSION_REST);
}

class CacheThreads : public Threads {
protected:
    CacheThreads()
    {
        // A switch without adapters has no place for a version, and versionIn would find none in
        // its replies. The list may end up empty, so each test asserts that it is not.
        std::erase_if(switches, [](int one) { return tarix::findSwitch(one)->part<tarix::Fabric>().hbas.empty(); });
        // Version 1 is in place before any thread starts, so a reply without a version is an error
        // from the beginning.
        change();
    }

    // Stores the new version first and counts it afterwards, so value() is never ahead of the
    // adapters. A reader that sees 5 may get 5 or already 6, but not 4. Reading the counter and
    // advancing it are two steps, so only one thread at a time may call this.
    void change()
    {
        for (const int logicalSwitch : switches)
            setVersion(logicalSwitch, version.value() + 1);
        version.next();
    }

    Counter version;
};

TEST_F(CacheThreads, KeptRepliesAreNeverStale)
{
    ASSERT_FALSE(switches.empty());
    // Both variables are static because the replacement below captures nothing, as a plain
    // function pointer requires. The provider's own function is saved before it is replaced, or
    // the replacement would call itself.
    static Counter enumerations;
    static const auto enumerate = adapters().operations->enumerateInstances;
    PatchedClass counted(*adapters().classId);
    counted.operations.enumerateInstances = [](auto... arguments) {
        enumerations.next();
        return enumerate(arguments...);
    };

    Counter reads;
    add(8, [&](Client& client) {
        // The version is taken before the request is sent. A newer one in the reply is fine, since
        // a change may come in between; an older one is stale.
        const auto atLeast = static_cast<long>(version.value());
        const auto answer = readAdapters(client, reads.next() % 2 ? Form::Json : Form::RestXml);
        EXPECT_GE(versionIn(answer.reply), atLeast) << answer.result.text << answer.reply;
    });
    add(1, [&](Client&) {
        change();
        // At every eighth version the cleanup runs beside the readers too.
        if (version.value() % 8 == 0)
            mox_cleanupCache();
        std::this_thread::sleep_for(20ms);
    });
    runSideBySide("test");
    std::cout << reads.value() - enumerations.value() << " answered from the cache\n";

    Client last(switches.front(), "test");
    // The first read may enumerate and leaves its reply in the cache. Nothing changes the version
    // any more, so the second must show the current one without another enumeration.
    readAdapters(last, Form::Json);
    const size_t before = enumerations.value();
    EXPECT_EQ(versionIn(readAdapters(last, Form::Json).reply), static_cast<long>(version.value()));
    EXPECT_EQ(enumerations.value(), before);
}

// ---- The cache engine, with providers that call the library

int32_t update(MOX_CacheProvider* provider)
{
    Client client(getMySwitch(), "test");
    // The switch's number goes in front of the reply, so that cachedVersion can tell whether it
    // got the data of another switch.
    const auto data = format("%d ", getMySwitch()) + readAdapters(client, Form::Json).reply;
    return setCache(provider->componentName, provider->objectName, data.data(), data.size());
}

// Returns the version in this logical switch's cached data, or -1.
long cachedVersion(const char* object)
{
    void* data = nullptr;
    uint32_t size = 0;
    uint32_t modified = 0;
    if (getCache("adapters", object, &data, &size, &modified) != 0)
        return -1;
    // The stored size leaves out the terminating zero, so the text is built from pointer and size.
    // The caller owns the buffer and frees it.
    const std::string text(static_cast<char*>(data), size);
    free(data);
    EXPECT_EQ(atoi(text.c_str()), getMySwitch());
    return versionIn(text);
}

TEST_F(CacheThreads, TheEnginesDataNeverGoBack)
{
    ASSERT_FALSE(switches.empty());
    constexpr StateChange changed{7, 1, 0, 0};
    constexpr MOX_CacheProvider lasting{"adapters", "lasting", 7, 1, 0, -1, 2, 1, -1};
    constexpr MOX_CacheProvider passing{"adapters", "passing", 7, 1, 0, 2, 1, 1, -1};
    constexpr MOX_CacheCallbacks callbacks{nullptr, update, nullptr};
    const MOX_CacheSettings settings{1, 0, "/tmp/engine_data", "data_", nullptr};
    ASSERT_EQ(initCacheEngine(&settings), 0);
    for (const int logicalSwitch : switches) {
        setMySwitch(logicalSwitch);
        EXPECT_EQ(registerCacheProvider(&lasting, &callbacks), 0);
    }
    EXPECT_EQ(startCacheEngine(), 0);

    add(4, [](Client& client) {
        // The three reads follow one another, so their versions may stay or rise. While nothing is
        // cached yet, cachedVersion gives -1, which passes both comparisons.
        const long earlier = cachedVersion("lasting");
        const long later = cachedVersion("lasting");
        EXPECT_LE(earlier, later);
        EXPECT_LE(later, versionIn(readAdapters(client, Form::Json).reply));
        cachedVersion("passing");
    });
    // As many threads as switches means one for each switch, so registering and unregistering
    // "passing" never overlap on the same switch.
    add(switches.size(), [&](Client&) {
        cacheProcessScn(&changed);
        EXPECT_EQ(registerCacheProvider(&passing, &callbacks), 0);
        std::this_thread::sleep_for(10ms);
        UnregisterCacheProvider(&passing);
    });
    add(1, [&](Client&) { // runs many more cycles than the engine's one a second
        change();
        runCacheCycle(*cache_g);
        std::this_thread::sleep_for(20ms);
    });
    runSideBySide("test");

    // The engine's own thread must notice the last change.
    change();
    cacheProcessScn(&changed);
    // The other threads have ended, so the version stays as it is while the loop waits. After a
    // minute the loop gives up and the expectation below reports the difference.
    const auto newest = static_cast<long>(version.value());
    for (const auto end = Clock::now() + 1min; cachedVersion("lasting") != newest && Clock::now() < end;)
        std::this_thread::sleep_for(10ms);
    EXPECT_EQ(cachedVersion("lasting"), newest);
    stopCacheEngine();
}

} // namespace
} // namespace mox::test
