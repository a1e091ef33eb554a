#include "codecs/xml/xml_writer.h"

#include <utility>

#include "core/streams/escape.h"

namespace mox {

namespace {
constexpr int restDecimals = 2;
}

void XmlWriter::openObject(std::string_view name)
{
    endStartTag();
    beginLine();
    document += '<';
    const size_t start = document.size();
    appendXmlName(document, name);
    open.push_back({start, document.size() - start});
    inStartTag = true;
}

void XmlWriter::attribute(std::string_view name, std::string_view text)
{
    document.append(" ").append(name).append("=\"");
    appendXmlAttribute(document, text);
    document += '"';
}

void XmlWriter::content(std::string_view text)
{
    if (text.empty())
        return;
    endStartTag();
    appendXmlText(document, text);
    hasContent = true;
}

void XmlWriter::closeObject()
{
    const auto element = open.back();
    open.pop_back();
    if (inStartTag) {
        document += "/>";
        inStartTag = false;
        return;
    }
    if (!std::exchange(hasContent, false))
        beginLine();
    document += "</";
    document.repeat(element.name, element.nameLength) += '>';
}

void XmlWriter::value(std::string_view name, const Scalar& scalar)
{
    if (scalar.isNoNumber())
        return;
    openObject(name);
    content(xmlText(scalar, restDecimals, buffer));
    closeObject();
}

TextBuffer& XmlWriter::finish()
{
    document += '\n';
    return document;
}

void XmlWriter::endStartTag()
{
    if (std::exchange(inStartTag, false))
        document += '>';
}

void XmlWriter::beginLine()
{
    document += '\n';
    document.append(2 * open.size(), ' ');
}

} // namespace mox
