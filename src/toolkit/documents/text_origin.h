// Finds out where texts that a user sees come from, to help with wrong texts. Only programs outside
// the repository use this header.
//
// If the environment contains TEXT_ORIGIN_TRACKING, each registered text gets an invisible
// character at its start, which identifies its origin wherever the text is copied. Otherwise
// nothing is tracked. Only one thread may use this at a time.
#pragma once

#include <cstdint>

// Returned instead of the number of a registered text if there is none. It is greater than any such
// number.
constexpr int32_t TEXT_ORIGIN_NONE = 0x100000;

// Where a text comes from. The caller decides what `kind` and the details mean.
struct textOrigin {
  int32_t kind;
  // Texts that say more about the origin. If `kind` is 0, both are used; if it is 1, 3 or 4, only
  // the first one. Each may be null.
  const char* details[2];
  int64_t number;  // only for kind 2
};

bool text_origin_tracking_enabled();

// Registers a text together with its origin, which says where the text comes from, and returns the
// number of the registration. `text` becomes a copy that begins with an invisible character, which
// tells this number wherever the text is copied. The copy is valid until the process ends.
// Registering the same text and origin again returns the same number. If nothing is registered,
// returns TEXT_ORIGIN_NONE and leaves `text` unchanged.
int32_t text_origin_track(const char16_t** text, const textOrigin& origin);

// Texts can be registered together with their origin, and get a number then. Returns the origin of
// the text with this number, or null if there is none. `text` becomes the registered text, and may
// be null.
const textOrigin* text_origin_get(int32_t number, const char16_t** text);
// Texts can be registered together with their origin, and get an invisible first character then.
// Returns the origin of a text by means of that character, or null if the text isn't registered.
// `number` becomes the number under which it is registered.
const textOrigin* text_origin_of(const char16_t* text, int32_t* number);

// Registered texts begin with an invisible character that tells their origin. Such a text may have
// become a part of another one, so this searches the whole text for such a character. Returns its
// position, or null.
const char16_t* text_origin_find_tag(const char16_t* text);
const char16_t* text_origin_skip_tag(const char16_t* text);
