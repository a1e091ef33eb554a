// Checks of the support upload's hosts, texts, dates and times.
#include <chrono>
#include <cstdio>
#include <cctype>

#include <mox/platform.h>
#include <mox/support_upload.h>

#include "platform/allocated.h"
#include "platform/result.h"
#include "platform/text/addresses.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/mgmt/upload/upload.h"

using namespace mox;

namespace {

// The numbers are passed to and from callers by the two functions below, so existing rows must
// keep theirs.
constexpr Word<> protocols[] = {{"none", 0},   {"https", 1},   {"socks4", 2}, {"socks4a", 3},
                                {"socks5", 4}, {"socks5h", 5}, {"http", 6}};

// Besides giving the following day, the left column serves as the list of valid weekday names.
constexpr Word<const char*> nextDays[] = {{"Mon", "Tue"}, {"Tue", "Wed"}, {"Wed", "Thu"}, {"Thu", "Fri"},
                                          {"Fri", "Sat"}, {"Sat", "Sun"}, {"Sun", "Mon"}};

// The characters that a text may not contain, indexed by VQInputClass.
constexpr const char* forbiddenCharacters[] = {
    "*&^%$,#@!)(`~:;.<>/?|=-+_", "*&^%$,#@!)(`~:;.<>/?|=-+_ABCDFHIJKLMNOPQRSTUVWYZabcdfhijklmnopqrstuvwyz",
    "*&^%$,#@!)(`~;<>/?|=+",     ",)(:;<>",
    "*&^%$,#!)(`~:;<>/?|=+.@",
};

} // namespace

const char* vq_get_protocolname(int32_t index)
{
    return wordOfValue(protocols, index);
}

int32_t vq_is_valid_proxy_protocol(const char* name)
{
    // Null and unknown names give 0, the same as "none", so a caller cannot tell them apart by the
    // result.
    return name ? valueOfWord(protocols, name).value_or(0) : 0;
}

int32_t vq_is_valid_host(const char* text)
{
    // A text that is no IP address must begin with a letter to count as a host name. The cast is
    // needed because isalpha is undefined for negative values.
    return text && !hasControlCharacter(text) &&
           (mox_validate_ip(text) || (isalpha(static_cast<unsigned char>(*text)) && validateDNSName(text) == 0));
}

int32_t vq_validate_dns(const char* text)
{
    // The result runs opposite to that of vq_is_valid_host: 0 means a valid name here.
    return text ? validateDNSName(text) : -1;
}

int32_t vq_check_input_string(const char* text, int32_t inputClass)
{
    if (inputClass < 0 || inputClass >= std::ssize(forbiddenCharacters))
        return 0;
    if (!text || hasControlCharacter(text) || strpbrk(text, forbiddenCharacters[inputClass]))
        return -1;
    // 2147483647 passes and 2147483648 does not. strtoull returns its highest value on overflow,
    // so longer rows of digits are refused too.
    return inputClass == VQ_NUMBER && strtoull(text, nullptr, 10) > INT32_MAX ? -1 : 0;
}

int32_t vq_is_weekday(const char* text)
{
    return text && findWord(nextDays, text);
}

const char* vq_get_next_weekday(const char* text)
{
    return text ? valueOfWord(nextDays, text, Match::AnyCase).value_or(nullptr) : nullptr;
}

int32_t vq_is_valid_date(const char* text)
{
    if (vq_is_weekday(text))
        return 1;
    int month, day, year;
    // At most 9 digits are read for each number, so that none can overflow an int.
    if (!text || sscanf(text, "%9d/%9d/%9d", &month, &day, &year) != 3)
        return 0;
    if (month < 1 || month > 12 || day < 1 || day > 31 || year < 1970 || year > 9999)
        return 0;
    // The ranges are tested first because std::chrono keeps month and day in small types. ok()
    // then finds days that the month lacks: 2/29/2024 passes, 2/30/2024 does not.
    return (std::chrono::year(year) / month / day).ok();
}

int32_t vq_is_valid_cstime(const char* text, int32_t hoursBeyond23)
{
    const std::string_view time = text ? text : "";
    const size_t colon = time.find(':');
    if (time.size() < 4 || time.size() > 5 || colon == time.npos)
        return 0;
    const auto hour = parseNumber<uint16_t>(time.substr(0, colon));
    // With hoursBeyond23 at 0 the last hour is 23. With 1 it is 24, since 24 - 23 = 1. The length
    // test above admits "9:30" as well as "23:59".
    return hour && *hour - 23 <= hoursBeyond23 && parseNumber<uint16_t>(time.substr(colon + 1), 0, 59);
}

int32_t vq_check_date_params(VQConfig* config, uint32_t fields)
{
    if (!config)
        return -1;
    const auto date = textOfField(config->startDate);
    const auto* weekday = findWord(nextDays, date, Match::AnyCase);
    if (!(fields & (VQ_START_DATE | VQ_PERIOD)) || !weekday)
        return 0;
    // Replaces the caller's spelling by that of the table, so "mon" becomes "Mon". This happens
    // even if the period is then found wrong. A weekday goes only with a period of 7.
    copyText(config->startDate, weekday->word);
    return config->period == 7 ? 0 : -1;
}
