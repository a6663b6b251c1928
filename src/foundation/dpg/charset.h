// Character sets and languages. Conversions are in convert.h.
//
// There are two current sets: that of the system (environment, command line, file names) and that
// of the texts within this plug-in. In UTF-8 mode both are UTF-8.
#pragma once

#include <cstdint>

enum dpgCharSet : int32_t {
  DPG_CHARSET_UNKNOWN = 0,
  DPG_CHARSET_DEFAULT = 1,  // the system's code page
  DPG_CHARSET_UTF8 = 2,
  DPG_CHARSET_ASCII = 3,
  DPG_CHARSET_LATIN1 = 4,
  DPG_CHARSET_CP1252 = 29,
  DPG_CHARSET_BUILT_IN = 36,
  DPG_CHARSET_MAX = 46,  // up to ten more sets can be installed
};

enum dpgLanguage : int32_t {
  DPG_LANGUAGE_DEFAULT = 0,
  DPG_LANGUAGE_CHINESE_SIMPLIFIED = 8,
  DPG_LANGUAGE_CHINESE_TRADITIONAL = 9,
  DPG_LANGUAGE_ENGLISH = 14,
  DPG_LANGUAGE_FRENCH = 19,
  DPG_LANGUAGE_GERMAN = 21,
  DPG_LANGUAGE_JAPANESE = 29,
  DPG_LANGUAGE_KOREAN = 30,
  DPG_LANGUAGE_COUNT = 52,
};

int32_t dpgCharSetGetSystem();
int32_t dpgCharSetGetDapi();
void dpgCharSetSetDapi(int32_t set);       // 1 or an unknown set: the default of the language
void dpgCharSetInstall(const char* name);  // selects a set by name; a new name is added
const char* dpgCharSetGetName(int32_t set);

// Functions for the character set of written files. Until one is chosen, it is the usual set of the
// current language.
void dpgWriterCharSetSet(int32_t set);  // 1: the language's set
int32_t dpgWriterCharSetGet();
int32_t dpgLanguageCharSetGet();

void dpgLanguageSet(int32_t language);        // outside 1 to 51: selects the system's language
void dpgLanguageSetByName(const char* name);  // null or unknown: selects the system's language
bool dpgLanguageIsEnglish();                  // tests the system's language
int32_t dpgLanguageGetSystem();
const char* dpgLanguageGetName(int32_t language);
int32_t dpgLanguageFromLocale(const char* text);  // returns 0 for an unknown language

// Reads the system's language and character set from the environment. dpgInit calls this.
void dpgSystemLanguageInit();
