#include "converter/states/deferral.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "converter/annotations/adapter_mode.h"
#include "converter/annotations/datum_tag.h"
#include "converter/annotations/dimension.h"
#include "converter/annotations/finish.h"
#include "converter/annotations/gtol.h"
#include "converter/annotations/item.h"
#include "converter/annotations/note.h"
#include "converter/annotations/symbol.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/convert.h"
#include "converter/models/passes.h"
#include "converter/states/filter.h"
#include "converter/states/views.h"
#include "driver/dvcon/command.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"

namespace {

// ---- One annotation

// Converts an annotation with the function for its type.
void dtarnFileConvertAnnotation(dtarnFile* job, const ZemModelitem* annotation) {
  std::optional<dtarnAdapterMode> adapterMode;  // tolerances and notes need it
  if (annotation->type == ZEM_ITEM_GTOL || annotation->type == ZEM_ITEM_NOTE) adapterMode.emplace();
  switch (annotation->type) {
    case ZEM_ITEM_DIMENSION:
      dtarnFileConvertDimension(job, *dtarnFileGetAnnotationRecord(job, annotation->id));
      break;
    case ZEM_ITEM_REF_DIMENSION:
      dtarnFileConvertDimension(job, *dtarnFileGetAnnotationRecord(job, ~annotation->id));
      break;
    case ZEM_ITEM_GTOL:
      dtarnFileVisitGtol(annotation, 0, job);
      break;
    case ZEM_ITEM_SURFACE_FINISH:
      dtarnFileConvertSurfFinish(annotation, 0, job);
      break;
    case ZEM_ITEM_SYMBOL:
    case ZEM_ITEM_SYMBOL_INSTANCE:
      dtarnFileConvertSymbol(annotation, 0, job);
      break;
    case ZEM_ITEM_NOTE:
      dtarnFileConvertModelNote(annotation, 0, job);
      break;
    case ZEM_ITEM_SET_DATUM_TAG:
      dtarnFileConvertSetDatumTag(annotation, 0, job);
      break;
    default:
      dpgError(1, 1, "Unexpected annotation type %d in dtarnFileConvertAnnotation\n",
               annotation->type);
  }
}

// Returns the output's type for an annotation of the host (DVF_MARKUP_...).
uint32_t markupTypeOf(const ZemModelitem& annotation) {
  switch (annotation.type) {
    case ZEM_ITEM_DIMENSION:
    case ZEM_ITEM_REF_DIMENSION:
      return DVF_MARKUP_DIMENSION;
    case ZEM_ITEM_SURFACE_FINISH:
      return DVF_MARKUP_SURFACE_FINISH;
    case ZEM_ITEM_SYMBOL:
      return DVF_MARKUP_DATUM_TARGET;
    case ZEM_ITEM_SYMBOL_INSTANCE:
      return DVF_MARKUP_SYMBOL;
    case ZEM_ITEM_NOTE:
      return DVF_MARKUP_NOTE;
    case ZEM_ITEM_SET_DATUM_TAG:
      return DVF_MARKUP_SET_DATUM;
    default:
      return DVF_MARKUP_TOLERANCE;
  }
}

// ---- What the host shows

// Makes the host show combined states, the views that a model's author has saved. The destructor
// makes it show again what it showed before.
class ActiveState {
 public:
  explicit ActiveState(dtarnModel* model)
      : model_(model),
        isKnown_(ZemCombstateActiveGet(model->model, &before_) == 0),
        hasRepresentation_(ZemSimprepActiveGet(model->model, &representation_) == 0) {}
  ActiveState(const ActiveState&) = delete;
  ActiveState& operator=(const ActiveState&) = delete;
  ~ActiveState() { restore(); }

  // Returns whether the host could tell which state is active now. If not, no other state may be
  // activated, because the present one couldn't be restored afterwards.
  bool isKnown() const { return isKnown_; }

  // Returns whether the host showed this state at the start.
  bool shows(const ZemModelitem& state) const { return state.id == before_.id; }

  bool activate(const ZemModelitem& state) {
    isChanged_ = true;
    model_->noteFlag = 0;  // the model's outline must be read again
    return ZemCombstateActivate(model_->model, &state) == 0;
  }

  // Annotations must be converted for the normal places of the components, not for those of an
  // exploded view.
  void unexplode() const { dtarnModelUnexplode(model_); }

  void restore() {
    if (!std::exchange(isChanged_, false)) return;
    model_->noteFlag = 0;
    int status = ZemCombstateActivate(model_->model, &before_);
    ZemSimprep now = {};
    if (hasRepresentation_ &&
        (ZemSimprepActiveGet(model_->model, &now) != 0 || now.id != representation_.id)) {
      const int second = ZemSimprepActivate(model_->model, &representation_);
      if (status == 0) status = second;
    }
    unexplode();
    if (status != 0) {
      dpgWarning(1, "The host doesn't show %s again as it was (err %d)\n", model_->fileName.c_str(),
                 status);
    }
  }

