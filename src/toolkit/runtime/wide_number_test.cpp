/*
 * Tries the checks and the fraction parser with tables of accepted and refused texts, then the
 * reading functions with the end positions and errors they report, and last the comparison of
 * doubles around its limits.
 */
#include "toolkit/runtime/wide_number.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <string>
#include <vector>

#include "platform/plat/text.h"

TEST(WideNumber, WhatIsOne) {
  // U+2003 is a wide blank and is skipped, but U+0663, a digit of another script, isn't accepted.
  // The 7 after the blank is written as \x37 because a plain 7 would continue the hexadecimal
  // escape before it.
  const struct {
    const char16_t* text;
    bool isInteger, isReal, isNumber;
  } cases[] = {
      {nullptr, false, false, false},  {u"", false, false, false},
      {u" -12 ", true, true, true},    {u"+7", true, true, true},
      {u"12a", false, false, false},   {u"-", false, false, false},
      {u"1 2", false, false, false},   {u"5.", false, true, false},
      {u".5", false, true, true},      {u"5.0", false, true, true},
      {u"5.e3", false, true, false},   {u"1.5E+12", false, true, true},
      {u".", false, false, false},     {u".e5", false, false, false},
      {u"1e", false, false, false},    {u"1e38", false, true, true},
      {u"1e39", false, false, false},  {u"1e-45", false, false, false},
      {u"1e0005", false, true, true},  {u"\x2003\x37", true, true, true},
      {u"\x663", false, false, false}, {u"1e99999999999", false, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text ? plat::ToUtf8(c.text) : "null");
    EXPECT_EQ(wstr_is_integer(c.text), c.isInteger);
    EXPECT_EQ(wstr_is_real(c.text), c.isReal);
    EXPECT_EQ(wstr_is_number(c.text), c.isNumber);
  }
}

TEST(WideNumber, Fractions) {
  const struct {
    const char16_t* text;
    // Whole number, numerator and denominator. A minus goes to the first number that isn't zero:
    // "-3/4" gives 0, -3, 4 and "-0 1/2" gives 0, -1, 2.
    int32_t parts[3];
  } cases[] = {
      {u"3", {3, 0, 1}},       {u"-3", {-3, 0, 1}},   {u"-3/4", {0, -3, 4}},
      {u"3 / 4 ", {0, 3, 4}},  {u"1 1/2", {1, 1, 2}}, {u"- 1 1/2", {-1, 1, 2}},
      {u"+1\t1/2", {1, 1, 2}}, {u"1 2 3", {1, 2, 3}}, {u"-0 1/2", {0, -1, 2}},
  };
  for (const auto& c : cases) {
    int32_t parts[3];
    SCOPED_TRACE(plat::ToUtf8(c.text));
    EXPECT_TRUE(wstr_parse_fraction(c.text, &parts[0], &parts[1], &parts[2]));
    EXPECT_TRUE(std::equal(parts, parts + 3, c.parts))
        << parts[0] << " " << parts[1] << " " << parts[2];
  }
  for (const char16_t* wrong : {u"", u" ", u"3 4", u"1/0", u"/2", u"1/", u"1/2/3", u"1/2 3", u"a",
                                u"1 2 3 4", u"3x", u"1/x", u"-", u"99999999999/3"}) {
    // wstr_is_fraction passes null for all three results, so this also covers parsing without
    // storing.
    EXPECT_FALSE(wstr_is_fraction(wrong)) << plat::ToUtf8(wrong);
  }
  EXPECT_FALSE(wstr_is_fraction(nullptr));
}

TEST(WideNumber, Reading) {
  EXPECT_EQ(wstr_to_int(u" -42x"), -42);
  EXPECT_EQ(wstr_to_double(u"1.5e3"), 1500);
  const char16_t* const text = u"  0x1f, 2";
  const char16_t* end = nullptr;
  EXPECT_EQ(wstr_to_long(text, &end, 16), 31);
  // Two blanks and the four characters of "0x1f" make 6; `end` counts from the start of the text,
  // not from the number.
  EXPECT_EQ(end - text, 6);
  EXPECT_EQ(wstr_to_double_end(u"  x", &end), 0);
  EXPECT_EQ(*end, ' ');  // no number, so `end` is the start of the text
  EXPECT_EQ(wstr_to_double_end(u"0x1p-3,", &end), 0.125);
  EXPECT_EQ(*end, ',');
  const std::vector<char16_t> list = {'7', ','};  // no terminating zero: nothing after ',' is read
  EXPECT_EQ(wstr_to_double_end(list.data(), &end), 7);
  // Cut to its low byte, the first text would be read as "3.5". Both must end after the 3.
  for (const char16_t* number : {u"3\u042E5", u"3\u4E2D5"}) {  // their low bytes are '.' and '-'
    EXPECT_EQ(wstr_to_double_end(number, &end), 3);
    EXPECT_EQ(end - number, 1);
  }
  int32_t value = 0;
  // 3000000000 is above 2147483647, so the value is limited and the error returned.
  EXPECT_EQ(wstr_to_long_errno(u"3000000000", nullptr, 10, &value), ERANGE);
  EXPECT_EQ(value, INT32_MAX);
  // The call before has set errno to ERANGE, so 0 shows that an old error isn't reported again.
  EXPECT_EQ(wstr_to_long_errno(u"7", nullptr, 10, &value), 0);
  EXPECT_EQ(value, 7);
}

TEST(WideNumber, ApproximatelyEqual) {
  // 1e-31 is below the limit of 1e-30 and counts as zero, so it equals 0 but not 0.1.
  EXPECT_TRUE(double_approx_equal(0, 1e-31));
  EXPECT_FALSE(double_approx_equal(1e-31, 0.1));
  EXPECT_FALSE(double_approx_equal(0.1, 0));
  EXPECT_TRUE(double_approx_equal(1e12, 1e12 + 0.5));
  EXPECT_FALSE(double_approx_equal(1e12, 1e12 + 2));
}
