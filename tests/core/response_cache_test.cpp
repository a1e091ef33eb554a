/*
 * Sends enumerations of one sample class through the request handler and counts how often the
 * provider runs, which shows whether a reply came from the cache. The fixture's provider puts the
 * running count into its object and returns a token made of the current generation. Its validation
 * compares a stored token with the generation again, so raising the generation makes a cached
 * reply stale. These counters are globals because the provider's lambdas capture nothing. The
 * remaining tests look at damaged files, size limits, switches that share a file, parallel callers
 * and the length of tokens.
 */
#include <atomic>
#include <cstdint>
#include <random>
#include <thread>

#include <sys/stat.h>
#include <mox/classes/rest_examples.h>

#include "core/cache/partition.h"
#include "core/cache/response_cache.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "tarix/standin/model.h"
#include "tarix/standin/identity/accounts.h"
#include "tarix/switch.h"
#include "tests/documents.h"
#include "tests/core/patched_class.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

constexpr char json[] = R"({"request": {"restFormat": 2, "opcode": "EnumerateInstances", "restOperation": 16,
    "classname": "sample-container", "class": {"sample-container": {}}}})";
constexpr char xml[] = R"(<Request opcode="EnumerateInstances" restFormat="1" objectCount="1">
    <Class name="sample-container"><sample-container/></Class></Request>)";
constexpr char xmlFile[] = "/tmp/mox_cache/mox_cache.128.Zorvant_SampleContainer.xml.txt";

// The state of the class's data, and how often the provider has read them.
std::atomic<uint32_t> generation;
// Atomic because ManyCallersShareOneFile lets eight threads reach the provider. The count is also
// the value in the object, so two runs give different replies.
std::atomic<int> runs;
std::atomic<int> validatedIn; // the logical switch of the last validation

MOX_Result currentToken()
{
    // The token takes plain bytes, so one value is copied out of the atomic first.
    const uint32_t value = generation;
    return mox_setToken(0, &value, sizeof value);
}

class ResponseCacheTest : public ChassisTest {
protected:
    ResponseCacheTest()
    {
        session.flags = MOX_SESSION_REST;
        runs = 0;
        generation = 1;
        sample.operations.enumerateInstances = [](MOX_Session* own, const MOX_ClassId* id, const uint8_t* target,
                                                  MOX_InstanceList* out) {
            auto object = newObject(own, target, *id);
            set(own, *object, ZORVANT_SAMPLECONTAINER_SAMPLEUINT32_ID, ++runs);
            *out = listOf(std::move(object));
            return currentToken();
        };
        // After ++generation the four stored bytes differ from the current ones, and the failure
        // makes the cache ask the provider again.
        sample.operations.validateCache = [](MOX_Session*, const MOX_Token* token) {
            validatedIn = getMySwitch();
            const uint32_t value = generation;
            return memcmp(token->value, &value, sizeof value) == 0 ? success() : failure(0xff1005);
        };
        // The same number is in the name of xmlFile, so the two must change together.
        tarix::findSwitch(0)->fabricId = 128;
        EXPECT_EQ(mox_initCache(), 0);
    }

    MOX_Result ask(const char* document, MOX_AuthInfo* caller = nullptr)
    {
        return ask(document, session, reply, caller);
    }

    // Takes the session and the reply from outside, so that threads need not share those of the
    // fixture.
    MOX_Result ask(const char* document, MOX_Session& session, std::string& reply, MOX_AuthInfo* caller = nullptr)
    {
        const auto answer = replyTo(session, wwn, document, caller);
        reply = answer.reply;
        return answer.result;
    }

    PatchedClass sample{ZORVANT_SAMPLECONTAINER_ID};
    std::string reply;
};

