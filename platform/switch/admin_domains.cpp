#include "platform/switch/admin_domains.h"

#include "platform/allocated.h"
#include "platform/guards.h"
#include "tarix/geps.h"

namespace mox {
bool isADCapable()
{
    return secIsFabricSecured() == 0;
}

bool isTrueADEnvironment()
{
    const AdminDomainGuard wholeFabric(physicalFabric);
    return isADCapable() && adFeatureActive() > 0;
}

int32_t getMyADId()
{
    return geps_ad_code();
}

int32_t getADNameFromBuf(int32_t adminDomain, std::string& name, AdSource source)
{
    if (adminDomain == physicalFabric) {
        name = "Physical Fabric";
        return 0;
    }
    char text[64]{};
    const int status = adGetNameFromNum(adminDomain & 0xff, source, text);
    if (status == 0)
        name = textOfField(text);
    return status;
}

int32_t getADName(int32_t adminDomain, std::string& name)
{
    return getADNameFromBuf(adminDomain, name, AD_EFFECTIVE);
}

} // namespace mox
