// The query parameters of a REST request: "?domain-id=3".
#pragma once

#include <string_view>
#include <vector>

#include <mox/session.h>

#include "platform/text/words.h"

namespace mox {

// Both texts belong to the session and end with a NUL. A missing one is empty.
struct QueryParameter {
    std::string_view name;
    std::string_view value;
};

// Returns all parameters, for classes that combine several. Empty when session.queryCount is negative.
inline std::vector<QueryParameter> queryParameters(const MOX_Session& session)
{
    std::vector<QueryParameter> parameters;
    for (int32_t i = 0; session.queries && i < session.queryCount; ++i) {
        const auto& [name, value] = session.queries[i];
        parameters.push_back({name ? name : "", value ? value : ""});
    }
    return parameters;
}

// The query of a class that knows one parameter. Classes differ in what they answer to the other kinds.
struct SingleQuery {
    enum Kind {
        None,
        Given,
        OtherName,
        Several,
        Unsupported, // session.queryCount is negative; many classes treat this as None
    } kind;
    std::string_view value = ""; // when given
};

inline SingleQuery singleQuery(const MOX_Session& session, std::string_view name, Match match = Match::Leading)
{
    const auto parameters = queryParameters(session);
    if (parameters.empty())
        return {session.queryCount < 0 ? SingleQuery::Unsupported : SingleQuery::None};
    if (parameters.size() > 1)
        return {SingleQuery::Several};
    if (!matchesWord(parameters[0].name, name, match))
        return {SingleQuery::OtherName};
    return {SingleQuery::Given, parameters[0].value};
}

} // namespace mox
