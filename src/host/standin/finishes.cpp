// Surface finishes, which are annotations that say how rough a face may be.

#include "host/standin/symbols.h"

using namespace host;

namespace {

struct Finish {
  std::optional<double> value;
  std::vector<Reference> on;
};

struct Finishes {
  std::map<int, Finish> byId;
};

const Finish& finishOf(const ZemModelitem* item) {
  return modelOf(item->owner)->record<Finishes>().byId.at(item->id);
}

}  // namespace

void host::readFinishes(JsonObject& json, Model* model) {
  forEachAnnotation(json, "finishes", model, [&](JsonObject& item, const Annotation& annotation) {
    model->record<Finishes>().byId[annotation.id] = {item.getIf<double>("value"),
                                                     readReferences(item, "on", *model)};
    if (!item.has("symbol")) return;
    JsonObject symbol = item.object("symbol");
    Annotation place = annotation;
    readAnnotation(symbol, model, &place);
    model->record<SymbolInstances>().all.emplace(std::pair(annotation.type, annotation.id),
                                                 readSymbol(symbol, place, model));
  });
}

namespace serve {

int ZemSolidSurffinishVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const auto& [id, finish] : modelOf(model)->record<Finishes>().byId) {
    const ZemModelitem item = {ZEM_ITEM_SURFACE_FINISH, id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemSurffinishReferencesGet(const ZemModelitem* item, ZemSelection** selections) {
  std::vector<ZemSelection> found;
  for (const Reference& face : finishOf(item).on) {
    found.push_back(handOutSelection(modelOf(item->owner), {face}));
  }
  *selections = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemSurffinishDataGet(const ZemModelitem* item, int option, ZemDtlsyminstdata* data) {
  return symbolOf(item) ? ZemDtlsyminstDataGet(item, option, data) : ZEM_TK_E_NOT_FOUND;
}

// Gives the symbol that shows a surface finish. Here the symbol isn't an item of its own, so
// `symbol` gets the id and type of the finish. Returns ZEM_TK_E_NOT_FOUND when the finish has no
// symbol.
int ZemSurffinishDtlsyminstGet(const ZemModelitem* item, ZemMdl, ZemModelitem* symbol) {
  *symbol = *item;
  return symbolOf(item) ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemSurffinishValueGet(const ZemModelitem* item, double* value) {
  if (!finishOf(item).value) return ZEM_TK_BAD_CONTEXT;
  *value = *finishOf(item).value;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
