// Trails, structures, cluster keys, versions of models, and ends of the runtime.
#include <gtest/gtest.h>

#include "neutral/model/asm_structure.h"
#include "neutral/model/cluster_key.h"
#include "neutral/model/instantiators.h"
#include "neutral/model/models.h"
#include "neutral/model/pdm_trail.h"
#include "neutral/model/views.h"
#include "objects/traverser.h"

namespace {

// The last three records must all be passed over: "#d" has no number, "9#c" belongs to instance 2,
// and "8#b" has an action other than 1004 and 1005. That leaves "7#A.1", which must win over the
// older "6#old".
TEST(PDMTrail, TellsTheNewestRevision) {
  const auto trail = makePDMTrailL03(3, 1, "9#x");  // ignored, since no application has this kind
  const struct {
    int action, instance;
    const char* revision;
  } records[] = {
      {1005, 1, "6#old"}, {1004, 1, "7#A.1"}, {1, 1, "8#b"}, {1004, 2, "9#c"}, {1004, 1, "#d"}};
  for (const auto& r : records) {
    const auto record = xnew<ND_PDMTRecord_Tarn_L03_i>();
    record->setApplicationId(xnew<ND_Application_J03_i>(3));
    record->setApplicationInstanceId(r.instance);
    record->setAction(r.action);
    record->setRevString(r.revision);
    trail->addRecord(record);
  }
  int status;
  xstring tail;
  EXPECT_TRUE(findPDMTRevisionL03(trail, 3, 1, "7", status, tail));
  EXPECT_EQ(status, ND_REVISION_SAME);
  EXPECT_EQ(tail, "A.1");
  EXPECT_TRUE(findPDMTRevisionL03(trail, 3, 1, "8", status, tail));
  EXPECT_EQ(status, ND_REVISION_OTHER);
  // The same variable is both the wanted text and the output for the tail. If the search cleared
  // the output before copying the text, it would compare "7" with an empty string.
  xstring both = "7";
  EXPECT_TRUE(findPDMTRevisionL03(trail, 3, 1, both, status, both));
  EXPECT_EQ(status, ND_REVISION_SAME);
  EXPECT_EQ(both, "A.1");
  // A trail without a matching record still counts as a trail, so the result is true and only the
  // status tells that nothing was found.
  EXPECT_TRUE(findPDMTRevisionL03(trail, 4, 1, "7", status, tail));
  EXPECT_EQ(status, ND_REVISION_UNKNOWN);
  EXPECT_FALSE(findPDMTRevisionL03(nullptr, 3, 1, "7", status, tail));

  // A "#" at position 0 counts as found, yet neither part may be written; the old "h" proves that.
  xstring head = "h";
  EXPECT_EQ(splitPDMTRevString("#12", head, tail), 0);
  EXPECT_EQ(head, "h");
  // The revision is "-5#": the "#" is at position 2, the minus sign stays in the head, and an
  // empty tail is allowed.
  EXPECT_EQ(splitPDMTRevString(makePDMTRevString(-5, ""), head, tail), 2);
  EXPECT_EQ(head, "-5");
  EXPECT_EQ(tail, "");
}

// Nodes are added by their path of ids, and each needs a parent that was added earlier. The keys
// "A" to "F" tell afterwards which node ended up at which path.
TEST(AsmStructure, IsBuiltFromTheTopDown) {
  const auto structure = xnew<ND_AsmStructure_l05_i>();
  EXPECT_EQ(structure->getAsmModelList()->count(), 0);
  const auto first = xnew<ND_AsmStructModel_L05_i>();
  setTopModel(*structure, "A");
  // Naming the top model isn't enough to make the structure count as filled.
  EXPECT_TRUE(isEmpty(*structure));
  addModel(*structure, "A", first);
  // A second model under a key that is already taken must not replace the first one.
  addModel(*structure, "A", xnew<ND_AsmStructModel_L05_i>());
  xrchandle<ND_AsmStructModel_L05> model;
  EXPECT_TRUE(structure->getAsmModelList()->get("A", &model));
  EXPECT_EQ(model, first.get());
  setTopModel(*structure, "A");
  const auto add = [&](const char* key, std::vector<int> path) {
    addNode(*structure, key, path, nullptr);
  };
  add("B", {5});
  add("C", {5});  // has the path of B, which is found first
  add("D", {5, 9});
  // There is no node at {6}, so this node has no parent and is dropped; looking up {6, 9} then
  // finds nothing.
  add("E", {6, 9});
  // An empty path is that of the top itself, which must keep its key "A".
  add("F", {});
  const auto keyAt = [&](std::vector<int> path) {
    const auto node = findNodeByPath(*structure, path);
    return node.isNull() ? xstring("none") : node->getAsmModelKey();
  };
  EXPECT_EQ(keyAt({}), "A");
  EXPECT_EQ(keyAt({5}), "B");
  EXPECT_EQ(keyAt({5, 9}), "D");
  EXPECT_EQ(keyAt({6, 9}), "none");
  // B and C are both components of the top, although they have the same path. D went below B, and
  // E and F added nothing here.
  EXPECT_EQ(structure->getTopAsm()->getComponentArray()->getarraysize(), 2);
}

TEST(ClusterKey, IsParsedBack) {
  ndClusterNames names = {"bolt", "std", "prt"}, read;
  // Parsing fills the first entries only. This mark in the fifth entry shows that later ones are
  // left as they were.
  read[4] = "kept";
  EXPECT_EQ(makeClusterKey(names), "CLUSTERKEY&bolt&&!CLUSTERKEY&std&&prt!");
  EXPECT_TRUE(parseClusterKey(makeClusterKey(names), read));
  EXPECT_EQ(read[0], "bolt");
  EXPECT_EQ(read[1], "std");
  EXPECT_EQ(read[2], "prt");
  EXPECT_EQ(read[3], "");
  EXPECT_EQ(read[4], "kept");

  // Each row has a name, its form in the key, and what parsing returns, which isn't always the
  // name. A percent sign is written as it is, so the name "%41" is read back as the character with
  // that code, "A".
  const struct {
    const char *name, *key, *readBack;
  } cases[] = {{"a b", "a%20b", "a b"}, {"#H", "##", "H"},    {"a#fb", "a/b", "a/b"},
               {"%41", "%41", "A"},     {"%zz", "%zz", "zz"}, {"%", "%", ""},
               {"%2g", "%2g", "\x02"}};
  for (const auto& c : cases) {
    names[0] = c.name;
    const xstring key = makeClusterKey(names);
    // Only the first name changes from row to row; "std" and "prt" are still those set at the top
    // of the test.
    EXPECT_EQ(key, (std::string("CLUSTERKEY&") + c.key + "&&!CLUSTERKEY&std&&prt!").c_str());
    parseClusterKey(key, read);
    EXPECT_EQ(read[0], c.readBack);
  }
  ndClusterNames none;
  EXPECT_FALSE(parseClusterKey("x", none));
  EXPECT_EQ(hexPairToChar("41"), u'A');
  // A text that is too short and one without hexadecimal digits both give 0 instead of an error.
  EXPECT_EQ(hexPairToChar("4"), 0);
  EXPECT_EQ(hexPairToChar("zz"), 0);
}

// No matrix is passed in, yet the view must return both of them with numbers filled in, so that
// readers needn't check for null.
TEST(NamedView, HasMatrices) {
  const auto view = makeNamedView(1, 92, "Front", nullptr, nullptr);
  EXPECT_EQ(view->getVMatrix()->getL_22(), 1);
  EXPECT_EQ(view->getPZMatrix()->getPZ_21(), 0);
}

// The descriptor is made from some of the arguments: "host", 4 and 7 turn up in it, while its name
// is not "given".
TEST(DesignatedItem, HasADescriptorOfItsOwn) {
  const auto item = makeDsgntItemL05(1, 2, 3, "given", "host", 4, true, 5, 6, 7, nullptr);
  const auto descriptor = item->getDescriptor();
  EXPECT_EQ(descriptor->getTarnName(), "host");
  EXPECT_EQ(descriptor->getModelLikeAttr(), 4);
  EXPECT_EQ(descriptor->getFeatureStatus(), 7);
  const auto data = xnew<ND_DesignateData_L05_i>(xuninit<ND_DsgntItemArray_L05>());
  addItem(*data, item);
  EXPECT_EQ(data->getDesignatedItems()->get(0), item);
}

// The copy takes over the name but not version 3. Its version must be xintNil, the mark for a
// number that isn't set.
TEST(MakeFrom, LeavesTheVersionNumber) {
  const auto spec = xnew<ND_ConfigVariantSpec_L05_i>();
  spec->setThisVersion(3);
  spec->setName("red");
  const auto copy = ndMakeFrom<ND_ConfigVariantSpec_L05>(spec);
  EXPECT_EQ(copy->getName(), "red");
  EXPECT_EQ(copy->getThisVersion(), xintNil);
}

// ---- Versions of models

TEST(ModelKey, NamesModelsAndInstances) {
  // Makes the key of a model "BOLT" of type "PRT". The arguments are pointers because null and
  // empty text have different meanings in the key, as the cases below show.
  const auto key = [](const char* library, const char* name, const char* instance) {
    const auto model = xnew<ND_Model_J03_i>();
    model->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("BOLT", library, "PRT", nullptr, 0));
    return makeModelKey(NamedModel_J03(model, name), instance);
  };
  EXPECT_EQ(key(nullptr, nullptr, nullptr), "BOLT.PRT");
  EXPECT_EQ(key(nullptr, nullptr, "M8"), "M8<BOLT>.PRT");
  // With an instance, the library takes the place of the model's name between the angle brackets.
  EXPECT_EQ(key("STD", nullptr, "M8"), "M8<STD>.PRT");
  EXPECT_EQ(key(nullptr, "ASM", nullptr), "BOLT.ASM");
  // An empty name leaves only the instance, whereas a null name falls back on the descriptor's
  // "PRT".
  EXPECT_EQ(key(nullptr, "", "M8"), "M8");
  EXPECT_EQ(key(nullptr, nullptr, ""), ".PRT");
}

