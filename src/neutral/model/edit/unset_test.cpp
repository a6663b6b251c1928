// Edits models in which an object was never set. A marker stands in its place, from which nothing
// may be read.
#include <gtest/gtest.h>

#include "neutral/model/asm_structure.h"
#include "neutral/model/edit/bom.h"
#include "neutral/model/edit/editor.h"
#include "neutral/model/pdm_trail.h"
#include "neutral/model/units.h"

namespace {

// A model with one object of each kind. Each function in `unset` replaces one of them by the
// marker.
template <class Model>
struct Example {
  using List = typename decltype(xrchandle<Model>()->getDependencies())::element_type;
  using Dependencies = typename decltype(xrchandle<List>()->getDependencies())::element_type;
  using Dependency = typename Dependencies::ElemType::element_type;
  using Component = typename decltype(xrchandle<Dependency>()->getComponent())::element_type;
  using Set = typename decltype(xrchandle<Model>()->getParameters())::element_type;
  using Parameters = typename decltype(xrchandle<Set>()->getParameters())::element_type;
  using Parameter = typename Parameters::ElemType::element_type;
  using Definition = typename decltype(xrchandle<Parameter>()->getDefinition())::element_type;
  using Value = typename decltype(xrchandle<Parameter>()->getValue())::element_type;
  using Table = typename decltype(xrchandle<Model>()->getFamTable())::element_type;
  using Instance = typename decltype(xrchandle<Table>()->getTopParent())::element_type;

  // This is the data object itself, not an overlay. The functions in `unset` change it in place,
  // so an example is used up once one of them has run.
  xrchandle<typename Model::Data> model = xnew<typename Model::Data>();
  std::vector<std::function<void()>> unset;

  // Sets a part and records a function that calls the same setter with the marker. `Part` is
  // deduced from the setter alone, because `std::type_identity_t` keeps the argument out of the
  // deduction. So a handle to a data class can be passed where the setter takes its base. `Class`
  // is separate from `Holder` since the setter may be inherited.
  template <class Holder, class Class, class Part>
  void add(const xrchandle<Holder>& holder, void (Class::*setter)(xrchandle<Part>),
           const std::type_identity_t<xrchandle<Part>>& part) {
    (holder.get()->*setter)(part);
    // Captures copies of the handle and the setter, as the references end with this call while the
    // function runs later.
    unset.push_back([=] { (holder.get()->*setter)(xuninit<Part>()); });
  }
  template <class Holder>
  void addElement(const xrchandle<Holder>& sequence, const typename Holder::ElemType& element) {
    sequence->append(element);
    // The marker goes to index 0, so the sequence must be empty before the call. Otherwise another
    // element would be replaced.
    unset.push_back([=] { sequence->set(0, xuninit<typename Holder::ElemType::element_type>()); });
  }

  // Gives the holder a set with one parameter and adds seven functions to `unset`: for the set,
  // its list, the element in the list, the definition, its access table, the value and the value's
  // content. All parts below the holder stay linked, so one marker hides whatever hangs below it.
  template <class Holder, class Class>
  void addParameters(const xrchandle<Holder>& holder, void (Class::*setter)(xrchandle<Set>)) {
    const auto set = xnew<typename Set::Data>();
    const auto list = xnew<Parameters>();
    const auto parameter = xnew<typename Parameter::Data>();
    const auto definition = xnew<typename Definition::Data>();
    const auto value = xnew<typename Value::Data>();
    const auto text = xnew<ND_SimpleValue_J03_i>();
    text->setString("a");
    definition->setTarnName(kCommonName);
    add(holder, setter, set);
    add(set, &Set::Data::setParameters, list);
    addElement(list, parameter);
    add(parameter, &Parameter::Data::setDefinition, definition);
    add(definition, &Definition::Data::setAccessTbl, xnew<ND_ParameAccessTbl>());
    add(parameter, &Parameter::Data::setValue, value);
    add(value, &Value::Data::setValue, text);
  }

