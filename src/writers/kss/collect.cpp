// What has to be known before the first byte is written: repeated texts, appearances in use, and
// which properties sections there are.
#include <algorithm>
#include <cmath>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/attribute_group.h"
#include "structure/dvf/file.h"
#include "structure/dvf/overrides.h"
#include "structure/dvf/source.h"
#include "writers/kss/context.h"

namespace kss {
namespace {

// Marks an appearance that isn't in the list yet. The last one in the list links to null.
dappAppearance unlisted;

void OfferSystem(Context* context, const char* text) {
  if (!context->output.xml) context->output.symbols.Offer(dpgStringSystemToUtf8(text));
}

void OfferDapi(Context* context, const char* text) {
  if (!context->output.xml) context->output.symbols.Offer(dpgStringDapiToUtf8(text));
}

void AddAppearance(Context* context, dappAppearance* appearance) {
  if (!appearance || appearance->writerNext != &unlisted) return;
  appearance->writerNext = context->appearances;
  context->appearances = appearance;
}

void AddKey(Context* context, const PropertiesKey& key) {
  const auto same = [&](const Section& section) {
    return section.type == SECTION_PROPERTIES && section.key == key;
  };
  if (std::none_of(context->sections.begin(), context->sections.end(), same)) {
    context->sections.push_back({SECTION_PROPERTIES, key});
  }
}

void AddAttributes(Context* context, const dpgAttrList& attributes, const PropertiesKey& key) {
  bool any = false;
  for (int32_t i = 0; i < attributes.count; i++) {
    const dpgAttrEntry* entry = attributes.entries[i];
    if (!*entry->key->name || entry->count == 0) continue;
    OfferSystem(context, entry->key->name);
    OfferSystem(context, entry->values[entry->count - 1]);
    any = true;
  }
  if (any) AddKey(context, key);
}

void AddGroups(Context* context, const dvfAssembly* node) {
  for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
    AddAttributes(context, group->attributes, KeyOf(*context, group));
  }
}

void AddAllAttributes(Context* context, const dvfAssembly* node) {
  AddAttributes(context, node->attributes, std::nullopt);
  AddGroups(context, node);
}

void AddGeneratedProperties(Context* context, const dvfAssembly* node) {
  if (WantsSourceProperties(node)) {
    OfferSystem(context, "Source_file_name");
    OfferDapi(context, dpgFileNameSkipPath(node->source->path));
    if (node->source->part) {
      OfferSystem(context, "Source_part_name");
      OfferDapi(context, node->source->part);
    }
    if (node->source->form) {
      OfferSystem(context, "Source_form_name");
      OfferDapi(context, node->source->form);
    }
    AddKey(context, std::nullopt);
  } else if (WantsAdapterProperties(*context, node)) {
    AddKey(context, std::nullopt);
  }
}

void AddChild(Context* context, const dvfAssembly* child) {
  if (!(child->appearanceFlags & DVF_APPEARANCE_IGNORED)) {
    AddAppearance(context, child->appearance);
  }
  if (child->instanceOf) AddAllAttributes(context, child);
  if (context->mode < 8) return;
  const dvfFaceOverride* face = dvfAssemblyDetailsGet(child).faceOverrides;
  for (; face; face = face->next) AddAppearance(context, face->appearance);
}

bool CollectNode(Context* context, const dvfAssembly* node) {
  for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (!child->instanceOf && !CollectNode(context, child)) return false;
  }
  if (IsLibrary(node)) return true;
  if (!node->name) {
    dpgError(11193, 1, "Cannot save nameless component\n");
    return false;
  }
  OfferSystem(context, node->name);
  AddAttributes(context, node->attributes, std::nullopt);
  AddGeneratedProperties(context, node);
  AddGroups(context, node);

  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(node);
  if (context->mode >= 5) {
    for (const dvfComponentOverride* o = details.componentOverrides; o; o = o->next) {
      AddAppearance(context, o->appearance);
      OfferSystem(context, o->path);
      for (int32_t i = 0; i < o->faceIds.count; i++) OfferSystem(context, o->faceIds.strings[i]);
    }
  }
  if (context->mode >= 6) AddAppearance(context, details.defaultAppearance);
  for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    AddChild(context, child);
  }
  return true;
}

