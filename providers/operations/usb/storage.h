// The files of the USB device. Anybody may have written it: no link on it and no name of a request leads off it.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace mox {

constexpr std::string_view usbElementTypes[] = {"config", "firmware", "firmwarekey", "support"};

// It may go on with other letters.
bool beginsWithElementType(std::string_view);

// The device, taken into use for a type of elements or, as "root", for all of it. Paths are those of the switch.
class UsbUse {
public:
    explicit UsbUse(const std::string& type);
    ~UsbUse();
    UsbUse(const UsbUse&) = delete;
    UsbUse& operator=(const UsbUse&) = delete;

    // The same place without links; nothing when it does not exist or is not on the device.
    std::optional<std::string> resolved(const std::string& place) const;
    // Nothing when the folder cannot be read or is not on the device.
    std::optional<std::vector<std::string>> entriesOf(const std::string& folder) const;

    int status = 0; // the platform's; 0: the device can be used
    std::string folder;

private:
    std::string root;
};

std::optional<struct stat64> statusOfEntry(const std::string& place); // of a link: its own

// With all that lies below it; at most what a property can say.
uint32_t compute_dir_size(const std::string& place);

// With all that lies below it. False when something is left.
bool removeEntry(const std::string& place);

} // namespace mox
