// What the classes of logged-in devices share.
#pragma once

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "tarix/name_server.h"

namespace mox {

// Describes a field with one of the name server's own functions.
template <size_t size, typename Field>
std::string wordsFor(void (*write)(Field, char*, int), std::type_identity_t<Field> field)
{
    return textFrom<size>([&](char* text, int room) { write(field, text, room); });
}

std::string symbolicNameText(const NsSymbolicName&); // empty when there is no name

// Reads a port WWN. Malformed texts and the zero WWN give no value.
std::optional<Wwn> parsePortWwn(std::string_view);
mox_obj_err_t badPortWwn(int32_t area);

// A record of the device management server, however long it is.
struct FdmiRecord {
    int status;
    std::string bytes;
};
FdmiRecord readFdmiRecord(int (*read)(const uint8_t*, void*, int*), const uint8_t name[8]);

} // namespace mox
