// Family tables: finding and filling instances, and converting tables to the other version.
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

// Returns the index of the first child with this name, or -1.
template <class InstanceSeq>
int indexOfInstance(const xrchandle<InstanceSeq>& instances, const xstring& name) {
  const int count = xisobject(instances.get()) ? instances->getarraysize() : 0;
  for (int i = 0; i < count; i++) {
    const auto& instance = std::as_const(*instances)[i];
    if (xisobject(instance.get()) && instance->getName() == name) return i;
  }
  return -1;
}

// Returns the instance with this path, or null. `columns` becomes the columns that the last
// instance above it declares.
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

// The size of the tree that consists of an instance and everything below it. The tree is endless
// when an instance is below itself. It also counts as endless when it is too large to go through,
// which is possible because generics can be shared.
struct ndExtent {
  static constexpr int kDeepest = 1000, kMost = 10'000'000;
  bool isEndless() const { return depth > kDeepest || count > kMost; }

  int depth = kDeepest + 1;
  int64_t count = 1;
};

// Measures the tree of an instance. `known` keeps the results, so that shared generics are measured
// only once.
template <class Instance>
ndExtent extentOf(Instance& instance, std::unordered_map<const xobject*, ndExtent>& known,
                  int depth = 0) {
  const auto children = instance.getChildren();
  const int size = xisobject(children.get()) ? children->getarraysize() : 0;
  if (size == 0) return {1, 1};
  // If the instance is below itself, it finds this entry, which means endless.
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

// Whether a table, or the tree of an instance, is endless (ndExtent).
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

// Returns the topmost instance that declares the column `name`, from `instance` down, or null. The
// tree of `instance` must not be endless.
template <class Instance>
xrchandle<Instance> ndDeclaringInstance(const xrchandle<Instance>& instance, const xstring& name) {
  if (hasItemNamed(name, instance->getItems())) return instance;
  for (const auto& child : ndElements(instance->getChildren())) {
    if (const auto found = ndDeclaringInstance(child, name); !found.isNull()) return found;
  }
  return nullptr;
}
// Does the work of ndDeclaringInstance for any instance. Returns null when the tree is endless,
// too.
template <class Instance>
xrchandle<Instance> findInstanceByItemName(const xrchandle<Instance>& instance,
                                           const xstring& name) {
  if (!xisobject(instance.get()) || isEndless(instance)) return nullptr;
  return ndDeclaringInstance(instance, name);
}

// Whether every value fits the existing cell with the same key (ndFits). The values may be simple
// ones.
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

// Copies an instance without its children and increments. The copy shares the cells, comments and
// columns. A `verifyStatus` of 128 keeps the old status.
xrchandle<ND_Instance_L03_i> copyInstance(const xrchandle<ND_Instance_L03>& instance,
                                          uint8_t verifyStatus);

// Convert an instance with all its descendants. Null when its tree is endless. The conversion to
// L03 drops empty comments; the conversion to J03 drops comments, units and increments.
xrchandle<ND_Instance_L03> convertInstanceJ03ToL03(const xrchandle<ND_Instance_J03>& instance);
xrchandle<ND_Instance_J03> convertInstanceL03ToJ03(const xrchandle<ND_Instance_L03>& instance);
// Return null also when the table has no top instance.
xrchandle<ND_FamilyTable_L03> convertFamilyTableJ03ToL03(
    const xrchandle<ND_FamilyTable_J03>& table);
xrchandle<ND_FamilyTable_J03> convertFamilyTableL03ToJ03(
    const xrchandle<ND_FamilyTable_L03>& table);
