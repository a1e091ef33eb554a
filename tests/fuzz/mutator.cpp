// Changes documents for the fuzzer. Most changes of single bytes would only end in the parser. These keep the
// document's form, and add, change, repeat or remove one value, so that it reaches a provider.
#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "tests/fuzz/samples.h"

using namespace mox::test;
namespace fs = std::filesystem;

// Comes from libFuzzer: changes the bytes in place and returns their new number, at most maxSize.
extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

namespace {

// clang-format off
constexpr std::string_view numbers[] = {
    "0", "1", "2", "3", "8", "-1", "64", "128", "255", "256", "4096", "65535", "65536", "2147483647", "-2147483648",
    "4294967295", "9223372036854775807", "true", "false"};
constexpr std::string_view texts[] = {
    "", " ", "0/0", "3/1", "255/255", "-1/-1", "0-63", "1,2", "1;2", "0xffffffff", "0x010100", "all", "admin", "default",
    "%s%n", "-x", "../x", "a/", "192.0.2.30", "192.0.2.0/24", "2001:db8::1", "ff:ff:ff:ff:ff:ff:ff:ff", "scp", "ge0"};
// clang-format on

struct Place {
    // Counted in bytes from the document's beginning, so a Place is stale once the document
    // changes before or inside it.
    size_t start;
    size_t length;
};

// Finds the values in a document: texts of elements, and members of JSON objects that hold no others.
std::vector<Place> valuesIn(std::string_view document, bool isJson)
{
    // A JSON value is found only with a blank after the colon, the way requestFor writes it.
    const std::string_view opening = isJson ? "\": " : ">";
    std::vector<Place> values;
    for (size_t start = 0; (start = document.find(opening, start)) != document.npos;) {
        start += opening.size();
        // Of a list only the first item is found.
        if (isJson && document.substr(start).starts_with('['))
            ++start;
        const bool isQuoted = isJson && document.substr(start).starts_with('"');
        start += isQuoted;
        const size_t end = document.find_first_of(isQuoted ? "\"" : isJson ? ",{}]\n" : "<\n", start);
        // An empty text in quotes is a value that can be filled. Elsewhere nothing between start
        // and end means that an object or another tag begins here.
        if (end != document.npos && (isQuoted || end > start))
            values.push_back({start, end - start});
    }
    // This name is an attribute, which the search for element texts above passes over.
    constexpr std::string_view association = "<Association name=\"";
    if (const size_t found = document.find(association); found != document.npos) {
        const size_t start = found + association.size();
        values.push_back({start, std::min(document.find('"', start), document.size()) - start});
    }
    return values;
}

// Finds the member or the property around a value, to remove it: if it is refused, the others may never be checked.
Place surrounding(std::string_view document, Place value, bool isJson)
{
    const bool isPlain = document.find("<Property ") != document.npos;
    // In {"a": 1, "b": 2} the value 2 grows to , "b": 2 with its comma, which leaves {"a": 1}. In
    // REST XML, <speed>4</speed> goes as a whole.
    const size_t start = document.rfind(isJson ? ", \"" : isPlain ? "<Property " : "<", value.start);
    const size_t after = value.start + value.length;
    const std::string_view closing = isPlain ? "</Property>" : ">";
    const size_t end = isJson ? document.find_first_of(",}", after) : document.find(closing, after);
    if (start == document.npos || end == document.npos)
        return value;
    return {start, end - start + (isJson ? 0 : closing.size())};
}

// Adding, repeating or removing can change the number of properties, so the attribute is set anew
// from those present. Documents without it stay as they are.
void countProperties(std::string& document)
{
    constexpr std::string_view attribute = "propertyCount=\"";
    size_t count = 0;
    for (size_t place = 0; (place = document.find("<Property ", place)) != document.npos; ++place)
        ++count;
    if (const size_t found = document.find(attribute); found != document.npos) {
        const size_t start = found + attribute.size();
        document.replace(start, document.find('"', start) - start, std::to_string(count));
    }
}

// Returns the texts in quotes in a line, except for sentences.
std::vector<std::string> quotedIn(std::string_view line)
{
    std::vector<std::string> words;
    for (size_t start, end; (start = line.find('"')) != line.npos && (end = line.find('"', ++start)) != line.npos;
         line.remove_prefix(end + 1)) {
        // A backslash, < or & could not be put into a document as it stands, and a blank marks a
        // sentence.
        if (const auto word = line.substr(start, end - start); word.find_first_of(" \\<&") == word.npos)
            words.emplace_back(word);
    }
    return words;
}

// Returns the words in all sources whose path begins like this.
const std::vector<std::string>& wordsAt(const fs::path& start)
{
    // The sources are read once for each path and then kept, since the mutator runs for a great
    // many inputs.
    static std::map<fs::path, std::vector<std::string>> known;
    if (!known.contains(start)) {
        // The empty word makes sure that there is one to choose, even if no file matches or the
        // folder cannot be opened.
        std::set<std::string> words{""};
        std::error_code ignored;
        for (const fs::path& file : fs::recursive_directory_iterator(start.parent_path(), ignored)) {
            // This compares only the beginning: dir/port takes in dir/port.cpp and dir/port.h, and
            // dir/ takes in the whole folder.
            if (!file.string().starts_with(start.string()) || file.extension() == ".def")
                continue;
            std::ifstream source(file);
            for (std::string line; std::getline(source, line);) {
                if (!line.starts_with('#'))
                    std::ranges::copy(quotedIn(line), std::inserter(words, words.end()));
            }
        }
        known[start].assign(words.begin(), words.end());
    }
    return known[start];
}

// The sources with words that a class may know: its provider, the provider's folder, and the tests of the family.
std::vector<fs::path> sourcesOf(const MOX_ClassEntry& entry)
{
    // Built on the first call only. A file providers/fan/tray.def gives its classes the paths
    // providers/fan/tray, providers/fan/ and tests/providers/fan.
    static const auto sources = [] {
        const fs::path root = SOURCE_FOLDER;
        std::map<std::string, std::vector<fs::path>> byClass;
        for (const fs::path& file : fs::recursive_directory_iterator(root / "providers")) {
            // Other files are replaced by an empty path, which does not open, so the loop below
            // ends at once.
            std::ifstream rows(file.extension() == ".def" ? file : "");
            for (std::string row; std::getline(rows, row);) {
                if (row.starts_with("MOX_CLASS("))
                    byClass[quotedIn(row).at(0)] = {file.parent_path() / file.stem(), file.parent_path() / "",
                                                    root / "tests/providers" /
                                                        *file.lexically_relative(root / "providers").begin()};
            }
        }
        return byClass;
    }();
    const auto found = sources.find(entry.classId->name);
    return found != sources.end() ? found->second : std::vector<fs::path>{SOURCE_FOLDER "/rest_examples/"};
}

const MOX_ClassEntry* classOf(const std::string& document, Form form)
{
    const size_t found = document.find(form == Form::Json ? "\"classname\":" : "<Class ");
    const auto words = quotedIn(std::string_view(document).substr(std::min(found, document.size()), 120));
    // In JSON the first quoted word is "classname" itself and the class comes second. In XML the
    // class comes first.
    const size_t place = form == Form::Json;
    // With too few words the span is empty, so words[place] is never read out of range and the
    // result is null.
    for (const auto& entry : std::span(classes, words.size() > place ? num_classes : 0)) {
        if (words[place] == (form == Form::PlainXml ? entry.classId->name : entry.classId->restName))
            return &entry;
    }
    return nullptr;
}

// Adds a property as the first one of the object.
void addProperty(std::string& document, Form form, const MOX_ClassEntry& entry, const MOX_PropertyDesc& property)
{
    const std::string name = entry.classId->restName;
    size_t place = form == Form::Json      ? document.find('{', document.rfind('"' + name + "\":"))
                   : form == Form::RestXml ? document.find('>', document.find('<' + name + '>'))
                                           : document.find('>', document.find("<Class "));
    // The place is compared before it moves on past the brace or bracket. In JSON a comma follows
    // only if the object already has members: {} becomes {"a": 1}, and {"b": 2} becomes {"a": 1,
    // "b": 2}.
    if (place++ != document.npos)
        document.insert(place, written(property, form) + (form == Form::Json && document[place] != '}' ? ", " : ""));
}

// Replaces an item of a list by this many items with rising values.
std::string repeated(const std::string& document, Place value, bool isJson, size_t count)
{
    const std::string stem = document.substr(value.start, value.length);
    const size_t tag = document.rfind('<', value.start) + 1;
    const auto element = document.substr(tag, value.start - tag);
    // The outer tags or quotes stay in the document, so only what separates two items is built
    // here. For <port>3</port> that is </port><port>, and any attributes are left out of the
    // closing tag.
    const std::string between = !isJson ? "</" + element.substr(0, element.find_first_of(" >")) + "><" + element
                                : document[value.start - 1] == '"' ? "\", \""
                                                                   : ", ";
    std::string list = stem;
    for (size_t i = 0; i < count; ++i) {
        const auto number = std::to_string(i);
        // Only the digits at the end are replaced, with one 0 in front if there were more of them
        // than now: 0/12 is followed by 0/00, 0/01 and so on. If all are digits, npos + 1 is 0 and
        // nothing is kept.
        const size_t kept = stem.find_last_not_of("0123456789") + 1;
        list += between + stem.substr(0, kept) + (stem.size() - kept > number.size() ? "0" : "") + number;
    }
    return list;
}

} // namespace

