// Finds out why the servers of the support upload or of telemetry cannot be reached. Command-line tools call this, so
// it prints its results.
#include <fcntl.h>
#include <netdb.h>
#include <strings.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <memory>
#include <optional>
#include <vector>

#include <mox/support_upload.h>

#include "platform/daemon_request.h"
#include "platform/result.h"
#include "platform/system/child.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/system/paths.h"
#include "platform/system/settle.h"
#include "platform/text/numbers.h"
#include "providers/mgmt/stored_settings.h"
#include "providers/mgmt/upload/upload.h"
#include "settings.h"

using namespace mox;
using namespace std::chrono_literals;

namespace {

constexpr char reportFile[] = "/var/log/rest_vqs_diag.txt";
constexpr char captureFile[] = "/var/log/rest_vqs_network.pcap";
constexpr char transferLog[] = "/tmp/libcurl.log";
constexpr char supportAuthority[] = "/etc/tarix/certs/vqs/curl/ca-active.pem";
// The reply has room for 4 bytes, the one number that testHttps reads and whose size it checks.
constexpr DaemonMessage httpsTest{.service = "tessilor", .number = 29, .replyRoom = 4, .seconds = 100};

// Steps and results of a diagnosis. The first server is that of the support upload, or telemetry's schema server; the
// second is the proxy, or telemetry's stream server.
enum Code : int32_t {
    // A code is also the index of its text in texts, and run returns it to the caller. A new code
    // therefore belongs at the end, together with its text.
    PASSED,
    FAILED,
    NO_ISSUE,
    VERDICT,
    RESOLVING_FIRST,
    RESOLVING_SECOND,
    PINGING_FIRST,
    PINGING_SECOND,
    CONNECTING,
    COUNTING_HOPS, // unused, but callers get the numbers of the results below
    // The border between steps and failures: vq_print_diag_msg puts "Diagnosis:" before the text
    // of every code above this one.
    CHECK_GATEWAY,
    FIRST_UNKNOWN,
    SECOND_UNKNOWN,
    FIRST_SILENT,
    SECOND_SILENT,
    NO_TCP,
    NO_TLS,
    PEER_NOT_TRUSTED,
    PEER_INVALID,
    SOCKET_FAILURE,
    SERVER_BUSY,
    SERVER_REFUSES,
    UPLOAD_RUNS,
    NO_SETTINGS,
    UNKNOWN_ERROR,
    NO_CERTIFICATE,
};

constexpr struct {
    const char* upload;
    // Defaults to the first text, so a row with one text serves both kinds of diagnosis. The last
    // row has no text for the upload, as only testTelemetry returns NO_CERTIFICATE.
    const char* telemetry = upload;
} texts[] = {
    {"(Success)"},
    {"(Failed)"},
    {"Diagnosis: No issue found."},
    {"Diagnosis:"},
    {"Resolving VQS DNS host...", "Resolving Schema server DNS host..."},
    {"Resolving Proxy DNS host...", "Resolving Stream server DNS host..."},
    {"Pinging VQS server...", "Pinging Schema server..."},
    {"Pinging VQS proxy server...", "Pinging Stream server..."},
    {"Connecting to HTTPS VQS server...", "Connecting to HTTPS Schema server..."},
    {"Collecting number of hops..."},
    {" However, please do the similar troubleshooting from VQS gateway to ensure the end-to-end connectivity.",
     " However, please do the similar troubleshooting from telemetry server to ensure the end-to-end connectivity."},
    {"Please check VQS DNS and Nameserver configurations.",
     "Please check Schema server DNS and Nameserver configurations."},
    {"Please check Proxy DNS and Nameserver configurations.",
     "Please check Stream server DNS and Nameserver configurations."},
    {"Please check VQS server IP connectivity.", "Please check Schema server IP connectivity."},
    {"Please check Proxy server IP connectivity.", "Please check Stream server IP connectivity."},
    {"TCP connection handshake failure observed with server. Please check if server is up or there is any proxy server "
     "or firewall in the network or any mismatch in server ip/port configurations.",
     "TCP connection failure observed with server. Please check if server is up or there is any proxy server or "
     "firewall in the network or any mismatch in server ip/port configurations."},
    {"SSL/TLS handshake failure observed. Please check if server certificates are imported to switch or validity, "
     "issuer and common name of the certificates."},
    {"Peer certificate cannot be authenticated with given CA certificates. Please check if server certificates are "
     "imported to switch or certificate parameters."},
    {"Invalid SSL peer certificate or SSH remote key. Please check certificate subject name and VQS host name are the "
     "same or other certificate parameters."},
    {"HTTPS socket failure observed. Please check network connectivity."},
    {"Server is busy or not reachable due to network issues. Please check server ip/port configurations or try again "
     "after some time."},
    {"Server not able to handle requests. Please collect supportsave for further analysis."},
    {"Velquist data service is in progress. Please try after some time."},
    {"Unable to retrieve velquist configurations. Please collect supportsave for further analysis."},
    {"Unknown error observed. Please collect supportsave for further analysis."},
    {nullptr, "Please check if server certificates are imported to switch "},
};
// Catches a missing or surplus row, but not rows in the wrong order.
static_assert(std::size(texts) == NO_CERTIFICATE + 1);

// The results for the answers of the web front end's connection test: codes of its transfer library, or HTTP statuses.
constexpr std::pair<int32_t, Code> httpsVerdicts[] = {
    {0, PASSED},           {-2, UPLOAD_RUNS},     {7, NO_TCP},           {28, SERVER_BUSY},      {35, NO_TLS},
    {58, NO_TLS},          {64, NO_TLS},          {77, NO_TLS},          {83, NO_TLS},           {55, SOCKET_FAILURE},
    {56, SOCKET_FAILURE},  {60, PEER_INVALID},    {400, SERVER_REFUSES}, {59, PEER_NOT_TRUSTED}, {401, SERVER_REFUSES},
    {403, SERVER_REFUSES}, {404, SERVER_REFUSES}, {500, SERVER_REFUSES}, {502, SERVER_REFUSES},  {503, SERVER_REFUSES},
};

struct Server {
    std::string host; // empty if there is no such server
    int32_t port = 0;
};

// Reads "host:port" or "[address]:port". A path may follow.
std::optional<Server> parseServer(std::string_view text)
{
    const bool bracketed = text.starts_with('[');
    const size_t end = text.find(bracketed ? "]:" : ":");
    if (end == text.npos)
        return std::nullopt;
    // bracketed counts as 0 or 1 here and skips the brackets. In "[::1]:443" the end is at 4, so
    // the host is "::1" and the rest starts at 6 with "443".
    const auto host = text.substr(bracketed, end - bracketed);
    const auto rest = text.substr(end + 1 + bracketed);
    // The port ends at the first character that is no digit, so "80/x" gives 80. Without such a
    // character the whole rest is taken.
    const auto port = parseNumber(rest.substr(0, rest.find_first_not_of("0123456789")), 0, 65535);
    // A host that starts with a hyphen is refused, because the programs that later get it as an
    // argument would take it for an option.
    if (host.empty() || host.starts_with('-') || !port)
        return std::nullopt;
    return Server{std::string(host), *port};
}

std::string_view withoutScheme(std::string_view url)
{
    const size_t colon = url.find(':');
    const bool hasScheme =
        (url.starts_with('h') || url.starts_with('H')) && colon != url.npos && url.substr(colon).starts_with("://");
    return hasScheme ? url.substr(colon + 3) : url;
}

using Addresses = std::unique_ptr<addrinfo, decltype([](addrinfo* list) { freeaddrinfo(list); })>;

Addresses resolve(const std::string& host, const char* port = nullptr)
{
    const addrinfo hints{.ai_flags = AI_PASSIVE, .ai_family = AF_UNSPEC, .ai_socktype = SOCK_STREAM};
    addrinfo* list = nullptr;
    // A failed lookup gives a null pointer, for which unique_ptr does not call freeaddrinfo.
    return Addresses(getaddrinfo(host.c_str(), port, &hints, &list) == 0 ? list : nullptr);
}

// Tries the ping of the given family first and the other one only if that fails. Each sends 2
// packets and gives up after 2 seconds, so a silent host costs about 4 seconds.
bool vq_ping_host(const std::string& host, int family)
{
    const auto answers = [&](bool ipv6) {
        return runChild({ipv6 ? "/bin/ping6" : "/bin/ping", "-q", "-c", "2", "-w", "2", host}).succeeded();
    };
    return answers(family == AF_INET6) || answers(family != AF_INET6);
}

Code vq_check_port(const Server& server)
{
    constexpr timeval patience{10, 0};
    const auto addresses = resolve(server.host, std::to_string(server.port).c_str());
    // Starts as true if the name has no address, so that this counts as a failed connection. It
    // stays false only if no address yielded a socket, which gives UNKNOWN_ERROR.
    bool hadSocket = !addresses;
    for (const addrinfo* address = addresses.get(); address; address = address->ai_next) {
        const Descriptor connection(socket(address->ai_family, SOCK_STREAM | SOCK_CLOEXEC, 0));
        if (connection < 0)
            continue;
        hadSocket = true;
        // On Linux the send timeout also limits connect, here to 10 seconds for each address
        // tried.
        setsockopt(connection, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
        if (connect(connection, address->ai_addr, address->ai_addrlen) == 0) {
            puts("connection to the server port succeeded");
            return PASSED;
        }
    }
    puts(hadSocket ? "connection to the server port failed" : "socket creation failed...");
    return hadSocket ? NO_TCP : UNKNOWN_ERROR;
}

void addToReport(const char* heading, const std::string& text)
{
    appendLine(reportFile, format("\n%s\n\n", heading) + text);
}

bool dumpCertificates(const std::string& file)
{
    constexpr char tool[] = "/usr/bin/openssl";
    // Packs all certificates of the file into one PKCS #7 structure, since the second command can
    // then print every one of them.
    const auto gathered = runChild({tool, "crl2pkcs7", "-nocrl", "-certfile", path(file)}, {.keepErrors = false});
    const auto printed = runChild({tool, "pkcs7", "-print_certs", "-text", "-noout"}, {.input = gathered.output});
    // What was printed goes into the report even if a command failed; the result tells the caller
    // of the failure.
    addToReport("Decrypted Certificat(s):", printed.output);
    return gathered.succeeded() && printed.succeeded();
}

bool exists(const std::string& file)
{
    return access(path(file).c_str(), F_OK) == 0;
}

// run takes the servers from the request or the stored settings, examine tests them up to the
// first failure, and the code found becomes the result. The request is only pointed to, so it must
// outlive the object.
class Diagnosis {
public:
    Diagnosis(bool telemetry, const VqDiagRequest* request) : telemetry(telemetry), request(request) {}

    int32_t run()
    {
        // addToReport appends, so an old report has to go before the first test.
        removeFile(reportFile);
        // Unusable telemetry addresses end the run with -1, which is no Code, and nothing is
        // printed. Missing upload settings, in contrast, get a code and a message.
        if (telemetry && !takeTelemetryServers())
            return -1;
        const Code verdict = telemetry || takeUploadServers() ? examine() : NO_SETTINGS;
        if (verdict == PASSED)
            conclude();
        else
            vq_print_diag_msg(verdict);
        return verdict;
    }

private:
    void vq_print_diag_msg(Code code, bool newline = true) const
    {
        if (code > CHECK_GATEWAY)
            printf("%s ", texts[VERDICT].upload);
        printf("%s%s", telemetry ? texts[code].telemetry : texts[code].upload, newline ? "\n" : "");
        // Needed because an announcement is printed without a newline and would otherwise stay in
        // the buffer until its step is over.
        fflush(stdout);
    }

    // Ends the line that the announcement of a step has begun, and hands the result back so that
    // the caller can test it in the same expression.
    bool outcome(bool passed) const
    {
        vq_print_diag_msg(passed ? PASSED : FAILED);
        return passed;
    }

    bool takeUploadServers()
    {
        VQConfig config{};
        if (getVQConfig(&config) < 0)
            return false;
        first = {config.server, config.port};
        // The proxy's host is empty if none is configured, and the later steps then skip it.
        second = {config.proxyServer, config.proxyPort};
        return true;
    }

    bool takeTelemetryServers()
    {
        // Only the schema server is given as a URL, so only there is a scheme removed. Both
        // addresses must be readable, or neither is taken over.
        const auto schema = parseServer(withoutScheme(textOfField(request->schemaUrl)));
        const auto stream = parseServer(textOfField(request->streamAddress));
        if (schema && stream)
            first = *schema, second = *stream;
        return schema && stream;
    }

    Code examine() const
    {
        puts("\nDiagnosis started... \n");
        printf(telemetry ? "Schema Server   : %s\n" : "VQS Server   : %s\n", first.host.c_str());
        if (second.host.empty())
            puts("");
        else
            printf(telemetry ? "Stream Server : %s\n\n" : "Proxy Server : %s\n\n", second.host.c_str());

        if (!request->handlerRuns && !mox_launchVelquistHandler())
            return UNKNOWN_ERROR;
        letSettle(1s);

        Code verdict = PASSED;
        // Telemetry repeats the whole round as often as the request says, the upload goes through
        // it once. The first failure ends the loop and becomes the verdict.
        for (int32_t pass = 0; verdict == PASSED && pass < (telemetry ? request->passes : 1); ++pass) {
            // The second server comes first, and the first is looked at only if it answers. The
            // braces pair the step to announce with the code to return if it fails.
            if (!second.host.empty())
                verdict = reach(second, {RESOLVING_SECOND, SECOND_UNKNOWN}, {PINGING_SECOND, SECOND_SILENT});
            if (verdict == PASSED)
                verdict = reach(first, {RESOLVING_FIRST, FIRST_UNKNOWN}, {PINGING_FIRST, FIRST_SILENT});
            if (verdict == PASSED)
                verdict = telemetry ? testTelemetry() : testHttps();
        }
        return verdict;
    }

    bool mox_launchVelquistHandler() const
    {
        // The handler gets its arguments by position: host and port of the first server, then
        // those of the second if there is one.
        std::vector<std::string> command{"/tarix/libexec/velquisthandler", first.host, std::to_string(first.port)};
        if (!second.host.empty())
            command.insert(command.end(), {second.host, std::to_string(second.port)});
        // The && chain starts the handler only if neither host could be taken for an option. The
        // upload's hosts come from the settings and have not passed through parseServer.
        return !first.host.starts_with('-') && !second.host.starts_with('-') && startLater(0ms, command);
    }

    struct Step {
        Code announcement;
        Code failure;
    };

    Code reach(const Server& server, Step resolving, Step pinging) const
    {
        vq_print_diag_msg(resolving.announcement, false);
        // A host with a leading hyphen counts as unresolved, so it does not reach the ping command
        // below.
        const auto addresses = server.host.starts_with('-') ? nullptr : resolve(server.host);
        if (!outcome(addresses != nullptr))
            return resolving.failure;
        vq_print_diag_msg(pinging.announcement, false);
        // The first address found decides which ping is tried first. The ping gets the name, not
        // that address.
        return outcome(vq_ping_host(server.host, addresses->ai_family)) ? PASSED : pinging.failure;
    }

    Code testHttps() const
    {
        // Declared before the request so that the file is there during the test and still exists
        // when the log is read below.
        const ScratchFile log(transferLog, "");
        vq_print_diag_msg(CONNECTING, false);
        const auto reply = askDaemon(httpsTest, RecordWriter(4));
        const auto* row = std::ranges::find(httpsVerdicts, reply.reader().i32(), &std::pair<int32_t, Code>::first);
        // A reply of another size, or a number outside the table, gives UNKNOWN_ERROR. For
        // instance 28 becomes SERVER_BUSY and 404 becomes SERVER_REFUSES. The row may be read only
        // if it was found.
        const bool isKnown = reply.data.size() == 4 && row != std::end(httpsVerdicts);
        const Code verdict = isKnown ? row->second : UNKNOWN_ERROR;
        if (outcome(verdict == PASSED))
            return PASSED;

        // The transfer log is written first; the routes and certificates are then appended behind
        // it.
        if (const auto logged = readFile(transferLog))
            writeFixedFile(reportFile, "Curl Logs:\n" + *logged);
        vq_traceroute();
        if (exists(supportAuthority))
            dumpCertificates(supportAuthority);
        return verdict;
    }

    Code testTelemetry() const
    {
        puts("\nCollecting telemetry certificate information");
        const std::string name(textOfField(request->streamCertificate));
        const auto file = "/etc/tarix/certs/kafka/" + name + ".pem";
        // The name comes from the request and becomes part of a path, so it has to pass as a plain
        // file name before the disk is touched.
        if (!isPlainFileName(name) || !exists(file))
            return NO_CERTIFICATE;
        if (!dumpCertificates(file))
            return UNKNOWN_ERROR;

        puts("\nChecking Schema server port connectivity");
        Code verdict = vq_check_port(first);
        if (verdict == PASSED) {
            puts("\nChecking Stream server port connectivity");
            // The stream server's port is tried only if the schema server's port could be reached,
            // so the verdict belongs to the first one that fails.
            verdict = vq_check_port(second);
        }
        if (verdict != PASSED) {
            puts("\nCollecting traceroute information");
            vq_traceroute();
        }
        return verdict;
    }

    void vq_traceroute() const
    {
        // Sends one probe per hop instead of the usual three, which shortens the wait. The output
        // is used even if the command fails, since a partial route helps as well.
        const auto route = [](const Server& to) { return runChild({"/bin/traceroute", "-q", "1", to.host}).output; };
        if (!second.host.empty())
            addToReport(telemetry ? "Stream Server Traceroute:" : "VQS Proxy Traceroute:", route(second));
        addToReport(telemetry ? "Schema Server Traceroute:" : "VQS Traceroute:", route(first));
    }

    // Reports that all tests have passed. If the server is not the maker's own, it is a gateway, which has to be
    // checked in the same way.
    void conclude() const
    {
        // Compares the first 24 characters without regard to case. Telemetry servers always count
        // as not the maker's.
        const bool isTheMakers = !telemetry && strncasecmp(first.host.c_str(), settings::uploadServer, 24) == 0;
        // The line stays open if the hint about the gateway follows, whose text begins with a
        // space for that reason.
        vq_print_diag_msg(NO_ISSUE, isTheMakers);
        if (!isTheMakers)
            vq_print_diag_msg(CHECK_GATEWAY);
        // After a passed upload test no files are left behind. Telemetry keeps its report, which
        // holds the certificates printed by testTelemetry.
        if (!telemetry) {
            removeFile(reportFile);
            removeFile(captureFile);
        }
    }

    const bool telemetry;
    const VqDiagRequest* const request;
    Server first;
    Server second;
};

} // namespace

int32_t mox_vq_troubleshoot(int32_t mode, const VqDiagRequest* request)
{
    // Any mode other than 0 means telemetry. Without a request the result is -1, as for unusable
    // telemetry addresses.
    return request ? guardedWith<int32_t>(UNKNOWN_ERROR, [&] { return Diagnosis(mode != 0, request).run(); }) : -1;
}

int32_t troubleshootVQ(int32_t mode, const VqDiagRequest* request)
{
    return mox_vq_troubleshoot(mode, request);
}
