// Inside the library: the steps of a compiled expression, between its compiler and the search.
//
// They are those of R. Cox, "Regular Expression Matching: the Virtual Machine Approach" (2009), and
// some for places, references and empty repetitions.
#pragma once

#include <cstdint>

enum meRegexOperation : int32_t {
  ME_STEP_BYTES,      // a byte of byteSets[first]
  ME_STEP_ASSERT,     // the place that the character `first` stands for: ^ $ ` ' < > b B
  ME_STEP_REFERENCE,  // what group `first` captured
  ME_STEP_SAVE,       // the position in slot `first`
  ME_STEP_JUMP,       // to `first`
  ME_STEP_SPLIT,      // to `first`, later to `second`
  ME_STEP_REPEAT,     // to `first`, or to `second` when the repetition consumed nothing
  ME_STEP_MATCH,
};
