#include "tests/objects.h"

#include "core/kit/list_values.h"
#include "core/objects/secrets.h"
#include "core/requests/extrinsic.h"
#include "core/streams/streams.h"
#include "platform/text/comma_lists.h"
#include "tests/documents.h"

namespace mox::test {
namespace {

constexpr char betweenItems[] = "|";
constexpr char classPrefix[] = "Zorvant_";

const MOX_ClassEntry& classNamed(const std::string& name)
{
    const auto* entry = MOX_getClassByName((classPrefix + name).c_str());
    if (!entry)
        throw std::invalid_argument("There is no class " + name);
    return *entry;
}

// REST clients cannot reach every class. The others are asked in a plain session.
class ServedSession {
public:
    ServedSession(MOX_Session& session, const MOX_ClassEntry& entry) : session(session), flags(session.flags)
    {
        if (!entry.restExposed)
            session.flags = 0;
    }
    ~ServedSession() { session.flags = flags; }
    ServedSession(const ServedSession&) = delete;
    ServedSession& operator=(const ServedSession&) = delete;

private:
    MOX_Session& session;
    const uint32_t flags;
};

MapEntry entryIn(const std::string& item)
{
    const size_t sign = std::min(item.find('='), item.size());
    return {item.substr(0, sign), item.substr(std::min(sign + 1, item.size()))};
}

std::string valueIn(const Object& object, const std::string& name)
{
    const auto found = object.find(name);
    return found == object.end() ? "-" : found->second;
}

void fillAll(MOX_Session& session, MOX_Instance& object, const Values& values)
{
    for (const auto& [name, text] : values) {
        const auto* descriptor = MOX_getPropertyIdByName(&object.classId, name.c_str());
        if (!descriptor)
            throw std::invalid_argument(std::string(object.classId.name) + " has no " + name);
        fill(property(&session, object, *descriptor), text);
    }
}

} // namespace

void fill(MOX_Property& property, const std::string& text)
{
    const auto& type = propertyType(property.id->type);
    const auto items = splitList(text, betweenItems, EmptyItems::Keep);
    std::vector<MapEntry> entries;
    std::vector<int64_t> numbers;
    if (text.empty() && !type.isArray && type.kind != ValueKind::Text)
        return;
    switch (type.kind) {
    case ValueKind::Text:
        return type.isArray ? setTexts(property, items) : setText(property, text);
    case ValueKind::ValueMap:
        std::ranges::transform(items, std::back_inserter(entries), entryIn);
        return type.isArray ? setMaps(property, entries) : setMap(property, entryIn(text));
    case ValueKind::Real:
        return setReal(property, std::stod(text));
    default:
        if (!type.isArray)
            return setInteger(property, std::stoll(text));
        for (const auto& item : items)
            numbers.push_back(std::stoll(item));
        return setIntegers(property, numbers);
    }
}

std::string shownValue(const MOX_Property& property)
{
    const auto& type = propertyType(property.id->type);
    Texts items;
    switch (type.kind) {
    case ValueKind::Text:
        return type.isArray ? joinList(textsOf(property), betweenItems) : std::string(textOf(property));
    case ValueKind::ValueMap:
    case ValueKind::NestedList:
        for (const auto& entry : mapsOf(property))
            items.push_back(std::string(idOfEntry(entry)) + '=' + std::string(textOfEntry(entry)));
        return joinList(items, betweenItems);
    case ValueKind::Real:
        return format("%g", property.value.real32);
    default:
        if (!type.isArray)
            return std::to_string(integerOf(property));
        for (int32_t i = 0; i < property.value.numbers.count; ++i) {
            const auto* numbers = static_cast<const char*>(property.value.numbers.items);
            items.push_back(std::to_string(static_cast<int64_t>(readInteger(type, numbers + i * type.size).bits)));
        }
        return joinList(items, betweenItems);
    }
}

std::string entries(const std::string& id, const Texts& values)
{
    std::string list;
    for (const auto& value : values)
        list += (list.empty() ? "" : betweenItems) + id + '=' + value;
    return list;
}

Values operator+(Values values, const Values& changes)
{
    for (const auto& change : changes) {
        std::erase_if(values, [&](const auto& value) { return value.first == change.first; });
        if (change.second != "-")
            values.push_back(change);
    }
    return values;
}

std::vector<InstancePtr> owned(MOX_InstanceList list)
{
    std::vector<InstancePtr> objects;
    for (auto** each = list; each && *each; ++each)
        objects.emplace_back(*each);
    free(list);
    return objects;
}

Texts columns(const std::vector<Object>& objects, const std::string& properties)
{
    Texts rows;
    for (const auto& object : objects) {
        Texts values;
        for (const auto& name : splitList(properties, " "))
            values.push_back(valueIn(object, name));
        rows.push_back(object.contains("error") ? object.at("error") : joinList(values, " "));
    }
    return rows;
}

::testing::AssertionResult hasValues(const char* text, const char*, const Object& object, const Values& expected)
{
    Texts differences;
    Values all = expected;
    if (std::ranges::none_of(expected, [](const auto& value) { return value.first == "error"; }))
        all.push_back({"error", "-"});
    for (const auto& [name, value] : all)
        if (const auto actual = valueIn(object, name); actual != value)
            differences.push_back(name + " is \"" + actual + "\", not \"" + value + '"');
    return differences.empty() ? ::testing::AssertionSuccess()
                               : ::testing::AssertionFailure() << text << ": " << joinList(differences, "; ");
}

// Adds what the call has returned: its code and text if it failed, or the text of a success without errors.
std::string ObjectTest::outcome(const std::string& errors) const
{
    if (!failed(result) && (!*result.text || !errors.empty()))
        return errors;
    return format("%#x", result.code) + (*result.text ? " " : "") + result.text + (errors.empty() ? "" : "; ") + errors;
}

Object ObjectTest::shown(const MOX_Instance& instance) const
{
    Object values;
    for (const auto& property : instance.properties)
        if (!property->unsupported)
            values[property->id->name] = shownValue(*property);
    if (const auto texts = errors(instance); !texts.empty())
        values["error"] = texts;
    return values;
}

std::vector<Object> ObjectTest::shown(const std::vector<InstancePtr>& found) const
{
    std::vector<Object> objects;
    for (const auto& each : found)
        if (auto object = shown(*each); !object.empty()) // an empty one stands for "none"
            objects.push_back(std::move(object));
    return objects;
}

std::vector<Object> ObjectTest::listed(const std::vector<InstancePtr>& found, const std::string& errors) const
{
    auto objects = shown(found);
    if (const auto text = outcome(errors); !text.empty())
        objects.insert(objects.begin(), {{"error", text}});
    return objects;
}

InstancePtr ObjectTest::make(const std::string& name, const Values& values)
{
    const auto& entry = classNamed(name);
    const ServedSession served(session, entry);
    auto made = object(*entry.classId);
    fillAll(session, *made, values);
    return made;
}

std::string ObjectTest::run(int32_t opcode, const std::string& name, const Values& values)
{
    last = make(name, values);
    return runLast(opcode);
}

std::string ObjectTest::errors(const MOX_Instance& object) const
{
    return errorsOf(object, [this](const MOX_ErrorHalf& error) { return errorText(error); });
}

std::string ObjectTest::runLast(int32_t opcode)
{
    auto* object = last.get();
    const ServedSession served(session, object->localClass->entry);
    result = opcode == MOX_OP_GET      ? MOX_GetInstance(&session, wwn, object)
             : opcode == MOX_OP_SET    ? MOX_SetInstance(&session, object, wwn)
             : opcode == MOX_OP_CREATE ? MOX_CreateInstance(&session, wwn, object)
                                       : MOX_DeleteInstance(&session, object, wwn);
    const bool isOfOther = holdsError(object->operationError) && object->operationErrorOpcode != opcode;
    return outcome(errors(*object) + (isOfOther ? format(" (opcode %d)", object->operationErrorOpcode) : ""));
}

std::string ObjectTest::edit(const std::string& name, const Values& keys, const Values& edited)
{
    const auto errors = run(MOX_OP_GET, name, keys);
    if (failed(result) || holdsError(last->objectError) || holdsError(last->operationError))
        return errors;
    const ServedSession served(session, last->localClass->entry);
    const auto shown = std::exchange(last, object(last->classId));
    for (const auto& each : shown->properties) {
        if (each->unsupported && isRestSession(session)) // other replies show an empty value
            continue;
        auto& sent = held(property(&session, *last, *MOX_getPropertyIdByName(&last->classId, each->id->name)));
        sent.setType(each->id->type); // some replies have another one than the class
        sent.value = copyValue(each->id->type, withoutSecret(*each).value);
    }
    fillAll(session, *last, edited);
    return runLast(MOX_OP_SET);
}

std::string ObjectTest::call(const std::string& method, const std::vector<Values>& objects)
{
    const auto* known = findMethod(method.c_str());
    if (!known)
        throw std::invalid_argument("There is no method " + method);
    std::vector<InstancePtr> inputs;
    for (const auto& values : objects)
        inputs.push_back(make(known->parameters->name + strlen(classPrefix), values));
    return execute(method, std::move(inputs));
}

std::string ObjectTest::execute(const std::string& method, std::vector<InstancePtr> inputs)
{
    std::vector<MOX_Instance*> objects;
    for (const auto& input : inputs)
        objects.push_back(input.get());
    objects.push_back(nullptr);
    MOX_Request request{};
    request.auth_p = sender;
    request.op.opcode = MOX_OP_EXTRINSIC;
    copyText(request.op.opname, method);
    request.op.objects = {{}, objects.data(), static_cast<int32_t>(inputs.size())};
    result = mox_ExecuteOpCode(&session, wwn, &request, &request.op);
    Texts texts;
    const auto addErrors = [&](const MOX_Instance& object) {
        if (const auto text = errors(object); !text.empty())
            texts.push_back(text);
    };
    for (const auto& input : inputs)
        addErrors(*input);
    answers.clear();
    for (const auto& set : NodesOf<MOX_ObjArray>{request.op.results}) {
        for (const auto* object : objectsOf(set)) {
            addErrors(*object);
            answers.push_back(shown(*object));
        }
    }
    request.op.objects = {}; // they are the test's
    mox_FreeRequest(&session, &request);
    last = inputs.empty() ? nullptr : std::move(inputs[0]);
    others.assign(std::make_move_iterator(inputs.begin() + !inputs.empty()), std::make_move_iterator(inputs.end()));
    return outcome(joinList(texts, "; "));
}

Object ObjectTest::read(const std::string& name, const Values& keys)
{
    const auto errors = run(MOX_OP_GET, name, keys);
    auto values = shown(*last);
    if (!errors.empty())
        values["error"] = errors;
    return values;
}

std::vector<Object> ObjectTest::list(const std::string& name, const Values& query)
{
    const auto& entry = classNamed(name);
    const ServedSession served(session, entry);
    const NotStreamed asList;
    std::vector<MOX_QueryParameter> parameters;
    for (const auto& [key, value] : query)
        parameters.push_back({const_cast<char*>(key.c_str()), const_cast<char*>(value.c_str())});
    session.queries = parameters.data();
    session.queryCount = static_cast<int32_t>(parameters.size());
    MOX_InstanceList found = nullptr;
    result = MOX_EnumerateInstances(&session, entry.classId, wwn, &found);
    session.queries = nullptr;
    session.queryCount = 0;
    return listed(owned(found), "");
}

std::vector<Object> ObjectTest::follow(const std::string& name, const Values& keys, const std::string& association)
{
    last = make(name, keys);
    const ServedSession served(session, last->localClass->entry);
    MOX_ClassId id{-1, "", ""};
    copyText(id.name, association);
    MOX_InstanceList found = nullptr;
    result = MOX_EnumerateAssociatedInstances(&session, wwn, &id, last.get(), &found);
    auto objects = owned(found);
    if (!objects.empty() && errorsOf(*objects[0]).empty()) // a copy of the source comes first
        objects.erase(objects.begin());
    return listed(objects, errors(*last));
}

std::string ObjectTest::json(const std::string& name, const std::string& opcode, std::string content,
                             const std::string& method)
{
    std::ranges::replace(content, '\'', '"');
    const auto flags = std::exchange(session.flags, MOX_SESSION_REST | MOX_SESSION_JSON);
    const auto reply = send(requestFor(classNamed(name), Form::Json, opcode, content, method));
    session.flags = flags;
    if (!reply.starts_with('{'))
        return reply;
    std::string compact;
    for (bool inText = false; const char c : reply) {
        inText ^= c == '"';
        if (inText || !isspace(static_cast<unsigned char>(c)))
            compact += c == '"' ? '\'' : c;
    }
    return compact;
}

} // namespace mox::test
