#include "providers/logging/logs/records.h"

#include "platform/text/values.h"
#include "tarix/optional.h"

namespace mox::logging {

namespace {

constexpr int severitySize = 10;
constexpr int messageSize = 384;
constexpr int timestampSize = 29;
constexpr int entitySize = 128;

template <int size>
std::optional<std::string> printed(auto print, std::string_view record, auto... options)
{
    char text[size + 1]{};
    if (print(record.data(), text, size, options...) < 0)
        return std::nullopt;
    return std::string(textOfField(text));
}

} // namespace

std::string LogRecord::time() const
{
    return mox_TimeToRFC3339(static_cast<int32_t>(word(ras_record::time)));
}

std::optional<std::string> LogRecord::severity() const
{
    const auto name = printed<severitySize>(raslogm_printSeverity, bytes);
    return name ? std::optional(strToLowerCase(*name)) : std::nullopt;
}

std::optional<std::string> LogRecord::message() const
{
    return printed<messageSize>(raslogm_msg2str, bytes);
}

std::optional<std::string> LogRecord::timestamp() const
{
    return printed<timestampSize>(raslogm_printTimestamp, bytes, 1);
}

std::optional<std::string> LogRecord::localTimestamp() const
{
    return printed<timestampSize>(raslogm_printLocalTimestamp, bytes);
}

std::optional<std::string> LogRecord::entity() const
{
    const uint32_t id = word(ras_record::entity);
    if (id == 0 || !raslogm_oid2str)
        return std::nullopt;
    char name[entitySize + 1] = "";
    if (const int status = raslogm_oid2str(id, name, entitySize)) {
        traceText(format("%s oid=0x%x err=%d\n", "RLS_GET_OID_STR", id, status));
        return std::nullopt;
    }
    traceText(format("%s oid=0x%x attr=%s\n", "RLS_GET_OID_STR", id, name));
    return name;
}

std::vector<LogRecord> LogBuffer::records(size_t recordSize, size_t lead) const
{
    RecordReader reader(block.get(), size);
    const uint32_t count = reader.u32();
    std::vector<LogRecord> found;
    for (auto& record : reader.records(lead + recordSize, count))
        found.emplace_back(record.skip(lead).bytes(recordSize));
    return found;
}

bool beginRows(std::optional<RowWriter>& rows, MOX_Session* session, const MOX_ClassId& id, const uint8_t* targetWwn,
               MOX_InstanceList* out)
try {
    rows.emplace(session, targetWwn, id, out);
    return true;
} catch (const Failure&) {
    return false;
}

void setTextIfAny(MOX_Property& property, const std::optional<std::string>& text)
{
    if (text && !text->empty())
        setText(property, *text);
    else
        property.unsupported = 1;
}

} // namespace mox::logging
