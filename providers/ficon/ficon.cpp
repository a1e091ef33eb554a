#include "providers/ficon/ficon.h"

#include "platform/text/numbers.h"

namespace mox {
namespace {

constexpr int32_t controlDeviceBusy = 0xff1408;
constexpr size_t errorTextSize = 128;

struct MappedError {
    mox_obj_err_t record;
    bool ofProperty = true;
};

MappedError mapped(int32_t code, std::string_view prefix)
{
    const std::string start = prefix.empty() ? "" : std::string(prefix) + " - ";
    if (code != FICU_BUSY)
        return {ficonError(code, start + mox_ficon_get_error_str(code))};
    FicuAllegiance allegiance{};
    if (const int status = ficu_allegiance_get(&allegiance))
        return {mapped(status == FICU_BUSY ? FICU_NO_ALLEGIANCE : status, prefix).record, false};
    const long elapsed = static_cast<int32_t>(millisecondsSince(allegiance));
    const long seconds = elapsed / 1000;
    return {ficonError(controlDeviceBusy,
                       start + format("control device was in a busy state for %ld hours, %ld minutes and "
                                      "%ld.%03ld seconds.",
                                      seconds / 3600, seconds % 3600 / 60, seconds % 60, elapsed % 1000))};
}

void attach(const ObjectRequest& request, const MappedError& error, const MOX_PropertyDesc* property)
{
    // In a Get, an error that cannot be reported on the property belongs to the object.
    const int32_t opcode = property && request.opcode == MOX_OP_GET ? MOX_OP_NONE : request.opcode;
    if (error.ofProperty && property)
        addPropertyError(request.session, request.instance, *property, error.record);
    else
        addOperationError(request.session, request.instance, opcode, error.record);
}

} // namespace

std::string mox_ficon_get_error_str(int32_t code)
{
    return textFrom<errorTextSize>([&](char* text, int size) { ficu_error_tostring_r(code, text, size); });
}

void mox_ficon_mapError(const ObjectRequest& request, int32_t code, const MOX_PropertyDesc* property)
{
    if (code != 0)
        attach(request, mapped(code, {}), property);
}

void mox_cupAddError(const ObjectRequest& request, int32_t code, const MOX_PropertyDesc* property,
                     std::string_view prefix)
{
    if (code == 0)
        return;
    const auto error = mapped(code, prefix);
    if (error.record.platform.rc != controlDeviceBusy)
        addObjectError(request.session, request.instance, error.record);
    attach(request, error, property);
}

MOX_Result resultOfStop(int32_t code)
{
    return code == FICU_NO_MEMORY ? failure(MOX_NO_RESOURCES, "Cannot allocate memory") : success();
}

uint32_t millisecondsSince(const FicuAllegiance& allegiance)
{
    return timeBaseInMilliseconds() - allegiance.startTime;
}

Allocated<FicuResponse> newResponse(std::string_view withoutMemory)
{
    Allocated<FicuResponse> response(ficu_create_generic_api_response(sizeof(FicuResponse)));
    if (!response)
        fail(MOX_NO_RESOURCES, withoutMemory);
    return response;
}

std::string_view messageOf(const FicuResponse& response)
{
    return textOfField(response.text).substr(0, std::min<size_t>(response.length, errorTextSize - 1));
}

uint32_t requiredHex(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, const HexKey& key)
{
    const auto refuse = [&](int32_t code, const std::string& why) {
        request.refuse(code, format("%s value %s", key.name, why.c_str()));
    };
    const auto text = findText(request.instance, descriptor).value_or("");
    if (text.empty())
        refuse(MOX_MISSING_KEY, "must be provided");
    if (text.size() != key.digits + 2)
        refuse(MOX_INVALID_PARAMETER, key.wrongLength);
    if (!text.starts_with("0x") && !text.starts_with("0X"))
        refuse(MOX_INVALID_PARAMETER,
               format("must contain a leading 0x (i.e. 0x%.*s)", static_cast<int>(key.digits), "5A29"));
    const auto value = parseHex(text, HexPrefix::Required);
    if (!value)
        refuse(MOX_INVALID_PARAMETER, "must only contain hex characters");
    return *value;
}

} // namespace mox
