// Answers the plug-in's questions about items of any type.

#include "host/standin/serve.h"

using namespace host;

namespace {

// An item from the plug-in carries just type, id and owner, so its data is looked up anew on each
// call. Returns null when the model has no such item.
const Item* find(const ZemModelitem* item) {
  return modelOf(item->owner)->findItem(item->type, item->id);
}

// `name` selects which text of the item to copy. An empty text counts as not found, and the buffer
// then stays as it was.
ZemStatus copyName(const ZemModelitem* item, std::string Item::*name, char16_t* buffer) {
  const Item* found = find(item);
  if (!found || (found->*name).empty()) return ZEM_TK_E_NOT_FOUND;
  return copyText(found->*name, buffer, ZEM_NAME_SIZE);
}

}  // namespace

namespace serve {

// Doesn't check that the item exists; an unknown id shows up in later calls that look it up.
int ZemModelitemInit(ZemMdl model, int id, int type, ZemModelitem* item) {
  *item = {type, id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemModelitemNameGet(const ZemModelitem* item, char16_t* name) {
  return copyName(item, &Item::name, name);
}

int ZemModelitemDefaultnameGet(const ZemModelitem* item, char16_t* name) {
  return copyName(item, &Item::defaultName, name);
}

int ZemModelitemMdlGet(const ZemModelitem* item, ZemMdl* model) {
  *model = item->owner;
  return ZEM_TK_NO_ERROR;
}

// An unknown item gives false here and in the two functions below, not an error.
int ZemModelitemIsHidden(const ZemModelitem* item, int* flag) {
  const Item* found = find(item);
  return answer(found && found->isHidden, flag);
}

int ZemModelitemIsShown(const ZemModelitem* item, int* flag) {
  const Item* found = find(item);
  return answer(found && found->isShown, flag);
}

int ZemGeomitemIsInactive(const ZemModelitem* item, int* flag) {
  const Item* found = find(item);
  return answer(found && found->isInactive, flag);
}

int ZemGeomitemFeatureGet(const ZemModelitem* item, ZemFeature* feature) {
  const Item* found = find(item);
  // Feature 0 means that the item belongs to no feature.
  if (!found || found->feature == 0) return ZEM_TK_E_NOT_FOUND;
  *feature = {ZEM_ITEM_FEATURE, found->feature, item->owner};
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
