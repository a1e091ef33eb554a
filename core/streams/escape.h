// Writes texts for XML and JSON. Bytes that are not UTF-8, and characters that XML does not allow, become ".". Only the
// writers of documents escape, each text once: providers store and return texts as they are.
#pragma once

#include <string>
#include <string_view>

#include "core/streams/text_buffer.h"

namespace mox {

// Writes the content of an element.
void appendXmlText(TextBuffer& out, std::string_view text);

// Writes the value of an attribute, without its quotes.
void appendXmlAttribute(TextBuffer& out, std::string_view text);

inline void appendXmlAttribute(std::string& out, std::string_view text)
{
    TextBuffer value;
    appendXmlAttribute(value, text);
    out += value.view();
}

// Writes the name of an element. Characters that a name cannot have become "_".
void appendXmlName(TextBuffer& out, std::string_view name);

// Writes a string with its quotes.
void appendJsonString(TextBuffer& out, std::string_view text);

// Returns the text with "." in place of what a document cannot hold.
std::string readable(std::string_view text);

} // namespace mox
