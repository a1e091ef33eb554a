// Replies of REST enumerations, kept in files for as long as the class says that its data are still
// the same. A failure here never fails a request: it is then answered anew.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include <mox/request.h>

namespace mox {

// The kept reply to a request.
class CachedReply {
public:
    // Empty for requests whose replies are not kept.
    static std::optional<CachedReply> of(MOX_Session&, const MOX_Request&, const uint8_t* targetWwn);

    // The reply, from malloc, if there is one that still holds; else NULL. The length counts the NUL.
    char* mox_checkCache(int32_t* length) const;

    // Keeps a reply, its NUL included, if the enumeration's result carries a token.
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
