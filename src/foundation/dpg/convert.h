// Conversion of text between character sets (charset.h).
//
// No conversion fails. Characters that the target doesn't have become '?', and a set without a
// table is reported once. Functions whose names end in Dup return a copy that the caller frees; so
// does dpgStringFromWide. All others return `text` itself or one of ten buffers that are used in
// turn, so copy a result that you need for longer than the next few conversions.
// `length`, unless it is null, receives the length of the result.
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
char* dpgStringFromWide(const char16_t* text, size_t* length = nullptr);  // to the system's set

// The functions below convert between three character sets: that of the operating system, that of
// the texts within this plug-in ("Dapi"), and UTF-8. `length` receives the length of the result,
// unless it is null.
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

// Returns `text` if it is valid UTF-8. Otherwise each byte beyond ASCII becomes '?', so the
// length is unchanged.
std::string dpgUtf8Mend(std::string_view text);

// Converts a character to `set`. Returns the number of bytes written to `output`, at most 4, or -1
// when the set doesn't have the character.
int dpgCharToCharSet(int32_t set, char16_t character, char* output);

// The functions below write into the caller's buffer, add a terminating zero and return the length
// without it. For a result in UTF-8, the buffer needs 3 bytes for each character of the input,
// otherwise 1 character each; in both cases plus the terminating zero.
size_t dpgLatin1ToUtf8(const char* text, char* output);
size_t dpgCp1252ToUtf8(const char* text, char* output);
size_t dpgWideToUtf8(const char16_t* text, char* output);
size_t dpgUtf8ToWide(const char* text, char16_t* output);
size_t dpgCp1252ToWide(const char* text, char16_t* output);
size_t dpgStringToAscii(const char* text, char* output);
