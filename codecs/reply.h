// Walks through the result of a request, in the same way for every form of document.
#pragma once

#include <span>
#include <vector>

#include "core/objects/instance.h"
#include "core/streams/text_buffer.h"

namespace mox {

// Writes objects in one form of document. The calls come in the order of the document.
class ReplyForm {
public:
    virtual ~ReplyForm() = default;

    virtual void openObject(const MOX_Instance&) = 0;
    virtual void closeObject() {}

    // Writes an error record. Without a property it belongs to the operation, or with MOX_OP_NONE to the object itself.
    virtual void error(const mox_obj_err_t&, const MOX_PropertyDesc*, int32_t opcode) = 0;
    virtual void property(const MOX_Property&) {}
    virtual void newKey(const MOX_Property&) {}

    virtual void openAssociation(const char* className, size_t objectCount) = 0;
    virtual void closeAssociation() {}
};

// How a document shows the associated objects.
enum class Associations : uint8_t {
    None,
    First,  // only the first association, within its object
    All,    // all associations, within their object
    Beside, // after their object; each association begins with a copy of that object, which is left out
};

// What a document shows of an operation's objects.
struct Shown {
    Associations associations;
    bool secrets; // only requests to other switches show secrets
};
Shown shownOf(int32_t opcode, bool isReply);

// An operation with its result sets, or with its own objects if there are none.
struct Answer {
    Answer(MOX_Operation&, Shown);

    const MOX_Operation& operation;
    Shown shown;
    std::vector<Objects> sets;
    size_t objectCount = 0; // without their associated objects
};

void walk(Objects, Shown, ReplyForm&);
void walk(const Answer&, ReplyForm&);

// Returns the first error of the objects, which makes a REST reply a failure. Code 0 means that there is none.
MOX_Result firstError(std::span<const Answer>);

// Gives the document to the caller. The length includes the NUL.
void handOut(TextBuffer& document, char** text, int32_t* length);

// The body of the exported encoders: checks the arguments, and turns what `encode` throws into a result.
using Encode = MOX_Result (*)(const MOX_Session&, MOX_Request&, char** text, int32_t* length);
MOX_Result encodeReply(Encode encode, MOX_Session*, MOX_Request*, char** text, int32_t* length, const char* noMemory);

} // namespace mox
