// Reads section 0: what the other sections refer to by number, and what belongs to the shape as a
// whole.
#include <algorithm>
#include <unordered_set>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"
#include "geometry/dgl/edge_style.h"
#include "platform/plat/text.h"
#include "readers/ol/context.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/records/markup.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

// The numbers come from the file, so callers check them here before they index a list. The
// comparison is signed: -1, which stands for "none" in many records, is simply out of range. A
// list of 3 entries accepts 0 to 2.
template <class T>
bool has(const std::vector<T>& list, int64_t number) {
  return number >= 0 && number < static_cast<int64_t>(list.size());
}

// ---- Appearances and line styles

void readMaterial(Reader* reader) {
  // Appends one entry to `reader->materials` for each record that can be read. The position in
  // that list is the number by which readAppearance() finds the material, so the order of the file
  // must be kept.
  MaterialRecord record;
  if (!reader->input.read(&record)) return;
  dappMaterial* material = dappMaterialCreate();
  std::copy(record.ambient.begin(), record.ambient.end(), material->ambient);
  std::copy(record.diffuse.begin(), record.diffuse.end(), material->diffuse);
  std::copy(record.specular.begin(), record.specular.end(), material->specular);
  std::copy(record.emissive.begin(), record.emissive.end(), material->emissive);
  material->shininess = record.shininess;
  material->opacity = record.opacity;
  // Stores what dappFileKeep() returns rather than `material` itself; later records must refer to
  // the object that the file keeps.
  reader->materials.push_back(dappFileKeep(reader->file->appearances, material));
}

// Returns the name of a file, which has the same bytes as on the disk. Earlier writers converted it
// to the language's character set, like texts.
const char* shareFileName(const Reader* reader, const Text& name) {
  // A name that is valid UTF-8 is shared byte for byte. Only other names go through the conversion
  // in shareText(), which also returns null for a missing name.
  return name && plat::IsUtf8(*name) ? dpgStringShare(name->c_str()) : shareText(reader, name);
}

void readTexture(Reader* reader) {
  TextureRecord record;
  if (!reader->input.read(&record)) return;
  dappTexture* texture = dappTextureCreate();
  const char* image = shareFileName(reader, record.imageMap);
  if (image) image = dpgFileNameSkipPath(image);  // the path was relative to the shape's folder
  if (image && *image) {
    dappTextureSetName(texture, image);
    dvfFileAddCopyFile(reader->file, image);
  }
  const char* detail = shareFileName(reader, record.detailMap);
  if (detail && *detail) dappTextureSetFileName(texture, detail);
  if (record.matrix) std::copy(record.matrix->begin(), record.matrix->end(), texture->matrix);
  texture->minify = record.minify;
  texture->magnify = record.magnify;
  texture->clampU = record.clampU;
  texture->clampV = record.clampV;
  // The texture is added even if it has no image, because leaving it out would shift the numbers
  // of all textures after it.
  reader->textures.push_back(dappFileKeep(reader->file->appearances, texture));
}

// Returns the material or texture with this index, or null for -1. When the index is too large,
// prints a warning and returns null.
template <class T>
T* partAt(const std::vector<T*>& list, int32_t number, const char* kind) {
  if (has(list, number)) return list[number];
  if (number >= 0) dpgWarning(1, "Appearance %s index (%d) too high - ignored\n", kind, number);
  return nullptr;
}

void readAppearance(Reader* reader) {
  AppearanceRecord record;
  if (!reader->input.read(&record)) return;
  dappAppearance* appearance = dappAppearanceCreate();
  // Setting the numbers to -1 before the lookups below makes partAt() return null without a
  // warning. The material isn't affected.
  if (reader->file->optionFlags & DVF_OPTION_IGNORE_TEXTURES) {
    record.diffuseTexture = record.opacityTexture = -1;
    record.environmentTexture = record.bumpTexture = -1;
  }
  const auto& textures = reader->textures;
  appearance->material = partAt(reader->materials, record.material, "material");
  appearance->diffuseTexture = partAt(textures, record.diffuseTexture, "diffuse texture");
  appearance->flag = record.diffuseModulate;
  appearance->opacityTexture = partAt(textures, record.opacityTexture, "opacity texture");
  appearance->environmentTexture =
      partAt(textures, record.environmentTexture, "environment texture");
  appearance->bumpTexture = partAt(textures, record.bumpTexture, "bump texture");
  const char* name = shareText(reader, record.name);
  if (name && *name) {
    dappAppearanceSetName(appearance, name);
  } else {
    dappAppearanceSetDefaultName(appearance);
  }
  // The position in this list is the number that appearanceAt() looks up for faces and curve
  // lists.
  reader->appearances.push_back(dappFileKeep(reader->file->appearances, appearance));
}

