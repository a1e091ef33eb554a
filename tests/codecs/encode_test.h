// Encodes objects as the request handlers do.
#pragma once

#include <string>
#include <vector>

#include "core/requests/operations.h"
#include "tests/fixture.h"

namespace mox::test {

struct Document {
    MOX_Result result;
    std::string text;
};

class EncodeTest : public SwitchTest {
protected:
    Document encode(MOX_Request& request)
    {
        char* text = nullptr;
        int32_t length = 0;
        // Only JSON has an encoder of its own; plain and REST XML both go to MOX_EncodeXML.
        const auto encoder = request.restFormat == MOX_REST_JSON ? MOX_EncodeJSON : MOX_EncodeXML;
        Document document{encoder(&session, &text, &length, &request), text ? text : ""};
        // The length counts the terminating null, so "abc" gives 4, and it must be 0 when the
        // encoder sets no text.
        EXPECT_EQ(length, text ? static_cast<int32_t>(document.text.size()) + 1 : 0);
        free(text);
        return document;
    }

    Document reply(MOX_RestFormat format, const std::vector<MOX_Instance*>& objects, int32_t opcode = MOX_OP_GET)
    {
        // The null is added to a copy and left out of the count: two objects make three pointers
        // and a count of 2.
        auto list = objects;
        list.push_back(nullptr);
        auto request = mox_CreateRequest(opcode, list.data(), static_cast<int32_t>(objects.size()));
        request.replyMarker = 1;
        request.restFormat = format;
        return encode(request);
    }
};

// Returns the text between the first "before" and the last "after".
inline std::string between(const std::string& text, const std::string& before, const std::string& after)
{
    const size_t start = text.find(before);
    const size_t end = text.rfind(after);
    // The last check catches marks that overlap: in "ab", the mark "ab" ends at 2, but the last
    // "b" stands at 1.
    if (start == text.npos || end == text.npos || end < start + before.size())
        return "not between: " + text;
    return text.substr(start + before.size(), end - start - before.size());
}

} // namespace mox::test
