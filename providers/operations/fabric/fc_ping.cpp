// FCPing: sends echo frames to one or two devices or to a switch, or only checks whether two devices are zoned
// together.
#include "core/kit/required.h"
#include "platform/switch/switch_records.h"
#include "providers/operations/diagnostics.h"
#include "providers/operations/fabric/classes.h"
#include "tarix/fabric.h"
#include "tarix/fabric_probes.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

// The ends of a ping as the request names them. A missing one is empty or 0.
struct Ends {
    std::string source;
    std::string destination;
    int32_t domain;
    std::string switchWwn;
};

Ends mox_ValidateFCPingZoneParamsInstance(const ObjectRequest& request)
{
    const auto refuse = [&](const MOX_PropertyDesc& descriptor, const char* text) {
        refuseProperty(request, descriptor, libraryError(MOX_INVALID_PARAMETER, text));
    };
    const auto textOfEnd = [&](const MOX_PropertyDesc& descriptor, const char* withoutValue) {
        const auto text = findText(request.instance, descriptor);
        if (!text && find(request.instance, descriptor))
            refuse(descriptor, withoutValue);
        return std::string(text.value_or(""));
    };
    Ends ends;
    ends.source = textOfEnd(ZORVANT_FCPINGZONEPARAMS_SRCPORTWWN_ID, "Source Port wwn value is incorrect ");
    ends.destination = textOfEnd(ZORVANT_FCPINGZONEPARAMS_DSTPORTWWN_ID, "Destination Port value is incorrect ");
    const auto domain = findInteger(request.instance, ZORVANT_FCPINGZONEPARAMS_DSTDOMNUM_ID);
    if (domain == 0)
        refuse(ZORVANT_FCPINGZONEPARAMS_DSTDOMNUM_ID, "Destination Domain Number is incorrect ");
    ends.domain = static_cast<int32_t>(domain.value_or(0));
    ends.switchWwn = textOfEnd(ZORVANT_FCPINGZONEPARAMS_DSTSWITCHWWN_ID, "Destination Switch wwn value is incorrect ");
    return ends;
}

void parse(const ObjectRequest& request, const std::string& text, uint8_t wwn[8], const char* fault)
{
    if (wwnscanf(text.c_str(), wwn) < 0 || mox_isWWNZero(wwn))
        request.refuse(MOX_INVALID_PARAMETER, fault);
}

int32_t portIdOf(const ObjectRequest& request, const uint8_t wwn[8], const char* fault)
{
    constexpr int32_t noDevice = -2;
    const int32_t id = nsWwnToId(wwn);
    if (id < 0)
        refuseObject(request, applicationError(noDevice, fault));
    return id;
}

FcPingRequest resolve(const ObjectRequest& request, const Ends& ends)
{
    FcPingRequest ping{};
    if (!ends.source.empty()) {
        parse(request, ends.source, ping.sourceWwn, "Failed to parse source port wwn");
        ping.sourceId = portIdOf(request, ping.sourceWwn, "No Device is found with source wwn");
        if (ends.destination.empty())
            request.refuse(MOX_INVALID_PARAMETER, "Destination port wwn not specified");
    }
    if (!ends.destination.empty()) {
        parse(request, ends.destination, ping.destinationWwn, "Failed to parse destination port wwn");
        ping.destinationId = portIdOf(request, ping.destinationWwn, "No Device is found with destination wwn");
        ping.flags = FcPingRequest::DESTINATION_BY_WWN |
                     (ends.source.empty() ? FcPingRequest::TO_PORT : FcPingRequest::BETWEEN_PORTS);
        return ping;
    }
    if (!ends.switchWwn.empty()) {
        parse(request, ends.switchWwn, ping.destinationWwn, "Failed to parse destination switch wwn");
        ping.destinationDomain = ffabGetSwitchID(switchHandle(), ping.destinationWwn);
    } else if (ends.domain != 0) {
        ping.destinationDomain = ends.domain;
    } else {
        request.refuse(MOX_INVALID_PARAMETER, "Failed to parse destination information");
    }
    ping.destinationId = fabGetElementID(switchRecord(), ping.destinationDomain);
    if (ping.destinationDomain < 0 || ping.destinationId < 0) // the frames would go to nobody's address
        refuseObject(request, applicationError(FCPING_BAD_DESTINATION, "fcPing Command failed"));
    ping.flags = FcPingRequest::TO_SWITCH;
    return ping;
}

