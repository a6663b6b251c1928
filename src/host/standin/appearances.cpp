// Colours and textures of models, components and faces, and the colour map.

#include "host/standin/appearances.h"

#include <cstdlib>
#include <cstring>
#include <map>

#include "host/standin/geometry/placement.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/states.h"
#include "platform/plat/file.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

// The appearances that an assembly gives to its components and to their faces.
struct Overrides {
  // Keeps the entries in the order of the model file, including those for faces and for components
  // further down. addOverrides walks this list to report them all.
  std::vector<Override> list;
  // A subset of `list`, keyed by component id, so that appearanceOfComponent can answer without a
  // search.
  std::unordered_map<int, Appearance> components;  // those for the assembly's own components
};

// A face is looked up by its own id alone, with no fallback to the model's appearance, unlike in
// textureOf. The result points into the model's record, so it must not outlive it.
const Appearance* findAppearance(const ZemModelitem* item) {
  Model* model = modelOf(item->owner);
  const Appearances& appearances = model->record<Appearances>();
  if (item->type == ZEM_ITEM_SURFACE) return lookUp(appearances.faces, item->id);
  // Whatever the item's type, an id that belongs to a feature is answered as that component's. The
  // result is null when the component has no appearance, even if the model has one.
  if (model->findFeature(item->id)) return appearanceOfComponent(model, item->id);
  return appearances.model ? &*appearances.model : nullptr;
}

const Texture* findTexture(const ZemModelitem* item) {
  const Appearance* appearance = findAppearance(item);
  return appearance && appearance->texture ? &*appearance->texture : nullptr;
}

// A path of one id leads to a direct component. A longer path leads into a subassembly, and a face
// has another type, so both give false.
bool isOwnComponent(const Reference& item) {
  return item.type == ZEM_ITEM_COMPONENT_PATH && item.path.size() == 1;
}

Texture readTexture(JsonObject& json) {
  enum TextureType : int32_t { PICTURE = 1, NAMED = 2 };
  Texture texture;
  const bool isNamed = json.has("name");
  const std::string file = readFileName(json, isNamed ? "name" : "file");
  char* to = isNamed ? texture.properties.textureName : texture.properties.fileName;
  // The comparison is >= because the text needs room for its final zero. The copy below leaves out
  // that zero and relies on `properties` having been filled with zeros.
  if (file.size() >= ZEM_PATH_SIZE) json.fail(isNamed ? "name" : "file", "is too long");
  memcpy(to, file.c_str(), file.size());
  texture.tile = json.get("repeat", std::array<double, 2>{1, 1});
  // ZemSurfpropsGetTextureMatrix divides by both sizes, so zero must not get through here.
  if (texture.tile[0] <= 0 || texture.tile[1] <= 0) json.fail("repeat", "isn't above 0");

  const Matrix frame = readFrame(json);
  texture.placement.projection = json.get("projection", 1);
  texture.placement.textureType = isNamed ? NAMED : PICTURE;
  // The frame holds each axis as four consecutive numbers, while the placement wants the axes as
  // columns of a 3x3 matrix stored by rows. For example, the z part of the y axis (axis 1, i 2)
  // moves from frame[6] to values[7].
  for (int i = 0; i < 3; i++) {
    for (int axis = 0; axis < 3; axis++)
      texture.placement.values[3 * i + axis] = frame[4 * axis + i];
    // The origin, frame[12] to frame[14], follows the matrix as values[9] to values[11].
    texture.placement.values[9 + i] = frame[12 + i];
  }
  return texture;
}

}  // namespace

// An entry in the assembly's "components" wins over one in its "overrides" for the same component.
const Appearance* host::appearanceOfComponent(Model* assembly, int componentId) {
  const Appearance* own = lookUp(assembly->record<Appearances>().components, componentId);
  return own ? own : lookUp(assembly->record<Overrides>().components, componentId);
}

ZemAppearanceProps host::appearanceOf(const Color& color) {
  // Starting from zeros leaves the transparency at 0 and the name empty, which readAppearance
  // relies on for missing keys.
  ZemAppearanceProps properties = {};
  properties.ambient = 0.5;
  properties.diffuse = 1;
  properties.highlight = 0.5;
  properties.shininess = 0.5;
  memcpy(properties.color, color.data(), sizeof(properties.color));
  for (double& value : properties.highlightColor) value = 1;
  return properties;
}

Color host::readColor(JsonObject& json, const char* key) {
  const auto color = json.get(key, Color{1, 1, 1});
  for (const double part : color) {
    // The condition is negated as a whole so that NaN, for which both comparisons are false, is
    // refused too.
    if (!(part >= 0 && part <= 1)) json.fail(key, "should be three numbers from 0 to 1");
  }
  return color;
}

