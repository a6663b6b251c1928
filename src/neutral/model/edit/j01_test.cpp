#include "neutral/model/edit/j01.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

xrchandle<ND_ModelDescriptor_J01> descriptor(const char* name, const char* library = nullptr,
                                             const char* type = "PRT") {
  return xnew<ND_ModelDescriptor_J01_i>(name, library, type, nullptr);
}

xrchandle<ND_ParamValue_J01> number(int value) {
  const auto result = xnew<ND_ParamValue_J01_i>();
  result->assignIntValue(value);
  return result;
}

xrchandle<ND_Parameter_J01> parameter(const std::string& name, int value) {
  return xnew<ND_Parameter_J01_i>(name.c_str(), number(value), false, false, false);
}

std::map<std::string, int> valuesOf(const xrchandle<ND_Model_J01>& model) {
  std::map<std::string, int> values;
  if (model->getParameters().isNull()) return values;
  for (const auto& [name, parameter] : ndEntries(model->getParameters()->getParameters())) {
    values[name.c_str()] = parameter->getValue()->getIntValue();
  }
  return values;
}

TEST(J01Edits, OfParametersDoWhatAMapDoes) {
  const auto host = xnew<ND_Model_J01_i>();
  std::map<std::string, int> expected;
  std::mt19937 random(5);
  for (int round = 0; round < 10; round++) {
    const auto model = xnew<ND_Model_J01_m>(host);
    const auto before = expected;
    for (int step = 0; step < 50; step++) {
      const std::string name(1, static_cast<char>('a' + random() % 8));
      const int value = static_cast<int>(random() % 100);
      switch (random() % 3) {
        case 0:
          ASSERT_EQ(addParameter(*model, parameter(name, value)), !expected.contains(name));
          expected.emplace(name, value);
          break;
        case 1:
          removeParameter(*model, name.c_str());
          expected.erase(name);
          break;
        default:
          ASSERT_EQ(setParameterValue(*model, name.c_str(), number(value)),
                    expected.contains(name));
          if (expected.contains(name)) expected[name] = value;
      }
      ASSERT_EQ(valuesOf(model), expected);
    }
    ASSERT_EQ(valuesOf(host), before);
    host->setParameters(model->getParameters());
  }
}

TEST(J01Edits, OfDependenciesGoByTheModel) {
  const auto model = xnew<ND_Model_J01_m>(xnew<ND_Model_J01_i>());
  int id = -1;
  for (const auto& target :
       {descriptor("A"), descriptor("A", "L"), descriptor("B"), descriptor("A")}) {
    const auto dependency = xnew<ND_Dependency_J01_i>();
    dependency->setToModelDescriptor(target);
    dependency->setComponentId(id++);
    ASSERT_TRUE(addDependency(*model, dependency));
  }
  const auto texts = [&] {
    std::string texts;
    for (const auto& dependency : ndElements(dependenciesOf(*model)->getCurrent())) {
      const auto target = dependency->getToModelDescriptor();
      texts += std::string(target->getName().c_str()) + target->getLibraryName().c_str() + ' ';
    }
    return texts;
  };

  const auto parameters = xnew<xtcdictionary<xrchandle<ND_Parameter_J01>>>();
  for (const char* key : {"-1", "1"}) parameters->put(key, parameter("P", 1));
  EXPECT_TRUE(addComponentParameters(*model, parameters));
  const auto shown = dependenciesOf(*model)->getCurrent();
  EXPECT_TRUE(shown->get(0)->getParameters().isNull());
  EXPECT_EQ(shown->get(2)->getParameters()->count(), 1);

  EXPECT_TRUE(retargetDependency(*model, "L", descriptor("M")));
  EXPECT_TRUE(retargetDependency(*model, "B", descriptor("C", nullptr, "ASM")));
  EXPECT_EQ(texts(), "A AM B A ");
  EXPECT_TRUE(removeDependency(*model, descriptor("A")));
  EXPECT_EQ(texts(), "AM B ");
}

