// The support upload's settings, schedule and history, as classes.
#include <cstdio>
#include <optional>
#include <ctime>

#include <mox/support_upload.h>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "platform/daemon_request.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/common/flag_answer.h"
#include "providers/mgmt/upload/classes.h"
#include "providers/mgmt/upload/upload.h"

namespace mox {
namespace {

constexpr char noStatus[] = "No valid velquistprofile status info";
constexpr char noConfiguration[] = "No valid velquistprofile configuration";
constexpr int32_t historyEntrySize = 624;
constexpr DaemonMessage askStatus{.service = "tessilor", .number = 23, .replyRoom = 56, .seconds = 10};
constexpr DaemonMessage askHistory{
    .service = "tessilor", .number = 30, .replyRoom = 20 * historyEntrySize, .seconds = 30};

// Whether a management application has sent the request to apply a configuration profile. All other requests count as a
// user's.
bool comesFromProfile(const MOX_Session& session)
{
    return session.flags & MOX_SESSION_SKIP_UNKNOWN;
}

void setTime(MOX_Property& property, time_t time)
{
    if (const auto text = mox_TimeToRFC3339(time); !text.empty())
        setText(property, text);
    else
        MOX_LOG(Debug, "Error in converting to IETF. Time = %s", std::to_string(time).c_str());
}

// ---- Reading

struct VqServiceStatus {
    struct Clock {
        int32_t hour, minute;
    };
    int32_t lastUpload, lastCollection, nextStart, nextCollection, nextRetry; // 0: none
    Clock start, collection;
    std::string weekday;
    bool isWhole; // if not, what is missing reads as 0 or empty
};

struct Profile {
    VqServiceStatus status{};
    VQConfig config{};
    uint32_t unread = 0; // the fields of config that could not be read
};

std::optional<mox_obj_err_t> readProfile(Profile& profile)
{
    const auto reply = askDaemon(askStatus);
    if (reply.status < 0)
        return libraryError(MOX_OBJECT_NOT_FOUND, noStatus);
    auto in = reply.reader();
    profile.status = {in.i32(),   in.i32(), in.i32(), in.i32(), in.i32(), {in.i32(), in.i32()}, {in.i32(), in.i32()},
                      in.text(20)};
    profile.status.isWhole = in.ok();
    const auto reading = readUploadSettings(profile.config);
    if (reading.unread & VQ_GROUP_TAG)
        return libraryError(MOX_OBJECT_NOT_FOUND, noConfiguration);
    profile.unread = reading.unread;
    return std::nullopt;
}

struct Get : PropertyGet {
    Get(MOX_Session* session, MOX_Instance& instance, const Profile& profile)
        : PropertyGet(session, instance), status(profile.status), config(profile.config), unread(profile.unread)
    {
    }

    void valueIf(bool shown, const auto& shownValue) { shown ? value(shownValue) : unsupported(); }

    void time(time_t time)
    {
        char text[32];
        if (time == 0)
            unsupported();
        else if (!byProfile)
            setTime(*property, time);
        else if (ctime_r(&time, text))
            value(std::string_view(text, strcspn(text, "\n")));
    }

    void valueOfStatus(const std::string& text)
    {
        status.isWhole ? value(text) : showUnread(*this, libraryError(MOX_OBJECT_NOT_FOUND, noStatus));
    }

    void weekly(VqServiceStatus::Clock clock)
    {
        valueOfStatus(format("%s %d:%02d", status.weekday.c_str(), clock.hour, clock.minute));
    }

    void nextTime(time_t next, VqServiceStatus::Clock clock)
    {
        if (!byProfile && vq_is_weekday(config.startDate))
            weekly(clock);
        else
            time(next);
    }

