// The security templates of the switch, with their texts.
#include "providers/security/crypto/classes.h"

#include "core/kit/enumeration.h"
#include "core/kit/refusals.h"
#include "platform/application_error.h"
#include "platform/switch/switch_records.h"
#include "platform/system/files.h"
#include "providers/security/crypto/template_file.h"
#include "providers/security/crypto_commands.h"

namespace mox {

// Shows templates to clients with their texts, comments removed: one by name, or the whole folder
// as a list. The single lookup checks the name before reading and treats an empty file like a
// missing one, whereas the list includes empty files with a notice in place of the text. A
// separate exported function builds the object that names a template in such a lookup.
MOX_Result mox_GetSecCryptoTempInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto* key = find(*instance, ZORVANT_SECCRYPTOTEMPLATESHOW_NAME_ID);
    if (!key || textOf(*key).empty())
        refuseAs(
            request, MOX_OP_CREATE,
            libraryError(MOX_MISSING_KEY, key ? "Empty Template Name property" : "missing Template Name property"));
    const std::string name(textOf(*key));
    if (!isValidTemplateName(name.c_str()))
        request.refuse(securityError(-1, "Invalid template name"));
    const auto text = readTemplate(name);
    if (!text)
        request.refuse(securityError(-1, "Template is empty or does not exist."));
    // The text is filled in only if the client asked for this property.
    setIfAsked(*instance, ZORVANT_SECCRYPTOTEMPLATESHOW_TEMPLATECONTENT_ID, withoutComments(*text));
    return success();
}

MOX_Result mox_EnumerateSecCryptoTempInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_SECCRYPTOTEMPLATESHOW_ID, targetWwn, out);
    const auto names = filesIn(templateFolder);
    // A folder that cannot be read is an error, unlike an empty one, which gives a list without
    // entries.
    if (!names)
        return list.error(securityError(-1, "Internal error."), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& name : *names) {
        // Uses readFile instead of readTemplate to tell the two cases apart: a file that cannot be
        // read is left out, an empty one is listed.
        const auto text = readFile(templatePath(name));
        if (!text)
            continue;
        auto& object = list.add();
        set(session, object, ZORVANT_SECCRYPTOTEMPLATESHOW_NAME_ID, name);
        set(session, object, ZORVANT_SECCRYPTOTEMPLATESHOW_TEMPLATECONTENT_ID,
            text->empty() ? "Template is empty." : withoutComments(*text));
    }
    return list.finish(IfNone::NoEntries);
}

} // namespace mox

// A NULL name leaves the key property out.
MOX_Result mox_CreateSecCryptoTemplateObjectKeys(MOX_Session* session, const char* name, MOX_Instance** out)
{
    using namespace mox;
    return guarded([&] {
        if (!out)
            return failure(MOX_INVALID_PARAMETER);
        // The object is owned locally until release hands it to the caller, so it is not leaked if
        // setting the name throws.
        auto object = newObject(session, switchWwn().data(), ZORVANT_SECCRYPTOTEMPLATESHOW_ID);
        if (name)
            set(session, *object, ZORVANT_SECCRYPTOTEMPLATESHOW_NAME_ID, name);
        *out = object.release();
        return success();
    });
}
