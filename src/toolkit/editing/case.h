// Converts narrow text to upper or lower case, in sessions with and without Unicode.
//
// The result can be longer than the source, because some capital letters have more bytes, so the
// caller must provide enough room. Source and destination may be the same if there is enough room.
#pragma once

#include <cstdint>
#include <string>

// If the source isn't valid UTF-8, it is copied unchanged and this is reported.
void ConvertToUpper_BothEncodings(const char* source, char* destination);
void ConvertToLower_BothEncodings(const char* source, char* destination);
enum btkCaseMode : int32_t { BTK_CASE_LOWER = 0, BTK_CASE_UPPER = 1 };
void ConvertCase_BothEncodings(const char* source, char* destination, int32_t mode);
// "hELLO wORLD-2nd" becomes "Hello World-2nd".
void zem_cnvrt_to_title(const char* source, char* destination);
bool str_has_upper_case(const char* text);

// Does the same as ConvertCase_BothEncodings, but returns a string of any length.
std::string btkToCase(const char* source, btkCaseMode mode);

// ---- Single bytes: ASCII letters, and Latin-1 letters in Latin-1 mode

// True in a session without Unicode whose language is French, German, Italian, Spanish or
// Portuguese. The first result is kept.
bool latin1_single_byte_mode();
char char_to_upper(char byte);
char char_to_lower(char byte);
// The following two functions return the end of the destination. If the text is valid UTF-8, only
// its ASCII letters are changed.
char* str_to_upper_bytes(const char* source, char* destination);
char* str_to_lower_bytes(const char* source, char* destination);

// ---- Comparing without regard to the case of ASCII letters
//
// Letters are compared as upper case, which matters for their order relative to '_' and other
// signs.

int ascii_stricmp(const char* a, const char* b);
int ascii_strnicmp(const char* a, const char* b, int32_t count);
