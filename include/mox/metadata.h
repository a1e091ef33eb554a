// Look up the description of a property. The results are rows of the class's property table: they hold no value and are
// not to be freed. Upper and lower case count as equal.
#pragma once

#include <mox/class.h>
#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// NULL for an unknown property, and for an object of another switch.
const MOX_Property* mox_getPropertyByName(const MOX_Instance*, const char* name);
const MOX_Property* mox_getPropertyByRestName(const MOX_Instance*, const char* restName);
const MOX_Property* mox_getPropertyByClassRestName(const MOX_ClassEntry*, const char* restName);

// Checks that an object belongs to this switch and has a known class. If not, the result is {0xff1002, 0, "Invalid
// class for local switch"}.
MOX_Result mox_is_valid_local_class(const MOX_Instance*);

} // extern "C"
#pragma GCC visibility pop
