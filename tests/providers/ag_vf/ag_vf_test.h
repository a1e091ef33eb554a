// Sends requests like REST clients and older clients, and returns the replies.
#pragma once

#include <jansson.h>

#include "core/kit/list_values.h"
#include "platform/system/settle.h"
#include "platform/text/comma_lists.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {

using Texts = std::vector<std::string>;
using Objects = std::unique_ptr<MOX_Instance*, decltype(&freeList)>;

// A change, and the text that its reply must contain.
struct Refusal {
    const char* opcode;
    std::string content;
    const char* error;
};

class AgVfTest : public SwitchTest {
protected:
    explicit AgVfTest(tarix::Preset preset) : SwitchTest(preset)
    {
        settleAtOnce();
        copyText(session.appName, "moxd"); // keeps requests from being passed to the daemon
    }

    // Sends a REST request. Returns the JSON reply without blanks and with ' in place of ", or the text of the result
    // when there is no reply.
    std::string rest(const MOX_ClassId& id, const std::string& opcode, std::string content = "")
    {
        std::ranges::replace(content, '\'', '"');
        auto asking = session;
        asking.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
        const auto [result, reply] =
            answerTo(asking, wwn, requestFor(classByName(id.name)->entry, Form::Json, opcode, content));
        json_t* document = json_loads(reply.c_str(), 0, nullptr);
        char* compact = json_dumps(document, JSON_COMPACT);
        std::string text = compact ? compact : reply;
        free(compact);
        json_decref(document);
        std::ranges::replace(text, '"', '\'');
        return failed(result) ? text + " error: " + result.text : text;
    }

    void change(const MOX_ClassId& id, const std::string& opcode, const std::string& content)
    {
        const auto reply = rest(id, opcode, content);
        EXPECT_EQ(reply.find("error"), reply.npos) << content << '\n' << reply;
    }

    // Expects each change to be refused, and the objects of the class to stay the same.
    void expectRefusals(const MOX_ClassId& id, std::initializer_list<Refusal> refusals)
    {
        const auto before = rest(id, "EnumerateInstances");
        for (const auto& [opcode, content, error] : refusals) {
            EXPECT_PRED_FORMAT2(testing::IsSubstring, error, rest(id, opcode, content)) << content;
            EXPECT_EQ(rest(id, "EnumerateInstances"), before) << content;
        }
    }

    InstancePtr keyed(const MOX_ClassId& id, const MOX_PropertyDesc& key, const auto& value)
    {
        auto made = object(id);
        set(&session, *made, key, value);
        return made;
    }

    InstancePtr read(InstancePtr made)
    {
        EXPECT_RESULT(MOX_AddAllProperties(&session, made.get()), 0, "");
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, made.get()), 0, "");
        return made;
    }

    Objects all(const MOX_ClassId& id)
    {
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, &id, wwn, &list), 0, "");
        return {list, freeList};
    }
};

} // namespace mox::test
