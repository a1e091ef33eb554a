// Most changes of single bytes end in the parser. These keep a document's form and change or drop one of its values, so
// that it reaches a provider.
#include <algorithm>
#include <cstdint>
#include <random>
#include <string>
#include <string_view>
#include <vector>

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
    size_t start;
    size_t length;
};

// Texts of elements, or members' values that hold no others.
std::vector<Place> valuesIn(std::string_view document, bool isJson)
{
    const std::string_view opening = isJson ? "\": " : ">";
    std::vector<Place> values;
    for (size_t start = 0; (start = document.find(opening, start)) != document.npos;) {
        start += opening.size();
        if (isJson && document.substr(start).starts_with('['))
            ++start;
        const bool isQuoted = isJson && document.substr(start).starts_with('"');
        start += isQuoted;
        const size_t end = document.find_first_of(isQuoted ? "\"" : isJson ? ",{}]\n" : "<\n", start);
        if (end != document.npos && (isQuoted || end > start))
            values.push_back({start, end - start});
    }
    return values;
}

// The member or the property around a value: an earlier refusal of it may hide the others.
Place surrounding(std::string_view document, Place value, bool isJson)
{
    const bool isPlain = document.find("<Property ") != document.npos;
    const size_t start = document.rfind(isJson ? ", \"" : isPlain ? "<Property " : "<", value.start);
    const size_t after = value.start + value.length;
    const std::string_view closing = isPlain ? "</Property>" : ">";
    const size_t end = isJson ? document.find_first_of(",}", after) : document.find(closing, after);
    if (start == document.npos || end == document.npos)
        return value;
    return {start, end - start + (isJson ? 0 : closing.size())};
}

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

} // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed)
{
    std::mt19937 random(seed);
    const auto oneOf = [&](const auto& all) { return all[random() % std::size(all)]; };
    std::string document(reinterpret_cast<const char*>(data), size);
    const bool isJson = document.starts_with('{');
    auto values = valuesIn(document, isJson);
    if (const size_t objects = document.find("\"class\""); isJson && objects != document.npos)
        std::erase_if(values, [&](Place value) { return value.start < objects; });
    if (values.empty() || random() % 4 == 0)
        return LLVMFuzzerMutate(data, size, maxSize);

    Place place = oneOf(values);
    std::string value = document.substr(place.start, place.length);
    const bool isNumber = value.find_first_not_of("-0123456789") == value.npos || value == "true" || value == "false";
    const auto way = random() % 8;
    if (way < 2) {
        place = surrounding(document, place, isJson);
        value.clear();
    } else if (way == 2 || (isNumber && way < 7)) {
        value = oneOf(numbers);
    } else if (way < 5) {
        value = oneOf(texts);
    } else if (way == 5) {
        value.append((size_t{8} << random() % 8) - random() % 8, oneOf(std::string_view("a1,/")));
    } else {
        const size_t length = value.size();
        value.resize(length + 32);
        value.resize(LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(value.data()), length, value.size()));
    }
    document.replace(place.start, place.length, value);
    if (way < 2)
        countProperties(document);
    return document.copy(reinterpret_cast<char*>(data), maxSize);
}
