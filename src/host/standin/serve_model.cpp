// Host functions about a model: its features and components, its faces, units and colours.

#include <cstring>

#include "host/standin/serve.h"
#include "host/standin/units.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

const Feature* featureOf(const ZemModelitem* item) {
  bool isFeature = item->type == ZEM_ITEM_FEATURE && item->owner;
  return isFeature ? modelOf(item->owner)->findFeature(item->id) : nullptr;
}

const Component* componentOf(const ZemModelitem* item) {
  const Feature* feature = featureOf(item);
  return feature ? feature->component.get() : nullptr;
}

// The four flag functions below differ only in the field they ask for, so they pass it as a
// pointer to member. The bool arrives as 0 or 1, and an item that isn't a component gives
// ZEM_TK_BAD_INPUTS.
int answerAbout(const ZemModelitem* item, bool Component::*property, int* flag) {
  const Component* component = componentOf(item);
  return component ? answer(component->*property, flag) : ZEM_TK_BAD_INPUTS;
}

// The component at the end of a path, and its way up to the path's owner.
const Component* follow(const ZemAsmcomppath* path, Matrix* matrix) {
  // Stays null for a path without steps, which is also what a broken path returns. Callers that
  // accept an empty path therefore check the count as well, and find the identity in the matrix.
  const Component* component = nullptr;
  Model* model = modelOf(path->owner);
  *matrix = identity();
  for (int i = 0; i < path->count; i++) {
    // Each id belongs to the model that the step before reached. For the ids 5 and 7, feature 5 is
    // sought in the owner and feature 7 in the model of component 5.
    const Feature* feature = model ? model->findFeature(path->ids[i]) : nullptr;
    component = feature ? feature->component.get() : nullptr;
    if (!component) return nullptr;
    *matrix = multiply(component->placement, *matrix);
    // This is null when the component has no model. A path may end there and still return the
    // component, but a further step finds no feature and fails.
    model = component->model;
  }
  return component;
}

const Unit* unitOf(ZemUnit handle) { return reinterpret_cast<const Unit*>(handle); }

// The handle is the address of the unit that findUnit returns, without a copy, and unitOf turns it
// back. An unknown name sets the unit to null and returns ZEM_TK_E_NOT_FOUND.
int initUnit(const std::string& name, ZemUnit* unit) {
  const Unit* found = findUnit(name);
  *unit = reinterpret_cast<ZemUnit>(const_cast<Unit*>(found));
  return found ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

// Only the colour comes from the caller; the other properties are the same for every item, with a
// white highlight.
ZemAppearanceProps appearanceOf(const Color& color) {
  ZemAppearanceProps properties = {};
  properties.ambient = 0.5;
  properties.diffuse = 1;
  properties.highlight = 0.5;
  properties.shininess = 0.5;
  memcpy(properties.color, color.data(), sizeof(properties.color));
  for (double& value : properties.highlightColor) value = 1;
  return properties;
}

// There are two ways to have no colour: a null pointer when the face isn't found, and an empty
// optional when nothing gives the colour. An item that is neither a surface nor a known feature
// gets the model's colour, as does the id 0 of ZemMdlToModelitem.
const std::optional<Color>* colorOf(const ZemModelitem* item) {
  const Model* model = modelOf(item->owner);
  if (item->type == ZEM_ITEM_SURFACE) {
    const Face* face = model->findFace(item->id);
    return face ? &face->color : nullptr;
  }
  const Feature* feature = model->findFeature(item->id);
  return feature ? &feature->color : &model->color;
}

// A tessellation handle points at a block that holds the face's address, so it takes two steps to
// reach the face. The face isn't copied and has to outlive the handle.
const Face& meshedFace(ZemTessellation tessellation) {
  return **reinterpret_cast<const Face* const*>(tessellation);
}

}  // namespace

