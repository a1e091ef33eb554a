// Helpers to read and change the only object of a class. Values are texts: lists as "a|b", entries as "id=value".
#pragma once

#include "platform/text/comma_lists.h"
#include "tarix/switch.h"
#include "tests/fixture.h"
#include <mox/classes/switch.h>

namespace mox::test {

using Texts = std::vector<std::string>;

// Turns texts into typed property values and back, so that a test can state a change as a row of
// strings. A change goes from change() through addressed(), which supplies an object with its
// keys, and fill() into MOX_SetInstance; read() takes the same way to MOX_GetInstance and ends in
// show(). Both gather failures with errorsOf() into one string, in which empty means success.
// expectChanges() ties them together: it reads, changes, reads again and checks that the change
// was committed. The fixture it derives from has to provide session and wwn.
struct Given {
    const MOX_PropertyDesc& descriptor;
    std::string value;
};

// A change of one property, the expected errors, and the value afterwards. NULL stands for the new value, or for the
// old one if there are errors.
struct Case {
    const MOX_PropertyDesc& descriptor;
    std::string value;
    std::string errors = "";
    const char* reads = nullptr;
};

template <typename Fixture>
class ValuesTest : public Fixture {
protected:
    // Changes the object, and returns the errors, joined with "; ".
    std::string change(std::initializer_list<Given> values)
    {
        const auto object = addressed();
        for (const auto& [descriptor, value] : values)
            fill(property(&this->session, *object, descriptor), value);
        const auto result = MOX_SetInstance(&this->session, object.get(), this->wwn);
        return errorsOf(*object, result);
    }

    // Returns the value of a property, "unsupported", or "!" followed by the errors.
    std::string read(const MOX_PropertyDesc& descriptor)
    {
        const auto object = addressed();
        // A reference into the object, looked at only after MOX_GetInstance has filled it, so the
        // object has to live until the return.
        const auto& wanted = property(&this->session, *object, descriptor);
        const auto result = MOX_GetInstance(&this->session, this->wwn, object.get());
        const auto errors = errorsOf(*object, result);
        return !errors.empty() ? "!" + errors : wanted.unsupported ? "unsupported" : show(wanted);
    }

    void expectChanges(std::initializer_list<Case> cases)
    {
        for (const auto& [descriptor, value, errors, reads] : cases) {
            SCOPED_TRACE(descriptor.name + (" = " + value));
            // Needed for the rows that expect errors: if a property reads "20" and the row's
            // change is refused, it has to read "20" afterwards too. The rows act on the same
            // switch in turn, so each starts from what the one before has left.
            const auto before = read(descriptor);
            EXPECT_EQ(change({{descriptor, value}}), errors);
            EXPECT_EQ(read(descriptor), reads ? reads : errors.empty() ? value : before);
            EXPECT_TRUE(isCommitted());
        }
    }

    // Compares the whole configuration, so a key left uncommitted by an earlier step makes it
    // false as well.
    bool isCommitted()
    {
        tarix::journal(tarix::Event::Run); // reading the journal also applies the effects of commands
        return tarix::currentSwitch()->config == tarix::currentSwitch()->committedConfig;
    }
    // Starts a session in another logical switch.
    void enter(int logicalSwitch)
    {
        // The session of the old switch ends before the switch is chosen, and MOX_Initialize then
        // writes the new switch's name to wwn, which later calls use as their address.
        MOX_Cleanup();
        setMySwitch(logicalSwitch);
        EXPECT_RESULT(MOX_Initialize("test", &this->session, nullptr, this->wwn), MOX_SUCCESS, "");
    }
    void disable() { tarix::setSwitchEnabled(*tarix::currentSwitch(), false); }
    Texts events() { return tarix::journal(tarix::Event::Raised); }

    // A test of another class points this to that class's id. It is looked up in each call, so it
    // may change between two calls.
    const MOX_ClassId* id = &ZORVANT_SWITCH_ID;

    // The object with its keys.
    InstancePtr addressed()
    {
        if (id != &ZORVANT_SWITCH_ID)
            return this->object(*id);
        MOX_InstanceList list = nullptr;
        MOX_EnumerateInstanceKeys(&this->session, id, this->wwn, &list);
        // Takes the first object out of the list and leaves NULL there, so that freeList() does
        // not free what the caller now owns.
        InstancePtr keys(std::exchange(list[0], nullptr));
        freeList(list);
        return keys;
    }

private:
    static void fill(MOX_Property& property, const std::string& value)
    {
        // Declared ahead of the switch, because a jump to a later label may not pass its
        // initialisation.
        std::vector<MapEntry> entries;
        switch (property.id->type) {
        case mox_ptype_string:
            return setText(property, value);
        case mox_ptype_string_array:
            return setTexts(property, splitList(value, "|"));
        case mox_ptype_valuemap_array:
            // Splits at the first "=": "3=a=b" gives the id "3" and the value "a=b". An item
            // without "=" becomes both, as npos + 1 is 0: "7" gives "7" and "7".
            for (const auto& item : splitList(value, "|"))
                entries.push_back({item.substr(0, item.find('=')), item.substr(item.find('=') + 1)});
            return setMaps(property, entries);
        default:
            // The remaining types are taken as integers. A text that does not begin with a number
            // makes stoll throw, which fails the test.
            return setInteger(property, std::stoll(value));
        }
    }

    static std::string show(const MOX_Property& property)
    {
        Texts entries;
        switch (property.id->type) {
        case mox_ptype_string:
            return std::string(textOf(property));
        case mox_ptype_string_array:
            return joinList(textsOf(property), "|");
        case mox_ptype_valuemap_array:
            // Writes the form that fill() reads, in the object's order, so a list that comes back
            // in another order counts as different.
            for (const auto& entry : mapsOf(property))
                entries.push_back(format("%s=%s", entry.mapId, entry.value));
            return joinList(entries, "|");
        default:
            return std::to_string(integerOf(property));
        }
    }

    static std::string errorsOf(const MOX_Instance& object, const MOX_Result& result)
    {
        Texts errors;
        for (const auto& property : object.properties)
            if (const auto* error = object.errorOf(property.get()); error && holdsError(*error))
                errors.push_back(textOfError(*error));
        if (holdsError(object.operationError))
            errors.push_back("operation: " + textOfError(object.operationError));
        if (holdsError(object.objectError))
            errors.push_back("object: " + textOfError(object.objectError));
        // A success that carries a text is reported too, so that a warning cannot pass unnoticed.
        if (failed(result) || *result.text)
            errors.push_back(std::string("result: ") + result.text);
        return joinList(errors, "; ");
    }
};

} // namespace mox::test
