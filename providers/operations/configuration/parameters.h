// The parameters of a request to upload or download the configuration.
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
    int32_t sourceFabric = noSourceFabric; // the fabric that the file comes from
    int32_t withZoning = 1;
    bool validateOnly = false;
    std::optional<std::string> text; // the content of the file, if the request contains it
};

enum class Direction { Download, Upload };

// These read the parameters of a request. If one is wrong, they put an error on the object and end the method, as
// refuse() does. mox_ValidateConfigDownParams also writes the error into the file of messages.
ConfigTransfer mox_ValidateConfigParamsInstance(MOX_Session*, MOX_Instance&, Direction);
ConfigTransfer mox_ValidateConfigDownParams(MOX_Session*, MOX_Instance&);
ConfigTransfer mox_ValidateConfigUpParams(MOX_Session*, MOX_Instance&);

// Replaces the messages that clients get when they poll the download. An empty text means that there was no error.
void addAsyncErrortoFile(std::string_view message);

// Allocates the platform's store for the errors of a transfer, and frees it at the end.
class ErrorInfo {
public:
    ErrorInfo() = default;
    ~ErrorInfo() { freeErrInfo(); }
    ErrorInfo(const ErrorInfo&) = delete;
    ErrorInfo& operator=(const ErrorInfo&) = delete;

    std::string texts() const; // all errors, joined

    const int allocated = allocErrInfo(); // above 0 on success
};

} // namespace mox
