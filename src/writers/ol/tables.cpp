// Section 0: what the other sections refer to by number, and the bodies.
#include <algorithm>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "mesh/dot/octree.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/body.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shape.h"
#include "writers/ol/context.h"

namespace ol {
namespace {

constexpr float kIdentity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

bool isIdentity(const float matrix[16]) { return memcmp(matrix, kIdentity, sizeof kIdentity) == 0; }

void writeCopyrights(Context* context) {
  for (const dvfCopyright* notice = context->shape->copyrights; notice; notice = notice->next) {
    if (!notice->text) continue;
    Record record(&context->output, Tag::copyright);
    record.text(Tag::notice, notice->text);
    record.write();
  }
}

// Materials and textures that were written, each with its place.
struct AppearanceParts {
  std::unordered_map<const dappMaterial*, int32_t> materials;
  std::unordered_map<const dappTexture*, int32_t> textures;
};

int32_t writeMaterial(Output* output, AppearanceParts* parts, const dappMaterial* material) {
  if (!material) return -1;
  const auto [place, isNew] =
      parts->materials.emplace(material, static_cast<int32_t>(parts->materials.size()));
  if (isNew) {
    Record record(output, Tag::material, place->second);
    record.floats(Tag::ambientColor, material->ambient);
    record.floats(Tag::diffuseColor, material->diffuse);
    record.floats(Tag::specularColor, material->specular);
    record.single(Tag::specularPower, material->shininess);
    record.floats(Tag::emissiveColor, material->emissive);
    record.single(Tag::opacity, material->opacity);
    record.write();
  }
  return place->second;
}

int32_t writeTexture(Output* output, AppearanceParts* parts, const dappTexture* texture) {
  if (!texture) return -1;
  const auto [place, isNew] =
      parts->textures.emplace(texture, static_cast<int32_t>(parts->textures.size()));
  if (isNew) {
    const bool moved = !isIdentity(texture->matrix);
    Record record(output, Tag::texture, place->second);
    record.text(Tag::imageMap, texture->name);
    record.text(Tag::detailMap, texture->fileName);
    record.byte(Tag::matrixSet, moved);
    if (moved) record.floats(Tag::matrix, texture->matrix);
    record.byte(Tag::minify, static_cast<int32_t>(texture->minify));
    record.byte(Tag::magnify, static_cast<int32_t>(texture->magnify));
    record.byte(Tag::clampU, texture->clampU);
    record.byte(Tag::clampV, texture->clampV);
    record.write();
  }
  return place->second;
}

void writeAppearances(Context* context) {
  std::vector<const dappAppearance*> used;
  for (const auto& [appearance, place] : context->appearances) used.push_back(appearance);
  std::sort(used.begin(), used.end(), [&](const dappAppearance* a, const dappAppearance* b) {
    if (a == context->firstAppearance || b == context->firstAppearance) {
      return a == context->firstAppearance && a != b;
    }
    return a->order < b->order;
  });
  AppearanceParts parts;
  Output* output = &context->output;
  for (size_t i = 0; i < used.size(); i++) {
    const dappAppearance* appearance = used[i];
    const auto place = static_cast<int32_t>(i);
    context->appearances[appearance] = place;
    const int32_t material = writeMaterial(output, &parts, appearance->material);
    const int32_t diffuse = writeTexture(output, &parts, appearance->diffuseTexture);
    const int32_t opacity = writeTexture(output, &parts, appearance->opacityTexture);
    const int32_t environment = writeTexture(output, &parts, appearance->environmentTexture);
    const int32_t bump = writeTexture(output, &parts, appearance->bumpTexture);
    Record record(output, Tag::appearance, place);
    record.text(Tag::name, appearance->name);
    record.integer(Tag::material, material);
    record.integer(Tag::diffuseTexture, diffuse);
    record.byte(Tag::diffuseModulate, appearance->flag);
    record.integer(Tag::opacityTexture, opacity);
    record.integer(Tag::environmentTexture, environment);
    record.integer(Tag::bumpTexture, bump);
    record.write();
  }
}

void writeLineStyles(Context* context) {
  constexpr int32_t kFirstViewer = 1300;  // the viewer's release that began to read line styles
  const int32_t viewer =
      drcpFileGetInteger(context->file->recipe->adapter, "outputKStel", INT32_MAX);
  if (viewer < kFirstViewer || !context->file->edgeStyles) return;
  int32_t count = 0;
  for (const dglEdgeLineStyle* style = context->file->edgeStyles->head; style;
       style = style->next) {
    const auto used = context->lineStyles.find(style);
    if (used == context->lineStyles.end()) continue;
    used->second = count++;
    Record record(&context->output, Tag::edgelinestyle, used->second);
    record.byte(Tag::type, style->type);
    if (style->type == dglEDGELINESTYLE_CUSTOM) {
      const int32_t length = style->pattern ? style->patternLength : 0;
      record.byte(Tag::patterndeflen, length);
      if (length > 0) record.floats(Tag::patterndef, {style->pattern, size_t(length)});
    }
    record.byte(Tag::flags, static_cast<int32_t>(style->flags));
    if (style->flags & DGL_STYLE_THICKNESS) record.single(Tag::thickness, style->thickness);
    if (style->flags & DGL_STYLE_START_OFFSET) record.single(Tag::startoffset, style->startOffset);
    if (style->flags & DGL_STYLE_END_OFFSET) record.single(Tag::endoffset, style->endOffset);
    if (style->flags & DGL_STYLE_START_STYLE) record.byte(Tag::startstyle, style->startStyle);
    if (style->flags & DGL_STYLE_END_STYLE) record.byte(Tag::endstyle, style->endStyle);
    if (style->flags & DGL_STYLE_OPACITY) record.single(Tag::opacity, style->opacity);
    record.write();
  }
}

// Which layers show: nothing is written while all do.
void writeLayers(Context* context, const AttributeTable::Attribute& attribute, int32_t place) {
  const dvfFile* file = context->file;
  if (context->mode >= MODE_V7B && file->layerRule != 0) {
    Record rule(&context->output, Tag::attributeRule);
    rule.integer(Tag::attribute, place);
    rule.byte(Tag::value, file->layerRule);
    rule.write();
  }
  std::vector<uint8_t> visible(attribute.values.size(), 1);
  for (int32_t i = 0; i < file->hiddenCount; i++) {
    const auto hidden = attribute.places.find(file->hiddenNames[i]);
    if (hidden != attribute.places.end()) visible[hidden->second] = 0;
  }
  if (std::find(visible.begin(), visible.end(), 0) == visible.end()) return;
  Record record(&context->output, Tag::attributeVisibility);
  record.integer(Tag::attribute, place);
  record.integer(Tag::valueCount, static_cast<int32_t>(visible.size()));
  for (size_t i = 0; i < visible.size(); i++) {
    record.byte(Tag::value, visible[i], static_cast<int32_t>(i));
  }
  record.write();
}

void writeAttributes(Context* context) {
  int32_t place = 0;
  for (const AttributeTable::Attribute& attribute : context->attributes.list()) {
    Record record(&context->output, Tag::attribute, place);
    record.text(Tag::name, attribute.key->name);
    record.integer(Tag::valueCount, static_cast<int32_t>(attribute.values.size()));
    int32_t id = 0;
    for (const char* value : attribute.values) record.text(Tag::value, value, id++);
    record.write();
    if (attribute.key == dpgLayerKey) writeLayers(context, attribute, place);
    place++;
  }
}

void writeMassProperties(Context* context) {
  if (!(context->file->outputFlags & DVF_OUTPUT_MASS_PROPS) ||
      !dvfShapeHasMassProperties(context->shape)) {
    return;
  }
  const dvfMassProperties& mass = context->shape->massProperties;
  const struct {
    uint8_t flag;
    Tag set;
    Tag tag;
    std::span<const double> values;
  } fields[] = {
      {DVF_MASS_AREA, Tag::surfaceAreaSet, Tag::surfaceArea, {&mass.area, 1}},
      {DVF_MASS_VOLUME, Tag::volumeSet, Tag::volume, {&mass.volume, 1}},
      {DVF_MASS_MASS, Tag::massSet, Tag::mass, {&mass.mass, 1}},
      {DVF_MASS_DENSITY, Tag::densitySet, Tag::density, {&mass.density, 1}},
      {DVF_MASS_CENTRE, Tag::centerOfMassSet, Tag::centerOfMass, mass.centre},
      {DVF_MASS_INERTIA, Tag::inertiaTensorSet, Tag::inertiaTensor, mass.inertia},
  };
  Record record(&context->output,
                context->output.doubles ? Tag::massPropertyDouble : Tag::massProperty);
  record.text(Tag::materialName, mass.materialName);
  for (const auto& field : fields) {
    const bool set = (mass.valid & field.flag) != 0;
    record.byte(field.set, set);
    if (set) record.reals(field.tag, field.values);
  }
  record.write();
}

void writeTolerances(Context* context) {
  if (context->mode < MODE_V8 ||
      drcpFileGetInteger(context->file->recipe->adapter, "loadAttr", 1) == 0) {
    return;
  }
  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(context->node);
  const struct {
    Tag tag;
    double value;
  } limits[] = {{Tag::modelTolerance, details.tolerance},
                {Tag::maxEdgeLengthTol, details.maxEdgeLength},
                {Tag::maxEdgeAngleTol, details.maxEdgeAngle},
                {Tag::maxChordHeightTol, details.maxChordHeight}};
  int32_t flags = 0;
  for (int i = 0; i < 4; i++) flags |= limits[i].value < DVF_LIMIT_UNSET ? 1 << i : 0;
  if (flags == 0) return;
  Record record(&context->output, Tag::shapeTolerances);
  record.byte(Tag::flags, flags);
  for (int i = 0; i < 4; i++) {
    if (flags & 1 << i) record.doubles(limits[i].tag, {&limits[i].value, 1});
  }
  record.write();
}

void writeBodies(Context* context) {
  int32_t region = 0;
  for (const dvfBody* body = context->shape->bodies; body; body = body->next) {
    int32_t regions = 0;
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) regions++;
    const bool moved = !isIdentity(body->transform);

    Record record(&context->output, Tag::body);
    record.byte(Tag::bodyType, body->kind);
    record.floats(Tag::boundingBox, context->shape->octree->bbox);
    record.byte(Tag::matrixSet, moved);
    if (moved) record.floats(Tag::matrix, body->transform);
    record.integer(Tag::regionCount, regions);
    for (int32_t i = 0; i < regions; i++) record.integer(Tag::region, region++);
    record.open();
    context->attributes.writeUses(&context->output, body->attributes);
    writeMeshes(context, body->lodSet);
    close(&context->output, Tag::body);
  }
}

}  // namespace

bool writeTables(Context* context) {
  if (!startSection(context)) return false;
  writeCopyrights(context);
  writeAppearances(context);
  writeLineStyles(context);
  writeAttributes(context);
  writeMassProperties(context);
  writeTolerances(context);
  writeBodies(context);
  close(&context->output, Tag::section);
  return true;
}

}  // namespace ol
