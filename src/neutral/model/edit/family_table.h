// Editing family tables, through a model, a table or an instance (see access.h).
//
// A path names instances as in neutral/model/family_table.h. Changing one instance copies those on its
// path only; columns and renamings go through the whole table, and refuse an endless one.
#pragma once

#include "neutral/model/edit/access.h"
#include "neutral/model/family_table.h"
#include "neutral/model/parameters.h"
#include "neutral/model/values.h"

// The copy of the instance at the path, and the columns that the one above it declares.
template <class X>
auto instanceAt(X& x, const xrchandle<xstringsequence>& path, xrchandle<ND_ItemSeq_J03>& columns) {
  auto instance = topInstanceOf(x);
  const int depth = xisobject(path.get()) ? path->getarraysize() : 0;
  for (int i = 0; i < depth && !instance.isNull(); i++) {
    columns = instance->getItems();
    const int place = indexOfInstance(instance->getChildren(), path->get(i));
    const auto child = place < 0 ? nullptr : instance->Children->get(place);
    instance = child.isNull() ? nullptr : child->getModified();
  }
  return instance;
}

template <class Instance, class Edit>
void editInstancesFrom(const Instance& instance, const Edit& edit) {
  if (instance.isNull()) return;
  edit(*instance);
  for (const auto& child : ndElements(instance->Children)) {
    editInstancesFrom(child->getModified(), edit);
  }
}

// Calls `edit` for the copies of all instances. False when there are none or they are endless.
template <class X, class Edit>
bool editInstances(X& x, const Edit& edit) {
  const auto top = topInstanceOf(x);
  if (top.isNull() || isEndless(top)) return false;
  editInstancesFrom(top, edit);
  return true;
}

// A new top instance for a table.
template <class Table, class Instance>
bool setTopParent(Table& x, const xrchandle<Instance>& top) {
  const auto table = modified(x);
  if (table.isNull()) return false;
  table->TopParent = xnew<typename decltype(table->TopParent)::element_type>(top);
  return true;
}

// ---- Cells

// Changes the cells that are there, removes those whose new value is null, and adds those that
// `columns` has.
template <class Instance, class ValueDict>
void mergeCellValues(Instance& instance, const xrchandle<ValueDict>& values,
                     const xrchandle<ND_ItemSeq_J03>& columns) {
  for (const auto& [column, value] : ndEntries(values)) {
    if (!xisobject(value.get())) {
      instance.CellValues->remove(column);
    } else if (instance.CellValues->get(column, nullptr) || hasItemNamed(column, columns)) {
      instance.CellValues->put(column, xnew<ndOverlayIn<decltype(instance.CellValues)>>(value));
    }
  }
}

// The top instance has no columns above it, so only cells that are there change. False, and nothing changes,
// when a value isn't of the kind of its cell: a text never takes the place of a number.
template <class X, class ValueDict>
bool setCellValues(X& x, const xrchandle<xstringsequence>& path,
                   const xrchandle<ValueDict>& values) {
  xrchandle<ND_ItemSeq_J03> columns;
  const auto instance = instanceAt(x, path, columns);
  if (instance.isNull() || !fitCells(values, instance->CellValues->getCurrent())) return false;
  mergeCellValues(*instance, values, columns);
  return true;
}

template <class X, class Value>
bool setCellValue(X& x, const xrchandle<xstringsequence>& path, const xstring& column,
                  const xrchandle<Value>& value) {
  using ValueDict = std::conditional_t<std::is_base_of_v<ND_Value_K01, Value>, ND_ValueDict_K01,
                                       ND_ValueDict_J03>;
  const auto values = xnew<ValueDict>();
  values->put(column, value);
  return setCellValues(x, path, values);
}

// Gives the cells that are there new contents; they keep their kinds, tolerances and units. Null removes a
// cell. True when one changed.
template <class X>
bool assignCellValuesAtPath(X& x, const xrchandle<xstringsequence>& path,
                            const xrchandle<ND_SimpleValueDict_J03>& values) {
  xrchandle<ND_ItemSeq_J03> columns;
  const auto instance = instanceAt(x, path, columns);
  if (instance.isNull() || !fitCells(values, instance->CellValues->getCurrent())) return false;
  bool isChanged = false;
  for (const auto& [column, value] : ndEntries(values)) {
    using Cell = ndOverlayIn<decltype(instance->CellValues)>;
    xrchandle<Cell> cell;
    if (!xisobject(value.get())) {
      instance->CellValues->remove(column);
    } else if (instance->CellValues->get(column, &cell)) {
      if (cell.isNull()) {
        cell = xnew<Cell>(xnew<typename Cell::Data>());
        instance->CellValues->put(column, cell);
      }
      cell->setValue(value);
      isChanged = true;
    }
  }
  return isChanged;
}

