// Family tables, the trees of a model's variants (instances): finding and filling instances, and
// converting tables between the versions J03 and L03.
//
// A path consists of the names of instances, beginning with a child of the top instance. An empty
// path means the top instance. Editing a table: neutral/model/edit/family_table.h.
#pragma once

#include <algorithm>
#include <unordered_map>

#include "neutral/model/elements.h"
#include "neutral/model/values.h"
#include "neutral/schema/models.h"

// ---- Finding: the first one, null when there is none

bool hasItemNamed(const xstring& name, const xrchandle<ND_ItemSeq_J03>& items);

// Returns the index of the first instance with this name, or -1.
template <class InstanceSeq>
int indexOfInstance(const xrchandle<InstanceSeq>& instances, const xstring& name) {
  const int count = xisobject(instances.get()) ? instances->getarraysize() : 0;
  for (int i = 0; i < count; i++) {
    const auto& instance = std::as_const(*instances)[i];
    if (xisobject(instance.get()) && instance->getName() == name) return i;
  }
  return -1;
}

// A path leads to an instance in a family table, the tree of a model's variants: it lists the names
// of the instances on the way, without the top one. Returns that instance, or null when it doesn't
// exist. `columns` receives the columns that the instance above it declares.
template <class FamilyTable>
auto findFamilyInstance(const xrchandle<FamilyTable>& table, const xrchandle<xstringsequence>& path,
                        xrchandle<ND_ItemSeq_J03>& columns) {
  auto instance = xisobject(table.get()) ? table->getTopParent() : nullptr;
  const int depth = xisobject(path.get()) ? path->getarraysize() : 0;
  for (int i = 0; i < depth && xisobject(instance.get()); i++) {
    columns = instance->getItems();
    const auto children = instance->getChildren();
    const int place = indexOfInstance(children, path->get(i));
    instance = place < 0 ? nullptr : children->get(place);
  }
  return xisobject(instance.get()) ? instance : nullptr;
}

template <class Instance>
bool isGeneric(Instance& instance) {
  const auto children = instance.getChildren();
  return xisobject(children.get()) && children->getarraysize() > 0;
}

// The depth and size of a part of a family table, the tree of a model's variants: an instance and
// everything below it. This part is endless when an instance is below itself. It also counts as
// endless when it is too large to go through. That is possible because an instance can be in
// several places, with everything below it.
struct ndExtent {
  static constexpr int kDeepest = 1000, kMost = 10'000'000;
  bool isEndless() const { return depth > kDeepest || count > kMost; }

  int depth = kDeepest + 1;
  int64_t count = 1;
};

// Returns the depth and the size of a part of a family table, the tree of a model's variants
// (instances): that of `instance` and everything below it. `known` keeps the results, so that an
// instance that occurs in several places is measured only once.
template <class Instance>
ndExtent extentOf(Instance& instance, std::unordered_map<const xobject*, ndExtent>& known,
                  int depth = 0) {
  const auto children = instance.getChildren();
  const int size = xisobject(children.get()) ? children->getarraysize() : 0;
  if (size == 0) return {1, 1};
  // Until the result is known, `known` contains an extent that counts as endless. If the instance
  // turns out to be below itself, this extent is found and returned.
  const auto [place, isNew] = known.try_emplace(&instance);
  if (!isNew || depth > ndExtent::kDeepest) return place->second;
  ndExtent extent{1, 1};
  for (int i = 0; i < size && !extent.isEndless(); i++) {
    const auto& child = std::as_const(*children)[i];
    if (!xisobject(child.get())) continue;
    const ndExtent below = extentOf(*child, known, depth + 1);
    extent.depth = std::max(extent.depth, below.depth + 1);
    extent.count += below.count;
  }
  return known[&instance] = extent;
}

// `x` is a family table, the tree of a model's variants, or an instance in it. Returns true when an
// instance is below itself, so that the tree is endless, or when the tree is too large to go
// through.
template <class X>
bool isEndless(const xrchandle<X>& x) {
  if (!xisobject(x.get())) return false;
  if constexpr (requires { x->getTopParent(); }) {
    return isEndless(x->getTopParent());
  } else {
    std::unordered_map<const xobject*, ndExtent> known;
    return extentOf(*x, known).isEndless();
  }
}

