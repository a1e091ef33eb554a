#include <string>

#include "tests/fuzz/fuzz_support.h"

using namespace mox::test;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    auto& [session, wwn] = fuzzedSwitch();
    const std::string document(reinterpret_cast<const char*>(data), size);

    // Objects of another switch take any class and property.
    const uint8_t otherWwn[8] = {1};
    for (const uint8_t* target : {static_cast<const uint8_t*>(wwn), otherWwn}) {
        MOX_Request request{};
        MOX_DecodeXML(&session, document.c_str(), static_cast<int32_t>(size), target, &request);
        mox_FreeRequest(&session, &request);
    }
    MOX_RequestAttributes attributes{};
    mox_getRequestAttributes(&session, document.c_str(), &attributes);
    freeAttributes(attributes);
    return 0;
}
