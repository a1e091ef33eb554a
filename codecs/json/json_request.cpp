// Reads request documents in JSON, in which REST clients ask for one operation on their resources.
#include <cerrno>
#include <cstring>
#include <memory>
#include <vector>

#include <jansson.h>

#include "codecs/json/json_values.h"
#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/rest/rest_objects.h"
#include "platform/log.h"

namespace mox {
namespace {

constexpr size_t resourceLimit = 9;

struct JsonDeleter {
    void operator()(json_t* value) const { json_decref(value); }
};
using JsonPtr = std::unique_ptr<json_t, JsonDeleter>;

JsonPtr parse(const char* document, size_t flags)
{
    json_error_t error{};
    errno = 0;
    JsonPtr json(json_loads(document, flags, &error));
    // When memory is short, the parser may report a fault of the document, or drop characters and succeed. But errno
    // also tells of a shortage that malloc could get around: then the parser reads the same again.
    const bool isDoubtful = errno == ENOMEM;
    if ((isDoubtful && !json_equal(json.get(), JsonPtr(json_loads(document, flags, nullptr)).get())) ||
        (!json && json_error_code(&error) == json_error_out_of_memory))
        throw std::bad_alloc();
    if (!json) {
        // The parser's own message would show a part of the document, which may hold a password.
        MOX_LOG(Failure, "Invalid json payload line:%d", error.line);
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
    }
    return json;
}

// Returns a member that every request must have.
json_t* requiredMember(const json_t* object, const char* name)
{
    auto* member = json_object_get(object, name);
    if (!member) {
        MOX_LOG(Failure, "Invalid json %s", name);
        fail(MOX_INVALID_PARAMETER, "Invalid json request");
    }
    return member;
}

const char* requiredText(const json_t* object, const char* name)
{
    const char* text = json_string_value(requiredMember(object, name));
    if (!text)
        fail(MOX_INVALID_PARAMETER, "Invalid json request");
    return text;
}

void copyMember(const json_t* object, const char* name, char* out, size_t size)
{
    const char* text = json_string_value(json_object_get(object, name));
    copyText(out, size, text ? text : "");
}

void replaceText(char*& out, const char* text)
{
    free(std::exchange(out, nullptr));
    if (text)
        out = copyOf(text);
}

// Reads the objects of a document in order.
class ResourceReader {
public:
    ResourceReader(MOX_Session* session, const uint8_t* targetWwn, int32_t opcode, int32_t restOperation)
        : session(session), targetWwn(targetWwn), opcode(opcode), restOperation(restOperation)
    {
    }

    // One object, or a list of them.
    void read(const ClassIndex& resource, json_t* value)
    {
        known.clear();
        if (!json_is_array(value))
            return mox_ParseRestObj_json(resource, value);
        for (size_t i = 0; i < json_array_size(value); ++i)
            mox_ParseRestObj_json(resource, json_array_get(value, i));
    }

    MOX_ObjArray release()
    {
        requireObjects(hasRead);
        return objects.release();
    }

private:
    void mox_ParseRestObj_json(const ClassIndex& resource, json_t* leaves)
    {
        requireInput(isRead(opcode) || !isBare(leaves));
        auto instance = newRestObject(session, targetWwn, resource, restOperation);
        instance->properties.reserve(std::min<size_t>(json_object_size(leaves), resource.size));
        hasRead = true;
        const int32_t valuesOpcode = readAs(&resource, opcode);
        size_t place = 0;
        const char* name;
        json_t* value;
        json_object_foreach(leaves, name, value)
        {
            if (!*name) {
                requireInput(isRead(opcode));
                hasEnded = true;
                return;
            }
            const auto* leaf = leafAt(place++, resource, name);
            if (const auto decoded = leaf ? mox_makeprop_json(*leaf, value, valuesOpcode) : std::nullopt)
                addProperty(session, *instance, *leaf, *decoded);
        }
        if (!hasEnded)
            objects.add(std::move(instance));
    }

    // Finds a leaf. The objects of a list mostly name the same leaves in the same order, so the last one is tried
    // first.
    const MOX_PropertyDesc* leafAt(size_t place, const ClassIndex& resource, const char* name)
    {
        if (place == known.size() || strcmp(known[place].name, name) != 0) {
            known.resize(place);
            known.push_back({name, findLeaf(resource, name, opcode, session->flags & MOX_SESSION_SKIP_UNKNOWN)});
        }
        return known[place].leaf;
    }

    struct KnownLeaf {
        const char* name; // as the document has it
        const MOX_PropertyDesc* leaf;
    };

