// Converts narrow text to upper or lower case, whether the user's language setting uses Unicode or
// not.
//
// The result can be longer than the source, because some capital letters have more bytes, so the
// caller must provide enough room. Source and destination may be the same if there is enough room.
#pragma once

#include <cstdint>
#include <string>

// Converts a text to upper case. If it isn't valid UTF-8, it is copied unchanged and this is
// reported.
void ConvertToUpper_BothEncodings(const char* source, char* destination);
void ConvertToLower_BothEncodings(const char* source, char* destination);
enum btkCaseMode : int32_t { BTK_CASE_LOWER = 0, BTK_CASE_UPPER = 1 };
void ConvertCase_BothEncodings(const char* source, char* destination, int32_t mode);
// Capitalises each word of a text: "hELLO wORLD-2nd" becomes "Hello World-2nd".
void zem_cnvrt_to_title(const char* source, char* destination);
bool str_has_upper_case(const char* text);

// Returns a copy of the text in upper or lower case, as `mode` says.
std::string btkToCase(const char* source, btkCaseMode mode);
// Returns a copy of the text in upper case, which the caller frees with freemem. Null for null.
char* str_dup_upper(const char* text);

// ---- Single bytes: ASCII letters, and Latin-1 letters in Latin-1 mode

// Returns true if single bytes can be letters with accents: if the user's language setting doesn't
// use Unicode, and the language is French, German, Italian, Spanish or Portuguese. This is
// determined at the first call.
bool latin1_single_byte_mode();
char char_to_upper(char byte);
char char_to_lower(char byte);
// Converts a text to upper case, byte by byte, and returns the end of the destination;
// str_to_lower_bytes does the same for lower case. If the text is valid UTF-8, only its ASCII
// letters are changed.
char* str_to_upper_bytes(const char* source, char* destination);
char* str_to_lower_bytes(const char* source, char* destination);

// ---- Comparing without regard to the case of ASCII letters
//
// The functions below compare letters as upper case. This matters for their order relative to '_'
// and other signs between "Z" and "a".

int ascii_stricmp(const char* a, const char* b);
int ascii_strnicmp(const char* a, const char* b, int32_t count);