    const VqServiceStatus& status;
    const VQConfig& config;
    const uint32_t unread;
    const bool byProfile = comesFromProfile(*session);
};

void hidden(Get& get)
{
    get.unsupported();
}

template <auto member, uint32_t field>
void show(Get& get)
{
    if (get.unread & field)
        showUnread(get, libraryError(MOX_OBJECT_NOT_FOUND, noConfiguration));
    else
        get.value(get.config.*member);
}

// ---- Changing

bool fitsItsClass(const std::string& text, uint32_t field)
{
    if (hasControlCharacter(text)) // the upload tool gets these texts as arguments
        return false;
    if (field & (VQ_SERVER | VQ_PROXY_SERVER))
        return vq_check_input_string(text.c_str(), VQ_HOST_NAME) == 0 && vq_is_valid_host(text.c_str());
    return !(field & (VQ_USER | VQ_PROXY_USER)) || vq_check_input_string(text.c_str(), VQ_USER_NAME) == 0;
}

constexpr char notConfigured[] = "Velquist configuration failed.";

struct Set : PropertySet {
    using PropertySet::PropertySet;

    [[noreturn]] void refuseWith(int32_t status, std::string_view text) const
    {
        auto error = libraryError(MOX_INVALID_PARAMETER, text);
        error.library.index = status;
        refuse(error);
    }

    // Refuses the request if one of these fields could not be read. Called for fields that are stored or checked
    // together with a changed one.
    void requireRead(uint32_t fields) const
    {
        if (unread & fields)
            refuseWith(-1, notConfigured);
    }

    // Whether the request may change a field. A profile may not, once a user has set it.
    bool mayChange(uint32_t field)
    {
        if (byProfile)
            return !(owned & field);
        owned |= field;
        return true;
    }

    // These two change a field of the record. They return false if the value is invalid.
    template <typename Number>
    bool vq_update_int_field(Number& stored, int64_t value, int64_t lowest, int64_t highest, uint32_t field)
    {
        if (!mayChange(field) || (!(unread & field) && static_cast<int64_t>(stored) == value))
            return true;
        if (value < lowest || value > highest)
            return false;
        stored = static_cast<Number>(value);
        changed |= field;
        return true;
    }

    template <size_t width>
    bool vq_update_str_field(char (&stored)[width], const char* text, uint32_t field)
    {
        if (!mayChange(field) || (text && !(unread & field) && strcmp(stored, text) == 0))
            return true;
        if (!text || strlen(text) >= width || !fitsItsClass(text, field))
            return false;
        copyText(stored, text);
        changed |= field;
        return true;
    }

    // Notes whether the current property is valid. If not, a user's request is refused, and a profile's goes on with
    // the next property.
    void accept(bool accepted)
    {
        lastAccepted = accepted;
        if (!accepted && !byProfile)
            refuseWith(-1, format("Velquist configuration failed. Invalid %s input.", descriptor().restName));
    }

    const char* given() const { return property->value.string; }

