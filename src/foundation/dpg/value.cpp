#include "foundation/dpg/value.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/string_table.h"

namespace {

dpgValue* create(dpgValueType type) {
  dpgValue* value = static_cast<dpgValue*>(dpgCalloc(1, sizeof(dpgValue)));
  value->type = type;
  return value;
}

}  // namespace

dpgValue* dpgValueCreateString(const char* text) {
  dpgValue* value = create(DPG_VALUE_STRING);
  value->string = dpgStringShare(text);
  return value;
}

dpgValue* dpgValueCreateFloat(float number) {
  dpgValue* value = create(DPG_VALUE_FLOAT);
  value->float32 = number;
  return value;
}

dpgValue* dpgValueCreateDouble(double number) {
  dpgValue* value = create(DPG_VALUE_DOUBLE);
  value->float64 = number;
  return value;
}

dpgValue* dpgValueCreateByte(uint8_t number) {
  dpgValue* value = create(DPG_VALUE_BYTE);
  value->byte = number;
  return value;
}

dpgValue* dpgValueCreateShort(uint16_t number) {
  dpgValue* value = create(DPG_VALUE_SHORT);
  value->short16 = number;
  return value;
}

dpgValue* dpgValueCreateInteger(int32_t number) {
  dpgValue* value = create(DPG_VALUE_INTEGER);
  value->integer = number;
  return value;
}

dpgValue* dpgValueCreateBoolean(bool state) {
  dpgValue* value = create(DPG_VALUE_BOOLEAN);
  value->boolean = state;
  return value;
}

dpgValue* dpgValueCopy(const dpgValue* value) {
  if (!value || value->type > DPG_VALUE_BOOLEAN) return nullptr;
  dpgValue* copy = create(value->type);
  *copy = *value;
  if (value->type == DPG_VALUE_STRING) copy->string = dpgStringShare(value->string);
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
  if (node->value != value) dpgValueFree(node->value);
  node->value = value;
}

void dpgValueListSet(dpgValueNode** head, const char* name, dpgValue* value) {
  dpgValueNode* node = dpgValueListFind(*head, name, false);
  if (!node) {
    node = dpgValueListFind(nullptr, name, true);
    dpgListPush(head, node);
  }
  dpgValueListNodeSetValue(node, value);
}

dpgValueNode* dpgValueListCopy(dpgValueNode** head, const dpgValueNode* source) {
  if (*head == source) return *head;
  dpgValueListFree(*head);
  *head = nullptr;
  for (; source; source = source->next) {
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
