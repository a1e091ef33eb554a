/*
 * Writes the answer of an enumeration row by row into a response file. runEnumeration surrounds
 * the provider's calls: MOX_AllocFileWriteInstance opens the file, MOX_FileWriteInstance adds a
 * row, and MOX_FreeFileWriteInstance writes the end and closes it. If the class is not streamed,
 * the same calls keep copies of the rows in the thread's current Enumeration, and these replace
 * the caller's list. Sessions that collect put the rows themselves into session.collected.
 * Enumeration::current and two counters are thread-local, so an enumeration has to stay on one
 * thread.
 */
#include "core/streams/streams.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "core/objects/instance.h"
#include "core/objects/types.h"
#include "core/streams/stream_format.h"
#include "platform/lists.h"
#include "platform/log.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"

using namespace mox;

namespace {

enum Phase : int32_t { Open = 0, Close = 1, Row = 2 };

bool collects(const MOX_Session& session)
{
    return session.flags & MOX_SESSION_COLLECT;
}

bool write(const MOX_Session& session, const std::string& text)
{
    // Output is buffered, so a full disk may show only later, in writeCount's fseek or in fclose;
    // their results count too.
    return fwrite(text.data(), 1, text.size(), session.responseFile) == text.size();
}

thread_local int notStreamed = 0;       // how many NotStreamed objects apply
thread_local int collectedTogether = 0; // how many CollectedTogether objects exist

// An enumeration that this thread is running, with the rows that it has written.
struct Enumeration {
    // An enumeration that runs inside another one leaves the other's response file alone.
    explicit Enumeration(MOX_Session& session)
        : session(session), outer(std::exchange(current, this)),
          outerFile(outer ? std::exchange(session.responseFile, nullptr) : nullptr), besideFile(outerFile != nullptr)
    {
    }
    ~Enumeration()
    {
        if (outerFile)
            session.responseFile = outerFile;
        // If the outer enumeration fails later, it has to drop the file too, although the inner
        // one opened it.
        if (outer)
            outer->hasOpened |= hasOpened;
        current = outer;
    }
    Enumeration(const Enumeration&) = delete;
    Enumeration& operator=(const Enumeration&) = delete;

    static inline thread_local Enumeration* current = nullptr;