// Reads a line style into the file's list of styles and notes it in `reader->lineStyles`, where
// readLineStyleRef() finds it by its position.
void readLineStyle(Reader* reader) {
  LineStyleRecord record;
  if (!reader->input.read(&record)) return;
  dglEdgeLineStyle* style = dglEdgeLineStyleCreate(record.type, record.pattern.data(),
                                                   static_cast<int32_t>(record.pattern.size()));
  if (style) {
    style->flags = record.flags;
    style->thickness = record.thickness;
    style->startOffset = record.startOffset;
    style->endOffset = record.endOffset;
    style->startStyle = record.startStyle;
    style->endStyle = record.endStyle;
    style->opacity = record.opacity;
    dvfFile* file = reader->file;
    if (!file->edgeStyles) file->edgeStyles = dglEdgeLineStyleListCreate();
    // The list can return another style than the one passed in. The new one is then deleted, and
    // `style` is set to the kept one, so that `lineStyles` never holds the deleted pointer.
    dglEdgeLineStyle* kept = dglEdgeLineStyleListAdd(file->edgeStyles, style);
    if (kept != style) dglEdgeLineStyleDelete(style);
    style = kept;
  }
  // A style that couldn't be created is added as null, to keep the numbers of the later ones
  // right. readLineStyleRef() then returns null for it.
  reader->lineStyles.push_back(style);
}

// ---- Attributes

void readAttributeDef(Reader* reader) {
  // Other records refer to an attribute by its position in `reader->attributes`, and to a value by
  // its position in `values`. So duplicates are kept, and a missing text becomes an empty string
  // instead of being dropped.
  AttributeRecord record;
  if (!reader->input.read(&record)) return;
  const char* name = shareText(reader, record.name);
  Attribute attribute{dpgAttrKeyFromName(name ? name : "", true), {}};
  for (const Text& value : record.values) {
    const char* text = shareText(reader, value);
    attribute.values.push_back(text ? text : dpgStringShare(""));
  }
  reader->attributes.push_back(std::move(attribute));
}

// Applies the visibility of layers to the list of hidden names. `visible` has one entry for each
// of the first values of `layers` and mustn't be longer than that list; readAttributeVisibility()
// checks this. Names are compared by pointer, which relies on equal texts being the same shared
// string.
void showLayers(Reader* reader, const Attribute& layers, const std::vector<uint8_t>& visible) {
  std::vector<const char*>* names = &reader->file->hiddenNames;
  const bool areOfNode = reader->file->optionFlags & DVF_OPTION_NODE_LAYERS;
  // With this option, the node has its own list, made when first needed. Names are only ever added
  // to it here. In the list of the file, a visible layer also removes its name.
  if (areOfNode) {
    auto& own = dvfAssemblyDetailsMake(reader->node)->hiddenLayers;
    if (!own) own.emplace();
    names = &*own;
  }
  // The set answers quickly whether a name is hidden, while the vector keeps the order. Both must
  // be updated together when a name is added.
  std::unordered_set<const char*> hidden(names->begin(), names->end());
  bool isAnyShown = false;
  for (size_t i = 0; i < visible.size(); i++) {
    const char* name = layers.values[i];
    if (visible[i]) {
      isAnyShown |= !areOfNode && hidden.erase(name) > 0;
    } else if (hidden.insert(name).second) {
      names->push_back(name);
    }
  }
  // What is left in `hidden` are the names to keep. For example, if A and B were hidden and B is
  // now visible, `hidden` holds only A: erasing A gives 1, so it stays, and erasing B gives 0, so
  // it goes. As each hit also leaves the set, a second A in the list would be removed too.
  if (isAnyShown) std::erase_if(*names, [&](const char* name) { return hidden.erase(name) == 0; });
}

