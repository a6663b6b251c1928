// Functions by name: one module provides them, others use them without being linked to it.
//
//   zem_bind("uit_system_call", reinterpret_cast<btkFunction*>(systemCall));
//   if (zem_is_bound("uit_system_call")) reinterpret_cast<SystemCall*>(zem_call("uit_system_call"))(command);
//
// Both sides agree on the type. Names differ in their first 40 bytes, whatever their case.
#pragma once

#include <cstdint>

#include "toolkit/containers/btree.h"
#include "toolkit/memory/zone.h"

using btkFunction = void();  // stands for any type

// ---- The table of the process

int32_t zem_is_bound(const char* name);
btkFunction* zem_call(
    const char* name);  // doesn't call it. One that answers 0 when nothing is bound

int32_t zem_bind(const char* name, btkFunction* function);  // 0: the name has one, which stays
int32_t zem_rebind(const char* name, btkFunction* function, btkFunction** before);  // 1

int64_t zem_unbound_function();  // whatever arguments it gets

// ---- Tables of one's own, without a lock. The process uses another one after zem_set_func_table

enum btkFunctionSlot : int32_t { BTK_SLOT_PRIMARY = 0, BTK_SLOT_SECONDARY = 1 };  // others are none

struct func_def_entry {
  char name[41];
  struct {
    int32_t loaded;
    btkFunction* function;
  } slots[2];
};

struct func_table {
  btkTree* tree;
  btkZone* zone;  // of the entries
};

func_table* zem_get_func_table();  // null before the first function
void zem_set_func_table(func_table* table);
void func_table_free(func_table* table);

// 1 when it stored the function. `replace` and `create` allow it to do so; `wasLoaded` tells of the slot before.
// Makes the table when there is none yet.
int32_t zem_bind_tool(func_table** table, const char* name, int32_t slot, btkFunction* function,
                      int32_t replace, int32_t create, int32_t* wasLoaded, btkFunction** before);
func_def_entry* add_func_def_entry(func_table** table, const char* name);  // one that isn't there
func_def_entry* find_func_def_entry(const func_table* table, const char* name);
int32_t func_table_is_bound(const func_table* table, const char* name, int32_t slot);
int32_t func_table_find_slot(const func_table* table, const char* name, int32_t slot,
                             btkFunction*** place);
int32_t func_table_dump(const func_table* table);  // a line for each; their number, -1 for null

// ---- Entries, which may be null

void func_def_entry_init(func_def_entry* entry, const char* name);
int32_t func_def_entry_set_slot(func_def_entry* entry, int32_t slot, btkFunction* function,
                                int32_t loaded);
int32_t func_def_entry_is_loaded(const func_def_entry* entry, int32_t slot);
btkFunction** func_def_entry_slot(func_def_entry* entry, int32_t slot);
btkFunction* func_def_entry_get_func(func_def_entry* entry, int32_t slot);

// Null comes first, a null name as well.
int func_def_entry_compare(const void* a, const void* b);
int func_def_entry_compare_key(const void* name, const void* entry);