 private:
  dtarnModel* model_;
  ZemModelitem before_ = {};
  ZemSimprep representation_ = {};
  bool isKnown_, hasRepresentation_;
  bool isChanged_ = false;
};

// ---- Views

// What was read of a model while the host showed its combined states.
struct InStates {
  // The host may shift and scale a view differently in each combined state. This map contains the
  // matrices of the view for each state. The key consists of the names of the state and of the
  // view.
  std::map<std::pair<std::string, std::string>, dtarnCombStateView> views;
  bool hasAllAnnotations = false;
};

void readView(dtarnFile* job, const ZemModelitem& item, const std::string& state) {
  const ZemMdl model = job->model->model;
  ZemView view = nullptr;
  char16_t wide[ZEM_NAME_SIZE] = {};
  if (ZemViewFromModelitemGet(&item, &view) != 0 || ZemViewNameGet(view, wide) != 0) {
    dpgWarning(1, "Failed to get data for view number\"%d\"\n", item.id);
    return;
  }
  const std::string name = dtarnNarrow(wide);
  dtarnCombStateView shown = {};
  if (ZemViewMatrixGet(model, view, shown.matrix) != 0) {
    dpgWarning(1, "Failed to get matrix for view \"%s\"\n", name.c_str());
    return;
  }
  if (ZemViewPanzoomMatrixGet(model, view, shown.panZoom) != 0) {
    dpgWarning(1, "Failed to get pan zoom matrix for view \"%s\"\n", name.c_str());
    return;
  }
  job->model->record<InStates>().views[{state, name}] = shown;
}

// ---- The pass

// A combined state (a view that the author has saved) of the model, and the items to which it
// refers.
struct Combined {
  ZemModelitem item;
  int index;
  std::string name = "";
  dtarnHostArray<ZemModelitem> references = {};
  int explodeShown = 0;
  bool isActive = false;
};

// Returns whether this item of a combined state is a cross section, or a representation that leaves
// out components. With these, the host may show the state's views with another pan and zoom, which
// must be read while the state is active.
bool changesView(const dtarnFile* job, const ZemModelitem& reference) {
  if (reference.type == ZEM_ITEM_XSEC) return true;
  if (reference.type != ZEM_ITEM_SIMPREP || reference.id == -1) return false;
  ZemSimprep simprep = {};
  int isDefault = 0, type = 0;
  return ZemSimprepInit(nullptr, reference.id, job->model->model, &simprep) == 0 &&
         !(ZemSimprepIsDefault(&simprep, &isDefault) == 0 && isDefault) &&
         (ZemSimprepTypeGet(&simprep, &type) != 0 || type == 1);
}

// Some annotations are only visible in certain combined states, which are views that the author has
// saved. Makes the host show these states of the job's model one after the other, and converts the
// annotations that become visible.
class Pass {
 public:
  explicit Pass(dtarnFile* job)
      : job_(job), waiting_(job->record<dtarnDeferral>()), host_(job->model) {
    if (!waiting_.pending.measure()) waiting_.pending.count = 0;
    isDone_.resize(waiting_.pending.count);
  }

  void run() {
    waiting_.isReplaying = true;
    job_->file->context.bodyKind = DVF_BODY_DATUM;
    if (host_.isKnown()) {
      convertInStates();
      host_.restore();
      if (!isAllDone()) convertInOneState();
    } else {
      dpgWarning(1, "The active combined state of %s isn't known: no other one is activated\n",
                 job_->model->fileName.c_str());
      convertRest();
    }
  }

 private:
  bool isAllDone() const { return std::count(isDone_.begin(), isDone_.end(), 0) == 0; }

  void convert(size_t i) {
    isDone_[i] = 1;
    dtarnFileConvertAnnotation(job_, &waiting_.pending.data[i]);
  }

  void convertRest() {
    for (size_t i = 0; i < isDone_.size(); i++) {
      if (!isDone_[i]) convert(i);
    }
  }

  // ---- The states of the model

  void convertInStates() {
    dtarnHostArray<ZemModelitem> states;
    int status = ZemMdlCombstatesGet(job_->model->model, &states.data);
    if (status == 0 && !states.measure()) status = ZEM_TK_GENERAL_ERROR;
    if (status != 0 || !states.data) {
      dpgWarning(1, "ZemMdlCombstatesGet failed in dtarnAnnotActivateCombState (err %d)\n", status);
      return;
    }
    if (!isDone_.empty()) activateDefault(states);
    for (int i = 0; i < states.count; i++) {
      Combined state = {states.data[i], i};
      int isPublished = 1;
      if (ZemCombstateIsPublished(&state.item, &isPublished) == 0 && !isPublished) continue;
      if (!read(&state)) continue;
      addViews(&state);
      if (!isAllDone()) convertShown(&state);
    }
  }