namespace serve {

// ---- Features and components

int ZemSolidFeatVisit(ZemMdl handle, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const Feature& feature : modelOf(handle)->features) {
    // The action gets a record that lives for one turn of the loop, and has to copy it to keep it.
    // The filter skips a feature with ZEM_TK_CONTINUE; any other status of it is passed on to the
    // action.
    ZemFeature item = {ZEM_ITEM_FEATURE, feature.id, handle};
    int status = filter ? filter(&item, data) : ZEM_TK_NO_ERROR;
    if (status == ZEM_TK_CONTINUE) continue;
    if (int result = action(&item, status, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureInit(ZemMdl model, int id, ZemFeature* feature) {
  if (!modelOf(model)->findFeature(id)) return ZEM_TK_E_NOT_FOUND;
  *feature = {ZEM_ITEM_FEATURE, id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureTypeGet(const ZemFeature* item, int* type) {
  const Feature* feature = featureOf(item);
  return feature ? answer(feature->type, type) : ZEM_TK_BAD_INPUTS;
}

int ZemFeatureStatusGet(const ZemFeature* item, int* status) {
  const Feature* feature = featureOf(item);
  return feature ? answer(feature->status, status) : ZEM_TK_BAD_INPUTS;
}

int ZemFeatureVisibilityGet(const ZemFeature* item, int* visible) {
  return featureOf(item) ? answer(1, visible) : ZEM_TK_BAD_INPUTS;
}

int ZemFeatureGroupGet(const ZemFeature*, ZemModelitem*) { return ZEM_TK_E_NOT_FOUND; }
int ZemFeaturePatternGet(const ZemFeature*, int, ZemPattern*) { return ZEM_TK_E_NOT_FOUND; }

int ZemAsmcompMdlGet(const ZemFeature* item, ZemMdl* model) {
  const Component* component = componentOf(item);
  if (!component) return ZEM_TK_BAD_INPUTS;
  *model = handleOf(component->model);
  // The handle is null when the component exists but has no model. That differs from an item that
  // isn't a component, which gives ZEM_TK_BAD_INPUTS.
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemAsmcompMdlMdlnameGet(const ZemFeature* item, int* fileType, char16_t* mdlname) {
  const Component* component = componentOf(item);
  if (!component) return ZEM_TK_BAD_INPUTS;
  // The name comes from the component's file, not from its model, so this works even when
  // ZemAsmcompMdlGet finds no model. The local model only receives the parts of the name.
  Model name;
  readName(component->file, &name);
  *fileType = name.type;
  return copyText(name.name, mdlname, ZEM_MDLNAME_SIZE);
}

int ZemAsmcompIsBulkitem(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isBulk, flag);
}
int ZemAsmcompIsPlaced(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isPlaced, flag);
}
int ZemAsmcompIsFlexible(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isFlexible, flag);
}
int ZemAsmcompIsSubstitute(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isSubstitute, flag);
}
int ZemAsmcompIsThingMark(const ZemFeature*, int* flag) { return answer(0, flag); }
int ZemAsmcompIsEmbedded(const ZemFeature*, int* flag) { return answer(0, flag); }
int ZemAsmcompIsConnector(const ZemAsmcomppath*, int* flag) { return answer(0, flag); }

int ZemAsmcomppathInit(ZemMdl model, const int* ids, int count, ZemAsmcomppath* path) {
  const int longest = sizeof(path->ids) / sizeof(path->ids[0]);
  // Has to come before the copy: a negative count would turn into a huge size, and one above the
  // capacity would write past the path's ids.
  if (count < 0 || count > longest) return ZEM_TK_BAD_INPUTS;
  *path = {model, {}, count};
  memcpy(path->ids, ids, count * sizeof(int));
  return ZEM_TK_NO_ERROR;
}

int ZemAsmcomppathMdlGet(const ZemAsmcomppath* path, ZemMdl* model) {
  Matrix matrix;
  const Component* component = follow(path, &matrix);
  // An empty path leads to the owner itself, so a null component is a failure only when there are
  // steps.
  if (path->count > 0 && !component) return ZEM_TK_E_NOT_FOUND;
  *model = path->count > 0 ? handleOf(component->model) : path->owner;
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemAsmcomppathTrfGet(const ZemAsmcomppath* path, int bottomUp, double* result) {
  Matrix matrix;
  const Component* component = follow(path, &matrix);
  // The last component needs a model here, unlike in ZemAsmcompInternalTrfGet. An empty path
  // passes with the identity as its matrix.
  if (path->count > 0 && (!component || !component->model)) return ZEM_TK_E_NOT_FOUND;
  Matrix inverse;
  // The matrix of follow serves the bottom-up direction as it is, and the other direction needs
  // its inverse. A matrix that can't be inverted therefore fails only when `bottomUp` is 0.
  if (!bottomUp && !invert(matrix, &inverse)) return ZEM_TK_GENERAL_ERROR;
  memcpy(result, (bottomUp ? matrix : inverse).data(), sizeof(Matrix));
  return ZEM_TK_NO_ERROR;
}

int ZemAsmcompInternalTrfGet(const ZemAsmcomppath* path, double* result) {
  Matrix matrix;
  // An empty path counts as not found here, since follow returns null for it.
  if (!follow(path, &matrix)) return ZEM_TK_E_NOT_FOUND;
  memcpy(result, matrix.data(), sizeof(Matrix));
  return ZEM_TK_NO_ERROR;
}

int ZemAssemblyIsExploded(ZemMdl, int* flag) { return answer(0, flag); }
int ZemAssemblyUnexplode(ZemMdl) { return ZEM_TK_NO_ERROR; }

// ---- Items

// A model as an item has the id 0, which no feature has.
int ZemMdlToModelitem(ZemMdl model, ZemModelitem* item) {
  *item = {modelOf(model)->type, 0, model};
  return ZEM_TK_NO_ERROR;
}

int ZemModelitemInit(ZemMdl model, int id, int type, ZemModelitem* item) {
  *item = {type, id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemModelitemNameGet(const ZemModelitem* item, char16_t* name) {
  const Feature* feature = featureOf(item);
  if (!feature || feature->name.empty()) return ZEM_TK_E_NOT_FOUND;
  return copyText(feature->name, name, ZEM_NAME_SIZE);
}

int ZemModelitemMdlGet(const ZemModelitem* item, ZemMdl* model) {
  *model = item->owner;
  return ZEM_TK_NO_ERROR;
}

int ZemModelitemIsHidden(const ZemModelitem* item, int* flag) {
  const Feature* feature = featureOf(item);
  // An item that isn't a feature of its model counts as not hidden: the answer is 0 and not an
  // error.
  return answer(feature && feature->isHidden, flag);
}

// ---- What an ordinary model isn't

int ZemHarnessCheck(ZemMdl, int* flag) { return answer(0, flag); }
int ZemCablingIsHarness(ZemMdl, int* flag) { return answer(0, flag); }
int ZemMdlIsSkeleton(ZemMdl, int* flag) { return answer(0, flag); }
int ZemMdlIsEcadBoard(ZemMdl, int* flag) { return answer(0, flag); }
int ZemMdlIsSolidWeld(ZemMdl, int* flag) { return answer(0, flag); }
int ZemMdlDetailOptionGet(ZemMdl, const char16_t*, char16_t*) { return ZEM_TK_E_NOT_FOUND; }

// ---- Units and views

// The system of a model is the model itself: only lengths differ.
int ZemMdlPrincipalunitsystemGet(ZemMdl model, ZemUnitsystem* system) {
  *system = reinterpret_cast<ZemUnitsystem>(model);
  return ZEM_TK_NO_ERROR;
}

int ZemUnitsystemTypeGet(ZemUnitsystem, int* type) { return answer(1, type); }  // by mass

// The handle is the model itself, as ZemMdlPrincipalunitsystemGet made it. Length follows the
// model's own unit, while mass, force and time are the same in every system.
int ZemUnitsystemUnitGet(ZemUnitsystem system, int unitType, ZemUnit* unit) {
  switch (unitType) {
    case ZEM_UNIT_LENGTH:
      return initUnit(reinterpret_cast<Model*>(system)->units, unit);
    case ZEM_UNIT_MASS:
      return initUnit("kg", unit);
    case ZEM_UNIT_FORCE:
      return initUnit("N", unit);
    case ZEM_UNIT_TIME:
      return initUnit("sec", unit);
  }
  return ZEM_TK_BAD_INPUTS;
}

int ZemUnitInit(ZemMdl, const char16_t* name, ZemUnit* unit) {
  return initUnit(plat::ToUtf8(name), unit);
}

int ZemUnitConversionCalculate(ZemUnit from, ZemUnit to, ZemUnitConversion* conversion) {
  // Units of different types, such as a length and a mass, have no common factor. Otherwise it is
  // the quotient of the scales: from 25.4 to 1 gives 25.4, and the other way about 0.0394.
  if (unitOf(from)->type != unitOf(to)->type) return ZEM_TK_BAD_INPUTS;
  *conversion = {unitOf(from)->scale / unitOf(to)->scale, 0};
  return ZEM_TK_NO_ERROR;
}

int ZemUnitNameGet(ZemUnit unit, char16_t* name) {
  return copyText(unitOf(unit)->name, name, ZEM_NAME_SIZE);
}

// One view, straight from the front.
int ZemViewNameToView(ZemMdl model, const char16_t* name, ZemView* view) {
  if (plat::ToUtf8(name) != "DEFAULT") return ZEM_TK_E_NOT_FOUND;
  *view = reinterpret_cast<ZemView>(model);
  return ZEM_TK_NO_ERROR;
}

int ZemViewMatrixGet(ZemMdl, ZemView, double* matrix) {
  Matrix front = identity();
  memcpy(matrix, front.data(), sizeof(front));
  return ZEM_TK_NO_ERROR;
}

// ---- Colours

int ZemSurfaceSideAppearancepropsGet(const ZemModelitem* item, int,
                                     ZemAppearanceProps* properties) {
  const std::optional<Color>* color = colorOf(item);
  if (!color || !*color) return ZEM_TK_E_NOT_FOUND;
  *properties = appearanceOf(**color);
  return ZEM_TK_NO_ERROR;
}

// The colours that an assembly gives its components.
int ZemMdlAppliedSurfacepropsGet(ZemMdl handle, ZemAppliedItem** items,
                                 ZemAppearanceProps** properties, ZemTexturePlacement** placements,
                                 void** unknown) {
  std::vector<ZemAppliedItem> applied;
  std::vector<ZemAppearanceProps> appearances;
  for (const Feature& feature : modelOf(handle)->features) {
    // Skipping before either list grows keeps them in step: entry i of one belongs to entry i of
    // the other, because each coloured feature adds to both.
    if (!feature.color) continue;
    applied.push_back({{ZEM_ITEM_FEATURE, feature.id, handle}, {}, {handle, {}, 0}});
    appearances.push_back(appearanceOf(*feature.color));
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
  auto found = session.colors.find(index);
  if (found == session.colors.end()) return ZEM_TK_E_NOT_FOUND;
  memcpy(rgb, found->second.data(), sizeof(Color));
  return ZEM_TK_NO_ERROR;
}

// ---- Faces

int ZemSolidOutlineGet(ZemMdl model, ZemPoint3d* corners) {
  const Model::Box& box = outline(modelOf(model));
  // A box that holds nothing is recognised by a low corner above its high one, and the first axis
  // is enough to tell.
  if (box.low[0] > box.high[0]) return ZEM_TK_E_NOT_FOUND;
  memcpy(corners[0], box.low.data(), sizeof(ZemPoint3d));
  memcpy(corners[1], box.high.data(), sizeof(ZemPoint3d));
  return ZEM_TK_NO_ERROR;
}

int ZemSolidAccuracyGet(ZemMdl, int* type, double* value) {
  *type = 1;  // relative
  *value = 0.0012;
  return ZEM_TK_NO_ERROR;
}

int ZemSolidSurfaceVisit(ZemMdl handle, ZemSurfaceAction action, ZemSurfaceFilter filter,
                         void* data) {
  for (Face& face : modelOf(handle)->faces) {
    // The handle is the address of the model's own face, so it stays good only as long as the face
    // keeps its place in the model.
    auto surface = reinterpret_cast<ZemSurface>(&face);
    int status = filter ? filter(surface, data) : ZEM_TK_NO_ERROR;
    if (status == ZEM_TK_CONTINUE) continue;
    if (int result = action(surface, status, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceToGeomitem(ZemMdl model, ZemSurface surface, ZemModelitem* item) {
  *item = {ZEM_ITEM_SURFACE, faceOf(surface)->id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemGeomitemIsInactive(const ZemModelitem*, int* flag) { return answer(0, flag); }

int ZemGeomitemFeatureGet(const ZemModelitem* item, ZemFeature* feature) {
  const Face* face = nullptr;
  // Items of other types leave the face null and end as not found. So does a face with feature 0,
  // since no feature has that id.
  if (item->type == ZEM_ITEM_SURFACE) face = modelOf(item->owner)->findFace(item->id);
  if (!face || face->feature == 0) return ZEM_TK_E_NOT_FOUND;
  *feature = {ZEM_ITEM_FEATURE, face->feature, item->owner};
  return ZEM_TK_NO_ERROR;
}

// ---- Tessellation

// Faces are flat or come as a mesh, so the wanted fineness changes nothing.
int ZemSurfacetessellationinputAlloc(ZemTessellationInput* input) {
  *input = reinterpret_cast<ZemTessellationInput>(handOutOne(0));
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputAnglecontrolSet(ZemTessellationInput, double) {
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputChordheightSet(ZemTessellationInput, double) {
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputStepsizeSet(ZemTessellationInput, double) { return ZEM_TK_NO_ERROR; }
int ZemSurfacetessellationinputUvprojectionSet(ZemTessellationInput, int, const double*) {
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputFree(ZemTessellationInput input) {
  giveBack(input);
  return ZEM_TK_NO_ERROR;
}

// Computes no mesh yet: the block only remembers the face, and the functions for vertices, normals
// and facets each build their array when they are called.
int ZemSurfaceTessellationGet(ZemSurface surface, ZemTessellationInput,
                              ZemTessellation* tessellation) {
  *tessellation = reinterpret_cast<ZemTessellation>(handOutOne(faceOf(surface)));
  return ZEM_TK_NO_ERROR;
}

// The cast views each point of the list as a ZemPoint3d, so both types need the same layout. The
// caller owns the array.
int ZemTessellationVerticesGet(ZemTessellation tessellation, ZemPoint3d** vertices) {
  *vertices = reinterpret_cast<ZemPoint3d*>(handOut(pointsOf(meshedFace(tessellation))));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationNormalsGet(ZemTessellation tessellation, ZemPoint3d** normals) {
  *normals = reinterpret_cast<ZemPoint3d*>(handOut(normalsOf(meshedFace(tessellation))));
  return ZEM_TK_NO_ERROR;
}

// No array: with one, the plug-in would ask for textures.
int ZemTessellationParamsGet(ZemTessellation, ZemPoint2d** parameters) {
  *parameters = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationFacetsGet(ZemTessellation tessellation, ZemTriangle** facets) {
  *facets = reinterpret_cast<ZemTriangle*>(handOut(trianglesOf(meshedFace(tessellation))));
  return ZEM_TK_NO_ERROR;
}

// Gives back just the block with the face's address. The arrays of vertices, normals and facets
// were handed out separately and have to be released on their own.
int ZemTessellationFree(ZemTessellation tessellation) {
  giveBack(tessellation);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
