// Zorvant_SwitchFCPort: what the rules that read a port have in common.
#pragma once

#include <memory>
#include <utility>

#include "core/kit/provider.h"
#include "platform/allocated.h"
#include "platform/ports/port_lists.h"
#include "platform/ports/ports.h"
#include "platform/switch/features.h"
#include "providers/ports/port_objects.h"
#include "tarix/isw.h"
#include "tarix/port_features.h"
#include "tarix/port_link.h"

namespace mox {

// ---- Answers of the platform

// Settings or capabilities of a port as bits. All are 0 when the platform cannot tell them.
struct PortWords {
    int status = 0;
    uint32_t words[4]{};

    bool has(PortBits bits) const { return (words[bits.word] & bits.mask) == bits.mask; }
    bool hasAnyOf(PortBits bits) const { return (words[bits.word] & bits.mask) != 0; }
};
PortWords portSettings(int32_t port);
PortWords portCapabilities(int32_t port);

// Error records for the codes of a port service: an error for a negative code, else a warning. portAnswer() uses the
// platform's text for the code.
mox_obj_err_t portError(int code, std::string_view text);
mox_obj_err_t portAnswer(int32_t port, int code);
mox_obj_err_t unknownCapabilities(int code);
std::string portCodeText(int32_t port, int code);

bool endsTunnel(const PortRecord&); // whether it is a VE-port, or an EX-port that waits for its tunnel

// ---- Reading

// Keeps answers of the platform that several rules need. Each kind of answer is a struct whose constructor asks the
// platform, when a rule needs the answer for the first time.
class SharedAnswers {
public:
    template <typename Answer, typename From>
    const Answer& get(From& from)
    {
        if (const auto* known = find<Answer>())
            return *known;
        const auto answer = std::make_shared<const Answer>(from);
        answers.emplace_back(&kind<Answer>, answer);
        return *answer;
    }

    // Returns NULL as long as no rule has needed this answer.
    template <typename Answer>
    const Answer* find() const
    {
        for (const auto& [knownKind, answer] : answers) {
            if (knownKind == &kind<Answer>)
                return static_cast<const Answer*>(answer.get());
        }
        return nullptr;
    }

private:
    template <typename Answer>
    static inline char kind = 0; // its address tells the kinds apart

    std::vector<std::pair<const void*, std::shared_ptr<const void>>> answers;
};

// An operation that reads FC ports, one or all of them.
struct FcPortReading {
    const bool ofAllPorts;
    const bool inAccessGateway = inAccessGatewayMode();
    SharedAnswers answers = {};
};

struct PortPlace : SlotPort { // slot and port are -1 when they are unknown
    int32_t subslot = 0;
};

// The FC router's configuration of a port. Empty if it is no EX-port.
struct ExPortAnswer {
    int code = 0;
    ExPortConfig config{};
};

// The reading of one port.
class FcPortGet : public PropertyGet {
public:
    FcPortGet(MOX_Session* session, MOX_Instance& instance, FcPortReading& reading, int32_t port,
              const PortRecord& record)
        : PropertyGet(session, instance), reading(reading), port(port), record(record)
    {
    }

    bool isA(uint32_t kinds) const { return record.kind & kinds; }
    bool is(uint32_t flags) const { return record.flags & flags; }
    bool isOnline() const { return record.state == PortRecord::ONLINE; }
    bool isVePort() const { return record.attributes & PortRecord::VE_PORT; }
    bool isInternal() const { return record.internal & INTERNAL_PORT; }
    bool isLogical() const;
    bool isIcl() const;
    bool isFcoe() const;
    bool isDport(); // by configuration, or while a test runs
    bool hasApplicationHeader();

    const PortWords& settings();
    const PortWords& capabilities();
    const ExPortAnswer& exPort();
    // These leave the property without a value if the settings or capabilities cannot be read.
    bool knowsSettings() { return onlyIf(settings().status == 0); }
    bool knowsCapabilities() { return onlyIf(capabilities().status == 0); }
    // These add an error to the property if the data cannot be read.
    bool hasSettings();
    bool hasCapabilities();
    bool hasExPortConfig();

    const PortPlace& place();
    int32_t bladeId() const;
    const Wwn& wwn();
    // The routes of this EX-port that start at a domain, in the router's order.
    std::vector<const IswRoute*> routesFrom(int32_t domain);

    // For properties that not every port has: leaves the property without a value if the condition is false.
    bool onlyIf(bool isSo)
    {
        if (!isSo)
            unsupported();
        return isSo;
    }
    // The same for an answer of the platform, which is negative when it does not know.
    bool isKnown(int answer) { return onlyIf(answer >= 0); }
    void valueIfKnown(int answer)
    {
        if (isKnown(answer))
            value(answer);
    }
    void switchIfKnown(int answer)
    {
        if (isKnown(answer))
            value(answer != 0);
    }

    // Answers that are fetched once: for this port, as in shared<PortType>(), or for all ports of the operation, as in
    // sharedByAll<Latencies>().
    template <typename Answer>
    const Answer& shared()
    {
        return answers.get<Answer>(*this);
    }
    template <typename Answer>
    const Answer& sharedByAll()
    {
        return reading.answers.get<Answer>(reading);
    }

    FcPortReading& reading;
    const int32_t port;
    const SwitchHandle handle = switchHandle();
    const PortRecord& record;
    std::optional<PortBufferUsage> bufferUsage; // measured for REST clients

private:
    std::optional<PortWords> knownSettings;
    std::optional<PortWords> knownCapabilities;
    std::optional<ExPortAnswer> knownExPort;
    std::optional<PortPlace> knownPlace;
    std::optional<Wwn> knownWwn;
    SharedAnswers answers;
};

// The port channel that a port belongs to. Only REST clients see it.
struct PortChannel {
    explicit PortChannel(FcPortGet&);

    bool isMember = false;
    std::string member; // "slot/port"
    std::string name;
};

// The buffers that a link needs: the port's present link, or the one that the request describes.
struct BufferNeeds {
    explicit BufferNeeds(const FcPortGet&);

    int code = 0; // negative: the platform cannot tell them
    PortBufferNeeds needs{};
};

void measureBuffers(FcPortGet&);
int32_t domainInFabric(SwitchHandle); // the domain id of this switch in the fabric

} // namespace mox
