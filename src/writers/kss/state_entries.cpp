// Writes the entries of author states, which are saved presentations of a model. Each entry says
// what a state changes about one component. The entries form a tree like that of the product, in
// which components are identified by their ids.
#include <algorithm>
#include <deque>
#include <numbers>
#include <unordered_map>
#include <utility>

#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dm/quaternion.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"
#include "structure/dvf/states/state_object.h"
#include "structure/dvf/states/state_view.h"
#include "writers/kss/state_writer.h"

namespace kss {
namespace {

constexpr const char* kAxes[] = {"x", "y", "z"};

// Returns the word by which the file names a display mode, such as "wireframe", or null for an
// unknown mode.
const char* renderMode(uint32_t mode) {
  static const char* const kWords[] = {nullptr,     "shaded",        "transparent",
                                       "wireframe", "wireframe_hlr", "wireframe_hlg"};
  return mode < std::size(kWords) ? kWords[mode] : nullptr;
}

const char* substituteType(int32_t type) {
  static const char* const kWords[] = {
      nullptr,       "partRepresentation",     "assemblyRepresentation",
      "interchange", "interchangeFamilyTable", "envelope",
      "none"};
  // The type is signed, so both ends are checked. For 0 or an unknown type, writeSubstitute()
  // leaves the attribute out.
  return type > 0 && type < static_cast<int32_t>(std::size(kWords)) ? kWords[type] : nullptr;
}

const char* ownMode(const dvfStateNode* node) {
  return renderMode((node->flags & DVF_STATE_NODE_SELF_MODE) >> DVF_STATE_NODE_SELF_MODE_SHIFT);
}

const char* childMode(const dvfStateNode* node) {
  return renderMode((node->flags & DVF_STATE_NODE_CHILD_MODE) >> DVF_STATE_NODE_CHILD_MODE_SHIFT);
}

// Names the values by axis, so `count` can be at most 3; 2 gives just x and y, as for a pan or a
// sketch point.
void addVector(Element* element, const double* values, int count = 3) {
  for (int i = 0; i < count; i++) addNumber(element, kAxes[i], values[i]);
}

// Writes the quaternion as an axis and an angle in degrees: a quarter turn comes as pi / 2 and is
// written as 90.
void addTurn(Element* element, const double quaternion[4]) {
  double axis[3], angle;
  dmQuaternionToAxisAngle(axis, &angle, quaternion);
  addVector(element, axis);
  addNumber(element, "a", angle * 180 / std::numbers::pi);
}

bool writeVector(Output* output, const char* name, const double* values, int count = 3) {
  // The code is 0 because these elements are known by their names alone. The functions here use
  // Element::escaped() without checking the form, so the output must be XML.
  Element element(output, {0, name});
  addVector(&element, values, count);
  return element.write();
}

// ---- Views, layers, sections, annotations, objects

bool writeViews(StateWriter* writer, const dvfStateView* view) {
  Output* output = &writer->output;
  const Tag tag = {0, writer->vocabulary == STATES_OLD ? "camera" : "view"};
  for (; view; view = view->next) {
    Element element(output, tag);
    addText(&element, "id", view->id);
    addText(&element, "name", view->name);
    const uint8_t camera = view->flags & DVF_STATE_VIEW_CAMERA;
    // The kind of camera is a field within the flags. If it shares no bit with the orthographic
    // value, the type is left out; otherwise the whole field must equal the perspective value to
    // be written as such.
    if (camera & DVF_STATE_VIEW_ORTHOGRAPHIC) {
      element.escaped("type",
                      camera == DVF_STATE_VIEW_PERSPECTIVE ? "perspective" : "orthographic");
    }
    if (view->flags & DVF_STATE_VIEW_PREFERRED) addTruth(&element, "preferred", true);
    // These must be the same flags as those tested for the child elements below. They decide
    // whether the element stays open, and so whether end() must be called.
    const bool hasContent =
        view->flags & (DVF_STATE_VIEW_ORIENTATION | DVF_STATE_VIEW_PAN | DVF_STATE_VIEW_VIEWPORT);
    bool good = element.write(hasContent);
    if (good && view->flags & DVF_STATE_VIEW_ORIENTATION) {
      Element orientation(output, {0, "orientation"});
      addTurn(&orientation, view->orientation);
      good = orientation.write();
    }
    if (good && view->flags & DVF_STATE_VIEW_PAN) good = writeVector(output, "pan", view->pan, 2);
    if (good && view->flags & DVF_STATE_VIEW_VIEWPORT) {
      Element viewport(output, {0, "viewport"});
      addNumber(&viewport, "w", view->viewport[0]);
      addNumber(&viewport, "h", view->viewport[1]);
      good = viewport.write();
    }
    if (!good || (hasContent && !end(output, tag))) return false;
  }
  return true;
}

bool writeLayers(StateWriter* writer, const dvfLayer* layer) {
  for (; layer; layer = layer->next) {
    if (!layer->name) continue;
    Element element(&writer->output, {0, "layer"});
    addText(&element, "name", layer->name);
    const auto add = [&element](const char* name, uint8_t setting) {
      if (setting != DVF_LAYER_UNSET) {
        element.escaped(name, setting == DVF_LAYER_ON ? "on" : "off");
      }
    };
    add("self", layer->self);
    add("self_force", layer->selfForce);
    add("child", layer->child);
    add("child_force", layer->childForce);
    if (!element.write()) return false;
  }
  return true;
}

bool writePlane(Output* output, const dvfSection* section) {
  return writeVector(output, "point", section->point) &&
         writeVector(output, "x_axis", section->xAxis) &&
         writeVector(output, "y_axis", section->yAxis);
}

bool writeSketch(Output* output, const dvfSectionPolyline* line) {
  const Tag sketch = {0, "sketch"}, polyline = {0, "polyline"};
  // Without a polyline there is no sketch element at all. After a failure `good` stays false, so
  // the loops stop and no end tag is written.
  if (!line) return true;
  bool good = Element(output, sketch).write(true);
  for (; line && good; line = line->next) {
    good = Element(output, polyline).write(true);
    for (int32_t i = 0; i < line->count && good; i++) {
      good = writeVector(output, "point", line->points[i], 2);
    }
    good = good && end(output, polyline);
  }
  return good && end(output, sketch);
}

bool writeSections(StateWriter* writer, const dvfSection* section) {
  Output* output = &writer->output;
  const Tag tag = {0, "section"}, plane = {0, "plane"};
  for (; section; section = section->next) {
    if (!section->name) continue;
    const bool isOffset = section->type == DVF_SECTION_OFFSET;
    Element element(output, tag);
    addText(&element, "name", section->name);
    element.escaped("type", isOffset ? "offset" : "plane");
    addTruth(&element, "self", section->flags & DVF_SECTION_SELF);
    addTruth(&element, "child", section->flags & DVF_SECTION_CHILDREN);
    addTruth(&element, "isCapped", !(section->flags & DVF_SECTION_UNCAPPED));
    if (isOffset) {
      addTruth(&element, "isOneSided", section->flags & DVF_SECTION_ONE_SIDED);
      addTruth(&element, "flipped", section->flags & DVF_SECTION_FLIPPED);
    }
    bool good = element.write(true);
    if (isOffset) {
      good = good && Element(output, plane).write(true) && writePlane(output, section) &&
             end(output, plane) && writeSketch(output, section->sketch);
    } else {
      good = good && writePlane(output, section);
    }
    if (!good || !end(output, tag)) return false;
  }
  return true;
}

// Returns the placement of a moved text, or "" if it wasn't moved: the twelve numbers in the first
// three columns of its matrix, row by row.
std::string movedText(const dvfPmiState* pmi) {
  if (!(pmi->flags & DVF_PMI_STATE_TRANSFORM) || !pmi->transform) return "";
  double matrix[16];
  std::copy_n(pmi->transform, 16, matrix);
  if (dmdMatrixIsIdentity(matrix)) return "";
  // The fourth column isn't written, so matrix[15] can affect the numbers in the file only through
  // this call.
  if (matrix[15] != 1) dmdMatrixScale(matrix, matrix[15]);
  std::string text;
  for (int row = 0; row < 4; row++) {
    for (int column = 0; column < 3; column++) {
      char number[40];
      // Row 3 holds the translation, matrix[12] to matrix[14], and gets 16 digits; the other rows
      // get 8. Element uses the same precision for translations and orientations.
      snprintf(number, sizeof number, row < 3 ? "%.8g" : "%.16g", matrix[4 * row + column]);
      text.append(text.empty() ? "" : " ").append(number);
    }
  }
  return text;
}

bool writePmis(StateWriter* writer, const dvfPmiState* pmi) {
  for (; pmi; pmi = pmi->next) {
    if (!pmi->name) continue;
    const Tag tag = {0, pmi->kind == DVF_PMI_STATE_ANNOTATION ? "pmi" : "datum"};
    Element element(&writer->output, tag);
    addText(&element, "id", pmi->name);
    const bool visible = pmi->flags & DVF_PMI_STATE_VISIBLE;
    // The attribute is written only where the entry differs from the writer's default. With
    // pmiVisible 1, a hidden annotation gets "0" and a visible one gets no attribute. A negative
    // pmiVisible turns the attribute off.
    if (writer->pmiVisible >= 0 && pmi->flags & DVF_PMI_STATE_SET &&
        visible != (writer->pmiVisible != 0)) {
      element.escaped("visible", visible ? "1" : "0");
    }
    // The text is worked out before the element is written, because it decides whether the element
    // stays open for a child.
    const std::string moved = movedText(pmi);
    if (!element.write(!moved.empty())) return false;
    if (moved.empty()) continue;
    Element text(&writer->output, {0, "text"});
    text.escaped("transform", moved);
    if (!text.write() || !end(&writer->output, tag)) return false;
  }
  return true;
}

bool writeObjects(StateWriter* writer, const dvfStateObject* object) {
  if (writer->vocabulary != STATES_WITH_OBJECTS) return true;
  for (; object; object = object->next) {
    if (!object->name) continue;
    Element element(&writer->output, {0, "object"});
    addText(&element, "id", object->name);
    addText(&element, "name", object->value);
    if (object->flags & DVF_STATE_OBJECT_SET) {
      addTruth(&element, "visibility", object->flags & DVF_STATE_OBJECT_VISIBLE);
    }
    if (!element.write()) return false;
  }
  return true;
}

// ---- An entry

bool hasSubstitute(const dvfStateNodeDetails& details) {
  // An entry can name its substitute in three ways. writeSubstitute() relies on this test for its
  // last case.
  return details.representationId || details.substitutePath || details.alternateShapeSource;
}

// Decides whether an entry is written without children, so it must cover everything that
// writeContent() can write; content that isn't tested here would be lost. It may return false
// although nothing follows, as for an entry that has just objects in a vocabulary without them.
// That gives an element with nothing inside, which is still well formed.
bool isEmpty(const dvfStateNode* node, const dvfStateNodeDetails& details) {
  constexpr uint32_t kContent =
      DVF_STATE_NODE_DEFAULT_POSITION | DVF_STATE_NODE_POSITION | DVF_STATE_NODE_DEFAULT_SCALE |
      DVF_STATE_NODE_SCALE | DVF_STATE_NODE_DEFAULT_ORIENTATION | DVF_STATE_NODE_ORIENTATION |
      DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_CHILDREN_SET | DVF_STATE_NODE_SELF_MODE |
      DVF_STATE_NODE_CHILD_MODE | DVF_STATE_NODE_SECTION_SET;
  return !(node->flags & kContent) && !node->children.first && !details.shapeSource &&
         !details.views && !details.layers && !details.sections && !details.annotations &&
         !details.objects && !details.appearances && !hasSubstitute(details);
}

bool writePlacement(Output* output, const dvfStateNode* node) {
  const dvfStatePlacement& placement = dvfStateNodePlacementGet(node);
  // Writes one part of the placement, or nothing if neither flag is set. If both are set, the
  // default wins and the values are left out.
  const auto write = [&](const char* name, uint32_t byDefault, uint32_t given, auto addValues) {
    if (!(node->flags & (byDefault | given))) return true;
    Element element(output, {0, name});
    if (node->flags & byDefault) {
      addTruth(&element, "default", true);
    } else {
      addValues(&element);
    }
    return element.write();
  };
  return write("position", DVF_STATE_NODE_DEFAULT_POSITION, DVF_STATE_NODE_POSITION,
               [&](Element* element) { addVector(element, placement.position); }) &&
         write("orientation", DVF_STATE_NODE_DEFAULT_ORIENTATION, DVF_STATE_NODE_ORIENTATION,
               [&](Element* element) { addTurn(element, placement.orientation); }) &&
         write("scale", DVF_STATE_NODE_DEFAULT_SCALE, DVF_STATE_NODE_SCALE, [&](Element* element) {
           const double* s = placement.scale;
           // An even scale is written as one number: 2, 2, 2 becomes s = 2, while 1, 1, 2 is
           // written as x, y and z.
           if (s[0] == s[1] && s[1] == s[2]) {
             addNumber(element, "s", s[0]);
           } else {
             addVector(element, s);
           }
         });
}

bool writeSubstitute(Output* output, const dvfStateNodeDetails& details) {
  Element element(output, {0, "substitute"});
  if (const char* type = substituteType(details.substituteType)) element.escaped("type", type);
  // If several substitutes are given, the representation goes before the path and the path before
  // the shape source. The caller must have checked hasSubstitute(), or the last case could have
  // nothing to write.
  if (details.representationId) {
    addText(&element, "withRepresentationId", details.representationId);
  } else if (details.substitutePath) {
    addText(&element, "path", details.substitutePath);
  } else {
    addText(&element, "alternate_shape_source", details.alternateShapeSource);
  }
  return element.write();
}

bool writeVisibility(StateWriter* writer, uint32_t flags) {
  const bool self = flags & DVF_STATE_NODE_SELF_VISIBLE;
  const bool children = flags & DVF_STATE_NODE_CHILDREN_VISIBLE;
  const bool isChildrenSet = flags & DVF_STATE_NODE_CHILDREN_SET;
  Element element(&writer->output, {0, "visible"});
  // The old vocabulary has a single value. The children's visibility can be given only if it
  // equals the component's own, as `recurse`; a hidden component with visible children is written
  // as hidden, without a word on the children.
  if (writer->vocabulary == STATES_OLD) {
    if (!(flags & DVF_STATE_NODE_SELF_SET)) return true;
    addTruth(&element, "value", self);
    if (isChildrenSet && children == self) addTruth(&element, "recurse", true);
    if (flags & DVF_STATE_NODE_POST_STEP) element.escaped("imode", "poststep");
    return element.write();
  }
  if (!(flags & DVF_STATE_NODE_SELF_SET) && !isChildrenSet) return true;
  if (flags & DVF_STATE_NODE_SELF_SET) addTruth(&element, "self", self);
  if (isChildrenSet) addTruth(&element, "child", children);
  if (flags & DVF_STATE_NODE_POST_STEP) addTruth(&element, "post_step", true);
  return element.write();
}

// Writes the display mode and the shape source as two separate elements, whose names depend on the
// vocabulary. The old one has no mode for the children, so that is dropped even if the node has
// one.
bool writeLook(StateWriter* writer, const dvfStateNode* node) {
  const bool isOld = writer->vocabulary == STATES_OLD;
  const char* own = ownMode(node);
  const char* children = isOld ? nullptr : childMode(node);
  if (own || children) {
    Element element(&writer->output, {0, isOld ? "style" : "render_mode"});
    if (own) element.escaped(isOld ? "rendermode" : "self", own);
    if (children) element.escaped("child", children);
    if (!element.write()) return false;
  }
  const char* source = dvfStateNodeDetailsGet(node).shapeSource;
  if (!source) return true;
  Element element(&writer->output, {0, isOld ? "shapesource" : "shape_source"});
  addText(&element, isOld ? "url" : "file_name", source);
  return element.write();
}

bool writeAppearanceStates(StateWriter* writer, const dvfStateNodeDetails& details) {
  for (const dvfAppearanceState* look = details.appearances; look; look = look->next) {
    // The file refers to an appearance by its number in the writer's table, so one that isn't in
    // the table is skipped.
    if (!writer->appearances.has(look->appearance)) continue;
    Element element(&writer->output, {0, "appearanceState"});
    element.integer(0, "index", writer->appearances.number(look->appearance));
    addText(&element, "facelist", look->faces);
    if (!element.write()) return false;
  }
  return true;
}

// ---- Components that are shown in another representation

const dvfAssembly* findComponent(const dvfAssembly* within, const char* id) {
  // The first pass compares ids and the second names, so an id match on any sibling beats a name
  // match on an earlier one.
  const dvfAssembly* first = dvfAssemblyFirstComponent(within);
  for (const dvfAssembly* node = first; node; node = node->nextSibling) {
    if (node->id && dpgStricmp(node->id, id) == 0) return node;
  }
  for (const dvfAssembly* node = first; node; node = node->nextSibling) {
    // An instance without a name of its own goes by the name of the component it refers to.
    const char* name = node->name || !node->instanceOf ? node->name : node->instanceOf->name;
    if (name && dpgStricmp(name, id) == 0) return node;
  }
  return nullptr;
}

// An author state is a saved presentation of a component, and its entries are for the components
// within that. Returns the component to which an entry belongs, or null if it isn't found. The
// search goes down from the component to which the topmost entry belongs.
const dvfAssembly* componentOf(const StateWriter& writer, const dvfStateNode* node) {
  // The climb collects entries from the bottom up and stops at the topmost one, which isn't added
  // because it stands for writer.component. For an entry B below A below the top, the path is B,
  // A; read backwards, it finds A in that component and then B in A. For the topmost entry the
  // path is empty and the result is writer.component itself.
  std::vector<const dvfStateNode*> path;
  for (; node->idKind != DVF_STATE_ID_NONE && node->flags & DVF_STATE_NODE_HAS_PARENT;
       node = node->parent) {
    path.push_back(node);
  }
  const dvfAssembly* component = writer.component;
  for (auto entry = path.rbegin(); entry != path.rend() && component; entry++) {
    char buffer[DVF_STATE_ID_SIZE];
    component = findComponent(component, dvfStateNodeGetName(*entry, buffer));
  }
  return component;
}

// Returns the simplified or alternative form (representation) of a component that has this id.
// Returns null if there is none or if it is empty.
const dvfStateItem* findRepresentation(const dvfAssembly* component, const char* id) {
  const dvfStateItem* item = dvfAssemblyDetailsGet(component).stateItems;
  // An instance with state items of its own hides those of its component, which are searched only
  // if the instance has none.
  if (!item && component->instanceOf) {
    item = dvfAssemblyDetailsGet(component->instanceOf).stateItems;
  }
  for (; item; item = item->next) {
    const uint8_t kind = item->group ? item->group->kind : uint8_t{DVF_STATE_KIND_UNSET};
    const bool isRepresentation =
        kind == DVF_STATE_KIND_REPRESENTATION || kind == DVF_STATE_KIND_OLD_REPRESENTATION;
    if (isRepresentation && item->label && dpgStricmp(item->label, id) == 0) {
      // The first item with this id decides. If it has no entries, later ones aren't tried.
      return item->group->states && item->group->states->nodes.first ? item : nullptr;
    }
  }
  return nullptr;
}

// An entry of an author state (a saved presentation of a component) can show its component in
// another representation, such as a simplified one. Then two lists say something about what is in
// the component: the entries of that representation and the state's own. This makes one list of
// both. Its entries are copies, which use the texts and records of their originals.
class JoinedEntries {
 public:
  // `parent` is the entry to which both lists belong from now on.
  dvfStateNode* join(const dvfStateNode* shown, const dvfStateNode* own, dvfStateNode* parent) {
    // The state's entries come first, in their order, then those that only the representation has.
    // If the representation has A and B and the state has B and C, the result is B, C, A. B is
    // joined from both, and A is as the representation has it.
    std::unordered_map<std::string, const dvfStateNode*> shownByName;
    for (const dvfStateNode* node = shown; node; node = node->next) {
      shownByName[nameOf(node)] = node;
    }
    dvfStateNode* first = nullptr;
    dvfStateNode** end = &first;
    const auto add = [&](const dvfStateNode* node) {
      // The copy still has the original's next and parent. Both must be replaced, or the list
      // would run on into the original one and componentOf() would climb to the wrong topmost
      // entry.
      dvfStateNode* copy = *end = &nodes_.emplace_back(*node);
      end = &copy->next;
      copy->next = nullptr;
      copy->parent = parent;
      return copy;
    };
    for (; own; own = own->next) {
      const auto found = shownByName.find(nameOf(own));
      const dvfStateNode* represented = found == shownByName.end() ? nullptr : found->second;
      // Marks the name as used, so the last loop doesn't add this entry again.
      if (represented) shownByName.erase(found);
      dvfStateNode* copy = add(own);
      // If the state has decided, the representation's entry is dropped along with its children,
      // since the join below then gets none from it. Otherwise the state's visibility gives way to
      // the representation's; if that has no such entry, the copy is left without a visibility.
      if (isDecided(own)) {
        represented = nullptr;
      } else {
        copy->flags &= ~kVisibility;
      }
      if (represented) takeOver(copy, represented);
      copy->children = {
          join(represented ? represented->children.first : nullptr, own->children.first, copy),
          nullptr};
    }
    for (; shown; shown = shown->next) {
      if (!shownByName.contains(nameOf(shown))) continue;
      dvfStateNode* copy = add(shown);
      // Entries from one side alone are also copied all the way down, so that their parents are
      // copies too.
      copy->children = {join(shown->children.first, nullptr, copy), nullptr};
    }
    return first;
  }

