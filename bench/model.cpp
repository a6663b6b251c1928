// Editing a large model: up to 10,000 components and parameters, and a family table of up to 1,000 instances
// with 100 columns. Every edit goes to another place, chosen at random.
//
// The aim: after the first edit, which copies lists of handles but no objects, time grows with the edit. Not
// reached yet where an entry is found by its name or id: every entry before it costs 50 to 100 ns.
#include <benchmark/benchmark.h>

#include <random>

#include "neutral/model/edit/models.h"
#include "neutral/model/values.h"

namespace {

constexpr int kColumns = 100;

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

// With `size` components and parameters, and a tenth as many instances.
xrchandle<ND_Model_L05> makeModel(int size) {
  const auto components = xnew<ND_DependencySet_L05>();
  const auto parameters = xnew<ND_ParamArray_K01>();
  for (int i = 0; i < size; i++) {
    components->append(makeComponent(i));
    parameters->append(makeStringParameterK01(nameOf(i), "value"));
  }
  const auto top = xnew<ND_Instance_L03_i>();
  for (int column = 0; column < kColumns; column++) {
    addItem(*top, xnew<ND_Item_J03_i>(nameOf(column), 1, nullptr, 3));
  }
  for (int i = 0; i < size / 10; i++) {
    const auto instance = xnew<ND_Instance_L03_i>();
    instance->setName(nameOf(i));
    for (int column = 0; column < kColumns; column++) {
      addCellValue(*instance, nameOf(column), makeRealValueK01(column, kRealEpsilon, nullptr));
    }
    addChild(*top, instance);
  }
  const auto model = xnew<ND_Model_L05_i>();
  model->setParameters(xnew<ND_ParamSet_K01_i>(parameters));
  model->setDependencies(xnew<ND_ModelDependencies_L05_i>(components));
  model->setFamTable(xnew<ND_FamilyTable_L03_i>(top));
  return model;
}

void setCell(ND_Model_L05_m& model, int instance) {
  static const auto value = makeRealValueK01(5, kRealEpsilon, nullptr);
  const auto path = xnew<xstringsequence>();
  path->append(nameOf(instance));
  setCellValue(model, path, nameOf(instance % kColumns), value);
}

// One cell, in a new overlay each time: what the first edit costs.
void firstCell(benchmark::State& state) {
  const int size = static_cast<int>(state.range(0));
  const auto model = makeModel(size);
  for (auto _ : state) setCell(*xnew<ND_Model_L05_m>(model), size / 20);
}
BENCHMARK(firstCell)->Arg(1000)->Arg(10000);

// One edit after the other in one overlay, `number` being below the size.
using Edit = void (*)(ND_Model_L05_m& model, int number);
void edits(benchmark::State& state, Edit edit) {
  const int size = static_cast<int>(state.range(0));
  const auto model = xnew<ND_Model_L05_m>(makeModel(size));
  std::mt19937 random(1);
  for (auto _ : state) edit(*model, static_cast<int>(random() % size));
}
#define EDIT(name, ...)                                                              \
  BENCHMARK_CAPTURE(edits, name, [](ND_Model_L05_m & model, int number) __VA_ARGS__) \
      ->Arg(1000)                                                                    \
      ->Arg(10000)

EDIT(cell, { setCell(model, number / 10); });
EDIT(parameterValue, {
  static const auto value = makeStringParameterK01("", "new")->getValue()->getValue();
  assignParameterValue(model, nameOf(number), value);
});
EDIT(parameterRemovedAndAdded, {
  removeParameter(model, nameOf(number));
  addParameter(model, makeStringParameterK01(nameOf(number), "value"));
});
EDIT(componentParameter, {
  const auto parameters = xnew<xtcdictionary<xrchandle<ND_Parameter_K01>>>();
  parameters->put(componentKey(makeLumoIdMX(number)), makeStringParameterK01("P", "value"));
  addComponentParameters(model, parameters);
});
EDIT(componentRetargeted,
     { retargetDependency(model, nameOf(number), descriptor(nameOf(number))); });
EDIT(componentRemovedAndAdded, {
  removeDependency(model, nullptr, 2, makeLumoIdMX(number));
  addDependency(model, makeComponent(number));
});

// Parameters for all components at once.
void allComponentParameters(benchmark::State& state) {
  const int size = static_cast<int>(state.range(0));
  const auto model = makeModel(size);
  const auto parameters = xnew<xtcdictionary<xrchandle<ND_Parameter_K01>>>();
  for (int i = 0; i < size; i++) {
    parameters->put(componentKey(makeLumoIdMX(i)), makeStringParameterK01("P", "value"));
  }
  for (auto _ : state) addComponentParameters(*xnew<ND_Model_L05_m>(model), parameters);
}
BENCHMARK(allComponentParameters)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
