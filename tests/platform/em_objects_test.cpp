#include <gtest/gtest.h>

#include <optional>
#include <string>

#include "platform/guards.h"
#include "platform/switch/em_objects.h"
#include "platform/switch/remote_support.h"
#include "platform/system/shared_segment.h"
#include "tarix/standin/control.h"
#include "tarix/ipc.h"

using namespace mox;

namespace {

EmObject object(int32_t number, int32_t sensors, int32_t owner = -1, int32_t absent = 0)
{
    EmObject object{};
    object.number = number;
    object.sensors = sensors;
    object.owner = owner;
    object.absent = absent;
    return object;
}

std::string number(uint32_t value)
{
    return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}

// Answers as the daemon does, byte by byte.
class EmObjectsTest : public ::testing::Test {
protected:
    EmObjectsTest()
    {
        tarix::reset();
        daemon.emplace("MOXDIPC", [this](const auto& request) { return answer(request); });
    }

    std::optional<std::string> answer(const tarix::IpcRequest& request)
    {
        if (request.message == 3)
            return number(counted);
        if (request.message == 39)
            return request.data == std::string(340, 'r') ? threadReply : "";
        if (request.message != 2 && request.message != 4)
            return std::nullopt;
        const auto id = uint8_t(request.data[0]) << 24 | uint8_t(request.data[1]) << 16 |
                        uint8_t(request.data[2]) << 8 | uint8_t(request.data[3]);
        auto segment = SharedSegment::adopt(id);
        EXPECT_EQ(request.data.substr(4), number(request.message == 2 ? counted : 1));
        EXPECT_GE(segment.size(), records.size());
        records.copy(segment.data(), segment.size());
        segment.release();
        return number(written);
    }

    int32_t counted = 0;
    int32_t written = 0;
    std::string records;
    std::string threadReply;
    std::optional<tarix::IpcService> daemon;
};

TEST_F(EmObjectsTest, RecordsKeepTheirLayoutOnTheWay)
{
    std::vector<MOX_EmObject> objects(1);
    EXPECT_EQ(mox_getAllEmObjects(objects), 0);
    EXPECT_TRUE(objects.empty());

    // The daemon writes fewer objects than it has counted.
    counted = 3;
    written = 2;
    records = number(7) + number(1) + "abcd" + number(1) + number(2) + "12345678" + number(-1) + "efgh" + number(5) +
              number(0x207) + std::string(52, 'z');
    ASSERT_EQ(records.size(), 96u);
    records += records;
    EXPECT_EQ(mox_getAllEmObjects(objects), 0);
    ASSERT_EQ(objects.size(), 2u);
    const auto& second = objects[1];
    EXPECT_EQ(second.number, 7);
    EXPECT_EQ(second.absent, 1);
    EXPECT_EQ(second.usable, 1);
    EXPECT_EQ(second.objectClass, 2);
    EXPECT_EQ(second.owner, -1);
    EXPECT_EQ(second.sensors, 5);
    EXPECT_EQ(second.handle, 0x207);
    EXPECT_EQ(second.reserved44[51], 'z');

    records = number(12) + number(17) + std::string(272, '\0');
    records.replace(114, 5, "model");
    records.replace(269, 8, "\x10\0\0\5\x1e\1\2\3", 8);
    written = 1;
    MOX_EmChassisObject chassis{};
    EXPECT_EQ(mox_getEmChassisObject(chassis), 0);
    EXPECT_EQ(chassis.modules, 12);
    EXPECT_EQ(chassis.packageType, 17);
    EXPECT_STREQ(chassis.model, "model");
    EXPECT_EQ(chassis.wwn[7], 3);
}

TEST_F(EmObjectsTest, FailuresAreNoObjects)
{
    std::vector<MOX_EmObject> objects;
    MOX_EmChassisObject chassis{};
    tarix::fail("ipcSendRcv", 5); // a positive failure must not be taken for a number of objects
    EXPECT_EQ(mox_getAllEmObjects(objects), 5);
    counted = written = -3;
    EXPECT_EQ(mox_getAllEmObjects(objects), -3);
    EXPECT_EQ(mox_getEmChassisObject(chassis), -3);
    EXPECT_TRUE(objects.empty());
}

TEST_F(EmObjectsTest, TheDaemonAsksItself)
{
    local_moxdGetAllEmObj = [](MOX_EmObject** out) {
        *out = static_cast<MOX_EmObject*>(calloc(2, sizeof(MOX_EmObject)));
        (*out)[1].number = 9;
        return 2;
    };
    local_moxdGetEmChassisObject = [](MOX_EmChassisObject**) { return 0; }; // as when memory is short
    std::vector<MOX_EmObject> objects;
    MOX_EmChassisObject chassis{};
    EXPECT_EQ(mox_getAllEmObjects(objects), 0);
    EXPECT_EQ(mox_getEmChassisObject(chassis), -1);
    local_moxdGetAllEmObj = nullptr;
    local_moxdGetEmChassisObject = nullptr;
    ASSERT_EQ(objects.size(), 2u);
    EXPECT_EQ(objects[1].number, 9);
    EXPECT_TRUE(tarix::journal(tarix::Event::Sent).empty());
}

TEST_F(EmObjectsTest, ObjectsAndSensorsAreFoundByNumber)
{
    const EmObject objects[] = {object(1, 2), object(2, 8, -1, 1), object(4, 4, 5), object(9, 1, 0)};
    EXPECT_EQ(getEmObjIndex(objects, 4), 2);
    EXPECT_EQ(getEmObjIndex(objects, 5), 4);
    EXPECT_EQ(getEmObjIndex(objects, 5, true), 3);
    EXPECT_EQ(getEmObjIndex(objects, 2, true, [](const auto& object) { return !object.absent; }), 2);

    EXPECT_EQ(getNumSensors(objects), 3); // without those of logical switch 5
}

TEST_F(EmObjectsTest, TheDaemonJudgesThreadUpdates)
{
    MOX_ThreadRecord record;
    memset(&record, 'r', sizeof record);
    for (const auto& [reply, status] : {std::pair{"updated", 0}, {"update FAILED", -1}, {"", 0}}) {
        threadReply = reply;
        testing::internal::CaptureStdout();
        EXPECT_EQ(updateMoxThread(&record), status);
        EXPECT_EQ(testing::internal::GetCapturedStdout(), std::string(reply) + "\n");
    }
    tarix::fail("ipcSendRcv", -5);
    EXPECT_EQ(updateMoxThread(&record), -5);
}

} // namespace
