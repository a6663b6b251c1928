// Whole batches of edits: the model editor, and data for the bill of material.
#include <gmock/gmock.h>

#include <cstdarg>

#include "neutral/model/edit/bom.h"
#include "neutral/model/edit/editor.h"
#include "neutral/model/edit/storage.h"
#include "neutral/model/models.h"
#include "neutral/model/values.h"
#include "neutral/runtime/ndhooks.h"

namespace {

// Makes a parameter in the form that the model's version uses, so that one typed test can build
// the same data for J03 and K01. The name is empty where a caller takes only the value out of the
// parameter, as for cells and requests.
template <class Model>
auto text(const char* name, const char* value) {
  if constexpr (ndHasJ03Parameters<Model>) {
    return makeStringParameterJ03(name, value);
  } else {
    return makeStringParameterK01(name, value);
  }
}
template <class Model>
auto real(const char* name, double value) {
  if constexpr (ndHasJ03Parameters<Model>) {
    return makeRealParameterJ03(name, value);
  } else {
    // The K01 form is converted from the J03 one, so both branches start from the same number.
    return toParameterK01(makeRealParameterJ03(name, value));
  }
}

// Makes a set whose parameters stand in the order of the arguments. The expected texts below
// depend on this order, and some tests fetch a parameter by its place.
template <class Set, class... Parameters>
xrchandle<Set> setOf(const Parameters&... parameters) {
  // The null handle occurs only inside decltype, which doesn't evaluate it. It serves to find the
  // list type that belongs to this version of the set.
  const auto list = xnew<typename decltype(xrchandle<Set>()->getParameters())::element_type>();
  (list->append(parameters), ...);
  return xnew<typename Set::Data>(list);
}

// "name=value" for each.
template <class Set>
std::string texts(const xrchandle<Set>& set) {
  std::string result;
  // A null set gives an empty text. Parameters without a value can't be printed, since the value
  // is used unchecked.
  for (const auto& parameter : ndElements(set.isNull() ? nullptr : set->getParameters())) {
    const auto value = parameter->getValue()->getValue();
    result += parameter->getDefinition()->getTarnName().c_str();
    // Whatever is neither a text nor a real number is printed as a bool, so a set mark reads "=1".
    // Reals have six decimals: 2.5 becomes "2.500000".
    result += value->getdiscr() == ND_STRING ? std::string("=") + value->getString().c_str()
              : value->getdiscr() == ND_REAL ? '=' + std::to_string(value->getReal())
                                             : '=' + std::to_string(value->getBool());
    // The blank also follows the last entry, which is why the expected texts end with one.
    result += ' ';
  }
  return result;
}

// ---- The editor

template <class Model>
class EditorTest : public testing::Test {};
using EditorModels = testing::Types<ND_Model_J03, ND_Model_L01, ND_Model_L03, ND_Model_L05>;
TYPED_TEST_SUITE(EditorTest, EditorModels);

// Chooses the storage interface that goes with a model version. The last branch takes whatever
// isn't J03, L01 or L03, so a further version needs a branch of its own.
template <class Model>
using StorageOf =
    std::conditional_t<std::is_same_v<Model, ND_Model_J03>, ND_Storage_J03,
                       std::conditional_t<std::is_same_v<Model, ND_Model_L01>, ND_Storage_L01,
                                          std::conditional_t<std::is_same_v<Model, ND_Model_L03>,
                                                             ND_Storage_L03, ND_Storage_L05>>>;

// Keeps models by their keys.
template <class Model>
struct Storage : StorageOf<Model> {
  using Named = named_model_xrchandle<Model>;
  using Models = xrchandle<xtcsequence<Named>>;

  // Answers with one entry per requested name, in the same order. Derived classes call this from
  // the retrieval method of their version.
  Models retrieve(const xrchandle<xstringsequence>& names) {
    const auto found = xnew<xtcsequence<Named>>();
    for (const xstring& name : names->copyElements()) {
      // For an unknown key, operator[] yields a null model, so a wrongly spelled key shows up as a
      // missing model and not as an error here.
      found->append(Named(models[name.c_str()], name));
    }
    return found;
  }
  bool storeModels(Models changed) override {
    // The models are recorded before the answer is given, so `stored` is replaced even when the
    // storage refuses.
    stored = changed;
    return !refuses;
  }

