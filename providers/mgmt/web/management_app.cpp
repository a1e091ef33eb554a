// The management interface's settings, its sessions, and its map of URLs to access classes.
#include <ctime>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/query.h"
#include "platform/daemon_request.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/common/flag_answer.h"
#include "providers/mgmt/web/classes.h"
#include "providers/mgmt/web/web_settings.h"
#include "tarix/ls.h"

namespace mox {
namespace {

constexpr char noConfiguration[] = "No valid management interface configuration";

// ---- Settings

struct SettingsGet : PropertyGet {
    SettingsGet(MOX_Session* session, MOX_Instance& instance, const MgmtAppReading& reading)
        : PropertyGet(session, instance), settings(reading.settings), unread(reading.unread)
    {
    }

    void valueOf(MgmtAppField field, const auto& shown)
    {
        if (unread & field)
            showUnread(*this, libraryError(MOX_OBJECT_NOT_FOUND, noConfiguration));
        else
            value(shown);
    }

    const MgmtAppConfig& settings;
    const uint32_t unread;
};

struct SettingsSet : PropertySet {
    using PropertySet::PropertySet;
    MgmtAppConfig settings{};
    uint32_t given = 0; // the fields that the request names

    [[noreturn]] void refuseWith(int32_t status) const
    {
        auto error = libraryError(MOX_INVALID_PARAMETER, "Managementapp configuration failed");
        error.library.index = status;
        refuse(error);
    }

    int32_t within(int32_t lowest, int32_t highest) const
    {
        if (integer() < lowest || integer() > highest)
            refuseWith(-1);
        return static_cast<int32_t>(integer());
    }
};

using Rule = PropertyRule<SettingsGet, SettingsSet>;

// A property that is true while the field is 0.
template <int32_t MgmtAppConfig::*field, MgmtAppField bit>
constexpr Rule negated(int32_t index)
{
    return {index, [](SettingsGet& get) { get.valueOf(bit, !(get.settings.*field)); },
            [](SettingsSet& set) {
                set.settings.*field = !set.within(0, 1);
                set.given |= bit;
            }};
}

void setMaxSessions(SettingsSet& set)
{
    set.settings.maxRestSessions = set.within(1, 10);
    set.given |= MAX_REST_SESSIONS;
}

constexpr Rule rules[] = {
    negated<&MgmtAppConfig::restDisabled, REST_DISABLED>(MGMTAPPCFG_RESTENABLED),
    negated<&MgmtAppConfig::restOverHttp, REST_OVER_HTTP>(MGMTAPPCFG_HTTPPROTOCOLENABLED),
    {MGMTAPPCFG_EFFECTIVEPROTOCOL,
     [](SettingsGet& get) { get.valueOf(EFFECTIVE_PROTOCOL, get.settings.effectiveProtocol == 2 ? "https" : "http"); }},
    {MGMTAPPCFG_MAXRESTSESSIONS, [](SettingsGet& get) { get.valueOf(MAX_REST_SESSIONS, get.settings.maxRestSessions); },
     setMaxSessions},
    negated<&MgmtAppConfig::keepAliveDisabled, KEEP_ALIVE_DISABLED>(MGMTAPPCFG_HTTPSKEEPALIVEENABLED),
    {MGMTAPPCFG_HTTPSKEEPALIVETIMEOUT, [](SettingsGet& get) { get.value(get.settings.keepAliveTimeout); }},
    negated<&MgmtAppConfig::nonAdminAccess, NON_ADMIN_ACCESS>(MGMTAPPCFG_AUTHMODE),
};

MOX_Result mox_GetManagementAppObject(MOX_Session* session, MOX_Instance& instance, const MgmtAppReading& reading)
{
    SettingsGet get(session, instance, reading);
    return getProperties(get, rules);
}

// ---- Sessions and the access map

constexpr int32_t sessionSize = 392;
constexpr int32_t mapEntrySize = 359;
constexpr DaemonMessage listSessions{.service = "WEBDIPC", .number = 11, .replyRoom = 150 * sessionSize, .seconds = 30};
constexpr DaemonMessage listMap{.service = "tessilor", .number = 26, .replyRoom = 246 * mapEntrySize, .seconds = 5};

struct WebSession {
    explicit WebSession(RecordReader record)
        : loginTime(record.text(65)), host(record.text(47)), user(record.text(129)), application(record.text(65)),
          id(record.text(65)), fabricId(record.at(372).i32()), hasToken(record.i32()), protocol(record.text(8)),
          active(record.i32())
    {
    }