Wwn destinationOf(const FcPingRequest& ping)
{
    auto wwn = std::to_array(ping.destinationWwn);
    if (mox_isWWNZero(wwn.data()))
        bestEffort(ffabGetWwn(switchHandle(), ping.destinationDomain, wwn.data()));
    return wwn;
}

InstancePtr mox_CreateFCPingResponseObjectAttributes(MOX_Session* session, const uint8_t* targetWwn,
                                                     const uint8_t wwn[8], const FcPingStatistics& frames)
{
    auto response = newObject(session, targetWwn, ZORVANT_FCPINGRESPONSE_ID);
    if (!mox_isWWNZero(wwn)) // zero if it is not known
        set(session, *response, ZORVANT_FCPINGRESPONSE_PORTWWN_ID, wwnText(wwn));
    set(session, *response, ZORVANT_FCPINGRESPONSE_NFRAMESSENT_ID, frames.sent);
    set(session, *response, ZORVANT_FCPINGRESPONSE_NFRAMESRECEIVED_ID, frames.received);
    set(session, *response, ZORVANT_FCPINGRESPONSE_NFRAMESREJECTED_ID, frames.rejected);
    set(session, *response, ZORVANT_FCPINGRESPONSE_NFRAMESTIMEDOUT_ID, frames.timedOut);
    set(session, *response, ZORVANT_FCPINGRESPONSE_ROUNDTRIPMIN_ID, frames.shortest);
    set(session, *response, ZORVANT_FCPINGRESPONSE_ROUNDTRIPAVG_ID, frames.average);
    set(session, *response, ZORVANT_FCPINGRESPONSE_ROUNDTRIPMAX_ID, frames.longest);
    return response;
}

// Runs a ping. Returns a copy of the input object, and a response for each end.
InstanceList run(const ObjectRequest& request, const uint8_t* targetWwn)
{
    auto ping = resolve(request, mox_ValidateFCPingZoneParamsInstance(request));
    const bool testsZoning = findInteger(request.instance, ZORVANT_FCPINGZONEPARAMS_ZONECHECK_ID).value_or(0);
    if (!testsZoning)
        ping.flags |= FcPingRequest::SEND_FRAMES;
    FcPingReply reply{};
    if (const int32_t code = fcPingCommand(&ping, &reply))
        refuseObject(request, applicationError(code, "fcPing Command failed"));
    if (testsZoning)
        set(request.session, request.instance, ZORVANT_FCPINGZONEPARAMS_ISZONED_ID,
            (reply.zoning & FcPingReply::ZONED) != 0);

    InstanceList answer;
    answer.add(cloneOf(request));
    if (ping.flags & FcPingRequest::BETWEEN_PORTS)
        answer.add(mox_CreateFCPingResponseObjectAttributes(request.session, targetWwn, ping.sourceWwn, reply.source));
    answer.add(mox_CreateFCPingResponseObjectAttributes(request.session, targetWwn, destinationOf(ping).data(),
                                                        reply.destination));
    return answer;
}

} // namespace

MOX_Result mox::mox_FCPing(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const SoleInput input{.className = ZORVANT_FCPINGZONEPARAMS_ID.name,
                          .foreignText = "Invalid Class Name - Zorvant_FCPingZoneParams class expected"};
    if (operation->objects.count == 0)
        return failure(MOX_INVALID_PARAMETER, input.tooManyText);
    return withSoleInput(session, operation, input, [&](const ObjectRequest& request) {
        addResults(*operation, run(request, targetWwn).release());
    });
}
