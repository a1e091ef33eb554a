// Shared by the SNMP classes. Each operation reads the agent's whole record. A change writes it back as the last step,
// so a refused request changes nothing.
#pragma once

#include <functional>

#include <mox/snmp.h>

#include "core/kit/as_read.h"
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
Capacity capacity(); // also stores the sizes in the platform's variables

// A class whose objects are entries of one of the record's tables.
struct Table {
    const MOX_ClassId& id;
    const MOX_PropertyDesc& index;
    int size;
    bool alwaysFrom0 = false; // otherwise the Index key of REST sessions counts from 1
};

// Ends the request with an error of its operation.
[[noreturn]] void refuse(const ObjectRequest&, std::string_view text, int32_t code = -1);

// The entry that the Index key names, counted from 0.
int entryOf(const ObjectRequest&, const Table&, const char* missing = noIndex);

// The agent's record. It holds passwords, so its memory is wiped after use.
struct Record : AgtCfgRecord {
    Record() : AgtCfgRecord{} {}
    Record(const Record&) = delete;
    ~Record()
    {
        explicit_bzero(bytes, sizeof bytes);
        explicit_bzero(stored.bytes, sizeof stored.bytes);
    }

    int read(); // returns the platform's status
    void read(const ObjectRequest&);
    void write(const ObjectRequest&, const char* otherwise = notWritten) const;

    AgtCfgRecord stored{}; // as it was read
};

// A setting with an older and a newer property. They count as they were read, too: the request may reset the setting.
constexpr Setting inTwoForms(const MOX_PropertyDesc* older, const MOX_PropertyDesc* newer)
{
    return {{older, newer}, {}, Setting::LaterInRequest, true};
}

// A Get or a change of an entry in the agent's record.
template <typename Turn>
struct OnRecord : Turn {
    using Turn::Turn;

    void open(const Table& table, const char* missingIndex = noIndex)
    {
        entry = entryOf(*this, table, missingIndex);
        record.read(*this);
    }

    // Depends on the session, not on the object: the first value of the Index key does, too.
    const bool rest = isRestSession(this->session);
    Record record;
    int entry = 0;
};
using Get = OnRecord<PropertyGet>;
using Set = OnRecord<PropertySet>;

// Runs a change for an exported function that callers use directly, so its arguments are checked here.
MOX_Result exportedChange(const MOX_Session* session, const MOX_Instance* instance, auto body)
{
    return session && instance ? guarded(body) : failure(MOX_INVALID_PARAMETER);
}

// Fills the three keys that all SNMP classes have, as far as the object contains them.
void fillKeys(MOX_Instance&, const uint8_t* targetWwn);
InstancePtr keysOf(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId&);

// Lists the keys of a table's entries: of all, or of those that isListed accepts.
MOX_Result enumerateKeys(MOX_Session*, const uint8_t* targetWwn, MOX_InstanceList* out, const Table&,
                         const std::function<bool(const Record&, int entry)>& isListed = nullptr);

bool isDefaultHost(std::string_view); // 0.0.0.0, which stands for no host, or 127.0.0.1
bool hasOuterSpace(std::string_view);
bool informsAreOn(); // false if that cannot be read

// The groups of SNMPv3 users. An unknown group counts as read-only.
agtcfg::Group groupFor(bool readOnly);
bool isReadOnly(int32_t group);
const char* groupName(int32_t group);
std::optional<agtcfg::Group> groupNamed(std::string_view);

} // namespace mox::snmp
