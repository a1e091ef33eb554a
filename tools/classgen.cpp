// Turns the .def files of the management classes into C++, one folder at a time, so that a change in one family does
// not recompile the others:
//
//   mox/classes/NAME.h   what the folder's classes export; mox/classes.h includes them all
//   FOLDER/classes.h     what their providers write
//   FOLDER/classes.cpp   their metadata, and the exported functions around the providers'
//   tables.cpp           the class table and the table of the Extrinsic methods
//
//   classgen OUTPUT_FOLDER DEF_FILE...     run in the root of the sources; the class table keeps the order of the files
//
// A .def file describes one class and the Extrinsic methods that take its objects:
//
//   // A comment that becomes the class's comment in its header.
//   MOX_CLASS(STEM, "Zorvant_Name", "rest-name", LIST or CONTAINER)
//   MOX_PROPERTY(index, SYMBOL, "Name", TYPE, "rest-leaf", ACCESS, .attribute = value, ...)
//   MOX_SLOT(OPERATION, function, .attribute = value, ...)
//   MOX_METHOD("MethodName", handler, .attribute = value, ...)
//
// To call a method, a caller needs the right to the class of the same file.
// A property with the attribute .secret = 1 is a password or a key: replies never show its value.
// A class with the attribute .inTable = 0 is exported but has no row in the class table.
// An exported function refuses a call without one of its arguments, with the text .missingArgument if the row has one.
// With the attribute .checksArguments = 1 the provider does that itself.

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

using Row = std::vector<std::string>;

// The cells stay as they are written in the .def file. Names keep their quotes, so they can be
// pasted into C++ as string literals, and a missing REST name is the two characters "" and not an
// empty string. The index stays text too and is converted where it is compared.
struct Property {
    std::string index, symbol, name, type, restName, access;
    std::map<std::string, std::string> attributes; // isRest, encoding, platformMask, ...
};

// The name stands for two functions: the provider's in namespace mox and the exported one around
// it, which guard() writes.
struct Function {
    std::string name;
    std::map<std::string, std::string> attributes; // missingArgument, checksArguments
};

// An empty stem means that no MOX_CLASS row has been read yet; readClass decides by it which rows
// and comments it accepts.
struct Class {
    std::string comment, stem, name, restName, kind;
    std::map<std::string, std::string> attributes;
    std::vector<Property> properties;
    std::map<std::string, Function> slots;                 // by operation
    std::vector<std::pair<std::string, Function>> methods; // name, handler
};

// One operation as text: its word in the .def files, its member in MOX_OperationTable, the type
// that declares its function, and the parameters and arguments for the exported function. The
// parameters must agree with the type, because the headers declare with the type while guard()
// defines with the parameters.
struct Slot {
    const char* operation;
    const char* field;
    const char* type;
    const char* parameters;
    const char* arguments;
};

// The names of the parameters matter as well: the argument lists use them, and requireArguments
// decides by name which ones may be missing.
constexpr char objectParameters[] = "MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance";
constexpr char listParameters[] =
    "MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out";
constexpr char associatedListParameters[] = "MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId* "
                                            "associated, MOX_Instance* instance, MOX_InstanceList* out";
// Here the instance comes before the target, the other way round from objectParameters. The
// arguments in the table below have to follow the same order.
constexpr char changeParameters[] = "MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn";
// The list of associated objects is passed by value, so there is no pointer that could be tested
// for null.
constexpr char associatedChangeParameters[] =
    "MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance, const MOX_ClassId* associated, "
    "MOX_InstanceList associatedInstances";
constexpr char associatedChangeArguments[] = "session, targetWwn, instance, associated, associatedInstances";

