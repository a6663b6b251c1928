// Writes a component and everything below it: an Assembly, or KeyFrames for a component that moves.
// A library becomes a DefineLibrary, or a UseLibrary if it has its own file.
//
//   Assembly (Name="bolt_2"; Template="lib_bolt.prt/bolt.prt"; id="O:/frame/41") {
//     Comment {"ksInstanceId=41"}
//     Position    { 0.1, 0, 0 }
//     UserData(Name="assemblyAttr") { dfString "Material" {"steel"} }
//     Visual { Geometry {"frame_3"} FrontMaterial {"frame:Cff0000"} ... }
//     Light { ... }
//     Assembly ...
//   }
//
// A component takes its position, shape and other properties from its template unless it has its
// own.
#include <algorithm>
#include <numbers>

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dm/quaternion.h"
#include "geometry/dmd/matrix.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/key_frames.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/source.h"
#include "structure/dvf/units.h"
#include "writers/shared/output_file.h"
#include "writers/shared/tree.h"
#include "writers/vdi/scene.h"
#include "writers/viz2/writer.h"

namespace vdi {
namespace {

enum : int32_t { NO_NAME = 11158 };

constexpr char kConstraints[] =
    "Constraints {\n"
    "  LockX     \n"
    "  LockY     \n"
    "  LockZ     \n"
    "  LockRoll  \n"
    "  LockYaw   \n"
    "  LockPitch \n"
    "}";
constexpr char kCameraEvents[] =
    "Event  {\n"
    "  Activate  { vdCameraActivate(\".\");}\n"
    "  Enter  { vdCameraEnter(\".\");}\n"
    "  Leave  { vdCameraLeave(\".\");}\n"
    "}";

bool isLibrary(const dvfAssembly* node) { return node->flags & DVF_ASSEMBLY_LIBRARY; }

const dvfKeyFrames* keyFramesOf(const dvfAssembly* node) {
  return dvfAssemblyDetailsGet(node).keyFrames;
}

// Returns null if the library has no source or its source has no output name. UseLibrary can't
// refer to such a library.
const char* libraryFile(const dvfAssembly* library) {
  return library->source ? library->source->outputName : nullptr;
}

template <class Number>
std::string braced(const Number* numbers, size_t count, int digits = 6) {
  return "{ " + writers::list(numbers, count, ", ", digits) + " }";
}

// Compares exactly, so a value that is off by the last bit still counts as different and is
// written.
bool isAll(const double values[3], double value) {
  return values[0] == value && values[1] == value && values[2] == value;
}

}  // namespace

struct Scene::Component {
  const dvfAssembly* node = nullptr;
  // The definition of which the component is an instance, if its content is written as part of this
  // component. Null if the component has no definition, or if it refers to a template, which is a
  // definition in a library.
  const dvfAssembly* definition = nullptr;
  std::string path;  // path of the template; "" if there is none
  std::string name;  // "" if there is none
  // Has no value if the component gets no id; then nothing below it gets one either.
  Id id;
};

std::string Scene::nameOf(const dvfAssembly* node) const {
  const auto known = names_.find(node);
  return known != names_.end() ? known->second : flatName(node->name);
}

// Decides whether a pass leaves out a node. Unless the settings ask for libraries, one with
// children is written only if a direct child has key frames. In the pass LIBRARIES, a node that
// isn't a library needs key frames itself.
bool Scene::isSkipped(const dvfAssembly* node, Pass pass) const {
  // This test precedes the settings because they can't help here: there is neither a name to
  // define nor a file to refer to.
  if (isLibrary(node) && !node->name && !libraryFile(node)) return true;
  if (settings_.outputLibrary) return false;
  if (settings_.outputTopLibrary && node == file_->rootLibrary) return false;
  if (isLibrary(node) && node->firstChild) {
    for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
      if (keyFramesOf(child)) return false;
    }
    return true;
  }
  return pass == LIBRARIES && !isLibrary(node) && !keyFramesOf(node);
}

// Sets `path` for every instance, but `definition` only if the content is written in place. From
// these two, putComponentHead() and putBody() tell whether to refer to a template or to unfold the
// definition.
void Scene::findTemplate(Component* component) const {
  const dvfAssembly* definition = component->node->instanceOf;
  if (!definition) return;
  if (isLibrary(definition)) {
    if (!definition->source) dpgWarning(1, "VDI Writer: Got template library without a name\n");
    const std::string name = dvfDefinitionName(definition);
    const std::string library =
        definition->source ? dvfLibraryName(definition->source) : "lib_" + name;
    component->path = sharedName(library.c_str()) + "/" + sharedName(name.c_str());
    return;
  }
  // A definition outside a library is addressed through its parent, as in "frame/bolt", or "/bolt"
  // if it has no parent.
  component->path =
      (definition->parent ? nameOf(definition->parent) : "") + "/" + nameOf(definition);
  // With outputLibrary, an instance without children just refers to this path. In the other cases
  // the definition's content is written again in each instance.
  if (!settings_.outputLibrary || component->node->firstChild) component->definition = definition;
}

