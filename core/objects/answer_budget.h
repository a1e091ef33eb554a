// Limits on large values. RequestBudget (budget.h) counts each object as if its values were small, but a value can be a
// list of thousands of items, and a request can ask for it again and again.
#pragma once

#include <cstddef>

#include <mox/instance.h>

namespace mox {

// What the large values that a request reads may take, for each logical switch. Replies hold them until the request
// ends.
constexpr size_t answerBytes = 128 << 20;

// Counts the lists, long texts and property errors that a read has put into its object and its results. Throws like
// RequestBudget.
void chargeAnswer(const MOX_Instance&, MOX_InstanceList results);

// What a request may hold at one time, for each logical switch: objects, their large values and the reply's text.
constexpr size_t requestBytes = 264 << 20;

// Counts the bytes by which a large text grows. Throws like RequestBudget.
void chargeText(size_t bytes);

// Estimates the memory that large values take, with those of nested and associated objects.
size_t largeValueBytes(const MOX_Instance&);
size_t largeValueBytes(MOX_InstanceList);

} // namespace mox
