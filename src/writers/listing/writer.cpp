// Each line begins with the number of its component; lines with attributes have a count of their
// own:
//
//   2 COMPONENT-NAME bolt_1         unique in the file
//   2 CLASS-NAME bolt.prt
//   2 INSTANCE 1                    the number at the end of the name
//   2 PARENT-NAME frame_1           NULL for the first component
//   2 COMPONENT-ORDER 3             position among the components of the parent
//   2 ORIENTATION x y z a b c       in centimetres; angles in radians about x, then y, then z
//   2 TYPE T PS Y                   only if the item is another listing
//   2 ITEM-NAME FRAME.FRAME_3       path of the shape in capitals, '.' for '/' and '@' for '.'
//   1 ATTRIBUTE bolt_1:CLASS:Material:steel:0:1:1
#include "writers/listing/writer.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "geometry/dm/quaternion.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/source.h"
#include "writers/shared/output_file.h"
#include "writers/shared/tree.h"

namespace {

enum : int32_t { CANT_OPEN = 11223, CANT_WRITE = 11224, NO_NAME = 11225 };

constexpr double kSameScale = 0.0001;
constexpr char kNoPlace[] = "ORIENTATION 0.0 0.0 0.0 0.0 0.0 0.0";

// Returns the text without characters that would end a line. `separator`, which would end a field,
// becomes '_'.
std::string withinLine(std::string text, char separator = '\n') {
  for (char& c : text) {
    if (c == '\n' || c == '\r') c = ' ';
    if (c == separator) c = '_';
  }
  return text;
}

std::string field(const char* text, char separator = '\n') {
  return withinLine(writers::languageText(text), separator);
}

class Listing {
 public:
  explicit Listing(const dvfFile* file) : file_(file) {}

  // Writes a component and everything below it. `order` is its position among the components of
  // `parent`. Returns false after reporting an error.
  bool putComponent(const dvfAssembly* node, const std::string& parent, size_t order);
  const std::string& text() const { return text_; }

 private:
  void put(const std::string& line) { text_ += std::to_string(count_) + " " + line + "\n"; }
  void putPlacement(const dvfAssembly* node, const std::string& name);
  void putAttributes(const dpgAttrList& attributes, const std::string& component);
  void putAllAttributes(const dvfAssembly* node, const std::string& component);
  bool isListed(const dvfAssembly* child) const;
  bool putChildren(const std::vector<dvfAssembly*>& children, const std::string& parent,
                   size_t baseOrder);
  std::string itemOf(const dvfAssembly* node) const;

  const dvfFile* const file_;
  std::string text_;
  size_t count_ = 0;  // number of components
  size_t attributeCount_ = 0;
  std::unordered_map<std::string, int> instances_;  // number of components so far with each name
};

void Listing::putPlacement(const dvfAssembly* node, const std::string& name) {
  const double* matrix = writers::placementOf(node, node->instanceOf);
  if (!matrix) {
    if (count_ != 1) put(kNoPlace);
    return;
  }
  double translation[3], rotation[4], scale[3], angles[3];
  dmdMatrixDecompose(translation, rotation, scale, matrix);
  if (std::any_of(scale, scale + 3, [](double s) { return std::fabs(s - 1) > kSameScale; })) {
    dpgWarning(1,
               "Scale not supported in _ps file, transform of component \"%s\" will not be correct "
               "(%g,%g,%g)\n",
               name.c_str(), scale[0], scale[1], scale[2]);
  }
  dmQuaternionToEulerXYZ(angles, rotation);
  std::string line = "ORIENTATION";
  for (const double part : translation) line += " " + writers::fixed(part * 100);
  for (const double angle : angles) line += " " + writers::fixed(angle);
  put(line);
}

void Listing::putAttributes(const dpgAttrList& attributes, const std::string& component) {
  for (int32_t i = 0; i < attributes.count; i++) {
    const dpgAttrEntry* entry = attributes.entries[i];
    if (!*entry->key->name) continue;
    for (int32_t value = 0; value < entry->count; value++) {
      text_ += std::to_string(++attributeCount_) + " ATTRIBUTE " + component +
               ":CLASS:" + field(entry->key->name, ':') + ":" + field(entry->values[value]) +
               ":0:1:1\n";
    }
  }
}

void Listing::putAllAttributes(const dvfAssembly* node, const std::string& component) {
  putAttributes(node->attributes, component);
  for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
    putAttributes(group->attributes, component);
  }
}

