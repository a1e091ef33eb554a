// The registry of hosted fabric applications.
#include <algorithm>
#include <mutex>
#include <set>
#include <tuple>
#include <vector>

#include <mox/app_registry.h>

#include "platform/lists.h"
#include "platform/result.h"
#include "providers/mgmt/stored_settings.h"

using namespace mox;

namespace {

std::mutex registryLock;
List registry{};

template <typename Record>
Record* allocate(size_t count = 1)
{
    return static_cast<Record*>(calloc(std::max<size_t>(count, 1), sizeof(Record)));
}

// Copies a text. It may be a full field of the caller's record, without a NUL.
void copyField(char (&field)[257], const char* text)
{
    if (text)
        copyText(field, {text, strnlen(text, sizeof field - 1)});
}

void freeModels(List* models)
{
    if (models)
        lstFree(models);
    free(models);
}

std::vector<app_info_t> applications()
{
    std::vector<app_info_t> all;
    for (const auto& entry : NodesOf<app_entry_t>{registry})
        all.push_back(*entry.application);
    return all;
}

void addModels(std::vector<data_model_t>& all, const app_entry_t& entry)
{
    for (const auto& node : NodesOf<data_model_entry_t>{*entry.models})
        all.push_back(node.model);
}

std::vector<data_model_t> models()
{
    std::vector<data_model_t> all;
    for (const auto& entry : NodesOf<app_entry_t>{registry})
        addModels(all, entry);
    return all;
}

// Returns the records without those whose key an earlier one has.
template <typename Record, typename KeyOf>
std::vector<Record> distinct(const std::vector<Record>& records, KeyOf keyOf)
{
    std::set<decltype(keyOf(records[0]))> seen;
    std::vector<Record> kept;
    for (const auto& record : records) {
        if (seen.insert(keyOf(record)).second)
            kept.push_back(record);
    }
    return kept;
}

auto identityOf(const data_model_t& model)
{
    return std::tuple(std::string_view(model.name), model.major, model.minor, model.update);
}

template <typename Record>
bool handOut(const std::vector<Record>& records, Record** out, int32_t* count)
{
    auto* copy = out && count ? allocate<Record>(records.size()) : nullptr;
    if (!copy)
        return false;
    std::ranges::copy(records, copy);
    *out = copy;
    *count = static_cast<int32_t>(records.size());
    return true;
}

// Runs the body of an exported function with the registry locked. The body returns whether it succeeded.
template <typename Body>
int32_t underLock(Body body)
{
    return guardedWith(-1, [&] {
        const std::lock_guard lock(registryLock);
        return body() ? 0 : -1;
    });
}

int32_t query(auto work, auto... arguments)
{
    test_init_registry();
    return work(arguments...);
}

} // namespace

app_info_t* alloc_app_info(const char* environmentDescription, const char* environmentVersion,
                           const char* environmentId, int32_t id, const char* description, const char* version,
                           const char* name, const char* vendor, uint32_t status)
{
    auto* record = allocate<app_info_t>();
    if (!record)
        return nullptr;
    auto& [environment, feature] = *record;
    copyField(environment.description, environmentDescription);
    copyField(environment.version, environmentVersion);
    copyField(environment.id, environmentId);
    feature = {.id = id, .status = status};
    copyField(feature.description, description);
    copyField(feature.version, version);
    copyField(feature.name, name);
    copyField(feature.vendor, vendor);
    return record;
}

app_info_t* clone_app_info(const app_info_t* record)
{
    if (!record)
        return nullptr;
    const auto& [environment, feature] = *record;
    return alloc_app_info(environment.description, environment.version, environment.id, feature.id, feature.description,
                          feature.version, feature.name, feature.vendor, feature.status);
}

data_model_entry_t* alloc_data_model(uint32_t organization, const char* otherOrganization, const char* name,
                                     const char* description, uint32_t major, uint32_t minor, uint32_t update,
                                     const char* mofFile, const char* topLevelClass)
{
    auto* entry = allocate<data_model_entry_t>();
    if (!entry)
        return nullptr;
    entry->model = {.organization = organization, .major = major, .minor = minor, .update = update};
    copyField(entry->model.otherOrganization, otherOrganization);
    copyField(entry->model.name, name);
    copyField(entry->model.description, description);
    copyField(entry->model.mofFile, mofFile);
    copyField(entry->model.topLevelClass, topLevelClass);
    return entry;
}

data_model_entry_t* clone_data_model(const data_model_t* model)
{
    if (!model)
        return nullptr;
    return alloc_data_model(model->organization, model->otherOrganization, model->name, model->description,
                            model->major, model->minor, model->update, model->mofFile, model->topLevelClass);
}

List* createDataModelList(const data_model_t* models, int32_t count)
{
    auto* list = allocate<List>();
    if (!list)
        return nullptr;
    lstInit(list);
    for (int32_t i = 0; models && i < count; ++i) {
        auto* entry = clone_data_model(&models[i]);
        if (!entry) {
            freeModels(list);
            return nullptr;
        }
        lstAdd(list, &entry->links);
    }
    return list;
}

