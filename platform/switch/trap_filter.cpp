#include "platform/switch/trap_filter.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "platform/log.h"
#include "platform/result.h"
#include "platform/text/comma_lists.h"

namespace mox {

namespace {

constexpr uint32_t fieldSize = 56;
constexpr char noPair[] = "0,0";

std::vector<std::string> pairsOf(const char* field)
{
    auto pairs = splitList({field, strnlen(field, fieldSize)}, ";");
    std::erase(pairs, noPair);
    return pairs;
}

} // namespace

int32_t MOXsnmpTrapFilterFlag(int32_t entry, char* text, uint32_t size, int32_t change, int32_t version)
{
    if (!text || size != fieldSize)
        return -1;
    const std::string pair = format("%d,%d", entry, version);
    auto pairs = pairsOf(text);
    if (change != TRAP_FILTER_ADD)
        std::erase(pairs, pair);
    else if (std::find(pairs.begin(), pairs.end(), pair) == pairs.end())
        pairs.push_back(pair);
    if (pairs.empty())
        pairs.emplace_back(noPair);

    const auto changed = joinList(pairs, ";") + ';';
    if (changed.size() >= fieldSize)
        return -1;
    memset(text, 0, fieldSize);
    changed.copy(text, fieldSize);
    MOX_LOG(Info, "%s", text);
    return 0;
}

} // namespace mox
