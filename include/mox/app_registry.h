// A registry of fabric applications, kept in memory until the process ends.
#pragma once

#include <cstdint>

#include <mox/list.h>

#pragma GCC visibility push(default)
extern "C" {

// The runtime environment of an application.
struct rte_info_t {
    char description[257];
    char version[257];
    char id[257];
};

struct feature_info_t {
    int32_t id;
    char description[257];
    char version[257];
    char name[257];
    char vendor[257];
    uint32_t status;
};

struct app_info_t {
    rte_info_t environment;
    feature_info_t feature;
};

// A data model, identified by its name and its three version numbers.
struct data_model_t {
    uint32_t organization;
    char otherOrganization[257];
    char name[257];
    char description[257];
    uint32_t major;
    uint32_t minor;
    uint32_t update;
    char mofFile[257];
    char topLevelClass[257];
};

// These return 0, or -1 without a change of their outputs. An application id that is registered already stays as it is.
int32_t addAppRegistry(const app_info_t*, const data_model_t* models, int32_t count);

int32_t getRteInfoByID(const char* id, rte_info_t* out);
int32_t getFeatureInfoByID(int32_t id, feature_info_t* out);
int32_t getModelInfoByID(data_model_t* out, const char* name, uint32_t major, uint32_t minor, uint32_t update);

// These store arrays in the order of registration, without duplicates. Release them with the two functions below.
int32_t getAllRteInfo(rte_info_t** out, int32_t* count);
int32_t getAllAppInfo(app_info_t** out, int32_t* count);
int32_t getAllAppInfoByRteId(const char* id, app_info_t** out, int32_t* count); // -1 while nothing is registered
int32_t getAllModelInfo(data_model_t** out, int32_t* count);
int32_t getAllModelInfoByAppID(int32_t id, data_model_t** out, int32_t* count); // -1: no models; one update of each
void free_app_registry(void*);
void free_data_model(void*);

// Every query above first calls test_init_registry, which does nothing, and then the function below that does the work.
void test_init_registry();
decltype(getRteInfoByID) getRteInfoByID_int;
decltype(getFeatureInfoByID) getFeatureInfoByID_int;
decltype(getModelInfoByID) getModelInfoByID_int;
decltype(getAllRteInfo) getAllRteInfo_int;
decltype(getAllAppInfo) getAllAppInfo_int;
decltype(getAllAppInfoByRteId) getAllAppInfoByRteId_int;
decltype(getAllModelInfo) getAllModelInfo_int;
decltype(getAllModelInfoByAppID) getAllModelInfoByAppID_int;

// Make new records, with texts cut to 256 characters. Release them like the arrays. NULL when memory is short.
app_info_t* alloc_app_info(const char* environmentDescription, const char* environmentVersion,
                           const char* environmentId, int32_t id, const char* description, const char* version,
                           const char* name, const char* vendor, uint32_t status);
app_info_t* clone_app_info(const app_info_t*);

// The nodes of lists.
struct data_model_entry_t {
    ListNode links;
    data_model_t model;
};
struct app_entry_t {
    ListNode links;
    app_info_t* application;
    List* models;
};
data_model_entry_t* alloc_data_model(uint32_t organization, const char* otherOrganization, const char* name,
                                     const char* description, uint32_t major, uint32_t minor, uint32_t update,
                                     const char* mofFile, const char* topLevelClass);
data_model_entry_t* clone_data_model(const data_model_t*);
List* createDataModelList(const data_model_t* models, int32_t count);
app_entry_t* appGetNodeByID(const List* applications, int32_t id);

} // extern "C"
#pragma GCC visibility pop