void readAttributeVisibility(Reader* reader) {
  AttributeVisibilityRecord record;
  if (!reader->input.read(&record)) return;
  // More flags than values would make showLayers() read past the end of `values`, so such a file
  // is refused. Fewer flags are fine: the remaining layers stay as they are.
  if (!has(reader->attributes, record.attribute) ||
      record.visible.size() > reader->attributes[record.attribute].values.size()) {
    reader->input.refuse();
    return;
  }
  const Attribute& attribute = reader->attributes[record.attribute];
  // Visibility has an effect for layers only. The record of another attribute is read, checked and
  // then ignored.
  if (attribute.key != dpgLayerKey) return;
  showLayers(reader, attribute, record.visible);
}

void readAttributeRule(Reader* reader) {
  AttributeRuleRecord record;
  if (!reader->input.read(&record)) return;
  if (has(reader->attributes, record.attribute)) {
    // There is one rule for the whole file, so a later record replaces the rule of an earlier one.
    reader->file->layerRule = record.rule;
  } else {
    reader->input.refuse();
  }
}

// ---- The shape

void readCopyright(Reader* reader) {
  CopyrightRecord record;
  if (!reader->input.read(&record)) return;
  const char* text = shareText(reader, record.notice);
  // The same notice is added to a shape only once, and a record without text adds none.
  if (!text || dvfShapeFindCopyright(reader->shape, text)) return;
  dvfCopyright* notice = dvfCopyrightCreate();
  dvfCopyrightSetText(notice, text);
  dvfShapeAddCopyright(reader->shape, notice);
}

void readSymbols(Reader* reader) {
  SymbolsRecord record;
  if (!reader->input.read(&record)) return;
  // A new table replaces the previous one instead of extending it. Missing texts become empty
  // strings, so that each symbol keeps its position.
  reader->input.symbols.clear();
  for (Text& text : record.texts) reader->input.symbols.push_back(std::move(text).value_or(""));
}

// Reads a feature (a step in the construction of the model) and the features below it. `parent` is
// null for a feature of the shape itself. `depth` is the number of features above this one; a file
// with too many is refused.
void readFeature(Reader* reader, dvfFeature* parent, int depth) {
  constexpr int kDeepest = 200;
  Input& input = reader->input;
  FeatureRecord record;
  if (!input.read(&record)) return;
  // A feature of the shape has depth 0, so depth 200 is still read and 201 is refused. The limit
  // bounds the recursion, whose depth is otherwise set by the file alone.
  if (depth > kDeepest) {
    input.refuse();
    return;
  }
  dvfFeature* feature = dvfFeatureCreate();
  feature->marker = record.type;
  const char* id = shareText(reader, record.id);
  const char* name = shareText(reader, record.name);
  if (id && *id) dvfFeatureSetId(feature, id);
  if (name && *name) dvfFeatureSetName(feature, name);
  // The feature is linked into the tree before its contents are read, so it already has its place
  // there if a feature below it is refused.
  if (parent) {
    dvfFeatureAddChild(parent, feature);
  } else {
    dvfContainerAddFeature(reader->shape, feature);
  }
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &feature->attributes);
    } else if (input.tag() == Tag::feature) {
      readFeature(reader, feature, depth + 1);
    } else {
      input.skipUnexpected();
    }
  }
}

void readMassProperty(Reader* reader) {
  MassPropertyRecord record;
  // Two tags, massProperty and massPropertyDouble, share this type of record. The record must know
  // which one it is before it is read.
  record.tag = reader->input.tag();
  if (!reader->input.read(&record)) return;
  dvfMassProperties* mass = &reader->shape->massProperties;
  const char* material = shareText(reader, record.materialName);
  if (material && *material) dvfContainerSetName(&mass->materialName, material);
  // Copies a value only if the record has it, and sets its bit in `valid`. A missing value leaves
  // both the field and the bit alone, so a later record can add to an earlier one without clearing
  // it.
  const auto take = [mass](const std::optional<double>& value, uint8_t flag, double* field) {
    if (!value) return;
    mass->valid |= flag;
    *field = *value;
  };
  take(record.area, DVF_MASS_AREA, &mass->area);
  take(record.volume, DVF_MASS_VOLUME, &mass->volume);
  take(record.mass, DVF_MASS_MASS, &mass->mass);
  take(record.density, DVF_MASS_DENSITY, &mass->density);
  if (record.centre) {
    mass->valid |= DVF_MASS_CENTRE;
    std::copy(record.centre->begin(), record.centre->end(), mass->centre);
  }
  if (record.inertia) {
    mass->valid |= DVF_MASS_INERTIA;
    std::copy(record.inertia->begin(), record.inertia->end(), mass->inertia);
  }
}

