// Turns short texts into hexadecimal digits that can't be converted back without the key. Only
// programs outside the repository use this header.
//
// The cipher is DES, which is too weak for secrets: a program can try all keys.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Encrypts a text. Each 8 bytes become 16 lower-case hexadecimal digits. If the text ends with
// fewer than 8 bytes, blanks are added.
std::string scramble_string(std::string_view text, const uint8_t key[8]);
void scramble_block(const uint8_t input[8], const uint8_t key[8], uint8_t output[8]);
