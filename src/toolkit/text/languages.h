// The languages that the toolkit knows, by its own numbers from 1 to 20, and the language of the
// session.
//
// The session's language is found once, from the variables ZEM_LANG or LANG or from the system.
// Finding or changing it doesn't change the locale or the environment of the host. Programs that
// are started get a matching LANG.
//
// The host uses other numbers for the same languages; they are in language.h.
#pragma once

#include <cstdint>

#include "toolkit/core/status.h"

// Numbers of a session language that isn't one of the 20. The second one is for languages with
// single-byte text.
constexpr int32_t BTK_LANGUAGE_OTHER = -3, BTK_LANGUAGE_OTHER_NARROW = -2;

int32_t btk_get_language_id();
// False if the language that the session was started with is unknown. The session is English then.
bool btk_language_is_known();
const char* btk_current_locale();  // ICU's name, such as "de_AT"

// ---- Properties of a language; 0 stands for the session's, unknown numbers for English

// Returns the words of all 20 languages, beginning with number 1.
const char* const* btk_language_words();
const char* btk_language_word(int32_t id);      // "german"
const char* btk_language_iso_code(int32_t id);  // "de"
const char* btk_language_locale(int32_t id);    // "de_DE"
// Returns the host's number (btkLanguage), or -1 if the language is unknown.
int32_t btk_language_lang_code(int32_t id);

// The encodings that the language used before UTF-8: that of the system and that of the toolkit
// (unicode/encodings.h).
int32_t btk_language_native_encoding(int32_t id);
int32_t btk_language_legacy_encoding(int32_t id);
const char* btk_language_native_encoding_name(int32_t id);
const char* btk_language_encoding_name(int32_t id);

// ---- Searching a language. These return its number or -1

int32_t btk_language_id_by_word(const char* word);
// "zh" gives the Chinese of China, "pt" the Portuguese of Portugal.
int32_t btk_language_id_by_iso(const char* isoCode);
int32_t btk_language_id_by_locale(const char* locale);
int32_t btk_language_id_by_host_number(int32_t code);

// ---- Changing the session's language. Texts that were returned before stay valid

btkStatus btk_language_switch_by_word(const char* word);
btkStatus btk_language_switch_by_code(int32_t code);  // takes the host's number
// The following functions also accept languages that aren't among the 20.
btkStatus btk_language_switch_by_iso(const char* isoCode);
btkStatus btk_language_switch_by_locale(const char* locale);
// Sets a matching LANG for programs that are started from now on.
void btk_language_tell_programs();
