/*
 * Turns a session's rows into response text in one of three forms: plain XML, REST XML or REST
 * JSON. streamFormat picks the form from the session; the caller then writes the head, one text
 * per row and the tail. The three forms are static and hold no state, so whatever varies, such as
 * whether a row is the first, comes in as an argument. The REST forms take their values from
 * leavesOf, which filters the row's properties, while plain XML writes them without that filter.
 * Values are turned into text first and escaped for the form last.
 */
#include "core/streams/stream_format.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <span>

#include "core/objects/rest_name.h"
#include "core/streams/escape.h"
#include "core/streams/scalar.h"
#include "core/streams/schema_location.h"
#include "platform/switch/admin_domains.h"
#include "platform/text/base64.h"
#include "tarix/switch.h"
#include "core/objects/secrets.h"

namespace mox {
namespace {

constexpr int plainDecimals = 6;
constexpr int restDecimals = 2;

using Entries = std::span<const MOX_ValueMapEntry>;

Entries entriesOf(const MOX_Property& property)
{
    const auto& entries = property.value.valueMaps;
    return {entries.items, entries.items ? static_cast<size_t>(std::max(entries.count, 0)) : 0};
}

bool isComplete(const MOX_ValueMapEntry& entry)
{
    return entry.mapId && entry.value;
}

// Also escapes quotes, so that the text can stand in an attribute.
std::string xml(const char* text)
{
    std::string escaped;
    for (const char c : readable(text ? text : "")) {
        // A parser turns a raw carriage return into a line feed, so it goes out as a character
        // reference.
        const char* entity = c == '<'    ? "&lt;"
                             : c == '>'  ? "&gt;"
                             : c == '&'  ? "&amp;"
                             : c == '"'  ? "&quot;"
                             : c == '\r' ? "&#13;"
                                         : nullptr;
        escaped += entity ? entity : std::string_view(&c, 1);
    }
    return escaped;
}

std::string json(std::string_view text)
{
    TextBuffer result;
    appendJsonString(result, text);
    return std::string(result.view());
}

// These two properties count seconds; other times are dates.
bool isShownInSeconds(const MOX_PropertyDesc& descriptor)
{
    const std::string_view name = descriptor.restName;
    return name.starts_with("time-generated") || name.starts_with("time-refreshed");
}

// Gives the time in UTC, for example "Thu Jan 01 00:00:00 1970" for 0, or an empty text if it
// cannot be converted.
std::string dateText(uint32_t seconds)
{
    const time_t time = seconds;
    tm parts{};
    char text[64];
    const size_t length = gmtime_r(&time, &parts) ? strftime(text, sizeof text, "%a %b %d %T %Y", &parts) : 0;
    return {text, length};
}

// Dates are handled here because the descriptor tells them from seconds, and scalarFrom is not
// given it. The view from xmlText may point into buffer, so it is copied before buffer goes.
std::string scalarText(const MOX_Property& property, int decimals)
{
    const auto& type = propertyType(property.id->type);
    if (type.kind == ValueKind::Time && !isShownInSeconds(*property.id))
        return dateText(property.value.datetime);
    std::string buffer;
    return std::string(xmlText(scalarFrom(type, &property.value), decimals, buffer));
}

// ---- Plain XML

class PlainStream final : public StreamFormat {
public:
    // Leaves room for the number of rows.
    std::string head(const MOX_Session&) const override
    {
        // writeCount in streams.cpp later overwrites the count in place. The longest int has 10
        // digits, 11 characters with its quote; the zero, its quote and the 10 spaces make 12, so
        // one space remains before hasError. Shorter padding could destroy that attribute.
        return format("<?xml version=\"1.0\"?>\n"
                      "<Response xmlns:xsi=\"%s\" xsi:noNamespaceSchemaLocation=\"%s\" MYSWITCH=\"%d\" "
                      "opcode=\"EnumerateInstances\" objectCount=\"0\"          hasError=\"0\" ad=\"-1\">\n",
                      schemaInstanceNamespace, schemaLocation().c_str(), getMySwitch());
    }

