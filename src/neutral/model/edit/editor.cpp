#include "neutral/model/edit/editor.h"

#include <algorithm>
#include <set>
#include <sstream>

#include "neutral/model/edit/models.h"
#include "neutral/model/edit/parameters.h"
#include "neutral/runtime/ndhooks.h"
#include "objects/traverser.h"

namespace {

using Path = xrchandle<xstringsequence>;
using SimpleValue = xrchandle<ND_SimpleValue_J03>;
using Values = xrchandle<ND_SimpleValueDict_J03>;

// ---- Copies: clients may use their objects again, and each model gets values of its own

template <class Sequence>
xrchandle<Sequence> copyList(const xrchandle<Sequence>& list) {
  if (!xisobject(list.get())) return nullptr;
  const auto copy = xnew<Sequence>();
  copy->insertSequence(0, *list);
  return copy;
}

SimpleValue copyValue(const SimpleValue& value) {
  if (!xisobject(value.get())) return nullptr;
  const auto copy = xnew<ND_SimpleValue_J03_i>();
  switch (value->getdiscr()) {
    case ND_BOOL:
      copy->setBool(value->getBool());
      break;
    case ND_INTEGER:
      copy->setInteger(value->getInteger());
      break;
    case ND_REAL:
      copy->setReal(value->getReal());
      break;
    case ND_STRING:
      copy->setString(value->getString());
      break;
    case ND_TIME_STRING:
      copy->setTimeString(value->getTimeString());
      break;
  }
  return copy;
}

Values copyValues(const Values& values) {
  const auto copy = xnew<ND_SimpleValueDict_J03>();
  for (const auto& [name, value] : ndEntries(values)) copy->put(name, copyValue(value));
  return copy;
}

// Returns copies of parameters, with definitions and values of their own.
template <class ParamArray>
xrchandle<ParamArray> copyParameters(const xrchandle<ParamArray>& parameters) {
  const auto copies = xnew<ParamArray>();
  for (const auto& parameter : ndElements(parameters)) {
    const auto copy = xnew<ndElementOverlay<ParamArray>>(parameter)->getModified();
    copy->Definition->getModified();
    const auto value = copy->Value->getModified();
    if (!value.isNull()) value->setValue(copyValue(value->getValue()));
    copies->append(copy);
  }
  return copies;
}

// ---- Records

bool isGiven(const Path& path) { return xisobject(path.get()) && path->getarraysize() > 0; }

Path appendToPath(const Path& path, const xstring& name) {
  const Path longer = isGiven(path) ? copyList(path) : xnew<xstringsequence>();
  longer->append(name);
  return longer;
}

// A change that was requested for one model, or for one instance in its family table.
// applyAssignments carries it out.
struct Record {
  Path path;
  Values values;                               // values to assign, if any
  xrchandle<ND_ParamArray> parameters;         // parameters to add to a J03 or L01 model, if any
  xrchandle<ND_ParamArray_K01> parametersK01;  // parameters to add to a later model, if any
  Values newCells;                // for the trace: values for which the instance has no cell yet
  int model = -1, instance = -1;  // indices in the list of names; -1: none
  bool isTop = true;              // requested itself, not because of an instance above
};

std::string textOf(const Record& record) {
  std::ostringstream text;
  text.imbue(std::locale::classic());
  text << "InstancePath = ";
  cipPrint(record.path, text);
  text << "\nvaldict = ";
  cipPrint(record.values, text);
  text << "\nnewcells = ";
  cipPrint(record.newCells, text);
  text << "\ntop_gen_name_id = " << record.model << "\ninst_name_id = " << record.instance
       << (record.isTop ? " (top)\n" : "\n");
  return text.str();
}

// ---- Checks

bool isModifiable(const xrchandle<ND_ParameAccessTbl>& access, uint32_t level) {
  int right;
  return (!getAccessValue(0, access, &right) && !getAccessValue(level, access, &right)) ||
         right > 1;
}

template <class Model>
auto topOf(const Model& model) {
  const auto table = model->getFamTable();
  using Instance = decltype(table->getTopParent());
  return xisobject(table.get()) ? table->getTopParent() : Instance();
}

template <class Instance>
bool hasCell(const xrchandle<Instance>& instance, const xstring& name) {
  const auto cells = instance.isNull() ? nullptr : instance->getCellValues();
  return xisobject(cells.get()) && cells->get(name, nullptr);
}

// A family table has a row for each variant of a model, an instance. Returns true when the instance
// has a cell in the column `name`, and this column was declared by an instance above it.
template <class Instance>
bool hasInheritedColumn(const xrchandle<Instance>& instance, const xstring& name) {
  return hasCell(instance, name) && !hasItemNamed(name, instance->getItems());
}

// A path leads to an instance in a family table. Returns the instances above that one, beginning
// with the top one.
template <class Table>
auto instancesAbove(const xrchandle<Table>& table, const Path& path) {
  std::vector<decltype(table->getTopParent())> above;
  auto instance = isGiven(path) && xisobject(table.get()) ? table->getTopParent() : nullptr;
  for (int i = 0; xisobject(instance.get()); i++) {
    above.push_back(instance);
    const auto children = instance->getChildren();
    const int place = i + 1 < path->getarraysize() ? indexOfInstance(children, path->get(i)) : -1;
    instance = place < 0 ? nullptr : children->get(place);
  }
  return above;
}

// Returns those of `values` for which the instance has no cell of its own, or null when there are
// none. The instance inherits these values from the instances `above` it. A cell in a column that
// the instance itself declares isn't its own, unless one above declares this column, too.
template <class Instance>
Values splitPlainValues(const xrchandle<Instance>& instance, const Values& values,
                        const std::vector<xrchandle<Instance>>& above) {
  const auto plain = xnew<ND_SimpleValueDict_J03>();
  for (const auto& entry : ndEntries(values)) {
    const auto declares = [&](const auto& each) {
      return hasItemNamed(entry.first, each->getItems());
    };
    const bool isOwn = hasCell(instance, entry.first) &&
                       (!declares(instance) || std::any_of(above.begin(), above.end(), declares));
    if (!isOwn) plain->put(entry.first, entry.second);
  }
  return plain->count() > 0 ? plain : nullptr;
}

// Tells for each parameter name whether that parameter may be changed. With `acceptsNew`, names are
// also allowed that the model doesn't have.
template <class Model>
std::vector<bool> checkParameters(const named_model_xrchandle<Model>& model, const Path& path,
                                  const std::vector<xstring>& names, bool acceptsNew,
                                  uint32_t level) {
  if (!xisobject(model.get()) || !xisobject(model->getDescriptor().get())) return {};
  enum Answer { unknown, refused, allowed };
  const auto known = xnew<xintdictionary>();
  for (const xstring& name : names) {
    if (!name.IsNull()) known->put(name, unknown);
  }
  for (const auto& parameter : parametersIn(model->getParameters())) {
    const xstring name = nameOfParameter(*parameter);
    int answer = allowed;
    if (name.IsNull() || !known->get(name, &answer) || answer != unknown) continue;
    const auto access = parameter->getDefinition()->getAccessTbl();
    known->put(name, isModifiable(access, level) ? allowed : refused);
  }
  xrchandle<ND_ItemSeq_J03> columns;
  const auto instance = findFamilyInstance(model->getFamTable(), path, columns);
  std::vector<bool> answers;
  for (const xstring& name : names) {
    int answer = unknown;
    if (!name.IsNull()) known->get(name, &answer);
    bool passes = answer == allowed || (answer == unknown && acceptsNew && !isGiven(path));
    // An instance can only differ from its generic (the model of which it is a variant) in columns
    // of the family table, so `name` must be one.
    if (passes && isGiven(path) && !instance.isNull()) {
      passes = xisobject(columns.get()) && columns->getarraysize() > 0
                   ? hasItemNamed(name, columns)
                   : hasInheritedColumn(instance, name);
    }
    answers.push_back(passes);
  }
  return answers;
}

template <class Answer>
bool areTrue(const std::vector<Answer>& answers) {
  return !answers.empty() &&
         std::all_of(answers.begin(), answers.end(), [](Answer answer) { return answer; });
}

// Returns true when every new parameter has the same type as the family table's column of that
// name, if there is one.
template <class Model, class Parameters>
bool fitsColumns(const Model& model, const Parameters& parameters) {
  const auto top = topOf(model);
  for (const auto& parameter : parameters) {
    const auto value = parameter->getValue();
    const xstring name = parameter->getDefinition()->getTarnName();
    const auto declaring = findInstanceByItemName(top, name);
    if (declaring.isNull()) continue;
    const auto cells = declaring->getCellValues();
    typename decltype(declaring->getCellValues())::element_type::ElemType cell;
    if (xisobject(cells.get()) && cells->get(name, &cell) && !ndFits(value, cell)) return false;
  }
  return true;
}

// Returns true when every value has the same type as the parameter to which it will be assigned.
// Only an instance can be given a null value; it then inherits one.
template <class Model>
bool fitsParameters(const Model& model, const Path& path, const Values& values) {
  for (const auto& parameter : parametersIn(model->getParameters())) {
    const xstring name = nameOfParameter(*parameter);
    SimpleValue value;
    if (name.IsNull() || !values->get(name, &value)) continue;
    if (!xisobject(value.get()) && !isGiven(path)) return false;
    if (!ndFits(value, parameter->getValue())) return false;
  }
  return true;
}

// ---- Applying a record to overlays of the models

template <class Overlay>
constexpr bool kIsJ03 =
    std::is_base_of_v<ND_Model_J03, Overlay> || std::is_base_of_v<ND_Model_L01, Overlay>;

template <class Overlay>
bool addRecorded(const Record& record, Overlay& target) {
  if constexpr (kIsJ03<Overlay>) {
    return !record.parameters.isNull() && addParameters(target, copyParameters(record.parameters));
  } else {
    return !record.parametersK01.isNull() &&
           addParameters(target, copyParameters(record.parametersK01));
  }
}

// The models in the client's storage may have changed since the request was checked. Returns true
// when they still accept the whole change.
template <class Overlay>
bool canAssign(const Record& record, const xrchandle<Overlay>& target,
               const xrchandle<Overlay>& generic) {
  if (!fitsParameters(target, record.path, record.values)) return false;
  const auto entries = ndEntries(record.values);
  const auto hasAll = [&](auto isKnown) {
    return !record.isTop || std::all_of(entries.begin(), entries.end(),
                                        [&](const auto& entry) { return isKnown(entry.first); });
  };
  const auto names = xnew<xintdictionary>();
  for (const auto& parameter : parametersIn(target->getParameters())) {
    if (const xstring name = nameOfParameter(*parameter); !name.IsNull()) names->put(name, 1);
  }
  if (!hasAll([&](const xstring& name) { return names->get(name, nullptr); })) return false;
  if (generic.isNull()) return true;

  xrchandle<ND_ItemSeq_J03> columns;
  const auto instance = findFamilyInstance(generic->getFamTable(), record.path, columns);
  if (instance.isNull()) return record.instance < 0;  // the model itself needs no table
  const auto cells = instance->getCellValues();
  if (!fitCells(record.values, cells)) return false;
  return record.instance < 0 ||
         (fitsParameters(generic, record.path, record.values) && hasAll([&](const xstring& name) {
            return hasItemNamed(name, columns) ||
                   (xisobject(cells.get()) && cells->get(name, nullptr));
          }));
}

// Assigns the values of a recorded change to `target`, a model or an instance in a family table.
// `generic` is the model with that family table, or null when the record names no such model.
template <class Overlay>
bool assignRecorded(const Record& record, Overlay& target, const xrchandle<Overlay>& generic) {
  if (!canAssign(record, xrchandle<Overlay>(&target), generic)) return false;
  using ValueDict = std::conditional_t<kIsJ03<Overlay>, ND_ValueDict_J03, ND_ValueDict_K01>;
  // Where the recorded change has a null value, the instance gets the value from the nearest cell
  // above its own in the family table or, if there is none, from its generic, the model of which it
  // is a variant. These values are collected in `inherited`. A new cell in the family table starts
  // with the generic's value, whose unit and tolerance it keeps.
  const auto inherited = xnew<ND_SimpleValueDict_J03>();
  const auto cells = xnew<ValueDict>();
  const auto set = record.instance >= 0 && generic ? generic->getParameters() : nullptr;
  const auto table = set ? generic->getFamTable() : nullptr;
  xrchandle<ND_ItemSeq_J03> columns;
  const auto row = record.isTop ? findFamilyInstance(table, record.path, columns) : nullptr;
  const auto above = instancesAbove(table, record.path);
  for (const auto& parameter : parametersIn(set)) {
    const xstring name = nameOfParameter(*parameter);
    SimpleValue value;
    if (name.IsNull() || !record.values->get(name, &value)) continue;
    auto old = parameter->getValue();
    if (!xisobject(value.get())) {
      for (size_t i = 1; i < above.size(); i++) {  // the top instance stands for `generic` itself
        auto cell = old;
        if (hasCell(above[i], name)) above[i]->getCellValues()->get(name, &cell);
        if (xisobject(cell.get())) old = cell;
      }
      if (xisobject(old.get())) inherited->put(name, copyValue(old->getValue()));
    } else if (record.isTop && !hasCell(row, name)) {
      using Value = typename ValueDict::ElemType::element_type::Data;
      cells->put(name, xisobject(old.get()) ? old : xnew<Value>());
    }
  }
  const Values values = copyValues(record.values);
  for (const auto& [name, value] : ndEntries(inherited)) values->put(name, value);
  if (!assignParameterValues(target, values)) return false;
  if (generic.isNull()) return true;
  if (record.isTop && cells->count() > 0) {
    if (ndtracer* tracer = ndGetTracer()) {
      tracer->trace(ND_TRACE_LINE, "assignInstCellValues:");
      tracer->dumpObject(ND_TRACE_OBJECT, cells);
    }
    setCellValues(*generic, record.path, xrchandle<ValueDict>(cells));
  }
  assignCellValuesAtPath(*generic, record.path, copyValues(record.values));
  return true;
}

template <class Overlay>
bool applyRecord(const Record& record, const std::vector<xrchandle<Overlay>>& models) {
  const auto at = [&](int place) { return place < 0 ? xrchandle<Overlay>() : models[place]; };
  const auto generic = at(record.model);
  const auto target = record.instance >= 0 ? at(record.instance) : generic;
  const auto isMissing = [](const auto& model) {
    return model.isNull() || !xisobject(model->getCurrent().get());
  };
  if (isMissing(target) || (record.model >= 0 && isMissing(generic))) return false;

  const bool isAddition = record.parameters || record.parametersK01;
  if (!(isAddition ? addRecorded(record, *target) : assignRecorded(record, *target, generic))) {
    return false;
  }
  if (!generic.isNull()) setVerifyStatusAtPath(*generic, record.path);
  return true;
}

// ---- The storages

auto retrieve(ND_Storage_J03& storage, const Path& names) { return storage.retrieveModels(names); }
auto retrieve(ND_Storage_L01& storage, const Path& names) {
  return storage.retrieveModelsL01(names);
}
auto retrieve(ND_Storage_L03& storage, const Path& names) {
  return storage.retrieveModelsL03(names);
}
auto retrieve(ND_Storage_L05& storage, const Path& names) {
  return storage.retrieveModelsL05(names);
}

// ---- The editor

class Editor : public virtual ND_ModelEditor_L05 {
 public:
  explicit Editor(uint32_t level) : level_(level) {}