// In the order of the operation table.
constexpr Slot slots[] = {
    {"GET", "get", "MOX_GetSlot", objectParameters, "session, targetWwn, instance"},
    {"ENUMERATE_INSTANCES", "enumerateInstances", "MOX_EnumerateSlot", listParameters, "session, id, targetWwn, out"},
    {"ENUMERATE_INSTANCE_KEYS", "enumerateInstanceKeys", "MOX_EnumerateSlot", listParameters,
     "session, id, targetWwn, out"},
    {"ENUMERATE_ASSOCIATED_INSTANCES", "enumerateAssociatedInstances", "MOX_EnumerateAssociatedSlot",
     associatedListParameters, "session, targetWwn, associated, instance, out"},
    {"ENUMERATE_ASSOCIATED_INSTANCE_KEYS", "enumerateAssociatedInstanceKeys", "MOX_EnumerateAssociatedSlot",
     associatedListParameters, "session, targetWwn, associated, instance, out"},
    {"DELETE", "deleteInstance", "MOX_ChangeSlot", changeParameters, "session, instance, targetWwn"},
    {"CREATE", "create", "MOX_ChangeSlot", changeParameters, "session, instance, targetWwn"},
    {"SET", "set", "MOX_ChangeSlot", changeParameters, "session, instance, targetWwn"},
    {"ENUMERATE_SELECTED_INSTANCES", "enumerateSelectedInstances", "MOX_EnumerateSelectedSlot",
     "MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out, "
     "MOX_Instance* selection",
     "session, id, targetWwn, out, selection"},
    {"CREATE_ASSOCIATED_INSTANCES", "createAssociatedInstances", "MOX_ChangeAssociatedSlot", associatedChangeParameters,
     associatedChangeArguments},
    {"DELETE_ASSOCIATED_INSTANCES", "deleteAssociatedInstances", "MOX_ChangeAssociatedSlot", associatedChangeParameters,
     associatedChangeArguments},
    {"RENAME", "rename", "MOX_RenameSlot", objectParameters, "session, targetWwn, instance"},
    {"SET_ASSOCIATED_INSTANCE", "setAssociatedInstance", "MOX_ChangeAssociatedSlot", associatedChangeParameters,
     associatedChangeArguments},
    {"GET_ASSOCIATED_INSTANCE", "getAssociatedInstance", "MOX_ChangeAssociatedSlot", associatedChangeParameters,
     associatedChangeArguments},
    {"VALIDATE_CACHE", "validateCache", "MOX_ValidateCacheSlot", "MOX_Session* session, const MOX_Token* token",
     "session, token"},
    {"CLI_USAGE", "cliUsage", "MOX_CliUsageSlot", "", ""},
};

// Operation and member are empty because a method has no place in a class's operation table. It is
// found through the table of methods in tables.cpp instead.
constexpr Slot methodSlot = {"", "", "MOX_ExtrinsicHandler",
                             "MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation",
                             "session, targetWwn, operation"};

// Taken from the table itself, so an operation added there is known to the parser at once.
std::set<std::string> operationNames()
{
    std::set<std::string> names;
    for (const auto& slot : slots)
        names.insert(slot.operation);
    return names;
}

// The words of the .def files that have another name in the headers.
const std::map<std::string, std::string> words = {
    {"BASE64", "MOX_BASE64_ENCODING"},
    {"HIDDEN_IN_AG", "MOX_HIDDEN_IN_AG"},
    {"ONLY_IN_AG", "MOX_ONLY_IN_AG"},
    {"HIDDEN_IN_AG | ONLY_IN_AG", "MOX_HIDDEN_IN_AG | MOX_ONLY_IN_AG"},
};

// How a property may be used, as a comment in the header.
const std::map<std::string, std::string> accessTexts = {
    {"KEY", "key"},        {"KEY_WRITE", "key, write only"}, {"KEY_READ_WRITE", "key, read and write"},
    {"READ", "read only"}, {"WRITE", "write only"},          {"READ_WRITE", "read and write"},
};

std::string trimmed(const std::string& text)
{
    // Blank text has to be caught first, since substr throws when it starts at npos. For two
    // spaces, GET and a tab, first is 2 and the last place is 4, which gives three characters.
    const auto first = text.find_first_not_of(" \t");
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(" \t") - first + 1);
}

// Refuses unknown words. A mistyped one would otherwise show only when somebody uses it.
void checkKnown(const std::string& word, const std::set<std::string>& known)
{
    // The message gets the name of the .def file on its way out, in readFolders.
    if (!known.count(word))
        throw std::runtime_error("there is no " + word);
}

