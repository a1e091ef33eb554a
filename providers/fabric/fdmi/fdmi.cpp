#include "providers/fabric/fdmi/fdmi.h"

#include <fcntl.h>
#include <sys/time.h>
#include <unistd.h>

#include "platform/log.h"
#include "platform/switch/wwn.h"
#include "platform/system/files.h"
#include "platform/text/values.h"

namespace mox {
namespace {

constexpr size_t stampSize = 8;
constexpr int plainMode = 1, restMode = 3;

// Thrown to stop reading a dump or a block.
struct FdmiFailure {
    int code;         // FdmiCode
    const char* what; // a text for the log
    int result = 0;   // the result of the call that failed
};

mox_obj_err_t errorOf(const FdmiClass& kind, const FdmiFailure& failure)
{
    MOX_LOG(Debug, "%s: Error! %s, code %d, rc %d", kind.name, failure.what, failure.code, failure.result);
    std::string text = fdmi_printErrorDescription(failure.code);
    if (failure.code == FDMI_NO_ANSWER)
        text += format(", rc %d", failure.result);
    return platformError(-(failure.code ? failure.code : FDMI_FAILED), text, MOX_ERROR, MOX_AREA_FDMI);
}

FdmiValues decode(const FdmiClass& kind, std::string_view bytes)
{
    FdmiValues values(kind.propertyCount);
    RecordReader block(bytes);
    const uint32_t count = kind.readHead(block, values);
    const bool isWhole = forEachAttribute(block, count, [&](uint16_t type, std::string_view value) {
        for (const auto& rule : kind.rules)
            if (rule.type == type)
                values[rule.index] = rule.decode({type, value, values});
    });
    if (!isWhole)
        throw FdmiFailure{FDMI_TRUNCATED, "Block truncated"};
    if (kind.isConsistent && !kind.isConsistent(values))
        throw FdmiFailure{FDMI_FAILED, "Attributes contradict each other"};
    return values;
}

void fill(MOX_Instance& object, const FdmiValues& values)
{
    for (const auto& property : object.properties) {
        const auto index = static_cast<size_t>(property->id->index);
        if (index >= values.size())
            continue;
        if (const auto* text = std::get_if<std::string>(&values[index]))
            setText(*property, *text);
        else if (const auto* number = std::get_if<uint32_t>(&values[index]))
            setInteger(*property, *number);
        else if (const auto* list = std::get_if<std::vector<MapEntry>>(&values[index]))
            setMaps(*property, *list);
        else
            property->unsupported = 1;
    }
}

// A file with all blocks of one kind. The platform writes it for this request, and it is removed afterwards.
class Dump {
public:
    Dump(const MOX_Session& session, FdmiKind kind)
    {
        timeval now{};
        gettimeofday(&now, nullptr);
        char name[50]{};
        int length = sizeof name;
        int status = 0;
        const int result = fdmix_getBulkFdmiInfo(name, &length, static_cast<int>(now.tv_usec), kind,
                                                 isRestSession(session) ? restMode : plainMode, &status);
        if (result != 0 || length == 0)
            throw FdmiFailure{status, "getBulkFdmiInfo() failed", result};
        path.assign(name, strnlen(name, sizeof name));
        const int descriptor = openFile(path, O_RDONLY);
        file = descriptor < 0 ? nullptr : fdopen(descriptor, "r");
        if (!file) {
            if (descriptor >= 0)
                close(descriptor);
            removeFile(path); // the platform writes a new one for each request
            throw FdmiFailure{FDMI_CANNOT_OPEN, "Failed to open file"};
        }
    }
    ~Dump()
    {
        fclose(file);
        removeFile(path);
    }
    Dump(const Dump&) = delete;
    Dump& operator=(const Dump&) = delete;

    // Reads the next bytes of the file. They are valid until the next call.
    std::string_view read(size_t size, const char* truncated)
    {
        buffer.resize(size);
        if (fread(buffer.data(), 1, size, file) != size)
            throw FdmiFailure{FDMI_TRUNCATED, truncated};
        consumed += size;
        return buffer;
    }

