// The language of the tests: run an operation on an object, and see what came of it.
//
//   EXPECT_EQ(create("UserConfig", {{"Name", "ada"}, {"Role", "user"}}), "");
//   EXPECT_VALUES(read("UserConfig", {{"Name", "ada"}}), {"Role", "user"}, {"Locked", "0"});
//   EXPECT_EQ(columns(list("UserConfig"), "Name"), (Texts{"ada", "admin", "root", "user"}));
//   EXPECT_EQ(remove("UserConfig", {{"Name", "eve"}}), "The account does not exist");
//
// Classes go by their name without "Zorvant_", properties by their name in the .def file. Every value is a text,
// written alike to send and to read: a truth value "1" or "0", a list "a|b", a list of entries "id=value|id=value".
#pragma once

#include <map>

#include "tests/fixture.h"

namespace mox::test {

using Texts = std::vector<std::string>;
using Value = std::pair<std::string, std::string>; // of a property, after its name
using Values = std::vector<Value>;                 // of a request, in the order in which they are sent

// The properties that an object shows; those that it leaves out are not there. All its errors are under "error".
using Object = std::map<std::string, std::string>;

void fill(MOX_Property&, const std::string& text);
std::string shownValue(const MOX_Property&);

// A list of entries with the same id: "member=a|member=b".
std::string entries(const std::string& id, const Texts& values);

// A request with other or further values: usual + Values{{"Port", "22"}}. "-" takes a property out.
Values operator+(Values, const Values& changes);

// For calls that this header does not make.
std::vector<InstancePtr> owned(MOX_InstanceList);

// A text for each object: its values of the named properties, such as "Name Role", with blanks between them. "-" stands
// for one that is left out. An object with errors has these instead.
Texts columns(const std::vector<Object>&, const std::string& properties);

// Expects an object to show these values among others: EXPECT_VALUES(object, {"Role", "user"}, {"HomeAD", "-"}). "-"
// stands for a property that is left out. Errors have to be expected as well.
#define EXPECT_VALUES(object, ...)                                                                                     \
    EXPECT_PRED_FORMAT2(::mox::test::hasValues, object, (::mox::test::Values{__VA_ARGS__}))
::testing::AssertionResult hasValues(const char*, const char*, const Object&, const Values&);

// Expects each request of a table to be refused with its errors, and the class to list the same objects as before.
// There must be some, or a change could not be seen.
// EXPECT_REFUSALS(create, "UserConfig", {{{"Name", "-x"}}, "Invalid name"}, {{}, "Missing name"});
#define EXPECT_REFUSALS(operation, name, ...)                                                                          \
    do {                                                                                                               \
        const auto before = list(name);                                                                                \
        EXPECT_TRUE(!before.empty() && !before[0].contains("error")) << name << " lists nothing";                      \
        for (const auto& [values, errors] : std::vector<::mox::test::Refused>{__VA_ARGS__})                            \
            EXPECT_EQ(operation(name, values), errors) << ::testing::PrintToString(values);                            \
        EXPECT_EQ(list(name), before);                                                                                 \
    } while (false)
struct Refused {
    Values values;
    std::string errors;
};

class ObjectTest : public SwitchTest {
protected:
    using SwitchTest::SwitchTest;

    // These return the errors as errorsOf() does, or an empty text on success. The result of a call that failed comes
    // first, with its code and text. "(opcode N)" at the end says that the error is reported for the operation with
    // this number, not for the one that was called.
    std::string create(const std::string& name, const Values& values) { return run(MOX_OP_CREATE, name, values); }
    std::string change(const std::string& name, const Values& values) { return run(MOX_OP_SET, name, values); }
    std::string remove(const std::string& name, const Values& values) { return run(MOX_OP_DELETE, name, values); }
    std::string run(int32_t opcode, const std::string& name, const Values&);

    // Reads an object, edits some of its values and sends the whole back, as clients do. Returns the errors of the Set,
    // or those of a Get that shows no object.
    std::string edit(const std::string& name, const Values& keys, const Values& edited);

    // Calls a method with objects of the class that describes its parameters. Returns the errors of all objects. The
    // method's results are in `answers`.
    std::string call(const std::string& method, const std::vector<Values>& objects);
    // The same with objects from make(), for methods that take those of several classes.
    template <typename... Inputs>
    std::string callWith(const std::string& method, Inputs... inputs)
    {
        std::vector<InstancePtr> objects;
        (objects.push_back(std::move(inputs)), ...);
        return execute(method, std::move(objects));
    }

    // Reads the properties that are named beside the keys, or all of them if there are only keys.
    Object read(const std::string& name, const Values& keys = {});
    // Lists the objects of a class. REST clients can add a query.
    std::vector<Object> list(const std::string& name, const Values& query = {});
    // Lists the objects that belong to one.
    std::vector<Object> follow(const std::string& name, const Values& keys, const std::string& association);

    // Sends a JSON request about a class, and returns the reply without white space between its values, or the text of
    // the result if there is none. Single quotes stand for double ones in both documents.
    std::string json(const std::string& name, const std::string& opcode, std::string content = "",
                     const std::string& method = "");

    // For calls that this header does not make.
    InstancePtr make(const std::string& name, const Values& = {});
    Object shown(const MOX_Instance&) const;
    std::vector<Object> shown(const std::vector<InstancePtr>&) const;

    // How one error is shown. A family whose clients go by the codes can show them too.
    virtual std::string errorText(const MOX_ErrorHalf& error) const { return textOfHalf(error); }

    MOX_Result result{};             // of the last call
    InstancePtr last;                // the object that it was about
    std::vector<InstancePtr> others; // after that one, in a method with several
    std::vector<Object> answers;     // of the last method
    MOX_AuthInfo* sender = nullptr;  // whose rights a method needs; NULL: they are not checked

private:
    std::string runLast(int32_t opcode);
    std::string execute(const std::string& method, std::vector<InstancePtr> inputs);
    std::string outcome(const std::string& errors) const;
    std::string errors(const MOX_Instance&) const;
    std::vector<Object> listed(const std::vector<InstancePtr>&, const std::string& errors) const;
};

} // namespace mox::test
