// Names of the maker and its products, as they appear in replies or in the inventory.
#pragma once

#include <string_view>

namespace mox {

constexpr char brandName[] = "Zorvant";
constexpr char companyName[] = "Zorvant Inc.";
constexpr char formerCompanyName[] = "Zorvant Communications Systems";

// The control processor of the newest chassis, for which the inventory still has its predecessor's name.
constexpr char newestProcessorModel[] = "CP-2";

constexpr std::string_view extensionBladeModel = "EXT"; // the beginning of its model names

} // namespace mox