std::optional<Appearance> host::readAppearance(JsonObject& json) {
  if (!json.has("appearance")) {
    // This "colour" counts only without an "appearance". When both are present, the colour inside
    // "appearance" is used and the outer one is ignored.
    if (!json.has("colour")) return std::nullopt;
    return Appearance{appearanceOf(readColor(json, "colour")), std::nullopt};
  }
  JsonObject object = json.object("appearance");
  Appearance appearance = {appearanceOf(readColor(object, "colour")), std::nullopt};
  ZemAppearanceProps& properties = appearance.properties;
  // The pointers lead into the result, so each value is both the default and the target. A missing
  // "diffuse", for instance, stays at the 1 that appearanceOf set.
  for (const auto& [key, value] : {std::pair{"ambient", &properties.ambient},
                                   {"diffuse", &properties.diffuse},
                                   {"highlight", &properties.highlight},
                                   {"shininess", &properties.shininess},
                                   {"transparency", &properties.transparency}}) {
    *value = object.get(key, *value);
  }
  const auto highlight = readColor(object, "highlightcolour");
  memcpy(properties.highlightColor, highlight.data(), sizeof(properties.highlightColor));
  if (copyText(object.get<std::string>("name", ""), properties.name, ZEM_NAME_SIZE) != 0) {
    object.fail("name", "is too long");
  }
  if (object.has("texture")) {
    JsonObject texture = object.object("texture");
    appearance.texture = readTexture(texture);
  }
  return appearance;
}

// When an id occurs twice, the later object replaces the earlier one. The id is read only for an
// object that has an appearance.
void host::readAppearanceOf(JsonObject& json, std::unordered_map<int, Appearance>* appearances) {
  if (auto appearance = readAppearance(json)) (*appearances)[json.get<int>("id")] = *appearance;
}

const Texture* host::textureOf(const Face& face) {
  const Appearances& appearances = face.model->record<Appearances>();
  const Appearance* own = lookUp(appearances.faces, face.id);
  // Only a face with no appearance at all takes the model's. A face with just a colour hides the
  // model's texture, and the result is null.
  if (!own && appearances.model) own = &*appearances.model;
  return own && own->texture ? &*own->texture : nullptr;
}

std::vector<Override> host::readOverrides(JsonObject& json, const Model& model) {
  std::vector<Override> overrides;
  json.forEach("overrides", [&](JsonObject& item) {
    const auto appearance = readAppearance(item);
    if (!appearance) item.fail("appearance", "is missing");
    Reference on = readReference(item.get<std::string>("on"), item, "on", model);
    // The plug-in can only ask for the textures of an assembly's own components.
    if (appearance->texture && !isOwnComponent(on)) {
      item.fail("on", "must be a component of this assembly to get a texture");
    }
    // `on` is moved from here, so the checks that use it have to come first.
    overrides.push_back({std::move(on), *appearance});
  });
  return overrides;
}

// Converts appearances that an assembly gives to its components, or to faces of them, into records
// for the plug-in. When an appearance is for a whole component, the id of its item is -1, and its
// path leads to the component itself.
void host::addOverrides(const std::vector<Override>& overrides, Model* model,
                        std::vector<ZemAppliedItem>* items,
                        std::vector<ZemAppearanceProps>* properties) {
  // Both lists grow by one per entry, so the same index in `items` and `properties` belongs
  // together.
  for (const auto& [on, appearance] : overrides) {
    ZemModelitem item = {on.type, on.id, handleOf(model)};
    // The plug-in gets a component as a feature.
    if (on.type == ZEM_ITEM_COMPONENT_PATH) item.type = ZEM_ITEM_FEATURE;
    // The item belongs to the model at the end of the path. When modelAt finds none, the owner
    // stays the assembly.
    if (Model* owner = modelAt(model, on.path)) item.owner = handleOf(owner);
    items->push_back({item, {}, pathOf(model, on.path)});
    properties->push_back(appearance.properties);
  }
}

void host::readAppearances(JsonObject& json, Model* model) {
  Appearances& appearances = model->record<Appearances>();
  appearances.model = readAppearance(json);
  Overrides& overrides = model->record<Overrides>();
  overrides.list = readOverrides(json, *model);
  for (const auto& [on, appearance] : overrides.list) {
    // emplace keeps the first appearance when a component is listed twice, although `list` keeps
    // both.
    if (isOwnComponent(on)) overrides.components.emplace(on.path[0], appearance);
  }
  json.forEach("components",
               [&](JsonObject& item) { readAppearanceOf(item, &appearances.components); });
  json.forEach("faces", [&](JsonObject& item) { readAppearanceOf(item, &appearances.faces); });
}

void host::readColorMap(JsonObject& json) {
  for (auto& [index, color] : json.get<std::map<std::string, Color>>("colours", {})) {
    // Keys of a JSON object are texts, so the key "12" becomes the index 12.
    session.colors[atoi(index.c_str())] = color;
  }
}

