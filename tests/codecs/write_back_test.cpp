// What a read shows of any class, a change may say again.
#include <gtest/gtest.h>

#include <set>

#include <jansson.h>
#include <libxml/parser.h>
#include <libxml/tree.h>

#include "tests/codecs/decode_support.h"
#include "tests/documents.h"

using namespace mox;
using namespace mox::test;

namespace {

// Reads the registered classes in one document form, cuts the replies into their properties or
// leaves, and offers these again in SetInstance documents. A test walks the class table, read()
// fetches the reply text and expectTaken() builds and decodes the change. The set of tried leaves
// skips repeats, and its size shows at the end that there was something to try. The suite runs
// once for each preset, which the constructor hands to the base class.
class WriteBackTest : public DecodeTest, public ::testing::WithParamInterface<tarix::Preset> {
protected:
    WriteBackTest() : DecodeTest(GetParam())
    {
        copyText(session.appName, "moxd"); // nothing is handed on to the daemon
    }

    std::string read(const MOX_ClassEntry& entry, Form form, uint32_t flags)
    {
        // The empty text counts as "nothing to try": neither parser finds a root in it, so the
        // loops over the reply do not run and the class is passed over without a failure.
        if ((form != Form::PlainXml && !entry.restExposed) ||
            !(entry.operations->get || entry.operations->enumerateInstances))
            return {};
        session.flags = flags;
        const char* opcode = entry.operations->enumerateInstances ? "EnumerateInstances" : "GetInstance";
        return answerTo(session, wwn, requestFor(entry, form, opcode), form == Form::Json).reply;
    }

    // Leaves that are only read are refused with a code of their own.
    void expectTaken(const MOX_ClassEntry& entry, Form form, const std::string& leaf)
    {
        // The key holds the leaf with its value, so another value of the same leaf is tried again,
        // while an identical leaf from a second object is not.
        if (!tried.insert(entry.classId->name + leaf).second)
            return;
        const auto document = requestFor(entry, form, "SetInstance", leaf);
        const auto result = form == Form::Json ? decodeJson(document) : decodeXml(document);
        EXPECT_NE(result.code, MOX_INVALID_PARAMETER) << document;
    }

    // The properties of the objects in a reply, or their leaves.
    void tryXml(Form form, uint32_t flags)
    {
        for (const auto& entry : std::span(classes, num_classes)) {
            const auto document = read(entry, form, flags);
            xmlDoc* reply = xmlReadMemory(document.data(), static_cast<int>(document.size()), nullptr, nullptr, 0);
            auto* root = reply ? xmlDocGetRootElement(reply) : nullptr;
            const bool isAnswer = root && xmlStrcmp(root->name, BAD_CAST "Response") == 0;
            for (auto* object = isAnswer ? xmlFirstElementChild(root) : nullptr; object;
                 object = xmlNextElementSibling(object)) {
                for (auto* leaf = xmlFirstElementChild(object); leaf; leaf = xmlNextElementSibling(leaf)) {
                    // The dump keeps tags, attributes and nested elements, so a leaf with children
                    // goes back whole.
                    xmlBuffer* text = xmlBufferCreate();
                    xmlNodeDump(text, reply, leaf, 0, 0);
                    expectTaken(entry, form, reinterpret_cast<const char*>(xmlBufferContent(text)));
                    xmlBufferFree(text);
                }
            }
            xmlFreeDoc(reply);
        }
        // Without this floor, a run in which the reads gave nothing would pass with no leaf tried.
        EXPECT_GT(tried.size(), 1000u);
    }

    std::set<std::string> tried;
};

TEST_P(WriteBackTest, PlainXml)
{
    tryXml(Form::PlainXml, 0);
}

TEST_P(WriteBackTest, RestXml)
{
    tryXml(Form::RestXml, MOX_SESSION_REST);
}

TEST_P(WriteBackTest, Json)
{
    for (const auto& entry : std::span(classes, num_classes)) {
        json_t* reply = json_loads(read(entry, Form::Json, MOX_SESSION_REST | MOX_SESSION_JSON).c_str(), 0, nullptr);
        json_t* found = json_object_get(json_object_get(reply, "Response"), entry.classId->restName);
        // Anything but an array gets one pass. If it is null, as after a failed parse, the inner
        // loop finds no members.
        for (size_t i = 0; i < (json_is_array(found) ? json_array_size(found) : 1); ++i) {
            const char* name;
            json_t* value;
            json_object_foreach(json_is_array(found) ? json_array_get(found, i) : found, name, value)
            {
                // Without JSON_ENCODE_ANY jansson encodes only arrays and objects and returns null
                // for a plain string or number.
                char* text = json_dumps(value, JSON_ENCODE_ANY);
                expectTaken(entry, Form::Json, '"' + std::string(name) + "\": " + text);
                free(text);
            }
        }
        // The other pointers are borrowed from this tree and must not be released themselves.
        json_decref(reply);
    }
    EXPECT_GT(tried.size(), 1000u);
}

INSTANTIATE_TEST_SUITE_P(OnEveryPreset, WriteBackTest, ::testing::ValuesIn(tarix::allPresets()), [](const auto& info) {
    std::string name = tarix::presetName(info.param);
    // googletest accepts only letters, digits and underscores here, so a-b becomes ab.
    std::erase(name, '-');
    return name;
});

} // namespace