  std::map<std::string, xrchandle<Model>> models;
  Models stored;
  bool refuses = false;
};
// The retrieval method has a different name in each of the four interfaces, hence one small class
// for each. storeModels has the same name in them and is overridden once, in the template.
struct StorageJ03 : Storage<ND_Model_J03> {
  NamedModels_J03 retrieveModels(xrchandle<xstringsequence> names) override {
    return retrieve(names);
  }
};
struct StorageL01 : Storage<ND_Model_L01> {
  NamedModels_L01 retrieveModelsL01(xrchandle<xstringsequence> names) override {
    return retrieve(names);
  }
};
struct StorageL03 : Storage<ND_Model_L03> {
  NamedModels_L03 retrieveModelsL03(xrchandle<xstringsequence> names) override {
    return retrieve(names);
  }
};
struct StorageL05 : Storage<ND_Model_L05> {
  NamedModels_L05 retrieveModelsL05(xrchandle<xstringsequence> names) override {
    return retrieve(names);
  }
};

// Only the branch for Model is compiled, so the return type follows from a single return
// statement. With a plain `if`, the four types would contradict each other.
template <class Model>
auto makeStorage() {
  if constexpr (std::is_same_v<Model, ND_Model_J03>) return xnew<StorageJ03>();
  if constexpr (std::is_same_v<Model, ND_Model_L01>) return xnew<StorageL01>();
  if constexpr (std::is_same_v<Model, ND_Model_L03>) return xnew<StorageL03>();
  if constexpr (std::is_same_v<Model, ND_Model_L05>) return xnew<StorageL05>();
}

// Sends requests that the editor must refuse, then three that it must accept, and applies these in
// one batch. The models G, A and B start with the same texts, so the differences afterwards come
// from the requests and from the cells of the family table.
TYPED_TEST(EditorTest, ChangesModelsAndTheirInstances) {
  using Model = TypeParam;
  using Set = typename decltype(xrchandle<Model>()->getParameters())::element_type;
  using Table = typename decltype(xrchandle<Model>()->getFamTable())::element_type;
  using Instance = typename decltype(xrchandle<Table>()->getTopParent())::element_type;

  const auto locked = text<Model>("LOCKED", "a");
  // The key "2" is the number with which the editor is made below. The refusals for LOCKED depend
  // on this entry, as the other parameters have none.
  locked->getDefinition()->getAccessTbl()->put("2", 1);
  const auto verified = text<Model>(kQMVerified, "");
  // The parameter is made as a text, and setBool turns its value into a bool. It starts as true,
  // so that the expected QM_VERIFIED=0 can only come from the edit.
  verified->getValue()->getValue()->setBool(true);
  const auto modelNamed = [&](const char* name, const char* library) {
    const auto model = xnew<typename Model::Data>();
    model->setDescriptor(xnew<ND_ModelDescriptor_J03_i>(name, library, "PRT", nullptr, 0));
    // SIZE and OTHER are made anew for each model, but `locked` and `verified` are the same
    // objects in all three. If the editor wrote to the models it retrieves, the last check of the
    // original's texts would show it.
    model->setParameters(
        setOf<Set>(text<Model>("SIZE", "1"), text<Model>("OTHER", "2"), locked, verified));
    return model;
  };
  // G declares the column SIZE; A has a cell for it, B inherits.
  const auto generic = modelNamed("G", nullptr), a = modelNamed("A", "G"), b = modelNamed("B", "G");
  const auto top = xnew<typename Instance::Data>();
  top->setName("G");
  addItem(*top, xnew<ND_Item_J03_i>("SIZE", 1, nullptr, 3));
  for (const char* name : {"A", "B"}) {
    const auto child = xnew<typename Instance::Data>();
    child->setName(name);
    // The name "" is enough, since only the value goes into the cell and the column name is the
    // key.
    if (*name == 'A') addCellValue(*child, "SIZE", text<Model>("", "1")->getValue());
    addChild(*top, xrchandle<Instance>(child));
  }
  generic->setFamTable(xnew<typename Table::Data>(top));
  const auto storage = makeStorage<Model>();
  // The keys consist of name, generic in angle brackets, and type. An instance stored under
  // another spelling wouldn't be found by the editor's request.
  storage->models = {{"G.PRT", generic}, {"A<G>.PRT", a}, {"B<G>.PRT", b}};

  const auto editor = makeModelEditor(2);
  const auto base = xrchandle<StorageOf<Model>>(storage);
  const named_model_xrchandle<Model> named(generic);
  const auto values = [](const char* name, const char* value) {
    const auto values = xnew<ND_SimpleValueDict_J03>();
    // Requests carry J03 simple values whatever the version of the model, so the text is made in
    // the J03 form even in the tests of K01 models.
    values->put(name, text<ND_Model_J03>("", value)->getValue()->getValue());
    return values;
  };
  const auto path = [](const char* name) {
    const auto path = xnew<xstringsequence>();
    path->append(name);
    return path;
  };
  // Nothing has been requested yet, and applying nothing counts as a failure.
  EXPECT_FALSE(editor->applyAssignments(base));
  // A name that the model lacks counts as modifiable here, yet assignParameters refuses the same
  // name a few lines below. A new parameter has to come through addParameter.
  EXPECT_TRUE(editor->canModifyParameter(named, nullptr, "NEW"));
  EXPECT_FALSE(editor->canModifyParameter(named, nullptr, "LOCKED"));
  EXPECT_TRUE(editor->canModifyParameter(named, path("A"), "SIZE"));
  // In an instance, only columns of the table can be changed. SIZE is one, but OTHER isn't,
  // although the model A has a parameter of this name.
  EXPECT_FALSE(editor->canModifyParameter(named, path("A"), "OTHER"));
  EXPECT_FALSE(editor->assignParameters(named, nullptr, values("NEW", "9")));
  // The table has no instance C, so the path leads nowhere.
  EXPECT_FALSE(editor->assignParameters(named, path("C"), values("SIZE", "9")));
  EXPECT_FALSE(editor->addParameter(named, text<Model>("LOCKED", "9")));
  const auto number = makeRealParameterJ03("", 5)->getValue()->getValue();
  EXPECT_FALSE(editor->assignParameter(named, nullptr, "SIZE", number));  // SIZE is a text
  EXPECT_FALSE(editor->assignParameter(named, path("A"), "SIZE", number));
  // For an instance, null means taking the value of the generic. The generic has none to fall back
  // on, so null is refused here.
  EXPECT_FALSE(editor->assignParameter(named, nullptr, "SIZE", nullptr));
  // Starts the accepted requests from an empty editor. The check after it shows that no model name
  // is left from the refused ones.
  editor->reset();
  EXPECT_EQ(editor->getModelNames()->getarraysize(), 0);

  // The order matters: B is asked for 5 first and G for 7 afterwards. B ends up with 7, both as
  // its parameter and in its cell, while A keeps the 1 of its own cell.
  ASSERT_TRUE(editor->assignParameters(named, path("B"), values("SIZE", "5")));
  ASSERT_TRUE(editor->assignParameters(named, nullptr, values("SIZE", "7")));
  ASSERT_TRUE(editor->addParameter(named, text<Model>("NEW", "3")));
  ASSERT_TRUE(editor->applyAssignments(base));
  std::map<std::string, xrchandle<Model>> stored;
  for (const auto& model : storage->stored->copyElements()) {
    stored[model->getDescriptor()->getName().c_str()] = model.model;
  }
  // What the three stored models have in common. NEW was requested for G only but reaches A and B
  // too, and the mark QM_VERIFIED is cleared in each of them.
  const std::string rest = "OTHER=2 LOCKED=a QM_VERIFIED=0 NEW=3 ";
  EXPECT_EQ(texts(stored["G"]->getParameters()), "SIZE=7 " + rest);
  EXPECT_EQ(texts(stored["A"]->getParameters()), "SIZE=1 " + rest);
  EXPECT_EQ(texts(stored["B"]->getParameters()), "SIZE=7 " + rest);
  // The retrieved model itself is as before, with the mark still set, since the edit works on
  // copies.
  EXPECT_EQ(texts(generic->getParameters()), "SIZE=1 OTHER=2 LOCKED=a QM_VERIFIED=1 ");

  const auto children = stored["G"]->getFamTable()->getTopParent()->getChildren();
  const auto cell = [&](int child) {
    typename decltype(children->get(0)->getCellValues())::element_type::ElemType value;
    const auto cells = children->get(child)->getCellValues();
    // The order of the conditions matters: an instance without cells has a null dictionary, and
    // `value` is filled only when the column is found. A missing cell gives "".
    return xisobject(cells.get()) && cells->get("SIZE", &value) ? value->getValue()->getString()
                                                                : "";
  };
  // Child 0 is A and child 1 is B, in the order in which they were added.
  EXPECT_EQ(cell(0), "1");
  EXPECT_EQ(cell(1), "7");
  EXPECT_EQ(children->get(1)->getVerifyStatus(), 3);
  // B had no cells in the original table and still has none. The cell with 7 exists in the stored
  // copy only.
  EXPECT_TRUE(top->getChildren()->get(1)->getCellValues().isNull());
}

// G with the instances A and B, whose column is SIZE.
class EditorRequests : public testing::Test {
 protected:
  using Model = ND_Model_L05;

