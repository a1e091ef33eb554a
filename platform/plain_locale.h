// What the host process's locale must not change: numbers, dates and the case of letters in documents.
#pragma once

#include <clocale>

namespace mox {

// While it exists, the thread uses the "C" locale.
class PlainLocale {
public:
    PlainLocale() noexcept : hosts(uselocale(plain())) {}
    ~PlainLocale() { uselocale(hosts); }
    PlainLocale(const PlainLocale&) = delete;
    PlainLocale& operator=(const PlainLocale&) = delete;

    static locale_t plain() noexcept;

private:
    const locale_t hosts;
};

} // namespace mox