void readShapeTolerances(Reader* reader) {
  TolerancesRecord record;
  // Without any flag there is nothing to store, so the function returns before it asks for the
  // details of the node.
  if (!reader->input.read(&record) || !record.flags) return;
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(reader->node);
  if (record.flags & TolerancesRecord::MODEL) details->tolerance = record.model;
  if (record.flags & TolerancesRecord::EDGE_LENGTH) details->maxEdgeLength = record.edgeLength;
  if (record.flags & TolerancesRecord::EDGE_ANGLE) details->maxEdgeAngle = record.edgeAngle;
  if (record.flags & TolerancesRecord::CHORD_HEIGHT) details->maxChordHeight = record.chordHeight;
}

void readBody(Reader* reader) {
  Input& input = reader->input;
  BodyRecord record;
  if (!input.read(&record)) return;
  dvfBody* body = dvfBodyCreate();
  dvfShapeAddBody(reader->shape, body);
  body->kind = record.type;
  if (record.matrix) std::copy(record.matrix->begin(), record.matrix->end(), body->transform);
  // The regions themselves are made by readRegion(), from another section. Here only pairs of body
  // and number are noted, to be connected later.
  for (const int32_t region : record.regions) reader->uses.regions.push_back({body, region});
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &body->attributes);
    } else if (input.tag() == Tag::polyform) {
      // When the file has separate texture coordinates, findBodyTexture() counts its calls to form
      // the name: the first mesh is "!#P0", the next "!#P1". So it must be called exactly once for
      // each mesh, even if the mesh then can't be read.
      dvfTextureMesh* texture = findBodyTexture(reader, &body->attributes);
      if (dotLodSet* meshes = readPolyform(reader, texture)) dvfBodySetLodSet(body, meshes);
    } else {
      input.skipUnexpected();
    }
  }
}

}  // namespace

void readTables(Reader* reader) {
  constexpr uint32_t kAnnotations =
      DVF_OUTPUT_ANNOT_PLANAR | DVF_OUTPUT_ANNOT_FLOAT | DVF_OUTPUT_ANNOT_SCREEN;
  Input& input = reader->input;
  // In light mode these records are skipped, so their lists stay empty. appearanceAt() allows for
  // that and returns null without a warning.
  const auto unlessLight = [reader](void (*read)(Reader*)) {
    reader->light ? reader->input.skip() : read(reader);
  };
  // Records are handled in the order of the file, and each one is checked against what was read
  // before it. So materials and textures must come before the appearances that use them, and an
  // attribute before its visibility or rule.
  while (input.next() != Tag::end) {
    switch (input.tag()) {
      case Tag::attribute:
        readAttributeDef(reader);
        break;
      case Tag::attributeVisibility:
        readAttributeVisibility(reader);
        break;
      case Tag::attributeRule:
        readAttributeRule(reader);
        break;
      case Tag::material:
        unlessLight(readMaterial);
        break;
      case Tag::texture:
        unlessLight(readTexture);
        break;
      case Tag::appearance:
        unlessLight(readAppearance);
        break;
      case Tag::copyright:
        unlessLight(readCopyright);
        break;
      case Tag::edgelinestyle:
        readLineStyle(reader);
        break;
      case Tag::feature:
        // Features are only read if at least one kind of annotation is wanted.
        wants(reader, kAnnotations) ? readFeature(reader, nullptr, 0) : input.skip();
        break;
      case Tag::symbols:
        readSymbols(reader);
        break;
      case Tag::massProperty:
      case Tag::massPropertyDouble:
        readMassProperty(reader);
        break;
      case Tag::shapeTolerances:
        readShapeTolerances(reader);
        break;
      case Tag::body:
        readBody(reader);
        break;
      default:
        input.skipUnexpected();
    }
  }
}

// ---- What records of all sections have within them

