#include "providers/identity/login/servers.h"

#include <cstring>

#include <mox/identity.h>

namespace mox {

static void wipeAndFree(char*& text)
{
    if (text)
        explicit_bzero(text, strlen(text));
    free(std::exchange(text, nullptr));
}

void freeTexts(secRadConf_t& server)
{
    for (char** text : {&server.server, &server.secret, &server.storedSecret})
        wipeAndFree(*text);
}

void freeTexts(secLdapConf_t& server)
{
    wipeAndFree(server.server);
    wipeAndFree(server.domain);
    for (char*& text : server.reserved)
        wipeAndFree(text);
}

void replaceText(char*& field, std::string_view text)
{
    assert(text.size() <= longestServerText);
    auto* buffer = static_cast<char*>(calloc(SEC_SERVER_TEXT_SIZE, 1));
    if (!buffer)
        throw std::bad_alloc();
    copyText(buffer, SEC_SERVER_TEXT_SIZE, text);
    wipeAndFree(field);
    field = buffer;
}

int storeSecret(secRadConf_t& server)
{
    const auto secret = orEmpty(server.secret);
    const bool isEncrypted = server.encryption == SEC_AES256 && !secret.empty();
    replaceText(server.storedSecret, isEncrypted ? "" : secret);
    return isEncrypted ? encryptPassword(server.secret, server.storedSecret) : 0;
}

const char* loginMessage(const char* const* messages, int code)
{
    const bool isListed = code > -SEC_LOGIN_MESSAGES && code < SEC_LOGIN_MESSAGES && messages[abs(code)];
    return isListed ? messages[abs(code)] : "Unknown error";
}

template <typename Record>
static int isListed(const char* name, Record* list, int count, Record** found)
{
    auto* server = name && list && count > 0 ? serverNamed(std::span(list, count), name) : nullptr;
    if (server && found)
        *found = server;
    return server != nullptr;
}

} // namespace mox

int radiusNameValid(const char* name, secRadConf_t* list, int count, secRadConf_t** found)
{
    return mox::isListed(name, list, count, found);
}

int tacacsNameValid(const char* name, secTacacsConf_t* list, int count, secTacacsConf_t** found)
{
    return mox::isListed(name, list, count, found);
}

int ldapNameValid(const char* name, secLdapConf_t* list, int count, secLdapConf_t** found)
{
    return mox::isListed(name, list, count, found);
}
