#include "codecs/xml/xml_reader.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include <libxml/parser.h>

#include "core/objects/class_table.h"
#include "platform/result.h"

namespace mox {
namespace {

// While the library is loaded: the parser's own start is not safe on several threads.
[[maybe_unused]] const int parserReady = (xmlInitParser(), 0);

constexpr int parserOptions = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING |
                              XML_PARSE_NOENT; // the predefined entities: documents cannot declare any

// The parser compares every attribute of an element with every other one.
constexpr int attributeLimit = 500;

void moxXmlGenericErrorFunc(void*, const char*, ...)
{
}

// Whatever its options say, the parser prints faults of a document's encoding, with some of its bytes. The
// function that it does so with belongs to the thread, and so to the host process.
class SilentParser {
public:
    SilentParser() { xmlSetGenericErrorFunc(nullptr, moxXmlGenericErrorFunc); }
    ~SilentParser() { xmlSetGenericErrorFunc(hostContext, hostFunction); }
    SilentParser(const SilentParser&) = delete;
    SilentParser& operator=(const SilentParser&) = delete;

private:
    xmlGenericErrorFunc hostFunction = xmlGenericError;
    void* hostContext = xmlGenericErrorContext;
};

// Makes the elements while libxml2 goes through the document.
class TreeBuilder {
public:
    TreeBuilder(std::pmr::memory_resource& memory, const char* text, int32_t length, XmlExtent extent)
        : memory(&memory), text(text), left(std::max(length, 0)), extent(extent)
    {
    }

    const XmlElement* parse(xmlParserCtxt& context)
    {
        parser = &context;
        parser->_private = this;
        errno = 0;
        auto& sax = *parser->sax;
        sax.startElementNs = startElement;
        sax.endElementNs = endElement;
        sax.characters = sax.ignorableWhitespace = sax.cdataBlock = characters;
        sax.comment = nullptr;
        sax.processingInstruction = nullptr;
        sax.internalSubset = documentType;
        xmlFreeDoc(xmlCtxtReadIO(parser, read, nullptr, this, nullptr, nullptr, parserOptions));
        checkOutcome();
        return root;
    }

private:
    // An element whose end is still to come.
    struct Open {
        XmlElement* element = nullptr;
        XmlElement* lastChild = nullptr;
        std::string text;
        bool isBlank = true; // the text
    };

    static TreeBuilder& builder(void* context)
    {
        return *static_cast<TreeBuilder*>(static_cast<xmlParserCtxt*>(context)->_private);
    }

    // No exception can pass through the parser. After a fault it goes on with texts, but not with elements.
    template <typename Body>
    void guard(Body&& body) noexcept
    {
        if (parser->disableSAX)
            return;
        try {
            body();
        } catch (const std::bad_alloc&) {
            memoryIsShort = true;
            xmlStopParser(parser);
        }
    }

    static int read(void* context, char* out, int size) { return static_cast<TreeBuilder*>(context)->read(out, size); }
    static void startElement(void* context, const xmlChar* name, const xmlChar*, const xmlChar*, int, const xmlChar**,
                             int count, int, const xmlChar** attributes)
    {
        auto& self = builder(context);
        self.guard([&] { self.start(reinterpret_cast<const char*>(name), count, attributes); });
    }
    static void endElement(void* context, const xmlChar*, const xmlChar*, const xmlChar*)
    {
        auto& self = builder(context);
        self.guard([&] { self.end(); });
    }
    static void characters(void* context, const xmlChar* text, int length)
    {
        auto& self = builder(context);
        self.guard([&] { self.add({reinterpret_cast<const char*>(text), static_cast<size_t>(length)}); });
    }
    static void documentType(void* context, const xmlChar*, const xmlChar*, const xmlChar*)
    {
        auto& self = builder(context);
        self.fault = "document types are not accepted";
        xmlStopParser(self.parser);
    }

    void checkOutcome() const
    {
        if (memoryIsShort || errno == ENOMEM || parser->errNo == XML_ERR_NO_MEMORY)
            throw std::bad_alloc();
        if (fault)
            fail(MOX_INVALID_PARAMETER, fault);
        if (!parser->wellFormed && !isCut) {
            const auto* error = xmlCtxtGetLastError(parser);
            fail(MOX_INVALID_PARAMETER, error && error->message ? error->message : "");
        }
        if (!root)
            fail(MOX_INVALID_PARAMETER, "no xml nodes");
    }