// Builds a model of the oldest form used here, with something in each place that a conversion
// could lose: a dependency with a component, a parameter and an indirect member, and a family
// table with cell values and comments. The numbers differ so that a mix-up shows in the checks.
xrchandle<ND_Model_J03> exampleModel() {
  const auto component = xnew<ND_Component_J03_i>(7, 8, 9, nullptr, "C", nullptr, true, 2);
  const auto dependency = xnew<ND_Dependency_J03_i>();
  dependency->setToModelDescriptor(xnew<ND_ModelDescriptor_J03_i>("NUT", "L", "PRT", "S", 1));
  dependency->setDepType(0x28000);
  dependency->setFlags(1);
  dependency->setReason("why");
  dependency->setCompCount(2);
  dependency->setComponent(component);
  dependency->setParameters(xnew<ND_ParamSet_J03_i>(xnew<ND_ParamArray>()));
  dependency->getParameters()->getParameters()->append(makeStringParameterJ03("P", "1"));
  const auto ids = xnew<xintsequence>();
  ids->append(3);
  dependency->setIndirectMember(ids);
  const auto dependencies = xnew<ND_DependencySet_J03>();
  dependencies->append(dependency);
  // Lists may have null entries. The conversion has to skip this one, so the list that comes out
  // has length 1.
  dependencies->append(nullptr);

  const auto top = xnew<ND_Instance_J03_i>(), child = xnew<ND_Instance_J03_i>();
  top->setName("BOLT");
  child->setName("M8");
  addCellValue(*child, "x", makeStringParameterJ03("x", "5")->getValue());
  addCellComment(*child, "x", "comment");
  // An empty comment must not survive as an entry; the converted child has one comment, that of
  // "x".
  addCellComment(*child, "y", "");
  addItem(*top, xnew<ND_Item_J03_i>("x", 1, nullptr, 3));
  addChild(*top, child);

  return xnew<ND_Model_J03_i>(xnew<ND_ModelDescriptor_J03_i>("BOLT", nullptr, "PRT", nullptr, 4),
                              true, xnew<ND_ModelProperties_J03_i>(5, nullptr),
                              xnew<ND_ModelDependencies_J03_i>(dependencies), nullptr,
                              xnew<ND_FamilyTable_J03_i>(top));
}

