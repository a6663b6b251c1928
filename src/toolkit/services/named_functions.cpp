#include "toolkit/services/named_functions.h"

#include <cstring>
#include <mutex>

#include "platform/plat/module.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/fork_lock.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/runtime/text_slots.h"

namespace {

constexpr int32_t kNameBytes = sizeof(func_def_entry::name) - 1;

constinit btkForkLock tableLock;
constinit func_table* tableInUse = nullptr;

__attribute__((destructor)) void freeTable() {
  if (!plat::IsProcessExiting()) func_table_free(tableInUse);
}

btkFunction* nothing() { return reinterpret_cast<btkFunction*>(zem_unbound_function); }

bool isSlot(int32_t slot) { return slot == BTK_SLOT_PRIMARY || slot == BTK_SLOT_SECONDARY; }

func_table* makeTable() {
  auto* table = static_cast<func_table*>(getmem(sizeof(func_table)));
  if (!table) return nullptr;
  constexpr int32_t kFirstNodes = 500;
  *table = {btree_create(kFirstNodes), zone_create(nullptr, 0, 0)};
  if (table->tree && table->zone) return table;
  func_table_free(table);
  return nullptr;
}

}  // namespace

// ---- The table of the process

int32_t zem_is_bound(const char* name) {
  const std::lock_guard guard(tableLock);
  return func_table_is_bound(tableInUse, name, BTK_SLOT_PRIMARY);
}

btkFunction* zem_call(const char* name) {
  const std::lock_guard guard(tableLock);
  btkFunction** place;
  if (func_table_find_slot(tableInUse, name, BTK_SLOT_PRIMARY, &place)) {
    return *place ? *place : nothing();
  }
  if (get_run_mode() == BTK_RUN_UNBOUND_NAMES) {
    stdout_printf("W : zem_call : attempt to use  function \"%s\" , which wasn't bound\n", name);
  }
  return nothing();
}

int32_t zem_bind(const char* name, btkFunction* function) {
  int32_t wasLoaded = 0, isBound;
  {
    const std::lock_guard guard(tableLock);
    isBound =
        zem_bind_tool(&tableInUse, name, BTK_SLOT_PRIMARY, function, 0, 1, &wasLoaded, nullptr);
  }
  if (wasLoaded && !run_mode_is_normal()) {
    stdout_printf("W : zem_bind : attempt to bind function \"%s\" , which is already bound\n",
                  name);
  }
  return isBound;
}

int32_t zem_rebind(const char* name, btkFunction* function, btkFunction** before) {
  int32_t wasLoaded = 0, isBound;
  {
    const std::lock_guard guard(tableLock);
    isBound =
        zem_bind_tool(&tableInUse, name, BTK_SLOT_PRIMARY, function, 1, 1, &wasLoaded, before);
  }
  if (!wasLoaded && !run_mode_is_normal()) {
    stdout_printf("W : zem_rebind :  function \"%s\" , which wasn't bound is rebound\n", name);
  }
  return isBound;
}

btkZeros zem_unbound_function() { return {}; }

// ---- Tables

func_table* zem_get_func_table() {
  const std::lock_guard guard(tableLock);
  return tableInUse;
}
void zem_set_func_table(func_table* table) {
  const std::lock_guard guard(tableLock);
  tableInUse = table;
}

void func_table_free(func_table* table) {
  if (!table) return;
  btree_free(&table->tree);
  if (table->zone) zone_destroy(table->zone);
  freemem(table);
}

int32_t zem_bind_tool(func_table** table, const char* name, int32_t slot, btkFunction* function,
                      int32_t replace, int32_t create, int32_t* wasLoaded, btkFunction** before) {
  if (!table) {
    dbg_err_crash("zem_bind_tool", "NULL p_func_table");
    return 0;
  }
  func_def_entry* entry = find_func_def_entry(*table, name);
  *wasLoaded = func_def_entry_is_loaded(entry, slot);
  if (before) *before = *wasLoaded ? func_def_entry_get_func(entry, slot) : nullptr;
  if (!isSlot(slot) || (*wasLoaded && !replace) || (!entry && !create)) return 0;
  if (!entry) entry = add_func_def_entry(table, name);
  return func_def_entry_set_slot(entry, slot, function, 1);
}

