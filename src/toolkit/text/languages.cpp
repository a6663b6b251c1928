/*
 * Holds a table of 20 languages with their codes, locales and old encodings, and works out which
 * language the process uses. On first use, session() runs findSession(), which takes ZEM_LANG,
 * LANG or ICU's default and hands the text to sessionOfText(). That tries the host's names, then
 * kLocales, then locale names and at last English names. A switch stores a new record in
 * switchedSession, which from then on hides the first result. Finding and switching may both set
 * LANG for programs that are started later. The host's code that lang_get_current() caches isn't
 * updated from here.
 */
#include "toolkit/text/languages.h"

#include <locale.h>
#include <unicode/uloc.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/plat/ascii.h"
#include "platform/plat/env.h"
#include "platform/plat/text.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/text/language.h"
#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/encodings.h"

namespace {

struct Language {
  const char* word;
  const char* isoCode;
  int32_t hostNumber;
  const char* locale;
  int32_t nativeEncoding, legacyEncoding;
};

// These rely on the encodings being numbered in sequence: ISO-8859-1 plus 7 is ISO-8859-8, and
// CP1250 plus 1, 3 and 4 gives CP1251, CP1253 and CP1254.
constexpr int32_t kHebrewEncoding = BTK_ENC_LATIN1 + 7;
constexpr int32_t kCyrillic = BTK_ENC_CP1250 + 1, kGreek = BTK_ENC_CP1250 + 3,
                  kTurkish = BTK_ENC_CP1250 + 4;

// Order matters twice: moving a row renumbers languages, and find() returns the first match, so
// "pt" gives row 18 and not row 20. The Greek locale here is "el_EL", so "el_GR" isn't found by
// locale but by its ISO code, and tellPrograms() translates the name for the C library.
constexpr Language kLanguages[] = {
    // The position in this table is the language's number. The first language has number 1.
    {"usascii", "en", BTK_ENGLISH, "en_US", BTK_ENC_LATIN1, BTK_ENC_LATIN1},
    {"japanese", "ja", BTK_JAPANESE, "ja_JP", BTK_ENC_SJIS, BTK_ENC_EUC_JP_OLD},
    {"french", "fr", BTK_FRENCH, "fr_FR", BTK_ENC_LATIN1, BTK_ENC_LATIN1},
    {"german", "de", BTK_GERMAN, "de_DE", BTK_ENC_LATIN1, BTK_ENC_LATIN1},
    {"russian", "ru", BTK_RUSSIAN, "ru_RU", kCyrillic, kCyrillic},
    {"italian", "it", BTK_ITALIAN, "it_IT", BTK_ENC_LATIN1, BTK_ENC_LATIN1},
    {"spanish", "es", BTK_SPANISH, "es_ES", BTK_ENC_LATIN1, BTK_ENC_LATIN1},
    {"korean", "ko", BTK_KOREAN, "ko_KR", BTK_ENC_EUC_KR, BTK_ENC_EUC_KR},
    {"chinese_tw", "zh", BTK_CHINESE_TW, "zh_TW", BTK_ENC_BIG5, BTK_ENC_BIG5},
    {"chinese_cn", "zh", BTK_CHINESE_CN, "zh_CN", BTK_ENC_GB2312, BTK_ENC_GB2312},
    {"hebrew", "he", BTK_HEBREW, "he_IL", kHebrewEncoding, kHebrewEncoding},
    {"greek", "el", BTK_GREEK, "el_EL", kGreek, kGreek},
    {"turkish", "tr", BTK_TURKISH, "tr_TR", kTurkish, kTurkish},
    {"czech", "cs", BTK_CZECH, "cs_CZ", BTK_ENC_CP1250, BTK_ENC_CP1250},
    {"polish", "pl", BTK_POLISH, "pl_PL", BTK_ENC_CP1250, BTK_ENC_CP1250},
    {"hungarian", "hu", BTK_HUNGARIAN, "hu_HU", BTK_ENC_CP1250, BTK_ENC_CP1250},
    {"slovenian", "sl", BTK_SLOVENIAN, "sl_SI", BTK_ENC_CP1250, BTK_ENC_CP1250},
    {"portuguese", "pt", BTK_PORTUGUESE, "pt_PT", BTK_ENC_LATIN1, BTK_ENC_LATIN1},
    {"slovak", "sk", BTK_SLOVAK, "sk_SK", BTK_ENC_CP1250, BTK_ENC_CP1250},
    {"portuguese_br", "pt", BTK_PORTUGUESE_BR, "pt_BR", BTK_ENC_LATIN1, BTK_ENC_LATIN1},
};
// A new row must also be reflected in languages.h, which promises numbers from 1 to 20.
constexpr int32_t kLast = std::size(kLanguages);
static_assert(kLast == 20);

// Further words by which the environment variables ZEM_LANG and LANG may name a language.
constexpr struct {
  // Compared without regard to case, but with the whole name, and after the host's own names have
  // failed.
  const char* word;
  const char* locale;
} kLocales[] = {
    {"danish", "da_DK"},          {"dutch", "nl_NL"},
    {"belgian", "nl_BE"},         {"australian", "en_AU"},
    {"canadian", "en_CA"},        {"english-nz", "en_NZ"},
    {"english-uk", "en_GB"},      {"finnish", "fi_FI"},
    {"french-belgian", "fr_BE"},  {"french-canadian", "fr_CA"},
    {"french-swiss", "fr_CH"},    {"german-austrian", "de_AT"},
    {"german-swiss", "de_CH"},    {"icelandic", "is_IS"},
    {"italian-swiss", "it_CH"},   {"ptg", "pt_PT"},
    {"spanish-mexican", "es_MX"}, {"portuguese-brazilian", "pt_BR"},
    {"swedish", "sv_SE"},
};

// Returns the position of the first match plus 1, because numbers start at 1, or -1 if no row
// matches.
template <class Matches>
int32_t find(const Matches& matches) {
  const Language* const found = std::find_if(kLanguages, std::end(kLanguages), matches);
  return found == std::end(kLanguages) ? -1 : static_cast<int32_t>(found - kLanguages) + 1;
}

// Accepts null for `a` but not for `b`, so an argument that may be null has to come first.
bool isEqual(const char* a, const char* b) { return a && strcmp(a, b) == 0; }

// ---- The session's language. Records are never changed; switching the language makes a new one

struct Session {
  // This default marks a language without a row in the table. sessionOfLocale() replaces it if it
  // finds a row.
  int32_t id = BTK_LANGUAGE_OTHER;
  bool isKnown = true;  // false if ICU doesn't know the language
  // Fixed arrays instead of std::string let keep() copy a record into malloc'd memory by plain
  // assignment. They hold no text until setLocale() fills them.
  char isoCode[ULOC_LANG_CAPACITY];
  char locale[ULOC_FULLNAME_CAPACITY];
};
// Null until the first switch. Replaced records aren't freed here, since callers may still hold
// pointers to their texts.
constinit std::atomic<const Session*> switchedSession{nullptr};

void setLocale(Session* session, const std::string& isoCode, const std::string& locale) {
  snprintf(session->isoCode, sizeof(session->isoCode), "%s", isoCode.c_str());
  snprintf(session->locale, sizeof(session->locale), "%s", locale.c_str());
}

// The number must not be 0. That would ask for the current session, and findSession() gets here
// while session() is still initialising it.
Session sessionOf(int32_t id) {
  Session session;
  session.id = id;
  setLocale(&session, btk_language_iso_code(id), btk_language_locale(id));
  return session;
}

bool isIn(const char* const* codes, const char* code) {
  while (*codes && strcmp(*codes, code) != 0) codes++;
  // The list ends with a null pointer, so this is true if the loop stopped at a match.
  return *codes;
}

// Returns true if a locale uses traditional Chinese characters, such as those of Taiwan, Hong Kong
// and Macao.
bool isTraditionalChinese(const char* locale) {
  char whole[ULOC_FULLNAME_CAPACITY] = "", script[ULOC_SCRIPT_CAPACITY] = "";
  UErrorCode error = U_ZERO_ERROR;
  // Adds the script that a locale usually implies: "zh_HK" becomes "zh_Hant_HK" and "zh_SG"
  // becomes "zh_Hans_SG". ICU functions do nothing if `error` already holds a failure, so one
  // check at the end covers both calls.
  uloc_addLikelySubtags(locale, whole, sizeof(whole), &error);
  uloc_getScript(whole, script, sizeof(script), &error);
  return U_SUCCESS(error) && isEqual(script, "Hant");
}

// Finds the language of a locale name, such as "de_AT" or "de", with or without an encoding after
// it.
Session sessionOfLocale(const std::string& name) {
  char language[ULOC_LANG_CAPACITY] = "", country[ULOC_COUNTRY_CAPACITY] = "";
  UErrorCode error = U_ZERO_ERROR;
  uloc_getLanguage(name.c_str(), language, sizeof(language), &error);
  // "xx_YY" ends here, as "xx" isn't an ISO language. The session is then English but keeps the
  // number BTK_LANGUAGE_OTHER, and sessionOfText() takes isKnown as the sign to try English names.
  if (U_FAILURE(error) || !isIn(uloc_getISOLanguages(), language)) {
    Session session;
    session.isKnown = false;
    setLocale(&session, "en", "en_US");
    return session;
  }
  uloc_getCountry(name.c_str(), country, sizeof(country), &error);
  // Chinese needs the script to choose between its two rows, because btk_language_id_by_iso("zh")
  // gives the simplified one.
  const int32_t byIso = isTraditionalChinese(name.c_str())
                            ? btk_language_id_by_host_number(BTK_CHINESE_TW)
                            : btk_language_id_by_iso(language);
  if (U_FAILURE(error) || !isIn(uloc_getISOCountries(), country)) {
    // Without a usable country, a listed language gets the locale of its row, so "de" becomes
    // "de_DE". An unlisted one keeps its bare code, such as "sv".
    if (byIso > 0) return sessionOf(byIso);
    *country = 0;
  }
  const std::string locale = std::string(language) + (*country ? "_" : "") + country;
  Session session;
  const int32_t byLocale = btk_language_id_by_locale(locale.c_str());
  // An exact locale wins over the language alone: "pt_BR" is 18 by its ISO code but 20 by locale.
  // "de_AT" has no row of its own, so it gets number 4 from "de" and still keeps "de_AT" as its
  // locale.
  if (byIso > 0) session.id = byLocale > 0 ? byLocale : byIso;
  setLocale(&session, language, locale);
  return session;
}

// Returns the English name of the language or country with this ISO code, or "".
std::string englishName(const std::string& code, bool isCountry) {
  const auto nameOf = isCountry ? uloc_getDisplayCountry : uloc_getDisplayLanguage;
  UChar text[128];
  UErrorCode error = U_ZERO_ERROR;
  // ICU expects a locale name here, so a country code needs an underscore before it: "_AT" gives
  // "Austria". A name that doesn't fit into `text` is a failure and gives "".
  const int32_t length =
      nameOf((isCountry ? "_" + code : code).c_str(), "en_US", text, std::size(text), &error);
  return U_SUCCESS(error) ? plat::ToUtf8({text, static_cast<size_t>(length)}) : "";
}

// Returns whether `text` begins with `name`, and not with a longer word: "Nigeria" doesn't begin
// with "Niger".
bool beginsWith(std::string_view text, const std::string& name) {
  // The size is compared first, so that no character after the end of the text is read.
  return plat::StartsIgnoringCase(text, name) &&
         (text.size() == name.size() || !plat::IsLetter(text[name.size()]));
}

// Drops characters from the front until the name begins the rest, so a country is also found after
// other words.
bool mentions(std::string_view text, const std::string& name) {
  while (!text.empty() && !beginsWith(text, name)) text.remove_prefix(1);
  return !text.empty();
}

// Returns the ISO code of the language or country whose English name is in the text, or "". Names
// of languages must be at the beginning, so "chinese (simplified)" is Chinese. The longest name
// counts, so "Guinea-Bissau" isn't Guinea.
std::string codeIn(const std::string& text, bool isCountry) {
  std::string best;
  size_t bestLength = 0;
  for (auto code = isCountry ? uloc_getISOCountries() : uloc_getISOLanguages(); *code; code++) {
    const std::string name = englishName(*code, isCountry);
    // bestLength starts at 0, so this also skips the empty names that englishName() returns on
    // failure. Of two names with the same length, the first one stays.
    if (name.size() <= bestLength) continue;
    if (!(isCountry ? mentions(text, name) : beginsWith(text, name))) continue;
    best = *code;
    bestLength = name.size();
  }
  return best;
}

// Converts an English name to a locale: "German_Austria" becomes "de_AT", "Norwegian" becomes "no".
std::string localeOfEnglishName(const std::string& name) {
  // Without an underscore, the whole name is the language. If the country isn't recognised, the
  // result is like "de_", which sessionOfLocale() treats as having no country.
  const size_t line = name.find('_');
  const std::string language = codeIn(name.substr(0, line), false);
  return line == std::string::npos ? language
                                   : language + "_" + codeIn(name.substr(line + 1), true);
}

// The steps go from exact names to guesses, and the first that succeeds decides. An unrecognised
// text isn't an error: it gives an English session with isKnown false.
Session sessionOfText(const char* text) {
  const std::string name = std::string(text).substr(0, strcspn(text, ".@"));
  int32_t code = lang_code_of_name(text);  // names in the table may include an encoding
  if (code == BTK_LANGUAGE_UNKNOWN) code = lang_code_of_name(name.c_str());
  const int32_t byWord = btk_language_id_by_host_number(name == "POSIX" ? BTK_ENGLISH : code);
  if (byWord > 0) return sessionOf(byWord);
  for (const auto& known : kLocales) {
    if (plat::IsSameIgnoringCase(name, known.word)) return sessionOfLocale(known.locale);
  }
  Session session = sessionOfLocale(name);
  if (!session.isKnown) session = sessionOfLocale(localeOfEnglishName(name));
  // byWord is -1 if the host has no such name, and -2 or -3 if the name stands for a custom
  // language. Copying it keeps the -2 of languages with one byte per character, which
  // sessionOfLocale() can't know.
  if (session.id == BTK_LANGUAGE_OTHER && byWord != -1) session.id = byWord;
  return session;
}

// ---- A report about the language that was found

const char* boolText(bool value) { return value ? "TRUE" : "FALSE"; }

// Runs while session() is still initialising its first record. It therefore has to use the record
// passed in and pass session.id, which isn't 0, to the functions below.
void print(const Session& session, const char* text, const std::string& langBefore) {
  const char* const lang = plat::GetEnv("LANG");
  const char* const wanted = plat::GetEnv("ZEM_LANG");
  const char* const native = btk_encoding_name(BTK_ENC_NATIVE);
  printf("running mode = %s\n", btk_unicode_mode() ? "Unicode" : "Legacy");
  printf("env LANG = %s", langBefore.empty() ? "(not set)" : langBefore.c_str());
  // LANG is read again because tellPrograms() may have changed it since langBefore was copied.
  if (lang && lang != langBefore) printf(" --> %s", lang);
  printf("\nenv ZEM_LANG = %s\n", wanted ? wanted : "(not set)");
  if (session.id > 0) {
    printf("language = %s (supported by ZOK)", btk_language_word(session.id));
  } else if (session.isKnown) {
    printf("language = generic (not supported officially)");
  } else {
    printf("language = invalid (neither OS nor ICU aware of it)");
  }
  printf("%s\n", btk_encoding_row(BTK_ENC_NATIVE)->is_multibyte ? ", multibyte" : "");
  printf("native encoding = %s\n", native);
  const char* const assumed = btk_language_native_encoding_name(session.id);
  printf("is compatible to ZOK-assumed native (%s) = %s\n", assumed,
         boolText(isEqual(assumed, native)));
  printf("legacy ZOK encoding = %s\n", btk_language_encoding_name(session.id));
  printf("detected locale = %s\n", text);
  printf("system supplied name for locale = %s.UTF-8\n", session.locale);
  printf("POSIX name for locale = %s\n", session.locale);
  printf("is Unicode locale = TRUE\n");
  const bool usesFallback = btk_encoding_uses_fallback();
  printf("fallback conversion = %s%s\n", boolText(usesFallback), usesFallback ? " (always)" : "");
  printf("fallback wide chars = 0\nextra wide chars = 0\n");  // for tables that UTF-8 doesn't need
}

// ---- Finding it

const Session* keep(const Session& session) {
  // Returns null if there is no memory or the record can't be registered. In the second case it is
  // still owned here and must be freed.
  auto* record = static_cast<Session*>(malloc(sizeof(Session)));
  if (!record) return nullptr;
  *record = session;
  if (btk_module_keep(record)) return record;
  free(record);
  return nullptr;
}

// Sets LANG for other programs. If this machine lacks the locale, leaves LANG as it is: with an
// unknown one, programs take all text for ASCII.
void tellPrograms(const Session& session) {
  const std::string name =
      (isEqual(session.locale, "el_EL") ? std::string("el_GR") : session.locale) + ".UTF-8";
  // The locale is created just to learn whether the C library has it, and is released at once. The
  // locale of the process stays the same.
  const locale_t known = newlocale(LC_CTYPE_MASK, name.c_str(), nullptr);
  if (!known) return;
  freelocale(known);
  plat::PutEnv(("LANG=" + name).c_str());
}

Session findSession() {
  const char* wanted = plat::GetEnv("ZEM_LANG");
  if (wanted && lang_code_of_name(wanted) == BTK_LANGUAGE_BLANK) {
    printf("WARNING: ZEM_LANG=%s is an invalid setting.\n", wanted);
    wanted = nullptr;
  }
  const char* const lang = plat::GetEnv("LANG");
  // A copy, because tellPrograms() may replace the variable that `lang` points to.
  const std::string langBefore = lang ? lang : "";
  const char* text = wanted ? wanted : lang ? lang : uloc_getDefault();
  if (!*text) text = "C";  // the variable is empty
  const Session session = sessionOfText(text);
  // LANG is changed only if ZEM_LANG decided and its text differs: with "german" and
  // "fr_FR.UTF-8", LANG becomes "de_DE.UTF-8" if the machine has that locale.
  if (wanted && wanted != langBefore) tellPrograms(session);
  if (plat::GetEnv("BTK_UNICODE_PRINT_INIT_STATUS")) print(session, text, langBefore);
  return session;
}

const Session& session() {
  // The language initialises this once, even if several threads come first together. Nothing
  // called by findSession() may call session() again.
  static const Session first = findSession();
  const Session* switched = switchedSession;
  return switched ? *switched : first;
}

btkStatus use(const Session& next) {
  // Otherwise a later session() would run findSession() after the switch, which could read the new
  // LANG or set it back to the language of ZEM_LANG.
  session();  // reads the environment first, before it changes
  const Session* record = keep(next);
  if (!record) return BTK_E_NO_MEMORY;
  switchedSession = record;
  tellPrograms(next);
  return BTK_E_OK;
}

// Returns null for -2, -3 and numbers above 20, also if 0 stood for such a session. The callers
// choose what to return then.
const Language* languageOf(int32_t id) {
  if (id == 0) id = btk_get_language_id();
  return id > 0 && id <= kLast ? &kLanguages[id - 1] : nullptr;
}

}  // namespace