    std::string loginTime, host, user, application, id;
    int32_t fabricId, hasToken;
    std::string protocol;
    int32_t active;
};

using SessionGet = GetFrom<WebSession>;

void getLoginTime(SessionGet& get)
{
    tm parts{};
    const bool parsed = strptime(get.from.loginTime.c_str(), "%Y/%m/%d-%H:%M:%S", &parts);
    parts.tm_isdst = -1;
    if (const auto text = parsed ? mox_TimeToRFC3339(mktime(&parts)) : ""; !text.empty())
        get.value(text);
    else
        MOX_LOG(Debug, "Error in converting to IETF. Time = %s", get.from.loginTime.c_str());
}

void getFabricId(SessionGet& get)
{
    if (VF_SUPPORTED() && VF_ENABLED())
        get.valueAs(mox_ptype_uint16, get.from.fabricId);
    else
        get.unsupported();
}

constexpr FillRule<WebSession> sessionRules[] = {
    {MGMTSESSIONINFO_LOGINTIME, getLoginTime},
    {MGMTSESSIONINFO_CLIENTNAME, showField<&WebSession::host>},
    {MGMTSESSIONINFO_USERNAME, showField<&WebSession::user>},
    {MGMTSESSIONINFO_APPNAME, showField<&WebSession::application>},
    {MGMTSESSIONINFO_SESSIONID, showField<&WebSession::id>},
    {MGMTSESSIONINFO_VFID, getFabricId},
    {MGMTSESSIONINFO_AUTHTOKEN, [](auto& get) { get.value(get.from.hasToken != 0); }},
    {MGMTSESSIONINFO_PROTOCOL, showField<&WebSession::protocol>},
    {MGMTSESSIONINFO_ACTIVESESSION, [](auto& get) { get.value(get.from.active != 0); }},
};

const char* refusalOf(const SingleQuery& query)
{
    if (query.kind == SingleQuery::Several)
        return "Query combination is not supported";
    if (query.kind == SingleQuery::OtherName)
        return "Query parameter is not supported";
    if (query.kind == SingleQuery::Given && query.value != "true" && query.value != "false")
        return "Query parameter value is not supported";
    return nullptr;
}

DaemonReply answerOf(const DaemonMessage& message)
{
    auto reply = askDaemon(message);
    if (reply.status != 0)
        fail(MOX_INVALID_PARAMETER);
    return reply;
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetManagementAppInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const auto reading = readMgmtAppConfig();
    if (reading.unread & NON_ADMIN_ACCESS)
        PropertyGet(session, *instance).refuse(MOX_OBJECT_NOT_FOUND, noConfiguration);
    return mox_GetManagementAppObject(session, *instance, reading);
}

MOX_Result mox::mox_EnumerateManagementAppInstances(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto reading = readMgmtAppConfig();
    if (reading.unread & NON_ADMIN_ACCESS)
        return list.error(libraryError(MOX_OBJECT_NOT_FOUND, "No valid managementapp configuration"),
                          MOX_OP_ENUMERATE_INSTANCES);
    check(mox_GetManagementAppObject(session, list.add(), reading));
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_SetManagementAppInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    SettingsSet set(session, *instance);
    // While REST is off, reads show HTTP as its protocol, whatever is stored.
    const auto& rest = ZORVANT_MGMTAPPCFG_RESTENABLED_ID;
    const WithoutValuesAsRead edited(set, {&rest,
                                           {{&ZORVANT_MGMTAPPCFG_HTTPPROTOCOLENABLED_ID},
                                            {findInteger(*instance, rest) == 1 ? &rest : nullptr},
                                            Setting::ThisSetting},
                                           &ZORVANT_MGMTAPPCFG_MAXRESTSESSIONS_ID,
                                           &ZORVANT_MGMTAPPCFG_HTTPSKEEPALIVEENABLED_ID,
                                           &ZORVANT_MGMTAPPCFG_AUTHMODE_ID});
    check(setProperties(set, rules));
    if (const int32_t status = changeMgmtAppConfig(set.settings, set.given); status < 0)
        set.refuseWith(status);
    return success();
}

MOX_Result mox::mox_EnumerateManagementSessionInfo(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto query = singleQuery(*session, "active");
    if (const char* refusal = refusalOf(query))
        return list.error(libraryError(MOX_QUERY_NOT_SUPPORTED, refusal));

    const auto reply = answerOf(listSessions);
    const auto records = reply.reader().records(sessionSize);
    for (const auto& record : records) {
        const WebSession login(record);
        if (query.kind == SingleQuery::Given && login.active != (query.value == "true"))
            continue;
        list.add(login, sessionRules);
    }
    MOX_LOG(Trace, "Operation successful");
    return list.finish(records.empty() ? IfNone::AddEmptyList : IfNone::NoEntries);
}

MOX_Result mox::mox_EnumerateManagementRBACInfo(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto reply = answerOf(listMap);
    for (auto record : reply.reader().records(mapEntrySize)) {
        auto& entry = list.add();
        set(session, entry, ZORVANT_MGMTRBACINFO_URL_ID, record.text(257));
        set(session, entry, ZORVANT_MGMTRBACINFO_RBACCLASS_ID, record.text(51));
        set(session, entry, ZORVANT_MGMTRBACINFO_CONTEXTTYPE_ID, record.text(51));
    }
    MOX_LOG(Trace, "Operation successful");
    return list.finish(IfNone::AddEmptyList);
}
