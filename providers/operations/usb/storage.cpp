#include "providers/operations/usb/storage.h"

#include <filesystem>
#include <limits>

#include "platform/allocated.h"
#include "platform/result.h"
#include "platform/system/folders.h"
#include "platform/text/words.h"
#include "tarix/usbstorage.h"

namespace mox {
namespace {

namespace fs = std::filesystem;

int takeDevice(const char* type, std::string& folder)
{
    char text[usbPathSize] = "";
    const int status = usbstorage_init(type, text);
    folder = textOfField(text);
    return status;
}

uint64_t bytesOf(const std::string& place)
{
    const auto status = statusOfEntry(place);
    if (!status || !S_ISDIR(status->st_mode))
        return status ? status->st_size : 0;
    uint64_t sum = 0;
    for (const auto& name : namesIn(place).value_or(std::vector<std::string>()))
        sum += bytesOf(place + '/' + name);
    return sum;
}

} // namespace

bool beginsWithElementType(std::string_view text)
{
    return std::ranges::any_of(usbElementTypes,
                               [&](auto type) { return matchesWord(text, type, Match::LeadingAnyCase); });
}

UsbUse::UsbUse(const std::string& type)
{
    status = takeDevice("root", root);
    folder = root;
    if (status == 0 && type != "root" && type.size() < usbPathSize) { // the platform takes no longer path
        usbstorage_exit();
        status = takeDevice(type.c_str(), folder);
    }
}

UsbUse::~UsbUse()
{
    usbstorage_exit();
}

std::optional<std::string> UsbUse::resolved(const std::string& place) const
{
    std::error_code noRoot, noPlace;
    const std::string realRoot = fs::canonical(path(root), noRoot);
    const std::string real = fs::canonical(path(place), noPlace);
    if (noRoot || noPlace || !place.starts_with('/') || !(real + '/').starts_with(realRoot + '/'))
        return std::nullopt;
    return root + real.substr(realRoot.size());
}

std::optional<std::vector<std::string>> UsbUse::entriesOf(const std::string& place) const
{
    const auto real = resolved(place);
    return real ? namesIn(*real) : std::nullopt;
}

std::optional<struct stat64> statusOfEntry(const std::string& place)
{
    struct stat64 status;
    return lstat64(path(place).c_str(), &status) == 0 ? std::optional(status) : std::nullopt;
}

uint32_t compute_dir_size(const std::string& place)
{
    return static_cast<uint32_t>(std::min<uint64_t>(bytesOf(place), std::numeric_limits<uint32_t>::max()));
}

bool removeEntry(const std::string& place)
{
    std::error_code error;
    fs::remove_all(path(place), error);
    return !error;
}

} // namespace mox
