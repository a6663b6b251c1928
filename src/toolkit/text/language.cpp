#include "toolkit/text/language.h"

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/plat/ascii.h"
#include "platform/plat/env.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/core/statics_in_use.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/text/languages.h"

namespace {

constinit std::atomic<int32_t> current{BTK_LANGUAGE_UNKNOWN};
constinit std::atomic<int32_t> ofFile{BTK_LANGUAGE_UNKNOWN};
constinit std::atomic<int32_t> keepsCurrent{1};
constinit std::atomic<bool> isCForced{false};

constinit std::atomic<const char*> utfLocale{nullptr}, unsupportedLocale{nullptr};

void keepName(std::atomic<const char*>* place, const char* name) {
  char* const copy = name ? strdup(name) : nullptr;
  if (copy && !btk_module_keep(copy)) {
    free(copy);
  } else {
    *place = copy;
  }
}

bool namesUtf(std::string_view locale) {
  while (!locale.empty() && !plat::StartsIgnoringCase(locale, ".UTF")) locale.remove_prefix(1);
  return !locale.empty();
}

// Determines the current language from the environment and returns its code. When Unicode mode is
// off, so that narrow text isn't always UTF-8, a language that is unknown even to ICU counts as
// English, unless the environment variable ALLOW_UNSUPPORTED_LOCALE is set.
int32_t findCode() {
  const int32_t code = btk_language_lang_code(btk_get_language_id());
  const char* const locale = plat::GetEnv("LANG");
  if (locale && namesUtf(locale) && !utfLocale) keepName(&utfLocale, locale);
  if (btk_unicode_mode() || !lang_is_custom(code)) return code;
  if (btk_language_is_known() || plat::FindEnv("ALLOW_UNSUPPORTED_LOCALE")) {
    return lang_custom_locale_code();
  }
  keepName(&unsupportedLocale, locale);
  return BTK_ENGLISH;
}

// Reports an error if threads rely on the value that is about to change (see
// lang_mtsafe_add_language). The change isn't prevented.
void reportGuarded(const char* name) {
  if (!thrMTSafeStatics.IsInMTSafeSet(name)) return;
  dbg_err_crash("AbortIfInMTSafeSet", "The program uses static/global data (%s) in an unproper way",
                name);
}

int32_t knownOrCurrent(int32_t code) {
  return lang_is_valid_code(code) ? code : lang_get_current();
}

// Compares the language of a file with the current language. Prints `warning` if texts of the file
// may be damaged. If the current language is English and the file has multibyte text, makes the
// file's language the current one and returns 1. Otherwise returns 0.
int32_t checkFile(int32_t code, const char* warning) {
  const int32_t session = lang_get_current();
  if (code == session) return 0;
  if (session != BTK_ENGLISH) {
    if (code != BTK_ENGLISH) stdout_printf("%s", warning);
    return 0;
  }
  if (!lang_is_multibyte(code)) return 0;
  // BTK_CUSTOM_MULTIBYTE can stand for several languages, so it doesn't become the current
  // language.
  if (code != BTK_CUSTOM_MULTIBYTE) lang_set_current(code);
  return 1;
}

}  // namespace

int32_t lang_get_current() {
  int32_t code = current;
  if (code != BTK_LANGUAGE_UNKNOWN) return code;
  const int32_t found = findCode();
  return current.compare_exchange_strong(code, found) ? found : code;
}
int32_t lang_set_current(int32_t code) {
  for (const char* name : {"preset_flag", "language", "lang_is_japanese"}) reportGuarded(name);
  return current.exchange(code);
}
int32_t lang_get_determined() { return current; }
bool lang_is_japanese() { return current == BTK_JAPANESE; }

int32_t lang_apply_code(int32_t code) {
  const std::string name = lang_primary_name(code);
  if (isCForced || name.empty()) return lang_get_current();
  if (btk_language_switch_by_locale(name.c_str()) != BTK_E_OK) return lang_get_current();
  plat::PutEnv(("ZEM_LANG=" + name).c_str());
  lang_set_current(code);
  return code;
}

int32_t lang_force_c_locale() {
  btk_language_switch_by_code(BTK_ENGLISH);
  for (const char* variable : {"LANG=C", "LC_ALL=C", "ZEM_LANG=C"}) plat::PutEnv(variable);
  lang_set_current(BTK_ENGLISH);
  isCForced = true;
  return BTK_ENGLISH;
}
bool lang_c_locale_forced() { return isCForced; }

const char* lang_get_utf_locale() {
  lang_get_current();
  return utfLocale;
}
void lang_set_utf_locale(const char* name) { keepName(&utfLocale, name); }
const char* lang_get_unsupported_locale() {
  lang_get_current();
  return unsupportedLocale;
}
void lang_set_unsupported_locale(const char* name) { keepName(&unsupportedLocale, name); }

#define GUARD(function, name)                                                         \
  bool lang_mtsafe_add_##function() { return thrMTSafeStatics.AddToMTSafeSet(name); } \
  bool lang_mtsafe_remove_##function() { return thrMTSafeStatics.RemoveFromMTSafeSet(name); }
GUARD(language, "language")
GUARD(is_japanese, "lang_is_japanese")
GUARD(preset_flag, "preset_flag")
GUARD(locale_determined, "_locale_determined_")
GUARD(generic_mb_checked, "generic_mb_checked")
GUARD(generic_mb, "generic_mb")
#undef GUARD

int32_t lang_custom_locale_code() {
  const char* const isMultibyte = plat::GetEnv("CUSTOM_LOCALE_IS_MULTIBYTE");
  return isMultibyte && plat::IsSameIgnoringCase(isMultibyte, "true") ? BTK_CUSTOM_MULTIBYTE
                                                                      : BTK_CUSTOM;
}
int32_t lang_custom_text_dir(char* directory) {
  const char* const wanted = plat::GetEnv("CUSTOM_LOCALE_TEXT_DIR");
  if (!lang_is_custom(lang_get_current()) || !wanted || strlen(wanted) > 31) return 0;
  strcpy(directory, wanted);
  return 1;
}

// ---- The language of a file

int32_t lang_check_file_on_load(int32_t code) {
  return checkFile(knownOrCurrent(code),
                   "Warning:: Loading a non-english file into another non-english session\n"
                   "Data integrity is not guaranteed\n");
}

int32_t lang_check_file_on_save(int32_t code) {
  const int32_t session = lang_get_current(), language = knownOrCurrent(code);
  const int32_t isTaken =
      checkFile(language,
                "Warning:: A non-english file is saved under a non-english session\n"
                "Data integrity is not guaranteed\n");
  const bool keepsFile = session == BTK_ENGLISH || (code != BTK_ENGLISH && !keepsCurrent);
  ofFile = keepsFile ? language : session;
  return isTaken;
}

int32_t lang_get_file_language() { return ofFile; }
int32_t lang_set_file_language(int32_t code) { return ofFile.exchange(code); }
int32_t lang_get_keep_current_language() { return keepsCurrent; }
int32_t lang_set_keep_current_language(int32_t keep) { return keepsCurrent.exchange(keep); }
