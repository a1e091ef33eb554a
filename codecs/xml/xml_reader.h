// Reads XML documents.
#pragma once

#include <cstdint>
#include <memory>
#include <memory_resource>
#include <span>

struct _xmlDict; // libxml2's table of names

namespace mox {

struct XmlAttribute {
    const char* name;
    const char* value;
};

struct XmlElement {
    const char* name;
    std::span<const XmlAttribute> attributes;
    const char* text; // the text directly in the element, or NULL
    const XmlElement* firstChild;
    const XmlElement* next; // sibling

    // Compares names without regard to case.
    bool isNamed(const char* name) const;

    // Returns an attribute's value, or NULL when the element does not have the attribute.
    const char* attribute(const char* name) const;

    // Returns the value of a decimal attribute, limited to the range of int32.
    int32_t number(const char* name, int32_t otherwise = 0) const;
};

// Finds the first element with this name, from the given one on. NULL when there is none.
const XmlElement* findNamed(const XmlElement*, const char* name);

// How much of a document to read. Its root can be read without the objects, which may be many.
enum class XmlExtent { Whole, UpToObjects };

// The elements of a document. They take a fraction of the memory of libxml2's own tree, which makes reading a thousand
// objects much faster. A text that is not XML is refused with the parser's message. Document types are refused too, so
// there are only the predefined entities and nothing is fetched.
class XmlDocument {
public:
    XmlDocument(const char* text, int32_t length, XmlExtent = XmlExtent::Whole);

    const XmlElement& root() const { return *rootElement; }

private:
    std::pmr::monotonic_buffer_resource memory;
    std::unique_ptr<_xmlDict, void (*)(_xmlDict*)> names; // of elements and attributes
    const XmlElement* rootElement = nullptr;
};

} // namespace mox
