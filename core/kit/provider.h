// The provider kit: what the classes' operations are written with.
//
// A Get or a Set is a table of rules, one for each property that it serves. The frame walks the
// properties of the request and calls their rules:
//
//   void getStageInterval(PropertyGet& get) { get.value(configInteger("fabric.stageInterval", 0)); }
//
//   constexpr PropertyRule<> rules[] = {
//       {CONFIGURELOGIN_STAGEINTERVAL, getStageInterval, setStageInterval},
//   };
//
// The build makes a header "<folder>/classes.h" of the .def files of each folder. The operations that
// they name are written in namespace mox:
//
//   MOX_Result mox::mox_GetConfigureLoginInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
//   {
//       PropertyGet get(session, *instance);
//       return getProperties(get, rules);
//   }
//
// The build makes the exported function of that name around it, which turns what it throws into a result.
//
// Where several rules need the same answer of the platform, the class derives its own PropertyGet or PropertySet, which
// asks once and holds the answer.
//
// What is wrong with a request becomes an error of its object, and the call succeeds: report() and
// reportInvalid() for one property, reportOperation() for the whole, refuse() to end the call there.
// fail() and check() are for failures of the call itself.
#pragma once

#include <algorithm>
#include <cassert>
#include <concepts>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include <mox/operation.h>

#include "core/objects/instance.h"
#include "core/objects/types.h"
#include "platform/switch/features.h"

namespace mox {

// ---- Values of properties

// An entry of a value map or of a nested list. The type is that of the value that the text stands for.
struct MapEntry {
    std::string id;
    std::string value;
    mox_ptype type = mox_ptype_string;
};

// These replace the property's value and clear its "not supported" mark. Numbers get the width of the property's type;
// texts are copied.
void setInteger(MOX_Property&, int64_t);
void setReal(MOX_Property&, double);
void setText(MOX_Property&, std::string_view);
void setTexts(MOX_Property&, std::span<const std::string>);
void setIntegers(MOX_Property&, std::span<const int64_t>);
void setMap(MOX_Property&, const MapEntry&);
void setMaps(MOX_Property&, std::span<const MapEntry>);
void setNestedList(MOX_Property&, std::span<const MapEntry>, int32_t rowWidth);
void setObjects(MOX_Property&, InstanceList);
void clearValue(MOX_Property&);

inline void setValue(MOX_Property& property, std::integral auto value)
{
    setInteger(property, static_cast<int64_t>(value));
}
inline void setValue(MOX_Property& property, std::floating_point auto value)
{
    setReal(property, value);
}
inline void setValue(MOX_Property& property, std::string_view value)
{
    setText(property, value);
}
inline void setValue(MOX_Property& property, const char* value)
{
    setText(property, value ? value : "");
}
inline void setValue(MOX_Property& property, std::span<const MapEntry> entries)
{
    setMaps(property, entries);
}

// These read a property's value. The texts still belong to the property.
int64_t integerOf(const MOX_Property&);
std::string_view textOf(const MOX_Property&); // empty for none
std::vector<std::string> textsOf(const MOX_Property&);
std::span<const MOX_ValueMapEntry> mapsOf(const MOX_Property&);

// ---- Objects

// The property, or NULL when the object does not have it.
inline MOX_Property* find(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    return instance.find(descriptor.name);
}

// These return nothing when the object does not have the property, or when it has no text.
std::optional<std::string_view> findText(const MOX_Instance&, const MOX_PropertyDesc&);
std::optional<int64_t> findInteger(const MOX_Instance&, const MOX_PropertyDesc&);

// Returns the property, after adding it without a value if it is missing.
MOX_Property& property(MOX_Session*, MOX_Instance&, const MOX_PropertyDesc&);

// Adds the property if need be and sets its value.
void set(MOX_Session* session, MOX_Instance& instance, const MOX_PropertyDesc& descriptor, auto value)
{
    setValue(property(session, instance, descriptor), value);
}

// Marks the property, if the object has it, as not supported on this platform, so that REST replies leave it out.
void leaveOut(MOX_Instance&, const MOX_PropertyDesc&);
void showOnlyKeys(MOX_Instance&); // marks all properties but the keys so

// Sets the value if the object has the property. A value that is not known is left out.
void setIfAsked(MOX_Instance& instance, const MOX_PropertyDesc& descriptor, const auto& value, bool isKnown = true)
{
    if (!isKnown)
        leaveOut(instance, descriptor);
    else if (auto* asked = find(instance, descriptor))
        setValue(*asked, value);
}

InstancePtr newObject(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId&);

// ---- Requests

// The object of an exported function that is no operation of a class. Without it or a session, the call fails.
inline MOX_Instance& requiredObject(const MOX_Session* session, MOX_Instance* instance, std::string_view text = {})
{
    if (!session || !instance)
        fail(MOX_INVALID_PARAMETER, text);
    return *instance;
}

// An operation on one object, as a class's slot gets it.
class ObjectRequest {
public:
    ObjectRequest(MOX_Session* session, MOX_Instance& instance, int32_t opcode)
        : session(session), instance(instance), opcode(opcode)
    {
    }
    ObjectRequest(const ObjectRequest&) = delete;
    ObjectRequest& operator=(const ObjectRequest&) = delete;