// Returns a unique id for a component, such as "/frame/41". `prefix` is the id of its parent. If
// the id is already taken, returns "/frame/41_1" and so on.
Scene::Id Scene::makeId(const Component& component, const Id& prefix) {
  if (!prefix) return {};
  // The first text that isn't empty ends the id: the node's id, its name, the definition's name or
  // the template's path. findTemplate() must have run before, since it provides the last two.
  std::string leaf = writers::languageText(component.node->id);
  if (leaf.empty()) leaf = component.name;
  if (leaf.empty() && component.definition) leaf = nameOf(component.definition);
  if (leaf.empty()) leaf = component.path;
  if (leaf.empty()) return {};
  return ids_.take(*prefix + "/" + leaf);
}

// ---- Blocks

bool Scene::putNode(const dvfAssembly* node, Pass pass, const Id& prefix) {
  // A skipped node counts as success. False is returned only after an error, and putBody() passes
  // it up, which ends the whole recursion.
  if (isSkipped(node, pass)) return true;
  // An instance may lack a name because putComponentHead() can fall back on its definition or
  // template.
  if (!node->name && !node->instanceOf && !isLibrary(node)) {
    dpgError(NO_NAME, 1, "Cannot save nameless assembly\n");
    return false;
  }
  Component component;
  component.node = node;
  component.name = nameOf(node);
  findTemplate(&component);
  component.id = makeId(component, prefix);
  // Starts with the quote that ends the value before it and leaves its own value open, so it fits
  // in front of a closing quote.
  const std::string id = component.id ? "\"; id=\"O:" + escaped(*component.id) : "";

  if (!isLibrary(node)) {
    // A component that moves is complete with its frames: no body and no children follow.
    if (const dvfKeyFrames* frames = keyFramesOf(node)) {
      putKeyFrames(component, frames);
      return true;
    }
    // The block opened here, or by DefineLibrary below, stays open for putBody(). It is closed
    // after that even if the body fails.
    putComponentHead(component);
  } else if (node->firstChild) {
    open("DefineLibrary (Name=\"" + escapedName(component.name) + id + "\") ");
    text_ += settings_.inserts.library;
  } else {
    // A library that has a name but neither children nor a file leaves nothing in the scene.
    if (!libraryFile(node)) return true;
    const std::string path = dvfFileLinkReference(file_, DVF_FOLDER_SCENE, node->source);
    open("UseLibrary (File=\"" + escaped(path) + "\") ");
    close();
    return true;
  }
  const bool good = putBody(component, pass);
  close();
  return good;
}

// Opens the block of a component; putNode() closes it. Every branch for the name leaves its last
// value without the closing quote. So an id can follow in the same way with or without a template,
// and a single quote then ends the head.
void Scene::putComponentHead(const Component& c) {
  const dvfAssembly* node = c.node;
  // True if the template is only named here, not unfolded.
  const bool refers = !c.path.empty() && !c.definition;
  // A component that has children of its own can't be an instance of a template (a definition in a
  // library). Instead, it gets an additional child that refers to the template.
  const bool holdsStub = refers && node->firstChild;
  const std::string path = escapedName(c.path);

  std::string head = "Assembly (";
  if (!c.name.empty()) {
    head += "Name=\"" + escapedName(c.name);
    if (refers && !holdsStub) head += "\"; Template=\"" + path;
  } else if (c.definition) {
    head += "Name=\"" + escapedName(nameOf(c.definition));
  } else if (refers && !holdsStub) {
    head += "Template=\"" + path;
  } else {
    // This happens, for instance, to a nameless component with children of its own, whose template
    // is named only in the stub.
    head += "Name=\"Unresolved";
  }
  if (c.id) head += "\"; id=\"O:" + escaped(*c.id);
  head += '"';
  if (node->flags & DVF_ASSEMBLY_LOAD) head += "; Load=On";
  if (node->flags & DVF_ASSEMBLY_CAMERA) {
    head += "; type=camera";
  } else if (node->flags & DVF_ASSEMBLY_ANNOTATION) {
    head += "; type=annotation";
  }
  open(head + ") ");
  text_ += refers && !holdsStub ? settings_.inserts.instance : settings_.inserts.assembly;
  // The component's block is already open, so the stub becomes its first child. For "bolt_2" it is
  // called "bolt_2_stub" and carries the Template that the head had to leave out.
  if (holdsStub) {
    const std::string name = c.name.empty() ? path.substr(path.rfind('/')) : escapedName(c.name);
    open("Assembly (Name=\"" + name + "_stub\"; Template=\"" + path + "\") ");
    close();
  }
}