    std::string row(const MOX_Session& session, MOX_Instance& row, bool) const override
    {
        const bool hasError = MOX_CheckErrors(nullptr, &row, MOX_CHECK_PROPERTY_ERRORS, nullptr, nullptr, 0) != 0;
        std::string text = classLine(session, row, hasError);
        for (const auto& property : row.properties)
            text += propertyText(withoutSecret(*property));
        return text + "    </Class>\n";
    }

    // If there were no rows and the caller passes one, a Class element without properties stands
    // in for them. That fits writeCount, which writes no count below 1.
    std::string tail(const MOX_Session& session, const MOX_Instance* row, bool isEmpty) const override
    {
        const auto noRow = isEmpty && row ? classLine(session, *row, false) + "    </Class>\n" : "";
        return noRow + "</Response>\n";
    }

private:
    static std::string classLine(const MOX_Session& session, const MOX_Instance& row, bool hasError)
    {
        return format("    <Class name=\"%s\" majorVersion=\"%d\" minorVersion=\"%d\" propertyCount=\"%d\" "
                      "hasError=\"%d\">\n",
                      row.classId.name, session.majorVersion, session.minorVersion, mox_getNumberOfProperties(&row),
                      hasError);
    }

    static std::string value(const std::string& text, const char* mapId = nullptr)
    {
        const auto attribute = mapId ? " mapId=\"" + xml(mapId) + "\"" : "";
        return "            <Value" + attribute +
               (text.empty() && !mapId ? "/>\n" : ">" + xml(text.c_str()) + "</Value>\n");
    }

    // Runs before xml() and before typeLength is taken, so the length counts the encoded text:
    // "abc" becomes "YWJj" and counts 4.
    static std::string encoded(const MOX_PropertyDesc& descriptor, const std::string& text)
    {
        return descriptor.encoding == MOX_BASE64_ENCODING ? base64Encode(text) : text;
    }

    static std::string propertyText(const MOX_Property& property)
    {
        const auto& descriptor = *property.id;
        const auto& type = propertyType(descriptor.type);
        // The opening tag stays unfinished here. Each branch below adds its typeLength or
        // itemCount, if it has one, and the closing bracket.
        auto text = format("        <Property name=\"%s\" type=\"%s\" encoding=\"%s\" ", descriptor.name,
                           type.wireName.data(), encodingName(descriptor.encoding).data());
        // The single entry lies in value.valueMap, while entriesOf reads value.valueMaps, so this
        // type is tested before the kinds that use entriesOf.
        if (type.type == mox_ptype_valuemap)
            text += mapText(descriptor, property.value.valueMap);
        else if (type.kind == ValueKind::ValueMap || type.kind == ValueKind::NestedList)
            text += mapsText(property);
        else if (type.isArray)
            text += arrayText(property);
        else if (type.kind == ValueKind::Objects || type.kind == ValueKind::None)
            text += ">\n";
        else
            text += onlyValue(encoded(descriptor, scalarText(property, plainDecimals)));
        return text + "        </Property>\n";
    }

    static std::string onlyValue(const std::string& text)
    {
        if (text.empty())
            return "typeLength=\"0\">\n             <Value/>\n";
        // The length is that of the text before escaping: "a&b" counts 3, although its ampersand
        // is written as an entity.
        return format("typeLength=\"%zu\">\n", text.size()) + value(text);
    }

    static std::string mapText(const MOX_PropertyDesc& descriptor, const MOX_ValueMapEntry& entry)
    {
        if (!isComplete(entry))
            return "typeLength=\"0\">\n";
        const auto text = encoded(descriptor, entry.value);
        return format("typeLength=\"%zu\">\n", text.size()) + value(text, entry.mapId);
    }

    static std::string mapsText(const MOX_Property& property)
    {
        auto text = format("itemCount=\"%d\">\n", elementCount(property));
        for (const auto& entry : entriesOf(property)) {
            if (isComplete(entry))
                text += value(encoded(*property.id, entry.value), entry.mapId);
        }
        return text;
    }