    std::string_view nextBlock(FdmiEntryType type)
    {
        constexpr int headerSize = 4;
        if (RecordReader(read(2, "File truncated. Can't read entry type")).u16() != type)
            throw FdmiFailure{FDMI_BAD_DATA, "Entry type invalid"};
        const int size = RecordReader(read(2, "File truncated. Can't read block size")).i16();
        if (size < headerSize)
            throw FdmiFailure{FDMI_TRUNCATED, "Block size invalid"};
        return read(size - headerSize, "File truncated. Can't read FDMI HBA block");
    }

    int64_t consumed = 0;

private:
    std::string path;
    FILE* file;
    std::string buffer;
};

MOX_Result writeRows(const FdmiClass& kind, MOX_Session* session, const MOX_ClassId& id, const uint8_t* targetWwn,
                     MOX_InstanceList* out)
{
    constexpr int32_t headerSize = 16;
    Dump dump(*session, kind.kind);
    const int32_t count = RecordReader(dump.read(4, "File truncated. Can't read number of entries")).i32();
    RowWriter rows(session, targetWwn, id, out);
    if (count == 0) {
        MOX_LOG(Debug, "%s: No entries in FDMI database", kind.name);
        rows.finish();
        return success();
    }
    const int32_t total = RecordReader(dump.read(4, "File truncated. Can't read total length")).i32();
    if (total < headerSize)
        throw FdmiFailure{FDMI_BAD_DATA, "Invalid data. Total length is too small"};
    const std::string stamp(dump.read(stampSize, "File truncated. Can't read timestamp"));
    for (int32_t i = 0; i < count && dump.consumed <= total; ++i) {
        const auto values = decode(kind, dump.nextBlock(kind.entryType));
        fill(rows.next(), values);
        rows.write();
    }
    rows.finish();
    return mox_setToken(0, stamp.data(), stampSize);
}

std::string blockOf(const FdmiClass& kind, std::string_view key)
{
    const auto name = parseWwn(key);
    if (!name || (*name)[0] == 0)
        throw FdmiFailure{FDMI_BAD_WWN, "Key format is invalid"};
    int length = std::max(ipc_max_msg_size(0), 0);
    std::string block(length, '\0');
    int status = 0;
    const int result = kind.getBlock(name->data(), restMode, block.data(), &length, &status);
    if (result != 0 || length <= 0)
        throw FdmiFailure{status, "Attributes could not be read", result};
    block.resize(std::min<size_t>(length, block.size()));
    return block;
}

} // namespace

std::optional<uint32_t> FdmiAttribute::word() const
{
    return bytes.size() < sizeof(uint32_t) ? std::nullopt : std::optional(RecordReader(bytes).u32());
}

FdmiValue asText(const FdmiAttribute& attribute)
{
    return mox_replaceNonPrintableChar(attribute.bytes.substr(0, attribute.bytes.find('\0')));
}

FdmiValue numberOrNone(uint32_t number)
{
    return number == UINT32_MAX ? FdmiValue() : FdmiValue(number);
}

FdmiValue asNumber(const FdmiAttribute& attribute)
{
    return numberOrNone(attribute.word().value_or(UINT32_MAX));
}

FdmiValue asWwn(const FdmiAttribute& attribute)
{
    if (attribute.bytes.size() < sizeof(Wwn))
        return {};
    return wwnText(RecordReader(attribute.bytes).wwn().data());
}

MOX_Result getFdmiObject(const FdmiClass& kind, MOX_Session* session, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    try {
        fill(*instance, decode(kind, blockOf(kind, request.requiredText(kind.key, kind.keyMissing))));
    } catch (const FdmiFailure& failure) {
        request.reportOperation(errorOf(kind, failure));
    }
    return success();
}

MOX_Result enumerateFdmiObjects(const FdmiClass& kind, MOX_Session* session, const MOX_ClassId* id,
                                const uint8_t* targetWwn, MOX_InstanceList* out)
{
    try {
        return writeRows(kind, session, *id, targetWwn, out);
    } catch (const FdmiFailure& failure) {
        const auto error = errorOf(kind, failure);
        return mox_AddEnumerateError(session, targetWwn, id, out, MOX_OP_ENUMERATE_INSTANCES, &error);
    }
}

MOX_Result validateFdmiToken(const MOX_Token* token)
{
    return token && fdmix_validateCache(token->value) == 0 ? success() : failure(MOX_STALE_TOKEN);
}

} // namespace mox
