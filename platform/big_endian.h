// Reads and writes records that leave the process: big-endian fields at fixed offsets in a string of bytes.
// This header needs nothing else of the library, so both ends of a message can use it.
//
//   RecordWriter request(44);                      RecordReader reply(bytes);
//   request.u32(command).text(name, 32);           const auto count = reply.u32();
//   request.at(40).u16(port);                      for (auto entry : reply.at(8).records(64, count))
//                                                      use(entry.wwn(), entry.at(12).text(32));
#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include <arpa/inet.h>

namespace mox {

// Converts a number between this processor's byte order and big-endian, in either direction.
template <std::integral Number>
Number swapOrder(Number number)
{
    static_assert(sizeof number == 4);
    return static_cast<Number>(htonl(static_cast<uint32_t>(number)));
}

// Reads bytes that belong to somebody else. A field that goes beyond their end reads as 0 or empty, and from then on
// ok() is false. So read everything first, then check once.
class RecordReader {
public:
    explicit RecordReader(std::string_view bytes) : data(bytes) {}
    RecordReader(const void* bytes, size_t size) : data(static_cast<const char*>(bytes), bytes ? size : 0) {}
    explicit RecordReader(std::string&&) = delete;

    bool ok() const { return !overrun; }
    size_t size() const { return data.size(); }
    size_t left() const { return data.size() - place; }

    // Set the offset of the next field: at() counts from the start of the record, skip() from the current offset.
    RecordReader& at(size_t offset)
    {
        place = 0;
        return skip(offset);
    }
    RecordReader& skip(size_t count)
    {
        bytes(count);
        return *this;
    }

    uint8_t u8() { return static_cast<uint8_t>(number(1)); }
    uint16_t u16() { return static_cast<uint16_t>(number(2)); }
    uint32_t u24() { return static_cast<uint32_t>(number(3)); }
    uint32_t u32() { return static_cast<uint32_t>(number(4)); }
    uint64_t u64() { return number(8); }
    int16_t i16() { return static_cast<int16_t>(number(2)); }
    int32_t i32() { return static_cast<int32_t>(number(4)); }

    std::string_view bytes(size_t count)
    {
        const bool isThere = count <= left();
        const auto field = isThere ? data.substr(place, count) : std::string_view();
        place = isThere ? place + count : data.size();
        overrun |= !isThere;
        return field;
    }

    // Reads a field of this width. Its text ends at the first NUL, or with the field.
    std::string text(size_t width)
    {
        const auto field = bytes(width);
        return std::string(field.substr(0, field.find('\0')));
    }

    std::array<uint8_t, 8> wwn()
    {
        std::array<uint8_t, 8> name{};
        std::ranges::copy(bytes(name.size()), name.begin());
        return name;
    }

    // Returns a record within this one. It has offsets and an ok() of its own.
    RecordReader record(size_t size) { return RecordReader(bytes(size)); }

    // Returns all whole records that are left.
    std::vector<RecordReader> records(size_t size) { return records(size, size ? left() / size : 0); }

    // Returns as many records as a count in the message says. If there are fewer, returns those, and ok() is false.
    std::vector<RecordReader> records(size_t size, size_t count)
    {
        std::vector<RecordReader> found;
        while (found.size() < count && size > 0 && size <= left())
            found.push_back(record(size));
        overrun |= found.size() < count;
        return found;
    }

private:
    uint64_t number(size_t width)
    {
        uint64_t value = 0;
        for (const char byte : bytes(width))
            value = value << 8 | static_cast<uint8_t>(byte);
        return value;
    }

    std::string_view data;
    size_t place = 0;
    bool overrun = false;
};

// Fields that are not written are 0. A field that does not fit is left out, not cut, and from then on ok() is false.
class RecordWriter {
public:
    RecordWriter() = default; // grows with its fields
    explicit RecordWriter(size_t size) : data(size, '\0'), limit(size) {}

    bool ok() const { return !overrun; }
    size_t size() const { return data.size(); }
    const std::string& str() const { return data; }

    // Set the offset of the next field: at() counts from the start of the record, skip() from the current offset.
    RecordWriter& at(size_t offset)
    {
        place = 0;
        return skip(offset);
    }
    RecordWriter& skip(size_t count)
    {
        advance(count);
        return *this;
    }

    RecordWriter& u8(uint8_t value) { return number(value, 1); }
    RecordWriter& u16(uint16_t value) { return number(value, 2); }
    RecordWriter& u24(uint32_t value) { return number(value, 3); }
    RecordWriter& u32(uint32_t value) { return number(value, 4); }
    RecordWriter& u64(uint64_t value) { return number(value, 8); }
    RecordWriter& i16(int16_t value) { return u16(static_cast<uint16_t>(value)); }
    RecordWriter& i32(int32_t value) { return u32(static_cast<uint32_t>(value)); }

    RecordWriter& bytes(std::string_view field) { return padded(field, field.size()); }
    RecordWriter& wwn(const uint8_t name[8]) { return bytes({reinterpret_cast<const char*>(name), 8}); }
    RecordWriter& wwn(const std::array<uint8_t, 8>& name) { return wwn(name.data()); }

    RecordWriter& record(const RecordWriter& inner)
    {
        overrun |= inner.overrun;
        return bytes(inner.data);
    }

    // Writes a text and its NUL into a field of this width.
    RecordWriter& text(std::string_view text, size_t width)
    {
        const bool fits = text.size() < width && text.find('\0') == text.npos;
        overrun |= !fits;
        return padded(fits ? text : "", width);
    }

    // Writes a field that the content may fill completely, without a NUL.
    RecordWriter& padded(std::string_view content, size_t width)
    {
        const size_t start = place;
        if (advance(width) && content.size() <= width)
            std::fill_n(std::ranges::copy(content, data.data() + start).out, width - content.size(), '\0');
        else
            overrun = true;
        return *this;
    }

private:
    bool advance(size_t count)
    {
        if (count > limit - place) {
            overrun = true;
            place = limit;
            return false;
        }
        place += count;
        data.resize(std::max(data.size(), place));
        return true;
    }

    RecordWriter& number(uint64_t value, size_t width)
    {
        char field[8];
        for (size_t i = width; i-- > 0; value >>= 8)
            field[i] = static_cast<char>(value);
        return bytes({field, width});
    }

    std::string data;
    size_t limit = INT32_MAX; // lengths of messages are 32-bit numbers
    size_t place = 0;
    bool overrun = false;
};

} // namespace mox
