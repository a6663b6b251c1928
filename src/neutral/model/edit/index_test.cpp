// Edits lists that are long enough for an index, while the same lists and their objects are also
// changed directly. The expected result follows from the list's content before each edit.
#include <gtest/gtest.h>

#include <random>

#include "neutral/model/edit/models.h"
#include "neutral/model/values.h"

namespace {

constexpr int kEntries = 40, kSteps = 500;

template <class Model>
auto makeParameter(const xstring& name) {
  if constexpr (ndHasJ03Parameters<Model>) {
    return makeStringParameterJ03(name, "");
  } else {
    return makeStringParameterK01(name, "");
  }
}

template <class Parameter>
void rename(Parameter& parameter, const xstring& name) {
  using Definition = typename decltype(parameter.getDefinition())::element_type::Data;
  dynamic_cast<Definition&>(*parameter.getDefinition()).setTarnName(name);
}

struct Random {
  std::mt19937 generator{11};
  int operator()(int count) { return static_cast<int>(generator() % count); }
  xstring name() { return ("N" + std::to_string((*this)(kEntries))).c_str(); }
};

template <class Model>
class IndexedEdits : public testing::Test {};
using Models = testing::Types<ND_Model_J03, ND_Model_L03, ND_Model_L05, ND_Model_P50>;
TYPED_TEST_SUITE(IndexedEdits, Models);

TYPED_TEST(IndexedEdits, FindParametersThatWereWrittenByHand) {
  using Model = TypeParam;
  Random random;
  const auto host = xnew<typename Model::Data>();
  using Set = typename decltype(host->getParameters())::element_type::Data;
  host->setParameters(xnew<Set>());
  const auto model = xnew<typename Model::Overlay>(host);
  const auto list = xnew<typename decltype(host->getParameters()->getParameters())::element_type>();
  for (int i = 0; i < kEntries; i++) list->append(makeParameter<Model>(random.name()));
  model->getModified()->Parameters->getModified()->Parameters =
      xnew<typename decltype(parametersOf(*model))::element_type>(list);

  const auto texts = [&] {
    std::vector<std::string> texts;
    for (const auto& parameter : model->getParameters()->getParameters()->copyElements()) {
      texts.push_back(parameter->getDefinition()->getTarnName().c_str() + std::string("=") +
                      parameter->getValue()->getValue()->getString().c_str());
    }
    return texts;
  };
  for (int step = 0; step < kSteps; step++) {
    const auto view = parametersOf(*model);
    const auto shown = view->getCurrent();
    const int place = random(shown->getarraysize());
    const xstring name = random.name();
    switch (random(20)) {
      case 0:
        view->get(place)->getModified()->Definition->getModified()->setTarnName(name);
        break;
      case 1: {
        const auto other = makeParameter<Model>(name);
        const auto copy = view->get(place)->getModified();
        using Definition = std::decay_t<decltype(*copy->Definition.get())>;
        copy->Definition = xnew<Definition>(other->getDefinition());
        rename(*other, random.name());  // changes what lies under the overlay
        break;
      }
      case 2:
        rename(*list->get(random(list->getarraysize())), name);
        break;
      case 3:
        shown->removeRange(place, place + 1);
        break;
      case 4:
        shown->insert(place, makeParameter<Model>(name));
        break;
      case 5:
        (*shown)[place] = makeParameter<Model>(name);
        break;
      case 6:
        view->insert(place, view->get(random(shown->getarraysize())));
        break;
      case 7:  // more changes than are remembered
        if (random(10) > 0) break;
        for (int i = 0; i < 2000; i++) {
          const auto& parameter = list->get(random(list->getarraysize()));
          rename(*parameter, random.name());
        }
        break;
      case 8:
        if (random(10) > 0) break;
        model->getModified()->Parameters->getModified()->Parameters =
            xnew<std::decay_t<decltype(*view)>>(shown);
        break;
      default:
        break;
    }

    std::vector<std::string> expected = texts();
    const std::string wanted = random.name().c_str(), value = std::to_string(step);
    const auto isWanted = [&](const auto& text) { return text.starts_with(wanted + '='); };
    const auto first = std::find_if(expected.begin(), expected.end(), isWanted);
    const bool isThere = first != expected.end();
    if (random(3) > 0) {
      const auto content = xnew<ND_SimpleValue_J03_i>();
      content->setString(value.c_str());
      ASSERT_EQ(
          assignParameterValue(*model, wanted.c_str(), xrchandle<ND_SimpleValue_J03>(content)),
          isThere);
      for (auto& text : expected) {
        if (isWanted(text)) text = wanted + '=' + value;
      }
    } else {
      ASSERT_EQ(removeParameter(*model, wanted.c_str()), isThere);
      if (isThere) expected.erase(first);
      addParameter(*model, makeParameter<Model>(name));
      expected.push_back(std::string(name.c_str()) + '=');
    }
    ASSERT_EQ(texts(), expected) << step;
  }
}

// Before each edit succeeds, reading the list fails once. That also happens now and then while the
// whole list is read again.
TEST(ListIndex, FindsEverythingAfterAFailedRead) {
  static bool fails;
  struct Definition : ND_ParameterDef_K01_i {
    xstring getTarnName() override {
      if (std::exchange(fails, false)) cipXNull::Throw();
      return ND_ParameterDef_K01_i::getTarnName();
    }
  };
  const auto make = [](const xstring& name) {
    const auto definition = xnew<Definition>();
    definition->setTarnName(name);
    return xnew<ND_Parameter_K01_i>(nullptr, definition);
  };
  const auto nameOf = [](int i) -> xstring { return ("N" + std::to_string(i % kEntries)).c_str(); };
  const auto list = xnew<ND_ParamArray_K01>();
  for (int i = 0; i < kEntries; i++) list->append(make(nameOf(i)));
  const auto set =
      xnew<ND_ParamSet_K01_m>(xrchandle<ND_ParamSet_K01>(xnew<ND_ParamSet_K01_i>(list)));
  for (int i = 0; i < 2000; i++) {
    fails = true;
    try {
      removeParameter(*set, "none");
    } catch (xthrowable* thrown) { xrcrelease(thrown); }
    fails = false;
    ASSERT_TRUE(removeParameter(*set, nameOf(i))) << i;
    addParameter(*set, xrchandle<ND_Parameter_K01>(make(nameOf(i))));
  }
}

// ---- Dependencies

template <class Model>
constexpr bool hasNumbers = ndHasJ03Parameters<Model> || std::is_same_v<Model, ND_Model_L03>;

template <class Model>
auto componentId(int number) {
  if constexpr (hasNumbers<Model>) {
    return number;
  } else {
    return makeLumoIdMX(number);
  }
}

xrchandle<ND_ModelDescriptor_J03> descriptor(const xstring& name, const xstring& library = {}) {
  return xnew<ND_ModelDescriptor_J03_i>(name, library, "PRT", nullptr, 0);
}

TYPED_TEST(IndexedEdits, FindDependenciesThatWereWrittenByHand) {
  using Model = TypeParam;
  constexpr xint kMember = 2, kReference = 4;
  Random random;
  const auto model = xnew<typename Model::Overlay>(xnew<typename Model::Data>());
  using Overlay = typename decltype(dependenciesOf(*model))::element_type::Overlay;
  const auto makeDependency = [&] {
    const auto dependency = xnew<typename Overlay::Data>();
    dependency->setToModelDescriptor(descriptor(random.name(), random.name()));
    dependency->setDepType(random(4) > 0 ? kMember : kReference);
    using Component = typename decltype(dependency->getComponent())::element_type::Data;
    const auto component = xnew<Component>();
    component->setId(componentId<Model>(random(kEntries)));
    dependency->setComponent(component);
    return dependency;
  };
  for (int i = 0; i < kEntries; i++) addDependency(*model, makeDependency());

  struct Entry {
    std::string name, library, id;
    bool isMember;
    bool operator==(const Entry&) const = default;
  };
  const auto entries = [&] {
    std::vector<Entry> entries;
    for (const auto& dependency : dependenciesOf(*model)->getCurrent()->copyElements()) {
      const auto target = dependency->getToModelDescriptor();
      entries.push_back({target->getName().c_str(), target->getLibraryName().c_str(),
                         componentKeyOf(*dependency).c_str(), dependency->getDepType() == kMember});
    }
    return entries;
  };
  for (int step = 0; step < kSteps; step++) {
    const auto view = dependenciesOf(*model);
    const auto shown = view->getCurrent();
    const int place = random(shown->getarraysize());
    const xstring name = random.name();
    const auto dependency = view->get(place);
    switch (random(16)) {
      case 0:
        setTargetModel(*dependency, name, random.name());
        break;
      case 1:
        dependency->getModified()->ToModelDescriptor =
            xnew<ND_ModelDescriptor_J03_m>(descriptor(name, name));
        break;
      case 2:
        dependency->getModified()->Component->getModified()->Id =
            componentId<Model>(random(kEntries));
        break;
      case 3:
        if constexpr (!hasNumbers<Model>) {
          const auto id = dependency->getComponent()->getId();
          dynamic_cast<ND_LumoIdInt_L05_i&>(*id).setId(random(kEntries));
        }
        break;
      case 4:
        shown->removeRange(place, place + 1);
        break;
      case 5:
        shown->set(place, makeDependency());
        break;
      default:
        break;
    }

    std::vector<Entry> expected = entries();
    const std::string wanted = random.name().c_str();
    const int id = random(kEntries);
    if (random(2) == 0) {
      const std::string newName = random.name().c_str();
      bool isChanged = false;
      for (Entry& entry : expected) {
        if (entry.name == wanted) {
          entry.name = newName;
          entry.library = "L";
        } else if (entry.library == wanted) {
          entry.library = "L";
        } else {
          continue;
        }
        isChanged = true;
      }
      ASSERT_EQ(retargetDependency(*model, wanted.c_str(), descriptor(newName.c_str(), "L")),
                isChanged);
    } else {
      const std::string key = componentKey(componentId<Model>(id)).c_str();
      const auto first = std::find_if(expected.begin(), expected.end(), [&](const Entry& entry) {
        if constexpr (std::is_same_v<Model, ND_Model_J03>) return entry.name == wanted;
        if constexpr (!std::is_same_v<Model, ND_Model_P50>)
          return entry.isMember && entry.id == key;
        return entry.isMember && entry.id == key && entry.name == wanted;
      });
      const bool isThere = first != expected.end();
      const xstring library = isThere ? first->library.c_str() : "";
      const auto target = descriptor(wanted.c_str(), library);
      if constexpr (std::is_same_v<Model, ND_Model_J03>) {
        ASSERT_EQ(removeDependency(*model, target), isThere);
      } else {
        ASSERT_EQ(removeDependency(*model, target, kMember, componentId<Model>(id)), isThere);
      }
      if (isThere) expected.erase(first);
      if (expected.size() < kEntries) {
        addDependency(*model, makeDependency());
        expected.push_back(entries().back());
      }
    }
    ASSERT_EQ(entries(), expected) << step;
  }
}

// ---- Instances

TYPED_TEST(IndexedEdits, FindInstancesAndColumnsThatWereWrittenByHand) {
  using Model = TypeParam;
  using Table = typename decltype(xnew<typename Model::Data>()->getFamTable())::element_type;
  using Instance = typename decltype(xnew<typename Table::Data>()->getTopParent())::element_type;
  using Value = std::conditional_t<ndHasJ03Parameters<Model>, ND_Value_J03, ND_Value_K01>;
  Random random;
  const auto makeInstance = [&] {
    const auto instance = xnew<typename Instance::Data>();
    instance->setName(random.name());
    return instance;
  };
  const auto top = xnew<typename Instance::Data>();
  for (int i = 0; i < kEntries; i++) {
    addItem(*top, xnew<ND_Item_J03_i>(random.name(), 1, nullptr, 3));
    addChild(*top, xrchandle<Instance>(makeInstance()));
  }
  const auto host = xnew<typename Model::Data>();
  host->setFamTable(xnew<typename Table::Data>(top));
  const auto model = xnew<typename Model::Overlay>(host);

  for (int step = 0; step < kSteps; step++) {
    const auto copy = topInstanceOf(*model);
    const auto children = copy->getChildren();
    const auto columns = copy->getItems();
    const int place = random(kEntries);
    const xstring name = random.name();
    switch (random(12)) {
      case 0:
        copy->Children->get(place)->getModified()->Name = name;
        break;
      case 1:
        dynamic_cast<typename Instance::Data&>(*top->getChildren()->get(place)).setName(name);
        break;
      case 2:
        children->set(place, makeInstance());
        break;
      case 3:
        copy->Items->get(place)->getModified()->setName(name);
        break;
      case 4:
        dynamic_cast<ND_Item_J03_i&>(*top->getItems()->get(place)).setName(name);
        break;
      default:
        break;
    }
    const xstring wanted = random.name(), column = random.name();
    const int expected = indexOfInstance(children, wanted);
    const auto path = xnew<xstringsequence>();
    path->append(wanted);
    const bool hasColumn = hasItemNamed(column, columns);
    const auto value = makeValue<Value>(&ND_SimpleValue_J03::setReal, step, kRealEpsilon);
    const bool hadCell = expected >= 0 && [&] {
      const auto cells = children->get(expected)->getCellValues();
      return xisobject(cells.get()) && cells->get(column, nullptr);
    }();
    ASSERT_EQ(setCellValue(*model, path, column, xrchandle<Value>(value)), expected >= 0);
    if (expected < 0) continue;
    const auto cells = children->get(expected)->getCellValues();
    typename decltype(cells)::element_type::ElemType cell;
    ASSERT_EQ(cells->get(column, &cell), hasColumn || hadCell) << step;
    if (!cell.isNull()) { ASSERT_EQ(cell->getValue()->getReal(), step); }
  }
}

}  // namespace