// Splits a row at the commas that are not in quotes.
Row splitArguments(const std::string& text)
{
    // Starts with one empty cell, so even an empty text gives a row with one cell. Callers may use
    // the first cell without a check, and requireArguments counts on the empty one.
    Row row(1);
    bool quoted = false;
    for (char c : text) {
        // A quote switches the state and also stays in the cell. The text "a, b", 1 gives two
        // cells, the first still in its quotes. Brackets and braces do not protect a comma.
        quoted ^= c == '"';
        if (c == ',' && !quoted)
            row.emplace_back();
        else
            row.back() += c;
    }
    for (auto& cell : row)
        cell = trimmed(cell);
    return row;
}

// Reads the cells from `first` on, each as .name = value. If a name comes twice, the last value
// wins. A comma at the end of a row leaves an empty cell, which is refused here as well.
std::map<std::string, std::string> attributesFrom(const Row& row, size_t first, const std::set<std::string>& known)
{
    std::map<std::string, std::string> attributes;
    for (size_t i = first; i < row.size(); ++i) {
        // Only the first equals sign separates, so a value may contain others. In ".secret = 1" it
        // is at place 8, and the seven characters behind the dot, trimmed, are the name.
        const auto equals = row[i].find('=');
        if (row[i][0] != '.' || equals == std::string::npos)
            throw std::runtime_error("not an attribute: " + row[i]);
        const auto name = trimmed(row[i].substr(1, equals - 1));
        checkKnown(name, known);
        const auto value = trimmed(row[i].substr(equals + 1));
        // A value is translated only if it matches as a whole, which is why the combination of two
        // flags has an entry of its own. Any other value goes unchanged into the generated code,
        // where the compiler judges it.
        const auto word = words.find(value);
        attributes[name] = word == words.end() ? value : word->second;
    }
    return attributes;
}

Property propertyFrom(const Row& row)
{
    if (row.size() < 6)
        throw std::runtime_error("a property needs six cells");
    // Checked here so that the lookup of the access text in declare() cannot fail later, when the
    // file's name is no longer known.
    if (!accessTexts.count(row[5]))
        throw std::runtime_error("there is no access " + row[5]);
    const std::set<std::string> attributes = {"encoding",       "isRest",       "platformMask",
                                              "querySupported", "restItemName", "secret"};
    Property property{row[0], row[1], row[2], row[3], row[4], row[5], attributesFrom(row, 6, attributes)};
    // The type becomes the end of a constant's name, so UINT32 in a row turns into
    // mox_ptype_uint32.
    for (char& c : property.type)
        c = static_cast<char>(tolower(c));
    return property;
}

// Takes rows of MOX_SLOT and MOX_METHOD alike. The caller has made sure that there are two cells,
// and keeps the first one, the operation or the method's name, itself.
Function functionFrom(const Row& row)
{
    return {row[1], attributesFrom(row, 2, {"missingArgument", "checksArguments"})};
}

Class readClass(const std::filesystem::path& path)
{
    std::ifstream file(path);
    if (!file)
        throw std::runtime_error("cannot be read");
    // The rows fill this object one after the other. Whatever does not fit ends the reading with
    // an exception, so a class is returned complete or not at all.
    Class result;
    std::string line;
    while (std::getline(file, line)) {
        line = trimmed(line);
        if (line.starts_with("//")) {
            // Only comments above the class row are kept, with their slashes and a line break,
            // ready to be pasted into the header. Later ones are for readers of the .def file.
            if (result.stem.empty())
                result.comment += line + "\n";
            continue;
        }
        if (line.empty())
            continue;
        // A row has to stand on one line and end with its closing bracket, so it cannot be wrapped
        // or followed by a comment.
        const auto open = line.find('(');
        if (open == std::string::npos || line.back() != ')')
            throw std::runtime_error("not a row: " + line);
        const auto kind = line.substr(0, open);
        // Takes what is between the first opening bracket and the last character. For
        // MOX_SLOT(GET, f) the bracket is at place 8 of 16 characters, which leaves the 6 of "GET,
        // f".
        const auto row = splitArguments(line.substr(open + 1, line.size() - open - 2));
        // A second class row in the same file fails the test for an empty stem and ends in the
        // last branch as "not a row".
        if (kind == "MOX_CLASS" && row.size() >= 4 && result.stem.empty()) {
            result.stem = row[0], result.name = row[1], result.restName = row[2], result.kind = row[3];
            result.attributes = attributesFrom(row, 4, {"restExposed", "inTable"});
        } else if (kind == "MOX_PROPERTY") {
            const auto property = propertyFrom(row);
            // The indexes must strictly rise, so a repeated one is refused too. define() fills the
            // gaps on this assumption, and declareIndexes takes the last index for the highest.
            if (!result.properties.empty() && std::stoi(property.index) <= std::stoi(result.properties.back().index))
                throw std::runtime_error("not in the order of the indexes: " + line);
            result.properties.push_back(property);
        } else if (kind == "MOX_SLOT" && row.size() >= 2) {
            checkKnown(row[0], operationNames());
            // A second row for the same operation replaces the first.
            result.slots[row[0]] = functionFrom(row);
        } else if (kind == "MOX_METHOD" && row.size() >= 2 && !result.stem.empty()) {
            result.methods.emplace_back(row[0], functionFrom(row));
        } else {
            throw std::runtime_error("not a row: " + line);
        }
    }
    if (result.stem.empty())
        throw std::runtime_error("there is no class");
    return result;
}

