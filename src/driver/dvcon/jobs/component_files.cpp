// A file with attributes:
//   <kss_properties>
//     <comp>                                                   the product itself
//       <propertygroup name="Order"><property name="Number" value="7" /></propertygroup>
//       <comp id="5"> ... </comp>
//     </comp>
//   </kss_properties>
//
// A file that hides components. "self" and "child" are "true" if they are missing:
//   <component>
//     <component id="5"><visible self="false" /></component>
//   </component>
#include "driver/dvcon/jobs/component_files.h"

#include <map>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "driver/dvcon/jobs/words.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/xml.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/shape.h"

namespace {

// The group of attributes that tell how the output was made. The files with which a user adds
// attributes to components can't change them.
constexpr char kFileGroup[] = "KSS File Properties";
constexpr const char* kReserved[] = {"Adapter_name",       "Adapter_version",  "Adapter_platform",
                                     "Source_file_name",   "Source_part_name", "Source_form_name",
                                     "Source_not_standard"};

// Returns the component with this id below `node`. Returns null if there is none or if `node` is
// null.
dvfAssembly* findChild(const dvfAssembly* node, const char* id) {
  dvfAssembly* child = node ? dvfAssemblyFirstComponent(node) : nullptr;
  while (child && dpgStricmp(child->id, id) != 0) child = child->nextSibling;
  return child;
}

class AttributeReader {
 public:
  AttributeReader(dvfFile* file, dvconXmlFile* xml) : file_(file), xml_(xml) {}
  ~AttributeReader() { endGroup(); }

  // Returns the ids of components in the attribute file that the product doesn't have.
  const std::vector<std::string>& missing() const { return missing_; }
  // Returns the line numbers of those entries in the attribute file that can't be used.
  const std::vector<int32_t>& unusable() const { return unusable_; }

  void read() {
    while (xml_->next() > 0) {
      if (xml_->isStart(DVCON_WORD_COMP)) {
        enter();
      } else if (xml_->isEnd(DVCON_WORD_COMP) && !path_.empty()) {
        path_.pop_back();
      } else if (xml_->isStart(DVCON_WORD_PROPERTY_GROUP)) {
        beginGroup();
      } else if (xml_->isEnd(DVCON_WORD_PROPERTY_GROUP)) {
        endGroup();
      } else if (xml_->isStart(DVCON_WORD_PROPERTY)) {
        addProperty();
      } else if (xml_->type() == DFU_XML_START) {
        skip();
        dpgWarning(2, "Got unknown token in dvconXmlParseCompAttrs [%d , %s] for comp [%s]\n",
                   xml_->get()->token.id, "", place());
      }
    }
  }

 private:
  void skip() { unusable_.push_back(xml_->get()->token.line); }
  dvfAssembly* component() const { return path_.empty() ? nullptr : path_.back(); }
  const char* place() const {
    const dvfAssembly* node = component();
    return node && node != file_->rootDefinition ? dpgShown(node->id) : "TOP";
  }

  // Called at the start tag of a component. Looks for the component in the product and makes it the
  // current one. If it doesn't exist, the current one is null, and everything in this element is
  // ignored.
  void enter() {
    if (path_.empty()) {
      path_.push_back(file_->rootDefinition);
      return;
    }
    dvfAssembly* child = nullptr;
    if (xml_->nextIsAttribute(DVCON_WORD_ID)) {
      child = findChild(component(), xml_->text());
      if (!child) {
        dpgWarning(2, "Got Component Id [%s] which is not present\n", xml_->text());
        if (component()) missing_.push_back(xml_->text());
      }
    } else {
      skip();
      dpgWarning(2, "Got Child component token without ID\n");
    }
    path_.push_back(child);
    // Without an id, the token in its place has been read. It can be the tag of another component.
    while (xml_->isStart(DVCON_WORD_COMP)) {
      path_.push_back(nullptr);
      xml_->next();
    }
    if (xml_->isEnd(DVCON_WORD_COMP)) path_.pop_back();
  }

  void beginGroup() {
    endGroup();
    if (!component()) return;
    if (!xml_->nextIsAttribute(DVCON_WORD_NAME)) {
      skip();
      dpgWarning(2, "Got PropertyGroup token without Name for comp [%s]\n", place());
      return;
    }
    owner_ = component();
    const auto [groups, isNew] = groups_.try_emplace(owner_);
    for (dvfAttributeGroup* g = isNew ? owner_->attributeGroups : nullptr; g; g = g->next) {
      groups->second.try_emplace(dpgEmptyIfNull(g->name), g);
    }
    const std::string name = dpgStringUtf8ToSystem(xml_->text());
    const auto known = groups->second.find(name);
    group_ = known != groups->second.end() ? known->second : dvfAttributeGroupCreate();
    if (!group_->owner) dvfAttributeGroupSetName(group_, name.c_str());
  }

