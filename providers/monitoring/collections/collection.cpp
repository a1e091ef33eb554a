// Collections: named sets of monitored members.
#include "core/kit/list_values.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "providers/monitoring/collections/answer.h"
#include "providers/monitoring/collections/classes.h"
#include "tarix/md_collections.h"

namespace mox {
namespace {

using namespace monitoring;
using Record = CollectionConfigRecord;
using DaemonCall = int(const Record*, int32_t* status);
using MemberList = std::optional<std::string>;

constexpr int highestService = 7;

struct CollectionChange : PropertySet {
    CollectionChange(MOX_Session* session, MOX_Instance* instance, int32_t opcode)
        : PropertySet(session, *instance, opcode)
    {
        if (!copyText(record->name,
                      requiredKeyText(*this, ZORVANT_COLLECTION_COLLECTION_ID, "Missing Collection Name")))
            refuse(MOX_INVALID_PARAMETER, "Maximum length of Collection Name is exceeded");
        record->request = Record::COLLECTION;
    }

    std::string memberList(const char* tooLong) const
    {
        std::string list;
        if (cpy_data(list, joinList(listedTexts(*property)), MD_COLLECTION_LIST_SIZE) != 0)
            refuse(MOX_INVALID_PARAMETER, tooLong);
        return list;
    }

    // The lists that a Set adds and removes would be lost when the whole collection is deleted.
    void requireNoChanges() const
    {
        for (const auto* list : {&ZORVANT_COLLECTION_ADDMEMBERS_ID, &ZORVANT_COLLECTION_DELMEMBERS_ID}) {
            const auto* given = find(instance, *list);
            if (given && !listedTexts(*given).empty())
                refuse(MOX_INVALID_PARAMETER, "Members are added and removed with a Set");
        }
    }

    // Refuses the request if the call fails. Changes that were sent before stay in effect.
    void send(DaemonCall* call, int32_t status = 0) const
    {
        const int result = call(record.get(), &status);
        if (const int32_t code = codeOfAnswer(result, status))
            refuse(wordyError(code));
    }

    void sendIfGiven(const MemberList& list, DaemonCall* call) const
    {
        if (list) {
            copyText(record->members, *list);
            send(call);
        }
    }

    Allocated<Record> record = newRecord<Record>();
    MemberList members, added, removed;
    bool enablesPolicy = false;
    bool hasAttributes = false;
};

void setType(CollectionChange& set)
{
    set.record->type = validateCollectionType(std::string(set.text()).c_str());
}

void setMembers(CollectionChange& set)
{
    set.members = set.memberList("Maximum length of memberlist is exceeded");
}

void setAdded(CollectionChange& set)
{
    if (set.opcode == MOX_OP_SET)
        set.added = set.memberList("Maximum length of Add memberlist is exceeded");
}

void setRemoved(CollectionChange& set)
{
    if (set.opcode == MOX_OP_SET)
        set.removed = set.memberList("Maximum length of Delete memberlist is exceeded");
}

void setServices(CollectionChange& set)
{
    for (const auto& text : listedTexts(*set.property)) {
        if (const int service = validateCollectionServiceType(text.c_str()); service > 0 && service <= highestService)
            set.record->services |= 1 << service;
    }
}

template <uint32_t Record::*field>
void setAttribute(CollectionChange& set)
{
    (*set.record).*field = static_cast<uint32_t>(set.integer());
    set.hasAttributes = true;
}

constexpr PropertyRule<PropertyGet, CollectionChange> rules[] = {
    {COLLECTION_TYPE, nullptr, setType},
    {COLLECTION_MEMBERS, nullptr, setMembers},
    {COLLECTION_ADDMEMBERS, nullptr, setAdded},
    {COLLECTION_DELMEMBERS, nullptr, setRemoved},
    {COLLECTION_SERVICES, nullptr, setServices},
    {COLLECTION_CONFIG, nullptr, [](auto& set) { set.enablesPolicy = set.text().starts_with("Enable"); }},
    {COLLECTION_DEFAULTRULE, nullptr, setAttribute<&Record::defaultRule>},
    {COLLECTION_TIME_GRANULARITY_INSECS, nullptr, setAttribute<&Record::granularity>},
    {COLLECTION_REAL_TIME, nullptr, setAttribute<&Record::realTime>},
};

} // namespace

MOX_Result mox_CreateCollectionInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    constexpr int32_t unanswered = -1;
    CollectionChange change(session, instance, MOX_OP_CREATE);
    check(setProperties(change, rules));
    copyText(change.record->members, change.members.value_or(""));
    change.send(collection_create, unanswered);
    return success();
}

MOX_Result mox_SetCollectionInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    CollectionChange change(session, instance, MOX_OP_SET);
    check(setProperties(change, rules));
    change.sendIfGiven(change.added, collection_config_add_member);
    change.sendIfGiven(change.removed, collection_config_delete_member);
    change.sendIfGiven(change.members, collection_config_update_member);
    if (change.enablesPolicy)
        change.send(collection_policy_enable);
    if (change.hasAttributes)
        change.send(collection_update_attr);
    return success();
}

MOX_Result mox_DeleteCollectionInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const CollectionChange change(session, instance, MOX_OP_DELETE);
    change.requireNoChanges();
    change.record->isDeletion = 1;
    change.send(collection_delete);
    return success();
}

} // namespace mox
