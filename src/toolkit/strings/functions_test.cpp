/*
 * Checks the functions for C strings, the string streams and the shared text buffers, above all at
 * the edges: empty texts, cut words, full buffers and refused calls. Several tests run through a
 * table or a range of sizes and use blocks of exactly the size in question, so that a memory
 * checker would notice an access behind them. Tests that expect btk_abort use the fixture
 * StringFunctions, whose hook counts the calls in `aborts` and lets the code continue. The others
 * need no shared state.
 */
#include "toolkit/strings/functions.h"

#include <sstream>
#include <thread>

#include "toolkit/core/abort.h"
#include "toolkit/strings/c_string.h"
#include "toolkit/strings/strbuf.h"
#include "toolkit/strings/strstream.h"

namespace {

// The number of btk_abort calls since the current test of the fixture began. The hook has no
// captures, so the counter must be outside the fixture.
int aborts;

// Replaces the abort hook for the duration of one test and restores the earlier one afterwards.
class StringFunctions : public testing::Test {
 public:
  StringFunctions() {
    aborts = 0;
    // Returns 0 after counting, and the tests rely on btk_abort then returning, so that they can
    // check the result of the refused call.
    btk_set_abort_hook([](const char*, const char*, int, const char*) { return ++aborts, 0; });
  }
  ~StringFunctions() override { btk_set_abort_hook(before_); }

 private:
  // Initialized before the body of the constructor runs, so it holds the hook that was set before
  // the test.
  const btkAbortHook before_ = btk_get_abort_hook();
};

}  // namespace

// The result is written to a block of exactly the required size, or in place where that is allowed.
// Wide texts must give the same results.
TEST_F(StringFunctions, CountAndReplaceOccurrences) {
  // `count` is the limit for counting and `found` the expected number. In the first case, counting
  // from occurrence 2 leaves the ones at offsets 4 and 7, and the "ab" at offset 1 stays. In "aaa"
  // the part "aa" is found once, because occurrences don't overlap. A `first` of 0 gives the same
  // as 1.
  const struct {
    const char *text, *part, *other;
    int first, count, found;
    const char* result;
  } cases[] = {
      {"xabyabzab", "ab", "-", 2, -1, 2, "xaby-z-"},
      {"xabyabzab", "ab", "long", 2, 1, 1, "xabylongzab"},
      {"abab", "ab", "x", 1, 5, 2, "xx"},
      {"aaa", "aa", "b", 1, -1, 1, "ba"},
      {"aaa", "aa", "", 0, -1, 1, "a"},
      {"éaé", "é", "ab", 2, -1, 1, "éaab"},
      {"abc", "", "x", 1, -1, 0, "abc"},
      {"abc", "b", "x", 1, 0, 0, "abc"},
      {"abc", "b", "x", 2, -1, 0, "abc"},
      {"", "b", "x", 1, -1, 0, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.result);
    ASSERT_EQ(btkStringFindOccurrences(c.text, c.part, c.first, c.count, nullptr), c.found);
    std::vector<char> exact(strlen(c.result) + 1);
    // Passes `found` and not `count`, because -1 means "no limit" for counting but "replace
    // nothing" here.
    EXPECT_EQ(btkStringSubstitute(exact.data(), c.text, c.part, c.other, c.first, c.found),
              c.found);
    EXPECT_STREQ(exact.data(), c.result);

    const btkWString text = c.text, part = c.part, other = c.other, result = c.result;
    std::vector<char16_t> wide(result.Length() + 1);
    EXPECT_EQ(btkWStringSubstitute(wide.data(), text, part, other, c.first, c.found), c.found);
    EXPECT_EQ(btkWString(wide.data()), result);

    std::string own = c.text;
    // Compares bytes, as the narrow function does: "é" and "ab" both have 2, so that case is
    // allowed in place.
    const bool mayGrow = strlen(c.other) > strlen(c.part);
    EXPECT_EQ(btkStringSubstitute(own.data(), own.data(), c.part, c.other, c.first, c.found),
              mayGrow ? 0 : c.found);
    EXPECT_STREQ(own.c_str(), mayGrow ? c.text : c.result);
  }
  // Two cases have a longer replacement: "long" for "ab", and "x" for the empty part. The second
  // is refused although there is nothing to replace.
  EXPECT_EQ(aborts, 2);
  size_t offset = 0;
  EXPECT_EQ(btkStringFindOccurrences("xabyabzab", "ab", 2, 1, &offset), 1);
  EXPECT_EQ(offset, 4u);
  EXPECT_EQ(btkStringPos("éc", "c"), 1);
  EXPECT_EQ(btkWStringPos(u"abc", u"z"), -1);
  EXPECT_EQ(btkStringPos("", ""), 0);
}

