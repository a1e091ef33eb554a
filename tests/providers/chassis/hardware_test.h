// Helpers to read and change objects of the chassis, with values written as texts.
#pragma once

#include <map>

#include <mox/classes/chassis.h>
#include <mox/classes/chassis_blades.h>
#include <mox/classes/chassis_environment.h>
#include <mox/records.h>

#include "moxd/inventory.h"
#include "platform/system/settle.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/chassis/settings.h"
#include "tests/fixture.h"

namespace mox::test {

// Values by the names of properties. An unsupported property reads "-", and a list has blanks between its values.
using Values = std::map<std::string, std::string>;
using Given = std::vector<std::pair<const char*, std::string>>;

inline std::string shown(const MOX_Property& property)
{
    if (property.unsupported)
        return "-";
    std::string text;
    switch (property.id->type) {
    case mox_ptype_string:
        return std::string(textOf(property));
    case mox_ptype_real32:
        return format("%g", property.value.real32);
    case mox_ptype_string_array:
        return std::to_string(textsOf(property).size()) + " texts";
    case mox_ptype_valuemap_array:
        for (const auto& entry : mapsOf(property))
            text += (text.empty() ? "" : " ") + std::string(entry.value);
        return text;
    default:
        return std::to_string(integerOf(property));
    }
}

inline void expectValues(const MOX_Instance& instance, const Values& expected)
{
    for (const auto& [name, value] : expected) {
        const auto* property = instance.find(name.c_str());
        EXPECT_EQ(property ? shown(*property) : "not there", value) << name;
    }
}

template <tarix::Preset preset>
class HardwareTest : public SwitchTest {
protected:
    HardwareTest() : SwitchTest(preset)
    {
        local_moxdGetAllEmObj = moxd::copyObjects;
        local_moxdGetEmChassisObject = moxd::copyChassis;
        settleAtOnce();
    }

    void asRest() { session.flags = MOX_SESSION_JSON; }
    void asPlain() { session.flags = 0; }

    // Makes an object with the given properties, in this order.
    InstancePtr with(const MOX_ClassId& id, const Given& values)
    {
        const auto all = object(id);
        MOX_Session plain = session; // a REST session would get only the properties of REST
        plain.flags = 0;
        MOX_AddAllProperties(&plain, all.get());
        auto made = object(id);
        for (const auto& [name, value] : values) {
            auto& added = property(&session, *made, *all->find(name)->id);
            if (added.id->type == mox_ptype_string)
                setText(added, value);
            else if (added.id->type == mox_ptype_valuemap_array)
                setMaps(added, std::vector<MapEntry>{{"ip-address", value}});
            else
                setInteger(added, std::stoll(value));
        }
        return made;
    }

    InstancePtr read(const MOX_ClassId& id, const Given& keys = {})
    {
        auto instance = with(id, keys);
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, instance.get()), 0, "");
        return instance;
    }

    // Changes an object, and returns the errors.
    std::string change(const MOX_ClassId& id, const Given& values)
    {
        const auto instance = with(id, values);
        EXPECT_RESULT(MOX_SetInstance(&session, instance.get(), wwn), 0, "");
        return errorsOf(*instance);
    }

    static std::vector<InstancePtr> owned(MOX_InstanceList list)
    {
        std::vector<InstancePtr> objects;
        for (auto* one = list; one && *one; ++one)
            objects.emplace_back(*one);
        free(list);
        return objects;
    }

    std::vector<InstancePtr> list(const MOX_ClassId& id)
    {
        MOX_InstanceList out = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, &id, wwn, &out), 0, "");
        return owned(out);
    }

    std::vector<InstancePtr> associated(MOX_Instance& instance, const char* name)
    {
        MOX_ClassId association{};
        copyText(association.name, name);
        MOX_InstanceList out = nullptr;
        EXPECT_RESULT(MOX_EnumerateAssociatedInstances(&session, wwn, &association, &instance, &out), 0, "");
        auto objects = owned(out);
        if (!objects.empty()) // the object itself comes first
            objects.erase(objects.begin());
        return objects;
    }

    static tarix::Inventory& inventory() { return tarix::model().part<tarix::Inventory>(); }
};

using Director = HardwareTest<tarix::Preset::Chassis>;
using FixedPort = HardwareTest<tarix::Preset::FixedPort>;

} // namespace mox::test
