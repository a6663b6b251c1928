// The structure section: components, each before those that place it, and their instances.
#include <algorithm>
#include <cstring>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/alt_rep.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/layer_group.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output.h"
#include "structure/dvf/overrides.h"
#include "structure/dvf/source.h"
#include "writers/kss/context.h"

namespace kss {
namespace {

constexpr uint8_t kHidingRelation = 4;

const char* System(const char* text) { return dpgStringSystemToUtf8(text); }
const char* Dapi(const char* text) { return dpgStringDapiToUtf8(text); }
const char* Shown(const char* text) { return text ? text : ""; }

void AddUnit(Element* element, uint32_t mask, const char* name, uint8_t unit) {
  if (unit >= 3) element->Integer(mask, name, unit);
}

void AddBox(Element* element, const float box[6]) {
  if (box[0] != DVF_BOX_LIMIT) element->Floats(1, "bbox", {box, 6});
}

// "frame.???" stands for the job's own kind of shape file.
std::string ShapeFileName(const Context& context, const dvfAssembly* node) {
  std::string name = node->shapeFileName;
  if (name.ends_with(".???")) {
    name.resize(name.size() - 4);
    name += Shown(context.file->shapeExtension);
  }
  return name;
}

bool WriteShapeSource(Context* context, const dvfAssembly* node) {
  Element element(&context->output, kShapeSource);
  element.Text(0, "file_name", Dapi(ShapeFileName(*context, node).c_str()));
  AddBox(&element, node->boundingBox);
  if (node->shapeIndex != 0) element.Integer(2, "index", node->shapeIndex);
  if (element.Write()) return true;
  dpgError(11195, 1, "Failed to write component [%s] shape\n", node->name);
  return false;
}

bool WriteAlternateShapes(Context* context, const dvfAssembly* node) {
  const dvfAltRep* rep = dvfAssemblyDetailsGet(node).altReps;
  for (; rep; rep = rep->next) {
    Element element(&context->output, kAlternateShapeSource);
    element.Text(0, "id", Dapi(rep->id));
    element.Text(0, "file_name", Dapi(rep->fileName));
    AddBox(&element, rep->boundingBox);
    if (element.Write()) continue;
    dpgError(11195, 1, "Failed to write component [%s] alternate shape source info\n", node->name);
    return false;
  }
  return true;
}

bool WriteComponentOverrides(Context* context, const dvfAssembly* node) {
  const dvfComponentOverride* o = dvfAssemblyDetailsGet(node).componentOverrides;
  for (; o; o = o->next) {
    Element element(&context->output, kInstanceAppearanceOverride);
    element.Integer(0, "index", o->appearance->writerIndex);
    if (o->flags & 1) element.Flag(1, "donot_recurse");
    if (o->path) element.Text(2, "instance_component_path", System(o->path));
    if (o->faceIds.count > 0) {
      std::vector<std::string> ids;
      for (int32_t i = 0; i < o->faceIds.count; i++) ids.push_back(System(o->faceIds.strings[i]));
      element.Integer(4, "count", o->faceIds.count);
      element.TextList("face_id", ids);
    }
    if (element.Write()) continue;
    dpgError(11196, 1, "Failed to write component [%s] instance override\n", node->name);
    return false;
  }
  return true;
}

enum Placement { TRANSLATED = 1, ROTATED = 2 };

int PlacementOf(const double matrix[16]) {
  int placement = matrix[12] != 0 || matrix[13] != 0 || matrix[14] != 0 ? TRANSLATED : 0;
  for (int row = 0; row < 3; row++) {
    for (int column = 0; column < 3; column++) {
      if (matrix[4 * row + column] != (row == column ? 1 : 0)) placement |= ROTATED;
    }
  }
  return placement;
}

void AddPlacement(Element* element, const dvfAssembly* child) {
  const double* matrix = child->transform;
  if (PlacementOf(matrix) == 0 && child->instanceOf) matrix = child->instanceOf->transform;
  const int placement = PlacementOf(matrix);
  if (placement & TRANSLATED) element->Translation(2, "translation", matrix + 12);
  if (placement & ROTATED) {
    double rotation[9];
    for (int row = 0; row < 3; row++) std::copy_n(matrix + 4 * row, 3, rotation + 3 * row);
    element->Orientation(4, "orientation", rotation);
  }
}

void AddFaceOverrides(Element* element, const dvfAssembly* child) {
  std::vector<std::string> ids;
  std::vector<uint32_t> appearances;
  for (const dvfFaceOverride* o = dvfAssemblyDetailsGet(child).faceOverrides; o; o = o->next) {
    for (int32_t i = 0; i < o->faceIds.count; i++) {
      ids.push_back(System(o->faceIds.strings[i]));
      appearances.push_back(o->appearance->writerIndex);
    }
  }
  if (ids.empty()) return;
  element->Integer(0x200, "face_appearance_overrides", static_cast<uint32_t>(ids.size()));
  element->PairList("face_id", ids, "appearance_index", appearances);
}

bool WriteInstance(Context* context, const dvfAssembly* child) {
  const dvfAssembly* target = child->instanceOf ? child->instanceOf : child;
  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(child);
  const uint8_t hidden = child->relation == kHidingRelation
                             ? DVF_HIDE_SELF | DVF_HIDE_CHILDREN
                             : child->displayFlags | target->displayFlags;

  Element element(&context->output, kComponentInstance);
  element.Integer(0, "index", target->index);
  if (child->relation != 0) element.Integer(1, "relation", child->relation);
  AddPlacement(&element, child);
  if (child->id) element.Text(8, "id", System(child->id));
  if (child->name && child->instanceOf && strcmp(child->name, Shown(target->name)) != 0) {
    element.Text(16, "name", System(child->name));
  }
  if (hidden & DVF_HIDE_SELF) element.Flag(32, "hide_self");
  if (hidden & DVF_HIDE_CHILDREN) element.Flag(64, "hide_child");
  if (context->mode >= 8 && child->phantom) element.Flag(128, "phantom");
  if (details.hasTransparency) {
    element.Floats(0x100, "transparency_override", {&details.transparency, 1});
  }
  if (context->mode >= 8) AddFaceOverrides(&element, child);

  const uint32_t flags = child->appearanceFlags;
  const bool coloured = child->appearance && !(flags & DVF_APPEARANCE_IGNORED);
  if (!element.Write(coloured)) return false;
  if (!coloured) return true;
  Element appearance(&context->output, kAppearanceOverride);
  appearance.Integer(0, "index", child->appearance->writerIndex);
  if (flags & DVF_APPEARANCE_NOT_SELF) appearance.Flag(1, "not_self");
  if (flags & DVF_APPEARANCE_NOT_CHILDREN) appearance.Flag(2, "not_child");
  return appearance.Write() && End(&context->output, kComponentInstance);
}

bool WriteInstances(Context* context, const dvfAssembly* node) {
  if (IsCollapsed(node)) return true;
  for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (IsExcluded(child) || WriteInstance(context, child)) continue;
    const dvfAssembly* named = child->name || !child->instanceOf ? child : child->instanceOf;
    dpgError(11199, 1, "Failed to write component [%s] instance [%s]\n", node->name,
             Shown(named->name));
    return false;
  }
  return true;
}

bool WriteLayerGroup(Context* context, const dvfLayerGroup* group) {
  Element start(&context->output, kModelLayerGroup);
  start.Text(0, "name", System(group->name));
  if (!start.Write(true)) {
    dpgError(11196, 1, "Failed to write layerGroup [%s] \n", group->name);
    return false;
  }
  for (const dvfLayerInfo* layer = group->layers; layer; layer = layer->next) {
    Element element(&context->output, kLayerInfo);
    element.Text(0, "name", System(layer->name));
    if (layer->hidden) element.Flag(1, "hidden");
    if (element.Write()) continue;
    dpgError(11196, 1, "Failed to write layerInfo for layer [%s] on layerGroup [%s] \n",
             Shown(layer->name), group->name);
    return false;
  }
  if (End(&context->output, kModelLayerGroup)) return true;
  dpgError(11200, 1, "Failed to write layerGroup [%s] end\n", group->name);
  return false;
}

bool WriteLayerGroups(Context* context, const dvfAssembly* node) {
  const dvfLayerGroup* group = dvfAssemblyDetailsGet(node).layerGroups;
  for (; group; group = group->next) {
    if (group->name && !WriteLayerGroup(context, group)) return false;
  }
  return true;
}

bool WriteComponent(Context* context, const dvfAssembly* node) {
  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(node);
  const bool states = (context->file->outputFlags & DVF_OUTPUT_AUTHOR_STATE) != 0;
  if (details.viewables || (node == context->file->rootDefinition && context->file->views) ||
      (states && details.stateItems)) {
    dvfNotBuilt("a structure file with drawings, documents, views or author states");
    return false;
  }
  const bool children = node->shapeFileName || (node->firstChild && !IsCollapsed(node)) ||
                        (context->mode >= 5 && details.componentOverrides) || details.layerGroups ||
                        (states && details.altReps);

  Element element(&context->output, kComponent);
  element.SymbolText(0, "name", System(node->name));
  if (context->mode >= 7 && node->componentType != 0) {
    element.Integer(1, "type", node->componentType);
  }
  AddUnit(&element, 2, "model_length_unit", node->lengthUnit);
  AddUnit(&element, 4, "display_length_unit", node->displayLengthUnit);
  AddUnit(&element, 8, "model_mass_unit", node->massUnit);
  AddUnit(&element, 16, "display_mass_unit", node->displayMassUnit);
  if (context->mode >= 6 && details.defaultAppearance) {
    element.Integer(64, "default_appearance_index", details.defaultAppearance->writerIndex);
  }
  if (!element.Write(children)) {
    dpgError(11194, 1, "Failed to write component [%s]\n", node->name);
    return false;
  }
  if (!children) return true;
  if ((node->shapeFileName && !WriteShapeSource(context, node)) ||
      (states && !WriteAlternateShapes(context, node)) ||
      (context->mode >= 5 && !WriteComponentOverrides(context, node)) ||
      !WriteInstances(context, node) || !WriteLayerGroups(context, node)) {
    return false;
  }
  if (End(&context->output, kComponent)) return true;
  dpgError(11200, 1, "Failed to write component [%s] end\n", node->name);
  return false;
}

// A component that lies in a structure file of its own.
bool WriteProxy(Context* context, const dvfAssembly* node) {
  const dvfSource& source = *node->source;
  Element element(&context->output, kComponentProxy);
  element.SymbolText(0, "name", System(node->name));
  if (source.kind == DVF_SOURCE_URL) {
    element.Text(0, "file_name", source.path);
    if (source.workspace) element.Text(2, "map_file_name", source.workspace);
    if (element.Write()) return true;
    dpgError(11198, 1, "Failed to write URL component_proxy [%s]\n", Shown(source.path));
    return false;
  }

  char* relative = dvfFileNameRelative(context->outputName.c_str(), Shown(source.outputName));
  const std::string name = std::string(Shown(relative)) + ".kss";
  free(relative);
  element.Text(0, "file_name", System(name.c_str()));
  const int32_t mode = dvfDriver.singleLevelModeGet();
  if (mode == 1 || mode == 3) {
    char* tagged = dpgSourceNameCreate(dpgFileNameSkipPath(Shown(source.path)), nullptr, nullptr,
                                       source.part, source.form);
    element.Text(4, "hqn_info", System(tagged));
    free(tagged);
  }
  if (element.Write()) return true;
  dpgError(11198, 1, "Failed to write component_proxy [%s]\n", name.c_str());
  return false;
}

bool WriteSubtree(Context* context, dvfAssembly* node) {
  for (dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (!child->instanceOf && !WriteSubtree(context, child)) return false;
  }
  if (!IsLibrary(node)) {
    node->index = context->componentCount++;
    return WriteComponent(context, node);
  }
  if (node->firstChild) return true;
  if (!node->source) {
    dpgWarning(1, "ED2 Writer: Got template library without a name\n");
    return true;
  }
  node->index = context->componentCount++;
  return WriteProxy(context, node);
}

}  // namespace

bool WriteComponents(Context* context) {
  for (dvfAssembly* node = context->file->libraries; node; node = node->nextSibling) {
    if (!WriteSubtree(context, node)) return false;
  }
  return true;
}

}  // namespace kss