  // Unlike in the typed test, neither instance has a cell, so A and B take SIZE from G until a
  // request gives them a value. Tests may still change the table or the models before they call
  // apply, since the storage holds the same objects as the fixture.
  EditorRequests() {
    top->setName("G");
    addItem(*top, xnew<ND_Item_J03_i>("SIZE", 1, nullptr, 3));
    for (const char* name : {"A", "B"}) {
      const auto child = xnew<ND_Instance_L03_i>();
      child->setName(name);
      addChild(*top, xrchandle<ND_Instance_L03>(child));
    }
    for (const char* name : {"G", "A", "B"}) {
      const auto model = xnew<ND_Model_L05_i>();
      model->setDescriptor(
          xnew<ND_ModelDescriptor_J03_i>(name, *name == 'G' ? nullptr : "G", "PRT", nullptr, 0));
      // Made inside the loop, so each model gets a mark of its own.
      const auto verified = text<Model>(kQMVerified, "");
      verified->getValue()->getValue()->setBool(true);
      model->setParameters(
          setOf<ND_ParamSet_K01>(text<Model>("SIZE", "1"), text<Model>("OTHER", "2"), verified));
      if (*name == 'G') generic = model;
      storage->models[*name == 'G' ? "G.PRT" : std::string(name) + "<G>.PRT"] = model;
    }
    generic->setFamTable(xnew<ND_FamilyTable_L03_i>(top));
  }

  // The handle is converted to the L05 interface, which tells the editor which version of the
  // models to retrieve and store.
  bool apply() { return editor->applyAssignments(xrchandle<ND_Storage_L05>(storage)); }
  std::string storedTexts() {
    std::string all;
    for (const auto& model : ndElements(storage->stored)) {
      // The names appear in the order in which the editor handed the models over, so the expected
      // texts fix that order too. The parentheses are needed, because a C string can't be added to
      // another one.
      all += model->getDescriptor()->getName().c_str() + (": " + texts(model->getParameters()));
    }
    return all;
  }

