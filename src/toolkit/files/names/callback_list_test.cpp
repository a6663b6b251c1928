#include "toolkit/files/names/callback_list.h"

#include <gtest/gtest.h>

#include <vector>

#include "toolkit/files/names/number_text.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/memory/array.h"

namespace {

std::vector<int64_t> called;  // the first bound value of each

int32_t note(int64_t a, int64_t answer) {
  called.push_back(a);
  return static_cast<int32_t>(answer);
}
int32_t noteWith(int64_t, int64_t a, int64_t answer) { return note(a, answer); }
int32_t noteWith2(int64_t, int64_t, int64_t a, int64_t answer) { return note(a, answer); }

class CallbackLists : public testing::Test {
 protected:
  CallbackLists() { called.clear(); }
  ~CallbackLists() override { xar_free(&list_); }
  std::vector<int64_t> left() const {
    std::vector<int64_t> values;
    for (const btkCallbackEntry& entry : xar_elements(list_)) values.push_back(entry.a);
    return values;
  }
  btkCallbackEntry* list_ = nullptr;
};

TEST_F(CallbackLists, ThoseThatAnswerLeave) {
  cb_list_call(&list_);
  for (const int64_t a : {1, 2, 3}) cb_list_add(&list_, note, a, a != 2);
  cb_list_call(&list_);
  EXPECT_EQ(called, std::vector<int64_t>({3, 2, 1}));
  EXPECT_EQ(left(), std::vector<int64_t>({2}));

  cb_list_remove(&list_, kAnyCallback, kAnyCallbackValue, kAnyCallbackValue);
  called.clear();
  for (const int64_t a : {1, 2, 3}) cb_list_add(&list_, noteWith2, a, a != 3);
  cb_list_call_with2(&list_, 0, 0);
  EXPECT_EQ(called, std::vector<int64_t>({1, 2, 3}));
  EXPECT_EQ(left(), std::vector<int64_t>({3}));
}

TEST_F(CallbackLists, PatternsAndSelections) {
  cb_list_add(&list_, note, 1, 2);
  cb_list_add(&list_, note, 3, 2);
  cb_list_add(&list_, note, 1, 2);
  EXPECT_EQ(left(), std::vector<int64_t>({3, 1}));
  cb_list_add(&list_, noteWith, 4, 2);
  btkCallbackEntry* chosen = nullptr;
  EXPECT_EQ(cb_list_select(&chosen, list_, note, kAnyCallbackValue, 2), 2);
  EXPECT_EQ(chosen[0].a, 1);
  EXPECT_EQ(cb_list_select(&chosen, nullptr, note, 1, 2), 2);
  xar_free(&chosen);
  cb_list_remove(&list_, note, kAnyCallbackValue, 2);
  EXPECT_EQ(left(), std::vector<int64_t>({4}));
}

btkCallbackEntry* changing;
int32_t removeAll(int64_t a, int64_t) {
  called.push_back(a);
  cb_list_remove(&changing, kAnyCallback, kAnyCallbackValue, kAnyCallbackValue);
  return 1;
}
int32_t addAgain(int64_t, int64_t, int64_t a, int64_t b) {
  called.push_back(a);
  cb_list_add(&changing, addAgain, a, b);
  return 0;
}

TEST_F(CallbackLists, MayChangeWhileTheyAreCalled) {
  for (const int64_t a : {1, 2, 3}) cb_list_add(&changing, removeAll, a, 0);
  cb_list_call(&changing);
  EXPECT_EQ(called, std::vector<int64_t>({3}));
  called.clear();
  for (const int64_t a : {1, 2}) cb_list_add(&changing, addAgain, a, 0);
  cb_list_call_with2(&changing, 0, 0);  // returns although each callback adds another one
  EXPECT_EQ(called.size(), 2u);
  xar_free(&changing);
}

int32_t removeOldest(int64_t a, int64_t) {
  called.push_back(a);
  return cb_list_remove(&changing, kAnyCallback, 1, kAnyCallbackValue);
}
int32_t moveOldest(int64_t a, int64_t) {
  called.push_back(a);
  return cb_list_add(&changing, note, 1, 0);
}

TEST_F(CallbackLists, EachIsCalledOnceWhenAnotherGoesOrMoves) {
  for (const auto change : {removeOldest, moveOldest}) {
    called.clear();
    for (const int64_t a : {1, 2}) cb_list_add(&changing, note, a, 0);
    cb_list_add(&changing, change, 3, 0);
    cb_list_call(&changing);
    EXPECT_EQ(called, change == removeOldest ? std::vector<int64_t>({3, 2})
                                             : std::vector<int64_t>({3, 2, 1}));
    xar_free(&changing);
  }
}

TEST_F(CallbackLists, OneOfTheProcess) {
  global_cb_add(noteWith, 5, 1);
  global_cb_call(0);
  global_cb_call(0);
  EXPECT_EQ(called, std::vector<int64_t>({5}));
}

TEST(CallbackData, HoldsNineteenValues) {
  btkCallbackData data;
  std::fill(std::begin(data), std::end(data), 7);
  set_to_gencb_data(data, 2, int64_t{3}, int64_t{4});
  EXPECT_EQ(data[1], 4);
  EXPECT_EQ(data[19], 0);
  int64_t first = 0, second = 0;
  get_from_gencb_data(data, 2, &first, &second);
  EXPECT_EQ(first * 10 + second, 34);
  EXPECT_EQ(reportsOf([&] { set_to_gencb_data(data, 20); }),
            "set_to_gencb_data:  bad number of args\n");
  EXPECT_EQ(data[0], 3);
}

TEST(NumberTexts, ShortIntegers) {
  const std::pair<const char16_t*, int16_t> cases[] = {
      {u"0", 0},           {u"007", 0},   {u"-0", 0},     {u"+5", 0},
      {u"1a", 0},          {u"", 0},      {u"-", 0},      {u"12", 12},
      {u"-32768", -32768}, {u"32768", 0}, {u"\u0661", 0}, {u"4294967297", 0}};
  for (const auto& [text, value] : cases) EXPECT_EQ(wstr_to_short(text), value) << value;
}

TEST(NumberTexts, Exponents) {
  const struct {
    double value;
    int32_t digits;
    bool forcesPoint, beginsWithComma;
    const char* text;
  } cases[] = {
      {1.5, 7, false, false, "1.5E0"},      {1.23456, 7, false, false, "1.2345600E0"},
      {0.25, 3, false, false, "2.5E-1"},    {123456.75, 7, false, false, "1.2345675E5"},
      {1.00000001, 7, false, false, "1E0"}, {1.00000001, 7, true, false, "1.E0"},
      {-2500, 7, false, true, ",-2.5E3"},   {-1e-15, 7, false, false, "0E0"},
      {9.99999999, 7, false, false, "1E1"}, {1e300 / 3, 99, false, false, "3.33333333333333E299"},
  };
  for (const auto& c : cases) {
    char text[26];
    EXPECT_EQ(format_double_exp(c.value, c.digits, 'E', c.forcesPoint, c.beginsWithComma, text), 0);
    EXPECT_STREQ(text, c.text);
  }
}

TEST(NumberTexts, SinglePrecisionBytes) {
  uint8_t bytes[4];
  double value = 0;
  float_to_bytes(-2.5, bytes, true);
  EXPECT_EQ(std::vector<uint8_t>(bytes, bytes + 4), std::vector<uint8_t>({0xC0, 0x20, 0, 0}));
  float_from_bytes(bytes, &value, true);
  EXPECT_EQ(value, -2.5);
}

}  // namespace
