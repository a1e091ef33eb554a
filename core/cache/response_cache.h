// Caches the replies to REST enumerations in files, until the class says that its data have changed. A failure here
// never fails a request: the class is then asked again.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include <mox/request.h>

namespace mox {

// The cached reply to one request.
class CachedReply {
public:
    // Returns nothing for a request whose reply is never cached.
    static std::optional<CachedReply> of(MOX_Session&, const MOX_Request&, const uint8_t* targetWwn);

    // Returns a copy of the cached reply from malloc, or NULL when there is none or it is outdated. The length includes
    // the NUL.
    char* mox_checkCache(int32_t* length) const;

    // Caches a reply, its NUL included, if the enumeration's result carries a token.
    void mox_cacheData(std::string_view reply, const MOX_Result&) const;

private:
    CachedReply(MOX_Session&, const MOX_Request&);

    std::string mox_getCacheFilename() const;
    bool mox_IsCacheValid(const MOX_Token&) const;
    void mox_deleteCacheFile() const;

    MOX_Session* session;
    MOX_Instance* object;
    int32_t format; // MOX_RestFormat
    uint32_t variant;
    bool ofChassis; // the data are those of logical switch 0
    std::string path;
};

} // namespace mox
