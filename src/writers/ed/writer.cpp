// Records are numbered from 1. Each one names the record to which it belongs:
//
//   C 1 0                    a component; 0: it belongs to no other one
//   I 2 1 0 0 frame          its name
//   P 3 1                    one of its properties
//   N 4 3 0 0 Length_Unit    name of the property
//   V 5 3 0 0 M              value of the property
//
// Each occurrence of a part is a separate component and repeats everything that the part's
// definition has.
#include "writers/ed/writer.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <numbers>
#include <string>
#include <unordered_map>
#include <utility>

#include "foundation/dfu/file.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/output_text.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dm/quaternion.h"
#include "geometry/dmd/matrix.h"
#include "platform/plat/error.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/source.h"
#include "structure/dvf/states/state_item.h"
#include "writers/kss/state_file.h"
#include "writers/shared/tree.h"

namespace {

constexpr double kSmallScale = 0.0001;  // sizes that differ by less count as equal
constexpr int32_t kOldestType = 29;     // the only component type that mode 1 knows

template <class... Numbers>
std::string format(const char* format, Numbers... numbers) {
  char text[4000];  // "%f" may take 317 characters
  snprintf(text, sizeof text, format, numbers...);
  return text;
}

// Selects the character set of the texts in the file, and restores the previous one in the end.
class OutputCharSet {
 public:
  explicit OutputCharSet(int32_t set) : before_(dpgWriterCharSetGet()) { dpgWriterCharSetSet(set); }
  ~OutputCharSet() { dpgWriterCharSetSet(before_); }
  OutputCharSet(const OutputCharSet&) = delete;

 private:
  const int32_t before_;
};

class Writer {
 public:
  Writer(dvfFile* file, dfuFile* stream, const std::string& name, int mode)
      : file_(file), stream_(stream), outputName_(name), mode_(mode) {
    const int32_t groups = drcpFileGetInteger(file->recipe->adapter, "useAttributeGroups", -1);
    useGroups_ = groups < 0 ? mode > 1 : groups != 0;
    states_.charSet = dpgWriterCharSetGet();
  }

  // Writes the whole file. Returns false if that failed. Errors are reported, except those of the
  // stream, which the caller has to check.
  bool write() {
    if (dpgWriterCharSetGet() == DPG_CHARSET_UTF8) isUtf8_ = true;
    return writeComponent(file_->top, 0) && good_ && states_.write(file_);
  }

 private:
  // ---- Records

  void put(const std::string& line) {
    good_ = good_ && dfuFileWrite(stream_, static_cast<int64_t>(line.size()), 1, line.data()) == 0;
  }

  std::string fromSystem(const char* text) const {
    return dpgEmptyIfNull(drcpOutputText(states_.charSet, dpgCharSetGetSystem(), text));
  }
  std::string fromDapi(const char* text) const {
    return dpgEmptyIfNull(drcpOutputText(states_.charSet, dpgCharSetGetDapi(), text));
  }

  void putText(char letter, int32_t parent, std::string text) {
    for (char& c : text) {
      if (c == '\n' || c == '\r') c = ' ';
    }
    put(letter + format(" %d %d 0 0 ", ++records_, parent) + text + "\n");
  }

  // A property of a component with one or more values. The property's own record is written
  // together with its first value, so a property without values isn't written at all.
  class Property {
   public:
    Property(Writer* writer, int32_t component, std::string name, int32_t group = 0)
        : writer_(*writer), component_(component), name_(std::move(name)), group_(group) {}
    void add(const std::string& value) {
      if (number_ == 0) {
        number_ = ++writer_.records_;
        writer_.put(format("P %d %d", number_, component_) +
                    (group_ ? format(" %d\n", group_) : "\n"));
        writer_.putText('N', number_, name_);
      }
      writer_.putText('V', number_, value);
    }

   private:
    Writer& writer_;
    const int32_t component_;
    const std::string name_;
    const int32_t group_;
    int32_t number_ = 0;
  };

  void putProperty(int32_t component, const char* name, const std::string& value) {
    Property(this, component, name).add(value);
  }

  // ---- The properties of a component