  // The order of the calls decides the index of each function in `unset`. It must be the same for
  // every example of a model class, since unsetEachPart counts with one example and runs the
  // function of another.
  Example() {
    add(model, &Model::Data::setDescriptor,
        xnew<ND_ModelDescriptor_J03_i>("M", nullptr, "PRT", "BULK", 0));
    add(model, &Model::Data::setProperties, xnew<ND_ModelProperties_J03_i>());
    addParameters(model, &Model::Data::setParameters);

    const auto list = xnew<typename List::Data>();
    const auto dependencies = xnew<Dependencies>();
    const auto dependency = xnew<typename Dependency::Data>();
    const auto component = xnew<typename Component::Data>();
    // The type 2 and the component's ID 1 return in editEverything as arguments of
    // removeDependency. Change them in both places, or the dependency is no longer found there.
    dependency->setDepType(2);
    add(model, &Model::Data::setDependencies, list);
    add(list, &List::Data::setDependencies, dependencies);
    addElement(dependencies, dependency);
    add(dependency, &Dependency::Data::setToModelDescriptor,
        xnew<ND_ModelDescriptor_J03_i>("B", "F", "PRT", "BULK", 0));
    add(dependency, &Dependency::Data::setComponent, component);
    add(component, &Component::Data::setMatrix,
        xnew<ND_CompMatrix_i>(1, 0, 0, 0, 1, 0, 0, 0, 1, 5, 6, 7));
    // An integer ID can't be replaced by a marker, so it is merely set. In the other branch the ID
    // is an object and gets a function in `unset`, too.
    if constexpr (ndHasJ03Parameters<Model>) {
      component->setId(1);
      add(dependency, &Dependency::Data::setIndirectMember, xnew<xintsequence>());
      addParameters(dependency, &Dependency::Data::setParameters);
    } else {
      add(component, &Component::Data::setId, makeLumoIdMX(1));
      addParameters(dependency, &Dependency::Data::setParameters_K01);
    }

    const auto table = xnew<typename Table::Data>();
    const auto top = xnew<typename Instance::Data>(), child = xnew<typename Instance::Data>();
    const auto value = makeValue<Value>(&ND_SimpleValue_J03::setString, "a", kTextEpsilon);
    // The top instance bears the model's name, M, and the child's name, I, is the path that
    // editEverything uses.
    top->setName("M");
    child->setName("I");
    addItem(*top, xnew<ND_Item_J03_i>(kCommonName, 1, nullptr, 3));
    addCellValue(*child, kCommonName, value);
    add(model, &Model::Data::setFamTable, table);
    add(table, &Table::Data::setTopParent, top);
    // Sets the list that addItem has already made once more, only to get a function for it in
    // `unset`. The cell values of the child and the content of the value below are treated in the
    // same way.
    add(top, &Instance::Data::setItems, top->getItems());
    add(child, &Instance::Data::setCellValues, child->getCellValues());
    add(child, &Instance::Data::setCellComments, xnew<xstringdictionary>());
    const auto children = xnew<typename decltype(top->getChildren())::element_type>();
    add(top, &Instance::Data::setChildren, children);
    addElement(children, child);
    add(value, &Value::Data::setValue, value->getValue());
    // `add` needs a setter that takes just the part, but a cell is stored under a key. Putting the
    // marker under the same key replaces the cell's value.
    unset.push_back([=] { child->getCellValues()->put(kCommonName, xuninit<Value>()); });
  }
};

// Returns the same model for every name.
struct Storage : ND_Storage_L05 {
  explicit Storage(const xrchandle<ND_Model_L05>& model) : model(model) {}
  // All entries share one handle, without a copy, so a change to the stored model would show under
  // every name.
  NamedModels_L05 retrieveModelsL05(xrchandle<xstringsequence> names) override {
    const auto models = xnew<xtcsequence<NamedModel_L05>>();
    for (const xstring& name : names->copyElements()) models->append({model, name});
    return models;
  }
  xrchandle<ND_Model_L05> model;
};

// Checks no results, since what a function finds depends on the part that is unset. What matters
// is that each call copes with the marker. The host is edited only through overlays, so the editor
// and the conversions further down still start from the example as it was.
template <class Model>
void editEverything(const xrchandle<Model>& host) {
  const auto path = xnew<xstringsequence>();
  path->append("I");
  const auto names = xnew<xstringdictionary>();
  // The key is put together from the descriptor of the example's dependency: B, F and PRT.
  names->put("B<F>.PRT", "b");
  names->put("M", "m");
  // The keys name a component by its ID in text form. For the example's ID 1 this is the bare
  // number, or the number with a prefix where IDs are objects.
  const xstring key = ndHasJ03Parameters<Model> ? "1" : "TARN:1";
  const auto keys = xnew<xstringdictionary>();
  keys->put(key, kCommonName);
  const auto value = makeStringParameterJ03("", "x")->getValue()->getValue();
  const auto values = xnew<ND_SimpleValueDict_J03>();
  values->put(kCommonName, value);

  ndBOMData data;
  applyBOMParameters(stripBOMParameters(host, &data), data, names, 0.001);
  // The following edits share this overlay, so each one meets the changes of those before it.
  const auto model = xnew<typename Model::Overlay>(host);
  const xrchandle<ND_ModelDescriptor_J03> target =
      xnew<ND_ModelDescriptor_J03_i>("N", nullptr, "PRT", nullptr, 0);
  // From here on the dependency leads to N instead of B. That is why removeDependency below gets
  // `target`.
  retargetDependency(*model, "B", target);
  removeComponentParameters(*model, keys);
  assignParameterValue(*model, kCommonName, value);
  // Neither a parameter nor a column has this name, so the search can't end early at a match and
  // must get past the marker.
  removeParameter(*model, "none");
  removeColumn(*model, "none");
  assignCellValuesAtPath(*model, path, values);
  setVerifyStatusAtPath(*model, path);
  renameModel(*model, "N", nullptr);
  const auto editor = makeModelEditor(0);
  const named_model_xrchandle<Model> named(host);
  // The parameter is a null handle, so the editor gets a missing parameter here whichever part is
  // unset.
  editor->addParameter(named, typename Example<Model>::Parameters::ElemType());
  editor->assignParameters(named, nullptr, values);
  editor->assignParameters(named, path, values);
  if constexpr (std::is_same_v<Model, ND_Model_L05>) {
    removeDependency(*model, target, 2, makeLumoIdMX(1));
    editor->applyAssignments(xrchandle<ND_Storage_L05>(xnew<Storage>(host)));
    convertModel<ND_Model_L05>(host);
    convertNamedModelL03ToJ03(convertNamedModelL05ToL03(named));
  } else {
    removeDependency(*model, target, 2, 1);
    scaleModelL01(*model, 2, true);
    convertModel<ND_Model_J03>(host);
    convertModel<ND_Model_P50>(host);
  }
}

template <class Model>
void unsetEachPart() {
  // Each function leaves its marker in the model, so each gets a new example. The one in the
  // condition only supplies the count.
  for (size_t i = 0; i < Example<Model>().unset.size(); i++) {
    // A failed check then reports the index, which leads to the part by the order of the calls in
    // the example's constructor.
    SCOPED_TRACE(i);
    const Example<Model> example;
    example.unset[i]();
    // The conversion is written out because `Model` would otherwise be deduced as the data class.
    editEverything(xrchandle<Model>(example.model));
  }
}

// The two classes together compile and run both branches of editEverything.
TEST(Unset, PartsOfModelsCountAsMissing) {
  unsetEachPart<ND_Model_L01>();
  unsetEachPart<ND_Model_L05>();
}

TEST(Unset, ListsAreMadeAndElementsPassedOver) {
  const auto trail = xnew<ND_PDMTrail_L03_i>();
  // With the marker as its list, the trail has to make a new one before it can add a record. The
  // record added is a marker as well, and removeRecords must get past it.
  trail->setRecords(xuninit<ND_PDMTRecordList_l03>());
  trail->addRecord(xuninit<ND_PDMTRecord_L03>());
  trail->removeRecords(1, 1);
  int status;
  xstring tail;
  // No record can match, yet the search succeeds and reports the status as unknown.
  EXPECT_TRUE(findPDMTRevisionL03(trail, 1, 1, "7", status, tail));
  EXPECT_EQ(status, ND_REVISION_UNKNOWN);

  const auto structure =
      xnew<ND_AsmStructure_l05_i>(xuninit<ND_AsmStructNode_L05>(), xuninit<ND_AsmModelSet_L05>());
  EXPECT_TRUE(findNodeByPath(*structure, {}).isNull());
  // Both the node and the set of models start as markers. After these two calls the empty path,
  // which found nothing before, leads to a node with the key A.
  addModel(*structure, "A", xnew<ND_AsmStructModel_L05_i>());
  setTopModel(*structure, "A");
  EXPECT_EQ(findNodeByPath(*structure, {})->getAsmModelKey(), "A");

  const auto instance =
      xnew<ND_GenericInstanceRelationship_J01_i>(xuninit<ND_Model_J01>(), xstring("M"));
  EXPECT_TRUE(instance->getInstanceName().IsNull());
  const auto system = xnew<ND_UnitSystemDef_L03_i>();
  system->assignDefinition(xuninit<ND_UnitSystemDefCustom_L03>());
  // Without a usable definition the factor is 1, which leaves lengths as they are.
  EXPECT_EQ(getLengthToSIFactor(system), 1);
}

}  // namespace
