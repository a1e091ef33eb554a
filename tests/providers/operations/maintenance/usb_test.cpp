#include "tests/providers/operations/maintenance/maintenance_test.h"

namespace mox::test {
namespace {

const std::string folders = "/usb/usbstorage/zorvant";
constexpr MOX_ClassId contents{-1, "USBDeviceContents", ""};

class UsbTest : public MaintenanceTest {
protected:
    UsbTest() { tarix::writeFile("/etc/outside/kept", "not on the device"); }

    static void link(const std::string& name, const std::string& target)
    {
        std::filesystem::create_symlink(tarix::path(target), tarix::path(name));
    }

    InstancePtr element(const char* type, const char* name)
    {
        return make("USBElement", {{"ElementType", type}, {"FileName", name}});
    }

    std::string setMode(const char* mode) { return change("USBDevice", {{"Opmode", mode}}); }
};

TEST_F(UsbTest, TheDeviceIsTurnedOnAndOff)
{
    EXPECT_EQ(setMode("0") + setMode("0"), "");
    EXPECT_EQ(columns(list("USBDevice"), "Opmode"), Texts{"0"});
    EXPECT_EQ(columns(list("USBElement"), "FileName"), Texts{});
    EXPECT_EQ(columns(list("USBFile"), "Name"), Texts{"0xff100a USB device is not enabled"});
    EXPECT_EQ(setMode("1"), "");
    EXPECT_EQ(columns(list("USBDevice"), "Opmode"), Texts{"1"});
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), (Texts{"0x410026", "0x410025"}));
}

TEST_F(UsbTest, AModeThatCannotBeReadOrSetSaysWhy)
{
    EXPECT_EQ(setMode("2"), "Opmode: Invalid value for OPMODE property");
    tarix::fail("usbstorage_status", -3);
    EXPECT_EQ(columns(list("USBDevice"), "Opmode"), Texts{"Opmode: failed to get usb status"});
    tarix::fail("usbstorage_enable", -3);
    EXPECT_EQ(setMode("1"), "Failed to enable USB storage device: No USB device is plugged in");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{});
}

TEST_F(UsbTest, ListsItsElements)
{
    tarix::writeFile(folders + "/config/folder/file", "");
    const auto all = list("USBElement");
    EXPECT_EQ(columns(all, "FileName"), (Texts{"backup.txt", "v9.2.1", "public.txt", "collected.txt"}));
    EXPECT_VALUES(all.at(1), {"FileType", "DIRECTORY"}, {"FilePath", folders + "/firmware"}, {"FileSize", "7"});
    EXPECT_EQ(follow("USBDevice", {}, contents.name), all);

    link(folders + "/support/away", "/etc/outside/kept");
    EXPECT_EQ(list("USBElement"), all);
    const char* wrongType = "Wrong key property: ElmentType, must be FIRMWARE or CONFIG or FIRMWAREKEY (opcode 1)";
    const char* unreadable = "FileName: Failed to open file";
    const std::tuple<const char*, const char*, const char*> refused[] = {
        {"config/../..", "zorvant", wrongType}, {"configuration-of-this-switch", "a", wrongType},
        {"config", "../support", unreadable},   {"config", "..", unreadable},
        {"support", "away", unreadable},
    };
    for (const auto& [type, name, expected] : refused)
        EXPECT_EQ(run(MOX_OP_GET, "USBElement", {{"ElementType", type}, {"FileName", name}}), expected) << name;
}

TEST_F(UsbTest, ListsAllFilesButNoneOffTheDevice)
{
    std::filesystem::remove_all(tarix::path(folders));
    tarix::writeFile("/usb/usbstorage/a/large", "");
    std::filesystem::resize_file(tarix::path("/usb/usbstorage/a/large"), 5ull << 30);
    link("/usb/usbstorage/away", "/etc/outside");
    link("/usb/usbstorage/loop", "/usb/usbstorage");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(columns(list("USBFile"), "Path Name Size"), // a linked folder, too, has the size of its content
              (Texts{"/usb/usbstorage/a  4294967295", "/usb/usbstorage/a large 4294967295",
                     "/usb/usbstorage/loop  4294967295"}));
}

TEST_F(UsbTest, DeletesEachElementOrSaysWhyNot)
{
    std::filesystem::remove_all(tarix::path(folders + "/firmwarekey"));
    link(folders + "/firmwarekey", "/etc/outside");
    const InstancePtr asked[] = {element("config", "none"), element("firmwarekey", "kept"),
                                 element("FIRMWARE", "v9.2.1"), element("other", "x"), element("config", "backup.txt")};
    MOX_Instance* elements[] = {asked[0].get(), asked[1].get(), asked[2].get(),
                                asked[3].get(), asked[4].get(), nullptr};
    const auto device = make("USBDevice");
    EXPECT_RESULT(MOX_DeleteAssociatedInstances(&session, wwn, device.get(), &contents, elements), MOX_SUCCESS, "");
    Texts errors;
    for (const auto& one : asked)
        errors.push_back(errorsOf(*one));
    const char* failed = "unable to delete the usb entry.";
    EXPECT_EQ(errors, (Texts{failed, failed, "", "ElementType: Wrong ElementType property", ""}));
    EXPECT_FALSE(exists(folders + "/firmware/v9.2.1"));
    EXPECT_FALSE(exists(folders + "/config/backup.txt"));
    EXPECT_TRUE(exists("/etc/outside/kept"));
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), Texts{"0x410027 11"});
}

TEST_F(UsbTest, NoNameLeavesTheDeviceOrHitsItsOwnFolders)
{
    link("/usb/usbstorage/away", "/etc/outside");
    link("/usb/usbstorage/alias", folders);
    const char* needed = "The switch needs this directory";
    const char* unreadable = "The directory cannot be opened";
    const std::tuple<std::string, const char*, const char*> cases[] = {
        {"/usb/usbstorage", "zorvant", needed},
        {folders, "firmware", needed},
        {"/usb/usbstorage//zorvant", "firmware", needed},
        {"/usb/usbstorage/alias", "firmware", needed},
        {"/etc/outside", "kept", unreadable},
        {"/usb/usbstorage/away", "kept", unreadable},
        {"/usb/usbstorage/../../etc/outside", "kept", unreadable},
        {"/usb/usbstorage", "away/kept", "There is no such file or directory"},
        {"/usb/usbstorage", "away", ""},
        {folders + "/config", "backup.txt", ""},
    };
    for (const auto& [folder, name, expected] : cases)
        EXPECT_EQ(call("UsbOperation", {{{"Path", folder}, {"Name", name}}}), expected);
    EXPECT_TRUE(exists("/etc/outside/kept") && exists(folders + "/firmware"));
    EXPECT_FALSE(exists(folders + "/config/backup.txt"));
    EXPECT_EQ(call("UsbOperation", {{{"Path", "/"}}}), "object: Missing attribute: name in the input");
}

} // namespace
} // namespace mox::test