// Defaults are applied only when the code is written, so the parsed class shows what its file
// says. The caller names the default, which may depend on other cells.
std::string attribute(const std::map<std::string, std::string>& attributes, const char* name, std::string otherwise)
{
    const auto found = attributes.find(name);
    return found == attributes.end() ? otherwise : found->second;
}

// The functions that a class defines, each with its slot.
using Operations = std::vector<std::pair<const Slot*, Function>>;

Operations operationsOf(const Class& c)
{
    // These two are not declared or defined for a class, as they are shared defaults. The class
    // still uses them: define() reads the slots directly and puts them into the operation table.
    const std::set<std::string> ofCore = {"mox_DefaultEnumerateInstances", "mox_DefaultEnumerateAssociatedInstances"};
    Operations operations;
    // Follows the order of the table and not of the rows, so moving rows in a .def file does not
    // change the output. The pointers refer to constants and stay valid after the return.
    for (const auto& slot : slots) {
        const auto function = c.slots.find(slot.operation);
        if (function != c.slots.end() && !ofCore.count(function->second.name))
            operations.emplace_back(&slot, function->second);
    }
    for (const auto& [name, handler] : c.methods)
        operations.emplace_back(&methodSlot, handler);
    return operations;
}

void declare(std::ostream& out, const Operations& operations)
{
    // The slot types are function types, so a line such as "MOX_GetSlot name;" declares a
    // function. It is written twice, inside extern "C" for the callers and inside namespace mox
    // for the provider.
    for (const auto& [slot, function] : operations)
        out << slot->type << " " << function.name << ";\n";
}

// The name in XML and the name in REST documents, as a comment in the header.
std::string bothNames(const std::string& name, const std::string& restName)
{
    return name + (restName == "\"\"" ? "" : ", REST " + restName);
}

void declare(std::ostream& out, const Class& c)
{
    // The stem PORT gives ZORVANT_PORT_ID, ZORVANT_PORT_properties and so on. define() and the
    // tables build the same names again, so a change of the pattern has to be made in all of them.
    const auto prefix = "ZORVANT_" + c.stem + "_";
    out << "extern const MOX_ClassId " << prefix << "ID; // " << bothNames(c.name, c.restName) << "\n";
    for (const auto& property : c.properties)
        out << "extern const MOX_PropertyDesc " << prefix << property.symbol << "_ID; // " << property.type << " "
            << bothNames(property.name, property.restName) << ", " << accessTexts.at(property.access) << "\n";
    // The header gives the array no size, so users need num_properties to know where it ends.
    out << "extern const MOX_Property " << prefix << "properties[];\n"
        << "extern const int32_t " << prefix << "num_properties;\n"
        << "extern const MOX_OperationTable " << prefix << "vtable;\n";
}

void declareIndexes(std::ostream& out, const Class& c)
{
    out << "\nenum : int32_t {\n";
    for (const auto& property : c.properties)
        out << "    " << c.stem << "_" << property.symbol << " = " << property.index << ",\n";
    // Without a value of its own, the name continues from the last index: after 0 and 2 it is 3,
    // the same as num_properties. For a class without properties it is 0.
    out << "    " << c.stem << "_INDEX_COUNT, // one more than the last\n};\n";
}

