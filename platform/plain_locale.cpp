#include "platform/plain_locale.h"

namespace mox {

locale_t PlainLocale::plain() noexcept
{
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr); // the C library keeps it ready
    return plain;
}

} // namespace mox
