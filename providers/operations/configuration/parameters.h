// What a request to upload or download the configuration asks for.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include <mox/instance.h>

#include "tarix/config_transfer.h"

namespace mox {

struct ConfigTransfer {
    int32_t scope = SCOPE_SWITCH;
    int32_t portToArea = NO_PORT_MAP;
    int32_t sourceFabric = noSourceFabric; // that the file was taken from
    int32_t withZoning = 1;
    bool validateOnly = false;
    std::optional<std::string> text; // the file, when the request holds it
};

enum class Direction { Download, Upload };

// Each leaves its error on the object and ends the method, as refuse() does. That for REST downloads leaves it in
// the file of messages too.
ConfigTransfer mox_ValidateConfigParamsInstance(MOX_Session*, MOX_Instance&, Direction);
ConfigTransfer mox_ValidateConfigDownParams(MOX_Session*, MOX_Instance&);
ConfigTransfer mox_ValidateConfigUpParams(MOX_Session*, MOX_Instance&);

// Becomes all that a client who polls the download is told. An empty text: there was no error.
void addAsyncErrortoFile(std::string_view message);

// The platform's store for the errors of a transfer, as long as this exists.
class ErrorInfo {
public:
    ErrorInfo() = default;
    ~ErrorInfo() { freeErrInfo(); }
    ErrorInfo(const ErrorInfo&) = delete;
    ErrorInfo& operator=(const ErrorInfo&) = delete;

    std::string texts() const; // one after the other

    const int allocated = allocErrInfo(); // above 0 when there is one
};

} // namespace mox
