// Takes the credentials out of a document. Both parts are written anew from what the parser has read: the
// bytes of a document say little about its elements, since it may name an encoding of its own.
#include <cstring>

#include "codecs/xml/xml_reader.h"
#include "core/requests/document_user.h"
#include "core/streams/escape.h"

namespace mox {
namespace {

// What is left of a malformed name would be read as another name the next time. No reader asks for these.
bool readsBackTheSame(const char* name)
{
    return !strchr(name, ':') && strcmp(name, "xmlns") != 0;
}

void writeStart(std::string& out, const XmlElement& element)
{
    out.append("<").append(element.name);
    for (const auto& [name, value] : element.attributes) {
        if (!readsBackTheSame(name) || element.attribute(name) != value) // of two with one name the first counts
            continue;
        out.append(" ").append(name).append("=\"");
        appendXmlAttribute(out, value);
        out += '"';
    }
    out += '>';
    if (element.text)
        appendXmlAttribute(out, element.text); // keeps every line end as it is
}

void writeEnd(std::string& out, const XmlElement& element)
{
    out.append("</").append(element.name) += '>';
}

void write(std::string& out, const XmlElement& element)
{
    if (!readsBackTheSame(element.name))
        return;
    writeStart(out, element);
    for (auto* child = element.firstChild; child; child = child->next)
        write(out, *child);
    writeEnd(out, element);
}

} // namespace

SplitDocument splitCredentials(std::string_view document)
{
    const XmlDocument xml(document.data(), static_cast<int32_t>(document.size()));
    SplitDocument parts;
    writeStart(parts.content, xml.root());
    for (auto* child = xml.root().firstChild; child; child = child->next)
        write(child->isNamed("Authentication") ? parts.credentials : parts.content, *child);
    writeEnd(parts.content, xml.root());
    return parts;
}

} // namespace mox
