// Collections of the monitoring suite: named sets of members that services and threshold rules watch. Functions return
// 0 or an MdCode, and store it in `status` as well.
#pragma once

#include <cstdint>

extern "C" {

constexpr int MD_COLLECTION_LIST_SIZE = 512'000;

struct CollectionConfigRecord {
    enum Request : uint32_t { COLLECTION = 4 };

    uint32_t request;
    uint32_t type;
    char name[33];
    uint8_t reserved41[7];
    uint32_t isDeletion;
    uint32_t defaultRule;
    uint32_t isPinned;
    uint32_t granularity; // seconds
    uint32_t realTime;
    uint8_t services; // bits 1 to 7, by code
    uint8_t reserved69[11];
    char members[MD_COLLECTION_LIST_SIZE + 1]; // "a,b"
};

[[nodiscard]] int validateCollectionType(const char* text); // these two return the code of the text, or 0
[[nodiscard]] int validateCollectionServiceType(const char* text);

[[nodiscard]] int collection_create(const CollectionConfigRecord*, int32_t* status);
[[nodiscard]] int collection_delete(const CollectionConfigRecord*, int32_t* status);
[[nodiscard]] int collection_config_add_member(const CollectionConfigRecord*, int32_t* status);
[[nodiscard]] int collection_config_delete_member(const CollectionConfigRecord*, int32_t* status);
[[nodiscard]] int collection_config_update_member(const CollectionConfigRecord*, int32_t* status);
[[nodiscard]] int collection_policy_enable(const CollectionConfigRecord*, int32_t* status);
[[nodiscard]] int collection_update_attr(const CollectionConfigRecord*, int32_t* status);

} // extern "C"
