// The answers of enumerations. Those that may be streamed are written with RowWriter instead.
//
//   ListBuilder list(session, id, targetWwn, out);
//   if (readRouters(routers) != 0)
//       return list.error(libraryError(-1, "..."));
//   for (const auto& router : routers)
//       list.add(router, rules); // rules as in fill_from.h
//   return list.finish(IfNone::AddEmptyList);
#pragma once

#include <type_traits>

#include "core/kit/fill_from.h"
#include "platform/switch/wwn.h"

namespace mox {

// What an enumeration returns when there are no objects. Clients see the difference.
enum class IfNone {
    NullList,     // NULL instead of a list
    NoEntries,    // a list that holds only its final NULL
    AddEmptyList, // one object without properties, as mox_AddEmptyList makes it
};

// How much of its objects an enumeration gives.
enum class Detail { Keys, Whole };

constexpr int32_t opcodeOf(Detail detail)
{
    return detail == Detail::Keys ? MOX_OP_ENUMERATE_INSTANCE_KEYS : MOX_OP_ENUMERATE_INSTANCES;
}

// Whether the list is only one of several, from different fabrics. Then it is no error that a fabric has no objects:
// the error would stand in place of those of the others.
inline bool isForSeveralFabrics(const MOX_Session* session)
{
    return session->flags & MOX_SESSION_ALL_FABRICS;
}

// Builds the list that an enumeration returns. The output stays NULL until finish() or error(); if neither is called,
// the objects are freed.
class ListBuilder {
public:
    ListBuilder(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out);
    ListBuilder(MOX_Session*, const MOX_ClassId*, MOX_InstanceList* out); // the objects have the WWN of this switch
    ListBuilder(const ListBuilder&) = delete;
    ListBuilder& operator=(const ListBuilder&) = delete;

    MOX_Instance& add();     // with all properties of the class, still without values
    MOX_Instance& addBare(); // without properties: add the keys with set()
    void add(InstancePtr object) { list.add(std::move(object)); }

    // Adds an object with all properties, filled by a function that returns a result or nothing. A failure ends the
    // enumeration. An object that is refused stays in the list with its error, and the enumeration goes on.
    template <std::invocable<MOX_Instance&> Fill>
    void add(Fill&& fill)
    {
        auto& object = add();
        check(guarded([&] {
            if constexpr (std::is_void_v<decltype(fill(object))>) {
                fill(object);
                return success();
            } else {
                return fill(object);
            }
        }));
    }

    // Adds an object that shows this source.
    template <typename Source, typename Rules>
    void add(const Source& source, const Rules& rules)
    {
        check(fillFrom(session, add(), source, rules));
    }

    size_t size() const { return list.size(); }

    [[nodiscard]] MOX_Result finish(IfNone);

    // Replaces the list by one object that carries the error (mox_AddEnumerateError); with MOX_OP_NONE the error
    // belongs to the object, not to the operation. The result is success.
    [[nodiscard]] MOX_Result error(const mox_obj_err_t&, int32_t opcode = MOX_OP_ENUMERATE_INSTANCE_KEYS);

private:
    MOX_Session* session;
    const MOX_ClassId* id;
    const uint8_t* targetWwn;
    Wwn ownWwn{};
    MOX_InstanceList* out;
    InstanceList list;
};

// Enumerates a class that has one object. The class's Get slot or a function of the object fills its properties.
template <typename Fill>
MOX_Result enumerateOne(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                        Fill&& fill)
{
    ListBuilder list(session, id, targetWwn, out);
    if constexpr (std::invocable<Fill, MOX_Instance&>)
        list.add(fill);
    else
        list.add([&](MOX_Instance& object) { return fill(session, targetWwn, &object); });
    return list.finish(IfNone::NullList);
}

} // namespace mox
