// The inside of an instance, and owners for instances and their lists.
#pragma once

#include <memory>
#include <new>
#include <span>
#include <utility>
#include <vector>

#include <mox/instance.h>
#include <mox/request.h>

#include "core/objects/budget.h"
#include "core/objects/class_table.h"
#include "platform/result.h"
#include "platform/session.h"

namespace mox {

// Frees what a value of that type owns, and empties it.
void freeValue(mox_ptype, MOX_Value&);

// Owns a value until a property takes it.
class ValueOwner {
public:
    explicit ValueOwner(mox_ptype type) : type(type) {}
    ~ValueOwner() { freeValue(type, value); }
    ValueOwner(const ValueOwner&) = delete;
    ValueOwner& operator=(const ValueOwner&) = delete;

    MOX_Value release() { return std::exchange(value, {}); }

    MOX_Value value{};

private:
    mox_ptype type;
};

// A property that an instance holds. It shares the descriptor of its class, unless it needs its own: providers of
// plug-in modules write into it.
struct HeldProperty : MOX_Property {
    // Takes ownership of the value.
    HeldProperty(const MOX_PropertyDesc&, const MOX_Value&, int32_t unsupported);
    HeldProperty(const HeldProperty&) = delete;
    HeldProperty& operator=(const HeldProperty&) = delete;
    ~HeldProperty();

    // Gives the property another type than its class declares. Call this before the value is set.
    void setType(mox_ptype);

    // Copies the descriptor.
    MOX_PropertyDesc& ownDescriptor();

    int32_t errorPlace = -1; // index of its record in its instance's propertyErrors, or -1

private:
    std::unique_ptr<MOX_PropertyDesc> own;
};

inline HeldProperty& held(MOX_Property& property)
{
    return static_cast<HeldProperty&>(property);
}

// An error record that is allocated only when there is an error, since few objects have one and a record is large. If
// that fails, the error reads as a shortage of memory.
class HeldError {
public:
    HeldError() = default;
    HeldError(const HeldError&) = delete;
    HeldError& operator=(const HeldError& other) noexcept { return holdsError(other) ? *this = *other : clear(); }
    HeldError& operator=(const mox_obj_err_t& error) noexcept
    {
        if (record)
            *record = error;
        else
            record.reset(new (std::nothrow) mox_obj_err_t(error));
        isLost = !record && holdsError(error);
        return *this;
    }
    HeldError& clear()
    {
        record.reset();
        isLost = false;
        return *this;
    }

    const mox_obj_err_t& operator*() const { return record ? *record : isLost ? outOfMemory : none; }
    const mox_obj_err_t* operator->() const { return &**this; }
    operator const mox_obj_err_t&() const { return **this; }
    mox_obj_err_t& edit() { return *(record ? record : record = std::make_unique<mox_obj_err_t>(**this)); }

    static constexpr mox_obj_err_t outOfMemory{
        {-1}, {-1, MOX_NO_RESOURCES, "not enough system resources", MOX_ERROR, MOX_AREA_MOX}};

private:
    static constexpr mox_obj_err_t none{};
    std::unique_ptr<mox_obj_err_t> record;
    bool isLost = false;
};

struct PropertyError {
    MOX_Property* property;
    mox_obj_err_t error;
};

// A key's new value in a Rename request.
struct NewKey {
    MOX_Property* key;
    std::unique_ptr<HeldProperty> newValue;
};

// Frees every instance of a NULL-terminated list and the list.
void freeList(MOX_InstanceList);

struct InstanceDeleter {
    void operator()(MOX_Instance*) const;
};
using InstancePtr = std::unique_ptr<MOX_Instance, InstanceDeleter>;

// The result of an enumeration while it is built. release() hands it to the caller.
class InstanceList {
public:
    void add(InstancePtr instance) { instances.push_back(std::move(instance)); }
    size_t size() const { return instances.size(); }
    MOX_Instance* operator[](size_t i) const { return instances[i].get(); }
    MOX_InstanceList release();

private:
    std::vector<InstancePtr> instances;
};

MOX_InstanceList listOf(InstancePtr); // of one object

using Objects = std::span<MOX_Instance* const>;

// The objects of a list, which ends with NULL or after this many. A negative count does not limit it.
inline Objects objectsOf(MOX_InstanceList list, int32_t count)
{
    int32_t present = 0;
    while (list && present != count && list[present])
        ++present;
    return {list, static_cast<size_t>(present)};
}
inline Objects objectsOf(const MOX_ObjArray& set)
{
    return objectsOf(set.instances, set.count);
}

// Objects of another class that a request associates with its object.
struct Association {
    MOX_ClassId classId{};
    MOX_InstanceList instances = nullptr;
    int32_t count = 0; // negative: the list ends with NULL