// Refuses a call without an argument that the provider needs. The target, the token of a cached response and a list of
// associated objects may be missing. The text for a missing association is the same for all classes.
void requireArguments(std::ostream& out, const Slot& slot, const Function& function)
{
    // The empty name is here because splitting an empty argument list still gives one empty cell,
    // as for CLI_USAGE. Without it the generated condition would contain a "!" with nothing behind
    // it.
    const std::set<std::string> optional = {"", "targetWwn", "token", "associatedInstances"};
    const std::string association = "associated";
    std::string missing;
    const auto arguments = splitArguments(slot.arguments);
    for (const auto& argument : arguments) {
        // Builds the condition from the names: for GET it becomes "!session || !instance". The
        // association is left out because it has its own text below.
        if (argument != association && !optional.count(argument))
            missing += (missing.empty() ? "!" : " || !") + argument;
    }
    // A provider that checks its arguments itself gets neither of the two checks, so it must look
    // at the association as well.
    if (missing.empty() || attribute(function.attributes, "checksArguments", "0") == "1")
        return;
    // The attribute still has its quotes and is pasted as a literal; without it the result is made
    // from {}.
    out << "    if (" << missing << ")\n        return mox::failure(MOX_INVALID_PARAMETER, "
        << attribute(function.attributes, "missingArgument", "{}") << ");\n";
    // Compares whole names, so associatedInstances does not count as an association. This check
    // comes second, so a missing session or instance is reported first.
    if (std::count(arguments.begin(), arguments.end(), association))
        out << "    if (!associated)\n"
            << "        return mox::failure(MOX_INVALID_PARAMETER, \"Association name unspecified\");\n";
}

// Writes the exported function for each operation. It turns what the provider throws into a result.
void guard(std::ostream& out, const Operations& operations)
{
    for (const auto& [slot, function] : operations) {
        out << "\nMOX_Result " << function.name << "(" << slot->parameters << ")\n{\n";
        requireArguments(out, *slot, function);
        // The function inside has the same name, and only the qualification with mox:: keeps the
        // exported one from calling itself.
        out << "    return mox::guarded([&] { return mox::" << function.name << "(" << slot->arguments << "); });\n}\n";
    }
}

void define(std::ostream& out, const Class& c)
{
    const auto prefix = "ZORVANT_" + c.stem + "_";
    out << "\nconst MOX_ClassId " << prefix << "ID = {-1, " << c.name << ", " << c.restName << "};\n";
    for (const auto& p : c.properties) {
        // The access cell holds two facts, which are separated here: KEY_READ_WRITE gives a key
        // with MOX_READ_WRITE, since the prefix KEY_ has four characters. Plain KEY has nothing
        // behind it and counts as READ.
        const bool isKey = p.access.starts_with("KEY");
        const auto access = p.access == "KEY" ? "READ" : isKey ? p.access.substr(4) : p.access;
        // The values have no member names, so their order must be that of MOX_PropertyDesc. A
        // property counts as a REST property if it has a REST name, and its item name is that same
        // name, unless attributes say otherwise.
        out << "const MOX_PropertyDesc " << prefix << p.symbol << "_ID = {" << p.index << ", mox_ptype_" << p.type
            << ", " << p.name << ", " << isKey << ", " << attribute(p.attributes, "encoding", "MOX_NO_ENCODING") << ", "
            << attribute(p.attributes, "isRest", p.restName == "\"\"" ? "0" : "1") << ", " << p.restName << ", MOX_"
            << access << ", " << attribute(p.attributes, "platformMask", "0") << ", "
            << attribute(p.attributes, "restItemName", p.restName) << ", " << attribute(p.attributes, "secret", "0")
            << ", " << attribute(p.attributes, "querySupported", "0") << "};\n";
    }
    out << "const MOX_Property " << prefix << "properties[] = {\n";
    // Keeps the place in the array equal to the index of the property. With the indexes 0 and 3 it
    // writes the first, two empty entries and then the other, and the count ends at 4.
    int place = 0;
    for (const auto& p : c.properties) {
        for (; place < std::stoi(p.index); ++place)
            out << "    {}, // there is no property with this index\n";
        out << "    {&" << prefix << p.symbol << "_ID, {}, 0, 0},\n";
        ++place;
    }
    // C++ has no arrays without elements, so a class without properties gets one empty entry. The
    // count stays 0, so nobody should look at it.
    if (c.properties.empty())
        out << "    {},\n";
    out << "};\nconst int32_t " << prefix << "num_properties = " << place << ";\n"
        << "const MOX_OperationTable " << prefix << "vtable = {\n";
    // Designated initializers must come in the order of the struct's members, which is why the
    // table of slots keeps that order. An operation without a row is left null.
    for (const auto& slot : slots) {
        const auto function = c.slots.find(slot.operation);
        if (function != c.slots.end())
            out << "    ." << slot.field << " = " << function->second.name << ",\n";
    }
    out << "};\n";
}

