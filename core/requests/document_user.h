// The user whose credentials an XML document holds.
#pragma once

#include <string>
#include <string_view>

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

// A well-formed document, and the credentials taken out of it.
struct SplitDocument {
    std::string content;
    std::string credentials; // its Authentication elements
};
SplitDocument splitCredentials(std::string_view document);

} // namespace mox
