// Writes the structure section: the components, each before those that contain it, and their
// instances.
#include <algorithm>
#include <cstring>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/alt_rep.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/layer_group.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/source.h"
#include "writers/kss/context.h"

namespace kss {
namespace {

// A component can give another appearance to a component below it (dvfComponentOverride). This flag
// means that the children of that component keep their own appearance.
constexpr uint32_t kNotBelow = 1;
// The function dvfDriver.singleLevelModeGet tells how the job divides an assembly into files. With
// these two results, each level of the assembly gets a structure file of its own.
constexpr int32_t kSingleLevel = 1, kViewSingle = 3;

// Across this file, `mask` is 0 for attributes that are written unconditionally. Each optional
// attribute has a bit of its own within its element, so a new one needs a free bit. Units 0, 1 and
// 2 are left out, which makes them look alike in the file.
void addUnit(Element* element, uint32_t mask, const char* name, uint8_t unit) {
  if (unit >= 3) element->integer(mask, name, unit);
}

// Only the first number is compared with the limit that marks an unset box. The other five are
// written as they are.
void addBox(Element* element, const float box[6]) {
  if (box[0] != DVF_BOX_LIMIT) element->floats(1, "bbox", {box, 6});
}

bool writeShapeSource(Context* context, const dvfAssembly* node) {
  Element element(&context->output, kShapeSource);
  // The file name has to be the first text of this element, because readStructure in contents.cpp
  // takes the first one as the name of the shape.
  element.text(0, "file_name", dapi(reference(*context, node->shapeFileName).c_str()));
  addBox(&element, node->boundingBox);
  if (node->shapeIndex != 0) element.integer(2, "index", node->shapeIndex);
  if (element.write()) return true;
  dpgError(11195, 1, "Failed to write component [%s] shape\n", node->name);
  return false;
}

bool writeAlternateShapes(Context* context, const dvfAssembly* node) {
  const dvfAltRep* rep = dvfAssemblyDetailsGet(node).altReps;
  for (; rep; rep = rep->next) {
    Element element(&context->output, kAlternateShapeSource);
    // The id goes before the file name: readStructure in contents.cpp skips one text here and
    // takes the second as the name.
    element.text(0, "id", dapi(rep->id));
    element.text(0, "file_name", dapi(reference(*context, rep->fileName).c_str()));
    addBox(&element, rep->boundingBox);
    if (element.write()) continue;
    dpgError(11195, 1, "Failed to write component [%s] alternate shape source info\n", node->name);
    return false;
  }
  return true;
}

bool writeViews(Context* context, const dvfAssembly* node) {
  for (const dvfViewState* view = context->file->views; view; view = view->next) {
    if (!view->name || (view->flags & DVF_VIEW_REJECTED)) continue;
    double rotation[4];
    // Only the rotation is taken from the view's matrix.
    dmdMatrixDecompose(nullptr, rotation, nullptr, view->matrix);
    const float orientation[4] = {static_cast<float>(rotation[0]), static_cast<float>(rotation[1]),
                                  static_cast<float>(rotation[2]), static_cast<float>(rotation[3])};
    constexpr float kUpright[4] = {0, 0, 0, 1};
    Element element(&context->output, kView);
    element.text(0, "name", system(view->name));
    // The comparison uses the rounded numbers that would be written. A last number of 1 - 1e-10
    // becomes exactly 1 as a float and counts as upright, but 1e-10 in one of the first three
    // stays different from 0, so that orientation is written.
    if (!std::equal(orientation, orientation + 4, kUpright)) {
      element.floats(1, "orientation", orientation);
    }
    if (element.write()) continue;
    dpgError(11196, 1, "Failed to write component [%s] view\n", node->name);
    return false;
  }
  return true;
}

// The appearances must be complete before this runs. They are numbered backwards, so adding one
// more would shift the numbers already written: the first of three has the number 2, but the first
// of four has 3. An appearance that isn't in the table would silently get 0.
bool writeComponentOverrides(Context* context, const dvfAssembly* node) {
  const dvfComponentOverride* o = dvfAssemblyDetailsGet(node).componentOverrides;
  for (; o; o = o->next) {
    Element element(&context->output, kInstanceAppearanceOverride);
    element.integer(0, "index", context->appearances.number(o->appearance));
    if (o->flags & kNotBelow) element.flag(1, "donot_recurse");
    if (o->path) element.text(2, "instance_component_path", system(o->path));
    if (o->faceIds.count > 0) {
      std::vector<std::string> ids;
      for (int32_t i = 0; i < o->faceIds.count; i++) ids.push_back(system(o->faceIds.strings[i]));
      // The count tells how many ids follow, so it must match the length of `ids`. Without faces,
      // both are left out.
      element.integer(4, "count", o->faceIds.count);
      element.textList("face_id", ids);
    }
    if (element.write()) continue;
    dpgError(11196, 1, "Failed to write component [%s] instance override\n", node->name);
    return false;
  }
  return true;
}

// Bits that can be combined: 3 means translated and rotated. They are unrelated to the masks in
// addPlacement.
enum Placement { TRANSLATED = 1, ROTATED = 2 };

// Compares exactly, without a tolerance, so a rounding error of 1e-16 already counts. ROTATED
// stands for any difference of the upper left 3x3 part from the identity, which includes scaling:
// a matrix with 2 in its first place gets it. The last column isn't examined.
int placementOf(const double matrix[16]) {
  int placement = matrix[12] != 0 || matrix[13] != 0 || matrix[14] != 0 ? TRANSLATED : 0;
  for (int row = 0; row < 3; row++) {
    for (int column = 0; column < 3; column++) {
      if (matrix[4 * row + column] != (row == column ? 1 : 0)) placement |= ROTATED;
    }
  }
  return placement;
}

void addPlacement(Element* element, const dvfAssembly* child) {
  const double* matrix = child->transform;
  // A child without a placement of its own takes that of the component it refers to. As soon as
  // its own matrix moves or turns it, that matrix is used alone; the two are not multiplied.
  if (placementOf(matrix) == 0 && child->instanceOf) matrix = child->instanceOf->transform;
  const int placement = placementOf(matrix);
  if (placement & TRANSLATED) element->translation(2, "translation", matrix + 12);
  if (placement & ROTATED) {
    double rotation[9];
    // Drops the fourth column: the places 0-2, 4-6 and 8-10 of the matrix become the nine numbers
    // of the rotation.
    for (int row = 0; row < 3; row++) std::copy_n(matrix + 4 * row, 3, rotation + 3 * row);
    element->orientation(4, "orientation", rotation);
  }
}

// Flattens the overrides into pairs of one face and one appearance. An override for two faces and
// another for one face give a count of 3, and the first two pairs have the same appearance number.
// The two lists grow together, so that equal places belong together. Overrides without faces add
// nothing.
void addFaceOverrides(const Context& context, Element* element, const dvfAssembly* child) {
  std::vector<std::string> ids;
  std::vector<uint32_t> appearances;
  for (const dvfFaceOverride* o = dvfAssemblyDetailsGet(child).faceOverrides; o; o = o->next) {
    for (int32_t i = 0; i < o->faceIds.count; i++) {
      ids.push_back(system(o->faceIds.strings[i]));
      appearances.push_back(context.appearances.number(o->appearance));
    }
  }
  if (ids.empty()) return;
  element->integer(0x200, "face_appearance_overrides", static_cast<uint32_t>(ids.size()));
  element->pairList("face_id", ids, "appearance_index", appearances);
}

// Reports no error itself; writeInstances does this for it. The target must already have its
// number, which writeSubtree assigns just before writing a component.
bool writeInstance(Context* context, const dvfAssembly* child) {
  const dvfAssembly* target = child->instanceOf ? child->instanceOf : child;
  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(child);
  // A substitute is hidden with everything below it, whatever its flags say. Otherwise a flag
  // counts if either the child or its target has it, so an instance can't show again what its
  // target hides.
  const uint8_t hidden = child->relation == DVF_RELATION_SUBSTITUTE
                             ? DVF_HIDE_SELF | DVF_HIDE_CHILDREN
                             : child->displayFlags | target->displayFlags;

  Element element(&context->output, kComponentInstance);
  element.integer(0, "index", target->index);
  if (child->relation != 0) element.integer(1, "relation", child->relation);
  addPlacement(&element, child);
  if (child->id) element.text(8, "id", system(child->id));
  // The name is written only if it differs from that of the target, as the instance refers to the
  // target anyway. A child without `instanceOf` is its own target, so its name is already in its
  // component.
  if (child->name && child->instanceOf && strcmp(child->name, dpgEmptyIfNull(target->name)) != 0) {
    element.text(16, "name", system(child->name));
  }
  if (hidden & DVF_HIDE_SELF) element.flag(32, "hide_self");
  if (hidden & DVF_HIDE_CHILDREN) element.flag(64, "hide_child");
  if (context->mode >= MODE_V3D && child->phantom) element.flag(128, "phantom");
  if (details.hasTransparency) {
    element.floats(0x100, "transparency_override", {&details.transparency, 1});
  }
  if (context->mode >= MODE_V3D) addFaceOverrides(*context, &element, child);

  const uint32_t flags = child->appearanceFlags;
  const bool coloured = child->appearance && !(flags & DVF_APPEARANCE_IGNORED);
  // With an appearance override, the instance stays open to contain it, and must then be closed
  // with end(). Otherwise the element is complete here.
  if (!element.write(coloured)) return false;
  if (!coloured) return true;
  Element appearance(&context->output, kAppearanceOverride);
  appearance.integer(0, "index", context->appearances.number(child->appearance));
  if (flags & DVF_APPEARANCE_NOT_SELF) appearance.flag(1, "not_self");
  if (flags & DVF_APPEARANCE_NOT_CHILDREN) appearance.flag(2, "not_child");
  return appearance.write() && end(&context->output, kComponentInstance);
}

bool writeInstances(Context* context, const dvfAssembly* node) {
  // The shapes of the children are already part of this component's shape, so instances would show
  // them twice.
  if (isCollapsed(node)) return true;
  for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (isExcluded(child) || writeInstance(context, child)) continue;
    // For the message: an instance without a name is reported under the name of its target.
    const dvfAssembly* named = child->name || !child->instanceOf ? child : child->instanceOf;
    dpgError(11199, 1, "Failed to write component [%s] instance [%s]\n", node->name,
             dpgEmptyIfNull(named->name));
    return false;
  }
  return true;
}

// The caller must make sure that the group has a name. The start is written as an element with
// children, so end() has to follow even if there are no layers.
bool writeLayerGroup(Context* context, const dvfLayerGroup* group) {
  Element start(&context->output, kModelLayerGroup);
  start.text(0, "name", system(group->name));
  if (!start.write(true)) {
    dpgError(11196, 1, "Failed to write layerGroup [%s] \n", group->name);
    return false;
  }
  for (const dvfLayerInfo* layer = group->layers; layer; layer = layer->next) {
    Element element(&context->output, kLayerInfo);
    element.text(0, "name", system(layer->name));
    if (layer->hidden) element.flag(1, "hidden");
    if (element.write()) continue;
    dpgError(11196, 1, "Failed to write layerInfo for layer [%s] on layerGroup [%s] \n",
             dpgEmptyIfNull(layer->name), group->name);
    return false;
  }
  if (end(&context->output, kModelLayerGroup)) return true;
  dpgError(11200, 1, "Failed to write layerGroup [%s] end\n", group->name);
  return false;
}

bool writeLayerGroups(Context* context, const dvfAssembly* node) {
  const dvfLayerGroup* group = dvfAssemblyDetailsGet(node).layerGroups;
  for (; group; group = group->next) {
    // A group without a name is skipped together with its layers.
    if (group->name && !writeLayerGroup(context, group)) return false;
  }
  return true;
}

bool writeComponent(Context* context, dvfAssembly* node) {
  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(node);
  const bool states = (context->file->outputFlags & DVF_OUTPUT_AUTHOR_STATE) != 0;
  // The views belong to the whole file, so only the root definition gets them.
  const bool views = node == context->file->rootDefinition && context->file->views;
  // Whether the element stays open must be known before its start is written. This condition
  // therefore has to cover everything that the calls below can write; a new kind of content needs
  // a term here, too. It may be true although nothing follows, for example if all views were
  // rejected. Then the component is empty but still closed.
  const bool children = node->shapeFileName || hasViewables(node) || views ||
                        (node->firstChild && !isCollapsed(node)) ||
                        (context->mode >= MODE_V3A && details.componentOverrides) ||
                        details.layerGroups || (states && details.altReps) ||
                        hasStates(*context, node);

  Element element(&context->output, kComponent);
  element.symbolText(0, "name", system(node->name));
  if (context->mode >= MODE_V3C && node->componentType != 0) {
    element.integer(1, "type", node->componentType);
  }
  addUnit(&element, 2, "model_length_unit", node->lengthUnit);
  addUnit(&element, 4, "display_length_unit", node->displayLengthUnit);
  addUnit(&element, 8, "model_mass_unit", node->massUnit);
  addUnit(&element, 16, "display_mass_unit", node->displayMassUnit);
  // For older modes, the default appearance is dropped without a message.
  if (context->mode >= MODE_V3B && details.defaultAppearance) {
    element.integer(64, "default_appearance_index",
                    context->appearances.number(details.defaultAppearance));
  }
  if (!element.write(children)) {
    dpgError(11194, 1, "Failed to write component [%s]\n", node->name);
    return false;
  }
  if (!children) return true;
  // The first step that fails ends the chain. Nothing is reported here because the steps report
  // their own errors.
  if ((node->shapeFileName && !writeShapeSource(context, node)) ||
      (states && !writeAlternateShapes(context, node)) || !writeViewables(context, node) ||
      !writeStates(context, node) || (views && !writeViews(context, node)) ||
      (context->mode >= MODE_V3A && !writeComponentOverrides(context, node)) ||
      !writeInstances(context, node) || !writeLayerGroups(context, node)) {
    return false;
  }
  if (end(&context->output, kComponent)) return true;
  dpgError(11200, 1, "Failed to write component [%s] end\n", node->name);
  return false;
}

// Writes a reference to a component that has its own structure file. Returns false after reporting
// an error.
bool writeProxy(Context* context, const dvfAssembly* node) {
  // writeSubtree has checked that there is a source.
  const dvfSource& source = *node->source;
  Element element(&context->output, kComponentProxy);
  element.symbolText(0, "name", system(node->name));
  if (source.kind == DVF_SOURCE_URL) {
    // Unlike the other names here, the URL is passed on without a conversion from the system's
    // character set.
    element.text(0, "file_name", source.path);
    if (source.workspace) element.text(2, "map_file_name", source.workspace);
    if (element.write()) return true;
    dpgError(11198, 1, "Failed to write URL component_proxy [%s]\n", dpgEmptyIfNull(source.path));
    return false;
  }

  const std::string name = dvfFileLinkReference(context->file, DVF_FOLDER_VIEWER, &source) + ".kss";
  element.text(0, "file_name", system(name.c_str()));
  const int32_t mode = dvfDriver.singleLevelModeGet();
  // If each level has its own file, the proxy also tells which model file, part and form it stands
  // for. The folder of the model file is left out.
  if (mode == kSingleLevel || mode == kViewSingle) {
    char* tagged = dpgSourceNameCreate(dpgFileNameSkipPath(dpgEmptyIfNull(source.path)), nullptr,
                                       nullptr, source.part, source.form);
    element.text(4, "hqn_info", system(tagged));
    free(tagged);
  }
  if (element.write()) return true;
  dpgError(11198, 1, "Failed to write component_proxy [%s]\n", name.c_str());
  return false;
}

// Numbers and writes the children before the node itself. If A contains B and C, and B contains D,
// then D gets 0, B 1, C 2 and A 3. The elements don't contain their numbers, so the number must
// stay equal to the position among all components and proxies. Children that are instances or were
// merged into their parent are passed over with all that is below them.
bool writeSubtree(Context* context, dvfAssembly* node) {
  for (dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (isComponent(child) && !writeSubtree(context, child)) return false;
  }
  if (!isLibrary(node)) {
    node->index = context->componentCount++;
    return writeComponent(context, node);
  }
  // A library with children only groups them: it gets neither a number nor an element. One without
  // children stands for a component in another file and becomes a proxy.
  if (node->firstChild) return true;
  if (!node->source) {
    dpgWarning(1, "ED2 Writer: Got template library without a name\n");
    // Not an error: the library is left out, no number is used up, and writing goes on.
    return true;
  }
  node->index = context->componentCount++;
  return writeProxy(context, node);
}

}  // namespace

// The count goes on from one library to the next. Their order matters: an instance can only refer
// to a component that already has its number, and readStructure in contents.cpp takes the last
// component in the section as the top one.
bool writeComponents(Context* context) {
  for (dvfAssembly* node = context->file->libraries; node; node = node->nextSibling) {
    if (!writeSubtree(context, node)) return false;
  }
  return true;
}

}  // namespace kss