// Follows one model from J03 through L03 to P50 and then back from L03 to J03. The way forward
// must keep the content, while the way back may lose what the old form isn't given.
TEST(Models, PassThroughAllVersions) {
  const auto old = exampleModel();
  static_assert(
      !ndCanConvertModel<ND_Model_L03, ND_Model_L05>());  // it would lose the dependencies
  const auto l03 = convertModel<ND_Model_L03>(old);
  const auto p50 = convertModel<ND_Model_P50>(l03);
  EXPECT_EQ(p50->getDescriptor(), old->getDescriptor());
  EXPECT_EQ(p50->getProperties(), old->getProperties());
  EXPECT_EQ(p50->getVerified(), 1);
  EXPECT_FALSE(l03->getParameters().isNull());

  const auto list = p50->getDependencies()->getDependencies();
  ASSERT_EQ(list->getarraysize(), 1);
  const auto dependency = list->get(0);
  // The old flags were 1, so they are not simply copied.
  EXPECT_EQ(dependency->getFlags(), 13);
  EXPECT_EQ(dependency->getReason(), "why");
  EXPECT_EQ(dependency->getCompCount(), 2);
  EXPECT_EQ(getParameterString(dependency->getParameters_K01(), "P"), "1");
  EXPECT_EQ(lumoIdToString(dependency->getIndirectMember()->get(0)), "TARN:3");
  EXPECT_EQ(lumoIdToString(dependency->getComponent()->getId()), "TARN:7");
  EXPECT_EQ(dependency->getComponent()->getLayerIdx(), 2);
  EXPECT_EQ(dependency->getComponent()->getOwnerId(), xintNil);
  // The direct conversion must give the same list as the detour through L03, so that callers may
  // take either way.
  const auto direct = convertModelDependencies<ND_ModelDependencies_P50>(old->getDependencies());
  EXPECT_TRUE(cipCompare(direct->getDependencies(), list));
  // In L03 the parameters are not in this field, although the P50 dependency above still has "P".
  EXPECT_TRUE(l03->getDependencies()->getDependencies()->get(0)->getParameters().isNull());

  const auto child = p50->getFamTable()->getTopParent()->getChildren()->get(0);
  EXPECT_EQ(child->getCellComments()->count(), 1);
  xrchandle<ND_Value_K01> cell;
  ASSERT_TRUE(child->getCellValues()->get("x", &cell));
  EXPECT_EQ(cell->getValue()->getString(), "5");

  const auto back = convertNamedModelL03ToJ03({l03, "name"});
  EXPECT_EQ(back.name, "name");
  // Dependencies and cell comments are dropped on the way back, while the stored name "M8" is
  // supplied.
  EXPECT_TRUE(back->getDependencies().isNull());
  const auto oldChild = back->getFamTable()->getTopParent()->getChildren()->get(0);
  EXPECT_TRUE(oldChild->getCellComments().isNull());
  EXPECT_EQ(oldChild->getAsStoredName(), "M8");
  // A named model without a model converts to another one without a model.
  EXPECT_TRUE(convertNamedModelL05ToL03({}).model.isNull());

  // The copy goes down to the dependencies: these must be new objects, so that changing the copy
  // doesn't change the original.
  const auto copy = copyNamedModelJ03(NamedModel_J03(old));
  EXPECT_NE(copy->getDependencies()->getDependencies()->get(0),
            old->getDependencies()->getDependencies()->get(0));
}