TEST(J01Edits, AddInstances) {
  const auto host = xnew<ND_Model_J01_i>();
  const auto model = xnew<ND_Model_J01_m>(host);
  const auto instance = [&](const char* name) {
    return xnew<ND_GenericInstanceRelationship_J01_i>(name, name, nullptr);
  };
  EXPECT_TRUE(addInstanceRel(*model, instance("M5")));
  const auto table = xnew<ND_ModelFamilyTable_J01_m>(model->getFamilyTable());
  EXPECT_TRUE(addInstanceRel(*table, instance("M6")));
  EXPECT_EQ(table->getInstanceRels()->getarraysize(), 2);
  EXPECT_EQ(table->getInstanceRels()->get(1)->getInstanceName(), "M6");
  EXPECT_EQ(model->getFamilyTable()->getInstanceRels()->getarraysize(), 1);
  EXPECT_TRUE(host->getFamilyTable().isNull());
}

TEST(J01Instances, BearTheNameOfTheirModel) {
  using Relation = ND_GenericInstanceRelationship_J01_i;
  const auto model = xnew<ND_Model_J01_i>();
  EXPECT_TRUE(xnew<Relation>(model, "old")->getInstanceName().IsNull());
  model->setDescriptor(descriptor("M5"));
  const auto relation = xnew<Relation>(model, "old");
  EXPECT_EQ(relation->getInstanceName(), "M5");
  EXPECT_EQ(relation->getInstanceNameAsStored(), "old");
  EXPECT_EQ(relation->getInstance(), model.get());

  const auto nameOnly = xnew<Relation>("M6", "old");
  EXPECT_EQ(nameOnly->getInstanceName(), "M6");
  EXPECT_TRUE(nameOnly->getInstance().isNull());
}

TEST(J01Dependencies, AreAddedToNewData) {
  const auto dependencies = xnew<ND_ModelDependencies_J01_i>();
  addDependency(*dependencies, xnew<ND_Dependency_J01_i>());
  EXPECT_EQ(dependencies->getDependencies()->getarraysize(), 1);
}

TEST(J01Dependencies, BeginBlank) {
  const xrchandle<ND_Dependency_J01_i> blank = ND_Dependency_J01_i::createBlank();
  for (const xint value : {blank->getComponentId(), blank->getDepType(), blank->getCount()}) {
    EXPECT_EQ(value, xintNil);
  }
  EXPECT_TRUE(blank->getToModelDescriptor().isNull());
  EXPECT_TRUE(blank->getParameters().isNull());
}

// It may come from a newer program.
TEST(J01Values, OfAnUnknownKindAreNotCopied) {
  const auto host = xnew<ND_ParamValue_J01_i>();
  host->setdiscr(9);
  host->setStringValue("text");
  const auto value = xnew<ND_ParamValue_J01_m>(host);
  EXPECT_TRUE(value->getModified().isNull());
  EXPECT_EQ(value->getStringValue(), "text");
}

TEST(J01Parameters, AreAddedUnderTheirNames) {
  const auto parameters = xnew<ND_ModelParameters_J01_i>(nullptr);
  for (int value : {1, 2}) addParameter(*parameters, parameter("P", value));
  xrchandle<ND_Parameter_J01> found;
  ASSERT_TRUE(parameters->getParameters()->get("P", &found));
  EXPECT_EQ(found->getValue()->getIntValue(), 2);
  EXPECT_EQ(parameters->getParameters()->count(), 1);
}

TEST(J01Parameters, GoByTheNameOfTheirType) {
  const auto parameters = xnew<ND_ModelParameters_J01_i>();
  EXPECT_EQ(parameters->castToByName(&ND_ModelParameters_J01::rtti()), parameters.get());
  EXPECT_EQ(parameters->castToByName(&ND_Model_J01::rtti()), nullptr);
  EXPECT_EQ(parameters->castToByName(nullptr), nullptr);
}

}  // namespace
