/*
 * Checks the language table directly, and the session's language in child processes. A process
 * reads its environment for this just once, so each combination of variables needs a new one. The
 * tests whose names start with DISABLED_ are the bodies of these children: they print what they
 * found, and the test that starts them through runChild() compares the output. A change in a
 * printed format therefore has to be made in the expected texts too.
 */
#include "toolkit/text/languages.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "toolkit/test_child.h"
#include "toolkit/text/language.h"

namespace {

// Besides rows of the table, the cases cover 21, the first number after its end, and the two
// results for languages without a row. These three get English words but the native encoding.
TEST(Languages, WhatBelongsToThem) {
  const struct {
    int32_t id;
    const char *word, *isoCode, *locale, *nativeEncoding, *legacyEncoding;
    int32_t hostNumber;
  } cases[] = {
      {1, "usascii", "en", "en_US", "ISO-8859-1", "ISO-8859-1", BTK_ENGLISH},
      {2, "japanese", "ja", "ja_JP", "SJIS", "IBM-954_P101-2007", BTK_JAPANESE},
      {5, "russian", "ru", "ru_RU", "CP1251", "CP1251", BTK_RUSSIAN},
      {11, "hebrew", "he", "he_IL", "ISO-8859-8", "ISO-8859-8", BTK_HEBREW},
      {12, "greek", "el", "el_EL", "CP1253", "CP1253", BTK_GREEK},
      {13, "turkish", "tr", "tr_TR", "CP1254", "CP1254", BTK_TURKISH},
      {20, "portuguese_br", "pt", "pt_BR", "ISO-8859-1", "ISO-8859-1", BTK_PORTUGUESE_BR},
      {21, "usascii", "en", "en_US", "UTF8", "UTF8", -1},
      {-2, "usascii", "en", "en_US", "UTF8", "UTF8", BTK_CUSTOM},
      {-3, "usascii", "en", "en_US", "UTF8", "UTF8", BTK_CUSTOM_MULTIBYTE},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.id);
    EXPECT_STREQ(btk_language_word(c.id), c.word);
    EXPECT_STREQ(btk_language_iso_code(c.id), c.isoCode);
    EXPECT_STREQ(btk_language_locale(c.id), c.locale);
    EXPECT_STREQ(btk_language_native_encoding_name(c.id), c.nativeEncoding);
    EXPECT_STREQ(btk_language_encoding_name(c.id), c.legacyEncoding);
    EXPECT_EQ(btk_language_lang_code(c.id), c.hostNumber);
    // Number 21 has no host number to convert back, while -2 and -3 must survive the way there and
    // back.
    if (c.hostNumber >= 0) { EXPECT_EQ(btk_language_id_by_host_number(c.hostNumber), c.id); }
    // The remaining numbers share the texts of English, so a search for "usascii" would give 1 and
    // not the number of the case.
    if (c.id < 1 || c.id > 20) continue;
    EXPECT_EQ(btk_language_id_by_word(c.word), c.id);
    EXPECT_EQ(btk_language_id_by_locale(c.locale), c.id);
  }
  // Both codes occur in two rows: "zh" in 9 and 10, "pt" in 18 and 20.
  EXPECT_EQ(btk_language_id_by_iso("zh"), 10);
  EXPECT_EQ(btk_language_id_by_iso("pt"), 18);
  EXPECT_EQ(btk_language_id_by_iso(nullptr), -1);
  EXPECT_EQ(btk_language_id_by_host_number(22), -1);
}

TEST(Languages, HaveTheirWordsInOrder) {
  // The array counts from 0 and the languages from 1, so number 4 is at index 3.
  for (int32_t id = 1; id <= 20; id++) {
    EXPECT_STREQ(btk_language_words()[id - 1], btk_language_word(id));
  }
}

// Prints the toolkit's number, the ISO code, the locale and the host's code. "4 de de_AT 3" is
// German by the toolkit's number 4 and the host's number 3, with the locale of Austria.
void print() {
  printf("%d %s %s %d", btk_get_language_id(), btk_language_iso_code(0), btk_current_locale(),
         lang_get_current());
}

