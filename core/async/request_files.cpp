#include "core/async/request_files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <new>

#include <mox/async.h>

#include "platform/result.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace mox {
namespace {

constexpr int folderMode = 0770;

// Whether the folder exists and is neither a link nor somebody else's.
bool isOurFolder(const std::string& folder)
{
    return access(path(folder).c_str(), F_OK) == 0 && makeFolder(folder, folderMode);
}

// Turns the result of an exported function's body into its status, and lets no exception out.
template <typename Body>
int32_t status(Body&& body) noexcept
{
    try {
        return body() ? 0 : -1;
    } catch (const std::bad_alloc&) {
        return -1;
    }
}

bool save(const std::string& folder, const std::string& name, const char* data, int32_t length)
{
    return data && length > 0 && saveIn(folder, name, std::string_view(data, length));
}

bool retrieve(const std::string& folder, const std::string& name, char** text, int32_t* length)
{
    if (!text || !length)
        return false;
    *text = nullptr;
    const auto data = retrieveFrom(folder, name);
    if (!data || data->empty())
        return data.has_value();
    *text = static_cast<char*>(malloc(data->size() + 1));
    if (!*text)
        return false;
    memcpy(*text, data->c_str(), data->size() + 1);
    *length = static_cast<int32_t>(data->size());
    return true;
}

bool removeFrom(const std::string& folder, const std::string& name)
{
    return isOurFolder(folder) && removeFile(folder + "/" + name);
}

} // namespace

std::string requestFile(int32_t id)
{
    return std::string(asyncFolder) + "/" + requestName(id);
}

bool saveIn(const std::string& folder, const std::string& name, std::string_view data)
{
    return makeFolder(folder, folderMode) && writeFile(folder + "/" + name, data);
}

std::optional<std::string> retrieveFrom(const std::string& folder, const std::string& name)
{
    return isOurFolder(folder) ? readFile(folder + "/" + name) : std::nullopt;
}

bool claimRequestFile(int32_t id)
{
    const bool hasFolder = makeFolder(asyncFolder, folderMode);
    const Descriptor file(hasFolder ? openFile(requestFile(id), O_WRONLY | O_CREAT | O_EXCL) : -1);
    if (file < 0 && (!hasFolder || errno != EEXIST))
        fail(MOX_FAILED, "Unable to save file, internal error");
    return file >= 0;
}

RequestFolderLock::RequestFolderLock()
{
    if (makeFolder(asyncFolder, folderMode))
        folder.reset(open(path(asyncFolder).c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    while (folder >= 0 && flock(folder, LOCK_EX) != 0) {
        if (errno != EINTR)
            folder.close();
    }
    if (folder < 0)
        fail(MOX_FAILED, "Unable to save file, internal error");
}

} // namespace mox

using namespace mox;

int32_t mox_save(int32_t id, const char* data, int32_t length)
{
    return status([&] { return save(asyncFolder, requestName(id), data, length); });
}

int32_t mox_retrieve(int32_t id, char** text, int32_t* length)
{
    return status([&] { return retrieve(asyncFolder, requestName(id), text, length); });
}

int32_t mox_remove(int32_t id)
{
    return status([&] { return id > 0 && removeFrom(asyncFolder, requestName(id)); });
}

int32_t mox_saveSequence(int32_t id, int32_t sequence, const char* data, int32_t length)
{
    return status([&] { return save(asyncFolder, stepName(id, sequence), data, length); });
}

int32_t mox_retrieveSequence(int32_t id, int32_t sequence, char** text, int32_t* length)
{
    return status([&] { return retrieve(asyncFolder, stepName(id, sequence), text, length); });
}

int32_t mox_removeSequence(int32_t id, int32_t sequence)
{
    return status([&] { return id > 0 && sequence >= 0 && removeFrom(asyncFolder, stepName(id, sequence)); });
}

int32_t mox_saveFileToDir(const char* folder, const char* name, const char* data, int32_t length)
{
    return status([&] { return folder && name && save(folder, name, data, length); });
}

int32_t mox_retrieveFileFromDir(const char* folder, const char* name, char** text, int32_t* length)
{
    return status([&] { return folder && name && retrieve(folder, name, text, length); });
}

int32_t mox_removeFileFromDir(const char* folder, const char* name)
{
    return status([&] { return folder && name && removeFrom(folder, name); });
}
