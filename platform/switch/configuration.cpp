#include "platform/switch/configuration.h"

#include <cstdlib>

#include "platform/allocated.h"
#include "platform/system/child.h"
#include "tarix/switch.h"

namespace mox {

static std::optional<std::string> readText(const char* key)
{
    ConfigString value{};
    if (configGet(key, CONFIG_STRING, &value) < 0)
        return std::nullopt;
    const Allocated<char> text(value.text);
    return std::string(orEmpty(text.get()));
}

static bool isReadable(const char* key, ConfigType type)
{
    int32_t number = 0;
    return type == CONFIG_STRING ? readText(key).has_value() : configGet(key, type, &number) >= 0;
}

bool lacksKey(const char* key, ConfigType type)
{
    constexpr char keyOfEverySwitch[] = "fabric.ops.BBCredit";
    return !isReadable(key, type) && isReadable(keyOfEverySwitch, CONFIG_INT32);
}

std::optional<std::string> storedText(const char* key)
{
    const auto text = readText(key);
    return !text && lacksKey(key, CONFIG_STRING) ? std::string() : text;
}

std::optional<int32_t> storedInteger(const char* key, int32_t otherwise)
{
    int32_t value = 0;
    if (configGet(key, CONFIG_INT32, &value) >= 0)
        return value;
    return lacksKey(key, CONFIG_INT32) ? std::optional(otherwise) : std::nullopt;
}

int32_t configInteger(const char* key, int32_t otherwise)
{
    int32_t value = 0;
    return configGet(key, CONFIG_INT32, &value) < 0 ? otherwise : value;
}

std::string configText(const char* key, const char* otherwise)
{
    ConfigString value{};
    if (configGet(key, CONFIG_STRING, &value) < 0 || !value.text)
        return otherwise;
    std::string text = value.text;
    free(value.text);
    return text;
}

static int store(const char* key, ConfigType type, const void* value)
{
    const int status = configSet(key, type, value);
    return status == 1 ? 0 : status; // both mean that the value was stored
}

int storeConfig(const char* key, int32_t value)
{
    return store(key, CONFIG_INT32, &value);
}

int storeConfig(const char* key, const std::string& text)
{
    const ConfigString value{static_cast<int32_t>(text.size()), const_cast<char*>(text.c_str())};
    return store(key, CONFIG_STRING, &value);
}

bool commitConfigAndApply()
{
    return runChild({"/tarix/cliexec/configcommit", "-i", std::to_string(getMySwitch())}).succeeded();
}

} // namespace mox
