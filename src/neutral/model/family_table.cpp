/*
 * Converts the trees of instances in family tables between two versions, and fills and copies
 * single instances. The conversions of a table pass its top instance to those of an instance,
 * which first make sure that the tree ends. Only then does convertInstance go down the tree,
 * making a new object at each place. It builds the new collections with the same functions that
 * other code uses to fill an instance.
 */
#include "neutral/model/family_table.h"

#include "neutral/model/make_from.h"
#include "neutral/model/values.h"

namespace {

constexpr uint8_t kKeepStatus = 128;

// Converts an instance, which is a variant of a model in its family table, from version J03 to
// version L03 or back. The result has new lists and dictionaries, but refers to the same columns
// and to the same contents of the cells.
template <class To, class From>
xrchandle<typename To::Data> convertInstance(const xrchandle<From>& instance) {
  const auto result = ndMakeFrom<To>(instance);
  if (result.isNull()) return nullptr;
  // addItem and addCellComment add to the collection that they find. If the result still referred
  // to the lists of the source, they would change the source.
  result->setItems(nullptr);
  result->setCellComments(nullptr);
  for (const auto& item : ndElements(instance->getItems())) addItem(*result, item);
  for (const auto& [column, value] : ndEntries(instance->getCellValues())) {
    using Cells = typename decltype(result->getCellValues())::element_type;
    using Value = typename Cells::ElemType::element_type;
    // Each value becomes a new object of the other version. A cell without a value is dropped, so
    // its column has no entry in the result.
    if (xisobject(value.get())) addCellValue(*result, column, ndMakeFrom<Value>(value));
  }
  for (const auto& child : ndElements(instance->getChildren())) {
    // An instance that occurs in several places is converted anew for each, so the result shares
    // no instances. The recursion has no limit of its own and relies on the callers' check with
    // isEndless.
    const auto converted = convertInstance<To>(child);
    addChild(*result, converted);
  }
  if constexpr (std::is_same_v<To, ND_Instance_J03>) {
    if (result->getAsStoredName().IsEmpty()) result->setAsStoredName(result->getName());
  } else {
    for (const auto& [column, comment] : ndEntries(instance->getCellComments())) {
      if (!comment.IsEmpty()) addCellComment(*result, column, comment);
    }
  }
  return result;
}

}  // namespace

// A missing sequence counts as empty, and a missing column in it is passed over.
bool hasItemNamed(const xstring& name, const xrchandle<ND_ItemSeq_J03>& items) {
  const int count = xisobject(items.get()) ? items->getarraysize() : 0;
  for (int i = 0; i < count; i++) {
    const auto& item = std::as_const(*items)[i];
    if (xisobject(item.get()) && item->getName() == name) return true;
  }
  return false;
}

// ---- Filling

void addCellValue(ND_Instance_J03_i& instance, const xstring& column,
                  const xrchandle<ND_Value_J03>& value) {
  ndFillable(instance, &ND_Instance_J03_i::getCellValues, &ND_Instance_J03_i::setCellValues)
      ->put(column, value);
}
void addCellValue(ND_Instance_L03_i& instance, const xstring& column,
                  const xrchandle<ND_Value_K01>& value) {
  // ndFillable would create the dictionary with its default constructor, but this one has to come
  // from makeEmptyValueDictK01.
  if (!xisobject(instance.getCellValues().get())) instance.setCellValues(makeEmptyValueDictK01());
  instance.getCellValues()->put(column, value);
}
// Doesn't check where the child comes from. Adding an instance that is above this one makes the
// tree endless.
void addChild(ND_Instance_J03_i& instance, const xrchandle<ND_Instance_J03>& child) {
  ndFillable(instance, &ND_Instance_J03_i::getChildren, &ND_Instance_J03_i::setChildren)
      ->append(child);
}
void addChild(ND_Instance_L03_i& instance, const xrchandle<ND_Instance_L03>& child) {
  ndFillable(instance, &ND_Instance_L03_i::getChildren, &ND_Instance_L03_i::setChildren)
      ->append(child);
}

// ---- Copies

xrchandle<ND_Instance_L03_i> copyInstance(const xrchandle<ND_Instance_L03>& instance,
                                          uint8_t verifyStatus) {
  const auto result = ndMakeFrom<ND_Instance_L03>(instance);
  if (result.isNull()) return nullptr;
  // Without children the copy is a single object, so no check for an endless tree is needed.
  result->setChildren(nullptr);
  result->setModelIncr(nullptr);
  result->setSysParamsIncr(nullptr);
  if (verifyStatus != kKeepStatus) result->setVerifyStatus(verifyStatus);
  return result;
}

xrchandle<ND_Instance_L03> convertInstanceJ03ToL03(const xrchandle<ND_Instance_J03>& instance) {
  // A missing instance doesn't count as endless and goes on to convertInstance, which returns null
  // for it.
  return isEndless(instance) ? nullptr : convertInstance<ND_Instance_L03>(instance);
}
xrchandle<ND_Instance_J03> convertInstanceL03ToJ03(const xrchandle<ND_Instance_L03>& instance) {
  return isEndless(instance) ? nullptr : convertInstance<ND_Instance_J03>(instance);
}

xrchandle<ND_FamilyTable_L03> convertFamilyTableJ03ToL03(
    const xrchandle<ND_FamilyTable_J03>& table) {
  // A missing table is passed on as a missing instance. So the one check of `top` covers a missing
  // table, a missing top instance and an endless tree.
  const auto top =
      convertInstanceJ03ToL03(xisobject(table.get()) ? table->getTopParent() : nullptr);
  return top.isNull() ? nullptr : xnew<ND_FamilyTable_L03_i>(top);
}
xrchandle<ND_FamilyTable_J03> convertFamilyTableL03ToJ03(
    const xrchandle<ND_FamilyTable_L03>& table) {
  const auto top =
      convertInstanceL03ToJ03(xisobject(table.get()) ? table->getTopParent() : nullptr);
  return top.isNull() ? nullptr : xnew<ND_FamilyTable_J03_i>(top);
}
