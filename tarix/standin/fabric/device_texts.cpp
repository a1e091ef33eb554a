// The texts that the name server and the device management server use for codes.
#include <arpa/inet.h>

#include <cstdio>
#include <span>
#include <string>

#include "platform/big_endian.h"
#include "tarix/fdmi.h"
#include "tarix/name_server.h"
#include "tarix/standin/of_thread.h"

namespace {

struct Name {
    uint32_t value;
    const char* text;
};

constexpr Name fc4Names[] = {{0x05, "IPFC"}, {0x08, "FCP"}, {0x1b, "FICON"}, {0x20, "FC-CT"}, {0x28, "NVMe"}};
constexpr Name portTypes[] = {{1, "n-port"}, {2, "nl-port"}, {0x81, "f-port"}, {0x82, "fl-port"}, {0x84, "e-port"}};
constexpr Name natures[] = {{NS_PHYSICAL, "Physical"}, {NS_VIRTUAL, "Virtual"}, {NS_NPIV, "NPIV"}};
constexpr Name roles[] = {
    {NS_INITIATOR, "Initiator"}, {NS_TARGET, "Target"}, {NS_INITIATOR | NS_TARGET, "Initiator+Target"}};
constexpr Name registrations[] = {
    {1, "Fabric-Detected"}, {2, "N_Port-Detected"}, {3, "Fabric-Detected N_Port-Detected"}};
constexpr Name codes[] = {
    {FDMI_FAILED, "FDMI operation failed"},
    {FDMI_NO_MEMORY, "FDMI is out of memory"},
    {FDMI_NOT_REGISTERED, "No such entry in the FDMI database"},
    {FDMI_NO_ANSWER, "FDMI server does not answer"},
    {FDMI_CANNOT_OPEN, "FDMI data cannot be opened"},
    {FDMI_TRUNCATED, "FDMI data are truncated"},
    {FDMI_BAD_DATA, "FDMI data are invalid"},
    {FDMI_BAD_WWN, "Invalid WWN"},
};
constexpr int speedOfBit[] = {1, 2, 10, 4, 8, 16, 32, 20, 40, 128, 64}; // Gbit/s

const char* nameOf(std::span<const Name> names, uint32_t value, const char* otherwise)
{
    for (const Name& name : names)
        if (name.value == value)
            return name.text;
    return otherwise;
}

void append(std::string& list, const std::string& item, const char* separator = " ")
{
    list.append(list.empty() ? "" : separator).append(item);
}

void put(const std::string& value, char* text, int size)
{
    snprintf(text, size, "%s", value.c_str());
}

const char* kept(std::string value)
{
    struct Last {
        std::string value;
    };
    return (tarix::ofThread<Last>().value = std::move(value)).c_str();
}

bool hasType(const uint32_t types[8], uint32_t type)
{
    return types[type / 32] >> type % 32 & 1;
}

std::string fc4Text(const uint32_t types[8])
{
    std::string list;
    for (const Name& name : fc4Names)
        if (hasType(types, name.value))
            append(list, name.text);
    return list.empty() ? "none" : list;
}

std::string classList(uint32_t classes, const std::string& before)
{
    std::string list;
    for (int number = 0; number <= 3; number++)
        if (classes >> number & 1)
            append(list, before + "f123"[number], ",");
    return list;
}

} // namespace

void nsSymbToStrEx(const NsSymbolicName* name, char* text, int size)
{
    put(name->length ? std::string(name->text, name->length) : "NULL", text, size);
}

void nsFC4sToStrEx(const uint32_t types[8], char* text, int size)
{
    put(fc4Text(types), text, size);
}

void nsFC4FeaturesToStrREST(const uint32_t types[8], const uint32_t features[32], char* text, int size)
{
    std::string list;
    for (const auto& [type, name] : fc4Names) {
        const uint32_t bits = hasType(types, type) ? features[type / 8] >> type % 8 * 4 : 0;
        if (bits & 2)
            append(list, name + std::string("-Initiator"));
        if (bits & 1)
            append(list, name + std::string("-Target"));
    }
    put(list, text, size);
}

