// Reads and changes FC ports as front ends do.
#pragma once

#include <variant>
#include <mox/classes/ports_fc_port.h>

#include "tests/providers/ports/values.h"

namespace mox::test {

using Descriptors = std::initializer_list<const MOX_PropertyDesc*>;

struct Wanted {
    const MOX_PropertyDesc& descriptor;
    std::variant<int64_t, const char*> value;
};

template <typename Fixture = SwitchTest>
class FcPortTest : public Fixture {
protected:
    InstancePtr port(const char* slotPort)
    {
        auto object = this->object(ZORVANT_SWITCHFCPORT_ID);
        set(&this->session, *object, ZORVANT_SWITCHFCPORT_SLOTPORT_ID, slotPort);
        return object;
    }

    InstancePtr read(const char* slotPort, Descriptors descriptors)
    {
        auto object = port(slotPort);
        for (const auto* descriptor : descriptors)
            property(&this->session, *object, *descriptor);
        EXPECT_RESULT(MOX_GetInstance(&this->session, this->wwn, object.get()), MOX_SUCCESS, "");
        return object;
    }

    // A property's value as text, or "-" when it has none.
    std::string value(const char* slotPort, const MOX_PropertyDesc& descriptor)
    {
        return valueIn(*read(slotPort, {&descriptor}), descriptor);
    }

    static std::string valueIn(const MOX_Instance& object, const MOX_PropertyDesc& descriptor)
    {
        return test::valueIn(object, descriptor.name);
    }

    InstancePtr change(const char* slotPort, std::initializer_list<Wanted> wanted, int32_t expectedCode = MOX_SUCCESS)
    {
        auto object = port(slotPort);
        for (const auto& [descriptor, value] : wanted)
            std::visit([&](auto v) { set(&this->session, *object, descriptor, v); }, value);
        EXPECT_RESULT(MOX_SetInstance(&this->session, object.get(), this->wwn), expectedCode, "");
        return object;
    }

    // The error that a Set of one property leaves on it.
    std::string errorOfChange(const char* slotPort, const MOX_PropertyDesc& descriptor,
                              std::variant<int64_t, const char*> value)
    {
        return propertyError(*change(slotPort, {{descriptor, value}}), descriptor);
    }

    tarix::Port& model(int port) { return tarix::model().ports.at(port); }
    PortRecord& record(int port) { return tarix::model().records.ports[port]; }
};

} // namespace mox::test
