// All types at once, through their descriptions.
#include <gtest/gtest.h>

#include "neutral/schema/assembly.h"
#include "neutral/schema/j01.h"
#include "neutral/schema/models.h"
#include "neutral/schema/parameters.h"
#include "neutral/schema/records.h"
#include "neutral/schema/types.h"
#include "neutral/schema/views.h"
#include "objects/traverser.h"

namespace {

std::vector<const xrttiattr*> attributesOf(const xrtti& type) {
  if (type.kind() == xrttikind::structure) return xrttiAs<xrttistruct>(type).attributesWithBases();
  std::vector<const xrttiattr*> variants;
  if (type.kind() == xrttikind::unions) {
    for (const xrttimember& member : xrttiAs<xrttiunion>(type).members()) {
      variants.push_back(&member.attribute);
    }
  }
  return variants;
}

// Some value of a type; objects are blank.
xany sample(const xrtti& type) {
  if (type.isSame(xrttiOf<xint>())) return xint(7);
  if (type.isSame(xrttiOf<xbool>())) return xbool(1);
  if (type.isSame(xrttiOf<xreal>())) return 0.5;
  if (type.isSame(xstring::rtti())) return "text";
  return xany(xrtti::create(type.name()));
}

TEST(ndTypes, AreAllRegisteredAtLoad) {
  std::map<xrttikind, int> counts;
  std::set<std::string> names, interfaces;
  size_t attributes = 0;
  for (const ndType& type : ndTypes()) {
    const xrtti& description = type.type();
    SCOPED_TRACE(description.name());
    EXPECT_TRUE(names.insert(description.name()).second);
    EXPECT_EQ(xrtti::Find(description.name()), &description);
    counts[description.kind()]++;
    if (!type.maker) interfaces.insert(description.name());
    if (description.kind() == xrttikind::structure) {
      attributes += xrttiAs<xrttistruct>(description).getAttrCount();
    } else if (description.kind() == xrttikind::unions) {
      attributes += 1 + attributesOf(description).size();  // with the label
    }
  }
  EXPECT_EQ(names.size(), 307u);
  EXPECT_EQ(attributes, 712u);
  EXPECT_EQ(counts[xrttikind::structure], 207);
  EXPECT_EQ(counts[xrttikind::unions], 16);
  EXPECT_EQ(counts[xrttikind::sequence], 74);
  EXPECT_EQ(counts[xrttikind::dictionary], 10);
  EXPECT_EQ(interfaces.size(), 8u);  // storages and editors
}

TEST(ndTypes, ABlankObjectHasNoValues) {
  for (const ndType& type : ndTypes()) {
    if (!type.maker) continue;
    SCOPED_TRACE(type.type().name());
    xobject* blank = type.maker();
    xrcattach(blank);
    EXPECT_EQ(&blank->getRtti(), &type.type());
    for (const xrttiattr* attribute : attributesOf(type.type())) {
      const xany value = attribute->getValue(blank);
      EXPECT_EQ(value, attribute->setter ? xany::nil() : xany(xbool(0))) << attribute->name;
    }
    blank->isRefCounted() ? xrcrelease(blank) : xrcdestroy(blank);
  }
}

// Each attribute has a value, each collection an element.
xrchandle<xobject> filled(const ndType& type) {
  const xrtti& description = type.type();
  const xrchandle<xobject> object = type.maker();
  for (const xrttiattr* attribute : attributesOf(description)) {
    if (!attribute->setter) continue;
    const xany value = sample(attribute->getType());
    attribute->setter(object, value);
    EXPECT_EQ(attribute->getValue(object), value) << attribute->name;
  }
  if (auto* sequence = dynamic_cast<xbasesequence*>(object.get())) {
    sequence->appendAny(sample(xrttiAs<xrttisequence>(description).getElementType()));
  } else if (auto* dictionary = dynamic_cast<xbasedictionary*>(object.get())) {
    dictionary->putAny("key", sample(xrttiAs<xrttidictionary>(description).getValueType()));
  }
  return object;
}

TEST(ndTypes, ObjectsWithTheSameValuesAreEqual) {
  for (const ndType& type : ndTypes()) {
    if (!type.maker || !type.type().isRefCounted()) continue;
    SCOPED_TRACE(type.type().name());
    EXPECT_TRUE(cipCompare(xany(filled(type)), xany(filled(type))));
  }
}

// An attribute that a loader has left unconverted.
class Raw : public LazyAttribute {
 public:
  explicit Raw(xobject* object) : object_(object) {}
  xobject* makeObject() override { return object_; }