  Path getModelNames() override { return names_; }
  void reset() override {
    names_ = xnew<xstringsequence>();  // clients may hold the old list
    keys_.clear();
    places_->removeAll();
    records_.clear();
  }

 protected:
  template <class Model>
  std::vector<bool> check(const Model& model, const Path& path, const std::vector<xstring>& names,
                          bool acceptsNew) const {
    return checkParameters(model, path, names, acceptsNew, level_);
  }

  template <class Model>
  bool assign(const Model& model, const Path& path, const Values& values) {
    std::vector<xstring> names;
    for (const auto& entry : ndEntries(values)) names.push_back(entry.first);
    if (!areTrue(check(model, path, names, false))) return false;
    xrchandle<ND_ItemSeq_J03> columns;
    const auto instance = findFamilyInstance(model->getFamTable(), path, columns);
    const xstring last = isGiven(path) ? path->get(path->getarraysize() - 1) : xstring();
    if (isGiven(path) && (instance.isNull() || last.IsEmpty())) return false;
    if (!fitsParameters(model, path, values) || isEndless(instance)) return false;
    if (!instance.isNull() && !fitCells(values, instance->getCellValues())) return false;
    Record record;
    record.path = copyList(path);
    record.values = copyValues(values);
    record.model = indexOfKey(makeModelKey(model));
    auto above = instancesAbove(model->getFamTable(), path);
    if (isGiven(path)) {
      record.instance = indexOfKey(makeModelKey(model, last));
      record.newCells = splitPlainValues(instance, record.values, above);
    }
    replaceEarlier(record);
    records_.push_back(record);
    passOn(model, instance, record, above);
    return true;
  }

