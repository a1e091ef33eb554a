// Objects: allocate, fill, read, copy and free them, and attach errors.
#pragma once

#include <mox/class.h>

#pragma GCC visibility push(default)
extern "C" {

// One object of one class. Its inside belongs to the library.
struct MOX_Instance;

// Makes an object without properties. It is the caller's, for MOX_FreeInstance.
// For this switch it takes only properties of its class; without a target, or for another switch, any.
MOX_Result MOX_AllocInstance(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId*, MOX_Instance** out);
// Frees an object with its properties and errors. NULL is allowed.
MOX_Result MOX_FreeInstance(MOX_Session*, MOX_Instance*);
// Frees a list: its first count instances and the array. A count below 1 frees nothing.
MOX_Result MOX_FreeInstances(MOX_Session*, MOX_InstanceList, int32_t count);
MOX_Result MOX_FreeObjectContents(MOX_Session*, MOX_Instance*);
MOX_Result MOX_FreeProperties(MOX_Session*, MOX_Instance*);
// Copies an object with its properties, but without its errors. The copy is the caller's.
MOX_Result MOX_CloneObject(MOX_Session*, MOX_Instance** out, const MOX_Instance* source);

// Gives an object a property: MOX_Property{&ZORVANT_..._ID}, with the value in the member of its type. The value is the
// object's from then on, also when the call fails; a text in it has to come from malloc.
MOX_Result MOX_AddProperty(MOX_Session*, MOX_Instance*, const MOX_Property*);
// Gives an object of this switch all properties of its class, with empty values.
MOX_Result MOX_AddAllProperties(MOX_Session*, MOX_Instance*);
MOX_Result mox_AddPropertiesFromMetaData(MOX_Session*, MOX_Instance*, int32_t skipKeys);
// Finds a property by its descriptor's name. It stays the object's. MOX_INVALID_PARAMETER when the object has none.
MOX_Result MOX_GetProperty(MOX_Session*, const MOX_Instance*, const MOX_PropertyDesc*, MOX_Property** out);
// Walks the properties, which stay the object's: the cursor starts as NULL, and is NULL again after the last one.
MOX_Result MOX_GetNextProperty(MOX_Session*, const MOX_Instance*, MOX_Property** cursor);
// The new value that a Rename request gives to a key.
MOX_Result MOX_GetNewKeyProperty(MOX_Session*, const MOX_Instance*, const MOX_PropertyDesc* key, MOX_Property** out);
// Gives one to a key that the object has. Takes the value over, also when it fails.
MOX_Result mox_AddNewKeyProperty(MOX_Session*, MOX_Instance*, const MOX_PropertyDesc* key, const MOX_Value* newValue);
// All new values, NULL for none. The NULL-terminated array is the caller's, the properties stay the object's.
MOX_Result mox_NewPropListToArray(const MOX_Instance*, MOX_Property*** out);

// Frees what the value owns and leaves it empty: before another value takes its place.
void freePropertyValue(MOX_Property*);
// The same under the names of the types.
void mox_FreeValueMapArray(MOX_Property*);
void mox_FreeValueMapList(MOX_Property*);
void mox_FreeUint64Array(MOX_Property*);
void mox_FreeStringArray(MOX_Property*);
// Frees an array or a nested list, but not the texts in it.
void mox_freeArrayValue(MOX_Property*);
int32_t mox_getArraySize(const MOX_Property*); // 0 for what is neither
// An element of an array of numbers or texts. 0, or MOX_NO_RESPONSE_FILE without a stream or a property.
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

// With a descriptor the record belongs to that property; else with an opcode to that operation
// on the object; with MOX_OP_NONE to the object itself.
MOX_Result MOX_AddError(MOX_Session*, MOX_Instance*, int32_t opcode, const MOX_PropertyDesc*, const mox_obj_err_t*);
MOX_Result MOX_AddPropertyError(MOX_Instance*, MOX_Property*, const mox_obj_err_t*);
MOX_Result MOX_GetPropertyError(MOX_Session*, const MOX_Instance*, const MOX_PropertyDesc*, mox_obj_err_t* out);
MOX_Result MOX_GetNextPropertyError(MOX_Session*, const MOX_Instance*, MOX_Property** cursor, mox_obj_err_t* out);
// The operation's error with an opcode to fill, the object's error without.
MOX_Result MOX_GetObjError(MOX_Session*, const MOX_Instance*, int32_t* opcode, mox_obj_err_t* out);

enum MOX_CheckFlag : int32_t {
    MOX_CHECK_PROPERTY_ERRORS = 1,
    MOX_CHECK_PROPERTY_WARNINGS = 2,
};

// Looks for an error, in a call's result and in the object that it was about; both may be NULL. The flags say whether
// to look at the properties too. Returns where it is: 0 there is none, 1 the result, 2 the object, 3 the operation, 4 a
// property. Its code and text go where the caller wants them, unless that is NULL.
int32_t MOX_CheckErrors(const MOX_Result*, const MOX_Instance*, int32_t flags, int32_t* code, char* text,
                        int32_t textLength);
void moxErrorToStr(const MOX_Result*, char* text, int32_t size);

// The camel-case names of REST documents and the kebab-case names of the metadata. Both copy the
// name unchanged unless ccaseKey holds a pointer to a non-zero int32 for the calling thread.
int32_t mox_getCamelCase(const char* name, char out[106]);
int32_t mox_getKebabCase(const char* name, char out[106]);

} // extern "C"
#pragma GCC visibility pop
