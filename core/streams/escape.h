// Texts as XML and JSON write them. What is no UTF-8, and characters that XML does not have, become ".".
// Only the writers of documents escape, each text once: providers store and answer texts as they are.
#pragma once

#include <string>
#include <string_view>

#include "core/streams/text_buffer.h"

namespace mox {

// Element content.
void appendXmlText(TextBuffer& out, std::string_view text);

// An attribute's value, without its quotes.
void appendXmlAttribute(TextBuffer& out, std::string_view text);

inline void appendXmlAttribute(std::string& out, std::string_view text)
{
    TextBuffer value;
    appendXmlAttribute(value, text);
    out += value.view();
}

// An element's name: what cannot stand in one becomes "_".
void appendXmlName(TextBuffer& out, std::string_view name);

// A string with its quotes.
void appendJsonString(TextBuffer& out, std::string_view text);

// The text with "." for what cannot stand in a document.
std::string readable(std::string_view text);

} // namespace mox
