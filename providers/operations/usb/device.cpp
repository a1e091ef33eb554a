// Zorvant_USBDevice, and Zorvant_USBElement: what its folders for configurations, firmware and support data hold.
#include <fcntl.h>

#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/text/words.h"
#include "providers/operations/usb/classes.h"
#include "providers/operations/usb/storage.h"
#include "tarix/usbstorage.h"

namespace mox {
namespace {

constexpr uint32_t enabledEvent = 0x410025;
constexpr uint32_t disabledEvent = 0x410026;
constexpr uint32_t notFoundEvent = 0x410027;

// ---- The device

void getOperationMode(PropertyGet& get)
{
    if (const int status = usbstorage_status(); status < 0)
        get.report(applicationError(status, "failed to get usb status"));
    else
        get.value(status);
}

void setOperationMode(PropertySet& set)
{
    if (set.integer() != 0 && set.integer() != 1) {
        set.reportInvalid("Invalid value for OPMODE property");
        return set.stop();
    }
    const bool enable = set.integer() == 1;
    const int status = enable ? usbstorage_enable() : usbstorage_disable();
    if (status == 0)
        raiseEvent(enable ? enabledEvent : disabledEvent);
    else if (enable)
        set.refuse(MOX_FAILED, format("Failed to enable USB storage device: %s", usbstorage_err_string(status)));
    else if (status != usbAlreadyDisabled)
        set.refuse(MOX_FAILED, format("Unable to disable usb device: %s", usbstorage_err_string(status)));
}

constexpr PropertyRule<> deviceRules[] = {
    {USBDEVICE_DEVICEID, [](PropertyGet& get) { get.value(0); }},
    {USBDEVICE_OPMODE, getOperationMode, setOperationMode},
};

// Checks a request for the device's elements.
ObjectRequest contentsRequest(MOX_Session* session, MOX_Instance* device, const MOX_ClassId* association,
                              int32_t opcode)
{
    if (!matchesWord(association->name, "USBDeviceContents", Match::LeadingAnyCase))
        ObjectRequest(session, *device, opcode).refuse(MOX_NOT_SUPPORTED, "Operation not supported");
    return {session, *device, opcode};
}

// ---- Its elements

bool isElementType(std::string_view type)
{
    constexpr size_t longest = 15; // that the platform takes
    return beginsWithElementType(type) && type.size() <= longest && type.find('/') == type.npos;
}

void getUsbContents(MOX_Session* session, std::string_view type, ListBuilder& list)
{
    const UsbUse device{std::string(type)};
    if (device.status != 0)
        return;
    const auto names = device.entriesOf(device.folder);
    if (!names)
        fail(MOX_STORAGE_UNUSABLE, "Unexpected error reading USB storage device");
    for (const auto& name : *names) {
        const auto place = device.resolved(device.folder + '/' + name); // a link may point outside the device
        const auto status = place ? statusOfEntry(*place) : std::nullopt;
        if (!status || (type == "config" && S_ISDIR(status->st_mode)))
            continue;
        auto& element = list.addBare();
        set(session, element, ZORVANT_USBELEMENT_ELEMENTTYPE_ID, type);
        set(session, element, ZORVANT_USBELEMENT_FILENAME_ID, name.c_str());
    }
}

class ElementGet : public PropertyGet {
public:
    ElementGet(MOX_Session* session, MOX_Instance& element) : PropertyGet(session, element, MOX_OP_SET)
    {
        const std::string type(requiredText(ZORVANT_USBELEMENT_ELEMENTTYPE_ID, "Missing key property: ElementType"));
        if (!isElementType(type))
            refuse(MOX_MISSING_KEY, "Wrong key property: ElmentType, must be FIRMWARE or CONFIG or FIRMWAREKEY");
        const std::string name(requiredText(ZORVANT_USBELEMENT_FILENAME_ID, "Missing key property: FileName"));
        const UsbUse device(type);
        if (device.status != 0)
            refuse(MOX_INVALID_PARAMETER, "usb device not available");
        folder = device.folder;
        const bool isName = !name.empty() && name != "." && name != ".." && name.find('/') == name.npos;
        const auto place = isName ? device.resolved(folder + '/' + name) : std::nullopt;
        const Descriptor file(place ? openFile(*place, O_RDONLY | O_NONBLOCK | O_LARGEFILE) : -1);
        if (file < 0)
            refuseName("Failed to open file");
        if (fstat64(file, &status) != 0)
            refuseName("Unable to get stat info for the file");
        size = compute_dir_size(*place);
    }

