// Collects what must be known before the first byte is written: the repeated texts, the appearances
// in use, and the properties sections.
#include <algorithm>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/source.h"
#include "writers/kss/context.h"
#include "writers/shared/plain_colour.h"

namespace kss {
namespace {

// Texts are only gathered for binary output. With XML nothing is offered here, and dvfEd2Collect
// leaves out the symbols section if the list stays empty.
void offerSystem(Context* context, const char* text) {
  if (!context->output.xml) context->output.symbols.offer(dpgStringSystemToUtf8(text));
}

void offerDapi(Context* context, const char* text) {
  if (!context->output.xml) context->output.symbols.offer(dpgStringDapiToUtf8(text));
}

// Appearances that belong to another owner than this file's own collection are skipped, as is
// null.
void addAppearance(Context* context, const dappAppearance* appearance) {
  if (appearance && appearance->owner == context->file->appearances) {
    context->appearances.add(appearance);
  }
}

// Adds a properties section at the first use of its key. Later uses change nothing, so the
// sections are in the order of first use, and nodes with the same key share one section.
void addKey(Context* context, const PropertiesKey& key) {
  const bool isNew = context->properties.try_emplace(key).second;
  if (isNew) context->sections.push_back({SECTION_PROPERTIES, key});
}

void addAttributes(Context* context, const dpgAttrList& attributes, const PropertiesKey& key) {
  bool any = false;
  for (int32_t i = 0; i < attributes.count; i++) {
    const dpgAttrEntry* entry = attributes.entries[i];
    // Entries without a name or a value are skipped, and if there are no others, no section is
    // requested.
    if (!*entry->key->name || entry->count == 0) continue;
    offerSystem(context, entry->key->name);
    // If a key has several values, the last one counts: of "3" and "5", only "5" is offered.
    offerSystem(context, entry->values[entry->count - 1]);
    any = true;
  }
  if (any) addKey(context, key);
}

void addGroups(Context* context, const dvfAssembly* node) {
  for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
    addAttributes(context, group->attributes, keyOf(*context, group));
  }
}

void addAllAttributes(Context* context, const dvfAssembly* node) {
  addAttributes(context, node->attributes, std::nullopt);
  addGroups(context, node);
}

// Requests the shared section (the key without a value) even if the node has no attributes of its
// own, since the generated properties need a place. One branch is enough for that, as both add the
// same key.
void addGeneratedProperties(Context* context, const dvfAssembly* node) {
  if (wantsSourceProperties(node)) {
    offerSystem(context, "Source_file_name");
    offerDapi(context, dpgFileNameSkipPath(node->source->path));
    if (node->source->part) {
      offerSystem(context, "Source_part_name");
      offerDapi(context, node->source->part);
    }
    if (node->source->form) {
      offerSystem(context, "Source_form_name");
      offerDapi(context, node->source->form);
    }
    addKey(context, std::nullopt);
  } else if (wantsAdapterProperties(*context, node)) {
    addKey(context, std::nullopt);
  }
}

void addChild(Context* context, const dvfAssembly* child) {
  if (!(child->appearanceFlags & DVF_APPEARANCE_IGNORED)) {
    addAppearance(context, child->appearance);
  }
  // The attributes of an instance are separate from those of the component it refers to, which
  // collectNode gathers.
  if (child->instanceOf) addAllAttributes(context, child);
  if (context->mode < MODE_V3D) return;
  const dvfFaceOverride* face = dvfAssemblyDetailsGet(child).faceOverrides;
  for (; face; face = face->next) addAppearance(context, face->appearance);
}

// Visits components below the node first, so their texts, appearances and sections are added
// before those of the node itself. Returns false after the first error, which ends the whole
// collection.
bool collectNode(Context* context, const dvfAssembly* node) {
  for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (isComponent(child) && !collectNode(context, child)) return false;
  }
  // A library adds nothing of its own, but the components in it have been collected by now.
  if (isLibrary(node)) return true;
  if (!node->name) {
    dpgError(11193, 1, "Cannot save nameless component\n");
    return false;
  }
  offerSystem(context, node->name);
  // addAllAttributes can't be used here, because the generated properties go between the node's
  // own attributes and its groups. This order determines the order of texts and sections.
  addAttributes(context, node->attributes, std::nullopt);
  addGeneratedProperties(context, node);
  addGroups(context, node);

  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(node);
  // Modes are compared by order, so a later mode also collects what the earlier ones do.
  if (context->mode >= MODE_V3A) {
    for (const dvfComponentOverride* o = details.componentOverrides; o; o = o->next) {
      addAppearance(context, o->appearance);
      offerSystem(context, o->path);
      for (int32_t i = 0; i < o->faceIds.count; i++) offerSystem(context, o->faceIds.strings[i]);
    }
  }
  if (context->mode >= MODE_V3B) addAppearance(context, details.defaultAppearance);
  // The children of a collapsed node are left out here, though components among them were already
  // visited by the first loop.
  const dvfAssembly* first = isCollapsed(node) ? nullptr : node->firstChild;
  for (const dvfAssembly* child = first; child; child = child->nextSibling) {
    addChild(context, child);
  }
  return true;
}

