/*
 * Turns fixed-size text fields of the platform into a release number and into lists of application
 * versions. The first function queries the platform itself, while the second works on a record
 * that its caller has read.
 */
#include "providers/common/applications.h"

#include "platform/allocated.h"
#include "tarix/product.h"

namespace mox {

std::optional<std::string> releaseNumber()
{
    // The length is 14, and that many characters are skipped without comparing them. "Tarix
    // Version 9.2.0" gives "9.2.0".
    constexpr size_t introduction = std::string_view("Tarix Version ").size();
    ReleaseInfo release{};
    if (get_release_info(0, &release) != 0)
        return std::nullopt;
    const auto line = textOfField(release.version);
    // Without the limit, substr would throw for a line shorter than the introduction. With it, the
    // result is an empty text.
    return std::string(line.substr(std::min(line.size(), introduction)));
}

void mox_fillAppVersions(PropertyGet& get, const FupRecord& record)
{
    std::vector<std::string> names;
    std::vector<MapEntry> versions;
    for (const auto& application : record.applications) {
        const std::string name(textOfField(application.name));
        // The comparison starts at the second character, so any first character before "VYX"
        // matches. The length test keeps shorter names out.
        const bool isSwitchOs = name.size() >= 4 && name.compare(1, 3, "VYX") == 0;
        if (name.empty() || isSwitchOs)
            continue;
        names.push_back(name);
        versions.push_back({name + "PrimaryApplVersion", std::string(textOfField(application.primaryVersion))});
        versions.push_back({name + "SecondaryApplVersion", std::string(textOfField(application.secondaryVersion))});
    }
    // Both lists are built in one pass, and the type of the property decides which one is shown.
    if (get.descriptor().type == mox_ptype_string_array)
        get.texts(names);
    else
        get.maps(versions);
}

} // namespace mox
