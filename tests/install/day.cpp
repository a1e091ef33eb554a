// A host program that hands the JSON documents in the named files to the library, for an administrator, and prints the
// replies. It fails with the first one that is refused.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

#include <mox/mox.h>

int main(int count, char** files)
{
    MOX_Session session{};
    uint8_t wwn[8];
    MOX_Result result = MOX_Initialize("day", &session, nullptr, wwn);
    session.flags = MOX_SESSION_JSON;
    std::fill(std::begin(session.roleTable), std::end(session.roleTable), MOX_ADMIN_ROLE);
    for (int i = 1; i < count && result.code == MOX_SUCCESS; ++i) {
        std::ifstream file(files[i]);
        const std::string document(std::istreambuf_iterator<char>(file), {});
        MOX_AuthInfo sender{nullptr, nullptr, MOX_ADMIN_ROLE, MOX_ADMIN_ROLE, 0};
        MOX_RequestAttributes attributes{};
        char* reply = nullptr;
        int32_t length = 0;
        result = mox_jsonHandler(&session, document.c_str(), static_cast<int32_t>(document.size()), &reply, &length,
                                 wwn, &sender, nullptr, &attributes);
        printf("%s\n", reply ? reply : "");
        for (char* owned : {reply, attributes.responseUrl, attributes.className, attributes.opname})
            free(owned);
        if (result.code != MOX_SUCCESS)
            fprintf(stderr, "%s: %s\n", files[i], result.text);
    }
    return result.code != MOX_SUCCESS;
}
