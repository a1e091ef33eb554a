/*
 * Helpers for the tests that turn replies, collected rows and error records into values that are
 * easy to compare, mostly plain texts.
 */
#include "tests/fixture.h"

#include "tests/documents.h"

namespace mox::test {

std::string SwitchTest::send(const std::string& document)
{
    return replyTo(session, wwn, document).text();
}

std::vector<InstancePtr> takeCollected(MOX_Session& session)
{
    std::vector<InstancePtr> rows;
    for (const auto& node : NodesOf<MOX_CollectedRow>{session.collected})
        rows.emplace_back(node.row);
    // The rows now belong to the InstancePtrs, so only the list itself is given up here.
    lstFree(&session.collected);
    return rows;
}

int32_t idIn(const std::string& reply)
{
    const char* property = strcasestr(reply.c_str(), "name=\"id\"");
    const size_t place = property ? reply.find("<Value>", property - reply.c_str()) : reply.find("message-id");
    // Without a digit from 1 to 9, npos is cut to the reply's size. Then atoi reads an empty text,
    // and its 0 fails the check below.
    const int32_t id = atoi(reply.c_str() + std::min(reply.find_first_of("123456789", place), reply.size()));
    EXPECT_GT(id, 0) << reply;
    return id;
}

std::string textOfHalf(const MOX_ErrorHalf& error)
{
    return std::string(*error.desc ? error.desc : "(no text)") + (error.severity == MOX_WARNING ? " (warning)" : "");
}

std::string textWithCode(const MOX_ErrorHalf& error)
{
    // Codes below 0x10000 are shown in decimal, the others in hex: 7 gives "(7)", and 0x10001
    // gives "(0x10001)".
    return textOfHalf(error) + format(error.rc < 0x10000 ? " (%d)" : " (%#x)", error.rc);
}

std::string errorsOf(const MOX_Instance& instance, const std::function<std::string(const MOX_ErrorHalf&)>& textOf)
{
    std::string texts;
    const auto add = [&](const std::string& where, const mox_obj_err_t& error) {
        if (holdsError(error))
            texts += (texts.empty() ? "" : "; ") + where + textOf(errorIn(error));
    };
    add("object: ", instance.objectError);
    add("", instance.operationError);
    for (const auto& [property, error] : instance.propertyErrors)
        add(property->id->name + std::string(": "), error);
    return texts;
}

} // namespace mox::test
