// Zorvant_FdmiHBAInfo: the host bus adapters that have registered themselves.
#include "platform/switch/wwn.h"
#include "providers/fabric/fdmi/classes.h"
#include "providers/fabric/fdmi/fdmi.h"

namespace mox {
namespace {

std::string vendorInfoText(uint32_t info)
{
    return format("0x%08x", info);
}

FdmiValue asFlag(const FdmiAttribute& attribute)
{
    return attribute.bytes.empty() ? FdmiValue() : FdmiValue(uint32_t{attribute.bytes[0] != 0});
}

constexpr AttributeRule rules[] = {
    {0x0001, FDMIHBAINFO_NODEWWN, asWwn},
    {0x0002, FDMIHBAINFO_MANUFACTURER, asText},
    {0x0003, FDMIHBAINFO_SERIALNUMBER, asText},
    {0x0004, FDMIHBAINFO_MODELNUMBER, asText},
    {0x0005, FDMIHBAINFO_MODELDESCRIPTION, asText},
    {0x0006, FDMIHBAINFO_HARDWAREVERSION, asText},
    {0x0007, FDMIHBAINFO_DRIVERVERSION, asText},
    {0x0008, FDMIHBAINFO_OPTIONROMVERSION, asText},
    {0x0009, FDMIHBAINFO_FIRMWAREVERSION, asText},
    {0x000a, FDMIHBAINFO_OSNAME, asText},
    {0x000b, FDMIHBAINFO_MAXCTPAYLOADLEN, asNumber},
    {0x000c, FDMIHBAINFO_NODESYMBOLICNAME, asText},
    {0x000d, FDMIHBAINFO_VENDORINFO, asWords<vendorInfoText>},
    {0x000e, FDMIHBAINFO_NUMPORTS, asNumber},
    {0x000f, FDMIHBAINFO_FABRICNAME, asWwn},
    {0x0010, FDMIHBAINFO_BIOSVERSION, asText},
    {0x0011, FDMIHBAINFO_BIOSSTATE, asFlag},
    {0x0011, FDMIHBAINFO_BIOSSTATEV2, asFlag},
    {0x00e0, FDMIHBAINFO_VENDORID, asText},
};

uint32_t readHead(RecordReader& block, FdmiValues& values)
{
    values[FDMIHBAINFO_HBAID] = wwnText(block.wwn().data());
    values[FDMIHBAINFO_DOMAINID] = numberOrNone(block.u32());
    if (const int32_t count = block.i32(); count > 0) {
        std::vector<MapEntry> ports;
        for (auto port : block.records(sizeof(Wwn), count))
            ports.push_back({"wwn", wwnText(port.wwn().data())});
        values[FDMIHBAINFO_HBAPORTLIST] = std::move(ports);
    }
    return std::max(block.i32(), 0);
}

constexpr FdmiClass hbas{
    .name = "FdmiHbaInfo",
    .kind = FDMI_HBAS,
    .entryType = FDMI_HBA_ENTRY,
    .getBlock = fdmix_getHbaAttributes,
    .key = ZORVANT_FDMIHBAINFO_HBAID_ID,
    .keyMissing = "Missing hba-id attribute (key) in the request",
    .propertyCount = FDMIHBAINFO_INDEX_COUNT,
    .readHead = readHead,
    .rules = rules,
};

} // namespace

MOX_Result mox_GetFdmiHbaInfoInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getFdmiObject(hbas, session, instance);
}

MOX_Result mox_EnumerateFdmiHbaInfoInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    return enumerateFdmiObjects(hbas, session, id, targetWwn, out);
}

MOX_Result mox_ValidateFdmiHbaCache(MOX_Session*, const MOX_Token* token)
{
    return validateFdmiToken(token);
}

} // namespace mox
