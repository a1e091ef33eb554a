// Requests of the policy classes, and their methods as a REST front end calls them.
#pragma once

#include "tarix/standin/security/policies.h"
#include "tarix/standin/security/transactions.h"
#include "tests/documents.h"
#include "tests/providers/identity/access/access_test.h"

namespace mox::test {

class PolicyTest : public AccessTest {
protected:
    explicit PolicyTest(tarix::Preset preset = tarix::Preset::FixedPort) : AccessTest(preset) {}

    // Calls a method and returns the messages of the reply's errors. Each object is the content of a REST XML element.
    std::string call(const std::string& method, const std::string& element, const Texts& objects)
    {
        std::string document = format(R"(<Request objectCount="%zu" opcode="Extrinsic" opname="%s" restFormat="1" )"
                                      R"(restOperation="16"><Class name="%s">)",
                                      objects.size(), method.c_str(), element.c_str());
        for (const auto& content : objects)
            document += '<' + element + '>' + content + "</" + element + '>';
        session.flags = MOX_SESSION_REST;
        const auto answer = answerTo(session, wwn, document + "</Class></Request>", false);
        reply = answer.reply;
        result = answer.result;
        const auto messages = joinList(valuesOf("error-message"), "|");
        return messages.empty() && failed(result) ? format("%#x %s", result.code, result.text) : messages;
    }

    // The values of a leaf in the last reply.
    Texts valuesOf(const std::string& leaf) const
    {
        Texts values;
        for (size_t place = 0; (place = reply.find('<' + leaf + '>', place)) != reply.npos;) {
            place += leaf.size() + 2;
            auto& value = values.emplace_back(reply.substr(place, reply.find('<', place) - place));
            for (const auto& [entity, text] : Values{{"&apos;", "'"}, {"&quot;", "\""}})
                for (size_t at; (at = value.find(entity)) != value.npos;)
                    value.replace(at, entity.size(), text);
        }
        return values;
    }

    static std::string leaf(const std::string& name, const std::string& value)
    {
        return '<' + name + '>' + value + "</" + name + '>';
    }

    static std::string leaves(const std::string& name, const std::string& item, const Texts& values)
    {
        std::string content;
        for (const auto& value : values)
            content += leaf(item, value);
        return leaf(name, content);
    }

    static tarix::AclPolicies& policies() { return tarix::model().switches.at(0).part<tarix::AclPolicies>(); }
    static tarix::IpFilters& filters() { return tarix::model().part<tarix::IpFilters>(); }
    static tarix::Transactions& transactions() { return tarix::model().part<tarix::Transactions>(); }

    const std::string own = "10:00:02:0a:0b:00:01:00";
    const std::string edge2 = "10:00:02:0a:0b:00:02:02";
    const std::string edge3 = "10:00:02:0a:0b:00:02:03";
    const std::string stranger = "10:00:02:0a:0b:0f:0f:0f";

    std::string reply;
    MOX_Result result{};
};

// The chassis has an FCS policy, and is its primary server.
class ChassisPolicyTest : public PolicyTest {
protected:
    ChassisPolicyTest() : PolicyTest(tarix::Preset::Chassis) {}
};

} // namespace mox::test
