// The languages that the toolkit knows, by its own numbers from 1 to 20, and which of them the session has.
//
// The session's is found once: from ZEM_LANG, LANG or the system. Finding or switching it changes neither the
// host's locale nor its environment; programs that are started get a LANG that fits.
//
// The host has other numbers for the same languages: language.h.
#pragma once

#include <cstdint>

#include "toolkit/core/status.h"

// The session's own, when it's none of the 20. The second one has text of single bytes.
constexpr int32_t BTK_LANGUAGE_OTHER = -3, BTK_LANGUAGE_OTHER_NARROW = -2;

int32_t btk_get_language_id();
bool btk_language_is_known();  // false when nobody knows what the session was started with; it is English then
const char* btk_current_locale();  // as ICU knows it: "de_AT"

// ---- What belongs to a language. 0 stands for the session's; English answers for unknown numbers.

const char* const* btk_language_words();        // of all 20, number 1 first
const char* btk_language_word(int32_t id);      // "german"
const char* btk_language_iso_code(int32_t id);  // "de"
const char* btk_language_locale(int32_t id);    // "de_DE"
int32_t btk_language_lang_code(int32_t id);  // the host's number (btkLanguage), -1 for unknown ones

// What its narrow text was before UTF-8: the system's, and the toolkit's own (unicode/encodings.h).
int32_t btk_language_native_encoding(int32_t id);
int32_t btk_language_legacy_encoding(int32_t id);
const char* btk_language_native_encoding_name(int32_t id);
const char* btk_language_encoding_name(int32_t id);

// ---- Finding one: its number, or -1

int32_t btk_language_id_by_word(const char* word);
int32_t btk_language_id_by_iso(
    const char* isoCode);  // "zh" is the one of China, "pt" that of Portugal
int32_t btk_language_id_by_locale(const char* locale);
int32_t btk_language_id_by_host_number(int32_t code);

// ---- Another one for the session. Texts that threads got before stay valid.

btkStatus btk_language_switch_by_word(const char* word);
btkStatus btk_language_switch_by_code(int32_t code);  // the host's number
// These also take what is none of the 20.
btkStatus btk_language_switch_by_iso(const char* isoCode);
btkStatus btk_language_switch_by_locale(const char* locale);
void btk_language_tell_programs();  // those that are started from now on get a LANG that fits
