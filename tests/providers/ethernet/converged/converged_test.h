// Requests in a short form. Fields are written "name=value", separated by blanks, and a "~" stands for a blank in a
// value. The entries of a list are separated by ";", and an entry may begin with "id>".
#pragma once

#include "core/kit/list_values.h"
#include "platform/text/comma_lists.h"
#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tests/documents.h"
#include "tests/shown_errors.h"

namespace mox::test {

struct Case {
    std::string fields;
    std::string outcome;
};

class Converged : public ChassisTest {
protected:
    // The name of the class that most tests of the fixture use.
    explicit Converged(const char* name) : className(name) { asRest(); }

    void asRest() { session.flags = MOX_SESSION_REST | MOX_SESSION_JSON; }
    void asPlain() { session.flags = 0; }
    void about(const char* name) { className = name; }
    const MOX_ClassEntry& entry() const { return *MOX_getClassByName(("Zorvant_" + className).c_str()); }

    static auto& service() { return tarix::model().part<tarix::EthernetInterfaces>(); }
    static void cutRepliesAt(size_t size) { tarix::model().part<tarix::EthernetSwitch>().longestReply = size; }

    InstancePtr with(const std::string& fields)
    {
        auto made = object(*entry().classId);
        for (auto field : splitList(fields, " ")) {
            std::ranges::replace(field, '~', ' ');
            const auto name = field.substr(0, field.find('='));
            const auto value = field.substr(name.size() + 1);
            auto& added = property(&session, *made, *MOX_getPropertyIdByName(entry().classId, name.c_str()));
            if (added.id->type == mox_ptype_string)
                setText(added, value);
            else if (added.id->type == mox_ptype_valuemap_array)
                setMaps(added, entriesIn(value, name.starts_with("lldp") ? "tlv" : "port"));
            else
                setInteger(added, std::stoll(value, nullptr, 0));
        }
        return made;
    }

    // Each returns the texts of the errors.
    std::string create(const std::string& fields) { return run(entry().operations->create, fields); }
    std::string change(const std::string& fields) { return run(entry().operations->set, fields); }
    std::string remove(const std::string& fields) { return run(entry().operations->deleteInstance, fields); }

    void expectEach(int32_t opcode, std::initializer_list<Case> cases)
    {
        for (const auto& [fields, outcome] : cases)
            EXPECT_EQ(opcode == MOX_OP_CREATE ? create(fields)
                      : opcode == MOX_OP_SET  ? change(fields)
                                              : remove(fields),
                      outcome)
                << fields;
    }

    // Runs a Get. Returns the values of the named properties, or the errors. "-" stands for a property that is omitted.
    std::string read(const std::string& keys, const std::string& names)
    {
        const auto instance = with(keys);
        const auto result = shownResult(MOX_GetInstance(&session, wwn, instance.get()));
        return result + shown(*instance, names);
    }

    // Lists the objects, with a line for each.
    std::string list(const std::string& names)
    {
        MOX_InstanceList objects = nullptr;
        std::string lines = shownResult(MOX_EnumerateInstances(&session, entry().classId, wwn, &objects));
        for (auto* one = objects; one && *one; ++one)
            lines += shown(*InstancePtr(*one), names) + '\n';
        free(objects);
        return lines;
    }

    std::string json(const char* opcode, const std::string& content, const char* method = "")
    {
        return answerTo(session, wwn, requestFor(entry(), Form::Json, opcode, content, method)).reply;
    }

private:
    static std::vector<MapEntry> entriesIn(const std::string& text, const char* usualId)
    {
        std::vector<MapEntry> entries;
        for (const auto& item : splitList(text, ";")) {
            const size_t mark = item.find('>');
            entries.push_back({mark == item.npos ? usualId : item.substr(0, mark), item.substr(mark + 1)});
        }
        return entries;
    }

    static std::string shown(const MOX_Property* property)
    {
        if (!property || property->unsupported)
            return "-";
        if (property->id->type == mox_ptype_string)
            return std::string(textOf(*property));
        if (property->id->type == mox_ptype_valuemap_array || property->id->type == mox_ptype_string_array)
            return joinList(listedTexts(*property), ";");
        return std::to_string(integerOf(*property));
    }

    static std::string shown(const MOX_Instance& instance, const std::string& names)
    {
        std::vector<std::string> values;
        for (const auto& name : splitList(names, " "))
            values.push_back(shown(instance.find(name.c_str())));
        const auto errors = shownErrors(instance);
        return errors.empty() ? joinList(values, " ") : errors;
    }

    std::string run(MOX_ChangeSlot* slot, const std::string& fields)
    {
        const auto instance = with(fields);
        const auto result = shownResult(slot(&session, instance.get(), wwn));
        return result + shownErrors(*instance);
    }

    std::string className;
};

// Writes a list of ports, such as "3/2;3/3;3/4".
inline std::string portRange(int slot, int first, int count)
{
    std::vector<std::string> ports;
    for (int port = first; port < first + count; ++port)
        ports.push_back(format("%d/%d", slot, port));
    return joinList(ports, ";");
}

} // namespace mox::test