 private:
  // Holds both the bits that say whether a visibility is set and the bits with its value, so that
  // they are cleared and taken over together.
  static constexpr uint32_t kVisibility = DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE |
                                          DVF_STATE_NODE_CHILDREN_SET |
                                          DVF_STATE_NODE_CHILDREN_VISIBLE;

  // Returns whether the state itself says if the component is seen, whatever the representation
  // says. Its style can hide a component, but can't show one that the representation hides.
  static bool isDecided(const dvfStateNode* own) {
    return (own->flags & DVF_STATE_NODE_HAS_RULE) ||
           (own->flags & (DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE)) ==
               DVF_STATE_NODE_SELF_SET;
  }

  static std::string nameOf(const dvfStateNode* node) {
    char buffer[DVF_STATE_ID_SIZE];
    return std::string(dpgEmptyIfNull(dvfStateNodeGetName(node, buffer)));
  }

  // A representation shows or hides a component, or replaces its shape.
  void takeOver(dvfStateNode* node, const dvfStateNode* shown) {
    node->flags |= shown->flags & kVisibility;
    const dvfStateNodeDetails& details = dvfStateNodeDetailsGet(shown);
    if (!hasSubstitute(details)) return;
    // The copy still shares its details with the original entry, so it gets its own before they
    // are changed.
    node->details = &details_.emplace_back(dvfStateNodeDetailsGet(node));
    // All four fields are replaced, even by null. A representation id left over from the state
    // would otherwise win over a path in writeSubstitute().
    node->details->substitutePath = details.substitutePath;
    node->details->representationId = details.representationId;
    node->details->alternateShapeSource = details.alternateShapeSource;
    node->details->substituteType = details.substituteType;
  }

