// PcieHealth: tests the PCIe links of one slot, or of all.
#include "core/kit/required.h"
#include "providers/operations/diagnostics.h"
#include "providers/operations/slots/classes.h"
#include "tarix/em_units.h"
#include "tarix/product.h"
#include "tarix/slots.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

constexpr int32_t allSlots = 255;
constexpr char noCount[] = "Unable to retrieve slot count information";

constexpr Word<> outcomeTexts[] = {
    {"SUCCESS.", PCI_PASSED},
    {"FAILURE.", PCI_FAILED},
    {"This test cannot be run on STANDBY CP.", PCI_ON_STANDBY},
    {"This test cannot be run on Single CP switch or Non-redundant chassis.", PCI_NOT_REDUNDANT},
    {"This test cannot be run as STANDBY CP runs lower version firmware.", PCI_OLD_STANDBY},
    {"This test cannot be run since the slot number is invalid.", PCI_INVALID_SLOT},
    {"This test cannot be run on vacant slots.", PCI_VACANT_SLOT},
    {"This test cannot be run on CP blades", PCI_CP_BLADE},
};

struct Outcome {
    int32_t slot;
    int32_t code;
};

// Tests all slots. Returns the outcomes of those that have something to test.
std::vector<Outcome> testAll(int32_t slots)
{
    std::vector<Outcome> outcomes;
    for (int32_t slot = 1; slot <= slots; ++slot) {
        const int32_t code = em_syshealth_slotpcitest(slot, 0, 0, slot == 1);
        if (code == PCI_INVALID_SLOT || code == PCI_VACANT_SLOT || code == PCI_CP_BLADE)
            continue;
        const bool lacksStandby = !outcomes.empty() && outcomes.front().code == PCI_NOT_REDUNDANT;
        outcomes.push_back({slot, lacksStandby ? outcomes.front().code : code});
    }
    return outcomes;
}

std::vector<Outcome> test(const ObjectRequest& request)
{
    const auto given = requiredKeyInteger(request, ZORVANT_PCIEHEALTH_SLOTID_ID, "Slot No is absent in the input");
    const auto refuseSlot = [&](const char* text) {
        refuseProperty(request, ZORVANT_PCIEHEALTH_SLOTID_ID, libraryError(MOX_INVALID_PARAMETER, text));
    };
    int slots = 0;
    if (em_GetGenericCount(emSlots, &slots) != 0)
        refuseSlot(noCount);
    if (slots == 1)
        refuseSlot("Test can only be executed on chassis platforms.");
    const auto slot = static_cast<int32_t>(given);
    if (slot == allSlots) {
        const int32_t all = fchassisGetNumSlots();
        if (all <= 0)
            refuseSlot(noCount);
        return testAll(all);
    }
    return {{slot, em_syshealth_slotpcitest(slot, 0, 0, true)}};
}

} // namespace

MOX_Result mox::mox_PcieHealth(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    return withSoleInput(session, operation, {ZORVANT_PCIEHEALTH_ID.name}, [&](const ObjectRequest& request) {
        InstanceList answers;
        for (const auto& outcome : test(request)) {
            auto answer = newObject(session, targetWwn, ZORVANT_PCIEHEALTH_ID);
            set(session, *answer, ZORVANT_PCIEHEALTH_SLOTID_ID, outcome.slot);
            set(session, *answer, ZORVANT_PCIEHEALTH_PCILINKSTATUS_ID,
                wordOfValue(outcomeTexts, outcome.code, "Unknown error, retry."));
            answers.add(std::move(answer));
        }
        if (answers.size() > 0)
            addResults(*operation, answers.release());
    });
}