// The key survives the step to L05_PX, the step to L03, and a conversion from L05 to itself. Going
// from L03 to L05 is the exception, where it comes out null.
TEST(Models, L05KeepsItsVersionKeyInTheOtherForm) {
  const auto model = xnew<ND_Model_L05_i>();
  model->setVerKey(xnew<ND_UobjId_L03_i>(1, 2, 3));
  EXPECT_EQ(convertModel<ND_Model_L05_PX>(model)->getVerKey(), model->getVerKey());
  const auto l03 = convertNamedModelL05ToL03({model});
  EXPECT_EQ(l03->getVerKey(), model->getVerKey());
  EXPECT_TRUE(convertModel<ND_Model_L05>(l03.model)->getVerKey().isNull());
  EXPECT_EQ(convertModel<ND_Model_L05>(model)->getVerKey(), model->getVerKey());
}

// ---- Ends of the runtime

struct Source : unipdmndsource {
  Source(const char* type, Source* next = nullptr) : type(type), next(next) {}
  const char* getTypeName() override { return type; }
  // The caller receives one reference, which dispose gives back. Without the attach, the release
  // in dispose would have no reference of its own to drop.
  xobject* create(const char*) override {
    auto* object = new xobject;
    object->xattach();
    return object;
  }
  // The caller's pointer is set to null before the object is released, so it can't be used or
  // released twice.
  void dispose(xobject** object) override { xrcrelease(std::exchange(*object, nullptr)); }
  Source* getNext() override { return next; }
  // Only notes the call, because the test keeps its sources on the stack.
  void release() override { isReleased = true; }

