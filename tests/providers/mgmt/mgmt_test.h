// Runs the operations of management classes. Tests write objects as lists of names and texts.
#pragma once

#include "core/requests/extrinsic.h"
#include "platform/system/settle.h"
#include "platform/text/comma_lists.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {

// A list is "id=value,id=value".
using Fields = std::vector<std::pair<std::string, std::string>>;
using Shown = std::map<std::string, std::string>;
using Texts = std::vector<std::string>;

#define EXPECT_SHOWS(text, part) EXPECT_PRED_FORMAT2(::testing::IsSubstring, part, text)

class MgmtTest : public SwitchTest {
protected:
    explicit MgmtTest(tarix::Preset preset = tarix::Preset::FixedPort) : SwitchTest(preset)
    {
        settleAtOnce();
        session.flags = MOX_SESSION_REST;
    }

    static const MOX_ClassEntry& entryOf(const std::string& name)
    {
        return *MOX_getClassByName(("Zorvant_" + name).c_str());
    }

    InstancePtr make(const std::string& name, const Fields& fields)
    {
        auto made = object(*entryOf(name).classId);
        for (const auto& [field, text] : fields) {
            auto& added = property(&session, *made, *MOX_getPropertyIdByName(&made->classId, field.c_str()));
            std::vector<MapEntry> entries;
            for (const auto& item : splitList(text))
                entries.push_back({item.substr(0, item.find('=')), item.substr(item.find('=') + 1)});
            if (added.id->type == mox_ptype_string)
                setText(added, text);
            else if (added.id->type == mox_ptype_valuemap_array)
                setMaps(added, entries);
            else
                setInteger(added, std::stoll(text));
        }
        return made;
    }

    // Returns the text of the first error, empty if there is none.
    static std::string errorOf(const MOX_Result& result, const MOX_Instance& instance)
    {
        if (failed(result))
            return *result.text ? result.text : format("0x%x", result.code);
        const auto* half = &*instance.objectError;
        if (!*half->platform.desc && !*half->library.desc)
            half = instance.propertyErrors.empty() ? &*instance.operationError : &instance.propertyErrors[0].error;
        return std::string(half->platform.desc) + half->library.desc;
    }

    // Returns the properties that have a value, and the first error as "error".
    static Shown shown(const MOX_Result& result, const MOX_Instance& instance)
    {
        Shown values;
        for (const auto& one : instance.properties) {
            Texts items;
            for (const auto& entry : mapsOf(*one))
                items.push_back(entry.value ? entry.value : "-");
            if (!one->unsupported)
                values[one->id->name] = one->id->type == mox_ptype_string           ? std::string(textOf(*one))
                                        : one->id->type == mox_ptype_valuemap_array ? joinList(items)
                                                                                    : std::to_string(integerOf(*one));
        }
        values["error"] = errorOf(result, instance);
        return values;
    }

    std::string run(MOX_ChangeSlot* slot, const std::string& name, const Fields& fields)
    {
        const auto changed = make(name, fields);
        return errorOf(slot(&session, changed.get(), wwn), *changed);
    }
    std::string change(const std::string& name, const Fields& fields)
    {
        return run(entryOf(name).operations->set, name, fields);
    }
    std::string create(const std::string& name, const Fields& fields)
    {
        return run(entryOf(name).operations->create, name, fields);
    }
    std::string remove(const std::string& name, const Fields& fields)
    {
        return run(entryOf(name).operations->deleteInstance, name, fields);
    }

    Shown read(const std::string& name, const Fields& keys = {})
    {
        const auto asked = make(name, keys);
        const auto& entry = entryOf(name);
        for (const auto& one : std::span(entry.properties, *entry.numProperties))
            property(&session, *asked, *one.id);
        return shown(entry.operations->get(&session, wwn, asked.get()), *asked);
    }

    // Enumerates a class and returns one property of each object, or the text of the failure.
    std::string column(const std::string& name, const std::string& field)
    {
        MOX_InstanceList list = nullptr;
        const auto result = entryOf(name).operations->enumerateInstances(&session, entryOf(name).classId, wwn, &list);
        Texts values;
        for (auto** one = list; one && *one; ++one)
            values.push_back(shown(result, **one)[field]);
        freeList(list);
        return failed(result) ? result.text : joinList(values);
    }

    // Calls a method and returns the errors of its objects in one text.
    std::string call(MOX_ExtrinsicHandler* method, const std::string& name, const std::vector<Fields>& objects)
    {
        InstanceList inputs;
        for (const auto& fields : objects)
            inputs.add(make(name, fields));
        MOX_Request request{};
        request.op.opcode = MOX_OP_EXTRINSIC;
        request.op.objects = {nullptr, inputs.release(), static_cast<int32_t>(objects.size())};
        const auto result = method(&session, wwn, &request.op);
        std::string errors;
        for (size_t i = 0; i < objects.size(); ++i)
            errors += errorOf(result, *request.op.objects.instances[i]);
        answer = request.op.results ? shown(result, *request.op.results->instances[0]) : Shown();
        mox_FreeRequest(&session, &request);
        return errors;
    }

    std::string json(const std::string& name, const char* opcode, const std::string& content = "")
    {
        session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
        return answerTo(session, wwn, requestFor(entryOf(name), Form::Json, opcode, content)).reply;
    }

    void query(std::initializer_list<MOX_QueryParameter> given)
    {
        parameters = given;
        session.queries = parameters.data();
        session.queryCount = static_cast<int32_t>(parameters.size());
    }
    static MOX_QueryParameter is(const char* name, const char* value)
    {
        return {const_cast<char*>(name), const_cast<char*>(value)};
    }

    static std::string journal(tarix::Event event) { return joinList(tarix::journal(event), "\n"); }

    Shown answer; // the result of the last method

private:
    std::vector<MOX_QueryParameter> parameters;
};

class MgmtChassisTest : public MgmtTest {
protected:
    MgmtChassisTest() : MgmtTest(tarix::Preset::Chassis) {}
};

struct Refusal {
    Fields fields;
    const char* text;
};

} // namespace mox::test
