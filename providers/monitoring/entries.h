// Helpers for classes whose objects each show one entry of a service's table, and for their methods.
#pragma once

#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "platform/switch/switch_records.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"

namespace mox::monitoring {

constexpr int32_t MOX_SERVICE_FAILED = 0xff1509;

// ---- Objects

// Shows a text field of the entry.
template <auto field>
void getText(auto& get)
{
    get.value(textOfField(get.from.*field));
}

struct OwnWwn {
    const Wwn own = switchWwn();
};

// Builds the list for an enumeration. Its objects have the WWN of the current switch unless a target is given.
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

// An array that a service has allocated. `count` is the service's result, and negative after a failure.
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

// These return the object with a method's parameters. The call fails if it is missing; onlyParameters also refuses
// further objects.
inline MOX_Instance& firstParameters(const MOX_Operation& operation)
{
    if (!operation.objects.instances || !operation.objects.instances[0])
        fail(MOX_INVALID_PARAMETER, "Null object passed");
    return *operation.objects.instances[0];
}

inline MOX_Instance& onlyParameters(const MOX_Operation& operation)
{
    if (operation.objects.count > 1)
        fail(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    return firstParameters(operation);
}

inline void requireClass(const ObjectRequest& request, const MOX_ClassId& id)
{
    if (!std::string_view(request.instance.classId.name).starts_with(id.name))
        request.refuse(MOX_INVALID_CLASS, "Invalid class name");
}

// ---- Errors

// Like monitoringError, but with the longer texts that the library has for some of its codes.
inline mox_obj_err_t wordyError(int32_t code, const void* context = nullptr, int32_t severity = MOX_ERROR)
{
    char text[256] = {};
    mapCliErrToStrWrapper(code, text, sizeof text, context);
    return platformError(code, textOfField(text), severity, MOX_AREA_PELK);
}

// Returns a text of the request. If it is missing, the request is refused with an error of the object.
inline std::string_view requiredOfObject(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                         std::string_view missing, int32_t code = MOX_MISSING_KEY)
{
    const auto text = findText(request.instance, descriptor);
    if (!text)
        refuseObject(request, code, missing);
    return *text;
}

} // namespace mox::monitoring
