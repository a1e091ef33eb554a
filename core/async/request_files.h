// The files of requests that run on without their caller, and what the transfer of remote files shares with them. The
// functions that take a request's id are declared in mox/async.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/descriptor.h"

namespace mox {

constexpr char asyncFolder[] = "/tmp/mox";

std::string requestFile(int32_t id);

// Saving makes the folder if necessary. A folder that is a link is refused.
bool saveIn(const std::string& folder, const std::string& name, std::string_view data);
std::optional<std::string> retrieveFrom(const std::string& folder, const std::string& name);
bool removeFrom(const std::string& folder, const std::string& name);

// Reserves the id of a new request by making its empty file. Returns false when the id is in use, and throws a Failure
// when files cannot be made.
bool claimRequestFile(int32_t id);

// All steps of a transaction are handed over under the same file name, even by different processes. Hold this lock from
// saving a document until the daemon has taken it.
class RequestFolderLock {
public:
    RequestFolderLock(); // throws a Failure when there can be no files

private:
    Descriptor folder;
};

// Splits a path into its folder, which ends in "/", and its file name. The folder of a bare name is "./". Returns
// nothing for a path that ends in "/".
struct FileLocation {
    std::string folder;
    std::string name;
};
std::optional<FileLocation> mox_ParseFileName(std::string_view path);

// Replaces everything but letters, digits and backslashes by "%" and two hexadecimal digits.
std::string mox_ConvertSplChar(std::string_view text);

} // namespace mox
