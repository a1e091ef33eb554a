#include "codecs/xml_reader.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>

#include <libxml/parser.h>

#include "core/class_table.h"
#include "core/result.h"

namespace mox {
namespace {

constexpr int parserOptions =
    XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_NOCDATA | XML_PARSE_COMPACT;

// The parser compares every attribute of an element with every other one.
constexpr int attributeLimit = 500;

// The text on its way to the parser.
struct Source {
    xmlParserCtxt& parser;
    const char* text;
    int32_t left;
    XmlExtent extent;
    const char* fault = nullptr; // one that the parser itself does not mind
};

bool hasReachedObjects(const xmlParserCtxt& parser)
{
    auto* root = parser.myDoc && parser.wellFormed ? xmlDocGetRootElement(parser.myDoc) : nullptr;
    const auto* last = root ? xmlLastElementChild(root) : nullptr;
    return last && isNamed(last, "Class");
}

int readSource(void* context, char* out, int size)
{
    auto& source = *static_cast<Source*>(context);
    if (source.parser.maxatts > 10 * attributeLimit || source.parser.nsNr > 2 * attributeLimit) {
        source.fault = "too many attributes";
        return -1;
    }
    if (source.extent == XmlExtent::UpToObjects && hasReachedObjects(source.parser)) {
        source.parser.recovery = 1; // keeps what is there although the end is missing
        return 0;
    }
    size = std::min(size, source.left);
    memcpy(out, source.text, size);
    source.text += size;
    source.left -= size;
    return size;
}

void refuseDocumentType(void* context, const xmlChar*, const xmlChar*, const xmlChar*)
{
    auto* parser = static_cast<xmlParserCtxt*>(context);
    static_cast<Source*>(parser->_private)->fault = "document types are not accepted";
    xmlStopParser(parser);
}

bool isText(const xmlNode* node)
{
    return node->type == XML_TEXT_NODE;
}

const char* contentOf(const xmlNode* text)
{
    return reinterpret_cast<const char*>(text->content);
}

} // namespace

XmlDocument::XmlDocument(const char* text, int32_t length, XmlExtent extent)
{
    const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
    if (!parser)
        throw std::bad_alloc();
    Source source{*parser, text, std::max(length, 0), extent};
    parser->_private = &source;
    parser->sax->comment = nullptr;
    parser->sax->processingInstruction = nullptr;
    parser->sax->internalSubset = refuseDocumentType;
    document.reset(xmlCtxtReadIO(parser.get(), readSource, nullptr, &source, nullptr, nullptr, parserOptions));
    if (source.fault)
        fail(MOX_INVALID_PARAMETER, source.fault);
    if (!document) {
        const auto* error = xmlCtxtGetLastError(parser.get());
        fail(MOX_INVALID_PARAMETER, error && error->message ? error->message : "");
    }
    if (!root())
        fail(MOX_INVALID_PARAMETER, "no xml nodes");
}

bool isNamed(const xmlNode* element, const char* name)
{
    return sameText(nameOf(element), name);
}

xmlNode* findNamed(xmlNode* element, const char* name)
{
    while (element && !isNamed(element, name))
        element = xmlNextElementSibling(element);
    return element;
}

const char* attribute(const xmlNode* element, const char* name)
{
    for (const auto* attribute = element->properties; attribute; attribute = attribute->next) {
        if (strcmp(reinterpret_cast<const char*>(attribute->name), name) == 0)
            return attribute->children && attribute->children->content ? contentOf(attribute->children) : "";
    }
    return nullptr;
}

int32_t number(const char* text)
{
    return static_cast<int32_t>(std::clamp<long long>(strtoll(text, nullptr, 10), INT32_MIN, INT32_MAX));
}

int32_t numberAttribute(const xmlNode* element, const char* name, int32_t otherwise)
{
    const char* text = attribute(element, name);
    return text ? number(text) : otherwise;
}

const char* textOf(const xmlNode* element, std::string& buffer)
{
    const xmlNode* first = element->children;
    while (first && !isText(first))
        first = first->next;
    if (!first)
        return nullptr;
    if (!first->next)
        return contentOf(first);
    buffer.clear();
    for (const auto* node = first; node; node = node->next) {
        if (isText(node))
            buffer += contentOf(node);
    }
    return buffer.c_str();
}

} // namespace mox
