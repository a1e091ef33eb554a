// Reads the fabric's classes and calls its methods.
#pragma once

#include "core/kit/list_values.h"
#include "core/streams/streams.h"
#include "tarix/standin/fabric/links.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {

using Texts = std::vector<std::string>;

// A property's value as a text; "-" when it has none.
inline std::string shown(const MOX_Instance& object, const char* name)
{
    const auto* property = object.find(name);
    if (!property || property->unsupported)
        return "-";
    if (property->id->type == mox_ptype_string)
        return std::string(textOf(*property));
    std::string list;
    for (const auto& text : listedTexts(*property))
        list += (list.empty() ? "" : " ") + text;
    const bool isList = property->id->type == mox_ptype_valuemap_array || !list.empty();
    return isList ? list : std::to_string(integerOf(*property));
}

inline std::string shown(const MOX_Instance& object, std::initializer_list<const char*> names)
{
    std::string row;
    for (const char* name : names)
        row += (name == *names.begin() ? "" : "|") + shown(object, name);
    return row;
}

inline std::string errorOn(const MOX_Instance& object)
{
    return textOfError(holdsError(object.objectError) ? object.objectError : object.operationError);
}

// A row of values for each object, or the object's error.
inline Texts rowsOf(MOX_InstanceList list, std::initializer_list<const char*> names)
{
    Texts rows;
    for (; list && *list; ++list) {
        if (const auto error = errorOn(**list); !error.empty())
            rows.push_back(error);
        else if (!(*list)->properties.empty())
            rows.push_back(shown(**list, names));
    }
    return rows;
}

class FabricTest : public SwitchTest {
protected:
    using SwitchTest::SwitchTest;
    ~FabricTest() override { mox_FreeRequest(&session, &request); }

    static tarix::Fabric& fabric() { return tarix::currentSwitch()->part<tarix::Fabric>(); }

    InstancePtr with(const MOX_ClassId& id, std::initializer_list<std::pair<const char*, std::string>> texts)
    {
        auto made = object(id);
        for (const auto& [name, text] : texts)
            set(&session, *made, *MOX_getPropertyIdByName(&id, name), text);
        return made;
    }

    // Runs a Get. Returns the row of values, the object's error, or the error text of a failed call.
    std::string get(const InstancePtr& keys, std::initializer_list<const char*> names)
    {
        const auto result = MOX_GetInstance(&session, wwn, keys.get());
        const auto error = failed(result) ? result.text : errorOn(*keys);
        return error.empty() ? shown(*keys, names) : error;
    }

    Texts all(const MOX_ClassId& id, std::initializer_list<const char*> names)
    {
        const NotStreamed asList;
        MOX_InstanceList list = nullptr;
        const auto result = MOX_EnumerateInstances(&session, &id, wwn, &list);
        const auto rows = failed(result) ? Texts{result.text} : rowsOf(list, names);
        freeList(list);
        return rows;
    }

    static MOX_ClassId association(const char* name)
    {
        MOX_ClassId id{};
        copyText(id.name, name);
        return id;
    }

    Texts associated(const InstancePtr& source, const char* name, std::initializer_list<const char*> names)
    {
        MOX_InstanceList list = nullptr;
        const auto id = association(name);
        EXPECT_RESULT(MOX_EnumerateAssociatedInstances(&session, wwn, &id, source.get(), &list), MOX_SUCCESS, "");
        const auto error = errorOn(*source);
        const auto rows = error.empty() ? rowsOf(list + 1, names) : Texts{error};
        freeList(list);
        return rows;
    }

    template <typename... Objects>
    MOX_Result call(const char* method, Objects... objects)
    {
        mox_FreeRequest(&session, &request);
        request = {};
        InstanceList inputs;
        (inputs.add(std::move(objects)), ...);
        request.op.opcode = MOX_OP_EXTRINSIC;
        copyText(request.op.opname, method);
        request.op.objects = {nullptr, inputs.release(), sizeof...(objects)};
        return mox_ExecuteOpCode(&session, wwn, &request, &request.op);
    }
    const MOX_Instance& input(int place = 0) const { return *request.op.objects.instances[place]; }

    static constexpr char core[] = "10:00:02:0a:0b:00:01:00";
    static constexpr char edge2[] = "10:00:02:0a:0b:00:02:02";
    static constexpr char array0[] = "10:00:02:0a:0b:01:00:00";
    static constexpr char host1[] = "10:00:02:0a:0b:01:00:01";
    static constexpr char stranger[] = "10:00:00:00:00:00:00:99";
    static constexpr char zero[] = "00:00:00:00:00:00:00:00";

    MOX_Request request{};
};

class ChassisFabricTest : public FabricTest {
protected:
    ChassisFabricTest() : FabricTest(tarix::Preset::Chassis) {}
};

} // namespace mox::test
