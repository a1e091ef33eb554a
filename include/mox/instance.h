// Objects: allocate, fill, read, copy and free them, and attach errors.
#pragma once

#include <mox/class.h>

#pragma GCC visibility push(default)
extern "C" {

// One object of a class. Its contents are private to the library.
struct MOX_Instance;

// Makes an object without properties. Free it with MOX_FreeInstance.
// An object of this switch takes only properties of its class. Without a target, or for another switch, it takes any.
MOX_Result MOX_AllocInstance(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId*, MOX_Instance** out);
// Frees an object with its properties and errors. NULL is allowed.
MOX_Result MOX_FreeInstance(MOX_Session*, MOX_Instance*);
// Frees a list: its first count instances and the array. A count below 1 frees nothing.
MOX_Result MOX_FreeInstances(MOX_Session*, MOX_InstanceList, int32_t count);
MOX_Result MOX_FreeObjectContents(MOX_Session*, MOX_Instance*);
MOX_Result MOX_FreeProperties(MOX_Session*, MOX_Instance*);
// Copies an object with its properties, but without its errors. Free the copy with MOX_FreeInstance.
MOX_Result MOX_CloneObject(MOX_Session*, MOX_Instance** out, const MOX_Instance* source);

// Adds a property to an object: MOX_Property{&ZORVANT_..._ID}, with the value in the member for its type. From then on
// the object owns the value, even if the call fails. A text in it must come from malloc. A property that the object
// does not take is passed over.
MOX_Result MOX_AddProperty(MOX_Session*, MOX_Instance*, const MOX_Property*);
// Gives an object of this switch all properties of its class, with empty values.
MOX_Result MOX_AddAllProperties(MOX_Session*, MOX_Instance*);
MOX_Result mox_AddPropertiesFromMetaData(MOX_Session*, MOX_Instance*, int32_t skipKeys);
// Finds a property by the name in its descriptor. It still belongs to the object. Fails with MOX_INVALID_PARAMETER when
// the object does not have it.
MOX_Result MOX_GetProperty(MOX_Session*, const MOX_Instance*, const MOX_PropertyDesc*, MOX_Property** out);
// Returns the properties one after the other. The cursor starts as NULL, and is NULL again after the last one. The
// properties still belong to the object.
MOX_Result MOX_GetNextProperty(MOX_Session*, const MOX_Instance*, MOX_Property** cursor);
// Returns the new value that a Rename request gives to a key.
MOX_Result MOX_GetNewKeyProperty(MOX_Session*, const MOX_Instance*, const MOX_PropertyDesc* key, MOX_Property** out);
// Sets the new value of a key that the object has. Takes ownership of the value, even if the call fails.
MOX_Result mox_AddNewKeyProperty(MOX_Session*, MOX_Instance*, const MOX_PropertyDesc* key, const MOX_Value* newValue);
// Returns all new values of keys, or NULL when there are none. Free the NULL-terminated array with free(); the
// properties still belong to the object.
MOX_Result mox_NewPropListToArray(const MOX_Instance*, MOX_Property*** out);

// Frees what a property's value owns and clears it. Call this before setting another value.
void freePropertyValue(MOX_Property*);
// These do the same for values of the types in their names.
void mox_FreeValueMapArray(MOX_Property*);
void mox_FreeValueMapList(MOX_Property*);
void mox_FreeUint64Array(MOX_Property*);
void mox_FreeStringArray(MOX_Property*);
// Frees an array or a nested list, but not the texts in it.
void mox_freeArrayValue(MOX_Property*);
int32_t mox_getArraySize(const MOX_Property*); // 0 for other types
// Prints one element of an array of numbers or texts. Returns 0; without a stream or a property
// MOX_NO_RESPONSE_FILE.
uint32_t mox_printArrayElement(FILE*, const MOX_Property*, int32_t index);

// Properties outside of objects. A copy has a descriptor of its own and takes the source's value over:
// 0, or MOX_NO_RESOURCES. freeProperty frees both, and the copy's record, which comes from malloc.
int32_t copyProperty(MOX_Property* copy, const MOX_Property* source);
void freeProperty(MOX_Property*);

const char* mox_getClassName(const MOX_Instance*);
int32_t mox_getNumberOfProperties(const MOX_Instance*);
int32_t mox_getNumberOfKeyProperties(const MOX_Instance*);
int32_t mox_getNumberOfNonKeyProperties(const MOX_Instance*);
int32_t isKeyProperty(const MOX_Property*);
int32_t mox_isArrayType(int32_t type);
void mox_propertyTypeToString(const MOX_Property*, char* text, int32_t size);
void mox_printObject(MOX_Session*, const MOX_Instance*);

// Adds an error record. With a descriptor it belongs to that property. Without one it belongs to the operation with
// this opcode, or with MOX_OP_NONE to the object itself.
MOX_Result MOX_AddError(MOX_Session*, MOX_Instance*, int32_t opcode, const MOX_PropertyDesc*, const mox_obj_err_t*);
MOX_Result MOX_AddPropertyError(MOX_Instance*, MOX_Property*, const mox_obj_err_t*);
MOX_Result MOX_GetPropertyError(MOX_Session*, const MOX_Instance*, const MOX_PropertyDesc*, mox_obj_err_t* out);
MOX_Result MOX_GetNextPropertyError(MOX_Session*, const MOX_Instance*, MOX_Property** cursor, mox_obj_err_t* out);
// With an opcode to fill, returns the error of the operation; with NULL, that of the object.
MOX_Result MOX_GetObjError(MOX_Session*, const MOX_Instance*, int32_t* opcode, mox_obj_err_t* out);

enum MOX_CheckFlag : int32_t {
    MOX_CHECK_PROPERTY_ERRORS = 1,
    MOX_CHECK_PROPERTY_WARNINGS = 2,
};

// Looks for an error in a call's result and in the object that the call was about. Both may be NULL. The flags say
// whether to look at the properties too. Returns where the error is: 0 there is none, 1 the result, 2 the object, 3 the
// operation, 4 a property. The error's code and text are stored if their pointers are not NULL.
int32_t MOX_CheckErrors(const MOX_Result*, const MOX_Instance*, int32_t flags, int32_t* code, char* text,
                        int32_t textLength);
void moxErrorToStr(const MOX_Result*, char* text, int32_t size);

// These convert a name of the metadata (kebab case) to the form of REST documents (camel case), and back. They copy the
// name unchanged unless ccaseKey holds a pointer to a non-zero int32 for the calling thread.
int32_t mox_getCamelCase(const char* name, char out[106]);
int32_t mox_getKebabCase(const char* name, char out[106]);

} // extern "C"
#pragma GCC visibility pop
