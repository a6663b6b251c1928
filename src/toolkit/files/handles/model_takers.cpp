// Gives the objects that were read from a model file to their takers, which are receivers that the
// host program has registered. While takers receive a model, they can ask for some values of it.
#include <algorithm>
#include <string>
#include <utility>

#include "platform/plat/ascii.h"
#include "platform/plat/lasting.h"
#include "platform/plat/text.h"
#include "toolkit/files/handles/model_data.h"
#include "toolkit/files/host.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"

namespace {

// ndinst_propagate gives the objects of a model to takers, which are receivers in the host program.
// If its `flags` contain one of these bits, takers can meanwhile get the number that belongs to the
// model (nd_get_context).
constexpr int32_t kWithContext = 0x10C003B;
// ndinst_propagate offers the objects of a model to takers, which are receivers in the host
// program. If its `flags` contain this bit and there is no taker for the objects, its argument
// `contextObject` is offered instead.
constexpr int32_t kContextAlone = 2;

struct Context {
  int64_t of(const char* name) const { return value != 0 && model == name ? value : 0; }
  std::string model;
  int64_t value = 0;
};

void* registry;
int32_t foreignType = -1;
int32_t auxiliary = -1;
plat::Lasting<Context> context, context2;

std::string lowerExtension(int32_t objectType) {
  std::string ext = obj_type_ext(objectType);
  for (char& letter : ext) letter = plat::ToLower(letter);
  return ext.empty() ? "" : "." + ext;
}

// Returns a model's name without folder and extension.
std::string bareName(const std::string& model) {
  const size_t begin = model.find_last_of("\\/") + 1;
  return model.substr(begin, model.find('.', begin) - begin);
}

int32_t takersOf(void* from, int32_t count, void* const* objects, int32_t flags, void*** takers) {
  const auto ask = pfaHostFunctions().takersOfObjects;
  return ask ? ask(from, count, objects, flags, takers) : 0;
}

}  // namespace

int32_t ndinst_propagate(void* from, int32_t count, void* const* objects, int32_t,
                         const char* model, int32_t flags, int64_t contextValue,
                         void* contextObject) {
  const pfaHost& host = pfaHostFunctions();
  const bool hasContext = (flags & kWithContext) != 0 && contextValue != 0;
  if (hasContext) *context = {model, contextValue};
  void** takers = nullptr;
  int32_t found = takersOf(from, count, objects, flags, &takers);
  if (found == 0 && flags & kContextAlone && contextObject) {
    xar_free(&takers);
    found = takersOf(from, 1, &contextObject, flags, &takers);
  }
  int32_t taken = 0;
  for (int32_t i = 0; i < found; i++) {
    if (host.give && host.give(takers[i], model) != 0) taken++;
    if (host.releaseTaker) host.releaseTaker(&takers[i]);
  }
  xar_free(&takers);
  if (hasContext) *context = {};
  if (taken < found) {
    dbg_err_order_debug("ndinst_propagate", ": %d out of %d ND instantiators failed for %s",
                        found - taken, found, model);
  }
  return taken;
}

void* tarn_get_ndreg() {
  if (!registry) dbg_err_order_debug("tarn_get_ndreg", "NOT REGISTERED");
  return registry;
}
void* tarn_set_ndreg(void* newRegistry) { return std::exchange(registry, newRegistry); }

int32_t pfa_nd_propagate_via_host(int32_t objectType, int32_t kind, void*** takers) {
  const auto ask = pfaHostFunctions().takersOfType;
  return ask ? ask(registry, objectType, kind, takers) : 0;
}

int32_t pfa_nd_count_instantiators(int32_t objectType, int32_t kind) {
  void** takers = nullptr;
  const int32_t count = pfa_nd_propagate_via_host(objectType, kind, &takers);
  xar_free(&takers);
  return count;
}

int32_t pfa_propagate_nd(int32_t count, void* const* objects, int32_t objectType, const char* model,
                         int32_t flags, const pfaDependencies* dependencies, int64_t value) {
  const pfaHost& host = pfaHostFunctions();
  void* contextObject = host.contextOf ? host.contextOf(objectType, model) : nullptr;
  if (is_foreign_model_type(objectType)) foreignType = objectType;
  const int32_t taken =
      ndinst_propagate(registry, count, objects, objectType, model, flags, value, contextObject);
  const std::string own = bareName(model);
  for (int32_t i = 0; dependencies && i < count; i++) {
    for (const char* name : xar_elements(dependencies[i])) {
      if (own == name) continue;
      const std::string file = std::string(name) + "<" + own + ">" + lowerExtension(objectType);
      ndinst_propagate(registry, 1, &objects[i], objectType, file.c_str(), flags, value,
                       contextObject);
    }
  }
  foreignType = -1;
  if (contextObject && host.releaseObject) host.releaseObject(&contextObject);
  return taken;
}

void pfa_propagate_nd_record(pfaModelDataOwner data) {
  const int32_t count = data ? xar_count(&data->objects) : 0;
  if (count == 0) return;
  pfa_propagate_nd(count, data->objects, data->objectType, data->model, PFA_ALL_MODEL_DATA, nullptr,
                   0);
}

int32_t pfa_propagate_nd_as(pfa* file, const char* model) {
  const pfaModelData* const data = pfa_get_nd_record(file);
  if (!data) return PFA_E_NOT_FOUND;
  const int32_t count = xar_count(&data->objects);
  if (count == 0) return 0;
  return pfa_propagate_nd(count, data->objects, data->objectType, model, PFA_ALL_MODEL_DATA,
                          nullptr, 0);
}

int32_t pfa_propagate_cached_nd(pfa* file, int32_t kind) {
  const pfaModelData* const data = pfa_get_nd_record(file);
  if (!data) return PFA_E_NOT_FOUND;
  const int32_t count = xar_count(&data->objects);
  if (count > 0) {
    pfa_propagate_nd(count, data->objects, data->objectType, data->model, kind, nullptr, 0);
  }
  return PFA_E_NO_ERROR;
}

// ---- What takers and the host can ask

void nd_set_context(const char* model, int64_t value) { *context = {model, value}; }
int64_t nd_get_context(const char* model) { return context->of(model); }
void nd_set_context2(const char* model, int64_t value) { *context2 = {model, value}; }
int64_t nd_get_context2(const char* model) { return context2->of(model); }
void nd_set_foreign_type(int32_t objectType) { foreignType = objectType; }
int32_t nd_get_foreign_type() { return foreignType; }
int32_t pfa_set_aux_int(int32_t number) { return auxiliary = number; }
int32_t pfa_get_aux_int() { return auxiliary; }
