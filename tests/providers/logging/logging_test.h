// Requests to the logging classes, as a REST front end makes them.
#pragma once

#include <jansson.h>

#include <map>

#include "platform/system/settle.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {

template <typename Base = SwitchTest>
class LoggingTest : public Base {
protected:
    using Row = std::map<std::string, std::string>; // lists and numbers as JSON

    LoggingTest() { settleAtOnce(); }

    // Runs a request. Returns the reply, or the text of the result if there is none.
    std::string rest(const std::string& opcode, const char* resource, const std::string& leaves = "")
    {
        MOX_ClassId id{};
        copyText(id.restName, resource);
        MOX_ClassEntry entry{};
        entry.classId = &id;
        const bool lists = opcode == "EnumerateInstances";
        this->session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | (lists ? uint32_t{MOX_SESSION_STREAM} : 0);
        const auto answer = answerTo(this->session, this->wwn, requestFor(entry, Form::Json, opcode, leaves));
        this->session.flags = 0;
        return answer.reply + (failed(answer.result) ? answer.result.text : "");
    }

    // Makes a change. Returns an empty text on success, otherwise the reply.
    std::string change(const char* resource, const std::string& leaves, const char* opcode = "SetInstance")
    {
        const auto reply = rest(opcode, resource, leaves);
        return reply.starts_with('{') && reply.find("\"error") == reply.npos ? "" : reply;
    }

    std::vector<Row> list(const char* resource, const char* opcode = "EnumerateInstances", const std::string& key = "")
    {
        const auto reply = rest(opcode, resource, key);
        json_t* document = json_loads(reply.c_str(), 0, nullptr);
        json_t* found = json_object_get(json_object_get(document, "Response"), resource);
        EXPECT_TRUE(found) << reply;
        std::vector<Row> rows;
        if (json_is_object(found))
            rows.push_back(rowOf(found));
        for (size_t i = 0; i < json_array_size(found); ++i)
            rows.push_back(rowOf(json_array_get(found, i)));
        json_decref(document);
        return rows;
    }

    Row read(const char* resource, const std::string& key) { return list(resource, "GetInstance", key).at(0); }

private:
    static Row rowOf(json_t* object)
    {
        Row row;
        const char* name;
        json_t* value;
        json_object_foreach(object, name, value)
        {
            char* text = json_dumps(value, JSON_COMPACT | JSON_ENCODE_ANY);
            row[name] = json_is_string(value) ? json_string_value(value) : text;
            free(text);
        }
        return row;
    }
};

} // namespace mox::test