  // These members are initialised before the body of the constructor runs, which therefore can
  // fill the table and the storage.
  const xrchandle<ND_Instance_L03_i> top = xnew<ND_Instance_L03_i>();
  xrchandle<ND_Model_L05_i> generic;
  const xrchandle<StorageL05> storage = xnew<StorageL05>();
  const xrchandle<ND_ModelEditor_L05> editor = makeModelEditor(0);
  const xrchandle<ND_SimpleValue_J03> five = text<ND_Model_J03>("", "5")->getValue()->getValue();
};

// The editor must keep its own copies of a request. The client reuses one path and one value for
// two requests and changes them in between; A must still get 5 and B 6.
TEST_F(EditorRequests, StayWhatTheyWereWhenClientsGoOnWithTheirObjects) {
  const auto path = xnew<xstringsequence>();
  path->append("A");
  const auto names = editor->getModelNames();
  ASSERT_TRUE(editor->assignParameter(NamedModel_L05(generic), path, "SIZE", five));
  path->set(0, "B");
  five->setString("6");
  // The list was fetched before the first request and has two names after it, so it follows the
  // editor. Emptying it in the next line must not make the editor forget the models.
  EXPECT_EQ(names->getarraysize(), 2);
  names->removeAll();
  ASSERT_TRUE(editor->assignParameter(NamedModel_L05(generic), path, "SIZE", five));
  path->removeAll();
  ASSERT_TRUE(apply());
  // SIZE of G is unchanged, but G is stored too and loses its mark, as its table now has different
  // cells.
  EXPECT_EQ(storedTexts(),
            "G: SIZE=1 OTHER=2 QM_VERIFIED=0 A: SIZE=5 OTHER=2 QM_VERIFIED=0 "
            "B: SIZE=6 OTHER=2 QM_VERIFIED=0 ");

  // The models have separate parameters, so this changes the first one only.
  const auto verified = storage->stored->get(0)->getParameters()->getParameters()->get(2);
  // Place 2 is QM_VERIFIED, after SIZE and OTHER. If the models shared the parameter, B would end
  // with 1 in the text below.
  verified->getValue()->getValue()->setBool(true);
  EXPECT_THAT(storedTexts(), testing::EndsWith("B: SIZE=6 OTHER=2 QM_VERIFIED=0 "));
}

// A request can be valid when it is made and fail later, because the models change before they are
// applied. The test takes away a column, the storage's consent and a parameter in turn.
TEST_F(EditorRequests, AreCarriedOutWhollyOrNotAtAll) {
  const auto path = xnew<xstringsequence>();
  path->append("A");
  const auto values = xnew<ND_SimpleValueDict_J03>();
  values->put("SIZE", five);
  ASSERT_TRUE(editor->assignParameters(NamedModel_L05(generic), path, values));
  const auto columns = top->getItems();
  top->setItems(nullptr);
  EXPECT_FALSE(apply()) << "the table has no such column any more";
  top->setItems(columns);
  // No request was made since the failure, so this success shows that a failed attempt keeps the
  // requests.
  ASSERT_TRUE(apply());
  storage->refuses = true;
  // storeModels now returns false, and applyAssignments has to pass this on.
  EXPECT_FALSE(apply());

  editor->reset();
  storage->refuses = false;
  values->put("OTHER", five);
  ASSERT_TRUE(editor->assignParameters(NamedModel_L05(generic), nullptr, values));
  // `generic` is the object in the storage, so this removes OTHER after the request for it was
  // accepted. SIZE is still there, but the batch fails as a whole.
  generic->setParameters(setOf<ND_ParamSet_K01>(text<Model>("SIZE", "1")));
  storage->models["A<G>.PRT"] = storage->models["B<G>.PRT"] = nullptr;
  EXPECT_FALSE(apply()) << "one of the parameters is gone";
}

// A null value makes an instance follow the generic. The first half replaces such a request by a
// later one with a value; the second half leaves it in force and changes the generic.
TEST_F(EditorRequests, MayFollowOneThatTakesTheValueOfTheGeneric) {
  const auto a = xnew<ND_Instance_L03_i>();
  a->setName("A");
  addCellValue(*a, "SIZE", text<Model>("", "1")->getValue());
  // Drops both children, so that the table has A alone, this time with a cell. The storage still
  // has a model B, but it doesn't appear in the texts, since no instance leads to it.
  top->setChildren(nullptr);
  addChild(*top, xrchandle<ND_Instance_L03>(a));
  const NamedModel_L05 named(generic);
  const auto path = xnew<xstringsequence>();
  path->append("A");
  ASSERT_TRUE(editor->assignParameter(named, path, "SIZE", nullptr));
  ASSERT_TRUE(editor->assignParameter(named, path, "SIZE", five));
  ASSERT_TRUE(apply());
  EXPECT_EQ(storedTexts(), "G: SIZE=1 OTHER=2 QM_VERIFIED=0 A: SIZE=5 OTHER=2 QM_VERIFIED=0 ");
  const auto table = storage->stored->get(0)->getFamTable();
  const auto cells = table->getTopParent()->getChildren()->get(0)->getCellValues();
  // Without a place for the result, get only tells whether the cell exists. The second request
  // must have brought back the cell that the first one would remove.
  EXPECT_TRUE(xisobject(cells.get()) && cells->get("SIZE", nullptr)) << "its own value";

  editor->reset();
  ASSERT_TRUE(editor->assignParameter(named, path, "SIZE", nullptr));
  // A no longer has its own value at this point, so the 5 for G reaches A as well. In the typed
  // test above, where A keeps its cell, the value of A stays 1.
  ASSERT_TRUE(editor->assignParameter(named, nullptr, "SIZE", five));
  ASSERT_TRUE(apply());
  EXPECT_EQ(storedTexts(), "G: SIZE=5 OTHER=2 QM_VERIFIED=0 A: SIZE=5 OTHER=2 QM_VERIFIED=0 ");
}

// The added parameter goes into several models, and each must hold a separate object, distinct
// also from the one that the client passed.
TEST_F(EditorRequests, GiveEachModelAParameterOfItsOwn) {
  const auto added = text<Model>("NEW", "1");
  ASSERT_TRUE(editor->addParameter(NamedModel_L05(generic), added));
  // Comes after the request but before it is applied. The value must remain "1" in the stored
  // models.
  added->getValue()->getValue()->setString("2");
  ASSERT_TRUE(apply());
  const auto valueIn = [&](int model) {
    const auto set = storage->stored->get(model)->getParameters();
    return findParameterK01(set, "NEW")->getValue()->getValue();
  };
  // Changes model 0, which is G. Model 1 is A and must not follow.
  valueIn(0)->setString("3");
  EXPECT_STREQ(valueIn(1)->getString().c_str(), "1");
}

// With no value in the generic, there is no type to compare the new value with. The request for A
// must be accepted all the same and appear as a cell.
TEST_F(EditorRequests, MakeACellWhereTheGenericHasNoValue) {
  // The setter belongs to the implementing class, hence the cast. Casting to a reference throws if
  // the parameter has another class, so the test can't go on with a null pointer.
  dynamic_cast<ND_Parameter_K01_i&>(*findParameterK01(generic->getParameters(), "SIZE"))
      .setValue(nullptr);
  const auto path = xnew<xstringsequence>();
  path->append("A");
  ASSERT_TRUE(editor->assignParameter(NamedModel_L05(generic), path, "SIZE", five));
  ASSERT_TRUE(apply());
  const auto table = storage->stored->get(0)->getFamTable();
  xrchandle<ND_Value_K01> cell;
  ASSERT_TRUE(table->getTopParent()->getChildren()->get(0)->getCellValues()->get("SIZE", &cell));
  EXPECT_STREQ(cell->getValue()->getString().c_str(), "5");
}

// A K01 model is handled here as the J03 model that it extends. Copies made on the way must still
// be K01 models, or the designated items would be lost.
TEST(EditorStorage, KeepsTheDesignatedItemsOfAModel) {
  const auto items = xnew<ND_DesignateData_K01_i>(xnew<ND_DsgntItemArray>());
  const auto host = xnew<ND_Model_K01_i>();
  host->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("M", nullptr, "PRT", nullptr, 0));
  // The common name is there for stripBOMParameters: a model from which nothing is to be removed
  // comes back as the same object, and no copy would be tested.
  host->setParameters(
      setOf<ND_ParamSet_J03>(text<ND_Model_J03>("SIZE", "1"), text<ND_Model_J03>(kCommonName, "")));
  host->setDesignatedItems(items);
  const auto itemsOf = [](const xrchandle<ND_Model_J03>& model) {
    // A copy that is only a J03 model can't be narrowed, so the result is null and the comparisons
    // below fail.
    auto* const whole = xtryNarrow<ND_Model_K01>(model);
    return whole ? whole->getDesignatedItems() : nullptr;
  };
  const auto storage = xnew<StorageJ03>();
  storage->models["M.PRT"] = host;
  const auto editor = makeModelEditor(0);
  const auto value = text<ND_Model_J03>("", "5")->getValue()->getValue();
  ASSERT_TRUE(editor->assignParameter(NamedModel_J03(host), nullptr, "SIZE", value));
  ASSERT_TRUE(editor->applyAssignments(xrchandle<ND_Storage_J03>(storage)));
  EXPECT_EQ(texts(storage->stored->get(0)->getParameters()), "SIZE=5 ZOK_COMMON_NAME= ");
  // Compares the objects, not their contents: the copy shares the items with the original.
  EXPECT_EQ(itemsOf(storage->stored->get(0).model), items.get());
  EXPECT_EQ(itemsOf(stripBOMParameters<ND_Model_J03>(host)), items.get());
}

