// Conversion of text between character sets (charset.h).
//
// No conversion fails: what has no place in the target becomes '?', a set without a table is
// reported once. Results that aren't named Dup are the given text itself or stand in one of ten
// buffers used in turn, so keep a copy of what you need beyond the next few conversions.
// `length`, when given, receives the length of the result.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

const char* dpgStringConvert(int32_t target, int32_t source, const char* text,
                             size_t* length = nullptr);
const char* dpgStringToUtf8(int32_t source, const char* text, size_t* length = nullptr);
const char16_t* dpgStringToWide(int32_t source, const char* text, size_t* length = nullptr);
const char* dpgStringWideToUtf8(const char16_t* text, size_t* length = nullptr);

char* dpgStringConvertDup(int32_t target, int32_t source, const char* text,
                          size_t* length = nullptr);
char* dpgStringToUtf8Dup(int32_t source, const char* text, size_t* length = nullptr);
char* dpgStringWideToUtf8Dup(const char16_t* text, size_t* length = nullptr);
char* dpgStringFromWide(const char16_t* text, size_t* length = nullptr);  // in the system's set

// Between the system's set, the adapter's set and UTF-8.
const char* dpgStringSystemToDapi(const char* text, size_t* length = nullptr);
const char* dpgStringDapiToSystem(const char* text, size_t* length = nullptr);
const char* dpgStringUtf8ToSystem(const char* text, size_t* length = nullptr);
const char* dpgStringUtf8ToDapi(const char* text, size_t* length = nullptr);
const char* dpgStringDapiToUtf8(const char* text, size_t* length = nullptr);
const char* dpgStringSystemToUtf8(const char* text, size_t* length = nullptr);
const char16_t* dpgStringDapiToWide(const char* text, size_t* length = nullptr);
const char16_t* dpgStringSystemToWide(const char* text, size_t* length = nullptr);

char* dpgStringSystemToDapiDup(const char* text, size_t* length = nullptr);
char* dpgStringDapiToSystemDup(const char* text, size_t* length = nullptr);
char* dpgStringUtf8ToSystemDup(const char* text, size_t* length = nullptr);
char* dpgStringDapiToUtf8Dup(const char* text, size_t* length = nullptr);
char* dpgStringSystemToUtf8Dup(const char* text, size_t* length = nullptr);

// As long as `text`: when it isn't UTF-8, a '?' for each byte beyond ASCII.
std::string dpgUtf8Mend(std::string_view text);

// One character in `set`: the number of bytes written to `output` (at most 4), -1 when it has none.
int dpgCharToCharSet(int32_t set, char16_t character, char* output);

// Encoders into a buffer of the caller's. They end it with a zero and return the units before it.
// Room needed, without the zero, per unit of input: 3 bytes for UTF-8, else 1 unit.
size_t dpgLatin1ToUtf8(const char* text, char* output);
size_t dpgCp1252ToUtf8(const char* text, char* output);
size_t dpgWideToUtf8(const char16_t* text, char* output);
size_t dpgUtf8ToWide(const char* text, char16_t* output);
size_t dpgCp1252ToWide(const char* text, char16_t* output);
size_t dpgStringToAscii(const char* text, char* output);
