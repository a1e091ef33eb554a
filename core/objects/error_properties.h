// Error records as documents carry them: five properties for each half that holds an error.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include <mox/instance.h>

namespace mox {

struct ErrorProperty {
    std::string name; // "mox_property.mox_error_rc.PortName"
    mox_ptype type;   // sint32 or string
    int32_t number;
    std::string_view text; // the record's own
};

// The platform's half comes first. With a property the record is that property's; without, it
// belongs to an operation, or with MOX_OP_NONE to the object itself.
std::vector<ErrorProperty> mox_EncodeErrorProperties(const mox_obj_err_t&, const MOX_PropertyDesc* property,
                                                     int32_t opcode);

std::string_view severityName(int32_t severity);

// Stores a decoded error property in the record that it is a field of: that of the named property,
// else, as its own name says, of the operation or of the object. A number in place of the
// property's name stands for the property that the instance got last. The value stays the caller's.
MOX_Result mox_DecodeErrorProperty(MOX_Session*, MOX_Instance*, const MOX_PropertyDesc* property,
                                   const MOX_Property* errorProperty, int32_t opcode);

} // namespace mox
