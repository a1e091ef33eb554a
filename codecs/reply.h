// A request's result, walked the same way for every form of document.
#pragma once

#include <span>
#include <vector>

#include "core/objects/instance.h"
#include "core/streams/text_buffer.h"

namespace mox {

using Objects = std::span<MOX_Instance* const>;

// What a form of documents makes of the objects that it meets, in the order of the calls.
class ReplyForm {
public:
    virtual ~ReplyForm() = default;

    virtual void openObject(const MOX_Instance&) = 0;
    virtual void closeObject() {}

    // A record that holds an error. Without a property it belongs to the operation, or with
    // MOX_OP_NONE to the object itself.
    virtual void error(const mox_obj_err_t&, const MOX_PropertyDesc*, int32_t opcode) = 0;
    virtual void property(const MOX_Property&) {}
    virtual void newKey(const MOX_Property&) {}

    virtual void openAssociation(const char* className, size_t objectCount) = 0;
    virtual void closeAssociation() {}
};

// How a document shows the associated objects.
enum class Associations : uint8_t {
    None,
    First,  // within their object, and only its first association
    All,    // within their object
    Beside, // after their object; each association begins with a copy of that object
};

// What an operation's document shows of its objects.
struct Shown {
    Associations associations;
    bool secrets; // only a request that goes elsewhere carries them
};
Shown shownOf(int32_t opcode, bool isReply);

// An operation with the objects that answer it: its result sets, or else its own objects. Their
// counts are set to the numbers really there.
struct Answer {
    Answer(MOX_Operation&, Shown);

    const MOX_Operation& operation;
    Shown shown;
    std::vector<Objects> sets;
    size_t objectCount = 0; // without their associated objects
};

void walk(Objects, Shown, ReplyForm&);
void walk(const Answer&, ReplyForm&);

// The first grave error of the objects, which makes a REST reply a failure; code 0: none.
MOX_Result firstError(std::span<const Answer>);

// Hands a document out; its length counts the NUL.
void handOut(TextBuffer& document, char** text, int32_t* length);

} // namespace mox
