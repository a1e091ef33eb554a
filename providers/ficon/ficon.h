// What the FICON classes share: error records for the codes of the CUP library, and keys in hexadecimal.
#pragma once

#include "core/kit/provider.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "tarix/ficu.h"
#include "tarix/ficu_cup.h"

namespace mox {

inline mox_obj_err_t ficonError(int32_t code, std::string_view text)
{
    return serviceError(code, text, MOX_AREA_FICON);
}

inline mox_obj_err_t fmsModeIsOff()
{
    return ficonError(FICU_FMS_OFF, "FMS mode is disabled");
}

std::string mox_ficon_get_error_str(int32_t code);

// These report the library's error on the given property, or on the operation if none is given. Code 0 reports nothing.
// For FICU_BUSY, the text says for how long the control device has been busy.
void mox_ficon_mapError(const ObjectRequest&, int32_t code, const MOX_PropertyDesc* = nullptr);
// For the older classes, which also report the error on the object.
void mox_cupAddError(const ObjectRequest&, int32_t code, const MOX_PropertyDesc* = nullptr,
                     std::string_view prefix = {});

// The result of a Get that stopped because of this code.
MOX_Result resultOfStop(int32_t code);

uint32_t millisecondsSince(const FicuAllegiance&);

// A buffer for the library's description of a failure.
Allocated<FicuResponse> newResponse(std::string_view withoutMemory);
std::string_view messageOf(const FicuResponse&);

// A key with "0x" and a fixed number of digits. Requests without a valid key are refused.
struct HexKey {
    const char* name;
    size_t digits;
    const char* wrongLength; // the end of the error text, after the name and " value "
};
uint32_t requiredHex(const ObjectRequest&, const MOX_PropertyDesc&, const HexKey&);

constexpr HexKey linkAddressKey = {"Link Address", 4, "must contain four hex characters and leading 0x (i.e. 0x5A29)"};

// The domain and area in a port's address.
inline uint32_t linkAddressOf(uint32_t portAddress)
{
    return portAddress >> 8;
}

} // namespace mox
