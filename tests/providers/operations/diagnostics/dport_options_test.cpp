#include "tarix/standin/operations/diagnostics.h"
#include "tests/providers/operations/diagnostics/documents.h"

namespace mox::test {
namespace {

using DportOptions = Documents;

TEST_F(DportOptions, AreSentBackAsTheyWereRead)
{
    auto& test = tarix::model().ports.at(51).part<tarix::DportTest>().result;
    const auto change = [&](const std::string& leaves) {
        return json("SetInstance", "fibrechannel-diagnostics", "{'name': '0/51', " + leaves + "}");
    };
    const std::string asRead = "'frame-count': 1000000, 'fec': {'enable': 'no', 'active': 'no', 'option': 'no'}, "
                               "'cr': {'enable': 'no', 'active': 'no', 'option': 'no'}, "
                               "'payload-pattern': {'pattern': 'jCJTPAT'}";
    EXPECT_TRUE(lacks(change(asRead + ", 'frame-size': 512, 'diagnostic-control': 1"), "error"));
    EXPECT_EQ(sent(), (Texts{"dport 2 51", "dport 1 51"}));
    EXPECT_EQ(test.frameSize, 512);
    EXPECT_EQ(test.frameCount, 1000000);
    EXPECT_TRUE(holds(change(asRead + ", 'frame-size': 0"), {"invalid frame Size"}));
    EXPECT_TRUE(lacks(change("'frame-size': 512, 'fec': {'active': 'no', 'enable': 'yes', 'option': 'no'}"), "error"));
    EXPECT_TRUE(test.options & DportPortResult::FEC_ENABLED);
    EXPECT_TRUE(holds(change("'frame-size': 512, 'cr': {'enable': 'maybe'}"), {"invalid CR parameter"}));
}

} // namespace
} // namespace mox::test
