#include "core/cache/response_cache.h"

#include <zlib.h>

#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <new>

#include <mox/operation.h>

#include "core/cache/partition.h"
#include "core/objects/chassis_access.h"
#include "core/objects/instance.h"
#include "platform/allocated.h"
#include "platform/events.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tarix/ls.h"
#include "tarix/rbac.h"
#include "tarix/switch.h"

static_assert(sizeof(MOX_Token) <= sizeof(MOX_Result::text));

namespace mox {
namespace {

constexpr size_t pathSize = 70; // with the NUL
constexpr int fileLimit = 2'000'000;
constexpr int switchLimit = 30'000'000;

// The head of a cache file, in host byte order. The token's value and the reply follow it.
struct Header {
    int32_t format;
    uint8_t compressed; // 0x80 or 0
    uint8_t variant[3];
    int32_t length;           // of the reply
    int32_t compressedLength; // 0 when it is not compressed
    uint16_t tokenType;
    uint16_t tokenLength;
};
static_assert(sizeof(Header) == 20);

constexpr size_t tokenHeaderSize = offsetof(MOX_Token, value);

bool isStorable(const MOX_Token& token)
{
    return token.length > tokenHeaderSize && token.length <= sizeof(MOX_Token);
}

// A checksum of what else a reply depends on: the caller's Admin Domain, and the names, wrapping and versions that the
// caller has asked for.
uint32_t variantOf(const MOX_Session& session, const MOX_Request& request)
{
    const auto* camelCase = static_cast<const int32_t*>(pthread_getspecific(ccaseKey));
    const auto text =
        mox::format("%d %d %d %d.%d %d.%d %s", geps_ad_code(), camelCase && *camelCase,
                    (session.flags & MOX_SESSION_WRAP_IN_PARENT) != 0, request.majorVersion, request.minorVersion,
                    session.majorVersion, session.minorVersion, request.parentContainer);
    return crc32(0, reinterpret_cast<const Bytef*>(text.data()), text.size()) & 0xffffff;
}

void setVariant(Header& header, uint32_t variant)
{
    for (int i = 0; i < 3; ++i)
        header.variant[i] = variant >> 8 * i;
}

uint32_t variantOf(const Header& header)
{
    return header.variant[0] | header.variant[1] << 8 | header.variant[2] << 16;
}

// Returns an empty text when memory is short.
std::string compressed(std::string_view text)
{
    std::string result(compressBound(text.size()), '\0');
    uLongf length = result.size();
    const int status = compress2(reinterpret_cast<Bytef*>(result.data()), &length,
                                 reinterpret_cast<const Bytef*>(text.data()), text.size(), Z_BEST_SPEED);
    result.resize(status == Z_OK ? length : 0);
    return result;
}

bool unpack(const Header& header, std::string_view body, char* reply)
{
    if (!header.compressed) {
        memcpy(reply, body.data(), body.size());
        return true;
    }
    uLongf length = header.length;
    return uncompress(reinterpret_cast<Bytef*>(reply), &length, reinterpret_cast<const Bytef*>(body.data()),
                      body.size()) == Z_OK &&
           length == static_cast<uLongf>(header.length);
}

// Whether the sizes in the file's head agree with the size of the file.
bool isSound(const Header& header, size_t bodySize)
{
    constexpr int64_t highestRatio = 1032; // zlib compresses no further
    const int64_t size = bodySize;
    if (header.length <= 0 || size <= 0)
        return false;
    return header.compressed ? header.compressedLength == size && header.length <= size * highestRatio
                             : header.length == size;
}

} // namespace

std::optional<CachedReply> CachedReply::of(MOX_Session& session, const MOX_Request& request, const uint8_t* targetWwn)
{
    const auto& objects = request.op.objects;
    const bool isRest = request.restFormat == MOX_REST_XML || request.restFormat == MOX_REST_JSON;
    if (request.op.opcode != MOX_OP_ENUMERATE_INSTANCES || !isRest || objects.count != 1 || !objects.instances[0])
        return std::nullopt;
    const auto* localClass = objects.instances[0]->localClass;
    if (!localClass || !localClass->entry.operations || !localClass->entry.operations->validateCache ||
        !mox_isWWNLocal(targetWwn))
        return std::nullopt;
    // Streamed rows are not in the reply, and the reply to a query or for several switches does not suit the next
    // caller.
    constexpr uint32_t unusualReply = MOX_SESSION_STREAM | MOX_SESSION_COLLECT | MOX_SESSION_ALL_FABRICS;
    if (!isRestSession(session) || session.flags & unusualReply || session.queryCount != 0)
        return std::nullopt;
    CachedReply reply(session, request);
    auto& slot = currentPartition();
    const std::lock_guard lock(slot.cacheMutex);
    return slot.cacheReady && reply.path.size() < pathSize ? std::optional(reply) : std::nullopt;
}

CachedReply::CachedReply(MOX_Session& session, const MOX_Request& request)
    : session(&session), object(request.op.objects.instances[0]), format(request.restFormat),
      variant(variantOf(session, request)), ofChassis(isServedByChassis(*object, MOX_OP_ENUMERATE_INSTANCES))
{
    path = mox_getCacheFilename();
}

std::string CachedReply::mox_getCacheFilename() const
{
    return mox::format("%smox_cache.%d.%s.%s.txt", cacheFolder,
                       ls_get_attribute(ofChassis ? 0 : getMySwitch(), "FID", nullptr),
                       object->localClass->entry.classId->name, format == MOX_REST_JSON ? "json" : "xml");
}

bool CachedReply::mox_IsCacheValid(const MOX_Token& token) const
{
    const LogicalSwitchGuard guard(ofChassis ? 0 : getMySwitch());
    return MOX_ValidateCache(session, object, &token).code == MOX_SUCCESS;
}

char* CachedReply::mox_checkCache(int32_t* length) const
{
    const auto file = readFile(path);
    if (!file) {
        MOX_LOG(Trace, "No cache file");
        return nullptr;
    }
    Header header{};
    MOX_Token token{};
    const bool hasHeader = file->size() >= sizeof header;
    if (hasHeader)
        memcpy(&header, file->data(), sizeof header);
    token.type = header.tokenType;
    token.length = header.tokenLength;
    const size_t bodyStart = sizeof header - tokenHeaderSize + token.length;
    if (!hasHeader || !isStorable(token) || file->size() < bodyStart || !isSound(header, file->size() - bodyStart)) {
        MOX_LOG(Trace, "Error! Damaged cache file");
        mox_deleteCacheFile();
        return nullptr;
    }
    memcpy(token.value, file->data() + sizeof header, token.length - tokenHeaderSize);
    if (header.format != format || variantOf(header) != variant)
        return nullptr;
    if (!mox_IsCacheValid(token)) {
        MOX_LOG(Trace, "Cache file invalid");
        mox_deleteCacheFile();
        return nullptr;
    }
    Allocated<char> reply(static_cast<char*>(malloc(header.length)));
    if (!reply || !unpack(header, std::string_view(*file).substr(bodyStart), reply.get()) ||
        reply.get()[header.length - 1] != '\0') {
        MOX_LOG(Trace, "Uncompression failed!");
        mox_deleteCacheFile();
        return nullptr;
    }
    MOX_LOG(Trace, "Successfully retrieved data from cache");
    *length = header.length;
    return reply.release();
}

void CachedReply::mox_cacheData(std::string_view reply, const MOX_Result& result) const
try {
    MOX_Token token;
    memcpy(&token, result.text, sizeof token);
    if (failed(result) || !isStorable(token) || reply.empty()) {
        MOX_LOG(Trace, "Invalid data. Skip caching");
        return;
    }
    Header header{.format = format, .length = static_cast<int32_t>(reply.size()), .tokenType = token.type};
    header.tokenLength = token.length;
    setVariant(header, variant);
    const std::string packed = compressed(reply);
    if (!packed.empty()) {
        header.compressed = 0x80;
        header.compressedLength = static_cast<int32_t>(packed.size());
        reply = packed;
    }
    std::string file(reinterpret_cast<const char*>(&header), sizeof header);
    file.append(reinterpret_cast<const char*>(token.value), token.length - tokenHeaderSize).append(reply);

    auto& slot = currentPartition();
    const std::lock_guard lock(slot.cacheMutex);
    mox_cacheListDelete(slot, path);
    if (file.size() > size_t{fileLimit})
        raiseEvent(0x10660004, static_cast<int>(file.size() / 1000), fileLimit / 1000);
    else if (slot.cachedBytes() + file.size() > uint64_t{switchLimit})
        raiseEvent(0x10660005, static_cast<int>((slot.cachedBytes() + file.size()) / 1000), switchLimit / 1000);
    else if (writeFile(path, file))
        mox_cacheListAdd(slot, path, static_cast<uint32_t>(file.size()));
    else
        MOX_LOG(Trace, "Error! Failed to write %s", path.c_str());
} catch (const std::bad_alloc&) {
    MOX_LOG(Trace, "memory allocation failed");
}

void CachedReply::mox_deleteCacheFile() const
{
    auto& slot = currentPartition();
    const std::lock_guard lock(slot.cacheMutex);
    mox_cacheListDelete(slot, path);
}

} // namespace mox

MOX_Result mox_setToken(int32_t type, const void* value, int32_t length)
{
    MOX_Token token{};
    MOX_Result result{};
    if (!value) {
        MOX_LOG(Trace, "No value specified");
    } else if (length < 0 || length > static_cast<int32_t>(sizeof token.value)) {
        MOX_LOG(Trace, "Buffer too small for token (length %d)", length);
    } else {
        token.type = static_cast<uint16_t>(type);
        token.length = static_cast<uint16_t>(mox::tokenHeaderSize + length);
        memcpy(token.value, value, length);
        memcpy(result.text, &token, token.length);
    }
    return result;
}