  // Returns the name of a component. An instance without a name gets that of its part; the second
  // one gets "_1" after it, the third one "_2" and so on. `buffer` stores such a name. Reports an
  // error and returns null if there is no part, either.
  const char* nameOf(const dvfAssembly* node, std::string* buffer) {
    if (node->name) return node->name;
    if (!node->instanceOf) {
      dpgError(11091, 1, "Cannot save nameless assembly\n");
      return nullptr;
    }
    *buffer = node->instanceOf->name ? node->instanceOf->name : "Unresolved";
    const int32_t before = unnamed_[node->instanceOf]++;
    if (before > 0) *buffer += "_" + std::to_string(before);
    return buffer->c_str();
  }

  void putReferences(int32_t component) {
    Property references(this, component, "xref_lookup");
    Property textures(this, component, "Texture_Lookup");
    for (const dvfSource* source = file_->sources; source; source = source->next) {
      if (source->kind != DVF_SOURCE_EXTERNAL || !source->path) continue;
      const char* target = source->outputName ? source->outputName : source->path;
      references.add(fromDapi(source->path) + ":" + target);
    }
    for (const dvfSource* source = file_->sources; source; source = source->next) {
      if (!dvfIsTextureKind(source->kind) || !source->path) continue;
      const dpgOwned<char> name(dvfFileNameTexture(file_, source->path));
      textures.add(std::string(name.get()) + ":" + name.get());
    }
    Property views(this, component, "view");
    for (const dvfViewState* view = file_->views; view; view = view->next) {
      if (!view->name || (view->flags & DVF_VIEW_REJECTED)) continue;
      std::string value;
      for (const double number : view->matrix) value += format("%g ", number);
      views.add(value + fromSystem(view->name));
    }
  }

  // Returns the path of a file relative to the folder of this structure file. Like all names of
  // files it is written with the bytes that it has on the disk, whatever the character set of the
  // texts is.
  std::string reference(const char* fileName) const {
    return dvfFileOutputReference(file_, DVF_FOLDER_VIEWER, file_->outputName, DVF_FOLDER_VIEWER,
                                  fileName);
  }

  void putSource(const dvfAssembly* node, int32_t component) {
    const dvfAssembly* target = node->instanceOf;
    const dvfSource* source = node->source || !target ? node->source : target->source;
    if (!source) return;
    if (source->path) {
      putProperty(component, "ksSourceFileName", fromDapi(dpgFileNameSkipPath(source->path)));
    }
    if (source->part) putProperty(component, "ksSourcePartName", fromDapi(source->part));
    if (source->form) putProperty(component, "ksSourceFormName", fromDapi(source->form));
  }

  // Writes references to the files of a component's author states. These are presentations of the
  // component that its author has saved, such as views. A state that can't be written is reported
  // and left out. Returns false if the whole job must end.
  bool putStates(dvfAssembly* node, int32_t component, const char* name) {
    static const char* const kNames[] = {"__ks_modelviewstate", "__ks_modelexplodestate",
                                         "__ks_modelalternaterep", "__ks_modelsectioncut",
                                         "__ks_modelsequence"};
    for (dvfStateItem* item = dvfAssemblyDetailsGet(node).stateItems; item; item = item->next) {
      if (!dvfAuthorStateIsWritten(item)) continue;
      if (!dvfAuthorStatePrepare(file_, node, item)) {
        if (dpgErrors.jobFailed) return false;
        continue;
      }
      const std::string file = reference(item->fileName);
      if (states_.add(component, name, item, file)) {
        if (isUtf8_ && !std::exchange(hasStateMark_, true)) put("H utf-8\n");
        continue;
      }
      putProperty(component, kNames[item->kind - DVF_STATE_KIND_COMBINED],
                  std::to_string(item->index) + " " + file + " " + fromSystem(item->name));
    }
    return true;
  }

  void putViewables(const dvfAssembly* node, int32_t component) {
    static constexpr struct {
      uint8_t kind;
      const char* name;
    } kKinds[] = {{DVF_VIEWABLE_THUMBNAIL, "__ks_modelthumbnail"},
                  {DVF_VIEWABLE_DRAWING, "Drawing"},
                  {DVF_VIEWABLE_DOCUMENT, "Document"},
                  {DVF_VIEWABLE_ECAD, "Ecad"}};
    for (const auto& kind : kKinds) {
      Property property(this, component, kind.name);
      for (const dvfAssembly* owner : {node, static_cast<const dvfAssembly*>(node->instanceOf)}) {
        const dvfViewable* viewable = owner ? dvfAssemblyDetailsGet(owner).viewables : nullptr;
        for (; viewable; viewable = viewable->next) {
          if (viewable->kind == kind.kind && viewable->fileName) {
            property.add(reference(viewable->fileName));
          }
        }
      }
    }
  }

