#include <cstring>

#include "platform/text/words.h"
#include "tarix/ad.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zone_transaction.h"
#include "tarix/zoning.h"

using namespace tarix;

namespace {

constexpr mox::Word<> errorTexts[] = {
    {"The object has these members already", ZONING_SAME_MEMBERS},
    {"Another transaction is in progress", -20},
    {"No transaction is open", -21},
    {"The transaction cannot be aborted", -22},
    {"The zoning has changed since its checksum was read", ZONING_CHANGED},
    {"There is no such object", ZONING_NOT_FOUND},
    {"The name is not valid", ZONING_BAD_NAME},
    {"A member is not valid or not defined", ZONING_BAD_MEMBER},
    {"A peer zone needs a principal member", ZONING_NO_PRINCIPAL},
    {"The name belongs to an object of another type", ZONING_OTHER_TYPE},
    {"The name is in use", ZONING_NAME_EXISTS},
    {"There are no Admin Domains while virtual fabrics are on", AD_NOT_AVAILABLE},
};

Zoning& zoning()
{
    return currentSwitch()->part<Zoning>();
}

int answer(int code, int32_t* status)
{
    *status = code;
    return code;
}

} // namespace

const char* zn_strError(int code)
{
    return mox::wordOfValue(errorTexts, code);
}

int cfgClear(int32_t* status)
{
    const Call call(__func__);
    if (call.fails)
        return answer(call.code, status);
    if (const int code = joinTransaction())
        return answer(code, status);
    zoning().transaction->objects.clear();
    return answer(0, status);
}

int cfgSave(int32_t* status)
{
    const Call call(__func__);
    if (call.fails)
        return answer(call.code, status);
    return answer(zoning().transaction ? cfgTransCommit() : 0, status);
}

int cfgDisable(int32_t* status)
{
    const Call call(__func__);
    if (call.fails)
        return answer(call.code, status);
    zoning().effectiveConfiguration.clear();
    zoning().effective.clear();
    return answer(0, status);
}

int zoneSetDefZoneMode(int mode)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const int code = joinTransaction();
    if (code == 0)
        zoning().transaction->defaultNoAccess = mode == DEFAULT_ZONE_NO_ACCESS;
    return code;
}

int isDefzoneNoAccessSet()
{
    const Call call(__func__);
    return call.fails ? call.code : zoning().defaultNoAccess;
}

char* cfgName()
{
    const Call call(__func__);
    const auto& name = zoning().effectiveConfiguration;
    return call.fails || name.empty() ? nullptr : strdup(name.c_str());
}

int cfgSize(int32_t* largest, int32_t* defined)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *largest = 1024 * 1024;
    *defined = 4;
    for (const auto& [name, object] : zoning().defined) {
        *defined += int32_t(name.size()) + 1;
        for (const auto* list : {&object.principals, &object.members})
            for (const auto& member : *list)
                *defined += int32_t(member.size()) + 1;
    }
    return 0;
}
