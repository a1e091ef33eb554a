// The files of the USB device. Its content is not trusted: neither a link on it nor a name in a request can reach files
// outside it.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace mox {

constexpr std::string_view usbElementTypes[] = {"config", "firmware", "firmwarekey", "support"};

// Whether a text begins with the name of an element type. Any characters may follow.
bool beginsWithElementType(std::string_view);

// Keeps the device in use, for one type of elements or, with "root", as a whole. Paths are those of the switch.
class UsbUse {
public:
    explicit UsbUse(const std::string& type);
    ~UsbUse();
    UsbUse(const UsbUse&) = delete;
    UsbUse& operator=(const UsbUse&) = delete;

    // Returns a path with its links resolved, or nothing if it does not exist or is not on the device.
    std::optional<std::string> resolved(const std::string& place) const;
    // Returns the names in a folder, or nothing if it cannot be read or is not on the device.
    std::optional<std::vector<std::string>> entriesOf(const std::string& folder) const;

    int status = 0; // the platform's status; 0 if the device can be used
    std::string folder;

private:
    std::string root;
};

std::optional<struct stat64> statusOfEntry(const std::string& place); // for a link, the status of the link itself

// Returns the size of a folder with everything in it, or the largest value of a property if it is larger.
uint32_t compute_dir_size(const std::string& place);

// Deletes an entry with everything in it. Returns false if something is left.
bool removeEntry(const std::string& place);

} // namespace mox
