// Sends messages to the platform's daemons on this control processor.
//
//   constexpr DaemonMessage listSessions{.service = "WEBDIPC", .number = 11, .replyRoom = 58800, .seconds = 30};
//
//   const auto reply = askDaemon(listSessions);
//   if (reply.status != 0) ...
//   for (auto entry : reply.reader().records(588)) ...
#pragma once

#include "platform/big_endian.h"

namespace mox {

struct DaemonMessage {
    const char* service;
    int32_t number;
    int32_t replyRoom = 0; // bytes
    int32_t seconds = 0;   // 0: no time limit
};

// Statuses are those of ipcSendRcv. A request that is not ok() is not sent, and has the status daemonRequestUnfit.
constexpr int daemonRequestUnfit = -1;
constexpr int daemonTimedOut = -5;

struct DaemonReply {
    int status = 0;   // 0: the daemon has replied
    std::string data; // the reply, at most replyRoom bytes; empty after a failure

    RecordReader reader() const& { return RecordReader(data); }
    RecordReader reader() const&& = delete;
};

DaemonReply askDaemon(const DaemonMessage&, const RecordWriter& request = {});

// Sends a message that has no reply.
int tellDaemon(const DaemonMessage&, const RecordWriter& request = {});

} // namespace mox