int32_t btk_get_language_id() { return session().id; }
bool btk_language_is_known() { return session().isKnown; }
const char* btk_current_locale() { return session().locale; }

// The array has no null at its end, so callers have to stop after 20 entries.
const char* const* btk_language_words() {
  static constexpr auto words = [] {
    std::array<const char*, kLast> all;
    std::transform(kLanguages, std::end(kLanguages), all.begin(),
                   [](const Language& language) { return language.word; });
    return all;
  }();
  return words.data();
}
const char* btk_language_word(int32_t id) {
  const Language* language = languageOf(id);
  return language ? language->word : "usascii";
}
const char* btk_language_iso_code(int32_t id) {
  // The session's own text is more exact than its row: a Swedish session gives "sv", where the
  // table could offer just "en".
  if (id == 0) return session().isoCode;
  const Language* language = languageOf(id);
  return language ? language->isoCode : "en";
}
const char* btk_language_locale(int32_t id) {
  // In an Austrian session, 0 gives "de_AT" but 4 gives "de_DE".
  if (id == 0) return session().locale;
  const Language* language = languageOf(id);
  return language ? language->locale : "en_US";
}
int32_t btk_language_lang_code(int32_t id) {
  // Resolves 0 before the tests below, so that a session without a row gives a custom code and not
  // -1.
  if (id == 0) id = btk_get_language_id();
  if (id == BTK_LANGUAGE_OTHER) return BTK_CUSTOM_MULTIBYTE;
  if (id == BTK_LANGUAGE_OTHER_NARROW) return BTK_CUSTOM;
  const Language* language = languageOf(id);
  return language ? language->hostNumber : -1;
}
int32_t btk_language_native_encoding(int32_t id) {
  const Language* language = languageOf(id);
  // Unlike the words and locales, encodings don't fall back to those of English but to the native
  // row.
  return language ? language->nativeEncoding : BTK_ENC_ROW_NATIVE;
}
int32_t btk_language_legacy_encoding(int32_t id) {
  const Language* language = languageOf(id);
  return language ? language->legacyEncoding : BTK_ENC_ROW_NATIVE;
}
const char* btk_language_native_encoding_name(int32_t id) {
  return btk_encoding_name(btk_language_native_encoding(id));
}
const char* btk_language_encoding_name(int32_t id) {
  return btk_encoding_name(btk_language_legacy_encoding(id));
}