TEST_F(ResponseCacheTest, AnswersUntilTheDataChange)
{
    for (const char* document : {xml, json}) {
        runs = 0;
        EXPECT_RESULT(ask(document), MOX_SUCCESS, "");
        const std::string first = reply;
        // The first request stored a reply with the value 1. This one returns the same text and
        // runs stays 1; after ++generation the provider writes 2.
        EXPECT_RESULT(ask(document), MOX_SUCCESS, "");
        EXPECT_EQ(reply, first);
        EXPECT_EQ(runs, 1);
        ++generation;
        ask(document);
        EXPECT_NE(reply, first);
        EXPECT_EQ(runs, 2);
    }
    struct stat status;
    ASSERT_EQ(stat(path(xmlFile).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0660u);
    MOX_Cleanup();
    EXPECT_FALSE(readFile(xmlFile));
}

TEST_F(ResponseCacheTest, OthersDoNotGetWhatIsNotTheirs)
{
    ask(xml);
    session.flags = MOX_SESSION_REST | MOX_SESSION_WRAP_IN_PARENT; // the same reply in another form
    ask(xml);
    EXPECT_EQ(runs, 2);
    session.flags = MOX_SESSION_REST | MOX_SESSION_ALL_FABRICS;
    session.fabricIds[0] = 128;
    ask(xml);
    EXPECT_EQ(runs, 3);

    session.flags = MOX_SESSION_JSON; // the front end has not checked the caller's rights
    MOX_AuthInfo guest = senderWith(role::unknown);
    // Asks once without a caller, so that a reply could already be stored when the guest sends the
    // same request. The guest must be refused all the same.
    ask(xml);
    EXPECT_RESULT(ask(xml, &guest), MOX_NOT_AUTHORIZED, "Authorization Error");
    EXPECT_LACKS(reply, "sample-uint32");
}

TEST_F(ResponseCacheTest, DamagedFilesAreReplaced)
{
    ask(xml);
    const std::string sound = *readFile(xmlFile);
    auto changed = [&](size_t offset, char byte) {
        std::string file = sound;
        file[offset] = byte;
        return file;
    };
    // A token's length counts four bytes besides its value, as the Token test shows (1020 bytes
    // give 1024), so a length of 4 means no value.
    const std::string damaged[] = {
        "",
        sound.substr(0, 19),
        sound.substr(0, 25),
        sound.substr(0, sound.size() - 1),
        sound + "x",
        changed(4, 0),     // no longer marked as compressed
        changed(11, 0x7f), // claims a reply of 2 GB
        changed(18, 4),    // claims a token without a value
        changed(19, 0x40), // claims a token longer than the file
        changed(30, '\0'), // damages the compressed data
    };
    for (const auto& file : damaged) {
        ASSERT_TRUE(writeFile(xmlFile, file));
        // With the count restarted, each new reply holds 1 again like the first one. The rewritten
        // file must therefore have the size of the sound one.
        runs = 0;
        EXPECT_RESULT(ask(xml), MOX_SUCCESS, "");
        EXPECT_EQ(runs, 1) << &file - damaged;
        EXPECT_EQ(readFile(xmlFile)->size(), sound.size());
    }
}

TEST_F(ResponseCacheTest, KeepsNoMoreThanItsLimits)
{
    MOX_Request request{};
    auto container = object(ZORVANT_SAMPLECONTAINER_ID);
    MOX_Instance* objects[] = {container.get(), nullptr};
    request.restFormat = MOX_REST_XML;
    request.op = {.opcode = MOX_OP_ENUMERATE_INSTANCES, .objects = {{}, objects, 1}};
    const auto cached = CachedReply::of(session, request, wwn);
    ASSERT_TRUE(cached);
    const auto token = currentToken();

    // The last byte stays zero, as the end of the text. Without its first 2000 bytes the text has
    // 1,999,000 and is stored; all 2,001,000 are too many, which also removes the older file and
    // raises an event.
    std::string large(2'001'000, '\0'); // does not compress
    std::generate(large.begin(), large.end() - 1, std::mt19937(1));
    cached->mox_cacheData(std::string_view(large).substr(2000), token);
    EXPECT_TRUE(readFile(xmlFile));
    cached->mox_cacheData(large, token);
    EXPECT_FALSE(readFile(xmlFile));
    ASSERT_EQ(tarix::journal(tarix::Event::Raised).size(), 1u);

    // An invented entry fills the partition's account almost completely, so that even five bytes
    // are refused and a second event is raised.
    currentPartition().cacheFiles.push_back({"/tmp/mox_cache/other", 29'999'990});
    cached->mox_cacheData({"text", 5}, token);
    EXPECT_FALSE(readFile(xmlFile));
    EXPECT_EQ(tarix::journal(tarix::Event::Raised).size(), 2u);

    EXPECT_FALSE(CachedReply::of(session, request, otherWwn));
    session.flags |= MOX_SESSION_STREAM;
    EXPECT_FALSE(CachedReply::of(session, request, wwn));
}

TEST_F(ResponseCacheTest, ChassisClassesHaveOneFileForAllSwitches)
{
    tarix::createSwitch(3, 33).wwn = {0x10, 0, 0, 0, 0, 0, 0, 3};
    tarix::model().part<tarix::Accounts>().chassisClasses.insert("Zorvant_SampleContainer");
    ask(xml);
    enter(3);
    // The fixture's call came before switch 3 existed.
    mox_initCache();
    // No switch has this number, so the check below cannot pass on a value left from before.
    validatedIn = -1;
    ask(xml);
    // The validation runs in switch 0 although the caller is in switch 3, and the caller must be
    // back in its own switch afterwards.
    EXPECT_EQ(validatedIn, 0);
    EXPECT_EQ(getMySwitch(), 3);
    EXPECT_EQ(runs, 1);
}

TEST_F(ResponseCacheTest, ManyCallersShareOneFile)
{
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            MOX_Session own = session;
            std::string answered;
            for (int turn = 0; turn < 20; ++turn) {
                EXPECT_EQ(ask(xml, own, answered).code, MOX_SUCCESS);
                EXPECT_TRUE(answered.ends_with("</Response>\n")) << answered;
                // True in turns 0, 4, 8, 12 and 16, so the data change 40 times in all while other
                // threads read and replace the file.
                generation += turn % 4 == 0;
            }
        });
    for (auto& thread : threads)
        thread.join();
    runs = 0;
    ask(xml);
    ask(xml);
    // The first request may find a stale file and run the provider once; the second must then be
    // answered from the cache.
    EXPECT_LE(runs, 1);
}

TEST(Token, HoldsUpTo1020Bytes)
{
    const std::string value(1021, 'v');
    auto lengthFor = [&](const char* text, int32_t length) {
        const auto result = mox_setToken(7, text, length);
        MOX_Token token;
        // The token travels in the bytes of the result's text, so it is copied out before its
        // length is read.
        memcpy(&token, result.text, sizeof token);
        return token.length;
    };
    EXPECT_EQ(lengthFor(value.data(), 1020), 1024);
    EXPECT_EQ(lengthFor(value.data(), 1021), 0);
    EXPECT_EQ(lengthFor(nullptr, 5), 0);
}

} // namespace