bool Scene::putBody(const Component& c, Pass pass) {
  const dvfAssembly* node = c.node;
  const auto comment = [this](const std::string& text) {
    put("Comment {\"" + escaped(text) + "\"}");
  };
  if (node->id) comment("ksInstanceId=" + writers::languageText(node->id));
  // Without outputLibrary, the root definition is unfolded in its instances, so they get these
  // comments too.
  if (node == file_->rootDefinition ||
      (!settings_.outputLibrary && node->instanceOf && node->instanceOf == file_->rootDefinition)) {
    const dvfSource* source = file_->rootSource;
    if (source && source->path) comment("ksSourceFile=" + writers::languageText(source->path));
    const double metres = dvfLengthUnitMetres(node->lengthUnit);
    if (metres != 0) comment("ksModelUnit=" + writers::general(metres));
  }
  putPlacement(c);
  putUserData(node);
  // The attributes of both are written, unlike shape and appearance, where the node's own value
  // replaces that of the definition.
  if (c.definition) putUserData(c.definition);
  if (!isLibrary(node)) putVisual(c);

  const dvfLight* light = dvfAssemblyDetailsGet(node).light;
  // A light of the node's own takes precedence over the definition's.
  if (!light && c.definition) light = dvfAssemblyDetailsGet(c.definition).light;
  if (light) putLight(light);
  if (settings_.constrain && !isLibrary(node)) put(kConstraints);
  if (node->flags & DVF_ASSEMBLY_CAMERA) put(kCameraEvents);

  // The root library gets the root definition as its content instead of its list of children. The
  // change to the pass ROOT matters: in the pass LIBRARIES, isSkipped() would drop an ordinary
  // definition without key frames.
  if (!settings_.outputLibrary && settings_.outputTopLibrary && node == file_->rootLibrary) {
    return !file_->rootDefinition || putNode(file_->rootDefinition, ROOT, c.id);
  }
  // If the component refers to a template, c.definition is null and the template's children aren't
  // repeated here. The first child that fails ends the loop.
  for (const auto& children : writers::childListsOf(node, c.definition)) {
    for (const dvfAssembly* child : children) {
      if (!putNode(child, pass, c.id)) return false;
    }
  }
  return true;
}

// ---- The contents of a component

void Scene::putPlacement(const Component& c) {
  // The matrix of a template isn't looked up, as c.definition is null then. If the component has
  // none of its own either, no position is written and that of the template applies.
  const double* own = writers::placementOf(c.node, c.definition);
  double matrix[16];
  std::copy_n(own ? own : dmdIdentity, 16, matrix);
  // In scenes the y axis points up, so the product is turned. That isn't necessary if the job has
  // already done so.
  if (c.node == file_->top && file_->axisMode != DVF_AXIS_Y_UP) {
    // The rows show where the axes go: x stays, y becomes -z and z becomes y. Only the top node is
    // turned, because everything below follows it.
    constexpr dmdMatrix kUpright = {1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1};
    dmdMatrixMultiply(matrix, matrix, kUpright);
  }
  constexpr int kDigits = 12;  // 6 would move a part by millimetres if it is kilometres away
  double translation[3], rotation[4], scale[3], angles[3];
  dmdMatrixDecompose(translation, rotation, scale, matrix);
  if (!isAll(translation, 0)) put("Position    " + braced(translation, 3, kDigits));
  // The quaternion 0, 0, 0, 1 means no rotation. isAll() looks at the first three numbers only, so
  // the fourth needs its own test.
  if (!isAll(rotation, 0) || rotation[3] != 1) {
    dmQuaternionToEulerZXY(angles, rotation);
    for (double& angle : angles) angle *= 180 / std::numbers::pi;
    put("Orientation " + braced(angles, 3, kDigits));
  }
  if (!isAll(scale, 1)) put("Scale       " + braced(scale, 3, kDigits));
}