  void endGroup() {
    if (!group_) return;
    if (!group_->owner && group_->attributes.count > 0) {
      dvfAssemblyAddAttributeGroup(owner_, group_);
      groups_[owner_][group_->name] = group_;
    } else if (!group_->owner) {
      dvfAttributeGroupDelete(group_);
    }
    group_ = nullptr;
  }

  void addProperty() {
    if (!group_) {
      if (component()) {
        skip();
        dpgWarning(2, "Got Property token without PropertyGroup for comp [%s]\n", place());
      }
      return;
    }
    if (!xml_->nextIsAttribute(DVCON_WORD_NAME)) {
      skip();
      dpgWarning(2, "Got Property token without Name in PropertyGroup [%s] for comp [%s]\n",
                 group_->name, place());
      return;
    }
    const std::string name = xml_->text();
    if (dpgStrcmp(group_->name, kFileGroup) == 0 && isReserved(name.c_str())) {
      skip();
      dpgWarning(2,
                 "Got Property Name [%s] exclusive to Adapters in PropertyGroup [%s] for comp "
                 "[%s]\n",
                 name.c_str(), group_->name, place());
      return;
    }
    xml_->next();
    if (!xml_->isAttribute(DVCON_WORD_VALUE)) {
      skip();
      dpgWarning(2, "Got Property token [%s] without Value in PropertyGroup [%s] for comp [%s]\n",
                 name.c_str(), group_->name, place());
      return;
    }
    const std::string value = dpgStringUtf8ToSystem(xml_->text());
    dvfAttributeGroupAddValue(file_, group_, dpgStringUtf8ToSystem(name.c_str()), value.c_str());
  }

  static bool isReserved(const char* name) {
    for (const char* reserved : kReserved) {
      if (dpgStricmp(name, reserved) == 0) return true;
    }
    return false;
  }

  dvfFile* file_;
  dvconXmlFile* xml_;
  std::vector<dvfAssembly*> path_;  // components down to the current one; null if it doesn't exist
  std::vector<std::string> missing_;
  std::vector<int32_t> unusable_;
  dvfAttributeGroup* group_ = nullptr;
  dvfAssembly* owner_ = nullptr;
  // For each component that gets attributes: its attribute groups, by name.
  std::map<dvfAssembly*, std::unordered_map<std::string, dvfAttributeGroup*>> groups_;
};

void setExcluded(dvfAssembly* node, bool excluded) {
  if (excluded) {
    node->secondFlags |= DVF_ASSEMBLY_EXCLUDED;
  } else {
    node->secondFlags &= ~DVF_ASSEMBLY_EXCLUDED;
  }
}

void setVisible(const dvfFile* file, dvfAssembly* node, bool self, bool children) {
  if (node != file->rootDefinition) {
    setExcluded(node, !self);
  } else if (!self) {
    dvfAssemblySetShapeFileName(node, nullptr);
    dvfAssemblyDeleteShape(node);
  }
  if (node->secondFlags & DVF_ASSEMBLY_EXCLUDED) return;
  for (dvfAssembly* child = dvfAssemblyFirstComponent(node); child; child = child->nextSibling) {
    setExcluded(child, !children);
  }
}

void readFilter(const dvfFile* file, dvconXmlFile* xml) {
  std::vector<dvfAssembly*> path;  // components around the selected one
  dvfAssembly* selected = file->rootDefinition;
  bool self = true, children = true;
  while (xml->next() > 0) {
    const bool isTrue = dpgStricmp(xml->text(), "true") == 0;
    if (xml->isStart(DVCON_WORD_COMPONENT)) {
      path.push_back(selected);
      selected = nullptr;  // until the id is read
    } else if (xml->isEnd(DVCON_WORD_COMPONENT)) {
      if (path.empty()) continue;
      selected = path.back();
      path.pop_back();
    } else if (xml->isAttribute(DVCON_WORD_ID)) {
      const dvfAssembly* parent = path.empty() ? selected : path.back();
      selected = findChild(parent, xml->text());
      if (parent && !selected) {
        dpgWarning(2, "Got Component with Invalid Id [%s] \n", xml->text());
      }
    } else if (xml->isStart(DVCON_WORD_VISIBLE)) {
      self = children = true;
    } else if (xml->isAttribute(DVCON_WORD_SELF)) {
      self = isTrue;
    } else if (xml->isAttribute(DVCON_WORD_CHILD)) {
      children = isTrue;
    } else if (xml->isEnd(DVCON_WORD_VISIBLE)) {
      if (selected) setVisible(file, selected, self, children);
    } else {
      dfuXmlError(xml->get(), DFU_XML_START, DVCON_WORD_COMPONENT);
    }
  }
}

// Reads a file with attributes for components. Returns all components below which another component
// gets attributes, each as the path of ids that leads to it: "41:7" is the component 7 in the
// component 41 of the product.
std::unordered_set<std::string> readApart(const char* path) {
  std::unordered_set<std::string> apart;
  dvconXmlFile xml(path);
  std::vector<std::string> places;  // paths of the open components; the product's is ""
  while (xml && xml.next() > 0) {
    if (xml.isStart(DVCON_WORD_COMP)) {
      const bool isProduct = places.empty();
      places.push_back(isProduct ? "" : places.back());
      if (!isProduct && xml.nextIsAttribute(DVCON_WORD_ID)) {
        places.back() += (places.back().empty() ? "" : ":") + std::string(xml.text());
      }
      while (!isProduct && xml.isStart(DVCON_WORD_COMP)) {  // in place of the id
        places.push_back(places.back());
        xml.next();
      }
    }
    if (places.empty()) continue;
    if (xml.isEnd(DVCON_WORD_COMP)) {
      places.pop_back();
    } else if (xml.isStart(DVCON_WORD_PROPERTY_GROUP)) {
      apart.insert(places.begin(), places.end() - 1);
    }
  }
  return apart;
}

}  // namespace