  template <class Model, class ParamArray>
  bool add(const Model& model, const xrchandle<ParamArray>& parameters) {
    auto list = ndElements(parameters);
    std::vector<xstring> names;
    for (const auto& parameter : list) {
      if (!xisobject(parameter->getDefinition().get())) return false;
      names.push_back(parameter->getDefinition()->getTarnName());
    }
    if (!areTrue(check(model, nullptr, names, true)) || isEndless(topOf(model)) ||
        !fitsColumns(model, list)) {
      return false;
    }
    Record record;
    if constexpr (std::is_same_v<ParamArray, ND_ParamArray>) {
      record.parameters = copyParameters(parameters);
    } else {
      record.parametersK01 = copyParameters(parameters);
    }
    record.model = indexOfKey(makeModelKey(model));
    records_.push_back(record);
    std::vector<decltype(topOf(model))> above;
    passOn(model, topOf(model), record, above);
    return true;
  }

  template <class Storage>
  bool apply(const xrchandle<Storage>& storage) {
    if (records_.empty() || !xisobject(storage.get())) return false;
    const Path names = xnew<xstringsequence>();
    for (const xstring& key : keys_) names->append(key);
    const auto retrieved = retrieve(*storage, names);
    if (!xisobject(retrieved.get()) ||
        static_cast<size_t>(retrieved->getarraysize()) < keys_.size()) {
      return false;
    }
    using Named = typename decltype(retrieved)::element_type::ElemType;
    using Overlay = typename decltype(Named().model)::element_type::Overlay;
    std::vector<xrchandle<Overlay>> models;
    for (const Named& model : retrieved->copyElements()) models.push_back(new Overlay(model.model));

    std::vector<bool> isChanged(models.size());
    std::vector<const Record*> applied;
    for (const Record& record : records_) {
      if (ndtracer* tracer = ndGetTracer()) {
        tracer->trace(ND_TRACE_OBJECT, "%s", textOf(record).c_str());
      }
      if (!applyRecord(record, models)) continue;
      applied.push_back(&record);
      if (record.model >= 0) isChanged[record.model] = true;
      if (record.instance >= 0) isChanged[record.instance] = true;
    }
    // Instances inherit once more, now that the family table and the generics have all new values.
    for (const Record& record : inheriting(applied)) applyRecord(record, models);
    const auto changed = xnew<xtcsequence<Named>>();
    for (size_t i = 0; i < models.size(); i++) {
      if (!isChanged[i]) continue;
      const auto isVerified = xnew<ND_SimpleValue_J03_i>();
      isVerified->setBool(false);
      assignParameterValue(*models[i], kQMVerified, SimpleValue(isVerified));
      constexpr bool isNamed = !std::is_same_v<Storage, ND_Storage_J03>;
      const Named original = retrieved->get(static_cast<int>(i));
      changed->append({withDesignatedItems(models[i]->getCurrent(), original.model),
                       isNamed ? original.name : xstring()});
    }
    return changed->getarraysize() > 0 &&
           storage->storeModels(xrchandle<xtcsequence<Named>>(changed));
  }

