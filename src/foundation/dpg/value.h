// Typed values and lists of named values. Both are heap records of their owner; texts in them are
// shared strings and end with dpgPurge.
#pragma once

#include <cstdint>

// The codes stand in shape files.
enum dpgValueType : uint8_t {
  DPG_VALUE_STRING = 0,
  DPG_VALUE_FLOAT = 1,
  DPG_VALUE_DOUBLE = 2,
  DPG_VALUE_BYTE = 3,
  DPG_VALUE_SHORT = 4,
  DPG_VALUE_INTEGER = 5,
  DPG_VALUE_BOOLEAN = 6,
};

struct dpgValue {
  dpgValueType type;
  union {
    const char* string;  // shared
    float float32;
    double float64;
    uint8_t byte;
    uint16_t short16;
    int32_t integer;
    uint8_t boolean;
  };
};

dpgValue* dpgValueCreateString(const char* text);
dpgValue* dpgValueCreateFloat(float number);
dpgValue* dpgValueCreateDouble(double number);
dpgValue* dpgValueCreateByte(uint8_t number);
dpgValue* dpgValueCreateShort(uint16_t number);
dpgValue* dpgValueCreateInteger(int32_t number);
dpgValue* dpgValueCreateBoolean(bool state);
dpgValue* dpgValueCopy(const dpgValue* value);  // null for null and for an unknown type
void dpgValueFree(dpgValue* value);

struct dpgValueNode {
  dpgValueNode* next;
  const char* name;  // shared
  dpgValue* value;   // owned; may be null
};

// With `create`, a missing name gives a new node that isn't linked yet.
dpgValueNode* dpgValueListFind(dpgValueNode* head, const char* name, bool create);

// The list takes `value` over and frees the one it replaces. A new name goes to the head.
void dpgValueListSet(dpgValueNode** head, const char* name, dpgValue* value);
void dpgValueListNodeSetValue(dpgValueNode* node, dpgValue* value);

// Replaces the list at `head` by a copy in reverse order. Returns the new head.
dpgValueNode* dpgValueListCopy(dpgValueNode** head, const dpgValueNode* source);
void dpgValueListFree(dpgValueNode* head);

// Any record with a `next` field to the front of its list.
template <class T>
void dpgListPush(T** head, T* node) {
  node->next = *head;
  *head = node;
}
