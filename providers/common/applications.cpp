#include "providers/common/applications.h"

#include "platform/allocated.h"

namespace mox {

void mox_fillAppVersions(PropertyGet& get, const FupRecord& record)
{
    std::vector<std::string> names;
    std::vector<MapEntry> versions;
    for (const auto& application : record.applications) {
        const std::string name(textOfField(application.name));
        const bool isSwitchOs = name.size() >= 4 && name.compare(1, 3, "VYX") == 0;
        if (name.empty() || isSwitchOs)
            continue;
        names.push_back(name);
        versions.push_back({name + "PrimaryApplVersion", std::string(textOfField(application.primaryVersion))});
        versions.push_back({name + "SecondaryApplVersion", std::string(textOfField(application.secondaryVersion))});
    }
    if (get.descriptor().type == mox_ptype_string_array)
        get.texts(names);
    else
        get.maps(versions);
}

} // namespace mox
