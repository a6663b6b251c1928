#include "toolkit/crypto/scramble.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/test_child.h"

namespace {

TEST(Scramble, GivesTheTextBackForEverySalt) {
  const std::string text = "abcdefghijklmnopqrstuvwxyz\u00E9\xFF!";  // 30 bytes
  ASSERT_EQ(text.size(), 30u);
  btkScrambled first, blob;
  btk_scramble(&first, text.c_str(), 0);
  for (uint32_t salt = 0; salt < 70000; salt += 7) {
    btk_scramble(&blob, text.c_str(), salt);
    ASSERT_EQ(btk_unscramble_ring(&blob), text) << salt;
    ASSERT_EQ(btk_scramble_salt(&blob), salt);
    ASSERT_TRUE(btk_scramble_same_text(&first, &blob));
    ASSERT_EQ(btk_scramble_equal(&first, &blob), salt == 0);
  }
  EXPECT_TRUE(btk_scramble_check(text.c_str(), &blob));
  EXPECT_FALSE(btk_scramble_check((text + "x").c_str(), &blob));
  EXPECT_FALSE(btk_scramble_check("abc", &blob));

  const btkScrambled before = blob;
  btk_scramble(&blob, (text + "x").c_str(), 1);
  EXPECT_TRUE(btk_scramble_equal(&before, &blob));
  btk_scramble_renew(&blob, &before);
  EXPECT_TRUE(btk_scramble_same_text(&before, &blob));
}

// The result must never change, because hidden texts are stored in files.
TEST(Scramble, StaysAsItIs) {
  btkScrambled blob;
  btk_scramble(&blob, "a", 5);
  uint32_t sum = 0;
  for (const uint8_t byte : blob.bytes) sum = sum * 31 + byte;
  EXPECT_EQ(sum, 96692336u);
}

TEST(Scramble, ResultsStayForThreeCalls) {
  btkScrambled blobs[4];
  const char* texts[4];
  for (int i = 0; i < 4; i++) {
    btk_scramble_clock(&blobs[i], std::string(i + 1, 'a' + i).c_str());
    texts[i] = btk_unscramble_ring(&blobs[i]);
  }
  EXPECT_EQ(texts[0], texts[3]);
  EXPECT_STREQ(texts[1], "bb");
  char all[40];
  EXPECT_TRUE(btk_unscramble_join(all, blobs, 3));
  EXPECT_STREQ(all, "abbccc");
  EXPECT_FALSE(btk_unscramble_join(all, blobs, 0));
}

// Another test runs this one in a child process, because the answers can't be reset.
TEST(Scramble, DISABLED_answers) {
  btkScrambled given, answer;
  const auto ask = [&](const char* text) {
    btk_scramble(&given, text, 5);
    obscured_answer(&given, &answer);
    return std::string(btk_unscramble_ring(&answer));
  };
  EXPECT_EQ(ask("bolt"), "");
  btkObscuredAnswers answers;
  btk_scramble(&answers.reference, "bolt", 1);
  btk_scramble(&answers.whenSame, "yes", 2);
  btk_scramble(&answers.whenOther, "no", 3);
  set_obscured_answers(answers);
  EXPECT_EQ(ask("bolt"), "yes");
  EXPECT_EQ(ask("nut"), "no");
}

TEST(Scramble, AnswersAreToo) { EXPECT_EQ(runChild("Scramble.DISABLED_answers").output, ""); }

}  // namespace
