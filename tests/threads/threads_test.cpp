// Sixteen threads read every class and send the example changes, across the logical switches of a chassis.
#include <filesystem>
#include <fstream>
#include <random>

#include <mox/records.h>

#include "moxd/inventory.h"
#include "tests/threads/threads_test.h"

namespace mox::test {
namespace {

constexpr size_t threadsPerDocument = 4; // at about the same time, so that each provider also runs beside itself

void addExamples(std::vector<Document>& documents)
{
    const std::set<std::string> disruptive = {"blade-change", "chassis-slot-power-off", "configuration-download",
                                              "firmware-download"};
    for (const auto& file : std::filesystem::recursive_directory_iterator(EXAMPLE_REQUESTS)) {
        if (!file.is_regular_file() || disruptive.contains(file.path().stem()))
            continue;
        std::ifstream stream(file.path());
        const uint32_t flags = file.path().extension() == ".json" ? uint32_t{MOX_SESSION_REST} : 0;
        documents.push_back({file.path(), {std::istreambuf_iterator<char>(stream), {}}, flags});
    }
}

TEST_F(Threads, ReadAndChangeSideBySideEachOnItsOwnLogicalSwitch)
{
    local_moxdGetAllEmObj = moxd::copyObjects;
    local_moxdGetEmChassisObject = moxd::copyChassis;

    auto documents = allReads();
    addExamples(documents);
    std::ranges::shuffle(documents, std::mt19937(::testing::UnitTest::GetInstance()->random_seed()));

    Counter sent, succeeded;
    add(16, [&](Client& client) {
        const auto& document = documents[sent.next() / threadsPerDocument % documents.size()];
        if (client.send(document.text, document.flags).result.code == MOX_SUCCESS)
            succeeded.next();
        client.expectOwnSwitch(client.send("<Request" + whichSwitch + "</Request>"));
    });
    runSideBySide("moxd"); // this name keeps the library from using the daemon
    std::cout << sent.value() << " of them from " << documents.size() << " documents, " << succeeded.value()
              << " succeeded\n";

    local_moxdGetAllEmObj = nullptr;
    local_moxdGetEmChassisObject = nullptr;
}

} // namespace
} // namespace mox::test
