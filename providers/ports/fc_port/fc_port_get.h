// Zorvant_SwitchFCPort: what the rules share that read a port.
#pragma once

#include <map>
#include <memory>
#include <utility>

#include "core/kit/provider.h"
#include "platform/ports/port_lists.h"
#include "platform/ports/ports.h"
#include "platform/switch/features.h"
#include "tarix/isw.h"
#include "tarix/port_config.h"

namespace mox {

// Settings or capabilities of a port; all off when the platform cannot tell them.
struct PortWords {
    int status = 0;
    uint32_t words[4]{};

    bool has(PortBits bits) const { return (words[bits.word] & bits.mask) == bits.mask; }
};
PortWords portSettings(int32_t port);
PortWords portCapabilities(int32_t port);

// What a port service answered: an error when negative, else a warning. In the platform's words without a text.
mox_obj_err_t portError(int code, std::string_view text);
mox_obj_err_t portAnswer(int32_t port, int code);

// Answers of the platform that several rules need. Each kind is a struct of the theme that needs it;
// its constructor asks, the first time that a rule wants it.
class SharedAnswers {
public:
    template <typename Answer, typename From>
    const Answer& get(From& from)
    {
        static constexpr char kind = 0;
        for (const auto& [knownKind, answer] : answers) {
            if (knownKind == &kind)
                return *static_cast<const Answer*>(answer.get());
        }
        const auto answer = std::make_shared<const Answer>(from);
        answers.emplace_back(&kind, answer);
        return *answer;
    }

private:
    std::vector<std::pair<const void*, std::shared_ptr<const void>>> answers;
};

// An operation that reads FC ports, one or all of them.
struct FcPortReading {
    const bool inAccessGateway = inAccessGatewayMode();
    SharedAnswers answers;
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
    const PortWords& settings();
    bool hasSettings(); // else the property says that they cannot be read
    const PortWords& capabilities();
    SlotPort place();
    const Wwn& wwn();

    // shared<PortType>(): of this port. sharedByAll<RouterView>(): of the whole operation.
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

private:
    std::optional<PortWords> knownSettings;
    std::optional<PortWords> knownCapabilities;
    std::optional<SlotPort> knownPlace;
    std::optional<Wwn> knownWwn;
    SharedAnswers answers;
};

// The FC router's EX-ports and its routes to their fabrics; codes of the service when it has none.
struct RouterView {
    explicit RouterView(const FcPortReading&);

    int portStatus = 0;
    int routeStatus = 0;
    std::map<int32_t, ExPortConfig> ports;
    std::vector<IswRoute> routes;
};

// The buffers that a link needs, as it is or as the request describes it.
struct BufferNeeds {
    explicit BufferNeeds(const FcPortGet&);

    int code = 0; // negative: the platform cannot tell
    PortBufferNeeds needs{};
};

// A rule for a value that is one of the record's bits, and one for a setting that is on or off.
template <PortRecord::Kind kind>
void getKind(FcPortGet& get)
{
    get.value(get.isA(kind));
}

template <PortBits setting>
void getSetting(FcPortGet& get)
{
    if (get.hasSettings())
        get.value(get.settings().has(setting));
}

} // namespace mox
