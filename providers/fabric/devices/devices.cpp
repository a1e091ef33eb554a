#include "providers/fabric/devices/devices.h"

#include "platform/text/words.h"
#include "tarix/fdmi.h"

namespace mox {

std::string symbolicNameText(const NsSymbolicName& name)
{
    auto text = wordsFor<525>(nsSymbToStrEx, &name);
    return matchesWord(text, "NULL", Match::LeadingAnyCase) ? "" : text;
}

std::optional<Wwn> parsePortWwn(std::string_view text)
{
    const auto wwn = parseWwn(text);
    return wwn && !mox_isWWNZero(wwn->data()) ? wwn : std::nullopt;
}

mox_obj_err_t badPortWwn(int32_t area)
{
    return platformError(-1, "Failed to parse port wwn", MOX_ERROR, area);
}

FdmiRecord readFdmiRecord(int (*read)(const uint8_t*, void*, int*), const uint8_t name[8])
{
    constexpr int attempts = 8; // the record can grow between two attempts
    constexpr int largest = 1 << 20;
    FdmiRecord record{FDMI_MORE_ROOM};
    int size = 200;
    for (int i = 0; i < attempts && record.status == FDMI_MORE_ROOM && size > 0 && size <= largest; ++i) {
        record.bytes.assign(size, '\0');
        record.status = read(name, record.bytes.data(), &size);
    }
    record.bytes.resize(std::min<size_t>(std::max(size, 0), record.bytes.size()));
    return record;
}

} // namespace mox