  // Makes the host show the default state, because an annotation needs another one if it isn't
  // active in the default state.
  void activateDefault(const dtarnHostArray<ZemModelitem>& states) {
    for (int i = 0; i < states.count; i++) {
      int isDefault = 0;
      if (ZemCombstateIsDefault(&states.data[i], &isDefault) != 0 || !isDefault) continue;
      if (!host_.shows(states.data[i]) && host_.activate(states.data[i])) host_.unexplode();
      return;
    }
  }

  static bool read(Combined* state) {
    char16_t wide[ZEM_NAME_SIZE] = {};
    int sectionOption = 0;
    if (ZemCombstateDataGet(&state->item, wide, &state->references.data, &sectionOption,
                            &state->explodeShown) != 0 ||
        !state->references.measure()) {
      return false;
    }
    state->name = dtarnNarrow(wide);
    return state->references.count > 0;
  }

  void activate(Combined* state) {
    monitorDetail("Activating Combined State with name  %s and  index %d\n", state->name.c_str(),
                  state->index);
    state->isActive = host_.activate(state->item);
    monitorDetail("Done ....Activating Combined State with name  %s and  index %d\n",
                  state->name.c_str(), state->index);
  }

  void addViews(Combined* state) {
    const ZemModelitem* const first = state->references.data;
    const ZemModelitem* const last = first + state->references.count;
    if (std::none_of(first, last, [this](const auto& item) { return changesView(job_, item); })) {
      return;
    }
    for (const ZemModelitem* item = first; item != last; item++) {
      if (item->type != ZEM_ITEM_VIEW || item->id == kStandardViewId) continue;
      if (!state->isActive) activate(state);
      if (state->isActive) readView(job_, *item, state->name);
    }
    if (state->isActive && state->explodeShown) host_.unexplode();
  }

  bool needsState(const ZemModelitem& annotation) const {
    return waiting_.mode == 2 ||
           dtarnAnnotationIsStateDependent(&annotation, markupTypeOf(annotation));
  }

  // Some annotations are converted only while the host shows a combined state, a view that the
  // author has saved. Returns those that `state` shows and that haven't been converted yet, as
  // indices in the list of these annotations. They keep their order, because annotations on a
  // dimension must be converted before the dimension.
  std::vector<size_t> findShown(const Combined& state) const {
    dtarnHostArray<ZemModelitem> listed;
    dtarnHostArray<int> statuses;
    int status = ZemCombstateAnnotationsGet(&state.item, &listed.data, &statuses.data);
    if (status == 0 && !(listed.measure() && statuses.measure())) status = ZEM_TK_GENERAL_ERROR;
    if (status != 0) {
      dpgWarning(1, "ZemCombstateAnnotationsGet failed in dtarnAnnotActivateCombState (err %d)\n",
                 status);
      return {};
    }
    constexpr int kNotShown = 1;
    const auto keyOf = [](const ZemModelitem& item) {
      return std::tuple(item.type, item.id, item.owner);
    };
    std::set<std::tuple<int32_t, int32_t, ZemMdl>> shown;
    for (int i = 0; i < listed.count; i++) {
      if (i >= statuses.count || statuses.data[i] != kNotShown) shown.insert(keyOf(listed.data[i]));
    }
    std::vector<size_t> found;
    for (size_t i = 0; i < isDone_.size(); i++) {
      if (!isDone_[i] && shown.contains(keyOf(waiting_.pending.data[i]))) found.push_back(i);
    }
    return found;
  }

  void convertShown(Combined* state) {
    const std::vector<size_t> found = findShown(*state);
    const ZemModelitem* pending = waiting_.pending.data;
    if (!state->isActive) {
      if (std::none_of(found.begin(), found.end(),
                       [&](size_t i) { return needsState(pending[i]); })) {
        return;
      }
      activate(state);
      if (!state->isActive) return;
      if (state->explodeShown) host_.unexplode();
    }
    for (const size_t i : found) {
      int isInactive = 0;
      if (ZemAnnotationIsInactive(&pending[i], &isInactive) != 0 || isInactive) continue;
      convert(i);
      monitorDetail("Converted Annotation  in %s and \n", state->name.c_str());
    }
  }

  // ---- A temporary state for the remaining annotations

