#include "tarix/config.h"

#include <cstring>
#include <tuple>

#include "tarix/standin/call.h"

using namespace tarix;

int configInit()
{
    const Call call(__func__);
    return call.code;
}

void configProcessChassisInit()
{
}

int configGet(const char* key, int type, void* value)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* current = currentSwitch();
    if (!current || !current->config.contains(key))
        return -1;
    const ConfigValue& stored = current->config.at(key);
    if (type == CONFIG_STRING) {
        const auto* text = std::get_if<std::string>(&stored);
        if (!text)
            return -1;
        *static_cast<ConfigString*>(value) = {int32_t(text->size()), strdup(text->c_str())};
        return 0;
    }
    const auto* number = std::get_if<int32_t>(&stored);
    if (!number)
        return -1;
    *static_cast<int32_t*>(value) = *number;
    return 0;
}

int configGetDefault(const char* key, int type, void* value, int32_t otherwise)
{
    const int status = configGet(key, type, value);
    if (status < 0)
        *static_cast<int32_t*>(value) = otherwise;
    return status;
}

int configSet(const char* key, int type, const void* value)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* current = currentSwitch();
    if (!current)
        return -1;
    if (type == CONFIG_STRING) {
        const auto* text = static_cast<const ConfigString*>(value);
        current->config[key] = text->text ? std::string(text->text, strnlen(text->text, text->length)) : "";
    } else {
        current->config[key] = *static_cast<const int32_t*>(value);
    }
    return 0;
}

int configUpdate()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    commitConfiguration(environment().logicalSwitch);
    return 1; // a real switch may also answer 0
}

void configSetMyDomain(int domain)
{
    std::ignore = configSet("fabric.domain", CONFIG_INT32, &domain);
}

void configFabOpModeSet(int mode)
{
    std::ignore = configSet("fabric.ops.mode", CONFIG_INT32, &mode);
}
