#include "foundation/drcp/check.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/output_text.h"
#include "foundation/drcp/recipe_private.h"
#include "foundation/drcp/settings_table.h"
#include "foundation/dreg/registry.h"
#include "platform/plat/lasting.h"
#include "platform/plat/letters.h"

namespace {

// The recipes (files with settings) that were checked in this job. The value is true when settings
// had to be removed.
plat::Lasting<std::map<std::string, bool>> toldFiles;
bool areLettersTold = false;  // whether this job has warned of lost letters

// The number at the start of a setting's value, "0" when there is none. `isWhole` is true when
// nothing but a unit such as "mm" follows.
struct Number {
  std::string text = "0";
  bool isWhole = false;
  bool hasComma = false;  // a decimal comma ended the number, so its fraction is lost
};

bool isDecimalComma(const char* text) { return *text == ',' && text[1] >= '0' && text[1] <= '9'; }

Number numberIn(const char* value) {
  while (dpgIsSpace(*value) || *value == '+') value++;
  const char* digit = value + (*value == '-');
  Number number;
  number.hasComma = isDecimalComma(digit);
  if (!strchr("0123456789.", *digit)) return number;
  double read;
  const auto result = std::from_chars(value, value + strlen(value), read);
  if (result.ptr == value) return number;
  number.hasComma = isDecimalComma(result.ptr);
  const std::string_view unit = result.ptr;
  number.text.assign(value, result.ptr);
  number.isWhole = std::all_of(unit.begin(), unit.end(), [](char c) {
    return dpgIsSpace(c) || c == '%' || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
  });
  return number;
}

double valueOf(const Number& number) {
  double value = 0;
  std::from_chars(number.text.data(), number.text.data() + number.text.size(), value);
  return value;
}

bool isFactor(const char* value) {
  const Number number = numberIn(value);
  return number.isWhole && valueOf(number) > 0;
}

// Returns true when `value` is one of the allowed `values`: a range such as "0 to 3" or a list such
// as "mm, cm, m".
bool isAmong(const char* value, const std::string& values) {
  const Number number = numberIn(value);
  int first, last;
  if (sscanf(values.c_str(), "%d to %d", &first, &last) == 2) {
    return number.isWhole && atoi(number.text.c_str()) >= first &&
           atoi(number.text.c_str()) <= last;
  }
  const std::string choice = number.isWhole ? number.text : value;
  return (" " + values + ",").find(" " + choice + ",") != std::string::npos;
}

bool isLanguage(const char* name) {
  for (int32_t i = 1; i < DPG_LANGUAGE_COUNT; i++) {
    if (dpgStricmp(name, dpgLanguageGetName(i)) == 0) return true;
  }
  return false;
}

// Checks the setting `path` with the text `value`, which comes from the settings file `place`.
// Returns false when the value is invalid and must be ignored. The warning then says what holds
// instead: `below`, the value from another settings file, or the setting's default if `below` is
// null.
bool checkSetting(const std::string& path, const char* value, const char* below,
                  const std::string& place) {
  const bool tells = !toldFiles->contains(place);
  const auto tell = [&](const std::string& problem) {
    if (tells) dpgWarning(1, "%s in [%s]\n", problem.c_str(), place.c_str());
  };
  const drcpSetting* setting = drcpSettingFind(path.c_str());
  if (!setting) {
    const bool hasBlank = path.ends_with(' ') || path.ends_with('\t');
    const std::string meant = "adapter/" + path;
    tell("There is no setting \"" + path + "\"" + (hasBlank ? " with a blank at its end" : "") +
         (drcpSettingFind(meant.c_str()) ? " (it is called \"" + meant + "\")" : "") +
         ": it is ignored");
    return true;
  }
  if (!value || !*value || strcmp(value, setting->byDefault) == 0) return true;
  const std::string shown = "\"" + path + "=" + value + "\"";
  if (setting->isUnused) {
    tell("No job does what " + shown + " asks for");
  } else if (setting->kind == DRCP_CHOICE && !isAmong(value, setting->values)) {
    tell(shown + " is none of " + setting->values + ": " + (below ? below : setting->byDefault) +
         " is taken");
    return false;
  } else if (setting->kind == DRCP_FACTOR && !isFactor(value)) {
    tell(shown + " is no number above 0: " + (below ? below : setting->byDefault) + " is taken");
    return false;
  } else if (setting->kind == DRCP_AMOUNT && valueOf(numberIn(value)) < 0) {
    tell(shown + " is below 0: " + (below ? below : setting->byDefault) + " is taken");
    return false;
  } else if (strcmp(setting->name, "language") == 0 && !isLanguage(value)) {
    tell(shown + " is no known language: " + (below ? below : setting->byDefault) + " is taken");
    return false;
  } else if (setting->kind == DRCP_ERRORS && !strpbrk(value, "0123456789")) {
    tell(shown + " has no number of an error: it is ignored");
    return false;
  } else if (setting->kind == DRCP_SWITCH || setting->kind == DRCP_NUMBER ||
             setting->kind == DRCP_AMOUNT) {
    const Number number = numberIn(value);
    const bool isCut = setting->kind != DRCP_SWITCH && number.hasComma;
    const std::string taken = !isCut ? number.text : below ? below : setting->byDefault;
    if (!number.isWhole) tell(shown + " is no number: " + taken + " is taken");
    return !isCut;
  }
  return true;
}

// Checks the settings in `node` and the nodes below it, and removes invalid ones. Returns false
// when a setting had to be removed. `below` holds the settings over which these are merged. `place`
// is the path of `node`, and `file` the recipe that is being checked.
bool check(dregNode* node, dregNode* below, const std::string& place, const std::string& file) {
  bool isWhole = true;
  dregValue* next = nullptr;
  for (dregValue* value = node->firstValue; value; value = next) {
    next = value->next;
    const char* other = drcpNodeText(below, value->name, nullptr);
    if (checkSetting(place + value->name, value->string, other, file)) continue;
    dregValueDelete(value);
    isWhole = false;
  }
  for (dregNode* child = node->firstChild; child; child = child->next) {
    const std::string path = place + child->name;
    const bool isSection = child->firstValue || child->firstChild;
    if (!isSection && path.find_first_of("/ ") != std::string::npos && !toldFiles->contains(file)) {
      dpgWarning(1, "The line \"%s\" has no \"=\" and sets nothing in [%s]\n", path.c_str(),
                 file.c_str());
    }
    isWhole &= check(child, drcpNodeFind(below, child->name), place + child->name + "/", file);
  }
  return isWhole;
}

}  // namespace

void drcpSettingsCheck(dregNode* contents, dregNode* below, const std::string& file) {
  // A job may open its recipe (settings file) thousands of times, so a file without invalid
  // settings is only checked the first time.
  const auto told = toldFiles->find(file);
  if (told != toldFiles->end() && !told->second) return;
  const bool isWhole = check(contents, below, "", file);
  (*toldFiles)[file] = !isWhole;
}

const char* drcpOutputText(int32_t target, int32_t source, const char* text) {
  const char* converted = dpgStringConvert(target, source, text);
  if (converted == text) return converted;
  const auto isLossy = [&] {
    return std::count(converted, converted + strlen(converted), '?') >
           std::count(text, text + strlen(text), '?');
  };
  if (isLossy()) converted = dpgStringConvert(target, source, plat::Composed(text).c_str());
  if (!areLettersTold && isLossy()) {
    areLettersTold = true;
    dpgWarning(1,
               "Letters that %s lacks are written as \"?\", as in \"%s\": choose another language "
               "(language), or UTF-8 for .ed files (outputUTF8Ed=1)\n",
               dpgCharSetGetName(target), text);
  }
  return converted;
}

void drcpWarnAgain() {
  toldFiles->clear();
  areLettersTold = false;
}