// Records the messages that a tracer gets.
struct Tracer : ndtracer {
  // Receives the messages for as long as the object lives. The destructor leaves no tracer behind,
  // so there must be only one at a time.
  Tracer() { ndSetTracer(this); }
  ~Tracer() override { ndSetTracer(nullptr); }
  void trace(int, const char* format, ...) override {
    // A message longer than 999 characters is cut, as vsnprintf keeps room for the final null.
    char line[1000];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    text += line;
  }
  void dumpObject(int, xobject*) override {}
  std::string text;
};

// A client that knows J03 models only edits L01 models through copies.
TEST(EditorStorage, ServesL01ModelsAsJ03Ones) {
  const auto host = xnew<ND_Model_L01_i>();
  host->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("M", nullptr, "PRT", nullptr, 0));
  host->setParameters(setOf<ND_ParamSet_J03>(text<ND_Model_L01>("SIZE", "1")));
  const auto sources = xnew<xtcsequence<NamedModel_L01>>();
  sources->append(NamedModel_L01(host, "PRT"));
  // Wraps a list of L01 models and hands them out as J03 ones. What the editor stores is read back
  // through getStoredModels.
  const auto storage = xnew<ND_Storage_J03_aux>(sources);

  const auto editor = makeModelEditor(0);
  const auto value = text<ND_Model_J03>("", "5")->getValue()->getValue();
  ASSERT_TRUE(editor->assignParameter(NamedModel_L01(host), nullptr, "SIZE", value));
  // Created only after the request, so that the text contains just the messages of
  // applyAssignments.
  Tracer tracer;
  ASSERT_TRUE(editor->applyAssignments(xrchandle<ND_Storage_J03>(storage)));
  const auto stored = storage->getStoredModels();
  ASSERT_EQ(stored->getarraysize(), 1);
  EXPECT_EQ(texts(stored->get(0)->getParameters()), "SIZE=5 ");
  EXPECT_EQ(texts(host->getParameters()), "SIZE=1 ");
  // The expected text starts right after the parenthesis and includes its line breaks and
  // indentation, so it must not be reformatted.
  EXPECT_EQ(tracer.text, R"(InstancePath = nil
valdict = nd_value_j03::SimpleValueDict_J03
{
  "SIZE" : nd_value_j03::SimpleValue_J03
  {
    discr : 4
    String : "5"
  }
}
newcells = nil
top_gen_name_id = 0
inst_name_id = -1 (top)
)");
}

