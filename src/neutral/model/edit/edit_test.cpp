// Edits of all versions, held against plain lists and maps that are edited the obvious way.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "neutral/model/edit/models.h"
#include "neutral/model/values.h"

namespace {

// Runs edits on an overlay model that lies over a host model, and compares what the overlay then
// shows with an expected result. The two random tests repeat each edit on a plain list or map and
// compare after each accepted step; their generators have fixed seeds, so a failure can be
// repeated. Typed tests use one body for several model versions, and the helper templates below
// supply the parameters and component ids that each version takes. The plain tests build small
// hosts for single cases such as null input, values of another type, instances below themselves
// and removed parts. Several tests end by checking that the host kept its old contents.
xrchandle<ND_ModelDescriptor_J03> descriptor(const char* name, const char* type = "PRT") {
  return xnew<ND_ModelDescriptor_J03_i>(name, nullptr, type, nullptr, 0);
}

// What differs between the versions.
template <class Model>
constexpr bool hasNumberedComponents =
    ndHasJ03Parameters<Model> || std::is_same_v<Model, ND_Model_L03>;

// The branches return different handle types. With "if constexpr" the branch not taken is
// discarded, so the return type is deduced from the other one alone. Tests also apply decltype to
// a call of this function to learn the parameter type of a version.
template <class Model>
auto makeParameter(const std::string& name, const std::string& value) {
  if constexpr (ndHasJ03Parameters<Model>) {
    return makeStringParameterJ03(name.c_str(), value.c_str());
  } else {
    return makeStringParameterK01(name.c_str(), value.c_str());
  }
}

// Gives a plain int for versions with numbered components and the result of makeLumoIdMX for the
// others. The result fits only setId and removeDependency of the same version.
template <class Model>
auto componentId(int number) {
  if constexpr (hasNumberedComponents<Model>) {
    return number;
  } else {
    return makeLumoIdMX(number);
  }
}

// "name=value" for each parameter.
template <class Model>
std::vector<std::string> parameterTexts(Model& model) {
  // Keeps the order of the list and its duplicates, so a comparison also notices a parameter in
  // the wrong place or one too many. Each parameter needs a definition and a value with a string,
  // because these are read without a check.
  std::vector<std::string> texts;
  for (const auto& parameter : ndElements(model.getParameters()->getParameters())) {
    texts.push_back(parameter->getDefinition()->getTarnName().c_str() + std::string("=") +
                    parameter->getValue()->getValue()->getString().c_str());
  }
  return texts;
}

template <class Model>
class ModelEdits : public testing::Test {};
using Models = testing::Types<ND_Model_J03, ND_Model_L01, ND_Model_L03, ND_Model_L05,
                              ND_Model_L05_PX, ND_Model_P50>;
// The typed tests are registered as ModelEdits/0 to ModelEdits/5, one suite for each type. This is
// why plain tests further down can use the name ModelEdits, too.
TYPED_TEST_SUITE(ModelEdits, Models);

// Checks how duplicates are treated: adding appends even if the name exists, removing takes away
// the first match only, and assigning changes all matches. With a=1, b=2, a=3, removing a leaves
// b=2, a=3, while assigning 9 to a gives a=9, b=2, a=9.
TYPED_TEST(ModelEdits, OfParametersDoWhatAListDoes) {
  using Model = TypeParam;
  const auto host = xnew<typename Model::Data>();
  using Set = typename decltype(host->getParameters())::element_type::Data;
  // The set has to be there before the first edit, since addParameter can refuse a model without
  // one, as GiveAModelItsFirstParametersAndTable shows.
  host->setParameters(xnew<Set>());
  std::mt19937 random(7);
  // Only the names a to e occur, so duplicates are frequent in 30 steps, and so are hits when
  // removing and assigning.
  const auto name = [&] { return std::string(1, static_cast<char>('a' + random() % 5)); };

  for (int round = 0; round < 20; round++) {
    const auto before = parameterTexts(*host);
    const auto model = xnew<typename Model::Overlay>(host);
    std::vector<std::string> expected = before;
    for (int step = 0; step < 30; step++) {
      const std::string key = name(), value = std::to_string(random() % 100);
      // The '=' makes this compare the whole name: the key a matches a=5, but wouldn't match ab=5.
      const auto isKey = [&](const std::string& entry) { return entry.starts_with(key + '='); };
      // Found before the switch because the cases compare it with the end of the unchanged list.
      // The push_back in case 0 can make this iterator invalid, so it must not be used after that.
      const auto first = std::find_if(expected.begin(), expected.end(), isKey);
      switch (random() % 3) {
        case 0:
          ASSERT_TRUE(addParameter(*model, makeParameter<Model>(key, value)));
          expected.push_back(key + '=' + value);
          break;
        case 1:
          ASSERT_EQ(removeParameter(*model, key.c_str()), first != expected.end());
          if (first != expected.end()) expected.erase(first);
          break;
        default:
          // This case has to stay last. A label after these declarations would jump over their
          // initialization, which C++ doesn't allow.
          const auto simple = xnew<ND_SimpleValue_J03_i>();
          simple->setString(value.c_str());
          ASSERT_EQ(
              assignParameterValue(*model, key.c_str(), xrchandle<ND_SimpleValue_J03>(simple)),
              first != expected.end());
          for (auto& entry : expected) {
            if (isKey(entry)) entry = key + '=' + value;
          }
      }
      ASSERT_EQ(parameterTexts(*model), expected);
    }
    // Must come before the next statement, which gives the host the edited set and so ends the
    // comparison with the old contents.
    EXPECT_EQ(parameterTexts(*host), before);
    host->setParameters(model->getParameters());  // the next edits start from the result
  }
}

TYPED_TEST(ModelEdits, OfDependenciesChangeTheNamedOneOnly) {
  using Model = TypeParam;
  // The host has no dependencies at all. The first addDependency has to make the list in the
  // overlay, and the end of the test checks that the host still has none.
  const auto host = xnew<typename Model::Data>();
  const auto model = xnew<typename Model::Overlay>(host);
  using Dependency = typename decltype(dependenciesOf(*model))::element_type::Overlay;
  using Data = typename Dependency::Data;
  constexpr xint kMember = 2, kReference = 4;
  // Returns the result instead of asserting it, because the ASSERT macros return without a value
  // and so can't be used in a lambda that returns bool.
  const auto add = [&](const char* name, xint type, int id) {
    const auto dependency = xnew<Data>();
    dependency->setToModelDescriptor(descriptor(name));
    dependency->setDepType(type);
    using Component = typename decltype(dependency->getComponent())::element_type::Data;
    const auto component = xnew<Component>();
    component->setId(componentId<Model>(id));
    // A negative id stands for a dependency without a component. The component made above is then
    // dropped.
    if (id >= 0) dependency->setComponent(component);
    return addDependency(*model, dependency);
  };
  // Joins the names in list order, so one string shows order, number and targets: the four
  // dependencies added below give AABC.
  const auto names = [&] {
    std::string names;
    for (const auto& dependency : ndElements(dependenciesOf(*model)->getCurrent())) {
      names += dependency->getToModelDescriptor()->getName().c_str();
    }
    return names;
  };
  ASSERT_TRUE(add("A", kMember, 1) && add("A", kMember, 2) && add("B", kReference, -1) &&
              add("C", kMember, 3));
  // This version finds a dependency by its descriptor alone; the others also compare the type and
  // the component id.
  if constexpr (std::is_same_v<Model, ND_Model_J03>) {
    EXPECT_TRUE(removeDependency(*model, descriptor("B")));
  } else {
    // Both dependencies on A have components, with the ids 1 and 2. The id 9 fits neither, so
    // nothing is removed although name and type match.
    EXPECT_FALSE(removeDependency(*model, descriptor("A"), kMember, componentId<Model>(9)));
    // B was added without a component, so the id 1 in this request doesn't prevent its removal.
    EXPECT_TRUE(removeDependency(*model, descriptor("B"), kReference, componentId<Model>(1)));
  }
  EXPECT_EQ(names(), "AAC");

  // Both dependencies on A get the new target, not just the first.
  EXPECT_TRUE(retargetDependency(*model, "A", descriptor("D")));
  // C was made with the default type PRT, so a descriptor of type ASM is refused and the target
  // stays.
  EXPECT_FALSE(retargetDependency(*model, "C", descriptor("E", "ASM")));  // another type
  EXPECT_EQ(names(), "DDC");

  // Later versions don't make a set for the parameter.
  const auto added = xnew<xtcdictionary<decltype(makeParameter<Model>("", ""))>>();
  // The key names the component with the id 2. After B was removed, that is the second A, now D,
  // at index 1; the one at index 0 has the id 1 and must stay without parameters.
  added->put(hasNumberedComponents<Model> ? "2" : "TARN:2", makeParameter<Model>("P", "1"));
  EXPECT_TRUE(addComponentParameters(*model, added));
  const auto parameters = parametersOf(*dependenciesOf(*model)->get(1));
  EXPECT_EQ(parameters.isNull(), !ndHasJ03Parameters<Model>);
  EXPECT_TRUE(parametersOf(*dependenciesOf(*model)->get(0)).isNull());
  // Leaves out the check for a version whose host has no getDependencies, where the call wouldn't
  // compile.
  if constexpr (requires { host->getDependencies(); }) {
    EXPECT_TRUE(host->getDependencies().isNull());
  }
}

TYPED_TEST(ModelEdits, OfNothingChangeNothing) {
  using Model = TypeParam;
  const auto host = xnew<typename Model::Data>();
  using Set = typename decltype(host->getParameters())::element_type::Data;
  host->setParameters(xnew<Set>());
  const auto model = xnew<typename Model::Overlay>(host);
  using Dependency = typename decltype(dependenciesOf(*model))::element_type::Overlay::Interface;
  using Parameter = typename decltype(makeParameter<Model>("", ""))::element_type;
  using Renamed = xtcdictionary<xrchandle<ND_ModelDescriptor_J03>>;
  EXPECT_FALSE(addDependency(*model, xrchandle<Dependency>()));
  EXPECT_FALSE(addParameter(*model, xrchandle<Parameter>()));
  // Removing no parameters counts as done, unlike the other edits here, which return false when
  // they are given nothing.
  EXPECT_TRUE(removeParameters(*model, nullptr));
  EXPECT_FALSE(retargetDependencies(*model, xrchandle<Renamed>()));
  EXPECT_FALSE(renameInstances(*model, nullptr));
  EXPECT_FALSE(renameModel(*model, "NUT", nullptr));  // without a descriptor
  EXPECT_TRUE(parameterTexts(*model).empty());
  // The list that is returned here exists although the host has no dependencies. It is empty, so
  // the null dependency wasn't appended.
  EXPECT_EQ(dependenciesOf(*model, true)->getarraysize(), 0);
}

// ---- Family tables

using Cells = std::map<std::string, std::map<std::string, double>>;

template <class Instance>
void readCells(const xrchandle<Instance>& instance, Cells& cells) {
  // Makes a row even for an instance without cells, which is why the expected maps have empty
  // rows. Instances of the same name would share a row, so names must differ within a table. The
  // recursion ends only if no instance lies below itself.
  auto& row = cells[instance->getName().c_str()];
  for (const auto& [column, value] : ndEntries(instance->getCellValues())) {
    row[column.c_str()] = value->getValue()->getReal();
  }
  for (const auto& child : ndElements(instance->getChildren())) readCells(child, cells);
}

template <class Model>
class TableEdits : public testing::Test {};
using TableModels = testing::Types<ND_Model_J03, ND_Model_P50>;
TYPED_TEST_SUITE(TableEdits, TableModels);

TYPED_TEST(TableEdits, OfCellsDoWhatAMapDoes) {
  using Model = TypeParam;
  using Table = typename decltype(xnew<typename Model::Data>()->getFamTable())::element_type;
  using Instance = typename decltype(xnew<typename Table::Data>()->getTopParent())::element_type;
  using Value = std::conditional_t<std::is_same_v<Model, ND_Model_J03>, ND_Value_J03, ND_Value_K01>;
  const auto named = [](const char* name) {
    const auto instance = xnew<typename Instance::Data>();
    instance->setName(name);
    return instance;
  };
  // G with the children A and B; A has the child C.
  const auto top = named("G"), a = named("A"), b = named("B"), c = named("C");
  // G and A both declare x and y, while no instance declares z. The random edits below use all
  // three columns.
  for (const char* column : {"x", "y"}) {
    addItem(*top, xnew<ND_Item_J03_i>(column, 1, nullptr, 3));
    addItem(*a, xnew<ND_Item_J03_i>(column, 1, nullptr, 3));
  }
  addChild(*a, xrchandle<Instance>(c));
  addChild(*top, xrchandle<Instance>(a));
  addChild(*top, xrchandle<Instance>(b));
  const auto host = xnew<typename Model::Data>();
  host->setFamTable(xnew<typename Table::Data>(top));

  const auto model = xnew<typename Model::Overlay>(host);
  // A path leaves out the top instance, so G has an empty one. The entry with the empty name leads
  // to C below B, which doesn't exist; setCellValue has to return false for it.
  const std::map<std::string, std::vector<const char*>> paths = {
      {"G", {}}, {"A", {"A"}}, {"B", {"B"}}, {"C", {"A", "C"}}, {"", {"B", "C"}}};
  Cells expected = {{"G", {}}, {"A", {}}, {"B", {}}, {"C", {}}};
  std::mt19937 random(3);
  for (int step = 0; step < 300; step++) {
    const auto& [name, names] = *std::next(paths.begin(), random() % paths.size());
    const auto path = xnew<xstringsequence>();
    for (const char* element : names) path->append(element);
    const std::string column(1, "xyz"[random() % 3]);
    const double number = random() % 10;
    // About a quarter of the steps pass a null value, which removes the cell.
    const bool isRemoval = random() % 4 == 0;
    const auto value = makeValue<Value>(&ND_SimpleValue_J03::setReal, number, kRealEpsilon);
    ASSERT_EQ(setCellValue(*model, path, column.c_str(),
                           isRemoval ? xrchandle<Value>() : xrchandle<Value>(value)),
              !name.empty());
    if (name.empty()) continue;
    // A new cell appears only in a column that an instance above declares. Setting x in A makes a
    // cell, but x in G or z in C doesn't, even though setCellValue returns true there. Removing a
    // cell that doesn't exist returns true as well.
    auto& row = expected[name];
    if (isRemoval) {
      row.erase(column);
    } else if (row.contains(column) || (name != "G" && column != "z")) {
      row[column] = number;
    }
    // Reads the whole table after each step, so a change that reached another row is noticed, too.
    Cells cells;
    readCells(model->getFamTable()->getTopParent(), cells);
    ASSERT_EQ(cells, expected);
  }
  Cells untouched;
  readCells(host->getFamTable()->getTopParent(), untouched);
  EXPECT_EQ(untouched, (Cells{{"G", {}}, {"A", {}}, {"B", {}}, {"C", {}}}));

  // A new column with cells for G, A and C is declared by the topmost generic.
  using Dict =
      std::conditional_t<std::is_same_v<Model, ND_Model_J03>, ND_ValueDict_J03, ND_ValueDict_K01>;
  const auto values = xnew<Dict>();
  for (const char* name : {"G", "A", "C"}) {
    values->put(name, makeValue<Value>(&ND_SimpleValue_J03::setReal, 5, kRealEpsilon));
  }
  const auto columns = [&](const auto& instance) {
    return ndElements(instance->getItems()).size();
  };
  ASSERT_TRUE(
      insertFamilyItem(*model, xnew<ND_Item_J03_i>("new", 1, nullptr, 3), xrchandle<Dict>(values)));
  auto shown = model->getFamTable()->getTopParent();
  // G now has x, y and new. A keeps its two columns although it got a cell, since it inherits the
  // column from G. B was given no value and gets no cell.
  EXPECT_EQ(columns(shown), 3u);
  EXPECT_EQ(columns(shown->getChildren()->get(0)), 2u);
  for (const char* name : {"G", "A", "C"}) expected[name]["new"] = 5;
  Cells cells;
  readCells(shown, cells);
  EXPECT_EQ(cells, expected);

  ASSERT_TRUE(removeColumn(*model, "new"));
  ASSERT_TRUE(insertFamilyItem(*model, xnew<ND_Item_J03_i>(kCommonName, 1, nullptr, 3),
                               xrchandle<Dict>(values)));
  // The column kCommonName is treated differently: A declares it as well, in addition to x and y.
  EXPECT_EQ(columns(shown->getChildren()->get(0)), 3u);

  // Renaming A to B and C to A at once doesn't rename C twice.
  const auto renamed = xnew<xstringdictionary>();
  // B, next to A, already has this name. That doesn't stop the renaming, and both then have the
  // same name.
  renamed->put("A", "B");
  renamed->put("C", "A");
  ASSERT_TRUE(renameInstances(*model, renamed));
  shown = model->getFamTable()->getTopParent();
  EXPECT_EQ(shown->getChildren()->get(0)->getName(), "B");
  EXPECT_EQ(shown->getChildren()->get(0)->getChildren()->get(0)->getName(), "A");
}

// The cell exists but holds null, so it has no type with which the new value could disagree. A
// null path means the instance itself.
TEST(TableEdits, FillAnEmptyCell) {
  const auto host = xnew<ND_Instance_L03_i>();
  addCellValue(*host, "x", nullptr);
  const auto instance = xnew<ND_Instance_L03_m>(host);
  const auto values = xnew<ND_SimpleValueDict_J03>();
  values->put("x", makeStringParameterJ03("", "5")->getValue()->getValue());
  EXPECT_TRUE(assignCellValuesAtPath(*instance, nullptr, values));
  xrchandle<ND_Value_K01> cell;
  ASSERT_TRUE(instance->getCellValues()->get("x", &cell));
  EXPECT_EQ(cell->getValue()->getString(), "5");
}

TEST(TableEdits, RefuseCellsOfAnotherKind) {
  const auto host = xnew<ND_Instance_L03_i>();
  for (const char* column : {"x", "y"}) {
    addCellValue(*host, column, makeRealValueK01(5, kRealEpsilon, nullptr));
  }
  const auto instance = xnew<ND_Instance_L03_m>(host);
  const auto text = makeStringParameterK01("", "5")->getValue();
  const auto values = xnew<ND_ValueDict_K01>();
  // This value would fit by itself. It must still not be stored, because the text for y is
  // refused: x keeps 5, so a request is carried out as a whole or not at all.
  values->put("x", makeRealValueK01(6, kRealEpsilon, nullptr));
  values->put("y", text);
  const auto contents = xnew<ND_SimpleValueDict_J03>();
  contents->put("x", text->getValue());
  EXPECT_FALSE(setCellValues(*instance, nullptr, values));
  EXPECT_FALSE(assignCellValuesAtPath(*instance, nullptr, contents));
  xrchandle<ND_Value_K01> cell;
  ASSERT_TRUE(instance->getCellValues()->get("x", &cell));
  EXPECT_EQ(cell->getValue()->getReal(), 5);
}

// Unlike a cell, a parameter may change its type: B goes from the string "old" to the real number
// 5.
TEST(ModelEdits, GiveParametersValuesOfAnyKind) {
  const auto list = xnew<ND_ParamArray_K01>();
  for (const char* name : {"A", "B"}) list->append(makeStringParameterK01(name, "old"));
  const auto host = xnew<ND_Model_L05_i>();
  host->setParameters(xnew<ND_ParamSet_K01_i>(list));
  const auto model = xnew<ND_Model_L05_m>(host);
  const auto values = xnew<ND_ValueDict_K01>();
  values->put("A", makeStringParameterK01("", "new")->getValue());
  values->put("B", makeRealValueK01(5, kRealEpsilon, nullptr));
  EXPECT_TRUE(assignParameterValues(*model, values));
  const auto parameters = model->getParameters()->getParameters();
  EXPECT_STREQ(parameters->get(0)->getValue()->getValue()->getString().c_str(), "new");
  EXPECT_EQ(parameters->get(1)->getValue()->getValue()->getReal(), 5);
}

// After a few edits, names are found through an index, which has to notice a new list.
TEST(ModelEdits, SeeAListThatWasAssigned) {
  const auto makeList = [](const char* prefix) {
    const auto list = xnew<ND_ParamArray_K01>();
    // Both lists have 40 entries, so the length doesn't reveal that the contents were replaced.
    for (int i = 0; i < 40; i++) {
      list->append(makeStringParameterK01((prefix + std::to_string(i)).c_str(), "old"));
    }
    return list;
  };
  const auto host = xnew<ND_Model_L05_i>();
  host->setParameters(xnew<ND_ParamSet_K01_i>(makeList("A")));
  const auto model = xnew<ND_Model_L05_m>(host);
  const auto value = makeStringParameterK01("", "new")->getValue();
  // These edits have to come before the new list is assigned. An index built only afterwards would
  // know the new names anyway, and the test would show nothing.
  for (int i = 0; i < 20; i++) EXPECT_TRUE(assignParameterValue(*model, "A5", value));
  *model->getParameters()->getParameters() = *makeList("B");
  EXPECT_TRUE(assignParameterValue(*model, "B5", value));
  // A30 was in the old list and was never edited. An outdated index would still find it and change
  // the parameter that is now at place 30.
  EXPECT_FALSE(assignParameterValue(*model, "A30", value));
}

// Each generic has the one below it as a child twice: few objects, but 2^59 instances.
TEST(TableEdits, RefuseATableThatUnfoldsWithoutEnd) {
  auto instance = xnew<ND_Instance_L03_i>();
  for (int level = 1; level < 60; level++) {
    const auto above = xnew<ND_Instance_L03_i>();
    for (int i = 0; i < 2; i++) addChild(*above, instance);
    instance = above;
    // At each level the table unfolds to 2^(level+1) - 1 instances. Level 22 gives 8388607, which
    // is accepted, and level 23 gives 16777215, which isn't. The check has to stop early, as
    // visiting all instances of the last levels would take far too long.
    EXPECT_EQ(isEndless(instance), level > 22) << level;
  }
}

TEST(TableEdits, RefuseAnInstanceBelowItself) {
  const auto top = xnew<ND_Instance_L03_i>();
  top->setName("BOLT");
  addChild(*top, xnew<ND_Instance_L03_i>());
  addChild(*top, top);
  const auto host = xnew<ND_Model_L05_i>();
  host->setDescriptor(descriptor("bolt"));
  host->setFamTable(xnew<ND_FamilyTable_L03_i>(top));
  const auto model = xnew<ND_Model_L05_m>(host);
  EXPECT_FALSE(renameModel(*model, "nut", nullptr));
  // The renaming is refused as a whole: the descriptor keeps its name because the table can't be
  // changed with it.
  EXPECT_EQ(model->getDescriptor()->getName(), "bolt");
  EXPECT_FALSE(renameInstance(*model, "BOLT", "NUT"));
  EXPECT_FALSE(removeColumn(*model, "x"));
  EXPECT_FALSE(
      insertFamilyItem(*model, xnew<ND_Item_J03_i>("x", 1, nullptr, 3), makeEmptyValueDictK01()));
  EXPECT_TRUE(convertFamilyTableL03ToJ03(model->getFamTable()).isNull());
  EXPECT_TRUE(findInstanceByItemName(model->getFamTable()->getTopParent(), "x").isNull());
  // The instance holds a handle to itself through its children. Dropping them breaks this circle,
  // so that it can be freed.
  top->setChildren(nullptr);
}

// What a new model lacks is put into its copy.
TEST(ModelEdits, GiveAModelItsFirstParametersAndTable) {
  const auto model = xnew<ND_Model_L05_m>(xnew<ND_Model_L05_i>());
  const auto finish = makeStringParameterK01("FINISH", "zinc");
  // Refused because the model has no parameter set yet. The same call succeeds once the copy has
  // one.
  EXPECT_FALSE(addParameter(*model, finish));
  const auto copy = model->getModified();
  copy->Parameters = xnew<ND_ParamSet_K01_m>(xnew<ND_ParamSet_K01_i>());
  copy->FamTable =
      xnew<ND_FamilyTable_L03_m>(xnew<ND_FamilyTable_L03_i>(xnew<ND_Instance_L03_i>()));
  EXPECT_TRUE(addParameter(*model, finish));
  EXPECT_EQ(parameterTexts(*model), std::vector<std::string>{"FINISH=zinc"});
  EXPECT_TRUE(setVerifyStatusAtPath(*model, nullptr));
  // A null value is accepted, and the parameter then reads as a default xstring instead of "zinc".
  EXPECT_TRUE(assignParameterValue(*model, "FINISH", xrchandle<ND_SimpleValue_J03>()));
  EXPECT_EQ(getParameterString(model->getParameters(), "FINISH"), xstring());
}

TEST(ModelEdits, LeaveAComponentUnplaced) {
  const auto model = xnew<ND_Model_L03_m>(xnew<ND_Model_L03_i>());
  const auto dependency = xnew<ND_Dependency_L03_i>();
  dependency->setComponent(xnew<ND_Component_J03_i>());
  ASSERT_TRUE(addDependency(*model, dependency));
  // Goes through getModified at each level, so that the new name is written to copies and not to
  // the objects that were passed in.
  dependenciesOf(*model)->get(0)->getModified()->Component->getModified()->Name = "new";
  const auto newer = convertModel<ND_Model_L05>(model->getCurrent());
  const auto component = newer->getDependencies()->getDependencies()->get(0)->getComponent();
  EXPECT_EQ(component->getName(), "new");
  EXPECT_TRUE(component->getMatrix().isNull());
}

TEST(ModelEdits, RenameTheModelAndItsGeneric) {
  const auto host = xnew<ND_Model_L01_i>();
  const auto top = xnew<ND_Instance_J03_i>();
  top->setName("BOLT");
  // The generic in the table is called BOLT and the model bolt. They are matched regardless of
  // case, and the generic's new name is written in capitals.
  host->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("bolt", "STD", "PRT", nullptr, 7));
  host->setFamTable(xnew<ND_FamilyTable_J03_i>(top));
  const auto model = xnew<ND_Model_L01_m>(host);
  ASSERT_TRUE(renameModel(*model, "nut", nullptr));
  EXPECT_EQ(model->getDescriptor()->getName(), "nut");
  EXPECT_EQ(model->getDescriptor()->getLibraryName(), "STD");
  EXPECT_EQ(model->getDescriptor()->getRevNum(), 7);
  EXPECT_EQ(model->getFamTable()->getTopParent()->getName(), "NUT");
  EXPECT_EQ(host->getDescriptor()->getName(), "bolt");
  EXPECT_EQ(top->getName(), "BOLT");

