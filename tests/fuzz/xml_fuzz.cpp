/*
 * Gives the fuzzer's bytes, copied into a terminated string, to the simulated switch as a request
 * and then to the XML decoder alone. The decoded request is freed whatever the decoder returned.
 */
#include "tests/fuzz/fuzz_support.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    auto& fuzzed = mox::test::fuzzedSwitch();
    const std::string document(reinterpret_cast<const char*>(data), size);
    fuzzed.answer(document, false);

    // Objects of another switch take any class and property.
    const uint8_t otherWwn[8] = {1};
    MOX_Request request{};
    MOX_DecodeXML(&fuzzed.session, document.c_str(), static_cast<int32_t>(size), otherWwn, &request);
    mox_FreeRequest(&fuzzed.session, &request);
    return 0;
}
