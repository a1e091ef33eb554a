// Replaces the operations of a class in the live table during a test.
#pragma once

#include <mox/api.h>

namespace mox::test {

class PatchedClass {
public:
    explicit PatchedClass(const MOX_ClassId& id)
        : entry(const_cast<MOX_ClassEntry&>(*MOX_getClassByName(id.name))), // the table itself is not const
          original(entry.operations), operations(*original)
    {
        entry.operations = &operations;
    }
    ~PatchedClass() { entry.operations = original; }
    PatchedClass(const PatchedClass&) = delete;
    PatchedClass& operator=(const PatchedClass&) = delete;

private:
    MOX_ClassEntry& entry;
    const MOX_OperationTable* original;

public:
    MOX_OperationTable operations;
};

} // namespace mox::test
