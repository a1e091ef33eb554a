// Separates the credentials from the rest of a document. Both parts are written again from what the parser has read,
// since the encoding that a document names can hide its elements from a search in its bytes.
#include <cstring>

#include "codecs/xml/xml_reader.h"
#include "core/requests/document_user.h"
#include "core/streams/escape.h"

namespace mox {
namespace {

// Whether a name will be read again as the same name. Names with a namespace may not, and no reader asks for those.
bool readsBackTheSame(const char* name)
{
    return !strchr(name, ':') && strcmp(name, "xmlns") != 0;
}

void writeStart(std::string& out, const XmlElement& element)
{
    out.append("<").append(element.name);
    for (const auto& [name, value] : element.attributes) {
        if (!readsBackTheSame(name) || element.attribute(name) != value) // only the first of a name counts
            continue;
        out.append(" ").append(name).append("=\"");
        appendXmlAttribute(out, value);
        out += '"';
    }
    out += '>';
    if (element.text)
        appendXmlAttribute(out, element.text); // this also keeps the line ends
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
