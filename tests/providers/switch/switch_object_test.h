// Helpers to read and change the switch object as front ends do.
#pragma once

#include "tests/fixture.h"
#include <mox/classes/switch.h>

namespace mox::test {

template <typename Fixture>
class SwitchObjectTest : public Fixture {
protected:
    // The only object of the class, with its keys.
    InstancePtr keys()
    {
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstanceKeys(&this->session, &ZORVANT_SWITCH_ID, this->wwn, &list), MOX_SUCCESS, "");
        EXPECT_EQ(list[1], nullptr);
        InstancePtr first(std::exchange(list[0], nullptr));
        freeList(list);
        return first;
    }

    // The object after a Get of the given properties, or of all properties if none are given.
    InstancePtr read(const auto&... descriptors)
    {
        auto object = keys();
        (property(&this->session, *object, descriptors), ...);
        EXPECT_RESULT(MOX_GetInstance(&this->session, this->wwn, object.get()), MOX_SUCCESS, "");
        return object;
    }
    std::string text(const MOX_PropertyDesc& wanted) { return std::string(textOf(*find(*read(wanted), wanted))); }
    int64_t number(const MOX_PropertyDesc& wanted) { return integerOf(*find(*read(wanted), wanted)); }
    std::vector<std::string> texts(const MOX_PropertyDesc& wanted) { return textsOf(*find(*read(wanted), wanted)); }

    void fill(MOX_Instance& object, const MOX_PropertyDesc& descriptor, const std::vector<std::string>& values)
    {
        setTexts(property(&this->session, object, descriptor), values);
    }
    void fill(MOX_Instance& object, const MOX_PropertyDesc& descriptor, auto value)
    {
        set(&this->session, object, descriptor, value);
    }

    // The object after a Set of properties, each followed by its value.
    InstancePtr change(const auto&... propertiesAndValues)
    {
        auto object = keys();
        fillAll(*object, propertiesAndValues...);
        EXPECT_RESULT(MOX_SetInstance(&this->session, object.get(), this->wwn), MOX_SUCCESS, "");
        return object;
    }

    // The error of a property after a Set.
    std::string errorOfChange(const MOX_PropertyDesc& descriptor, const auto& value)
    {
        return propertyError(*change(descriptor, value), descriptor);
    }

private:
    void fillAll(MOX_Instance&) {}
    void fillAll(MOX_Instance& object, const MOX_PropertyDesc& descriptor, const auto& value, const auto&... rest)
    {
        fill(object, descriptor, value);
        fillAll(object, rest...);
    }
};

} // namespace mox::test
