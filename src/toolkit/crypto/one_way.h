// Short texts as digits that nobody turns back without the key.
//
// The cipher is DES, which is too weak for secrets: a program can search through all its keys.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// 16 small hexadecimal digits for each 8 bytes that have begun; blanks fill up the last.
std::string scramble_string(std::string_view text, const uint8_t key[8]);
void scramble_block(const uint8_t input[8], const uint8_t key[8], uint8_t output[8]);
