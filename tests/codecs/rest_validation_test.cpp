/*
 * Checks which methods, leaves and query parameters a REST resource accepts. The fixture turns
 * simple lists of names into the arrays of pointers or fixed-size texts that the library takes,
 * and keeps what comes back: the description of the leaf in one member and the list of methods in
 * another. A later call may overwrite both, so a test has to look at them first. Two tests replace
 * the operations of a class, to tell the limits of the class from those of its leaves.
 */
#include <gtest/gtest.h>
#include <mox/classes/operations_status.h>
#include <mox/classes/rest_examples.h>

#include "tests/core/patched_class.h"
#include "tests/fixture.h"

using namespace mox;
using namespace mox::test;

namespace {

enum Method { GET = 0, PATCH = 1, POST = 2, DELETE = 3, HEAD = 5, PUT = 16 };

class RestValidationTest : public SwitchTest {
protected:
    // Validates the part of a URI after "rest/running/RESOURCE".
    int32_t validate(const char* resource, Method method, std::vector<std::string> behind)
    {
        std::vector<std::string> uri = {"rest", "running", resource};
        uri.insert(uri.end(), behind.begin(), behind.end());
        // The pointers are taken only after the last insertion, since a growing uri could move its
        // strings. It must also stay unchanged until the call returns.
        std::vector<char*> segments;
        for (auto& segment : uri)
            segments.push_back(segment.data());
        auto* out = &leaf;
        return mox_validate_rest_method(&session, resource, segments.data(), method, &out, 2, segments.size());
    }

    int32_t methods(std::vector<std::string> resources, const char* leafName = "", bool arrayLeaf = false)
    {
        // Arrays of 51 characters lie directly behind each other, so the vector can be passed as
        // the table of names that the library takes.
        std::vector<std::array<char, 51>> names(resources.size());
        for (size_t i = 0; i < names.size(); ++i)
            copyText(names[i].data(), 51, resources[i]);
        char text[64] = "";
        const auto* first = reinterpret_cast<const char(*)[51]>(names.data());
        const int32_t result =
            MOX_GetSupportedMethods(&session, first, names.size(), text, sizeof text, leafName, arrayLeaf);
        allowed = text;
        return result;
    }