TEST(Languages, DISABLED_session) { print(); }
TEST(Languages, TheSessionsIsThatOfTheEnvironment) {
  // `wanted` is the value of ZEM_LANG and `lang` that of LANG. Languages without a row show -3 and
  // the host's 6, which is BTK_CUSTOM_MULTIBYTE. "nonsense" shows the same numbers but the locale
  // of English, because sessionOfLocale() falls back to "en_US".
  const struct {
    const char *wanted, *lang;
    const char* found;
  } cases[] = {
      {"japanese", "", "2 ja ja_JP 1"},
      {"", "de_DE.UTF-8", "4 de de_DE 3"},
      {"german", "fr_FR.UTF-8", "4 de de_DE 3"},
      {"cht", "", "9 zh zh_TW 9"},
      {"", "de_AT", "4 de de_AT 3"},
      {"german-swiss", "", "4 de de_CH 3"},
      {"", "el_GR.UTF-8", "12 el el_GR 13"},
      {"", "sv_SE.UTF-8", "-3 sv sv_SE 6"},
      {"belgian", "", "-3 nl nl_BE 6"},
      {"", "C.UTF-8", "1 en en_US 0"},
      {"", "POSIX", "1 en en_US 0"},
      {"", "", "1 en en_US 0"},
      {"nonsense", "", "-3 en en_US 6"},
      {"  ", "de_DE.UTF-8", "WARNING: ZEM_LANG=   is an invalid setting.\n4 de de_DE 3"},
      {"norwegian", "", "-3 no no 6"},
      {"Swedish", "", "-3 sv sv_SE 6"},
      {"German_Austria.1252", "", "4 de de_AT 3"},
      {"", "Greek_Greece", "12 el el_GR 13"},
      {"spanish-modern", "", "7 es es_ES 7"},
      {"german-luxembourg", "", "4 de de_DE 3"},
      {"Chinese (Simplified)_China.936", "", "10 zh zh_CN 10"},
      {"Portuguese_Guinea-Bissau", "", "18 pt pt_GW 19"},
      {"", "zh_HK.UTF-8", "9 zh zh_HK 9"},
      {"", "zh_SG.UTF-8", "10 zh zh_SG 10"},
      {"zh_Hant", "", "9 zh zh_TW 9"},
      {"0x0c04", "", "9 zh zh_TW 9"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.wanted) + "/" + c.lang);
    // LC_ALL is emptied so that the setting of the machine that runs the tests can't influence the
    // default locale.
    const ChildResult child =
        runChild("Languages.DISABLED_session",
                 {std::string("ZEM_LANG=") + c.wanted, std::string("LANG=") + c.lang, "LC_ALL="});
    EXPECT_EQ(child.output, c.found);
  }
}

TEST(Languages, DISABLED_emptyVariables) {
  // The variables are set within the child, and before print(), whose first call reads the
  // environment.
  setenv("LANG", "", 1);
  setenv("LC_ALL", "", 1);
  print();
}
TEST(Languages, EmptyVariablesAreAsGoodAsNone) {
  EXPECT_EQ(runChild("Languages.DISABLED_emptyVariables", {"ZEM_LANG=", "LC_MESSAGES="}).output,
            "1 en en_US 0");
}

TEST(Languages, DISABLED_locales) {
  // The first call runs findCode(), which is what records the two names that are read next.
  lang_get_current();
  const char *const utf = lang_get_utf_locale(), *const unsupported = lang_get_unsupported_locale();
  printf("%d %s %s", lang_get_current(), utf ? utf : "-", unsupported ? unsupported : "-");
}
TEST(Languages, AreEnglishWithoutUnicodeWhenNobodyKnowsThem) {
  // With Unicode mode off, findCode() goes on to check whether ICU knows a custom language,
  // instead of returning its code at once.
  const auto locales = [](const std::string& lang, const std::string& allowed) {
    return runChild("Languages.DISABLED_locales",
                    {"ZEM_LANG=", "LANG=" + lang, "BTK_UNICODE_DISABLED=1",
                     "ALLOW_UNSUPPORTED_LOCALE=" + allowed})
        .output;
  };
  // Nobody knows "xx", so the host gets English, which is 0, and the name is kept as unsupported.
  // It is also kept as the UTF locale, because ".utf8" matches ".UTF" without regard to case.
  EXPECT_EQ(locales("xx_YY.utf8", ""), "0 xx_YY.utf8 xx_YY.utf8");
  // Here the variable allows the unknown language, so the code is BTK_CUSTOM, printed as 11, and
  // no name is recorded.
  EXPECT_EQ(locales("xx_YY", "1"), "11 - -");
  EXPECT_EQ(locales("de_DE", ""), "3 - -");
}

TEST(Languages, OfOnesOwnSayWithoutUnicodeWhetherTheyAreMultibyte) {
  const struct {
    const char* isMultibyte;
    // Just the host's code differs, 6 for multibyte and 11 otherwise, while the toolkit's number
    // stays -3. Of these values only "TRUE" counts, as the variable is compared with "true"
    // without regard to case.
    const char* found;
  } cases[] = {{"TRUE", "-3 sv sv_SE 6"}, {"", "-3 sv sv_SE 11"}, {"1", "-3 sv sv_SE 11"}};
  for (const auto& c : cases) {
    const ChildResult child = runChild(
        "Languages.DISABLED_session", {"ZEM_LANG=", "LANG=sv_SE.UTF-8", "BTK_UNICODE_DISABLED=1",
                                       std::string("CUSTOM_LOCALE_IS_MULTIBYTE=") + c.isMultibyte});
    EXPECT_EQ(child.output, c.found) << c.isMultibyte;
  }
}

