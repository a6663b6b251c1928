/*
 * Builds, copies and frees typed values, and keeps them in singly linked lists of named nodes.
 * Names and texts pass through dpgStringShare, so a lookup compares name pointers instead of
 * characters. Freeing a value or a list leaves the shared strings alone.
 */
#include "foundation/dpg/value.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/string_table.h"

namespace {

// Sets the type and the union member that `field` points to, so each caller must pass a pair that
// belongs together.
template <class T>
dpgValue* create(dpgValueType type, T dpgValue::*field, T content) {
  auto* value = static_cast<dpgValue*>(dpgCalloc(1, sizeof(dpgValue)));
  value->type = type;
  value->*field = content;
  return value;
}

}  // namespace

dpgValue* dpgValueCreateString(const char* text) {
  return create(DPG_VALUE_STRING, &dpgValue::string, dpgStringShare(text));
}
dpgValue* dpgValueCreateFloat(float number) {
  return create(DPG_VALUE_FLOAT, &dpgValue::float32, number);
}
dpgValue* dpgValueCreateDouble(double number) {
  return create(DPG_VALUE_DOUBLE, &dpgValue::float64, number);
}
dpgValue* dpgValueCreateByte(uint8_t number) {
  return create(DPG_VALUE_BYTE, &dpgValue::byte, number);
}
dpgValue* dpgValueCreateShort(uint16_t number) {
  return create(DPG_VALUE_SHORT, &dpgValue::short16, number);
}
dpgValue* dpgValueCreateInteger(int32_t number) {
  return create(DPG_VALUE_INTEGER, &dpgValue::integer, number);
}
dpgValue* dpgValueCreateBoolean(bool state) {
  return create(DPG_VALUE_BOOLEAN, &dpgValue::boolean, uint8_t{state});
}

dpgValue* dpgValueCopy(const dpgValue* value) {
  // Type numbers run from 0 to 6, so a value with type 7 gives null.
  if (!value || value->type > DPG_VALUE_BOOLEAN) return nullptr;
  if (value->type == DPG_VALUE_STRING) return dpgValueCreateString(value->string);
  auto* copy = static_cast<dpgValue*>(dpgMalloc(sizeof(dpgValue)));
  *copy = *value;
  return copy;
}

void dpgValueFree(dpgValue* value) { free(value); }

dpgValueNode* dpgValueListFind(dpgValueNode* head, const char* name, bool create) {
  const char* shared = dpgStringShare(name);
  for (dpgValueNode* node = head; node; node = node->next) {
    if (node->name == shared) return node;
  }
  if (!create) return nullptr;
  dpgValueNode* node = static_cast<dpgValueNode*>(dpgCalloc(1, sizeof(dpgValueNode)));
  node->name = shared;
  return node;
}

void dpgValueListNodeSetValue(dpgValueNode* node, dpgValue* value) {
  // Setting the same value again must not free it, or the node would keep a dangling pointer.
  if (node->value != value) dpgValueFree(node->value);
  node->value = value;
}

void dpgValueListSet(dpgValueNode** head, const char* name, dpgValue* value) {
  dpgValueNode* node = dpgValueListFind(*head, name, false);
  if (!node) {
    // Searching an empty list skips a second walk and yields an unlinked node.
    node = dpgValueListFind(nullptr, name, true);
    dpgListPush(head, node);
  }
  dpgValueListNodeSetValue(node, value);
}

dpgValueNode* dpgValueListCopy(dpgValueNode** head, const dpgValueNode* source) {
  // Freeing *head would destroy the source if both were the same list.
  if (*head == source) return *head;
  dpgValueListFree(*head);
  *head = nullptr;
  for (; source; source = source->next) {
    // Each new name goes to the front, so a, b, c becomes c, b, a. If a name occurs twice, the
    // later value replaces the earlier one.
    dpgValueListSet(head, source->name, dpgValueCopy(source->value));
  }
  return *head;
}

void dpgValueListFree(dpgValueNode* head) {
  while (head) {
    dpgValueNode* next = head->next;
    dpgValueFree(head->value);
    free(head);
    head = next;
  }
}
