/*
 * The tests build small arrays with the public functions, read them back and free them again. The
 * first one follows one array through copying, sorting, unique insertion and conversion to 16-bit
 * text, so each step depends on the state left by the one before. The others check joining and the
 * list of numbers close to the limits of their buffers.
 */
#include "toolkit/editing/text_arrays.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/memory/array.h"

namespace {

using Texts = std::vector<std::string>;

Texts contents(const char* const* texts) {
  Texts all;
  for (const char* text : xar_elements(texts)) all.push_back(text);
  return all;
}

TEST(TextArrays, OwnTheirTexts) {
  char** texts = nullptr;
  str_xar_insert(&texts, -1, "b");
  str_xar_insert(&texts, 0, "c");
  str_xar_insert(&texts, -1, "a");
  EXPECT_EQ(contents(texts), Texts({"c", "b", "a"}));
  EXPECT_EQ(str_xar_find(texts, "a"), 2);
  EXPECT_EQ(str_xar_find(nullptr, "a"), -1);

  char** copy = str_xar_dup(texts);
  str_xar_sort(copy);
  EXPECT_EQ(contents(copy), Texts({"a", "b", "c"}));
  int32_t index;
  EXPECT_TRUE(str_xar_search(copy, "b", &index));
  EXPECT_EQ(index, 1);
  // "bb" belongs between "b" and "c", so the index is 2 although nothing is found.
  EXPECT_FALSE(str_xar_search(copy, "bb", &index));
  EXPECT_EQ(index, 2);
  EXPECT_TRUE(str_xar_add_unique(&copy, "bb"));
  EXPECT_FALSE(str_xar_add_unique(&copy, "bb"));
  EXPECT_EQ(contents(copy), Texts({"a", "b", "bb", "c"}));

  char16_t** wide = nullptr;
  EXPECT_TRUE(wstr_xar_add_unique_at(&wide, u"z", &index));
  // The array already contains "z". The conversion must drop it, so the count is 4 and not 5.
  EXPECT_EQ(str_xar_to_wstr_xar(copy, &wide), 4);
  EXPECT_EQ(wstr_xar_find(wide, u"bb"), 2);
  wstr_xar_insert(&wide, 0, u"B");
  wstr_xar_sort_nocase(wide);
  // Without regard to case "a" precedes "B". The exact sort below reverses them, since B is 66 and
  // a is 97.
  EXPECT_EQ(std::u16string(wide[0]), u"a");
  wstr_xar_sort(wide);
  EXPECT_EQ(std::u16string(wide[0]), u"B");
  wstr_xar_free(&wide);
  str_xar_free(&copy);
  str_xar_free(&texts);
}

TEST(TextArrays, SplitAndJoin) {
  char** words = str_xar_from_words(" a\tb\n c ");
  char text[20];
  int32_t last;
  EXPECT_TRUE(str_xar_join(words, 0, ",", 10, text, &last));
  EXPECT_STREQ(text, "a,b,c");
  EXPECT_FALSE(str_xar_join(words, 0, ",", 4, text, &last));
  EXPECT_STREQ(text, "a");
  EXPECT_EQ(last, 0);
  // "b" and its separator already reach the room of 2, so the output is empty.
  EXPECT_FALSE(str_xar_join(words, 1, ",", 2, text, &last));
  EXPECT_STREQ(text, "");
  str_xar_free(&words);

  char16_t** wide = wstr_xar_from_words("\u00E9 b");
  // The letter has two bytes in UTF-8 but must become a single unit.
  EXPECT_EQ(std::u16string(wide[0]), u"\u00E9");
  wstr_xar_free(&wide);
}

TEST(TextArrays, NumbersStopBeforeTheEnd) {
  char16_t text[177];
  int32_t* numbers = nullptr;
  EXPECT_FALSE(int_xar_to_text_w(text, numbers));
  for (int32_t i = 1; i <= 3; i++) xar_append(&numbers, i);
  EXPECT_TRUE(int_xar_to_text_w(text, numbers));
  EXPECT_EQ(std::u16string(text), u"1, 2, 3");
  // Each of these numbers adds 9 units with its separator. After the 7 units of "1, 2, 3", 18 of
  // them make 169 and the next would pass 171. With the dots the text has 174 units.
  for (int32_t i = 0; i < 50; i++) xar_append(&numbers, 1000000 + i);
  int_xar_to_text_w(text, numbers);
  const std::u16string all = text;
  EXPECT_TRUE(all.ends_with(u", ..."));
  EXPECT_GT(all.size(), 165u);
  xar_free(&numbers);
}

}  // namespace