void nsCosToStrEx(uint32_t classes, char* text, int size)
{
    put(classList(classes, ""), text, size);
}

void nsPortTypeToStrEx(uint8_t portType, char* text, int size)
{
    put(portType == 1 ? "N" : portType == 2 ? "NL" : "U", text, size);
}

void nsIpAddrToStr(const uint8_t address[16], char* text, int size)
{
    const bool isIpv4 = std::all_of(address, address + 12, [](uint8_t byte) { return byte == 0; });
    inet_ntop(isIpv4 ? AF_INET : AF_INET6, address + (isIpv4 ? 12 : 0), text, size);
}

void nsDevTypeToStr(uint8_t deviceType, char* text, int size)
{
    snprintf(text, size, "%s %s", nameOf(natures, deviceType & NS_NATURE, "Unknown"),
             nameOf(roles, deviceType & ~NS_NATURE, "Unknown"));
}

void nsDevTypeHostOrTarget(uint8_t deviceType, char* text, int size)
{
    put(nameOf(roles, deviceType & ~NS_NATURE, "Unknown"), text, size);
}

void nsDevTypePhyOrVirtual(uint8_t deviceType, char* text, int size)
{
    put(nameOf(natures, deviceType & NS_NATURE, "Unknown"), text, size);
}

void nsSCRToStrEx(uint32_t registration, char* text, int size, int isKnownToBeNone)
{
    put(nameOf(registrations, registration, isKnownToBeNone ? "None" : "Unknown"), text, size);
}

void nsYesNoStr(int flag, char* text, int size)
{
    put(flag ? "Yes" : "No", text, size);
}

void nsLinkSpeedStrEx(uint32_t linkSpeed, char* text, int size)
{
    put(linkSpeed ? std::to_string(linkSpeed) + 'G' : "", text, size);
}

void nsPortPropertyToStrEx(uint32_t properties, char* text, int size)
{
    put(properties & 1 ? "SIM Port" : "", text, size);
}

int nsBwAndProtocolStr(uint32_t linkSpeed, int protocol, char* text, int size)
{
    return linkSpeed ? snprintf(text, size, "%u-%s", linkSpeed, protocol == NS_ETHERNET ? "ge" : "gfc") : -1;
}

const char* fdmi_printErrorDescription(int code)
{
    return nameOf(codes, code, "Unknown FDMI error");
}

const char* fdmi_Fc4TypeToStr(const uint8_t types[32], int)
{
    mox::RecordReader bytes(types, 32);
    uint32_t words[8];
    for (uint32_t& word : words)
        word = bytes.u32();
    return kept(fc4Text(words));
}

const char* fdmi_PortSpeedToStr(uint32_t speeds, int)
{
    std::string list;
    for (size_t bit = 0; bit < std::size(speedOfBit); bit++)
        if (speeds >> bit & 1)
            append(list, "speed-" + std::to_string(speedOfBit[bit]) + "-gfc");
    return kept(list);
}

const char* fdmi_PortSpeedIndexToProtocolString(int bit, int)
{
    return size_t(bit) < std::size(speedOfBit) ? kept(std::to_string(speedOfBit[bit]) + "-gfc") : "unknown";
}

const char* fdmi_PorttypeToStr(uint32_t portType, int)
{
    return nameOf(portTypes, portType, "unknown");
}

const char* fdmi_CosToStr(uint32_t classes, int)
{
    return kept(classList(classes, "class-"));
}

const char* fdmi_FSCAttrToStr(uint32_t value, int attribute, int)
{
    constexpr int portInfo = 0xf104;
    constexpr Name kinds[] = {{1, "Physical"}, {2, "NPIV"}, {3, "SR-IOV"}};
    if (attribute == portInfo)
        return nameOf(kinds, value, "Unknown");
    return value ? "Supported" : "Not Supported";
}
