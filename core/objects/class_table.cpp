#include "core/objects/class_table.h"

#include <dirent.h>
#include <dlfcn.h>
#include <strings.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <deque>
#include <string>
#include <vector>

#include "platform/log.h"
#include "platform/plain_locale.h"
#include "platform/system/paths.h"

extern "C" {
const MOX_ClassEntry* new_classes = nullptr;
int32_t new_num_classes = 0;
}

namespace mox {
namespace {

constexpr char modulesFolder[] = "/tarix/lib/";

// The live class table with its indexes. Written once, by buildClassTable; never freed.
struct LiveTable {
    std::vector<MOX_ClassEntry> entries;
    std::deque<MOX_ClassId> moduleIds; // copies with the index that each module class got
    std::deque<ClassIndex> indexes;
    NameMap byName;
    NameMap byRestName;
};
std::atomic<const LiveTable*> live = nullptr;

char lower(char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c;
}

// Adds the classes of one plug-in module, which exports a function that returns them.
void loadModule(const std::string& name, std::vector<MOX_ClassEntry>& entries)
{
    void* module = dlopen(path(modulesFolder + name).c_str(), RTLD_NOW | RTLD_GLOBAL);
    if (!module) {
        printf("**ERROR** opening file %s (%s)\n", name.c_str(), dlerror());
        return;
    }
    const auto symbol = name.substr(0, name.find('.')) + "_module_names";
    const auto names = reinterpret_cast<MOX_ModuleNames*>(dlsym(module, symbol.c_str()));
    if (!names)
        return;
    int32_t count = 0;
    const MOX_ClassEntry* rows = nullptr;
    names(&count, &rows);
    if (count > 0 && rows)
        entries.insert(entries.end(), rows, rows + count);
}

std::vector<MOX_ClassEntry> moduleClasses()
{
    std::vector<MOX_ClassEntry> entries;
    DIR* folder = opendir(path(modulesFolder).c_str());
    if (!folder)
        return entries;
    while (const dirent* file = readdir(folder)) {
        const std::string name = file->d_name;
        if (name.find("libmox_") != std::string::npos && name.find(".so.1.0") != std::string::npos)
            loadModule(name, entries);
    }
    closedir(folder);
    return entries;
}

const ClassIndex* look(const NameMap LiveTable::*names, std::string_view name)
{
    const auto* table = live.load(std::memory_order_acquire);
    if (!table)
        return nullptr;
    const auto found = (table->*names).find(name);
    return found == (table->*names).end() ? nullptr : &table->indexes[found->second];
}

} // namespace

bool sameText(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && strncasecmp_l(a.data(), b.data(), a.size(), PlainLocale::plain()) == 0;
}

size_t NameHash::operator()(std::string_view text) const
{
    uint64_t hash = 0xcbf29ce484222325u;
    for (char c : text)
        hash = (hash ^ static_cast<unsigned char>(lower(c))) * 0x100000001b3u;
    return hash;
}

ClassIndex::ClassIndex(const MOX_ClassEntry& entry)
    : entry(entry), size(entry.properties && entry.numProperties ? std::max(*entry.numProperties, 0) : 0)
{
    for (int32_t i = 0; i < size; ++i) {
        if (const auto* descriptor = entry.properties[i].id) {
            byName.emplace(propertyKey(descriptor->name), i);
            byRestName.emplace(propertyKey(descriptor->restName), i);
        }
    }
}

const MOX_Property* ClassIndex::property(std::string_view name) const
{
    const auto found = byName.find(name.substr(0, propertyNameLength));
    return found == byName.end() ? nullptr : &entry.properties[found->second];
}

const MOX_Property* ClassIndex::restProperty(std::string_view restName) const
{
    const auto found = byRestName.find(restName.substr(0, propertyNameLength));
    return found == byRestName.end() ? nullptr : &entry.properties[found->second];
}

const ClassIndex* classByName(std::string_view name)
{
    return look(&LiveTable::byName, name.substr(0, classNameLength - 1));
}

const ClassIndex* classByRestName(std::string_view restName)
{
    return look(&LiveTable::byRestName, restName.substr(0, classNameLength));
}

void buildClassTable()
{
    auto* table = new LiveTable;
    table->entries.assign(classes, classes + num_classes);
    for (MOX_ClassEntry entry : moduleClasses()) {
        if (!entry.classId)
            continue;
        auto& id = table->moduleIds.emplace_back(*entry.classId);
        id.index = static_cast<int32_t>(table->entries.size());
        entry.classId = &id;
        MOX_LOG(Trace, "readMoxLib: classnode:%p classnode_class:%p", static_cast<const void*>(&entry),
                static_cast<const void*>(entry.classId));
        table->entries.push_back(entry);
    }
    for (const auto& entry : table->entries) {
        const auto place = static_cast<int32_t>(table->indexes.size());
        table->indexes.emplace_back(entry);
        table->byName.emplace(entry.classId->name, place);
        table->byRestName.emplace(std::string_view(entry.classId->restName).substr(0, classNameLength), place);
    }
    new_classes = table->entries.data();
    new_num_classes = static_cast<int32_t>(table->entries.size());
    live.store(table, std::memory_order_release);
}

} // namespace mox

using namespace mox;

const MOX_ClassEntry* MOX_getClassByName(const char* name)
{
    const auto* found = name ? classByName(name) : nullptr;
    return found ? &found->entry : nullptr;
}

const MOX_ClassEntry* MOX_getClassByRestName(const char* restName)
{
    const auto* found = restName ? classByRestName(restName) : nullptr;
    return found ? &found->entry : nullptr;
}

const char* MOX_getClassName(const MOX_ClassEntry* entry)
{
    return entry && entry->classId ? entry->classId->name : nullptr;
}

const MOX_PropertyDesc* MOX_getPropertyIdByName(const MOX_ClassId* id, const char* propertyName)
{
    const auto* found = id && propertyName ? classByName(id->name) : nullptr;
    const auto* property = found ? found->property(propertyName) : nullptr;
    return property ? property->id : nullptr;
}