void writeRow(std::ostream& out, const Class& c)
{
    const auto prefix = "ZORVANT_" + c.stem + "_";
    // The order of these values is that of the members of MOX_ClassEntry. A class with a REST name
    // is exposed to REST unless the attribute says otherwise.
    out << "    {&" << prefix << "ID, " << prefix << "properties, &" << prefix << "num_properties, &" << prefix
        << "vtable, " << attribute(c.attributes, "restExposed", c.restName == "\"\"" ? "0" : "1") << ", MOX_" << c.kind
        << "},\n";
}

// Writes the file only if it has changed, so that nothing is recompiled without need.
void save(const std::filesystem::path& path, const std::string& text)
{
    // An output stream does not create folders, so on the first run they have to be made before
    // the file is written.
    std::filesystem::create_directories(path.parent_path());
    std::stringstream old;
    // A file that does not exist reads as empty text. It is written all the same, because each
    // generated text has at least its heading and so differs from it.
    old << std::ifstream(path).rdbuf();
    if (old.str() != text)
        std::ofstream(path) << text;
}

// The classes of one folder share their headers and their source, in the order in which their
// files were given.
struct Folder {
    std::string path;
    std::vector<Class> classes;

    // "providers/fabric/zoning" gives mox/classes/fabric_zoning.h, and "core/classes" gives mox/classes/core.h.
    std::string publicHeader() const
    {
        // The name has to stay different for each folder, or two of them would write the same
        // header in turn. Slashes become underscores, so core/classes/audit gives core_audit.h.
        auto name = path.starts_with("providers/")     ? path.substr(path.find('/') + 1)
                    : path.starts_with("core/classes") ? "core" + path.substr(std::string("core/classes").size())
                                                       : path;
        std::replace(name.begin(), name.end(), '/', '_');
        return "mox/classes/" + name + ".h";
    }
};

std::vector<Folder> readFolders(const std::vector<std::filesystem::path>& files)
{
    std::vector<Folder> folders;
    std::set<std::string> names;
    for (const auto& file : files) {
        // A search through the vector keeps the folders in the order in which they first appear,
        // and with it the order of the class table. A map would sort them.
        auto folder = std::find_if(folders.begin(), folders.end(),
                                   [&](const Folder& known) { return known.path == file.parent_path(); });
        if (folder == folders.end())
            folder = folders.insert(folder, {file.parent_path(), {}});
        try {
            const auto& c = folder->classes.emplace_back(readClass(file));
            // The set spans all folders, so a name is refused even if its two classes are far
            // apart. Throwing inside this block adds the name of the second file to the message.
            if (!names.insert(c.name).second)
                throw std::runtime_error(c.name + " is described twice");
        } catch (const std::exception& error) {
            throw std::runtime_error(file.string() + ": " + error.what());
        }
    }
    return folders;
}

constexpr char origin[] = "// Made from the .def files.\n";