    int read(char* out, int size)
    {
        if (parser->maxatts > 10 * attributeLimit || parser->nsNr > 2 * attributeLimit) {
            fault = "too many attributes";
            return -1;
        }
        if (extent == XmlExtent::UpToObjects && depth > 0 && open[0].lastChild && open[0].lastChild->isNamed("Class") &&
            parser->wellFormed) {
            isCut = true;
            return 0;
        }
        size = std::min(size, left);
        memcpy(out, text, size);
        text += size;
        left -= size;
        return size;
    }

    const char* keep(std::string_view text)
    {
        auto* copy = memory.allocate_object<char>(text.size() + 1);
        memcpy(copy, text.data(), text.size());
        copy[text.size()] = '\0';
        return copy;
    }

    // libxml2 gives five pointers an attribute: name, prefix, namespace, and the value's begin and end.
    std::span<const XmlAttribute> keepAttributes(int count, const xmlChar** pointers)
    {
        auto* attributes = memory.allocate_object<XmlAttribute>(count);
        for (int i = 0; i < count; ++i, pointers += 5) {
            const auto* value = reinterpret_cast<const char*>(pointers[3]);
            attributes[i] = {reinterpret_cast<const char*>(pointers[0]),
                             keep({value, static_cast<size_t>(pointers[4] - pointers[3])})};
        }
        return {attributes, static_cast<size_t>(count)};
    }

    void start(const char* name, int attributeCount, const xmlChar** attributes)
    {
        auto* element = memory.new_object<XmlElement>(XmlElement{.name = name});
        if (attributeCount > 0)
            element->attributes = keepAttributes(attributeCount, attributes);
        if (depth > 0) {
            auto& parent = open[depth - 1];
            if (parent.isBlank)
                parent.text.clear(); // white space between elements
            (parent.lastChild ? parent.lastChild->next : parent.element->firstChild) = element;
            parent.lastChild = element;
        } else {
            root = element;
        }
        if (open.size() == depth)
            open.emplace_back();
        auto& opened = open[depth++];
        opened.element = element;
        opened.lastChild = nullptr;
        opened.text.clear();
        opened.isBlank = true;
    }

    void add(std::string_view piece)
    {
        auto& current = open[depth - 1];
        current.isBlank = current.isBlank && piece.find_first_not_of(" \t\r\n") == piece.npos;
        current.text += piece;
    }

    void end()
    {
        const auto& ended = open[--depth];
        if (!ended.text.empty() && (!ended.isBlank || !ended.element->firstChild))
            ended.element->text = keep(ended.text);
    }

    std::pmr::polymorphic_allocator<> memory;
    xmlParserCtxt* parser = nullptr;
    const char* text;
    int left;
    XmlExtent extent;
    bool isCut = false; // at the objects
    bool memoryIsShort = false;
    const char* fault = nullptr; // one that the parser does not mind

    const XmlElement* root = nullptr;
    std::vector<Open> open; // the first depth of them; the others keep the room of their texts
    size_t depth = 0;
};

} // namespace

XmlDocument::XmlDocument(const char* text, int32_t length, XmlExtent extent)
    : memory(std::max(length, 1024)), names(nullptr, xmlDictFree)
{
    const SilentParser silence;
    const std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxt*)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
    if (!parser)
        throw std::bad_alloc();
    xmlDictReference(parser->dict);
    names.reset(parser->dict);
    rootElement = TreeBuilder(memory, text, length, extent).parse(*parser);
}

bool XmlElement::isNamed(const char* other) const
{
    return sameText(name, other);
}

const char* XmlElement::attribute(const char* wanted) const
{
    const auto found = std::find_if(attributes.begin(), attributes.end(),
                                    [&](const auto& attribute) { return strcmp(attribute.name, wanted) == 0; });
    return found == attributes.end() ? nullptr : found->value;
}

int32_t XmlElement::number(const char* wanted, int32_t otherwise) const
{
    const char* value = attribute(wanted);
    return value ? static_cast<int32_t>(std::clamp<long long>(strtoll(value, nullptr, 10), INT32_MIN, INT32_MAX))
                 : otherwise;
}

const XmlElement* findNamed(const XmlElement* element, const char* name)
{
    while (element && !element->isNamed(name))
        element = element->next;
    return element;
}

} // namespace mox
