// Inside the library: the steps of a compiled expression, which the compiler produces and the
// search executes.
//
// They are those of R. Cox, "Regular Expression Matching: the Virtual Machine Approach" (2009),
// with additional ones for assertions, back-references and empty repetitions.
#pragma once

#include <cstdint>

enum meRegexOperation : int32_t {
  ME_STEP_BYTES,      // match one byte of byteSets[first]
  ME_STEP_ASSERT,     // check the assertion with the character `first`: ^ $ ` ' < > b B
  ME_STEP_REFERENCE,  // match the text that group `first` captured
  ME_STEP_SAVE,       // store the position in slot `first`
  ME_STEP_JUMP,       // continue at step `first`
  ME_STEP_SPLIT,      // try step `first`, then step `second`
  ME_STEP_REPEAT,     // continue at `first`, or at `second` after an empty repetition
  ME_STEP_MATCH,
};
