// Zorvant_sshutilKey: the switch's own key pairs.
#include "core/kit/enumeration.h"
#include "platform/text/numbers.h"
#include "platform/text/text_stream.h"
#include "platform/text/words.h"
#include "providers/identity/ssh/classes.h"
#include "providers/identity/ssh/ssh_command.h"

using namespace mox;

namespace {

const auto& algorithmId = ZORVANT_SSHUTILKEY_ALGORITHMTYPE_ID;
const auto& typeId = ZORVANT_SSHUTILKEY_KEYTYPE_ID;
const auto& sizeId = ZORVANT_SSHUTILKEY_KEYSIZE_ID;

constexpr char hostKey[] = "host-key";
constexpr char clientKey[] = "public-private-key";
constexpr char missingType[] = "Missing key property: key type";
constexpr char missingAlgorithm[] = "Missing key property: algorithm type";

struct KeyType {
    const char* word;
    const char* generate; // verbs of the command
    const char* remove;
};
constexpr KeyType keyTypes[] = {{hostKey, "genhostkey", "delhostkey"}, {clientKey, "genkey", "delprivkey"}};

const KeyType& keyTypeOf(const ObjectRequest& request, std::string_view text)
{
    const auto* type = findWord(keyTypes, text);
    if (!type)
        request.refuse(invalidValue("Invalid Key Type"));
    return *type;
}

// The command's option for an algorithm, such as "-rsa".
std::string optionOf(const ObjectRequest& request, std::string_view algorithm)
{
    if (!isAlgorithm(algorithm))
        request.refuse(invalidValue("Invalid algorithm type"));
    return '-' + std::string(algorithm);
}

bool isValidKeySize(std::string_view size, std::string_view algorithm)
{
    if (algorithm == "rsa")
        return size == "2048" || size == "4096" || size == "8192";
    return algorithm != "ecdsa" || size == "P256" || size == "P384" || size == "P521";
}

// The key size in the request; empty for DSA, whose keys have only one size.
std::string keySizeOf(const ObjectRequest& request, std::string_view algorithm)
{
    if (algorithm == "dsa") {
        if (find(request.instance, sizeId))
            request.refuse(MOX_MISSING_KEY, "Invalid resource attribute in the request");
        return "";
    }
    const auto size = request.requiredText(sizeId, "Missing property: key size");
    if (!isValidKeySize(size, algorithm))
        request.refuse(invalidValue("Invalid key size"));
    return std::string(size);
}

// Only the last line of the command's output tells whether it succeeded.
void reportGeneration(const ObjectRequest& request, const ChildResult& answer)
{
    bool hasFailed = false;
    std::string text;
    for (const auto& line : answer.lines()) {
        if (line.empty())
            continue;
        hasFailed = !says(line, "successfully");
        if (hasFailed)
            text.append(text.empty() ? "" : "\n").append(line);
    }
    if (hasFailed || !answer.succeeded())
        request.refuse(-1, text.empty() ? internalFailure : text);
}

struct HostKey {
    std::string size; // "2048", "P256"
    std::string fingerprint;
};
using KeyGet = GetFrom<HostKey>;

void getBits(KeyGet& get)
{
    const std::string_view size = get.from.size;
    get.value(parseNumber<uint16_t>(size.substr(size.starts_with('P'))).value_or(0));
}

constexpr PropertyRule<KeyGet> rules[] = {
    {SSHUTILKEY_SIZE, getBits},
    {SSHUTILKEY_FINGERPRINT, [](KeyGet& get) { get.value(get.from.fingerprint); }},
    {SSHUTILKEY_KEYSIZE, [](KeyGet& get) { get.value(get.from.size); }},
};

} // namespace

MOX_Result mox::mox_EnumerateSshutilKey(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                        MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const char* algorithm : algorithms) {
        auto& object = list.addBare();
        set(session, object, algorithmId, algorithm);
        set(session, object, typeId, hostKey);
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_GetSecSshutilKeyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto type = request.requiredText(typeId, missingType);
    if (type != hostKey)
        request.refuse(
            invalidValue(type == clientKey ? "public-private-key not supported in this URI" : "Invalid key type"));
    const auto algorithm = request.requiredText(algorithmId, missingAlgorithm);
    std::ranges::for_each(instance->properties, [](auto& property) { emptyForGet(*property); });
    if (algorithm.empty())
        return success();
    const auto answer = askSshUtil(*session, {"showhostkey", optionOf(request, algorithm)});
    if (!answer.ranToItsEnd())
        return failure(commandFailed);

    setIfAsked(*instance, sizeId, "0");
    if (!answer.succeeded()) // the output is an error text, not a fingerprint
        request.refuse(-1, lastWords(answer));
    for (const auto& line : answer.lines())
        if (HostKey key; TextStream(line) >> key.size >> key.fingerprint)
            check(fillFrom(session, *instance, key, rules));
    return success();
}

MOX_Result mox::mox_CreateSecSshUtilKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const auto type = request.requiredText(typeId, missingType);
    const auto algorithm = request.requiredText(algorithmId, "Missing property: algo type");
    const auto option = optionOf(request, algorithm);
    const auto size = keySizeOf(request, algorithm);
    std::vector<std::string> words{keyTypeOf(request, type).generate, option};
    if (size == "4096" || size == "8192")
        request.refuse(MOX_FAILED, "Key generation of keysize 4096 and 8192 is time intensive and not allowed from web "
                                   "application, please use the CLI instead");
    if (!size.empty())
        words.insert(words.end(), {"-keysize", size});

    const auto answer = askSshUtil(*session, words);
    if (!answer.ranToItsEnd())
        return failure(commandFailed);
    reportGeneration(request, answer);
    return success();
}

MOX_Result mox::mox_DeleteSecSshUtilKeyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const auto type = request.requiredText(typeId, missingType);
    const auto option = optionOf(request, request.requiredText(algorithmId, missingAlgorithm));
    reportAnswer(request, askSshUtil(*session, {keyTypeOf(request, type).remove, option}), {"successfully"}, -1,
                 LetterCase::Any);
    return success();
}