 private:
  int indexOfKey(const xstring& key) {
    int place = -1;
    if (key.IsEmpty() || places_->get(key, &place)) return place;
    place = static_cast<int>(keys_.size());
    keys_.push_back(key);
    places_->put(key, place);
    names_->append(key);
    return place;
  }

  // Removes the parameters of a new request from earlier requests for the same model or instance.
  // Otherwise an earlier one could remove the cell to which the new value belongs.
  void replaceEarlier(const Record& record) {
    for (const Record& earlier : records_) {
      const bool isSame = earlier.model == record.model && earlier.instance == record.instance;
      if (!earlier.values || !isSame) continue;
      for (const auto& entry : ndEntries(record.values)) earlier.values->remove(entry.first);
    }
    std::erase_if(records_, [](const Record& earlier) {
      return earlier.values && earlier.values->count() == 0;
    });
  }

  // Returns a record for each of `records` by which an instance inherits values, with only those
  // values that no later record replaces.
  static std::vector<Record> inheriting(const std::vector<const Record*>& records) {
    std::vector<Record> found;
    std::set<std::pair<int, std::string>> replaced;  // instances and names of parameters
    for (auto record = records.rbegin(); record != records.rend(); ++record) {
      const auto values = xnew<ND_SimpleValueDict_J03>();
      for (const auto& [name, value] : ndEntries((*record)->values)) {
        const bool isLast = replaced.emplace((*record)->instance, name.c_str()).second;
        if (isLast && !xisobject(value.get())) values->put(name, value);
      }
      if (values->count() == 0) continue;
      found.push_back(**record);
      found.back().values = values;
      found.back().isTop = false;
    }
    return found;
  }

