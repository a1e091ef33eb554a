// Documents of requests that outlive their caller, and what the transfer of remote files shares with
// them. The id-based functions are declared in mox/async.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/descriptor.h"

namespace mox {

constexpr char asyncFolder[] = "/tmp/mox";

std::string requestFile(int32_t id);

// The folders are made when something is first saved there, and never reached through a link.
bool saveIn(const std::string& folder, const std::string& name, std::string_view data);
std::optional<std::string> retrieveFrom(const std::string& folder, const std::string& name);
bool removeFrom(const std::string& folder, const std::string& name);

// Takes an id for a new request by making its empty file; false when the id is in use. Throws a Failure
// when there can be no files.
bool claimRequestFile(int32_t id);

// Keeps the documents of transaction steps apart: all steps of a transaction are handed over under
// one file name, by whichever process sends them. Held from saving until the daemon has taken it.
class RequestFolderLock {
public:
    RequestFolderLock(); // throws a Failure when there can be no files

private:
    Descriptor folder;
};

// A path's folder with its "/", or "./", and its file name. Nothing for a path that ends in "/".
struct FileLocation {
    std::string folder;
    std::string name;
};
std::optional<FileLocation> mox_ParseFileName(std::string_view path);

// Everything but letters, digits and backslashes as "%" and two hexadecimal digits.
std::string mox_ConvertSplChar(std::string_view text);

} // namespace mox
