// When the parser gets no memory, the document must not be called faulty or be read only in part.
#include <gtest/gtest.h>

#include <cerrno>

#include <jansson.h>
#include <libxml/xmlmemory.h>

#include "tests/codecs/decode_test.h"

using namespace mox;
using namespace mox::test;

namespace {

// Counts the allocations that still succeed. The one that finds 0 here fails and leaves -1, so a
// value of 0 or more after a decode shows that no allocation failed.
int blocksLeft = 0;
bool getsAround = false; // as malloc does when one way to get memory is closed

bool isShort()
{
    // With 2 on entry, three calls see 2, 1 and 0; the third fails, and later ones see negative
    // values and succeed again.
    const bool isLast = blocksLeft-- == 0;
    // The error number is set even when memory is then handed out, so a decoder that goes by errno
    // alone would report a shortage that never was.
    if (isLast || getsAround)
        errno = ENOMEM;
    return isLast && !getsAround;
}

void* allocate(size_t size)
{
    return isShort() ? nullptr : malloc(size);
}

void* reallocate(void* block, size_t size)
{
    return isShort() ? nullptr : realloc(block, size);
}

char* duplicate(const char* text)
{
    return isShort() ? nullptr : strdup(text);
}

class DecodeMemoryTest : public DecodeTest {
protected:
    DecodeMemoryTest()
    {
        json_set_alloc_funcs(allocate, free);
        xmlMemSetup(free, allocate, reallocate, duplicate);
    }
    ~DecodeMemoryTest() override
    {
        json_set_alloc_funcs(malloc, free);
        xmlMemSetup(free, malloc, realloc, strdup);
    }

    // Decodes again and again, while each allocation in turn fails.
    template <typename Decode>
    void expectWholeOrShort(Decode decode)
    {
        // A decode that needs 12 blocks fails at places 0 to 11; place 12 leaves the counter at 0
        // and ends the loop with the whole text.
        int place = 0;
        for (;; ++place) {
            blocksLeft = place;
            const MOX_Result result = decode();
            if (blocksLeft >= 0) {
                EXPECT_EQ(outcome(result), "SampleString=" + text);
                break;
            }
            EXPECT_EQ(result.code, MOX_NO_RESOURCES) << "block " << place << ": " << result.text;
        }
        // Without the hooks the first pass would succeed and the loop would prove nothing, hence
        // the lower bound.
        EXPECT_GT(place, 10);
        getsAround = true;
        EXPECT_EQ(outcome(decode()), "SampleString=" + text);
        getsAround = false;
    }

    const std::string text = std::string(3000, 'x');
};

TEST_F(DecodeMemoryTest, AJsonDocumentIsReadWholeOrNotAtAll)
{
    const auto document = R"({"request": {"restFormat": 2, "restOperation": 16, "classname": "sample-container",
        "opcode": "SetInstance", "class": {"sample-container": {"sample-string": ")" +
                          text + R"("}}}})";
    expectWholeOrShort([&] { return decodeJson(document); });
}

TEST_F(DecodeMemoryTest, AnXmlDocumentIsReadWholeOrNotAtAll)
{
    const auto document = "<Request objectCount='1' opcode='SetInstance' restFormat='1'><Class name='sample-container'>"
                          "<sample-container><sample-string>" +
                          text + "</sample-string></sample-container></Class></Request>";
    expectWholeOrShort([&] { return decodeXml(document); });
}

} // namespace
