// Reading XML documents that others wrote.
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
    const char* text; // that stands directly in the element; NULL when there is none
    const XmlElement* firstChild;
    const XmlElement* next; // sibling

    // In any case.
    bool isNamed(const char* name) const;

    // NULL when the element does not have it.
    const char* attribute(const char* name) const;

    // A decimal attribute; what exceeds an int32 is its largest or smallest value.
    int32_t number(const char* name, int32_t otherwise = 0) const;
};

// The first element from there on that has the name; NULL when there is none.
const XmlElement* findNamed(const XmlElement*, const char* name);

// How much of a document is of interest: a long one need not be read to its end for the sake of its root.
enum class XmlExtent { Whole, UpToObjects };

// The elements of a document, in a fraction of the room that libxml2's own tree takes: with a thousand
// objects that decides how long the reading lasts. What is no XML is refused with the parser's message, and
// so is every document type: no entities but the predefined ones, and nothing is fetched.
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