    bool isRest() const { return isRestObject(*session, instance); }

    // Returns a value that the request must have. Without it the request is refused with this text.
    std::string_view requiredText(const MOX_PropertyDesc&, std::string_view missing,
                                  int32_t code = MOX_MISSING_KEY) const;
    int64_t requiredInteger(const MOX_PropertyDesc&, std::string_view missing) const;

    // Adds an error or a warning to the operation, and lets it go on.
    void reportOperation(const mox_obj_err_t& error) const { addOperationError(session, instance, opcode, error); }

    // Ends the slot's call. The operation gets the error, and the call's result is success.
    [[noreturn]] void refuse(const mox_obj_err_t&) const;
    [[noreturn]] void refuse(int32_t code, std::string_view text) const { refuse(libraryError(code, text)); }

    MOX_Session* const session;
    MOX_Instance& instance;
    const int32_t opcode;
};

// Like ObjectRequest::refuse, but the error belongs to the object.
[[noreturn]] void refuseObject(const ObjectRequest&, const mox_obj_err_t&);
[[noreturn]] void refuseObject(const ObjectRequest&, int32_t code, std::string_view text);

// ---- Get and Set

// What a rule gets: the request, and the property that it is to read or change.
class PropertyTurn : public ObjectRequest {
public:
    using ObjectRequest::ObjectRequest;

    const MOX_PropertyDesc& descriptor() const { return *property->id; }

    // Adds an error or a warning to this property, or to one element of its list. The next property follows.
    void report(const mox_obj_err_t&, int32_t element = -1);

    // Reports that the value, or one element of it, is not valid.
    void reportInvalid(std::string_view text, int32_t element = -1)
    {
        report(libraryError(MOX_INVALID_PARAMETER, text), element);
    }

    // Skips all further properties and ends the operation with this result.
    void stop(const MOX_Result& with = {}) { stopped = true, result = with; }

    MOX_Property* property = nullptr;
    bool stopped = false;
    MOX_Result result{};
};

class PropertyGet : public PropertyTurn {
public:
    explicit PropertyGet(MOX_Session* session, MOX_Instance& instance, int32_t opcode = MOX_OP_GET)
        : PropertyTurn(session, instance, opcode)
    {
    }

    void value(const auto& value) { setValue(*property, value); }
    // Sets a value whose type differs from the one that the class declares.
    void valueAs(mox_ptype type, const auto& value)
    {
        held(*property).setType(type);
        setValue(*property, value);
    }
    void texts(std::span<const std::string> values) { setTexts(*property, values); }
    void integers(std::span<const int64_t> values) { setIntegers(*property, values); }
    void map(const MapEntry& entry) { setMap(*property, entry); }
    void maps(std::span<const MapEntry> entries) { setMaps(*property, entries); }
    void nestedList(std::span<const MapEntry> entries, int32_t rowWidth)
    {
        setNestedList(*property, entries, rowWidth);
    }

    // Marks the property as not supported on this platform, so that REST replies leave it out.
    void unsupported()
    {
        clearValue(*property);
        property->unsupported = 1;
    }
};

class PropertySet : public PropertyTurn {
public:
    explicit PropertySet(MOX_Session* session, MOX_Instance& instance, int32_t opcode = MOX_OP_SET)
        : PropertyTurn(session, instance, opcode)
    {
    }

    int64_t integer() const { return integerOf(*property); }
    std::string_view text() const { return textOf(*property); }
    std::vector<std::string> texts() const { return textsOf(*property); }
    std::span<const MOX_ValueMapEntry> maps() const { return mapsOf(*property); }

