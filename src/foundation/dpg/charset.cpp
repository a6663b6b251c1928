#include "foundation/dpg/charset.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <iterator>
#include <string>
#include <string_view>

#include "foundation/dpg/error.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "platform/plat/lasting.h"

namespace {

using Names = std::array<std::string, DPG_CHARSET_MAX>;
plat::Lasting<Names> charSetNames([] {
  return Names{
      "Unknown",    "Default",     "UTF-8",       "ASCII",       "ISO-8859-1",  "ISO-8859-2",
      "ISO-8859-3", "ISO-8859-4",  "ISO-8859-5",  "ISO-8859-6",  "ISO-8859-7",  "ISO-8859-8",
      "ISO-8859-9", "ISO-8859-10", "ISO-8859-11", "ISO-8859-13", "ISO-8859-14", "EUC-CN",
      "EUC-KR",     "EUC-JP",      "EUC-TW",      "VISCII",      "WIN-CP874",   "WIN-CP932",
      "WIN-CP936",  "WIN-CP949",   "WIN-CP950",   "WIN-CP1250",  "WIN-CP1251",  "WIN-CP1252",
      "WIN-CP1253", "WIN-CP1254",  "WIN-CP1255",  "WIN-CP1256",  "WIN-CP1257",  "WIN-CP1258",
  };
});

constexpr struct {
  const char* name;
  int32_t charSet;
} kLanguages[DPG_LANGUAGE_COUNT] = {
    {"Default", 1},
    {"Afrikaans", 29},
    {"Albanian", 29},
    {"Arabic", 33},
    {"Basque", 29},
    {"Bulgarian", 28},
    {"Byelorussian", 28},
    {"Catalan", 29},
    {"Chinese (simplified)", 24},
    {"Chinese (traditional)", 26},
    {"Croatian", 27},
    {"Czech", 27},
    {"Danish", 29},
    {"Dutch", 29},
    {"English", 29},
    {"Esperanto", 29},
    {"Estonian", 34},
    {"Faroese", 29},
    {"Finnish", 29},
    {"French", 29},
    {"Galician", 29},
    {"German", 29},
    {"Greek", 30},
    {"Hebrew", 32},
    {"Hungarian", 27},
    {"Icelandic", 29},
    {"Inuit", 29},
    {"Irish", 29},
    {"Italian", 29},
    {"Japanese", 23},
    {"Korean", 25},
    {"Lapp", 29},
    {"Latvian", 34},
    {"Lithuanian", 34},
    {"Macedonian", 28},
    {"Maltese", 29},
    {"Norwegian", 29},
    {"Polish", 27},
    {"Portuguese", 29},
    {"Romanian", 27},
    {"Russian", 28},
    {"Serbian", 27},
    {"Scottish", 29},
    {"Slovak", 27},
    {"Slovenian", 27},
    {"Spanish", 29},
    {"Swedish", 29},
    {"Thai", 22},
    {"Turkish", 31},
    {"Ukrainian", 28},
    {"Vietnamese", 35},
    {"Welsh", 29},
};

// Languages by the beginning of a locale's name. The first match counts, so
// longer codes come first.
constexpr struct {
  char code[4];
  int32_t language;
} kLocales[] = {
    {"af", 1},   {"am", 14}, {"ar", 3},   {"au", 14}, {"bel", 13}, {"be", 6},   {"bg", 5},
    {"ca", 7},   {"cht", 9}, {"chh", 9},  {"chs", 8}, {"cs", 11},  {"cy", 51},  {"cz", 11},
    {"da", 12},  {"de", 21}, {"dut", 13}, {"el", 22}, {"en", 14},  {"eo", 15},  {"es", 45},
    {"et", 16},  {"eu", 4},  {"fi", 18},  {"fo", 17}, {"fr", 19},  {"gd", 42},  {"ge", 21},
    {"gl", 20},  {"gr", 22}, {"he", 23},  {"hr", 10}, {"hu", 24},  {"ic", 25},  {"is", 25},
    {"it", 28},  {"iw", 23}, {"ja", 29},  {"jp", 29}, {"ko", 30},  {"lap", 31}, {"lt", 33},
    {"lv", 32},  {"mk", 34}, {"mt", 35},  {"nl", 13}, {"no", 36},  {"pl", 37},  {"pol", 37},
    {"por", 38}, {"pt", 38}, {"ro", 39},  {"ru", 40}, {"sch", 8},  {"sk", 43},  {"sl", 44},
    {"sp", 45},  {"sq", 2},  {"sr", 41},  {"sv", 46}, {"sw", 46},  {"tch", 9},  {"th", 47},
    {"tr", 48},  {"tu", 48}, {"uk", 49},  {"us", 14}, {"vi", 50},  {"zht", 9},  {"zhh", 9},
    {"zhs", 8},
};

struct Locale {
  int32_t language = DPG_LANGUAGE_DEFAULT;
  int32_t charSet = DPG_CHARSET_DEFAULT;
};

Locale systemLocale;
int32_t dapiLanguage = DPG_LANGUAGE_DEFAULT;
int32_t dapiCharSet = DPG_CHARSET_DEFAULT;
int32_t writerCharSet = DPG_CHARSET_DEFAULT;
int32_t languageCharSet = DPG_CHARSET_DEFAULT;

bool isLanguage(int32_t language) { return language > 0 && language < DPG_LANGUAGE_COUNT; }

bool isInstalled(int32_t set) {
  return set >= 0 && set < DPG_CHARSET_MAX && !charSetNames->at(set).empty();
}

// Returns the language of a locale such as "de_DE". `source` names the environment variable from
// which the locale was taken.
int32_t detectLanguage(const char* source, const char* locale) {
  const int32_t language = locale ? dpgLanguageFromLocale(locale) : DPG_LANGUAGE_DEFAULT;
  if (language != DPG_LANGUAGE_DEFAULT) {
    dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS,
               "Setting System Language to %d [%s] from %s [%s]\n", language,
               dpgLanguageGetName(language), source, locale);
  }
  return language;
}

