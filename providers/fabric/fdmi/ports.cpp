// Zorvant_FdmiPort: the ports that host bus adapters have registered.
#include <bit>

#include "core/kit/list_values.h"
#include "platform/log.h"
#include "platform/switch/wwn.h"
#include "platform/text/comma_lists.h"
#include "providers/fabric/fdmi/classes.h"
#include "providers/fabric/fdmi/fdmi.h"

namespace mox {
namespace {

FdmiValue listOrNone(const char* id, const std::vector<std::string>& texts)
{
    return texts.empty() ? FdmiValue() : FdmiValue(entriesNamed(id, texts));
}

FdmiValue asFc4Types(const FdmiAttribute& attribute)
{
    uint8_t types[32]{};
    std::ranges::copy(attribute.bytes.substr(0, sizeof types), types);
    return std::string(fdmi_Fc4TypeToStr(types, 0));
}

const char* speedText(uint32_t speeds)
{
    return fdmi_PortSpeedToStr(speeds, 0);
}

const char* protocolSpeedText(uint32_t speed)
{
    return speed ? fdmi_PortSpeedIndexToProtocolString(std::countr_zero(speed), 0) : "";
}

FdmiValue asProtocolSpeeds(const FdmiAttribute& attribute)
{
    std::vector<std::string> texts;
    for (uint32_t speeds = attribute.word().value_or(0); speeds; speeds &= speeds - 1)
        texts.emplace_back(protocolSpeedText(speeds));
    return listOrNone("supported-protocol-speed", texts);
}

const char* portTypeText(uint32_t type)
{
    return fdmi_PorttypeToStr(type, 0);
}

const char* classesText(uint32_t classes)
{
    return fdmi_CosToStr(classes, 0);
}

std::string stateText(uint32_t state)
{
    return format("0x%x", state);
}

std::string portIdText(uint32_t portId)
{
    return format("0x%06x", portId);
}

FdmiValue asGuid(const FdmiAttribute& attribute)
{
    std::string text = "0x";
    for (const unsigned char byte : attribute.bytes)
        text += format("%02x", byte);
    return text;
}

FdmiValue asStorageFeature(const FdmiAttribute& attribute)
{
    const auto word = attribute.word();
    return word ? FdmiValue(std::string(fdmi_FSCAttrToStr(*word, attribute.type, 0))) : FdmiValue();
}

FdmiValue asWwns(const FdmiAttribute& attribute)
{
    std::vector<std::string> texts;
    for (auto port : RecordReader(attribute.bytes).records(sizeof(Wwn)))
        texts.push_back(wwnText(port.wwn().data()));
    return listOrNone("wwns", texts);
}

// The number of nodes of the storage array; negative when it is not known.
int32_t nodeCount(const FdmiValues& values)
{
    const auto* count = std::get_if<uint32_t>(&values[FDMIPORT_VSASTORAGEARRAYNUMNODES]);
    return count ? static_cast<int32_t>(*count) : -1;
}

FdmiValue asNodes(const FdmiAttribute& attribute)
{
    const int32_t count = nodeCount(attribute.earlier);
    if (count < 0) {
        MOX_LOG(Info, "getFdmiPortAttributes: Error! storage-array-num-nodes uninitialized. Unable to allocate "
                      "storage-array-nodes");
        return attribute.earlier[FDMIPORT_VSASTORAGEARRAYNODES];
    }
    auto names = splitList(std::get<std::string>(asText(attribute)), " ");
    names.resize(std::min<size_t>(names.size(), count));
    return listOrNone("nodes", names);
}

constexpr AttributeRule rules[] = {
    {0x0001, FDMIPORT_FC4TYPES, asFc4Types},
    {0x0002, FDMIPORT_SUPPORTEDPORTSPEEDS, asWords<speedText>},
    {0x0002, FDMIPORT_SUPPORTEDPROTOCOLSPEEDS, asProtocolSpeeds},
    {0x0003, FDMIPORT_PORTSPEED, asWords<speedText>},
    {0x0003, FDMIPORT_CURRENTPROTOCOLSPEED, asWords<protocolSpeedText>},
    {0x0004, FDMIPORT_MAXFRAMESIZE, asNumber},
    {0x0005, FDMIPORT_DEVICENAME, asText},
    {0x0006, FDMIPORT_HOSTNAME, asText},
    {0x0007, FDMIPORT_NODEWWN, asWwn},
    {0x0009, FDMIPORT_PORTSYMBOLICNAME, asText},
    {0x000a, FDMIPORT_PORTTYPE, asWords<portTypeText>},
    {0x000b, FDMIPORT_CLASSOFSERVICE, asWords<classesText>},
    {0x000c, FDMIPORT_FABRICNAME, asWwn},
    {0x000d, FDMIPORT_FC4ACTIVETYPE, asFc4Types},
    {0x0101, FDMIPORT_PORTSTATE, asWords<stateText>},
    {0x0102, FDMIPORT_DISCOVEREDPORTS, asNumber},
    {0x0103, FDMIPORT_PORTID, asWords<portIdText>},
    {0xf047, FDMIPORT_VSAENDTOENDVERSION, asText},
    {0xf100, FDMIPORT_VSASERVICECATEGORY, asText},
    {0xf101, FDMIPORT_VSAGUID, asGuid},
    {0xf102, FDMIPORT_VSAVERSION, asText},
    {0xf103, FDMIPORT_VSAPRODUCTNAME, asText},
    {0xf104, FDMIPORT_VSAPORTINFO, asStorageFeature},
    {0xf105, FDMIPORT_VSAQOSSUPPORT, asStorageFeature},
    {0xf106, FDMIPORT_VSASECURITYSUPPORT, asStorageFeature},
    {0xf107, FDMIPORT_VSACONNECTEDPORTS, asWwns},
    {0xf108, FDMIPORT_VSASTORAGEARRAYFAMILY, asText},
    {0xf109, FDMIPORT_VSASTORAGEARRAYNAME, asText},
    {0xf10a, FDMIPORT_VSASTORAGEARRAYSYSTEMMODEL, asText},
    {0xf10b, FDMIPORT_VSASTORAGEARRAYOS, asText},
    {0xf10c, FDMIPORT_VSASTORAGEARRAYNUMNODES, asNumber},
    {0xf10d, FDMIPORT_VSASTORAGEARRAYNODES, asNodes},
};

uint32_t readHead(RecordReader& block, FdmiValues& values)
{
    values[FDMIPORT_HBAID] = wwnText(block.wwn().data());
    values[FDMIPORT_DOMAINID] = numberOrNone(block.u32());
    values[FDMIPORT_PORTWWN] = wwnText(block.wwn().data());
    return block.u32();
}

bool nodesHaveCount(const FdmiValues& values)
{
    return nodeCount(values) >= 0 || std::holds_alternative<std::monostate>(values[FDMIPORT_VSASTORAGEARRAYNODES]);
}

constexpr FdmiClass ports{
    .name = "FdmiPort",
    .kind = FDMI_PORTS,
    .entryType = FDMI_PORT_ENTRY,
    .getBlock = fdmix_getPortAttributes,
    .key = ZORVANT_FDMIPORT_PORTWWN_ID,
    .keyMissing = "Missing port-name attribute (key) in the request",
    .propertyCount = FDMIPORT_INDEX_COUNT,
    .readHead = readHead,
    .rules = rules,
    .isConsistent = nodesHaveCount,
};

} // namespace

MOX_Result mox_GetFdmiPortInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getFdmiObject(ports, session, instance);
}

MOX_Result mox_EnumerateFdmiPortInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                          MOX_InstanceList* out)
{
    return enumerateFdmiObjects(ports, session, id, targetWwn, out);
}

MOX_Result mox_ValidateFdmiPortCache(MOX_Session*, const MOX_Token* token)
{
    return validateFdmiToken(token);
}

} // namespace mox
