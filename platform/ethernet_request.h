// Sends requests to the Ethernet configuration service: for FCoE, port channels, LLDP and Ethernet interfaces.
//
//   auto request = EthernetMessages::lldpQuery.record();
//   request.u32(operation).text(name, 64);
//   const auto reply = askEthernetService(EthernetMessages::lldpQuery, request);
//   if (reply.status != 0) ... reply.errorText()
//   for (auto entry : reply.reader().at(9).records(666)) ...
#pragma once

#include "platform/big_endian.h"
#include "tarix/ucid.h"

namespace mox {

struct EthernetMessage {
    UcidService service;
    int32_t number;
    size_t size; // of the request
    UcidMode mode = UCID_REQUEST;

    RecordWriter record() const { return RecordWriter(size); }
};

namespace EthernetMessages {
constexpr EthernetMessage fabricMap{UCID_FCOE, 1, 72};
constexpr EthernetMessage fcoeSwitch{UCID_FCOE, 2, 12};
constexpr EthernetMessage fcoeProvision{UCID_FCOE, 5, 304}; // only a negative status is a failure
constexpr EthernetMessage fipReset{UCID_FCOE, 6, 96};
constexpr EthernetMessage fcoeQuery{UCID_FCOE, 9, 120, UCID_STATUS_QUERY};
constexpr EthernetMessage portChannel{UCID_LACP, 7, 124};
constexpr EthernetMessage channelMember{UCID_LACP, 8, 120};
constexpr EthernetMessage dynamicChannelQuery{UCID_LACP, 11, 44};
constexpr EthernetMessage staticChannelQuery{UCID_LACP, 12, 44};
constexpr EthernetMessage lldpGlobal{UCID_INTERFACES, 100, 516};
constexpr EthernetMessage lldpProfile{UCID_INTERFACES, 101, 516};
constexpr EthernetMessage lldpInterface{UCID_INTERFACES, 102, 516};
constexpr EthernetMessage lldpQuery{UCID_INTERFACES, 103, 144};
constexpr EthernetMessage lldpClear{UCID_INTERFACES, 105, 144};
constexpr EthernetMessage managementQuery{UCID_INTERFACES, 114, 144};
constexpr EthernetMessage managementClear{UCID_INTERFACES, 115, 144};
} // namespace EthernetMessages

// The status of a request that is not ok() and so is not sent.
constexpr int ethernetRequestUnfit = -1;

struct EthernetReply {
    EthernetMessage message;
    int status = 0; // 0, or an error number
    UcidError error{};
    bool hasData = false; // successes may have no data, and failures may have some
    std::string data{};

    RecordReader reader() const& { return RecordReader(data); }
    RecordReader reader() const&& = delete;

    std::string errorText() const; // the service's text for its error
};

EthernetReply askEthernetService(const EthernetMessage&, const RecordWriter& request);

// Asks the service of the standby control processor. The caller says how much room the reply gets.
EthernetReply askStandbyEthernetService(const EthernetMessage&, const RecordWriter& request, size_t replyRoom);

// Returns the service's text for an error number that the library has found itself.
std::string ethernetErrorText(const EthernetMessage&, int32_t errorNumber);

} // namespace mox