// libFuzzer calls this instead of its own mutation. It makes one change to the document, and each
// choice here is drawn from seed.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed)
{
    std::minstd_rand random(seed);
    const auto oneOf = [&](const auto& all) { return all[random() % std::size(all)]; };
    std::string document(reinterpret_cast<const char*>(data), size);
    const Form form = formOf(document);
    const bool isJson = form == Form::Json;
    const auto* entry = classOf(document, form);
    auto values = valuesIn(document, isJson);
    // What stands before the "class" member, such as the opcode and the class name, is left alone,
    // so that the request still finds its class.
    if (const size_t objects = document.find("\"class\""); isJson && objects != document.npos)
        std::erase_if(values, [&](Place value) { return value.start < objects; });
    // Without a known class there are no properties to choose from. One in twelve of the others
    // also gets plain changes of bytes, which keep the parser tested.
    if (!entry || random() % 12 == 0)
        return LLVMFuzzerMutate(data, size, maxSize);

    if (values.empty() || random() % 6 == 0) {
        auto properties = propertiesOf(*entry, form);
        // Properties that can only be read and are no key are added only to extrinsic requests.
        if (document.find("Extrinsic") == document.npos)
            std::erase_if(properties, [](const auto* id) { return id->access == MOX_READ && !id->isKey; });
        // oneOf() divides by the size, so it must not get an empty list.
        if (properties.empty())
            return LLVMFuzzerMutate(data, size, maxSize);
        addProperty(document, form, *entry, *oneOf(properties));
    } else {
        Place place = oneOf(values);
        std::string value = document.substr(place.start, place.length);
        const bool isTruth = value == "true" || value == "false";
        const bool isNumber = !value.empty() && value.find_first_not_of("-0123456789") == value.npos;
        // Ways 0 to 2 remove the value with its surroundings. After that a truth value is flipped
        // whatever the way. Way 3 makes a list. A number then takes 4 to 9 for a listed number and
        // 10 to 13 for a random one. Other texts take 4 for a number, 5 to 10 for a word from the
        // sources, 11 and 12 for a listed text, and 13 for a long tail. Ways 14 and 15 go to
        // libFuzzer.
        const auto way = random() % 16;
        if (way < 3) {
            place = surrounding(document, place, isJson);
            value.clear();
        } else if (isTruth) {
            value = value == "true" ? "false" : "true";
        } else if (way == 3) {
            // Adds 1 to 512 items, as % binds more tightly than the shift.
            value = repeated(document, place, isJson, size_t{1} << random() % 10);
        } else if (way == 4 || (isNumber && way < 10)) {
            value = oneOf(numbers);
        } else if (isNumber && way < 14) {
            // The limit is itself random, from 2 to 4096, so small numbers come up more often.
            value = std::to_string(random() % (2u << random() % 12));
        } else if (way < 11) {
            value = oneOf(wordsAt(oneOf(sourcesOf(*entry))));
        } else if (way < 13) {
            value = oneOf(texts);
        } else if (way == 13) {
            // Adds 1 to 4096 characters, a power of two less 0 to 7.
            value.append((size_t{8} << random() % 10) - random() % 8, oneOf(std::string_view("a1,/")));
        } else {
            const size_t length = value.size();
            // Gives libFuzzer 32 spare bytes to grow into. The next line cuts the value to the
            // length it returns.
            value.resize(length + 32);
            value.resize(LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(value.data()), length, value.size()));
        }
        document.replace(place.start, place.length, value);
    }
    countProperties(document);
    // A document longer than maxSize loses its end, and the number of bytes really copied is
    // returned.
    return document.copy(reinterpret_cast<char*>(data), maxSize);
}