  void convertInOneState() {
    const char* name = "ComprehensiveCombinedState";
    monitorDetail("Start Creating Combined State with name  %s and\n", name);
    ZemModelitem state = {};
    const bool isCreated = createState(&state);
    monitorDetail("End Creating Combined State with name  %s and\n", name);
    if (!isCreated) {
      dpgWarning(1, "Comprehensive Combined State Creation Failed.\n");
      return convertRest();
    }
    const struct Deletion {
      ActiveState* host;
      const ZemModelitem* state;
      ~Deletion() {
        host->restore();
        ZemCombstateDelete(state);
      }
    } deletion = {&host_, &state};
    monitorDetail("start adding anotations to Combined State with name  %s \n", name);
    dtarnHostArray<int> statuses;  // 1 for annotations that the state hides
    if (copy(isDone_, &statuses)) {
      ZemCombstateAnnotationsAdd(&state, waiting_.pending.data, statuses.data);
    }
    monitorDetail("done adding anotations to Combined State with name  %s \n", name);
    monitorDetail("start activating  Combined State with name  %s \n", name);
    if (!host_.activate(state)) {
      dpgWarning(1, "Comprehensive Combined State Activation Failed.\n");
    }
    monitorDetail("done activating  Combined State with name  %s \n", name);
    convertRest();
    monitorDetail("completed  Combined State with name  %s \n", name);
  }

  bool createState(ZemModelitem* state) const {
    const ZemMdl model = job_->model->model;
    const std::vector<ZemModelitem> all = {{ZEM_ITEM_SIMPREP, -1, model},
                                           {ZEM_ITEM_VIEW, -1, model}};
    dtarnHostArray<ZemModelitem> items;
    return copy(all, &items) && ZemMdlCombStateCreate(model, u"ComprehensiveCombinedState",
                                                      items.data, 0, 0, state) == 0;
  }

  template <class T>
  static bool copy(const std::vector<T>& list, dtarnHostArray<T>* array) {
    return ZemArrayAlloc(0, 1, &array->data) == 0 &&
           ZemArrayObjectAdd(&array->data, static_cast<int>(list.size()), list.data()) == 0;
  }

  dtarnFile* const job_;
  dtarnDeferral& waiting_;
  std::vector<int> isDone_;  // for each deferred annotation: 1 after its conversion
  ActiveState host_;
};

// ---- Whether annotations are deferred

bool showsWholeModel(ZemMdl model) {
  ZemSimprep active = {};
  int type = 0, isDefault = 0;
  return ZemSimprepActiveGet(model, &active) == 0 &&
         ((ZemSimprepTypeGet(&active, &type) == 0 && type == 0) ||
          (ZemSimprepIsDefault(&active, &isDefault) == 0 && isDefault));
}

// Returns whether the host can tell which combined state is active, so that it can be activated
// again after others.
bool hasActiveState(ZemMdl model) {
  ZemModelitem active = {};
  return ZemCombstateActiveGet(model, &active) == 0;
}

bool hasOtherStates(ZemMdl model) {
  dtarnHostArray<ZemModelitem> states;
  return ZemMdlCombstatesGet(model, &states.data) != 0 || !states.measure() || states.count > 1;
}

}  // namespace

int dtarnFileSetupAllStateActivation(dtarnFile* job) {
  dtarnDeferral& deferral = job->record<dtarnDeferral>();
  deferral.end();
  job->model->record<InStates>() = {};
  const int mode = drcpFileGetInteger(job->file->recipe->adapter, "allstateActivateMode", 1);
  const ZemMdl model = job->model->model;
  if (mode == 0 || dvconLevelGet() != 1 || job->model->mode == DTARN_MODE_MINIMUM ||
      !(job->file->outputFlags & DVF_OUTPUT_AUTHOR_STATE) || !dtarnCombStatesWanted(job)) {
    return 0;
  }
  if (hasOtherStates(model) && showsWholeModel(model) && hasActiveState(model) &&
      ZemArrayAlloc(0, 1, &deferral.pending.data) == 0) {
    deferral.mode = mode;
  }
  return 0;
}

int dtarnAnnotActivateCombState(dtarnFile* job) {
  dtarnDeferral& deferral = job->record<dtarnDeferral>();
  if (deferral.mode != 0) {
    Pass(job).run();
    job->model->record<InStates>().hasAllAnnotations = true;
  }
  deferral.end();
  return 0;
}

bool dtarnAnnotationsWereDeferred(dtarnFile* job) {
  return job->model->record<InStates>().hasAllAnnotations;
}

const dtarnCombStateView* dtarnCombStateFindView(dtarnFile* job, const char* state,
                                                 const char* view) {
  const auto& views = job->model->record<InStates>().views;
  const auto found = views.find({state, view});
  return found == views.end() ? nullptr : &found->second;
}
