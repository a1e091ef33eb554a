// What the SNMP classes share. Each operation reads the agent's whole record, and a change writes it back at its
// end: a refused request writes nothing.
#pragma once

#include <functional>

#include <mox/snmp.h>

#include "core/kit/provider.h"
#include "providers/mgmt/snmp/classes.h"
#include "tarix/snmp.h"

namespace mox::snmp {

constexpr char noIndex[] = "cannot find key parameter:index";
constexpr char notReadable[] = "error in accessing SNMP object";
constexpr char notWritten[] = "error setting SNMP attributes";
constexpr char notDeleted[] = "error deleting SNMP account";

struct Capacity {
    int users;
    int targets;
};
Capacity capacity(); // also tells the platform

// A class whose objects are entries of one of the record's tables.
struct Table {
    const MOX_ClassId& id;
    const MOX_PropertyDesc& index;
    int size;
    bool alwaysFrom0 = false; // else REST sessions count from 1
};

inline mox_obj_err_t agentError(std::string_view text, int32_t code = -1)
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_APPLICATION);
}

// These end the slot's call: with an error of the operation, or of the object.
[[noreturn]] void refuse(const ObjectRequest&, std::string_view text, int32_t code = -1);

// The entry that the Index key names, counted from 0.
int entryOf(const ObjectRequest&, const Table&, const char* missing = noIndex);

// The record holds passwords, so it is wiped.
struct Record : AgtCfgRecord {
    Record() : AgtCfgRecord{} {}
    Record(const Record&) = delete;
    ~Record() { explicit_bzero(bytes, sizeof bytes); }

    void read(const ObjectRequest&);
    void write(const ObjectRequest&, const char* otherwise = notWritten) const;
};

// A Get or a change with the record.
template <typename Turn>
struct OnRecord : Turn {
    using Turn::Turn;

    void open(const Table& table, const char* missingIndex = noIndex)
    {
        entry = entryOf(*this, table, missingIndex);
        record.read(*this);
    }

    // The session decides, not the object: the keys of an enumeration have to count as the requests do.
    const bool rest = isRestSession(this->session);
    Record record;
    int entry = 0;
};
using Get = OnRecord<PropertyGet>;
using Set = OnRecord<PropertySet>;

// The body of a change that is called by its name, not through a class's table.
MOX_Result exportedChange(const MOX_Session* session, const MOX_Instance* instance, auto body)
{
    return session && instance ? guarded(body) : failure(MOX_INVALID_PARAMETER);
}

// The three keys that every class begins with, as far as the object has them.
void fillKeys(MOX_Instance&, const uint8_t* targetWwn);
InstancePtr keysOf(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId&);

// The keys of the entries that are listed.
MOX_Result enumerateKeys(MOX_Session*, const uint8_t* targetWwn, MOX_InstanceList* out, const Table&,
                         const std::function<bool(const Record&, int entry)>& isListed = nullptr);

bool isDefaultHost(std::string_view);
bool mayBeHost(std::string_view); // it is one line, and no tool takes it for an option
bool hasOuterSpace(std::string_view);
bool informsAreOn(); // not when that cannot be read

// The one mapping of groups: whatever is not known to allow writing reads as read-only.
agtcfg::Group groupFor(bool readOnly);
bool isReadOnly(int32_t group);
const char* groupName(int32_t group);
std::optional<agtcfg::Group> groupNamed(std::string_view);

} // namespace mox::snmp
