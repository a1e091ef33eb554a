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
        return make("Zorvant_USBElement", {{"ElementType", type}, {"FileName", name}});
    }

    std::string setMode(const char* mode)
    {
        const auto device = make("Zorvant_USBDevice", {{"Opmode", mode}});
        MOX_SetInstance(&session, device.get(), wwn);
        return errorOf(*device);
    }
};

TEST_F(UsbTest, TheDeviceIsTurnedOnAndOff)
{
    EXPECT_EQ(setMode("0") + setMode("0"), "");
    EXPECT_EQ(integerOf(*list("Zorvant_USBDevice").at(0)->find("Opmode")), 0);
    EXPECT_TRUE(list("Zorvant_USBElement").empty());
    list("Zorvant_USBFile");
    EXPECT_STREQ(result.text, "USB device is not enabled");
    EXPECT_EQ(setMode("2"), "Invalid value for OPMODE property");
    tarix::fail("usbstorage_status", -3);
    EXPECT_EQ(errorOf(*list("Zorvant_USBDevice").at(0)), "failed to get usb status");
    tarix::fail("usbstorage_enable", -3);
    EXPECT_EQ(setMode("1"), "Failed to enable USB storage device: No USB device is plugged in");
    EXPECT_EQ(setMode("1"), "");
    EXPECT_EQ(tarix::journal(tarix::Event::Raised), (Texts{"0x410026", "0x410025"}));
}

TEST_F(UsbTest, ListsItsElements)
{
    tarix::writeFile(folders + "/config/folder/file", "");
    const auto all = list("Zorvant_USBElement");
    ASSERT_EQ(all.size(), 4u);
    EXPECT_EQ(textIn(*all[1], "FileName") + textIn(*all[1], "FileType") + textIn(*all[1], "FilePath"),
              "v9.2.1DIRECTORY" + folders + "/firmware");
    EXPECT_EQ(integerOf(*all[1]->find("FileSize")), 7);
    const auto reply = send(R"(<Request opcode="EnumerateAssociatedInstances" objectCount="1">
        <Class name="Zorvant_USBDevice" majorVersion="1" minorVersion="3" propertyCount="0">
        <Association name="USBDeviceContents" objectCount="0"/></Class></Request>)");
    for (const char* name : {"backup.txt", "collected.txt"})
        EXPECT_NE(reply.find(name), std::string::npos) << reply;

    link(folders + "/support/away", "/etc/outside/kept");
    EXPECT_EQ(list("Zorvant_USBElement").size(), 4u);
    const std::tuple<const char*, const char*, const char*> refused[] = {
        {"config/../..", "zorvant", "Wrong key property: ElmentType, must be FIRMWARE or CONFIG or FIRMWAREKEY"},
        {"configuration-of-this-switch", "a",
         "Wrong key property: ElmentType, must be FIRMWARE or CONFIG or FIRMWAREKEY"},
        {"config", "../support", "Failed to open file"},
        {"config", "..", "Failed to open file"},
        {"support", "away", "Failed to open file"},
    };
    for (const auto& [type, name, expected] : refused) {
        const auto asked = element(type, name);
        MOX_GetInstance(&session, wwn, asked.get());
        EXPECT_EQ(errorOf(*asked), expected) << name;
    }
}

TEST_F(UsbTest, ListsAllFilesButNoneOffTheDevice)
{
    std::filesystem::remove_all(tarix::path(folders));
    tarix::writeFile("/usb/usbstorage/a/large", "");
    std::filesystem::resize_file(tarix::path("/usb/usbstorage/a/large"), 5ull << 30);
    link("/usb/usbstorage/away", "/etc/outside");
    link("/usb/usbstorage/loop", "/usb/usbstorage");
    session.flags = MOX_SESSION_REST;
    EXPECT_EQ(column("Zorvant_USBFile", "Path"),
              (Texts{"/usb/usbstorage/a", "/usb/usbstorage/a", "/usb/usbstorage/loop"}));
    EXPECT_EQ(column("Zorvant_USBFile", "Name"), (Texts{"", "large", ""}));
    for (const int folder : {0, 2}) // a linked folder, too, has the size of its content
        EXPECT_EQ(integerOf(*list("Zorvant_USBFile").at(folder)->find("Size")), 0xffffffff);
}

TEST_F(UsbTest, DeletesEachElementOrSaysWhyNot)
{
    std::filesystem::remove_all(tarix::path(folders + "/firmwarekey"));
    link(folders + "/firmwarekey", "/etc/outside");
    const InstancePtr asked[] = {element("config", "none"), element("firmwarekey", "kept"),
                                 element("FIRMWARE", "v9.2.1"), element("other", "x"), element("config", "backup.txt")};
    MOX_Instance* elements[] = {asked[0].get(), asked[1].get(), asked[2].get(),
                                asked[3].get(), asked[4].get(), nullptr};
    const auto device = make("Zorvant_USBDevice");
    EXPECT_RESULT(MOX_DeleteAssociatedInstances(&session, wwn, device.get(), &contents, elements), MOX_SUCCESS, "");
    Texts errors;
    for (const auto& one : asked)
        errors.push_back(errorOf(*one));
    const char* failed = "unable to delete the usb entry.";
    EXPECT_EQ(errors, (Texts{failed, failed, "", "Wrong ElementType property", ""}));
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
        EXPECT_EQ(call("UsbOperation", make("Zorvant_UsbOperation", {{"Path", folder}, {"Name", name}})), expected);
    EXPECT_TRUE(exists("/etc/outside/kept") && exists(folders + "/firmware"));
    EXPECT_FALSE(exists(folders + "/config/backup.txt"));
    EXPECT_EQ(call("UsbOperation", make("Zorvant_UsbOperation", {{"Path", "/"}})),
              "Missing attribute: name in the input");
}

} // namespace
} // namespace mox::test
