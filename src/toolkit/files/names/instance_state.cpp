#include <atomic>
#include <string>
#include <utility>
#include <vector>

#include "platform/plat/lasting.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/report/errors.h"

namespace {

struct Making {
  bool isActive = false;
  pfa* file = nullptr;
  pfa* parked = nullptr;
  bool isParkedActive = false;
  std::u16string name;
};
plat::Lasting<Making> making;

struct Saving {
  bool isActive = false;
  pfa* file = nullptr;
} saving;

plat::Lasting<std::vector<void*>> savingContexts;
std::atomic<int32_t> instanceOption = 0;

void replace(pfa** held, const pfa* file) {
  pfa* const copy = file ? pfa_duplicate(file) : nullptr;
  pfa_dispose(held);
  *held = copy;
}

}  // namespace

void set_making_instance_pfa(const pfa* file, const char16_t* name) {
  if ((file || name) && making->isActive)
    dbg_err_crash("set_making_instance_pfa", "already set up");
  making->isActive = file || name;
  replace(&making->file, file);
  making->name = name ? name : u"";
}

void reset_making_instance_pfa(const char16_t* name, bool parks) {
  if (name && making->name == name) return;
  if (parks ? making->parked : making->file) {
    dbg_err_crash("reset_making_instance_pfa", "Incorrect reset");
  } else {
    std::swap(making->file, making->parked);
    std::swap(making->isActive, making->isParkedActive);
  }
}

bool making_instance_pfa_set() { return making->file; }

const pfa* get_making_instance_pfa(const char16_t** name) {
  making->isActive = false;
  if (name) *name = making->name.c_str();
  return making->file;
}

void set_making_instance_active(bool on) { making->isActive = on; }
bool making_instance_is_active() { return making->isActive; }

bool set_saving_instance_pfa(const pfa* file) {
  if (file && saving.isActive) dbg_err_crash("set_saving_instance_pfa", "already set up");
  replace(&saving.file, file);
  return saving.isActive = file;
}

bool saving_instance_pfa_set() { return saving.file; }
const pfa* get_saving_instance_pfa() {
  return std::exchange(saving.isActive, false) ? saving.file : nullptr;
}

bool push_saving_context(void* context) {
  if (context) savingContexts->push_back(context);
  return context;
}

bool pop_saving_context(void* context) {
  if (savingContexts->empty() || savingContexts->back() != context) return false;
  savingContexts->pop_back();
  return true;
}

void* top_saving_context() { return savingContexts->empty() ? nullptr : savingContexts->back(); }

int32_t set_inst_option(int32_t option) { return instanceOption.exchange(option); }
int32_t get_inst_option() { return instanceOption; }
