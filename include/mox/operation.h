// Start-up, and the operations on objects.
//
// All operations take a session that MOX_Initialize has filled, and the WWN of the switch that they are for: this one's
// comes from MOX_Initialize, any other sends the operation to that switch of the fabric. They check no rights.
// Their result says whether the operation ran. What was wrong with the object or one of its properties is an error
// record on the object: MOX_CheckErrors finds it.
#pragma once

#include <pthread.h>

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Fills a session, and starts the library if this is its first one. A session serves one thread at a time.
//   appName  the program's name
//   session  zeroed by the caller (MOX_Session session{}), to whom it belongs
//   version  of the interface that the program was written for: major, then minor. NULL means 1.3, the newest
//   wwnOut   gets the WWN of this switch; may be NULL
MOX_Result MOX_Initialize(const char* appName, MOX_Session*, const int32_t version[2], uint8_t wwnOut[8]);
// Releases what the library holds for the current logical switch. Call this at the end of the program.
MOX_Result MOX_Cleanup(void);
// Prepares the cache of REST replies for the current logical switch. A process that wants the cache calls this once for
// each switch. Returns 0, or -1 when the cache's folder cannot be used.
int32_t mox_initCache(void);

// Holds for each thread NULL or a pointer to an int32. If that is not 0, REST names are converted to and from camel
// case.
extern pthread_key_t ccaseKey;
// Non-zero sends debug output to standard output.
extern int32_t debugUCLI;
// Prints debug output of programs that use the library to standard error. The line number is given as a text. Returns
// 0.
int32_t moxDbgPrint(const char* name, int32_t number, const char* file, const char* line, const char* format, ...)
    __attribute__((format(printf, 5, 6)));
void esm_trace(void); // does nothing: a place for breakpoints and tracing tools

// Reads an object. The instance holds the object's keys and gets the values of its other properties. If it has only
// keys, it gets all properties of the class. A class with a single object needs no keys.
MOX_Result MOX_GetInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);
// Changes an object: the instance holds its keys, and the properties to change with their new values.
// Every value that differs from what a Get shows now is carried out.
MOX_Result MOX_SetInstance(MOX_Session*, MOX_Instance*, const uint8_t* targetWwn);
// Creates the object that the instance describes.
MOX_Result MOX_CreateInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);
// Deletes the object whose keys the instance holds. The instance itself still belongs to the caller.
MOX_Result MOX_DeleteInstance(MOX_Session*, MOX_Instance*, const uint8_t* targetWwn);
// Renames an object. The instance holds the old key, and the new one that mox_AddNewKeyProperty has set.
MOX_Result MOX_RenameInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);

// List the objects of a class: with all properties, with their keys only, or with the properties that the selection
// has. The list ends with NULL; free it with MOX_FreeInstances. When there are no objects it is NULL, or holds one
// instance without properties.
//
// Some classes write their objects to a file instead, most of them only in sessions without flags. So look at the list
// first: if it is NULL, get_file_response may have the objects (<mox/request.h>).
MOX_Result MOX_EnumerateInstances(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out);
MOX_Result MOX_EnumerateInstanceKeys(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out);
MOX_Result MOX_EnumerateSelectedInstances(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                          MOX_InstanceList* out, MOX_Instance* selection);
// List the objects that belong to an object. `associated` has the name of the association, such as "Port_In_Switch",
// not of a class. The first instance of the list is a copy of the object.
MOX_Result MOX_EnumerateAssociatedInstances(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId* associated,
                                            MOX_Instance*, MOX_InstanceList* out);
MOX_Result MOX_EnumerateAssociatedInstanceKeys(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId* associated,
                                               MOX_Instance*, MOX_InstanceList* out);

MOX_Result MOX_CreateAssociatedInstances(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*,
                                         const MOX_ClassId* associated, MOX_InstanceList associatedInstances);
MOX_Result MOX_DeleteAssociatedInstances(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*,
                                         const MOX_ClassId* associated, MOX_InstanceList associatedInstances);
MOX_Result MOX_SetAssociatedInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*,
                                     const MOX_ClassId* associated, MOX_InstanceList associatedInstances);
MOX_Result MOX_GetAssociatedInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*,
                                     const MOX_ClassId* associated, MOX_InstanceList associatedInstances);

// Stands for the state of a class's data. If a class's EnumerateInstances returns a token, REST replies made from its
// answer may be cached. Its ValidateCache later gets the token back and tells whether the data are still the same.
struct MOX_Token {
    uint16_t type;   // chosen by the class
    uint16_t length; // of the whole token, with these two fields
    uint8_t value[1020];
};
// Makes a successful result that carries a token. If the value is missing or too long, the result has none.
MOX_Result mox_setToken(int32_t type, const void* value, int32_t length);
MOX_Result MOX_ValidateCache(MOX_Session*, MOX_Instance*, const MOX_Token*);
MOX_Result MOX_IsAccessAllowed(void);

// The standard ways to answer: enumerations for classes that can only enumerate keys and get objects, a list with one
// error, and the empty list.
MOX_Result mox_DefaultEnumerateInstances(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                         MOX_InstanceList* out);
MOX_Result mox_DefaultEnumerateAssociatedInstances(MOX_Session*, const uint8_t* targetWwn,
                                                   const MOX_ClassId* associated, MOX_Instance*, MOX_InstanceList* out);
MOX_Result mox_AddEnumerateError(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId*, MOX_InstanceList* out,
                                 int32_t opcode, const mox_obj_err_t*);
MOX_Result mox_AddEmptyList(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId*, MOX_InstanceList* out);

// Data that a request keeps in its thread: named values, and functions that are called when it ends.
int32_t mox_addNVData(const char* name, void* value, void (*cleanUp)(void*));
void* mox_getNVData(const char* name);
struct MOX_OperationCleanup {
    ListNode links; // not used
    void (*function)(void*);
    void* argument;
};
int32_t mox_addOperationCleanup(const MOX_OperationCleanup*); // takes a copy
int32_t mox_doOperationCleanup(void);

// Returns the time of the last event of a kind. Kind 10 is a change of a port's state.
uint32_t mox_getEventTs(const MOX_Session*, int32_t kind);

} // extern "C"
#pragma GCC visibility pop