    // Has the configuration database committed once, after the last property.
    void commitAfterwards() { commitNeeded = true; }

    bool commitNeeded = false;
};

// How one property is read and changed. The rows of a table are sorted by index.
template <typename Get = PropertyGet, typename Set = PropertySet>
struct PropertyRule {
    int32_t index;
    void (*get)(Get&) = nullptr; // nullptr: the property keeps what it holds
    void (*set)(Set&) = nullptr; // nullptr: read-only, ignored in requests
};

// Applies a rule only to REST requests. Others pass the property over: {BLADE_VERSIONID, restOnly<getVendorId>}
template <auto rule, typename Turn>
void restOnly(Turn& turn)
{
    if (turn.isRest())
        rule(turn);
}

template <typename Rules>
auto findRule(const Rules& rules, int32_t index) -> decltype(std::data(rules))
{
    const auto rule = std::lower_bound(std::begin(rules), std::end(rules), index,
                                       [](const auto& rule, int32_t wanted) { return rule.index < wanted; });
    return rule != std::end(rules) && rule->index == index ? &*rule : nullptr;
}

template <typename Rules>
bool inOrder(const Rules& rules)
{
    return std::is_sorted(std::begin(rules), std::end(rules),
                          [](const auto& a, const auto& b) { return a.index < b.index; });
}

// For properties that only control an operation. The object keeps what the request gave.
template <typename Turn>
void keepAsGiven(Turn&)
{
}

// Empties a property, unless it is a key, since the object may have been used before.
void emptyForGet(MOX_Property&);

// Fills the object's properties.
template <typename Get, typename Rules>
MOX_Result getProperties(Get& get, const Rules& rules)
{
    assert(inOrder(rules));
    for (size_t i = 0; i < get.instance.properties.size() && !get.stopped; ++i) {
        get.property = get.instance.properties[i].get();
        const auto rule = findRule(rules, get.property->id->index);
        if (!rule || !rule->get)
            continue;
        if (const decltype(rule->get) keeps = keepAsGiven; rule->get != keeps)
            emptyForGet(*get.property);
        rule->get(get);
    }
    return get.result;
}

// Commits the configuration database and puts the settings into effect. A failure becomes an error of the operation.
void applyConfiguration(const ObjectRequest&);

// Commits the settings that the rules have stored once the last rule has run, even if one of them throws.
class CommitAfterwards {
public:
    explicit CommitAfterwards(const PropertySet& set) : set(set) {}
    ~CommitAfterwards();
    CommitAfterwards(const CommitAfterwards&) = delete;
    CommitAfterwards& operator=(const CommitAfterwards&) = delete;

private:
    const PropertySet& set;
};

// Changes the properties that the request gives, except the keys.
template <typename Set, typename Rules>
MOX_Result setProperties(Set& set, const Rules& rules)
{
    assert(inOrder(rules));
    const CommitAfterwards commit(set);
    for (size_t i = 0; i < set.instance.properties.size() && !set.stopped; ++i) {
        set.property = set.instance.properties[i].get();
        const auto rule = findRule(rules, set.property->id->index);
        if (rule && rule->set && !set.property->id->isKey)
            rule->set(set);
    }
    return set.result;
}

// ---- Enumerations

// Writes the rows of a large enumeration. In a session that streams, each row goes into the response file and one
// instance is reused for all. Otherwise the rows become the list that the enumeration returns.
//
//   RowWriter rows(session, targetWwn, ZORVANT_MEDIA_ID, out);
//   for (const auto& port : ports) {
//       fill(rows.next(), port);
//       rows.write();
//   }
//   rows.finish();
class RowWriter {
public:
    RowWriter(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId&, MOX_InstanceList* out);
    ~RowWriter();
    RowWriter(const RowWriter&) = delete;
    RowWriter& operator=(const RowWriter&) = delete;

    // The row to fill: all of the class's properties, without values and errors.
    MOX_Instance& next();
    void write();
    void finish();

private:
    MOX_Session* session;
    const uint8_t* targetWwn;
    const MOX_ClassId& id;
    MOX_InstanceList* out;
    MOX_Instance* row = nullptr; // of the streamed response
    bool streams = false;
    const SteadyMode mode; // all rows have the same properties
    InstancePtr current;
    InstanceList list;
};

} // namespace mox
