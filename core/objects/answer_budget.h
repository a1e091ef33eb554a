// The budget of a request (budget.h) counts an object as if its values were small. One value can be a list of
// thousands, and a request can ask for it again and again.
#pragma once

#include <cstddef>

#include <mox/instance.h>

namespace mox {

// Of one request on each logical switch. Replies keep them until the request ends.
constexpr size_t answerBytes = 128 << 20;

// Counts the lists, long texts and errors of properties that a read has put into its object and its results. Throws
// like RequestBudget.
void chargeAnswer(const MOX_Instance&, MOX_InstanceList results);

// All that a request may hold at one time for each logical switch: objects, their large values and the reply's text.
constexpr size_t requestBytes = 264 << 20;

// Counts what a large text grows by. Throws like RequestBudget.
void chargeText(size_t bytes);

// About how much memory they take, with those of nested and associated objects.
size_t largeValueBytes(const MOX_Instance&);
size_t largeValueBytes(MOX_InstanceList);

} // namespace mox