    MOX_Session& session;
    Enumeration* const outer;
    FILE* const outerFile;
    // Must be declared after outerFile, which its initializer reads. It keeps the inner
    // enumeration from opening a response file, and so deleting an earlier one, while the outer
    // one still writes its own.
    const NotStreamed besideFile;
    bool hasOpened = false;  // whether it has opened a response file
    InstanceList rows;       // rows that were written without a response file
    InstancePtr emptyAnswer; // set once the enumeration begins to write without a response file
};

bool closeFile(MOX_Session& session)
{
    FILE* file = std::exchange(session.responseFile, nullptr);
    if (file)
        session.objectCount = 0; // the rows are no objects of the next change
    return !file || fclose(file) == 0;
}

bool open(MOX_Session& session)
{
    closeFile(session); // left by a response that was given up
    const ResponseFile file(isRestSession(session));
    removeFile(file.name); // what an earlier response left, or somebody else's file
    const int descriptor = openFile(file.name, O_RDWR | O_CREAT | O_EXCL);
    // Readable as well, because writeCount reads the head back.
    session.responseFile = descriptor < 0 ? nullptr : fdopen(descriptor, "wb+");
    if (!session.responseFile) {
        if (descriptor >= 0) {
            close(descriptor);
            removeFile(file.name); // or it would be taken for an empty reply
        }
        return false;
    }
    // Set before the head is written, so that runEnumeration can also remove a file whose head
    // failed.
    if (Enumeration::current)
        Enumeration::current->hasOpened = true;
    session.nothingWritten = 1;
    session.objectCount = 0;
    if (collects(session)) {
        // With CollectedTogether the rows of earlier enumerations stay in the list, so it must not
        // be emptied here.
        if (collectedTogether == 0)
            lstInit(&session.collected);
        return true;
    }
    if (write(session, streamFormat(session).head(session)))
        return true;
    closeFile(session);
    return false;
}

// Keeps the row for the session and gives the provider a new one.
bool collect(MOX_Session& session, MOX_Instance*& row)
{
    // The replacement row and the list node are made before anything changes hands. If one fails,
    // the provider still has its row and the list is unchanged.
    auto [result, next] = newInstance(&session, row->targetWwn, row->classId);
    if (failed(result) || failed(addClassProperties(&session, *next, false)))
        return false;
    auto* collected = static_cast<MOX_CollectedRow*>(malloc(sizeof(MOX_CollectedRow)));
    if (!collected)
        return false;
    collected->row = std::exchange(row, next.release());
    lstAdd(&session.collected, &collected->links);
    return true;
}

// Frees arrays and maps as soon as they are written, since each row gets new ones.
void freeLargeValues(MOX_Instance& row)
{
    for (const auto& property : row.properties) {
        const auto& type = propertyType(property->id->type);
        if (type.isArray || type.kind == ValueKind::ValueMap || type.kind == ValueKind::NestedList)
            freeValue(type.type, property->value);
    }
}

// Adds a copy of the row to the list. The provider gets its row back in the same state as after writing.
bool keepRow(MOX_Session& session, MOX_Instance& row, InstanceList& rows)
{
    MOX_Instance* clone = nullptr;
    if (failed(MOX_CloneObject(&session, &clone, &row)))
        return false;
    InstancePtr copy(clone);
    copy->operationError = row.operationError;
    copy->operationErrorOpcode = row.operationErrorOpcode;
    copy->objectError = row.objectError;
    // Errors refer to properties of the old row, so each is attached to the property of the same
    // name in the copy.
    for (const auto& [property, error] : row.propertyErrors) {
        if (auto* same = copy->find(property->id->name))
            copy->addPropertyError(same, error);
    }
    rows.add(std::move(copy));
    freeLargeValues(row);
    // leavesOf clears these marks when a REST row is written, and the provider may use this row
    // for its next object.
    for (const auto& property : row.properties)
        property->unsupported = 0;
    return true;
}

bool writeRow(MOX_Session& session, MOX_Instance*& row)
{
    const bool isFirst = std::exchange(session.nothingWritten, 0);
    ++session.objectCount;
    if (collects(session))
        return collect(session, row);
    const bool written = write(session, streamFormat(session).row(session, *row, isFirst));
    freeLargeValues(*row);
    return written;
}

// Writes the number of objects into the head of a plain response. An empty one has an object without properties.
bool writeCount(MOX_Session& session)
{
    // For 12 objects, 12 and a quote replace the 0, its quote and one of the spaces after it. The
    // search covers the first 512 bytes, so the head must keep objectCount within them.
    constexpr std::string_view before = "objectCount=\"";
    char head[512];
    if (fseek(session.responseFile, 0, SEEK_SET) != 0) // it writes what is left first, and the disk may be full
        return false;
    const size_t size = fread(head, 1, sizeof head, session.responseFile);
    const size_t place = std::string_view(head, size).find(before);
    // C requires a repositioning between reading and writing the same stream, so this seek is
    // needed even apart from the place.
    return place != std::string_view::npos &&
           fseek(session.responseFile, static_cast<long>(place + before.size()), SEEK_SET) == 0 &&
           write(session, std::to_string(std::max(session.objectCount, 1)) + '"');
}

bool finish(MOX_Session& session, const MOX_Instance* row)
{
    // The tail comes before the count, because writeCount leaves the position inside the head.
    const bool written =
        collects(session) || (write(session, streamFormat(session).tail(session, row, session.nothingWritten)) &&
                              (isRestSession(session) || writeCount(session)));
    // closeFile comes first so that the file is closed even after a failed write.
    return closeFile(session) && written;
}

bool print(MOX_Session& session, MOX_Instance** row, int32_t phase)
{
    if (phase == Open)
        return open(session);
    // Without a file, rows are taken only after MOX_AllocFileWriteInstance has set emptyAnswer.
    // Close fails here, which is why MOX_FreeFileWriteInstance checks for a file first.
    if (!session.responseFile) {
        auto* enumeration = Enumeration::current;
        return phase == Row && row && *row && enumeration && enumeration->emptyAnswer &&
               keepRow(session, **row, enumeration->rows);
    }
    if (phase == Close)
        return finish(session, row ? *row : nullptr);
    return phase == Row && row && *row && writeRow(session, *row);
}

// Whether an enumeration is streamed. Without any session flags, only the switch's own classes are.
bool streams(const MOX_Session& session, const MOX_ClassId& id)
{
    constexpr std::string_view ownClasses = "Zor";
    // Comes first, so that NotStreamed overrides even MOX_SESSION_STREAM.
    if (notStreamed > 0)
        return false;
    if (session.flags & MOX_SESSION_STREAM)
        return true;
    return !isRestSession(session) && sameText(std::string_view(id.name).substr(0, ownClasses.size()), ownClasses);
}

bool hasError(MOX_InstanceList list)
{
    for (; list && *list; ++list) {
        if (MOX_CheckErrors(nullptr, *list, 0, nullptr, nullptr, 0) != 0)
            return true;
    }
    return false;
}

} // namespace

mox::CollectedTogether::CollectedTogether(MOX_Session& session)
{
    if (collectedTogether++ == 0 && collects(session))
        lstInit(&session.collected); // earlier rows belong to the caller
}

mox::CollectedTogether::~CollectedTogether()
{
    --collectedTogether;
}

