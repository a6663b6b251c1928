// Writes section 0: the tables to which the other sections refer by number, and the bodies.
#include <algorithm>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "mesh/dot/octree.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/dump.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/context.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

constexpr float kIdentity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// Compares bytes, not numbers, so a matrix with -0 in place of 0 doesn't count as the identity and
// is returned. An empty result stands for the identity.
std::optional<std::array<float, 16>> unlessIdentity(const float (&matrix)[16]) {
  if (memcmp(matrix, kIdentity, sizeof kIdentity) == 0) return std::nullopt;
  return std::to_array(matrix);
}

void writeCopyrights(Context* context) {
  for (const dvfCopyright* notice = context->shape->copyrights; notice; notice = notice->next) {
    if (notice->text) write(&context->output, CopyrightRecord{text(notice->text)});
  }
}

// The context isn't needed for a material, but PartTable calls recordOf with the same arguments
// for both kinds of parts.
MaterialRecord recordOf(const Context&, const dappMaterial& material) {
  return {.ambient = std::to_array(material.ambient),
          .diffuse = std::to_array(material.diffuse),
          .specular = std::to_array(material.specular),
          .shininess = material.shininess,
          .emissive = std::to_array(material.emissive),
          .opacity = material.opacity};
}

TextureRecord recordOf(const Context& context, const dappTexture& texture) {
  // Returns the path of a texture's picture relative to the shape file. Both kinds of files may
  // have folders of their own. Names of files keep the bytes that they have on the disk, whatever
  // the character set of the texts is.
  const auto pictureOf = [&context](const char* name) -> Text {
    if (!name) return std::nullopt;
    return dvfFileOutputReference(context.file, DVF_FOLDER_VIEWER, context.node->shapeFileName,
                                  DVF_FOLDER_TEXTURE, name);
  };
  return {.imageMap = pictureOf(texture.name),
          .detailMap = texture.fileName ? Text(texture.fileName) : std::nullopt,
          .matrix = unlessIdentity(texture.matrix),
          .minify = static_cast<uint8_t>(texture.minify),
          .magnify = static_cast<uint8_t>(texture.magnify),
          .clampU = texture.clampU,
          .clampV = texture.clampV};
}

// A table of materials or textures. placeOf returns the number of one, by which other records refer
// to it. When it is called for a material or texture for the first time, it also writes its record.
template <class Part>
class PartTable {
 public:
  explicit PartTable(Context* context) : context_(context) {}

  int32_t placeOf(const Part* part) {  // returns -1 for null
    if (!part) return -1;
    // The size is taken before the insertion, so numbers count up from 0 without gaps: two
    // materials get 0 and 1, and asking for the first again returns 0 and writes nothing. Parts
    // are told apart by address, so equal materials at two addresses get two records.
    const auto [place, isNew] = places_.emplace(part, static_cast<int32_t>(places_.size()));
    if (isNew) write(&context_->output, recordOf(*context_, *part), place->second);
    return place->second;
  }

 private:
  Context* context_;
  std::unordered_map<const Part*, int32_t> places_;
};

// Puts the collected appearances into their final order, stores their numbers in
// context->appearances and writes their records. The numbers that the map had before are
// overwritten without being read.
void writeAppearances(Context* context) {
  std::vector<const dappAppearance*> used;
  for (const auto& [appearance, place] : context->appearances) used.push_back(appearance);
  // The first appearance goes before all others, whatever its order is; the rest follow by rising
  // order. With orders 5, 2 and 9, where 9 belongs to the first appearance, the result is 9, 2, 5.
  // The test a != b makes the comparison of the first appearance with itself false, as std::sort
  // requires.
  std::sort(used.begin(), used.end(), [&](const dappAppearance* a, const dappAppearance* b) {
    if (a == context->firstAppearance || b == context->firstAppearance) {
      return a == context->firstAppearance && a != b;
    }
    return a->order < b->order;
  });
  Output* output = &context->output;
  PartTable<dappMaterial> materials(context);
  PartTable<dappTexture> textures(context);
  for (size_t i = 0; i < used.size(); i++) {
    const dappAppearance* appearance = used[i];
    const auto place = static_cast<int32_t>(i);
    context->appearances[appearance] = place;
    AppearanceRecord record;
    record.name = text(appearance->name);
    // placeOf writes the record of a new material or texture at once, so these records come before
    // the appearance that refers to them. The four textures of an appearance share one table and
    // its numbers.
    record.material = materials.placeOf(appearance->material);
    record.diffuseTexture = textures.placeOf(appearance->diffuseTexture);
    record.diffuseModulate = appearance->flag;
    record.opacityTexture = textures.placeOf(appearance->opacityTexture);
    record.environmentTexture = textures.placeOf(appearance->environmentTexture);
    record.bumpTexture = textures.placeOf(appearance->bumpTexture);
    write(output, std::move(record), place);
  }
}