template <size_t N>
bool equal(const float (&a)[N], const float (&b)[N]) {
  return std::equal(a, a + N, b);
}

// Adds those colours of a material to the element that differ from the defaults. The diffuse colour
// is also left out if it is 0.85 times the ambient one, since readers then compute it.
void addMaterial(Element* element, const dappMaterial& material) {
  constexpr float kAmbient[3] = {1, 1, 1};
  constexpr float kDiffuse[3] = {0.85f, 0.85f, 0.85f};
  constexpr float kEmissive[3] = {0, 0, 0};
  constexpr float kSpecularity[4] = {0.8f, 0.8f, 0.8f, 32};

  // An ambient colour of 1,0,0 with a diffuse one of 0.85,0,0 gives just a base_color. If the
  // diffuse colour were 0,0,1 instead, ambient_color and diffuse_color would both be written.
  const bool follows = writers::isPlainColour(material);
  const bool ambient = !equal(material.ambient, kAmbient);
  const bool diffuse = !equal(material.diffuse, kDiffuse);
  if (ambient && diffuse && follows) {
    element->floats(1, "base_color", material.ambient);
  } else {
    if (ambient) element->floats(2, "ambient_color", material.ambient);
    if (diffuse && !follows) element->floats(4, "diffuse_color", material.diffuse);
  }
  if (!equal(material.emissive, kEmissive)) element->floats(8, "emissive_color", material.emissive);
  const float specularity[4] = {material.specular[0], material.specular[1], material.specular[2],
                                material.shininess};
  // Specular colour and shininess form one field, so a change to either writes all four numbers:
  // shininess 64 with the default colour gives 0.8, 0.8, 0.8, 64.
  if (!equal(specularity, kSpecularity)) element->floats(16, "specularity", specularity);
  if (material.opacity != 1) element->floats(32, "opacity", {&material.opacity, 1});
}

}  // namespace

// An attribute of the same name on the node takes precedence, and then none of the source
// properties are generated.
bool wantsSourceProperties(const dvfAssembly* node) {
  return node->source && node->source->path &&
         !dpgAttrListGetValue(&node->attributes, "Source_file_name");
}

// Applies to the root definition alone, again unless the node already has the attribute.
bool wantsAdapterProperties(const Context& context, const dvfAssembly* node) {
  return node == context.file->rootDefinition &&
         !dpgAttrListGetValue(&node->attributes, "Adapter_name");
}

// Collects all libraries, then completes the list of sections. Both insertions are at the front,
// so the final order is symbols (if there are any), structure, properties. The symbols can be
// checked only after the nodes have been visited, since the visits supply the texts.
bool dvfEd2Collect(Context* context) {
  for (const dvfAssembly* node = context->file->libraries; node; node = node->nextSibling) {
    if (!collectNode(context, node)) return false;
  }
  std::vector<Section>& sections = context->sections;
  sections.insert(sections.begin(), {SECTION_STRUCTURE, std::nullopt});
  if (!context->output.symbols.list().empty()) {
    sections.insert(sections.begin(), {SECTION_SYMBOLS, std::nullopt});
  }
  return true;
}

bool writeSymbols(Context* context) {
  const char* name = context->outputName.c_str();
  if (!startSection(context)) {
    dpgError(1, 1, "Failed to start writing of [%s] symbol section\n", name);
    return false;
  }
  const Symbols& symbols = context->output.symbols;
  Element element(&context->output, kSymbols);
  // The count precedes the texts, so collection must be finished before this is called.
  element.integer(0, "count", static_cast<uint32_t>(symbols.list().size()));
  for (const std::string* text : symbols.list()) element.symbolDefinition(*text);
  if (element.write()) return true;
  dpgError(1, 1, "Failed to write start of [%s] symbols section\n", name);
  return false;
}

bool AppearanceTable::write(Output* output) const {
  bool good = Element(output, kAppearanceTable).write(true);
  // Writes the appearances in reverse: if A, B and C were added, the file has C, B, A. Code that
  // refers to an appearance by its place must count in the same direction. The loop stops at the
  // first failed write.
  for (auto last = list_.rbegin(); last != list_.rend() && good; last++) {
    Element element(output, kAppearance);
    // Without a material the element stays empty but is still written, so the places of the others
    // don't shift.
    if ((*last)->material) addMaterial(&element, *(*last)->material);
    good = element.write();
  }
  return good && end(output, kAppearanceTable);
}

bool writeAppearanceTable(Context* context) {
  // An empty table is left out entirely, which counts as success.
  if (context->appearances.isEmpty() || context->appearances.write(&context->output)) return true;
  dpgError(11205, 1, "Failed to write appearance table of [%s]\n", context->outputName.c_str());
  return false;
}

}  // namespace kss
