// The user whose credentials an XML document holds.
#pragma once

#include <string>
#include <string_view>

#include <mox/request.h>

namespace mox {

// While one exists, the thread's request is that user's and not the front end's: account rules and the
// audit go by the name.
class DocumentUser {
public:
    explicit DocumentUser(const char* authId); // as the document has it: "user:password" in Base64
    ~DocumentUser();
    DocumentUser(const DocumentUser&) = delete;
    DocumentUser& operator=(const DocumentUser&) = delete;

private:
    const std::string name;
    const std::string effectiveName;
    const std::string role;
};

// While one exists, the thread's request has the role of these rights, or none: the daemon goes by it.
class CallerRole {
public:
    explicit CallerRole(const MOX_AuthInfo&);
    ~CallerRole();
    CallerRole(const CallerRole&) = delete;
    CallerRole& operator=(const CallerRole&) = delete;

private:
    const std::string before;
};

// A document in UTF-8, and the credentials taken out of it. What is no XML throws a Failure.
struct SplitDocument {
    std::string content;
    std::string credentials; // its Authentication elements
};
SplitDocument splitCredentials(std::string_view document);

} // namespace mox
