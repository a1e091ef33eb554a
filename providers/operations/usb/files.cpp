// Zorvant_USBFile lists all that the USB device holds; UsbOperation deletes one entry of it.
#include "core/kit/method_objects.h"
#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/text/values.h"
#include "providers/operations/usb/classes.h"
#include "providers/operations/usb/storage.h"
#include "tarix/usbstorage.h"

namespace mox {
namespace {

// ---- The listing

struct Listing {
    MOX_Session* session;
    const UsbUse& device;
    RowWriter& rows;

    void write(const std::string& folder, const std::string& name, time_t changed, uint32_t size) const
    {
        auto& row = rows.next();
        set(session, row, ZORVANT_USBFILE_PATH_ID, folder.c_str());
        set(session, row, ZORVANT_USBFILE_NAME_ID, name.c_str());
        auto& date = property(session, row, ZORVANT_USBFILE_DATE_ID);
        held(date).setType(mox_ptype_string);
        setText(date, mox_TimeToRFC3339(changed));
        set(session, row, ZORVANT_USBFILE_SIZE_ID, size);
        rows.write();
    }

    // Lists the entries of a folder and of its subfolders. A link is listed like the entry that it points to, but the
    // content of a linked folder is not.
    void walk(const std::string& folder, const std::vector<std::string>& names) const
    {
        for (const auto& name : names) {
            const auto place = folder + '/' + name;
            const auto real = device.resolved(place);
            const auto status = real ? statusOfEntry(*real) : std::nullopt;
            if (status && S_ISREG(status->st_mode))
                write(folder, name, status->st_mtime, compute_dir_size(*real));
            if (!status || !S_ISDIR(status->st_mode))
                continue;
            write(place, "", status->st_mtime, compute_dir_size(*real));
            if (const auto below = real == place ? device.entriesOf(place) : std::nullopt)
                walk(place, *below);
        }
    }
};

// ---- Deleting

// Whether the switch itself needs a folder.
bool isProtected(std::string_view folder, std::string_view name)
{
    const auto liesIn = [&](std::string_view top) { return matchesWord(folder, top, Match::LeadingAnyCase); };
    return (liesIn("/usb/usbstorage") && matchesWord(name, "zorvant", Match::LeadingAnyCase)) ||
           (liesIn("/usb/usbstorage/zorvant") && beginsWithElementType(name));
}

bool hasDots(const std::string& folder)
{
    const auto closed = folder + '/';
    return closed.find("/./") != closed.npos || closed.find("/../") != closed.npos;
}

// Deletes an entry. Returns 0, or a code for usbstorage_err_string.
int usbFileDirDelete(const std::string& folder, const std::string& name)
{
    const UsbUse device(folder);
    if (device.status != 0) {
        MOX_LOG(Failure, "USB device not found");
        return device.status;
    }
    const auto real = hasDots(folder) ? std::nullopt : device.resolved(folder);
    if (isProtected(folder, name) || (real && isProtected(*real, name)))
        return usbEntryProtected;
    const auto names = real ? device.entriesOf(*real) : std::nullopt;
    if (!names) {
        MOX_LOG(Failure, "Error accessing %s from USB storage device", folder.c_str());
        return usbFolderUnreadable;
    }
    if (!std::ranges::binary_search(*names, name))
        return usbEntryNotFound;
    return removeEntry(*real + '/' + name) ? 0 : usbEntryNotRemoved;
}

} // namespace

MOX_Result mox_EnumerateUSBFileListInstance(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                            MOX_InstanceList* out)
{
    *out = nullptr;
    const UsbUse device("root");
    if (device.status != 0)
        return failure(MOX_STORAGE_UNUSABLE, "USB device is not enabled");
    const auto names = device.entriesOf(device.folder);
    if (!names)
        return failure(MOX_STORAGE_UNUSABLE, "Unexpected error reading USB storage device");
    const auto wwn = switchWwn();
    RowWriter rows(session, wwn.data(), ZORVANT_USBFILE_ID, out);
    Listing{session, device, rows}.walk(device.folder, *names);
    rows.finish();
    return success();
}

MOX_Result mox_UsbOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    if (operation->objects.count > 1)
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of objects");
    const MethodObjects inputs{.className = ZORVANT_USBOPERATION_ID.name, .foreignOpcode = MOX_OP_EXTRINSIC};
    forEachInput(session, operation, inputs, [&](const ObjectRequest& request) {
        auto& object = request.instance;
        const auto* folder = find(object, ZORVANT_USBOPERATION_PATH_ID);
        const auto* name = find(object, ZORVANT_USBOPERATION_NAME_ID);
        if (!folder || !name) {
            const auto missing = format("Missing attribute: %s in the input", folder ? "name" : "path");
            return addObjectError(session, object, libraryError(MOX_MISSING_KEY, missing));
        }
        if (const int code = usbFileDirDelete(std::string(textOf(*folder)), std::string(textOf(*name))); code != 0)
            addOperationError(session, object, MOX_OP_SET, libraryError(MOX_FAILED, usbstorage_err_string(code)));
    });
    return success();
}

} // namespace mox
