#include "tests/fixture.h"

#include "tests/documents.h"

namespace mox::test {

std::string SwitchTest::send(const std::string& document)
{
    const auto [result, reply] = replyTo(session, wwn, document);
    return reply.empty() ? result.text : reply;
}

std::string textOfHalf(const MOX_ErrorHalf& error)
{
    return std::string(*error.desc ? error.desc : "(no text)") + (error.severity == MOX_WARNING ? " (warning)" : "");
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