  // Given the modified copy instead of the overlay, renameModel changes the descriptor only, and
  // the generic stays NUT. A library name replaces the old one, while null above kept STD.
  ASSERT_TRUE(renameModel(*model->getModified(), "washer", "DIN"));
  EXPECT_EQ(model->getDescriptor()->getName(), "washer");
  EXPECT_EQ(model->getDescriptor()->getLibraryName(), "DIN");
  EXPECT_EQ(model->getFamTable()->getTopParent()->getName(), "NUT");
}

TEST(ModelEdits, PassOverPartsThatWereRemoved) {
  const auto top = xnew<ND_Instance_L03_i>(), child = xnew<ND_Instance_L03_i>();
  top->setName("BOLT");
  child->setName("M8");
  addChild(*top, xrchandle<ND_Instance_L03>(child));
  const auto host = xnew<ND_Model_L03_i>();
  host->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("BOLT", nullptr, "PRT", nullptr, 0));
  host->setFamTable(xnew<ND_FamilyTable_L03_i>(top));
  const auto model = xnew<ND_Model_L03_m>(host);
  const auto instance = topInstanceOf(*model);
  // Inserting a column has to make the missing cells and items again, which the check for SIZE
  // below confirms.
  instance->CellValues = nullptr;
  instance->Items = nullptr;
  const auto item = xnew<ND_Item_J03_i>("SIZE", 1, nullptr, 3);
  const auto cells = xnew<ND_ValueDict_K01>();
  cells->put("BOLT", makeStringParameterK01("", "1")->getValue());
  EXPECT_TRUE(insertFamilyItem(*model, xrchandle<ND_Item_J03>(item), cells));
  EXPECT_TRUE(hasItemNamed("SIZE", instance->getItems()));
  instance->Children = nullptr;
  EXPECT_FALSE(renameInstance(*model, "M8", "M10"));

  const auto copy = model->getModified();
  copy->FamTable = nullptr;
  copy->Parameters = nullptr;
  copy->Dependencies = nullptr;
  EXPECT_TRUE(model->getFamTable().isNull());
  // Renaming needs no family table, but the two edits after it need the parameters or dependencies
  // that are gone, so they return false.
  EXPECT_TRUE(renameModel(*model, "NUT", nullptr));
  EXPECT_FALSE(removeParameter(*model, "A"));
  EXPECT_FALSE(retargetDependency(*model, "A", model->getDescriptor()));
}

