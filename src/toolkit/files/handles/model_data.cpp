#include "toolkit/files/handles/model_data.h"

#include <algorithm>
#include <utility>

#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/handles/attached_owner.h"
#include "toolkit/files/handles/model_request.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/memory/array.h"
#include "toolkit/text/wide.h"

namespace {

int32_t dataType() { return pfaAttachedType<pfaDelete<pfaModelData>, nullptr>(); }

void releaseObject(void* object) {
  if (pfaHostFunctions().releaseObject) pfaHostFunctions().releaseObject(&object);
}

template <class Element>
Element* copyOf(int32_t count, const Element* elements) {
  auto* const copy = static_cast<Element*>(xar_alloc(count, sizeof(Element), 10));
  std::copy_n(elements, count, copy);
  return copy;
}

// ---- Numbers that are copied with a record

void copyNumber(void* number, void** copy) { *copy = number; }
void forget(void*) {}
void forgetOther(void*) {}

template <btkAttachedRelease* release>
void setNumber(pfa* file, int32_t number) {
  void** const slot = pfa_attached_slot(file, pfaAttachedType<release, copyNumber>(), true);
  if (slot) *slot = reinterpret_cast<void*>(static_cast<intptr_t>(number));
}

template <btkAttachedRelease* release>
int32_t getNumber(pfa* file) {
  void** const slot = pfa_attached_slot(file, pfaAttachedType<release, copyNumber>(), false);
  return slot ? static_cast<int32_t>(reinterpret_cast<intptr_t>(*slot)) : -1;
}

// ---- Objects that are waiting to be written

struct Pending {
  pfaOwner file;
  std::vector<void*> objects;

  void send() {
    const pfa* const instance = get_saving_instance_pfa();
    const pfaOwner target(instance ? pfa_duplicate(instance) : nullptr);
    pfaloc_call_FIP(target ? target.get() : file.get(), PfaPutNeutralData,
                    static_cast<int32_t>(objects.size()), objects.data());
  }
};

void sendAndDelete(void* data) {
  const std::unique_ptr<Pending> pending(static_cast<Pending*>(data));
  if (pending) pending->send();
}

int32_t pendingType() { return pfaAttachedType<sendAndDelete, nullptr>(); }

}  // namespace

pfaModelData::~pfaModelData() {
  for (void* object : xar_elements(objects)) releaseObject(object);
  xar_free(&objects);
  for (pfaDependencies& names : xar_elements(dependencies)) str_xar_free(&names);
  xar_free(&dependencies);
}

// ---- With a record

pfaModelData* pfa_get_nd_record(pfa* file) { return pfaAttached<pfaModelData>(file, dataType()); }

pfaModelDataOwner pfa_take_nd_record(pfa* file) {
  void** const slot = pfa_attached_slot(file, dataType(), false);
  return pfaModelDataOwner(slot ? static_cast<pfaModelData*>(std::exchange(*slot, nullptr))
                                : nullptr);
}

void pfa_attach_nd_record(pfa* file, pfaModelDataOwner data) {
  const pfaModelDataOwner old = pfa_take_nd_record(file);
  void** const slot = pfa_attached_slot(file, dataType(), true);
  if (slot) *slot = data.release();
}

int32_t pfa_put_nd_record(pfa* file, int32_t count, void* const* objects,
                          const pfaDependencies* dependencies) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  const pfaModelRequest request(file);
  if (request.status() != 0) return request.status();
  pfaModelDataOwner data = request.describe();
  if (count > 0) {
    data->objects = copyOf(count, objects);
    if (dependencies) data->dependencies = copyOf(count, dependencies);
  }
  pfa_attach_nd_record(file, std::move(data));
  return PFA_E_NO_ERROR;
}

void pfa_move_nd_record(pfa* from, pfa* to) {
  if (pfa_get_nd_record(from) && from != to) pfa_attach_nd_record(to, pfa_take_nd_record(from));
}

int32_t pfa_copy_keeping_nd(const pfa* from, pfa* to) {
  pfaModelDataOwner own = pfa_take_nd_record(to);
  const int32_t status = pfa_copy_record(from, to);
  if (own) pfa_attach_nd_record(to, std::move(own));
  return status;
}

bool pfa_has_nd_objects(pfa* file) {
  const pfaModelData* const data = pfa_get_nd_record(file);
  return data && xar_count(&data->objects) > 0;
}

int32_t pfa_drop_nd_objects(pfa* file, int32_t kind) {
  pfaModelData* const data = pfa_get_nd_record(file);
  const auto isOfKind = pfaHostFunctions().isOfKind;
  if (!data || !isOfKind) return PFA_E_NO_ERROR;
  for (int32_t i = xar_count(&data->objects) - 1; i >= 0; i--) {
    if (!isOfKind(data->objects[i], 0, kind)) continue;
    releaseObject(data->objects[i]);
    xar_remove(&data->objects, i, 1);
    if (i >= xar_count(&data->dependencies)) continue;
    str_xar_free(&data->dependencies[i]);
    xar_remove(&data->dependencies, i, 1);
  }
  return PFA_E_NO_ERROR;
}

void pfa_set_nd_kind(pfa* file, int32_t kind) { setNumber<forget>(file, kind); }
int32_t pfa_get_nd_kind(pfa* file) { return getNumber<forget>(file); }
void pfa_set_nd_kind2(pfa* file, int32_t number) { setNumber<forgetOther>(file, number); }
int32_t pfa_get_nd_kind2(pfa* file) { return getNumber<forgetOther>(file); }

// ---- Writing

int32_t pfa_queue_nd_put(pfa* file, int32_t count, void* const* objects) {
  if (count <= 0 || !pfaloc_supports_method(file, PfaPutNeutralData)) return PFA_E_NO_ERROR;
  auto pending = std::make_unique<Pending>();
  pending->file.reset(pfa_duplicate(file));
  pending->objects.assign(objects, objects + count);
  void** const slot = pfa_attached_slot(file, pendingType(), true);
  if (!slot) return PFA_E_NO_ERROR;
  // These objects replace those that are still waiting to be written for this file. The old ones
  // are deleted and never written.
  pfaDelete<Pending>(std::exchange(*slot, pending.release()));
  return PFA_E_NO_ERROR;
}

int32_t pfa_flush_nd_put(pfa* file) {
  void** const slot = pfa_attached_slot(file, pendingType(), false);
  if (slot) sendAndDelete(std::exchange(*slot, nullptr));
  return PFA_E_NO_ERROR;
}
