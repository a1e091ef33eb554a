// The platform's records of login servers, for the classes with and without REST.
#pragma once

#include <cstdlib>
#include <span>
#include <string_view>

#include "platform/text/words.h"
#include "providers/identity/request_checks.h"
#include "tarix/login.h"

namespace mox {

constexpr size_t longestServerText = SEC_SERVER_TEXT_SIZE - 1;
constexpr int32_t tacacsAttempts = 3;
constexpr char defaultDomain[] = "local";
constexpr Word<> tlsModes[] = {{"starttls", SEC_STARTTLS}, {"ldaps", SEC_LDAPS}};

// Frees the texts of a record, and wipes its secret first.
void freeTexts(secRadConf_t&);
void freeTexts(secLdapConf_t&);

// Replaces a text of a record. The new text must be no longer than longestServerText.
void replaceText(char*& field, std::string_view);

// Turns the secret into the form that is stored. Needed after any change of the secret or its encryption. Returns 0,
// or the platform's code.
int storeSecret(secRadConf_t&);

// The platform's text for a code.
const char* loginMessage(const char* const* messages, int code);

// These wrap the calls for servers of any kind, so that they look like the calls for one kind.
template <typename Record, SecServerKind kind>
int readServers(Record** list, int* count)
{
    void* records = nullptr;
    const int status = secAuthconfGet(kind, &records, count);
    *list = static_cast<Record*>(records);
    return status;
}

template <typename Record, SecServerKind kind>
int moveServer(Record* server, int position)
{
    const secAuthconfReq_t request{server, kind};
    return secAuthconfMove(&request, position);
}

// Finds a server by its exact name, or returns NULL.
template <typename Record>
Record* serverNamed(std::span<Record> servers, std::string_view name)
{
    for (auto& server : servers)
        if (server.server && server.server == name)
            return &server;
    return nullptr;
}

// The servers of one kind, in the order in which they are asked.
template <typename Record>
class ServerList {
public:
    explicit ServerList(int (*read)(Record**, int*)) : status(read(&records, &count)) {}
    ~ServerList()
    {
        for (auto& server : servers())
            freeTexts(server);
        free(records);
    }
    ServerList(const ServerList&) = delete;
    ServerList& operator=(const ServerList&) = delete;

    bool isMissing() const { return !records; }
    bool hasFailed() const { return status < 0 && status != SEC_NO_SERVERS; }
    int code() const { return status < 0 ? status : SEC_NO_SERVERS; } // for an error record

    std::span<Record> servers() const { return {records, records && count > 0 ? size_t(count) : 0}; }
    Record* named(std::string_view name) const { return serverNamed(servers(), name); }

private:
    Record* records = nullptr;
    int count = 0;

public:
    const int status;
};

// A new record for the platform, with nothing but a name.
template <typename Record>
struct NewServer : Record {
    explicit NewServer(std::string_view name) : Record{} { replaceText(this->server, name); }
    ~NewServer() { freeTexts(*this); }
    NewServer(const NewServer&) = delete;
    NewServer& operator=(const NewServer&) = delete;
};

} // namespace mox