    Association() = default;
    Association(Association&& other) noexcept
        : classId(other.classId), instances(std::exchange(other.instances, nullptr)), count(other.count)
    {
    }
    Association& operator=(Association&& other) noexcept
    {
        std::swap(classId, other.classId);
        std::swap(instances, other.instances);
        std::swap(count, other.count);
        return *this;
    }
    ~Association() { freeList(instances); }
};

} // namespace mox

struct MOX_Instance {
    MOX_ClassId classId{};
    const mox::ClassIndex* localClass = nullptr; // NULL for objects of other switches
    uint8_t targetWwn[8]{};
    bool isLocal = false;
    int32_t numKeyProperties = 0;
    std::vector<std::unique_ptr<mox::HeldProperty>> properties;
    std::vector<int32_t> placeOf; // this switch's objects: index in the class's table -> in properties, or -1
    mox::NameMap placeByName;     // other switches' objects: name -> index in properties
    std::vector<mox::PropertyError> propertyErrors;
    std::vector<mox::NewKey> newKeys;
    std::vector<mox::Association> associations;
    mox::HeldError operationError;
    int32_t operationErrorOpcode = 0;
    mox::HeldError objectError;
    int32_t restOperation = -1;           // of a REST request: 16 to 8192; of a plain XML request: its opcode
    const MOX_AuditData* audit = nullptr; // of the request that the object belongs to
    mox::ObjectCharge charge;

    mox::HeldProperty* find(const char* name) const;
    int32_t placeOfError(const MOX_Property*) const; // index of its first record in propertyErrors, or -1
    const mox_obj_err_t* errorOf(const MOX_Property*) const;
    void addPropertyError(MOX_Property*, const mox_obj_err_t&);
    void removePropertyError(int32_t place);
    bool isRest() const { return restOperation >= 16 && restOperation <= 8192; }
};

namespace mox {

// Whether reading and changing the object follow the REST rules.
inline bool isRestObject(const MOX_Session& session, const MOX_Instance& instance)
{
    return instance.isRest() || isRestSession(session);
}

// Allocates an object of this switch, or of another one.
struct NewInstance {
    MOX_Result result;
    InstancePtr instance; // empty when the result is a failure
};
NewInstance newInstance(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId&);

// Adds all properties of the class, without values. REST objects get only the leaves that exist in the switch's current
// mode.
MOX_Result addClassProperties(MOX_Session*, MOX_Instance&, bool skipKeys);

// Like MOX_AddProperty, but failures are thrown, and a descriptor of the object's own class is not looked up by name.
void addProperty(MOX_Session*, MOX_Instance&, const MOX_PropertyDesc&, const MOX_Value&);

// Sets the new value of one of the object's keys, for a Rename. Takes ownership of the value.
MOX_Result addNewKey(MOX_Instance&, const MOX_PropertyDesc* key, const MOX_Value&);

// A deep copy of a value of the given type.
MOX_Value copyValue(mox_ptype, const MOX_Value&);

// The errors of an object and of its operation are always kept. addPropertyError throws when the object does not have
// the property, or when memory is short.
void addObjectError(MOX_Session*, MOX_Instance&, const mox_obj_err_t&) noexcept;
void addOperationError(MOX_Session*, MOX_Instance&, int32_t opcode, const mox_obj_err_t&) noexcept;
void addPropertyError(MOX_Session*, MOX_Instance&, const MOX_PropertyDesc&, const mox_obj_err_t&);

// Returns the half that holds an error of this severity, or NULL. The platform's half comes first.
const MOX_ErrorHalf* halfWith(const mox_obj_err_t&, int32_t severity);

} // namespace mox

// Inside the library the result of this function must not be ignored. The functions above return none.
extern "C" {
[[nodiscard]] MOX_Result MOX_AddError(MOX_Session*, MOX_Instance*, int32_t opcode, const MOX_PropertyDesc*,
                                      const mox_obj_err_t*);
}
