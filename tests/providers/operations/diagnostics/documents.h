// Request documents for methods, and checks of their replies.
#pragma once

#include "tests/fixture.h"

namespace mox::test {

using Texts = std::vector<std::string>;

inline std::string given(const std::string& name, const std::string& value, const std::string& type = "string")
{
    return "<Property name='" + name + "' type='" + type + "'><Value>" + value + "</Value></Property>";
}

inline std::string givenMaps(const std::string& name, const std::vector<MapEntry>& entries,
                             const std::string& type = "valuemap_array")
{
    auto text = "<Property name='" + name + "' type='" + type + "' itemCount='" + std::to_string(entries.size()) + "'>";
    for (const auto& entry : entries)
        text += "<Value mapId='" + entry.id + "'>" + entry.value + "</Value>";
    return text + "</Property>";
}

// Whether a text contains the parts in this order.
inline ::testing::AssertionResult holds(const std::string& text, const Texts& parts)
{
    size_t place = 0;
    for (const auto& part : parts) {
        place = text.find(part, place);
        if (place == text.npos)
            return ::testing::AssertionFailure() << "no " << part << " in " << text;
        place += part.size();
    }
    return ::testing::AssertionSuccess();
}

inline ::testing::AssertionResult lacks(const std::string& text, const std::string& part)
{
    return text.find(part) == text.npos ? ::testing::AssertionSuccess() : ::testing::AssertionFailure() << text;
}

class Documents : public SwitchTest {
protected:
    using SwitchTest::SwitchTest;

    // Whether a request is named by its opcode. Otherwise it has the name of a method.
    static bool isOpcode(const std::string& name) { return name.find("Instance") != name.npos; }

    std::string xml(const std::string& request, const std::string& className, const Texts& objects)
    {
        session.flags = 0;
        auto text = (isOpcode(request) ? "<Request opcode='" : "<Request opcode='Extrinsic' opname='") + request +
                    "' objectCount='" + std::to_string(objects.size()) + "'>";
        for (const auto& properties : objects) {
            int count = 0;
            for (size_t place = 0; (place = properties.find("<Property", place)) != properties.npos; ++place)
                ++count;
            text += "<Class name='Zorvant_" + className + "' majorVersion='1' minorVersion='3' propertyCount='" +
                    std::to_string(count) + "'>" + properties + "</Class>";
        }
        return send(text + "</Request>");
    }

    // Sends a JSON request and returns the reply without white space between its values. Single quotes stand for double
    // ones in both.
    std::string json(const std::string& request, const std::string& resource, const std::string& objects)
    {
        auto text = "{'request': {'restFormat': 2, 'restOperation': 16, " +
                    std::string(isOpcode(request) ? "'opcode': '" : "'opcode': 'Extrinsic', 'opname': '") + request +
                    "', 'classname': '" + resource + "', 'class': {'" + resource + "': " + objects + "}}}";
        std::ranges::replace(text, '\'', '"');
        std::string reply;
        for (bool inText = false; const char c : send(text)) {
            inText ^= c == '"';
            if (inText || !isspace(c))
                reply += c == '"' ? '\'' : c;
        }
        return reply;
    }

    static Texts sent() { return tarix::journal(tarix::Event::Sent); }
};

class ChassisDocuments : public Documents {
protected:
    ChassisDocuments() : Documents(tarix::Preset::Chassis) {}
};

} // namespace mox::test