// Returns the path of the file with a component's shape as the listing contains it: it begins with
// the name of the product and has no extension. Returns "" if the component has no shape.
std::string Listing::itemOf(const dvfAssembly* node) const {
  const dvfAssembly* definition = node->instanceOf;
  const bool isOfDefinition =
      !node->shapeFileName && definition && !(definition->flags & DVF_ASSEMBLY_LIBRARY);
  const dvfAssembly* owner = isOfDefinition ? definition : node;
  if (!owner->shapeFileName || (owner->flags & DVF_ASSEMBLY_NO_TRIANGLES)) return "";
  // The path begins with the name of the product; then follows the shape's path relative to the
  // listing.
  std::string path = std::string(dpgFileNameSkipPath(dpgEmptyIfNull(file_->outputName))) + "/" +
                     dvfFileOutputReference(file_, DVF_FOLDER_LISTING, DVF_LISTING_NAME,
                                            DVF_FOLDER_LISTING, owner->shapeFileName);
  const size_t name = path.rfind('/');
  path.resize(std::max(std::min(path.rfind('.'), path.size()), name));
  if (path.substr(name) == "/_pd") path.resize(name);
  return path;
}

bool Listing::putComponent(const dvfAssembly* node, const std::string& parent, size_t order) {
  const dvfAssembly* definition = node->instanceOf;
  const dvfAssembly* model = definition && definition->name ? definition : node;
  if (!model->name) {
    dpgError(NO_NAME, 1, "Cannot save nameless assembly\n");
    return false;
  }
  const size_t number = ++count_;
  const std::string className = field(dvfDefinitionName(model).c_str());
  const std::string key = node->name ? field(node->name) : className;
  const int instance = ++instances_[key];
  const std::string name = key + "_" + std::to_string(instance);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES, "Writing Assembly %d [%s] [%s]\n",
             static_cast<int>(number), className.c_str(), name.c_str());
  put("COMPONENT-NAME " + name);
  put("CLASS-NAME " + className);
  put("INSTANCE " + std::to_string(instance));
  put("PARENT-NAME " + parent);
  put("COMPONENT-ORDER " + std::to_string(order));
  putPlacement(node, name);

  std::string item;
  if (definition && (definition->flags & DVF_ASSEMBLY_LIBRARY) && definition->source) {
    item = dvfFileLinkReference(file_, DVF_FOLDER_LISTING, definition->source);
    while (item.starts_with("../")) item.erase(0, 3);
    item.resize(std::min(item.rfind('/'), item.size()));
    put("TYPE T PS Y");
  } else {
    item = itemOf(node);
  }
  item = withinLine(item);  // it names a file, so it keeps the bytes that the name has on the disk
  dpgStrupr(item.data());
  std::replace(item.begin(), item.end(), '.', '@');
  std::replace(item.begin(), item.end(), '/', '.');
  // The component with the number 1 is the product itself. If it has a shape and also refers to
  // other products, the shape isn't listed with the component, but as a separate part below it.
  const bool movesItem = number == 1 && !item.empty() && (file_->outputFlags & DVF_OUTPUT_LINK);
  put(item.empty() || movesItem ? "ITEM-NAME" : "ITEM-NAME " + item);
  putAllAttributes(node, name);
  if (definition) putAllAttributes(definition, name);

  if (movesItem) {
    count_++;
    for (const char* line :
         {"COMPONENT-NAME ADAPTER_PART", "CLASS-NAME ADAPTER_PART", "INSTANCE 1"}) {
      put(line);
    }
    put("PARENT-NAME " + name);
    put("COMPONENT-ORDER 1");
    put(kNoPlace);
    put("ITEM-NAME " + item);
  }
  for (const auto& children : writers::childListsOf(node, definition)) {
    if (!putChildren(children, name, count_ - number)) return false;
  }
  return true;
}

// Children that move in an animation aren't listed. A listing can't hide a component, so it also
// lacks substitutes, which only some states show, and what lies on hidden layers if the recipe
// leaves that out.
bool Listing::isListed(const dvfAssembly* child) const {
  if (dvfAssemblyDetailsGet(child).keyFrames || child->relation == DVF_RELATION_SUBSTITUTE) {
    return false;
  }
  return !(child->displayFlags & DVF_HIDE_SELF) ||
         dvfGetSwitch(file_->recipe, "convInvisibleLayer", 1);
}

// Writes the children of a component in their order, but numbers them from the last to the first.
// Returns false after reporting an error.
bool Listing::putChildren(const std::vector<dvfAssembly*>& children, const std::string& parent,
                          size_t baseOrder) {
  const auto isIn = [this](const dvfAssembly* child) { return isListed(child); };
  size_t order =
      baseOrder + static_cast<size_t>(std::count_if(children.begin(), children.end(), isIn));
  for (const dvfAssembly* child : children) {
    if (isListed(child) && !putComponent(child, parent, order--)) return false;
  }
  return true;
}

}  // namespace

int dvfPsWrite(dvfFile* file) {
  const std::string name = dvfFileOutputPath(file, DVF_LISTING_NAME, nullptr, DVF_FOLDER_LISTING);
  Listing listing(file);
  return (!file->top || listing.putComponent(file->top, "NULL", 1)) &&
         writers::saveFile(file, DVF_OUTPUT_FILE_STRUCTURE, name, listing.text(), CANT_OPEN,
                           CANT_WRITE);
}