TEST(TableEdits, GiveATableAnotherTop) {
  const auto old = xnew<ND_Instance_L03_i>(), top = xnew<ND_Instance_L03_i>();
  top->setName("NUT");
  const auto host = xnew<ND_FamilyTable_L03_i>(old);
  const auto table = xnew<ND_FamilyTable_L03_m>(host);
  EXPECT_TRUE(setTopParent(*table, xrchandle<ND_Instance_L03>(top)));
  EXPECT_EQ(table->getTopParent()->getName(), "NUT");
  EXPECT_EQ(host->getTopParent(), old.get());
  // An overlay over nothing has no table that could take the new top.
  EXPECT_FALSE(setTopParent(*xnew<ND_FamilyTable_L03_m>(nullptr), xrchandle<ND_Instance_L03>(top)));
}

TEST(ModelEdits, ScaleBoxesAndPlacements) {
  const auto component = xnew<ND_Component_J03_i>();
  component->setMatrix(xnew<ND_CompMatrix_i>(2, 0, 0, 0, 2, 0, 0, 0, 2, 1, 2, 3));
  const auto placed = xnew<ND_Dependency_L01_i>(), other = xnew<ND_Dependency_L01_i>();
  placed->setComponent(component);
  placed->setReason("why");
  const auto list = xnew<ND_DependencySet_L01>();
  list->append(placed);
  // This dependency has no component, so scaling has to pass over it.
  list->append(other);
  const auto host = xnew<ND_Model_L01_i>();
  host->setDependencies(xnew<ND_ModelDependencies_L01_i>(list));
  host->setBoundingBox(xnew<ND_BoundingBoxMatrix_i>(0, 0, 0, 10, 20, 30));

  const auto model = xnew<ND_Model_L01_m>(host);
  // With the factor 2, the upper part of the matrix is divided and the offsets are multiplied: 2
  // becomes 1, and the offset 3 becomes 6. The box grows from 30 to 60.
  scaleModelL01(*model, 2, true);
  const auto first = model->getDependencies()->getDependencies()->get(0);
  const auto matrix = first->getComponent()->getMatrix();
  EXPECT_EQ(matrix->getE_00(), 1);
  EXPECT_EQ(matrix->getE_32(), 6);
  EXPECT_EQ(first->getReason(), "why");
  EXPECT_EQ(model->getBoundingBox()->getB_12(), 60);
  EXPECT_EQ(component->getMatrix()->getE_32(), 3);

  // With the factor 0, the box and the matrix are dropped instead of being filled with zeros.
  scaleModelL01(*model, 0, false);
  EXPECT_TRUE(model->getBoundingBox().isNull());
  EXPECT_TRUE(
      model->getDependencies()->getDependencies()->get(0)->getComponent()->getMatrix().isNull());
}

}  // namespace
