// Zorvant_rbacClassConfig: the commands that each RBAC class groups.
#include <cstring>

#include "core/kit/enumeration.h"
#include "core/kit/query.h"
#include "platform/system/caller.h"
#include "providers/identity/request_checks.h"
#include "providers/identity/roles/classes.h"
#include "providers/identity/roles/roles.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"

using namespace mox;

namespace {

// Lists the commands of RBAC classes, one row for each command, optionally narrowed by a class
// name and a command name. The query is read first, then Classes fetches the matching classes and
// keeps them while writeRows() goes through their command slots. Refusals go out through a
// ListBuilder before the RowWriter is set up. The length here leaves room for the closing zero in
// the library's name field.
constexpr size_t longestName = sizeof(RbacClass::name) - 1;

struct Query {
    std::optional<std::string> className, command;
};

// Reads the query: a class, a command, both or neither. Returns nothing if it has anything else.
std::optional<Query> queryOf(const MOX_Session& session)
{
    Query query;
    for (const auto& [name, value] : queryParameters(session)) {
        auto* field = name.starts_with("class-name")     ? &query.className
                      : name.starts_with("command-name") ? &query.command
                                                         : nullptr;
        // Refuses an unknown parameter and also a repeated one: the second "class-name" finds its
        // field filled already.
        if (!field || *field)
            return std::nullopt;
        *field = value;
    }
    return query;
}

// Owns the classes that the RBAC library returns.
class Classes {
public:
    Classes() = default;
    ~Classes()
    {
        // Must run before the arrays are freed, because `found` points into them. Classes from
        // drbac_class_get() are elements of one array, so the library releases their contents,
        // while matches are separate blocks that freeMatch() releases one by one.
        for (auto* each : found)
            array ? drbac_free_class(each) : freeMatch(each);
        free(array);
        free(matches);
        rbac_close();
    }
    // A copy would free the same classes again.
    Classes(const Classes&) = delete;
    Classes& operator=(const Classes&) = delete;

    // Returns 0, or the RBAC library's code.
    int read(const Query& query)
    {
        if (query.className) {
            const char* name = query.className->c_str();
            // A name that does not fit the library's field is refused without asking the library.
            int code = query.className->size() > longestName ? RBAC_BAD_CLASS : verify_classnames(name);
            if (code == 0)
                code = readByName(name, RBAC_BY_NAME);
            // A valid class with nothing to list is no error; it leaves `found` empty and gives a
            // listing without rows.
            return code == RBAC_NOTHING_TO_LIST ? 0 : code;
        }
        // If the query has both a class and a command, the class alone is read above, and
        // writeRows() picks out the command.
        return query.command ? readByCommand(query.command->c_str()) : readByName("", RBAC_ALL_CLASSES);
    }

    std::span<RbacCommand*> slotsOf(const RbacClass& each) const
    {
        // The number of slots depends on the call that returned the class, and `array` tells which
        // one it was. Slots may be null, so users of the range have to test them.
        return {each.commands, size_t(!each.commands ? 0 : array ? RBAC_COMMAND_SLOTS : RBAC_MATCH_SLOTS)};
    }

    // Points into `array` or `matches` and owns nothing itself, so it must not be used after this
    // object is gone.
    std::vector<RbacClass*> found;
    bool isIncomplete = false; // the library counted classes but returned none

private:
    int readByName(const char* name, RbacSelection selection)
    {
        int count = 0;
        const int code = drbac_class_get(name, selection, &array, &count);
        isIncomplete = code == 0 && count > 0 && !array;
        // Runs after a successful call that returned an array. In the other cases `found` stays
        // empty, and the destructor has no classes to release.
        for (int i = 0; code == 0 && array && i < count; ++i)
            found.push_back(&array[i]);
        return code;
    }

    int readByCommand(const char* command)
    {
        int code = strlen(command) > longestName ? RBAC_BAD_COMMAND : drbac_cli_rules_check(command);
        if (code == 0)
            code = drbac_class_get_cli_class(command, &matches);
        // The list of matches ends at a null pointer or after RBAC_MOST_MATCHES entries, whichever
        // comes first.
        for (int i = 0; code == 0 && matches && i < RBAC_MOST_MATCHES && matches[i]; ++i)
            found.push_back(matches[i]);
        return code;
    }

    // Works from the inside out: the commands, the array that holds them, then the class. Null
    // slots need no test, since free() ignores them.
    void freeMatch(RbacClass* match) const
    {
        for (auto* command : slotsOf(*match))
            free(command);
        free(match->commands);
        free(match);
    }

    RbacClass* array = nullptr;
    RbacClass** matches = nullptr;
};

// Holds references, so it is good for one fillFrom() call while the Classes object is alive.
struct Row {
    const RbacClass& owner;
    const RbacCommand& command;
};
using RowGet = GetFrom<Row>;

void getContext(RowGet& get)
{
    char text[RBAC_CONTEXT_SIZE] = "";
    if (!VF_ENABLED())
        get.unsupported();
    else if (get_context(&get.from.command, text) != 0)
        get.stop(failure(MOX_NO_RESOURCES, "Error in getting cli context data"));
    else
        get.value(text);
}

constexpr PropertyRule<RowGet> rules[] = {
    {RBACCLASSCONFIG_CLASSNAME, [](RowGet& get) { get.value(get.from.owner.name); }},
    {RBACCLASSCONFIG_COMMANDNAME, [](RowGet& get) { get.value(get.from.command.name); }},
    {RBACCLASSCONFIG_COMMANDOPTION, [](RowGet& get) { get.value(get.from.command.option); }},
    {RBACCLASSCONFIG_PERMISSION,
     [](RowGet& get) { get.word(wordOfValue(permissionLetters, get.from.command.permission)); }},
    {RBACCLASSCONFIG_CONTEXT, getContext},
};

// Fails at the first row that cannot be filled, since a list that ends there would seem to be whole.
void writeRows(MOX_Session* session, RowWriter& rows, const Classes& classes, const Query& query)
{
    // The row filter is needed just for a class and a command together. For a command alone, the
    // library has chosen the classes already, and their commands are written without a further
    // test.
    const bool filters = query.className && query.command;
    for (const auto* each : classes.found) {
        if (!each->commands || rbac_check_class(each) != 0)
            continue;
        for (const auto* command : classes.slotsOf(*each)) {
            // An empty slot is passed over and does not end the loop, so commands after a gap are
            // still listed.
            if (!command || (filters && *query.command != command->name))
                continue;
            check(fillFrom(session, rows.next(), Row{*each, *command}, rules));
            rows.write();
        }
    }
}

} // namespace

MOX_Result mox::mox_EnumerateClassConfigInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    const CallerOfLibraries caller(*session);
    ListBuilder refusal(session, id, targetWwn, out);
    if (session->queryCount < 0)
        return refusal.error(libraryError(MOX_QUERY_NOT_SUPPORTED, "Unsupported query parameter"));
    const auto query = queryOf(*session);
    if (!query)
        return refusal.error(libraryError(MOX_QUERY_NOT_SUPPORTED, "Query combination not supported"));

    Classes classes;
    if (const int code = classes.read(*query); code != 0)
        return refusal.error(securityError(-1, rbacMessage(code)), MOX_OP_ENUMERATE_INSTANCES);
    // Tells a failed fetch from a class list that is really empty, which would give a listing
    // without rows.
    if (classes.isIncomplete)
        return refusal.error(libraryError(MOX_QUERY_NOT_SUPPORTED, "Obtaining class data failed"));
    RowWriter rows(session, targetWwn, *id, out);
    writeRows(session, rows, classes, *query);
    rows.finish();
    return success();
}