TEST_F(StringFunctions, FindWords) {
  const char* const text = "  a  bc ";
  const char *start, *end;
  EXPECT_EQ(btkStringGetNWords(text, " "), 2);
  btkStringGetWord(text, 1, " ", &start, &end);
  EXPECT_EQ(std::string(start, end), "bc");
  btkStringGetWord(text, -1, " ", &start, &end);
  // A negative index gives an empty range at the start and doesn't count as misuse.
  EXPECT_TRUE(start == text && end == text);
  EXPECT_EQ(aborts, 0);
  btkStringGetWord(text, 2, " ", &start, &end);
  // The text has 8 bytes, so both addresses must be at its terminating zero.
  EXPECT_TRUE(aborts == 1 && start == text + 8 && end == start);

  // The limit at offset 6 lies between "b" and "c", so the second word is cut to "b". The third
  // call even starts behind the limit, at offset 7, and must find nothing.
  EXPECT_TRUE(btkStringNextWord(text, text + 6, " ", &start, &end));
  EXPECT_EQ(std::string(start, end), "a");
  EXPECT_TRUE(btkStringNextWord(end, text + 6, " ", &start, &end));
  EXPECT_EQ(std::string(start, end), "b");
  EXPECT_FALSE(btkStringNextWord(end + 1, text + 6, " ", &start, &end));
  EXPECT_EQ(btkWStringGetNWords(u"漢、字", u"、"), 2);

  // Here each separator ends a word, so word 1 is the empty one between the commas. The result is
  // the rest of the text from there, not just the word.
  EXPECT_STREQ(btk_word_find("a,,b", 1, ",", BTK_WORDS_EACH), ",b");
  EXPECT_STREQ(btk_word_find("a,", 1, ",", BTK_WORDS_TRAILING), "");
  EXPECT_EQ(btk_word_find("a,", 1, ",", BTK_WORDS), nullptr);
  btkString words = "a,b,c,";
  // Source and result are the same object, and first + count doesn't fit into an int. All words
  // from number 1 on are expected.
  btk_words_get(words, words, 1, INT_MAX, ",", BTK_WORDS_TRAILING);
  EXPECT_EQ(words, "b,c,");
  btk_words_get("a,b,c", words, 0, 2, ",", BTK_WORDS);
  EXPECT_EQ(words, "a,b");
  btk_word_get(words, words, 7, ",", BTK_WORDS);
  // A missing word gives an empty string, which is not the same as a null string.
  EXPECT_TRUE(words.IsEmpty() && !words.IsNull());
}

// These texts have no terminating zero, so a function that searches for their end would be noticed.
TEST_F(StringFunctions, LookNoFurtherThanTheWord) {
  const std::vector<char> narrow = {',', 'a', ',', 'b'};
  const char *start, *end;
  EXPECT_TRUE(btkStringNextWord(narrow.data(), nullptr, ",", &start, &end));
  EXPECT_EQ(std::string(start, end), "a");
  std::vector<char16_t> wide = {',', 'a', ',', 'b'};
  const char16_t *wideStart, *wideEnd;
  EXPECT_TRUE(btkWStringNextWord(wide.data(), nullptr, u",", &wideStart, &wideEnd));
  EXPECT_EQ(std::u16string(wideStart, wideEnd), u"a");
  char16_t* next = nullptr;
  // The zero replaces the comma at index 2. The search then goes on to index 3 and stops there,
  // because 'b' isn't a separator.
  EXPECT_EQ(btk_wcs_tokenize(wide.data(), u",", &next), &wide[1]);
  EXPECT_EQ(next, &wide[3]);
}