    std::string folder;
    struct stat64 status {};
    uint32_t size = 0;

private:
    [[noreturn]] void refuseName(std::string_view text) const
    {
        refuseProperty(*this, ZORVANT_USBELEMENT_FILENAME_ID, libraryError(MOX_INVALID_PARAMETER, text));
    }
};

constexpr PropertyRule<ElementGet> elementRules[] = {
    {USBELEMENT_FILEPATH, [](ElementGet& get) { get.value(get.folder.c_str()); }},
    {USBELEMENT_FILEDATE, [](ElementGet& get) { get.value(get.status.st_mtime); }},
    {USBELEMENT_FILETYPE, [](ElementGet& get) { get.value(S_ISDIR(get.status.st_mode) ? "DIRECTORY" : "FILE"); }},
    {USBELEMENT_FILESIZE, [](ElementGet& get) { get.value(get.size); }},
};

struct ElementKeys {
    std::string type;
    std::string name;
};

ElementKeys mox_getKeyElementsFromInstance(const ObjectRequest& element)
{
    const auto* type = find(element.instance, ZORVANT_USBELEMENT_ELEMENTTYPE_ID);
    if (!type)
        element.refuse(MOX_FAILED, "Missing ElementType property");
    if (!isElementType(textOf(*type)))
        refuseProperty(element, ZORVANT_USBELEMENT_ELEMENTTYPE_ID,
                       libraryError(MOX_FAILED, "Wrong ElementType property"));
    const auto* name = find(element.instance, ZORVANT_USBELEMENT_FILENAME_ID);
    if (!name)
        element.refuse(MOX_FAILED, "Missing FileName property");
    return {std::string(textOf(*type)), std::string(textOf(*name))};
}

bool deleteElement(const ElementKeys& element)
{
    constexpr int entryNotFound = 11;
    const UsbUse device(element.type);
    if (device.status != 0) {
        MOX_LOG(Failure, "USB device not found");
        return false;
    }
    const auto names = device.entriesOf(device.folder);
    if (!names) {
        MOX_LOG(Failure, "Error accessing %s from USB storage device", device.folder.c_str());
        return false;
    }
    if (!std::ranges::binary_search(*names, element.name)) {
        raiseEvent(notFoundEvent, entryNotFound);
        return false;
    }
    return removeEntry(device.folder + '/' + element.name);
}

} // namespace

MOX_Result mox_GetUSBDeviceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, deviceRules);
}

MOX_Result mox_SetUSBDeviceInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    return setProperties(set, deviceRules);
}

MOX_Result mox_EnumerateUSBDeviceInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                              MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_USBDEVICE_ID, out);
    set(session, list.addBare(), ZORVANT_USBDEVICE_DEVICEID_ID, 0);
    return list.finish(IfNone::NullList);
}

MOX_Result mox_EnumerateUSBDeviceAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                        const MOX_ClassId* association, MOX_Instance* device,
                                                        MOX_InstanceList* out)
{
    const auto request = contentsRequest(session, device, association, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    if (usbstorage_status() <= 0)
        request.refuse(MOX_STORAGE_UNUSABLE, "USB Device is not enabled");
    return MOX_EnumerateInstanceKeys(session, &ZORVANT_USBELEMENT_ID, targetWwn, out);
}

MOX_Result mox_DeleteUSBDeviceAssociatedInstances(MOX_Session* session, const uint8_t*, MOX_Instance* device,
                                                  const MOX_ClassId* association, MOX_InstanceList elements)
{
    const auto request = contentsRequest(session, device, association, MOX_OP_DELETE_ASSOCIATED_INSTANCES);
    for (; elements && *elements; ++elements) {
        const ObjectRequest element(session, **elements, request.opcode);
        check(guarded([&] { // a refused element does not keep the others from being deleted
            if (!deleteElement(mox_getKeyElementsFromInstance(element)))
                element.reportOperation(libraryError(MOX_NOT_CHANGED, "unable to delete the usb entry."));
            return success();
        }));
    }
    return success();
}

MOX_Result mox_GetUSBElementInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    ElementGet get(session, *instance);
    return getProperties(get, elementRules);
}

MOX_Result mox_EnumerateUSBElementInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_USBELEMENT_ID, out);
    for (const auto type : usbElementTypes)
        getUsbContents(session, type, list);
    return list.finish(IfNone::NullList);
}

} // namespace mox
