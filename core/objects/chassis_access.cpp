#include "core/objects/chassis_access.h"

#include "core/objects/instance.h"
#include "tarix/rbac.h"

namespace mox {

bool isServedByChassis(const MOX_Instance& object, int32_t opcode)
{
    MOX_ClassEntry entry = object.localClass ? object.localClass->entry : MOX_ClassEntry{};
    entry.classId = &object.classId;
    List properties, errors, newKeys;
    RbacObject judged{.classEntry = &entry,
                      .isLocal = object.isLocal,
                      .keyCount = object.numKeyProperties,
                      .properties = &properties,
                      .propertyErrors = &errors,
                      .newKeys = &newKeys,
                      .restOperation = object.restOperation,
                      .audit = object.audit};
    std::copy_n(object.targetWwn, sizeof judged.targetWwn, judged.targetWwn);
    for (List* list : {&properties, &errors, &newKeys, &judged.associations})
        lstInit(list);
    std::vector<RbacProperty> nodes(object.properties.size());
    for (size_t i = 0; i < nodes.size(); ++i) {
        nodes[i].property = object.properties[i].get();
        lstAdd(&properties, &nodes[i].links);
    }
    return isChassisAcess_mox(&judged, opcode) != 0;
}

} // namespace mox