// Searches a part of a family table, the tree of a model's variants (instances): `instance` and all
// instances below it. Returns the topmost one that declares the column `name`, or null when there
// is none. If an instance is below itself, the search may never end; findInstanceByItemName checks
// that first.
template <class Instance>
xrchandle<Instance> ndDeclaringInstance(const xrchandle<Instance>& instance, const xstring& name) {
  if (hasItemNamed(name, instance->getItems())) return instance;
  for (const auto& child : ndElements(instance->getChildren())) {
    if (const auto found = ndDeclaringInstance(child, name); !found.isNull()) return found;
  }
  return nullptr;
}
// Searches a part of a family table, the tree of a model's variants (instances): `instance` and all
// instances below it. Returns the topmost one that declares the column `name`. Returns null when
// there is none or `instance` is null. Also returns null when an instance is below itself, so that
// the search would never end.
template <class Instance>
xrchandle<Instance> findInstanceByItemName(const xrchandle<Instance>& instance,
                                           const xstring& name) {
  if (!xisobject(instance.get()) || isEndless(instance)) return nullptr;
  return ndDeclaringInstance(instance, name);
}

// `values` are new values for the cells of one row in a family table, with the names of the columns
// as keys. Returns true when each has the same type as the cell that it replaces, if there is one.
// The values may be whole values with units or only their contents, such as a number or a text.
template <class Cells, class Dictionary>
bool fitCells(const xrchandle<Dictionary>& values, const xrchandle<Cells>& cells) {
  if (!xisobject(cells.get())) return true;
  const auto entries = ndEntries(values);
  return std::all_of(entries.begin(), entries.end(), [&](const auto& entry) {
    typename Cells::ElemType cell;
    return !cells->get(entry.first, &cell) || ndFits(entry.second, cell);
  });
}

// ---- Filling a data object: a collection that is missing is made

template <class Instance>
void addItem(Instance& instance, const xrchandle<ND_Item_J03>& item) {
  ndFillable(instance, &Instance::getItems, &Instance::setItems)->append(item);
}
template <class Instance>
void addCellComment(Instance& instance, const xstring& column, const xstring& comment) {
  ndFillable(instance, &Instance::getCellComments, &Instance::setCellComments)
      ->put(column, comment);
}
void addCellValue(ND_Instance_J03_i& instance, const xstring& column,
                  const xrchandle<ND_Value_J03>& value);
void addCellValue(ND_Instance_L03_i& instance, const xstring& column,
                  const xrchandle<ND_Value_K01>& value);
void addChild(ND_Instance_J03_i& instance, const xrchandle<ND_Instance_J03>& child);
void addChild(ND_Instance_L03_i& instance, const xrchandle<ND_Instance_L03>& child);

// ---- Copies and the other version

// Copies an instance without its children and its increments (its own model and system parameters).
// The copy shares the cells, comments and columns. `verifyStatus` is the host's code for whether
// the instance was verified; 128 keeps the old one.
xrchandle<ND_Instance_L03_i> copyInstance(const xrchandle<ND_Instance_L03>& instance,
                                          uint8_t verifyStatus);

// Convert an instance with everything below it from version J03 to version L03 or back. They return
// null when an instance is below itself. The conversion to L03 drops empty comments; the conversion
// to J03 drops comments, units and increments (an instance's own model and system parameters).
xrchandle<ND_Instance_L03> convertInstanceJ03ToL03(const xrchandle<ND_Instance_J03>& instance);
xrchandle<ND_Instance_J03> convertInstanceL03ToJ03(const xrchandle<ND_Instance_L03>& instance);
// Convert a family table from version J03 to version L03 or back. They return null when the table
// has no top instance, or when an instance is below itself.
xrchandle<ND_FamilyTable_L03> convertFamilyTableJ03ToL03(
    const xrchandle<ND_FamilyTable_J03>& table);
xrchandle<ND_FamilyTable_J03> convertFamilyTableL03ToJ03(
    const xrchandle<ND_FamilyTable_L03>& table);