  // When a generic (a model with variants, its instances) changes, records the same change for all
  // instances below it that don't have a value of their own. `above` has the instances above it.
  template <class Model, class Instance>
  void passOn(const Model& model, const xrchandle<Instance>& instance, const Record& record,
              std::vector<xrchandle<Instance>>& above) {
    if (!xisobject(instance.get())) return;
    above.push_back(instance);
    for (const auto& child : ndElements(instance->getChildren())) {
      Record passed = record;
      passed.isTop = false;
      passed.newCells = nullptr;
      if (record.values) passed.values = splitPlainValues(child, record.values, above);
      if (record.values && !passed.values) continue;
      passed.path = appendToPath(record.path, child->getName());
      passed.instance = indexOfKey(makeModelKey(model, child->getName()));
      records_.push_back(passed);
      passOn(model, child, passed, above);
    }
    above.pop_back();
  }

  const uint32_t level_;
  std::vector<xstring> keys_;                                  // keys of models and instances
  Path names_ = xnew<xstringsequence>();                       // the same keys, for clients
  xrchandle<xintdictionary> places_ = xnew<xintdictionary>();  // index of each key
  std::vector<Record> records_;
};

// Adds the editor's operations for models of one version to `Base`, which is the editor for the
// version before or, for the first version, the class Editor.
template <class Base, class Model, class Parameter, class ParamArray, class Storage>
class EditorFor : public Base {
 public:
  using Base::Base;

