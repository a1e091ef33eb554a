// The core's own classes: which classes there are, a class to test with, and the hosted applications.
#include <memory>
#include <string>
#include <vector>

#include "core/classes/classes.h"
#include "core/kit/provider.h"
#include "platform/log.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

// ---- Zorvant_MetaInfo

void getClassNames(PropertyGet& get)
{
    std::vector<std::string> names;
    for (int32_t i = 0; i < num_classes; ++i)
        names.emplace_back(classes[i].classId->name);
    get.texts(names);
}

constexpr PropertyRule<> metaInfoRules[] = {
    {METAINFO_CREATIONCLASSNAME, [](PropertyGet& get) { get.value("Zorvant_MetaInfo"); }},
    {METAINFO_CLASSES_SUPPORTED, getClassNames},
    {METAINFO_MAJORVERSION, [](PropertyGet& get) { get.value(get.session->majorVersion); }},
    {METAINFO_MINORVERSION, [](PropertyGet& get) { get.value(get.session->minorVersion); }},
};

// ---- Zorvant_Memtest

const auto& memtestKey = ZORVANT_MEMTEST_UINT16_ID;
constexpr char memtestAssociation[] = "Memtest_In_Memtest";

// Gives the property a test value of its type.
void setTestValue(MOX_Property& property)
{
    const auto& type = propertyType(property.id->type);
    if (property.id->type == mox_ptype_uint64_array)
        setIntegers(property, std::vector<int64_t>{0, 0});
    else if (property.id->type == mox_ptype_string_array)
        setTexts(property, std::vector<std::string>{"element1", "element2"});
    else if (type.isArray)
        setIntegers(property, std::vector<int64_t>{1, 2});
    else if (type.kind == ValueKind::Text)
        setText(property, "");
    else
        clearValue(property);
}

InstancePtr createMemtestKeys(MOX_Session* session, const uint8_t* targetWwn, uint16_t key)
{
    auto object = newObject(session, targetWwn, ZORVANT_MEMTEST_ID);
    set(session, *object, memtestKey, key);
    return object;
}

// A change of a Memtest object checks only that the key is there.
void mox_ValidateMemtestInstance(MOX_Session* session, MOX_Instance& instance, int32_t opcode, std::string_view missing)
{
    ObjectRequest(session, instance, opcode).requiredInteger(memtestKey, missing);
}

// ---- Zorvant_AppServer

constexpr char applications[] = "Port Id,Application Id,Entity Id,Entity Name\n"
                                "portid0,appid0,entityid0,entityname0\n"
                                "portid1,appid1,entityid1,entityname1";

} // namespace

MOX_Result mox::mox_GetMetaInfoInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, metaInfoRules);
}

MOX_Result mox::mox_GetMemtestInstance(MOX_Session*, const uint8_t*, MOX_Instance* instance)
{
    for (auto& property : instance->properties)
        setTestValue(*property);
    return success();
}

MOX_Result mox::mox_EnumerateMemtestInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    *out = listOf(createMemtestKeys(session, targetWwn, 0));
    return success();
}

MOX_Result mox::mox_EnumerateMemtestAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                           const MOX_ClassId* associated, MOX_Instance* instance,
                                                           MOX_InstanceList* out)
{
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    if (!sameText(associated->name, memtestAssociation))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid association name");
    if (find(*instance, memtestKey))
        *out = listOf(createMemtestKeys(session, targetWwn, 0));
    else
        addObjectError(session, *instance, libraryError(MOX_MISSING_KEY, "Missing key property"));
    return success();
}

// Inverts the boolean, so that the caller can see that the change was made.
MOX_Result mox::mox_SetMemtestInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    mox_ValidateMemtestInstance(session, *instance, MOX_OP_SET, "Missing key property");
    if (auto* property = find(*instance, ZORVANT_MEMTEST_BOOLEAN_ID))
        property->value.boolean = !property->value.boolean;
    return success();
}

MOX_Result mox::mox_CreateMemtestInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    mox_ValidateMemtestInstance(session, *instance, MOX_OP_CREATE, "Missing key property");
    return success();
}

MOX_Result mox::mox_DeleteMemtestInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    mox_ValidateMemtestInstance(session, *instance, MOX_OP_DELETE, "Missing key property");
    return success();
}

MOX_Result mox::mox_CreateMemtestAssociatedInstances(MOX_Session*, const uint8_t*, MOX_Instance*, const MOX_ClassId*,
                                                     MOX_InstanceList)
{
    return success();
}

MOX_Result mox::mox_DeleteMemtestAssociatedInstances(MOX_Session*, const uint8_t*, MOX_Instance*, const MOX_ClassId*,
                                                     MOX_InstanceList)
{
    return success();
}

MOX_Result mox::mox_memtestRenameStub(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    mox_ValidateMemtestInstance(session, *instance, MOX_OP_RENAME, "Missing key property uint16");
    MOX_Property* newValue = nullptr;
    if (failed(MOX_GetNewKeyProperty(session, instance, &memtestKey, &newValue)))
        addPropertyError(session, *instance, memtestKey,
                         libraryError(MOX_MISSING_KEY, "Missing new key property uint16"));
    return success();
}

MOX_Result mox::mox_Enumerate_AppServer(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                        MOX_InstanceList* out)
{
    auto object = newObject(session, targetWwn, ZORVANT_APPSERVER_ID);
    set(session, *object, ZORVANT_APPSERVER_BUFFER_ID, applications);
    *out = listOf(std::move(object));
    return success();
}
