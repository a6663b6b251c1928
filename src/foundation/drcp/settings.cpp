#include <cassert>
#include <charconv>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/pattern.h"
#include "foundation/drcp/recipe.h"
#include "foundation/drcp/recipe_private.h"
#include "foundation/drcp/settings_table.h"
#include "foundation/dreg/registry.h"

namespace {

// Returns the text of a number without leading blanks and '+', or null when the value
// is missing or empty.
const char* numberText(const dregNode* node, const char* name) {
  const char* text = drcpNodeText(node, name, nullptr);
  if (!text || !*text) return nullptr;
  while (*text == ' ' || (*text >= '\t' && *text <= '\r')) text++;
  if (*text == '+' && text[1] != '-') text++;
  return text;
}

struct Unit {
  const char* name;
  double metres;
};
constexpr Unit kUnits[] = {
    {"mm", 0.001},  {"cm", 0.01},   {"m", 1},       {"km", 1000},
    {"in", 0.0254}, {"ft", 0.3048}, {"yd", 0.9144},
};

// Some nodes of a recipe (a tree of settings) collect names that occur in models. Adds a name with
// its value to such a node, `list`. New names are written to the recipe's file when the recipe is
// closed.
void collect(drcpFile* recipe, dregNode* list, const char* name, const char* value) {
  dregNodeSetCreateValue(list, name, value)->added = 1;
  recipe->modified = true;
}

int integerOf(const char* text) {
  int number = 0;
  auto result = std::from_chars(text, text + strlen(text), number);
  if (result.ec == std::errc::result_out_of_range) return *text == '-' ? INT_MIN : INT_MAX;
  return number;
}

int getAttributeSetting(const drcpFile* recipe, const char* list, const char* attribute) {
  const char* text = numberText(drcpNodeFind(recipe->adapter, list), attribute);
  return text ? integerOf(text) : 0;
}

// For assertions: settings.inc is the list of all known settings. Returns true when it gives
// `value` as the default of the setting, or describes the default in words.
[[maybe_unused]] bool isListedDefault(const drcpKey& key, double value) {
  for (const drcpSetting& setting : drcpSettings()) {
    if (setting.kind == DRCP_GROUP || strcmp(setting.name, key.text()) != 0) continue;
    char* end;
    const double listed = strtod(setting.byDefault, &end);
    return end == setting.byDefault || *end || listed == value;
  }
  return true;
}

}  // namespace

drcpKey drcpKey::numbered(int number) const {
  const char* mark = strchr(text_, '#');
  assert(mark);
  const int length = static_cast<int>(mark - text_);
  drcpKey key = *this;
  snprintf(key.text_, kBytes, "%.*s%d%s", length, text_, number, mark + 1);
  return key;
}

const char* drcpNodeText(const dregNode* node, const char* name, const char* byDefault) {
  const char* text = nullptr;
  return node && dregNodeGetValue(node, name, &text) && text ? text : byDefault;
}

int drcpFileGetInteger(const dregNode* node, const drcpKey& key, int defaultValue) {
  assert(isListedDefault(key, defaultValue));
  const char* text = numberText(node, key.text());
  return text ? integerOf(text) : defaultValue;
}

double drcpFileGetDouble(const dregNode* node, const drcpKey& key, double defaultValue) {
  assert(isListedDefault(key, defaultValue));
  const char* text = numberText(node, key.text());
  if (!text) return defaultValue;
  if (strchr("iInN", text[*text == '-'])) return 0;  // "inf" and "nan" don't count as numbers
  double number = 0;
  auto result = std::from_chars(text, text + strlen(text), number);
  return result.ec == std::errc::result_out_of_range ? defaultValue : number;
}

const char* drcpFileGetString(const dregNode* node, const drcpKey& key, const char* defaultValue) {
  return drcpNodeText(node, key.text(), defaultValue);
}

int drcpFileGetAttrFlag(const drcpFile* recipe, const char* attribute) {
  return getAttributeSetting(recipe, "attrFlag", attribute);
}

int drcpFileGetAttrIcon(const drcpFile* recipe, const char* attribute) {
  return getAttributeSetting(recipe, "attrIcon", attribute);
}

double drcpFileGetUnitScale(const drcpFile* recipe) {
  const char* name = drcpFileGetString(recipe->adapter, "funit", "");
  if (strcmp(name, "KSTEL_UNIT") == 0) name = dpgUnit.abbreviation;
  for (const Unit& unit : kUnits) {
    if (strcmp(name, unit.name) == 0) return unit.metres;
  }
  return -1;
}

int drcpFileIsFiltered(drcpFile* recipe, const char* name) {
  if (!recipe->filter || !name) return 0;
  const char* text = nullptr;
  if (dregNodeGetValue(recipe->filter, name, &text)) return text && text[0] == '0';
  if (recipe->addFilter) collect(recipe, recipe->filter, name, "1");
  return 0;
}

const char* drcpFileSplitName(drcpFile* recipe, const char* name) {
  if (!recipe->split || !name) return name;
  // A name can be a path. Then it is found as it stands in a file: "split/metal/steel" is the value
  // "steel" of the node "metal".
  dregNode* list = recipe->split;
  const char* last = name;
  if (const char* slash = strrchr(name, '/')) {
    const std::string parents(name, slash);
    list = dregNodeGetCreateChildFromName(list, parents.c_str(), recipe->addSplit);
    last = slash + 1;
  }
  const char* text = nullptr;
  if (!list) return name;
  if (dregNodeGetValue(list, last, &text)) return text && *text ? text : name;
  if (recipe->addSplit) collect(recipe, list, last, "");
  return name;
}

char* drcpFileRemoveExtension(drcpFile* recipe, const char* name) {
  char* copy = dpgStrdup(name);
  dregNode* patterns = drcpNodeFind(recipe->adapter, "rmext");
  for (int i = 0; copy; i++) {
    const char* pattern = drcpNodeText(patterns, ("r" + std::to_string(i)).c_str(), "");
    if (!*pattern) break;
    drcpMatch match;
    if (drcpPatternFind(recipe, pattern, copy, 0, &match) && match.begin > 0) {
      copy[match.begin] = '\0';
      break;
    }
  }
  return copy;
}
