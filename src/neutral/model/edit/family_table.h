// Edits family tables, the trees of a model's variants (instances), through a model, a table or an
// instance (see access.h).
//
// Paths are as in neutral/model/family_table.h. Changing one instance copies only the instances on
// its path. Columns and renamings may concern the whole table: they copy all instances that have
// children (generics) and those that change. They refuse an endless table, in which an instance is
// below itself.
#pragma once

#include "neutral/model/edit/access.h"
#include "neutral/model/family_table.h"
#include "neutral/model/parameters.h"
#include "neutral/model/values.h"

// Returns the index of the first element with this name in an editable list, or -1.
template <class View>
int indexOfNamed(View& view, const xstring& name) {
  int found = -1;
  const auto shown = view.getCurrent();
  view.visitNamed(name, [&](int place) {
    const auto element = shown->get(place);
    if (!xisobject(element.get()) || !(element->getName() == name)) return false;
    found = place;
    return true;
  });
  return found;
}

using ndColumns = xtcseq_m<ND_ItemSeq_J03>;

// A path leads to an instance in a family table, the tree of a model's variants: it lists the names
// of the instances on the way, without the top one. Returns an editable copy of that instance, or
// null when it doesn't exist. `columns` receives the columns that the instance above it declares.
template <class X>
auto instanceAt(X& x, const xrchandle<xstringsequence>& path, xrchandle<ndColumns>& columns) {
  auto instance = topInstanceOf(x);
  const int depth = xisobject(path.get()) ? path->getarraysize() : 0;
  for (int i = 0; i < depth && !instance.isNull(); i++) {
    columns = instance->Items;
    const int place = indexOfNamed(*instance->Children, path->get(i));
    instance = place < 0 ? nullptr : instance->Children->get(place)->getModified();
  }
  return instance;
}

// Returns true when the tree of instances (variants of a model) below an edited one is endless,
// which happens when an instance is below itself. Only reads the instances, so none is copied for
// editing.
template <class Instance>
bool isEndlessCopy(Instance& instance, int depth = ndExtent::kDeepest) {
  if (depth == 0) return true;
  const auto shown = instance.Children->getCurrent();
  return instance.Children->visitNamed(ndFilledList, [&](int place) {
    const auto child = shown->get(place);
    if (!xisobject(child.get()) || !isGeneric(*child)) return false;
    const auto overlay = instance.Children->get(place);
    return overlay->isModified() ? isEndlessCopy(*overlay->getModified(), depth - 1)
                                 : isEndless(child);
  });
}

// Calls `edit(instance, above)` for an instance, then for all generics (instances with children)
// below it, and for other instances for which `concerns` returns true. `above` is what the call for
// the instance's parent has returned. Only instances with one of `names` are visited, so `names`
// must contain the names that `concerns` accepts and also the special name ndFilledList, which
// stands for all generics; an empty name stands for everything.
template <class Instance, class Concerns, class Edit>
void editInstancesFrom(Instance& instance, const std::vector<xstring>& names,
                       const Concerns& concerns, const Edit& edit, bool above = false) {
  above = edit(instance, above);
  const auto shown = instance.Children->getCurrent();
  instance.Children->visitNamed(names, [&](int place) {
    const auto child = shown->get(place);
    if (xisobject(child.get()) && (isGeneric(*child) || concerns(*child))) {
      editInstancesFrom(*instance.Children->get(place)->getModified(), names, concerns, edit,
                        above);
    }
    return false;
  });
}

// A family table is a tree of instances, the variants of a model. Calls `edit` for the top
// instance, for all others that have instances below them, and for those whose name is a key of
// `byName`, from the top down. Returns false when there is no table, or when the tree is endless
// because an instance is below itself.
template <class X, class Names, class Edit>
bool editNamedInstances(X& x, const xrchandle<Names>& byName, const Edit& edit) {
  const auto top = topInstanceOf(x);
  if (top.isNull() || !xisobject(byName.get()) || isEndlessCopy(*top)) return false;
  std::vector<xstring> names = ndNamesIn(*byName);
  names.push_back(ndFilledList);
  const auto hasName = [&](auto& instance) {
    const xstring name = instance.getName();
    return !name.IsNull() && byName->get(name, nullptr);
  };
  editInstancesFrom(*top, names, hasName, edit);
  return true;
}

// Replaces the top instance of a family table, which is a tree of a model's variants. All other
// instances are below this one.
template <class Table, class Instance>
bool setTopParent(Table& x, const xrchandle<Instance>& top) {
  const auto table = modified(x);
  if (table.isNull()) return false;
  table->TopParent = xnew<typename decltype(table->TopParent)::element_type>(top);
  return true;
}

// ---- Cells