void writeLineStyles(Context* context) {
  constexpr int32_t kFirstViewer = 1300;  // first version of the viewer that reads line styles
  const int32_t viewer =
      drcpFileGetInteger(context->file->recipe->adapter, "outputKStel", INT32_MAX);
  if (viewer < kFirstViewer || !context->file->edgeStyles) return;
  int32_t count = 0;
  // Goes through the list of the file instead of the map, so that the numbers follow the order of
  // the list. If the list has styles A, B and C and only A and C are used, A gets 0 and C gets 1.
  for (const dglEdgeLineStyle* style = context->file->edgeStyles->head; style;
       style = style->next) {
    const auto used = context->lineStyles.find(style);
    if (used == context->lineStyles.end()) continue;
    used->second = count++;
    LineStyleRecord record{.type = style->type,
                           .pattern = {},
                           .flags = static_cast<uint8_t>(style->flags),
                           .thickness = style->thickness,
                           .startOffset = style->startOffset,
                           .endOffset = style->endOffset,
                           .startStyle = style->startStyle,
                           .endStyle = style->endStyle,
                           .opacity = style->opacity};
    if (style->pattern)
      record.pattern.assign(style->pattern, style->pattern + style->patternLength);
    write(&context->output, std::move(record), used->second);
  }
}

// Writes which layers are visible, unless all are. `attribute` has the names of all layers; `place`
// is its index in the table of attributes.
void writeLayers(Context* context, const AttributeTable::Attribute& attribute, int32_t place) {
  const dvfFile* file = context->file;
  if (context->mode >= MODE_V7B && file->layerRule != 0) {
    write(&context->output, AttributeRuleRecord{place, file->layerRule});
  }
  // Every layer starts as visible. Hidden names that the attribute doesn't have are ignored: for
  // layers A, B and C with B and X hidden, the result is 1, 0, 1.
  std::vector<uint8_t> visible(attribute.values.size(), 1);
  for (const char* name : file->hiddenNames) {
    const auto hidden = attribute.places.find(name);
    if (hidden != attribute.places.end()) visible[hidden->second] = 0;
  }
  if (std::find(visible.begin(), visible.end(), 0) == visible.end()) return;
  write(&context->output, AttributeVisibilityRecord{place, std::move(visible)});
}

void writeAttributes(Context* context) {
  int32_t place = 0;
  for (const AttributeTable::Attribute& attribute : context->attributes.list()) {
    AttributeRecord record{text(attribute.key->name), {}};
    for (const char* value : attribute.values) record.values.push_back(text(value));
    write(&context->output, std::move(record), place);
    if (attribute.key == dpgLayerKey) writeLayers(context, attribute, place);
    place++;
  }
}

void writeFeatures(Context* context, const dvfFeature* first) {
  for (const dvfFeature* feature = first; feature; feature = feature->next) {
    open(&context->output, FeatureRecord{feature->marker, text(feature->id), text(feature->name)});
    context->attributes.writeUses(&context->output, feature->attributes);
    // Children are written between the open and close of their parent, which nests their records
    // in it. Siblings are handled by the loop, so the recursion is only as deep as the tree.
    writeFeatures(context, feature->firstChild);
    close(&context->output);
  }
}

void writeSymbols(Context* context) {
  const auto& symbols = context->output.symbols;
  if (symbols.empty()) return;
  SymbolsRecord record{std::vector<Text>(symbols.size())};
  // Turns the map from text to number into a list in the order of the numbers. This needs numbers
  // from 0 to size - 1 without gaps, as share() gives them out. A text that became a symbol after
  // this call would be missing from the record.
  for (const auto& [symbol, place] : symbols) record.texts[place] = symbol;
  write(&context->output, std::move(record));
}

