/*
 * Checks the helpers that parse, trim, clean and encode text. Only the error text of the extension
 * service needs the switch fixture; the others are plain functions from text to result.
 */
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"

#include "platform/text/base64.h"
#include "tests/fixture.h"
#include "tarix/standin/ethernet/extension.h"

namespace mox::test {
namespace {

class ValuesTest : public SwitchTest {};

TEST_F(ValuesTest, ErrorTextOfTheExtensionServiceIsOneLine)
{
    tarix::lastEsmText() = "Tunnel 1 & 2\nare busy\n";
    EXPECT_EQ(mox_esm_lasterr(0), "Tunnel 1 & 2 are busy");
}

} // namespace

TEST(Texts, AreTrimmedAndCleaned)
{
    EXPECT_EQ(mox_parse_booleanv2("true"), 1);
    EXPECT_EQ(mox_parse_booleanv2("false"), 0);
    // Only the exact lower-case words count; -1 tells everything else from false.
    for (const char* text : {"True", "TRUE", "true ", "1", ""})
        EXPECT_EQ(mox_parse_booleanv2(text), -1) << text;

    EXPECT_EQ(trimbuffer("  a b \r\n"), "a b");
    EXPECT_EQ(trimbuffer(" \t "), "");
    // Unlike trimbuffer, trim keeps leading blanks.
    EXPECT_EQ(trim(" a b \t\r\n"), " a b");
    EXPECT_EQ(trim("caf\xc3\xa9 "), "caf\xc3\xa9");
    EXPECT_EQ(strToLowerCase("Port-X7"), "port-x7");
    EXPECT_TRUE(isLowerCase("ge7"));
    EXPECT_FALSE(isLowerCase("ge-7"));
    // The length is given because the text holds a zero byte, at which a plain literal would end.
    EXPECT_EQ(mox_replaceNonPrintableChar({"a\0b\x7f\xe9 ~", 7}), "a.b.. ~");

    std::string buffer = "12345";
    // With a limit of 10, 5 + 4 = 9 characters are refused and the buffer stays as it was, while 5
    // + 3 = 8 fit.
    EXPECT_EQ(cpy_data(buffer, "1234", 10), -1);
    EXPECT_EQ(cpy_data(buffer, "678", 10), 0);
    EXPECT_EQ(buffer, "12345678");
}

TEST(Texts, ReadBackFromBase64)
{
    // The literal is split because a and b are hex digits and would otherwise extend the escape.
    const std::string bytes("\0\xff"
                            "ab",
                            4);
    for (size_t length = 1; length <= bytes.size(); ++length)
        EXPECT_EQ(base64Decode(base64Encode(bytes.substr(0, length))), bytes.substr(0, length));
    EXPECT_EQ(base64Encode("Man"), "TWFu");
    EXPECT_EQ(base64Encode("M"), "TQ==");
    EXPECT_EQ(base64Encode(""), "");
    EXPECT_EQ(base64Decode(""), std::nullopt);
    EXPECT_EQ(base64Decode("TWFuTQ"), std::nullopt);
}

} // namespace mox::test
