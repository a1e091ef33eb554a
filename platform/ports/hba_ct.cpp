#include "platform/ports/hba_ct.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include <mox/platform.h>
#include <mox/plugin_kit/switch.h>

#include "platform/big_endian.h"
#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/system/files.h"
#include "tarix/fabric.h"

namespace mox {
namespace {

// The key that the management agents of the HBAs check: 20 bytes, which the administrator of the fabric sets.
constexpr char signingKeyFile[] = "/etc/tarix/hba_ct_key";

// Offsets in the header of a signed request and of its reply.
constexpr size_t headerLength = 88;
constexpr size_t commandPlace = 8;
constexpr size_t reasonPlace = 13;
constexpr size_t sequencePlace = 20;
constexpr size_t signaturePlace = 40;

constexpr int vendor = 0xe0;

std::array<std::atomic<uint32_t>, logicalSwitchLimit> sequenceNumbers;

void fillHeader(uint8_t* header, uint16_t command)
{
    constexpr uint8_t revision = 3, vendorService = 0xfa, subtype = 0x20, hasLongerHeader = 0x20;
    RecordWriter fields(headerLength);
    fields.u8(revision).at(4).u8(vendorService).u8(subtype).u8(hasLongerHeader);
    fields.at(commandPlace).u16(command).at(sequencePlace).u32(++sequenceNumbers[getMySwitch()]);
    std::ranges::copy(fields.str(), header);
}

// Signs the header, whose signature field is still zero, and the payload.
bool sign(CtUnit& unit)
{
    auto key = readFile(signingKeyFile);
    if (!key || key->size() != sizeof(Sha1Digest)) {
        MOX_LOG(Important, "%s holds no signing key", signingKeyFile);
        return false;
    }
    const auto signature = HmacSha1({unit.header, headerLength + unit.payloadLength},
                                    {reinterpret_cast<const uint8_t*>(key->data()), key->size()});
    explicit_bzero(key->data(), key->size());
    if (signature)
        std::copy(signature->begin(), signature->end(), unit.header + signaturePlace);
    return signature.has_value();
}

HbaAnswer judge(int32_t status, CtUnitPtr reply)
{
    constexpr int accepted = 0x8002;
    if (status < 0 || !reply || reply->headerLength < static_cast<int32_t>(reasonPlace + 2))
        return {MOX_NOT_FOUND, nullptr};
    RecordReader header(reply->header, reply->headerLength);
    if (header.at(commandPlace).u16() == accepted)
        return {status, std::move(reply)};
    const int32_t reason = header.at(reasonPlace).u8(), explanation = header.u8();
    const int32_t refusal = reason << 16 | explanation;
    return {refusal ? refusal : MOX_NOT_FOUND, nullptr};
}

// Returns 0, or the platform's status; the value is then unchanged.
int queryCapability(int domain, int command, int item, int option, int32_t& value)
{
    int32_t answer = 0;
    int length = sizeof answer;
    const int status = essQueryVendUniqCap(domain, vendor, command, item, &answer, &length, option);
    if (status == 0)
        value = answer;
    return status;
}

} // namespace

std::optional<Sha1Digest> HmacSha1(std::span<const uint8_t> data, std::span<const uint8_t> key)
{
    char digest[] = "SHA1";
    const OSSL_PARAM parameters[] = {OSSL_PARAM_construct_utf8_string(OSSL_MAC_PARAM_DIGEST, digest, 0),
                                     OSSL_PARAM_construct_end()};
    const std::unique_ptr<EVP_MAC, decltype(&EVP_MAC_free)> mac(EVP_MAC_fetch(nullptr, "HMAC", nullptr), EVP_MAC_free);
    const std::unique_ptr<EVP_MAC_CTX, decltype(&EVP_MAC_CTX_free)> context(mac ? EVP_MAC_CTX_new(mac.get()) : nullptr,
                                                                            EVP_MAC_CTX_free);
    Sha1Digest out;
    size_t length = 0;
    if (context && EVP_MAC_init(context.get(), key.data(), key.size(), parameters) &&
        EVP_MAC_update(context.get(), data.data(), data.size()) &&
        EVP_MAC_final(context.get(), out.data(), &length, out.size()))
        return out;
    MOX_LOG(Important, "Checksum failure");
    return std::nullopt;
}

HbaAnswer mox_HBASendCT(const uint8_t portWwn[8], uint16_t command, std::span<const uint8_t> payload,
                        uint32_t timeLimit)
{
    const int portId = nsWwnToId(portWwn);
    if (portId == -1)
        return {MOX_INVALID_PARAMETER, nullptr};
    const CtUnitPtr request(ct_malloc(static_cast<int32_t>(headerLength + payload.size())));
    if (!request)
        return {MOX_NO_RESOURCES, nullptr};

    const auto* record = switchRecord();
    request->destination = portId;
    request->source = record ? fabGetElementID(record, record->domain) : 0;
    request->frameType = 3;
    request->headerLength = headerLength;
    request->payloadLength = static_cast<int32_t>(payload.size());
    request->payload = request->header + headerLength;
    fillHeader(request->header, command);
    std::copy(payload.begin(), payload.end(), request->payload);
    if (!sign(*request))
        return {MOX_NO_RESOURCES, nullptr};

    CtUnit* reply = nullptr;
    const int status = ctCommand(request.get(), &reply, timeLimit);
    return judge(status, CtUnitPtr(reply));
}

} // namespace mox

int32_t MOX_GetRemoteCapability(int32_t domain, int32_t option)
{
    constexpr int noSuchCapability = -1002;
    int32_t value = 0;
    const int status = mox::queryCapability(domain, 40, 10, option, value);
    return status == 0 ? value : status == noSuchCapability ? 0 : -1;
}

int32_t MOX_essGetIsFeatureSupported(uint8_t domain, uint32_t mask, int32_t option)
{
    int32_t features = 0;
    const int status = mox::queryCapability(domain, 48, 41, option, features);
    MOX_LOG(Notice, "domainid:%d, mode:%x, rc:%d, fab_misc:%x", domain, mask, status, features);
    return status == 0 && (static_cast<uint32_t>(features) & mask) ? 4 : 0;
}