// ---- Searching a language

int32_t btk_language_id_by_word(const char* word) {
  return find([=](const Language& each) { return isEqual(word, each.word); });
}
int32_t btk_language_id_by_iso(const char* isoCode) {
  return find([=](const Language& each) {
    // Skips the Taiwanese row, which comes first in the table, so "zh" gives 10 and not 9.
    return isEqual(isoCode, each.isoCode) && each.hostNumber != BTK_CHINESE_TW;
  });
}
int32_t btk_language_id_by_locale(const char* locale) {
  return find([=](const Language& each) { return isEqual(locale, each.locale); });
}
// May return -2 or -3 for the host's custom codes, so callers that need a row have to test for a
// number above 0.
int32_t btk_language_id_by_host_number(int32_t code) {
  if (code == BTK_CUSTOM_MULTIBYTE) return BTK_LANGUAGE_OTHER;
  if (code == BTK_CUSTOM) return BTK_LANGUAGE_OTHER_NARROW;
  return find([=](const Language& each) { return each.hostNumber == code; });
}

// ---- Changing the session's language

btkStatus btk_language_switch_by_word(const char* word) {
  const int32_t id = btk_language_id_by_word(word);
  return id > 0 ? use(sessionOf(id)) : BTK_E_NOT_FOUND;
}
btkStatus btk_language_switch_by_code(int32_t code) {
  const int32_t id = btk_language_id_by_host_number(code);
  // The custom codes end in BTK_E_NOT_FOUND too, since they don't say which language is meant.
  return id > 0 ? use(sessionOf(id)) : BTK_E_NOT_FOUND;
}
btkStatus btk_language_switch_by_iso(const char* isoCode) {
  // Takes the same path as a switch by locale, so words like "german" work as well. Text that
  // nobody knows still succeeds and makes the session English.
  return isoCode && *isoCode ? use(sessionOfText(isoCode)) : BTK_E_INVALID_ARG;
}
btkStatus btk_language_switch_by_locale(const char* locale) {
  return locale && *locale ? use(sessionOfText(locale)) : BTK_E_INVALID_ARG;
}
