#include "tests/fixture.h"

namespace mox::test {

std::string SwitchTest::send(const std::string& document)
{
    const bool isJson = document.starts_with('{');
    char* reply = nullptr;
    int32_t length = 0;
    MOX_RequestAttributes attributes{};
    const auto result = (isJson ? mox_jsonHandler : mox_xmlHandler)(
        &session, document.c_str(), static_cast<int32_t>(document.size()), &reply, &length, wwn, nullptr, nullptr,
        isJson ? &attributes : nullptr);
    const std::string text = reply ? reply : result.text;
    for (char* owned : {reply, attributes.responseUrl, attributes.className, attributes.opname})
        free(owned);
    return text;
}

} // namespace mox::test
