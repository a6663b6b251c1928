// UTF-8, UTF-16 and the old code pages. Wide text is char16_t everywhere.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace plat {

// A byte that isn't UTF-8 becomes U+DC80 to U+DCFF and comes back as the same byte, so a file name
// survives the way there and back.
std::u16string ToUtf16(std::string_view utf8);
std::string ToUtf8(std::u16string_view utf16);

bool IsUtf8(std::string_view text);

// The parts of a list such as PATH; empty ones are left out.
std::vector<std::string> Split(std::string_view text, char separator);

// `codePage` is a name that iconv knows, such as "CP932". False when the page is unknown or a
// character has no place in the target; `result` then holds '?' for it.
bool FromCodePage(const char* codePage, std::string_view text, std::string* utf8);
bool ToCodePage(const char* codePage, std::string_view utf8, std::string* text);

}  // namespace plat