TEST_F(StringFunctions, ReadWholeNumbers) {
  // Any value other than 0 would do; it must survive both successful and failed conversions.
  errno = 7;
  int32_t number = 1;
  EXPECT_TRUE(btkStringToInt("-7", &number) && number == -7);
  EXPECT_TRUE(btkWStringToInt(u"42", nullptr));
  // 3000000000 is a number, but larger than the maximum of int32_t, 2147483647.
  for (const char* text : {"42x", "", "x", "3000000000", "漢"}) {
    EXPECT_FALSE(btkStringToInt(text, &number) || btkWStringToInt(btkWString(text), &number))
        << text;
  }
  // None of the failed conversions may have changed the earlier result.
  EXPECT_EQ(number, -7);
  double value = 0;
  EXPECT_TRUE(btkStringToDouble("1e3", &value) && value == 1000);
  // 1e-310 is below the smallest normal double, for which strtod may set ERANGE. It must be
  // accepted all the same.
  EXPECT_TRUE(btkStringToDouble("1e-310", &value) && value == 1e-310);
  // "1,5" fails because reading stops at the comma, in every locale. "1e999" fails because it
  // becomes infinite.
  EXPECT_FALSE(btkWStringToDouble(u"1,5", &value) || btkStringToDouble("1e999", &value));
  EXPECT_EQ(errno, 7);
}

TEST(CString, IsCopiedAndMeasured) {
  // A small number in place of a text. It must not be dereferenced, only compared with 256.
  const auto* const number = reinterpret_cast<const char*>(uintptr_t{200});
  // The array form of unique_ptr frees the copies with delete[], as they require.
  const std::unique_ptr<char[]> narrow(btk_strdup_wcs_to_mbs(u"é漢"));
  const std::unique_ptr<char16_t[]> wide(btk_strdup_mbs_to_wcs("é漢"));
  const std::unique_ptr<char16_t[]> none(btk_strdup_mbs_to_wcs(number));
  EXPECT_STREQ(narrow.get(), "é漢");
  EXPECT_EQ(std::u16string(wide.get()), u"é漢");
  EXPECT_EQ(none[0], 0);
  EXPECT_EQ(btk_strdup_new(nullptr), nullptr);
  EXPECT_EQ(btk_strlen_guarded("é漢"), 2u);
  EXPECT_EQ(btk_strlen_guarded(number), 0u);
  EXPECT_EQ(btk_wcslen_guarded(nullptr), 0u);
}

TEST(CString, IsTakenApart) {
  // The first text has separators at both ends and must give no empty words. The second consists
  // of separators alone, so its first call already returns null.
  char text[] = ";;a;b;;", separators[] = ";;";
  char* position;
  EXPECT_STREQ(btk_str_tokenize(text, ";", &position), "a");
  EXPECT_STREQ(btk_str_tokenize(nullptr, ";", &position), "b");
  EXPECT_EQ(btk_str_tokenize(nullptr, ";", &position), nullptr);
  EXPECT_EQ(btk_str_tokenize(separators, ";", &position), nullptr);
  char16_t wide[] = u"漢、字";
  char16_t* widePosition;
  EXPECT_EQ(std::u16string(btk_wcs_tokenize(wide, u"、", &widePosition)), u"漢");

  const char* const letters = "aé漢";
  // The characters have 1, 2 and 3 bytes, so they start at 0, 1 and 3. The last address, at 6, is
  // that of the terminating zero.
  EXPECT_EQ(btkCharSplit(letters),
            std::vector<const char*>({letters, letters + 1, letters + 3, letters + 6}));
  char path[] = "a/b/";
  EXPECT_TRUE(btk_str_replace_char(path, '/', '\\'));
  EXPECT_STREQ(path, "a\\b\\");
  // The first call finds no '/' any more, and the second is refused because the new unit is 0.
  EXPECT_FALSE(btk_str_replace_char(path, '/', 'x') || btk_str_replace_char(path, 'a', 0));
}

TEST(CString, Compares) {
  // "*ab" must not settle for the first "a" of "aab": the star has to take it. In the last case
  // '?' stands for all three bytes of "漢". Brackets have no special meaning.
  const struct {
    const char *text, *pattern;
    bool matches;
  } cases[] = {{"part.prt", "*.prt", true},
               {"part.prt.1", "*.prt", false},
               {"漢", "?", true},
               {"", "*", true},
               {"", "?", false},
               {"a", "a**", true},
               {"aab", "*ab", true},
               {"[a]", "[a]", true},
               {"漢a", "*?a", true}};
  for (const auto& c : cases) {
    EXPECT_EQ(btk_str_match(c.text, c.pattern), c.matches) << c.text << " " << c.pattern;
    EXPECT_EQ(btk_wcs_match(btkWString(c.text), btkWString(c.pattern)), c.matches) << c.text;
  }
  EXPECT_EQ(btk_str_icompare("KÜHLUNG", "kühlung", 0), 0);
  // Only one unit is compared, so the different second letters don't matter. "Ä" has two bytes but
  // is one unit.
  EXPECT_EQ(btk_str_icompare("Äb", "äc", 1), 0);
  EXPECT_LT(btk_str_icompare("Ab", "aC", 0), 0);
}

