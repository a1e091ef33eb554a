// Writes the documents that the fuzzer starts with: each operation of each class, and each method, with the keys and
// values of objects on the simulated switch.
//
//   fuzz_seeds FOLDER
#include <jansson.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "core/requests/extrinsic.h"
#include "tests/fuzz/fuzzed_switch.h"
#include "tests/fuzz/samples.h"

using namespace mox;
using namespace mox::test;

namespace {

// Returns the property of the first or last object in a reply, written for a request. Empty when it has no value.
std::string listed(std::string_view reply, const MOX_PropertyDesc& property, Form form, bool ofLast)
{
    const std::string name = form == Form::PlainXml ? property.name : property.restName;
    // The opening has to match the reply character for character: JSON has one blank after the
    // colon, and the plain XML one stops after the name because other attributes may follow.
    const auto opening = form == Form::Json      ? '"' + name + "\": "
                         : form == Form::RestXml ? '<' + name + '>'
                                                 : "<Property name=\"" + name + '"';
    const size_t start = ofLast ? reply.rfind(opening) : reply.find(opening);
    if (start == reply.npos)
        return "";
    reply.remove_prefix(start + opening.size());
    if (form == Form::Json) {
        // Only the value is parsed and not the text behind it, hence no check for the end of
        // input; it may also be a bare number or string. A failed parse gives null, for which
        // json_dumps returns null too, and the result is empty.
        json_t* value = json_loadb(reply.data(), reply.size(), JSON_DECODE_ANY | JSON_DISABLE_EOF_CHECK, nullptr);
        char* text = json_dumps(value, JSON_ENCODE_ANY);
        const auto member = text ? opening + text : "";
        free(text);
        json_decref(value);
        return member;
    }
    const auto closing = form == Form::RestXml ? "</" + name + '>' : "</Property>";
    const std::string content(reply.substr(0, reply.find(closing)));
    // An empty element counts as no value, which makes addSeeds() fall back to written().
    const bool isEmpty =
        content.empty() || content.find("<Value></") != content.npos || content.find("/>") != content.npos;
    return isEmpty ? "" : opening + content + closing;
}

// Whether a method may take objects of a class, which only its handler knows. Most methods and classes have similar
// names, and a handler refuses an empty object of a wrong class.
bool mayTake(FuzzedSwitch& fuzzed, const std::string& method, const MOX_ClassEntry& entry)
{
    constexpr size_t stem = 5;
    const auto& operations = *entry.operations;
    const bool isNamesake = strcasestr(entry.classId->name, method.substr(0, stem).c_str());
    // A class that can be enumerated or read is tried only with methods whose first five
    // characters occur in its name, in upper or lower case. A class with neither operation is
    // tried with every method.
    if ((operations.enumerateInstances || operations.get) && !isNamesake)
        return false;
    // Calls the method without content. A refusal can come as the result code, as that number
    // between two tags of the reply, or in words, so all three are checked.
    const auto [result, reply] = fuzzed.answer(requestFor(entry, Form::PlainXml, "Extrinsic", "", method), 0);
    return result.code != MOX_INVALID_CLASS &&
           reply.find('>' + std::to_string(MOX_INVALID_CLASS) + '<') == reply.npos &&
           !strcasestr(reply.c_str(), "invalid class");
}

// The reply of the first logical switch that has objects of the class.
struct Listing {
    std::string reply;
    std::string blanks; // select this switch
};

// Asks one logical switch after another: with three of them the request ends in no, one and two
// blanks. The first reply with a value for any property wins. If there is none, both strings stay
// empty and addSeeds() has only made-up values.
Listing listingOf(FuzzedSwitch& fuzzed, const MOX_ClassEntry& entry, Form form)
{
    const auto request =
        requestFor(entry, form, entry.operations->enumerateInstances ? "EnumerateInstances" : "GetInstance");
    for (std::string blanks; blanks.size() < tarix::model().switches.size(); blanks += ' ') {
        auto reply = fuzzed.answer(request + blanks, form == Form::PlainXml ? 0 : uint32_t{MOX_SESSION_REST}).reply;
        for (const auto* property : propertiesOf(entry, form)) {
            if (!listed(reply, *property, form, false).empty())
                return {reply, blanks};
        }
    }
    return {};
}

void addSeeds(std::set<std::string>& seeds, const MOX_ClassEntry& entry, Form form, const Listing& listing, bool ofLast,
              const std::vector<std::string>& methods)
{
    // Members of a JSON object need a comma between them, but none beside an empty part.
    const auto joined = [&](const std::string& first, const std::string& second) {
        return first + (form == Form::Json && !first.empty() && !second.empty() ? ", " : "") + second;
    };
    // The blanks send the seed to the switch whose objects it names. The set drops repeats, as
    // when the first and the last object are the same.
    const auto add = [&](bool offered, const char* opcode, const std::string& content, const std::string& method = "") {
        if (offered)
            seeds.insert(requestFor(entry, form, opcode, content, method) + listing.blanks);
    };
    const auto& offers = *entry.operations;
    std::string keys, newKeys, settings, all;
    std::vector<std::string> singleSettings;
    for (const auto* property : propertiesOf(entry, form)) {
        auto text = listed(listing.reply, *property, form, ofLast);
        // Values above 1000 characters give way to made-up ones, which keeps the seeds short.
        if (text.empty() || text.size() > 1000)
            text = written(*property, form);
        all = joined(all, text);
        if (property->isKey) {
            keys = joined(keys, text);
            newKeys = joined(newKeys, written(*property, form));
        } else if (property->access != MOX_READ) {
            settings = joined(settings, text);
            singleSettings.push_back(text);
        }
    }
    add(offers.enumerateInstances, "EnumerateInstances", "");
    add(offers.get, "GetInstance", keys);
    // Listed keys lead to an object from the reply and made-up ones normally to none, so creating
    // and deleting are seeded for both cases.
    for (const auto& key : {keys, newKeys}) {
        add(offers.create, "CreateInstance", key);
        add(offers.create, "CreateInstance", joined(key, settings));
        add(offers.deleteInstance, "DeleteInstance", key);
    }
    add(offers.set, "SetInstance", joined(keys, settings));
    add(offers.set && offers.create, "PutInstance", joined(keys, settings));
    for (const auto& setting : singleSettings) {
        add(offers.set && form != Form::RestXml, "SetInstance", joined(keys, setting));
        add(offers.deleteInstance && form == Form::Json, "DeleteInstance", joined(keys, setting));
    }
    for (const auto& method : methods) {
        for (const auto& content : {keys, all})
            add(true, "Extrinsic", content, method);
    }
    if (form != Form::PlainXml)
        return;
    add(offers.enumerateInstanceKeys, "EnumerateInstanceKeys", "");
    add(offers.enumerateSelectedInstances, "EnumerateSelectedInstances", keys);
    // Puts mox_new. before the name of the last key, so name="id" becomes name="mox_new.id", and
    // sends it behind the present keys. A class without keys gets no such seed.
    if (const size_t name = newKeys.rfind(" name=\""); name != newKeys.npos)
        add(offers.rename, "RenameInstance",
            keys + "<Property name=\"mox_new." + newKeys.substr(name + strlen(" name=\"")));
    const auto associated = keys + R"(<Association name="Stats" objectCount="0"/>)";
    add(offers.enumerateAssociatedInstances, "EnumerateAssociatedInstances", associated);
    add(offers.enumerateAssociatedInstanceKeys, "EnumerateAssociatedInstanceKeys", associated);
    add(offers.createAssociatedInstances, "CreateAssociatedInstances", associated);
    add(offers.deleteAssociatedInstances, "DeleteAssociatedInstances", associated);
}

} // namespace

