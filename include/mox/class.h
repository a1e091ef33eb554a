// Management classes: identity, properties and operations of each, and the table of all.
#pragma once

#include <mox/property.h>
#include <mox/result.h>
#include <mox/session.h>

#pragma GCC visibility push(default)
extern "C" {

struct MOX_ClassId {
    int32_t index; // for a class of a plug-in module its place in the class table, else -1
    char name[41]; // compared without regard to case
    char restName[43];
};

// An enumeration's result: a NULL-terminated array, owned by the caller with its instances.
typedef MOX_Instance** MOX_InstanceList;

struct MOX_Token; // tells whether a cached response is still valid

// The functions behind the operations of a class. A class without an operation has NULL in its place.
typedef MOX_Result MOX_GetSlot(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);
typedef MOX_Result MOX_EnumerateSlot(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out);
typedef MOX_Result MOX_EnumerateAssociatedSlot(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId* associated,
                                               MOX_Instance*, MOX_InstanceList* out);
typedef MOX_Result MOX_ChangeSlot(MOX_Session*, MOX_Instance*, const uint8_t* targetWwn);
typedef MOX_Result MOX_EnumerateSelectedSlot(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                             MOX_InstanceList* out, MOX_Instance* selection);
typedef MOX_Result MOX_ChangeAssociatedSlot(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*,
                                            const MOX_ClassId* associated, MOX_InstanceList associatedInstances);
typedef MOX_Result MOX_RenameSlot(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);
typedef MOX_Result MOX_ValidateCacheSlot(MOX_Session*, const MOX_Token*);
typedef MOX_Result MOX_CliUsageSlot(void);

struct MOX_OperationTable {
    MOX_GetSlot* get;
    MOX_EnumerateSlot* enumerateInstances;
    MOX_EnumerateSlot* enumerateInstanceKeys;
    MOX_EnumerateAssociatedSlot* enumerateAssociatedInstances;
    MOX_EnumerateAssociatedSlot* enumerateAssociatedInstanceKeys;
    MOX_ChangeSlot* deleteInstance;
    MOX_ChangeSlot* create;
    MOX_ChangeSlot* set;
    MOX_EnumerateSelectedSlot* enumerateSelectedInstances;
    MOX_ChangeAssociatedSlot* createAssociatedInstances;
    MOX_ChangeAssociatedSlot* deleteAssociatedInstances;
    MOX_RenameSlot* rename;
    MOX_ChangeAssociatedSlot* setAssociatedInstance;
    MOX_ChangeAssociatedSlot* getAssociatedInstance;
    MOX_ValidateCacheSlot* validateCache;
    void* reserved[3];
    MOX_CliUsageSlot* cliUsage;
};

enum MOX_ResourceType : uint32_t {
    MOX_LIST = 0,      // a REST list: any number of objects, told apart by their keys
    MOX_CONTAINER = 1, // a REST container: one object, without keys
};

// One row of a class table.
struct MOX_ClassEntry {
    const MOX_ClassId* classId;
    const MOX_Property* properties; // each property with an empty value; there is none where the id is NULL
    const int32_t* numProperties;
    const MOX_OperationTable* operations;
    uint32_t restExposed;  // 1 when REST requests may name the class
    uint32_t resourceType; // MOX_ResourceType
};

// The operations that a request can name. Their numbers are not the positions in MOX_OperationTable.
enum MOX_Opcode : int32_t {
    MOX_OP_NONE = -1,
    MOX_OP_GET = 0,
    MOX_OP_SET = 1,
    MOX_OP_CREATE = 2,
    MOX_OP_DELETE = 3,
    MOX_OP_ENUMERATE_INSTANCES = 4,
    MOX_OP_ENUMERATE_INSTANCE_KEYS = 5,
    MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES = 6,
    MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS = 7,
    MOX_OP_ENUMERATE_SELECTED_INSTANCES = 8,
    MOX_OP_CREATE_ASSOCIATED_INSTANCES = 9,
    MOX_OP_DELETE_ASSOCIATED_INSTANCES = 10,
    MOX_OP_RENAME = 11,
    MOX_OP_MULTICODE = 12,
    MOX_OP_EXTRINSIC = 13,
    MOX_OP_SET_ASSOCIATED_INSTANCE = 14,
    MOX_OP_GET_ASSOCIATED_INSTANCE = 15,
    MOX_OP_PUT = 16,
};

// The classes of the library itself.
extern const MOX_ClassEntry classes[];
extern const int32_t num_classes;
// The same, followed by the classes of plug-in modules. Empty until the first MOX_Initialize.
extern const MOX_ClassEntry* new_classes;
extern int32_t new_num_classes;

// A plug-in module is a shared object in /tarix/lib whose file name holds "libmox_" and ".so.1.0". It exports a
// function of this type that gives its classes. For libmox_tape.so.1.0 the function is libmox_tape_module_names.
typedef void MOX_ModuleNames(int32_t* count, const MOX_ClassEntry** entries);

// Look-ups; NULL when nothing matches. Names compare without regard to case.
const MOX_ClassEntry* MOX_getClassByName(const char* name);
const MOX_ClassEntry* MOX_getClassByRestName(const char* restName);
const char* MOX_getClassName(const MOX_ClassEntry*);
const MOX_PropertyDesc* MOX_getPropertyIdByName(const MOX_ClassId*, const char* propertyName);

} // extern "C"
#pragma GCC visibility pop