// ---- Bill of material

template <class Model>
class BOM : public testing::Test {};
using BOMModels =
    testing::Types<ND_Model_J03, ND_Model_L01, ND_Model_L03, ND_Model_L05, ND_Model_P50>;
TYPED_TEST_SUITE(BOM, BOMModels);

// Takes the data for the bill of material out of a model and its components, and puts it back.
// KEPT stands in both places to show that other parameters survive.
TYPED_TEST(BOM, IsTakenOutAndPutBack) {
  using Model = TypeParam;
  using Set = typename decltype(xrchandle<Model>()->getParameters())::element_type;
  const auto host = xnew<typename Model::Data>();
  using List = typename decltype(host->getDependencies())::element_type;
  using Dependencies = typename decltype(xrchandle<List>()->getDependencies())::element_type;
  using Dependency = typename Dependencies::ElemType::element_type;
  const auto list = xnew<Dependencies>();
  int id = 0;
  // The two components differ only in the case of the subtype. Models with J03 parameters
  // recognise just "BULK", the later ones accept both spellings, and several expectations below
  // depend on this.
  for (const char* subType : {"BULK", "bulk"}) {
    const auto dependency = xnew<typename Dependency::Data>();
    using Component = typename decltype(dependency->getComponent())::element_type;
    const auto component = xnew<typename Component::Data>();
    // The type of the id tells the versions apart: older components have a number, later ones an
    // id object.
    if constexpr (std::is_same_v<decltype(component->getId()), xint>) {
      component->setId(id++);
    } else {
      component->setId(makeLumoIdMX(id++));
    }
    dependency->setComponent(component);
    dependency->setToModelDescriptor(
        xnew<ND_ModelDescriptor_J03_i>("BOLT", "FAMILY", "PRT", subType, 0));
    const auto set =
        setOf<Set>(text<Model>("KEPT", "k"), real<Model>(kReportQuantity, 2.5),
                   text<Model>(kBulkItemUnit, "kg"), text<Model>(kComponentCommonName, "bolt"));
    // A dependency can have both setters, as one of version L03 does, so the K01 one has to be
    // tried first.
    if constexpr (requires { dependency->setParameters_K01(set); }) {
      dependency->setParameters_K01(set);
    } else {
      dependency->setParameters(set);
    }
    list->append(dependency);
  }
  host->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("M", nullptr, "ASM", nullptr, 0));
  host->setParameters(setOf<Set>(text<Model>("KEPT", "k"), text<Model>(kCommonName, "model"),
                                 text<Model>(kBulkItemQuantityType, "mass")));
  host->setDependencies(xnew<typename List::Data>(list));

  const auto componentTexts = [](const xrchandle<Model>& model, int place) {
    const auto dependency = model->getDependencies()->getDependencies()->get(place);
    if constexpr (requires { dependency->getParameters_K01(); }) {
      return texts(dependency->getParameters_K01());
    } else {
      return texts(dependency->getParameters());
    }
  };
  const std::string all = "KEPT=k BOM_REPORT_QUANTITY=2.500000 ZOK_BULKITEM_COMP_UNIT=kg ";
  ndBOMContents contents;
  EXPECT_TRUE(extractBOMData<Model>(host, contents));
  std::string lost;
  // Each dictionary holds the name under which a value was found. The first entry is enough, since
  // both components use the same names.
  for (const auto& names : contents.components) lost += ndEntries(names)[0].second.c_str();
  EXPECT_EQ(lost, "BOM_REPORT_QUANTITYZOK_BULKITEM_COMP_UNITZOK_COMP_COMMON_NAME");
  ndBOMData data;
  const auto stripped = stripBOMParameters<Model>(host, &data);
  EXPECT_EQ(texts(stripped->getParameters()), "KEPT=k ");
  EXPECT_EQ(componentTexts(stripped, 0), "KEPT=k ");
  // With J03 parameters, "bulk" isn't recognised, so this component keeps its data and only one
  // quantity is collected instead of two.
  EXPECT_EQ(componentTexts(stripped, 1), ndHasJ03Parameters<Model> ? all : "KEPT=k ");
  EXPECT_EQ(data.quantityType, "mass");
  EXPECT_EQ(data.quantities->count(), ndHasJ03Parameters<Model> ? 1 : 2);
  // There is nothing left to remove, so the model itself comes back and not a copy.
  EXPECT_EQ(stripBOMParameters<Model>(stripped), stripped);

  // The factor with which applyBOMParameters leaves the lengths alone. Together with empty data it
  // has nothing to do, and the last check of this test expects the same object back.
  constexpr double unscaled = ndHasJ03Parameters<Model> ? 1 : 0;
  const auto names = xnew<xstringdictionary>();
  // The key is made from the descriptor of the component: name, generic and type.
  names->put("BOLT<FAMILY>.PRT", "bolt");
  const auto applied = applyBOMParameters<Model>(stripped, data, names, unscaled);
  EXPECT_EQ(texts(applied->getParameters()),
            ndHasJ03Parameters<Model>
                ? "KEPT=k ZOK_COMMON_NAME=model ZOK_BULKITEM_QUANTITY_TYPE=mass "
                : "KEPT=k ZOK_BULKITEM_QUANTITY_TYPE=mass ZOK_COMMON_NAME=model ");
  // One expectation fits both places: component 1 of a J03 model still has its data, the others
  // have got it back. The second check shows that `host` was not changed by the stripping.
  for (int place : {0, 1}) {
    EXPECT_EQ(componentTexts(applied, place), all + "ZOK_COMP_COMMON_NAME=bolt ");
    EXPECT_EQ(componentTexts(host, place), all + "ZOK_COMP_COMMON_NAME=bolt ");
  }
  EXPECT_EQ(applyBOMParameters<Model>(stripped, {}, nullptr, unscaled), stripped);
}

