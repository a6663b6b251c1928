/*
 * Checks strings through their public functions, from missing texts and copying constructors to
 * appending, matching, cutting, numbers, streams and sharing between threads. Several tests run
 * over a table of cases and name the current row with SCOPED_TRACE, so a failure tells which one
 * it was. Results mostly go through show(), which spells nil, uninit and an empty text
 * differently. The letter ñ recurs because it takes two bytes in UTF-8 but one 16-bit unit, which
 * reveals a function that counts bytes as characters.
 */
#include "objects/xstring.h"

#include <gtest/gtest.h>

#include <sstream>
#include <thread>

#undef __DEPRECATED  // strstream warns
#include <strstream>

#include "platform/plat/test_locale.h"

namespace {

const char* const kNil = reinterpret_cast<const char*>(1);
const char* const kUninit = reinterpret_cast<const char*>(2);

// Asks isUninit() first, because IsNull() is true for uninit as well.
std::string show(const xstring& text) {
  return text.isUninit() ? "<uninit>" : text.IsNull() ? "<nil>" : text.c_str();
}

TEST(xstring, WithoutTextIsNotEmpty) {
  const xstring nil, empty = "", uninit = kUninit;
  EXPECT_TRUE(nil.IsNull() && nil.IsEmpty());
  EXPECT_TRUE(!empty.IsNull() && empty.IsEmpty());
  EXPECT_EQ(static_cast<const char*>(nil), kNil);
  EXPECT_EQ(static_cast<const char*>(uninit), kUninit);
  EXPECT_EQ(show(kNil), "<nil>");
  EXPECT_EQ(show(nullptr), "<nil>");
  EXPECT_TRUE(nil == xstring(nullptr) && nil == kNil && !(nil == kUninit) && !(nil == ""));
  EXPECT_TRUE(uninit == kUninit && !(uninit == kNil));
  // Empty texts are expected to share one buffer, whichever form they were made from, so the
  // addresses are compared here and not the texts.
  EXPECT_EQ(empty.getxstring_c_unattached().buffer, xstring(u"").getxstring_c_unattached().buffer);
  EXPECT_STREQ(nil.c_str(), "");
}

TEST(xstring, IsMadeOfParts) {
  // Positions count characters: the first two of "añb" are three bytes. A range that lies outside
  // of the text gives an empty string, while joining nothing with nothing stays nil.
  const struct {
    const char* name;
    xstring made;
    const char* expected;
  } cases[] = {
      {"first two", {"añb", 2}, "añ"},
      {"more than there are", {"añb", 9}, "añb"},
      {"negative count", {"añb", -1}, "añb"},
      {"none", {"añb", 0}, ""},
      {"to the end", {"añc", 1, -1}, "ñc"},
      {"end before start", {"añc", 2, 1}, "c"},
      {"start past the end", {"abc", 5, 7}, ""},
      {"negative start", {"abc", -1, 2}, ""},
      {"wide", {u"añc", 1, 2}, "ñ"},
      {"joined", {"ab", "c"}, "abc"},
      {"joined with nothing", {nullptr, "c"}, "c"},
      {"nothing joined", {kNil, static_cast<const char*>(nullptr)}, "<nil>"},
      {"onto a string", {xstring(u"ñ"), "c"}, "ñc"},
      {"substring", xstring("abc").Substring(1, -1), "bc"},
      {"empty substring", xstring("abc").Substring(1, 1), ""},
      {"substring of nothing", xstring().Substring(1, 2), "<nil>"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(show(c.made), c.expected);
  }
}

TEST(xstring, AppendsWithoutChangingCopies) {
  xstring text = "a";
  const xstring copy = text;
  text += "b";
  text += u"ñ";
  text += 'c';
  // A zero character adds nothing, just like the nil below; otherwise the length would be more
  // than 8.
  text += '\0';
  text += kNil;
  text += text;
  EXPECT_EQ(show(text), "abñcabñc");
  EXPECT_EQ(text.GetLength(), 8);
  // Each half "abñc" has 5 bytes, as ñ takes two. Twice 5 and the terminating zero make 11.
  EXPECT_EQ(text.GetMBSize(), 11u);
  EXPECT_EQ(show(copy), "a");
  xstring nothing;
  nothing += "x";
  EXPECT_EQ(show(nothing), "x");
  EXPECT_EQ(show(copy + "b" + xstring()), "ab");
  // The pointer leads into the buffer that is about to change, so appending must not lose the
  // source when it gets new memory. The length doubles from 8 to 16.
  text += text.c_str();  // its own text
  EXPECT_EQ(text.GetLength(), 16);
}

TEST(xstring, TakesCharactersOutsideOfUnicodeAlong) {
  // The byte 0xE9 followed by a point isn't valid UTF-8. It must nevertheless survive the way to
  // the wide form and back, or a file with such a name could no longer be found.
  const xstring name = "part\xE9.prt";  // an old encoding
  EXPECT_EQ(show(xstring(name.wide())), "part\xE9.prt");
}

TEST(xstring, Matches) {
  // "[]bc" fails because the set closes before it has a member, and "[abc" because it never
  // closes. In "a[x-]c" the '-' stands directly before ']' and is a plain member. The long row of
  // letters with many '*' would take very long if each '*' were tried at each place.
  const struct {
    const char *text, *pattern;
    bool matches;
  } cases[] = {
      {"abc", "a*", true},
      {"abc", "a?c", true},
      {"abc", "[a-c]bc", true},
      {"abc", "\\abc", true},
      {"", "", true},
      {"", "*", true},
      {"", "*x", false},
      {"abc", "[]bc", false},
      {"abc", "[abc", false},
      {"abc", "ABC", false},
      {"añc", "a?c", true},
      {"añc", "a[é-ó]c", true},
      {"a*c", "a\\*c", true},
      {"abc", "a\\*c", false},
      {"abcbd", "a*bd", true},
      {"abc", "a*b", false},
      {"*ab", "*b", false},
      {"PART[1].PRT", "PART[1].PRT", true},
      {"PART1.PRT", "PART[1].PRT", true},
      {"a-c", "a[x-]c", true},
      {"aaaaaaaaaaaaaaaaaaaaaaaaaaaaab", "*a*a*a*a*a*a*a*a*a*c", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.text) + " ~ " + c.pattern);
    EXPECT_EQ(xstring(c.text).Match(c.pattern), c.matches);
    // The inner string lends its wide form to the outer one, which is thus made from 16-bit units.
    // This sends the same case through the wide branch of Match.
    EXPECT_EQ(xstring(xstring(c.text).wide()).Match(c.pattern), c.matches);
  }
}

TEST(xstring, Substitutes) {
  // Skipped occurrences count, too: with `first` 2, "a-b-c" keeps its first '-'. A `first` of 0
  // acts like 1. Occurrences don't overlap, so "aaa" has one "aa", and the last letter remains.
  const struct {
    const char *text, *from, *to;
    int first, count;
    const char* expected;
  } cases[] = {
      {"a-b-c", "-", "+", 2, -1, "a-b+c"}, {"a-b-c", "-", "+", 1, 1, "a+b-c"},
      {"a-b-c", "-", "-", 1, -1, "a-b-c"}, {"a-b-c", "-", "", 0, -1, "abc"},
      {"aaa", "aa", "b", 1, -1, "ba"},     {"aaa", "", "b", 1, -1, "aaa"},
      {"a-b", "-", "+", 1, 0, "a-b"},      {"a-b", "-", "<->", 1, -1, "a<->b"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.text) + " " + c.from + " " + c.to);
    xstring text = c.text;
    text.Substitute(c.from, c.to, c.first, c.count);
    EXPECT_EQ(show(text), c.expected);
  }
}