void writeMassProperties(Context* context) {
  if (!(context->file->outputFlags & DVF_OUTPUT_MASS_PROPS) ||
      !dvfShapeHasMassProperties(context->shape)) {
    return;
  }
  const dvfMassProperties& mass = context->shape->massProperties;
  MassPropertyRecord record;
  if (context->doubles) record.tag = Tag::massPropertyDouble;
  record.materialName = text(mass.materialName);
  // A property whose bit isn't set keeps the default of the record, and the value in the shape is
  // ignored.
  if (mass.valid & DVF_MASS_AREA) record.area = mass.area;
  if (mass.valid & DVF_MASS_VOLUME) record.volume = mass.volume;
  if (mass.valid & DVF_MASS_MASS) record.mass = mass.mass;
  if (mass.valid & DVF_MASS_DENSITY) record.density = mass.density;
  if (mass.valid & DVF_MASS_CENTRE) record.centre = std::to_array(mass.centre);
  if (mass.valid & DVF_MASS_INERTIA) record.inertia = std::to_array(mass.inertia);
  write(&context->output, std::move(record));
}

void writeTolerances(Context* context) {
  if (context->mode < MODE_V8 ||
      drcpFileGetInteger(context->file->recipe->adapter, "loadAttr", 1) == 0) {
    return;
  }
  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(context->node);
  TolerancesRecord record{0, details.tolerance, details.maxEdgeLength, details.maxEdgeAngle,
                          details.maxChordHeight};
  // A limit that is DVF_LIMIT_UNSET or more counts as not set. Its value stays in the record but
  // its flag is clear; if no flag is set, no record is written.
  const auto isSet = [](double limit) { return limit < DVF_LIMIT_UNSET; };
  if (isSet(record.model)) record.flags |= TolerancesRecord::MODEL;
  if (isSet(record.edgeLength)) record.flags |= TolerancesRecord::EDGE_LENGTH;
  if (isSet(record.edgeAngle)) record.flags |= TolerancesRecord::EDGE_ANGLE;
  if (isSet(record.chordHeight)) record.flags |= TolerancesRecord::CHORD_HEIGHT;
  if (record.flags) write(&context->output, record);
}

void writeBodies(Context* context) {
  // Counts regions over all bodies in the same order as writeTopology, which numbers them
  // independently, so the two loops must stay alike. If the first body has 2 lods and the second
  // has 1, the first gets regions 0 and 1 and the second gets region 2.
  int32_t region = 0;
  for (const dvfBody* body = context->shape->bodies; body; body = body->next) {
    // The bounding box is that of the whole shape, so it is the same for each body.
    BodyRecord record{.type = body->kind,
                      .boundingBox = std::to_array(context->shape->octree->bbox),
                      .matrix = unlessIdentity(body->transform),
                      .regions = {}};
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
      record.regions.push_back(region++);
    }
    open(&context->output, std::move(record));
    context->attributes.writeUses(&context->output, body->attributes);
    writeMeshes(context, body->lodSet);
    close(&context->output);
  }
}

}  // namespace

void share(Context* context, const Text& text) {
  constexpr size_t kShortest = 3;  // in bytes; a shorter text takes no more room than its index
  if (context->output.text || !text || text->size() < kShortest) return;
  // A text becomes a symbol only when it is seen again. The first time it is just remembered, the
  // second time it gets the next number, and from then on emplace finds it and changes nothing.
  if (context->seenTexts.insert(*text).second) return;
  auto& symbols = context->output.symbols;
  const auto place = static_cast<uint32_t>(symbols.size());
  symbols.emplace(*text, place);
}

void writeLineStyleUse(Context* context, const dglEdgeLineStyle* style) {
  const auto used = context->lineStyles.find(style);
  // writeLineStyles gives numbers from 0 up, so a negative one belongs to a style without a
  // record, to which nothing may refer.
  if (used == context->lineStyles.end() || used->second < 0) return;
  write(&context->output, LineStyleUseRecord{used->second});
}

void writeTables(Context* context) {
  // Opens the section's record, which the last call of this function closes. The section has to be
  // written before the topology, where writeEdgeList needs the numbers that writeLineStyles
  // assigns.
  startSection(context);
  writeCopyrights(context);
  writeAppearances(context);
  writeLineStyles(context);
  writeAttributes(context);
  if (dpgMonitorIsOn(dvfModule, DVF_MONITOR_SHAPE_RECORDS)) {
    dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_RECORDS, "Writing feature tree:\n");
    for (const dvfFeature* feature = context->shape->features; feature; feature = feature->next) {
      dglFeatureDump(feature, 2);
    }
  }
  writeFeatures(context, context->shape->features);
  writeSymbols(context);
  writeMassProperties(context);
  writeTolerances(context);
  writeBodies(context);
  close(&context->output);
}

}  // namespace ol
