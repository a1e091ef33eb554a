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

// Returns the fields of an error record, those of the platform's half first. With a property, the record is that
// property's. Without one, it belongs to an operation, or with MOX_OP_NONE to the object itself.
std::vector<ErrorProperty> mox_EncodeErrorProperties(const mox_obj_err_t&, const MOX_PropertyDesc* property,
                                                     int32_t opcode);

std::string_view severityName(int32_t severity);

// Stores the value of a decoded error property in the right record: that of the named property, or else, as the error
// property's own name says, that of the operation or of the object. A number in place of the property's name stands for
// the property that was added last. The value stays the caller's.
MOX_Result mox_DecodeErrorProperty(MOX_Session*, MOX_Instance*, const MOX_PropertyDesc* property,
                                   const MOX_Property* errorProperty, int32_t opcode);

} // namespace mox
