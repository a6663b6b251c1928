// Typed values, and lists of named values. The caller frees both. Texts in them are shared strings,
// which dpgPurge frees.
#pragma once

#include <cstdint>

// The type of a value. These numbers are stored in shape files (the files with the converted
// geometry), so they must not change.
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
    const char* string;  // a shared string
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
dpgValue* dpgValueCopy(const dpgValue* value);  // returns null for null or an unknown type
void dpgValueFree(dpgValue* value);

struct dpgValueNode {
  dpgValueNode* next;
  const char* name;  // a shared string
  dpgValue* value;   // owned by the node; may be null
};

// Returns the list node with this name, or null when there is none. With `create`, a missing name
// gives a new node, which the caller has to add to the list.
dpgValueNode* dpgValueListFind(dpgValueNode* head, const char* name, bool create);

// Sets the value of a name in the list, which takes ownership of `value` and frees the old one. A
// new name is added at the front.
void dpgValueListSet(dpgValueNode** head, const char* name, dpgValue* value);
void dpgValueListNodeSetValue(dpgValueNode* node, dpgValue* value);

// Frees the list at *head and replaces it by a copy of `source`, whose order is reversed. Returns
// the new head.
dpgValueNode* dpgValueListCopy(dpgValueNode** head, const dpgValueNode* source);
void dpgValueListFree(dpgValueNode* head);

// Adds `node` to the front of a linked list. T can be any type with a field `next`.
template <class T>
void dpgListPush(T** head, T* node) {
  node->next = *head;
  *head = node;
}
