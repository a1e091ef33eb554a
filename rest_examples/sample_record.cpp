/*
 * Translates between a SampleRecord and the properties of an instance, for the single container
 * and for the list class alike. One table, rules, pairs each property with a function that reads
 * it from the record and, where it can be changed, one that stores it. mox_fillSampleInstance runs
 * the readers through a SampleGet, and takeSample runs the setters through a SampleSet. The
 * setters never ask which class they serve: differences come from the SampleOperation. Nothing
 * here locks, so callers hold the mutex that guards their record.
 */
#include "rest_examples/classes.h"
#include "rest_examples/sample_record.h"

#include <ctime>

namespace mox {
namespace {

constexpr size_t longestText = 255;
constexpr size_t mostTexts = 4;      // in the string list of a request
constexpr size_t multipleLeaves = 3; // in sample-container-multiple-leaves

class SampleGet : public PropertyGet {
public:
    SampleGet(MOX_Session* session, MOX_Instance& instance, const SampleRecord& record)
        : PropertyGet(session, instance), record(record)
    {
    }
    const SampleRecord& record;
};

class SampleSet : public PropertySet {
public:
    SampleSet(MOX_Session* session, MOX_Instance& instance, const SampleOperation& operation, SampleRecord& record)
        : PropertySet(session, instance, operation.opcode), operation(operation), record(record)
    {
    }

