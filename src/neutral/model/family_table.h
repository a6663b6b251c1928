// Family tables: finding instances, filling new ones, and tables in the other version.
//
// A path names instances from the children of the top one down; without a name it means the top one.
// Editing a table: neutral/model/edit/family_table.h.
#pragma once

#include <algorithm>
#include <unordered_map>

#include "neutral/model/elements.h"
#include "neutral/model/values.h"
#include "neutral/schema/models.h"

// ---- Finding: the first one, null when there is none

bool hasItemNamed(const xstring& name, const xrchandle<ND_ItemSeq_J03>& items);

// The place of a child, -1 when there is none of that name.
template <class InstanceSeq>
int indexOfInstance(const xrchandle<InstanceSeq>& instances, const xstring& name) {
  const int count = xisobject(instances.get()) ? instances->getarraysize() : 0;
  for (int i = 0; i < count; i++) {
    const auto& instance = std::as_const(*instances)[i];
    if (xisobject(instance.get()) && instance->getName() == name) return i;
  }
  return -1;
}

// `columns` gets those that the last instance above the wanted one declares.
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

// What lies below an instance, itself included. It is endless when one of them lies below itself, and
// counts as endless when nobody could go through it all: generics that are shared can make it that big.
struct ndExtent {
  static constexpr int kDeepest = 1000, kMost = 10'000'000;
  bool isEndless() const { return depth > kDeepest || count > kMost; }

  int depth = kDeepest + 1;
  int64_t count = 1;
};

// Generics that are shared are measured once.
template <class Instance>
ndExtent extentOf(Instance& instance, std::unordered_map<const xobject*, ndExtent>& known,
                  int depth = 0) {
  const auto children = instance.getChildren();
  const int size = xisobject(children.get()) ? children->getarraysize() : 0;
  if (size == 0) return {1, 1};
  const auto [place, isNew] = known.try_emplace(&instance);  // endless, in case it is met below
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

// Whether a table, or what lies below an instance, is endless (ndExtent).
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

// The topmost one that declares the column `name`, from `instance` down, which isn't endless.
template <class Instance>
xrchandle<Instance> ndDeclaringInstance(const xrchandle<Instance>& instance, const xstring& name) {
  if (hasItemNamed(name, instance->getItems())) return instance;
  for (const auto& child : ndElements(instance->getChildren())) {
    if (const auto found = ndDeclaringInstance(child, name); !found.isNull()) return found;
  }
  return nullptr;
}
// The same for any instance; null for endless ones, too.
template <class Instance>
xrchandle<Instance> findInstanceByItemName(const xrchandle<Instance>& instance,
                                           const xstring& name) {
  if (!xisobject(instance.get()) || isEndless(instance)) return nullptr;
  return ndDeclaringInstance(instance, name);
}

// Whether all values, which may be simple ones, can take the places of the cells that are there.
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

// Shares the cells, comments and columns, without children and increments. The status 128 keeps the
// old one.
xrchandle<ND_Instance_L03_i> copyInstance(const xrchandle<ND_Instance_L03>& instance,
                                          uint8_t verifyStatus);

// With all descendants; null when they are endless. Empty comments are dropped on the way up; comments,
// units and increments on the way down.
xrchandle<ND_Instance_L03> convertInstanceJ03ToL03(const xrchandle<ND_Instance_J03>& instance);
xrchandle<ND_Instance_J03> convertInstanceL03ToJ03(const xrchandle<ND_Instance_L03>& instance);
// Null without a top instance, too.
xrchandle<ND_FamilyTable_L03> convertFamilyTableJ03ToL03(
    const xrchandle<ND_FamilyTable_J03>& table);
xrchandle<ND_FamilyTable_J03> convertFamilyTableL03ToJ03(
    const xrchandle<ND_FamilyTable_L03>& table);
