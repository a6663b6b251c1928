// Where the texts come from that a user sees: for who looks for the cause of a wrong one.
//
// With TEXT_ORIGIN_TRACKING in the environment, a text that is registered gets an invisible character in front, which
// leads back to its origin wherever the text goes. Without it nothing is tracked. For one thread at a time.
#pragma once

#include <cstdint>

constexpr int32_t TEXT_ORIGIN_NONE = 0x100000;  // one more than there can be

// What kinds and details mean is up to who registers.
struct textOrigin {
  int32_t kind;
  const char* details[2];  // of kind 0 both, of 1, 3 and 4 the first; each may be null
  int64_t number;          // of kind 2
};

bool text_origin_tracking_enabled();

// The number of the registration, or TEXT_ORIGIN_NONE. The same text and origin have one registration. `text` becomes
// the text with its character, which stays for good.
int32_t text_origin_track(const char16_t** text, const textOrigin& origin);

// Null when there is none.
const textOrigin* text_origin_get(int32_t number, const char16_t** text);  // which may be null
const textOrigin* text_origin_of(const char16_t* text, int32_t* number);   // of its first character

const char16_t* text_origin_find_tag(const char16_t* text);  // anywhere; null without
const char16_t* text_origin_skip_tag(const char16_t* text);
