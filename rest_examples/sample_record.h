// What both sample classes share: a record of sample values, and rules that read and change it leaf by leaf.
#pragma once

#include <array>
#include <string>

#include "core/kit/provider.h"

namespace mox {

struct SampleRecord {
    bool sampleBool = false;
    uint32_t sampleUInt32 = 0;
    uint64_t sampleUInt64 = 0;
    int32_t sampleInt32 = 0;
    float sampleReal32 = 0;
    std::array<uint32_t, 5> sampleUInt32Array{};
    int64_t sampleDateTime = 0;
    std::string sampleString;
    std::string sampleEnum;
    std::array<std::string, 5> sampleStringArray;
    std::string sampleValueMap;
    std::string uint8Leaf; // these three are the entries of the value-map array and of the nested list
    std::string uint32Leaf;
    std::string stringLeaf;
};

// How the operations that store values of a request differ.
struct SampleOperation {
    int32_t opcode;
    size_t fewestElements;    // in an array leaf
    size_t mostLeaves;        // in sample-container-multiple-leaves; more are invalid input
    const char* invalidInput; // the error's text; %s is the leaf
    const char* tooManyLeaves;
    bool keepsKey;           // sample-uint32 is the key and cannot change
    const char* missingText; // for a leaf without a text; NULL: the leaf is not changed
    bool replacesNoTime;     // a time of 0 becomes the current time
    bool ignoresNoTime;      // a time of 0 changes nothing
};

MOX_Result mox_fillSampleInstance(MOX_Session*, MOX_Instance&, const SampleRecord&);

// Stores the request's values in the record. If the request is refused, the call ends here, so that the caller does not
// keep the record.
void takeSample(MOX_Session*, MOX_Instance&, const SampleOperation&, SampleRecord&);

} // namespace mox