func_def_entry* add_func_def_entry(func_table** table, const char* name) {
  if (!table) {
    dbg_err_crash("add_func_def_entry", "NULL p_func_table");
    return nullptr;
  }
  if (!*table) *table = makeTable();
  if (!*table) return nullptr;
  auto* entry = static_cast<func_def_entry*>(zone_getmem((*table)->zone, sizeof(func_def_entry)));
  if (!entry) return nullptr;
  func_def_entry_init(entry, name);
  return btree_add_item((*table)->tree, entry, func_def_entry_compare) ? entry : nullptr;
}

func_def_entry* find_func_def_entry(const func_table* table, const char* name) {
  if (!table || !table->tree) return nullptr;
  const btkTreeNode* node = btree_find_item(table->tree, name, func_def_entry_compare_key);
  return node ? static_cast<func_def_entry*>(node->item) : nullptr;
}

int32_t func_table_is_bound(const func_table* table, const char* name, int32_t slot) {
  return func_def_entry_is_loaded(find_func_def_entry(table, name), slot) != 0;
}

int32_t func_table_find_slot(const func_table* table, const char* name, int32_t slot,
                             btkFunction*** place) {
  *place = func_def_entry_slot(find_func_def_entry(table, name), slot);
  return *place != nullptr;
}

int32_t func_table_dump(const func_table* table) {
  if (!table) return -1;
  const auto state = [](const func_def_entry& entry, int32_t slot) {
    return entry.slots[slot].loaded ? "LOADED" : "NOT LOADED";
  };
  const auto address = [](const func_def_entry& entry, int32_t slot) {
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(entry.slots[slot].function));
  };
  int32_t lines = 0;
  for (btkTreeNode* node = nullptr; (node = next_btree_node(table->tree, node, BTK_TREE_UP));) {
    const auto& entry = *static_cast<const func_def_entry*>(node->item);
    stdout_printf("  \"%s\" - PRIMARY %s at addr 0x%x , SECONDARY %s at addr 0x%x\n", entry.name,
                  state(entry, BTK_SLOT_PRIMARY), address(entry, BTK_SLOT_PRIMARY),
                  state(entry, BTK_SLOT_SECONDARY), address(entry, BTK_SLOT_SECONDARY));
    lines++;
  }
  return lines;
}

// ---- Entries

void func_def_entry_init(func_def_entry* entry, const char* name) {
  *entry = {};
  strncpy(entry->name, name, kNameBytes);
}

int32_t func_def_entry_set_slot(func_def_entry* entry, int32_t slot, btkFunction* function,
                                int32_t loaded) {
  if (!entry || !isSlot(slot)) return 0;
  entry->slots[slot] = {loaded, function};
  return 1;
}
int32_t func_def_entry_is_loaded(const func_def_entry* entry, int32_t slot) {
  return entry && isSlot(slot) ? entry->slots[slot].loaded : 0;
}
btkFunction** func_def_entry_slot(func_def_entry* entry, int32_t slot) {
  return entry && isSlot(slot) ? &entry->slots[slot].function : nullptr;
}
btkFunction* func_def_entry_get_func(func_def_entry* entry, int32_t slot) {
  btkFunction** place = func_def_entry_slot(entry, slot);
  return place ? *place : nullptr;
}

int func_def_entry_compare(const void* a, const void* b) {
  if (a == b) return 0;
  if (!a) return -1;
  return func_def_entry_compare_key(static_cast<const func_def_entry*>(a)->name, b);
}
int func_def_entry_compare_key(const void* name, const void* entry) {
  if (!name) return -1;
  if (!entry) return 1;
  return btk_strnicmp(static_cast<const char*>(name),
                      static_cast<const func_def_entry*>(entry)->name, kNameBytes);
}
