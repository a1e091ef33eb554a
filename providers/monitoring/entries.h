// For classes whose objects each show one entry of a service's table, and for the methods beside them.
#pragma once

#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "platform/switch/switch_records.h"
#include "providers/monitoring/monitoring_library.h"

namespace mox::monitoring {

constexpr int32_t MOX_SERVICE_FAILED = 0xff1509;

// ---- Objects

// The rule of a text field of the entry.
template <auto field>
void getText(auto& get)
{
    get.value(textOfField(get.from.*field));
}

struct OwnWwn {
    const Wwn own = switchWwn();
};

// An enumeration's answer. Its objects are those of this switch unless it is given a target.
class EntryList : OwnWwn, public ListBuilder {
public:
    EntryList(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out, const uint8_t* target = nullptr)
        : ListBuilder(session, id, target ? target : own.data(), out), session(session)
    {
    }

    template <typename Entry, typename Rules>
    void addEntry(const Entry& entry, const Rules& rules)
    {
        check(fillFrom(session, add(), entry, rules));
    }

private:
    MOX_Session* session;
};

// An array that a service hands over. The count is the service's answer: negative for a failure.
template <typename Entry>
struct HandedArray {
    explicit HandedArray(auto&& read)
    {
        Entry* array = nullptr;
        count = read(&array);
        block.reset(array);
    }

    std::span<const Entry> entries() const { return {block.get(), block && count > 0 ? size_t(count) : 0}; }

    Allocated<Entry> block;
    int count;
};

inline std::string portIdText(uint32_t portId)
{
    return format("0x%06x", portId);
}

// ---- Methods

// Each gives the parameters of a method, or ends its call.
inline MOX_Instance& firstParameters(MOX_Session* session, MOX_Operation* operation)
{
    if (!session || !operation)
        fail(MOX_INVALID_PARAMETER);
    if (!operation->objects.instances || !operation->objects.instances[0])
        fail(MOX_INVALID_PARAMETER, "Null object passed");
    return *operation->objects.instances[0];
}

inline MOX_Instance& onlyParameters(MOX_Session* session, MOX_Operation* operation)
{
    if (session && operation && operation->objects.count > 1)
        fail(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    return firstParameters(session, operation);
}

inline void requireClass(const ObjectRequest& request, const MOX_ClassId& id)
{
    if (!std::string_view(request.instance.classId.name).starts_with(id.name))
        request.refuse(MOX_INVALID_CLASS, "Invalid class name");
}

// ---- Errors

// As monitoringError, in the longer words that the library has for some of its numbers.
inline mox_obj_err_t wordyError(int32_t code, const void* context = nullptr, int32_t severity = MOX_ERROR)
{
    char text[256] = {};
    mapCliErrToStrWrapper(code, text, sizeof text, context);
    return platformError(code, textOfField(text), severity, MOX_AREA_PELK);
}

// A text that the request has to have; without it the error is one of the object.
inline std::string_view requiredOfObject(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                         std::string_view missing, int32_t code = MOX_MISSING_KEY)
{
    const auto text = findText(request.instance, descriptor);
    if (!text)
        refuseObject(request, code, missing);
    return *text;
}

} // namespace mox::monitoring
