// The files of requests that run on without their caller. The functions that take a request's id are declared in
// mox/async.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/descriptor.h"

namespace mox {

constexpr char asyncFolder[] = "/tmp/mox";
constexpr char documentEnding[] = ".xml";
constexpr char recordEnding[] = ".record";

// The file with the document of a request, and later with its reply. Each step of a transaction has one, too.
inline std::string requestName(int32_t id)
{
    return std::to_string(id) + documentEnding;
}
inline std::string stepName(int32_t id, int32_t sequence)
{
    return std::to_string(id) + '.' + requestName(sequence);
}
// The file with the step's record. The sender's rights in it decide who may read the reply.
inline std::string stepRecordName(int32_t id, int32_t sequence)
{
    return std::to_string(id) + '.' + std::to_string(sequence) + recordEnding;
}

std::string requestFile(int32_t id); // with its folder

// Saving makes the folder if necessary. A folder that is a link is refused.
bool saveIn(const std::string& folder, const std::string& name, std::string_view data);
std::optional<std::string> retrieveFrom(const std::string& folder, const std::string& name);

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

} // namespace mox
