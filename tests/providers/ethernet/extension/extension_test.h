// Requests to the classes of the extension ports, written as "Name=value Name=value".
#pragma once

#include <sstream>

#include <mox/classes/ethernet_extension.h>

#include "tarix/standin/ethernet/extension.h"
#include "tests/documents.h"
#include "tests/shown_errors.h"

namespace mox::test {

// Turns a line of "Name=value" words into an object, sends it with one MOX_ call and reduces the
// answer to a text that a test can compare. make builds the object, run sends it and keeps it in
// `last`, and errorOf and show turn an object back into text; list does the same for an
// enumeration by way of rows. The session is shared, so a mode chosen with useRest holds for later
// requests until it is changed.
class ExtensionTest : public SwitchTest {
protected:
    explicit ExtensionTest(tarix::Preset preset = tarix::Preset::Chassis) : SwitchTest(preset) {}

    static tarix::Extension& extension() { return tarix::model().part<tarix::Extension>(); }
    void useRest(bool rest = true) { session.flags = rest ? uint32_t{MOX_SESSION_REST} : 0; }

    InstancePtr make(const MOX_ClassId& id, const std::string& settings)
    {
        auto made = object(id);
        std::istringstream words(settings);
        for (std::string word; words >> word;) {
            // A word without '=' leaves npos here, and substr(0, npos) is then the whole word, so
            // the property is added without a value.
            const auto sign = word.find('=');
            // The name must belong to the class, because the descriptor is dereferenced next.
            const auto* descriptor = MOX_getPropertyIdByName(&id, word.substr(0, sign).c_str());
            auto& added = property(&session, *made, *descriptor);
            // The split is at the first '=', so a value may hold more of them, but no blanks:
            // "Vlan=7" gives the integer 7.
            if (sign != word.npos && descriptor->type == mox_ptype_string)
                setText(added, word.substr(sign + 1));
            else if (sign != word.npos)
                setInteger(added, std::stoll(word.substr(sign + 1)));
        }
        return made;
    }

    // Runs the operation. Returns the error text, or an empty text after success. The object is then in `last`.
    std::string run(int32_t opcode, const MOX_ClassId& id, const std::string& settings)
    {
        last = make(id, settings);
        // An opcode other than Get, Set and Create deletes.
        const auto result = opcode == MOX_OP_GET      ? MOX_GetInstance(&session, wwn, last.get())
                            : opcode == MOX_OP_SET    ? MOX_SetInstance(&session, last.get(), wwn)
                            : opcode == MOX_OP_CREATE ? MOX_CreateInstance(&session, wwn, last.get())
                                                      : MOX_DeleteInstance(&session, last.get(), wwn);
        // Errors kept in the object win; the text of the call counts when the object has none.
        const auto text = errorOf(*last);
        return text.empty() ? result.text : text;
    }

    static std::string errorOf(const MOX_Instance& object)
    {
        // Of the property errors, the first one alone is shown.
        return textOfError(object.objectError) + textOfError(object.operationError) +
               (object.propertyErrors.empty() ? "" : textOfError(object.propertyErrors[0].error));
    }

    // The values of the named properties that the object shows, separated by blanks.
    static std::string show(const MOX_Instance& object, const std::string& names)
    {
        std::string shown;
        std::istringstream words(names);
        for (std::string name; words >> name;) {
            const auto* one = object.find(name.c_str());
            // Properties that are absent or unsupported leave no gap, so the values after them
            // move up.
            if (one && !one->unsupported)
                shown +=
                    (shown.empty() ? "" : " ") +
                    (one->id->type == mox_ptype_string ? std::string(textOf(*one)) : std::to_string(integerOf(*one)));
        }
        return shown;
    }

    // A line for each object, with its values or its error.
    static std::string rows(const MOX_Result& result, MOX_InstanceList list, const std::string& names)
    {
        std::string text = result.text;
        // A null entry ends the list, and a null list gives no rows.
        for (auto* one = list; one && *one; ++one)
            text += errorOf(**one) + show(**one, names) + '\n';
        // The list is freed here, so callers must not use it afterwards.
        freeList(list);
        return text;
    }

    std::string list(const MOX_ClassId& id, const std::string& names)
    {
        MOX_InstanceList found = nullptr;
        const auto result = MOX_EnumerateInstances(&session, &id, wwn, &found);
        return rows(result, found, names);
    }

    InstancePtr last;
};

} // namespace mox::test