const char* shareText(const Reader* reader, const Text& text) {
  // A missing text gives null and an empty one an empty string, so each caller decides whether the
  // two differ.
  if (!text) return nullptr;
  constexpr int kFirstUtf8 = 8;  // earlier versions use the language's character set
  // Version 7, for example, takes the character set of the language, and version 8 takes UTF-8.
  const int32_t set = reader->version >= kFirstUtf8 ? +DPG_CHARSET_UTF8 : dpgLanguageCharSetGet();
  return dpgStringShare(dpgStringConvert(dpgCharSetGetSystem(), set, text->c_str()));
}

dappAppearance* appearanceAt(const Reader* reader, int32_t number, const char* user) {
  // This must come before the range check: in light mode no appearances are loaded, so each valid
  // number would be reported as too high.
  if (number < 0 || reader->light) return nullptr;
  if (has(reader->appearances, number)) return reader->appearances[number];
  dpgWarning(1, "%s appearance index (%d) too high - ignored\n", user, number);
  return nullptr;
}

void readAttributeUse(Reader* reader, dpgAttrList* attributes) {
  AttributeUseRecord record;
  if (!reader->input.read(&record)) return;
  // An unknown attribute makes the file invalid, whereas an unknown value, below, is only left out
  // with a warning.
  if (!has(reader->attributes, record.attribute)) {
    reader->input.refuse();
    return;
  }
  const Attribute& attribute = reader->attributes[record.attribute];
  std::vector<const char*> values;
  std::unordered_set<const char*> known;
  // Collects the values in the order of the record, without repeats. For example, the numbers 2,
  // 0, 2 give the values 2 and 0. Two numbers with the same text count as a repeat too, since the
  // shared pointers are compared.
  for (const int32_t value : record.values) {
    if (!has(attribute.values, value)) {
      dpgWarning(1, "Attribute [%s] has no value %d - ignored\n", attribute.key->name, value);
    } else if (known.insert(attribute.values[value]).second) {
      values.push_back(attribute.values[value]);
    }
  }
  // Called for its effect only; the result isn't used. If no value was good, the attribute is
  // still set below, with a count of 0.
  dpgAttrListGetEntry(attributes, attribute.key, DPG_ATTR_RESET);
  dpgAttrListSetValues(attributes, attribute.key, static_cast<int32_t>(values.size()),
                       values.data());
}

void readProperty(Reader* reader, dpgValueNode** properties) {
  PropertyRecord record;
  if (!reader->input.read(&record)) return;
  const char* name = shareText(reader, record.name.text);
  if (!name) name = "";
  dpgValue* value = nullptr;
  switch (record.type) {
    case PropertyRecord::TEXT: {
      const char* text = shareText(reader, record.text.text);
      value = dpgValueCreateString(text ? text : "");
      break;
    }
    case PropertyRecord::FLOAT:
      value = dpgValueCreateFloat(static_cast<float>(record.number));
      break;
    case PropertyRecord::DOUBLE:
      value = dpgValueCreateDouble(record.number);
      break;
    case PropertyRecord::BYTE:
      value = dpgValueCreateByte(static_cast<uint8_t>(record.number));
      break;
    case PropertyRecord::SHORT:
      // The step through int16_t keeps negative numbers: -1 becomes 65535, which has the same 16
      // bits. Converting a negative floating-point number directly to an unsigned type has no
      // defined result.
      value = dpgValueCreateShort(static_cast<uint16_t>(static_cast<int16_t>(record.number)));
      break;
    case PropertyRecord::INTEGER:
      value = dpgValueCreateInteger(static_cast<int32_t>(record.number));
      break;
    case PropertyRecord::BOOLEAN:
      value = dpgValueCreateBoolean(record.number != 0);
      break;
    default:
      dpgWarning(1, "Unknown Property Value type for [%s] = %d \n", name, record.type);
      // Returns before anything is added to the list, as there is no value to go with the name.
      reader->input.refuse();
      return;
  }
  // `properties` is the address of the head of the list, as the list can still be empty (null),
  // like the one in a new MarkupParts.
  dpgValueListSet(properties, name, value);
}

// Returns null if the record can't be read, if its number is out of range, or if that style
// couldn't be created. None of these prints a warning here.
dglEdgeLineStyle* readLineStyleRef(Reader* reader) {
  LineStyleUseRecord record;
  const bool good = reader->input.read(&record) && has(reader->lineStyles, record.style);
  return good ? reader->lineStyles[record.style] : nullptr;
}

}  // namespace ol
