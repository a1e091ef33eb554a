// Writes an XML document, indented by two blanks for each level.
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
    // Writes the content of the element just opened, which then cannot have children.
    void content(std::string_view text);

    // Returns the document. Every element must be closed.
    TextBuffer& finish();

private:
    void endStartTag();
    void beginLine();

    struct Element {
        size_t name; // position in the document
        size_t nameLength;
    };

    TextBuffer document{"<?xml version=\"1.0\"?>"};
    std::vector<Element> open;
    bool inStartTag = false;
    bool hasContent = false;
    std::string buffer;
};

} // namespace mox
