// Capitals and small letters of narrow text, whether the toolkit runs with Unicode or without.
//
// The caller has room for the result, which can be longer than the source: some capitals have more bytes. Source and
// destination may be the same only where that room is there, too.
#pragma once

#include <cstdint>
#include <string>

// A source that isn't UTF-8 is copied as it is, and reported.
void ConvertToUpper_BothEncodings(const char* source, char* destination);
void ConvertToLower_BothEncodings(const char* source, char* destination);
enum btkCaseMode : int32_t { BTK_CASE_LOWER = 0, BTK_CASE_UPPER = 1 };
void ConvertCase_BothEncodings(const char* source, char* destination, int32_t mode);
// "hELLO wORLD-2nd" becomes "Hello World-2nd".
void zem_cnvrt_to_title(const char* source, char* destination);
bool str_has_upper_case(const char* text);

// The same without a question of room.
std::string btkToCase(const char* source, btkCaseMode mode);

// ---- Single bytes: ASCII, and Latin-1 in its mode

// Without Unicode, in French, German, Italian, Spanish or Portuguese. Decided once.
bool latin1_single_byte_mode();
char char_to_upper(char byte);
char char_to_lower(char byte);
// They answer the destination's end. A text that is UTF-8 all the same keeps what isn't ASCII.
char* str_to_upper_bytes(const char* source, char* destination);
char* str_to_lower_bytes(const char* source, char* destination);

// ---- Comparing: ASCII in any case, as if all were capitals

int ascii_stricmp(const char* a, const char* b);
int ascii_strnicmp(const char* a, const char* b, int32_t count);
