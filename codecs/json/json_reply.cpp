// Writes the JSON replies of executed requests, always in the REST form.
#include <algorithm>

#include "codecs/json/json_writer.h"
#include "codecs/opcodes.h"
#include "codecs/reply.h"
#include "codecs/rest/rest_form.h"
#include "codecs/rest/restconf_errors.h"

namespace mox {
namespace {

// One member of the reply, with the objects of one class.
struct Member {
    std::string name;
    bool isList;
    std::vector<MOX_Instance*> objects;
};

bool isListClass(const MOX_Instance& object)
{
    const auto* found = object.localClass ? object.localClass : classByName(object.classId.name);
    return !found || found->entry.resourceType == MOX_LIST;
}

// Makes a result set into a member of the reply. A container class has only one object.
Member memberFrom(Objects set, int32_t opcode)
{
    Member member{std::string(RestName(*set.back())), false, {}};
    const bool isEnumeration = opcode == MOX_OP_ENUMERATE_INSTANCES || opcode == MOX_OP_EXTRINSIC;
    if (isEnumeration)
        std::copy_if(set.begin(), set.end(), std::back_inserter(member.objects),
                     [](const auto* object) { return isListClass(*object); });
    member.isList = !member.objects.empty();
    if (!member.isList)
        member.objects = {set.back()};
    else if (member.objects[0]->properties.empty())
        member.objects.clear(); // an empty answer
    return member;
}

// Adds a member. The objects of several runs become one list; of a container only the first run's object is kept.
void add(std::vector<Member>& members, Member added)
{
    const auto same =
        std::find_if(members.begin(), members.end(), [&](const auto& member) { return member.name == added.name; });
    if (same == members.end())
        members.push_back(std::move(added));
    else if (same->isList && added.isList)
        same->objects.insert(same->objects.end(), added.objects.begin(), added.objects.end());
}

void writeMember(JsonWriter& out, const Member& member, Shown shown)
{
    RestForm form(out);
    if (member.isList)
        out.openList(member.name);
    walk(member.objects, shown, form);
    if (member.isList)
        out.closeList();
}

void writeReply(JsonWriter& out, const MOX_Session& session, const MOX_Request& request, const Answer& answer)
{
    std::vector<Member> members;
    for (const auto set : answer.sets) {
        if (!set.empty())
            add(members, memberFrom(set, request.op.opcode));
    }
    out.openObject("Response");
    const bool isWrapped = session.flags & MOX_SESSION_WRAP_IN_PARENT && request.parentContainer[0];
    if (isWrapped)
        out.openObject(request.parentContainer);
    for (const auto& member : members)
        writeMember(out, member, answer.shown);
    if (isWrapped)
        out.closeObject();
    out.closeObject();
}

MOX_Result encode(const MOX_Session& session, MOX_Request& request, char** text, int32_t* length)
{
    if (mox_EncodeOpCode(request.op.opcode).empty())
        return failure(MOX_NOT_SUPPORTED, "operation not supported");
    const Answer answer(request.op, {Associations::None, false});
    const auto error = firstError({&answer, 1});
    JsonWriter out;
    if (failed(error))
        MOX_EncodeRestErrorObjects(out, {&answer, 1});
    else
        writeReply(out, session, request, answer);
    handOut(out.finish(), text, length);
    return error;
}

} // namespace
} // namespace mox

using namespace mox;

MOX_Result MOX_EncodeJSON(MOX_Session* session, char** text, int32_t* length, MOX_Request* request)
{
    return encodeReply(encode, session, request, text, length, "No memory to encode json");
}
