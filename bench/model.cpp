// Editing a large model: 10,000 components, and a family table of 1,000 instances and 100 columns.
//
// The aim: after the first edit, which copies lists of handles but no objects, time grows with the edit.
#include <benchmark/benchmark.h>

#include "neutral/model/edit/dependencies.h"
#include "neutral/model/edit/family_table.h"
#include "neutral/model/values.h"

namespace {

constexpr int kComponents = 10000, kInstances = 1000, kColumns = 100;

xstring nameOf(int number) { return std::to_string(number).c_str(); }

xrchandle<ND_Model_L05> makeModel() {
  const auto list = xnew<ND_DependencySet_L05>();
  for (int i = 0; i < kComponents; i++) {
    const auto component = xnew<ND_Component_L05_i>();
    component->setId(makeLumoIdMX(i));
    const auto dependency = xnew<ND_Dependency_L05_i>();
    dependency->setComponent(component);
    dependency->setParameters_K01(xnew<ND_ParamSet_K01_i>(xnew<ND_ParamArray_K01>()));
    list->append(dependency);
  }
  const auto top = xnew<ND_Instance_L03_i>();
  for (int column = 0; column < kColumns; column++) {
    addItem(*top, xnew<ND_Item_J03_i>(nameOf(column), 1, nullptr, 3));
  }
  for (int i = 0; i < kInstances; i++) {
    const auto instance = xnew<ND_Instance_L03_i>();
    instance->setName(nameOf(i));
    for (int column = 0; column < kColumns; column++) {
      addCellValue(*instance, nameOf(column), makeRealValueK01(column, kRealEpsilon, nullptr));
    }
    addChild(*top, instance);
  }
  const auto model = xnew<ND_Model_L05_i>();
  model->setDependencies(xnew<ND_ModelDependencies_L05_i>(list));
  model->setFamTable(xnew<ND_FamilyTable_L03_i>(top));
  return model;
}

const xrchandle<ND_Model_L05>& model() {
  static const auto model = makeModel();
  return model;
}

// One cell, in a new overlay each time: what the first edit costs.
void firstCell(benchmark::State& state) {
  const auto path = xnew<xstringsequence>();
  path->append(nameOf(kInstances / 2));
  const auto value = makeRealValueK01(5, kRealEpsilon, nullptr);
  for (auto _ : state) {
    const auto overlay = xnew<ND_Model_L05_m>(model());
    setCellValue(*overlay, path, "7", value);
  }
}
BENCHMARK(firstCell);

// So many instances, in one overlay that was edited before.
void furtherCells(benchmark::State& state) {
  const auto value = makeRealValueK01(5, kRealEpsilon, nullptr);
  const auto overlay = xnew<ND_Model_L05_m>(model());
  for (auto _ : state) {
    for (int i = 0; i < state.range(0); i++) {
      const auto path = xnew<xstringsequence>();
      path->append(nameOf(i));
      setCellValue(*overlay, path, "7", value);
    }
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(furtherCells)->Arg(1)->Arg(10)->Arg(100);

// Parameters for so many of the components.
void componentParameters(benchmark::State& state) {
  const auto parameters = xnew<xtcdictionary<xrchandle<ND_Parameter_K01>>>();
  for (int i = 0; i < state.range(0); i++) {
    parameters->put(componentKey(makeLumoIdMX(i)), makeStringParameterK01("P", "value"));
  }
  for (auto _ : state) {
    const auto overlay = xnew<ND_Model_L05_m>(model());
    addComponentParameters(*overlay, parameters);
  }
}
BENCHMARK(componentParameters)->Arg(1)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