MOX_Result mox::runEnumeration(MOX_Session& session, MOX_InstanceList* out, const std::function<MOX_Result()>& slot)
{
    Enumeration enumeration(session);
    const auto result = guarded(slot);
    // Rows kept so far go with the enumeration, and an opened file is removed, so that a partial
    // answer is not taken for a whole one. The list stays with the caller, errors included.
    if (failed(result) || hasError(*out)) {
        if (enumeration.hasOpened) {
            closeFile(session);
            dropResponse(session);
        }
        return result;
    }
    auto& rows = enumeration.rows;
    // With no rows and no list, the answer is the one object that MOX_AllocFileWriteInstance made,
    // without class properties added.
    if (rows.size() == 0 && !*out && enumeration.emptyAnswer)
        rows.add(std::move(enumeration.emptyAnswer));
    if (rows.size() > 0)
        freeList(std::exchange(*out, rows.release()));
    return result;
}

mox::NotStreamed::NotStreamed(bool applies) : applies(applies)
{
    notStreamed += applies;
}

mox::NotStreamed::~NotStreamed()
{
    notStreamed -= applies;
}

void mox::JoinedDumps::take()
{
    const ResponseFile file(true);
    const auto dump = readFile(file.name).value_or("");
    removeFile(file.name);
    const size_t first = dump.find('[') + 1;
    const size_t last = dump.rfind(']');
    if (last == std::string::npos || dump.find('{', first) > last) // it has no objects
        return;
    // The first dump keeps its head, and later ones give only what lies between the brackets. From
    // H[A]T and H[B]T, text becomes H[A,B and end becomes ]T, which handOver joins to H[A,B]T.
    text += text.empty() ? dump.substr(0, last) : ',' + dump.substr(first, last - first);
    end = dump.substr(last);
}

void mox::JoinedDumps::handOver(const List& results) const
{
    for (const auto& set : NodesOf<MOX_ObjArray>{results}) {
        if (hasError(set.instances))
            return;
    }
    if (!text.empty() && !writeFixedFile(ResponseFile(true).name, text + end))
        fail(MOX_NO_RESPONSE_FILE, "Failed to write into response file");
}

void mox::dropResponse(const MOX_Session& session) noexcept
{
    removeFile(ResponseFile(isRestSession(session)).name);
}

uint32_t MOX_FilePrint(MOX_Session* session, MOX_Instance** row, int32_t phase)
try {
    if (session && print(*session, row, phase))
        return MOX_SUCCESS;
    MOX_LOG(Failure, "Failed to write into response file %d", phase);
    return MOX_NO_RESPONSE_FILE;
} catch (const std::bad_alloc&) {
    return MOX_NO_RESPONSE_FILE;
}

// The pointer may lead to another object afterwards, because collect keeps the old one, so the
// caller has to read it again.
uint32_t MOX_FileWriteInstance(MOX_Session* session, MOX_Instance** row)
{
    return session && row ? MOX_FilePrint(session, row, Row) : uint32_t{MOX_NO_RESPONSE_FILE};
}

MOX_Result MOX_AllocFileWriteInstance(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId* id,
                                      MOX_Instance** row)
{
    const auto refusal = failure(MOX_NO_RESOURCES, "Could not allocate resource");
    if (failed(MOX_AllocInstance(session, targetWwn, id, row)))
        return refusal;
    bool isReady = true;
    if (streams(*session, *id)) {
        isReady = MOX_FilePrint(session, nullptr, Open) == MOX_SUCCESS;
    } else if (auto* enumeration = Enumeration::current) {
        // print takes rows without a file only once this is set.
        enumeration->emptyAnswer = newInstance(session, targetWwn, *id).instance;
        isReady = enumeration->emptyAnswer != nullptr;
    }
    if (!isReady) {
        MOX_FreeInstance(session, std::exchange(*row, nullptr));
        return refusal;
    }
    return success();
}

MOX_Result MOX_FreeFileWriteInstance(MOX_Session* session, MOX_Instance* row)
{
    if (!session)
        return failure(MOX_INVALID_PARAMETER, "NULL parameters");
    // The row is freed after this, because the tail takes the class name from it.
    const bool written = !session->responseFile || MOX_FilePrint(session, &row, Close) == MOX_SUCCESS;
    MOX_FreeInstance(session, row);
    return written ? success() : failure(MOX_NO_RESOURCES, "not enough system resources");
}

char* get_file_response(const char* path, int32_t* length)
try {
    if (!path || !length)
        return nullptr;
    const auto data = readFile(path);
    if (!data)
        return nullptr;
    // The file is removed only once there is memory for its text, so a call that fails here can be
    // repeated. The caller owns the result, whose extra byte holds the ending zero that length
    // leaves out.
    auto* text = static_cast<char*>(malloc(data->size() + 1));
    if (!text)
        throw std::bad_alloc();
    removeFile(path);
    memcpy(text, data->c_str(), data->size() + 1);
    *length = static_cast<int32_t>(data->size());
    return text;
} catch (const std::bad_alloc&) {
    errno = ENOMEM;
    return nullptr;
}
