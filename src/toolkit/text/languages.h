// The languages that the toolkit knows, by its own numbers from 1 to 20, and the current language
// of the process.
//
// The current language is found once, from the variables ZEM_LANG or LANG or from the system.
// Finding or changing it doesn't change the locale or the environment of the process, which belong
// to the CAD program. Programs that are started get a matching LANG.
//
// The CAD program uses other numbers for the same languages; they are in language.h.
#pragma once

#include <cstdint>

#include "toolkit/core/status.h"

// Results of btk_get_language_id if the current language isn't one of the 20 for which the toolkit
// has a number. The second result is for languages whose old encoding has one byte for each
// character.
constexpr int32_t BTK_LANGUAGE_OTHER = -3, BTK_LANGUAGE_OTHER_NARROW = -2;

int32_t btk_get_language_id();
// Returns false if the environment names a language that is unknown even to ICU. The current
// language is English then.
bool btk_language_is_known();
const char* btk_current_locale();  // ICU's name, such as "de_AT"

// ---- Properties of a language; 0 stands for the session's, unknown numbers for English

// Returns an array with the names of the 20 languages for which the toolkit has a number, such as
// "german". The first one belongs to language number 1.
const char* const* btk_language_words();
const char* btk_language_word(int32_t id);      // "german"
const char* btk_language_iso_code(int32_t id);  // "de"
const char* btk_language_locale(int32_t id);    // "de_DE"
// Converts the toolkit's number of a language to the number that the CAD program uses for it
// (btkLanguage). Returns -1 if the language is unknown.
int32_t btk_language_lang_code(int32_t id);

// Returns the encoding that systems used for a language before UTF-8, as a number of
// unicode/encodings.h. btk_language_legacy_encoding returns the one that the toolkit used.
int32_t btk_language_native_encoding(int32_t id);
int32_t btk_language_legacy_encoding(int32_t id);
const char* btk_language_native_encoding_name(int32_t id);
const char* btk_language_encoding_name(int32_t id);

// ---- Searching a language. These return its number or -1

int32_t btk_language_id_by_word(const char* word);
// Returns the number of the language with a two-letter code, or -1 if there is none. Where the code
// isn't unique, "zh" gives the Chinese of China and "pt" the Portuguese of Portugal.
int32_t btk_language_id_by_iso(const char* isoCode);
int32_t btk_language_id_by_locale(const char* locale);
int32_t btk_language_id_by_host_number(int32_t code);

// ---- Changing the session's language. Texts that were returned before stay valid

btkStatus btk_language_switch_by_word(const char* word);
btkStatus btk_language_switch_by_code(int32_t code);  // takes the host's number
// Change the current language to that of a two-letter code such as "de", or of a locale such as
// "de_AT". It may also be a language for which the toolkit has no number.
btkStatus btk_language_switch_by_iso(const char* isoCode);
btkStatus btk_language_switch_by_locale(const char* locale);