  bool canModifyParameter(Model model, Path path, xstring name) override {
    const auto answers = this->check(model, path, {name}, true);
    if (answers.empty()) cipXInvalidSeqIndex::Throw(xany::nil(), 0);
    return answers[0];
  }
  xrchandle<xboolsequence> canModifyParameters(Model model, Path path, Path names) override {
    const auto answers = xnew<xboolsequence>();
    if (!xisobject(names.get())) return answers;
    for (const bool answer : this->check(model, path, names->copyElements(), true)) {
      answers->append(answer);
    }
    return answers;
  }
  bool assignParameter(Model model, Path path, xstring name,
                       xrchandle<ND_SimpleValue_J03> value) override {
    const auto values = xnew<ND_SimpleValueDict_J03>();
    values->put(name, value);
    return this->assign(model, path, values);
  }
  bool assignParameters(Model model, Path path, Values values) override {
    return this->assign(model, path, values);
  }
  bool addParameter(Model model, xrchandle<Parameter> parameter) override {
    const auto parameters = xnew<ParamArray>();
    parameters->append(parameter);
    return this->add(model, parameters);
  }
  bool addParameters(Model model, xrchandle<ParamArray> parameters) override {
    return this->add(model, parameters);
  }
  bool applyAssignments(xrchandle<Storage> storage) override { return this->apply(storage); }
};

using EditorJ03 =
    EditorFor<Editor, NamedModel_J03, ND_Parameter_J03, ND_ParamArray, ND_Storage_J03>;
using EditorL01 =
    EditorFor<EditorJ03, NamedModel_L01, ND_Parameter_J03, ND_ParamArray, ND_Storage_L01>;
using EditorL03 =
    EditorFor<EditorL01, NamedModel_L03, ND_Parameter_K01, ND_ParamArray_K01, ND_Storage_L03>;
using EditorL05 =
    EditorFor<EditorL03, NamedModel_L05, ND_Parameter_K01, ND_ParamArray_K01, ND_Storage_L05>;

}  // namespace

xrchandle<ND_ModelEditor_L05> makeModelEditor(uint32_t accessLevel) {
  return xnew<EditorL05>(accessLevel);
}

bool allTrue(const xrchandle<xboolsequence>& answers) { return areTrue(ndElements(answers)); }
