// Reading XML documents that others wrote.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include <libxml/tree.h>

namespace mox {

// How much of a document is of interest. A long one is not read to its end for the sake of its root.
enum class XmlExtent { Whole, UpToObjects };

// A parsed document, without its comments. What is no XML is refused with the parser's message, and so
// is every document type: no entities but the predefined ones, and nothing is fetched.
class XmlDocument {
public:
    XmlDocument(const char* text, int32_t length, XmlExtent = XmlExtent::Whole);

    xmlNode* root() const { return xmlDocGetRootElement(document.get()); }

private:
    std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> document{nullptr, xmlFreeDoc};
};

inline const char* nameOf(const xmlNode* element)
{
    return reinterpret_cast<const char*>(element->name);
}

// Whether the element has that name, in any case.
bool isNamed(const xmlNode* element, const char* name);

// The first element from there on that has the name; NULL when there is none.
xmlNode* findNamed(xmlNode* element, const char* name);

// The text of an attribute; NULL when the element does not have it.
const char* attribute(const xmlNode* element, const char* name);

// A decimal number; what exceeds an int32 is its largest or smallest value.
int32_t number(const char* text);
int32_t numberAttribute(const xmlNode* element, const char* name, int32_t otherwise = 0);

// The text that stands directly in an element; NULL when there is none. The buffer is for a text that
// other elements part.
const char* textOf(const xmlNode* element, std::string& buffer);

} // namespace mox
