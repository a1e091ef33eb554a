// An XML document as it grows, two blanks a level.
#pragma once

#include <string>
#include <vector>

#include "codecs/rest/markup.h"
#include "core/streams/text_buffer.h"

namespace mox {

class XmlWriter final : public Markup {
public:
    XmlWriter() : Markup(true) {}

    void openObject(std::string_view name) override;
    void closeObject() override;
    void attribute(std::string_view name, std::string_view text) override;
    void openList(std::string_view) override {}
    void closeList() override {}
    void value(std::string_view name, const Scalar&) override;

    void attribute(std::string_view name, int32_t number) { attribute(name, std::to_string(number)); }
    // The content of the element just opened, which then has no children.
    void content(std::string_view text);

    // The document, when every element is closed.
    TextBuffer& finish();

private:
    void endStartTag();
    void beginLine();

    struct Element {
        size_t name; // where it stands in the document
        size_t nameLength;
    };

    TextBuffer document{"<?xml version=\"1.0\"?>"};
    std::vector<Element> open;
    bool inStartTag = false;
    bool hasContent = false;
    std::string buffer;
};

} // namespace mox
