#include "providers/logging/log_administration.h"

#include <cstdio>

#include <mox/logging.h>

#include "platform/events.h"

int32_t log_con = 0;

namespace mox::logging {

MOX_Result enumerateThroughKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                MOX_InstanceList* out)
{
    check(MOX_EnumerateInstanceKeys(session, id, targetWwn, out));
    for (auto* object = *out; object && *object; ++object) {
        if ((*object)->properties.empty() || MOX_CheckErrors(nullptr, *object, 0, nullptr, nullptr, 0) != 0)
            continue;
        if (const auto result = MOX_AddAllProperties(session, *object); failed(result)) {
            freeList(std::exchange(*out, nullptr));
            return result;
        }
    }
    return success();
}

std::string_view requiredKey(const ObjectRequest& request, const MOX_PropertyDesc& key, std::string_view missing,
                             std::string_view empty)
{
    const auto* given = find(request.instance, key);
    if (!given || textOf(*given).empty())
        request.refuse(MOX_MISSING_KEY, given ? empty : missing);
    return textOf(*given);
}

void traceText(const std::string& text, const char* function, int line)
{
    constexpr int module = 65, event = 600, level = 6;
    if (raslog_trace_hndl != -1)
        trace_module_store_lvl(raslog_trace_hndl, module, event, (getMySwitch() & 0xff) << 8 | level, text.c_str());
    if (log_con > 1)
        printf("fun:%s ln:%d %s", function, line, text.c_str());
}

void raiseInternalFailure(const std::string& text)
{
    constexpr uint32_t administrationFailed = 0x10050019;
    raiseEvent(administrationFailed, text.c_str());
}

} // namespace mox::logging
