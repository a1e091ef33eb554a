// Sends requests written as lists of properties, and looks at the commands that they run.
#pragma once

#include <filesystem>
#include <thread>

#include <mox/classes/security_certificates.h>
#include <mox/classes/security_crypto.h>
#include <mox/crypto.h>

#include "platform/system/files.h"
#include "tarix/standin/files.h"
#include "tarix/standin/security/crypto.h"
#include "tests/fixture.h"

namespace mox::test {

using Texts = std::vector<std::string>;
using Values = std::vector<std::pair<std::string, std::string>>; // by REST name, or by name if there is none

// Replaces or adds values. "-" removes a property.
inline Values operator+(Values values, const Values& changes)
{
    for (const auto& change : changes) {
        std::erase_if(values, [&](const auto& value) { return value.first == change.first; });
        if (change.second != "-")
            values.push_back(change);
    }
    return values;
}

inline bool has(std::string_view text, std::string_view part)
{
    return text.find(part) != text.npos;
}

class CryptoTest : public SwitchTest {
protected:
    explicit CryptoTest(tarix::Preset preset = tarix::Preset::FixedPort) : SwitchTest(preset)
    {
        session.flags = MOX_SESSION_REST;
    }

    InstancePtr request(const MOX_ClassId& id, const Values& values)
    {
        const auto all = object(id);
        MOX_AddAllProperties(&session, all.get());
        auto instance = object(id);
        for (const auto& [name, text] : values) {
            const auto known = std::ranges::find_if(all->properties, [&](const auto& property) {
                return property->id->restName == name || property->id->name == name;
            });
            auto& added = property(&session, *instance, *all->properties.at(known - all->properties.begin())->id);
            if (added.id->type == mox_ptype_string)
                setText(added, text);
            else if (added.id->type == mox_ptype_valuemap_array)
                setMaps(added, std::vector<MapEntry>{{has(name, "dns") ? "dns-name" : "ip-address", text}});
            else
                setInteger(added, std::stoi(text));
        }
        return instance;
    }

    // These return the text of the operation's error, and keep the object in `last`.
    std::string change(const MOX_ClassId& id, const Values& values)
    {
        return outcome(MOX_SetInstance(&session, (last = request(id, values)).get(), wwn));
    }
    std::string create(const MOX_ClassId& id, const Values& values)
    {
        return outcome(MOX_CreateInstance(&session, wwn, (last = request(id, values)).get()));
    }
    std::string remove(const MOX_ClassId& id, const Values& values)
    {
        return outcome(MOX_DeleteInstance(&session, (last = request(id, values)).get(), wwn));
    }
    std::string get(const MOX_ClassId& id, const Values& values)
    {
        return outcome(MOX_GetInstance(&session, wwn, (last = request(id, values)).get()));
    }
    std::string outcome(const MOX_Result& result) const
    {
        EXPECT_EQ(result.code, MOX_SUCCESS) << result.text;
        return textOfError(last->operationError);
    }
    int32_t code() const { return errorIn(last->operationError).rc; }

    // The values of each object by REST name, and its error as "error".
    std::vector<std::map<std::string, std::string>> rows(const MOX_ClassId& id)
    {
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, &id, wwn, &list), MOX_SUCCESS, "");
        std::vector<std::map<std::string, std::string>> all;
        for (auto** each = list; each && *each; ++each) {
            auto& row = all.emplace_back();
            row["error"] = textOfError((*each)->operationError);
            for (const auto& value : (*each)->properties)
                if (!value->unsupported)
                    row[*value->id->restName ? value->id->restName : value->id->name] =
                        value->id->type == mox_ptype_string ? std::string(textOf(*value))
                                                            : std::to_string(integerOf(*value));
        }
        freeList(list);
        return all;
    }

    static size_t timesRun(std::string_view part)
    {
        return std::ranges::count_if(tarix::journal(tarix::Event::Run), [&](auto& line) { return has(line, part); });
    }

    // Waits for a command that the library starts without waiting for it.
    static bool comesToRun(std::string_view part, size_t times = 1)
    {
        for (int look = 0; look < 2000 && timesRun(part) < times; ++look)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return timesRun(part) >= times;
    }

    static Texts temporaryFiles()
    {
        Texts names;
        for (const auto& entry : std::filesystem::directory_iterator(tarix::path("/tmp")))
            names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }

    static tarix::Crypto& crypto() { return tarix::model().part<tarix::Crypto>(); }
    static tarix::ConfigValue stored(const char* key)
    {
        tarix::journal(tarix::Event::Run); // also applies what commands have changed
        return tarix::findSwitch(0)->committedConfig.at(key);
    }

    InstancePtr last;
};

} // namespace mox::test
