// Functions that are found by name: one module provides a function, and others call it without
// being linked to it.
//
//   zem_bind("uit_system_call", reinterpret_cast<btkFunction*>(systemCall));
//   if (zem_is_bound("uit_system_call")) {
//     reinterpret_cast<SystemCall*>(zem_call("uit_system_call"))(command);
//   }
//
// Both sides must use the same function type. Only the first 40 bytes of a name count, and their
// case doesn't matter.
#pragma once

#include <cstdint>

#include "toolkit/containers/btree.h"
#include "toolkit/memory/zone.h"

using btkFunction = void();  // stands for any function type

// ---- The table of the process

int32_t zem_is_bound(const char* name);
btkFunction* zem_call(const char* name);  // returns the function, or zem_unbound_function

// Stores a function under a name, by which zem_call finds it. If the name already has a
// function, keeps that and returns 0; otherwise returns 1.
int32_t zem_bind(const char* name, btkFunction* function);
int32_t zem_rebind(const char* name, btkFunction* function, btkFunction** before);  // returns 1

// Does nothing and returns 0, whatever arguments it gets. x86-64 returns the two members of the
// result in the registers for integers and for real numbers, so callers get a zero of either type.
struct btkZeros {
  int64_t integer;
  double real;
};
btkZeros zem_unbound_function();

// ---- Other tables, which have no lock. After zem_set_func_table the process uses such a table

// Functions can be stored under a name and called by it. Each name has room for two functions.
// zem_bind and zem_call use the first one, BTK_SLOT_PRIMARY; the second one is only used by callers
// that ask for it. Other numbers than these two aren't valid.
enum btkFunctionSlot : int32_t { BTK_SLOT_PRIMARY = 0, BTK_SLOT_SECONDARY = 1 };

struct func_def_entry {
  char name[41];
  struct {
    int32_t loaded;
    btkFunction* function;
  } slots[2];
};

struct func_table {
  btkTree* tree;
  btkZone* zone;  // memory of the entries
};

func_table* zem_get_func_table();  // null before the first function is bound
void zem_set_func_table(func_table* table);
void func_table_free(func_table* table);

// Stores a function under a name in a table, which is created if necessary. Each name has room for
// two functions, and `slot` (btkFunctionSlot) tells which one is meant. Returns 1 when the function
// was stored, else 0. An existing function is only replaced if `replace` is set, and a new name is
// only added if `create` is set. `wasLoaded` becomes 1 if there was a function before, else 0, and
// `before` becomes that function or null.
int32_t zem_bind_tool(func_table** table, const char* name, int32_t slot, btkFunction* function,
                      int32_t replace, int32_t create, int32_t* wasLoaded, btkFunction** before);
// A table contains functions that are called by name. Adds an entry for a name, which has no
// functions yet. The table must not contain the name already.
func_def_entry* add_func_def_entry(func_table** table, const char* name);
func_def_entry* find_func_def_entry(const func_table* table, const char* name);
int32_t func_table_is_bound(const func_table* table, const char* name, int32_t slot);
int32_t func_table_find_slot(const func_table* table, const char* name, int32_t slot,
                             btkFunction*** place);
int32_t func_table_dump(const func_table* table);  // prints all entries; returns how many, or -1

// ---- Entries. Null is accepted as an entry

void func_def_entry_init(func_def_entry* entry, const char* name);
int32_t func_def_entry_set_slot(func_def_entry* entry, int32_t slot, btkFunction* function,
                                int32_t loaded);
int32_t func_def_entry_is_loaded(const func_def_entry* entry, int32_t slot);
btkFunction** func_def_entry_slot(func_def_entry* entry, int32_t slot);
btkFunction* func_def_entry_get_func(func_def_entry* entry, int32_t slot);

// Compares the names of two entries (func_def_entry), for sorting. The result is negative if `a`
// comes first, positive if `b` does, and 0 if the names are equal. A null pointer and an entry
// without a name come first.
int func_def_entry_compare(const void* a, const void* b);
int func_def_entry_compare_key(const void* name, const void* entry);