  // A deque doesn't move its elements when it grows at the end. The entries point to each other,
  // so a vector would leave dangling pointers. The joined lists are valid as long as this object.
  std::deque<dvfStateNode> nodes_;
  std::deque<dvfStateNodeDetails> details_;
};

// Writes an entry of an author state (a saved presentation of a component). The entry shows its
// component in another representation, such as a simplified one. The entries of that representation
// are written together with the entry's own children. Returns false if writing failed.
bool writeResolvedNode(StateWriter* writer, const dvfStateNode* node) {
  const dvfStateNodeDetails& details = dvfStateNodeDetailsGet(node);
  const dvfAssembly* component = componentOf(*writer, node);
  // A hidden component is shown in no representation.
  const bool isHidden = (node->flags & (DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE)) ==
                        DVF_STATE_NODE_SELF_SET;
  const dvfStateItem* item =
      component && !isHidden ? findRepresentation(component, details.representationId) : nullptr;
  // Holds the representations that are being written around this entry. Showing one of them again
  // would recurse without end, since its entries would lead back here.
  std::vector<const dvfStateItem*>& within = writer->within;
  if (item && std::find(within.begin(), within.end(), item) != within.end()) {
    dpgWarning(1, "Representation %s contains itself\n", details.representationId);
    item = nullptr;
  }
  // The topmost entry of the representation stands in for this one in visibility and substitute.
  // The display mode, views, layers and the rest still come from the state's own entry. Without an
  // item, the entry stands for itself.
  const dvfStateNode* shown = item ? item->group->states->nodes.first : node;
  const dvfStateNodeDetails& shownDetails = dvfStateNodeDetailsGet(shown);
  if (!writeVisibility(writer, shown->flags) || !writeLook(writer, node)) return false;
  if (writer->vocabulary != STATES_OLD && hasSubstitute(shownDetails) &&
      shownDetails.substituteType != DVF_SUBSTITUTE_NONE &&
      !writeSubstitute(&writer->output, shownDetails)) {
    return false;
  }
  if (!writeViews(writer, details.views) || !writeLayers(writer, details.layers) ||
      !writeAppearanceStates(writer, details) || !writeSections(writer, details.sections) ||
      !writePmis(writer, details.annotations) || !writeObjects(writer, details.objects)) {
    return false;
  }
  if (!item) return writeNodes(writer, node->children.first);
  within.push_back(item);
  // The entries below now have `shown` as their topmost one, and that belongs to `component`. So
  // componentOf() must start from there until they are written.
  const dvfAssembly* around = std::exchange(writer->component, component);
  JoinedEntries entries;
  // If the entry has no children of its own, the representation's list is used directly. The cast
  // serves just to store the parent pointer; join() doesn't change the entry behind it.
  const bool good = writeNodes(
      writer, node->children.first ? entries.join(shown->children.first, node->children.first,
                                                  const_cast<dvfStateNode*>(shown))
                                   : shown->children.first);
  // Both must be put back before the next sibling is written, or it would be searched for in the
  // wrong component and taken for part of this representation.
  writer->component = around;
  within.pop_back();
  return good;
}

bool writeContent(StateWriter* writer, const dvfStateNode* node,
                  const dvfStateNodeDetails& details) {
  Output* output = &writer->output;
  if (node->flags & DVF_STATE_NODE_SECTION_SET) {
    const auto word = [node](uint32_t flag) { return node->flags & flag ? "include" : "exclude"; };
    Element element(output, {0, "sectionCompProp"});
    element.escaped("self", word(DVF_STATE_NODE_SECTION_SELF));
    element.escaped("child", word(DVF_STATE_NODE_SECTION_CHILDREN));
    if (!element.write()) return false;
  }
  if (!writePlacement(output, node)) return false;
  // With this type, a representation id means that the entry takes its content from that
  // representation, so the id itself isn't written as a substitute.
  if (details.substituteType == DVF_SUBSTITUTE_NONE && details.representationId) {
    return writeResolvedNode(writer, node);
  }
  // The chain fixes the order of the child elements and stops at the first failure. Unlike
  // writeResolvedNode(), it puts the substitute before the visibility.
  return (!hasSubstitute(details) || writeSubstitute(output, details)) &&
         writeVisibility(writer, node->flags) && writeLook(writer, node) &&
         writeViews(writer, details.views) && writeLayers(writer, details.layers) &&
         writeAppearanceStates(writer, details) && writeSections(writer, details.sections) &&
         writePmis(writer, details.annotations) && writeObjects(writer, details.objects) &&
         writeNodes(writer, node->children.first);
}

}  // namespace

// Writes a list of sibling entries and, through writeContent(), what is below them, so the
// recursion goes as deep as the tree. An empty list writes nothing and succeeds.
bool writeNodes(StateWriter* writer, const dvfStateNode* first) {
  const Tag tag = {0, writer->vocabulary == STATES_OLD ? "prop" : "component"};
  for (const dvfStateNode* node = first; node; node = node->next) {
    const dvfStateNodeDetails& details = dvfStateNodeDetailsGet(node);
    char buffer[DVF_STATE_ID_SIZE];
    Element element(&writer->output, tag);
    addText(&element, "id", dvfStateNodeGetName(node, buffer));
    addText(&element, "name", details.label);
    const bool hasContent = !isEmpty(node, details);
    if (!element.write(hasContent)) return false;
    if (hasContent && !(writeContent(writer, node, details) && end(&writer->output, tag))) {
      return false;
    }
  }
  return true;
}

}  // namespace kss
