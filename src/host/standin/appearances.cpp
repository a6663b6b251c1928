// Colours of models, components and faces, and the colour map.

#include "host/standin/appearances.h"

#include <cstdlib>
#include <cstring>
#include <map>

#include "host/standin/serve.h"
#include "host/standin/session.h"

using namespace host;

namespace {

const Color* colorOf(const ZemModelitem* item) {
  Model* model = modelOf(item->owner);
  const Colors& colors = model->record<Colors>();
  if (item->type == ZEM_ITEM_SURFACE) return lookUp(colors.faces, item->id);
  if (model->findFeature(item->id)) return lookUp(colors.components, item->id);
  return colors.model ? &*colors.model : nullptr;
}

}  // namespace

void host::readColorOf(JsonObject& json, std::unordered_map<int, Color>* colors) {
  if (json.has("colour")) (*colors)[json.get<int>("id")] = json.get<Color>("colour");
}

ZemAppearanceProps host::appearanceOf(const Color& color) {
  ZemAppearanceProps properties = {};
  properties.ambient = 0.5;
  properties.diffuse = 1;
  properties.highlight = 0.5;
  properties.shininess = 0.5;
  memcpy(properties.color, color.data(), sizeof(properties.color));
  for (double& value : properties.highlightColor) value = 1;
  return properties;
}

void host::readColors(JsonObject& json, Model* model) {
  Colors& colors = model->record<Colors>();
  colors.model = json.getIf<Color>("colour");
  json.forEach("components", [&](JsonObject& item) { readColorOf(item, &colors.components); });
  json.forEach("faces", [&](JsonObject& item) { readColorOf(item, &colors.faces); });
}

void host::readColorMap(JsonObject& json) {
  for (auto& [index, color] : json.get<std::map<std::string, Color>>("colours", {})) {
    session.colors[atoi(index.c_str())] = color;
  }
}

namespace serve {

int ZemSurfaceSideAppearancepropsGet(const ZemModelitem* item, int,
                                     ZemAppearanceProps* properties) {
  const Color* color = colorOf(item);
  if (!color) return ZEM_TK_E_NOT_FOUND;
  *properties = appearanceOf(*color);
  return ZEM_TK_NO_ERROR;
}

// The colours that an assembly gives its components.
int ZemMdlAppliedSurfacepropsGet(ZemMdl handle, ZemAppliedItem** items,
                                 ZemAppearanceProps** properties, ZemTexturePlacement** placements,
                                 void** unknown) {
  std::vector<ZemAppliedItem> applied;
  std::vector<ZemAppearanceProps> appearances;
  const Colors& colors = modelOf(handle)->record<Colors>();
  for (const Feature& feature : modelOf(handle)->features) {
    const Color* color = lookUp(colors.components, feature.id);
    if (!color) continue;
    applied.push_back({{ZEM_ITEM_FEATURE, feature.id, handle}, {}, {handle, {}, 0}});
    appearances.push_back(appearanceOf(*color));
  }
  if (applied.empty()) return ZEM_TK_E_NOT_FOUND;
  *items = handOut(applied);
  *properties = handOut(appearances);
  *placements = nullptr;
  *unknown = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlAppliedTextureplacementpropsArrayFree(ZemTexturePlacement** placements) {
  giveBack(*placements);
  *placements = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlVisibleSideAppearancepropsGet(const ZemModelitem*, const ZemAsmcomppath*, int,
                                        ZemAppearanceProps*) {
  return ZEM_TK_E_NOT_FOUND;
}
int ZemSurfaceSideTexturepropsGet(const ZemModelitem*, int, ZemTextureProps*) {
  return ZEM_TK_E_NOT_FOUND;
}
int ZemSurfaceSideTextureplacementpropsGet(const ZemModelitem*, int, ZemTexturePlacement**) {
  return ZEM_TK_E_NOT_FOUND;
}

int ZemColormapGet(int index, double* rgb) {
  const Color* color = lookUp(session.colors, index);
  return color ? answer(*color, rgb) : ZEM_TK_E_NOT_FOUND;
}

}  // namespace serve