  // Writes the position, rotation and scale of a component. The file format has no mirrored
  // components, so they get negative scale factors.
  void putPlacement(const dvfAssembly* node, int32_t component, const char* name) {
    const double* matrix = node->transform;
    if (dmdMatrixIsIdentity(matrix) && node->instanceOf) matrix = node->instanceOf->transform;
    if (dmdMatrixIsIdentity(matrix)) {
      putProperty(component, "location", "0.0 0.0 0.0 0.0 0.0 0.0");
      return;
    }
    double at[3], turn[4], scale[3];
    if (!dmdMatrixDecompose(at, turn, scale, matrix)) {
      dpgWarning(1, "The axes of component [%s] aren't at right angles, its placement is wrong\n",
                 name);
    }
    double size = (std::abs(scale[0]) + std::abs(scale[1]) + std::abs(scale[2])) / 3;
    if (std::abs(scale[0] - scale[1]) > kSmallScale ||
        std::abs(scale[0] - scale[2]) > kSmallScale) {
      putProperty(component, "scale", format("%f %f %f", scale[0], scale[1], scale[2]));
    }
    double mirror[16];
    std::copy_n(dmdIdentity, 16, mirror);
    bool isMirrored = false;
    for (int axis = 0; axis < 3; axis++) {
      if (scale[axis] >= 0) continue;
      isMirrored = true;
      size = -size;
      for (int other = 0; other < 3; other++) {
        if (other != axis) mirror[5 * other] = -mirror[5 * other];
      }
    }
    if (isMirrored) {
      double rotation[16];
      dmQuaternionToMatrix(rotation, turn);
      dmdMatrixMultiply(rotation, mirror, rotation);
      dmdMatrixDecompose(nullptr, turn, nullptr, rotation);
    }
    double angles[3];
    dmQuaternionToEulerXYZ(angles, turn);
    for (double& angle : angles) angle = angle * 180 / std::numbers::pi + 0.0;  // no "-0"
    std::string location =
        format("%f %f %f %f %f %f", angles[0], angles[1], angles[2], at[0], at[1], at[2]);
    if (std::abs(size - 1) > kSmallScale) location += format(" %f", size);
    putProperty(component, "location", location);
  }

  void putLook(const dvfAssembly* node, int32_t component) {
    const dvfAssembly* target = node->instanceOf;
    const dappAppearance* appearance =
        node->appearance || !target ? node->appearance : target->appearance;
    if (appearance) {
      const dappMaterial* material = appearance->material;
      putProperty(component, "color",
                  material ? format("%f %f %f 1", material->diffuse[0], material->diffuse[1],
                                    material->diffuse[2])
                           : "1.0 1.0 1.0 1");
    }
    const float* box = node->boundingBox;
    if (box[0] == DVF_BOX_LIMIT && target) box = target->boundingBox;
    if (box[0] != DVF_BOX_LIMIT) {
      putProperty(component, "bbox",
                  format("%g %g %g %g %g %g M", box[0], box[1], box[2], box[3], box[4], box[5]));
    }
    const bool isOfTarget =
        !node->shapeFileName && target && !(target->flags & DVF_ASSEMBLY_LIBRARY);
    const dvfAssembly* owner = isOfTarget ? target : node;
    if (!owner->shapeFileName) return;
    putProperty(component, "shapesource", reference(owner->shapeFileName));
    if (owner->shapeIndex != 0) {
      putProperty(component, "__ks_shapesource_index", std::to_string(owner->shapeIndex));
    }
  }

  void putAttributes(const dpgAttrList& attributes, int32_t component, int32_t group) {
    for (int32_t i = 0; i < attributes.count; i++) {
      const dpgAttrEntry* entry = attributes.entries[i];
      if (!*entry->key->name) continue;
      for (int32_t value = 0; value < entry->count; value++) {
        Property(this, component, fromSystem(entry->key->name), group)
            .add(fromSystem(entry->values[value]));
      }
    }
  }