// The buffers have the exact size, so the sanitizer would notice any access behind them.
TEST(BufferCursor, NeverLeavesTheBuffer) {
  for (size_t size = 0; size < 12; size++) {
    std::vector<char> buffer(size);
    char* to = buffer.data();
    size_t left = size;
    // "wheel" needs 6 bytes with its zero. If it doesn't fit, nothing has been used, so the empty
    // text fits into sizes 1 to 5. At size 6 the buffer is already full, and from 7 on both fit.
    EXPECT_EQ(btk_buf_put_cstr(to, left, "wheel"), size >= 6);
    EXPECT_EQ(btk_buf_put_cstr(to, left, ""), size != 0 && size != 6);
    const char* from = buffer.data();
    const char* text = nullptr;
    // Limits reading to the bytes that were written. Together with `left` they must give the full
    // size, even after a refused write.
    size_t rest = to - buffer.data();
    EXPECT_EQ(rest + left, size);
    EXPECT_EQ(btk_buf_get_cstr(from, rest, &text), size > 0);
    // For sizes 1 to 5 the first text is the empty one. For size 0 `text` must still be null.
    EXPECT_STREQ(text, size >= 6 ? "wheel" : size ? "" : nullptr);

    std::fill(buffer.begin(), buffer.end(), 'x');  // no terminating zero
    from = buffer.data();
    rest = size;
    EXPECT_FALSE(btk_buf_get_cstr(from, rest, &text));
    // A failed read must not move the position, so that the caller can still use it.
    EXPECT_TRUE(from == buffer.data() && rest == size);
  }
  const char* at = "ab\0c";
  EXPECT_EQ(btk_buf_skip_cstr(at), 3u);
  EXPECT_STREQ(at, "c");
}

TEST(Strstream, KeepsText) {
  btkStrstream growing;
  growing << "a" << 1;
  // Taking the text must not end the stream: more is appended below, and the next result contains
  // both parts.
  EXPECT_EQ(btkStreamText(growing), "a1");
  growing << "b";
  btkWString text;
  text.AssignStream(growing);
  EXPECT_EQ(text, "a1b");
  EXPECT_EQ(btkStreamText(btkStrstream(u"né")), "né");
  EXPECT_EQ(btkStreamText(btkStrstream()), "");
  std::ostringstream standard;
  // The text of a stream ends at its first zero, even if more was written behind it.
  standard << "x" << '\0' << "y";
  EXPECT_EQ(btkStreamText(standard), "x");

  for (int size = 1; size < 8; size++) {
    std::vector<char> buffer(size);
    btkStrstream fixed(buffer.data(), size, std::ios::out);
    fixed << "wheel";
    // The text may fill the buffer to its last byte, which leaves no room for a zero. With size 3
    // the result is "whe".
    EXPECT_EQ(btkStreamText(fixed), std::string("wheel").substr(0, size));

    buffer[0] = 'x';
    // In append mode writing starts at the first zero, here behind "x". A buffer of size 1 has no
    // zero, so it counts as full and the result stays "x".
    if (size > 1) buffer[1] = 0;
    btkStrstream extended(buffer.data(), size, std::ios::out | std::ios::app);
    extended << "wheel";
    EXPECT_EQ(btkStreamText(extended), std::string("xwheel").substr(0, size));
  }

  btkStrstream words("front wheel");
  btkString word;
  words >> word >> word;
  EXPECT_EQ(word, "wheel");
  // Reading the last word reached the end of the stream and set its end flag. Without clear() the
  // next output would be ignored.
  words.clear();
  words << " nut";
  EXPECT_EQ(btkStreamText(words), "front wheel nut");

  // The length is given because the text would otherwise end at the zero inside it.
  std::istringstream two(std::string("ab\0c", 4));
  // The order counts: `first` is initialized before `second`, and each call continues where the
  // last one stopped. "c" is ended by the end of the stream instead of a zero.
  const std::unique_ptr<char[]> first(btk_stream_read_cstr(two)), second(btk_stream_read_cstr(two));
  EXPECT_STREQ(first.get(), "ab");
  EXPECT_STREQ(second.get(), "c");
  EXPECT_EQ(btk_stream_read_cstr(two), nullptr);
}