// SIZE: declared by the top instance, with a cell in A and in A1 below it. The common name: in all.
TYPED_TEST(BOM, IsReadFromAnyColumn) {
  using Model = TypeParam;
  using Set = typename decltype(xrchandle<Model>()->getParameters())::element_type;
  using Table = typename decltype(xrchandle<Model>()->getFamTable())::element_type;
  using Instance = typename decltype(xrchandle<Table>()->getTopParent())::element_type;
  const auto instance = [](const char* name) {
    const auto made = xnew<typename Instance::Data>();
    made->setName(name);
    for (const char* column : {"SIZE", kCommonName}) {
      // Instances whose name begins with A get cells for both columns, with their own name as the
      // value. G gets none.
      if (*name == 'A') addCellValue(*made, column, text<Model>("", name)->getValue());
    }
    return made;
  };
  const auto top = instance("G"), a = instance("A"), a1 = instance("A1");
  addChild(*a, xrchandle<Instance>(a1));
  addChild(*top, xrchandle<Instance>(a));
  const auto data = xnew<typename Model::Data>();
  data->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("G", nullptr, "PRT", nullptr, 0));
  data->setParameters(setOf<Set>(text<Model>("SIZE", "g"), text<Model>(kCommonName, "g")));
  data->setFamTable(xnew<typename Table::Data>(top));
  // The functions below deduce the version from the handle, so it must have the interface type and
  // not that of the implementing class.
  const xrchandle<Model> model = data;

  const auto cells = [&](const char* column) {
    std::string found;
    const auto values = collectFamTableCellValues(model, column);
    // Sorted by name, so that the expected texts don't depend on the order in the dictionary.
    std::map<std::string, std::string> sorted;
    for (const auto& [name, value] : ndEntries(values)) {
      sorted[name.c_str()] = value.isNull() ? "null" : value->getValue()->getString().c_str();
    }
    for (const auto& [name, value] : sorted) found += name + '=' + value + ' ';
    // "none" stands for a null dictionary, which differs from an empty one.
    return values.isNull() ? "none" : found;
  };
  EXPECT_EQ(cells("OTHER"), "none");
  EXPECT_EQ(cells("SIZE"), "A=A A1=A1 ");
  EXPECT_EQ(cells(kCommonName), "A=A A1=A1 ");
  addItem(*top, xnew<ND_Item_J03_i>("SIZE", 1, nullptr, 3));
  // Once the top instance declares SIZE, the result covers that instance and its direct child A,
  // but no longer A1 below it. G has no cell, hence null.
  EXPECT_EQ(cells("SIZE"), "A=A G=null ");
  const auto values = collectFamTableCellValues(model, "SIZE");
  // Fills the gap for G with the model's own parameter, "g". The model has no parameter OTHER, so
  // the second call fails.
  EXPECT_TRUE(addModelParameterValue(model, "SIZE", values));
  EXPECT_FALSE(addModelParameterValue(model, "OTHER", values));
  typename ndValueDictOf<Model>::ElemType value;
  ASSERT_TRUE(values->get("G", &value));
  EXPECT_EQ(value->getValue()->getString(), "g");
  // Two names come from the cells of A and A1, and the third is that of the generic.
  EXPECT_EQ(collectCommonNames(model)->count(), 3);
}

TYPED_TEST(BOM, PassesOverModelsWithoutADescriptor) {
  using Model = TypeParam;
  const xrchandle<Model> model = xnew<typename Model::Data>();
  ndBOMData data;
  EXPECT_EQ(stripBOMParameters(model, &data), model);
  // With empty data the function could return at once. A name gives it something to apply, and it
  // must cope with the null descriptor while doing so.
  data.commonNames->put("M", "name");
  EXPECT_TRUE(applyBOMParameters(model, data, nullptr, 1)->getDescriptor().isNull());
}

TEST(BOMDictionaries, HoldParametersByKey) {
  const auto reals = xnew<xrealdictionary>();
  // An empty dictionary gives null, not an empty result.
  EXPECT_TRUE(makeRealParameterDictJ03("Q", reals).isNull());
  reals->put("1", 2.5);
  const auto parameters = makeRealParameterDictJ03("Q", reals);
  parameters->put("2", text<ND_Model_J03>("U", "kg"));
  // A null entry must be passed over by both functions. Each of them also leaves out the
  // parameters of the other type, so each finds one value, and `names` collects two names in
  // total.
  parameters->put("3", nullptr);
  const auto names = xnew<xstringdictionary>();
  const auto numbers = splitRealParameters(parameters, names);
  const auto units = splitStringParameters(parameters, names);
  EXPECT_EQ(numbers->count(), 1);
  EXPECT_EQ(units->count(), 1);
  xstring name, unit;
  EXPECT_TRUE(names->get("1", &name) && units->get("2", &unit));
  EXPECT_EQ(name, "Q");
  EXPECT_EQ(unit, "kg");
  EXPECT_EQ(names->count(), 2);
}