  void putAllAttributes(const dvfAssembly* node, int32_t component) {
    putAttributes(node->attributes, component, 0);
    for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
      int32_t number = 0;
      if (useGroups_ && group->name) {
        const auto [place, isNew] = groups_.try_emplace(group->name, records_ + 1);
        number = place->second;
        if (isNew) put(format("T %d ", ++records_) + fromSystem(group->name) + "\n");
      }
      putAttributes(group->attributes, component, number);
    }
  }

  void putLibrary(const dvfAssembly* library, int32_t component) {
    if (!library->source) {
      dpgWarning(1, "ED Writer: Got template library without a name\n");
      return;
    }
    putText('L', component,
            dvfFileLinkReference(file_, DVF_FOLDER_VIEWER, library->source) + ".ed");
  }

  // ---- The tree

  bool writeComponent(dvfAssembly* node, int32_t parent) {
    dvfAssembly* target = node->instanceOf;
    const int32_t component = ++records_;
    int32_t type = node->componentType || !target ? node->componentType : target->componentType;
    if (mode_ == 1 && type != kOldestType) type = 0;
    put(format("C %d %d", component, parent) + (type ? format(" %d\n", type) : "\n"));
    if (parent == 0 && isUtf8_) put("J utf-8\n");
    std::string buffer;
    const char* name = nameOf(node, &buffer);
    if (!name) return false;
    dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES, "Writing Assembly [%s]\n", name);
    putText('I', component, fromSystem(name));

    if (parent == 0) putReferences(component);
    putProperty(component, "Length_Unit", "M");
    if (node->id) putProperty(component, "ksCid", fromSystem(node->id));
    putSource(node, component);
    if (file_->outputFlags & DVF_OUTPUT_AUTHOR_STATE) {
      if (!putStates(node, component, name)) return false;
      if (target && !putStates(target, component, name)) return false;
    }
    putViewables(node, component);
    putPlacement(node, component, name);
    putLook(node, component);
    if (node->displayFlags & DVF_HIDE_SELF || node->relation == DVF_RELATION_SUBSTITUTE) {
      putProperty(component, "RenderEnable", "0");
    }
    putAllAttributes(node, component);
    if (target) putAllAttributes(target, component);

    if (target && (target->flags & DVF_ASSEMBLY_LIBRARY)) putLibrary(target, component);
    for (const auto& children : writers::childListsOf(node, target)) {
      for (dvfAssembly* child : children) {
        if (!writeComponent(child, component)) return false;
      }
    }
    return good_;
  }

  dvfFile* const file_;
  dfuFile* const stream_;
  const std::string outputName_;
  const int mode_;
  bool useGroups_;
  bool isUtf8_ = false;
  bool hasStateMark_ = false;
  bool good_ = true;
  int32_t records_ = 0;
  dvfStateTexts states_;
  std::unordered_map<std::string, int32_t> groups_;  // record number of each attribute group
  // For each part: how many of its instances without a name have been written.
  std::unordered_map<const dvfAssembly*, int32_t> unnamed_;
};

}  // namespace

int dvfEd1Write(dvfFile* file, int mode) {
  const std::string name = dvfFileOutputPath(file, file->outputName, "ed");
  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_STRUCTURE, name);
  if (started.empty()) return 0;
  dfuFile* stream = dfuFileOpenWrite(started.c_str(), 0);
  if (!stream) {
    dpgError(11092, 1, "Failed to open [%s] for writing: %s\n", name.c_str(),
             plat::ErrorText(errno).c_str());
    return 0;
  }
  const bool utf8 = drcpFileGetInteger(file->recipe->adapter, "outputUTF8Ed", 0) != 0;
  const OutputCharSet charSet(utf8 ? DPG_CHARSET_UTF8 : dpgLanguageCharSetGet());
  const bool good = Writer(file, stream, name, mode).write();
  if (dfuFileFinish(stream, good)) return 1;
  if (errno != 0) {
    dpgError(11092, 1, "Failed to write [%s]: %s\n", name.c_str(), plat::ErrorText(errno).c_str());
  }
  return 0;
}
