// Writes a JSON document, indented by one blank for each level.
#pragma once

#include <vector>

#include "codecs/rest/markup.h"
#include "core/streams/text_buffer.h"

namespace mox {

// Values that JSON cannot express are left out.
class JsonWriter final : public Markup {
public:
    JsonWriter() : Markup(false) {}

    void openObject(std::string_view name) override;
    void closeObject() override { close('}'); }
    void attribute(std::string_view, std::string_view) override {}
    void openList(std::string_view name) override;
    void closeList() override { close(']'); }
    void value(std::string_view name, const Scalar&) override;

    // Returns the document. Every object and list must be closed.
    TextBuffer& finish();

private:
    void beginMember(std::string_view name);
    void beginLine();
    void close(char bracket);
    bool append(const Scalar&);

    struct Level {
        bool isList;
        bool isEmpty;
    };

    TextBuffer document{"{"};
    std::vector<Level> open = {{false, true}};
};

} // namespace mox