    MOX_Session* session;
    const uint8_t* targetWwn;
    int32_t opcode;
    int32_t restOperation;
    RequestObjects objects;
    std::vector<KnownLeaf> known; // leaves of the resource that is being read
    bool hasRead = false;
    bool hasEnded = false; // a leaf without a name has ended the reading: this object and all later ones are dropped
};

// The resources are the members of "class", or of the parent container in it.
json_t* resourcesIn(const json_t* json, const MOX_Request& request)
{
    auto* resources = json_object_get(json, "class");
    if (request.op.opcode == MOX_OP_ENUMERATE_INSTANCES || !*request.parentContainer)
        return resources;
    requireInput(json_object_size(resources) <= 1 || isRead(request.op.opcode));
    return json_object_iter_value(json_object_iter(resources));
}

// Checks all resources before any of their leaves is read.
void checkResources(const ResourceNames& announced, json_t* resources, bool skipsUnknown)
{
    bool holdsObjects = false;
    const char* name;
    json_t* value;
    json_object_foreach(resources, name, value)
    {
        if (checkAnnounced(announced, name, skipsUnknown))
            holdsObjects |= !json_is_array(value) || json_array_size(value) > 0;
    }
    requireObjects(holdsObjects);
}

void readRequest(MOX_Session* session, const json_t* json, const uint8_t* targetWwn, MOX_Request& request,
                 MOX_RequestAttributes& attributes)
{
    request.replyMarker = 0;
    if (json_integer_value(requiredMember(json, "restFormat")) != MOX_REST_JSON)
        fail(MOX_INVALID_PARAMETER, "Invalid json request");
    request.restFormat = MOX_REST_JSON;
    copyMember(json, "opname", request.op.opname, 41);
    request.op.opcode = mox_opcodeFromName(json_string_value(requiredMember(json, "opcode")));
    if (request.op.opcode == MOX_OP_NONE)
        fail(MOX_INVALID_OPCODE, "Invalid opcode received, request rejected.", MOX_OP_NONE);
    attributes.opcode = request.op.opcode;
    copyMember(json, "parentContainer", request.parentContainer, sizeof request.parentContainer);
    replaceText(attributes.responseUrl, request.parentContainer);

    const char* names = requiredText(json, "classname");
    replaceText(attributes.className, names);
    const ResourceNames announced(names);
    if (announced.size() > resourceLimit)
        fail(MOX_INVALID_PARAMETER, "Invalid json request");

    const auto restOperation = static_cast<int32_t>(json_integer_value(requiredMember(json, "restOperation")));
    const bool skipsUnknown = session->flags & MOX_SESSION_SKIP_UNKNOWN;
    auto* resources = resourcesIn(json, request);
    checkResources(announced, resources, skipsUnknown);
    ResourceReader reader(session, targetWwn, request.op.opcode, restOperation);
    const char* name;
    json_t* value;
    json_object_foreach(resources, name, value)
    {
        if (const auto* resource = findResource(announced, name, skipsUnknown))
            reader.read(*resource, value);
    }
    request.op.objects = reader.release();
}

void readAttributes(const json_t* json, MOX_RequestAttributes& attributes)
{
    const char* type = json_string_value(json_object_get(json, "type"));
    if (type && sameText(std::string_view(type).substr(0, 5), "async")) {
        attributes.type = MOX_REQUEST_ASYNC;
        attributes.asyncId = static_cast<uint32_t>(json_integer_value(json_object_get(json, "asyncId")));
    }
    attributes.opcode = mox_opcodeFromName(json_string_value(json_object_get(json, "opcode")));
    if (attributes.opcode == MOX_OP_NONE)
        fail(MOX_INVALID_OPCODE, "Invalid opcode received, request rejected.");
    replaceText(attributes.className, json_string_value(json_object_get(json, "classname")));
    replaceText(attributes.opname, json_string_value(json_object_get(json, "opname")));
}

} // namespace
} // namespace mox

using namespace mox;

MOX_Result MOX_DecodeJSON(MOX_Session* session, const char* document, int32_t, const uint8_t* targetWwn,
                          MOX_Request* request, MOX_RequestAttributes* attributes)
{
    if (!session || !document || !request || !attributes)
        return failure(MOX_INVALID_PARAMETER, "Input parameter is NULL.");
    clearLists(*request);
    const auto result = guarded([&] {
        const auto json = parse(document, JSON_REJECT_DUPLICATES);
        readRequest(session, requiredMember(json.get(), "request"), targetWwn, *request, *attributes);
        return success();
    });
    if (failed(result))
        mox_FreeRequest(session, request);
    return result;
}

int32_t mox_getRequestAttributes_js(MOX_Session*, const char* document, MOX_RequestAttributes* attributes)
{
    if (!document || !attributes)
        return MOX_INVALID_PARAMETER;
    *attributes = {};
    const auto result = guarded([&] {
        const auto json = parse(document, 0);
        readAttributes(requiredMember(json.get(), "request"), *attributes);
        return success();
    });
    return result.code;
}