// L03 and later: gives real cells the units of the values, and leaves their numbers.
template <class X>
bool assignCellUnits(X& x, const xrchandle<xstringsequence>& path,
                     const xrchandle<ND_ValueDict_K01>& values) {
  xrchandle<ND_ItemSeq_J03> columns;
  const auto instance = instanceAt(x, path, columns);
  if (instance.isNull() || !xisobject(values.get())) return false;
  for (const auto& [column, value] : ndEntries(values)) {
    xrchandle<ND_Value_K01_m> cell;
    if (ndSimpleValue(value, ND_REAL).isNull() || !xisobject(value->getunit().get()) ||
        !instance->CellValues->get(column, &cell) || cell.isNull()) {
      continue;
    }
    cell->getModified()->setunit(value->getunit());
  }
  return true;
}

// Marks the instance at the path as changed since it was verified.
template <class X>
bool setVerifyStatusAtPath(X& x, const xrchandle<xstringsequence>& path) {
  constexpr xint kEdited = 3;
  xrchandle<ND_ItemSeq_J03> columns;
  const auto instance = instanceAt(x, path, columns);
  if (instance.isNull()) return false;
  instance->VerifyStatus = kEdited;
  return true;
}

// ---- Columns

template <class Instance, class ValueDict>
void insertItemBelow(Instance& instance, const xrchandle<ND_Item_J03>& item,
                     const xrchandle<ValueDict>& values, bool isDeclared) {
  typename ValueDict::ElemType value;
  if (!instance.Name.IsNull() && values->get(instance.Name, &value)) {
    if (xisobject(value.get())) {
      instance.CellValues->put(item->getName(),
                               xnew<ndOverlayIn<decltype(instance.CellValues)>>(value));
    }
    if (!isDeclared && instance.Children->getarraysize() > 0) {
      instance.Items->append(xnew<ND_Item_J03_m>(item));
      isDeclared = isNotCommonNameParameter(item->getName());
    }
  }
  for (const auto& child : ndElements(instance.Children)) {
    insertItemBelow(*child->getModified(), item, values, isDeclared);
  }
}

// Adds a column with the cells that `values` has for the names of instances. The topmost generic with an
// entry declares it; the common name is declared by all generics that have one.
template <class X, class ValueDict>
bool insertFamilyItem(X& x, const xrchandle<ND_Item_J03>& item,
                      const xrchandle<ValueDict>& values) {
  const auto top = topInstanceOf(x);
  if (top.isNull() || isEndless(top) || !xisobject(item.get()) || !xisobject(values.get())) {
    return false;
  }
  insertItemBelow(*top, item, values, false);
  return true;
}

// With all cells, in all instances.
template <class X>
bool removeColumn(X& x, const xstring& name) {
  return editInstances(x, [&](auto& instance) {
    const auto shown = instance.Items->getCurrent();
    for (int i = shown->getarraysize() - 1; i >= 0; i--) {
      const auto item = shown->get(i);
      if (xisobject(item.get()) && item->getName() == name) instance.Items->removeRange(i, i + 1);
    }
    instance.CellValues->remove(name);
  });
}

// ---- Names

// From old names to new ones, each instance once.
template <class X>
bool renameInstances(X& x, const xrchandle<xstringdictionary>& names) {
  if (!xisobject(names.get())) return false;
  bool isChanged = false;
  editInstances(x, [&](auto& instance) {
    isChanged |= !instance.Name.IsNull() && names->get(instance.Name, &instance.Name);
  });
  return isChanged;
}

template <class X>
bool renameInstance(X& x, const xstring& oldName, const xstring& newName) {
  const auto names = xnew<xstringdictionary>();
  names->put(oldName, newName);
  return renameInstances(x, names);
}