template <size_t N>
bool Equal(const float (&a)[N], const float (&b)[N]) {
  return std::equal(a, a + N, b);
}

// What differs from the defaults. A diffuse colour that follows from the ambient one isn't written.
void AddMaterial(Element* element, const dappMaterial& material) {
  constexpr float kAmbient[3] = {1, 1, 1};
  constexpr float kDiffuse[3] = {0.85f, 0.85f, 0.85f};
  constexpr float kEmissive[3] = {0, 0, 0};
  constexpr float kSpecularity[4] = {0.8f, 0.8f, 0.8f, 32};

  bool follows = true;
  for (int i = 0; i < 3; i++) {
    follows = follows && std::abs(material.diffuse[i] - 0.85f * material.ambient[i]) < 0.0001f;
  }
  const bool ambient = !Equal(material.ambient, kAmbient);
  const bool diffuse = !Equal(material.diffuse, kDiffuse);
  if (ambient && diffuse && follows) {
    element->Floats(1, "base_color", material.ambient);
  } else {
    if (ambient) element->Floats(2, "ambient_color", material.ambient);
    if (diffuse && !follows) element->Floats(4, "diffuse_color", material.diffuse);
  }
  if (!Equal(material.emissive, kEmissive)) element->Floats(8, "emissive_color", material.emissive);
  const float specularity[4] = {material.specular[0], material.specular[1], material.specular[2],
                                material.shininess};
  if (!Equal(specularity, kSpecularity)) element->Floats(16, "specularity", specularity);
  if (material.opacity != 1) element->Floats(32, "opacity", {&material.opacity, 1});
}

}  // namespace

bool WantsSourceProperties(const dvfAssembly* node) {
  return node->source && node->source->path &&
         !dpgAttrListGetValue(&node->attributes, "Source_file_name");
}

bool WantsAdapterProperties(const Context& context, const dvfAssembly* node) {
  return node == context.file->rootDefinition &&
         !dpgAttrListGetValue(&node->attributes, "Adapter_name");
}

bool dvfEd2Collect(Context* context) {
  dappAppearance* first = context->file->appearances->appearances.first;
  for (dappAppearance* a = first; a; a = a->next) a->writerNext = &unlisted;
  for (const dvfAssembly* node = context->file->libraries; node; node = node->nextSibling) {
    if (!CollectNode(context, node)) return false;
  }
  // Whatever isn't in the list is referred to as number 0.
  for (dappAppearance* a = first; a; a = a->next) {
    if (a->writerNext == &unlisted) a->writerIndex = 0;
  }

  std::vector<Section>& sections = context->sections;
  sections.insert(sections.begin(), {SECTION_STRUCTURE, std::nullopt});
  if (!context->output.symbols.List().empty()) {
    sections.insert(sections.begin(), {SECTION_SYMBOLS, std::nullopt});
  }
  return true;
}

bool WriteSymbols(Context* context) {
  const char* name = context->outputName.c_str();
  if (!StartSection(context)) {
    dpgError(1, 1, "Failed to start writing of [%s] symbol section\n", name);
    return false;
  }
  const Symbols& symbols = context->output.symbols;
  Element element(&context->output, kSymbols);
  element.Integer(0, "count", static_cast<uint32_t>(symbols.List().size()));
  for (const std::string* text : symbols.List()) element.SymbolDefinition(*text);
  if (element.Write()) return true;
  dpgError(1, 1, "Failed to write start of [%s] symbols section\n", name);
  return false;
}

bool WriteAppearanceTable(Context* context) {
  if (!context->appearances) return true;
  Output* output = &context->output;
  bool good = Element(output, kAppearanceTable).Write(true);
  int32_t index = 0;
  for (dappAppearance* appearance = context->appearances; appearance && good;) {
    dappAppearance* next = appearance->writerNext;
    appearance->writerIndex = index++;
    Element element(output, kAppearance);
    if (appearance->material) AddMaterial(&element, *appearance->material);
    good = element.Write();
    appearance = next;
  }
  if (good && End(output, kAppearanceTable)) return true;
  dpgError(11205, 1, "Failed to write appearance table of [%s]\n", context->outputName.c_str());
  return false;
}

}  // namespace kss
