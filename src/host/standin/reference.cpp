/*
 * Turns the text of a reference into a path, a type and an id, and checks it against what the
 * model holds so far. Each text passes through parse, which knows only the syntax, and then
 * isThere, which looks up the result. If either refuses it, the failure is reported under the key
 * that the text came from.
 */
#include "host/standin/reference.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <sstream>

namespace host {

namespace {

const struct {
  const char* word;
  int type;
} kKinds[] = {
    {"feature", ZEM_ITEM_FEATURE},
    {"face", ZEM_ITEM_SURFACE},
    {"edge", ZEM_ITEM_EDGE},
    {"curve", ZEM_ITEM_CURVE},
    {"quilt", ZEM_ITEM_QUILT},
    {"datum", ZEM_ITEM_DATUM},
    {"note", ZEM_ITEM_NOTE},
    {"dimension", ZEM_ITEM_DIMENSION},
    {"tolerance", ZEM_ITEM_GTOL},
    {"tag", ZEM_ITEM_SET_DATUM_TAG},
    {"symbol", ZEM_ITEM_SYMBOL_INSTANCE},
    {"finish", ZEM_ITEM_SURFACE_FINISH},
};

bool parse(const std::string& text, Reference* reference) {
  std::istringstream words(text);
  // A leading digit starts a path. In "40/7 face 12" the loop stores 40, takes the slash, stores 7
  // and stops at the blank. "40/" fails, since a number must follow each slash.
  if (isdigit(words.peek())) {
    do {
      int id;
      if (!(words >> id)) return false;
      reference->path.push_back(id);
    } while (words.peek() == '/' && words.get());
  }
  // A path may stand alone, but an empty text fails.
  std::string word;
  if (!(words >> word)) return !reference->path.empty();
  if (word == "solid") {
    reference->type = ZEM_ITEM_SOLID_GEOMETRY;
  } else {
    const auto kind = std::find_if(std::begin(kKinds), std::end(kKinds),
                                   [&](const auto& known) { return word == known.word; });
    if (kind == std::end(kKinds) || !(words >> reference->id)) return false;
    reference->type = kind->type;
  }
  // Anything left over makes the text invalid, as in "face 12 13".
  return !(words >> word);
}

bool isThere(const Reference& reference, const Model& model) {
  if (!reference.path.empty()) {
    // For "40/7 face 12", only 40 is looked up, and it must be a component.
    const Feature* feature = model.findFeature(reference.path[0]);
    return feature && feature->component;
  }
  return reference.type == ZEM_ITEM_SOLID_GEOMETRY || model.findItem(reference.type, reference.id);
}

}  // namespace

Reference readReference(const std::string& text, const JsonObject& json, const char* key,
                        const Model& model) {
  // A path alone keeps this type and id, while "solid" replaces just the type.
  Reference reference = {{}, ZEM_ITEM_COMPONENT_PATH, -1};
  if (!parse(text, &reference) || !isThere(reference, model)) {
    json.fail(key, "names what isn't there: " + text);
  }
  if (reference.path.size() > std::size(ZemAsmcomppath().ids)) {
    json.fail(key, "is too long: " + text);
  }
  return reference;
}

std::vector<Reference> readReferences(JsonObject& json, const char* key, const Model& model) {
  std::vector<Reference> references;
  for (const std::string& text : json.get<std::vector<std::string>>(key, {})) {
    references.push_back(readReference(text, json, key, model));
  }
  return references;
}

}  // namespace host