  const char* type;
  Source* next;
  bool isReleased = false;
};

struct Receiver : ndpropagator {
  explicit Receiver(const char* type) : type(type) {}
  const char* getNdType() override { return type; }
  bool propagate(xobject*, const char*) override { return true; }
  // Succeeds exactly when an object arrives, so a true result from an instantiator shows that it
  // passed one on.
  bool writeData(xobject* object, void*) override { return object; }
  const char* type;
};

// Sources and propagators are matched by type name. The array is searched beyond its first entry
// and along the chains hanging from its entries.
TEST(Instantiators, FindTheirPropagator) {
  Receiver b("B"), a("A"), chained("X");
  chained.append(std::make_unique<Receiver>("C"));
  ndpropagator* const propagators[] = {&b, &a, &chained};
  Source next("Y"), source("A", &next), third("C"), unknown("?");
  {
    // "A" is matched by the second propagator. The following source "Y" has no match but still
    // gets an instantiator, whose writeData fails.
    const auto found = makeInstantiator(&source, propagators);
    EXPECT_STREQ(found->getNdType(), "A");
    EXPECT_STREQ(found->next()->getNdType(), "Y");
    EXPECT_TRUE(found->writeData(nullptr, "name"));
    EXPECT_FALSE(found->next()->writeData(nullptr, "name"));  // there is no receiver
  }
  // By the end of the block the first source has been released, but the one behind it has not.
  EXPECT_TRUE(source.isReleased && !next.isReleased);
  // "C" is only reachable through "X", so the result starts at "X", the head of that chain, and
  // "C" comes second.
  const auto head = makeInstantiator(&third, propagators);
  EXPECT_STREQ(head->getNdType(), "X");
  EXPECT_STREQ(head->next()->getNdType(), "C");
  // Without a match for the first source there is no instantiator at all.
  EXPECT_EQ(makeInstantiator(&unknown, propagators), nullptr);
}

}  // namespace
