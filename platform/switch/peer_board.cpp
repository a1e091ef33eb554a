#include "platform/switch/peer_board.h"

#include <arpa/inet.h>

#include "platform/allocated.h"
#include "platform/system/child.h"
#include "platform/text/numbers.h"
#include "tarix/ham.h"

namespace mox {

std::string peerAddress()
{
    char text[peerAddressSize] = "";
    return get_peer_ip_str(text) == 0 ? std::string(textOfField(text)) : "";
}

std::optional<int32_t> peerBoardModel()
{
    const auto peer = peerAddress();
    in_addr address;
    if (inet_pton(AF_INET, peer.c_str(), &address) != 1)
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
