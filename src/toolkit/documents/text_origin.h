// Finds out where texts that a user sees come from, to help with wrong texts.
//
// If the environment contains TEXT_ORIGIN_TRACKING, each registered text gets an invisible
// character at its start, which identifies its origin wherever the text is copied. Otherwise
// nothing is tracked. Only one thread may use this at a time.
#pragma once

#include <cstdint>

// The result if there is no registration. It is greater than the number of any registration.
constexpr int32_t TEXT_ORIGIN_NONE = 0x100000;

// The origin of a text. The caller decides what kinds and details mean.
struct textOrigin {
  int32_t kind;
  // Kind 0 has both details, kinds 1, 3 and 4 the first one; each may be null.
  const char* details[2];
  int64_t number;  // only for kind 2
};

bool text_origin_tracking_enabled();

// Registers a text and returns the number of the registration, or TEXT_ORIGIN_NONE. Registering the
// same text and origin again returns the same number. `text` becomes the text with its invisible
// character, which is valid until the process ends.
int32_t text_origin_track(const char16_t** text, const textOrigin& origin);

// Returns the origin of a registration, or null if there is none. `text` may be null; it becomes
// the registered text.
const textOrigin* text_origin_get(int32_t number, const char16_t** text);
// Returns the origin of a text, which is found by its first character, or null if there is none.
// `number` becomes the number of the registration.
const textOrigin* text_origin_of(const char16_t* text, int32_t* number);

// Searches the whole text for an invisible character and returns its position, or null.
const char16_t* text_origin_find_tag(const char16_t* text);
const char16_t* text_origin_skip_tag(const char16_t* text);