// Finds out which methods each class takes, then lists objects and collects the seeds, and writes
// the files last. Needs exactly one argument, the folder, and returns 2 otherwise.
int main(int count, char** arguments)
{
    if (count != 2)
        return 2;
    FuzzedSwitch fuzzed;
    std::vector<std::vector<std::string>> methods(num_classes);
    for (int i = 0; i < num_classes; ++i) {
        for (const auto& method : extrinsicMethods) {
            if (mayTake(fuzzed, method.name, classes[i]))
                methods[i].push_back(method.name);
        }
    }
    // The trials above ran handlers that may have changed objects, so this has to come before the
    // listing.
    fuzzed.renew();

    std::set<std::string> seeds;
    for (int i = 0; i < num_classes; ++i) {
        for (const Form form : {Form::PlainXml, Form::RestXml, Form::Json}) {
            if (form != Form::PlainXml && !classes[i].restExposed)
                continue;
            const auto listing = listingOf(fuzzed, classes[i], form);
            for (const bool ofLast : {false, true})
                addSeeds(seeds, classes[i], form, listing, ofLast, methods[i]);
        }
    }
    const std::filesystem::path folder = arguments[1];
    std::filesystem::create_directories(folder);
    // The set is sorted, so the same seeds get the same numbers in each run. Each stream is a
    // temporary that closes its file at the end of the statement.
    for (size_t number = 0; const auto& seed : seeds)
        std::ofstream(folder / std::to_string(number++)) << seed;
}
