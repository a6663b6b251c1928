// Measures single edits of models with 100, 1,000 or 10,000 components and parameters, and with as
// many rows (instances) and columns in the table of the model's variants. Every edit is made at
// another, random place.
//
// The first edits copy lists of handles (but no objects) and build indexes of names. After them,
// the time shouldn't depend on the size of the model. There are two exceptions: removing a column
// visits all instances, and the model editor visits all parameters.
#include <benchmark/benchmark.h>

#include <random>

#include "neutral/model/edit/editor.h"
#include "neutral/model/edit/models.h"
#include "neutral/model/values.h"

namespace {

constexpr int kCells = 3;  // number of cells of each instance

xstring nameOf(int number) { return std::to_string(number).c_str(); }

xrchandle<ND_ModelDescriptor_J03> descriptor(const xstring& name) {
  return xnew<ND_ModelDescriptor_J03_i>(name, nullptr, "PRT", nullptr, 0);
}

xrchandle<ND_Dependency_L05> makeComponent(int number) {
  const auto component = xnew<ND_Component_L05_i>();
  component->setId(makeLumoIdMX(number));
  const auto dependency = xnew<ND_Dependency_L05_i>();
  dependency->setDepType(2);
  dependency->setToModelDescriptor(descriptor(nameOf(number)));
  dependency->setComponent(component);
  dependency->setParameters_K01(xnew<ND_ParamSet_K01_i>(xnew<ND_ParamArray_K01>()));
  return dependency;
}

xrchandle<ND_Model_L05> makeModel(int size) {
  const auto components = xnew<ND_DependencySet_L05>();
  const auto parameters = xnew<ND_ParamArray_K01>();
  const auto top = xnew<ND_Instance_L03_i>();
  for (int i = 0; i < size; i++) {
    components->append(makeComponent(i));
    parameters->append(makeStringParameterK01(nameOf(i), "value"));
    addItem(*top, xnew<ND_Item_J03_i>(nameOf(i), 1, nullptr, 3));
    const auto instance = xnew<ND_Instance_L03_i>();
    instance->setName(nameOf(i));
    for (int cell = 0; cell < kCells; cell++) {
      addCellValue(*instance, nameOf((i + cell) % size),
                   makeRealValueK01(cell, kRealEpsilon, nullptr));
    }
    addChild(*top, instance);
  }
  const auto model = xnew<ND_Model_L05_i>();
  model->setDescriptor(descriptor("model"));
  model->setParameters(xnew<ND_ParamSet_K01_i>(parameters));
  model->setDependencies(xnew<ND_ModelDependencies_L05_i>(components));
  model->setFamTable(xnew<ND_FamilyTable_L03_i>(top));
  return model;
}

xrchandle<xstringsequence> pathTo(int instance) {
  const auto path = xnew<xstringsequence>();
  path->append(nameOf(instance));
  return path;
}

void setCell(ND_Model_L05_m& model, int instance) {
  static const auto value = makeRealValueK01(5, kRealEpsilon, nullptr);
  setCellValue(model, pathTo(instance), nameOf(instance), value);
}

// Measures the first edit of a model: each iteration changes one table cell in a new overlay, the
// object that records changes.
void firstCell(benchmark::State& state) {
  const int size = static_cast<int>(state.range(0));
  const auto model = makeModel(size);
  for (auto _ : state) setCell(*xnew<ND_Model_L05_m>(model), size / 2);
}
BENCHMARK(firstCell)->Arg(100)->Arg(1000)->Arg(10000);

// Measures many edits of one model. They are recorded in the same overlay, the object that stores
// the changes of a model. The `number` that is passed to an edit selects a component, parameter or
// instance; it is less than the size of the model.
using Edit = void (*)(ND_Model_L05_m& model, int number);
void edits(benchmark::State& state, Edit edit) {
  const int size = static_cast<int>(state.range(0));
  const auto model = xnew<ND_Model_L05_m>(makeModel(size));
  std::mt19937 random(1);
  for (auto _ : state) edit(*model, static_cast<int>(random() % size));
}
#define EDIT(name, ...)                                                              \
  BENCHMARK_CAPTURE(edits, name, [](ND_Model_L05_m & model, int number) __VA_ARGS__) \
      ->Arg(100)                                                                     \
      ->Arg(1000)                                                                    \
      ->Arg(10000)

EDIT(parameterValue, {
  static const auto value = makeStringParameterK01("", "new")->getValue()->getValue();
  assignParameterValue(model, nameOf(number), value);
});
EDIT(parameterRemovedAndAdded, {
  removeParameter(model, nameOf(number));
  addParameter(model, makeStringParameterK01(nameOf(number), "value"));
});
EDIT(componentRemovedAndAdded, {
  removeDependency(model, nullptr, 2, makeLumoIdMX(number));
  addDependency(model, makeComponent(number));
});
EDIT(componentRetargeted,
     { retargetDependency(model, nameOf(number), descriptor(nameOf(number))); });
EDIT(componentParameterAddedAndRemoved, {
  const xstring key = componentKey(makeLumoIdMX(number));
  const auto added = xnew<xtcdictionary<xrchandle<ND_Parameter_K01>>>();
  added->put(key, makeStringParameterK01("P", "value"));
  addComponentParameters(model, added);
  const auto removed = xnew<xstringdictionary>();
  removed->put(key, "P");
  removeComponentParameters(model, removed);
});
EDIT(cellChanged, { setCell(model, number); });
EDIT(cellRemovedAndAdded, {
  setCellValue(model, pathTo(number), nameOf(number), xrchandle<ND_Value_K01>());
  setCell(model, number);
});
EDIT(instanceMarked, { setVerifyStatusAtPath(model, pathTo(number)); });
EDIT(modelRenamed, { renameModel(model, nameOf(number), nullptr); });
EDIT(instanceRenamedTwice, {
  renameInstance(model, nameOf(number), "new");
  renameInstance(model, "new", nameOf(number));
});
EDIT(columnAdded, {
  const auto cells = makeEmptyValueDictK01();
  cells->put(nameOf(number), makeRealValueK01(5, kRealEpsilon, nullptr));
  insertFamilyItem(model, xnew<ND_Item_J03_i>("new", 1, nullptr, 3), cells);
});
EDIT(columnRemoved, { removeColumn(model, nameOf(number)); });

// Measures a change of a parameter that the model editor checks and records. The editor only
// carries out recorded changes when it is asked to, which isn't measured here.
EDIT(recordedForAnInstance, {
  static const auto editor = makeModelEditor(0);
  static const auto value = makeRealValueK01(5, kRealEpsilon, nullptr)->getValue();
  editor->assignParameter(NamedModel_L05(&model), pathTo(number), nameOf(number), value);
  editor->reset();
});

// Measures adding one parameter to each component of a model in a single call.
void allComponentParameters(benchmark::State& state) {
  const int size = static_cast<int>(state.range(0));
  const auto model = makeModel(size);
  const auto parameters = xnew<xtcdictionary<xrchandle<ND_Parameter_K01>>>();
  for (int i = 0; i < size; i++) {
    parameters->put(componentKey(makeLumoIdMX(i)), makeStringParameterK01("P", "value"));
  }
  for (auto _ : state) addComponentParameters(*xnew<ND_Model_L05_m>(model), parameters);
}
BENCHMARK(allComponentParameters)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