    static std::string arrayText(const MOX_Property& property)
    {
        auto text = format("itemCount=\"%d\">\n", elementCount(property));
        std::string buffer;
        forEachElement(property, [&](const Scalar& element) {
            // Copies the view, because xmlText may reuse buffer for the next element.
            const std::string item(xmlText(element, plainDecimals, buffer));
            const bool isMissing = element.kind == ValueKind::Text && !element.text;
            if (!item.empty() || isMissing)
                text += value(encoded(*property.id, item));
        });
        return text;
    }
};

// ---- REST leaves

// Returns the row's REST leaves that have a value, and clears their "not supported" marks, which hold for one row.
// Streams have no place for errors, so leaves that could not be read are left out. If the whole row failed, only its
// keys remain.
std::vector<MOX_Property> leavesOf(MOX_Instance& row)
{
    const bool hasFailed = MOX_CheckErrors(nullptr, &row, 0, nullptr, nullptr, 0) != 0;
    std::vector<MOX_Property> leaves;
    for (const auto& property : row.properties) {
        if (property->id->isRest != 1)
            continue;
        // Taken before the tests below, so that the mark is cleared even if the leaf is then left
        // out for another reason.
        const bool isUnsupported = std::exchange(property->unsupported, 0);
        const auto* error = row.errorOf(property.get());
        // A key passes even with an error, since it tells which object the row stands for. If a
        // row with key a and leaf b fails, a remains and b goes.
        const bool isRead = property->id->isKey || !(hasFailed || (error && isFailure(*error)));
        if (!isUnsupported && isRead)
            leaves.push_back(withoutSecret(*property));
    }
    return leaves;
}

class RestXmlStream final : public StreamFormat {
public:
    std::string head(const MOX_Session&) const override { return "<?xml version=\"1.0\"?>\n<Response>\n"; }

    std::string row(const MOX_Session&, MOX_Instance& row, bool) const override
    {
        const auto name = RestName(row).string();
        std::string text = "    <" + name + ">\n";
        for (const auto& leaf : leavesOf(row)) {
            if (propertyType(leaf.id->type).kind == ValueKind::Real && !std::isfinite(leaf.value.real32))
                continue;
            const auto leafName = RestName(*leaf.id).string();
            text += "        <" + leafName + ">" + valueText(leaf, leafName) + "</" + leafName + ">\n";
        }
        return text + "    </" + name + ">\n";
    }

    std::string tail(const MOX_Session&, const MOX_Instance* row, bool isEmpty) const override
    {
        const auto noRow = isEmpty && row ? "    <" + RestName(*row).string() + "/>\n" : "";
        return noRow + "</Response>\n";
    }

private:
    // Names may come from map entries, so they pass through appendXmlName, and both tags use its
    // result. The text goes in unchanged; callers must have escaped it.
    static std::string element(const char* name, const std::string& text)
    {
        TextBuffer buffer;
        appendXmlName(buffer, name);
        const std::string safeName(buffer.view());
        return "\n            <" + safeName + ">" + text + "</" + safeName + ">";
    }

    static std::string entryText(const MOX_ValueMapEntry& entry)
    {
        return isComplete(entry) && !scalarFrom(entry).isNoNumber() ? element(entry.mapId, xml(entry.value)) : "";
    }

    static std::string valueText(const MOX_Property& leaf, const std::string& leafName)
    {
        const auto& type = propertyType(leaf.id->type);
        if (type.kind == ValueKind::Objects)
            return "";
        if (type.type == mox_ptype_valuemap)
            return entryText(leaf.value.valueMap);
        if (type.kind == ValueKind::NestedList)
            return rowsText(leaf, leafName);
        std::string text;
        if (type.kind == ValueKind::ValueMap) {
            for (const auto& entry : entriesOf(leaf))
                text += entryText(entry);
        } else if (type.isArray) {
            std::string buffer;
            forEachElement(leaf, [&](const Scalar& item) {
                const std::string itemText(xmlText(item, restDecimals, buffer));
                text += element(itemName(*leaf.id), xml(itemText.c_str()));
            });
        } else {
            text = xml(scalarText(leaf, restDecimals).c_str());
        }
        return text;
    }

