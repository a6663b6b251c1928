// Random edits of family tables, after which each instance's model says what the table says.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "neutral/model/edit/editor.h"
#include "neutral/model/models.h"

namespace {

// Builds random trees of instances, edits them through the editor and checks that two views of
// each value agree: the parameter in an instance's own model and the value that the family table
// gives that instance. Family keeps the paths of the tree, and Storage keeps the models in a map.
// The constructor makes both views equal, edit changes the models by way of Storage, and values
// prints either view for the comparison.
constexpr const char* kColumns[] = {"SIZE", "COLOR"};

struct Storage : ND_Storage_L05 {
  NamedModels_L05 retrieveModelsL05(xrchandle<xstringsequence> keys) override {
    const auto found = xnew<xtcsequence<NamedModel_L05>>();
    // The key goes back as the entry's name, because storeModels uses that name as the map key. A
    // key that the map lacks is added to it with an empty handle.
    for (const xstring& key : keys->copyElements()) found->append({models[key.c_str()], key});
    return found;
  }
  bool storeModels(NamedModels_L05 changed) override {
    for (const auto& model : changed->copyElements()) models[model.name.c_str()] = model.model;
    return true;
  }

  std::map<std::string, xrchandle<ND_Model_L05>> models;
};

// Only the last name counts, so names must be unique in the whole tree: the path A, C gives
// C<G>.PRT. The result must equal the key by which the editor asks for the model.
std::string keyOf(const xrchandle<xstringsequence>& path) {
  const int last = path->getarraysize() - 1;
  return last < 0 ? "G.PRT" : std::string(path->get(last).c_str()) + "<G>.PRT";
}

// The model G with instances at random places in its family table. Any instance may have cells,
// instances below it, and columns that it declares for them.
class Family {
 public:
  explicit Family(int seed) : random_(seed) {
    std::vector<xrchandle<ND_Instance_L03_i>> instances;
    for (const char* name : {"G", "A", "B", "C", "D", "E", "F"}) {
      const auto instance = xnew<ND_Instance_L03_i>();
      const auto path = xnew<xstringsequence>();
      instance->setName(name);
      const bool isTop = instances.empty();
      if (!isTop) {
        // Picks among the instances made so far, so none can get below itself and the path above
        // is already complete: for C below A, the path A is extended to A, C.
        const size_t above = pick(instances.size());
        addChild(*instances[above], xrchandle<ND_Instance_L03>(instance));
        path->insertSequence(0, *paths_[above]);
        path->append(name);
      }
      for (const char* column : kColumns) {
        if (isTop || pick(4) == 0) addItem(*instance, xnew<ND_Item_J03_i>(column, 1, nullptr, 3));
        if (!isTop && pick(2) == 0) addCellValue(*instance, column, newText(column)->getValue());
      }
      instances.push_back(instance);
      paths_.push_back(path);
    }
    // G must come first, because inTable reads its table and parameters from the storage to work
    // out the values of the others.
    for (const auto& path : paths_) {
      const auto model = xnew<ND_Model_L05_i>();
      const bool isTop = path == paths_[0];
      // The subtraction gives the index only because path is a reference into paths_, which runs
      // parallel to instances.
      const xstring name = instances[&path - paths_.data()]->getName();
      model->setDescriptor(
          xnew<ND_ModelDescriptor_J03_i>(name, isTop ? nullptr : "G", "PRT", nullptr, 0));
      if (isTop) model->setFamTable(xnew<ND_FamilyTable_L03_i>(instances[0]));
      storage_->models[keyOf(path)] = model;
      const auto parameters = xnew<ND_ParamArray_K01>();
      for (const char* column : kColumns) {
        parameters->append(isTop ? newText(column)
                                 : makeStringParameterK01(column, inTable(path, column).c_str()));
      }
      model->setParameters(xnew<ND_ParamSet_K01_i>(parameters));
    }
  }

  // Applies up to four changes together. Some let an instance inherit its value.
  void edit() {
    // Each call needs a new editor, since records remain after they are applied.
    const auto editor = makeModelEditor(0);
    const NamedModel_L05 generic(storage_->models["G.PRT"]);
    for (size_t left = 1 + pick(4); left > 0; left--) {
      const auto path = paths_[pick(paths_.size())];
      const char* const column = kColumns[pick(2)];
      // G is excluded because it has no instance above it.
      const bool inherits = path != paths_[0] && pick(3) == 0;
      const auto value = inherits ? nullptr : newText(column)->getValue()->getValue();
      editor->assignParameter(generic, path, column, value);
    }
    editor->applyAssignments(xrchandle<ND_Storage_L05>(storage_));
  }

  // Returns the values that the instances' models have, or those that the family table gives them.
  std::string values(bool fromTable) const {
    std::string all;
    for (const auto& path : paths_) {
      for (const char* column : kColumns) {
        all += keyOf(path) + ' ' + column + '=' +
               (fromTable ? inTable(path, column) : inModel(path, column)) + '\n';
      }
    }
    return all;
  }

 private:
  size_t pick(size_t count) { return random_() % count; }
  // The number only grows, so a text left over from an earlier edit can't pass for the new one.
  xrchandle<ND_Parameter_K01> newText(const char* name) {
    return makeStringParameterK01(name, std::to_string(++last_).c_str());
  }

  std::string inModel(const xrchandle<xstringsequence>& path, const char* parameter) const {
    const auto set = storage_->models.at(keyOf(path))->getParameters();
    return findParameterK01(set, parameter)->getValue()->getValue()->getString().c_str();
  }
  // An instance without a cell has that of the nearest instance above it, or else the value of G.
  std::string inTable(const xrchandle<xstringsequence>& path, const char* column) const {
    auto instance = storage_->models.at("G.PRT")->getFamTable()->getTopParent();
    // Each cell on the way down replaces this value: with 1 in G, a cell 5 in A and no cell in C
    // below A, C gets 5.
    std::string value = inModel(paths_[0], column);
    for (const xstring& name : path->copyElements()) {
      instance = instance->getChildren()->get(indexOfInstance(instance->getChildren(), name));
      const auto cells = instance->getCellValues();
      xrchandle<ND_Value_K01> cell;
      if (xisobject(cells.get()) && cells->get(column, &cell)) {
        value = cell->getValue()->getString().c_str();
      }
    }
    return value;
  }

  // The same seed repeats the same tree and edits, so the reported seed and round are enough to
  // replay a mismatch.
  std::minstd_rand random_;
  int last_ = 0;
  std::vector<xrchandle<xstringsequence>> paths_;  // to each instance, first the top one
  const xrchandle<Storage> storage_ = xnew<Storage>();
};

TEST(FamilyTable, SaysWhatTheModelsOfItsInstancesSay) {
  for (int seed = 1; seed <= 200; seed++) {
    Family family(seed);
    for (int round = 1; round <= 5; round++) {
      family.edit();
      ASSERT_EQ(family.values(false), family.values(true))
          << "seed " << seed << ", round " << round;
    }
  }
}

}  // namespace
