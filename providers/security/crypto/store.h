// The chassis settings behind the options of templates, and the trace file of template requests.
#pragma once

#include <optional>
#include <string>

#include <mox/crypto.h>

namespace mox {

// Reads the setting behind an option, or returns nothing if that fails. The FIPS settings are "yes" or "no".
std::optional<std::string> storedOption(int32_t option);

// Writes and commits a text setting.
[[nodiscard]] bool storeOption(int32_t option, const std::string& value);

constexpr char traceFile[] = "/tmp/seclog";
void trace(std::string_view line);

// Runs the body of an exported function that returns a number, and returns -1 if it throws.
int32_t orMinusOne(const auto& body) noexcept
{
    try {
        return body();
    } catch (...) {
        return -1;
    }
}

} // namespace mox
