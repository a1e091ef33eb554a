#include "platform/switch/peer_board.h"

#include <arpa/inet.h>

#include "platform/system/child.h"
#include "platform/text/numbers.h"
#include "tarix/ham.h"

namespace mox {

std::optional<int32_t> peerBoardModel()
{
    const char* peer = get_peer_ip_str();
    in_addr address;
    if (!peer || inet_pton(AF_INET, peer, &address) != 1)
        return std::nullopt;
    const auto answer = runChild({"/usr/bin/rsh", "-n", peer, "ROLE_ID=root", "/sbin/sin"},
                                 {.keepErrors = false, .timeLimit = std::chrono::seconds(5)});

    constexpr std::string_view mark = "SWBD";
    const std::string_view text = answer.output;
    for (size_t at = text.find(mark); at != text.npos; at = text.find(mark, at + 1)) {
        const auto rest = text.substr(at + mark.size());
        const size_t comma = rest.find(',');
        if (const auto model = parseNumber(rest.substr(0, comma), 0); model && comma != rest.npos)
            return model;
    }
    return std::nullopt;
}

} // namespace mox