void Scene::putAttributes(const char* name, const dpgAttrList& attributes) {
  open("UserData(Name=\"" + escaped(writers::languageText(name ? name : "assemblyAttr")) + "\") ");
  for (int32_t i = 0; i < attributes.count; i++) {
    const dpgAttrEntry* entry = attributes.entries[i];
    // An entry whose key has an empty name is left out with all its values.
    if (!*entry->key->name) continue;
    // A key with several values yields one dfString for each, all with the same name.
    for (int32_t value = 0; value < entry->count; value++) {
      put("dfString \"" + escaped(writers::languageText(entry->key->name)) + "\" {\"" +
          escaped(writers::languageText(entry->values[value])) + "\"}");
    }
  }
  close();
}

void Scene::putUserData(const dvfAssembly* node) {
  if (node->attributes.count > 0) putAttributes(nullptr, node->attributes);
  // Groups get a block even if they are empty, whereas the node's own attributes need at least one
  // entry.
  for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
    putAttributes(group->name, group->attributes);
  }
}

void Scene::putVisual(const Component& c) {
  // Each field is decided separately, so an instance can combine its own appearance with the shape
  // of its definition.
  const auto first = [&](auto* dvfAssembly::*field) {
    return c.node->*field || !c.definition ? c.node->*field : c.definition->*field;
  };
  const char* shape = first(&dvfAssembly::shapeFileName);
  const dappAppearance* appearance = first(&dvfAssembly::appearance);
  // Hiding isn't replaced by the node's own value: a flag on either the node or its definition is
  // enough.
  const bool hidden = c.node->relation == DVF_RELATION_SUBSTITUTE ||
                      (c.node->displayFlags & DVF_HIDE_SELF) ||
                      (c.definition && (c.definition->displayFlags & DVF_HIDE_SELF));
  // A component that is merely hidden still needs the block for its State. Returning here also
  // leaves out the Collision at the end.
  if (!shape && !appearance && !hidden) return;
  open("Visual ");
  if (shape) {
    const std::string path = pathTo(DVF_FOLDER_GEOMETRY, shape);
    put("Geometry {\"" + escaped(path.substr(0, path.rfind('.'))) + "\"}");
  }
  if (appearance && appearance->name) {
    const std::string material = escaped(dbgfMaterialReference(file_, appearance->name));
    put("FrontMaterial {\"" + material + "\"}");
    put("BackMaterial {\"" + material + "\"}");
  }
  if (hidden) put("State {Off}");
  close();
  if (settings_.collide) put("Collision {\n  State {On}\n}");
}

void Scene::putLight(const dvfLight* light) {
  constexpr const char* kTypes[] = {"Ambient", "Directional", "Point", "Spot"};
  // Keeps the index below within kTypes, whose order must match that of the type constants. A
  // light of another type is left out.
  if (light->type < DVF_LIGHT_AMBIENT || light->type > DVF_LIGHT_SPOT) return;
  open("Light ");
  put(std::string("Type {") + kTypes[light->type] + "}");
  put(light->off ? "State {Off}" : "State {On}");
  put("Colour {" + writers::list(light->colour, 3) + "}");
  if (light->type == DVF_LIGHT_SPOT) put("Cone {" + writers::list(light->coneAngles, 2) + "}");
  close();
}

void Scene::putKeyFrames(const Component& c, const dvfKeyFrames* frames) {
  const std::string path = escapedName(c.path);
  std::string head = "Keyframes (Template=\"" + path;
  if (!c.name.empty()) {
    head = "KeyFrames (Name=\"" + escapedName(c.name);
    if (!path.empty()) head += "\"; Template=\"" + path;
  }
  head += '"';
  // Attributes are written only where they say something: a total time above 0, a loop count other
  // than 1.
  if (frames->totalTime > 0) head += "; TotalTime=" + writers::general(frames->totalTime);
  if (frames->interpolation == 1) head += "; PathInterpolation=Catmullrom";
  if (frames->loop != 1) head += "; Loop=" + std::to_string(frames->loop);
  if (frames->relative) head += "; Mode=Relative";
  open(head + ") ");
  if (frames->initiallyOff) put("State {Off}");
  for (const dvfKeyFrame* frame = frames->first; frame; frame = frame->next) {
    // A negative time stands for a frame without one, while 0 is a valid time and is written.
    open(frame->time >= 0 ? "Frame (Time=" + writers::general(frame->time) + ") " : "Frame ");
    // The flags tell which values a frame sets; the others are left out rather than written as
    // zeros.
    if (frame->flags & DVF_KEY_FRAME_POSITION) put("Position    " + braced(frame->position, 3));
    if (frame->flags & DVF_KEY_FRAME_ORIENTATION) {
      put("Orientation " + braced(frame->orientation, 4));
    }
    if (frame->flags & DVF_KEY_FRAME_SCALE) put("Scale       " + braced(frame->scale, 3));
    close();
  }
  close();
}

}  // namespace vdi