// ---- Shared buffers

TEST(StrBuf, KeepsSharedTextAsItIs) {
  for (uint32_t size = 1; size < 12; size++) {
    char* text;
    // "Größ" has 6 bytes in UTF-8, so 7 with the terminating zero.
    btkStrBuf* buffer = btkStrBuf::AllocMB(7, &text);
    strcpy(text, "Größ");
    const char* narrow;
    const char16_t* wide;
    btkStrBuf* shared = buffer->AddRef(&narrow, &wide);
    // AddRef doesn't convert anything: the wide form is still null here and appears after the
    // GetData call below.
    EXPECT_TRUE(shared == buffer && narrow == text && !wide);

    char16_t* units;
    // The size is in bytes, so there is room for `size` units, including the zero; the kept text
    // is cut to size - 1. The buffer has two references, so the change must go to a new one. The
    // call uses up the reference of `buffer`, which is why only `changed` and `shared` are
    // released at the end.
    btkStrBuf* changed = buffer->BeginModifyWC(2 * size, &units, true);
    EXPECT_NE(changed, shared);
    EXPECT_EQ(std::u16string(units), std::u16string(u"Größ").substr(0, size - 1));
    units[0] = 0;
    shared->GetData(&narrow, &wide);
    EXPECT_STREQ(narrow, "Größ");
    EXPECT_EQ(std::u16string(wide), u"Größ");

    // The text isn't shared any more. After the change its other form is made again.
    shared = shared->BeginModifyMB(size, &text, true);
    text[0] = 0;
    shared->GetData(nullptr, &wide);
    EXPECT_EQ(wide[0], 0);
    changed->ReleaseRef();
    shared->ReleaseRef();
  }
}

TEST_F(StringFunctions, RefuseABufferWithoutRoom) {
  char* text;
  btkStrBuf* buffer = btkStrBuf::AllocMB(0, &text);
  buffer = buffer->BeginModifyMB(0, &text, true);
  // A size of 0 is reported by both calls, but each still returns a buffer that can be used.
  EXPECT_EQ(aborts, 2);
  EXPECT_EQ(buffer->BeginModifyMB(size_t{1} << 32, &text, true), nullptr);
  EXPECT_EQ(aborts, 3);
  // After the refused size the old buffer is unchanged and still belongs to the test, which
  // releases it below.
  EXPECT_STREQ(text, "");
  // The name comes from a temporary string and so has an address of its own. It must be recognized
  // by its content.
  EXPECT_EQ(buffer->QueryInterface(std::string("J-03").c_str(), nullptr, nullptr), buffer);
  EXPECT_EQ(buffer->QueryInterface("J-04", nullptr, nullptr), nullptr);
  buffer->ReleaseRef();
}

TEST(StrBuf, IsSharedByThreads) {
  // Repeated, because a conflict between threads depends on timing and may not show in a single
  // round.
  for (int round = 0; round < 50; round++) {
    char16_t* units;
    btkStrBuf* buffer = btkStrBuf::AllocWC(6, &units);
    // 0xDC80 stands for an invalid byte in a file name.
    units[0] = u'漢', units[1] = 0xDC80, units[2] = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++) {
      // The reference is taken in the starting thread, before the new one runs, so the buffer
      // can't disappear in between. The lambda is mutable because `own` is replaced below.
      threads.emplace_back([own = buffer->AddRef(nullptr, nullptr)]() mutable {
        const char* narrow;
        own->GetData(&narrow, nullptr);
        EXPECT_STREQ(narrow, "漢\x80");
        char* text;
        // Each thread must get a text of its own here; otherwise several "!" could end up in one.
        // The result needs 6 of the 10 bytes: 3 for "漢", one each for the invalid byte, the "!"
        // and the zero.
        own = own->BeginModifyMB(10, &text, true);
        strcat(text, "!");
        EXPECT_STREQ(text, "漢\x80!");
        own->ReleaseRef();
      });
    }
    // Released before the threads are joined, so that any of them may turn out to hold the last
    // reference.
    buffer->ReleaseRef();
    for (std::thread& thread : threads) thread.join();
  }
}