    MOX_RestLeafInfo leaf{};
    std::string allowed;
};

TEST_F(RestValidationTest, AResourceHasOnlyTheMethodsOfItsClass)
{
    // Hides the member of the same name and passes no URI, so only the resource and the method are
    // judged.
    const auto validate = [&](const char* resource, int32_t method) {
        return mox_validate_rest_method(&session, resource, nullptr, method, nullptr, 0, 0);
    };
    EXPECT_EQ(validate("sample-list", PUT), -1);
    EXPECT_EQ(validate("unknown", PUT), -1);
    EXPECT_EQ(validate("unknown", DELETE), 0);
    EXPECT_EQ(validate("sample-list", DELETE), 0);
    EXPECT_EQ(validate("sample-container", DELETE), -1);
    EXPECT_EQ(validate("sample-container", POST), -1);
    EXPECT_EQ(validate("sample-container", PATCH), 0);
    EXPECT_EQ(validate("show-status", PATCH), -1);
    EXPECT_EQ(validate("show-status", HEAD), 0);

    PatchedClass patched(ZORVANT_ASYNCRESPONSE_ID);
    // Without operations the class refuses even GET.
    patched.operations = {};
    EXPECT_EQ(validate("show-status", GET), -1);
}

TEST_F(RestValidationTest, OnlyLeavesThatCanBeWrittenArePatched)
{
    EXPECT_EQ(validate("show-status", GET, {"message-id", "5", "status"}), 0);
    EXPECT_EQ(leaf.type, mox_ptype_string);
    EXPECT_EQ(leaf.access, MOX_READ);
    // Only names are counted, not the key value 5: message-id and status make 2.
    EXPECT_EQ(leaf.nameCount, 2);
    EXPECT_EQ(leaf.keyTypes[0], mox_ptype_uint32);
    EXPECT_EQ(leaf.keyTypes[1], mox_ptype_string);

    PatchedClass patched(ZORVANT_ASYNCRESPONSE_ID);
    // Without a set operation the class refuses PATCH as a whole. With a borrowed one, the
    // refusals below depend on the leaf.
    patched.operations.set = ZORVANT_SAMPLELIST_vtable.set;
    EXPECT_EQ(validate("show-status", PATCH, {"status"}), -1);
    EXPECT_EQ(validate("show-status", PATCH, {"message-id", "5"}), 0) << "a key";
    EXPECT_EQ(validate("show-status", PATCH, {"unknown"}), -1);
    EXPECT_EQ(leaf.type, -1);

    EXPECT_EQ(validate("sample-list", PATCH, {"sample-string"}), 0);
    EXPECT_EQ(validate("sample-list", POST, {"sample-container-string-leaflist"}), -1) << "no zoning resource";
    EXPECT_EQ(validate("sample-list", POST, {}), -1) << "no leaf";
    EXPECT_EQ(validate("sample-list", GET, {}), 0);

    EXPECT_EQ(validate("sample-list", GET, std::vector<std::string>(100, "sample-string")), 0);
    // A path of 100 names is accepted, but nameCount stops at 10.
    EXPECT_EQ(leaf.nameCount, 10);
}

TEST_F(RestValidationTest, TheAllowHeaderListsTheMethodsOfTheResource)
{
    // With two resources the second decides here: sample-container brings PATCH, which show-status
    // alone does not have. Naming the leaf status takes it away again.
    const struct {
        std::vector<std::string> resources;
        const char* leaf;
        const char* allowed;
    } cases[] = {
        {{"sample-list"}, "", "DELETE, GET, HEAD, POST, PATCH"},
        {{"sample-container"}, "", "GET, HEAD, PATCH"},
        {{"show-status", "sample-container"}, "", "GET, HEAD, PATCH"},
        {{"show-status", "sample-container"}, "status", "GET, HEAD"},
        {{"sample-container"}, "sample-string", "GET, HEAD, PATCH"},
        {{"LOGIN"}, "", "HEAD, POST"},
        {{"zoning-x"}, "", "DELETE, GET, HEAD, POST, PATCH"},
    };
    for (const auto& [resources, leafName, expected] : cases) {
        EXPECT_EQ(methods(resources, leafName), 0);
        EXPECT_EQ(allowed, expected) << resources[0] << " " << leafName;
    }
    EXPECT_EQ(methods({"unknown"}), -1);
    EXPECT_EQ(methods({}), -1);
    EXPECT_EQ(methods({"sample-list"}, "unknown"), -1);
    // The leaf exists but is no list, so asking for it as an array gives -2 instead of the -1 of
    // an unknown name.
    EXPECT_EQ(methods({"sample-list"}, "sample-string", true), -2);
    EXPECT_EQ(methods({"sample-list"}, "sample-container-string-leaflist", true), 0);
}

TEST_F(RestValidationTest, EachWrongQueryParameterHasItsOwnCode)
{
    const auto query = [&](std::vector<std::string> names) {
        std::vector<MOX_QueryParameter> parameters;
        for (auto& name : names)
            parameters.push_back({name.data(), nullptr});
        MOX_RestQueryList list{parameters.data(), static_cast<int32_t>(parameters.size())};
        return mox_rest_validate_queryparam(&session, "sample-list", nullptr, &list);
    };
    EXPECT_EQ(query({}), 0);
    // A leaf of the resource gives -1 alone and -2 with a path behind it; an unknown name gives -3
    // with a path and -4 alone.
    EXPECT_EQ(query({"sample-string"}), -1);
    EXPECT_EQ(query({"/sample-string/x"}), -2);
    EXPECT_EQ(query({"other/x"}), -3);
    EXPECT_EQ(query({"other"}), -4);
    EXPECT_EQ(query({"//"}), -4);
    // There is no list here, so this -1 comes from the unknown resource and not from a parameter.
    EXPECT_EQ(mox_rest_validate_queryparam(&session, "unknown", nullptr, nullptr), -1);
}

} // namespace
