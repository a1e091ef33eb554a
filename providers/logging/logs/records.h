// The records of the error and audit logs, and the buffer that a log is read into.
#pragma once

#include "platform/allocated.h"
#include "platform/big_endian.h"
#include "providers/logging/log_administration.h"
#include "tarix/logs.h"

namespace mox::logging {

constexpr char noCatalogue[] = "Failed to initialize Raslogm Library";

class LogRecord {
public:
    explicit LogRecord(std::string_view bytes) : bytes(bytes) {}

    uint8_t byte(size_t offset) const { return RecordReader(bytes).at(offset).u8(); }
    uint32_t word(size_t offset) const { return RecordReader(bytes).at(offset).u32(); }
    std::string text(ras_record::Text field, size_t longest = std::string::npos) const
    {
        return RecordReader(bytes).at(field.offset).text(std::min(field.width, longest));
    }

    std::string messageId() const { return text(ras_record::messageId, 9); }
    std::string time() const; // RFC 3339; empty on failure

    // Texts that the platform makes from the record. Each is nothing if the platform fails.
    std::optional<std::string> severity() const;
    std::optional<std::string> message() const;
    std::optional<std::string> timestamp() const;
    std::optional<std::string> localTimestamp() const;
    std::optional<std::string> entity() const; // the object that the event is about; nothing if there is none

private:
    std::string_view bytes;
};

// The buffer into which the platform writes a log. It starts out zeroed, and pages that stay unused take no memory.
class LogBuffer {
public:
    explicit LogBuffer(size_t size) : block(static_cast<char*>(calloc(1, size))), size(size) {}

    void* data() const { return block.get(); } // NULL if there was no memory for it

    // Returns as many records as the count at the start says, but not more than the buffer holds.
    std::vector<LogRecord> records(size_t recordSize, size_t lead = 0) const;

private:
    Allocated<char> block;
    size_t size;
};

// Begins the reply of an enumeration. Returns false if that fails.
bool beginRows(std::optional<RowWriter>&, MOX_Session*, const MOX_ClassId&, const uint8_t* targetWwn,
               MOX_InstanceList* out);

// Sets the text, or marks the property as unsupported if there is none.
void setTextIfAny(MOX_Property&, const std::optional<std::string>&);

} // namespace mox::logging