    // Writes each row of a nested list as an element of its own, by closing and reopening the leaf's element between
    // rows.
    static std::string rowsText(const MOX_Property& leaf, const std::string& leafName)
    {
        const auto entries = entriesOf(leaf);
        const size_t width = std::max(leaf.value.valueMaps.rowWidth, 1);
        std::string text;
        // The caller opens the first element and closes the last. With 4 entries and a width of 2,
        // the break comes once, before entry 2, and makes two elements. The width is at least 1,
        // or the remainder would divide by zero.
        for (size_t i = 0; i < entries.size(); ++i) {
            if (i > 0 && i % width == 0)
                text += "</" + leafName + ">\n        <" + leafName + ">";
            text += entryText(entries[i]);
        }
        return text;
    }
};

// The list's name and opening bracket come from the first row, or from tail if there was none,
// since head is not given a row. An empty response without a row has no list. JoinedDumps in
// streams.cpp cuts this text at its first "[" and last "]", so no other bracket may stand before
// the list's own or after its end.
class RestJsonStream final : public StreamFormat {
public:
    std::string head(const MOX_Session&) const override { return "{\n  \"Response\": {"; }

    std::string row(const MOX_Session&, MOX_Instance& row, bool isFirst) const override
    {
        // The comma precedes each later row, because no row knows whether another will follow.
        std::string text = (isFirst ? listStart(row) : ",") + "\n           {";
        const char* separator = "";
        for (const auto& leaf : leavesOf(row)) {
            text.append(separator).append("\n             ") += json(RestName(*leaf.id)) + ": " + valueText(leaf);
            separator = ",";
        }
        return text + "\n           }";
    }

    std::string tail(const MOX_Session&, const MOX_Instance* row, bool isEmpty) const override
    {
        if (isEmpty && !row)
            return "\n   }\n}";
        return (isEmpty ? listStart(*row) : "") + "\n     ]\n   }\n}";
    }

private:
    static std::string listStart(const MOX_Instance& row) { return "\n    " + json(RestName(row)) + ": ["; }

    // Writes an object whose only member is a list.
    static std::string listText(const char* name, const std::vector<std::string>& items)
    {
        // The items must be JSON already, since they are joined as they are. A null name becomes
        // an empty key.
        std::string text = "{\n                    " + json(name ? name : "") + ": [ ";
        for (size_t i = 0; i < items.size(); ++i)
            text += (i > 0 ? "," : "") + ("\n                        " + items[i]);
        return text + "\n                    ]\n                }";
    }

    static std::string valueText(const MOX_Property& leaf)
    {
        const auto& type = propertyType(leaf.id->type);
        if (type.type == mox_ptype_valuemap) {
            const auto& entry = leaf.value.valueMap;
            return entry.mapId ? listText(entry.mapId, {json(entry.value ? entry.value : "")}) : "{}";
        }
        if (type.kind == ValueKind::ValueMap)
            return mapsText(entriesOf(leaf), isListOfOneName(leaf));
        if (type.kind == ValueKind::NestedList)
            return rowsText(leaf);
        if (type.kind == ValueKind::Objects || type.kind == ValueKind::None)
            return "null";
        if (type.isArray)
            return arrayText(leaf);
        const auto text = scalarText(leaf, restDecimals);
        // A date is a text such as "Thu Jan 01 00:00:00 1970" and needs quotes, while a time in
        // seconds is written as a bare number.
        const bool isDate = type.kind == ValueKind::Time && !isShownInSeconds(*leaf.id);
        if (type.kind == ValueKind::Text || isDate)
            return json(text);
        // JSON has no infinity or NaN. Arrays have returned above, so the value itself can be
        // tested.
        return type.kind == ValueKind::Real && !std::isfinite(leaf.value.real32) ? "null" : text;
    }

    static std::string arrayText(const MOX_Property& leaf)
    {
        std::vector<std::string> items;
        std::string buffer;
        forEachElement(leaf, [&](const Scalar& item) {
            const std::string text(xmlText(item, restDecimals, buffer));
            items.push_back(item.kind == ValueKind::Text ? json(text) : text);
        });
        return listText(itemName(*leaf.id), items);
    }

