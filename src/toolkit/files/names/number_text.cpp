#include "toolkit/files/names/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string>

#include "toolkit/files/names/parse.h"

int16_t wstr_to_short(const char16_t* text) { return pfaVersionOfText(text); }

void float_to_bytes(double value, uint8_t* bytes, bool isSwapped) {
  const float single = static_cast<float>(value);
  memcpy(bytes, &single, sizeof(single));
  if (isSwapped) std::reverse(bytes, bytes + sizeof(single));
}

void float_from_bytes(const uint8_t* bytes, double* value, bool isSwapped) {
  uint8_t own[sizeof(float)];
  std::copy_n(bytes, sizeof(own), own);
  if (isSwapped) std::reverse(own, own + sizeof(own));
  float single;
  memcpy(&single, own, sizeof(own));
  *value = single;
}

int32_t format_double_exp(double value, int32_t digits, char letter, bool forcesPoint,
                          bool beginsWithComma, char* text) {
  constexpr double kZero = 1e-14;
  if (std::abs(value) < kZero) value = 0;
  char buffer[32];
  const char* const end = std::to_chars(buffer, buffer + sizeof(buffer), value,
                                        std::chars_format::scientific, std::clamp(digits, 7, 14))
                              .ptr;
  const std::string number(buffer, end - buffer);  // such as -1.2345600e-05
  std::string result = beginsWithComma ? "," : "";
  const size_t exponent = number.find('e');
  if (exponent == number.npos) {  // infinity or not a number
    result += number;
  } else {
    std::string mantissa = number.substr(0, exponent);
    const size_t significant = mantissa.find_last_not_of('0') + 1;
    if (mantissa.size() - significant >= 3) mantissa.resize(significant);
    if (mantissa.ends_with('.') && !forcesPoint) mantissa.pop_back();
    result += mantissa + letter + std::to_string(std::stoi(number.substr(exponent + 1)));
  }
  strcpy(text, result.c_str());
  return 0;
}