// Changes the cells of one instance (a variant of the model) in a family table. The keys of
// `values` are the names of the cells' columns. A null value removes the cell. A cell that doesn't
// exist is added if `columns` has its column.
template <class Instance, class ValueDict>
void mergeCellValues(Instance& instance, const xrchandle<ValueDict>& values,
                     const xrchandle<ndColumns>& columns) {
  const auto isColumn = [&](const xstring& name) {
    return !columns.isNull() && indexOfNamed(*columns, name) >= 0;
  };
  for (const auto& [column, value] : ndEntries(values)) {
    if (!xisobject(value.get())) {
      instance.CellValues->remove(column);
    } else if (instance.CellValues->get(column, nullptr) || isColumn(column)) {
      instance.CellValues->put(column, xnew<ndOverlayIn<decltype(instance.CellValues)>>(value));
    }
  }
}

// Changes the cells of one instance (a variant of the model) in a family table. `path` has the
// names of the instances that lead to it from the top one. The top instance has no columns above
// it, so only its existing cells change. Returns false and changes nothing when a value and its
// cell have different types: a text never replaces a number.
template <class X, class ValueDict>
bool setCellValues(X& x, const xrchandle<xstringsequence>& path,
                   const xrchandle<ValueDict>& values) {
  xrchandle<ndColumns> columns;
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

// Assigns new values to existing cells of one instance (a variant of the model) in the family
// table. `path` leads to the instance; the keys of `values` are the columns' names. The cells keep
// their types, tolerances and units. A null value removes the cell. Returns true when a cell has
// got a new value.
template <class X>
bool assignCellValuesAtPath(X& x, const xrchandle<xstringsequence>& path,
                            const xrchandle<ND_SimpleValueDict_J03>& values) {
  xrchandle<ndColumns> columns;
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

// Changes the units of cells in a family table. `path` leads to the instance (a variant of the
// model) to which the cells belong. The keys of `values` are names of columns; the cell in such a
// column gets the unit of the value under that key. The numbers in the cells stay unchanged. Values
// that aren't real numbers or have no unit are ignored. Returns false when `path` leads to no
// instance or `values` is null. For models of version L03 and later.
template <class X>
bool assignCellUnits(X& x, const xrchandle<xstringsequence>& path,
                     const xrchandle<ND_ValueDict_K01>& values) {
  xrchandle<ndColumns> columns;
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

// Marks one instance (a variant of the model) in a family table as changed since the host last
// verified it. `path` has the names of the instances that lead to it from the top one.
template <class X>
bool setVerifyStatusAtPath(X& x, const xrchandle<xstringsequence>& path) {
  constexpr xint kEdited = 3;
  xrchandle<ndColumns> columns;
  const auto instance = instanceAt(x, path, columns);
  if (instance.isNull()) return false;
  instance->VerifyStatus = kEdited;
  return true;
}

// ---- Columns

// Adds a column to the family table. `values` has the new cells, by the names of their instances.
// The column is declared by the topmost generic (instance with children) in `values`; the column
// with the common name is declared by all generics in `values`.
template <class X, class ValueDict>
bool insertFamilyItem(X& x, const xrchandle<ND_Item_J03>& item,
                      const xrchandle<ValueDict>& values) {
  if (!xisobject(item.get())) return false;
  return editNamedInstances(x, values, [&](auto& instance, bool isDeclared) {
    const xstring name = instance.getName();
    typename ValueDict::ElemType value;
    if (name.IsNull() || !values->get(name, &value)) return isDeclared;
    if (xisobject(value.get())) {
      instance.CellValues->put(item->getName(),
                               xnew<ndOverlayIn<decltype(instance.CellValues)>>(value));
    }
    if (isDeclared || !isGeneric(instance)) return isDeclared;
    instance.Items->append(xnew<ND_Item_J03_m>(item));
    return isNotCommonNameParameter(item->getName());
  });
}

// Removes a column and all its cells from the family table.
template <class X>
bool removeColumn(X& x, const xstring& name) {
  const auto top = topInstanceOf(x);
  if (top.isNull() || isEndlessCopy(*top)) return false;
  const auto hasColumn = [&](auto& instance) {
    const auto cells = instance.getCellValues();
    return (xisobject(cells.get()) && cells->get(name, nullptr)) ||
           hasItemNamed(name, instance.getItems());
  };
  editInstancesFrom(*top, {""}, hasColumn, [&](auto& instance, bool) {
    for (int i; (i = indexOfNamed(*instance.Items, name)) >= 0;) {
      instance.Items->removeRange(i, i + 1);
    }
    return instance.CellValues->remove(name);
  });
  return true;
}

// ---- Names

// Renames instances in a family table. The keys of `names` are the old names, its values the new
// ones. Each instance is renamed only once, even if its new name is also a key. Returns true when
// an instance was renamed.
template <class X>
bool renameInstances(X& x, const xrchandle<xstringdictionary>& names) {
  bool isChanged = false;
  editNamedInstances(x, names, [&](auto& instance, bool) {
    xstring name = instance.getName();
    if (name.IsNull() || !names->get(name, &name)) return false;
    instance.Name = name;
    return isChanged = true;
  });
  return isChanged;
}

template <class X>
bool renameInstance(X& x, const xstring& oldName, const xstring& newName) {
  const auto names = xnew<xstringdictionary>();
  names->put(oldName, newName);
  return renameInstances(x, names);
}
