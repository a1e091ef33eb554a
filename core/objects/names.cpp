// REST names: camel case in documents, kebab case in the metadata.
#include <mox/operation.h>

#include <cstring>

#include "core/objects/instance.h"
#include "core/objects/rest_name.h"

pthread_key_t ccaseKey;

namespace mox {

bool usesCamelCase()
{
    const auto* flag = static_cast<const int32_t*>(pthread_getspecific(ccaseKey));
    return flag && *flag;
}

} // namespace mox

namespace {

// Created when the library is loaded. Before that the variable could name a key of another module.
[[maybe_unused]] const int keyCreated = pthread_key_create(&ccaseKey, nullptr);

constexpr size_t nameSize = 106;

// Appends while there is room for a character and the final NUL.
class NameWriter {
public:
    explicit NameWriter(char* out) : out(out) { memset(out, 0, nameSize); }
    void add(char c)
    {
        if (length < nameSize - 1)
            out[length++] = c;
    }

private:
    char* out;
    size_t length = 0;
};

bool isUpper(char c)
{
    return c >= 'A' && c <= 'Z';
}

bool isLower(char c)
{
    return c >= 'a' && c <= 'z';
}

constexpr char caseDistance = 'a' - 'A';

} // namespace

int32_t mox_getCamelCase(const char* name, char out[106])
{
    if (!name || !out)
        return -1;
    NameWriter writer(out);
    const bool converts = mox::usesCamelCase();
    bool afterDash = false;
    for (; *name; ++name) {
        if (converts && *name == '-') {
            afterDash = true;
            continue;
        }
        writer.add(afterDash && isLower(*name) ? static_cast<char>(*name - caseDistance) : *name);
        afterDash = false;
    }
    return 0;
}

int32_t mox_getKebabCase(const char* name, char out[106])
{
    if (!name || !out)
        return -1;
    NameWriter writer(out);
    const bool converts = mox::usesCamelCase();
    const bool isKebab = converts && strchr(name, '-');
    for (; *name; ++name) {
        if (converts && isUpper(*name)) {
            writer.add('-');
            writer.add(static_cast<char>(*name + caseDistance));
        } else {
            writer.add(*name);
        }
    }
    return isKebab ? -1 : 0;
}
