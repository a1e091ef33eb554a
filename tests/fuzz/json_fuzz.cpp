#include <string>

#include "tests/fuzz/fuzz_support.h"

using namespace mox::test;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    auto& [session, wwn] = fuzzedSwitch();
    const std::string document(reinterpret_cast<const char*>(data), size);
    MOX_RequestAttributes attributes{};
    mox_getRequestAttributes_js(&session, document.c_str(), &attributes);
    freeAttributes(attributes);

    for (const uint32_t flags : {0u, uint32_t{MOX_SESSION_SKIP_UNKNOWN}}) {
        session.flags = flags;
        MOX_Request request{};
        MOX_DecodeJSON(&session, document.c_str(), 0, wwn, &request, &attributes);
        mox_FreeRequest(&session, &request);
        freeAttributes(attributes);
    }
    return 0;
}
