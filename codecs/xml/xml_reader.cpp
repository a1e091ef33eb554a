#include "codecs/xml/xml_reader.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include <libxml/parser.h>

#include "core/objects/class_table.h"
#include "platform/result.h"

namespace mox {
namespace {

constexpr int parserOptions = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING |
                              XML_PARSE_NOENT; // replaces the predefined entities; documents cannot declare others

// Limits the time that the parser needs to compare all attributes of an element with each other.
constexpr int attributeLimit = 500;

void moxXmlGenericErrorFunc(void*, const char*, ...)
{
}

// Hears of the parser's errors in place of the host's functions, which would show some of the document's bytes. The
// parser reports some whatever its options say. The functions belong to the thread, so the host's own are restored.
class SilentParser {
public:
    SilentParser()
    {
        xmlSetGenericErrorFunc(nullptr, moxXmlGenericErrorFunc);
        xmlSetStructuredErrorFunc(this, [](void* self, auto* error) {
            static_cast<SilentParser*>(self)->memoryIsShort |= error->code == XML_ERR_NO_MEMORY;
        });
    }
    ~SilentParser()
    {
        xmlSetGenericErrorFunc(hostContext, hostFunction);
        xmlSetStructuredErrorFunc(hostStructuredContext, hostStructuredFunction);
    }
    SilentParser(const SilentParser&) = delete;
    SilentParser& operator=(const SilentParser&) = delete;

    bool memoryIsShort = false;

private:
    const xmlGenericErrorFunc hostFunction = xmlGenericError;
    void* const hostContext = xmlGenericErrorContext;
    const xmlStructuredErrorFunc hostStructuredFunction = xmlStructuredError;
    void* const hostStructuredContext = xmlStructuredErrorContext;
};

// Builds the elements while libxml2 reads the document.
class TreeBuilder {
public:
    TreeBuilder(std::pmr::memory_resource& memory, const SilentParser& errors, const char* text, int32_t length,
                XmlExtent extent)
        : memory(&memory), errors(errors), text(text), left(std::max(length, 0)), extent(extent)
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
    // An element whose end has not been read yet.
    struct Open {
        XmlElement* element = nullptr;
        XmlElement* lastChild = nullptr;
        std::string text;
        bool isBlank = true; // whether the text is only white space so far
    };

    static TreeBuilder& builder(void* context)
    {
        return *static_cast<TreeBuilder*>(static_cast<xmlParserCtxt*>(context)->_private);
    }

    // Runs a callback of the parser and lets no exception through it.
    template <typename Body>
    void guard(Body&& body) noexcept
    {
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
        const bool isFaulty = !parser->wellFormed && !isCut;
        // errno may also tell of a shortage that malloc could get around, so it only explains a fault.
        if (memoryIsShort || errors.memoryIsShort || (isFaulty && errno == ENOMEM))
            throw std::bad_alloc();
        if (fault)
            fail(MOX_INVALID_PARAMETER, fault);
        if (isFaulty) {
            const auto* error = xmlCtxtGetLastError(parser);
            fail(MOX_INVALID_PARAMETER, error && error->message ? error->message : "");
        }
        if (!root)
            fail(MOX_INVALID_PARAMETER, "no xml nodes");
    }

    // The parser reports attributes only when it has read all of an element's. Before that, nothing but its own record
    // tells how many there are. Newer versions of libxml2 call it deprecated and have nothing in its place.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
    bool hasTooManyAttributes() const
    {
        return parser->maxatts > 10 * attributeLimit || parser->nsNr > 2 * attributeLimit;
    }
#pragma GCC diagnostic pop

    int read(char* out, int size)
    {
        if (hasTooManyAttributes()) {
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

    // libxml2 passes five pointers for each attribute: name, prefix, namespace, and the begin and end of the value.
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
                parent.text.clear(); // it was only white space between elements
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
        if (!parser->wellFormed || depth == 0)
            return; // after a fault the parser still reports texts, but no elements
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
    const SilentParser& errors;
    xmlParserCtxt* parser = nullptr;
    const char* text;
    int left;
    XmlExtent extent;
    bool isCut = false; // reading has stopped at the first object
    bool memoryIsShort = false;
    const char* fault = nullptr; // a fault that the parser itself accepts

    const XmlElement* root = nullptr;
    std::vector<Open> open; // only the first `depth` are open; the others are kept for their memory
    size_t depth = 0;
};

} // namespace

XmlDocument::XmlDocument(const char* text, int32_t length, XmlExtent extent)
    : memory(std::max(length, 1024)), names(nullptr, xmlDictFree)
{
    SilentParser errors;
    const std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxt*)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
    if (!parser)
        throw std::bad_alloc();
    xmlDictReference(parser->dict);
    names.reset(parser->dict);
    rootElement = TreeBuilder(memory, errors, text, length, extent).parse(*parser);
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