bool dvconComponentStandsApart(const int32_t* ids, int32_t count) {
  dvconRun& run = dvconRunState;
  // The attribute file names components by their paths from the product down. If this request
  // converts only a part of the product, its paths begin at that part, so they can't be compared.
  if (run.attributeFile.empty() || !dvconCommandIsTopLevel()) return false;
  if (!run.componentsApart) run.componentsApart = readApart(run.attributeFile.c_str());
  std::string place;
  for (int32_t i = 0; i < count; i++) place += (i ? ":" : "") + std::to_string(ids[i]);
  return run.componentsApart->contains(place);
}

bool dvconComponentFilesApply(dvfFile* file) {
  const std::string attributes = std::exchange(dvconRunState.attributeFile, "");
  const std::string filter = std::exchange(dvconRunState.filterFile, "");
  if (!attributes.empty() && dvconXmlAddAttributes(file, attributes.c_str()) != 0) return false;
  if (filter.empty()) return true;
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION,
             "Filtering KSS for components from Input xmlpath: %s \n", filter.c_str());
  return dvconXmlFilterComp(file, filter.c_str()) == 0;
}

int dvconXmlAddAttributes(dvfFile* file, const char* path) {
  dvconXmlFile xml(path);
  if (!xml) {
    return dpgError(13035, 1, "dvconXmlAddAttributes unable to parse XML file %s: %s\n", path,
                    dvconXmlProblem(path).c_str());
  }
  xml.next();
  if (!xml.isStart(DVCON_WORD_PROPERTIES)) {
    return dpgError(13035, 1, "First token is not start of kss_properties in XML file %s\n", path);
  }
  AttributeReader reader(file, &xml);
  reader.read();
  if (const size_t count = reader.missing().size()) {
    const std::string others = count > 1 ? " and " + std::to_string(count - 1) + " more" : "";
    dpgWarning(1, "There is no component \"%s\"%s: attributes in [%s] are ignored\n",
               reader.missing().front().c_str(), others.c_str(), path);
  }
  if (const size_t count = reader.unusable().size()) {
    dpgWarning(1, "%zu %s in [%s] can't be used, the first in line %d: -vw2 tells why\n", count,
               count == 1 ? "entry" : "entries", path, reader.unusable().front());
  }
  return xml.endsWith(DVCON_WORD_PROPERTIES) ? 0 : -1;
}

int dvconXmlFilterComp(dvfFile* file, const char* path) {
  dvconXmlFile xml(path);
  if (!xml) {
    return dpgError(13046, 1, "dvconXmlFilterComp unable to parse XML file %s: %s\n", path,
                    dvconXmlProblem(path).c_str());
  }
  if (xml.next() != DFU_XML_START) return dfuXmlError(xml.get(), DFU_XML_START, 0);
  const int32_t root = xml.get()->token.id;
  readFilter(file, &xml);
  return xml.endsWith(root) ? 0 : -1;
}
