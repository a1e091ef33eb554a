// Host processes with ways of their own. Each case runs in a new process.
#include <clocale>
#include <cstdlib>
#include <fstream>
#include <regex>
#include <set>

#include <unistd.h>

#include <libxml/parser.h>
#include <libxml/xmlmemory.h>
#include <mox/classes/logging_resources.h>

#include "platform/system/child.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

class HostProcessTest : public SwitchTest {
protected:
    // Reads the switch's up-time, which is in a file with a real number. Without blanks.
    std::string upTime()
    {
        auto reply = send(R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": "getinstance",
            "classname": "fibrechannel-switch",
            "class": {"fibrechannel-switch": {"name": "10:00:02:0a:0b:00:01:00", "up-time": ""}}}})");
        std::erase_if(reply, isspace);
        return reply;
    }
    bool knowsUpTime() { return std::regex_search(upTime(), std::regex(R"("up-time":[1-9])")); }

    // Runs a command of the switch, and looks whether the switch has noticed it.
    static bool runsCommands()
    {
        return runChild({"/tarix/cliexec/uptime"}).succeeded() && tarix::journal(tarix::Event::Run).back() == "uptime";
    }
};

// Numbers have a comma, as in German, and "i" is not the small letter of "I", as in Turkish.
constexpr char foreignLocale[] = R"(LC_CTYPE
upper <U0041>;<U0049>
lower <U0061>;<U0069>
toupper (<U0061>,<U0041>)
tolower (<U0041>,<U0061>)
END LC_CTYPE
LC_NUMERIC
decimal_point "<U002C>"
thousands_sep "<U002E>"
grouping 3;3
END LC_NUMERIC
)";
constexpr char ascii[] = R"(<code_set_name> ANSI_X3.4-1968
<escape_char> /
CHARMAP
<U0000>..<U007F> /x00
END CHARMAP
)";

// The C library's own program makes the locale, so that the machine needs to have none.
bool useForeignLocale(const std::string& folder)
{
    std::ofstream(folder + "/source") << foreignLocale;
    std::ofstream(folder + "/ascii") << ascii;
    runChild({"localedef", "--quiet", "-c", "-f", folder + "/ascii", "-i", folder + "/source", folder + "/foreign"});
    setenv("LOCPATH", folder.c_str(), 1);
    return setlocale(LC_ALL, "foreign");
}

TEST_F(HostProcessTest, MayHaveAnyLocale)
{
    ASSERT_TRUE(useForeignLocale(tarix::path("/tmp")));
    EXPECT_TRUE(knowsUpTime()) << upTime();
    auto usage = object(ZORVANT_SYSMONITOR_ID);
    set(&session, *usage, ZORVANT_SYSMONITOR_AREA_ID, 1);
    EXPECT_RESULT(MOX_GetInstance(&session, wwn, usage.get()), MOX_SUCCESS, "");
    EXPECT_LACKS(std::string(textOf(*find(*usage, ZORVANT_SYSMONITOR_EXACTUSAGE_ID))), ",");
    EXPECT_STREQ(localeconv()->decimal_point, ","); // the thread has its own again
}

TEST_F(HostProcessTest, MayCloseDescriptorsAndClearItsEnvironment)
{
    closefrom(3);
    clearenv();
    EXPECT_TRUE(runsCommands());
    EXPECT_TRUE(knowsUpTime()) << upTime();
}

TEST_F(HostProcessTest, MaySendRequestsWhileItEnds)
{
    static const auto isAnswered = [this] { return runsCommands() && knowsUpTime(); };
    const auto end = [] {
        atexit([] { _exit(isAnswered() ? 0 : 1); });
        exit(isAnswered() ? 2 : 3); // destroys what the thread has
    };
    EXPECT_EXIT(end(), ::testing::ExitedWithCode(0), "");
}

constexpr char faultyReply[] = "Couldn't find end of Start Tag Request line 1\n";

TEST_F(HostProcessTest, HearsNothingOfFaultsInRequests)
{
    static int heard = 0;
    xmlSetStructuredErrorFunc(&heard, [](void*, auto*) { ++heard; });
    EXPECT_EQ(send("<Request"), faultyReply);
    EXPECT_EQ(heard, 0);
    EXPECT_EQ(xmlStructuredErrorContext, &heard);
}

// Gives libxml2 its memory, and finds out whether it returns other blocks.
struct HostMemory {
    HostMemory() { xmlMemSetup(release, allocate, reallocate, duplicate); }

    static inline std::set<void*> blocks;
    static inline size_t largest = 0;
    static void* allocate(size_t size) { return reallocate(nullptr, size); }
    static void release(void* block)
    {
        EXPECT_TRUE(!block || blocks.erase(block));
        free(block);
    }
    static void* reallocate(void* block, size_t size)
    {
        EXPECT_TRUE(!block || blocks.erase(block));
        largest = std::max(largest, size);
        return *blocks.insert(realloc(block, size)).first;
    }
    static char* duplicate(const char* text)
    {
        return static_cast<char*>(memcpy(allocate(strlen(text) + 1), text, strlen(text) + 1));
    }
};

struct HostMemoryTest : HostMemory, HostProcessTest {};

TEST_F(HostMemoryTest, MayBeChosenForLibxml2BeforeTheFirstCall)
{
    EXPECT_EQ(send("<Request"), faultyReply);
    xmlCleanupParser();
}

TEST_F(HostMemoryTest, IsNotTakenByCountlessAttributes)
{
    for (const std::string name : {" a", " xmlns:a"}) {
        std::string request = "<Request";
        for (int i = 0; i < 100000; ++i)
            request += name + std::to_string(i) + "='u'";
        EXPECT_EQ(send(request + "/>"), "too many attributes");
        EXPECT_LT(largest, 200'000u);
    }
}

} // namespace
} // namespace mox::test