 private:
  xrchandle<xobject> object_;
};

TEST(ndTypes, LazyAttributesAreConvertedByTheirGetters) {
  const std::vector<std::string> lazy = {"Properties", "Dependencies",    "Parameters",
                                         "FamTable",   "DesignatedItems", "BoundingBox"};
  const auto model = xnew<ND_Model_L05_i>();
  const auto names = ND_Model_L05_i::getLazyAttributeNames();
  ASSERT_EQ(std::vector<std::string>(names.begin(), names.end()), lazy);
  for (const xrttiattr* attribute : attributesOf(ND_Model_L05::rtti())) {
    xint place;
    if (!ND_Model_L05_i::getLazyAttributeIndex()->get(attribute->name, &place)) continue;
    SCOPED_TRACE(attribute->name);
    const xany value = sample(attribute->getType());
    model->getLazyAttributes().setAttribute(place, xnew<Raw>(static_cast<xobject*>(value)));
    EXPECT_EQ(attribute->getValue(model), value);
    EXPECT_TRUE(model->getLazyAttributes().getAttribute(place).isNull());

    // A value that is set before the conversion isn't overwritten by it.
    model->getLazyAttributes().setAttribute(place, xnew<Raw>(static_cast<xobject*>(value)));
    const xany newer = sample(attribute->getType());
    attribute->setter(model, newer);
    EXPECT_EQ(static_cast<xobject*>(attribute->getValue(model)), static_cast<xobject*>(newer));
  }
  EXPECT_EQ(ND_Instance_L03_i::getLazyAttributeIndex()->count(), 3);
}

TEST(ndTypes, UnionsSayWhichVariantIsInUse) {
  const struct {
    const char* name;
    int firstLabel, variants, freshLabel;
  } cases[] = {
      {"nd_unitsystemdef_l03::UnitSystemDef_L03", 1, 2, xintNil},
      {"nd_value_j03::SimpleValue_J03", 1, 5, xintNil},
      {"nd_value_l03::SimpleValue_L03", 1, 8, xintNil},
      {"nd_value_l03::ParamLabel_L03", 1, 2, xintNil},
      {"nd_value_restr_j03::ValueRestriction_J03", 1, 2, xintNil},
      {"nd_value_restr_k01::ValueRestriction_K01", 1, 3, xintNil},
      {"nd_value_restr_l03::ValueRestriction_L03", 1, 4, xintNil},
      {"nd_value_restr_l03::StructRelation_L03", 1, 5, xintNil},
      {"nd_parameter_k01::FuncDef_K01", 0, 2, xintNil},
      {"assembly_info_p30::GraphicInfo_P30", 0, 1, 0},
      {"ndpobject_j01::ParamValue_J01", 0, 5, xintNil},
      {"ndmoddeps_l01::CompInstrAdd_L01", 0, 3, -1},
      {"ndmoddeps_l01::CompInstrReplace_L01", 0, 4, -1},
      {"ndmoddeps_l01::CompInstruction_L01", 0, 5, -1},
      {"ndmoddeps_l05::CompInstruction_L05", 0, 6, -1},
      {"ndmoddeps_l05::CompInstrPlaceUpd_L05", 1, 2, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const xrchandle<xobject> object = xrtti::create(c.name);
    ASSERT_FALSE(object.isNull());
    const auto& type = xrttiAs<xrttiunion>(object->getRtti());
    const auto label = [&] { return xint(type.getDiscriminator()->getValue(object)); };
    EXPECT_EQ(label(), c.freshLabel);
    EXPECT_EQ(type.getMemberCount(), c.variants);
    type.getDiscriminator()->setter(object, 99);  // no variant has this label
    EXPECT_EQ(label(), 99);
    for (int i = 0; i < type.getMemberCount(); i++) {
      EXPECT_EQ(type.getMemberDiscriminator(i), c.firstLabel + i);
      type.getMember(i)->setter(object, sample(type.getMember(i)->getType()));
      EXPECT_EQ(label(), c.firstLabel + i);
    }
  }
}

TEST(ndTypes, NewGraphicInformationHasItsOnlyVariant) {
  const xrchandle<ND_GraphicInfo_P30> graphics = xnew<ND_GraphicInfo_P30_i>();
  EXPECT_FALSE(graphics->getDefault().isNull());
  graphics->setDefault(nullptr);
  EXPECT_TRUE(graphics->getDefault().isNull());
}

TEST(ndTypes, NewSetsOfParametersAreEmpty) {
  EXPECT_EQ(xnew<ND_ParamSet_J03_i>()->getParameters()->getarraysize(), 0);
  EXPECT_EQ(xnew<ND_ParamSet_K01_i>()->getParameters()->getarraysize(), 0);
  EXPECT_EQ(xnew<ND_ModelParameters_J01_i>()->getParameters()->count(), 0);
}

TEST(ndTypes, AnInstanceIsStoredUnderItsName) {
  const auto storedName = [](const char* name) {
    return xnew<ND_Instance_J03_i>("BOLT", name, false, false, 0, nullptr, nullptr, nullptr,
                                   nullptr)
        ->getAsStoredName();
  };
  EXPECT_EQ(storedName(""), "BOLT");
  EXPECT_EQ(storedName("SCREW"), "SCREW");
}

TEST(ndTypes, NarrowToTheirBasesOnly) {
  const xrchandle<ND_VMCombState_L05> state =
      xnew<ND_VMCombState_L05_i>(3, 463, "Front", 1, nullptr);
  const auto root = xnarrow<ND_VMBaseType_L01>(state);
  EXPECT_EQ(root->getId(), 3);
  EXPECT_EQ(xnarrow<ND_VMCombState_L05>(root)->getOption(), 1);
  EXPECT_EQ(xtryNarrow<ND_VMCombState_L01>(root), nullptr);
}

// Storages of all versions have a common base, but a client implements only one version.
TEST(ndTypes, AStorageServesItsOwnVersion) {
  struct Storage : ND_Storage_L03 {
    NamedModels_L03 retrieveModelsL03(xrchandle<xstringsequence>) override {
      return new xtcsequence<NamedModel_L03>;
    }
  };
  const xrchandle<ND_Storage_L03> storage = new Storage;
  EXPECT_FALSE(storage->retrieveModelsL03(nullptr).isNull());
  EXPECT_TRUE(storage->retrieveModels(nullptr).isNull());
  EXPECT_FALSE(storage->storeModels(NamedModels_L01()));
}

TEST(ndPDMTrail, RemovesTheRecordsOfOneApplication) {
  const auto trail = xnew<ND_PDMTrail_L03_i>();
  trail->removeRecords(1, 1);
  const struct { int application, instance; } records[] = {{1, 1}, {1, 1}, {2, 1}, {1, 2}, {1, 1}};
  for (const auto& r : records) {
    const auto application = xnew<ND_Application_J03_i>(r.application);
    trail->addRecord(xnew<ND_PDMTRecord_L03_i>(application, r.instance, 0, ""));
  }
  trail->addRecord(xnew<ND_PDMTRecord_L03_i>(nullptr, 1, 0, ""));
  trail->removeRecords(1, 1);
  ASSERT_EQ(trail->getRecords()->getarraysize(), 3);
  EXPECT_EQ(trail->getRecords()->get(0)->getApplicationId()->getName(), 2);
  EXPECT_EQ(trail->getRecords()->get(1)->getApplicationInstanceId(), 2);
}

}  // namespace
