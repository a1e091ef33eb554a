// Makes request documents from the class table, and sends them through the library as a front end does.
#pragma once

#include <cstdlib>
#include <span>
#include <stdexcept>
#include <string>

#include <mox/api.h>

#include "platform/session.h"

namespace mox::test {

enum class Form { PlainXml, RestXml, Json };

// Makes a request with one object of the class. The content must already be in the request's form.
inline std::string requestFor(const MOX_ClassEntry& entry, Form form, const std::string& opcode,
                              const std::string& content = "", const std::string& method = "")
{
    const std::string name = form == Form::PlainXml ? entry.classId->name : entry.classId->restName;
    if (form == Form::Json)
        return R"({"request": {"restFormat": 2, "restOperation": 16, "opcode": ")" + opcode +
               (method.empty() ? "" : R"(", "opname": ")" + method) + R"(", "classname": ")" + name +
               R"(", "class": {")" + name + "\": {" + content + "}}}}";
    const auto start =
        R"(<Request objectCount="1" opcode=")" + opcode + (method.empty() ? "" : R"(" opname=")" + method) + '"';
    if (form == Form::RestXml)
        return start + R"( restFormat="1" restOperation="16"><Class name=")" + name + "\"><" + name + '>' + content +
               "</" + name + "></Class></Request>";
    size_t count = 0;
    for (size_t place = 0; (place = content.find("<Property ", place)) != content.npos; ++place)
        ++count;
    return start + "><Class name=\"" + name + R"(" majorVersion="1" minorVersion="3" propertyCount=")" +
           std::to_string(count) + "\">" + content + "</Class></Request>";
}

struct Answer {
    MOX_Result result;
    std::string reply;

    // The reply, or the text of the result if there is none.
    std::string text() const { return reply.empty() ? result.text : reply; }
};

// Reads and removes the file that a streamed enumeration of this thread has written. Returns "" when there is none.
inline std::string takeStreamedReply()
{
    std::string reply;
    for (const bool isRest : {false, true}) {
        int32_t length = 0;
        char* text = get_file_response(ResponseFile(isRest).name, &length);
        reply += text ? text : "";
        free(text);
    }
    return reply;
}

// Sends a document in JSON or XML, and returns what the handler does. A missing sender counts as an administrator.
inline Answer replyTo(MOX_Session& session, const uint8_t* wwn, const std::string& document,
                      MOX_AuthInfo* sender = nullptr)
{
    const bool isJson = document.starts_with('{');
    MOX_RequestAttributes attributes{};
    if (document.find(R"("type": "async")") != document.npos) // front ends read this themselves
        attributes.type = MOX_REQUEST_ASYNC;
    char* reply = nullptr;
    int32_t length = 0;
    int32_t opcode = MOX_OP_NONE;
    const auto handler = isJson ? mox_jsonHandler : mox_xmlHandler;
    Answer answer{handler(&session, document.c_str(), static_cast<int32_t>(document.size()), &reply, &length, wwn,
                          sender, &opcode, isJson ? &attributes : nullptr),
                  {}};
    answer.reply = reply ? reply : "";
    for (char* owned : {reply, attributes.responseUrl, attributes.className, attributes.opname})
        free(owned);
    if (length != (reply ? static_cast<int32_t>(answer.reply.size()) + 1 : 0))
        throw std::length_error("The length of the reply is not " + std::to_string(length));
    return answer;
}

// The same, but the answer of a streamed enumeration is the response file.
inline Answer answerTo(MOX_Session& session, const uint8_t* wwn, const std::string& document,
                       MOX_AuthInfo* sender = nullptr)
{
    auto answer = replyTo(session, wwn, document, sender);
    if (const auto streamed = takeStreamedReply(); !streamed.empty())
        answer.reply = streamed;
    return answer;
}

} // namespace mox::test
