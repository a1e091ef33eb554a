// A class module whose Get runs a command, for requests that last as long as a test needs.
#include <cstdlib>
#include <cstring>

#include <mox/api.h>

namespace {

const MOX_ClassId id = {-1, "Zorvant_TestCommand", "test-command"};
const MOX_PropertyDesc line = {0, mox_ptype_string, "line", 1, MOX_NO_ENCODING, 1, "line", MOX_READ, 0, "line", 0};
const MOX_PropertyDesc output = {1, mox_ptype_string, "output", 0, MOX_NO_ENCODING, 1, "output", MOX_READ,
                                 0, "output",         0};
// The name of its items is missing.
const MOX_PropertyDesc options = {.index = 2,
                                  .type = mox_ptype_string_array,
                                  .name = "options",
                                  .isRest = 1,
                                  .restName = "options",
                                  .access = MOX_READ_WRITE};
// The places in this array follow the indexes 0, 1 and 2 of the descriptions, and count has to
// match its length.
const MOX_Property properties[] = {{&line, {}, 0, 0}, {&output, {}, 0, 0}, {&options, {}, 0, 0}};
const int32_t count = 3;

// Takes the command from the property line, runs it with its output sent to a file, and puts the
// content of that file into the property output. The request lasts as long as the command does.
MOX_Result get(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    MOX_Property* command = nullptr;
    MOX_Property* text = nullptr;
    MOX_Result result = MOX_GetProperty(session, instance, &line, &command);
    if (result.code == MOX_SUCCESS)
        result = MOX_GetProperty(session, instance, &output, &text);
    // Covers both lookups: if the first fails, the second is skipped and its pointer stays null,
    // so nothing below may run.
    if (result.code != MOX_SUCCESS)
        return result;
    constexpr char file[] = "/tmp/command-output";
    // On failure the output property keeps its old value, and the client gets the text set here.
    if (mox_system(session, command->value.string, file) != 0) {
        result.code = MOX_NOT_FOUND;
        strcpy(result.text, "the command failed");
        return result;
    }
    int32_t length = 0;
    // The property owns its string on the heap, so the old one is released before the pointer is
    // overwritten.
    free(text->value.string);
    text->value.string = get_file_response(file, &length);
    return result;
}

// Set does the same work as Get. The lambda is needed because the two take the instance and the
// WWN in opposite order.
const MOX_OperationTable operations = {.get = get,
                                       .set = [](MOX_Session* session, MOX_Instance* instance, const uint8_t* wwn) {
                                           return get(session, wwn, instance);
                                       }};
const MOX_ClassEntry entries[] = {{&id, properties, &count, &operations, 1, MOX_CONTAINER}};

} // namespace

// C linkage keeps the name unmangled and default visibility exports it, so it can be looked up in
// the loaded module. The entries handed out are constants of the module and are not to be freed.
extern "C" __attribute__((visibility("default"))) void libmox_command_module_names(int32_t* moduleCount,
                                                                                   const MOX_ClassEntry** moduleEntries)
{
    *moduleCount = 1;
    *moduleEntries = entries;
}