    const SampleOperation& operation;
    SampleRecord& record;
};

// A null text falls back to the operation's missingText, and if that is null too, out keeps its
// value. An empty text is not null and is stored as it is. Long texts are cut: of 300 bytes, the
// first 255 remain.
void takeText(SampleSet& set, const char* text, std::string& out)
{
    if (!text)
        text = set.operation.missingText;
    if (text)
        out = std::string_view(text).substr(0, longestText);
}

// Both limits are themselves allowed. With fewestElements 1 and most 4, lists of 1 to 4 elements
// pass, while 0 and 5 are refused.
void checkElements(const SampleSet& set, size_t count, size_t most)
{
    if (count < set.operation.fewestElements || count > most)
        set.refuse(MOX_INVALID_PARAMETER, format(set.operation.invalidInput, set.descriptor().restName));
}

void getNumberArray(SampleGet& get)
{
    const auto& numbers = get.record.sampleUInt32Array;
    get.integers(std::vector<int64_t>(numbers.begin(), numbers.end()));
}

void setStringArray(SampleSet& set)
{
    const auto texts = set.texts();
    // The limit of four also keeps the index below within the five places of sampleStringArray.
    // Places beyond the sent list keep their text: after a list of two, the third to fifth are
    // unchanged.
    checkElements(set, texts.size(), mostTexts);
    for (size_t i = 0; i < texts.size(); ++i)
        set.record.sampleStringArray[i] = texts[i].substr(0, longestText);
}

void getMultipleLeaves(SampleGet& get)
{
    const auto& record = get.record;
    get.maps(std::vector<MapEntry>{{"sample-uint8-leaf", record.uint8Leaf, mox_ptype_uint8},
                                   {"sample-uint32-leaf", record.uint32Leaf, mox_ptype_uint32},
                                   {"sample-string-leaf", record.stringLeaf}});
}

// Finds the leaf of the record that an entry names. If the sender has given no type, the name decides.
std::string* leafOf(SampleRecord& record, const MOX_ValueMapEntry& entry)
{
    struct Leaf {
        std::string_view name;
        int32_t type;
        std::string SampleRecord::*text;
    };
    constexpr Leaf leaves[] = {
        {"sample-uint8-leaf", mox_ptype_uint8, &SampleRecord::uint8Leaf},
        {"sample-uint32-leaf", mox_ptype_uint32, &SampleRecord::uint32Leaf},
        {"sample-string-leaf", mox_ptype_string, &SampleRecord::stringLeaf},
    };
    for (const auto& leaf : leaves) {
        if (entry.mapId && sameText(entry.mapId, leaf.name) && (entry.type == 0 || entry.type == leaf.type))
            return &(record.*leaf.text);
    }
    return nullptr;
}

void setMultipleLeaves(SampleSet& set)
{
    const auto entries = set.maps();
    // Two limits apply in turn. The list class sets mostLeaves to 4, so five entries fail here
    // with invalidInput, while four pass and then exceed the limit of three below, which has its
    // own text. The container sets SIZE_MAX, so there only the limit below counts.
    checkElements(set, entries.size(), set.operation.mostLeaves);
    const ObjectRequest leaves(set.session, set.instance, MOX_OP_SET); // a Create reports these errors like a Set
    if (entries.size() > multipleLeaves)
        leaves.reportOperation(libraryError(MOX_INVALID_PARAMETER, set.operation.tooManyLeaves));
    for (const auto& entry : entries) {
        auto* leaf = leafOf(set.record, entry);
        if (!leaf)
            leaves.refuse(MOX_INVALID_PARAMETER, "Invalid data type provided for sample-container-multiple-leaves");
        // An entry without a value changes nothing, though its name and type must still fit. If
        // two entries name the same leaf, the later value wins.
        if (entry.value)
            *leaf = std::string_view(entry.value).substr(0, longestText);
    }
}

void getNestedList(SampleGet& get)
{
    constexpr int rows = 4;
    const MapEntry row[] = {{"sample-float-leaf", get.record.uint8Leaf, mox_ptype_real32},
                            {"sample-uint32-leaf", get.record.uint32Leaf, mox_ptype_uint32},
                            {"sample-string-leaf", get.record.stringLeaf}};
    std::vector<MapEntry> entries;
    for (int i = 0; i < rows; ++i)
        entries.insert(entries.end(), std::begin(row), std::end(row));
    // The rows lie one after another in a flat list of 4 * 3 = 12 entries, so the row length is
    // passed along to divide them.
    get.nestedList(entries, std::size(row));
}

void setKey(SampleSet& set)
{
    // With keepsKey, the key in the request is passed over without an error, because the record
    // already holds the key by which the object was found or is being created.
    if (!set.operation.keepsKey)
        set.record.sampleUInt32 = static_cast<uint32_t>(set.integer());
}

void setDateTime(SampleSet& set)
{
    const int64_t seconds = set.integer();
    if (seconds == 0 && set.operation.ignoresNoTime)
        return;
    // A time of 0 gets this far in two cases: a Create in the list class replaces it with the
    // current time, and a Set of the container, which has neither flag, stores the 0.
    set.record.sampleDateTime = seconds == 0 && set.operation.replacesNoTime ? time(nullptr) : seconds;
}

// Both classes have the same properties with the same numbers.
constexpr PropertyRule<SampleGet, SampleSet> rules[] = {
    {SAMPLECONTAINER_SAMPLEUINT32, [](SampleGet& get) { get.value(get.record.sampleUInt32); }, setKey},
    {SAMPLECONTAINER_SAMPLEUINT64, [](SampleGet& get) { get.value(get.record.sampleUInt64); },
     [](SampleSet& set) { set.record.sampleUInt64 = static_cast<uint64_t>(set.integer()); }},
    {SAMPLECONTAINER_SAMPLEINT32, [](SampleGet& get) { get.value(get.record.sampleInt32); },
     [](SampleSet& set) { set.record.sampleInt32 = static_cast<int32_t>(set.integer()); }},
    {SAMPLECONTAINER_SAMPLEREAL32, [](SampleGet& get) { get.value(get.record.sampleReal32); },
     [](SampleSet& set) { set.record.sampleReal32 = set.property->value.real32; }},
    {SAMPLECONTAINER_SAMPLESTRING, [](SampleGet& get) { get.value(get.record.sampleString); },
     [](SampleSet& set) { takeText(set, set.property->value.string, set.record.sampleString); }},
    {SAMPLECONTAINER_SAMPLEENUM, [](SampleGet& get) { get.value(get.record.sampleEnum); }},
    {SAMPLECONTAINER_SAMPLEBOOL, [](SampleGet& get) { get.value(get.record.sampleBool); },
     [](SampleSet& set) { set.record.sampleBool = set.integer() != 0; }},
    {SAMPLECONTAINER_SAMPLEDATETIME, [](SampleGet& get) { get.value(get.record.sampleDateTime); }, setDateTime},
    {SAMPLECONTAINER_SAMPLEVALUEMAP,
     [](SampleGet& get) {
         get.map({"sample-string-leaf", get.record.sampleValueMap});
     },
     [](SampleSet& set) { takeText(set, set.property->value.valueMap.value, set.record.sampleValueMap); }},
    {SAMPLECONTAINER_SAMPLEUINT32ARRAY, getNumberArray},
    {SAMPLECONTAINER_SAMPLESTRINGARRAY, [](SampleGet& get) { get.texts(get.record.sampleStringArray); },
     setStringArray},
    {SAMPLECONTAINER_SAMPLEVALUEMAPARRAY, getMultipleLeaves, setMultipleLeaves},
    {SAMPLECONTAINER_SAMPLEVALUEMAPLIST, getNestedList}, // documents can only read a nested list
};

} // namespace

MOX_Result mox_fillSampleInstance(MOX_Session* session, MOX_Instance& instance, const SampleRecord& record)
{
    SampleGet get(session, instance, record);
    return getProperties(get, rules);
}

// The setters write into the record one after another, so a refusal can leave it partly changed.
// Pass a copy or a new record, and store it only after this returns.
void takeSample(MOX_Session* session, MOX_Instance& instance, const SampleOperation& operation, SampleRecord& record)
{
    SampleSet set(session, instance, operation, record);
    setProperties(set, rules);
}

} // namespace mox
