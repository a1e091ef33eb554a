#include "core/async/async_record.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "platform/allocated.h"
#include "platform/big_endian.h"
#include "platform/result.h"
#include "tarix/geps.h"
#include "tarix/switch.h"

namespace mox {
namespace {

// The daemon and its clients rely on these offsets.
static_assert(offsetof(MOX_AsyncRecord, id) == 8);
static_assert(offsetof(MOX_AsyncRecord, replyStatus) == 32);
static_assert(offsetof(MOX_AsyncRecord, opcode) == 48);
static_assert(offsetof(MOX_AsyncRecord, command) == 72);
static_assert(offsetof(MOX_AsyncRecord, appName) == 117);
static_assert(offsetof(MOX_AsyncRecord, message) == 240);
static_assert(offsetof(MOX_AsyncRecord, format) == 2312);
static_assert(offsetof(MOX_AsyncRecord, methodName) == 2316);
static_assert(offsetof(MOX_AsyncRecord, roleTable) == 2360);
static_assert(offsetof(MOX_AsyncRecord, pid) == 3384);
static_assert(offsetof(MOX_AsyncRecord, environment) == 3388);
static_assert(offsetof(MOX_Environment, adminDomain) == 104);
static_assert(offsetof(MOX_AsyncRecord, sessionFlags) == 3500);

// Converts the record between this processor's byte order and big-endian, in either direction.
void swapNumbers(MOX_AsyncRecord& record)
{
    for (auto* number : {&record.id,
                         &record.requestType,
                         &record.sequence,
                         &record.replyStatus,
                         &record.activeTxnId,
                         &record.opcode,
                         &record.txnType,
                         &record.txnAction,
                         &record.txnStatus,
                         &record.state,
                         &record.command,
                         &record.context.logicalSwitch,
                         &record.context.hasRights,
                         &record.context.userRole,
                         &record.context.chassisRole,
                         &record.context.mode,
                         &record.format,
                         &record.pid,
                         &record.environment.adminDomain,
                         &record.environment.interface})
        *number = swapOrder(*number);
    for (auto* number : {&record.changedAt, &record.startedAt, &record.sessionFlags})
        *number = swapOrder(*number);
    for (auto& role : record.roleTable)
        role = swapOrder(role);
    for (auto& fabricId : record.context.fabricIds)
        fabricId = swapOrder(fabricId);
}

template <size_t size>
void terminate(char (&text)[size])
{
    text[size - 1] = '\0';
}

// Copies who the calling thread works for, as the switch OS knows it.
void mox_copyGeps(MOX_Environment& environment)
{
    copyText(environment.userName, orEmpty(geps_eff_name()));
    copyText(environment.address, orEmpty(geps_eff_ip_addr()));
    copyText(environment.role, orEmpty(geps_role()));
    environment.adminDomain = geps_ad_code();
    environment.interface = geps_interface();
}

} // namespace

MOX_AsyncRecord recordOf(MOX_RequestType type, int32_t id)
{
    MOX_AsyncRecord record{};
    record.requestType = type;
    record.id = id;
    return record;
}

void describeCaller(MOX_AsyncRecord& record, const MOX_Session& session, const uint8_t* targetWwn,
                    const MOX_AuthInfo* caller)
{
    copyText(record.appName, orEmpty(geps_app_name()));
    copyText(record.appUser, orEmpty(geps_app_user_name()));
    describeAsker(record);
    record.sessionFlags = session.flags;
    std::copy(std::begin(session.roleTable), std::end(session.roleTable), record.roleTable);
    std::copy(std::begin(session.fabricIds), std::end(session.fabricIds), record.context.fabricIds);
    if (targetWwn)
        std::copy_n(targetWwn, sizeof record.context.targetWwn, record.context.targetWwn);
    if (caller) {
        record.context.hasRights = caller->authId ? MOX_RIGHTS_BY_FABRIC : MOX_CALLERS_RIGHTS;
        record.context.userRole = caller->userRole;
        record.context.chassisRole = caller->chassisRole;
        record.context.mode = caller->mode;
    }
}

void describeAsker(MOX_AsyncRecord& record)
{
    mox_copyGeps(record.environment);
    record.context.logicalSwitch = getMySwitch();
}

} // namespace mox

using namespace mox;

void mox_writeAsyncRecord(const MOX_AsyncRecord* record, char bytes[3508])
{
    MOX_AsyncRecord swapped = *record;
    swapNumbers(swapped);
    memcpy(bytes, &swapped, sizeof swapped);
}

void mox_readAsyncRecord(MOX_AsyncRecord* record, const char* bytes, int32_t length)
{
    *record = {};
    memcpy(record, bytes, std::clamp<size_t>(std::max(length, 0), 0, sizeof *record));
    swapNumbers(*record);
    terminate(record->appName);
    terminate(record->appUser);
    terminate(record->className);
    terminate(record->message);
    terminate(record->methodName);
    terminate(record->environment.userName);
    terminate(record->environment.address);
    terminate(record->environment.role);
}