// `exported` has the functions that other folders have defined so far, since classes may share one.
void writeFolder(const std::filesystem::path& output, const Folder& folder, std::set<std::string>& exported)
{
    // All three texts are put together in memory during one pass over the classes, because save()
    // needs the finished text to compare it with the old file.
    std::ostringstream forUsers, forProviders, source;
    forUsers << "// What these management classes export: identity, properties and operations.\n"
             << origin << "#pragma once\n\n#include <mox/operation.h>\n#include <mox/request.h>\n\n"
             << "#pragma GCC visibility push(default)\nextern \"C\" {\n";
    forProviders << "// What providers write for their classes: the operations, with the index of each property.\n"
                 << origin << "#pragma once\n\n#include <" << folder.publicHeader() << ">\n\nnamespace mox {\n";
    source << origin << "#include \"" << folder.path << "/classes.h\"\n\n#include \"platform/result.h\"\n";
    for (const auto& c : folder.classes) {
        // Not constant, because functions that already have a definition are taken out further
        // down.
        auto operations = operationsOf(c);
        forUsers << "\n" << c.comment;
        for (const auto& [name, handler] : c.methods)
            forUsers << "// " << handler.name << " runs the method " << name << ".\n";
        declare(forUsers, c);
        declareIndexes(forProviders, c);
        define(source, c);
        // Both headers declare the complete list, before shared functions are removed. Repeating a
        // declaration is allowed; only a second definition would break the build.
        declare(forUsers, operations);
        declare(forProviders, operations);
        // Removes each function that an earlier class, in this folder or another, has already
        // defined, and notes the others. The argument checks of a shared function are therefore
        // made from the first class that names it.
        std::erase_if(operations,
                      [&](const auto& operation) { return !exported.insert(operation.second.name).second; });
        guard(source, operations);
    }
    forUsers << "\n} // extern \"C\"\n#pragma GCC visibility pop\n";
    forProviders << "\n} // namespace mox\n";
    save(output / folder.publicHeader(), forUsers.str());
    save(output / folder.path / "classes.h", forProviders.str());
    save(output / folder.path / "classes.cpp", source.str());
}

void writeTables(const std::filesystem::path& output, const std::vector<Folder>& folders)
{
    std::ostringstream includes, rows, methods;
    for (const auto& folder : folders) {
        includes << "#include <" << folder.publicHeader() << ">\n";
        for (const auto& c : folder.classes) {
            // Leaving a class out of the table does not affect its methods, which are listed below
            // in any case.
            if (attribute(c.attributes, "inTable", "1") == "1")
                writeRow(rows, c);
            // Each method is listed with the identity of the class from its file, which ties it to
            // the right that a caller needs.
            for (const auto& [name, handler] : c.methods)
                methods << "    {" << name << ", " << handler.name << ", &ZORVANT_" << c.stem << "_ID},\n";
        }
    }
    // Including every folder's header here gives tables.cpp the declarations for all the names in
    // its rows.
    save(output / "mox/classes.h",
         std::string("// All management classes.\n") + origin + "#pragma once\n\n" + includes.str());
    std::ostringstream source;
    source << origin << "#include <mox/classes.h>\n\n#include \"core/requests/extrinsic.h\"\n\n"
           << "const MOX_ClassEntry classes[] = {\n"
           << rows.str() << "};\nconst int32_t num_classes = std::size(classes);\n\n"
           << "constexpr mox::ExtrinsicMethod methods[] = {\n"
           << methods.str() << "};\nconst std::span<const mox::ExtrinsicMethod> mox::extrinsicMethods = methods;\n";
    save(output / "tables.cpp", source.str());
}

} // namespace

int main(int argc, char** argv)
try {
    // The program's own name counts as an argument, so this asks for the output folder and at
    // least one .def file.
    if (argc < 3)
        throw std::runtime_error("usage: classgen OUTPUT_FOLDER DEF_FILE...");
    // All files are read before anything is written, so a mistake found while reading leaves the
    // earlier output as it was.
    const auto folders = readFolders({argv + 2, argv + argc});
    // Shared by all folders, so the order of the files on the command line decides which folder
    // defines a function that several use.
    std::set<std::string> exported;
    for (const auto& folder : folders)
        writeFolder(argv[1], folder, exported);
    writeTables(argv[1], folders);
    return 0;
} catch (const std::exception& error) {
    // The exit status of 1 tells the build that the generated files cannot be used.
    std::cerr << "classgen: " << error.what() << "\n";
    return 1;
}