app_entry_t* appGetNodeByID(const List* list, int32_t id)
{
    if (!list)
        return nullptr;
    for (auto& entry : NodesOf<app_entry_t>{*list}) {
        if (entry.application->feature.id == id)
            return &entry;
    }
    return nullptr;
}

void free_app_registry(void* block)
{
    free(block);
}

void free_data_model(void* block)
{
    free(block);
}

int32_t addAppRegistry(const app_info_t* application, const data_model_t* models, int32_t count)
{
    return underLock([&] {
        if (!application || appGetNodeByID(&registry, application->feature.id))
            return application != nullptr;
        const app_entry_t made{{}, clone_app_info(application), createDataModelList(models, count)};
        auto* entry = made.application && made.models ? allocate<app_entry_t>() : nullptr;
        if (!entry) {
            free(made.application);
            freeModels(made.models);
            return false;
        }
        *entry = made;
        addTo(registry, entry->links);
        return true;
    });
}

int32_t getRteInfoByID_int(const char* id, rte_info_t* out)
{
    return underLock([&] {
        if (!id || !out)
            return false;
        for (const auto& entry : NodesOf<app_entry_t>{registry}) {
            const auto& environment = entry.application->environment;
            if (strcmp(environment.id, id) == 0) {
                *out = environment;
                return true;
            }
        }
        return false;
    });
}

int32_t getFeatureInfoByID_int(int32_t id, feature_info_t* out)
{
    return underLock([&] {
        const auto* entry = out ? appGetNodeByID(&registry, id) : nullptr;
        if (entry)
            *out = entry->application->feature;
        return entry != nullptr;
    });
}

int32_t getModelInfoByID_int(data_model_t* out, const char* name, uint32_t major, uint32_t minor, uint32_t update)
{
    return underLock([&] {
        if (!out || !name)
            return false;
        for (const auto& model : models()) {
            if (identityOf(model) == std::tuple(std::string_view(name), major, minor, update)) {
                *out = model;
                return true;
            }
        }
        return false;
    });
}

int32_t getAllRteInfo_int(rte_info_t** out, int32_t* count)
{
    return underLock([&] {
        std::vector<rte_info_t> all;
        for (const auto& application : applications())
            all.push_back(application.environment);
        return handOut(distinct(all, [](const rte_info_t& one) { return std::string_view(one.id); }), out, count);
    });
}

int32_t getAllAppInfo_int(app_info_t** out, int32_t* count)
{
    return underLock([&] { return handOut(applications(), out, count); });
}

int32_t getAllAppInfoByRteId_int(const char* id, app_info_t** out, int32_t* count)
{
    return underLock([&] {
        auto all = applications();
        if (!id || all.empty())
            return false;
        std::erase_if(all, [&](const app_info_t& one) { return strcmp(one.environment.id, id) != 0; });
        return handOut(all, out, count);
    });
}

int32_t getAllModelInfo_int(data_model_t** out, int32_t* count)
{
    return underLock([&] { return handOut(distinct(models(), identityOf), out, count); });
}

int32_t getAllModelInfoByAppID_int(int32_t id, data_model_t** out, int32_t* count)
{
    return underLock([&] {
        std::vector<data_model_t> all;
        if (const auto* entry = appGetNodeByID(&registry, id))
            addModels(all, *entry);
        const auto release = [](const data_model_t& one) {
            return std::tuple(std::string_view(one.name), one.major, one.minor);
        };
        return !all.empty() && handOut(distinct(all, release), out, count);
    });
}

void test_init_registry()
{
}

int32_t getRteInfoByID(const char* id, rte_info_t* out)
{
    return query(getRteInfoByID_int, id, out);
}

int32_t getFeatureInfoByID(int32_t id, feature_info_t* out)
{
    return query(getFeatureInfoByID_int, id, out);
}

int32_t getModelInfoByID(data_model_t* out, const char* name, uint32_t major, uint32_t minor, uint32_t update)
{
    return query(getModelInfoByID_int, out, name, major, minor, update);
}

int32_t getAllRteInfo(rte_info_t** out, int32_t* count)
{
    return query(getAllRteInfo_int, out, count);
}

int32_t getAllAppInfo(app_info_t** out, int32_t* count)
{
    return query(getAllAppInfo_int, out, count);
}

int32_t getAllAppInfoByRteId(const char* id, app_info_t** out, int32_t* count)
{
    return query(getAllAppInfoByRteId_int, id, out, count);
}

int32_t getAllModelInfo(data_model_t** out, int32_t* count)
{
    return query(getAllModelInfo_int, out, count);
}

int32_t getAllModelInfoByAppID(int32_t id, data_model_t** out, int32_t* count)
{
    return query(getAllModelInfoByAppID_int, id, out, count);
}
