#include "driver/dvcon/jobs/component_files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <utility>

#include "driver/dvcon/command.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/test_file.h"

namespace {

// A product with the components 5 and 6; 5 has the component 7.
class ComponentFiles : public testing::Test {
 protected:
  ComponentFiles() {
    pump_ = add(file_->rootDefinition, "5");
    bolt_ = add(pump_, "7");
    lid_ = add(file_->rootDefinition, "6");
  }
  dvfAssembly* add(dvfAssembly* parent, const char* id) {
    dvfAssembly* node = file_.addNode(parent, id);
    dvfAssemblySetId(node, id);
    return node;
  }
  std::string write(const std::string& text) {
    file_.write("parts.xml", text);
    return file_.folder + "/parts.xml";
  }

  // Returns the attributes of a node as "group: name=value, ".
  static std::string attributes(const dvfAssembly* node) {
    std::string all;
    for (const dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
      all += std::string(group->name) + ": ";
      for (int32_t i = 0; i < group->attributes.count; i++) {
        const dpgAttrEntry* entry = group->attributes.entries[i];
        all += std::string(entry->key->name) + "=" + entry->values[0] + ", ";
      }
    }
    return all;
  }

  dvfTestFile file_;
  dvfAssembly *pump_, *bolt_, *lid_;
};

TEST_F(ComponentFiles, AddAttributesWhereTheComponentIs) {
  testing::internal::CaptureStderr();
  EXPECT_EQ(dvconXmlAddAttributes(file_.get(), write(R"(<kss_properties>
    <comp>
      <propertygroup name="KSS File Properties">
        <property name="adapter_NAME" value="mine" /><property name="Owner" value="me" />
      </propertygroup>
      <comp id="5">
        <propertygroup name="Order"><property name="Number" value="7 &amp; 8" /></propertygroup>
        <propertygroup name="Empty"><property name="Number" /></propertygroup>
        <comp id="7">
          <propertygroup name="Order"><property name="Adapter_name" value="any" /></propertygroup>
        </comp>
        <comp id="99"><propertygroup name="Lost"><property name="a" value="b" /></propertygroup></comp>
        <propertygroup name="Order"><property name="Date" value="May" /></propertygroup>
      </comp>
      <comp id="6"><nonsense></nonsense></comp>
    </comp></kss_properties>)")
                                                   .c_str()),
            0);
  EXPECT_THAT(
      testing::internal::GetCapturedStderr(),
      testing::AllOf(testing::HasSubstr("There is no component \"99\": attributes in [" +
                                        file_.folder + "/parts.xml] are ignored\n"),
                     testing::HasSubstr("3 entries in [" + file_.folder +
                                        "/parts.xml] can't be used, the first in line 4: ")));
  EXPECT_EQ(attributes(file_->rootDefinition), "KSS File Properties: Owner=me, ");
  EXPECT_EQ(attributes(pump_), "Order: Number=7 & 8, Date=May, ");
  EXPECT_EQ(attributes(bolt_), "Order: Adapter_name=any, ");
  EXPECT_EQ(attributes(lid_), "");

  EXPECT_EQ(dvconXmlAddAttributes(file_.get(), write("<comp></comp>").c_str()), -1);
  EXPECT_EQ(dvconXmlAddAttributes(file_.get(), "/no/such/file"), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 13035);
}

TEST_F(ComponentFiles, AComponentWithoutAnIdIsLeftOutWithWhatItContains) {
  const std::string group = R"(<propertygroup name="Order"><property name="a" value="b" />)"
                            "</propertygroup>";
  const std::string path =
      write("<kss_properties><comp><comp><comp id=\"7\">" + group +
            "</comp></comp><comp id=\"6\">" + group + "</comp></comp></kss_properties>");
  EXPECT_EQ(dvconXmlAddAttributes(file_.get(), path.c_str()), 0);
  EXPECT_EQ(attributes(file_->rootDefinition), "");
  EXPECT_EQ(attributes(bolt_), "");
  EXPECT_EQ(attributes(lid_), "Order: a=b, ");
}

TEST_F(ComponentFiles, WhatHasAttributesBelowStandsApart) {
  dvconRunState.attributeFile = write(R"(<comp id="1">
    <propertygroup id="2" name="Order"></propertygroup>
    <comp id="5"><propertygroup id="3" name="Order"></propertygroup>
      <comp id="7"><propertygroup name="Order"></propertygroup></comp></comp>
    <comp id="6"><propertygroup name="Order"></propertygroup></comp></comp>)");
  dvconCommand request = {};
  request.parent = &dvconRoot;
  dvconCommand* before = std::exchange(dvconCurrent, &request);
  const int32_t bolt[] = {5, 7}, lid[] = {6};
  EXPECT_TRUE(dvconComponentStandsApart(bolt, 1));
  EXPECT_FALSE(dvconComponentStandsApart(bolt, 2));
  EXPECT_FALSE(dvconComponentStandsApart(lid, 1));
  dvconCurrent = before;
  dvconRunState.attributeFile.clear();
  dvconRunState.componentsApart.reset();
}

TEST_F(ComponentFiles, HideComponents) {
  const struct {
    const char* name;
    const char* visible;  // of component 5
    bool pump, bolt;
  } cases[] = {
      {"as it was", R"(<visible></visible>)", true, true},
      {"itself", R"(<visible self="false" child="true" />)", false, true},
      {"what is below", R"(<visible self="true" child="false" />)", true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::string text = std::string(R"(<component><component id="5">)") + c.visible +
                             R"(</component><component id="99"><visible self="false" /></component>
                                </component>)";
    EXPECT_EQ(dvconXmlFilterComp(file_.get(), write(text).c_str()), 0);
    EXPECT_EQ(!(pump_->secondFlags & DVF_ASSEMBLY_EXCLUDED), c.pump);
    EXPECT_EQ(!(bolt_->secondFlags & DVF_ASSEMBLY_EXCLUDED), c.bolt);
    EXPECT_FALSE(lid_->secondFlags & DVF_ASSEMBLY_EXCLUDED);
  }
}

}  // namespace
