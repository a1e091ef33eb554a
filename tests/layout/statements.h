// What the files of this folder say of the records that the library shares with the switch OS. It was built for the
// switch's processor, so they are compiled for that one (tests/layout/run): pointers have 32 bits there.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

#define SIZE(record, bytes) static_assert(sizeof(record) == (bytes))
#define AT(record, field, offset) static_assert(offsetof(record, field) == (offset))
// The switch OS fills more of the record than is known, so it needs room behind the last known byte.
#define ROOM(record, known) static_assert(sizeof(record) > (known))
#define FUNCTION(name, type) static_assert(std::is_same_v<decltype(name), type>)

static_assert(sizeof(void*) == 4 && alignof(uint64_t) == 8, "these statements hold for the switch's processor");