namespace serve {

// The side is ignored, so both sides of a surface get the same answer.
int ZemSurfaceSideAppearancepropsGet(const ZemModelitem* item, int,
                                     ZemAppearanceProps* properties) {
  const Appearance* appearance = findAppearance(item);
  if (!appearance) return ZEM_TK_E_NOT_FOUND;
  *properties = appearance->properties;
  return ZEM_TK_NO_ERROR;
}

// Gives the appearances with which an assembly replaces those of its components and of items below
// them.
int ZemMdlAppliedSurfacepropsGet(ZemMdl handle, ZemAppliedItem** items,
                                 ZemAppearanceProps** properties, ZemTexturePlacement** placements,
                                 void** unknown) {
  std::vector<ZemAppliedItem> applied;
  std::vector<ZemAppearanceProps> appearances;
  // Uses this record rather than appearanceOfComponent, which would also find the overrides. Those
  // are added below and would be listed twice.
  const auto& known = modelOf(handle)->record<Appearances>().components;
  // Walking the features gives the results a fixed order, which the unordered map doesn't have.
  for (const Feature& feature : modelOf(handle)->features) {
    const Appearance* appearance = lookUp(known, feature.id);
    if (!appearance) continue;
    // Here the item is the component's feature in the assembly, with an empty path. Entries from
    // addOverrides have a path that leads to the component itself.
    applied.push_back({{ZEM_ITEM_FEATURE, feature.id, handle}, {}, {handle, {}, 0}});
    appearances.push_back(appearance->properties);
  }
  addOverrides(modelOf(handle)->record<Overrides>().list, modelOf(handle), &applied, &appearances);
  // The output pointers are left untouched in this case.
  if (applied.empty()) return ZEM_TK_E_NOT_FOUND;
  *items = handOut(applied);
  *properties = handOut(appearances);
  *placements = nullptr;
  *unknown = nullptr;
  return ZEM_TK_NO_ERROR;
}

// Takes back the placement that ZemSurfaceSideTextureplacementpropsGet handed out, and clears the
// caller's pointer so that it doesn't dangle.
int ZemMdlAppliedTextureplacementpropsArrayFree(ZemTexturePlacement** placements) {
  giveBack(*placements);
  *placements = nullptr;
  return ZEM_TK_NO_ERROR;
}

// Has no answer for any item, and leaves the caller's properties unchanged.
int ZemMdlVisibleSideAppearancepropsGet(const ZemModelitem*, const ZemAsmcomppath*, int,
                                        ZemAppearanceProps*) {
  return ZEM_TK_E_NOT_FOUND;
}

int ZemSurfaceSideTexturepropsGet(const ZemModelitem* item, int, ZemTextureProps* properties) {
  const Texture* texture = findTexture(item);
  if (!texture) return ZEM_TK_E_NOT_FOUND;
  *properties = texture->properties;
  return ZEM_TK_NO_ERROR;
}

// Unlike the texture's properties, which are copied into the caller's struct, the placement is
// handed out as a new record that the plug-in has to give back.
int ZemSurfaceSideTextureplacementpropsGet(const ZemModelitem* item, int,
                                           ZemTexturePlacement** placements) {
  const Texture* texture = findTexture(item);
  if (!texture) return ZEM_TK_E_NOT_FOUND;
  *placements = handOutOne(texture->placement);
  return ZEM_TK_NO_ERROR;
}

// Gives the 3x3 matrix that converts points on the plane of a texture to texture coordinates, in
// which the picture is 1 wide and 1 high.
int ZemSurfpropsGetTextureMatrix(ZemMdl model, int type, int id, int, ZemPoint3d* matrix) {
  const ZemModelitem item = {type, id, model};
  const Texture* texture = findTexture(&item);
  if (!texture) return ZEM_TK_E_NOT_FOUND;
  for (int i = 0; i < 3; i++) {
    // Only the diagonal is filled: 1/width, 1/height and 1. With tiles 4 wide and 2 high, the
    // point (2, 1) becomes (0.5, 0.5), the middle of the picture.
    for (int j = 0; j < 3; j++) matrix[i][j] = i != j ? 0 : i == 2 ? 1 : 1 / texture->tile[i];
  }
  return ZEM_TK_NO_ERROR;
}

// Gives the path of a texture's picture file. The file is searched for in the folders of all models
// in memory.
int ZemTexturePathGet(const char16_t* name, int, char16_t* path, int* isTemporary) {
  // The first folder that has the file wins, in the order of `session.models`.
  for (const auto& [key, model] : session.models) {
    // Nothing is put between the two parts, so `directory` has to end with a separator.
    const std::string file = model->directory + plat::ToUtf8(name);
    struct stat information;
    if (!plat::Stat(file.c_str(), &information)) continue;
    *isTemporary = 0;
    // The result of copyText is the status, so a path that doesn't fit is reported as a failure
    // and the search ends.
    return copyText(file, path, ZEM_PATH_SIZE);
  }
  return ZEM_TK_E_NOT_FOUND;
}

// An index that the model files' "colours" didn't set gives ZEM_TK_E_NOT_FOUND unless other code
// put it into `session.colors`.
int ZemColormapGet(int index, double* rgb) {
  const Color* color = lookUp(session.colors, index);
  return color ? answer(*color, rgb) : ZEM_TK_E_NOT_FOUND;
}

}  // namespace serve