int32_t detectSystemLanguage() {
  const char* locale = dpgGetenv("LC_ALL");
  if (!locale) locale = dpgGetenv("LC_CTYPE");
  int32_t language = detectLanguage("LANG", dpgGetenv("LANG"));
  if (language == DPG_LANGUAGE_DEFAULT) language = detectLanguage("CTYPE locale", locale);
  if (language == DPG_LANGUAGE_DEFAULT) {
    language = DPG_LANGUAGE_ENGLISH;
    dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS,
               "Setting System Language to default %d [%s]\n", language,
               dpgLanguageGetName(language));
  }
  return language;
}

// Returns true when the system's locale uses UTF-8, such as "de_DE.UTF-8". File names and the
// command line are then UTF-8, whatever the language is.
bool systemUsesUtf8() {
  for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"}) {
    const char* locale = dpgGetenv(variable);
    if (!locale || !*locale) continue;
    const std::string name = dpgLowered(locale);
    return name.find(".utf-8") != std::string::npos || name.find(".utf8") != std::string::npos;
  }
  return false;
}

// Returns `known`, with a missing language or character set filled in from the environment.
Locale detectLocale(Locale known) {
  if (dpgGetenv("ZOK_USE_SYS_DEFAULT_LANG_CHARSET")) {
    dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS,
               "User has set env variable named ZOK_USE_SYS_DEFAULT_LANG_CHARSET");
  } else {
    if (known.language == DPG_LANGUAGE_DEFAULT) known.language = detectSystemLanguage();
    if (known.charSet == DPG_CHARSET_DEFAULT) {
      known.charSet = systemUsesUtf8() ? +DPG_CHARSET_UTF8 : kLanguages[known.language].charSet;
    }
  }
  dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS, "Setting System CharSet to %d [%s]\n",
             known.charSet, dpgCharSetGetName(known.charSet));
  return known;
}

// Returns whether a Chinese locale, in lower case, stands for a place where people write traditional
// characters: Taiwan, Hong Kong and Macao, as in "zh_TW", "zh_HK" and "zh_Hant".
bool isTraditional(std::string_view locale) {
  if (locale.find("hans") != locale.npos) return false;
  const char* const kMarks[] = {"t", "hk", "hong", "mo", "macao", "macau"};
  return std::any_of(std::begin(kMarks), std::end(kMarks),
                     [=](const char* mark) { return locale.find(mark) != locale.npos; });
}

// Prints a debug message when another character set was chosen for the system than the environment
// asks for.
void reportOverride() {
  const int32_t set = systemLocale.charSet;
  if (detectLocale({}).charSet == set) return;
  dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS, "System CharSet overridden to %d [%s]\n", set,
             dpgCharSetGetName(set));
}

}  // namespace

int32_t dpgCharSetGetSystem() {
  return dpgUtf8IsEnabled() ? +DPG_CHARSET_UTF8 : systemLocale.charSet;
}

int32_t dpgCharSetGetDapi() { return dpgUtf8IsEnabled() ? +DPG_CHARSET_UTF8 : dapiCharSet; }