TEST(xstring, FindsWordsAndParts) {
  const xstring text = " a, b  c ";
  // Neighbouring separators count as one here, and those at both ends make no empty words.
  EXPECT_EQ(text.GetNWords(" ,"), 3);
  EXPECT_EQ(show(text.GetWord(1, " ,")), "b");
  EXPECT_EQ(show(text.GetWord(3, " ,")), "");
  EXPECT_EQ(show(text.GetWord(-1, " ,")), "");
  EXPECT_EQ(xstring().GetNWords(" "), 0);
  // The "c" begins at byte 3, but is character number 2.
  EXPECT_EQ(xstring("añc").Pos("c"), 2);
  EXPECT_EQ(xstring("abc").Pos(""), 0);
  EXPECT_EQ(xstring("abc").Pos("d"), -1);
  EXPECT_EQ(xstring().Pos(""), -1);
}

TEST(xstring, IsCutIntoTokens) {
  // Unlike words, tokens can be empty: ",;" encloses one, and another follows the last ','. Both
  // forms must end at position 6, although the narrow text has 7 bytes.
  for (const xstring& text : {xstring("añ,;b,"), xstring(u"añ,;b,")}) {
    std::string tokens;
    int position = 0;
    xstring separator;
    do {
      tokens += '[' + show(text.GetToken(&position, ";,", &separator)) + ']';
      tokens += show(separator);
    } while (!separator.IsNull());
    EXPECT_EQ(tokens, "[añ],[];[b],[]<nil>");
    EXPECT_EQ(position, 6);
  }
  // Starts in the middle of a text without separators. The rest is returned, and the old separator
  // must be replaced by nil, since loops like the one above end on it.
  int position = 1;
  xstring separator = "old";
  EXPECT_EQ(show(xstring("abc").GetToken(&position, ",", &separator)), "bc");
  EXPECT_EQ(position, 3);
  EXPECT_TRUE(separator.IsNull());
}

