// Conversion between UTF-8, UTF-16 and code pages. Wide text is char16_t everywhere.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace plat {

// Convert between UTF-8 and UTF-16. ToUtf16 turns a byte that isn't valid UTF-8 into one of the
// characters U+DC80 to U+DCFF, and ToUtf8 turns that into the same byte. So any file name survives
// both conversions.
std::u16string ToUtf16(std::string_view utf8);
std::string ToUtf8(std::u16string_view utf16);

bool IsUtf8(std::string_view text);

// Splits a list at each `separator`, such as the folders in PATH. Empty parts are left out.
std::vector<std::string> Split(std::string_view text, char separator);

// Convert between UTF-8 and an older character set. `codePage` is a name that the system's iconv
// function knows, such as "CP932". Returns false when the code page is unknown, or when the target
// doesn't have a character; the result then has '?' in its place.
bool FromCodePage(const char* codePage, std::string_view text, std::string* utf8);
bool ToCodePage(const char* codePage, std::string_view utf8, std::string* text);

}  // namespace plat