    // JSON does not allow numbers such as "0x1f", "007", "+1" or ".5".
    static bool isNumber(std::string_view text)
    {
        const auto skip = [&](std::string_view any) {
            const bool found = !text.empty() && any.find(text[0]) != any.npos;
            text.remove_prefix(found);
            return found;
        };
        const auto skipDigits = [&] {
            const size_t count = std::min(text.find_first_not_of("0123456789"), text.size());
            text.remove_prefix(count);
            return count > 0;
        };
        skip("-");
        // A leading zero is taken alone: "007" leaves "07", which fails as unread text below.
        // "-12.5" passes as sign, "12", point and "5", while "1." fails for want of digits after
        // the point.
        if ((!skip("0") && !skipDigits()) || (skip(".") && !skipDigits()))
            return false;
        if (!skip("eE"))
            return text.empty();
        // An exponent may have a sign but needs digits, so "1e+5" passes and "1e" fails.
        skip("+-");
        return skipDigits() && text.empty();
    }

    // Writes a value of a map. A number stays one only if its type and its text agree.
    static std::string entryText(const MOX_ValueMapEntry& entry)
    {
        // The order matters: isNumber rules out spellings that strtod takes but JSON does not, and
        // strtod then catches numbers too large for a double, such as "1e999". A number that
        // passes keeps its own spelling. The caller must have ruled out a null value.
        const bool isBare = scalarFrom(entry).kind != ValueKind::Text && isNumber(entry.value) &&
                            std::isfinite(strtod(entry.value, nullptr));
        return isBare ? entry.value : json(entry.value);
    }

    // Builds both forms in one pass, and isList decides which is used. Entries a=1 and a=2 of an
    // integer type give {"a": [1, 2]} as a list; a=1 and b=2 give {"a": 1, "b": 2}. A list takes
    // its name from the first entry.
    static std::string mapsText(Entries entries, bool isList)
    {
        if (entries.empty())
            return "{}";
        std::vector<std::string> items;
        std::string members;
        for (const auto& entry : entries) {
            if (!entry.value)
                continue;
            items.push_back(entryText(entry));
            members += (members.empty() ? "" : ",") + json(entry.mapId ? entry.mapId : "") + ": " + items.back();
        }
        return isList ? listText(entries[0].mapId, items) : "{" + members + "}";
    }

    // An empty list still gives a list with one empty object, as the first brace is written before
    // the loop.
    static std::string rowsText(const MOX_Property& leaf)
    {
        const auto entries = entriesOf(leaf);
        const size_t width = std::max(leaf.value.valueMaps.rowWidth, 1);
        std::string text = "[ \n{";
        const char* separator = "";
        for (size_t i = 0; i < entries.size(); ++i) {
            if (i > 0 && i % width == 0) {
                text += "\n},\n{";
                separator = "";
            }
            // Skipped only after the row break, so that rows still begin at multiples of the
            // width. With a width of 2, a gap at entry 2 leaves entry 3 in the second row.
            if (!isComplete(entries[i]))
                continue;
            text.append(separator) += json(entries[i].mapId) + ": " + rowEntryText(entries[i]);
            separator = ",\n";
        }
        return text + "\n}\n] ";
    }

    // Unlike entryText, writes the parsed number rather than the entry's own spelling. Booleans,
    // infinities and NaN go out as quoted text.
    static std::string rowEntryText(const MOX_ValueMapEntry& entry)
    {
        auto scalar = scalarFrom(entry);
        const bool isNumber =
            scalar.kind == ValueKind::Integer || (scalar.kind == ValueKind::Real && std::isfinite(scalar.real));
        if (!isNumber)
            return json(entry.value);
        // A text here would tell xmlText how to write the number, so it is cleared to get the
        // usual form with restDecimals.
        scalar.text = nullptr;
        std::string buffer;
        return std::string(xmlText(scalar, restDecimals, buffer));
    }
};

} // namespace

const StreamFormat& streamFormat(const MOX_Session& session)
{
    static const PlainStream plain;
    static const RestXmlStream restXml;
    static const RestJsonStream restJson;
    if (!isRestSession(session))
        return plain;
    // The cast gives both branches one type; two classes that merely share a base have none.
    return session.flags & MOX_SESSION_JSON ? static_cast<const StreamFormat&>(restJson) : restXml;
}

} // namespace mox
