// The user whose credentials an XML document holds.
#pragma once

#include <string>
#include <string_view>

#include <mox/request.h>

namespace mox {

// While an object of this class exists, the calling thread works for the document's user and not for the front end.
// Account rules and the audit log go by the user's name.
class DocumentUser {
public:
    explicit DocumentUser(const char* authId); // as the document has it: "user:password" in Base64
    ~DocumentUser();
    DocumentUser(const DocumentUser&) = delete;
    DocumentUser& operator=(const DocumentUser&) = delete;

private:
    const std::string name;
    const std::string effectiveName;
};

// While an object of this class exists, the calling thread has the role of these rights, or none. The daemon goes by
// this role. Afterwards the thread has its former role again, whoever has changed it.
class CallerRole {
public:
    CallerRole(); // changes nothing yet
    explicit CallerRole(const MOX_AuthInfo&);
    ~CallerRole();
    CallerRole(const CallerRole&) = delete;
    CallerRole& operator=(const CallerRole&) = delete;

private:
    const std::string before;
};

// A document in UTF-8, with its credentials taken out. splitCredentials throws a Failure when the text is not XML.
struct SplitDocument {
    std::string content;
    std::string credentials; // its Authentication elements
};
SplitDocument splitCredentials(std::string_view document);

} // namespace mox