    const bool byProfile = comesFromProfile(*session);
    VQConfig config{};
    VQConfig schedule{}; // start date and period, checked together after all properties
    uint32_t unread = 0; // the fields of config whose stored values are not known
    uint32_t owned = 0;
    uint32_t changed = 0;
    uint32_t scheduled = 0;
    bool lastAccepted = true;
};

template <auto member, uint32_t field, int64_t lowest, int64_t highest>
void setNumber(Set& set)
{
    set.accept(set.vq_update_int_field(set.config.*member, set.integer(), lowest, highest, field));
}

template <auto member, uint32_t field>
void setWords(Set& set)
{
    set.accept(set.vq_update_str_field(set.config.*member, set.given(), field));
}

// A setting without a value, like any password, reads as 0 or as an empty text. Sent back so beside others, it stays as
// it is.
template <void (*change)(Set&)>
void unlessUnset(Set& set)
{
    const bool isUnset = set.property->id->type == mox_ptype_string ? set.text().empty() : set.integer() == 0;
    if (!isUnset || !isAsRead(set, set.descriptor()))
        change(set);
}

void setUser(Set& set)
{
    set.accept(!set.text().empty() && set.vq_update_str_field(set.config.user, set.given(), VQ_USER));
}

void setPeriod(Set& set)
{
    if (!set.byProfile)
        set.accept(set.vq_update_int_field(set.schedule.period, set.integer(), 1, 30, VQ_PERIOD));
    set.schedule.period = static_cast<int32_t>(set.integer());
    set.scheduled |= VQ_PERIOD;
}

void setStartDate(Set& set)
{
    set.accept(vq_is_valid_date(set.given()) && set.text().size() < sizeof set.schedule.startDate);
    if (!set.lastAccepted)
        return;
    copyText(set.schedule.startDate, set.text());
    set.scheduled |= VQ_START_DATE;
}

void setCollectionTime(Set& set)
{
    if (set.text() == "24:00" && isAsRead(set, set.descriptor())) // the default, which cannot be set
        return;
    int hour = 0, minute = 0;
    set.accept(vq_is_valid_cstime(set.given(), 0) && sscanf(set.given(), "%d:%d", &hour, &minute) == 2);
    if (!set.lastAccepted)
        return;
    set.vq_update_int_field(set.config.collectionHour, hour, 0, 23, VQ_COLLECTION_TIME);
    set.vq_update_int_field(set.config.collectionMinute, minute, 0, 59, VQ_COLLECTION_TIME);
}

void setProxyPort(Set& set)
{
    set.accept(set.integer() != 0 &&
               set.vq_update_int_field(set.config.proxyPort, set.integer(), 1, 65535, VQ_PROXY_PORT));
}

void setProxyProtocol(Set& set)
{
    const int32_t index = vq_is_valid_proxy_protocol(set.given());
    set.accept(index != 0 && set.vq_update_int_field(set.config.proxyProtocol, index, 0, 7, VQ_PROXY_PROTOCOL));
}

void applySchedule(Set& set)
{
    set.requireRead((VQ_START_DATE | VQ_PERIOD) & ~set.scheduled);
    set.lastAccepted = vq_check_date_params(&set.schedule, set.scheduled | set.changed) == 0;
    if (!set.lastAccepted && !set.byProfile)
        set.refuseWith(-1, "Velquist configuration failed. Invalid start-date and period combination.");
    if (!set.lastAccepted || (set.byProfile && set.owned & (VQ_START_DATE | VQ_PERIOD)))
        return;
    set.vq_update_str_field(set.config.startDate, set.schedule.startDate, VQ_START_DATE);
    set.lastAccepted = set.vq_update_int_field(set.config.period, set.schedule.period, 1, 30, VQ_PERIOD);
}

// Refuses to change only a user or only their password if the other one could not be read: the configuration stores
// both in one text.
void requireOtherHalves(const Set& set)
{
    for (const uint32_t pair : {VQ_USER | VQ_PASSWORD, VQ_PROXY_USER | VQ_PROXY_PASSWORD}) {
        if (const uint32_t changed = set.changed & pair; changed && changed != pair)
            set.requireRead(pair);
    }
}

// Stores the changes. Returns a negative status on failure, after it has restored the old values: otherwise a repeated
// request would find nothing to change.
int32_t store(Set& set, VQConfig before)
{
    if (set.changed == 0)
        return set.lastAccepted ? 0 : -1;
    requireOtherHalves(set);
    if (!set.byProfile) {
        set.config.ownedFields = set.owned;
        set.changed |= VQ_OWNED_FIELDS;
    }
    int32_t status = setVQConfig(&set.config, set.changed);
    if (status >= 0)
        status = vq_cfg_notify_tesl(set.changed);
    if (status >= 0) {
        raiseUploadEvent(set.byProfile ? "profile" : "user", true);
        return status;
    }
    before.proxyUnchecked = 1;
    bestEffort(setVQConfig(&before, set.changed & ~set.unread));
    bestEffort(vq_cfg_notify_tesl(set.changed)); // the daemon may already use the new values
    return status;
}

using C = VQConfig;

constexpr PropertyRule<Get, Set> rules[] = {
    {VELQUISTPROFILE_ISENABLED, show<&C::state, VQ_STATE>, setNumber<&C::state, VQ_STATE, 0, 1>},
    {VELQUISTPROFILE_SERVER, show<&C::server, VQ_SERVER>, setWords<&C::server, VQ_SERVER>},
    {VELQUISTPROFILE_PORT, show<&C::port, VQ_PORT>, setNumber<&C::port, VQ_PORT, 1, 65535>},
    {VELQUISTPROFILE_USERNAME, show<&C::user, VQ_USER>, unlessUnset<setUser>},
    {VELQUISTPROFILE_PASSWORD, hidden, unlessUnset<setWords<&C::password, VQ_PASSWORD>>},
    {VELQUISTPROFILE_PERIOD, show<&C::period, VQ_PERIOD>, setPeriod},
    {VELQUISTPROFILE_STARTTIME, show<&C::startTime, VQ_START_TIME>, setNumber<&C::startTime, VQ_START_TIME, 0, 23>},
    {VELQUISTPROFILE_SDATE, show<&C::startDate, VQ_START_DATE>, setStartDate},
    {VELQUISTPROFILE_CSTARTTIME,
     [](Get& get) { get.valueOfStatus(format("%d:%02d", get.status.collection.hour, get.status.collection.minute)); },
     setCollectionTime},
    {VELQUISTPROFILE_FEATURE, [](Get& get) { get.valueIf(get.byProfile, get.config.features); },
     unlessUnset<setNumber<&C::features, VQ_FEATURES, 0, INT64_MAX>>},
    {VELQUISTPROFILE_RETRYTIME, show<&C::retryTime, VQ_RETRY_TIME>, setNumber<&C::retryTime, VQ_RETRY_TIME, 0, 22>},
    {VELQUISTPROFILE_ENDTIMEPERIOD, show<&C::endTimePeriod, VQ_END_TIME_PERIOD>,
     setNumber<&C::endTimePeriod, VQ_END_TIME_PERIOD, 0, 12>},
    {VELQUISTPROFILE_CFGSRCBM, [](Get& get) { get.valueIf(get.byProfile, get.config.ownedFields); }},
    {VELQUISTPROFILE_RANDOMSTARTTIME, [](Get& get) { get.weekly(get.status.start); }},
    {VELQUISTPROFILE_NEXTCSTARTTIME, [](Get& get) { get.nextTime(get.status.nextCollection, get.status.collection); }},
    {VELQUISTPROFILE_NEXTSTARTTIME, [](Get& get) { get.nextTime(get.status.nextStart, get.status.start); }},
    {VELQUISTPROFILE_NEXTRETRYTIME, [](Get& get) { get.time(get.status.nextRetry); }},
    {VELQUISTPROFILE_LASTCOLLECTTIME, [](Get& get) { get.time(get.status.lastCollection); }},
    {VELQUISTPROFILE_LASTUPLOADTIME, [](Get& get) { get.time(get.status.lastUpload); }},
    {VELQUISTPROFILE_PROXYSERVER, [](Get& get) { get.valueIf(*get.config.proxyServer, get.config.proxyServer); },
     setWords<&C::proxyServer, VQ_PROXY_SERVER>},
    {VELQUISTPROFILE_PROXYPORT, [](Get& get) { get.valueIf(get.config.proxyPort, get.config.proxyPort); },
     unlessUnset<setProxyPort>},
    {VELQUISTPROFILE_PROXYPROTOCOL,
     [](Get& get) { get.valueIf(get.config.proxyProtocol, vq_get_protocolname(get.config.proxyProtocol)); },
     unlessUnset<setProxyProtocol>},
    {VELQUISTPROFILE_PROXYUSER, show<&C::proxyUser, VQ_PROXY_USER>, setWords<&C::proxyUser, VQ_PROXY_USER>},
    {VELQUISTPROFILE_PROXYPASSWORD, hidden, unlessUnset<setWords<&C::proxyPassword, VQ_PROXY_PASSWORD>>},
    {VELQUISTPROFILE_ISPROFILEMGMT, hidden},
    {VELQUISTPROFILE_GROUPTAG, show<&C::groupTag, VQ_GROUP_TAG>, setWords<&C::groupTag, VQ_GROUP_TAG>},
};

MOX_Result mox_GetVelquistProfileObject(MOX_Session* session, MOX_Instance& instance, const Profile& profile)
{
    Get get(session, instance, profile);
    return getProperties(get, rules);
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetVelquistProfileInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Profile profile;
    if (const auto error = readProfile(profile))
        ObjectRequest(session, *instance, MOX_OP_ENUMERATE_INSTANCES).refuse(*error);
    return mox_GetVelquistProfileObject(session, *instance, profile);
}

MOX_Result mox::mox_EnumerateVelquistProfileInstances(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    Profile profile;
    if (const auto error = readProfile(profile))
        return list.error(*error, MOX_OP_ENUMERATE_INSTANCES);
    check(mox_GetVelquistProfileObject(session, list.add(), profile));
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_SetVelquistProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    set.unread = readUploadSettings(set.config).unread;
    const VQConfig before = set.config;
    if (findInteger(*instance, ZORVANT_VELQUISTPROFILE_ISPROFILEMGMT_ID).value_or(0)) {
        set.config.ownedFields = 0;
        set.changed = VQ_OWNED_FIELDS;
    } else {
        set.requireRead(VQ_OWNED_FIELDS);
    }
    set.owned = set.config.ownedFields;
    set.schedule = set.config;

    check(setProperties(set, rules));
    if (set.changed & VQ_PROXY_USER && !*set.config.proxyUser && !(set.changed & VQ_PROXY_PASSWORD))
        set.vq_update_str_field(set.config.proxyPassword, "", VQ_PROXY_PASSWORD);
    if (set.scheduled)
        applySchedule(set);
    if (const int32_t status = store(set, before); status < 0)
        set.refuseWith(status, notConfigured);
    return success();
}

MOX_Result mox::mox_VelquistUsageCLI()
{
    puts("\nUsage:");
    puts("-----------------------------------------\n");
    puts("wyrobject --help velquist");
    puts("wyrobject --show velquist");
    puts("wyrobject --config velquist -port <val> -velquist-enabled <1/0> -server <name> -user-name <user name> "
         "-allowkebab");
    return success();
}

MOX_Result mox::mox_EnumerateVelquistHistoryInstances(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto reply = askDaemon(askHistory);
    if (reply.status != 0)
        return list.error(libraryError(MOX_OBJECT_NOT_FOUND, "Unable to retrive history logs."),
                          MOX_OP_ENUMERATE_INSTANCES);
    for (auto entry : reply.reader().records(historyEntrySize)) {
        const int32_t time = entry.i32();
        if (time == 0)
            break;
        auto& upload = list.add();
        set(session, upload, ZORVANT_VELQUISTHISTORY_INDEX_ID, list.size());
        setTime(property(session, upload, ZORVANT_VELQUISTHISTORY_TIMESTAMP_ID), time);
        set(session, upload, ZORVANT_VELQUISTHISTORY_SERVER_ID, entry.text(100));
        set(session, upload, ZORVANT_VELQUISTHISTORY_PORT_ID, entry.u32());
        set(session, upload, ZORVANT_VELQUISTHISTORY_ERRCODE_ID, entry.i32());
        set(session, upload, ZORVANT_VELQUISTHISTORY_ERRMSG_ID, entry.text(512));
    }
    return list.finish(IfNone::AddEmptyList);
}
