// Writes the documents that the fuzzer starts from: each operation of each class, and each method.
//
//   fuzz_seeds FOLDER     with the subfolders xml and json
#include <filesystem>
#include <fstream>

#include "core/objects/types.h"
#include "core/requests/extrinsic.h"
#include "platform/system/settle.h"
#include "tests/documents.h"

using namespace mox;
using namespace mox::test;

namespace {

std::string sampleOf(const MOX_PropertyDesc& property)
{
    const std::string_view name = property.name;
    if (property.type == mox_ptype_boolean_v2)
        return "true";
    if (propertyType(property.type).kind != ValueKind::Text && propertyType(property.type).kind != ValueKind::ValueMap)
        return "1";
    if (property.encoding == MOX_BASE64_ENCODING)
        return "c2FtcGxlLVRleHQx";
    const auto has = [&](const char* word) { return strcasestr(name.data(), word) != nullptr; };
    return has("wwn") ? "10:00:02:0a:0b:00:01:00" : has("port") ? "0/1" : has("addr") ? "192.0.2.7" : "sample";
}

std::string written(const MOX_PropertyDesc& property, Form form)
{
    const auto& type = propertyType(property.type);
    const auto value = sampleOf(property);
    const std::string leaf = property.restName, item = property.restItemName;
    if (form == Form::PlainXml)
        return "<Property name=\"" + std::string(property.name) + "\" type=\"" + std::string(type.wireName) + '"' +
               (type.isArray ? " itemCount=\"1\"" : "") + "><Value" +
               (type.kind == ValueKind::ValueMap ? " mapId=\"" + item + '"' : "") + '>' + value + "</Value></Property>";
    if (form == Form::RestXml)
        return '<' + leaf + '>' + (type.isArray ? '<' + item + '>' + value + "</" + item + '>' : value) + "</" + leaf +
               '>';
    const auto text = value == "1" || value == "true" ? value : '"' + value + '"';
    return '"' + leaf + "\": " + (type.isArray ? "{\"" + item + "\": [" + text + "]}" : text);
}

// The keys, and with them what can be written.
std::string contentOf(const MOX_ClassEntry& entry, Form form, bool keysOnly)
{
    std::string content;
    for (const auto& property : std::span(entry.properties, *entry.numProperties)) {
        const auto* id = property.id;
        if (!id || (form != Form::PlainXml && !id->isRest) || id->type == mox_ptype_object_array)
            continue;
        if (id->isKey || (!keysOnly && id->access != MOX_READ))
            content += (form == Form::Json && !content.empty() ? ", " : "") + written(*id, form);
    }
    return content;
}

// Which class a method takes is the handler's secret. Most are named after each other, and the handler refuses an empty
// object of another class.
bool mayTake(const std::string& method, const MOX_ClassEntry& entry)
{
    constexpr size_t stem = 5;
    const auto& operations = *entry.operations;
    if (operations.enumerateInstances ||
        (operations.get && !strcasestr(entry.classId->name, method.substr(0, stem).c_str())))
        return false;
    MOX_Session session{};
    uint8_t wwn[8];
    MOX_Initialize("moxd", &session, nullptr, wwn);
    const auto [result, reply] =
        answerTo(session, wwn, requestFor(entry, Form::PlainXml, "Extrinsic", "", method), false);
    return result.code != MOX_INVALID_CLASS &&
           reply.find('>' + std::to_string(MOX_INVALID_CLASS) + '<') == reply.npos &&
           !strcasestr(reply.c_str(), "invalid class");
}

} // namespace

int main(int count, char** arguments)
{
    if (count != 2)
        return 2;
    const std::filesystem::path folder = arguments[1];
    size_t number = 0;
    settleAtOnce();
    for (const char* subfolder : {"xml", "json"})
        std::filesystem::create_directories(folder / subfolder);
    for (const auto& entry : std::span(classes, num_classes)) {
        const auto write = [&](bool offered, const char* opcode, bool keysOnly, const char* method = "") {
            for (const Form form : {Form::PlainXml, Form::RestXml, Form::Json}) {
                if (offered && (form == Form::PlainXml || entry.restExposed))
                    std::ofstream(folder / (form == Form::Json ? "json" : "xml") / std::to_string(number++))
                        << requestFor(entry, form, opcode, contentOf(entry, form, keysOnly), method);
            }
        };
        const auto& operations = *entry.operations;
        write(operations.enumerateInstances, "EnumerateInstances", true);
        write(operations.get, "GetInstance", true);
        write(operations.set, "SetInstance", false);
        write(operations.create, "CreateInstance", false);
        write(operations.deleteInstance, "DeleteInstance", true);
        for (const auto& method : extrinsicMethods)
            write(mayTake(method.name, entry), "Extrinsic", false, method.name);
    }
}
