#include "platform/ports/hba_ct.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>

#include <algorithm>
#include <atomic>
#include <cstring>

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
    if (!request || !request->frameHeader)
        return {MOX_NO_RESOURCES, nullptr};

    const auto* record = switchRecord();
    const uint32_t source = record ? fabGetElementID(record, record->domain) : 0;
    std::ranges::copy(RecordWriter().u24(portId).skip(1).u24(source).str(), request->frameHeader + 1);
    request->frameType = CtUnit::TO_HBA;
    request->headerLength += headerLength;
    request->payload = request->header + headerLength;
    request->payloadLength = static_cast<int32_t>(payload.size());
    fillHeader(request->header, command);
    std::copy(payload.begin(), payload.end(), request->payload);
    if (!sign(*request))
        return {MOX_NO_RESOURCES, nullptr};

    CtUnit* reply = nullptr;
    const int status = ctCommand(request.get(), &reply, timeLimit);
    return judge(status, CtUnitPtr(reply));
}

} // namespace mox