TEST(BOMDictionaries, GoByComponent) {
  const auto host = xnew<ND_Model_L05_i>();
  const xrchandle<ND_Model_L05> model = host;
  const auto names = xnew<xstringdictionary>();
  names->put("bolt<std>.prt", "Bolt");
  // Without a set of dependencies the result is null. With an empty set, as a few lines below, it
  // is an empty dictionary.
  EXPECT_TRUE(getComponentParamSets(model).isNull());
  EXPECT_TRUE(makeComponentCommonNames(model, names).isNull());
  const auto list = xnew<ND_DependencySet_L05>();
  host->setDependencies(xnew<ND_ModelDependencies_L05_i>(list));
  EXPECT_EQ(getComponentParamSets(model)->count(), 0);
  EXPECT_EQ(makeComponentCommonNames(model, names)->count(), 0);
  const auto dependency = xnew<ND_Dependency_L05_i>();
  const auto component = xnew<ND_Component_L05_i>();
  component->setId(makeLumoIdMX(4));
  dependency->setComponent(component);
  dependency->setToModelDescriptor(xnew<ND_ModelDescriptor_J03_i>("bolt", "std", "prt", "", 0));
  dependency->setParameters_K01(setOf<ND_ParamSet_K01>(text<ND_Model_L05>("P", "1")));
  // The model already holds this list, so what is appended now becomes one of its dependencies.
  list->append(dependency);
  // Has neither a component nor a descriptor, so there is no key for it. It must be skipped
  // without harm to the other one.
  list->append(xnew<ND_Dependency_L05_i>());
  xrchandle<ND_ParamSet_K01> set;
  // The key is the text of the component's id, which makeLumoIdMX has made from 4.
  EXPECT_TRUE(getComponentParamSets(model)->get("TARN:4", &set));
  EXPECT_EQ(set, dependency->getParameters_K01());
  xrchandle<ND_Parameter_K01> name;
  EXPECT_TRUE(makeComponentCommonNames(model, names)->get("TARN:4", &name));
  EXPECT_EQ(name->getValue()->getValue()->getString(), "Bolt");
}

TEST(BOMTable, MayNotBeEndless) {
  const auto top = xnew<ND_Instance_L03_i>();
  top->setName("M");
  // Makes the top instance its own child, so a walk down the table would not end. The functions
  // must notice this and give up: two return the model as it is, and the editor refuses the
  // request.
  addChild(*top, top);
  const auto host = xnew<ND_Model_L05_i>();
  host->setFamTable(xnew<ND_FamilyTable_L03_i>(top));
  const xrchandle<ND_Model_L05> model = host;
  ndBOMData data;
  EXPECT_EQ(stripBOMParameters(model, &data), model);
  data.commonNames->put("M", "name");
  EXPECT_EQ(applyBOMParameters(model, data, nullptr, 1), model);
  // Completes the model, so that the request below isn't refused merely for want of a descriptor
  // or parameters.
  host->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("M", nullptr, "PRT", nullptr, 0));
  host->setParameters(setOf<ND_ParamSet_K01>(text<ND_Model_L05>("P", "1")));
  EXPECT_FALSE(makeModelEditor(0)->addParameter(NamedModel_L05(host), text<ND_Model_L05>("Q", "")));
  // Breaks the ring. Otherwise the instance and its list of children would keep each other alive
  // after the test.
  top->setChildren(nullptr);
}

// Stripping converts lengths to metres and applying converts them back. The factor 0.001 comes
// from the model's own parameter: 1000 becomes 1 and 500 becomes 0.5, and dividing by the factor
// restores both.
TEST(BOMScale, PassesThroughMetres) {
  const auto component = xnew<ND_Component_J03_i>();
  component->setId(1);
  component->setMatrix(xnew<ND_CompMatrix_i>(1, 0, 0, 0, 1, 0, 0, 0, 1, 500, 0, 0));
  const auto dependency = xnew<ND_Dependency_L01_i>();
  dependency->setToModelDescriptor(xnew<ND_ModelDescriptor_J03_i>("B", nullptr, "PRT", "BULK", 0));
  dependency->setComponent(component);
  dependency->setParameters(setOf<ND_ParamSet_J03>(makeRealParameterJ03(kReportQuantity, 2)));
  const auto list = xnew<ND_DependencySet_L01>();
  list->append(dependency);
  const auto host = xnew<ND_Model_L01_i>();
  host->setDescriptor(xnew<ND_ModelDescriptor_J03_i>("M", nullptr, "ASM", nullptr, 0));
  host->setBoundingBox(xnew<ND_BoundingBoxMatrix_i>(0, 0, 0, 1000, 0, 0));
  host->setParameters(setOf<ND_ParamSet_J03>(makeRealParameterJ03(kLengthToSI, 0.001)));
  host->setDependencies(xnew<ND_ModelDependencies_L01_i>(list));

  const auto textOf = [](const xrchandle<ND_Model_L01>& model) {
    const auto dependency = model->getDependencies()->getDependencies()->get(0);
    return std::to_string(model->getBoundingBox()->getB_10()) + ' ' +
           std::to_string(dependency->getComponent()->getMatrix()->getE_30()) + ' ' +
           texts(dependency->getParameters()) + texts(model->getParameters());
  };
  ndBOMData data;
  double factor;
  // Also sets `factor`, which has no value before. The caller must keep it, because the stripped
  // model no longer contains the parameter.
  const auto inMetres = stripBOMParameters<ND_Model_L01>(host, &data, &factor);
  EXPECT_EQ(factor, 0.001);
  EXPECT_EQ(textOf(inMetres), "1.000000 0.500000 ");
  // The quantity is back, but the parameter with the factor isn't, so the text ends after the
  // component's parameters.
  EXPECT_EQ(textOf(applyBOMParameters(inMetres, data, nullptr, factor)),
            "1000.000000 500.000000 BOM_REPORT_QUANTITY=2.000000 ");
}

}  // namespace