void dpgCharSetSetDapi(int32_t set) {
  if (dpgMonitorIsOn(dpgModule, DPG_MONITOR_CHARACTER_SETS)) reportOverride();
  if (set == DPG_CHARSET_DEFAULT || !isInstalled(set)) {
    set = kLanguages[dapiLanguage].charSet;
    const bool isUtf8 = systemLocale.charSet == DPG_CHARSET_UTF8;  // UTF-8 can write any language
    if (set == DPG_CHARSET_DEFAULT || isUtf8) set = systemLocale.charSet;
  }
  dapiCharSet = set;
  dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS, "Setting DAPI CharSet to %d [%s]\n", set,
             dpgCharSetGetName(set));
}

void dpgCharSetInstall(const char* name) {
  if (!name || !*name) return dpgCharSetSetDapi(DPG_CHARSET_DEFAULT);
  int32_t unused = DPG_CHARSET_MAX;
  for (int32_t set = DPG_CHARSET_MAX - 1; set >= 0; set--) {
    if (!isInstalled(set)) {
      unused = set;
    } else if (dpgStricmp(charSetNames->at(set).c_str(), name) == 0) {
      return dpgCharSetSetDapi(set);
    }
  }
  if (unused == DPG_CHARSET_MAX) {
    dpgError(1034, 1, "Cannot install character set \"%s\", too many used\n", name);
    return dpgCharSetSetDapi(DPG_CHARSET_DEFAULT);
  }
  dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS, "Installing CharSet [%s] as %d\n", name,
             unused);
  charSetNames->at(unused) = name;
  dpgCharSetSetDapi(unused);
}

const char* dpgCharSetGetName(int32_t set) {
  return charSetNames->at(isInstalled(set) ? set : +DPG_CHARSET_UNKNOWN).c_str();
}

void dpgWriterCharSetSet(int32_t set) {
  const bool chosen = set != DPG_CHARSET_DEFAULT && isInstalled(set);
  writerCharSet = chosen ? set : kLanguages[dapiLanguage].charSet;
}

int32_t dpgWriterCharSetGet() { return writerCharSet; }

int32_t dpgLanguageCharSetGet() { return languageCharSet; }

void dpgLanguageSet(int32_t language) {
  if (!isLanguage(language)) language = systemLocale.language;
  dpgMonitor(dpgModule, DPG_MONITOR_CHARACTER_SETS, "Setting language to [%s]\n",
             dpgLanguageGetName(language));
  writerCharSet = languageCharSet = kLanguages[language].charSet;
  dapiLanguage = language;
  dpgCharSetSetDapi(DPG_CHARSET_DEFAULT);
}

void dpgLanguageSetByName(const char* name) {
  int32_t language = DPG_LANGUAGE_COUNT - 1;
  while (language > 0 && (!name || dpgStricmp(kLanguages[language].name, name) != 0)) language--;
  dpgLanguageSet(language);
}

bool dpgLanguageIsEnglish() { return systemLocale.language == DPG_LANGUAGE_ENGLISH; }
int32_t dpgLanguageGetSystem() { return systemLocale.language; }

const char* dpgLanguageGetName(int32_t language) {
  return kLanguages[isLanguage(language) ? language : +DPG_LANGUAGE_DEFAULT].name;
}

int32_t dpgLanguageFromLocale(const char* text) {
  // In "zh_CN.UTF-8", ignore the encoding after the '.': its T would be taken for "traditional"
  // Chinese.
  std::string locale = text ? text : "";
  locale.resize(std::min(locale.find('.'), locale.size()));
  dpgStrlwr(locale.data());
  if (locale.size() < 2) return locale == "c" ? +DPG_LANGUAGE_ENGLISH : 0;

  const int32_t chinese =
      isTraditional(locale) ? DPG_LANGUAGE_CHINESE_TRADITIONAL : DPG_LANGUAGE_CHINESE_SIMPLIFIED;
  for (int32_t language = DPG_LANGUAGE_COUNT - 1; locale.size() >= 4 && language > 0; language--) {
    if (dpgStrnicmp(kLanguages[language].name, locale.c_str(), 4) != 0) continue;
    return language == DPG_LANGUAGE_CHINESE_TRADITIONAL ? chinese : language;
  }
  for (const auto& row : kLocales) {
    if (locale.starts_with(row.code)) return row.language;
  }
  return locale.starts_with("zh") || locale.starts_with("ch") ? chinese : 0;
}

void dpgSystemLanguageInit() { systemLocale = detectLocale(systemLocale); }
