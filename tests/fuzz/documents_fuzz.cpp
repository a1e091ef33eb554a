#include "tests/fuzz/fuzzed_switch.h"
#include "tests/fuzz/samples.h"

using namespace mox::test;

namespace {

constexpr size_t documentsPerSwitch = 300; // then a new switch follows, since changes add up

// The length of the document decides on the session's flags, so that a finding can be repeated.
uint32_t flagsFor(const std::string& document)
{
    constexpr uint32_t others[] = {MOX_SESSION_STREAM, MOX_SESSION_SKIP_UNKNOWN, MOX_SESSION_WRAP_IN_PARENT,
                                   MOX_SESSION_ALL_FABRICS};
    const size_t choice = document.size() % 16;
    if (formOf(document) == Form::PlainXml)
        return choice == 0 ? uint32_t{MOX_SESSION_REST} : 0;
    return MOX_SESSION_REST | (choice < std::size(others) ? others[choice] : 0);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static FuzzedSwitch fuzzed;
    static size_t documents = 0;
    if (++documents % documentsPerSwitch == 0)
        fuzzed.renew();
    const std::string document(reinterpret_cast<const char*>(data), size);
    fuzzed.answer(document, flagsFor(document));

    if (formOf(document) == Form::PlainXml) { // objects of another switch accept any class and property
        const uint8_t otherWwn[8] = {1};
        MOX_Request request{};
        MOX_DecodeXML(&fuzzed.session, document.c_str(), static_cast<int32_t>(size), otherWwn, &request);
        mox_FreeRequest(&fuzzed.session, &request);
    }
    return 0;
}
