// What the class of an object says of its properties. Nothing is allocated: the answers are rows of the class's
// property table, without a value. Names compare in any case.
#pragma once

#include <mox/class.h>
#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// NULL when there is no such property, and for objects of other switches.
const MOX_Property* mox_getPropertyByName(const MOX_Instance*, const char* name);
const MOX_Property* mox_getPropertyByRestName(const MOX_Instance*, const char* restName);
const MOX_Property* mox_getPropertyByClassRestName(const MOX_ClassEntry*, const char* restName);

// Success for an object of this switch, whose class is known here; else {0xff1002, 0, "Invalid class for local
// switch"}.
MOX_Result mox_is_valid_local_class(const MOX_Instance*);

} // extern "C"
#pragma GCC visibility pop
