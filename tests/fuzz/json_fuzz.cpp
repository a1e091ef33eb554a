/*
 * Hands each fuzzer input to the one switch they share.
 */
#include "tests/fuzz/fuzz_support.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    mox::test::fuzzedSwitch().answer(std::string(reinterpret_cast<const char*>(data), size), true);
    return 0;
}
