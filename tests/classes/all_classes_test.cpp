// Reads every class on every preset, in every form of document, and checks what must hold for all of them. Leaks are
// found by the sanitizer.
#include <jansson.h>
#include <libxml/parser.h>

#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {
namespace {

struct Way {
    const char* name;
    Form form;
    uint32_t flags;
};

constexpr Way ways[] = {
    {"PlainXml", Form::PlainXml, 0},
    {"RestXml", Form::RestXml, MOX_SESSION_REST},
    {"RestXmlStreamed", Form::RestXml, MOX_SESSION_REST | MOX_SESSION_STREAM},
    {"Json", Form::Json, MOX_SESSION_REST | MOX_SESSION_JSON},
    {"JsonStreamed", Form::Json, MOX_SESSION_REST | MOX_SESSION_JSON | MOX_SESSION_STREAM},
};

bool parses(const std::string& reply, Form form)
{
    if (form == Form::Json) {
        json_t* document = json_loads(reply.c_str(), 0, nullptr);
        const bool parsed = document;
        json_decref(document);
        return parsed;
    }
    xmlDoc* document = xmlReadMemory(reply.data(), static_cast<int>(reply.size()), nullptr, nullptr, XML_PARSE_NONET);
    const bool parsed = document;
    xmlFreeDoc(document);
    return parsed;
}

// Whether a secret property of the class has a value anywhere in the reply.
bool showsSecret(const std::string& reply, const MOX_PropertyDesc& secret, Form form)
{
    const std::string leaf = secret.restName;
    const auto start = form == Form::PlainXml ? "<Property name=\"" + std::string(secret.name) + '"'
                       : form == Form::Json   ? '"' + leaf + "\":"
                                              : '<' + leaf + '>';
    for (size_t place = 0; (place = reply.find(start, place)) != reply.npos;) {
        place += start.size();
        if (form == Form::PlainXml) {
            const auto value = reply.find("<Value>", place);
            if (value < reply.find("<Property", place) && reply[value + strlen("<Value>")] != '<')
                return true;
        } else if (form == Form::Json) {
            const auto value = reply.substr(reply.find_first_not_of(' ', place), 2);
            if (value[0] == '"' && value != "\"\"")
                return true;
        } else if (reply[place] != '<') {
            return true;
        }
    }
    return false;
}

ptrdiff_t dumpsAskedFor()
{
    return std::ranges::count_if(tarix::journal(tarix::Event::Sent),
                                 [](const std::string& message) { return message.starts_with("wyrdc "); });
}

class AllClasses : public SwitchTest, public ::testing::WithParamInterface<std::tuple<tarix::Preset, Way>> {
protected:
    AllClasses() : SwitchTest(std::get<0>(GetParam()))
    {
        copyText(session.appName, "moxd"); // keeps the library from using the daemon
    }

    void read(const MOX_ClassEntry& entry, const Way& way, const char* opcode)
    {
        SCOPED_TRACE(std::string(opcode) + " of " + entry.classId->name);
        session.flags = way.flags;
        const auto earlierDumps = dumpsAskedFor();
        const auto [result, reply] = answerTo(session, wwn, requestFor(entry, way.form, opcode));
        if (reply.empty()) {
            EXPECT_NE(result.code, MOX_SUCCESS);
            return;
        }
        ++replies;
        // The statistics daemon does not know which form the request had, and always writes JSON.
        const bool isDump = way.flags != 0 && dumpsAskedFor() > earlierDumps && reply.starts_with('{');
        EXPECT_TRUE(parses(reply, isDump ? Form::Json : way.form)) << reply.substr(0, 2000);
        EXPECT_LACKS(reply, "-Pass1") << "a password of the preset";
        for (const auto& property : std::span(entry.properties, *entry.numProperties)) {
            if (property.id && property.id->secret) {
                EXPECT_FALSE(showsSecret(reply, *property.id, way.form)) << property.id->name;
            }
        }
    }

    int replies = 0;
};

TEST_P(AllClasses, AnswerReadsWithDocumentsThatParseAndHoldNoSecret)
{
    const auto& way = std::get<1>(GetParam());
    for (const auto& entry : std::span(classes, num_classes)) {
        if (way.form != Form::PlainXml && !entry.restExposed)
            continue;
        if (entry.operations->enumerateInstances)
            read(entry, way, "EnumerateInstances");
        if (entry.operations->enumerateInstanceKeys)
            read(entry, way, "EnumerateInstanceKeys");
        if (entry.operations->get)
            read(entry, way, "GetInstance");
    }
    EXPECT_GT(replies, 0);
}

INSTANTIATE_TEST_SUITE_P(OnEveryPreset, AllClasses,
                         ::testing::Combine(::testing::ValuesIn(tarix::allPresets()), ::testing::ValuesIn(ways)),
                         [](const auto& info) {
                             std::string name = tarix::presetName(std::get<0>(info.param));
                             std::erase(name, '-');
                             return name + '_' + std::get<1>(info.param).name;
                         });

} // namespace
} // namespace mox::test