TEST(Languages, DISABLED_switches) {
  // Prints the status before the session, so the expected text also shows that a failed switch
  // leaves the language as it was.
  const auto use = [](btkStatus status) {
    printf("%d ", status);
    print();
    printf("|");
  };
  use(btk_language_switch_by_word("korean"));
  use(btk_language_switch_by_word("klingon"));
  use(btk_language_switch_by_code(BTK_CHINESE_CN));
  use(btk_language_switch_by_code(BTK_CUSTOM));
  use(btk_language_switch_by_iso("sv"));
  use(btk_language_switch_by_iso(""));
  use(btk_language_switch_by_locale("pt_BR"));
}
TEST(Languages, Switches) {
  // The status 43 is that of an unknown word or a custom code, and 35 that of an empty text. The
  // last number stays 8 because lang_get_current() is first called after the switch to Korean and
  // keeps that code, which these switches don't touch. "sv" names no country, so its locale is
  // "sv" too.
  EXPECT_EQ(runChild("Languages.DISABLED_switches", {"ZEM_LANG=german"}).output,
            "0 8 ko ko_KR 8|43 8 ko ko_KR 8|0 10 zh zh_CN 8|43 10 zh zh_CN 8|0 -3 sv sv 8|"
            "35 -3 sv sv 8|0 20 pt pt_BR 8|");
}

TEST(Languages, DISABLED_ofPrograms) {
  // Finding the language sets LANG from ZEM_LANG; without this call, the first output would show
  // the variable as it was before.
  btk_get_language_id();
  printf("%s ", plat::GetEnv("LANG"));
  btk_language_switch_by_word("french");
  printf("%s", plat::GetEnv("LANG"));
}
TEST(Languages, ProgramsGetTheOneThatIsInUse) {
  const TestFolder folder;
  // tellPrograms() leaves LANG alone if the C library lacks a locale. LOCPATH makes the library
  // look in this folder, where both names lead to an existing locale.
  for (const char* locale : {"de_DE.UTF-8", "fr_FR.UTF-8"}) {  // machines without these have C.utf8
    std::filesystem::create_directory_symlink("/usr/lib/locale/C.utf8", folder.path + locale);
  }
  // The C library itself leaks a few bytes when LOCPATH is set.
  EXPECT_EQ(runChild("Languages.DISABLED_ofPrograms",
                     {"ZEM_LANG=german", "LOCPATH=" + folder.path, "ASAN_OPTIONS=detect_leaks=0"})
                .output,
            "de_DE.UTF-8 fr_FR.UTF-8");
}

TEST(Languages, Report) {
  // Other programs are told the language only if this machine has its locale.
  const locale_t known = newlocale(LC_CTYPE_MASK, "ja_JP.UTF-8", nullptr);
  // The expected text follows the same check as tellPrograms(), so the test passes with and
  // without the Japanese locale.
  const std::string told = known ? " --> ja_JP.UTF-8\n" : "\n";
  if (known) freelocale(known);
  const ChildResult child =
      runChild("Languages.DISABLED_session",
               {"ZEM_LANG=japanese", "LANG=", "BTK_UNICODE_PRINT_INIT_STATUS=1",
                "BTK_UNICODE_ALWAYS_USE_FALLBACK="});
  // The report comes from findSession(), so it precedes the line of print(). SJIS is the old
  // encoding of Japanese systems and differs from the native UTF8, hence FALSE.
  EXPECT_EQ(child.output,
            "running mode = Unicode\n"
            "env LANG = (not set)" +
                told +
                "env ZEM_LANG = japanese\n"
                "language = japanese (supported by ZOK), multibyte\n"
                "native encoding = UTF8\n"
                "is compatible to ZOK-assumed native (SJIS) = FALSE\n"
                "legacy ZOK encoding = IBM-954_P101-2007\n"
                "detected locale = japanese\n"
                "system supplied name for locale = ja_JP.UTF-8\n"
                "POSIX name for locale = ja_JP\n"
                "is Unicode locale = TRUE\n"
                "fallback conversion = FALSE\n"
                "fallback wide chars = 0\n"
                "extra wide chars = 0\n"
                "2 ja ja_JP 1");
}

}  // namespace
