// Names of the maker and its products, as clients get them or as the inventory has them.
#pragma once

#include <string_view>

namespace mox {

constexpr char brandName[] = "Zorvant";
constexpr char companyName[] = "Zorvant Inc.";
constexpr char formerCompanyName[] = "Zorvant Communications Systems";

// The control processor of the newest chassis, which the inventory knows under its predecessor's name.
constexpr char newestProcessorModel[] = "CP-2";

constexpr std::string_view extensionBladeModel = "EXT"; // how its model names begin

} // namespace mox
