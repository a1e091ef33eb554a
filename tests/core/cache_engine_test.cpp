/*
 * Drives the cache engine with providers whose behaviour is set through `sources`, mostly cycle by
 * cycle on the test's own thread, so that results do not depend on timing. Every call of `update`
 * takes the next version number and, unless told to fail, stores it as text; reading the text back
 * with `cached` tells which update supplied it. A provider must be registered with `add` before a
 * cycle can refresh it. The number of files is checked separately, since it also shows old
 * generations and dropped data. The last test lets the engine's own thread do the cycles while
 * other threads use the cache.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <map>
#include <string>
#include <thread>

#include "core/cache/cache_engine.h"
#include "platform/guards.h"
#include "platform/result.h"
#include "tarix/standin/control.h"
#include "tarix/scn.h"
#include "tarix/switch.h"
#include "tests/fixture.h"

using namespace mox;

namespace {

constexpr char folder[] = "/tmp/engine_data";

// The state of the test's providers, by object name.
struct Source {
    // Atomic like `changed`, because the engine's thread can update a source while the test looks
    // at it. `status` is plain, as it is changed only in a test that runs the cycles itself.
    std::atomic<int> updates = 0;
    int status = 0;
    std::atomic<bool> changed = false;
    int logicalSwitch = -1; // of the last update
};
// The key holds no logical switch, so providers of the same object in two switches share one entry
// and one version counter.
std::map<std::string, Source> sources;

int32_t update(MOX_CacheProvider* provider)
{
    auto& source = sources.at(provider->objectName);
    // The number is taken before the status is looked at, so a failed update leaves a gap: version
    // 1 is followed by version 3.
    const auto text = "version " + std::to_string(++source.updates);
    source.logicalSwitch = getMySwitch();
    if (source.status == 0)
        setCache(provider->componentName, provider->objectName, text.data(), text.size());
    return source.status;
}

// Reading and clearing the mark is one step, so a change is reported once and a test has to set it
// again for the next refresh.
int32_t checkChange(MOX_CacheProvider* provider, int32_t* changed)
{
    *changed = sources.at(provider->objectName).changed.exchange(false);
    return 0;
}

// Stays in force for every cycle until the test clears it.
bool flushWanted = false;
int32_t globalCheck(int32_t* flush)
{
    *flush = flushWanted;
    return 0;
}

class CacheEngineTest : public ::testing::Test {
protected:
    CacheEngineTest()
    {
        tarix::reset();
        tarix::createSwitch(3, 30);
        sources.clear();
        setUp();
    }
    ~CacheEngineTest() override { stopCacheEngine(); }

    // Not GoogleTest's SetUp: the constructor calls it, and the thread test calls it again after
    // stopping the engine.
    static void setUp()
    {
        const MOX_CacheSettings settings{1, 0, folder, "data_", globalCheck};
        EXPECT_EQ(initCacheEngine(&settings), 0);
    }

    // Makes a provider that is refreshed in every cycle.
    static MOX_CacheProvider provider(const char* object)
    {
        MOX_CacheProvider provider{"ports", "", 7, 0x6, 0, -1, 1, 1, -1};
        copyText(provider.objectName, object);
        return provider;
    }

    static int32_t add(const MOX_CacheProvider& provider)
    {
        // Creates the entry before the engine can call back, because the callbacks use at(), which
        // throws for an unknown name.
        sources[provider.objectName];
        const MOX_CacheCallbacks callbacks{nullptr, update, checkChange};
        return registerCacheProvider(&provider, &callbacks);
    }

    static void run(int cycles = 1)
    {
        // A cycle runs providers in the logical switch they were registered in. The guard brings
        // the caller back to its own.
        const LogicalSwitchGuard caller;
        for (int i = 0; i < cycles; ++i)
            runCacheCycle(*cache_g);
    }

    // Returns the cached data, or an empty text.
    static std::string cached(const char* object)
    {
        void* data = nullptr;
        uint32_t size = 0;
        uint32_t modified = 0;
        // The provider is registered as "ports"; the capitals check that case does not matter.
        if (getCache("PORTS", object, &data, &size, &modified) != 0)
            return "";
        // The data are stored without a terminating zero, so the size has to be used. The buffer
        // belongs to the caller, who frees it after copying.
        const std::string text(static_cast<char*>(data), size);
        free(data);
        EXPECT_NEAR(modified, time(nullptr), 5);
        return text;
    }

    static size_t files()
    {
        const std::filesystem::directory_iterator all(tarix::path(folder));
        return std::distance(begin(all), end(all));
    }
};

TEST_F(CacheEngineTest, DataAreRefreshedWhenTheyHaveChanged)
{
    ASSERT_EQ(add(provider("speeds")), 0);
    EXPECT_EQ(cached("speeds"), "");
    // The first cycle fetches without any mark, as nothing is cached yet. The second finds no
    // change and leaves version 1.
    run(2);
    EXPECT_EQ(cached("Speeds"), "version 1");

    sources["speeds"].changed = true;
    run();
    EXPECT_EQ(cached("speeds"), "version 2");
    EXPECT_EQ(files(), 1u);

    // The provider was registered with 7 and 0x6. The first change has no bit in common with 0x6,
    // the second has 8 instead of 7, and the third matches because 0xa & 0x6 is 0x2.
    for (const auto& [change, version] : std::initializer_list<std::pair<StateChange, const char*>>{
             {{7, 0x1, 0, 0}, "version 2"}, {{8, 0x2, 0, 0}, "version 2"}, {{7, 0xa, 0, 0}, "version 3"}}) {
        EXPECT_EQ(cacheProcessScn(&change), 0);
        run();
        EXPECT_EQ(cached("speeds"), version);
    }

    testing::internal::CaptureStdout();
    dumpCacheTable();
    const auto table = testing::internal::GetCapturedStdout();
    // The 6 runs are 2 at the start, 1 after the mark and 3 in the loop. The 3 creations are
    // versions 1 to 3.
    for (const char* line :
         {"Num entries :1\n", "CacheDirectory :/tmp/engine_data\n", "Cache Update run for :6 times\n",
          "Object Name :speeds\n", "# of Creation :3\n", "temp file name :/tmp/engine_data/data_"})
        EXPECT_HOLDS(table, line);
}

TEST_F(CacheEngineTest, ProvidersChooseHowOftenAndHowMuch)
{
    auto slow = provider("slow");
    slow.updateFreq = 3;
    slow.generationCount = 2;
    add(slow);
    auto odd = provider("odd"); // its 0 and -1 are treated as 1
    odd.updateFreq = 0;
    odd.generationCount = -1;
    add(odd);
    for (int cycle = 1; cycle <= 9; ++cycle) {
        sources["slow"].changed = sources["odd"].changed = true;
        run();
        // Both sources are marked before every cycle, so the frequency alone decides: "slow" is
        // updated in cycles 3, 6 and 9.
        EXPECT_EQ(sources["slow"].updates, cycle / 3);
        EXPECT_EQ(sources["odd"].updates, cycle);
    }
    // Two generations of "slow" and one of "odd".
    EXPECT_EQ(files(), 3u);
}

TEST_F(CacheEngineTest, DataThatNobodyReadsAreDropped)
{
    auto idle = provider("idle");
    idle.nMaxCacheIdle = 3;
    add(idle);
    run(2);
    EXPECT_EQ(cached("idle"), "version 1");
    run(2);
    EXPECT_EQ(files(), 1u);
    // This is the third cycle since the last read, which reaches the limit of 3. The read after
    // the first two cycles had started the count anew.
    run();
    EXPECT_EQ(files(), 0u);

    // Dropped data are cached again when somebody has asked for them and they have changed.
    EXPECT_EQ(cached("idle"), "");
    run();
    // Having been asked for is not enough. Unlike a new provider, a dropped one is not fetched
    // until its data change.
    EXPECT_EQ(cached("idle"), "");
    sources["idle"].changed = true;
    run();
    EXPECT_EQ(cached("idle"), "version 2");
}

TEST_F(CacheEngineTest, FailuresLeaveOldDataAndOtherProvidersAlone)
{
    add(provider("bad"));
    add(provider("good"));
    run();
    sources["bad"].status = -1;
    sources["bad"].changed = sources["good"].changed = true;
    run();
    EXPECT_EQ(cached("bad"), "version 1");
    EXPECT_EQ(cached("good"), "version 2");
    sources["bad"].status = 0;
    // The mark was already cleared when the update failed, so the engine itself must remember to
    // ask again.
    run();
    EXPECT_EQ(cached("bad"), "version 3");

    // If data could not be written, the provider is asked again.
    const auto place = tarix::path(folder);
    std::filesystem::rename(place, place + ".away");
    sources["good"].changed = true;
    // `update` takes version 3 and returns 0 although nothing could be stored, so the engine
    // cannot rely on the returned status alone.
    run();
    std::filesystem::rename(place + ".away", place);
    EXPECT_EQ(cached("good"), "version 2");
    run();
    EXPECT_EQ(cached("good"), "version 4");
}

TEST_F(CacheEngineTest, EntriesBelongToALogicalSwitch)
{
    add(provider("names"));
    {
        const LogicalSwitchGuard other(3);
        add(provider("names"));
        run();
        // The cycle also refreshed the entry of the first switch, which took version 1 from the
        // shared counter.
        EXPECT_EQ(cached("names"), "version 2");
        EXPECT_EQ(sources["names"].logicalSwitch, 3);
        const auto known = provider("NAMES");
        EXPECT_EQ(UnregisterCacheProvider(&known), 0);
        // Removing an entry that is already gone counts as success too.
        EXPECT_EQ(UnregisterCacheProvider(&known), 0);
        EXPECT_EQ(cached("names"), "");
    }
    EXPECT_EQ(cached("names"), "version 1");
    EXPECT_EQ(files(), 1u);
}

TEST_F(CacheEngineTest, TheHostCanFlushEverything)
{
    add(provider("speeds"));
    run();
    flushWanted = true;
    sources["speeds"].changed = true;
    run();
    flushWanted = false;
    EXPECT_EQ(files(), 0u);
    // A cycle that flushes calls no update, even for changed data. The next one fills the cache
    // again.
    EXPECT_EQ(sources["speeds"].updates, 1);
    run();
    EXPECT_EQ(cached("speeds"), "version 2");
}

TEST_F(CacheEngineTest, OnlySoManyProvidersAreAccepted)
{
    // Repeating a name does not save a place: 256 registrations of the same object fill the table.
    for (int i = 0; i < 256; ++i)
        ASSERT_EQ(add(provider("many")), 0);
    EXPECT_EQ(add(provider("many")), -1);
    stopCacheEngine();
    EXPECT_EQ(add(provider("many")), -1);
    // It is the missing file prefix that is refused; a null check function is accepted in the next
    // test.
    const MOX_CacheSettings incomplete{1, 0, folder, nullptr, nullptr};
    EXPECT_EQ(initCacheEngine(&incomplete), -1);
}

TEST_F(CacheEngineTest, AnExistingFolderMayBeALinkExceptBelowTmp)
{
    const auto target = tarix::path("/var/engine");
    std::filesystem::create_directories(target);
    // Both links lead to the same folder, so the place of the link alone decides.
    for (const auto& [link, status] : {std::pair("/etc/engine_link", 0), {"/tmp/engine_link", -1}}) {
        std::filesystem::create_directory_symlink(target, tarix::path(link));
        stopCacheEngine();
        const MOX_CacheSettings settings{1, 0, link, "data_", nullptr};
        EXPECT_EQ(initCacheEngine(&settings), status) << link;
    }
}

// Also for the thread sanitizer: does everything that other threads may do while the engine runs.
TEST_F(CacheEngineTest, TheThreadRefreshesWhileOthersReadAndWrite)
{
    sources["brief"]; // inserted before the threads start to look it up
    // The second round shows that the engine can be set up and started again after a stop.
    for (int start = 1; start <= 2; ++start) {
        add(provider("busy"));
        EXPECT_EQ(startCacheEngine(), 0);
        EXPECT_EQ(startCacheEngine(), 0);
        std::thread reader([] {
            for (int i = 0; i < 200; ++i)
                cached("busy");
        });
        std::thread writer([] {
            // Matches the 7 and 0x6 of the provider, so it makes the engine refresh "busy" while
            // it is being read and written.
            const StateChange change{7, 0x2, 0, 0};
            for (int i = 0; i < 50; ++i) {
                cacheProcessScn(&change);
                setCache("ports", "busy", "x", 1);
                add(provider("brief"));
                const auto brief = provider("brief");
                UnregisterCacheProvider(&brief);
            }
        });
        // The counter is not reset between rounds, so round 2 waits for a second update. A fatal
        // assertion would leave the function with unjoined threads, which ends the program.
        EXPECT_TRUE(test::comesTrue([&] { return sources["busy"].updates >= start; })) << "the data stay old";
        reader.join();
        writer.join();
        EXPECT_EQ(stopCacheEngine(), 0);
        // Stopping removes the data files as well.
        EXPECT_EQ(files(), 0u);
        setUp();
    }
}

} // namespace
