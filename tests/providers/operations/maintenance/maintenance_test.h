// Calls methods with objects that are written as lists of values.
#pragma once

#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/system/files.h"
#include "platform/system/settle.h"
#include "tarix/standin/files.h"
#include "tests/fixture.h"

namespace mox::test {

using Values = std::map<std::string, std::string>;
using Texts = std::vector<std::string>;

inline bool exists(const std::string& place)
{
    return std::filesystem::exists(tarix::path(place));
}

inline Texts valuesOfMaps(const MOX_Instance& object, const char* name)
{
    Texts texts;
    for (const auto& entry : mapsOf(*object.find(name)))
        texts.push_back(entry.value);
    return texts;
}

inline std::string textIn(const MOX_Instance& object, const char* name)
{
    const auto* property = object.find(name);
    return property ? std::string(textOf(*property)) : "(none)";
}

// Returns the text of an object's error, whether it is of a property, the operation or the object.
inline std::string errorOf(const MOX_Instance& object)
{
    if (!object.propertyErrors.empty()) {
        for (const auto& property : object.properties)
            if (const auto* error = object.errorOf(property.get()))
                return textOfError(*error);
    }
    return textOfError(holdsError(object.objectError) ? object.objectError : object.operationError);
}

class MaintenanceTest : public SwitchTest {
protected:
    explicit MaintenanceTest(tarix::Preset preset = tarix::Preset::FixedPort) : SwitchTest(preset) { settleAtOnce(); }
    ~MaintenanceTest() override { mox_FreeRequest(&session, &request); }

    InstancePtr make(const char* className, const Values& values = {})
    {
        const auto& id = *MOX_getClassByName(className)->classId;
        auto made = object(id);
        for (const auto& [name, value] : values) {
            auto& held = property(&session, *made, *MOX_getPropertyIdByName(&id, name.c_str()));
            if (held.id->type == mox_ptype_string)
                setText(held, value);
            else if (held.id->type == mox_ptype_string_array)
                setTexts(held, Texts{value});
            else
                setInteger(held, std::stoll(value));
        }
        return made;
    }

    // Calls a method. Returns the text of its result, or else of the first error on an object.
    template <class... Objects>
    std::string call(const char* method, Objects... objects)
    {
        mox_FreeRequest(&session, &request);
        InstanceList list;
        (list.add(std::move(objects)), ...);
        request = {};
        request.op.opcode = MOX_OP_EXTRINSIC;
        copyText(request.op.opname, method);
        request.op.objects = {nullptr, list.release(), sizeof...(objects)};
        result = mox_ExecuteOpCode(&session, wwn, &request, &request.op);
        std::string text = result.text;
        for (int32_t i = 0; i < request.op.objects.count && text.empty(); ++i)
            text = errorOf(*request.op.objects.instances[i]);
        return text.empty() && answer() ? errorOf(*answer()) : text;
    }

    const MOX_Instance* answer() const { return request.op.results ? request.op.results->instances[0] : nullptr; }

    // Returns the status that a REST client gets when it polls a download.
    InstancePtr poll(const char* method)
    {
        MOX_AsyncRecord record{};
        record.id = mox_get_static_asyncId(method);
        copyText(record.methodName, method);
        MOX_Session rest = session;
        rest.flags = MOX_SESSION_REST;
        MOX_Instance* status = nullptr;
        result = mox_createAsyncResponseObject(&rest, &record, &status);
        return InstancePtr(status);
    }

    std::vector<InstancePtr> list(const char* className)
    {
        MOX_InstanceList found = nullptr;
        result = MOX_EnumerateInstances(&session, MOX_getClassByName(className)->classId, wwn, &found);
        std::vector<InstancePtr> all;
        for (auto* next = found; next && *next; ++next)
            all.emplace_back(*next);
        free(found);
        return all;
    }

    Texts column(const char* className, const char* name)
    {
        Texts texts;
        for (const auto& one : list(className))
            texts.push_back(textIn(*one, name));
        return texts;
    }

    MOX_Result result{};

private:
    MOX_Request request{};
};

} // namespace mox::test