TEST(xstring, ReplacesTextOutsideOfTheLocale) {
  const auto make = [](auto text) {
    bool isOutside = false;
    const xstring made = xstring::inLocale(text, &isOutside);
    return show(made) + (isOutside ? " outside" : "");
  };
  EXPECT_EQ(make("añ"), "añ");
  EXPECT_EQ(make(u"añ😀"), "añ😀");
  EXPECT_EQ(make(kNil), "<nil>");
  // 0xF1 announces a UTF-8 character of four bytes, but the text ends there.
  EXPECT_EQ(make("a\xF1"), "<<<OUT OF LOCALE>>> outside");
  // Half of a surrogate pair, and two halves whose bytes would make a valid letter.
  for (const char16_t* text : {u"a\xD83D", u"\xDCC3\xDCB1"}) {
    // In the second text the low bytes 0xC3 and 0xB1 are the UTF-8 form of ñ.
    EXPECT_EQ(make(text), "<<<OUT OF LOCALE>>> outside");
  }
}

TEST(xstring, TakesTheTextsOfStreams) {
  std::stringstream narrow;
  std::wstringstream wide;
  std::strstream old;
  // A stream without text gives an empty string, not nil.
  xstring text = narrow;
  EXPECT_EQ(show(text), "");
  narrow << "añ" << 1;
  text = narrow;
  EXPECT_EQ(show(text), "añ1");
  wide << L"añ😀" << 2;
  text = wide;
  EXPECT_EQ(show(text), "añ😀2");
  old << "ab" << 3;
  // The constructor puts a terminating zero into the stream itself, so `old` has one character
  // more afterwards.
  text = old;
  EXPECT_EQ(show(text), "ab3");
}

TEST(xstring, ReadsAndWritesPointsWhateverTheHostWrites) {
  const TestFolder folder;
  writeCommaLocale(folder);
  setenv("LOCPATH", folder.path.c_str(), 1);
  const bool isKnown = setlocale(LC_NUMERIC, "comma");
  unsetenv("LOCPATH");
  // Without the locale the expectations below would hold in any case and prove nothing. LOCPATH is
  // removed before this line, because a failed assertion leaves the test at once.
  ASSERT_TRUE(isKnown);
  double value = 0;
  EXPECT_TRUE(xstring("2.5").ToDouble(&value));
  EXPECT_EQ(value, 2.5);
  EXPECT_EQ(xstring::Printf("%g", 2.5), "2.5");
  // The locale belongs to the whole process, so later tests would inherit it.
  setlocale(LC_NUMERIC, "C");
}

TEST(xstring, ReadsWholeNumbersOnly) {
  const struct {
    const char* text;
    bool valid;
  } cases[] = {{"12", true}, {"12x", false}, {"", false}, {" ", false}, {"3000000000", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // A value that no row yields, to show that a failed conversion leaves it alone.
    int value = -1;
    EXPECT_EQ(xstring(c.text).ToInt(&value), c.valid);
    EXPECT_EQ(value, c.valid ? 12 : -1);
  }
  double value = 0;
  EXPECT_TRUE(xstring(u"2.5").ToDouble(&value));
  EXPECT_EQ(value, 2.5);
  // Too large for a double, so the overflow has to count as a failure.
  EXPECT_FALSE(xstring("1e999").ToDouble(&value));
}

TEST(xstring, ChangesCaseAndFormats) {
  EXPECT_EQ(show(xstring("Añ1").ToUpper()), "AÑ1");
  EXPECT_EQ(show(xstring(u"AÑ1").ToLower()), "añ1");
  // Longer than the array in Printf, which makes it format a second time.
  EXPECT_EQ(xstring::Printf("%3000d", 7).GetLength(), 3000);
  EXPECT_EQ(show(xstring::Printf("%s-%d", "a", 7)), "a-7");
  std::ostringstream stream;
  stream << xstring() << xstring(u"ñ");
  EXPECT_EQ(stream.str(), "nilñ");
}

TEST(xstring, PlainFormHandsItsReferenceOver) {
  // The temporary string is gone after this statement. The text lives on through the reference in
  // `plain`, which `taken` then takes over without adding one.
  __xstring_c plain = xstring("abc").getxstring_c();
  const xstring taken(plain, false);
  EXPECT_EQ(show(taken), "abc");
  __xstring_c again = taken.getxstring_c();
  xstring_c_release(&again);
  // Releasing must also clear the structure: attaching to it again gives a string without text,
  // while `taken` keeps its own reference.
  EXPECT_EQ(xstring(again, true), xstring());
  EXPECT_EQ(show(taken), "abc");
}

TEST(xstring, IsSharedBetweenThreads) {
  const xstring text = "añc";
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; i++) {
    // The threads share one narrow text whose wide form doesn't exist yet, so their first calls of
    // wide() compete to make it. The copy in the loop also changes the reference count from all
    // threads.
    threads.emplace_back([text] {
      for (int k = 0; k < 2000; k++) EXPECT_EQ(xstring(text).wide()[1], u'ñ');
    });
  }
  for (auto& thread : threads) thread.join();
}

}  // namespace
